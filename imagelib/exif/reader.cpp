// Fills a record from a file. Whatever can't be read is passed over, and the rest still counts: one bad text must not
// lay a photo on its side.

#include <strings.h>

#include <new>

#include "imagelib/exif/record.h"

namespace exif {

namespace {

constexpr uint32_t kCharacterCode = 8;  // in front of some texts (EXIF 4.6.5)

// Needs at least eight bytes, which both callers check first. The ninth, zeroed byte ends the copy
// for strcasecmp even when the code fills all eight, and the comparison takes any mix of capitals.
bool isUnicode(ByteSpan prefixed) {
    char code[kCharacterCode + 1] = {};
    std::memcpy(code, prefixed.data(), kCharacterCode);
    return strcasecmp(code, "Unicode") == 0;
}

// The added zero ends texts whose writer left the terminator out. False means that memory ran out.
bool keepText(Value& value, ByteSpan text) { return value.data.assign(text) && value.data.append(1, 0); }

// Plain texts are kept whole, while the other two kinds may carry a character code that has to
// come off. A prefixed text in UTF-16, or one shorter than its code, stores nothing but still
// counts as present, so a caller gets an empty text for it and no error.
Result readText(const Tag& tag, const Entry& entry, ByteSpan bytes, Value& value) {
    bool kept = true;
    if (tag.form == Form::PrefixedText) {
        if (bytes.size() >= kCharacterCode && !isUnicode(bytes)) kept = keepText(value, bytes.subspan(kCharacterCode));
    } else if (tag.ifd == Ifd::Interop) {
        // Four bytes within the entry leave no room for a code in front of the text: "R98" and its
        // zero are taken as they stand. Only a value stored elsewhere is checked for one.
        if (!entry.hasOwnPlace())
            kept = keepText(value, bytes);
        else if (bytes.size() < kCharacterCode)
            return kOk;
        else if (!isUnicode(bytes))
            kept = keepText(value, bytes.subspan(kCharacterCode));
    } else {
        kept = keepText(value, bytes);
    }
    value.present = kept;
    return kept ? kOk : kNoMemory;
}

// Turns the numbers into 16 bits each in the machine's own byte order, whatever type and order the
// file uses.
Result readShorts(const TiffBlock& tiff, const Entry& entry, Value& value) {
    // Counts what the value's range really holds and not what the entry claims: six bytes of a
    // two-byte type make three numbers. The lower bound of 1 keeps a type of size 0 from dividing
    // by zero.
    const uint32_t count = entry.value.size() / std::max(typeSize(entry.type), 1u);
    if (count == 0) return kOk;
    Buffer numbers;
    if (!numbers.resize(size_t{count} * 2)) return kNoMemory;
    for (uint32_t i = 0; i < count; ++i) {
        const auto number = static_cast<uint16_t>(tiff.number(entry, i));
        std::memcpy(numbers.data() + size_t{i} * 2, &number, 2);
    }
    // The old value is replaced only when the whole list is ready, so a failed allocation leaves
    // it as it was.
    value.data = std::move(numbers);
    value.present = true;
    return kOk;
}

// False when the file has something else there.
bool readFixed(const TiffBlock& tiff, const Tag& tag, const Entry& entry, Value& value) {
    const ByteSpan bytes = tiff.value(entry);
    // Reads 32-bit words through the TIFF block, which knows the byte order. A ratio needs 8
    // bytes; a place needs 24, three ratios such as 47/1, 30/1 and 1234/100.
    const auto words = [&](uint32_t count) {
        if (bytes.size() < count * 4) return false;
        for (uint32_t i = 0; i < count; ++i) value.setNumber(tiff.u32(entry.value.start + 4 * i), i);
        return true;
    };
    switch (tag.form) {
        case Form::Byte:
            if (bytes.empty()) return false;
            value.setNumber(static_cast<uint8_t>(tiff.number(entry)));
            return true;
        case Form::Short:
            if (bytes.empty()) return false;
            // The entry's own type decides how the number is read, so a LONG of 200 fills this
            // field as well as a SHORT does.
            value.setNumber(static_cast<uint16_t>(tiff.number(entry)));
            return true;
        case Form::Long:
        case Form::Offset:
            if (bytes.empty()) return false;
            value.setNumber(tiff.number(entry));
            return true;
        case Form::Quad:
            // These four bytes are characters such as "0230" and not a number, so they are copied
            // without regard to byte order.
            if (entry.hasOwnPlace() || bytes.empty()) return false;
            std::memcpy(value.fixed, &tiff.bytes()[entry.value.start], 4);
            return true;
        case Form::Pair:
            if (entry.count < 2 || bytes.empty()) return false;
            value.setNumber(static_cast<uint16_t>(tiff.number(entry, 0)), 0);
            value.setNumber(static_cast<uint16_t>(tiff.number(entry, 1)), 1);
            return true;
        case Form::Ratio:
            return words(2);
        case Form::Place:
            return words(6);
        case Form::Date:
            // Clearing first provides the terminator behind the 19 characters of "2013:07:21
            // 18:05:09". A shorter value leaves the date all zeros, yet present.
            std::memset(value.fixed, 0, sizeof value.fixed);
            // Some programs leave the terminator out, others write two.
            if (bytes.size() >= 19) std::memcpy(value.fixed, bytes.data(), 19);
            return true;
        default:
            return false;
    }
}

// Some programs store these four with their two bytes exchanged.
uint16_t unexchanged(Ifd ifd, uint16_t tag) {
    // 0x02A0, for example, becomes 0xA000 | 0x02 = 0xA002. The range and the low byte admit just
    // 0x00A0, 0x01A0, 0x02A0 and 0x03A0.
    const bool exchanged = ifd == Ifd::Exif && tag >= 0x00A0 && tag <= 0x03A0 && (tag & 0xFF) == 0xA0;
    return exchanged ? static_cast<uint16_t>(0xA000 | tag >> 8) : tag;
}

// A missing directory is no failure, and neither is a value that doesn't fit its tag; only a lack
// of memory ends the loop early. When a tag comes twice, the later readable entry replaces the
// earlier.
Result readDirectory(const TiffBlock& tiff, Ifd ifd, Record& record) {
    const uint32_t directory = tiff.find(ifd);
    if (directory == 0) return kOk;
    const uint32_t count = tiff.entryCount(directory);
    for (uint32_t i = 0; i < count; ++i) {
        const Entry entry = tiff.entry(directory, i);
        const int index = findTag(ifd, unexchanged(ifd, entry.tag));
        // The index has to be checked before it is used in the table. Nothing below this line sees
        // an entry whose range ends at 0.
        if (index < 0 || !allTags()[index].read || entry.value.end == 0) continue;
        const Tag& tag = allTags()[index];
        Value& value = record.values[index];
        Result result = kOk;
        if (tag.form == Form::Text || tag.form == Form::PrefixedText)
            result = readText(tag, entry, tiff.value(entry), value);
        else if (tag.form == Form::Shorts)
            result = readShorts(tiff, entry, value);
        else if (tag.form == Form::Bytes)
            value.present = value.data.assign(tiff.value(entry)), result = value.present ? kOk : kNoMemory;
        else if (readFixed(tiff, tag, entry, value))
            value.present = true;
        if (result != kOk) return result;
    }
    return kOk;
}

}  // namespace

// Leaves the EXIF data without their signature in the buffer, so that offsets in it count from the
// TIFF header. A file of another kind and an empty block both answer kNoExif, while read failures
// keep their own code.
Result readTiff(SegmentWalker& walker, Buffer& tiff) {
    Segment segment;
    Result result = walker.begin();
    if (result == kOk) result = findExif(walker, segment);
    if (result != kOk) return result == kUnsupported ? kNoExif : result;
    const uint32_t bytes = segment.payloadSize() - kExifSignature;
    return bytes == 0 ? kNoExif : readBytes(walker, segment.payload() + kExifSignature, bytes, tiff);
}

}  // namespace exif

using namespace exif;

// On success the caller owns the record and gives it back with MeFreeExifInfo. On failure the
// pointer is null, provided there was a place to store it.
Result MeGetExifInfo(MStreamHandle stream, MeExifInfo** info, uint32_t mode) {
    if (!info) return kBadArgument;
    *info = nullptr;
    if (!stream) return kBadArgument;
    if (mode != 1) return kNoExif;
    SegmentWalker walker(stream);
    Buffer bytes;
    ZEL_TRY(readTiff(walker, bytes));

    auto* const record = new (std::nothrow) Record{};
    if (!record) return kNoMemory;
    record->kind = 1;
    const TiffBlock tiff(bytes);
    for (const Ifd ifd : {Ifd::Main, Ifd::Exif, Ifd::Interop, Ifd::Gps, Ifd::Thumbnail}) {
        const Result result = readDirectory(tiff, ifd, *record);
        if (result == kOk) continue;
        // A half-filled record is never handed out; the caller sees null and the reason.
        MeFreeExifInfo(record);
        return result;
    }
    // What no reader can enter is written anew.
    if (tiff.find(Ifd::Main) != 0) record->tiff = std::move(bytes);
    *info = record;
    return kOk;
}
