#pragma once

#include <random>

#include "imagelib/effects/mip.h"
#include "imagelib/pixels/planes.h"
#include "testing/guard.h"

// A picture whose planes end or begin at an unreadable page, and lie at multiples of 4 or beside them.
class PlacedPicture {
public:
    struct Memory {
        GuardedBlock::Side guard;
        bool isAligned;
        int32_t spare;  // bytes between the lines
    };

    PlacedPicture(uint32_t colorId, effects::Size size, const Memory& memory, uint32_t seed) {
        PlaneLayout::of(colorId, &m_layout);
        m_bitmap = {colorId, size.width, size.height, {}, {}};
        std::mt19937 random(seed);
        for (int p = 0; p < m_layout.planes; ++p) {
            const auto used = static_cast<int32_t>(m_layout.lineBytes(p, size.width));
            const auto lines = static_cast<size_t>(m_layout.lines(p, size.height));
            const int32_t pitch = memory.isAligned ? (used + memory.spare + 3) & ~3 : used + memory.spare;
            size_t bytes = static_cast<size_t>(pitch) * (lines - 1) + static_cast<size_t>(used);
            // The block is as aligned as its size is, or wholly.
            size_t before = 0;
            if (memory.guard == GuardedBlock::Before) before = memory.isAligned ? 0 : 1 + seed % 3;
            if (memory.guard == GuardedBlock::Behind && memory.isAligned) bytes = (bytes + 3) & ~size_t{3};
            m_blocks[p] = std::make_unique<GuardedBlock>(before + bytes, memory.guard);
            // Many rules only show in smooth areas, or in dark ones.
            constexpr uint32_t kRanges[] = {256, 64, 8, 2};
            const uint32_t range = kRanges[random() % 4], darkest = random() % (257 - range);
            for (uint8_t& byte : m_blocks[p]->bytes()) byte = static_cast<uint8_t>(darkest + random() % range);
            m_bitmap.plane[p] = m_blocks[p]->data() + before;
            m_bitmap.pitch[p] = pitch;
        }
        if (m_layout.isSemiPlanar()) {
            m_bitmap.plane[2] = m_bitmap.plane[1]++;
            m_bitmap.pitch[2] = m_bitmap.pitch[1];
        }
    }

    const MBITMAP& bitmap() const { return m_bitmap; }
    MIPPlanes at(int64_t x, int64_t y) const {
        const Planes moved = planesOf(m_bitmap).at(m_layout, x, y);
        return {{moved.plane[0], moved.plane[1], moved.plane[2]}, {moved.pitch[0], moved.pitch[1], moved.pitch[2]}};
    }
    // All of the memory, also between the lines.
    bool operator==(const PlacedPicture& other) const {
        for (int p = 0; p < m_layout.planes; ++p)
            if (std::memcmp(m_blocks[p]->data(), other.m_blocks[p]->data(), m_blocks[p]->size()) != 0) return false;
        return true;
    }

private:
    PlaneLayout m_layout;
    MBITMAP m_bitmap;
    std::unique_ptr<GuardedBlock> m_blocks[3];
};
