/*
 * Builds the detector's engine for one nominal size and takes photos through it in steps. The
 * first detection call for a photo converts it to a grey working image, the following ones search
 * it, and after the last the faces are smoothed and scaled back to the photo. Callers repeat the
 * call as long as they get kFaceCallAgain. The ZFD_ functions wrap the ZMGVRTFD_ ones: they keep a
 * result list in the handle, and isNewPhoto tells them when to start afresh.
 */
#include "facedetect/engine.h"

#include <algorithm>
#include <cstring>

#include "facedetect/integral.h"
#include "facedetect/levels.h"
#include "facedetect/output.h"
#include "facedetect/scaling.h"
#include "facedetect/search.h"

using namespace facedetect;

namespace {

constexpr int32_t kSmallestScale = 2, kFacePixels = 20, kSteepestShape = 7;
constexpr int32_t kTrackingFrames = 5;
// Positions are 32-bit numbers, and so are the sums of the search.
constexpr int32_t kLargestSide = 16384;

bool isKnownFormat(uint32_t format) {
    constexpr uint32_t kFormats[] = {kFaceYuyv, kFaceYuv420, kFaceYuv420PairsUV, kFaceYuv420PairsVU,
                                     kFaceYuv422PairsUV};
    return std::ranges::find(kFormats, format) != std::end(kFormats);
}

int32_t workingSide(int32_t side, float factor) {
    // Adding 0.5 before the cut rounds to the nearest pixel: 479.6 becomes 480.
    return static_cast<int32_t>(static_cast<float>(side) / factor + 0.5);
}

// The coarsest level of a very small photo is larger than its working image.
int32_t largestLevelSide(int32_t side) {
    constexpr int32_t kSmallestFirstSide = 21;
    // Short sides are enlarged: 100 gives 121, and 168 gives 202. From 202 on the side itself is
    // the larger value.
    return std::max(side, std::min(side, kSmallestFirstSide * (kSteepestShape + 1)) * 6 / 5 + 1);
}

// Everything that the search needs for photos up to nominalSide.
struct Plan {
    // For a side of 640 the pitch is 648, and there is room for 309 * 309 * 2 = 190962 positions.
    // The pitch includes the extra column of an integral image and is a multiple of 8.
    int32_t side, levelSide, pitch, positions;

    explicit Plan(int32_t nominalSide)
        : side(nominalSide),
          levelSide(largestLevelSide(nominalSide)),
          pitch((levelSide + 1 + 7) & ~7),
          positions(std::max(((side - 21) >> 1) * ((side - 21) >> 1) * 2, 1024)) {}

