/*
 * Searches the reduced pictures of a photo, from the coarsest scale to finer ones, for windows
 * that the cascades take for faces. gvrt_zfHaarDetectObjects keeps its place in the engine and
 * returns early on large levels, so the caller calls it again until isFinished is set. Apart from
 * the whole level, levels come in pairs: the first is searched from a list of positions, the
 * second just where the first left survivors. Hits go into candidate lists, are grouped, and
 * become tracked faces; single hits wait for finishPhoto. One array holds the listed positions
 * and, behind them, the survivors.
 */
#include "facedetect/search.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "facedetect/association.h"
#include "facedetect/grouping.h"
#include "facedetect/levels.h"
#include "facedetect/output.h"
#include "facedetect/verification.h"

using namespace facedetect;

namespace {

constexpr int32_t kPositionsPerStep = 5000;
// What got past this stage may be a face that the next level shows in its true size.
constexpr int32_t kSurvivorStage = 10;
constexpr double kNextScale = 0.8333333333333334;
constexpr double kFinestScale = 0.95;

// The lists share the engine's storage and go with it at the end of the photo. The chain stops at
// the first one that cannot be made, and hasLists then stays false.
bool makeLists(FaceEngine& engine, MMemContext memory) {
    const auto make = [&](ZFSeq*& list) {
        list = gvrt_zfCreateSeq(0, sizeof(ZFSeq), sizeof(Candidate), engine.storage, memory);
        return list != nullptr;
    };
    return std::ranges::all_of(engine.candidates, make) && std::ranges::all_of(engine.groups, make) &&
           make(engine.scratch) && make(engine.setAside) && make(engine.verifiedAreas);
}

int32_t sumOf(const SurvivorCounts& survivors, int32_t firstRotation, int32_t lastRotation) {
    int32_t sum = 0;
    for (int32_t rotation = firstRotation; rotation <= lastRotation; ++rotation)
        for (const int32_t count : survivors[rotation - 1]) sum += count;
    return sum;
}

// Runs the first stages alone.
class Prefilter {
public:
    Prefilter(const FaceEngine& engine, ZFSparseCascade& cascade, int32_t stages)
        : m_engine(engine),
          m_cascade(cascade),
          m_stageCount(cascade.stageCount),
          m_stages(std::min(stages, m_stageCount)) {}

