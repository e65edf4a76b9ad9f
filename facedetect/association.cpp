/*
 * Turns the candidates of a face search into tracked faces. DataAssociationandCallback does so
 * while the search goes on: known faces claim candidates, the rest are clustered, one of each
 * cluster stays, the best become faces, and whatever is not taken goes back into the sequence for
 * later. selectRemainingFaces takes similar steps at the end, with other limits and nothing put
 * back. The steps share the items and their isTaken mark, and dropTaken must run before
 * clustering, since cluster does not look at that mark.
 */
#include "facedetect/association.h"

#include <algorithm>
#include <cstdlib>

#include "facedetect/output.h"
#include "facedetect/skin.h"

namespace facedetect {

namespace {

// How candidates become faces: while the search goes on, and at its end.
struct Limits {
    // The larger area divided by the smaller, in whole numbers, must stay below this.
    int32_t areaQuotient;    // of two candidates in one cluster
    // 5 and 3 ask for more than 3/5 of either area, 4 and 3 for more than 3/4.
    int32_t overlap, share;  // overlap x the common area exceeds share x the area of either
    int32_t leastNeighbours;
    int32_t leastConfidence;
    int32_t masksAbove;  // neighbours; unless it is small, such a face needs no verification
};
// The extremes switch a limit off: no confidence is below the first, no neighbour count above the
// second.
constexpr int32_t kAnyConfidence = INT32_MIN, kNeverMasks = INT32_MAX;

int64_t areaOf(const Candidate& candidate) { return int64_t{candidate.width} * candidate.height; }

int64_t commonArea(const Candidate& a, const Candidate& b) {
    const int64_t width = std::min(a.x + a.width, b.x + b.width) - std::max(a.x, b.x);
    const int64_t height = std::min(a.y + a.height, b.y + b.height) - std::max(a.y, b.y);
    // Both sides are tested, because two negative ones would multiply to a positive area.
    return width > 0 && height > 0 ? width * height : 0;
}

bool clusters(const Candidate& a, const Candidate& b, const Limits& limits) {
    const int64_t smaller = std::min(areaOf(a), areaOf(b)), larger = std::max(areaOf(a), areaOf(b));
    // A 40 x 40 candidate inside one of 50 x 50 shares 1600: 5 * 1600 = 8000 exceeds 3 * 2500 =
    // 7500, so they join during the search. At the end 4 * 1600 = 6400 does not.
    const int64_t common = commonArea(a, b) * limits.overlap;
    return larger / std::max<int64_t>(smaller, 1) < limits.areaQuotient && common > limits.share * smaller &&
           common > limits.share * larger;
}

bool liesInside(const Candidate& inner, const Candidate& outer) {
    // A shared edge is enough not to lie inside.
    return inner.x > outer.x && inner.y > outer.y && inner.x + inner.width < outer.x + outer.width &&
           inner.y + inner.height < outer.y + outer.height;
}

// Bodies are below their heads, whichever way the photo lies.
__tag_rect extended(__tag_rect box, int32_t rotation, int32_t by, bool isKnown) {
    if (rotation == 1) box.bottom += by;
    if (rotation == 2) box.right += by;
    if (rotation == 3) {
        box.left += isKnown ? by : -by;
        if (!isKnown) box.right += by;
    }
    return box;
}

bool holdsMiddle(const __tag_rect& box, const Candidate& candidate) {
    const int32_t x = candidate.centreX(), y = candidate.centreY();
    return x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;
}

__tag_rect boxOf(const Candidate& candidate) {
    // Right and bottom are the last pixels within, so x = 10 and width 20 end at 29; holdsMiddle
    // therefore includes its edges.
    return {candidate.x, candidate.y, candidate.x + candidate.width - 1, candidate.y + candidate.height - 1};
}

struct Item {
    Candidate candidate;
    // -1 means in no cluster yet.
    int32_t cluster = -1;
    // Out of the running: claimed by a face, beaten by another candidate, or made a face itself.
    bool isTaken = false;
};

void claim(Array<Item>& items, const __tag_rect& box) {
    for (Item& item : items) item.isTaken = item.isTaken || holdsMiddle(box, item.candidate);
}

bool claimForKnownFace(Array<Item>& items, const TrackedFace& face, int32_t rotation) {
    if (face.valid && face.verified) claim(items, extended(face.box, rotation, face.width() / 20, true));
    // A verified face that is not valid claims nothing, yet still counts as known and is not made
    // to follow a candidate.
    return face.verified;
}

// A face that was not verified yet follows the candidate that fits it best.
bool followCandidate(Array<Item>& items, TrackedFace& face, const FaceEngine& engine) {
    const float area = static_cast<float>(face.width()) * static_cast<float>(face.width());
    Item* best = nullptr;
    int32_t bestScore = 0;
    for (Item& item : items) {
        if (item.isTaken || !holdsMiddle(face.box, item.candidate)) continue;
        const auto width = static_cast<float>(item.candidate.width);
        // Compares areas: an equal one keeps the full confidence, one twice as large keeps 1 - 1/5
        // of it. At twice the width the factor is 1 - 9/5, so a positive confidence turns negative
        // and cannot win.
        const float difference = width * width / area - 1;
        const auto score =
            static_cast<int32_t>(static_cast<float>(item.candidate.confidence) * (1 - difference * difference / 5));
        // Starting from 0, a score must be positive, and on a tie the earlier item stays.
        if (score <= bestScore) continue;
        bestScore = score;
        best = &item;
    }
    if (!best) return false;
    Candidate found = best->candidate;
    const float found2 = static_cast<float>(found.width) * static_cast<float>(found.width);
    // When the areas differ by more than a factor of two, the face moves but keeps its size: a
    // face 40 wide with a candidate 60 wide (3600 > 3200) stays 40.
    if (found2 > 2 * area || area > 2 * found2) {
        const int32_t width = face.width();
        // The outer max keeps the upper bound from falling below 0, where clamp would be
        // undefined.
        found.x = std::clamp(found.centreX() - width / 2, 0, std::max(engine.grey->width - width, 0));
        found.y = std::clamp(found.centreY() - width / 2, 0, std::max(engine.grey->height - width, 0));
        found.width = found.height = width;
    }
    face.box = boxOf(found);
    face.valid = true;
    // Claims the candidates around the new place, so that addFaces does not make a second face of
    // them.
    claim(items, extended(face.box, engine.rotation, found.width / 3, false));
    return true;
}

// Clusters grow in the order of the list until nobody joins any more.
void cluster(Array<Item>& items, const Limits& limits) {
    int32_t clusterCount = 0;
    for (Item& first : items) {
        if (first.cluster >= 0) continue;
        // Must be set before growing starts, because new members are found through those already
        // in the cluster.
        first.cluster = clusterCount++;
        // Another round is needed after any gain: a late item may link to one that was passed over
        // earlier. So two candidates can share a cluster through a third without overlapping
        // enough themselves.
        for (bool grows = true; grows;) {
            grows = false;
            for (Item& item : items) {
                if (item.cluster >= 0) continue;
                const bool joins = std::any_of(items.begin(), items.end(), [&](const Item& member) {
                    return member.cluster == first.cluster && clusters(member.candidate, item.candidate, limits);
                });
                if (!joins) continue;
                item.cluster = first.cluster;
                grows = true;
            }
        }
    }
}

bool represents(const Candidate& later, const Candidate& before, int32_t rotation) {
    constexpr int32_t kSmall = 25;
    // More neighbours win, then more confidence. For small candidates in rotation 1 the later one
    // wins even without more confidence.
    if (later.neighbours != before.neighbours) return later.neighbours > before.neighbours;
    return later.confidence > before.confidence || (rotation == 1 && later.width < kSmall);
}

// One of each cluster is left, and none that lies inside a much larger one.
void keepRepresentatives(Array<Item>& items, int32_t rotation) {
    for (Item& item : items)
        for (Item& before : items) {
            // Looking at earlier items is enough. At most one of a cluster is still left among
            // them, so the first match settles the contest and the loop can stop.
            if (&before == &item) break;
            if (before.isTaken || before.cluster != item.cluster) continue;
            (represents(item.candidate, before.candidate, rotation) ? before : item).isTaken = true;
            break;
        }
    // 20 x 20 inside 40 x 40 stays, as 1600 is not more than 4 * 400; inside 41 x 41 it goes.
    for (Item& item : items)
        for (const Item& outer : items)
            if (!item.isTaken && !outer.isTaken && liesInside(item.candidate, outer.candidate) &&
                areaOf(outer.candidate) > 4 * areaOf(item.candidate))
                item.isTaken = true;
}

// The larger, the earlier.
int32_t rank(const Candidate& candidate, const FaceEngine& engine) {
    if (engine.outPriority == kSurestFacesFirst) return candidate.confidence;
    if (engine.outPriority == kLargestFacesFirst) return candidate.width;
    // The distance from the middle of the picture, negated so that the nearest ranks highest with
    // 0.
    return -std::abs(candidate.x + candidate.width / 2 - engine.grey->width / 2) -
           std::abs(candidate.y + candidate.width / 2 - engine.grey->height / 2);
}

int32_t addFaces(Array<Item>& items, TrackedFaces& tracked, const FaceEngine& engine, const Limits& limits) {
    int32_t added = 0;
    // Each round takes the best item left, until the places are full or nobody meets the limits.
    // On equal rank the earlier item wins.
    while (tracked.count < engine.maxFaces) {
        Item* best = nullptr;
        for (Item& item : items)
            if (!item.isTaken && item.candidate.neighbours >= limits.leastNeighbours &&
                item.candidate.confidence >= limits.leastConfidence &&
                (!best || rank(item.candidate, engine) > rank(best->candidate, engine)))
                best = &item;
        if (!best) break;
        best->isTaken = true;
        const Candidate& chosen = best->candidate;
        // With masksAbove at 3 it takes 4 neighbours; with kNeverMasks no face is sure and none is
        // covered.
        const bool isSure = chosen.neighbours > limits.masksAbove && !engine.isSmall(chosen.width);
        if (isSure) coverFace(*engine.skin, chosen.x, chosen.y, chosen.width, chosen.height);
        tracked.faces[tracked.count++] = {boxOf(chosen), true, isSure, chosen.code};
        ++added;
    }
    return added;
}

void dropTaken(Array<Item>& items) {
    // The items left keep their order, on which clusters and ties depend. They move within the
    // array, so pointers to items do not survive this.
    items.shorten(static_cast<int32_t>(
        std::remove_if(items.begin(), items.end(), [](const Item& item) { return item.isTaken; }) - items.begin()));
}

}  // namespace

void selectRemainingFaces(TrackedFaces& tracked, FaceEngine& engine, MMemContext memory) {
    // No neighbours are required at the end, but a confidence of at least 68 is.
    constexpr Limits kAtTheEnd = {5, 4, 3, 0, 68, kNeverMasks};
    ZFSeq* candidates = engine.candidates[0];
    Array<Item> items(candidates->total, memory);
    // Even without memory for the items, invalid faces must not remain in the result.
    if (!items) return tracked.dropInvalid();
    for (const Candidate& candidate : Candidates(candidates)) items.add({candidate});
    for (const TrackedFace& face : tracked)
        if (face.valid) claim(items, extended(face.box, engine.rotation, face.width() / 20, true));
    // Comes before addFaces, which compares the number of tracked faces with maxFaces.
    tracked.dropInvalid();
    dropTaken(items);
    cluster(items, kAtTheEnd);
    keepRepresentatives(items, engine.rotation);
    addFaces(items, tracked, engine, kAtTheEnd);
}

}  // namespace facedetect

