/*
 * Fills a photo with the endless reflections of one equilateral triangle cut from it. Setup checks
 * that the triangle fits the photo and tabulates the dark tones, and drawing then only reads that
 * state. Drawing first renders one repeating tile, turning the distances of a tile pixel from the
 * triangle's sides into a source position. It then measures each target pixel along and across one
 * side, folds both distances into the tile and mixes the samples found there. The tile must be
 * complete before that, and may need any part of the source.
 */
#include <cmath>

#include "imagelib/components/block.h"
#include "imagelib/effects/geometry/geometry.h"

// Three mirrors stand on the sides of a triangle of the photo. All that they show repeats in a strip of one and a half
// sides by one height, so that is made first, and the picture is filled with it.
namespace effects {

namespace {

// The values also count versions of the strip: a tone needs tone + 1 of them, numbered 0 to tone.
// Strip::fill sizes its memory and ends its loop by that.
enum Tone : int32_t { kAlike, kDarkMirrored, kDarkOutside };

// Filled by setUp and read as const while drawing. By then the radius is at least 1, so the strip
// has at least one row and one column.
struct KaleidoscopeState : EffectState {
    MIPKaleidoscopeParam record;
    Table dark;
};

// In degrees, of the triangle's first corner.
int32_t firstCorner(const MIPKaleidoscopeParam& param) { return (param.angle % 120 + 120) % 120; }
// A turn by 120 degrees gives the same triangle, so the angle is first brought into 0 to 119: -75
// becomes 45. The remainder is taken before 120 is added, so that extreme angles cannot overflow.
double cornerAngle(const MIPKaleidoscopeParam& param, int32_t corner) {
    return (firstCorner(param) + 120 * corner) * 6.28318 / 360.0;
}

Result setUp(Stage& stage, void* record) {
    KaleidoscopeState* state;
    ZEL_TRY(makeState(stage, record, &state));
    MIPKaleidoscopeParam& param = state->record;
    // A radius of zero or less counts as 1 and is no error. A strip without columns would make
    // Fold divide by zero.
    param.radius = std::max(param.radius, 1);
    const auto isInside = [&](double x, double y) {
        const int32_t column = toI32(x), row = toI32(y);
        return column >= 0 && column < stage.image.width && row >= 0 && row < stage.image.height;
    };
    if (!isInside(param.centerX, param.centerY)) return kBadArgument;
    // A triangle is convex: with its three corners in the picture, the rest of it is there too.
    for (int32_t corner = 0; corner < 3; ++corner) {
        const double angle = cornerAngle(param, corner);
        if (!isInside(param.radius * std::cos(angle) + param.centerX, param.radius * std::sin(angle) + param.centerY))
            return kBadArgument;
    }
    if (param.tone < kAlike || param.tone > kDarkOutside) return kUnsupported;
    const int32_t black = param.tone == kDarkOutside ? 50 : 20;
    // Stretches the range from black to 255 over 0 to 255, and cuts off what is below. With black
    // at 20, 100 becomes 255 * 80 / 235 = 86; at 50, 128 becomes 255 * 78 / 205 = 97.
    for (int32_t i = 0; i < 256; ++i)
        state->dark[static_cast<size_t>(i)] = static_cast<uint8_t>(std::max(255 * (i - black) / (255 - black), 0));
    return kOk;
}

// --- Lines. Distances have 15 binary places, and source positions 10.

struct Point {
    float x, y;
};
Point middleOf(const Point& a, const Point& b) { return {(a.x + b.x) * 0.5f, (a.y + b.y) * 0.5f}; }

int64_t fixed(float value) { return static_cast<int64_t>(value * 32768.0f); }

// A line by its unit normal. Points on the side that the normal points to have positive distances.
struct Line {
    Point normal;
    float offset;

    // The normal points from the first point to the second, and the line crosses it at right
    // angles through the third, where the distance is zero. The first two points must differ, or
    // the length to divide by is zero.
    Line(const Point& from, const Point& towards, const Point& on) {
        const Point way = {towards.x - from.x, towards.y - from.y};
        const auto length = static_cast<float>(std::sqrt(double{way.x * way.x + way.y * way.y}));
        normal = {way.x / length, way.y / length};
        offset = -(on.x * normal.x + on.y * normal.y);
    }
};

struct FixedLine {
    int64_t x, y, offset;

