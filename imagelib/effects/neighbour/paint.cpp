/*
 * Paints pictures in two ways. Oil paint moves a square brush along each row, counts its samples
 * by brightness and gives the pixel the colour of one of them. Watercolour turns the contrast
 * between a pixel and its darkest neighbour into a new brightness and puts the pixel's own chroma
 * back on. Both first have Surroundings work out a plane of brightness, which must happen before
 * its rows are read, and then write the band. For layouts that are not RGB, watercolour changes
 * luma only and has the chroma copied.
 */
#include "imagelib/effects/neighbour/neighbour.h"
#include "imagelib/effects/neighbour/states.h"
#include "imagelib/effects/neighbour/surroundings.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// Both effects take the first byte of a 24-bit pixel for blue, so its two orders differ. All others go by colours.
int blueOf(const PixelLayout& layout) { return layout.colorId == kColorRgb24 ? 0 : 2; }

// The weights add up to 32768, so white stays 255, and blue tells which end of the pixel gets the
// smallest one. Only c[0] is overwritten; the other two keep their colours.
ZEL_WIDE void weighColors(PixelRow& row, int blue) {
    const int32_t first = blue ? 9798 : 3735, last = blue ? 3735 : 9798;
    for (int32_t i = 0; i < row.count; ++i)
        row.c[0][i] = static_cast<uint8_t>((first * row.c[0][i] + 19235 * row.c[1][i] + last * row.c[2][i]) >> 15);
}

// --- Oil paint: every pixel takes a colour of the brightness that is most frequent around it

Result setUpOilPaint(Stage& stage, void* record) {
    OilPaintState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // Brush has room for 50 rows, and a size of at least 1 gives each pixel a sample to take its
    // colour from.
    state->record.brush = std::clamp(state->record.brush, 1, 50);
    state->blue = blueOf(stage.layout);
    return kOk;
}

// It moves along a line. Its colour is that of the last sample that made some brightness the most frequent one, also
// when the sample has left the brush.
class Brush {
public:
    Brush(const Surroundings& light, int32_t size, int32_t height) : m_light(light), m_size(size), m_height(height) {}

    void startAt(int32_t x, int32_t y) {
        // m_best needs no reset: once the counts are 0, the first sample added reaches the count
        // of the old best shade and takes over.
        std::fill(std::begin(m_count), std::end(m_count), 0);
        m_left = x - m_size / 2;
        for (int32_t k = 0; k < m_size; ++k) {
            // Rows beyond the picture are mapped here and m_line keeps the result, so y needs no
            // clamping by the caller, unlike x.
            m_line[k] = OilPaintState::rowBeyond(y - m_size / 2 + k, m_height);
            m_row[k] = m_light.at(0, m_line[k]);
            for (int32_t i = 0; i < m_size; ++i) add(shadeAt(m_left + i, k), m_left + i, k);
        }
    }
    void moveOn() {
        const int32_t leaves = m_left++;
        // Each row loses its left sample just before it gains its right one. Removing the whole
        // column first would change the counts that add compares and so, at times, the chosen
        // colour.
        for (int32_t k = 0; k < m_size; ++k) {
            --m_count[shadeAt(leaves, k)];
            add(shadeAt(leaves + m_size, k), leaves + m_size, k);
        }
    }
    // Where its colour comes from; the column may lie beyond the picture.
    int32_t x() const { return m_x; }
    int32_t y() const { return m_line[m_k]; }

private:
    // Brightness in 32 steps of 8, which fits m_count. x can be negative or past the width, so the
    // rows need samples on both sides.
    size_t shadeAt(int32_t x, int32_t k) const { return m_row[k][x] >> 3; }
    void add(size_t shade, int32_t x, int32_t k) {
        // On a tie the newer sample wins. The best shade may lose samples in moveOn and stay the
        // best until an added sample brings another shade level with it.
        if (++m_count[shade] < m_count[m_best]) return;
        m_best = shade;
        m_x = x;
        m_k = k;
    }

    const Surroundings& m_light;
    int32_t m_size, m_height, m_left = 0;
    const uint8_t* m_row[50] = {};
    int32_t m_line[50] = {};
    int32_t m_count[32] = {};  // of samples, by brightness
    int32_t m_x = 0, m_k = 0;
    size_t m_best = 0;
};

Result oilPaint(Stage& stage, const Band& band) {
    const auto& state = static_cast<const OilPaintState&>(*stage.state);
    const int32_t size = state.record.brush;
    Surroundings light(stage, band, Window::around(size));
    ZEL_TRY(light.weigh([&](PixelRow& row) { weighColors(row, state.blue); }));
    Brush brush(light, size, stage.image.height);
    return changePixels(stage.layout, band, [&](const auto& pixels, Pixel& pixel, int32_t x, int32_t y) {
        // moveOn shifts by one column, so this relies on pixels coming from left to right without
        // gaps, row by row.
        x == band.area.left ? brush.startAt(x, y) : brush.moveOn();
        pixel = pixels.read(band.from, std::clamp(brush.x(), 0, stage.image.width - 1), brush.y());
    });
}

// --- Watercolour: pixels become darker the more they stand out from the darkest one around them

Result setUpWatercolour(Stage& stage, void*) {
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Copied;
    return kOk;
}

