#pragma once

#include <vector>

#include "imagelib/exif/encode.h"

namespace exif {

// Changes single values of somebody else's TIFF block. Nothing else moves, because makers' notes count their offsets
// from the start of the block, and what stands between the known items may belong to them. What finds no room where it
// stood goes to the end.
//
// Bytes that become free turn into 0xFF. Where they end the block, or lie right behind a directory, they are used
// again.
class TiffEditor {
public:
    explicit TiffEditor(Buffer& bytes) : m_bytes(bytes) {}

    // All that was set or deleted in the record. 2 when the block would become too long; it is useless then.
    Result apply(const Record& record);
    // Leaves a directory alone that describes a thumbnail of another kind.
    void removeThumbnail();
    Result setThumbnail(ByteSpan jpeg);
    // For one that says nothing or too much about its length: it ended with the block before that grew. One that began
    // there was none.
    Result endThumbnail(uint32_t size);

private:
    TiffBlock view() const { return TiffBlock(m_bytes); }
    ByteOrder order() const { return view().order(); }
    template <class Number>
    void put(uint32_t at, Number number) {
        storeNumber(m_bytes.data() + at, number, order());
    }

    bool isInUse(Range range) const;
    uint32_t freeEnd() const;
    Result takeBehind(uint32_t at, uint32_t end);
    Result allocate(uint32_t size, uint32_t& at);
    void release(Range range);

    Result pointTo(Ifd ifd, uint32_t directory);
    Result makeDirectory(Ifd ifd);
    Result moveDirectory(Ifd ifd, uint32_t roomFor);
    Result insertEntry(Ifd ifd, uint16_t tag, uint16_t type);
    void removeEntry(Ifd ifd, uint16_t tag);
    Result setValue(Ifd ifd, uint16_t tag, const Encoded& value);
    Result setNumber(Ifd ifd, uint16_t tag, uint32_t number);
    Result place(Range old, uint32_t size, uint32_t& at);

    Buffer& m_bytes;
    // Freed by this editor, so surely unused.
    std::vector<Range> m_freed;
};

}  // namespace exif