    explicit FixedLine(const Line& line)
        : x(fixed(line.normal.x)), y(fixed(line.normal.y)), offset(fixed(line.offset)) {}
    int64_t distance(int64_t column, int64_t row) const { return offset + x * column + y * row; }
};

// Finds a point by its distances from two lines.
class Crossing {
public:
    Crossing(const Line& a, const Line& b) : m_a(a), m_b(b) {
        // Solves both line equations for x and y. What does not depend on the distances is worked
        // out once: the share of the offsets, and one over the determinant. Parallel lines would
        // make that determinant zero, but two sides of a triangle are not parallel.
        m_x = fixed(a.normal.y * b.offset - a.offset * b.normal.y);
        m_y = fixed(a.normal.x * b.offset - a.offset * b.normal.x);
        m_scale = fixed(1 / (a.normal.y * b.normal.x - a.normal.x * b.normal.y));
    }
    struct Place {
        int32_t x, y;
    };
    // Takes the distances in the order of the constructor's lines. The last product has 30 binary
    // places, so the shift by 20 leaves the 10 of a source position.
    Place at(int64_t fromA, int64_t fromB) const {
        return {static_cast<int32_t>((m_scale * ((m_a.y * fromB >> 15) - (m_b.y * fromA >> 15) - m_x)) >> 20),
                static_cast<int32_t>((m_scale * ((m_b.x * fromA >> 15) + m_y - (m_a.x * fromB >> 15))) >> 20)};
    }

private:
    FixedLine m_a, m_b;
    int64_t m_x, m_y, m_scale;
};

// --- The strip: the triangle, its mirror image, and half of each beside them

struct Triangle {
    Point corner[3], center;

    explicit Triangle(const MIPKaleidoscopeParam& param)
        : center{static_cast<float>(param.centerX), static_cast<float>(param.centerY)} {
        const double radius = static_cast<float>(param.radius);
        for (int32_t i = 0; i < 3; ++i) {
            const double angle = cornerAngle(param, i);
            corner[i] = {static_cast<float>(radius * std::cos(angle) + double{center.x}),
                         static_cast<float>(radius * std::sin(angle) + double{center.y})};
        }
    }
    // Distances are positive inside.
    Line side(int a, int b, int on) const { return {middleOf(corner[a], corner[b]), center, corner[on]}; }
};

class Strip {
public:
    int32_t width, height;

