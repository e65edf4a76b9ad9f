/*
 * Runs the codec benchmark on fixture pictures and checks its log by counting phrases. The first
 * test adds three reports to one log and cuts out each new one by the length of the text before
 * it, so its calls must keep their order. The second checks the codes for refused run counts and a
 * file that can't be opened.
 */
#include <string>

#include "imagelib/bitmap/test_bitmap.h"
#include "testing/folder.h"

namespace {

// Goes on one character after each match, so overlapping ones count too: "aa" is found twice in
// "aaa".
int countOf(const std::string& text, const std::string& part) {
    int found = 0;
    for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++found;
    return found;
}

}  // namespace

TEST(Benchmark, AddsItsReportToTheLog) {
    const TestFolder folder;
    const std::string log = folder / "times.txt", photo = fixturePath("420_640x481.jpg"), encoded = folder / "out.jpg";
    writeFile(log, "before\r\n");
    const uint32_t quality = 80;
    ASSERT_EQ(MdUtilsBenchmark(photo.c_str(), 0, &quality, 320, 240, kColorRgb24, log.c_str(), 2), kOk);
    const std::string brief = readFile(log);
    EXPECT_TRUE(brief.starts_with("before\r\n----SourceFilePath=" + photo + "\r\n")) << brief;
    EXPECT_EQ(countOf(brief, "CostTime("), 11);
    EXPECT_EQ(countOf(brief, "fail!"), 0) << brief;
    EXPECT_EQ(countOf(brief, "ms,)\r\n"), 11);
    EXPECT_EQ(countOf(brief, "----File original PixelFormat: YUV420 Planar\r\n"), 1);
    EXPECT_EQ(countOf(brief, "Decode to 320x240-Nearest R8G8B8 FitIn NO I/O) ="), 1);

    ASSERT_EQ(MdUtilsBenchmarkEx(photo.c_str(), encoded.c_str(), &quality, 320, 240, kColorRgb24, log.c_str(), 1), kOk);
    const std::string detailed = readFile(log).substr(brief.size());
    EXPECT_EQ(countOf(detailed, "CostTime("), 18);
    EXPECT_EQ(countOf(detailed, "fail!"), 0) << detailed;
    TestBitmap bitmap(kColorRgb24);
    const ZMCMHandle manager = MdUtils_CreateZMCM();
    // Format 0 has the header read, so this shows that the encode path received a loadable
    // picture.
    EXPECT_EQ(MdBitmapLoad2(manager, encoded.c_str(), 0, &bitmap), kOk);
    MdUtils_DestroyZMCM();

    ASSERT_EQ(
        MdUtilsBenchmarkEx(fixturePath("png_rgb8.png").c_str(), nullptr, &quality, 32, 24, kColorRgb24, log.c_str(), 1),
        kOk);
    const std::string png = readFile(log).substr(brief.size() + detailed.size());
    EXPECT_EQ(countOf(png, "CostTime("), 3);
    // Counts can't be negative, so a sum of 0 means that neither phrase occurs.
    EXPECT_EQ(countOf(png, "fail!") + countOf(png, "Dest Size"), 0) << png;
}

TEST(Benchmark, RefusesWhatItCannotTime) {
    const std::string photo = fixturePath("420.jpg");
    // The nearest values outside the accepted 1 to 30.
    for (const int32_t runs : {0, 31})
        EXPECT_EQ(MdUtilsBenchmark(photo.c_str(), 0, nullptr, 32, 24, kColorRgb24, nullptr, runs), kBadArgument);
    EXPECT_EQ(MdUtilsBenchmark((photo + "x").c_str(), 0, nullptr, 32, 24, kColorRgb24, nullptr, 1), kOpenFailed);
}
