/*
 * Holds the denoise effect to a slow model of its passes, then to its effect on noise and edges,
 * and to what strength zero and updates do. Reference copies the picture and filters a second copy
 * in place, one pass after another, so a sample sees neighbours that the same pass has already
 * changed above and to the left. Handle runs the real effect, mostly in place. Where it does, the
 * reference has to be constructed first, while the picture is still unfiltered.
 */
#include "imagelib/effects/corrections/denoise.h"

#include <gtest/gtest.h>

#include <cmath>

#include "imagelib/effects/corrections/noise_profile.h"
#include "imagelib/effects/test_effects.h"
#include "imagelib/effects/yuv_colors.h"

using namespace effects;

namespace {

// The passes one after the other over the whole rectangle, on plain numbers.
class Reference {
public:
    // The layout has to be known before the first read. m_source then stays as it is, while
    // m_result is what the passes change.
    Reference(const PaddedBitmap& picture, const MIPDenoiseParam& record) : m_record(record) {
        EXPECT_EQ(mbf_GetPixInfo(picture.bitmap.colorId, &m_layout), kOk);
        m_width = picture.bitmap.width;
        m_height = picture.bitmap.height;
        for (int32_t y = 0; y < m_height; ++y)
            for (int32_t x = 0; x < m_width; ++x) m_source.push_back(read(picture, x, y));
        m_result = m_source;
    }

    // The shorter side of the whole picture, not of the rectangle, sets the distances and the
    // number of fine rounds: 771 x 850 gives near 3, second 3 and two rounds. A second call would
    // go on from the first one's result.
    const std::vector<Pixel>& run(const Rect& rect) {
        m_rect = rect;
        const int32_t side = std::min(m_width, m_height);
        const int32_t near = side <= 320 ? 1 : side <= 770 ? 2 : 3, second = side <= 770 ? 1 : 3;
        const int32_t rounds = side < 600 ? 1 : side < 840 ? 2 : side < 1080 ? 3 : 4;
        isRgb(m_layout) ? runColors(near, second, rounds) : runYuv(near, side <= 320 ? 3 : 5, second, rounds);
        return m_result;
    }

    // Gives red, green, blue for any RGB layout, or the three planes as they are. The low bits of
    // 16-bit colours stay zero, so white reads as 248, 252, 248.
    Pixel read(const PaddedBitmap& picture, int32_t x, int32_t y) const {
        const MIPPlanes at = planesAt(picture, x, y);
        if (!isRgb(m_layout)) return {{*at.plane[0], *at.plane[1], *at.plane[2]}};
        if (m_layout.sampleBytes[0] == 2) {
            const int32_t word = at.plane[0][0] | at.plane[0][1] << 8;
            const int32_t high = word >> 8 & 0xF8, middle = word >> 3 & 0xFC, low = word << 3 & 0xF8;
            return m_layout.colorId == kColorRgb565 ? Pixel{{high, middle, low}} : Pixel{{low, middle, high}};
        }
        const bool isRedFirst = m_layout.colorId == kColorRgb24 || m_layout.colorId == kColorRgba32;
        return {{at.plane[0][isRedFirst ? 0 : 2], at.plane[0][1], at.plane[0][isRedFirst ? 2 : 0]}};
    }

private:
    enum class Tail { Short, Long };

    // In units of 1/1024. With width 144, a difference of 10 pulls 10240 with the long tail, as
    // 100 / 144 is cut to 0, and about 5113 with the short one. A difference of 24 pulls 4915 and
    // about 450. The width must be at least 1, since the long tail divides by it.
    static int32_t pull(int32_t difference, int64_t width, Tail tail) {
        const int64_t d = difference;
        return tail == Tail::Short ? static_cast<int32_t>(1024 * d * std::exp(-double(d * d) / double(width)))
                                   : static_cast<int32_t>(1024 * d / (d * d / width + 1));
    }

