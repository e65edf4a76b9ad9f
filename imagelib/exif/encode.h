#pragma once

#include <optional>

#include "imagelib/exif/record.h"

// A value on its way into a file.

namespace exif {

class Encoded {
public:
    uint16_t type = 0;
    uint32_t count = 0;

    uint32_t size() const { return m_headSize + static_cast<uint32_t>(m_body.size()); }
    void write(uint8_t* to) const;

    void number(uint32_t number, uint32_t bytes, ByteOrder order);
    void head(const void* bytes, uint32_t size);
    void text(ByteSpan text) { m_body = text; }
    void shorts(ByteSpan numbers, ByteOrder order) { m_body = numbers, m_shorts = order; }

private:
    uint8_t m_head[24] = {};
    uint32_t m_headSize = 0;
    // Lives in the record.
    ByteSpan m_body;
    std::optional<ByteOrder> m_shorts;
};

// Nothing when the value doesn't go into files. Whole numbers take the type that the file has already, if they fit.
std::optional<Encoded> encode(const Tag& tag, const Value& value, ByteOrder order, uint16_t presentType = 0);

}  // namespace exif
