/*
 * Steps through JPEG segments in a file or in memory, with the same code for both because bytes
 * are fetched by offset through read(). A file is started with begin(), which checks SOI; a bare
 * block is walked with next() from offset 0. After next() has returned false, result() tells a
 * regular end from a failure, and the searches below pass that on.
 */
#include "imagelib/exif/segments.h"

#include "imagelib/exif/exif.h"
#include "platform/bytes.h"

namespace exif {

namespace {

// Some programs leave a few bytes between segments, and decoders pass over them. A file with more than this has lost
// its structure; searching on would read through the picture.
constexpr uint32_t kMostStrayBytes = 4096;

// These markers have no length field: they are two bytes long.
bool standsAlone(uint8_t marker) { return marker == 0x01 || (marker >= 0xD0 && marker <= kEndOfImage); }

}  // namespace

// Cuts the request at the end, and a failed seek gives 0, so callers compare the count. On a file
// this moves the stream's position.
uint32_t SegmentWalker::read(uint32_t at, void* to, uint32_t bytes) const {
    if (at >= m_size) return 0;
    bytes = std::min(bytes, m_size - at);
    if (m_stream)
        return MStreamSeek(m_stream, kFromStart, static_cast<int32_t>(at)) == 0 ? MStreamRead(m_stream, to, bytes) : 0;
    std::memcpy(to, m_block.data() + at, bytes);
    return bytes;
}

// More than 64 bytes to compare gives false.
bool SegmentWalker::startsWith(const Segment& segment, ByteSpan bytes) const {
    uint8_t start[64];
    if (bytes.size() > sizeof start || bytes.size() > segment.payloadSize()) return false;
    const auto size = static_cast<uint32_t>(bytes.size());
    return read(segment.payload(), start, size) == size && std::memcmp(start, bytes.data(), size) == 0;
}

Result SegmentWalker::begin() {
    uint8_t start[2];
    if (m_stream && MStreamSeek(m_stream, kFromStart, 0) != 0) return kSeekFailed;
    if (read(0, start, 2) != 2) return kReadFailed;
    m_position = 2;
    // The state is reset even if SOI is missing, and that refusal is returned without being kept
    // in result().
    m_result = kOk;
    m_done = false;
    return start[0] == 0xFF && start[1] == kStartOfImage ? kOk : kUnsupported;
}

bool SegmentWalker::next(Segment& segment) {
    if (m_done) return false;
    // Any number of 0xFF may stand in front of a marker.
    uint8_t head[4];
    uint32_t strayBytes = 0;
    for (;;) {
        const uint32_t got = read(m_position, head, 4);
        // A block may simply end. A file has to come to a scan or EOI first, so running out of
        // bytes there is an error.
        if (got == 0 && !m_stream) return end(kOk);
        if (got < 2) return end(kReadFailed);
        if (head[0] == 0xFF && head[1] != 0xFF && head[1] != 0) {
            if (got < 4 && !standsAlone(head[1])) return end(kReadFailed);
            break;
        }
        // Fill of 0xFF is not counted as stray.
        if (head[0] != 0xFF && ++strayBytes > kMostStrayBytes) return end(kReadFailed);
        ++m_position;
    }
    segment.marker = head[1];
    segment.start = m_position;
    // The length field counts itself but not the marker: a length of 16 makes 18 bytes. Below 2 it
    // couldn't even hold itself, hence the 4 in the next check.
    const uint32_t size = standsAlone(head[1]) ? 2 : 2u + loadBig16(head + 2);
    if (!standsAlone(head[1]) && (size < 4 || size > m_size - m_position)) return end(kReadFailed);
    segment.end = m_position += size;
    // Behind a scan's header comes compressed data, which can't be followed by lengths.
    m_done = segment.marker == kStartOfScan || segment.marker == kEndOfImage;
    return true;
}

// Appends to the buffer, which stays lengthened when the read fails.
Result readBytes(const SegmentWalker& walker, uint32_t at, uint32_t bytes, Buffer& to) {
    const size_t before = to.size();
    if (!to.resize(before + bytes)) return kNoMemory;
    return walker.read(at, to.data() + before, bytes) == bytes ? kOk : kReadFailed;
}

Result readFrameSize(const SegmentWalker& walker, const Segment& header, FrameSize& size) {
    uint8_t frame[5];  // precision, height, width
    if (header.payloadSize() < 5 || walker.read(header.payload(), frame, 5) != 5) return kReadFailed;
    // The frame has the height in front of the width.
    size = {loadBig16(frame + 3), loadBig16(frame + 1)};
    return kOk;
}

Result readFrameSize(SegmentWalker& walker, FrameSize& size) {
    Segment segment;
    while (walker.next(segment))
        if (segment.isFrameHeader()) return readFrameSize(walker, segment, size);
    return walker.result() != kOk ? walker.result() : kUnsupported;
}

Result readFrameSize(ByteSpan jpeg, FrameSize& size) {
    SegmentWalker walker(jpeg);
    const Result result = walker.begin();
    return result == kOk ? readFrameSize(walker, size) : result;
}

bool isExif(const SegmentWalker& walker, const Segment& segment) {
    return segment.marker == kApp1 && walker.startsWith(segment, bytesOf("Exif\0\0", kExifSignature));
}

// Moves the walker, so a second call searches on behind the segment found.
Result findExif(SegmentWalker& walker, Segment& segment) {
    while (walker.next(segment) && segment.marker != kQuantisation && segment.marker != kStartOfScan)
        if (isExif(walker, segment)) return kOk;
    return walker.result() != kOk ? walker.result() : kNoExif;
}

}  // namespace exif
