#pragma once

#include "imagelib/jpeg/decoder/scan.h"

namespace jpeg {

// A block that is still being put together. `detail` has a bit for each AC coefficient that is not zero, by zig-zag
// index: later scans refine those.
struct GrowingBlock {
    int16_t* coefficients;
    uint64_t& detail;
};

// JPEG, G.1.2: what one scan of a progressive photo adds to a block. Data that stops leaves the rest as it is.
// False: the data is broken, and the rest of the scan makes no sense.
using ProgressiveReader = bool (*)(Scan& scan, BlockCoding& coding, GrowingBlock block);

ProgressiveReader progressiveReader(const Scan& scan);

}  // namespace jpeg