    // Rounding and headers of about a dozen blocks.
    size_t bytes() const {
        // Skin has half of grey's width and height, hence 5/4 of the square for both. The factor 6
        // is 2 bytes of shortSum and 4 of squares, the factor 9 one byte of patch and 4 for each
        // of its sums. An image added to makeImages must be counted here too.
        const auto plane = static_cast<size_t>(pitch) * levelSide;
        const size_t rows = static_cast<size_t>(pitch) * (levelSide + 1 + kScratchRows);
        return static_cast<size_t>(side + 3) * side * 5 / 4 + kGranuleLevels * plane + rows * 6 +
               positions * sizeof(ZFWindow) + (kPatch + 3) * (kPatch + 3) * 9 + 2048;
    }
};

bool makeImages(FaceEngine& engine, MMemContext memory) {
    const Plan plan(engine.nominalSide);
    // One block for all images, so release() gives them back by destroying the region.
    engine.region = gvrt_zfCreateMemManager(plan.bytes(), memory);
    if (!engine.region) return false;
    const auto make = [&](ZFImage*& image, int32_t width, int32_t height, uint32_t depth) {
        image = gvrt_zfCreateImage(width, height, depth, 1, engine.region);
        return image != nullptr;
    };
    const int32_t rows = plan.levelSide + 1 + kScratchRows;
    // One behind the other in one buffer.
    if (!make(engine.granules[0], plan.pitch, plan.levelSide * kGranuleLevels, kDepth8)) return false;
    // The buffer was made high enough for all levels. Its header now shrinks to the first one, and
    // the others get headers of their own.
    engine.granules[0]->height = plan.levelSide;
    const ptrdiff_t plane = static_cast<ptrdiff_t>(plan.pitch) * plan.levelSide;
    for (int level = 1; level < kGranuleLevels; ++level) {
        engine.granules[level] = gvrt_zfCreateImageHeader(plan.pitch, plan.levelSide, kDepth8, 1,
                                                          engine.granules[0]->data + level * plane, engine.region);
        if (!engine.granules[level]) return false;
    }
    engine.positionRoom = plan.positions;
    engine.positions = static_cast<ZFWindow*>(gvrt_zfAllocMem(plan.positions * sizeof(ZFWindow), engine.region));
    // The chain stops at the first image that can't be made. Granules, shortSum and squares share
    // one pitch, so one offset can address a window in all of them.
    return engine.positions && make(engine.grey, plan.side, plan.side, kDepth8) &&
           make(engine.skin, plan.side / 2, plan.side / 2, kDepth8) &&
           make(engine.shortSum, plan.pitch, rows, kDepth16) &&
           make(engine.squares, plan.pitch, rows, kDepth32Signed) && make(engine.patch, kPatch, kPatch, kDepth8) &&
           make(engine.patchSum, kPatch + 1, kPatch + 1, kDepth32Signed) &&
           make(engine.patchSquares, kPatch + 1, kPatch + 1, kDepth32Signed);
}

bool loadCascades(FaceEngine& engine, MMemContext memory) {
    for (int view = 0; view < kViewCount; ++view) {
        // A mirror is loaded with the cascade of its base, so the base must stand before it in
        // kViews.
        const int base = kViews[view].base;
        engine.full[view] =
            gvrt_LoadLUTHidCascade(memory, base < 0 ? nullptr : engine.full[base], kViews[view].fullTable, kScales);
        engine.sparse[view] = gvrt_LoadLUTHidSparseCascade(memory, base < 0 ? nullptr : engine.sparse[base],
                                                           kViews[view].sparseTable, kScales);
        if (!engine.full[view] || !engine.sparse[view]) return false;
    }
    return true;
}

void bindCascades(FaceEngine& engine) {
    for (int view = 0; view < kViewCount; ++view) {
        gvrt_zfInitialCascade(engine.full[view], engine.patchSum, engine.patchSquares, engine.shortSum);
        zfInitialSparseCascade_32shift(engine.sparse[view], engine.patchSum, engine.squares, engine.shortSum,
                                       engine.granules);
        // Lowers the count that was loaded. This may happen only once for each engine, as a second
        // call would drop further stages.
        engine.sparse[view]->stageCount -= kViews[view].droppedStages;
    }
}

// Puts the search back to its beginning. The list of tracked faces is not emptied here, so a
// caller that wants it empty does that itself.
void startPhoto(FaceEngine& engine) {
    engine.isConverted = engine.isFinished = engine.hasLists = false;
    engine.isLevelPrepared = engine.isSecondOfPair = false;
    engine.largestFace = 0;
    engine.rotationLock = RotationLock::kNone;
    engine.view = engine.remaining = engine.nextStart = 0;
    engine.positionCount = engine.survivorCount = 0;
    std::memset(engine.survivors, 0, sizeof engine.survivors);
    engine.groupNumber = 1;
    startLevels(engine);
    startRotations(engine);
}

// The longer side becomes the nominal one, but small photos are searched as they are.
void fitPhoto(FaceEngine& engine, const ZFD_IMAGE& image) {
    const int32_t longer = std::max(image.width, image.height);
    // With a nominal side of 640, a photo of 4000 by 3000 gets the factor 6.25 and becomes 640 by
    // 480.
    engine.workingFactor =
        longer > engine.nominalSide ? static_cast<float>(longer) / static_cast<float>(engine.nominalSide) : 1;
    const auto fitted = [&](int32_t side) {
        // The minimum keeps a rounded side inside the buffer, and even sides make skin exactly
        // half as large.
        return std::min(workingSide(side, engine.workingFactor), engine.nominalSide) & ~1;
    };
    // Only the sizes in the headers change. The buffers stay those of the nominal square, so the
    // next photo fits without a new allocation.
    engine.grey->width = fitted(image.width);
    engine.grey->height = fitted(image.height);
    engine.skin->width = engine.grey->width / 2;
    engine.skin->height = engine.grey->height / 2;
}

// Gives back the parts, but neither the handle nor the result structure itself: those are left to
// the callers.
void release(MMemContext memory, FaceEngineHandle& handle, ZFD_FACERES* result) {
    if (FaceEngine* engine = handle.engine) {
        gvrt_zfReleaseMemStorage(&engine->storage, memory);
        // Backwards, so that a mirror goes before the base it was loaded with.
        for (int view = kViewCount - 1; view >= 0; --view) {
            ReleaseCascade(&engine->full[view], memory);
            ReleaseSparseCascade(&engine->sparse[view], memory);
        }
        gvrt_zfDestroyMemManager(&engine->region);
        gvrt_zfFree(&handle.engine, memory);
    }
    gvrt_zfFree(&handle.tracked, memory);
    if (!result) return;
    gvrt_zfFree(&result->rects, memory);
    gvrt_zfFree(&result->orients, memory);
}

template <class Thing>
bool allocate(Thing*& thing, size_t bytes, MMemContext memory) {
    void* block = gvrt_zfAlloc(bytes, memory);
    // Zeroed, so that members not set yet are null or 0 when a later step fails.
    if (block) std::memset(block, 0, bytes);
    thing = static_cast<Thing*>(block);
    return block;
}

// Fills the parts in the order in which they need each other: images and cascades must both exist
// before bindCascades. A failure returns at once, and the caller releases the parts.
int32_t initialise(MMemContext memory, const ZFD_IMAGE& image, ZFD_FACERES& result, FaceEngineHandle& handle,
                   int32_t orientPriority, int32_t scale, int32_t maxFaces) {
    if (!allocate(handle.engine, sizeof(FaceEngine), memory)) return kFaceNoMemory;
    FaceEngine& engine = *handle.engine;
    // In 64 bits, as maxFaces may be close to INT32_MAX. The check that follows keeps the list of
    // TrackedFace below 2 GB.
    const int64_t faces = int64_t{maxFaces} + kSpareFaces;
    if (faces > INT32_MAX / static_cast<int64_t>(sizeof(TrackedFace))) return kFaceNoMemory;
    const auto room = static_cast<size_t>(faces);
    result.count = 0;
    if (!allocate(result.rects, room * sizeof(__tag_rect), memory) ||
        !allocate(result.orients, room * sizeof(int32_t), memory) ||
        !allocate(handle.tracked, sizeof(TrackedFaces) + room * sizeof(TrackedFace), memory))
        return kFaceNoMemory;
    if (!isKnownFormat(image.format)) return kFaceBadArgument;

    engine.maxFaces = engine.outNumber = maxFaces;
    engine.orientPriority = orientPriority < 1 || orientPriority > 9 ? int32_t{kFacesUpright} : orientPriority;
    engine.outPriority = kSurestFacesFirst;
    engine.trackingFrames = kTrackingFrames;
    engine.photo = image;
    const int32_t longer = std::max(image.width, image.height);
    // Each step of scale stands for 20 pixels, but a small photo sets the limit. With scale 32, a
    // photo 4000 long gets 640, one of 300 gets 15 * 20 = 300, and one of 30 the least, 2 * 20 =
    // 40.
    engine.nominalSide = kFacePixels * std::max(std::min(scale, longer / kFacePixels), kSmallestScale);
    if (engine.nominalSide > kLargestSide || !makeImages(engine, memory)) return kFaceNoMemory;
    if (!loadCascades(engine, memory)) return kFaceNoModel;
    bindCascades(engine);
    fitPhoto(engine, image);
    startPhoto(engine);
    engine.isNewPhoto = true;
    return kFaceDone;
}

}  // namespace

