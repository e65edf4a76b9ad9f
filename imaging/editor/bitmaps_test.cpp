/*
 * Checks where pixels land when bitmaps at different rectangles are copied, how blending weighs
 * them, and how ids and buffer sizes are worked out. PlacedBitmap ties a bitmap to its rectangle,
 * so a test can fill the source, run the call and compare both sides by the same coordinates.
 * Cases stand in tables, some of them crossed with colour ids, and the copy tests count mismatches
 * in their loops, so that a failure gives one message instead of one for each pixel.
 */
#include "imaging/editor/bitmaps.h"

#include "imaging/editor/geometry.h"
#include "imaging/editor/test_editor.h"
#include "testing/guard.h"

namespace {

// A bitmap that lies at a rectangle, with planes that end at unreadable pages. Chroma begins at the cell that the
// rectangle's corner lies in.
class PlacedBitmap {
public:
    PlacedBitmap(uint32_t colorId, const __tag_rect& where) : place(where) {
        EXPECT_EQ(PixelFormat::of(colorId, &format), kOk);
        bitmap = {colorId, widthOf(where), heightOf(where), {}, {}};
        for (int i = 0; i < format.planes; ++i) {
            const __tag_rect samples = samplesOfPlane(i);
            // No padding, so a row copied too far runs into the next one, and at the last row into
            // the unreadable page.
            bitmap.pitch[i] = widthOf(samples) * format.bytes();
            m_blocks.push_back(std::make_unique<GuardedBlock>(size_t(bitmap.pitch[i]) * size_t(heightOf(samples))));
            bitmap.plane[i] = m_blocks.back()->data();
        }
    }
    __tag_rect samplesOfPlane(int plane) const {
        const int h = plane ? format.horizontal : 1, v = plane ? format.vertical : 1;
        // A cell counts as soon as one pixel lies in it: {5, 3, 20, 11} at 2 by 2 gives {2, 1, 10,
        // 6}, which is 8 by 5 samples. The corner is rounded towards zero, so places before the
        // origin are for formats without smaller chroma.
        return {place.left / h, place.top / v, (place.right + h - 1) / h, (place.bottom + v - 1) / v};
    }
    // By coordinates that both bitmaps share.
    uint8_t* at(int plane, int x, int y) {
        // For chroma, x and y count cells, not pixels.
        const __tag_rect samples = samplesOfPlane(plane);
        return bitmap.plane[plane] + (y - samples.top) * bitmap.pitch[plane] + (x - samples.left) * format.bytes();
    }

    MBITMAP bitmap;
    PixelFormat format;
    __tag_rect place;

private:
    std::vector<std::unique_ptr<GuardedBlock>> m_blocks;
};

bool isInside(const __tag_rect& rect, int x, int y) {
    return x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom;
}

constexpr uint8_t kUntouched = 77;

using Bitmaps = EditorTest;

}  // namespace

// Four places by 25 pairs of colours, which takes in row copies, the three RGB loops and the
// converter, the last for RGBA to BGRA.
TEST_F(Bitmaps, CopyWhatTheirPlacesHaveInCommon) {
    const struct {
        const char* why;
        __tag_rect source, destination;
    } places[] = {
        {"a part is asked for", {0, 0, 90, 30}, {13, 4, 61, 25}},
        {"a part is there", {15, 7, 40, 9}, {0, 0, 64, 16}},
        {"before the origin, odd", {-31, -17, 40, 20}, {-9, -5, 30, 4}},
        {"one pixel", {0, 0, 2, 2}, {1, 1, 2, 2}},
    };
    // Where each channel of a pixel lies; -1: it has none.
    const struct {
        uint32_t colorId;
        int channel[4];
    } colours[] = {{kColorRgb24, {0, 1, 2, -1}},
                   {kColorBgr24, {2, 1, 0, -1}},
                   {kColorRgba32, {0, 1, 2, 3}},
                   {kColorBgra32, {2, 1, 0, 3}},
                   {kColorRgbx32, {0, 1, 2, 3}}};
    for (const auto& c : places)
        for (const auto& from : colours)
            for (const auto& to : colours) {
                PlacedBitmap source(from.colorId, c.source), destination(to.colorId, c.destination);
                // Each byte of a pixel takes other bits of a hash of its place, so shifted rows
                // and exchanged channels show.
                for (int y = c.source.top; y < c.source.bottom; ++y)
                    for (int x = c.source.left; x < c.source.right; ++x)
                        for (int i = 0; i < source.format.bytes(); ++i)
                            source.at(0, x, y)[i] = uint8_t(hashAt(x, y, 1) >> 8 * i);
                ASSERT_EQ(MUtilsBitmap2Bitmap(manager, &source.bitmap, &destination.bitmap, &c.source, &c.destination),
                          kOk);
                int wrong = 0;
                for (int y = c.destination.top; y < c.destination.bottom; ++y)
                    for (int x = c.destination.left; x < c.destination.right; ++x)
                        for (int i = 0; i < 4; ++i) {
                            if (to.channel[i] < 0) continue;
                            const bool isCopied = isInside(c.source, x, y);
                            // Pixels outside the source keep the zeros of a new block, and a
                            // source without a fourth byte makes alpha opaque. RGBX lists its
                            // fourth byte as a channel, since it is copied like alpha.
                            const int expected = !isCopied             ? 0
                                                 : from.channel[i] < 0 ? 255
                                                                       : source.at(0, x, y)[from.channel[i]];
                            wrong += destination.at(0, x, y)[to.channel[i]] != expected;
                        }
                EXPECT_EQ(wrong, 0) << c.why << std::hex << ", " << from.colorId << " to " << to.colorId;
            }
}

