/*
 * Tests that a file is replaced as a whole or not at all, using real files in a test folder. Most
 * cases write through stream(), then either commit or drop the object, and look at the content and
 * at the number of entries, which shows whether a temporary file was left behind. Full disks and
 * killed processes are played through in forked children, so that limits and signals do not touch
 * the test itself.
 */
#include "platform/new_file.h"

#include "platform/platform.h"
#include "testing/folder.h"

#include <gtest/gtest.h>

#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <functional>
#include <vector>

namespace {

void put(MStreamHandle stream, const std::string& text) {
    // A failed ASSERT leaves only this function; the calling test goes on.
    ASSERT_EQ(MStreamWrite(stream, text.data(), static_cast<uint32_t>(text.size())), text.size());
}

// The permission bits without the file type, or 0 when there is no such file.
mode_t rightsOf(const std::string& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0 ? status.st_mode & 07777 : 0;
}

TEST(NewFile, ReplacesTheOldOneOnlyWhenCommitted) {
    const TestFolder folder;
    const std::string path = folder / "photo";
    writeFile(path, "old");
    chmod(path.c_str(), 0640);
    {
        // Ends without commit(), so its destructor removes the temporary file.
        const NewFile given(path);
        put(given.stream(), "given up");
    }
    EXPECT_EQ(readFile(path), "old");

    NewFile file(path);
    put(file.stream(), "new content");
    EXPECT_EQ(readFile(path), "old");
    EXPECT_TRUE(file.commit());
    EXPECT_EQ(readFile(path), "new content");
    // The temporary file is made with default rights; these were copied from the old file.
    EXPECT_EQ(rightsOf(path), 0640u);
    EXPECT_FALSE(file.stream());
    EXPECT_FALSE(file.commit());
    EXPECT_EQ(folder.entries(), 1u);
}

TEST(NewFile, FollowsLinksToTheirFile) {
    const TestFolder folder;
    std::filesystem::create_directory(folder / "real");
    writeFile(folder / "real/photo", "old");
    std::filesystem::create_symlink("real/photo", folder / "near");
    // A chain of two: "far" holds a full path to "near", whose own target is relative and counts
    // from the folder "near" lies in.
    std::filesystem::create_symlink(folder / "near", folder / "far");
    std::filesystem::create_symlink("real/fresh", folder / "dangling");
    std::filesystem::create_symlink("circle", folder / "circle");

    for (const char* link : {"far", "dangling"}) {
        NewFile file(folder / link);
        ASSERT_TRUE(file.stream()) << link;
        put(file.stream(), link);
        EXPECT_TRUE(file.commit()) << link;
        // The rename must hit the file at the end of the chain. Done on the link's own path, it
        // would put a plain file in the link's place.
        EXPECT_TRUE(std::filesystem::is_symlink(folder / link)) << link;
    }
    EXPECT_EQ(readFile(folder / "real/photo"), "far");
    EXPECT_EQ(readFile(folder / "real/fresh"), "dangling");
    // Following stops after 40 links and yields no target.
    EXPECT_FALSE(NewFile(folder / "circle").stream());
}

TEST(NewFile, ReplacesNothingButFiles) {
    const TestFolder folder;
    // Among these are a folder, a device, a file whose folder does not exist, and an empty path.
    for (const std::string& path :
         {folder.path(), folder / "", std::string("/dev/full"), folder / "no/such", std::string()}) {
        NewFile file(path);
        EXPECT_FALSE(file.stream()) << path;
        EXPECT_FALSE(file.commit()) << path;
    }
    EXPECT_EQ(folder.entries(), 0u);
}

TEST(NewFile, AnOpenStreamGoesOnWithTheNewFile) {
    const TestFolder folder;
    writeFile(folder / "before", "0123456789");
    const MStreamHandle photo = MStreamOpenFromFileS((folder / "before").c_str(), kOpenToChange);
    ASSERT_TRUE(photo);
    char bytes[4];
    // Moves the position to 4, where the stream must still stand after the commit.
    ASSERT_EQ(MStreamRead(photo, bytes, 4), 4u);
    // The stream finds its file also under another name.
    std::filesystem::rename(folder / "before", folder / "photo");

    {
        const NewFile given(photo);
        put(given.stream(), "given up");
    }
    EXPECT_EQ(MStreamGetSize(photo), 10u);

    NewFile file(photo);
    ASSERT_TRUE(file.stream());
    put(file.stream(), "abcdefghijklmnop");
    ASSERT_TRUE(file.commit());
    // All 16 letters are visible through the old handle, whose position 4 now falls on "efgh".
    EXPECT_EQ(MStreamGetSize(photo), 16u);
    EXPECT_EQ(MStreamTell(photo), 4u);
    ASSERT_EQ(MStreamRead(photo, bytes, 4), 4u);
    EXPECT_EQ(std::string(bytes, 4), "efgh");
    // Lands at position 8, over "ij", and must reach the new file rather than the replaced one.
    put(photo, "IJ");
    EXPECT_NE(MStreamClose(photo), 0);
    EXPECT_EQ(readFile(folder / "photo"), "abcdefghIJklmnop");
    EXPECT_EQ(folder.entries(), 1u);
}

TEST(NewFile, DoesNotStartFromStreamsThatCannotWriteAFile) {
    const TestFolder folder;
    writeFile(folder / "a", "old");
    // One file stream that may not write, one stream that is no file, and null.
    const MStreamHandle streams[] = {MStreamOpenFromFileS((folder / "a").c_str(), kOpenToRead),
                                     MStreamOpenFromMemoryBlock(nullptr, 0), MStreamHandle{}};
    for (const MStreamHandle stream : streams) {
        EXPECT_FALSE(NewFile(stream).stream());
        MStreamClose(stream);
    }
    const MStreamHandle gone = MStreamOpenFromFileS((folder / "a").c_str(), kOpenToChange);
    // Removing an open file takes away its name, which leaves no path to replace.
    std::filesystem::remove(folder / "a");
    EXPECT_FALSE(NewFile(gone).stream());
    MStreamClose(gone);
}

// The answer of `work`, run in a process of its own; -1 when that was killed.
int inOtherProcess(const std::function<bool()>& work) {
    const pid_t child = fork();
    // _exit skips the exit handlers and buffers inherited from the parent. True becomes 1, false
    // 0.
    if (child == 0) _exit(work());
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

TEST(NewFile, TheOldFileOutlivesAFullDiskAndAKilledProcess) {
    const TestFolder folder;
    const std::string path = folder / "photo";
    const std::string old(50'000, 'o');
    writeFile(path, old);
    const std::vector<uint8_t> data(10'000, 'n');

    const int committed = inOtherProcess([&] {
        const rlimit limit{100'000, 100'000};
        setrlimit(RLIMIT_FSIZE, &limit);
        // Going over the size limit raises this signal, which would end the child. Ignored, it
        // lets the write fail with an error, as on a full disk.
        signal(SIGXFSZ, SIG_IGN);
        NewFile file(path);
        // A writer that does not look at the answers.
        for (int i = 0; i < 30; ++i) MStreamWrite(file.stream(), data.data(), static_cast<uint32_t>(data.size()));
        // 300,000 bytes were sent against a limit of 100,000, so this must be false although no
        // write was checked.
        return file.commit();
    });
    EXPECT_EQ(committed, 0);
    EXPECT_TRUE(readFile(path) == old);
    EXPECT_EQ(folder.entries(), 1u);

    const int killed = inOtherProcess([&] {
        NewFile file(path);
        for (int i = 0; i < 30; ++i) MStreamWrite(file.stream(), data.data(), static_cast<uint32_t>(data.size()));
        // Brings the bytes into the temporary file, so that the kill leaves a partly written one.
        MStreamFlush(file.stream());
        raise(SIGKILL);
        return file.commit();
    });
    EXPECT_EQ(killed, -1);
    // The entries are not counted here: no destructor ran, so the temporary file may remain.
    EXPECT_TRUE(readFile(path) == old);
}

TEST(NewFile, RemovesWhatKilledProcessesHaveLeft) {
    const pid_t dead = fork();
    if (dead == 0) _exit(0);
    // Until it is waited for, an ended child still counts as existing, and its files would be
    // spared.
    waitpid(dead, nullptr, 0);

    // The parent process serves as a maker that is alive.
    const std::string ofDead = ".new-" + std::to_string(dead), ofLiving = ".new-" + std::to_string(getppid());
    // A file goes only if its maker is dead, it is at least 60 minutes old, and its name is
    // exactly the prefix, a process, a dash and a number. Each entry that stays breaks one of
    // these.
    const struct {
        std::string name;
        int minutes;
        bool stays;
    } files[] = {
        {ofDead + "-0", 61, false}, {ofDead + "-12", 59, true},  {ofLiving + "-0", 61, true}, {ofDead, 61, true},
        {ofDead + "-1a", 61, true}, {ofDead + "-1-2", 61, true}, {".new-photo", 61, true},    {"photo", 61, true},
    };
    const TestFolder folder;
    for (const auto& [name, minutes, stays] : files) {
        writeFile(folder / name, "text");
        const auto written = std::filesystem::file_time_type::clock::now() - std::chrono::minutes(minutes);
        std::filesystem::last_write_time(folder / name, written);
    }
    // Starting a replacement is what cleans the folder. "photo" itself stays because the commit
    // puts a new file there.
    EXPECT_TRUE(NewFile(folder / "photo").commit());
    for (const auto& file : files) EXPECT_EQ(std::filesystem::exists(folder / file.name), file.stays) << file.name;
}

}  // namespace
