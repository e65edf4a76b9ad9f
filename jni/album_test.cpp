#include <gtest/gtest.h>

#include "jni/test_album.h"

TEST(Album, CountsThePagesOfEachKindOfBook) {
    TestAlbum book;
    EXPECT_EQ(book.create(), 24);
}
