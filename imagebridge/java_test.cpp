/*
 * Starts Java programs through runJava, with a folder of their own for each run, and finally reads
 * the library's symbol table with nm.
 */
#include <gtest/gtest.h>

#include <set>
#include <string>

#include "testing/folder.h"
#include "testing/run_java.h"

// The programs of java/imagebridge/.

#ifdef ZEL_RUN_JAVA

namespace {

void run(const std::string& program, const std::string& further = "") {
    // The folder must outlive the call, as the program gets its path as the first argument.
    const TestFolder folder;
    runJava("imagebridge." + program, folder.path() + " " + further);
}

}  // namespace

TEST(ImageBridge, LoadsWithAllClassesOnlyAndUnloads) { run("Loading"); }
TEST(ImageBridge, TakesAPhotoAllTheWay) { run("Tour"); }
TEST(ImageBridge, ChangesWhatPhotosTellAndNothingElse) { run("ExifEdits"); }
TEST(ImageBridge, KeepsItsMemoryAndJavasApart) { run("Ownership"); }

TEST(ImageBridge, AnswersBadCallsAndDamagedPhotos) {
    // Any value that is set replaces 300, and it goes on as text, unchecked.
    const char* const count = std::getenv("ZEL_MUTATIONS");
    run("BadCalls", count ? count : "300");
}

TEST(ImageBridge, RunsForLongAndOnManyThreads) {
#ifdef __SANITIZE_ADDRESS__
    // The sanitizer keeps freed memory for a while, so there is nothing to measure.
    run("LongRun", "20");
#else
    run("LongRun", "500");
#endif
}

TEST(ImageBridge, ExportsWhatJavaCallsAndNoMore) {
    // The posix format puts the name first, where cut finds it. Names of the sanitizers' runtimes
    // are dropped.
    const std::string names =
        outputOf("nm -D --defined-only --format=posix " + quoted(ZEL_LIBRARIES "/libzeldravimgutils.so") +
                 " | cut -d' ' -f1 | grep -v '^_*\\(asan\\|ubsan\\|odr\\)'");
    EXPECT_EQ(names, "JNI_OnLoad\nJNI_OnUnload\n");
}

#endif
