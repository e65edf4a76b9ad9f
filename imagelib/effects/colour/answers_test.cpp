#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

// Which layouts each effect takes, and what hosts are told about it. The two differ: hosts have always heard "no" for
// many effects that work.
TEST(ColourEffects, TakeTheseLayouts) {
    enum Layouts : uint32_t {
        k24 = 1,
        k32 = 2,
        k565 = 4,
        kOtherRgb = 8,
        kGray = 16,
        k420 = 32,
        kJpeg420 = 64,
        kOtherYuv = 128,
        kNv21 = 256,
        kRgb = k24 | k32 | k565 | kOtherRgb,
        kYuv = k420 | kJpeg420 | kOtherYuv | kNv21,
        kAll = kRgb | kGray | kYuv,
    };
    constexpr struct {
        uint32_t color;
        Layouts layout;
    } kColors[] = {{kColorBgr24, k24},
                   {kColorRgb24, k24},
                   {kColorBgra32, k32},
                   {kColorRgba32, k32},
                   {kColorRgb565, k565},
                   {kColorBgr565, kOtherRgb},
                   {kColorRgb555, kOtherRgb},
                   {kColorAbgr32, kOtherRgb},
                   {kColorGray8, kGray},
                   {kColorYuvPlanar22, k420},
                   {kColorYuvPlanar22 | kYuvBt601Full, kJpeg420},
                   {kColorYuvPlanar11, kOtherYuv},
                   {kColorYuvPlanar21, kOtherYuv},
                   {kColorNv21, kNv21}};
    constexpr struct {
        uint32_t effect, layouts;
        bool forRgb, forYuv, forGray, keepsArea;
    } kCases[] = {
        {0x1300, kRgb | kGray | kNv21, true, false, true, true},
        {0x1400, kRgb, true, false, false, true},
        {0x1700, kAll, true, true, true, true},
        {0x1800, kAll, true, true, true, true},
        {0x1900, kAll, false, false, false, true},
        {0x1F00, kRgb, true, false, false, true},
        {0x2100, kRgb | kGray, true, false, true, true},
        {0x2700, kRgb | kYuv, true, true, false, true},
        {0x2800, kAll, true, true, true, true},
        {0x2D00, kRgb, true, false, false, true},
        {0x2E00, kRgb, true, false, false, true},
        {0x2F00, kAll, true, true, true, true},
        {0x3000, kRgb | kGray, true, false, true, true},
        {0x3300, kRgb, true, false, false, true},
        {0x3C00, kRgb, true, false, false, true},
        {0x3D00, kRgb, true, false, false, true},
        {0x4800, kRgb, true, false, false, true},
        {0x4900, kRgb, true, false, false, true},
        {0x4A00, kAll, true, true, true, true},
        {0x4E00, kRgb, true, true, true, false},
        {0x5000, k24 | k420 | kNv21, true, false, false, false},
        {0x5800, k24 | k565 | k420 | kNv21, false, false, false, false},
        {0x5E00, k24 | k420 | kNv21, false, false, false, false},
        {0x5F00, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6000, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6400, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6100, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6200, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6300, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6A00, k24 | kNv21, false, false, false, false},
        {0x6F00, k24 | k32, false, false, false, false},
        {0x7000, k24 | k32, false, false, false, false},
        {0x7100, k24 | k32, false, false, false, false},
        {0x7200, k24 | k32, false, false, false, false},
        {0x7300, k24 | k32 | kNv21, false, false, false, false},
        {0x7500, k24 | k32, false, false, false, false},
        {0x7600, k24 | k32, false, false, false, false},
        {0x7800, k24 | k32, false, false, false, false},
        {0x7900, k24 | k32, false, false, false, false},
    };
    const std::vector<SampleRecord> records = sampleRecords();
    for (const auto& c : kCases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.effect);
        const auto found = std::find_if(records.begin(), records.end(),
                                        [&](const SampleRecord& record) { return record.effect == c.effect; });
        ASSERT_NE(found, records.end());
        SampleRecord record = *found;
        for (const auto& [color, layout] : kColors) {
            MIPEffect effect = record.given();
            const MIPEffectList list = {&effect, 1, 0};
            const MBITMAP bitmap = {color, 9, 9, {}, {}};
            MIPHandle handle = nullptr;
            EXPECT_EQ(MIPCreate(&bitmap, &bitmap, &list, &handle), c.layouts & layout ? kOk : kUnsupported)
                << "colour " << std::hex << color;
            MIPDestroy(handle);
        }
        EXPECT_EQ(MIPIsSupport(kColorRgb24, c.effect), c.forRgb);
        EXPECT_EQ(MIPIsSupport(kColorYuvPlanar22, c.effect), c.forYuv);
        EXPECT_EQ(MIPIsSupport(kColorGray8, c.effect), c.forGray);
        EXPECT_EQ(MIPIsSameInOutArea(c.effect), c.keepsArea);
    }
}
