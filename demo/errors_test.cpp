// What the sample application says when it cannot do all that it was asked for.
#ifdef ZEL_JAVA  // without sanitizers, since each run is a whole book

#include <unistd.h>

#include <filesystem>

#include "demo/test_sample.h"
#include "testing/public_codecs.h"

namespace fs = std::filesystem;
using namespace std::string_literals;

namespace {

// A test starts with three good photos, 0.jpg to 2.jpg, the fewest that the application takes, so
// a complaint points to what the test added. The output folder is only named here and not created,
// since one test checks that it stays absent.
class SampleErrors : public testing::Test {
protected:
    SampleErrors() {
        fs::create_directories(photos);
        for (int photo = 0; photo < 3; ++photo)
            writePhoto(photos + "/" + std::to_string(photo) + ".jpg", smoothPicture(300, 200));
    }

    // Stands first because the two paths below are built from it, and members are initialised in
    // the order of their declaration.
    const TestFolder folder;
    const std::string photos = folder / "photos", out = folder / "out";
};

}  // namespace

TEST_F(SampleErrors, NameThePhotosThatAreNotInTheBook) {
    // The name has 244 bytes, which fits the usual limit of 255 for a single name. So the file can
    // be written, and only its whole path is too long.
    const std::string tooLong = photos + "/" + std::string(240, 'n') + ".jpg";
    ASSERT_GE(tooLong.size(), 260u);
    writeFile(photos + "/empty.jpg", "");
    writeFile(photos + "/letter.jpg", "Dear Sir or Madam");
    writeFile(photos + "/cmyk.jpg", writeWithLibjpeg(smoothPicture(64, 64, 4), 90));
    writeFile(photos + "/cut.jpg", readFile(ZEL_FIXTURES "/cut_60.jpg"));
    writeFile(tooLong, readFile(photos + "/0.jpg"));
    // The byte FC alone is no UTF-8, so the report shows U+FFFD in its place. The next file really
    // has U+FFFD in its name, which is valid and must not be taken for a broken one.
    writeFile(photos + "/Z\xFCrich.jpg", readFile(photos + "/0.jpg"));
    writeFile(photos + "/lost \uFFFD.jpg", readFile(photos + "/0.jpg"));
    writeFile(photos + "/phone.heic", "");
    writeFile(photos + "/phone.MP4", "");
    fs::create_directories(photos + "/2024");
    // Nothing lies at the target, so this link leads nowhere.
    fs::create_symlink(folder / "card/1.jpg", photos + "/away.jpg");
    // The run below gets this link and an empty title. The book must then be called Summer after
    // the link, not photos after its target.
    fs::create_symlink(photos, folder / "Summer");
    const SampleRun run = runSample("PRINTED", "", folder / "Summer", out);
    // Exit 3 means that there is a book but something was left out; 1 means that there is no book.
    EXPECT_EQ(run.exit, 3);
    for (const char* words : {"empty.jpg is no picture", "letter.jpg is no picture", "cmyk.jpg is a CMYK photo",
                              "nn.jpg has too long a path", "Z\uFFFDrich.jpg has a name that is not in UTF-8",
                              "away.jpg is missing", "1 photo of a kind", "1 video", "1 folder"})
        EXPECT_NE(run.said.find(words), run.said.npos) << words << " in\n" << run.said;
    for (const char* fine : {"cut.jpg", "lost \uFFFD.jpg"})
        EXPECT_EQ(run.said.find(fine), run.said.npos) << fine << " in\n" << run.said;
    EXPECT_TRUE(fs::exists(out + "/overview.jpg"));
    // A text of its own, and no part of a path.
    EXPECT_NE(readFile(out + "/book.prj").find("\0\0S\0u\0m\0m\0e\0r\0\0\0"s), std::string::npos) << "the title";
}

TEST_F(SampleErrors, NameTheFirstPhotoWithoutRoom) {
    // Adds 93 names without copying a photo. Adding 100 gives all of them three digits, so their
    // order by name is that of their numbers. The last of the 96 is more195.jpg, and as it alone
    // finds no room, the book holds 95.
    for (int photo = 3; photo < 96; ++photo)
        fs::create_hard_link(photos + "/0.jpg", photos + "/more" + std::to_string(100 + photo) + ".jpg");
    const SampleRun run = runSample("FLAT", "", photos, out);
    EXPECT_EQ(run.exit, 3) << run.said;
    EXPECT_NE(run.said.find("1 photo for which the book has no room, from more195.jpg on"), run.said.npos) << run.said;
}

