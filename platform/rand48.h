#pragma once

#include <cstdint>

#include "platform/export.h"

// Random numbers for layouts, strokes and sketches: the sequence of libc's lrand48, but each user has his own, so that
// nobody disturbs another's or depends on the libc at hand.
class Rand48 {
public:
    // Starts where the seed source says: the clock in seconds, unless a test has replaced it.
    Rand48() : Rand48(seedSource()()) {}
    explicit Rand48(uint32_t seed) : m_state(uint64_t{seed} << 16 | 0x330E) {}

    // 0 to 2^31 - 1
    int32_t next() {
        m_state = (m_state * 0x5DEECE66D + 0xB) & 0xFFFF'FFFF'FFFF;
        return static_cast<int32_t>(m_state >> 17);
    }

    using SeedSource = uint32_t (*)();
    ZEL_EXPORT static SeedSource seedSource();
    // Null brings the clock back.
    ZEL_EXPORT static void setSeedSource(SeedSource source);

private:
    uint64_t m_state;
};
