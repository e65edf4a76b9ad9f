#pragma once

#include <array>
#include <vector>

#include "imagelib/bitmap/matrix.h"
#include "imaging/editor/operation.h"

// What was done to a photo. As long as all turns are quarter turns, an operation record keeps it exactly. Any other
// angle changes to the free mode for good: then the photo is the box around the turned source, and cannot be cropped.
//
// A plain value: reads at another zoom resize a copy.

// Scales of 10000 mean 1. A matrix takes over when the proportions change.
struct MTFM_TRANSINFO {
    bool isMatrix = false;
    double scaleX = 10000, scaleY = 10000;
    int32_t rotation = 0;  // 0 to 359
    uint32_t flip = kFlipNone;
    DMatrix matrix = {};
};

struct MTFM {
    struct Size {
        double width = 0, height = 0;
    };
    Size initial;
    MQuadRect source = {};  // around (0, 0)
    bool isFree = false;
    MOP operation;        // unless free
    MTFM_TRANSINFO free;  // if free
    Size current;

    // Chains of free resizes start from the same picture, so that nothing adds up.
    struct ResizeBase {
        bool isValid = false;
        Size size;
        MTFM_TRANSINFO info;
    } base;

    // The exact sizes behind the whole numbers that MTFM_ResizeCalcSize has proposed.
    struct Proposal {
        Size exact;
        int32_t width = 0, height = 0;
    };
    static constexpr size_t kProposals = 50;
    std::vector<Proposal> proposals;
    size_t lastProposal = 0;
    bool isSeeded = false;
};

struct MTFM_INFO {
    MOP_INFO operation;
    MFixedMatrix matrix;
    int32_t rotation;
    uint32_t flip;
    int32_t outputWidth, outputHeight;
};

Result MTFM_Create(int32_t width, int32_t height, MTFM* transform);
Result MTFM_CreateEx(double width, double height, MTFM* transform);
void MTFM_InitFromTFM(MTFM& destination, const MTFM& source);

void MTFM_GetSize(const MTFM& transform, int32_t* width, int32_t* height);
void MTFM_GetSizeOrig(const MTFM& transform, int32_t* width, int32_t* height);
void MTFM_GetOrgSize_Double(const MTFM& transform, double* width, double* height);
bool MTFM_IsFreeRotated(const MTFM& transform);
Result MTFM_GetInfo(const MTFM& transform, MTFM_INFO* info);
// Only its operation counts.
Result MTFM_SetInfo(MTFM& transform, const MTFM_INFO& info);
// The crop isn't part of it.
DMatrix MTFM_GetTransformMatrix(const MTFM& transform);

Result MTFM_Rotate(MTFM& transform, int32_t degrees);
Result MTFM_Flip(MTFM& transform, uint32_t flip);
Result MTFM_Crop(MTFM& transform, const __tag_rect& rect);
Result MTFM_Resize(MTFM& transform, int32_t width, int32_t height);
// The nearest size that keeps the proportions of a freely turned picture.
Result MTFM_ResizeCalcSize(MTFM& transform, int32_t* width, int32_t* height);

// Freely turned pictures are best made in upright strips.
Result MTFM_GetDstBlockRegionCnt(const MTFM& transform, const __tag_rect& rect, int32_t* count);
Result MTFM_GetDstBlockRegion(const MTFM& transform, const __tag_rect& rect, __tag_rect* blocks, int32_t count);
