#pragma once

#include "imagelib/jpeg/encoder/bit_writer.h"
#include "imagelib/jpeg/encoder/tables.h"

namespace jpeg {

struct BlockCodes {
    const HuffmanCodes* dc;
    const HuffmanCodes* ac;
};

// Whether the tables have a code for everything in the block. Only blocks from elsewhere need to be asked, and those
// that meet tables from elsewhere.
bool canEncode(const int16_t* block, const BlockCodes& codes, int16_t predictor);

// Writes one block in natural order, aligned to 16 bytes. Answers the zig-zag index behind the last coefficient that
// isn't 0; 0 when there is only DC.
int encodeBlock(BitWriter& writer, const int16_t* block, const BlockCodes& codes, int16_t& predictor);

}  // namespace jpeg
