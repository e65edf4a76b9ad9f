/*
 * Checks that effects fed with a picture band by band give the same bytes, and report the same
 * rows, as the rules for whole pictures and chains ask. The effects are small ones made here; they
 * reach the engine through the family list that Handle passes to MIPCreateIn. Handle keeps what
 * was created, and runInBands drives it from top to bottom, since a band goes on from the one
 * before. It collects the rectangles that MIPProcess writes back and copies the given rows into a
 * result. The tests then compare that result with one call for the whole, with single effects in
 * turn, or with values worked out by hand.
 */
#include "imagelib/effects/bands.h"

#include <gtest/gtest.h>

#include "imagelib/effects/pixel_drivers.h"
#include "imagelib/effects/test_effects.h"

using namespace effects;

namespace {

// Effects of this test. The engine learns of them from the list alone.
constexpr uint32_t kMean = 0x100, kLumaOnly = 0x200, kCount = 0x300, kDarken = 0x400, kSwap = 0x500, kBrighten = 0x600,
                   kTurn = 0x700, kFromTop = 0x800, kReach = 0x900;

// The margin is the step between the samples of mean as well as its reach, so it has to be above
// 0: with 0 the loops there would not move on.
struct MeanRecord {
    int32_t margin;
};

struct MeanState : EffectState {
    MeanRecord record;
};

// Only in RGB do all the values of a pixel get averaged. In the other layouts the chroma is
// copied, so the effect shows in the first plane alone.
Result setUpMean(Stage& stage, void* record) {
    MeanState* state;
    ZEL_TRY(makeState(stage, record, &state));
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Copied;
    return kOk;
}

Result mean(Stage& stage, const Band& band) {
    // The window's corners and middles say as much as all of it, in a fraction of the time.
    const int32_t margin = static_cast<MeanState&>(*stage.state).record.margin;
    // Nine samples are added, at -margin, 0 and margin in both directions. With margin 20 those
    // are 20 pixels to the left, the pixel itself and 20 to the right, in three rows.
    return changePixels(stage.layout, band, [&](const auto& pixels, Pixel& pixel, int32_t x, int32_t y) {
        Pixel sum = {};
        for (int32_t dy = -margin; dy <= margin; dy += margin)
            for (int32_t dx = -margin; dx <= margin; dx += margin) {
                // Only x is clamped here. Rows above or below the picture are asked for as they
                // are, and band.from answers with the nearest row it has; the test of kReach
                // relies on the same.
                const Pixel other = pixels.read(band.from, std::clamp(x + dx, 0, stage.image.width - 1), y + dy);
                for (int k = 0; k < 3; ++k) sum.c[k] += other.c[k];
            }
        // The division drops the remainder, so a single changed sample can shift the result. That
        // makes a wrong row at a band's edge show up in the comparison.
        for (int k = 0; k < 3; ++k) pixel.c[k] = sum.c[k] / 9;
    });
}

// The record is a plain int32_t: 0 copies the chroma, anything else fills it with the two values
// below.
Result setUpLumaOnly(Stage& stage, void* record) {
    const bool fills = *static_cast<int32_t*>(record);
    stage.chroma = fills ? PlaneRule::Filled : PlaneRule::Copied;
    stage.fillU = 0x93;
    stage.fillV = 0x6E;
    return kOk;
}

// Writes plane 0 only and leaves the chroma to the rule chosen at set-up. The complement is cut to
// a byte, so 10 becomes 245.
Result invertLuma(Stage&, const Band& band) {
    for (int32_t y = band.area.top; y < band.area.bottom; ++y)
        for (int32_t x = band.area.left; x < band.area.right; ++x) band.to[0][y][x] = ~band.from[0][y][x];
    return kOk;
}

// Each row gets the number of rows before it in its picture.
struct CountState : EffectState {
    // A byte is enough for pictures of up to 256 rows; behind that the numbers would begin again
    // at 0.
    uint8_t rows = 0;
    void beginPicture() override { rows = 0; }
};
Result setUpCount(Stage& stage, void*) {
    stage.state = std::make_unique<CountState>();
    return kOk;
}
Result count(Stage& stage, const Band& band) {
    for (int32_t y = band.area.top; y < band.area.bottom; ++y) {
        // Counts rows as they are run and does not look at y. A row run twice, or a new picture
        // that was not announced by beginPicture, therefore shifts all the numbers after it.
        const uint8_t row = static_cast<CountState&>(*stage.state).rows++;
        for (int32_t x = band.area.left; x < band.area.right; ++x) band.to[0][y][x] = row;
    }
    return kOk;
}

// Needs all of the picture at once.
Result turnOver(Stage& stage, const Band& band) {
    // The window is as large as the picture, so a call with less than all of it would mean that
    // the engine ran the stage too early. The error then reaches the test through MIPProcess.
    if (band.area != Rect{0, 0, stage.image.width, stage.image.height}) return kUnsupported;
    for (int32_t y = 0; y < band.area.bottom; ++y)
        std::memcpy(band.to[0][y], band.from[0][band.area.bottom - 1 - y], static_cast<size_t>(band.area.right));
    return kOk;
}

// Each row gets its number in the call.
Result fromTop(Stage&, const Band& band) {
    // The number is counted from band.call and not from band.area, which may be just one strip of
    // the call. The effect is written for three bytes per pixel, and numbers up to 255 fit.
    for (int32_t y = band.area.top; y < band.area.bottom; ++y)
        std::memset(band.to[0][y] + 3 * band.area.left, y - band.call.top,
                    3 * static_cast<size_t>(band.area.right - band.area.left));
    return kOk;
}

// Reads far behind its window.
Result reach(Stage&, const Band& band) {
    // The rows asked for lie 1000 away while the window promises one, so what comes back shows
    // where the rows end that the stage may see. Two pixels are written, so the picture has to be
    // at least two wide.
    for (int32_t y = band.area.top; y < band.area.bottom; ++y) {
        band.to[0][y][0] = band.from[0][y - 1000][0];
        band.to[0][y][1] = band.from[0][y + 1000][0];
    }
    return kOk;
}

// Factor counts in quarters. With <0, 3, 0> a 200 in channel 0 becomes 150, and with <1, -4, 255>
// a 10 in channel 1 becomes 245. The other channels get their own index added, so that a lost or
// doubled table shows there too.
template <int Channel, int Factor, int Addend>
Result setUpLookup(Stage& stage, void*) {
    ChannelTables tables;
    for (int k = 0; k < 3; ++k)
        for (int i = 0; i < 256; ++i)
            tables[k][i] = static_cast<uint8_t>(toByte(k == Channel ? i * Factor / 4 + Addend : i + k));
    stage.lookUpLast(tables);
    return kOk;
}

std::span<const Effect> testEffects() {
    // The array is static because the span that is returned only points to it.
    static constexpr Effect kEffects[] = {
        {.id = kMean,
         .recordSize = sizeof(MeanRecord),
         .setUp = setUpMean,
         .window = [](const Stage& s) { return Window::around(static_cast<const MeanState&>(*s.state).record.margin); },
         .slow = mean},
        {.id = kLumaOnly, .recordSize = sizeof(int32_t), .setUp = setUpLumaOnly, .slow = invertLuma},
        {.id = kCount, .changes = isGray, .setUp = setUpCount, .slow = count},
        {.id = kTurn,
         .window =
             [](const Stage& s) {
                 // Rows above and below come first, then columns. A whole height each way means
                 // that no row is complete before the picture's last one has come.
                 return Window{s.image.height, s.image.height, s.image.width, s.image.width};
             },
         .slow = turnOver},
        {.id = kFromTop,
         .window = [](const Stage&) { return Window::around(1); },
         .slow = fromTop,
         .dependsOnBands = true},
        {.id = kReach,
         .window =
             [](const Stage&) {
                 // One row above, one below, and no columns at the sides.
                 return Window{1, 1, 0, 0};
             },
         .slow = reach},
        {.id = kDarken, .setUp = setUpLookup<0, 3, 0>, .folding = Folding::Always},
        {.id = kSwap, .setUp = setUpLookup<1, -4, 255>, .folding = Folding::Always},
        {.id = kBrighten, .setUp = setUpLookup<2, 2, 100>, .folding = Folding::BeginsOnly},
    };
    return kEffects;
}
constexpr EffectFamily kTestFamilies[] = {testEffects};

// Creates a handle for one colour format, the same for source and target, and destroys it at the
// end of its scope. The list is a copy that goes away with the constructor, so nothing may look at
// it afterwards.
struct Handle {
    Handle(uint32_t colorId, Size size, std::vector<MIPEffect> effects) {
        const MBITMAP bitmap = {colorId, size.width, size.height, {}, {}};
        const MIPEffectList list = {effects.data(), static_cast<uint32_t>(effects.size()), 0};
        EXPECT_EQ(MIPCreateIn(kTestFamilies, &bitmap, &bitmap, nullptr, nullptr, &list, &handle), kOk);
    }
    ~Handle() { MIPDestroy(handle); }
    MIPHandle handle = nullptr;
};

// Runs an area in bands of so many lines, and puts together what they give. In place, a band's output overwrites its
// own input; the last one needs room for what was held back, which is why these pictures are taller than they say.
std::vector<__tag_rect> runInBands(const Handle& effect, const PaddedBitmap& source, PaddedBitmap& result,
                                   __tag_rect area, int32_t lines, bool inPlace) {
    std::vector<__tag_rect> given;
    // The source stays as it was, for in-place runs write into this copy.
    PaddedBitmap copy(source.bitmap.colorId, source.bitmap.width, source.bitmap.height, 77);
    copy.copyFrom(source);
    PaddedBitmap other(source.bitmap.colorId, source.bitmap.width, source.bitmap.height, 78);
    const PaddedBitmap& to = inPlace ? copy : other;
    // The planes address the band's first pixel, and output begins there even when its rows belong
    // further up. With margin 5, ten rows and bands of 4, the last band starts at row 8 and gives
    // rows 3 to 9, which land in rows 8 to 14.
    for (int32_t top = area.top; top < area.bottom; top += lines) {
        __tag_rect rect = {area.left, top, area.right, std::min(top + lines, area.bottom)};
        const MIPPlanes target = planesAt(to, area.left, top), from = planesAt(copy, area.left, top);
        EXPECT_EQ(MIPProcess(effect.handle, &target, &from, &rect), kOk);
        // MIPProcess has changed rect by now from what was handed over to what was given; it can
        // be empty.
        given.push_back(rect);
        // The rows are fetched before the next call, which may write over them. Row rect.top lies
        // at the start of the target, hence the difference. Only plane 0 is collected.
        for (int32_t y = rect.top; y < rect.bottom; ++y)
            std::memcpy(planesAt(result, rect.left, y).plane[0],
                        target.plane[0] + static_cast<ptrdiff_t>(y - rect.top) * target.pitch[0],
                        static_cast<size_t>(source.layout.lineBytes(0, rect.right - rect.left)));
    }
    return given;
}

}  // namespace

