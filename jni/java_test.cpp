#include <gtest/gtest.h>

#include <string>

#include "testing/book.h"
#include "testing/exiftool.h"

// The programs of java/album/, each in a Java virtual machine that watches every call. They find the book's files in a
// folder that this side fills.

#ifdef ZEL_RUN_JAVA

namespace {

const BookSetup kBook = {.photos = 21, .cellsFillPage = true, .markedPhotos = true};

// A program ends with a failure when something is not as it should be, and says what on standard error.
void run(const std::string& program) {
    const BookFiles files(kBook);
    const std::string output =
        outputOf(quoted(ZEL_RUN_JAVA) + " -Xcheck:jni album." + program + " " + files.folder.path());
    EXPECT_EQ(output.find("WARNING"), output.npos) << output;
}

}  // namespace

TEST(AlbumInJava, ShowsABookFromItsCoverToItsEnd) { run("Tour"); }
TEST(AlbumInJava, AnswersBadCalls) { run("BadCalls"); }
TEST(AlbumInJava, ShowsItselfToWhoDoesNotListen) { run("WithoutCallbacks"); }

#endif
