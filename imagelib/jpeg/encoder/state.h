#pragma once

#include "imagelib/jpeg/dct/forward.h"
#include "imagelib/jpeg/dct/inverse.h"
#include "imagelib/jpeg/decoder/geometry.h"
#include "imagelib/jpeg/encoder/block_coder.h"
#include "imagelib/jpeg/encoder/layout.h"
#include "imagelib/jpeg/encoder/strips.h"
#include "imagelib/jpeg/index.h"

namespace jpeg {

// A smaller copy of the picture as its readers will see it, made while it is encoded.
struct Preview {
    int scale = -1;  // 0 to 3 for 1/1 to 1/8; -1 for none
    PlaneView planes[kMaxComponents] = {};
    int32_t rows[kMaxComponents] = {};  // that earlier bands have written
    DequantTable dequant[4] = {};
};

}  // namespace jpeg

struct JpgEncState {
    explicit JpgEncState(const jpeg::Memory& owner) : memory(owner) {}

    jpeg::Memory memory;  // first, for it outlives the rest
    JpgEncCreateParam param = {};
    const jpeg::InputFormat* format = nullptr;

    int32_t width = 0, height = 0;
    bool growing = false;  // the height is what the bands add up to
    jpeg::Layout layout = {};
    int32_t mcusPerRow = 0, mcuRows = 0;

    // The photo that the coefficients come from.
    bool hasSource = false;
    jpeg::Frame source = {};

    int32_t quality = 0;
    uint32_t roundsCoefficients = 0;  // 0 or 1
    uint16_t quant[4][64] = {};
    jpeg::QuantScale quantScale[4] = {};
    jpeg::HuffmanSpec dc[4] = {}, ac[4] = {};
    jpeg::HuffmanCodes dcCodes[4] = {}, acCodes[4] = {};
    uint32_t restartInterval = 0;

    const void* userHeader = nullptr;
    uint32_t userHeaderSize = 0;
    JpgProgress progress = {};

    jpeg::BitWriter writer;
    bool headerWritten = false, finished = false;
    uint64_t heightPlace = 0;     // of the frame header's height, from the start of the file
    int32_t column = 0, row = 0;  // the next MCU
    bool bandWasPartial = false;
    int16_t predictors[jpeg::kMaxComponents] = {};
    uint32_t restartsToGo = 0;
    int nextRestart = 0;

    jpeg::McuIndex index;
    jpeg::Preview preview;
    jpeg::StripState strip;

    jpeg::McuGrid grid() const { return {mcusPerRow, mcuRows, layout.componentCount}; }
    jpeg::BlockCodes codesOf(int component) const {
        const jpeg::EncComponent& c = layout.components[component];
        return {&dcCodes[c.dcTable], &acCodes[c.acTable]};
    }
};

namespace jpeg {

inline constexpr int32_t kLargestSide = 65535;  // that a frame header can hold

// --- encoder.cpp

// For the picture's present size. The next MCU is the first one.
void measureMcus(JpgEncState& state);
void updateQuantScales(JpgEncState& state);
[[nodiscard]] bool updateCodes(JpgEncState& state);
// As it takes coefficients that are turned by a quarter, or not, on their way from the source photo.
JpgResult setTurned(JpgEncState& state, bool turned);

// --- markers.cpp

// Once; later calls do nothing.
void writeHeader(JpgEncState& state);
JpgResult finishFile(JpgEncState& state);
JpgResult patchSize(JpgEncState& state, int32_t width, int32_t height);
void writeRestart(JpgEncState& state);

// --- strips.cpp

// Starts anew; false when there is no memory.
[[nodiscard]] bool prepareStripState(JpgEncState& state);
// Behind the end of the file. `end` is where the entropy-coded data ends, in bits.
void writeStripState(JpgEncState& state, uint64_t end);
// After each block of the first MCU.
void keepForJoining(JpgEncState& state, const int16_t* block);

// --- mcus.cpp

JpgResult encodeBand(JpgEncState& state, uint8_t* const planes[3], const int32_t pitches[3], int32_t firstLine,
                     int32_t lines);
JpgResult writeMcus(JpgEncState& state, JpgEncWriteParam& run);
// A block that wasn't made here: its values may be too large for the file.
JpgResult encodeForeignBlock(JpgEncState& state, int component, const int16_t* block);

// --- preview.cpp

void setPreviewScale(JpgEncState& state, int scale);
JpgResult setPreviewPlanes(JpgEncState& state, const JpgPlaneSet& planes);
// Empties the block. `x` and `y` are its place in the band.
void previewBlock(JpgEncState& state, int component, int32_t x, int32_t y, int16_t* block, int last);
void endPreviewBand(JpgEncState& state, int32_t lines);

}  // namespace jpeg