TEST_F(Bitmaps, KeepChromaWithItsPixels) {
    constexpr __tag_rect kSource = {0, 0, 32, 24};
    // The first place has whole chroma cells and is copied plane by plane. The other two have odd
    // edges and go through the converter, which has to give the same bytes.
    for (const __tag_rect& place : {__tag_rect{4, 2, 20, 10}, __tag_rect{5, 3, 20, 11}, __tag_rect{3, 1, 4, 2}}) {
        PlacedBitmap source(kColorYuvPlanar22, kSource), part(kColorYuvPlanar22, place);
        for (int i = 0; i < 3; ++i) {
            const __tag_rect samples = source.samplesOfPlane(i);
            for (int y = samples.top; y < samples.bottom; ++y)
                for (int x = samples.left; x < samples.right; ++x)
                    *source.at(i, x, y) = uint8_t(hashAt(x, y, uint32_t(i)));
        }
        ASSERT_EQ(MUtilsBitmap2Bitmap(manager, &source.bitmap, &part.bitmap, &kSource, &place), kOk);
        for (int i = 0; i < 3; ++i) {
            const __tag_rect samples = part.samplesOfPlane(i);
            int wrong = 0;
            for (int y = samples.top; y < samples.bottom; ++y)
                for (int x = samples.left; x < samples.right; ++x) wrong += *part.at(i, x, y) != *source.at(i, x, y);
            EXPECT_EQ(wrong, 0) << "plane " << i << " at column " << place.left;
        }
    }
}

TEST_F(Bitmaps, RefusePlacesThatDontFit) {
    constexpr uint32_t kNoColour = 0x12345678;
    const struct {
        const char* why;
        uint32_t from, to;
        __tag_rect source, destination;
        uint32_t result;
    } cases[] = {
        {"nothing is wanted", kNoColour, kNoColour, {0, 0, 8, 8}, {3, 3, 3, 5}, kOk},
        {"neither holds the other", kColorRgb24, kColorRgb24, {0, 0, 8, 8}, {4, 4, 12, 8}, kBadArgument},
        {"unknown colours", kNoColour, kColorRgb24, {0, 0, 8, 8}, {0, 0, 8, 8}, kUnsupported},
        {"too wide to convert", kColorRgb24, kColorRgba32, {0, 0, 16386, 1}, {0, 0, 16386, 1}, kAreaTooLarge},
        {"wide copies are fine", kColorRgb24, kColorRgb24, {0, 0, 16386, 1}, {0, 0, 16386, 1}, kOk},
    };
    // One row of 16386 pixels with 4 bytes is 65544 bytes, the pitch of all cases. The cases with
    // eight rows would need more, but end before a pixel is touched; a new case that copies must
    // fit.
    std::vector<uint8_t> from(70000), to(70000, kUntouched);
    for (const auto& c : cases) {
        const MBITMAP source = {c.from, widthOf(c.source), heightOf(c.source), {65544}, {from.data()}};
        MBITMAP destination = {c.to, widthOf(c.destination), heightOf(c.destination), {65544}, {to.data()}};
        EXPECT_EQ(MUtilsBitmap2Bitmap(manager, &source, &destination, &c.source, &c.destination), c.result) << c.why;
        if (c.result != kOk) {
            EXPECT_EQ(to[0], kUntouched) << c.why;
        }
    }
}

