#pragma once

#include <cstdint>

// Words of 5, 6 and 5 bits, as three bytes from the highest field down.

inline uint16_t packed565(const uint8_t bytes[3]) {
    return uint16_t((bytes[0] & 0xF8) << 8 | (bytes[1] & 0xFC) << 3 | bytes[2] >> 3);
}

inline void unpack565(uint16_t word, uint8_t bytes[3]) {
    bytes[0] = uint8_t((word & 0xF800) >> 8);
    bytes[1] = uint8_t((word & 0x7E0) >> 3);
    bytes[2] = uint8_t((word & 0x1F) << 3);
}