using namespace facedetect;

int32_t DataAssociationandCallback(TrackedFaces* tracked, FaceEngine* engine, ZFSeq* groups, MMemContext memory,
                                   ZFD_FACERES* result, ZFDProgressCallback progress, void* user) {
    // The answer is nonzero when every tracked face was found again or is verified, and maxFaces
    // is reached.
    if (!groups->total) return 0;
    Array<Item> items(groups->total, memory);
    if (!items) return 0;
    for (const Candidate& group : Candidates(groups)) items.add({group});
    // Cleared only after the items hold copies; if their memory is missing, the groups stay as
    // they were.
    gvrt_zfClearSeq(groups);
    const auto putBack = [&] {
        // Claimed, beaten and chosen candidates are gone for good; those below the limits get
        // another chance.
        for (const Item& item : items)
            if (!item.isTaken) gvrt_zfSeqPush(groups, &item.candidate, memory);
    };

    bool allFound = true;
    for (TrackedFace& face : *tracked)
        if (!claimForKnownFace(items, face, engine->rotation))
            allFound = followCandidate(items, face, *engine) && allFound;
    // The call comes before "&& allFound" above, so the remaining faces are still followed after
    // one has failed.
    dropTaken(items);
    if (tracked->count >= engine->maxFaces) {
        putBack();
        return allFound;
    }

    // Upright faces are the most likely ones: there, one group of hits is enough to have a closer look.
    const Limits limits = {5, 5, 3, engine->rotation == 1 ? 0 : 2, kAnyConfidence, 3};
    cluster(items, limits);
    keepRepresentatives(items, engine->rotation);
    const int32_t added = addFaces(items, *tracked, *engine, limits);
    // Has to wait for addFaces, or candidates that just became faces would return to the groups.
    putBack();
    // Result is filled in only when a face was added and somebody listens.
    if (added && progress) {
        gvrt_zfFDExpSmooth(result, tracked, engine);
        scaleToPhoto(*result, *engine);
        progress(result, user);
    }
    return allFound && tracked->count >= engine->maxFaces;
}
