#pragma once

// Full cascades look at every window closely, on a small picture around a face that the search has found.

#include "facedetect/cascade.h"

namespace facedetect {

struct FullStage {
    int32_t threshold;
    int32_t featureCount;
    int32_t kindCounts[kKinds + 1];  // by kind
    const FullFeature* features;
    const Bins* bins;
    const Votes* ownVotes;     // of the kinds that turn their sign in a mirror
    const Votes* sharedVotes;  // a mirror uses its base's
    // By rotation and scale: offsets in the image of sums, see featureValue.
    const int32_t* records[4][kScales];
    // By rotation, at scale 1: x, second x, y, second y, width and height of a cell, five bits each.
    const uint32_t* packed[4];
};

}  // namespace facedetect

struct ZFFullCascade : facedetect::CascadeHead {
    facedetect::FullStage* stages;
    void* store;  // what the stages point to, but for tables
};

// Null without memory. Only a mirror has a base, which must outlive it.
ZFFullCascade* gvrt_LoadLUTHidCascade(MMemContext memory, const ZFFullCascade* base, const uint32_t* table,
                                      int32_t scaleCount);
// Once, before any window. The images must keep their place and size.
void gvrt_zfInitialCascade(ZFFullCascade* cascade, ZFImage* sum, ZFImage* squares, ZFImage* shortSum);
void ReleaseCascade(ZFFullCascade** cascade, MMemContext memory);