TEST(Bands, EqualTheWhole) {
    // 90 rows are more than kStripHeight, so even a single call is run in more than one strip.
    constexpr Size kSize = {33, 90};
    constexpr int32_t kRoom = 40;
    for (const uint32_t color : {kColorRgb24, kColorRgb565, kColorGray8, kColorYuvPlanar22, kColorNv21})
        for (const int32_t margin : {1, 2, 20, 100}) {
            // Margin 100 is larger than the picture itself, so everything waits for the last band.
            if (margin > 20 && color != kColorGray8) continue;
            MeanRecord record = {margin};
            const Handle effect(color, kSize, {{kMean, &record, sizeof record}});
            // With margin 100 and bands of one line, the last band starts at row 89 and writes 90
            // rows, up to row 178. That is why the room then has to be as large as the picture.
            const int32_t room = margin > 20 ? kSize.height : kRoom;
            const PaddedBitmap source(color, kSize.width, kSize.height + room);
            PaddedBitmap whole(color, kSize.width, kSize.height + room, 9);
            const MIPPlanes to = planesAt(whole, 0, 0), from = planesAt(source, 0, 0);
            ASSERT_EQ(MIPProcess(effect.handle, &to, &from, nullptr), kOk);
            for (const int32_t lines : {90, 70, 7, 1})
                for (const bool inPlace : {false, true}) {
                    SCOPED_TRACE(testing::Message() << std::hex << color << std::dec << ", margin " << margin << ", "
                                                    << lines << " lines" << (inPlace ? ", in place" : ""));
                    PaddedBitmap result(color, kSize.width, kSize.height + room, 9);
                    runInBands(effect, source, result, {0, 0, kSize.width, kSize.height}, lines, inPlace);
                    for (int32_t y = 0; y < kSize.height; ++y)
                        ASSERT_EQ(std::memcmp(planesAt(result, 0, y).plane[0], planesAt(whole, 0, y).plane[0],
                                              static_cast<size_t>(source.layout.lineBytes(0, kSize.width))),
                                  0)
                            << "row " << y;
                }
        }
}

