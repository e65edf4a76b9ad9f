#include "facedetect/sparse_cascade.h"

#include <new>

using namespace facedetect;

namespace {

int32_t granulesOf(const uint32_t* sizeCounts) {
    int32_t granules = 0;
    for (int size = 0; size < kGranuleSizes; ++size)
        granules += static_cast<int32_t>(sizeCounts[size]) * 2 * (size + 1);
    return granules;
}

int32_t offsetOf(const ZFSparseCascade& cascade, Granule granule, int rotation) {
    // The upper left pixel of the turned square.
    const int x = granule.x, y = granule.y, farX = kWindow - x - granule.size(), farY = kWindow - y - granule.size();
    const int column = rotation == 1 ? x : rotation == 2 ? y : rotation == 3 ? farY : farX;
    const int row = rotation == 1 ? y : rotation == 2 ? farX : rotation == 3 ? x : farY;
    return granule.level * cascade.granulePlane + row * cascade.granulePitch + column;
}

}  // namespace

ZFSparseCascade* gvrt_LoadLUTHidSparseCascade(MMemContext memory, const ZFSparseCascade* base, const uint32_t* table,
                                              int32_t scaleCount) {
    const auto stageCount = static_cast<int32_t>(table[1]);
    auto* block =
        static_cast<uint8_t*>(gvrt_zfAlloc(sizeof(ZFSparseCascade) + stageCount * sizeof(SparseStage), memory));
    if (!block) return nullptr;
    auto* cascade = new (block) ZFSparseCascade{};
    cascade->memory = memory;
    readHeader(*cascade, table, scaleCount);
    cascade->stages = reinterpret_cast<SparseStage*>(block + sizeof(ZFSparseCascade));

    int32_t granules = 0;
    const uint32_t* at = table + kTableHeaderWords;
    for (int32_t i = 0; i < stageCount; ++i) {
        auto* stage = new (&cascade->stages[i]) SparseStage{};
        stage->featureCount = static_cast<int32_t>(at[0]);
        stage->threshold = static_cast<int32_t>(at[1]);
        for (int size = 0; size < kGranuleSizes; ++size) stage->sizeCounts[size] = static_cast<int32_t>(at[2 + size]);
        stage->granuleCount = granulesOf(at + 2);
        granules += stage->granuleCount;
        at += kSparseStageWords;
        stage->codes = reinterpret_cast<const uint16_t*>(at);
        at += stage->granuleCount / 2;
        if (base) {
            stage->bins = base->stages[i].bins;
            stage->votes = base->stages[i].votes;
        } else {
            stage->bins = reinterpret_cast<const Bins*>(at);
            at += stage->featureCount * sizeof(Bins) / 4;
            stage->votes = reinterpret_cast<const Votes*>(at);
            at += stage->featureCount * sizeof(Votes) / 4;
        }
    }
    cascade->tableEnd = at;

    cascade->offsetStore = static_cast<int32_t*>(gvrt_zfAlloc(size_t{4} * granules * sizeof(int32_t), memory));
    if (!cascade->offsetStore) {
        gvrt_zfFree(&cascade, memory);
        return nullptr;
    }
    int32_t* offsets = cascade->offsetStore;
    for (int32_t i = 0; i < stageCount; ++i)
        for (int32_t*& place : cascade->stages[i].offsets) {
            place = offsets;
            offsets += cascade->stages[i].granuleCount;
        }
    return cascade;
}

void zfInitialSparseCascade_32shift(ZFSparseCascade* cascade, ZFImage* sum, ZFImage* squares, ZFImage* shortSum,
                                    const ZFImage* const granules[kGranuleLevels]) {
    bindImages(*cascade, sum, squares, shortSum);
    cascade->granules = granules[0]->data;
    cascade->granulePitch = granules[0]->pitch;
    cascade->granulePlane = granules[0]->pitch * granules[0]->height;
    for (int32_t i = 0; i < cascade->stageCount; ++i) {
        const SparseStage& stage = cascade->stages[i];
        for (int rotation = 0; rotation < 4; ++rotation)
            for (int32_t granule = 0; granule < stage.granuleCount; ++granule)
                stage.offsets[rotation][granule] = offsetOf(*cascade, granuleOf(stage.codes[granule]), rotation + 1);
    }
}

void ReleaseSparseCascade(ZFSparseCascade** cascade, MMemContext memory) {
    if (!cascade || !*cascade) return;
    gvrt_zfFree(&(*cascade)->offsetStore, memory);
    gvrt_zfFree(&(*cascade)->packedStore, memory);
    gvrt_zfFree(cascade, memory);
}
