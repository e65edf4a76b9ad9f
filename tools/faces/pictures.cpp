/*
 * Cuts square pieces out of grey pictures at any pose, and supplies the pictures, loaded from
 * files or drawn from random shapes. A pose becomes a start point and two step vectors, the four
 * corners of the piece are tested once, and then the whole piece is sampled either directly or
 * with positions folded back at the picture's edges. Cutting keeps no state between calls; loading
 * shares one manager, made on first use.
 */
#include "tools/faces/pictures.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <utility>

#include "imagelib/bitmap/owned.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"

namespace training {

namespace {

// Pixel (column, row) of the piece lies at left + column * rightX + row * downX, and likewise for
// y. Whole numbers here are the centres of picture pixels.
struct Walk {
    float left, top;       // where the first pixel lies
    float rightX, rightY;  // one pixel to the right
    float downX, downY;
};

// The pose gives the centre, so half the piece is walked back from it. With side 20, step 1, no
// turn and x = 16, half is 9.5 and left is 16 - 0.5 - 9.5 = 6: the columns fall exactly on pixels
// 6 to 25.
Walk walkOf(const Pose& pose, int side) {
    const float cosine = std::cos(pose.angle) * pose.step, sine = std::sin(pose.angle) * pose.step;
    Walk walk;
    // Mirroring flips the x part of both vectors. Aspect stretches one direction and shrinks the
    // other by the same factor, so the area covered stays the same.
    walk.rightX = (pose.mirrored ? -cosine : cosine) * pose.aspect;
    walk.rightY = sine * pose.aspect;
    walk.downX = (pose.mirrored ? sine : -sine) / pose.aspect;
    walk.downY = cosine / pose.aspect;
    const float half = static_cast<float>(side - 1) / 2;
    // A pose counts from the picture's outer edge, where the first pixel's centre is at 0.5.
    // Sampling counts from that centre, hence the shift by half a pixel.
    walk.left = pose.x - 0.5f - half * (walk.rightX + walk.downX);
    walk.top = pose.y - 0.5f - half * (walk.rightY + walk.downY);
    return walk;
}

// Any whole number, folded back into 0 to size - 1.
inline int folded(int at, int size) {
    // A negative number becomes a huge unsigned one, so one comparison tests both ends.
    if (static_cast<unsigned>(at) < static_cast<unsigned>(size)) return at;
    at %= 2 * size;
    if (at < 0) at += 2 * size;
    // The pattern repeats after 2 * size, with the edge pixel doubled. For size 4, -1 becomes 7
    // and then 0, 4 becomes 3, 5 becomes 2, and 9 becomes 1.
    return at < size ? at : 2 * size - 1 - at;
}

// Between four pixels.
template <bool inside>
inline float sample(const uint8_t* pixels, int width, int height, float x, float y) {
    // Positions are above -1 inside, where cutting off is rounding down.
    const int x0 = inside ? static_cast<int>(x) : static_cast<int>(std::floor(x));
    const int y0 = inside ? static_cast<int>(y) : static_cast<int>(std::floor(y));
    // Both neighbours are folded separately, since xa may be the last pixel while xb is already
    // beyond the edge.
    const int xa = inside ? x0 : folded(x0, width), xb = inside ? x0 + 1 : folded(x0 + 1, width);
    const uint8_t* above = pixels + static_cast<std::ptrdiff_t>(inside ? y0 : folded(y0, height)) * width;
    const uint8_t* below =
        inside ? above + width : pixels + static_cast<std::ptrdiff_t>(folded(y0 + 1, height)) * width;
    const float fx = x - static_cast<float>(x0), fy = y - static_cast<float>(y0);
    const float a = above[xa] + fx * static_cast<float>(above[xb] - above[xa]);
    const float b = below[xa] + fx * static_cast<float>(below[xb] - below[xa]);
    return a + fy * (b - a);
}

// Whether the piece is inside is a template parameter, so that the choice is made once and not
// again for every pixel.
template <bool inside, class Pixel>
void cutAlong(const Walk& walk, const uint8_t* pixels, int width, int height, int side, Pixel* piece, int pitch) {
    for (int row = 0; row < side; ++row, piece += pitch)
        for (int column = 0; column < side; ++column) {
            const auto across = static_cast<float>(column), down = static_cast<float>(row);
            // Each position is worked out from row and column instead of by repeated adding, so
            // rounding errors do not pile up along the piece. For bytes the cast drops the
            // fraction.
            piece[column] = static_cast<Pixel>(sample<inside>(pixels, width, height,
                                                              walk.left + across * walk.rightX + down * walk.downX,
                                                              walk.top + across * walk.rightY + down * walk.downY));
        }
}

template <class Pixel>
void cutAny(const uint8_t* pixels, int width, int height, const Pose& pose, int side, Pixel* piece, int pitch) {
    const Walk walk = walkOf(pose, side);
    const auto last = static_cast<float>(side - 1);
    bool isInside = true;
    // The piece is a parallelogram, so when its four corners lie within the limits, everything
    // between them does too.
    for (const auto& [across, down] : {std::pair{0.f, 0.f}, {last, 0.f}, {0.f, last}, {last, last}}) {
        const float x = walk.left + across * walk.rightX + down * walk.downX;
        const float y = walk.top + across * walk.rightY + down * walk.downY;
        // The sampler also reads the pixel to the right and the one below. With x under width - 2
        // that neighbour is at most width - 2, which leaves one pixel to spare for rounding in the
        // walk.
        isInside =
            isInside && x >= 1 && y >= 1 && x < static_cast<float>(width - 2) && y < static_cast<float>(height - 2);
    }
    if (isInside)
        cutAlong<true>(walk, pixels, width, height, side, piece, pitch);
    else
        cutAlong<false>(walk, pixels, width, height, side, piece, pitch);
}

}  // namespace

void cut(const uint8_t* pixels, int width, int height, const Pose& pose, int side, float* piece) {
    cutAny(pixels, width, height, pose, side, piece, side);
}

void cut(const Grey& picture, const Pose& pose, int side, uint8_t* piece, int pitch) {
    cutAny(picture.pixels.data(), picture.width, picture.height, pose, side, piece, pitch);
}

// Halving stops at the first size that fits: 5000 by 3000 with a limit of 2600 gives 2500 by 1500.
// After a failed load width and height are 0, which callers can test.
Grey loadGrey(const std::string& path, int side) {
    static const ZMCMHandle manager = MdUtils_CreateZMCM();
    OwnedBitmap bitmap;
    bitmap.colorId = kColorGray8;
    if (MdBitmapLoad2(manager, path.c_str(), kFormatUnknown, &bitmap) != kOk) return {};
    Grey picture = {bitmap.width, bitmap.height, {}};
    picture.pixels.resize(static_cast<size_t>(picture.width) * picture.height);
    // Copied row by row, because the bitmap's rows are pitch[0] bytes apart while those of Grey
    // follow each other directly.
    for (int y = 0; y < picture.height; ++y)
        std::memcpy(picture.row(y), bitmap.plane[0] + static_cast<std::ptrdiff_t>(y) * bitmap.pitch[0], picture.width);
    while (std::max(picture.width, picture.height) > side) picture = halved(picture);
    return picture;
}

// Each pixel is the mean of a 2 by 2 block, and the 2 that is added rounds it to the nearest. An
// odd last row or column is dropped.
Grey halved(const Grey& picture) {
    Grey half = {picture.width / 2, picture.height / 2, {}};
    half.pixels.resize(static_cast<size_t>(half.width) * half.height);
    for (int y = 0; y < half.height; ++y) {
        const uint8_t *above = picture.row(2 * y), *below = picture.row(2 * y + 1);
        for (int x = 0; x < half.width; ++x)
            half.row(y)[x] =
                static_cast<uint8_t>((above[2 * x] + above[2 * x + 1] + below[2 * x] + below[2 * x + 1] + 2) / 4);
    }
    return half;
}

Grey drawShapes(int side, Random& random) {
    constexpr int kShapes = 14000;
    std::vector<float> canvas(static_cast<size_t>(side) * side, static_cast<float>(random.below(256)));
    for (int shape = 0; shape < kShapes; ++shape) {
        // The early ones are larger, or nothing would be left of them.
        const double largest = shape < kShapes / 20 ? side / 3.0 : 90;
        const double width = random.factor(3, largest), height = width * random.factor(0.25, 4);
        const double angle = random.oneIn(2) ? 0 : random.between(0, 3.14159265);
        const double cosine = std::cos(angle), sine = std::sin(angle);
        const double x = random.between(0, side), y = random.between(0, side);
        const bool round = random.oneIn(2);
        const double soft = random.factor(0.4, 6), grey = random.between(0, 255), shade = random.between(-80, 80);
        // Half the diagonal reaches the farthest corner at any angle; the rest leaves room for the
        // soft edge.
        const int reach = static_cast<int>(std::hypot(width, height) / 2 + soft + 1);
        for (int row = std::max(0, int(y) - reach); row < std::min(side, int(y) + reach + 1); ++row)
            for (int column = std::max(0, int(x) - reach); column < std::min(side, int(x) + reach + 1); ++column) {
                const double dx = column - x, dy = row - y;
                // Turned into the shape's own axes and scaled, so that its edges lie at -1 and 1
                // in both directions.
                const double across = (dx * cosine + dy * sine) * 2 / width,
                             down = (dy * cosine - dx * sine) * 2 / height;
                // About how many pixels inside the edge.
                const double edge = round ? (1 - std::sqrt(across * across + down * down)) * std::min(width, height) / 2
                                          : std::min((1 - std::abs(across)) * width, (1 - std::abs(down)) * height) / 2;
                // The edge fades over `soft` pixels, half of them outside. With soft 4, cover is 1
                // two pixels inside, 0.5 on the edge and 0 two pixels outside.
                const double cover = std::clamp(edge / soft + 0.5, 0.0, 1.0);
                if (cover <= 0) continue;
                float& pixel = canvas[static_cast<size_t>(row) * side + column];
                // Blends towards a grey that changes down the shape: grey 100 and shade 50 run
                // from 50 to 150. Values may leave the range of a byte here, and are clamped when
                // the canvas is copied.
                pixel += static_cast<float>(cover * (grey + shade * down - pixel));
            }
    }
    Grey picture = {side, side, {}};
    for (const float value : canvas) picture.pixels.push_back(static_cast<uint8_t>(std::clamp(value, 0.f, 255.f)));
    return picture;
}

}  // namespace training
