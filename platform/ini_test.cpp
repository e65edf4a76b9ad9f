/*
 * Writes an INI file through the handle calls and compares it byte by byte, with refused entries
 * mixed in to show that they leave no trace. A second test covers handles that cannot be made.
 */
#include "platform/platform.h"
#include "testing/folder.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

int32_t write(MIniHandle ini, const char* section, const char* key, const char* value, uint32_t type = 2) {
    // Without a value the length is 0, because strlen must not be given null.
    const MIniEntry entry{section, key, value, type, value ? static_cast<uint32_t>(std::strlen(value)) : 0};
    return MIniWriteS(ini, &entry);
}

TEST(Ini, SectionsInOrderOfFirstUseKeysInOrderOfWriting) {
    const TestFolder folder;
    const std::string path = folder / "info.ini";
    writeFile(path, "old");
    const MIniHandle ini = MIniStartS(path.c_str());
    ASSERT_TRUE(ini);
    EXPECT_TRUE(write(ini, "FileList", "Zebra", "1"));
    EXPECT_TRUE(write(ini, "PageSound", "Name", "sound=1.aac"));
    EXPECT_TRUE(write(ini, "FileList", "Ape", ""));
    // Shorter than its text on purpose: only "123" may arrive.
    const MIniEntry part{"FileList", "Part", "12345", 2, 3};
    EXPECT_TRUE(MIniWriteS(ini, &part));

    EXPECT_FALSE(write(ini, "FileList", "Caption", "first\nFileCount=9"));
    EXPECT_FALSE(write(ini, "FileList", "A\rB", "1"));
    // This section name would close its own bracket and open a second section.
    EXPECT_FALSE(write(ini, "New]\n[FileList", "A", "1"));
    EXPECT_FALSE(write(ini, "FileList", "A", "1", 3)) << "no text";
    EXPECT_FALSE(write(ini, "FileList", "A", nullptr));
    EXPECT_FALSE(write(ini, "FileList", nullptr, "1"));
    EXPECT_FALSE(write(ini, nullptr, "A", "1"));
    EXPECT_FALSE(MIniWriteS(ini, nullptr));
    // The old file has to stay readable until MIniEndS.
    EXPECT_EQ(readFile(path), "old");
    EXPECT_TRUE(MIniEndS(ini));
    // "Ape" was written after "PageSound" had begun, yet stands with its own section.
    EXPECT_EQ(readFile(path), "[FileList]\nZebra=1\nApe=\nPart=123\n[PageSound]\nName=sound=1.aac\n");
}

TEST(Ini, TellsWhenThereCanBeNoFile) {
    const TestFolder folder;
    EXPECT_FALSE(MIniStartS((folder / "no/info.ini").c_str()));
    EXPECT_FALSE(MIniStartS(nullptr));
    EXPECT_FALSE(write(nullptr, "A", "B", "C"));
    EXPECT_FALSE(MIniEndS(nullptr));
}

}  // namespace
