#pragma once

#include <optional>

#include "imagelib/exif/buffer.h"
#include "imagelib/exif/tags.h"
#include "platform/bytes.h"

// The TIFF block inside an EXIF segment (TIFF 6.0, section 2). All positions count from its first byte.

namespace exif {

// Longer blocks don't fit into a segment, behind its length and signature.
inline constexpr uint32_t kLongestTiff = 0xFFFF - 2 - 6;

struct Range {
    uint32_t start = 0, end = 0;

    uint32_t size() const { return end - start; }
    bool overlaps(Range other) const { return start < other.end && other.start < end; }
};

struct Entry {
    uint32_t at = 0;
    uint16_t tag = 0, type = 0;
    uint32_t count = 0;
    Range value;  // in the entry itself up to 4 bytes; empty when it would leave the block

    bool hasOwnPlace() const { return value.start != at + 8; }
};

// A view that can't be led out of the block.
class TiffBlock {
public:
    explicit TiffBlock(ByteSpan bytes);

    ByteOrder order() const { return m_order; }
    ByteSpan bytes() const { return m_bytes; }
    // 0 outside.
    uint16_t u16(uint32_t at) const { return load<uint16_t>(at); }
    uint32_t u32(uint32_t at) const { return load<uint32_t>(at); }

    // Where a directory stands; 0 without one.
    uint32_t find(Ifd ifd) const;
    // As far as they lie in the block.
    uint32_t entryCount(uint32_t directory) const;
    Entry entry(uint32_t directory, uint32_t index) const;
    // The last one, as readers see it.
    std::optional<Entry> findEntry(uint32_t directory, uint16_t tag) const;
    // Behind a directory stands the position of the next one. 0 when the block ends before.
    uint32_t linkAt(uint32_t directory) const;
    // With its link.
    Range directoryRange(uint32_t directory) const;

    // A number of any whole type. 0 when there is none.
    uint32_t number(const Entry& entry, uint32_t index = 0) const;
    ByteSpan value(const Entry& entry) const { return m_bytes.subspan(entry.value.start, entry.value.size()); }

    // Where a value lies that is not in its entry. Other than entry() this also knows values that leave the block: it
    // was cut, or goes on in a further segment. What is written there would seem to be theirs.
    Range place(const Entry& entry) const;

    // The JPEG thumbnail; empty when there is none. Without a length it ends with the block.
    Range thumbnail() const;

private:
    template <class Number>
    Number load(uint32_t at) const {
        return uint64_t{at} + sizeof(Number) <= m_bytes.size() ? loadNumber<Number>(&m_bytes[at], m_order) : Number{0};
    }
    uint32_t checked(uint32_t directory) const {
        return directory >= 8 && uint64_t{directory} + 2 <= m_bytes.size() ? directory : 0;
    }

    ByteSpan m_bytes;
    ByteOrder m_order;
};

// Bytes of one value; 0 for types that TIFF doesn't know.
uint32_t typeSize(uint16_t type);

}  // namespace exif
