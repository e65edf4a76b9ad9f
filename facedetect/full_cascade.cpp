/*
 * Turns a table of 32-bit words into a cascade whose features can be looked up directly in an
 * image. Loading goes over the table twice, first to measure and then to fill one store with bins,
 * features and room for records. gvrt_zfInitialCascade then computes the records for each rotation
 * and scale, and has to run before they are used and again when the pitch changes. Votes are not
 * copied: the stages point into the table, and those of a mirrored cascade also into its base's
 * table, so the tables must outlive the cascades.
 */
#include "facedetect/full_cascade.h"

#include <cstring>
#include <new>

using namespace facedetect;

namespace {

// A box is one word of the table. The pointer is taken by reference, so each call moves the caller
// on to the next word.
Box readBox(const uint32_t*& table) {
    Box box;
    std::memcpy(&box, table++, sizeof box);
    return box;
}

FullFeature readFeature(const uint32_t*& table, int kind) {
    // Braces evaluate from left to right, so the first word surely becomes the first rectangle. In
    // the arguments of a function call the order would be open.
    FullFeature feature = {static_cast<FeatureKind>(kind), readBox(table), readBox(table), 0, 0};
    if (kind == kCheckerboard) {
        const Box centre = readBox(table);
        feature.centreX = centre.x;
        feature.centreY = centre.y;
    }
    return feature;
}

// Counts the features whose kind changes sign in the mirror, or with own false the others. A
// mirrored cascade has votes of its own for the former and shares the latter with its base.
size_t votesOf(const uint32_t* counts, bool own) {
    size_t votes = 0;
    for (int kind = 1; kind <= kKinds; ++kind) votes += turnsSignInMirror(kind) == own ? counts[kind] : 0;
    return votes;
}

struct Sizes {
    size_t features = 0, records = 0;
};

// How much room the stages need, and how long one of them is in the table.
size_t measureStage(const uint32_t* stage, bool isMirror, Sizes& sizes) {
    const uint32_t* counts = stage;  // [kind]; [0] is their sum
    sizes.features += counts[0];
    for (int kind = 1; kind <= kKinds; ++kind) sizes.records += size_t{counts[kind]} * recordLength(kind);
    // A mirror's table leaves out the shared votes, so it is shorter than its base's.
    const size_t votes = isMirror ? votesOf(counts, true) : counts[0];
    // Four words for each feature are two boxes and two for the bins; a checkerboard has a fifth,
    // its centre. Ten features with two checkerboards take 42 words besides the head and the
    // votes.
    return kFullStageWords + size_t{4} * counts[0] + counts[kCheckerboard] + votes * sizeof(Votes) / 4;
}

// Hands out parts of one block, largest alignment first.
class Store {
public:
    explicit Store(void* block) : m_next(static_cast<uint8_t*>(block)) {}
    template <class Thing>
    Thing* take(size_t count) {
        // Neither alignment nor the end of the block is checked here, so the calls have to keep to
        // the order and the amounts that the block was allocated for.
        auto* things = reinterpret_cast<Thing*>(m_next);
        m_next += count * sizeof(Thing);
        return things;
    }

private:
    uint8_t* m_next;
};

// Packs a feature into one word, five bits for each number, from the lowest: x, x2, y, y2, width,
// height. Each must therefore be below 32. With x = 3, x2 = 6 and y = 4 the low bits are 3 + 6 *
// 32 + 4 * 1024 = 4291.
uint32_t packed(const PlacedFeature& at, const Turn& turn, int kind) {
    const auto corner = [&turn](int x, int y) {
        // The turned point is an offset into the image, which the pitch splits again: with a pitch
        // of 100, 403 is x = 3, y = 4.
        const int at = turn.point(x, y);
        return std::pair<uint32_t, uint32_t>{at % turn.pitch, at / turn.pitch};
    };
    const auto [x, y] = corner(at.x, at.y);
    const auto [x2, y2] = hasSecondRectangle(kind) ? corner(at.x2, at.y2) : std::pair<uint32_t, uint32_t>{};
    return x | x2 << 5 | y << 10 | y2 << 15 | static_cast<uint32_t>(at.width) << 20 |
           static_cast<uint32_t>(at.height) << 25;
}

}  // namespace

