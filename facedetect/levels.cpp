#include "facedetect/levels.h"

#include <algorithm>

#include "facedetect/granules.h"
#include "facedetect/integral.h"
#include "facedetect/scaling.h"

using namespace facedetect;

namespace facedetect {

namespace {

constexpr double kGrowth = 1.2;

int32_t percent(int32_t value, int32_t share) { return (value * share + 50) / 100; }

// The last one is inclusive.
struct Span {
    int32_t first, last;
};

struct Region {
    Span across, down;
};

// Along the longer side, faces hardly ever stand at the very end.
Region regionOf(const FaceEngine& engine, int32_t margin) {
    constexpr int32_t kLarge = 59;
    const int32_t width = engine.levelWidth, height = engine.levelHeight;
    Span across = {0, width}, down = {0, height};
    const auto shortened = [](int32_t side) { return Span{std::max(percent(side, 5) - 9, 0), percent(side, 85)}; };
    if (width <= height && height > kLarge) across = shortened(width);
    if (width > height && width > kLarge) down = shortened(height);
    across.last = std::min(across.last - margin, width - kWindow);
    down.last = std::min(down.last - 9, height - kWindow);
    return {across, down};
}

}  // namespace

void startLevels(FaceEngine& engine) {
    const double largest = (std::min(engine.grey->width, engine.grey->height) - 1) / 20.0;
    double factor = 1;
    int levels = 0;
    for (; largest > factor; ++levels) factor *= kGrowth;
    engine.scale = levels ? factor / kGrowth : 0.8333333333333334;
    engine.wholeLevelScale = levels % 2 ? engine.scale : 0;
    engine.smallestScale = 0.9999999999999998;
}

int32_t lastRotation(const FaceEngine& engine) {
    return engine.orientPriority == kFacesAnyTurn ? 4 : engine.orientPriority == kFacesUprightOrSideways ? 3 : 1;
}

void startRotations(FaceEngine& engine) {
    switch (engine.orientPriority) {
        case kFacesOnlyCounterClockwise:
            engine.rotation = 2;
            break;
        case kFacesOnlyClockwise:
            engine.rotation = 3;
            break;
        case kFacesOnlyUpsideDown:
            engine.rotation = 4;
            break;
        default:
            engine.rotation = 1;
    }
}

void prepareLevel(FaceEngine& engine, const TrackedFaces& tracked) {
    UpdateMaxFaceFactor(&engine, &tracked);
    engine.levelWidth = static_cast<int32_t>(engine.grey->width / engine.scale);
    engine.levelHeight = static_cast<int32_t>(engine.grey->height / engine.scale);
    for (ZFImage* image : engine.granules) {
        image->width = engine.levelWidth;
        image->height = engine.levelHeight;
    }
    ZoomFDAndToGray_YUV422(&engine, ZoomMode::kLevel);
    const ZFImage& picture = *engine.granules[0];
    // The second level of a pair keeps the deviations of the first.
    auto* squares = engine.isSecondOfPair ? nullptr : engine.squares->row<uint32_t>(0);
    izfIntegralImage_8u16u_32s_C1R_Sparse_32shift(picture.data, picture.pitch, engine.shortSum->row<uint16_t>(0),
                                                  engine.shortSum->pitch, squares, engine.squares->pitch, picture.width,
                                                  picture.height);
    for (int level = 1; level < kGranuleLevels; ++level)
        gvrt_ComputeimgpyramidbasedonIntegral(engine.granules[level], engine.shortSum, picture.width, picture.height,
                                              level, 0, 0);
    engine.isLevelPrepared = true;
}

void listPositions(FaceEngine& engine, int32_t margin) {
    const int32_t scale = engine.fixedScale();
    // In 1/1024 pixel. Small faces are found from a little further away.
    const int32_t stride = scale > 1843 ? 1024 : 1536;
    const Region region = regionOf(engine, margin);
    const auto pixel = [](int32_t position) { return (position + 512) >> 10; };
    engine.positionCount = 0;
    for (int32_t down = region.down.first * 1024; pixel(down) <= region.down.last; down += stride) {
        const int32_t y = pixel(down), row = (scale * (y + 10)) >> 11;
        if (row >= engine.skin->height) break;
        const uint8_t* skin = engine.skin->row(row);
        for (int32_t across = region.across.first * 1024; pixel(across) <= region.across.last; across += stride) {
            const int32_t x = pixel(across), column = ((scale * 10) >> 11) + ((scale * x) >> 11);
            if (column >= engine.skin->width || skin[column] != 1) continue;
            if (engine.positionCount == engine.positionRoom) return;
            engine.positions[engine.positionCount++] = {y * engine.pitch() + x, 0};
        }
    }
}

}  // namespace facedetect

void UpdateMaxFaceFactor(FaceEngine* engine, const TrackedFaces* tracked) {
    for (int32_t i = 0; i < tracked->count; ++i) {
        const int32_t width = tracked->faces[i].width();
        if (width <= engine->largestFace) continue;
        engine->largestFace = width;
        engine->smallestScale = std::max(engine->smallestScale, double(static_cast<float>(width * 0.4 * 0.05)));
    }
}

void convetSeqtoDetectScale(MMemContext memory, const TrackedFaces* tracked, ZFSeq* areas, FaceEngine* engine) {
    gvrt_zfClearSeq(areas);
    const auto scale = static_cast<int32_t>(1024 / engine->scale);
    for (int32_t i = 0; i < tracked->count; ++i) {
        const TrackedFace& face = tracked->faces[i];
        if (!face.valid) continue;
        const __tag_rect& box = face.box;
        const Candidate area = {0,
                                face.code,
                                (scale * box.left) >> 10,
                                (scale * box.top) >> 10,
                                (scale + scale * (box.right - box.left)) >> 10,
                                (scale + scale * (box.bottom - box.top)) >> 10,
                                1};
        gvrt_zfSeqPush(areas, &area, memory);
    }
}

bool isInVeryfiedArea(ZFSeq* areas, int32_t x, int32_t y) {
    const int32_t middleX = x + kWindow / 2, middleY = y + kWindow / 2;
    for (const Candidate& area : Candidates(areas))
        if (middleX > area.x && middleX < area.x + area.width && middleY > area.y && middleY < area.y + area.height)
            return true;
    return false;
}