int32_t ZMGVRTFD_InitialFaceEngine(MMemContext memory, const ZFD_IMAGE* image, ZFD_FACERES* result, ZFD_HANDLE* handle,
                                   int32_t orientPriority, int32_t scale, int32_t maxFaces) {
    if (!handle) return kFaceBadArgument;
    *handle = nullptr;
    if (!image || !result || maxFaces < 1) return kFaceBadArgument;
    scale = std::max(scale, kSmallestScale);
    // Refused only if both sides are too short: with scale 32, 159 by 159 is, but 160 by 40 is
    // not. The scale comes from the caller, so the product is taken in 64 bits.
    if (image->width < int64_t{5} * scale && image->height < int64_t{5} * scale) return kFaceBadArgument;
    // The parts are collected on the stack and the handle is allocated last, so the caller gets a
    // complete handle or null.
    FaceEngineHandle parts = {nullptr, nullptr, result};
    int32_t answer = initialise(memory, *image, *result, parts, orientPriority, scale, maxFaces);
    if (answer == kFaceDone && !allocate(*handle, sizeof(FaceEngineHandle), memory)) answer = kFaceNoMemory;
    if (answer != kFaceDone) {
        release(memory, parts, result);
        return answer;
    }
    **handle = parts;
    return kFaceDone;
}

