#include <gtest/gtest.h>

#include <string>

#include "testing/book.h"
#include "testing/run_java.h"

// The programs of java/album/. They find the book's files in a folder that this side fills.

#ifdef ZEL_RUN_JAVA

namespace {

const BookSetup kBook = {.photos = 21, .cellsFillPage = true, .markedPhotos = true};

void run(const std::string& program) {
    const BookFiles files(kBook);
    runJava("album." + program, files.folder.path());
}

}  // namespace

TEST(AlbumInJava, ShowsABookFromItsCoverToItsEnd) { run("Tour"); }
TEST(AlbumInJava, AnswersBadCalls) { run("BadCalls"); }
TEST(AlbumInJava, ShowsItselfToWhoDoesNotListen) { run("WithoutCallbacks"); }

#endif
