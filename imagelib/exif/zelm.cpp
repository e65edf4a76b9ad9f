/*
 * Packs two byte fields into a block that begins with "ZELM", unpacks such a block, and keeps one
 * at the end of a stream. MeCreateZELMInfo parses a block into a record, the field calls edit it,
 * and MeMakeZELMData lays it out anew. In a stream the block is followed by zero padding, if
 * needed, and a trailer, from which sGotoEOISegment works back to the start. Adding and reading at
 * the end both rely on that search.
 */
#include "imagelib/exif/zelm.h"

#include <new>

#include "imagelib/exif/splice.h"
#include "platform/bytes.h"

using namespace exif;

struct MeZelmInfo {
    Buffer index, copy;

    Buffer* find(uint32_t tag) { return tag == kZelmIndex ? &index : tag == kZelmCopy ? &copy : nullptr; }
    const Buffer* find(uint32_t tag) const { return const_cast<MeZelmInfo*>(this)->find(tag); }
};

namespace {

constexpr uint32_t kHeader = 16;
constexpr uint32_t kEntry = 12;
// A copy of the block's header, then a 32-bit length that counts block, padding and trailer
// together.
constexpr uint32_t kTrailer = kHeader + 4;
constexpr uint16_t kVersion = 0x0101;
constexpr uint32_t kSmallestField = 5;

bool isHeader(const uint8_t* bytes) { return std::memcmp(bytes, "ZELM", 4) == 0 && loadLittle16(bytes + 4) == kHeader; }

bool readAt(MStreamHandle stream, uint32_t at, uint8_t* to, uint32_t bytes) {
    return MStreamSeek(stream, kFromStart, static_cast<int32_t>(at)) == 0 && MStreamRead(stream, to, bytes) == bytes;
}

}  // namespace

Result MeCreateZELMInfo(MeZelmInfo** record, const uint8_t* block, int32_t blockSize) {
    if (!record) return kBadArgument;
    *record = new (std::nothrow) MeZelmInfo;
    if (!*record) return kNoMemory;
    if (!block || blockSize <= static_cast<int32_t>(kHeader)) return kOk;
    const auto size = static_cast<uint32_t>(blockSize);
    if (!isHeader(block)) return kBadArgument;
    if (loadLittle16(block + 6) != kVersion) return kOk;
    // The stored count is cut to the entries that fit: a block of 50 bytes has room for (50 - 16)
    // / 12 = 2, whatever its header says.
    const uint32_t count = std::min<uint32_t>(loadLittle16(block + 8), (size - kHeader) / kEntry);
    for (uint32_t i = 0; i < count; ++i) {
        const uint8_t* const entry = block + kHeader + kEntry * i;
        const uint32_t length = loadLittle32(entry + 4), at = loadLittle32(entry + 8);
        Buffer* const field = (*record)->find(loadLittle16(entry));
        // Unusable entries are passed over and the others still count. Testing at > size first
        // keeps size - at from wrapping, and comparing with that difference avoids an overflow in
        // at + length.
        if (!field || length < kSmallestField || at > size || length > size - at) continue;
        if (!field->assign({block + at, length})) return kNoMemory;
    }
    return kOk;
}

Result MeDestoryZELMInfo(MeZelmInfo* record) {
    delete record;
    return kOk;
}

Result MeSetZELMFieldData(MeZelmInfo* record, uint32_t tag, const void* data, int32_t size) {
    if (!record) return kBadArgument;
    Buffer* const field = record->find(tag);
    if (!field) return kOk;
    if (data && size > 0)
        return field->assign({static_cast<const uint8_t*>(data), static_cast<size_t>(size)}) ? kOk : kNoMemory;
    field->clear();
    return kOk;
}

Result MeGetZELMFieldData(const MeZelmInfo* record, uint32_t tag, void* buffer, int32_t* size) {
    if (!record || !size) return kBadArgument;
    const Buffer* const field = record->find(tag);
    if (!field) return kOk;
    if (buffer && !field->empty()) std::memcpy(buffer, field->data(), field->size());
    // When a buffer is given, the size is updated for the index but stays as the caller set it for
    // the copy.
    if (!buffer || tag == kZelmIndex) *size = static_cast<int32_t>(field->size());
    return kOk;
}