    Pixel& at(int32_t x, int32_t y) { return m_result[size_t(y) * m_width + x]; }
    // Rows inside the rectangle come from the working copy, rows outside it from the untouched
    // picture. When the rectangle is the whole picture, row -2 is therefore the source's row 0,
    // even after that row has been filtered.
    int32_t sample(int plane, int32_t x, int32_t y) {
        if (y >= m_rect.top && y < m_rect.bottom) return at(x, y).c[plane];
        return m_source[size_t(std::clamp(y, 0, m_height - 1)) * m_width + x].c[plane];
    }
    // Shift 11 takes half of both pulls together, which leads to the mean of the neighbours. From
    // 100 with neighbours 104 and 106, the long tail and width 144, the sum is 10240 and the
    // result 105; shift 12 gives 102. The shift rounds down, so a sum of -1024 still moves by -1,
    // while 1024 moves nothing.
    void move(int plane, int32_t x, int32_t y, std::pair<int32_t, int32_t> neighbours, int64_t width, Tail tail,
              int32_t shift) {
        int32_t& value = at(x, y).c[plane];
        const int32_t sum = pull(neighbours.first - value, width, tail) + pull(neighbours.second - value, width, tail);
        value = std::clamp(value + (sum >> shift), 0, 255);
        // Later steps must see what a 16-bit pixel can hold: a red of 105 is kept as 104. Green
        // has one bit more.
        if (isRgb(m_layout) && m_layout.sampleBytes[0] == 2) value &= plane == 1 ? 0xFC : 0xF8;
    }
    std::pair<int32_t, int32_t> above(int plane, int32_t x, int32_t y, int32_t distance) {
        return {sample(plane, x, y - distance), sample(plane, x, y + distance)};
    }
    // Unlike rows, columns outside the rectangle are not read. At its sides a pixel can be its own
    // neighbour, which pulls nothing.
    std::pair<int32_t, int32_t> beside(int plane, int32_t x, int32_t y, int32_t distance) {
        return {sample(plane, std::max(x - distance, m_rect.left), y),
                sample(plane, std::min(x + distance, m_rect.right - 1), y)};
    }
    // Goes row by row and hands out the live pixel, so a visitor sees its own moves at once.
    template <class Visit>
    void forEach(const Visit& visit) {
        for (int32_t y = m_rect.top; y < m_rect.bottom; ++y)
            for (int32_t x = m_rect.left; x < m_rect.right; ++x) visit(x, y, at(x, y));
    }

    // Two passes use the measured noise, first vertical, then horizontal. Fine rounds with small
    // fixed widths follow. 16-bit colours keep the short tail even when strong.
    void runColors(int32_t near, int32_t second, int32_t rounds) {
        const bool isStrong = m_record.strength > 52, isCoarse = m_layout.sampleBytes[0] == 2;
        const Tail tail = isStrong && !isCoarse ? Tail::Long : Tail::Short;
        for (const bool isVertical : {true, false})
            forEach([&](int32_t x, int32_t y, const Pixel& pixel) {
                // Copies, because the moves below change the channels one by one and all three
                // must share one decision about skin.
                const auto [red, green, blue] = pixel.c;
                // The weights of each line add up to zero, so greys give 128 and are not skin. The
                // colour 200, 150, 120 gives 107 and 152, which is.
                const int32_t cb = (450 * blue - 152 * red - 298 * green) >> 10,
                              cr = (450 * red - 377 * green - 73 * blue) >> 10;
                const bool isSkin = 77 <= cb + 128 && cb + 128 <= 127 && 133 <= cr + 128 && cr + 128 <= 173;
                for (int k = 0; k < 3; ++k) {
                    // A level of 60 gives step 12 and width 144, or 288 when strong. Levels below
                    // 5 give step 0, and the floor of 1 keeps the width from being zero.
                    const int64_t step = m_record.noise[k] / 5, square = std::max<int64_t>(step * step, 1);
                    // Skin moves half as far, by the larger shift.
                    move(k, x, y, isVertical ? above(k, x, y, near) : beside(k, x, y, near),
                         isStrong ? 2 * square : square, tail, isSkin ? 12 : 11);
                }
            });
        for (int32_t round = 0; round < rounds; ++round)
            forEach([&](int32_t x, int32_t y, const Pixel& pixel) {
                // From a mean of 221 on, a pixel is left out of the fine rounds.
                if (pixel.c[0] + pixel.c[1] + pixel.c[2] >= 663) return;
                for (int k = 0; k < 3; ++k)
                    move(k, x, y, round % 2 ? beside(k, x, y, second) : above(k, x, y, second),
                         !isStrong  ? 5
                         : isCoarse ? 7
                                    : 20,
                         tail, 11);
            });
    }