    explicit Strip(int32_t radius) {
        // The triangle is one and a half radii high, and its side is 2 * height / sqrt(3), so one
        // and a half sides are 3 * height / sqrt(3). A radius of 100 gives 150 rows and 259
        // columns.
        height = static_cast<int32_t>(int64_t{3} * radius >> 1);
        width = static_cast<int32_t>(3.0 * height / 1.7320508075688772);
    }
    // Three samples for each pixel. There are up to three versions of the strip, with other parts in dark tones.
    Result fill(const Stage& stage, const Band& band, const Triangle& triangle);
    const uint8_t* at(int32_t version, int32_t x, int32_t y) const {
        return m_pixels.data() + 3 * place(version, x, y);
    }

private:
    size_t place(int32_t version, int32_t x, int32_t y) const {
        return (static_cast<size_t>(version) * static_cast<size_t>(height) + static_cast<size_t>(y)) *
                   static_cast<size_t>(width) +
               static_cast<size_t>(x);
    }
    Block m_pixels;
};

void readSource(const Stage& stage, const Band& band, const Crossing::Place& place, uint8_t (&pixel)[3]) {
    // At a border both neighbours may become the same pixel, so a position that rounding has
    // pushed slightly outside still reads inside.
    const auto limited = [](int32_t value, int32_t size) { return std::clamp(value, 0, size - 1); };
    const int32_t x = limited(place.x >> 10, stage.image.width), y = limited(place.y >> 10, stage.image.height);
    const int32_t nextX = limited((place.x >> 10) + 1, stage.image.width),
                  nextY = limited((place.y >> 10) + 1, stage.image.height);
    const int32_t partX = place.x & 1023, partY = place.y & 1023;
    const uint8_t *const upper = band.from[0][y], *const lower = band.from[0][nextY];
    const int32_t samples = isRgb(stage.layout) ? 3 : 1;
    const auto left = static_cast<size_t>(x * samples), right = static_cast<size_t>(nextX * samples);
    for (size_t k = 0; k < static_cast<size_t>(samples); ++k) {
        // Each direction adds 10 binary places, hence the shift by 20 below. Halfway between 100
        // and 200 this is 512 * 100 + 1024 * 100 = 153600, which is 150 * 1024.
        const int32_t above = partX * (upper[right + k] - upper[left + k]) + 1024 * upper[left + k],
                      below = partX * (lower[right + k] - lower[left + k]) + 1024 * lower[left + k];
        pixel[k] = static_cast<uint8_t>((partY * (below - above) + 1024 * above) >> 20);
    }
    if (samples == 3) return;
    const Cell cell = cellOf(stage.layout, 2);
    for (int p = 1; p < 3; ++p)
        pixel[p] = band.from[p][cell.firstRow(y)][static_cast<size_t>(cell.firstColumn(x) * cell.bytes)];
}

Result Strip::fill(const Stage& stage, const Band& band, const Triangle& triangle) {
    const auto& state = static_cast<const KaleidoscopeState&>(*stage.state);
    const int32_t tone = state.record.tone;
    // The place just after the last version is the number of pixels in all of them, at three bytes
    // each.
    if (!m_pixels.reserve(3 * place(tone + 1, 0, 0))) return kNoMemory;

    const Line side02 = triangle.side(0, 2, 2), side12 = triangle.side(1, 2, 2), side01 = triangle.side(0, 1, 1);
    const Crossing at02And01(side02, side01), at02And12(side02, side12), at12And01(side12, side01);

    // Three lines part the strip into the triangle, its mirror image to the right, and the halves.
    const auto h = static_cast<float>(height), end = static_cast<float>(width), third = static_cast<float>(width / 3),
               thirds = static_cast<float>(2 * width / 3);
    const auto radius = static_cast<float>(state.record.radius);
    // The triangle stands upright here, with corner 2 at the bottom left, corner 0 on top and
    // corner 1 at the bottom right.
    const Point bottomLeft = {0, h}, top = {third, 0}, bottom = {thirds, h}, topRight = {end, 0};
    // The points at the height of the radius are centres of upright triangles. So left and middle
    // are both positive in the triangle, and right is positive in the half at the far end.
    const FixedLine leftLine(Line(middleOf(bottomLeft, top), {third, radius}, bottomLeft)),
        middleLine(Line(middleOf(top, bottom), {third, radius}, bottom)),
        rightLine(Line(middleOf(bottom, topRight), {end, radius}, topRight));

    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) {
            const int64_t left = leftLine.distance(x, y), middle = middleLine.distance(x, y),
                          right = rightLine.distance(x, y);
            const int64_t above = int64_t{y} << 15, below = int64_t{height - y} << 15;
            const bool isLeftHalf = left < 0, isMirrored = isLeftHalf || (middle < 0 && right < 0);
            // A mirror image keeps its distances from the sides, so two of them find the source.
            // In the triangle the left edge is side 02 and the bottom is side 12; in its image the
            // top is side 02 and the middle line is side 01. Distances beyond a mirror are
            // negative and change their sign, because the source lies inside.
            const Crossing::Place from = isLeftHalf   ? at02And01.at(-left, above)
                                         : isMirrored ? at02And01.at(above, -middle)
                                         : middle < 0 ? at12And01.at(right, below)
                                                      : at02And12.at(left, below);
            uint8_t pixel[3];
            readSource(stage, band, from, pixel);
            // Of the versions, one is bright in the mirrored parts and one in the others; or one in each half.
            const bool isBright[3] = {tone == kAlike || (tone == kDarkMirrored && !isMirrored),
                                      tone == kDarkMirrored ? isMirrored : isLeftHalf, !isLeftHalf && right >= 0};
            for (int32_t version = 0; version <= tone; ++version) {
                uint8_t* const to = m_pixels.data() + 3 * place(version, x, y);
                // Without RGB, the samples after the first are chroma and keep their values in
                // dark parts.
                for (size_t k = 0; k < 3; ++k)
                    to[k] = isBright[version] || (k && !isRgb(stage.layout)) ? pixel[k] : state.dark[pixel[k]];
            }
        }
    return kOk;
}

// --- The picture

// Cells of a size that has 15 binary places, along one direction.
struct Fold {
    int64_t size, reciprocal;

    explicit Fold(int32_t whole) : size(int64_t{whole} << 15), reciprocal((1 << 20) / whole) {}
    // The 15 places of the position and 20 of the reciprocal make the shift of 35. Just below zero
    // begins cell -1. The reciprocal is rounded down, so a place on a border can fall into the
    // cell nearer to zero: for cells of 150, 150 * 6990 >> 20 is 0. The rest then lies slightly
    // outside the cell, which Among corrects.
    int64_t cellOf(int64_t place) const {
        return place >= 0 ? (place * reciprocal) >> 35 : -((-place * reciprocal) >> 35) - 1;
    }
};

// A place among four pixels of the strip. Its last row and column are only seen as somebody's neighbours.
struct Among {
    int32_t first, part;

