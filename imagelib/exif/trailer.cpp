// Data of any kind behind the picture, closed by 12 bytes that end the file.

#include <new>

#include "imagelib/exif/exif.h"
#include "imagelib/exif/splice.h"
#include "platform/bytes.h"

using namespace exif;

// Keeps one block of free data behind the JPEG picture. The block is the data, six head bytes, a
// big-endian length and FF EA, so it is found from the file's end: findTrailer checks the last 12
// bytes and works out the start. A record is created empty or read from a stream, changed through
// its two fields, made into a block and added to a file. Through all of this size must stay at or
// below data.size(), as MeMakeExtExifData takes that many bytes of data.
struct MeExtExifInfo {
    Buffer data;
    uint32_t size = 0;  // how much of the data counts
    // The last two bytes are the mark findTrailer looks for. A record read from a file takes over
    // all six as they were found.
    uint8_t head[6] = {1, 0, 0, 1, 'Z', 'M'};
};

namespace {

constexpr uint32_t kTrailer = 12;
constexpr uint32_t kEmptyLength = 10;  // the trailer without its last two bytes

struct Found {
    uint32_t start = 0, dataSize = 0;
    uint8_t head[6] = {};
};

// 0x1006 when the file ends with something else.
Result findTrailer(MStreamHandle stream, Found& found) {
    const uint32_t size = MStreamGetSize(stream);
    uint8_t trailer[kTrailer];
    if (size < kTrailer + 2) return kReadFailed;
    if (MStreamSeek(stream, kFromStart, static_cast<int32_t>(size - kTrailer)) != 0) return kSeekFailed;
    if (MStreamRead(stream, trailer, kTrailer) != kTrailer) return kReadFailed;
    const uint32_t length = loadBig32(trailer + 6);
    const bool ours = trailer[10] == 0xFF && trailer[11] == 0xEA && std::memcmp(trailer + 4, "ZM", 2) == 0;
    // Nor can it reach over the start of the picture.
    if (!ours || length < kEmptyLength || length > size - 4) return kReadFailed;
    // With 100 bytes of data the length is 110, so in a file of 1000 bytes the block starts at
    // 1000 - 2 - 110 = 888. The limits above keep both subtractions from wrapping.
    found.start = size - 2 - length;
    found.dataSize = length - kEmptyLength;
    std::memcpy(found.head, trailer, sizeof found.head);
    return kOk;
}

// Shorter blocks leave fill between the picture and themselves.
uint32_t behindPicture(MStreamHandle stream, uint32_t block) {
    // Goes back over FF bytes to the D9 that closes the picture. With FF D9 at 498 and fill from
    // 500 up to a block at 600, it stops at 499 and returns 500. If something else stands there or
    // a read fails, the block's own start is the answer.
    uint8_t byte = 0xFF;
    uint32_t at = block;
    while (at > 2 && byte == 0xFF)
        if (MStreamSeek(stream, kFromStart, static_cast<int32_t>(--at)) != 0 || MStreamRead(stream, &byte, 1) != 1)
            return block;
    const bool isEnd = byte == 0xD9 && MStreamSeek(stream, kFromStart, static_cast<int32_t>(at - 1)) == 0 &&
                       MStreamRead(stream, &byte, 1) == 1 && byte == 0xFF;
    return isEnd ? at + 1 : block;
}

Result setData(MeExtExifInfo* record, const void* data, int32_t size) {
    // The copy is made first, so the record keeps its old data when memory runs out. Null or a
    // size of 0 or less empties it.
    Buffer fresh;
    const bool gives = data && size > 0;
    if (gives && !fresh.assign({static_cast<const uint8_t*>(data), static_cast<size_t>(size)})) return kNoMemory;
    record->data = std::move(fresh);
    record->size = gives ? static_cast<uint32_t>(size) : 0;
    return kOk;
}

Result setSize(MeExtExifInfo* record, const void* data, int32_t size) {
    // Changes only how much counts, the data stay. Of 100 stored bytes 40 can be made to count and
    // later 100 again, but 101 is refused.
    uint32_t wanted = 0;
    if (data && size > 0) {
        if (size < 4) return kBadArgument;
        std::memcpy(&wanted, data, 4);
    }
    if (wanted > record->data.size()) return kBadArgument;
    record->size = wanted;
    return kOk;
}

}  // namespace

Result MeCreateExtExifInfo(MeExtExifInfo** record) {
    if (!record) return kBadArgument;
    *record = new (std::nothrow) MeExtExifInfo;
    return *record ? kOk : kNoMemory;
}