    void runYuv(int32_t near, int32_t far, int32_t second, int32_t rounds) {
        // The three levels share one width, and each division is cut on its own: 60, 25 and 2 give
        // 12 + 5 + 0 = 17, and 289 / 9 = 32. Chroma then gets 64, or 128 with the long tail.
        const int64_t steps = m_record.noise[0] / 5 + m_record.noise[1] / 5 + m_record.noise[2] / 5;
        const int64_t width = std::max<int64_t>(steps * steps / 9, 2);
        const Tail tail = m_record.strength > 52 ? Tail::Long : Tail::Short;
        for (const bool isVertical : {true, false})
            forEach([&](int32_t x, int32_t y, const Pixel& pixel) {
                // Full luma keeps all three planes of the pixel as they are.
                if (pixel.c[0] == 255) return;
                // In the horizontal pass the five columns at either end skip the test for skin, so
                // their chroma uses the far distance.
                const bool isEnd = !isVertical && (x < m_rect.left + 5 || x >= m_rect.right - 5);
                const bool isSkin =
                    !isEnd && pixel.c[1] >= 77 && pixel.c[1] <= 127 && pixel.c[2] >= 133 && pixel.c[2] <= 173;
                for (int p = 0; p < 3; ++p) {
                    const int32_t distance = p == 0 ? near : isSkin ? 1 : far;
                    move(p, x, y, isVertical ? above(p, x, y, distance) : besideEnds(p, x, y, distance, 5),
                         p == 0               ? width
                         : tail == Tail::Long ? 4 * width
                                              : 2 * width,
                         tail, 11);
                }
            });
        // Only luma is refined. The rounds begin horizontally here, while those for colours begin
        // vertically, and the limit rises from 219 by 2 each round.
        for (int32_t round = 0; round < rounds; ++round)
            forEach([&](int32_t x, int32_t y, const Pixel& pixel) {
                if (pixel.c[0] <= 219 + 2 * round)
                    move(0, x, y, round % 2 ? above(0, x, y, second) : besideEnds(0, x, y, second, 3), 7, tail, 11);
            });
    }
    // Near the ends the outer neighbour is the outermost column itself: with distance 3 and end 5,
    // column 4 looks at column 0 instead of 1. If the rectangle is so narrow that both ends
    // overlap, the left one wins.
    std::pair<int32_t, int32_t> besideEnds(int plane, int32_t x, int32_t y, int32_t distance, int32_t end) {
        auto result = beside(plane, x, y, distance);
        if (x < m_rect.left + end)
            result.first = sample(plane, m_rect.left, y);
        else if (x >= m_rect.right - end)
            result.second = sample(plane, m_rect.right - 1, y);
        return result;
    }

    MIPDenoiseParam m_record;
    PixelLayout m_layout;
    int32_t m_width, m_height;
    Rect m_rect = {};
    std::vector<Pixel> m_source, m_result;
};

struct Handle {
    Handle(const MBITMAP& bitmap, const MIPDenoiseParam& record) {
        EXPECT_EQ(create(sample(kEffectDenoise, record), bitmap.colorId, {bitmap.width, bitmap.height}, &handle), kOk);
    }
    ~Handle() { MIPDestroy(handle); }
    // The live record, so it shows what DenoiseUpdate has changed. The cast needs denoise to be
    // the handle's first stage, with its state made.
    const MIPDenoiseParam& record() const { return static_cast<DenoiseState&>(*handle->first.stage.state).record; }
    void run(const PaddedBitmap& picture) const {
        const MIPPlanes planes = planesAt(picture, 0, 0);
        EXPECT_EQ(MIPProcess(handle, &planes, &planes, nullptr), kOk);
    }

