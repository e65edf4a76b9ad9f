// Numbered streams of bytes in APP2 segments. A stream can reserve room for later: it is padded with segments of type
// 0.

#include "imagelib/exif/typed_streams.h"

#include "imagelib/exif/exif.h"
#include "platform/bytes.h"

namespace exif {

namespace {

// Cuts a stream of bytes into a run of APP2 segments and joins such segments to a stream again.
// Each piece stands behind a header with the stream's type, its reserved size and a running index.
// MeWriteExifApp2 and MeReadExifApp2 offer appendTypedStream and readTypedStream on plain memory.
// The header's layout is laid down in both writeHeader and readTypedHeader, so these two must
// change together.
constexpr uint32_t kHeader = 22;
// A segment's length has 16 bits and counts all but the two marker bytes: 65514 + 20 = 65534 still
// fits.
constexpr uint32_t kPiece = 65514;

void writeHeader(uint8_t* to, uint32_t payload, uint16_t type, uint32_t reserved, uint32_t index) {
    const uint8_t start[kHeader] = {0xFF, kApp2, 0, 0, 'F', 'P', 'X', 'R', 0, 0, 'Z', 'M'};
    std::memcpy(to, start, kHeader);
    storeBig16(to + 2, static_cast<uint16_t>(payload + kHeader - 2));
    storeLittle16(to + 14, type);
    storeLittle32(to + 16, reserved);
    storeLittle16(to + 20, static_cast<uint16_t>(index));
}

// Rounds up: no bytes need no piece, 65515 need two.
uint64_t piecesOf(uint64_t bytes) { return (bytes + kPiece - 1) / kPiece; }

}  // namespace

Result appendTypedStream(uint32_t type, ByteSpan data, uint32_t reserved, Buffer& block) {
    reserved = std::max(reserved, static_cast<uint32_t>(data.size()));
    const uint32_t padding = reserved - static_cast<uint32_t>(data.size());
    // 100000 bytes with 150000 reserved make two pieces of data and one of padding: 3 * 22 +
    // 150000 = 150066. The sum has 64 bits so that it can't wrap before the check, and the limit
    // keeps the index within its 16 bits.
    const uint64_t bytes = (piecesOf(data.size()) + piecesOf(padding)) * kHeader + reserved;
    if (bytes > 0x7FFFFFFF) return kBadArgument;
    const size_t before = block.size();
    // With FF everywhere, the padding needs nothing but headers. The pointer is taken afterwards,
    // as appending may move the block.
    if (!block.append(static_cast<size_t>(bytes), 0xFF)) return kNoMemory;
    uint8_t* to = block.data() + before;
    uint32_t index = 0;
    for (size_t done = 0; done < data.size(); ++index) {
        const auto piece = static_cast<uint32_t>(std::min<size_t>(data.size() - done, kPiece));
        writeHeader(to, piece, static_cast<uint16_t>(type), reserved, index);
        std::memcpy(to + kHeader, data.data() + done, piece);
        to += kHeader + piece;
        done += piece;
    }
    for (uint32_t done = 0; done < padding; ++index) {
        const uint32_t piece = std::min(padding - done, kPiece);
        writeHeader(to, piece, 0, reserved, index);
        to += kHeader + piece;
        done += piece;
    }
    return kOk;
}

bool readTypedHeader(const SegmentWalker& walker, const Segment& segment, TypedHeader& header) {
    uint8_t bytes[kHeader];
    // Cameras' own FPXR segments have other bytes where ZM is expected, and are turned down here.
    if (segment.marker != kApp2 || segment.size() < kHeader || walker.read(segment.start, bytes, kHeader) != kHeader ||
        std::memcmp(bytes + 4, "FPXR\0\0ZM", 8) != 0)
        return false;
    header = {loadLittle16(bytes + 14), loadLittle32(bytes + 16), segment.start + kHeader, segment.size() - kHeader};
    return true;
}

Result readTypedStream(SegmentWalker walker, uint32_t type, Buffer& data, uint32_t& reserved) {
    TypedHeader header;
    // Pieces count in the order they stand; their index isn't looked at. Padding is passed over
    // because its type is 0.
    for (Segment segment; walker.next(segment) && segment.marker != kQuantisation;) {
        if (!readTypedHeader(walker, segment, header) || header.type != type) continue;
        ZEL_TRY(readBytes(walker, header.at, header.size, data));
        reserved = header.reserved;
    }
    if (walker.result() != kOk) return walker.result();
    // A stream without data can't be told from a missing one, as appendTypedStream writes nothing
    // but padding for it.
    return data.empty() ? kUnsupported : kOk;
}

}  // namespace exif

using namespace exif;

Result MeWriteExifApp2(uint8_t* to, int32_t toSize, uint32_t type, const uint8_t* data, int32_t size,
                       int32_t reserved) {
    if (!to || toSize < 0 || size < 0 || (!data && size > 0)) return kBadArgument;
    Buffer block;
    const auto room = static_cast<uint32_t>(std::max(reserved, 0));
    const Result result = appendTypedStream(type, {data, static_cast<size_t>(size)}, room, block);
    if (result != kOk) return result;
    // The block is finished before its size is compared, so the target stays untouched when it is
    // too small.
    if (block.size() > static_cast<size_t>(toSize)) return kBadArgument;
    if (!block.empty()) std::memcpy(to, block.data(), block.size());
    return kOk;
}

Result MeReadExifApp2(const uint8_t* block, int32_t blockSize, uint32_t type, uint8_t** data, int32_t* size,
                      int32_t* reserved) {
    if (!data || !size || !reserved) return kBadArgument;
    *data = nullptr;
    *size = *reserved = 0;
    if (!block || blockSize < 4) return kUnsupported;
    const SegmentWalker walker(ByteSpan{block, static_cast<size_t>(blockSize)});
    Buffer stream;
    uint32_t room = 0;
    const Result result = readTypedStream(walker, type, stream, room);
    if (result != kOk) return result == kReadFailed ? kUnsupported : result;
    *size = static_cast<int32_t>(stream.size());
    *reserved = static_cast<int32_t>(room);
    *data = stream.release();
    return kOk;
}