    // A neighbour of what failed at once would fail as well.
    bool passes(const ZFWindow& window) {
        // Needs ascending positions. m_tested stays where the failure was, so after a failure at
        // 100, 101 is skipped and 102 is tested again. A new object starts as if position 0 had
        // failed.
        if (window.position - m_tested < 2 && m_answer <= 0) return false;
        // The cascade is shared with the run through the later stages, so its full count has to be
        // back before anyone else uses it.
        m_cascade.stageCount = m_stages;
        int32_t score;
        m_answer = runSparseClassifier_32shift(&m_cascade, &window, m_engine.rotation, &score, 0);
        m_cascade.stageCount = m_stageCount;
        m_tested = window.position;
        return m_answer > 0;
    }

private:
    const FaceEngine& m_engine;
    ZFSparseCascade& m_cascade;
    // m_stageCount must be declared first: m_stages is initialised from it.
    const int32_t m_stageCount, m_stages;
    int32_t m_tested = 0, m_answer = 0;
};

class KnownFaces {
public:
    KnownFaces(FaceEngine& engine, const TrackedFaces& tracked, MMemContext memory) : m_engine(engine) {
        convetSeqtoDetectScale(memory, &tracked, engine.verifiedAreas, &engine);
    }
    bool holds(const ZFWindow& window) const {
        const int32_t pitch = m_engine.pitch();
        return m_engine.verifiedAreas->total &&
               isInVeryfiedArea(m_engine.verifiedAreas, window.position % pitch, window.position / pitch);
    }

private:
    FaceEngine& m_engine;
};

// A position is y * pitch + x; with pitch 640, 6430 means x 30 and y 10. The hit is stored in
// coordinates that no longer depend on the level, so hits of several levels can be grouped
// together.
void addHit(const FaceEngine& engine, int32_t position, int32_t confidence, int32_t view, ZFSeq* candidates,
            MMemContext memory) {
    const int32_t size = engine.fromLevel(kWindow);
    const Candidate hit = {confidence,
                           codeOfHit(engine.rotation, view),
                           engine.fromLevel(position % engine.pitch()),
                           engine.fromLevel(position / engine.pitch()),
                           size,
                           size,
                           1};
    gvrt_zfSeqPush(candidates, &hit, memory);
}

void computeDeviations(FaceEngine& engine) {
    for (ZFSparseCascade* cascade : engine.sparse) zfSetImagesForSparseClassifierCascade(cascade, 1.0);
    gvrt_ComputeSparseInvVar_32shift(engine.sparse[kFrontal], engine.full[kFrontal]->scaleCount - 1, engine.positions,
                                     engine.positionCount);
}

// The same middle, one level below.
int32_t onNextLevel(int32_t coordinate) { return ((coordinate * 78643 + 32768) >> 16) + 2; }

// Survivors go behind the listed positions. When the room is used up the window is dropped and not
// counted, so that the counts keep matching what lies in the array. The deviation goes along,
// since the second level takes over this list instead of making its own.
void keepSurvivor(FaceEngine& engine, const ZFWindow& window, int32_t view) {
    const int32_t place = engine.positionCount + engine.survivorCount, pitch = engine.pitch();
    if (place >= engine.positionRoom) return;
    // 100 becomes 120, and 2 more make 122: the window keeps its size while the picture grows by
    // 1.2, so its corner has to move inwards.
    const int32_t x = onNextLevel(window.position % pitch), y = onNextLevel(window.position / pitch);
    engine.positions[place] = {y * pitch + x, window.inverseDeviation};
    ++engine.survivorCount;
    ++engine.survivors[engine.rotation - 1][view];
}

// The next view, when this one has been through the list.
void finishChunk(FaceEngine& engine) {
    // remaining may drop below 0: 12000 positions leave 7000, 2000 and -3000, which makes three
    // parts.
    if (engine.remaining > 0) return;
    ++engine.view;
    engine.remaining = engine.positionCount;
    engine.nextStart = 0;
}

// The list is made once for a pair of levels and, while the rotation is open, once for the
// rotations too. Making it anew resets the survivors, which must last through the second level;
// positionCount stays as well, because it marks where they begin.
void startStepwise(FaceEngine& engine) {
    const bool reusesList =
        engine.triesRotations() && engine.rotationLock == RotationLock::kNone && engine.rotation > 1;
    if (!engine.isSecondOfPair && !reusesList) {
        listPositions(engine, kMarginStepped);
        std::fill_n(&engine.survivors[0][0], kRotations * kViewCount, 0);
        engine.survivorCount = 0;
        computeDeviations(engine);
    }
    engine.remaining = engine.positionCount;
    engine.nextStart = 0;
}

// The current rotation of the level is through; its groups wait for the association. False: call again.
bool searchStepwise(FaceEngine& engine, const TrackedFaces& tracked, MMemContext memory) {
    if (engine.view == 0 && engine.remaining <= 0) startStepwise(engine);
    while (engine.view < kViewCount) {
        FaceBasedSearching_oneloop_2scale_sparse(memory, &tracked, engine.view,
                                                 engine.candidates[kViews[engine.view].steppedList], &engine);
        finishChunk(engine);
        // This holds after the last view of a large level too: the next call finds view at
        // kViewCount, skips the loop and does the grouping.
        if (engine.isLevelLarge()) return false;
    }
    for (ZFSeq* list : engine.candidates) ReduceSearchSpace(memory, list, engine.groupsOfRotation(), &engine);
    engine.view = 0;
    engine.remaining = 0;
    return true;
}

// Moves on to the next scale, and past it when it would be the second of a pair without survivors:
// from 3 to 2.5, then straight to 2.083. With a locked rotation its own survivors alone count.
void nextLevel(FaceEngine& engine) {
    engine.scale *= kNextScale;
    engine.isSecondOfPair = !engine.isSecondOfPair;
    engine.isLevelPrepared = false;
    const bool isLocked = engine.rotationLock != RotationLock::kNone;
    const int32_t first = isLocked ? engine.rotation : 1, last = isLocked ? engine.rotation : kRotations;
    if (!engine.isSecondOfPair || sumOf(engine.survivors, first, last)) return;
    engine.isSecondOfPair = false;
    engine.scale *= kNextScale;
}

// Groups what is left of one rotation, and takes the faces among them.
bool associateLeftovers(FaceEngineHandle& handle, MMemContext memory, ZFDProgressCallback progress, void* user) {
    FaceEngine& engine = *handle.engine;
    ReduceSearchSpace(memory, engine.candidates[0], engine.groupsOfRotation(), &engine);
    const bool found = engine.groupsOfRotation()->total > 0;
    DataAssociationandCallback(handle.tracked, &engine, engine.groupsOfRotation(), memory, handle.result, progress,
                               user);
    return found;
}

// Single hits of all levels lie in the first list. Together they may still make a face.
void finishPhoto(FaceEngineHandle& handle, MMemContext memory, ZFDProgressCallback progress, void* user) {
    FaceEngine& engine = *handle.engine;
    ZFSeq* leftovers = engine.candidates[0];
    const bool isOpen = engine.orientPriority == kFacesUpright ||
                        (engine.triesRotations() && engine.rotationLock == RotationLock::kNone);
    if (isOpen) {
        // The first rotation that has any faces is the photo's.
        constexpr int32_t kFirstCodes[] = {std::numeric_limits<int32_t>::min(), 31, 47,
                                           std::numeric_limits<int32_t>::max()};
        // The codes split into those below 31, 31 to 46, and 47 upwards, one range for each
        // rotation. The others wait in scratch and come back afterwards for the next rotation. If
        // no rotation has faces, the former one is set again.
        const int32_t before = engine.rotation;
        for (int32_t rotation = 1; rotation <= 3 && engine.rotationLock == RotationLock::kNone; ++rotation) {
            engine.rotation = rotation;
            const auto isOther = [&](const Candidate& candidate) {
                return candidate.code < kFirstCodes[rotation - 1] || candidate.code >= kFirstCodes[rotation];
            };
            if (!moveIf(leftovers, engine.scratch, memory, isOther)) return;
            if (associateLeftovers(handle, memory, progress, user)) engine.rotationLock = RotationLock::kAtTheEnd;
            moveAll(engine.scratch, leftovers, memory);
        }
        if (engine.rotationLock == RotationLock::kNone) engine.rotation = before;
    } else {
        const int32_t rotation = engine.rotation;
        const auto isOther = [rotation](const Candidate& candidate) {
            return candidate.code < codeOfFace(rotation, kFrontal) || candidate.code > rotation * 16 + 15;
        };
        if (!moveIf(leftovers, engine.scratch, memory, isOther)) return;
        gvrt_zfClearSeq(engine.scratch);
        associateLeftovers(handle, memory, progress, user);
    }
    verifyOutputRectangle(memory, handle.tracked, &engine);
    selectRemainingFaces(*handle.tracked, engine, memory);
}

}  // namespace

