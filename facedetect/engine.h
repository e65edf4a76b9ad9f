#pragma once

// All that an engine knows: its settings, its images and cascades, and how far it has got with the photo.

#include <algorithm>

#include "facedetect/candidates.h"
#include "facedetect/facedetect.h"
#include "facedetect/full_cascade.h"
#include "facedetect/sparse_window.h"
#include "facedetect/views.h"

namespace facedetect {

struct TrackedFace {
    __tag_rect box;  // in the working image; right and bottom are inclusive
    bool valid;
    bool verified;  // nothing more to test
    int32_t code;
    int32_t width() const { return box.right + 1 - box.left; }
};

struct TrackedFaces {
    int32_t count;
    TrackedFace faces[1];  // as many as the engine has room for

    TrackedFace* begin() { return faces; }
    TrackedFace* end() { return faces + count; }
    // The last face moves into the gap.
    void dropInvalid() {
        for (TrackedFace* face = begin(); face < end();) {
            if (face->valid)
                ++face;
            else
                *face = faces[--count];
        }
    }
};

// How the rotation was decided.
enum class RotationLock { kNone, kBySearch, kAtTheEnd };

// How many positions go on to the next level.
using SurvivorCounts = int32_t[kRotations][kViewCount];

inline constexpr int kPatch = 50;  // the side of the picture on which faces are verified
inline constexpr int32_t kSpareFaces = 30;

}  // namespace facedetect

struct FaceEngine {
    // Settings
    int32_t maxFaces, outNumber;
    int32_t outPriority, orientPriority;
    int32_t trackingFrames;
    int32_t nominalSide;  // the largest working image

    // The photo
    ZFD_IMAGE photo;
    float workingFactor;  // pixels of the photo to one of the working image
    bool isNewPhoto, isConverted, isFinished, hasLists;

    // The level. Each is 1.2 times larger than the one before, and every second one sees only what passed there.
    double scale;
    double wholeLevelScale;  // of the first level, when there is an odd number of them; else 0
    double smallestScale;
    int32_t levelWidth, levelHeight;
    bool isLevelPrepared, isSecondOfPair;
    int32_t largestFace;  // width
    int32_t rotation;
    facedetect::RotationLock rotationLock;

    // The step within the level
    int32_t view;                  // kViewCount: all of them are done
    int32_t remaining, nextStart;  // positions
    int32_t positionCount, survivorCount;
    facedetect::SurvivorCounts survivors;
    int32_t groupNumber;

    // Images
    ZFMemManager* region;
    ZFImage *grey, *skin;
    ZFImage* granules[facedetect::kGranuleLevels];  // the first one is the level's picture
    ZFImage *shortSum, *squares;
    ZFImage *patch, *patchSum, *patchSquares;
    ZFWindow* positions;
    int32_t positionRoom;

    ZFFullCascade* full[facedetect::kViewCount];
    ZFSparseCascade* sparse[facedetect::kViewCount];

    // Lists of candidates, for one photo
    ZFMemStorage* storage;
    ZFSeq* candidates[facedetect::kCandidateLists];
    ZFSeq* groups[facedetect::kRotations];
    ZFSeq *scratch, *setAside, *verifiedAreas;

    int32_t fixedScale() const { return static_cast<int32_t>(scale * 1024); }
    int32_t fromLevel(int32_t length) const { return (fixedScale() * length + 512) >> 10; }
    int32_t pitch() const { return granules[0]->pitch; }
    // Large levels are searched in several steps.
    bool isLevelLarge() const { return levelWidth > 60 || levelHeight > 60; }
    // In the photo. Most of what only looks like a face is, so such finds have to be the surer.
    bool isSmall(int32_t faceWidth) const { return faceWidth * 12 < std::max(grey->width, grey->height); }
    ZFSeq* groupsOfRotation() const { return groups[rotation - 1]; }
    bool triesRotations() const { return orientPriority == kFacesUprightOrSideways || orientPriority == kFacesAnyTurn; }
};

struct FaceEngineHandle {
    FaceEngine* engine;
    facedetect::TrackedFaces* tracked;
    ZFD_FACERES* result;
};
