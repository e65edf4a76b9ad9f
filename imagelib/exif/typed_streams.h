#pragma once

#include "imagelib/exif/segments.h"

namespace exif {

inline constexpr uint32_t kStreamTypes = 10;  // 1 to 10

struct TypedHeader {
    uint16_t type = 0;
    uint32_t reserved = 0;
    uint32_t at = 0, size = 0;  // of what the segment carries
};

bool readTypedHeader(const SegmentWalker& walker, const Segment& segment, TypedHeader& header);
// From where the walker stands. 3 when there is no such stream.
[[nodiscard]] Result readTypedStream(SegmentWalker walker, uint32_t type, Buffer& data, uint32_t& reserved);
[[nodiscard]] Result appendTypedStream(uint32_t type, ByteSpan data, uint32_t reserved, Buffer& block);

}  // namespace exif
