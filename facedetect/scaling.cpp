/*
 * Resamples pictures bilinearly in whole numbers: the photo into a grey working image and a
 * half-size skin mask, and the grey image into the picture of a level. A Grid turns a target index
 * into a source position, neighboursAt splits that into two pixels and a weight, and mixed blends
 * them along the rows, then between them. The photo step must run first, since the level step
 * reads the grey image it fills. The cut-out of a square works by itself, with its own 10-bit
 * fractions.
 */
#include "facedetect/scaling.h"

#include <algorithm>

#include "facedetect/engine.h"
#include "facedetect/skin.h"

using namespace facedetect;

namespace {

// One channel of a picture.
struct Channel {
    const uint8_t* data;
    int32_t width, height;
    int32_t pixel, pitch;  // bytes from one to the next
};

// Two neighbours, and how much of the second one, in 1/65536.
struct Neighbours {
    int32_t first, second, weight;
};

// Before the first middle the first pixel counts alone, and from the last middle on the last pixel
// does, through the full weight 0x10000. With size 10, position 0x28000 gives {2, 3, 0x8000}. A
// size of 1 is caught early, because size - 2 would point before the picture.
Neighbours neighboursAt(int64_t position, int32_t size) {
    if (position < 0 || size == 1) return {0, 0, 0};
    const auto index = static_cast<int32_t>(position >> 16);
    if (index >= size - 1) return {size - 2, size - 1, 0x10000};
    return {index, index + 1, static_cast<int32_t>(position & 0xFFFF)};
}

int32_t mixed(int32_t a, int32_t b, int32_t weight) { return ((a << 16) + weight * (b - a)) >> 16; }

// Positions in 1/65536 pixel: `start` for the first pixel, `step` to the next.
struct Grid {
    int64_t start, step;
    // The middle of target pixel 0 lies factor / 2 into the source, and the half pixel taken off
    // makes positions count from the middle of source pixel 0. Factor 2 gives step 0x20000 and
    // start 0x8000, halfway between pixels 0 and 1.
    explicit Grid(float factor) : step(static_cast<int32_t>(factor * 65536.0 + 0.5)) { start = (step >> 1) - 0x8000; }
    Grid(int64_t start, int64_t step) : start(start), step(step) {}
    int64_t at(int32_t index) const { return start + index * step; }
};

int32_t sampled(const Channel& channel, const Neighbours& column, const Neighbours& row) {
    const uint8_t* above = channel.data + static_cast<ptrdiff_t>(row.first) * channel.pitch;
    const uint8_t* below = channel.data + static_cast<ptrdiff_t>(row.second) * channel.pitch;
    const int32_t left = column.first * channel.pixel, right = column.second * channel.pixel;
    return mixed(mixed(above[left], above[right], column.weight), mixed(below[left], below[right], column.weight),
                 row.weight);
}

// The columns whose neighbours both lie in the picture need no tests.
void zoom(const Channel& channel, const Grid& grid, const ZFImage& to) {
    // Positions grow with the index, so the columns that need edge tests sit at the two ends, and
    // those from inner up to innerEnd form one run.
    int32_t inner = 0, innerEnd = to.width;
    while (inner < to.width && grid.at(inner) < 0) ++inner;
    while (innerEnd > inner && grid.at(innerEnd - 1) >> 16 >= channel.width - 1) --innerEnd;
    const auto step = static_cast<uint32_t>(grid.step);
    for (int32_t y = 0; y < to.height; ++y) {
        const Neighbours row = neighboursAt(grid.at(y), channel.height);
        const uint8_t* above = channel.data + static_cast<ptrdiff_t>(row.first) * channel.pitch;
        const uint8_t* below = channel.data + static_cast<ptrdiff_t>(row.second) * channel.pitch;
        uint8_t* pixels = to.row(y);
        for (int32_t x = 0; x < inner; ++x)
            pixels[x] = static_cast<uint8_t>(sampled(channel, neighboursAt(grid.at(x), channel.width), row));
        for (int32_t x = innerEnd; x < to.width; ++x)
            pixels[x] = static_cast<uint8_t>(sampled(channel, neighboursAt(grid.at(x), channel.width), row));
        const int64_t start = grid.at(inner);
        const int32_t pixel = channel.pixel;
        // The whole part of the start goes into the pointers; position keeps the fraction and
        // grows from there.
        above += (start >> 16) * pixel;
        below += (start >> 16) * pixel;
        uint32_t position = start & 0xFFFF;
        for (int32_t x = inner; x < innerEnd; ++x, position += step) {
            const uint32_t left = (position >> 16) * pixel, right = left + pixel;
            const auto weight = static_cast<int32_t>(position & 0xFFFF);
            pixels[x] = static_cast<uint8_t>(
                mixed(mixed(above[left], above[right], weight), mixed(below[left], below[right], weight), row.weight));
        }
    }
}

struct Chroma {
    Channel u, v;
    Grid across, down;  // for the pixels of the half-size mask
};

// The mask has half the size of the working image, and half-size colour has half that of the
// photo, so one grid serves both. Formats with a colour row for each photo row take twice the step
// downwards.
Chroma chromaOf(const ZFD_IMAGE& photo, const Grid& grid) {
    const int32_t width = photo.width / 2, height = photo.height / 2;
    const Grid twice = {grid.start, 2 * grid.step};
    const auto pairs = [&](int u, int32_t rows, const Grid& down) {
        const uint8_t* data = photo.plane[1];
        return Chroma{
            {data + u, width, rows, 2, photo.pitch[1]}, {data + 1 - u, width, rows, 2, photo.pitch[1]}, grid, down};
    };
    switch (photo.format) {
        case kFaceYuyv:
            // Y U Y V: one U and one V for two pixels, at bytes 1 and 3 of every four.
            return {{photo.plane[0] + 1, width, photo.height, 4, photo.pitch[0]},
                    {photo.plane[0] + 3, width, photo.height, 4, photo.pitch[0]},
                    {grid.start >> 1, grid.step},
                    twice};
        case kFaceYuv420PairsUV:
            return pairs(0, height, grid);
        case kFaceYuv420PairsVU:
            return pairs(1, height, grid);
        case kFaceYuv422PairsUV:
            return pairs(0, photo.height, twice);
        default:
            return {{photo.plane[1], width, height, 1, photo.pitch[1]},
                    {photo.plane[2], width, height, 1, photo.pitch[1]},
                    grid,
                    grid};
    }
}

void markSkin(const Chroma& chroma, const ZFImage& mask) {
    for (int32_t y = 0; y < mask.height; ++y) {
        const Neighbours row = neighboursAt(chroma.down.at(y), chroma.u.height);
        uint8_t* pixels = mask.row(y);
        for (int32_t x = 0; x < mask.width; ++x) {
            const Neighbours column = neighboursAt(chroma.across.at(x), chroma.u.width);
            pixels[x] = isSkin(sampled(chroma.u, column, row), sampled(chroma.v, column, row));
        }
    }
}

}  // namespace