ZEL_WIDE void findWashes(uint8_t* __restrict washes, const uint8_t* __restrict above, const uint8_t* __restrict here,
                         const uint8_t* __restrict below, int32_t count) {
    constexpr int32_t kPaper = 235;
    const auto least = [](uint8_t a, uint8_t b, uint8_t c) {
        const uint8_t less = a < b ? a : b;
        return less < c ? less : c;
    };
    // Reads one sample before the row and one after it. A pixel with nothing darker around gives
    // 235, one of 200 beside one of 180 gives 215, and a difference above 235 is cut to 0.
    for (int32_t i = 0; i < count; ++i) {
        const uint8_t darkest =
            least(least(above[i - 1], here[i - 1], below[i - 1]), least(above[i], here[i], below[i]),
                  least(above[i + 1], here[i + 1], below[i + 1]));
        const int32_t wash = kPaper - (here[i] - darkest);
        washes[i] = static_cast<uint8_t>(wash < 0 ? 0 : wash);
    }
}

struct Chroma {
    int32_t u, v;
};
Pixel colorOf(int32_t light, const Chroma& chroma) {
    return {{static_cast<int32_t>(light + 1.14 * chroma.v),
             static_cast<int32_t>(light - 0.396 * chroma.u - 0.581 * chroma.v),
             static_cast<int32_t>(light + 2.029 * chroma.u)}};
}
void color(PixelRow& row, const uint8_t* washes) {
    for (int32_t i = 0; i < row.count; ++i) {
        const auto [red, green, blue] = row.at(i).c;
        const Chroma chroma = {static_cast<int32_t>(0.436 * blue - 0.147 * red - 0.289 * green + 128) - 128,
                               static_cast<int32_t>(0.615 * red - 0.515 * green - 0.1 * blue + 128) - 128};
        const Pixel pixel = colorOf(washes[i], chroma);
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(toByte(pixel.c[k]));
    }
}

// The same in whole numbers.
constexpr Chroma chroma24(int32_t red, int32_t green, int32_t blue) {
    // Both sets of weights add up to 0, so grey has no chroma. 0x400000 is 128 * 32768, which is
    // taken off again after the shift.
    return {((14287 * blue - 9470 * green - 4817 * red + 0x400000) >> 15) - 128,
            ((-3277 * blue - 16875 * green + 20152 * red + 0x400000) >> 15) - 128};
}
ZEL_WIDE void color24(uint8_t* __restrict reds, uint8_t* __restrict greens, uint8_t* __restrict blues,
                      const uint8_t* __restrict washes, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const auto [u, v] = chroma24(reds[i], greens[i], blues[i]);
        const int32_t light = washes[i] * 32768;
        reds[i] = static_cast<uint8_t>(toByte((light + 37355 * v) >> 15));
        greens[i] = static_cast<uint8_t>(toByte((light - 12976 * u - 19038 * v) >> 15));
        blues[i] = static_cast<uint8_t>(toByte((light + 66482 * u) >> 15));
    }
}

Result watercolour(Stage& stage, const Band& band) {
    const PixelLayout& layout = stage.layout;
    const bool is24 = is24Bit(layout);
    const int blue = blueOf(layout), red = 2 - blue;
    Surroundings light(stage, band, Window::around(1),
                       is24 || layout.planeCount == 3 ? Edges::OfBand : Edges::OfPicture);
    ZEL_TRY(light.weigh([&](PixelRow& row) { is24 ? weighColors(row, blue) : weighParts(row); }));
    const auto wash = [&](uint8_t* washes, const PixelRow& row) {
        findWashes(washes, light.at(row.x, row.y - 1), light.at(row.x, row.y), light.at(row.x, row.y + 1), row.count);
    };
    if (!isRgb(layout)) return changeLumaRows(layout, band, [&](PixelRow& row) { wash(row.c[0], row); });
    return changeColorRows(layout, band, [&](PixelRow& row) {
        uint8_t washes[PixelRow::kMost];
        wash(washes, row);
        if (!is24) return color(row, washes);
        // Kept now, because color24 overwrites the row.
        const Pixel first = row.at(0);
        color24(row.c[red], row.c[1], row.c[blue], washes, row.count);
        // Only the piece of a row that starts at the band's left edge holds the first column. Its
        // rounding can differ by one: with a wash of 100 and v at 50, red is 157 from colorOf and
        // 156 from color24.
        if (row.x != band.area.left) return;
        // The first column has always been rounded in another way.
        const Pixel exact = colorOf(washes[0], chroma24(first.c[red], first.c[1], first.c[blue]));
        row.c[red][0] = static_cast<uint8_t>(toByte(exact.c[0]));
        row.c[1][0] = static_cast<uint8_t>(toByte(exact.c[1]));
        row.c[blue][0] = static_cast<uint8_t>(toByte(exact.c[2]));
    });
}

}  // namespace

std::span<const Effect> paintEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectOilPaint,
         .recordSize = sizeof(MIPOilPaintParam),
         .changes = isRgb,
         .setUp = setUpOilPaint,
         .window =
             [](const Stage& stage) {
                 // Set-up has already limited the brush by now, since it also makes this state.
                 return Window::around(static_cast<const OilPaintState&>(*stage.state).record.brush);
             },
         .slow = oilPaint,
         .forRgb = true,
         .forGray = true},
        {.id = kEffectWatercolor,
         .setUp = setUpWatercolour,
         .window = [](const Stage&) { return Window::around(1); },
         .slow = watercolour,
         .forRgb = true},
    };
    return kEffects;
}

}  // namespace effects
