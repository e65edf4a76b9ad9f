#pragma once

#include "imagelib/jpeg/dct/inverse.h"
#include "imagelib/jpeg/decoder/geometry.h"
#include "imagelib/jpeg/decoder/photo.h"
#include "imagelib/jpeg/index.h"

struct JpgDecoder {
    explicit JpgDecoder(const jpeg::Memory& owner) : memory(owner), photo(memory) {}

    jpeg::Memory memory;  // first, for it outlives the rest
    JpgDecParam param = {};
    jpeg::Stream stream;
    jpeg::Photo photo;

    JpgProgress progress = {};
    int scale = 0;  // the output is 1 / (1 << scale) of the picture
    bool keepsChroma = false;
    jpeg::DequantTable dequant[jpeg::kMaxComponents] = {};

    // The next MCU.
    int32_t column = 0, row = 0;
    int32_t linesDelivered = 0;
    bool ended = false;
    int32_t rowsWithData = INT32_MAX;  // below them nothing can come: the stream is too short

    uint8_t* planes[jpeg::kMaxComponents] = {};
    ptrdiff_t pitches[jpeg::kMaxComponents] = {};

    jpeg::McuIndex index;       // of a photo with one scan
    jpeg::McuIndex finerIndex;  // grows beside a complete one
    // An MCU row of a photo with several scans.
    jpeg::Array<int16_t> coefficients;
    jpeg::Array<uint64_t> detail;  // for each block, which AC coefficients are not zero
    bool rowIsEmpty = true;

    const jpeg::Frame& frame() const { return photo.frame; }
    // Of the component's columns and rows.
    int scaleAcross(int component) const { return scale - (sparesHalved(component) && frame().sampling <= kJpg422); }
    int scaleDown(int component) const { return scale - (sparesHalved(component) && frame().sampling == kJpg420); }
    // Of the only scan.
    jpeg::McuGrid grid() const { return {photo.scans->mcusPerRow, photo.scans->mcuRows, photo.scans->componentCount}; }

private:
    bool sparesHalved(int component) const { return keepsChroma && component > 0 && scale > 0; }
};

namespace jpeg {

// --- sequential.cpp: photos with one scan

// So many MCU rows from the current place on, into the planes.
JpgResult decodeRows(JpgDecoder& decoder, int32_t rows);
JpgResult readMcus(JpgDecoder& decoder, JpgMcuRequest& request);
// Goes through the whole photo without output.
JpgResult buildIndex(JpgDecoder& decoder);

// --- multiscan.cpp: the others

[[nodiscard]] bool prepareScans(JpgDecoder& decoder);
JpgResult decodeRowsOfScans(JpgDecoder& decoder, int32_t rows);
JpgResult readMcusOfScans(JpgDecoder& decoder, JpgMcuRequest& request);

}  // namespace jpeg