    // A place outside moves to the nearest pixel that has a successor, without mixing. If the
    // strip has a single row or column, both results are 0.
    Among(int64_t place, int32_t size) {
        first = static_cast<int32_t>(place >> 15);
        part = static_cast<int32_t>(place & 0x7FFF);
        if (first >= 0 && first < size - 1) return;
        first = first < 0 ? 0 : std::max(size - 2, 0);
        part = 0;
    }
};

template <int Samples>
void showStrip(const Stage& stage, const Band& band, const Triangle& triangle, const Strip& strip) {
    const int32_t tone = static_cast<const KaleidoscopeState&>(*stage.state).record.tone;
    // Where a pixel lies along a side of the triangle, from its middle on, and how far from it.
    const Point* const corner = triangle.corner;
    const FixedLine along(Line(middleOf(corner[0], corner[1]), corner[1], corner[2])), across(triangle.side(0, 1, 1));
    const Fold columns(strip.width), rows(strip.height);
    const Cell chroma = cellOf(stage.layout, 2);

    for (int32_t y = band.area.top; y < band.area.bottom; ++y) {
        uint8_t* const to = band.to[0][y];
        for (int32_t x = band.area.left; x < band.area.right; ++x) {
            const int64_t placeX = along.distance(x, y), placeY = across.distance(x, y);
            const int64_t column = columns.cellOf(placeX), row = rows.cellOf(placeY);
            const int64_t restX = placeX - column * columns.size, restY = placeY - row * rows.size;
            const bool isEven = (column + row) % 2 == 0;
            // The strip's columns run against the direction of along: the middle of the side is
            // the right end of cell 0 and the left end of cell -1. Neighbouring cells stand upside
            // down to each other, as on a chessboard, so the rows of odd cells are read the other
            // way round.
            const Among u(columns.size - restX, strip.width), v(isEven ? rows.size - restY : restY, strip.height);

            int32_t version = 0;
            // Upside down, the strip's mirrored parts and the others change roles, so odd cells
            // take the version with the opposite parts bright.
            if (tone == kDarkMirrored) version = !isEven;
            // The triangle lies in row 0, one half in column 0 and the other in column -1.
            // Versions 2 and 1 are bright in just these halves, and version 0 is dark throughout.
            if (tone == kDarkOutside && row == 0) version = column == 0 ? 2 : column == -1 ? 1 : 0;
            const uint8_t* const upper = strip.at(version, u.first, v.first);
            // Without a part to mix in, the neighbour is the pixel itself, so a strip of one row
            // or column is not read past its end.
            const uint8_t* const lower = upper + (v.part ? 3 * strip.width : 0);
            const int right = u.part ? 3 : 0;
            for (int k = 0; k < Samples; ++k) {
                const auto mixed = [](int32_t a, int32_t b, int32_t part) { return a + ((b - a) * part >> 15); };
                to[static_cast<size_t>(x) * Samples + static_cast<size_t>(k)] = static_cast<uint8_t>(mixed(
                    mixed(upper[k], upper[k + right], u.part), mixed(lower[k], lower[k + right], u.part), v.part));
            }
            // Four pixels share their chroma. The one with even x and y writes it, unmixed.
            if (Samples == 3 || x % 2 || y % 2) continue;
            for (int p = 1; p < 3; ++p)
                band.to[p][y / 2][static_cast<size_t>(x / 2) * static_cast<size_t>(chroma.bytes)] = upper[p];
        }
    }
}

Result show(Stage& stage, const Band& band) {
    const MIPKaleidoscopeParam& param = static_cast<const KaleidoscopeState&>(*stage.state).record;
    const Triangle triangle(param);
    // Made anew for each call, as its samples come from this band's source.
    Strip strip(param.radius);
    ZEL_TRY(strip.fill(stage, band, triangle));
    (isRgb(stage.layout) ? showStrip<3> : showStrip<1>)(stage, band, triangle, strip);
    return kOk;
}

}  // namespace

// The table is static, so the span stays valid after the return.
std::span<const Effect> kaleidoscopeEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectKaleidoscope,
         .recordSize = sizeof(MIPKaleidoscopeParam),
         .changes = isCameraLayout,
         .setUp = setUp,
         // Every pixel may show every other one.
         .window =
             [](const Stage& stage) {
                 return Window{stage.image.height, stage.image.height, stage.image.width, stage.image.width};
             },
         .slow = show}};
    return kEffects;
}

}  // namespace effects