    MIPHandle handle = nullptr;
};

// Soft waves with noise, so that all branches have their pixels.
void paintPhoto(const PaddedBitmap& picture) {
    // The noise is what the bytes held before, modulo 17. Values run from 40 to 255, and the cap
    // yields full samples for the branches that skip bright pixels.
    for (int p = 0; p < picture.layout.planes; ++p)
        for (int32_t y = 0; y < picture.layout.lines(p, picture.bitmap.height); ++y) {
            uint8_t* const line = picture.bitmap.plane[p] + ptrdiff_t{y} * picture.bitmap.pitch[p];
            for (int64_t i = 0; i < picture.layout.lineBytes(p, picture.bitmap.width); ++i)
                line[i] = static_cast<uint8_t>(std::min(
                    150 + 110 * std::sin(i * 0.017 + y * 0.023 + p * 2.1 + i % 3 * 0.7) + line[i] % 17, 255.0));
        }
}

}  // namespace

TEST(Denoise, EqualsOnePassAfterTheOther) {
    // The shorter sides lie around the limits for distances and rounds, such as 321 and 771, and
    // strengths 52 and 53 on either side of the long tail. A width of 4 makes the ends overlap,
    // and 1 x 1 has only itself as neighbour.
    constexpr struct {
        uint32_t color;
        Size size;
        int32_t strength;
    } kCases[] = {
        {kColorBgr24, {61, 47}, 40},          {kColorRgb24, {330, 321}, 53},       {kColorBgr24, {1081, 1080}, 60},
        {kColorRgba32, {771, 850}, 52},       {kColorRgb565, {61, 150}, 60},       {kColorBgr565, {771, 771}, 30},
        {kColorYuvPlanar11, {61, 150}, 60},   {kColorYuvPlanar11, {4, 70}, 20},    {kColorYuvPlanar11, {321, 400}, 52},
        {kColorYuvPlanar11, {1080, 1080}, 5}, {kColorYuvPlanar11, {771, 771}, 80}, {kColorRgb24, {1, 1}, 80},
    };
    for (const auto& [color, size, strength] : kCases) {
        SCOPED_TRACE(testing::Message() << std::hex << color << std::dec << ", " << size.width << " x " << size.height);
        const MIPDenoiseParam record = {{}, {60, 25, 2}, strength};
        const PaddedBitmap picture(color, size.width, size.height);
        paintPhoto(picture);
        Reference reference(picture, record);
        const std::vector<Pixel>& expected = reference.run({0, 0, size.width, size.height});
        Handle(picture.bitmap, record).run(picture);
        // Counted, so that a mismatch is reported once and not for each sample.
        int wrong = 0;
        for (int32_t y = 0; y < size.height; ++y)
            for (int32_t x = 0; x < size.width; ++x)
                for (int k = 0; k < 3; ++k)
                    wrong += reference.read(picture, x, y).c[k] != expected[size_t(y) * size.width + x].c[k];
        EXPECT_EQ(wrong, 0);
    }
}

// A call that is only a part of the photo looks at the rows around it, as they were.
TEST(Denoise, ReadsAroundItsRectangle) {
    const MIPDenoiseParam record = {{}, {60, 25, 2}, 60};
    for (const uint32_t color : {kColorRgb24, kColorYuvPlanar11}) {
        const PaddedBitmap source(color, 400, 350), target(color, 400, 350);
        paintPhoto(source);
        const Handle effect(source.bitmap, record);
        // MIPProcess writes back the part that it has really filled, here smaller by a margin on
        // each side.
        __tag_rect rect = {20, 30, 390, 280};
        const MIPPlanes to = planesAt(target, 0, 0), from = planesAt(source, rect.left, rect.top);
        ASSERT_EQ(MIPProcess(effect.handle, &to, &from, &rect), kOk);
        // The shorter side of 350 gives distances of up to 2 for colours and 5 for chroma, so what
        // is read around the smaller rectangle lies within the one that was passed.
        const int32_t margin = color == kColorRgb24 ? 3 : 5;
        EXPECT_EQ(rect, (__tag_rect{20 + margin, 30 + margin, 390 - margin, 280 - margin}));
        Reference reference(source, record);
        const std::vector<Pixel>& expected = reference.run(rect);
        int wrong = 0;
        // The target's first pixel belongs to the corner of the smaller rectangle, hence the
        // subtraction.
        for (int32_t y = rect.top; y < rect.bottom; ++y)
            for (int32_t x = rect.left; x < rect.right; ++x)
                for (int k = 0; k < 3; ++k)
                    wrong +=
                        reference.read(target, x - rect.left, y - rect.top).c[k] != expected[size_t(y) * 400 + x].c[k];
        EXPECT_EQ(wrong, 0) << std::hex << color;
    }
}

