/*
 * Builds a little-endian TIFF block in memory from a record. The values are encoded and sorted
 * into four directories, whose sizes then give the place of each one. Only after that can the
 * entries that point to other directories be added, so their bytes are counted beforehand. Writing
 * comes last, into zeroed bytes, since gaps and missing directories are simply left as they are.
 * The thumbnail's directory has a fixed size and can also be written on its own.
 */
#include "imagelib/exif/new_block.h"

#include "imagelib/exif/encode.h"

// The layout that this library has always written: little-endian, entries in the order of the tag table, and room for
// the directories that are missing.

namespace exif {

namespace {

constexpr uint32_t kHeader = 8;

// Collects entries first and writes them later, so that size() can be asked before any place is
// known. Entries are written in the order in which they were added; nothing sorts them.
class NewDirectory {
public:
    explicit NewDirectory(ByteOrder order) : m_order(order) {}

    // A value of up to 4 bytes lies in the entry itself and takes no further room, not even
    // roomBehind. A note of 20 bytes with 8 behind it adds 28. The limit must be the same as in
    // write(), or the directories overlap.
    void add(uint16_t tag, const Encoded& value, uint32_t roomBehind = 0) {
        m_entries[m_count++] = {tag, value, roomBehind};
        m_values += value.size() > 4 ? value.size() + roomBehind : 0;
    }
    void number(uint16_t tag, uint16_t type, uint32_t number) {
        Encoded value;
        value.type = type;
        value.count = 1;
        value.number(number, type == kShort ? 2 : 4, m_order);
        add(tag, value);
    }
    void ratio(uint16_t tag, uint32_t above, uint32_t below) {
        Encoded value;
        value.type = kRational;
        value.count = 1;
        value.number(above, 4, m_order);
        value.number(below, 4, m_order);
        add(tag, value);
    }

    // The count, 12 bytes for each entry, the link to the next directory and the long values. An
    // empty directory still takes 6 bytes.
    uint32_t size() const { return 2 + 12 * m_count + 4 + m_values; }
    bool empty() const { return m_count == 0; }