void ZoomFDAndToGray_YUV422(FaceEngine* engine, ZoomMode mode) {
    if (mode == ZoomMode::kLevel) {
        const ZFImage& from = *engine->grey;
        zoom({from.data, from.width, from.height, 1, from.pitch}, Grid(static_cast<float>(engine->scale)),
             *engine->granules[0]);
        return;
    }
    const ZFD_IMAGE& photo = engine->photo;
    const Grid grid(engine->workingFactor);
    zoom({photo.plane[0], photo.width, photo.height, photo.format == kFaceYuyv ? 2 : 1, photo.pitch[0]}, grid,
         *engine->grey);
    markSkin(chromaOf(photo, grid), *engine->skin);
}

void ZoomFDYUV420Y_bilinear_rect(uint8_t* destination, int32_t destinationPitch, const uint8_t* source,
                                 int32_t sourcePitch, int32_t sourceWidth, int32_t sourceHeight,
                                 int32_t destinationWidth, int32_t destinationHeight, float zoom, int32_t centreX,
                                 int32_t centreY) {
    const auto step = static_cast<int32_t>(zoom * 1024.0);
    // The side in source pixels, halved: 24 pixels at zoom 2 give (24 * 2048 + 512) >> 11 = 24. It
    // rests on the width alone and places the rows too.
    const int32_t half = (destinationWidth * step + 512) >> 11, start = (step >> 1) - 512;
    // Each pass adds 10 fractional bits. After two, 255 << 20 still fits in 32 bits, so one shift
    // at the end is enough.
    const auto mix = [](int32_t a, int32_t b, int32_t weight) { return (a << 10) + weight * (b - a); };
    for (int32_t y = 0; y < destinationHeight; ++y) {
        const int32_t down = start + y * step, row = centreY - half + (down >> 10);
        const uint8_t* above = source + static_cast<ptrdiff_t>(std::clamp(row, 0, sourceHeight - 1)) * sourcePitch;
        const uint8_t* below = source + static_cast<ptrdiff_t>(std::clamp(row + 1, 0, sourceHeight - 1)) * sourcePitch;
        for (int32_t x = 0; x < destinationWidth; ++x) {
            // Below zoom 1 the start is negative, and shift and mask still agree: -256 gives pixel
            // -1 with weight 768, three quarters of the way to pixel 0.
            const int32_t across = start + x * step, column = centreX - half + (across >> 10);
            const int32_t left = std::clamp(column, 0, sourceWidth - 1);
            const int32_t right = std::clamp(column + 1, 0, sourceWidth - 1);
            const int32_t a = mix(above[left], above[right], across & 1023);
            const int32_t b = mix(below[left], below[right], across & 1023);
            destination[x] = static_cast<uint8_t>(mix(a, b, down & 1023) >> 20);
        }
        destination += destinationPitch;
    }
}
