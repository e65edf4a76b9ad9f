#pragma once

#include "imagelib/exif/record.h"

namespace exif {

struct ThumbnailChange {
    enum Kind { Keep, Remove, Replace };
    Kind kind = Keep;
    ByteSpan jpeg = {};
};

// Appends a record as an EXIF segment. One that was read from a file keeps all that nobody changed. When it becomes too
// long, the thumbnail goes; 2 when that isn't enough.
[[nodiscard]] Result appendExif(const Record& record, ThumbnailChange thumbnail, Buffer& block);

// Bytes of any length that belong to the EXIF data, in segments of their own.
[[nodiscard]] Result appendStream(ByteSpan stream, Buffer& block);
// Recognises these segments in their order, and no other program's.
class StreamSegments {
public:
    static constexpr uint32_t kHeader = 17;  // with the marker
    bool isNext(const SegmentWalker& walker, const Segment& segment);
    // Whether another program's came by. Ours are not found behind them.
    bool hadForeign() const { return m_foreign; }

private:
    uint16_t m_index = 0;
    bool m_foreign = false;
};
// 3 when the file has none.
[[nodiscard]] Result readStream(SegmentWalker& walker, Buffer& stream);

}  // namespace exif