// At most two hits come out of one call, which lets the grouping find a pair where a single hit
// would be left over. The neighbour borrows the deviation of the window beside it and the
// confidence of the first hit; its own score is dropped. A right neighbour that comes next in the
// list is left to its own turn, since otherwise it could be entered twice.
void GreedySearchFaceCandidate(MMemContext memory, const ZFWindow* position, const ZFWindow* next,
                               ZFSparseCascade* cascade, ZFSeq* candidates, int32_t confidence, int32_t view,
                               FaceEngine* engine) {
    addHit(*engine, position->position, confidence, view, candidates, memory);
    const int32_t pitch = engine->pitch(), x = position->position % pitch, y = position->position / pitch;
    const auto probe = [&](int32_t neighbour) {
        const ZFWindow window = {neighbour, position->inverseDeviation};
        int32_t score;
        if (runSparseClassifier_32shift(cascade, &window, engine->rotation, &score, 0) <= 0) return false;
        addHit(*engine, neighbour, confidence, view, candidates, memory);
        return true;
    };
    const int32_t right = position->position + 1, below = position->position + pitch;
    if (x + 1 + kWindow <= engine->levelWidth && !(next && next->position == right) && probe(right)) return;
    if (y + 1 + kWindow <= engine->levelHeight) probe(below);
}

