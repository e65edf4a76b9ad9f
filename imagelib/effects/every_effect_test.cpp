/*
 * Puts the samples of all effects that aren't merges through the same checks, on each layout that
 * takes them. forEachTrial pairs sizes, samples and layouts and hands each pair that can be
 * created to a test as a Trial, which makes a new handle for each run. The tests then compare runs
 * that must agree: over different backgrounds, in place, in bands, and with the colour bytes in
 * another order or number. The last one writes checksums to a file, for comparison between
 * processors.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "imagelib/effects/test_checksums.h"

using namespace effects;

// What holds for every effect in the list, on every layout that it takes. Merges need a second picture and have tests
// of their own.
namespace {

constexpr uint32_t kColors[] = {
    kColorBgr24,  kColorRgb24, kColorBgra32,      kColorRgba32,      kColorAbgr32,      kColorRgb565, kColorBgr565,
    kColorRgb555, kColorGray8, kColorYuvPlanar11, kColorYuvPlanar21, kColorYuvPlanar22, 0x50001811,   kColorNv21,
};
// Both widths and one height are odd, so where two pixels or lines share their chroma, the last
// one has no partner. The 150 lines give the tests in bands a taller picture.
constexpr Size kSizes[] = {{61, 47}, {23, 150}};

// One sample on one layout and size. Tests may change `color` between two runs; the next handle
// and picture then follow it.
struct Trial {
    SampleRecord record;
    size_t number;  // of the sample
    uint32_t color;
    Size size;

    // Null where the effect doesn't take the layout. Handles of one trial have the same seed.
    MIPHandle create() {
        const MBITMAP bitmap = {color, size.width, size.height, {}, {}};
        MIPEffect effect = record.given();
        const MIPEffectList list = {&effect, 1, 0};
        MIPHandle handle = nullptr;
        // Set back before each creation, so that effects with random numbers start alike in all
        // runs that are compared.
        handlesMade = 1000;
        const Result result = MIPCreate(&bitmap, &bitmap, &list, &handle);
        // Refusing a layout is a fair answer. Any other error fails the test, even though the
        // caller would just skip the trial.
        EXPECT_TRUE(result == kOk || result == kUnsupported) << result;
        return handle;
    }
    PaddedBitmap picture(uint32_t seed) const { return {color, size.width, size.height, seed}; }

    // No rectangle means the whole picture. The handle serves one picture only, since noise would
    // go on from where the last one ended.
    void run(const PaddedBitmap& to, const PaddedBitmap& from) {
        MIPHandle const handle = create();
        const MIPPlanes target = planesAt(to, 0, 0), source = planesAt(from, 0, 0);
        EXPECT_EQ(MIPProcess(handle, &target, &source, nullptr), kOk);
        MIPDestroy(handle);
    }
    // The first plane only: a band that ends between two lines cannot know the chroma that they share.
    void runInBands(const PaddedBitmap& to, const PaddedBitmap& from, int32_t lines) {
        MIPHandle const handle = create();
        const PaddedBitmap strip = picture(5);
        for (int32_t top = 0; top < size.height; top += lines) {
            // Goes in as the band and comes back as the lines written, which the loop below copies
            // to their places. Those lines start at the strip's top, so line y is at `y -
            // rect.top`. At 47 lines in bands of 7, the last band is 42 to 47.
            __tag_rect rect = {0, top, size.width, std::min(top + lines, size.height)};
            const MIPPlanes target = planesAt(strip, 0, 0), source = planesAt(from, 0, top);
            EXPECT_EQ(MIPProcess(handle, &target, &source, &rect), kOk);
            for (int32_t y = rect.top; y < rect.bottom; ++y)
                std::memcpy(planesAt(to, 0, y).plane[0], planesAt(strip, 0, y - rect.top).plane[0],
                            static_cast<size_t>(to.layout.lineBytes(0, size.width)));
        }
        MIPDestroy(handle);
    }
};

template <class Visit>
void forEachTrial(const Visit& visit) {
    for (const Size size : kSizes) {
        size_t number = 0;
        for (const SampleRecord& record : sampleRecords(size)) {
            // Counted before merges are left out, so the number in the checksum list is the
            // sample's place among all samples.
            ++number;
            const Effect* const effect = findEffect(allEffects(), record.effect);
            ASSERT_TRUE(effect) << std::hex << record.effect;
            if (effect->isMerge) continue;
            // Becomes true with the first layout taken. A sample that every layout refuses would
            // otherwise pass all tests without having run once.
            bool runs = false;
            for (const uint32_t color : kColors) {
                // Made anew for each layout, so a test that changes its trial doesn't disturb the
                // next one.
                Trial trial = {record, number, color, size};
                MIPHandle const handle = trial.create();
                if (!handle) continue;
                MIPDestroy(handle);
                runs = true;
                SCOPED_TRACE(testing::Message() << std::hex << "effect " << record.effect << ", colour " << color
                                                << std::dec << ", " << size.width << " x " << size.height);
                visit(trial);
            }
            EXPECT_TRUE(runs) << std::hex << record.effect;
        }
    }
}

// Compares the pixels of each line and leaves out the padding behind them.
bool isFirstPlaneEqual(const PaddedBitmap& a, const PaddedBitmap& b) {
    for (int32_t y = 0; y < a.bitmap.height; ++y)
        if (std::memcmp(planesAt(a, 0, y).plane[0], planesAt(b, 0, y).plane[0],
                        static_cast<size_t>(a.layout.lineBytes(0, a.bitmap.width))) != 0)
            return false;
    return true;
}

}  // namespace

// The other tests start from the samples, so an effect without one would escape them unnoticed.
// The reverse, a sample whose effect isn't in the list, stops forEachTrial.
TEST(EveryEffect, HasASampleRecord) {
    for (const EffectFamily family : allEffects())
        for (const Effect& effect : family()) {
            const std::vector<SampleRecord> records = sampleRecords();
            EXPECT_TRUE(std::any_of(records.begin(), records.end(),
                                    [&](const SampleRecord& record) { return record.effect == effect.id; }))
                << std::hex << effect.id;
        }
}

TEST(EveryEffect, WritesEverySampleAndNothingElse) {
    // With their alpha.
    constexpr uint32_t kMovePixels[] = {kEffectWarping, kEffectMirror, kEffectStraighten, kEffectJitter};
    // The same effect runs over a target of zeros and over one of 255s. A sample that it leaves
    // out stays 0 in one and 255 in the other, so equal results mean that every sample was
    // written.
    forEachTrial([&](Trial& trial) {
        const SampleRecord before = trial.record;
        const PaddedBitmap source = trial.picture(1);
        PaddedBitmap dark = trial.picture(2), bright = trial.picture(3), inPlace = trial.picture(1);
        for (int p = 0; p < 3; ++p) {
            dark.fill(p, 0);
            bright.fill(p, 255);
        }
        trial.run(dark, source);
        trial.run(bright, source);
        EXPECT_TRUE(dark == bright);
        EXPECT_TRUE(dark.isPaddingWhole());
        // Neither the source nor the caller's record may change. An effect that brings its values
        // into range has to do so in a copy, as setUpJitter does.
        EXPECT_TRUE(source == trial.picture(1));
        EXPECT_EQ(trial.record.bytes, before.bytes);

        trial.run(inPlace, inPlace);
        EXPECT_TRUE(inPlace == dark) << "in place";

        // These are the layouts with alpha as the fourth byte, the one read below. Effects that
        // move pixels take the alpha along, so there it can't be compared place by place.
        if (trial.color != kColorBgra32 && trial.color != kColorRgba32) return;
        if (std::ranges::count(kMovePixels, trial.record.effect)) return;
        for (int32_t y = 0; y < trial.size.height; ++y)
            for (int32_t x = 0; x < trial.size.width; ++x)
                ASSERT_EQ(planesAt(dark, x, y).plane[0][3], planesAt(source, x, y).plane[0][3]) << "alpha";
    });
}

// Whoever hears of success may count on a changed picture: layouts that an effect has no arithmetic for are refused.
TEST(EveryEffect, ChangesWhatItTakes) {
    forEachTrial([](Trial& trial) {
        // Both start as the same picture, so an effect that reports success without writing leaves
        // them equal and fails. Grey made from grey is the one case that has to stay equal.
        const PaddedBitmap source = trial.picture(1), result = trial.picture(1);
        trial.run(result, source);
        const bool isGrayAlready = trial.record.effect == kEffectGray && trial.color == kColorGray8;
        EXPECT_EQ(result == source, isGrayAlready);
    });
}

TEST(EveryEffect, GivesTheSameInBands) {
    forEachTrial([](Trial& trial) {
        if (findEffect(allEffects(), trial.record.effect)->dependsOnBands) return;
        // One sequence of numbers goes first to a band's luma, and then to its chroma.
        const bool is420 = trial.color == kColorNv21 || (trial.color & ~kYuvRangeMask) == kColorYuvPlanar22;
        // Over the whole picture, all luma takes its numbers before any chroma. In bands, the
        // second band's luma would come after the first band's chroma and get other numbers.
        if (trial.record.effect == kEffectNoise && is420) return;
        const PaddedBitmap source = trial.picture(1), whole = trial.picture(2);
        trial.run(whole, source);
        // Bands of 7 don't divide 47 or 150 and so end with a shorter one. With single lines,
        // whatever an effect needs from around a pixel lies outside the band.
        for (const int32_t lines : {7, 1}) {
            const PaddedBitmap banded = trial.picture(3);
            trial.runInBands(banded, source, lines);
            EXPECT_TRUE(isFirstPlaneEqual(banded, whole)) << lines << " lines";
        }
    });
}

TEST(EveryEffect, SeesTheSameColoursInBothOrders) {
    constexpr uint32_t kWeighBytes[] = {kEffectOilPaint,      kEffectWatercolor,     kEffectWave, kEffectStrokes,
                                        kEffectHighlightGlow, kEffectThresholdScreen};  // whichever colour they are
    forEachTrial([&](Trial& trial) {
        if (trial.color != kColorRgb24 || std::ranges::count(kWeighBytes, trial.record.effect)) return;
        // Reverses the three bytes of each pixel. Doing it twice gives the first picture back, so
        // it serves on the way in and on the way out.
        const auto exchanged = [&](const PaddedBitmap& picture, uint32_t color) {
            PaddedBitmap other(color, trial.size.width, trial.size.height);
            for (int32_t y = 0; y < trial.size.height; ++y)
                for (int32_t x = 0; x < trial.size.width; ++x)
                    std::reverse_copy(planesAt(picture, x, y).plane[0], planesAt(picture, x, y).plane[0] + 3,
                                      planesAt(other, x, y).plane[0]);
            return other;
        };
        const PaddedBitmap redFirst = trial.picture(1), blueFirst = exchanged(redFirst, kColorBgr24);
        trial.run(redFirst, redFirst);
        // From here on create() makes handles for blue first, which is how `blueFirst` is laid
        // out.
        trial.color = kColorBgr24;
        trial.run(blueFirst, blueFirst);
        EXPECT_TRUE(exchanged(blueFirst, kColorRgb24) == redFirst);
    });
}

// A fourth byte in each pixel, before or behind its colours, changes none of them.
TEST(EveryEffect, SeesTheSameColoursInFourBytes) {
    // Have always had an arithmetic of their own there.
    constexpr uint32_t kDiffer[] = {kEffectEdgeSketch, kEffectOilPaint, kEffectCartoon, kEffectWatercolor,
                                    kEffectMosaic,     kEffectWave,     kEffectStrokes};
    forEachTrial([&](Trial& trial) {
        if (trial.color != kColorRgba32 && trial.color != kColorAbgr32) return;
        if (std::ranges::count(kDiffer, trial.record.effect)) return;
        // Where the colours begin: 1 if alpha comes first, else 0. The bytes A, B, G, R lose their
        // A and become a pixel of kColorBgr24; R, G, B, A lose the last one and become
        // kColorRgb24.
        const size_t first = trial.color == kColorAbgr32;
        const auto withoutAlpha = [&](const PaddedBitmap& picture) {
            PaddedBitmap colors(first ? kColorBgr24 : kColorRgb24, trial.size.width, trial.size.height);
            for (int32_t y = 0; y < trial.size.height; ++y)
                for (int32_t x = 0; x < trial.size.width; ++x)
                    std::memcpy(planesAt(colors, x, y).plane[0], planesAt(picture, x, y).plane[0] + first, 3);
            return colors;
        };
        const PaddedBitmap four = trial.picture(1), three = withoutAlpha(four);
        trial.run(four, four);
        trial.color = three.bitmap.colorId;
        trial.run(three, three);
        EXPECT_TRUE(withoutAlpha(four) == three);
    });
}

// Every processor must make the same picture: ./test.sh compares this list with that of another one.
TEST(EveryEffect, WritesItsChecksums) {
    // One line for each trial. The height, 47 or 150, tells the two sizes apart, and the sample's
    // number tells records of one effect apart.
    std::ofstream list(ZEL_FIXTURES "/../effects.txt");
    forEachTrial([&](Trial& trial) {
        const PaddedBitmap picture = trial.picture(1);
        trial.run(picture, picture);
        list << std::hex << "effect " << trial.record.effect << ", record " << trial.number << ", colour "
             << trial.color << ", height " << trial.size.height << ": " << checksum(picture) << '\n';
    });
    // Also fails when the file couldn't be opened, since the stream then stays in its failed
    // state.
    EXPECT_TRUE(list.flush().good());
}
