#pragma once

// Grey pictures, and pieces cut out of them at any place, size and angle.

#include <cstdint>
#include <string>
#include <vector>

#include "tools/faces/random.h"

namespace training {

struct Grey {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;

    const uint8_t* row(int y) const { return pixels.data() + static_cast<size_t>(y) * width; }
    uint8_t* row(int y) { return pixels.data() + static_cast<size_t>(y) * width; }
};

// A piece's centre and turn; `step` is how many pixels of the picture one of the piece takes.
struct Pose {
    float x = 0, y = 0;
    float step = 1;
    float angle = 0;  // counter-clockwise, in radians: how the picture is turned inside the piece
    float aspect = 1;
    bool mirrored = false;
};

// Bilinear. Beyond its edges the picture is mirrored.
void cut(const uint8_t* pixels, int width, int height, const Pose& pose, int side, float* piece);
void cut(const Grey& picture, const Pose& pose, int side, uint8_t* piece, int pitch);

// A JPEG file whose longer side becomes at most `side`; without pixels when it cannot be read.
Grey loadGrey(const std::string& path, int side);
Grey halved(const Grey& picture);

// Overlapping shapes in random greys stand in for what people build.
Grey drawShapes(int side, Random& random);

}  // namespace training