TEST_F(Bitmaps, KeepTheirTransparencyWhenRead) {
    TestBitmap source(kColorRgba32, 64, 48), half(kColorRgba32, 32, 24);
    const Picture picture = smoothPicture(64, 48, 4);
    for (int y = 0; y < 48; ++y) std::copy_n(picture.row(y), picture.pitch(), source.at(0, y));
    ASSERT_EQ(MIMG_Init(image, kImageBitmap, kFormatPng, static_cast<MBITMAP*>(&source)), kOk);
    const __tag_rect all = placeOf(half);
    ASSERT_EQ(MIMG_GetZoomData(image, 32, 24, &all, &half), kOk);
    EXPECT_TRUE(areClose({smoothPicture(32, 24, 4)}, samplesOf(half), {.largest = 12}));
}

// --- Blending

namespace {

// The source is white and the destination zero, so `outcome` is the weight itself.
struct Blend {
    const char* why;
    uint8_t mask;
    bool invert;
    int32_t opacity;  // -1: none
    uint8_t outcome;  // of 255 over 0
};

// 200 is expected to give 199 and, at 50 percent, 99, so the rounding is part of what is tested.
// 15 equals the low threshold, which must be passed before anything is blended.
constexpr Blend kBlends[] = {
    {"in full above the high threshold", 255, false, -1, 255},
    {"in part", 200, false, -1, 199},
    {"not at all below the low threshold", 15, false, -1, 0},
    {"inverted", 0, true, -1, 255},
    {"half as opaque", 200, false, 50, 99},
    {"opaque", 255, false, 100, 255},
    {"transparent", 255, false, 0, 0},
};

}  // namespace

TEST(Blending, WeighsByMaskAndOpacity) {
    const struct {
        uint32_t from, to;
        uint32_t changes;  // the bits of a pixel that white sets
    } pairs[] = {
        {kColorBgr24, kColorBgr24, 0xffffff},  {kColorRgb24, kColorRgb24, 0xffffff},
        {kColorBgr24, kColorRgba32, 0xffffff}, {kColorRgba32, kColorRgba32, 0xffffff},
        {kColorGray8, kColorGray8, 0xff},      {kColorYuvPlanar22, kColorYuvPlanar22, 0xff},
        {kColorBgr24, kColorRgb565, 0xffff},   {kColorBgr565, kColorBgr565, 0xffff},
    };
    for (const Blend& blend : kBlends)
        for (const auto& pair : pairs) {
            constexpr __tag_rect kPlace = {0, 0, 3, 3};
            PlacedBitmap source(pair.from, kPlace), destination(pair.to, kPlace), mask(kColorGray8, kPlace);
            // Three by three pixels have two rows of chroma, as 3 / 2 is rounded up.
            for (int i = 0; i < source.format.planes; ++i)
                std::fill_n(source.bitmap.plane[i], size_t(source.bitmap.pitch[i]) * (i ? 2 : 3), 255);
            std::fill_n(mask.bitmap.plane[0], 9, blend.mask);
            MOPACITYINFO opacity;
            MOpacityInfoSet(&opacity, uint32_t(std::max(blend.opacity, 0)));
            ASSERT_EQ(MUtils_MergeWithAlphaEx(source.bitmap, destination.bitmap, mask.bitmap, blend.invert, nullptr,
                                              blend.opacity < 0 ? nullptr : &opacity, kLowThreshold, kHighThreshold),
                      kOk);
            // The mask drops the fourth byte: the destination's alpha has to stay 0, even under a
            // source whose own is 255.
            uint32_t expected = 0x01010101u * blend.outcome & pair.changes;
            // The outcome cut to 5, 6 and 5 bits: 199 gives 0xc000 | 0x620 | 0x18 = 0xc638.
            if (pair.changes == 0xffff)
                expected = (blend.outcome & 0xf8) << 8 | (blend.outcome & 0xfc) << 3 | blend.outcome >> 3;
            uint32_t pixel = 0;
            // The last pixel, next to the unreadable page. `pixel` begins as 0, so shorter formats
            // leave its upper bytes clear.
            std::memcpy(&pixel, destination.at(0, 2, 2), size_t(destination.format.bytes()));
            EXPECT_EQ(pixel, expected) << blend.why << std::hex << ", " << pair.from << " over " << pair.to;
            if (destination.format.planes == 3) {
                EXPECT_EQ(*destination.at(2, 1, 1), blend.outcome) << blend.why;
            }
        }
    // These bitmaps have no planes, so the pair must be refused before a pixel is read.
    MBITMAP rgb = {kColorRgb24, 1, 1, {}, {}}, bgra = {kColorBgra32, 1, 1, {}, {}};
    EXPECT_EQ(MUtils_MergeWithAlphaEx(rgb, bgra, rgb, false, nullptr, nullptr, 15, 239), kUnsupported);
}

