/*
 * Moves candidates between lists and converts positions to the current level. Grouping one hit at
 * a time runs pairing, covering the face's place in the engine's skin data, and association in
 * that order, all within one call.
 */
#include "facedetect/kit/lists.h"

#include "facedetect/association.h"
#include "facedetect/skin.h"
#include "facedetect/verification.h"

using namespace facedetect;

void TransformImageCoordinatestoDetectionCoordinatesFD(const FaceEngine* engine, int32_t x, int32_t y, int32_t size,
                                                       int32_t* levelX, int32_t* levelY, int32_t* levelSize) {
    // A scale of 2 gives 512, so 101 becomes (51712 + 512) >> 10 = 51. The product has 64 bits.
    const auto scale = static_cast<int64_t>(1024 / engine->scale + 0.5);
    const auto scaled = [scale](int32_t value) { return static_cast<int32_t>((scale * value + 512) >> 10); };
    *levelX = scaled(x);
    *levelY = scaled(y);
    *levelSize = scaled(size);
}

void CollectRemainRect(MMemContext memory, FaceEngine* engine) {
    for (int list = 1; list < kCandidateLists; ++list)
        for (const Candidate& candidate : Candidates(engine->candidates[list]))
            gvrt_zfSeqPush(engine->candidates[0], &candidate, memory);
}

void FDPurifyFaceSeqEle(MMemContext memory, ZFSeq* hits, ZFSeq* scratch) {
    for (Candidate& hit : Candidates(hits)) {
        if (hit.height == kPairedHit) continue;
        // The height doubles as the mark of pairing; hits that stay get their width back in it.
        hit.height = hit.width;
        gvrt_zfSeqPush(scratch, &hit, memory);
    }
    gvrt_zfClearSeq(hits);
    moveAll(scratch, hits, memory);
}

int32_t FDGroupSeqEleandDataAssociation(MMemContext memory, ZFSeq* hits, ZFSeq* groups, FaceEngine* engine,
                                        TrackedFaces* tracked, ZFD_FACERES* result, ZFDProgressCallback progress,
                                        void* user) {
    Candidate pair;
    if (!FDGroupSeqElement(memory, hits, engine, &pair)) return 0;
    // 307 / 2048 is about 15 percent on each side: a width of 100 gets a margin of 14 and a size
    // of 128.
    const int32_t margin = (pair.width * 307) >> 11, size = pair.width + 2 * margin;
    coverFace(*engine->skin, pair.x - margin, pair.y - margin, size, size);
    pair.code = codeOfFace(rotationOfCode(pair.code), viewOfCode(pair.code));
    gvrt_zfSeqPush(groups, &pair, memory);
    DataAssociationandCallback(tracked, engine, groups, memory, result, progress, user);
    return 1;
}