// base is null for a cascade with all votes in its own table. For a mirror it is the loaded
// original, with at least as many stages, and is read only during this call. Returns null when
// memory runs out, with nothing left allocated.
ZFFullCascade* gvrt_LoadLUTHidCascade(MMemContext memory, const ZFFullCascade* base, const uint32_t* table,
                                      int32_t scaleCount) {
    const auto stageCount = static_cast<int32_t>(table[1]);
    // The stages follow the cascade in the same block, so they are freed with it.
    auto* block = static_cast<uint8_t*>(gvrt_zfAlloc(sizeof(ZFFullCascade) + stageCount * sizeof(FullStage), memory));
    if (!block) return nullptr;
    auto* cascade = new (block) ZFFullCascade{};
    readHeader(*cascade, table, scaleCount);
    cascade->stages = reinterpret_cast<FullStage*>(block + sizeof(ZFFullCascade));

    Sizes sizes;
    const uint32_t* stage = table + kTableHeaderWords;
    for (int32_t i = 0; i < stageCount; ++i) stage += measureStage(stage, base, sizes);
    cascade->tableEnd = stage;
    // Records exist for four rotations at each scale, packed features for four rotations at one
    // scale.
    const size_t recordWords = sizes.records * 4 * kScales, packedWords = sizes.features * 4;
    cascade->store = gvrt_zfAlloc(
        sizes.features * (sizeof(Bins) + sizeof(FullFeature)) + (recordWords + packedWords) * sizeof(int32_t), memory);
    if (!cascade->store) {
        gvrt_zfFree(&cascade, memory);
        return nullptr;
    }

    Store store(cascade->store);
    auto* bins = store.take<Bins>(sizes.features);
    auto* records = store.take<int32_t>(recordWords);
    auto* packedStore = store.take<uint32_t>(packedWords);
    auto* features = store.take<FullFeature>(sizes.features);
    stage = table + kTableHeaderWords;
    for (int32_t i = 0; i < stageCount; ++i) {
        auto* loaded = new (&cascade->stages[i]) FullStage{};
        loaded->featureCount = static_cast<int32_t>(stage[0]);
        int32_t recordsOfStage = 0;
        for (int kind = 1; kind <= kKinds; ++kind) {
            loaded->kindCounts[kind] = static_cast<int32_t>(stage[kind]);
            recordsOfStage += loaded->kindCounts[kind] * recordLength(kind);
        }
        loaded->threshold = static_cast<int32_t>(stage[kKinds + 1]);
        loaded->features = features;
        loaded->bins = bins;
        for (int rotation = 0; rotation < 4; ++rotation) {
            // Cuts the records into equal slices, by rotation and then by scale. They are empty
            // until gvrt_zfInitialCascade fills them.
            for (const int32_t*& place : loaded->records[rotation]) {
                place = records;
                records += recordsOfStage;
            }
            loaded->packed[rotation] = packedStore;
            packedStore += loaded->featureCount;
        }
        const uint32_t* at = stage + kFullStageWords;
        for (int kind = 1; kind <= kKinds; ++kind)
            for (int32_t feature = 0; feature < loaded->kindCounts[kind]; ++feature) {
                *features++ = readFeature(at, kind);
                // The difference is taken without sign and wraps, and the cast makes it negative
                // again: 10000 in the table becomes -1808.
                bins->offset = static_cast<int32_t>(8192 - at[0]);
                bins->scale = static_cast<int32_t>(at[1]);
                ++bins;
                at += 2;
            }
        loaded->ownVotes = reinterpret_cast<const Votes*>(at);
        // In the table the own votes come first and the shared ones right behind them.
        loaded->sharedVotes = base ? base->stages[i].sharedVotes : loaded->ownVotes + votesOf(stage, true);
        Sizes ignored;
        stage += measureStage(stage, base, ignored);
    }
    return cascade;
}

void gvrt_zfInitialCascade(ZFFullCascade* cascade, ZFImage* sum, ZFImage* squares, ZFImage* shortSum) {
    bindImages(*cascade, sum, squares, shortSum);
    const int pitch = pitchOf<int32_t>(cascade->sum);
    for (int32_t i = 0; i < cascade->stageCount; ++i) {
        const FullStage& stage = cascade->stages[i];
        for (int rotation = 0; rotation < 4; ++rotation)
            for (int index = 0; index < kScales; ++index) {
                const WindowScale scale = windowScaleAt(index);
                const Turn turn = {rotation + 1, scale.window, pitch};
                // The pointers are const for those who search; the memory is the cascade's own
                // store, so it can be written here.
                auto* record = const_cast<int32_t*>(stage.records[rotation][index]);
                for (int32_t f = 0; f < stage.featureCount; ++f) {
                    const FullFeature& feature = stage.features[f];
                    const PlacedFeature at = place(feature, scale);
                    // writeRecord returns how many words it wrote. Over a stage they must add up
                    // to the lengths measured when loading, or the next slice is overwritten.
                    record += writeRecord(feature.kind, at, turn, record);
                    if (index == kScales - 1)
                        const_cast<uint32_t*>(stage.packed[rotation])[f] = packed(at, turn, feature.kind);
                }
            }
    }
}

void ReleaseCascade(ZFFullCascade** cascade, MMemContext memory) {
    if (!cascade || !*cascade) return;
    // The store goes first, as its address is in the cascade's block. The tables with the votes
    // are left alone.
    gvrt_zfFree(&(*cascade)->store, memory);
    gvrt_zfFree(cascade, memory);
}
