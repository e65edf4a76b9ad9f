#pragma once

#include "imagelib/jpeg/decoder/scan.h"

namespace jpeg {

// JPEG, G.1.2: what one scan of a progressive photo adds to a block. Data that stops leaves the rest as it is.
// False: the data is broken, and the rest of the scan makes no sense.
using ProgressiveReader = bool (*)(Scan& scan, BlockCoding& coding, int16_t* block);

ProgressiveReader progressiveReader(const Scan& scan);

}  // namespace jpeg
