/*
 * Lays trained cascades out as byte tables and puts such a table on disk. A small byte buffer
 * takes the numbers lowest byte first, and both layouts start with the same header and then go
 * through the cascade stage by stage. Within a stage the features are sorted into groups whose
 * sizes are written ahead of them, so the order of the sort and of the writes is the format
 * itself. A mirror table leaves out what its base table already holds.
 */
#include "tools/faces/writing.h"

#include <algorithm>
#include <cstdio>
#include <fstream>

namespace training {

namespace {

class Bytes {
public:
    // Low half first, and low byte first within it: 0x11223344 goes out as 44 33 22 11. Negative
    // numbers cast to unsigned go out in two's complement.
    void word(uint32_t value) {
        half(value);
        half(value >> 16);
    }
    void half(uint32_t value) {
        byte(value);
        byte(value >> 8);
    }
    void byte(uint32_t value) { m_bytes.push_back(static_cast<uint8_t>(value)); }
    void box(facedetect::Box box) {
        for (const uint8_t number : {box.x, box.y, box.width, box.height}) byte(number);
    }
    void votes(const facedetect::Votes& votes) {
        for (const int16_t vote : votes.of) half(static_cast<uint32_t>(vote));
    }
    void header(size_t stages) {
        for (const size_t value : {size_t{1}, stages, size_t{facedetect::kWindow}, size_t{facedetect::kWindow}})
            word(static_cast<uint32_t>(value));
    }
    // Moves the buffer out, so it comes last.
    std::vector<uint8_t> taken() { return std::move(m_bytes); }

private:
    std::vector<uint8_t> m_bytes;
};

// The value of some features changes its sign in a mirror. Then the range and the votes run the other way.
Weak<FullFeature> mirrored(const Weak<FullFeature>& weak) {
    Weak<FullFeature> other = weak;
    // Assigns only the detector's part of the feature; what the trainer's type adds to it stays as
    // copied.
    static_cast<facedetect::FullFeature&>(other.feature) = facedetect::mirrored(weak.feature);
    if (!facedetect::turnsSignInMirror(weak.feature.kind)) return other;
    // The middle of bin 0 of the one is the middle of the last bin of the other.
    const double width = double(1 << 21) * (1 << 14) / weak.bins.scale;
    // A mirrored value is the negated one, so the new first middle has to be -lastMiddle, and 8192
    // - (8192 + lastMiddle) is just that. With a scale of 1 << 20 a bin is 32768 wide. The scale
    // must not be 0 here.
    const double firstMiddle = 8192.0 - weak.bins.offset, lastMiddle = firstMiddle + width * (facedetect::kBins - 1);
    other.bins.offset = 8192 + static_cast<int32_t>(lastMiddle);
    std::reverse(other.votes.of, other.votes.of + facedetect::kBins);
    return other;
}

// A stage of one feature whose votes are all zero, so its sum stays above the threshold of -1
// whatever the picture.
Stage<SparseFeature> filler() {
    Weak<SparseFeature> weak = {};
    weak.feature.at[1].x = 1;
    weak.bins = {8192, 1};
    return {{weak}, -1};
}

}  // namespace

std::vector<uint8_t> tableOf(const Cascade<SparseFeature>& cascade, Side side, int fillers) {
    Cascade<SparseFeature> stages = cascade;
    // Goes before the header, which has to count the fillers too. `fillers` must not be negative.
    stages.insert(stages.end(), fillers, filler());
    Bytes bytes;
    bytes.header(stages.size());
    for (auto& stage : stages) {
        // Sizes 4, 2, 2 become 2, 2, 4 with the counts 2, 1, 0, 0. Both sides sort by the same
        // key, and stably, so the n-th feature of the mirror table is the n-th of the base table.
        std::stable_sort(stage.features.begin(), stage.features.end(),
                         [](const auto& a, const auto& b) { return a.feature.granules < b.feature.granules; });
        bytes.word(static_cast<uint32_t>(stage.features.size()));
        bytes.word(static_cast<uint32_t>(stage.threshold));
        for (int granules = 2; granules <= 8; granules += 2)
            bytes.word(
                static_cast<uint32_t>(std::count_if(stage.features.begin(), stage.features.end(),
                                                    [&](auto& weak) { return weak.feature.granules == granules; })));
        for (const auto& weak : stage.features)
            for (int i = 0; i < weak.feature.granules; ++i)
                bytes.half(facedetect::codeOf(side == Side::kMirror ? facedetect::mirrored(weak.feature.at[i])
                                                                    : weak.feature.at[i]));
        // Bins and votes are the same for both sides, so the mirror's stage ends with its
        // positions.
        if (side == Side::kMirror) continue;
        for (const auto& weak : stage.features) {
            bytes.word(static_cast<uint32_t>(weak.bins.offset));
            bytes.word(static_cast<uint32_t>(weak.bins.scale));
        }
        for (const auto& weak : stage.features) bytes.votes(weak.votes);
    }
    return bytes.taken();
}

std::vector<uint8_t> tableOf(const Cascade<FullFeature>& cascade, Side side) {
    Bytes bytes;
    bytes.header(cascade.size());
    for (const auto& stage : cascade) {
        std::vector<Weak<FullFeature>> features = stage.features;
        if (side == Side::kMirror)
            for (auto& weak : features) weak = mirrored(weak);
        // Sorted after mirroring, so that the groups go by the kinds that are written.
        std::stable_sort(features.begin(), features.end(),
                         [](const auto& a, const auto& b) { return a.feature.kind < b.feature.kind; });
        bytes.word(static_cast<uint32_t>(features.size()));
        for (int kind = 1; kind <= facedetect::kKinds; ++kind)
            bytes.word(static_cast<uint32_t>(std::count_if(features.begin(), features.end(),
                                                           [kind](auto& weak) { return weak.feature.kind == kind; })));
        bytes.word(static_cast<uint32_t>(stage.threshold));
        for (const auto& weak : features) {
            bytes.box(weak.feature.whole);
            bytes.box(weak.feature.part);
            // Makes these records 20 bytes long instead of 16; the counts by kind tell a reader
            // where they are.
            if (weak.feature.kind == facedetect::kCheckerboard)
                bytes.box({weak.feature.centreX, weak.feature.centreY, 0, 0});
            // The middle of bin 0, not the offset itself as in the sparse table: an offset of 8292
            // is written as -100.
            bytes.word(static_cast<uint32_t>(8192 - weak.bins.offset));
            bytes.word(static_cast<uint32_t>(weak.bins.scale));
        }
        // Votes that a mirror reverses come first, in both tables. The others follow in the base
        // table only.
        for (const bool own : {true, false})
            for (const auto& weak : features)
                if (facedetect::turnsSignInMirror(weak.feature.kind) == own && (own || side == Side::kBase))
                    bytes.votes(weak.votes);
    }
    return bytes.taken();
}

bool writeTable(const std::string& path, const std::vector<uint8_t>& table) {
    const std::string beside = path + ".new";
    std::ofstream file(beside, std::ios::binary);
    file.write(reinterpret_cast<const char*>(table.data()), static_cast<std::streamsize>(table.size()));
    // Closing flushes, so a full disk shows in `file` before the rename. After any failure the old
    // table stays in place.
    file.close();
    return file && !std::rename(beside.c_str(), path.c_str());
}

}  // namespace training