TEST(Denoise, TakesNoiseAndKeepsEdges) {
    constexpr int32_t kSide = 700, kDark = 80, kBright = 180;
    const PaddedBitmap picture(kColorRgb24, kSide, kSide);
    const auto at = [&](int32_t x, int32_t y) { return planesAt(picture, x, y).plane[0]; };
    // Takes all three channels together and leaves out 20 rows at the top and bottom.
    const auto mean = [&](int32_t left, int32_t right, double* variance) {
        double sum = 0, squares = 0;
        const double count = 3.0 * (right - left) * (kSide - 40);
        for (int32_t y = 20; y < kSide - 20; ++y)
            for (const uint8_t* value = at(left, y); value < at(right, y); ++value) {
                sum += *value;
                squares += *value * *value;
            }
        *variance = squares / count - sum / count * sum / count;
        return sum / count;
    };
    for (int32_t y = 0; y < kSide; ++y)
        for (int32_t i = 0; i < 3 * kSide; ++i)
            at(0, y)[i] = static_cast<uint8_t>((i < 3 * kSide / 2 ? kDark : kBright) + hashAt(i, y, 7) % 17 - 8);
    double variance = 0;
    mean(20, 300, &variance);
    // Seventeen equally likely values have a variance of (17 * 17 - 1) / 12 = 24.
    EXPECT_NEAR(variance, 24, 0.5);
    Handle(picture.bitmap, {{}, {40, 40, 40}, 60}).run(picture);
    mean(20, 300, &variance);
    EXPECT_LT(variance, 2);
    double ignored;
    // The edge starts as a step of about 100 between columns 349 and 350 and may lose 5. Level 40
    // gives width 128, where a difference of 100 pulls 102400 / 79 = 1296, which is 0 after the
    // shift.
    EXPECT_GE(mean(350, 351, &ignored) - mean(349, 350, &ignored), 95);
}

TEST(Denoise, CopiesAtStrengthZero) {
    // Neither picture is painted, so the test rests on new ones of equal format and size having
    // equal contents.
    const PaddedBitmap picture(kColorRgb24, 40, 40), before(kColorRgb24, 40, 40);
    Handle(picture.bitmap, {{}, {60, 60, 60}, 0}).run(picture);
    EXPECT_TRUE(picture == before);
}

TEST(Denoise, UpdatesEqualANewHandle) {
    for (const uint32_t color : {kColorRgb24, kColorRgb565, kColorYuvPlanar11})
        for (const int32_t strength : {20, 70}) {
            const PaddedBitmap updated(color, 60, 60), made(color, 60, 60);
            const Handle effect(updated.bitmap, {{}, {40, 15, 30}, 45});
            ASSERT_EQ(DenoiseUpdate(effect.handle, {{}, strength}), kOk);
            // Read after the update, which has moved the levels too: 45 to 70 changes them by 70 -
            // 28 - 45 = -3, to 37, 12 and 27.
            const MIPDenoiseParam record = effect.record();
            effect.run(updated);
            Handle(made.bitmap, record).run(made);
            // Five of the six cases must match a new handle. 16-bit colours taken from 45 to 70
            // are expected to differ.
            EXPECT_EQ(updated == made, color != kColorRgb565 || strength == 20) << std::hex << color;
        }
}