void MeFreeExtExifInfo(MeExtExifInfo* record) { delete record; }

Result MeGetExtExifInfo(MStreamHandle stream, MeExtExifInfo** record) {
    if (record) *record = nullptr;
    if (!stream || !record) return kBadArgument;
    Found found;
    ZEL_TRY(findTrailer(stream, found));
    MeExtExifInfo* fresh = nullptr;
    ZEL_TRY(MeCreateExtExifInfo(&fresh));
    std::memcpy(fresh->head, found.head, sizeof found.head);
    fresh->size = found.dataSize;
    // From here on a failure has to free the record, hence one result carried through instead of
    // early returns.
    Result result = fresh->data.resize(found.dataSize) ? kOk : kNoMemory;
    if (result == kOk && MStreamSeek(stream, kFromStart, static_cast<int32_t>(found.start)) != 0) result = kSeekFailed;
    if (result == kOk && MStreamRead(stream, fresh->data.data(), found.dataSize) != found.dataSize)
        result = kReadFailed;
    if (result == kOk)
        *record = fresh;
    else
        MeFreeExtExifInfo(fresh);
    return result;
}

Result MeSetExtExifFieldData(MeExtExifInfo* record, uint32_t field, const void* data, int32_t size) {
    if (!record) return kBadArgument;
    if (field == EXIF_FIELD_EXT_EXIF) return setData(record, data, size);
    if (field == EXIF_FIELD_EXT_EXIF_SIZE) return setSize(record, data, size);
    return kOk;
}

Result MeGetExtExifFieldData(const MeExtExifInfo* record, uint32_t field, void* buffer, int32_t* size) {
    if (!record || !size) return kBadArgument;
    const auto length = static_cast<int32_t>(record->size);
    const int32_t wanted = field == EXIF_FIELD_EXT_EXIF ? length : field == EXIF_FIELD_EXT_EXIF_SIZE ? 4 : -1;
    // Other fields succeed too, with *size left as it was.
    if (wanted < 0) return kOk;
    if (!buffer) {
        *size = wanted;
        return kOk;
    }
    if (*size < wanted) return kBadArgument;
    const void* const from = field == EXIF_FIELD_EXT_EXIF ? record->data.data() : static_cast<const void*>(&length);
    // memcpy must not get a null pointer, even for no bytes.
    if (wanted > 0) std::memcpy(buffer, from, static_cast<size_t>(wanted));
    return kOk;
}

Result MeMakeExtExifData(const MeExtExifInfo* record, uint8_t** block, int32_t* size) {
    if (!record || !block || !size) return kBadArgument;
    *block = nullptr;
    *size = 0;
    uint8_t rest[6] = {0, 0, 0, 0, 0xFF, 0xEA};
    // For 100 bytes of data this stores 110, and the whole block comes to 112.
    storeBig32(rest, record->size + kEmptyLength);
    Buffer made;
    if (!made.append(ByteSpan(record->data).first(record->size)) || !made.append(record->head) || !made.append(rest))
        return kNoMemory;
    *size = static_cast<int32_t>(made.size());
    *block = made.release();
    return kOk;
}

Result MeAddExtExifToJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size) {
    if (!stream || !block || size <= 0) return kBadArgument;
    const KeepPosition position(stream);
    const uint32_t fileSize = MStreamGetSize(stream);
    const auto blockSize = static_cast<uint32_t>(size);
    Splice splice;
    Found old;
    if (findTrailer(stream, old) == kOk) {
        // Fill counts as part of what is replaced. Where a block of 62 bytes took the place of one
        // of 112, the 50 bytes of fill can be used again by a later one.
        splice.at = behindPicture(stream, old.start);
        splice.removed = fileSize - splice.at;
        // The block must end the file.
        if (splice.removed > blockSize && !splice.bytes.append(splice.removed - blockSize, 0xFF)) return kNoMemory;
    } else {
        uint8_t end[2];
        if (fileSize < 4 || MStreamSeek(stream, kFromStart, static_cast<int32_t>(fileSize - 2)) != 0)
            return kReadFailed;
        if (MStreamRead(stream, end, 2) != 2 || end[0] != 0xFF || end[1] != 0xD9) return kReadFailed;
        splice.at = fileSize;
    }
    if (!splice.bytes.append({block, blockSize})) return kNoMemory;
    return apply(splice, stream);
}
