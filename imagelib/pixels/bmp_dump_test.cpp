/*
 * Dumps one small picture for each kind of header and checks sizes, offsets and the first pixel
 * byte in the file, then two paths that must fail.
 */
#include "imagelib/pixels/bmp_dump.h"

#include <gtest/gtest.h>

#include <vector>

#include "testing/folder.h"

TEST(BmpDump, WritesHeadersForEachDepth) {
    const TestFolder folder;
    const std::string path = folder / "dump.bmp";
    const struct {
        int32_t width, height, bits;
        // For 2 pixels of 16 bits, 54 + 4 masks of 4 bytes put the pixels at 70, and one line of 4
        // bytes makes 74.
        uint32_t fileBytes, offset, compression;
    } kCases[] = {{3, 2, 24, 78, 54, 0}, {10, 1, 1, 66, 62, 0}, {2, 1, 16, 74, 70, 3}, {4, 1, 8, 1082, 1078, 0}};
    for (const auto& c : kCases) {
        std::vector<char> pixels(c.fileBytes - c.offset, 'p');
        ASSERT_EQ(MdUtilsSaveAsBmp(path.c_str(), pixels.data(), c.width, c.height, c.bits), 1);
        const std::string file = readFile(path);
        ASSERT_EQ(file.size(), c.fileBytes);
        EXPECT_EQ(file[2] | file[3] << 8, int(c.fileBytes));
        EXPECT_EQ(file[10] | file[11] << 8, int(c.offset));
        EXPECT_EQ(file[28], c.bits);
        EXPECT_EQ(file[30], c.compression);
        EXPECT_EQ(file[c.offset], 'p');
    }
    EXPECT_EQ(MdUtilsSaveAsBmp("/no/such/folder/x.bmp", "0123", 1, 1, 24), 0);
    // This device opens but has no room, so the failure comes after opening.
    EXPECT_EQ(MdUtilsSaveAsBmp("/dev/full", "0123", 1, 1, 24), 0);
}