TEST(Bands, TellWhatTheyGive) {
    using Rects = std::vector<__tag_rect>;
    // The bands are 4 rows high. With margin 1, row 3 needs row 4, so the first band gives rows 0
    // to 2; the last one gives all the rest, since nothing lies below the picture. Where the area
    // ends inside the picture, a margin is lost on each such side: {1, 1, 9, 5} leaves {2, 2, 8,
    // 4}. In a chain the margins add up.
    const struct {
        const char* why;
        std::vector<int32_t> margins;
        __tag_rect area;
        Rects expected;
    } cases[] = {
        {"one row is held back", {1}, {0, 0, 10, 10}, {{0, 0, 10, 3}, {0, 3, 10, 7}, {0, 7, 10, 10}}},
        {"the first band is too small", {5}, {0, 0, 10, 10}, {{0, 0, 10, 0}, {0, 0, 10, 3}, {0, 3, 10, 10}}},
        {"inside the picture", {1}, {1, 1, 9, 5}, {{2, 2, 8, 4}}},
        {"both margins count", {1, 1}, {0, 0, 10, 10}, {{0, 0, 10, 2}, {0, 2, 10, 6}, {0, 6, 10, 10}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.why);
        std::vector<MeanRecord> records;
        for (const int32_t margin : c.margins) records.push_back({margin});
        std::vector<MIPEffect> list;
        // Pointers are taken only after the records are complete, for a growing vector would move
        // them.
        for (MeanRecord& record : records) list.push_back({kMean, &record, sizeof record});
        const Handle effect(kColorRgb24, {10, 10}, list);
        const PaddedBitmap source(kColorRgb24, 10, 20);
        PaddedBitmap result(kColorRgb24, 10, 20);
        EXPECT_EQ(runInBands(effect, source, result, c.area, 4, false), c.expected);
    }
}

TEST(Bands, WriteFromTheCallersFirstPixelOn) {
    MeanRecord record = {1};
    const Handle effect(kColorRgb24, {10, 10}, {{kMean, &record, sizeof record}});
    const PaddedBitmap source(kColorRgb24, 10, 10);
    // The 6 by 6 bitmap has exactly the size of what {1, 1, 9, 9} gives with margin 1.
    PaddedBitmap whole(kColorRgb24, 10, 10), part(kColorRgb24, 6, 6);
    const MIPPlanes all = planesAt(whole, 0, 0), from = planesAt(source, 0, 0), inside = planesAt(source, 1, 1);
    ASSERT_EQ(MIPProcess(effect.handle, &all, &from, nullptr), kOk);
    __tag_rect rect = {1, 1, 9, 9};
    const MIPPlanes exact = planesAt(part, 0, 0);
    ASSERT_EQ(MIPProcess(effect.handle, &exact, &inside, &rect), kOk);
    EXPECT_EQ(rect, (__tag_rect{2, 2, 8, 8}));
    // Pixel (2, 2) of the picture lies at (0, 0) of the part, and 18 bytes are six pixels of
    // three.
    for (int y = 0; y < 6; ++y)
        EXPECT_EQ(std::memcmp(planesAt(part, 0, y).plane[0], planesAt(whole, 2, y + 2).plane[0], 18), 0);
    EXPECT_TRUE(part.isPaddingWhole());
}

TEST(Bands, WholePicturesComeWithTheLastBand) {
    constexpr int32_t kHeight = 200;
    const Handle effect(kColorGray8, {5, kHeight}, {{kTurn, nullptr, 0}});
    const PaddedBitmap source(kColorGray8, 5, 2 * kHeight);
    PaddedBitmap result(kColorGray8, 5, 2 * kHeight);
    // The bands start at rows 0, 90 and 180. The last call writes rows 180 to 379, over its own
    // input, so the picture is twice as tall as the effect is told.
    const std::vector<__tag_rect> given = runInBands(effect, source, result, {0, 0, 5, kHeight}, 90, true);
    EXPECT_EQ(given, (std::vector<__tag_rect>{{0, 0, 5, 0}, {0, 0, 5, 0}, {0, 0, 5, kHeight}}));
    for (int32_t y = 0; y < kHeight; ++y)
        EXPECT_EQ(planesAt(result, 0, y).plane[0][3], planesAt(source, 0, kHeight - 1 - y).plane[0][3]);
}

TEST(Bands, ChainsEqualOneAfterTheOther) {
    constexpr Size kSize = {20, 150};
    // Margins 2 and 3 hold back 5 rows together, which is the room added below the picture.
    MeanRecord two = {2}, three = {3};
    const MIPEffect mean2 = {kMean, &two, sizeof two}, mean3 = {kMean, &three, sizeof three};
    const MIPEffect darken = {kDarken, nullptr, 0};
    const Handle first(kColorBgra32, kSize, {mean2}), second(kColorBgra32, kSize, {darken}),
        third(kColorBgra32, kSize, {mean3}), chain(kColorBgra32, kSize, {mean2, darken, mean3});
    const PaddedBitmap source(kColorBgra32, kSize.width, kSize.height + 5);
    PaddedBitmap expected(kColorBgra32, kSize.width, kSize.height + 5);
    const MIPPlanes planes = planesAt(expected, 0, 0);
    // Runs in place, so each effect reads what the one before has left. This needs expected to
    // begin with the same pixels as source.
    for (const Handle* effect : {&first, &second, &third})
        ASSERT_EQ(MIPProcess(effect->handle, &planes, &planes, nullptr), kOk);
    // One call for all, bands that do not match the strips, and bands smaller than the 5 rows held
    // back, of which the first gives nothing.
    for (const int32_t lines : {150, 67, 4})
        for (const bool inPlace : {false, true}) {
            PaddedBitmap result(kColorBgra32, kSize.width, kSize.height + 5);
            runInBands(chain, source, result, {0, 0, kSize.width, kSize.height}, lines, inPlace);
            EXPECT_TRUE(result == expected) << lines << inPlace;
        }

    const MBITMAP planar = {kColorYuvPlanar22, 8, 8, {}, {}};
    MIPEffect effects[] = {mean2, mean3};
    const MIPEffectList list = {effects, 2, 0};
    MIPHandle none = nullptr;
    // Two effects with windows are refused as a chain in this planar format. Handle expects
    // success, so the call is made directly.
    EXPECT_EQ(MIPCreateIn(kTestFamilies, &planar, &planar, nullptr, nullptr, &list, &none), kUnsupported);
}

// The first effect gives row 7 next, in the old picture as in the new one.
TEST(Bands, NewPicturesBeginInAllOfAChain) {
    MeanRecord record = {1};
    const MIPEffect mean = {kMean, &record, sizeof record};
    const Handle chain(kColorRgb24, {10, 20}, {mean, mean});
    const PaddedBitmap source(kColorRgb24, 10, 20);
    PaddedBitmap result(kColorRgb24, 10, 20);
    runInBands(chain, source, result, {0, 0, 10, 8}, 8, false);
    // Each stage takes a row off both ends of 6 to 14. A second stage that took the new rows for a
    // continuation would go on at row 6 instead of 8.
    EXPECT_EQ(runInBands(chain, source, result, {0, 6, 10, 14}, 8, false), (std::vector<__tag_rect>{{0, 8, 10, 12}}));
}

TEST(Bands, EffectsKnowWhereACallBegins) {
    constexpr Size kSize = {4, 150};
    MeanRecord record = {1};
    const MIPEffect counts = {kFromTop, nullptr, 0}, mean = {kMean, &record, sizeof record};
    // Alone and behind another stage, the numbers have to run through all 150 rows and not begin
    // again with each strip.
    for (const std::vector<MIPEffect>& list : {std::vector{counts}, {mean, counts}}) {
        const Handle effect(kColorRgb24, kSize, list);
        const PaddedBitmap picture(kColorRgb24, kSize.width, kSize.height);
        const MIPPlanes planes = planesAt(picture, 0, 0);
        ASSERT_EQ(MIPProcess(effect.handle, &planes, &planes, nullptr), kOk);
        for (int32_t y = 0; y < kSize.height; ++y) ASSERT_EQ(planesAt(picture, 3, y).plane[0][2], y) << list.size();
    }
}

TEST(Bands, NobodyReadsBehindTheWindow) {
    constexpr Size kSize = {2, 150};
    const Handle effect(kColorGray8, kSize, {{kReach, nullptr, 0}});
    const PaddedBitmap source(kColorGray8, kSize.width, kSize.height), result(kColorGray8, kSize.width, kSize.height);
    for (int32_t y = 0; y < kSize.height; ++y) planesAt(source, 0, y).plane[0][0] = static_cast<uint8_t>(y);
    const MIPPlanes to = planesAt(result, 0, 0), from = planesAt(source, 0, 0);
    ASSERT_EQ(MIPProcess(effect.handle, &to, &from, nullptr), kOk);
    for (int32_t y = 0; y < kSize.height; ++y) {
        // Row 70 lies in the strip from 64 to 127, whose window ends at rows 63 and 128, and these
        // two numbers are expected. At the picture's edges the first and last row stand in: row
        // 140 gets 127 and 149.
        const int32_t strip = y / kStripHeight * kStripHeight;
        const uint8_t* const row = planesAt(result, 0, y).plane[0];
        ASSERT_EQ(row[0], std::max(strip - 1, 0));
        ASSERT_EQ(row[1], std::min(strip + kStripHeight, kSize.height - 1));
    }
}

TEST(Bands, LookUpsBecomeOne) {
    const MIPEffect darken = {kDarken, nullptr, 0}, swap = {kSwap, nullptr, 0}, brighten = {kBrighten, nullptr, 0};
    const Handle folded(kColorRgb24, {30, 20}, {brighten, darken, swap});
    // Order matters: a 10 in channel 1 becomes 11, then 12, then 243, while with the swap first it
    // would end as 247.
    EXPECT_EQ(folded.handle->runCount, 1u);
    // Brighten may begin a joined table but not enter one, so darken stays alone and swap joins
    // brighten.
    EXPECT_EQ(Handle(kColorRgb24, {30, 20}, {darken, brighten, swap}).handle->runCount, 2u) << "this one never joins";
    PaddedBitmap once(kColorRgb24, 30, 20), inTurns(kColorRgb24, 30, 20);
    const MIPPlanes to = planesAt(once, 0, 0), planes = planesAt(inTurns, 0, 0);
    ASSERT_EQ(MIPProcess(folded.handle, &to, &to, nullptr), kOk);
    // The temporary handle lives until the call has returned.
    for (const MIPEffect& effect : {brighten, darken, swap})
        ASSERT_EQ(MIPProcess(Handle(kColorRgb24, {30, 20}, {effect}).handle, &planes, &planes, nullptr), kOk);
    EXPECT_TRUE(once == inTurns);
}

TEST(Bands, ChromaIsCopiedOrFilled) {
    for (const uint32_t color : {kColorYuvPlanar22, kColorYuvPlanar21, kColorYuvPlanar41, kColorNv21})
        for (int32_t fills : {0, 1}) {
            SCOPED_TRACE(testing::Message() << std::hex << color << (fills ? " filled" : " copied"));
            const Handle effect(color, {13, 9}, {{kLumaOnly, &fills, sizeof fills}});
            const PaddedBitmap source(color, 13, 9), before(color, 13, 9, 2);
            PaddedBitmap result(color, 13, 9, 2);
            // The area begins at odd places, so it cuts through chroma cells.
            __tag_rect rect = {3, 3, 11, 8};
            const MIPPlanes to = planesAt(result, 3, 3), from = planesAt(source, 3, 3);
            ASSERT_EQ(MIPProcess(effect.handle, &to, &from, &rect), kOk);
            EXPECT_TRUE(result.isPaddingWhole());
            const PlaneLayout& layout = result.layout;
            for (int p = 1; p < 3; ++p)
                for (int y = 0; y < 9; ++y)
                    for (int x = 0; x < 13; ++x) {
                        // A cell counts as touched when any of its pixels lies in the area. Where
                        // cells are two pixels wide, columns 3 to 10 touch cells 1 to 5, and so
                        // the samples of columns 2 to 11 change.
                        const bool touched = x / layout.horizontal >= 3 / layout.horizontal &&
                                             x / layout.horizontal <= 10 / layout.horizontal &&
                                             y / layout.vertical >= 3 / layout.vertical &&
                                             y / layout.vertical <= 7 / layout.vertical;
                        // Samples outside keep what the result held before; `before` is built with
                        // the same arguments to tell what that was.
                        const int expected = !touched ? *planesAt(before, x, y).plane[p]
                                             : fills  ? (p == 1 ? 0x93 : 0x6E)
                                                      : *planesAt(source, x, y).plane[p];
                        ASSERT_EQ(*planesAt(result, x, y).plane[p], expected) << p << " at " << x << ", " << y;
                    }
        }
}

TEST(Bands, StateLastsUntilTheNextPicture) {
    const Handle effect(kColorGray8, {4, 12}, {{kCount, nullptr, 0}});
    const PaddedBitmap source(kColorGray8, 4, 12);
    PaddedBitmap result(kColorGray8, 4, 12);
    for (int picture = 0; picture < 2; ++picture) {
        runInBands(effect, source, result, {0, 0, 4, 12}, 5, false);
        // Bands of 5, 5 and 2 rows share one count, so the last row gets 11. Without a new start
        // the second picture would end with 23.
        EXPECT_EQ(planesAt(result, 0, 11).plane[0][0], 11);
    }
    // This one begins just where the last one ended.
    runInBands(effect, source, result, {0, 0, 4, 6}, 6, false);
    // Rows 6 to 11 would otherwise pass for the rest of the same picture, and row 6 would get 6
    // instead of 0.
    MIPCalcRectReset(effect.handle);
    runInBands(effect, source, result, {0, 6, 4, 12}, 6, false);
    EXPECT_EQ(planesAt(result, 0, 6).plane[0][0], 0);
}