int32_t ZMGVRTFD_StillImageFaceDetection(MMemContext memory, ZFD_HANDLE handle, const ZFD_IMAGE* image,
                                         ZFD_FACERES* result, ZFDProgressCallback progress, void* user) {
    if (!handle || !image || !result || !isKnownFormat(image->format)) return kFaceBadArgument;
    FaceEngine& engine = *handle->engine;
    if (!engine.isConverted) {
        // Without tracking, the faces of the photo before are forgotten.
        if (!engine.trackingFrames && handle->tracked->count) {
            handle->tracked->count = 0;
            startRotations(engine);
        }
        engine.photo = *image;
        ZoomFDAndToGray_YUV422(&engine, ZoomMode::kPhoto);
        engine.isConverted = true;
        // The conversion may have ended the photo already, and then there is no search to call
        // again for.
        return engine.isFinished ? kFaceDone : kFaceCallAgain;
    }
    if (const int32_t failure = gvrt_zfHaarDetectObjects(memory, handle, progress, user)) return failure;
    if (!engine.isFinished) return kFaceCallAgain;
    // Fills the result in pixels of the working image, so scaling has to come afterwards.
    gvrt_zfFDExpSmooth(result, handle->tracked, &engine);
    scaleToPhoto(*result, engine);
    return kFaceDone;
}

int32_t ZMGVRTFD_UninitialFaceEngine(MMemContext memory, ZFD_HANDLE* handle, ZFD_FACERES* result) {
    if (!handle || !*handle) return kFaceDone;
    release(memory, **handle, result);
    gvrt_zfFree(handle, memory);
    return kFaceDone;
}

int32_t ZMGVRTFD_SetFaceOutPriority(ZFD_HANDLE handle, int32_t priority) {
    if (!handle) return kFaceBadArgument;
    // An unknown priority is no error: the surest faces come first then.
    const bool isKnown = priority >= kSurestFacesFirst && priority <= kLargestFacesFirst;
    handle->engine->outPriority = isKnown ? priority : int32_t{kSurestFacesFirst};
    return kFaceDone;
}

int32_t ZMGVRTFD_SetFaceOutNumber(ZFD_HANDLE handle, int32_t number) {
    if (!handle) return kFaceBadArgument;
    const int32_t most = handle->engine->maxFaces;
    // Less than 1 asks for the maximum. More than maxFaces is cut, because the lists were
    // allocated for that number.
    handle->engine->outNumber = number >= 1 ? std::min(number, most) : most;
    return kFaceDone;
}

int32_t ZMGVRTFD_SetTrackingFrameNumber(ZFD_HANDLE handle, int32_t number) {
    if (!handle) return kFaceBadArgument;
    // A negative number is ignored but still answered with kFaceDone. With 0, a new photo starts
    // without the faces of the one before.
    if (number >= 0) handle->engine->trackingFrames = number;
    return kFaceDone;
}

