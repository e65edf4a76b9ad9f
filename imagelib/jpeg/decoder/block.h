#pragma once

#include "imagelib/jpeg/decoder/entropy.h"
#include "imagelib/jpeg/decoder/huffman.h"

namespace jpeg {

// What the blocks of one component share within a scan.
struct BlockCoding {
    const HuffmanTable* dc;
    const HuffmanTable* ac;
    int16_t predictor;
};

// JPEG, F.2.2: the next block of a sequential scan, into an all-zero block in natural order. Coefficients behind `keep`
// (a zig-zag index) are passed over. Answers the index of the last one kept. When the data stops within the block, the
// rest of it stays zero and data.stopped() says so.
int readBlock(EntropyData& data, BlockCoding& coding, int16_t* block, int keep);
// The same when nobody wants the coefficients.
void skipBlock(EntropyData& data, BlockCoding& coding);

}  // namespace jpeg