TEST_F(SampleErrors, EndWithoutABook) {
    fs::create_directories(folder / "two");
    for (const char* name : {"0.jpg", "1.jpg"}) fs::copy_file(photos + "/" + name, folder / "two/" + name);
    fs::create_directories(folder / "mine");
    // The application writes a file of this name too, but must leave alone a folder where it did
    // not do so.
    writeFile(folder / "mine/overview.jpg", "my own");
    writeFile(folder / "file", "");
    // Not even root can create /proc/book. The 230 letters would do as a name, so it is the path
    // that is refused.
    const struct {
        std::string photos, out;
        const char* words;
    } cases[] = {
        {folder / "nowhere", out, "There is no folder"},
        {folder / "two", out, "at least 3 photos"},
        {photos, folder / "mine", "holds other files"},
        {photos, photos, "holds other files"},
        {photos, folder / "file", "is a file"},
        {photos, "/proc/book", "cannot be written"},
        {photos, folder / std::string(230, 'x'), "is too long"},
    };
    for (const auto& wrong : cases) {
        const SampleRun run = runSample("PRINTED", "", wrong.photos, wrong.out);
        EXPECT_EQ(run.exit, 1) << run.said;
        EXPECT_NE(run.said.find(wrong.words), run.said.npos) << wrong.words << " in\n" << run.said;
        // Java begins the lines of a stack trace like this.
        EXPECT_EQ(run.said.find("\tat "), run.said.npos) << "a stack trace:\n" << run.said;
    }
    EXPECT_FALSE(fs::exists(out));
    EXPECT_EQ(readFile(folder / "mine/overview.jpg"), "my own");
    // Counts the entries: a refused run may not leave even a new file beside the old ones.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder / "mine"), {}), 1);
    EXPECT_EQ(std::distance(fs::directory_iterator(photos), {}), 3);
}

TEST_F(SampleErrors, NameAFolderThatMayNotBeRead) {
    fs::permissions(photos, fs::perms::none);
    // Root reads everything, unless it gives that up.
    const char* const before = geteuid() ? "" : "setpriv --inh-caps=-all --bounding-set=-dac_override,-dac_read_search";
    // For root the prefix drops the two capabilities that override file permissions, in this run
    // only.
    const SampleRun run = runSample("PRINTED", "", photos, out, before);
    // Comes before the checks, so that the folder can be read and emptied again whatever they
    // find.
    fs::permissions(photos, fs::perms::owner_all);
    EXPECT_EQ(run.exit, 1);
    EXPECT_NE(run.said.find("You may not read the folder " + photos), run.said.npos) << run.said;
}

TEST_F(SampleErrors, TellWhatTheThemeLacks) {
    const struct {
        std::string file, reason;
        int exit;
    } cases[] = {
        {"printed/printed.prj", "printed.prj: it is missing or damaged", 1},
        {"catalog.xml", "its product is not in the catalogue", 1},
        {"module.xml", "module.xml\"", 1},
        {"material.prj", "material.prj\"", 3},  // a book with a white cover
        {"printed/cover/printed.cover", "no cover beside it", 3},
    };
    for (const auto& wrong : cases) {
        // A new copy for each case, so that just one file is missing at a time.
        const TestFolder changed;
        fs::copy(ZEL_THEME, changed / "theme", fs::copy_options::recursive);
        fs::remove(changed / ("theme/" + wrong.file));
        const SampleRun run = runSample("PRINTED", "Ahoy", photos, changed / "out", "", changed / "theme");
        EXPECT_EQ(run.exit, wrong.exit) << wrong.file;
        EXPECT_NE(run.said.find(wrong.reason), run.said.npos) << wrong.reason << " in\n" << run.said;
        if (run.exit == 1) continue;
        // The book holds text as UTF-16, hence the zero bytes between the letters. Without a cover
        // the title must be dropped, not moved to a page.
        EXPECT_EQ(readFile(changed / "out/book.prj").find("A\0h\0o\0y"s), std::string::npos) << "a title on a page";
    }
}

TEST_F(SampleErrors, KeepTheEarlierBookWhenTheDiskIsFull) {
    ASSERT_EQ(runSample("PRINTED", "", photos, out).exit, 0);
    // Its size also sets the limit below. Shells count in blocks of 512 or 1024 bytes, so size /
    // 2048 blocks are a quarter or half of the book: for 400 KiB that is 200 blocks, or 100 to 200
    // KiB.
    const std::string before = readFile(out + "/book.prj");
    // Room for the small files that come before the book.
    const SampleRun run =
        runSample("PRINTED", "", photos, out, "ulimit -f " + std::to_string(before.size() / 2048) + ";");
    EXPECT_EQ(run.exit, 1) << run.said;
    EXPECT_EQ(readFile(out + "/book.prj"), before);
}

TEST(SampleCommand, ExplainsItself) {
    const std::string demo = quoted(ZEL_SOURCES "/demo.sh");
    // The words go to the shell unquoted, so the last case arrives as three arguments. Exit 2
    // stands for a wrong call.
    for (const char* wrong : {"--help", "--title", "a b c"}) {
        const int status = std::system((demo + " " + wrong + " 2>/dev/null").c_str());
        EXPECT_EQ(WEXITSTATUS(status), 2) << wrong;
    }
    // This call is well formed, so it fails with 1 like other runs without a book.
    EXPECT_EQ(WEXITSTATUS(std::system((demo + " /no/such/folder 2>/dev/null").c_str())), 1);
}
#endif