    // Into zeroed bytes.
    void write(uint8_t* tiff, uint32_t at, uint32_t next) const {
        // Long values start right behind the link to the next directory.
        uint32_t valueAt = at + 2 + 12 * m_count + 4;
        storeNumber(tiff + at, static_cast<uint16_t>(m_count), m_order);
        uint8_t* to = tiff + at + 2;
        for (uint32_t i = 0; i < m_count; ++i, to += 12) {
            const auto& [tag, value, roomBehind] = m_entries[i];
            storeNumber(to, tag, m_order);
            storeNumber(to + 2, value.type, m_order);
            storeNumber(to + 4, value.count, m_order);
            if (value.size() <= 4) {
                // A shorter value leaves the rest of the four bytes untouched, which is why they
                // have to be zero before.
                value.write(to + 8);
                continue;
            }
            storeNumber(to + 8, valueAt, m_order);
            value.write(tiff + valueAt);
            valueAt += value.size() + roomBehind;
        }
        // The loop leaves this pointer behind the last entry, where the link belongs; 0 ends the
        // chain.
        storeNumber(to, next, m_order);
    }

private:
    struct NewEntry {
        uint16_t tag;
        Encoded value;
        uint32_t roomBehind;
    };
    ByteOrder m_order;
    NewEntry m_entries[48];
    uint32_t m_count = 0;
    uint32_t m_values = 0;
};

// Nine entries, two of them ratios of 8 bytes: 2 + 108 + 4 + 16 = 130, which is
// kThumbnailDirectory. Whoever adds or removes an entry has to change that constant too.
NewDirectory thumbnailDirectory(uint32_t at, ByteSpan thumbnail, ByteOrder order) {
    FrameSize frame;
    readFrameSize(thumbnail, frame);
    NewDirectory directory(order);
    directory.number(kTagImageWidth, kLong, frame.width);
    directory.number(kTagImageLength, kLong, frame.height);
    directory.number(kTagCompression, kShort, 6);
    directory.number(kTagOrientation, kShort, 1);
    directory.ratio(kTagXResolution, 72, 1);
    directory.ratio(kTagYResolution, 72, 1);
    directory.number(kTagResolutionUnit, kShort, 2);
    directory.number(kTagThumbnail, kLong, at + kThumbnailDirectory);
    directory.number(kTagThumbnailLength, kLong, static_cast<uint32_t>(thumbnail.size()));
    return directory;
}

}  // namespace

void writeThumbnailDirectory(uint8_t* tiff, uint32_t at, ByteSpan thumbnail, uint32_t next, ByteOrder order) {
    // The place may hold old bytes, and write() relies on zeros.
    std::memset(tiff + at, 0, kThumbnailDirectory);
    thumbnailDirectory(at, thumbnail, order).write(tiff, at, next);
}

Result writeNewTiff(const Record& record, ByteSpan thumbnail, Buffer& tiff) {
    constexpr ByteOrder order = ByteOrder::Little;
    NewDirectory photo(order), details(order), interop(order), place(order);
    // Without an index the other interoperability tags are dropped as well, so they alone never
    // make a directory.
    const auto hasIndex = record.values[findField(EXIF_FIELD_INTEROP_INDEX)].textLength() > 0;
    for (int i = 0; i < kTagCount; ++i) {
        const Tag& tag = allTags()[i];
        if (tag.ifd == Ifd::Interop && !hasIndex) continue;
        const auto value = encode(tag, record.values[i], order);
        if (!value) continue;
        if (value->size() > 0xFFFF) return kBadArgument;
        // Some makers' software reads a little beyond its note.
        const uint32_t roomBehind = tag.form == Form::Bytes ? 8 : 0;
        NewDirectory& directory = tag.ifd == Ifd::Main   ? photo
                                  : tag.ifd == Ifd::Exif ? details
                                  : tag.ifd == Ifd::Gps  ? place
                                                         : interop;
        directory.add(tag.number, *value, roomBehind);
    }

    // The pointers are added further down but already count here, as they move all that follows.
    // For a blank record details begin at 8 + 6 + 12 = 26.
    constexpr uint32_t kPointer = 12;
    const uint32_t detailsAt = kHeader + photo.size() + kPointer + (place.empty() ? 0 : kPointer);
    const uint32_t interopAt = detailsAt + details.size() + (interop.empty() ? 0 : kPointer);
    // A missing interoperability directory keeps 18 bytes, the size of one with a single short
    // entry. A missing GPS directory keeps the 6 bytes that its size() gives.
    const uint32_t placeAt = interopAt + (interop.empty() ? 18 : interop.size());
    const uint32_t thumbnailAt = placeAt + place.size();
    photo.number(kTagExifIfd, kLong, detailsAt);
    if (!place.empty()) photo.number(kTagGpsIfd, kLong, placeAt);
    if (!interop.empty()) details.number(kTagInteropIfd, kLong, interopAt);
    // Summed in 64 bits so that a huge thumbnail can't wrap around before the check. The 20 bytes
    // stay zero behind the thumbnail.
    const uint64_t size = uint64_t{thumbnailAt} + (thumbnail.empty() ? 0 : kThumbnailDirectory + thumbnail.size() + 20);
    if (size > 0x7FFFFFFF) return kBadArgument;

    Buffer block;
    if (!block.append(static_cast<size_t>(size), 0)) return kNoMemory;
    uint8_t* const start = block.data();
    std::memcpy(start, "II*\0\x8\0\0\0", kHeader);
    photo.write(start, kHeader, thumbnail.empty() ? 0 : thumbnailAt);
    details.write(start, detailsAt, 0);
    if (!interop.empty()) interop.write(start, interopAt, 0);
    if (!place.empty()) place.write(start, placeAt, 0);
    if (!thumbnail.empty()) {
        writeThumbnailDirectory(start, thumbnailAt, thumbnail, 0, order);
        std::memcpy(start + thumbnailAt + kThumbnailDirectory, thumbnail.data(), thumbnail.size());
    }
    // The caller's buffer changes only here, so a failure leaves it as it was.
    tiff = std::move(block);
    return kOk;
}

}  // namespace exif
