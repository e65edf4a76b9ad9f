/*
 * Merges hits of the engine's current rotation that show the same face. Hits of other rotations
 * wait in setAside while the rest are split into classes by is_equal. A class of two or more
 * becomes one mean candidate in the groups, a hit alone in its class goes back to the list, and
 * the hits set aside rejoin it last.
 */
#include "facedetect/grouping.h"

#include <algorithm>
#include <cstdlib>

#include "facedetect/engine.h"
#include "facedetect/partition.h"

using namespace facedetect;

// Both limits grow with the wider hit. At a width of 40 the middles may lie 10 pixels apart on
// each axis, and the other hit must be at least 28 wide: 27 gives 81 >> 1 = 40, which is not above
// 40.
int32_t is_equal(const void* first, const void* second, void*) {
    const auto &a = *static_cast<const Candidate*>(first), &b = *static_cast<const Candidate*>(second);
    const int32_t larger = std::max(a.width, b.width), smaller = std::min(a.width, b.width);
    return std::abs(a.centreX() - b.centreX()) <= larger >> 2 && std::abs(a.centreY() - b.centreY()) <= larger >> 2 &&
           larger < (3 * smaller) >> 1;
}

void ReduceSearchSpace(MMemContext memory, ZFSeq* candidates, ZFSeq* groups, FaceEngine* engine) {
    const int rotation = engine->rotation;
    moveIf(candidates, engine->setAside, memory,
           [rotation](const Candidate& candidate) { return !isOfRotation(candidate.code, rotation); });
    ZFMemStorage* passing = gvrt_zfCreateChildMemStorage(candidates->storage, memory);
    ZFSeq* labels = nullptr;
    const int32_t classCount = gvrt_zfPartitionSeq(memory, candidates, passing, &labels, is_equal, nullptr, false);
    Array<Candidate> classes(classCount, memory);
    if (labels && classes) {
        for (int32_t i = 0; i < classCount; ++i) classes.add({});
        ZFSeqReader label;
        zfStartReadSeq(labels, &label);
        for (const Candidate& candidate : Candidates(candidates)) {
            Candidate& group = classes[*static_cast<int32_t*>(zfReadSeqElem(&label))];
            // The first frontal hit fixes the view of its group; until one comes, each hit
            // overwrites the view of the last.
            const bool hasFrontal = group.neighbours && viewOfCode(group.code) == kFrontal;
            if (!hasFrontal) group.code = codeOfFace(rotation, viewOfCode(candidate.code));
            // The first hit sets the confidence outright, so the zero of an empty group never
            // competes with it.
            group.confidence =
                group.neighbours ? std::max(group.confidence, candidate.confidence) : candidate.confidence;
            group.x += candidate.x;
            group.y += candidate.y;
            group.width += candidate.width;
            ++group.neighbours;
        }
        // Only what found no company stays.
        zfStartReadSeq(labels, &label);
        // Copied out before the list is cleared, since the hits are read from that same list.
        Array<Candidate> alone(candidates->total, memory);
        for (const Candidate& candidate : Candidates(candidates))
            if (alone && classes[*static_cast<int32_t*>(zfReadSeqElem(&label))].neighbours == 1) alone.add(candidate);
        gvrt_zfClearSeq(candidates);
        for (Candidate& candidate : alone) {
            candidate.height = candidate.width;
            gvrt_zfSeqPush(candidates, &candidate, memory);
        }
        for (Candidate& group : classes) {
            const int32_t n = group.neighbours;
            if (n < 2) continue;
            // Rounds to the nearest, halves up: a sum of 5 over 2 hits gives (2 + 10) / 4 = 3.
            const auto mean = [n](int32_t sum) { return (n + 2 * sum) / (2 * n); };
            group.x = mean(group.x);
            group.y = mean(group.y);
            group.width = group.height = mean(group.width);
            gvrt_zfSeqPush(groups, &group, memory);
        }
    }
    gvrt_zfReleaseMemStorage(&passing, memory);
    moveAll(engine->setAside, candidates, memory);
}
