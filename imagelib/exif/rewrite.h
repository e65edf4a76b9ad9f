#pragma once

#include <vector>

#include "imagelib/exif/segments.h"
#include "imagelib/exif/splice.h"

namespace exif {

// What stands in front of the picture.
struct Header {
    std::vector<Segment> segments;  // up to the first quantisation table
    uint32_t end = 2;
    // The index of a file with several pictures counts their places from itself. Nothing behind it may change the
    // distance, so new segments stand in front of it. Without one: the end.
    uint32_t pictureIndex = 2;
    FrameSize frame;

    // Where new segments go without EXIF data: behind JFIF's.
    uint32_t start() const;
};
// 3 when there is no picture.
[[nodiscard]] Result readHeader(SegmentWalker& file, Header& header);

enum class Fill : uint8_t {
    None,      // for a new file
    KeepSize,  // shorter segments leave fill, so that the picture stays where it is
};

// New segments in place of old ones, which are some of the header's.
struct Exchange {
    std::vector<Segment> gone;
    Buffer fresh;
    uint32_t insertAt = 0;
};
[[nodiscard]] Result plan(const SegmentWalker& file, const Header& header, Exchange exchange, Fill fill,
                          Splice& splice);

// Puts a block of segments into a file. It replaces what it carries: EXIF data together with their stream, the typed
// streams, and segments with the same marker and identifier. Everything else in the file stays, in its order.
[[nodiscard]] Result planSegments(SegmentWalker& file, ByteSpan block, Fill fill, Splice& splice);

// The size of the picture as EXIF data tell it.
void replaceImageSize(std::span<uint8_t> block, FrameSize size);

}  // namespace exif
