/*
 * Finds directories, entries and values in a TIFF block whose numbers may be false. find() leads
 * from the header to a directory, findEntry() to an entry in it and number() to the value.
 * Position 0 can stand for "none" because the header lies there. Directory positions are checked
 * in find(), so the methods that take one expect a result of find() other than 0.
 */
#include "imagelib/exif/tiff.h"

namespace exif {

// The type is the index, so the order of the sizes matters: type 3 gives 2, type 5 gives 8.
uint32_t typeSize(uint16_t type) {
    constexpr uint8_t kSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4};
    return type < std::size(kSizes) ? kSizes[type] : 0;
}

// An EXIF block has 64 KB at most, so positions inside it never come near the limit of 32 bits.
TiffBlock::TiffBlock(ByteSpan bytes)
    : m_bytes(bytes.first(std::min<size_t>(bytes.size(), 0x7FFFFFFF))),
      m_order(bytes.size() >= 2 && bytes[0] == 'I' && bytes[1] == 'I' ? ByteOrder::Little : ByteOrder::Big) {}

// Calls itself for the parent directory. That ends after a few steps even in a block whose
// pointers form a circle, because the chain is fixed: Interop, Exif, Main.
uint32_t TiffBlock::find(Ifd ifd) const {
    const auto behind = [this](Ifd parent, uint16_t tag) {
        const uint32_t directory = find(parent);
        const auto pointer = directory ? findEntry(directory, tag) : std::nullopt;
        return pointer ? checked(number(*pointer)) : 0;
    };
    switch (ifd) {
        case Ifd::Main:
            return checked(u32(4));
        case Ifd::Exif:
            return behind(Ifd::Main, kTagExifIfd);
        case Ifd::Gps:
            return behind(Ifd::Main, kTagGpsIfd);
        case Ifd::Interop:
            return behind(Ifd::Exif, kTagInteropIfd);
        case Ifd::Thumbnail:
            if (const uint32_t main = find(Ifd::Main))
                if (const uint32_t link = linkAt(main)) return checked(u32(link));
    }
    return 0;
}

uint32_t TiffBlock::entryCount(uint32_t directory) const {
    // At least the two bytes of the count must lie in the block, or the subtraction wraps. With a
    // directory at 8 in a block of 50 bytes there is room for (50 - 8 - 2) / 12 = 3 entries,
    // whatever the count says.
    const auto room = static_cast<uint32_t>((m_bytes.size() - directory - 2) / 12);
    return std::min<uint32_t>(u16(directory), room);
}

Entry TiffBlock::entry(uint32_t directory, uint32_t index) const {
    Entry entry;
    entry.at = directory + 2 + 12 * index;
    entry.tag = u16(entry.at);
    entry.type = u16(entry.at + 2);
    entry.count = u32(entry.at + 4);
    // In 64 bits, because a false count times 8 doesn't fit into 32. Two SHORTs make 4 bytes and
    // stand in the entry; three make 6, and the entry holds their position.
    const uint64_t size = uint64_t{entry.count} * typeSize(entry.type);
    const uint32_t start = size <= 4 ? entry.at + 8 : u32(entry.at + 8);
    if (start <= m_bytes.size() && size <= m_bytes.size() - start)
        entry.value = {start, start + static_cast<uint32_t>(size)};
    return entry;
}

Range TiffBlock::place(const Entry& entry) const {
    // False numbers must not make the block longer than this.
    constexpr uint32_t kMostBeyond = 4096;
    const uint64_t size = uint64_t{entry.count} * typeSize(entry.type);
    const auto end = static_cast<uint32_t>(m_bytes.size());
    const uint32_t start = u32(entry.at + 8);
    if (size <= 4 || start > end + kMostBeyond) return {};
    if (start + size <= end + kMostBeyond) return {start, start + static_cast<uint32_t>(size)};
    // Too long to be believed, so only the part inside the block counts. In a block of 1000 bytes
    // a value from 900 to 1200 is returned whole, one from 900 to 9000 as 900 to 1000.
    return {std::min(start, end), end};
}

std::optional<Entry> TiffBlock::findEntry(uint32_t directory, uint16_t tag) const {
    for (uint32_t i = entryCount(directory); i-- > 0;)
        if (u16(directory + 2 + 12 * i) == tag) return entry(directory, i);
    return std::nullopt;
}

uint32_t TiffBlock::linkAt(uint32_t directory) const {
    // Uses the count as it is written, not entryCount(): when entries are cut off, the link is
    // gone as well, and the result is 0.
    const uint32_t at = directory + 2 + 12 * uint32_t{u16(directory)};
    return at + 4 <= m_bytes.size() ? at : 0;
}

Range TiffBlock::directoryRange(uint32_t directory) const {
    const uint32_t link = linkAt(directory);
    return {directory, link ? link + 4 : static_cast<uint32_t>(m_bytes.size())};
}

// Signed numbers come back as their bare bits: a 16-bit -1 gives 65535. An index behind the last
// number gives 0.
uint32_t TiffBlock::number(const Entry& entry, uint32_t index) const {
    const uint32_t at = entry.value.start + index * typeSize(entry.type);
    if (at + typeSize(entry.type) > entry.value.end) return 0;
    switch (entry.type) {
        case 1:
        case 2:
        case 6:
        case 7:
            return m_bytes[at];
        case 3:
        case 8:
            return u16(at);
        case 4:
        case 9:
        case 13:
            return u32(at);
        default:
            return 0;
    }
}

Range TiffBlock::thumbnail() const {
    const uint32_t directory = find(Ifd::Thumbnail);
    const auto start = directory ? findEntry(directory, kTagThumbnail) : std::nullopt;
    if (!start) return {};
    const auto size = static_cast<uint32_t>(m_bytes.size());
    const uint32_t at = number(*start);
    if (at == 0 || at >= size) return {};
    const auto length = findEntry(directory, kTagThumbnailLength);
    const uint32_t bytes = length ? number(*length) : 0;
    // A length that is too great is cut: from 500 with 1000 bytes in a block of 900 gives 500 to
    // 900.
    return {at, bytes == 0 ? size : at + std::min(bytes, size - at)};
}

}  // namespace exif
