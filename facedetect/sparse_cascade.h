#pragma once

// Sparse cascades search whole pictures. They read the means of small squares, each with one access.

#include "facedetect/cascade.h"

namespace facedetect {

struct SparseStage {
    int32_t threshold;
    int32_t featureCount;
    int32_t sizeCounts[kGranuleSizes];  // features with 2, 4, 6 and 8 granules
    int32_t granuleCount;
    const uint16_t* codes;
    const Bins* bins;  // these two may be the base's
    const Votes* votes;
    int32_t* offsets[4];  // by rotation, one for each granule
    uint32_t* packed[4];  // the short form, two to a word: see kit/short_cascade.h
};

}  // namespace facedetect

struct ZFSparseCascade : facedetect::CascadeHead {
    const uint8_t* granules;  // four images of one size, one behind the other
    int32_t granulePitch, granulePlane;
    facedetect::SparseStage* stages;
    MMemContext memory;
    int32_t* offsetStore;
    uint32_t* packedStore;          // of the short form alone, as is
    const uint8_t* secondGranules;  // the other set
};

ZFSparseCascade* gvrt_LoadLUTHidSparseCascade(MMemContext memory, const ZFSparseCascade* base, const uint32_t* table,
                                              int32_t scaleCount);
void zfInitialSparseCascade_32shift(ZFSparseCascade* cascade, ZFImage* sum, ZFImage* squares, ZFImage* shortSum,
                                    const ZFImage* const granules[facedetect::kGranuleLevels]);
void ReleaseSparseCascade(ZFSparseCascade** cascade, MMemContext memory);