Result MeMakeZELMData(const MeZelmInfo* record, uint8_t** block, int32_t* size) {
    if (!record || !block || !size) return kBadArgument;
    *block = nullptr;
    *size = 0;
    uint16_t count = 0;
    // Summed in 64 bits so that large fields can't wrap before the check against the largest
    // int32_t, the type of *size.
    uint64_t bytes = kHeader;
    for (const Buffer* field : {&record->index, &record->copy}) {
        // A field of one to four bytes is counted and gets room for an entry, but the loop below
        // writes neither. The entry stays zero, and MeCreateZELMInfo skips it because tag 0 has no
        // field.
        count += !field->empty();
        bytes += (field->empty() ? 0 : kEntry) + (field->size() < kSmallestField ? 0 : field->size());
    }
    Buffer made;
    if (bytes > 0x7FFFFFFF || !made.append(static_cast<size_t>(bytes), 0)) return kNoMemory;
    uint8_t* const start = made.data();
    std::memcpy(start, "ZELM", 4);
    storeLittle16(start + 4, kHeader);
    storeLittle16(start + 6, kVersion);
    storeLittle16(start + 8, count);
    uint8_t* entry = start + kHeader;
    // Data starts behind the entries. An index of 100 bytes and a copy of 2000 lie at 16 + 24 = 40
    // and at 140, in a block of 2140 bytes.
    uint32_t at = kHeader + kEntry * count;
    for (const uint32_t tag : {kZelmIndex, kZelmCopy}) {
        const Buffer& field = *record->find(tag);
        if (field.size() < kSmallestField) continue;
        storeLittle16(entry, static_cast<uint16_t>(tag));
        storeLittle32(entry + 4, static_cast<uint32_t>(field.size()));
        storeLittle32(entry + 8, at);
        std::memcpy(start + at, field.data(), field.size());
        at += static_cast<uint32_t>(field.size());
        entry += kEntry;
    }
    *size = static_cast<int32_t>(made.size());
    *block = made.release();
    return kOk;
}

Result sGotoEOISegment(MStreamHandle stream, uint32_t* position) {
    if (!stream || !position) return kBadArgument;
    // Set before the content is looked at, so that a stream without a block still yields its end
    // as the position.
    const uint32_t size = *position = MStreamGetSize(stream);
    uint8_t trailer[kTrailer], header[kHeader];
    if (size <= kTrailer || !readAt(stream, size - kTrailer, trailer, kTrailer) || !isHeader(trailer))
        return kUnsupported;
    const uint32_t total = loadLittle32(trailer + kHeader);
    // The trailer repeats the block's header. Without that proof a false length would lead into the picture.
    if (total < kHeader + kTrailer || total >= size || !readAt(stream, size - total, header, kHeader) ||
        std::memcmp(header, trailer, kHeader) != 0)
        return kUnsupported;
    *position = size - total;
    return kOk;
}

Result MeAddedZELMTOStream(MStreamHandle stream, const uint8_t* block, int32_t size) {
    if (!stream || !block || size <= static_cast<int32_t>(kHeader)) return kBadArgument;
    const KeepPosition position(stream);
    const auto bytes = static_cast<uint32_t>(size);
    Splice splice;
    // The result isn't needed: without an older block the position is the end of the stream, so
    // nothing is removed and the splice appends.
    sGotoEOISegment(stream, &splice.at);
    splice.removed = MStreamGetSize(stream) - splice.at;
    // The new extent is at least the old one, so the stream doesn't shrink. With 5000 bytes there
    // before and a block of 2140, 2840 zeros go between block and trailer.
    const uint32_t total = std::max(splice.removed, bytes + kTrailer);
    uint8_t length[4];
    storeLittle32(length, total);
    const bool made = splice.bytes.append({block, bytes}) && splice.bytes.append(total - bytes - kTrailer, 0) &&
                      splice.bytes.append({block, kHeader}) && splice.bytes.append(length);
    return made ? apply(splice, stream) : kNoMemory;
}

Result MeReadZELMFormStream(MStreamHandle stream, uint8_t** block, int32_t* size) {
    if (!stream || !block || !size) return kBadArgument;
    uint32_t start = 0;
    const bool atEnd = !*block;
    *block = nullptr;
    *size = 0;
    if (atEnd) ZEL_TRY(sGotoEOISegment(stream, &start));
    uint8_t header[kHeader], entry[kEntry];
    if (!readAt(stream, start, header, kHeader)) return kReadFailed;
    if (!isHeader(header)) return kBadArgument;
    uint64_t bytes = kHeader;
    const uint32_t count = loadLittle16(header + 6) == kVersion ? loadLittle16(header + 8) : 0;
    for (uint32_t i = 0; i < count; ++i) {
        if (!readAt(stream, start + kHeader + kEntry * i, entry, kEntry)) return kReadFailed;
        // The lengths add up to the block's size because MeMakeZELMData packs the data without
        // gaps. Padding and trailer are thus left out of the result.
        bytes += kEntry + uint64_t{loadLittle32(entry + 4)};
    }
    if (bytes > MStreamGetSize(stream) - start) return kReadFailed;
    Buffer whole;
    if (!whole.resize(static_cast<size_t>(bytes))) return kNoMemory;
    if (!readAt(stream, start, whole.data(), static_cast<uint32_t>(bytes))) return kReadFailed;
    *size = static_cast<int32_t>(bytes);
    *block = whole.release();
    return kOk;
}
