#include "facedetect/output.h"

#include <algorithm>

using namespace facedetect;

namespace {

struct Orientation {
    int32_t code;
    Tilt tilt;
};

Orientation orientationOf(int32_t code) {
    const int rotation = rotationOfCode(code), view = viewOfCode(code);
    if (rotation < 1 || rotation > kRotations || view >= kViewCount) return {0, Tilt::kUpright};
    const Tilt tilt = kViews[view].tilt;
    return {kOrientations[rotation - 1][static_cast<int>(tilt)], tilt};
}

}  // namespace

void ResizeRectangle(__tag_rect* square, int32_t left, int32_t top, int32_t right, int32_t bottom, float factor) {
    const auto half = static_cast<int32_t>(static_cast<float>((right + 1 - left) >> 1) * factor + 0.5);
    const int32_t x = (right + left + 1) >> 1, y = (bottom + top + 1) >> 1;
    *square = {x - half, y - half, x + half, y + half};
}

void gvrt_zfFDExpSmooth(ZFD_FACERES* result, TrackedFaces* tracked, const FaceEngine* engine) {
    result->count = 0;
    for (const TrackedFace& face : *tracked) {
        if (!face.valid || result->count >= engine->outNumber) continue;
        const Orientation orientation = orientationOf(face.code);
        __tag_rect& box = result->rects[result->count];
        box = {std::max(face.box.left, 0), std::max(face.box.top, 0), std::min(face.box.right, engine->grey->width - 1),
               std::min(face.box.bottom, engine->grey->height - 1)};
        if (orientation.tilt == Tilt::kUpright) ResizeRectangle(&box, box.left, box.top, box.right, box.bottom, 1);
        result->orients[result->count++] = orientation.code;
    }
}

namespace facedetect {

void scaleToPhoto(ZFD_FACERES& result, const FaceEngine& engine) {
    const auto factor = static_cast<int64_t>(engine.workingFactor * 1024.0);
    const auto scale = [factor](int32_t& coordinate) {
        coordinate = static_cast<int32_t>((factor * coordinate) >> 10);
    };
    for (int32_t i = 0; i < result.count; ++i) {
        __tag_rect& box = result.rects[i];
        scale(box.left);
        scale(box.top);
        scale(box.right);
        scale(box.bottom);
    }
}

}  // namespace facedetect