// Works in two passes. The windows that pass the first stages are copied behind the list, so that
// the second pass sees them side by side and window + 1 is the next to be tested. The copies use
// the room of the survivors, and when it is full the windows left are not searched.
void FaceBasedSearching_oneloop_sparse(MMemContext memory, const TrackedFaces* tracked, int32_t view, ZFSeq* candidates,
                                       FaceEngine* engine) {
    constexpr int32_t kFirstStages = 2;
    ZFSparseCascade& cascade = *engine->sparse[view];
    const KnownFaces known(*engine, *tracked, memory);
    Prefilter prefilter(*engine, cascade, kFirstStages);
    ZFWindow* const list = engine->positions;
    ZFWindow *const passed = list + engine->positionCount, *end = passed;
    for (const ZFWindow* window = list; window < passed && end < list + engine->positionRoom; ++window)
        if (!known.holds(*window) && prefilter.passes(*window)) *end++ = *window;
    for (const ZFWindow* window = passed; window < end; ++window) {
        int32_t score;
        if (runSparseClassifier_32shift(&cascade, window, engine->rotation, &score, kFirstStages) > 0)
            GreedySearchFaceCandidate(memory, window, window + 1 < end ? window + 1 : nullptr, &cascade, candidates,
                                      score, view, engine);
    }
}

void FaceBasedSearching_oneloop_2scale_sparse(MMemContext memory, const TrackedFaces* tracked, int32_t view,
                                              ZFSeq* candidates, FaceEngine* engine) {
    constexpr int32_t kFirstStages = 3;
    ZFSparseCascade& cascade = *engine->sparse[view];
    const KnownFaces known(*engine, *tracked, memory);
    // The answer says whether the window is worth another look.
    const auto runRest = [&](const ZFWindow* window, const ZFWindow* next) {
        int32_t score;
        const int32_t answer = runSparseClassifier_32shift(&cascade, window, engine->rotation, &score, kFirstStages);
        if (answer > 0) GreedySearchFaceCandidate(memory, window, next, &cascade, candidates, score, view, engine);
        // A negative answer tells how far the window got; below -10 it failed late enough to count
        // as a near miss.
        return answer > 0 || answer < -kSurvivorStage;
    };
    // The survivors are taken in one go, without the prefilter, and start at the fourth stage on
    // this level.
    if (engine->isSecondOfPair) {
        // Survivors lie in the order in which the rotations and views were searched.
        const int32_t(&ofRotation)[kViewCount] = engine->survivors[engine->rotation - 1];
        // With 1000 positions, 7 survivors of rotation 1 and 4 of view 0 in rotation 2, view 1 of
        // rotation 2 starts at 1011.
        int32_t start = engine->positionCount + sumOf(engine->survivors, 1, engine->rotation - 1);
        for (int32_t before = 0; before < view; ++before) start += ofRotation[before];
        const ZFWindow* const end = engine->positions + start + ofRotation[view];
        for (const ZFWindow* window = end - ofRotation[view]; window < end; ++window)
            if (!known.holds(*window)) runRest(window, window + 1 < end ? window + 1 : nullptr);
        engine->remaining = 0;
        return;
    }

    Prefilter prefilter(*engine, cascade, kFirstStages);
    const ZFWindow* const end =
        engine->positions + std::min(engine->nextStart + kPositionsPerStep, engine->positionCount);
    for (const ZFWindow* window = engine->positions + engine->nextStart; window < end; ++window) {
        // A deviation of 0 marks a flat window, which is dropped before the costlier tests.
        // Survivors are written at positionCount and beyond, so they do not disturb the part being
        // read.
        if (!window->inverseDeviation || known.holds(*window) || !prefilter.passes(*window)) continue;
        if (runRest(window, window + 1 < end ? window + 1 : nullptr)) keepSurvivor(*engine, *window, view);
    }
    engine->nextStart += kPositionsPerStep;
    engine->remaining -= kPositionsPerStep;
}

