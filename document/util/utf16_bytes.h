#pragma once

// UTF-16 as the bytes of a file, which lie at any address.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/bytes.h"

namespace ProjectEngine {

// Up to the first NUL unit, or the last whole unit.
inline std::u16string loadUtf16(std::span<const uint8_t> bytes, ByteOrder order = ByteOrder::Little) {
    size_t length = 0;
    while (2 * length + 1 < bytes.size() && (bytes[2 * length] | bytes[2 * length + 1]) != 0) ++length;
    std::u16string text(length, 0);
    for (size_t i = 0; i < length; ++i) text[i] = loadNumber<uint16_t>(&bytes[2 * i], order);
    return text;
}

// Little-endian, without a terminator.
inline void appendUtf16(std::vector<uint8_t>& bytes, std::u16string_view text) {
    const size_t start = bytes.size();
    bytes.resize(start + 2 * text.size());
    for (size_t i = 0; i < text.size(); ++i) storeLittle16(&bytes[start + 2 * i], text[i]);
}

}  // namespace ProjectEngine
