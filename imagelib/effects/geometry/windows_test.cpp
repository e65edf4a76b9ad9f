/*
 * Checks rules that effects which move pixels share, by running records on bitmaps and comparing
 * bytes. Some tests run the photo in one go through changedBy(). The last two make a handle of
 * their own, to read the margin its window asks for and to process the photo in pieces. Pieces
 * must give the same bytes as the whole photo, which holds only if the window keeps enough rows.
 */
#include "imagelib/effects/geometry/test_pictures.h"
#include "platform/rect.h"

using namespace effects;

// What holds for all effects that move pixels.
namespace {

// Owns one handle for a single run and destroys it at the end of the scope. A failed creation
// fails the test but does not stop it, and margin() needs a handle that was made.
struct Handle {
    // Stays null when creation fails, and MIPDestroy() accepts null.
    MIPHandle handle = nullptr;

    Handle(const SampleRecord& record, const MBITMAP& bitmap) {
        EXPECT_EQ(create(record, bitmap.colorId, {bitmap.width, bitmap.height}, &handle), kOk);
    }
    ~Handle() { MIPDestroy(handle); }
    // A copy would destroy the same handle twice.
    Handle(const Handle&) = delete;

    // The window is settled during creation, so the margin can be read before the first call to
    // MIPProcess().
    int32_t margin() const { return handle->first.window.above; }
};

}  // namespace

TEST(MovedPixels, WithoutStrengthThePhotoStays) {
    const SampleRecord records[] = {
        sample(kEffectWarping, MIPWarpingParam{0, 0}),       sample(kEffectWarping, MIPWarpingParam{1, -3}),
        sample(kEffectStraighten, MIPStraightenParam{0, 0}), sample(kEffectStraighten, MIPStraightenParam{0, 1}),
        sample(kEffectFisheye, MIPFisheyeParam{0}),          sample(kEffectMagnifier, MIPMagnifierParam{0, 0, 0}),
    };
    // The thin sizes leave hardly any neighbours to read from, and 70000 columns are more than 16
    // bits can count.
    for (const SampleRecord& record : records)
        for (const uint32_t color : {kColorRgb24, kColorNv21, kColorYuvPlanar22})
            for (const Size size : {Size{61, 47}, {20, 300}, {1, 9}, {9, 1}, {1, 1}, {70000, 2}}) {
                const PaddedBitmap source(color, size.width, size.height);
                EXPECT_TRUE(changedBy(record, source) == source)
                    << std::hex << record.effect << ", colour " << color << std::dec << ", " << size.width;
            }
}

TEST(MovedPixels, TakeTheirAlphaAlong) {
    const SampleRecord records[] = {sample(kEffectWarping, MIPWarpingParam{1, 100}),
                                    sample(kEffectStraighten, MIPStraightenParam{30, 0}),
                                    sample(kEffectStraighten, MIPStraightenParam{30, 1})};
    for (const SampleRecord& record : records) {
        const PaddedBitmap source(kColorRgba32, 61, 47);
        const auto pixelOf = [](const PaddedBitmap& picture, int i) {
            return planesAt(picture, i % 61, i / 61).plane[0];
        };
        // Alpha starts as a copy of the first channel. If both are moved and mixed alike, they are
        // still equal afterwards, wherever the pixel went. Index 62 is column 1 of row 1.
        for (int i = 0; i < 61 * 47; ++i) pixelOf(source, i)[3] = pixelOf(source, i)[0];
        const PaddedBitmap result = changedBy(record, source);
        for (int i = 0; i < 61 * 47; ++i) ASSERT_EQ(pixelOf(result, i)[3], pixelOf(result, i)[0]) << i;
    }
}