void SearchLoopBasingonFeature1(MMemContext memory, FaceEngine* engine, const TrackedFaces* tracked) {
    std::fill_n(engine->survivors[engine->rotation - 1], kViewCount, 0);
    listPositions(*engine, kMarginWhole);
    computeDeviations(*engine);
    for (int32_t view = 0; view < kViewCount; ++view) {
        ZFSeq* candidates = engine->candidates[kViews[view].wholeList];
        FaceBasedSearching_oneloop_sparse(memory, tracked, view, candidates, engine);
        ReduceSearchSpace(memory, candidates, engine->groupsOfRotation(), engine);
    }
    // The level has no second one.
    const bool isLastRotation = engine->triesRotations() && engine->rotation == lastRotation(*engine);
    const bool hasOneRotation = engine->orientPriority >= kFacesOnlyUpright && engine->orientPriority < kFacesAnyTurn;
    // nextLevel flips the flag again, so after the flip here the following level starts a new
    // pair.
    if (engine->groupsOfRotation()->total || isLastRotation || hasOneRotation)
        engine->isSecondOfPair = !engine->isSecondOfPair;
}

int32_t gvrt_zfHaarDetectObjects(MMemContext memory, FaceEngineHandle* handle, ZFDProgressCallback progress,
                                 void* user) {
    FaceEngine& engine = *handle->engine;
    TrackedFaces& tracked = *handle->tracked;
    if (!engine.hasLists) {
        if (!makeLists(engine, memory)) return kFaceNoMemory;
        engine.hasLists = true;
    }

    while (!engine.isFinished) {
        if (!engine.triesRotations()) startRotations(engine);
        if (!engine.isLevelPrepared) {
            prepareLevel(engine, tracked);
            if (engine.isLevelLarge()) return kFaceDone;
        }
        // wholeLevelScale is 0 when no level is searched whole; the search ends before the scale
        // gets there.
        const bool isWholeLevel =
            std::abs(engine.scale - engine.wholeLevelScale) <= std::numeric_limits<double>::epsilon();
        if (isWholeLevel)
            SearchLoopBasingonFeature1(memory, &engine, &tracked);
        else if (!searchStepwise(engine, tracked, memory))
            return kFaceDone;

        DataAssociationandCallback(&tracked, &engine, engine.groupsOfRotation(), memory, handle->result, progress,
                                   user);
        verifyOutputRectangle(memory, &tracked, &engine);

        const bool hasFaces =
            std::any_of(tracked.begin(), tracked.end(), [](const TrackedFace& face) { return face.valid; });
        // The first rotation with a valid face is kept for the rest of the photo. Until then the
        // rotations are tried in turn on the same level, which stays prepared, before the scale
        // changes.
        if (engine.triesRotations() && engine.rotationLock == RotationLock::kNone) {
            if (hasFaces) {
                engine.rotationLock = RotationLock::kBySearch;
            } else if (engine.rotation < lastRotation(engine)) {
                ++engine.rotation;
                continue;
            } else {
                engine.rotation = 1;
            }
        }
        const bool wasLarge = engine.isLevelLarge();
        nextLevel(engine);
        engine.isFinished = engine.smallestScale > engine.scale || engine.scale < kFinestScale;
        if (wasLarge) break;
    }
    // The leftovers live in the storage, so it must outlast finishPhoto. With hasLists false the
    // next photo gets new lists.
    if (engine.isFinished) {
        finishPhoto(*handle, memory, progress, user);
        gvrt_zfReleaseMemStorage(&engine.storage, memory);
        engine.hasLists = false;
    }
    return kFaceDone;
}
