#pragma once

#include "imagelib/exif/buffer.h"
#include "platform/result.h"

// The segments of a JPEG file (ITU T.81, B.1.1). Everything that steps through a file or a block of segments does it
// with this walker.

namespace exif {

enum Marker : uint8_t {
    kStartOfImage = 0xD8,
    kEndOfImage = 0xD9,
    kStartOfScan = 0xDA,
    kQuantisation = 0xDB,
    kApp0 = 0xE0,
    kApp1 = 0xE1,
    kApp2 = 0xE2,
    kApp12 = 0xEC,
    kApp13 = 0xED,
    kApp14 = 0xEE,
    kApp15 = 0xEF,
    kComment = 0xFE,
};

struct Segment {
    uint8_t marker = 0;
    uint32_t start = 0;  // of its marker
    uint32_t end = 0;

    uint32_t size() const { return end - start; }
    uint32_t payload() const { return start + 4; }
    uint32_t payloadSize() const { return size() < 4 ? 0 : size() - 4; }
    // What may stand in front of the picture without being a part of it.
    bool isMetadata() const { return (marker >= kApp0 && marker <= kApp15) || marker == kComment; }
    bool isFrameHeader() const {
        return marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
    }
};

class SegmentWalker {
public:
    // A file. Begins with SOI, else begin() refuses.
    explicit SegmentWalker(MStreamHandle stream) : m_stream(stream), m_size(MStreamGetSize(stream)) {}
    // Segments alone, in memory.
    explicit SegmentWalker(ByteSpan block)
        : m_block(block), m_size(static_cast<uint32_t>(std::min<size_t>(block.size(), 0x7FFFFFFF))) {}

    // Steps over SOI. 3 when there is another beginning.
    Result begin();
    // The next segment; the header of a scan and EOI are the last. False at the end and in front of what can't be
    // followed: then result() tells why.
    bool next(Segment& segment);
    Result result() const { return m_result; }

    // Bytes of the file; fewer at its end.
    uint32_t read(uint32_t at, void* to, uint32_t bytes) const;
    // Whether the payload begins with these bytes.
    bool startsWith(const Segment& segment, ByteSpan bytes) const;
    uint32_t size() const { return m_size; }
    uint32_t position() const { return m_position; }

private:
    bool end(Result result) {
        m_result = result;
        m_done = true;
        return false;
    }

    MStreamHandle m_stream = nullptr;
    ByteSpan m_block;
    uint32_t m_size;
    uint32_t m_position = 0;
    Result m_result = kOk;
    bool m_done = false;
};

// A whole segment, or a part of it.
[[nodiscard]] Result readBytes(const SegmentWalker& walker, uint32_t at, uint32_t bytes, Buffer& to);

struct FrameSize {
    uint32_t width = 0, height = 0;
};

Result readFrameSize(const SegmentWalker& walker, const Segment& frameHeader, FrameSize& size);
// From the next frame header. 3 when a scan or the end comes first.
Result readFrameSize(SegmentWalker& walker, FrameSize& size);
Result readFrameSize(ByteSpan jpeg, FrameSize& size);

// "Exif" and two zero bytes.
inline constexpr uint32_t kExifSignature = 6;
bool isExif(const SegmentWalker& walker, const Segment& segment);
// The next EXIF segment in front of the picture; kNoExif without one.
Result findExif(SegmentWalker& walker, Segment& segment);

}  // namespace exif