// All but the last are what hosts know. That one would lack rows.
TEST(MovedPixels, AskForTheseMargins) {
    const struct {
        SampleRecord record;
        int32_t width, height, margin;
    } cases[] = {
        {sample(kEffectFisheye, MIPFisheyeParam{100}), 640, 480, 160},
        {sample(kEffectStraighten, MIPStraightenParam{0, 0}), 480, 480, 1},
        {sample(kEffectMagnifier, MIPMagnifierParam{5, 5, 70}), 640, 480, 70},
        {sample(kEffectWarping, MIPWarpingParam{0, 0}), 640, 480, 1},
        {sample(kEffectKaleidoscope, MIPKaleidoscopeParam{0, 20, 0, 320, 240}), 640, 480, 480},
        {sample(kEffectWarping, MIPWarpingParam{1, 100}), 3000, 4000, 653},
    };
    for (const auto& c : cases) {
        // The planes stay empty, because creating a handle reads just the colour and the size.
        const MBITMAP bitmap = {kColorRgb24, c.width, c.height, {}, {}};
        EXPECT_EQ(Handle(c.record, bitmap).margin(), c.margin) << std::hex << c.record.effect;
    }
}

TEST(MovedPixels, WindowsHoldAllThatIsRead) {
    const struct {
        SampleRecord record;
        int32_t width, height;
    } cases[] = {
        {sample(kEffectWarping, MIPWarpingParam{0, 100}), 600, 800},
        {sample(kEffectWarping, MIPWarpingParam{1, 100}), 600, 800},
        {sample(kEffectFisheye, MIPFisheyeParam{150}), 24, 24},
        {sample(kEffectFisheye, MIPFisheyeParam{150}), 300, 200},
        {sample(kEffectMagnifier, MIPMagnifierParam{90, 99, 50}), 200, 200},
        {sample(kEffectStraighten, MIPStraightenParam{10, 1}), 300, 400},
        {sample(kEffectStraighten, MIPStraightenParam{80, 0}), 300, 400},
        {sample(kEffectStraighten, MIPStraightenParam{80, 1}), 61, 47},
        {sample(kEffectStraighten, MIPStraightenParam{135, 1}), 400, 300},
        {sample(kEffectMosaic, MIPMosaicParam{7}), 61, 147},
        {sample(kEffectBlockMosaic, MIPMosaicParam{9}), 61, 147},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.record.effect << std::dec << ", " << c.width);
        const PaddedBitmap source(kColorRgb24, c.width, c.height), strip(kColorRgb24, c.width, c.height);
        const PaddedBitmap whole = changedBy(c.record, source);
        const Handle effect(c.record, source.bitmap);
        // The rectangle is a copy, because MIPProcess() overwrites it with the part it gave. That
        // part starts at the strip's first pixel, so row y is found at y - rect.top. If nothing
        // was given yet, the loop has no rows and the answer is true.
        const auto runsLikeTheWhole = [&](Rect rect) {
            const MIPPlanes to = planesAt(strip, 0, 0), from = planesAt(source, rect.left, rect.top);
            EXPECT_EQ(MIPProcess(effect.handle, &to, &from, &rect), kOk);
            for (int32_t y = rect.top; y < rect.bottom; ++y)
                if (rect.left < rect.right &&
                    std::memcmp(planesAt(strip, 0, y - rect.top).plane[0], planesAt(whole, rect.left, y).plane[0],
                                3 * static_cast<size_t>(widthOf(rect))) != 0)
                    return false;
            return true;
        };
        // Bands of one row, in order and on one handle, make the effect carry rows over from call
        // to call.
        for (int32_t y = 0; y < c.height; ++y) ASSERT_TRUE(runsLikeTheWhole({0, y, c.width, y + 1})) << y;

        const int32_t margin = effect.margin();
        // These rectangles start anew on the handle that has just finished its bands, so rows left
        // from an earlier call would show as wrong bytes.
        for (const int32_t left : {0, 1, c.width / 9})
            for (const int32_t top : {0, c.height / 9}) {
                EXPECT_TRUE(runsLikeTheWhole({left, top, c.width, c.height}));
                // This one ends short of the right and bottom edges, so pixels outside it are
                // there to be read. With a margin of 10 and left at 1, right is 30 unless the
                // photo is narrower.
                EXPECT_TRUE(runsLikeTheWhole({left, top, std::min(left + 2 * margin + 9, c.width - 1), c.height - 1}));
            }
    }
}