int32_t ZFD_InitialFaceEngine(MMemContext memory, ZFD_HANDLE* handle, int32_t orientPriority, int32_t scale,
                              int32_t maxFaces) {
    if (!handle) return kFaceBadArgument;
    *handle = nullptr;
    // The upper limit keeps the product from overflowing: 20 * 16384 = 327680. Scales above 819
    // still fail in initialise, where the side exceeds kLargestSide.
    scale = std::clamp(scale, kSmallestScale, kLargestSide);
    const int32_t side = kFacePixels * scale;
    // There is no photo yet, so a square of the nominal size without pixels is passed. Only its
    // format and sides matter for the allocation.
    const ZFD_IMAGE nominal = {kFaceYuv420, side, side, {}, {side, 0, 0, 0}};
    ZFD_FACERES* result;
    if (!allocate(result, sizeof(ZFD_FACERES), memory)) return kFaceNoMemory;
    const int32_t answer =
        ZMGVRTFD_InitialFaceEngine(memory, &nominal, result, handle, orientPriority, scale, maxFaces);
    // On success the list belongs to the handle, until ZFD_UninitialFaceEngine frees it.
    if (answer != kFaceDone) gvrt_zfFree(&result, memory);
    return answer;
}

int32_t ZFD_StillImageFaceDetection(MMemContext memory, ZFD_HANDLE handle, ZFD_IMAGE* image, ZFD_FACERES* result,
                                    ZFDProgressCallback progress, void* user) {
    if (!handle) return kFaceNoMemory;
    if (!image || !result) return kFaceBadArgument;
    // Odd sides lose their last pixel, also in the caller's structure.
    image->width &= ~1;
    image->height &= ~1;
    const int64_t width = image->width, height = image->height;
    // Empty and very long photos are not searched: 1400 by 200 is still taken, 1402 by 200 is not.
    if (width <= 0 || height <= 0 || width > kSteepestShape * height || height > kSteepestShape * width)
        return kFaceDone;

    FaceEngine& engine = *handle->engine;
    // Runs once before the first step of a photo. The hits of the photo before lie in the old
    // storage, which is released as a whole.
    if (engine.isNewPhoto) {
        gvrt_zfReleaseMemStorage(&engine.storage, memory);
        engine.storage = gvrt_zfCreateMemStorage(0, memory);
        if (!engine.storage) return kFaceNoMemory;
        fitPhoto(engine, *image);
        startPhoto(engine);
        handle->tracked->count = 0;
        engine.isNewPhoto = false;
    }
    // The steps write to the handle's own list, which has room for kSpareFaces more than maxFaces.
    const int32_t answer = ZMGVRTFD_StillImageFaceDetection(memory, handle, image, handle->result, progress, user);
    if (answer != kFaceDone && answer != kFaceCallAgain) {
        // A failed photo is not continued: the next call starts from the beginning.
        engine.isNewPhoto = true;
        return answer;
    }
    const ZFD_FACERES& found = *handle->result;
    // The caller's arrays need room for maxFaces entries, however many faces were found.
    result->count = std::min(found.count, engine.maxFaces);
    std::copy_n(found.rects, result->count, result->rects);
    std::copy_n(found.orients, result->count, result->orients);
    // Stays false between the steps, so that the next call goes on with the same photo.
    engine.isNewPhoto = engine.isFinished;
    return answer;
}

int32_t ZFD_UninitialFaceEngine(MMemContext memory, ZFD_HANDLE handle) {
    if (!handle) return kFaceDone;
    // Taken out first, because the handle is freed before the list. The handle came by value, so
    // the caller's own pointer keeps its old value.
    ZFD_FACERES* result = handle->result;
    ZMGVRTFD_UninitialFaceEngine(memory, &handle, result);
    gvrt_zfFree(&result, memory);
    return kFaceDone;
}

int32_t ZFD_SetFaceOutPriority(ZFD_HANDLE handle, int32_t priority) {
    return ZMGVRTFD_SetFaceOutPriority(handle, priority);
}

int32_t ZFD_TuneRectangleStability(ZFD_HANDLE handle) { return handle ? kFaceDone : kFaceBadArgument; }

// The text repeats the four numbers in front of it, so they have to be changed together.
const ZFD_VERSION pqzfFD_Version = {3, 0, 3000, 28, "FD 3.0.3000.28", "05/11/2012", ""};

const ZFD_VERSION* Zelvora_Face_Detection_GetVersion() { return &pqzfFD_Version; }