TEST(Blending, ChromaFollowsTheMaskOfItsFirstPixel) {
    // Over 4:2:0 from an odd corner: the first cells are one pixel wide and high.
    constexpr __tag_rect kPlace = {1, 1, 6, 4};
    PlacedBitmap source(kColorYuvPlanar22, kPlace), destination(kColorYuvPlanar22, kPlace), mask(kColorGray8, kPlace);
    std::fill_n(source.bitmap.plane[1], 6, 255);
    // Each of these is the first pixel of its cell: (1, 1) of cell (0, 0), (2, 2) of cell (1, 1)
    // and (4, 1) of cell (2, 0). Cells whose first pixel isn't listed keep their 0.
    for (const auto& [x, y] : {std::pair{1, 1}, {2, 2}, {4, 1}}) *mask.at(0, x, y) = 255;
    // The place has to be passed, as its odd corner decides which pixels share a cell.
    ASSERT_EQ(MUtils_MergeWithAlphaEx(source.bitmap, destination.bitmap, mask.bitmap, false, &kPlace, nullptr, 15, 239),
              kOk);
    const uint8_t expected[2][3] = {{255, 0, 255}, {0, 255, 0}};
    for (int y = 0; y < 2; ++y)
        for (int x = 0; x < 3; ++x) EXPECT_EQ(*destination.at(1, x, y), expected[y][x]) << x << ' ' << y;
}

// --- Colour ids and sizes

TEST(WorkingColour, IsTheSmallerChromaOfTheTwo) {
    // RGB sets no limit of its own: beside 0x50003800 that id comes back as it is, and two RGB ids
    // still give a YUV one.
    const struct {
        uint32_t a, b, result;
    } cases[] = {
        {0x50000800, 0x50001811, 0x50001811},  {0x50002801, 0x50000810, 0x50002811},
        {0x50000810, 0x50000810, 0x50000810},  {kColorRgb24, 0x50003800, 0x50003800},
        {0x64002000, kColorRgb24, 0x50002811}, {kColorRgb24, kColorRgb24, 0x50001811},
    };
    for (const auto& c : cases) EXPECT_EQ(MGetYuvFormat(c.a, c.b), c.result) << std::hex << c.a << ' ' << c.b;
    EXPECT_FALSE(MIsSupportedYUV(0x50004811)) << "there are four standards";
}

TEST(BufferSizes, HaveRoomForWholeMcusAndNoOverflow) {
    MBITMAP bitmap = {kColorYuvPlanar22, 20, 17, {}, {}};
    // 20 by 17 pixels grow to whole blocks of 16, so 32 by 32 samples and twice 16 by 16, 1536
    // bytes in all. One byte less is refused and leaves the planes null.
    std::vector<uint8_t> buffer(32 * 32 + 2 * 16 * 16);
    EXPECT_EQ(MUtilsBitmapAttachBuffer(&bitmap, buffer.data(), uint32_t(buffer.size()) - 1, 32), kBadArgument);
    EXPECT_EQ(bitmap.plane[0], nullptr);
    ASSERT_EQ(MUtilsBitmapAttachBuffer(&bitmap, buffer.data(), uint32_t(buffer.size()), 32), kOk);
    EXPECT_EQ(bitmap.plane[1] - bitmap.plane[0], 32 * 32);
    EXPECT_EQ(bitmap.plane[2] - bitmap.plane[1], 16 * 16);

    PixelFormat format;
    PixelFormat::of(kColorRgba32, &format);
    int32_t pitch[3], lines = 0;
    uint32_t bytes = 0;
    // 600000000 * 4 is 2400000000, more than an int32_t pitch can hold.
    EXPECT_EQ(MGetLineBytes(format, 600000000, pitch), kNoMemory);
    ASSERT_EQ(MGetLineBytes(format, 60000, pitch), kOk);
    // 240000 bytes a line times 60000 lines is 14400000000, beyond the 32 bits of `bytes`.
    EXPECT_EQ(MGetMemoryCost(format, 60000, pitch, &bytes), kNoMemory);
    // 100 pixels take 100 + 50 bytes a line, and 15360 / 150 = 102.4 is cut to 102.
    EXPECT_EQ(MGetMaxLines(kColorYuvPlanar22, 15360, 100, &lines), kOk);
    EXPECT_EQ(lines, 102);
}
