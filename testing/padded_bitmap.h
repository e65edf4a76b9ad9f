/*
 * Gives pixel code a bitmap of seeded noise in which stray accesses show. The constructor puts
 * each plane into its own guarded block and marks the gaps between lines with a fixed value; after
 * the code under test has run, isPaddingWhole() tells whether the gaps survived. The bitmap only
 * points into the blocks, so it must not outlive this object.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <memory>
#include <vector>

#include "imagelib/pixels/planes.h"
#include "testing/guard.h"
#include "testing/picture.h"

// A bitmap with spare bytes between its lines, which nobody may touch, and an unreadable page behind each plane.
class PaddedBitmap {
public:
    PaddedBitmap(uint32_t colorId, int32_t width, int32_t height, uint32_t seed = 1) {
        EXPECT_EQ(PlaneLayout::of(colorId, &layout), kOk);
        bitmap = {colorId, width, height, {}, {}};
        for (int i = 0; i < layout.planes; ++i) {
            const auto used = static_cast<int32_t>(layout.lineBytes(i, width));
            const auto lines = static_cast<int32_t>(layout.lines(i, height));
            bitmap.pitch[i] = used + kSpare;
            m_used.push_back(used);
            // The last line gets no spare bytes, so its end is the block's end: 10 used bytes and
            // 4 lines give 15 * 4 - 5 = 55 = 3 * 15 + 10.
            m_blocks.push_back(std::make_unique<GuardedBlock>(static_cast<size_t>(bitmap.pitch[i]) * lines - kSpare));
            bitmap.plane[i] = m_blocks.back()->data();
        }
        // Both chroma channels share the second block, one byte apart. plane[2] is set first,
        // since it starts from the still unmoved plane[1].
        if (layout.isSemiPlanar()) {
            const bool vFirst = (colorId & ~kYuvRangeMask) == kColorNv21;
            bitmap.plane[2] = bitmap.plane[1] + !vFirst;
            bitmap.plane[1] += vFirst;
            bitmap.pitch[2] = bitmap.pitch[1];
        }
        forEachByte([&](uint8_t& byte, int plane, int x, int y) {
            byte = x < m_used[plane] ? static_cast<uint8_t>(hashAt(x, y, seed * 3 + plane)) : kSpareValue;
        });
    }

    // Counts blocks: in a semi-planar bitmap, plane 1 fills both chroma channels.
    void fill(int plane, uint8_t value) {
        forEachByte([&](uint8_t& byte, int p, int x, int) { byte = p == plane && x < m_used[p] ? value : byte; });
    }
    // Both need the same format and size; padding is copied too.
    void copyFrom(const PaddedBitmap& other) {
        for (size_t i = 0; i < m_blocks.size(); ++i)
            std::memcpy(m_blocks[i]->data(), other.m_blocks[i]->data(), m_blocks[i]->size());
    }
    bool isPaddingWhole() {
        bool whole = true;
        forEachByte([&](uint8_t& byte, int p, int x, int) { whole &= x < m_used[p] || byte == kSpareValue; });
        return whole;
    }
    friend bool operator==(const PaddedBitmap& a, const PaddedBitmap& b) {
        for (size_t i = 0; i < a.m_blocks.size(); ++i)
            if (std::memcmp(a.m_blocks[i]->data(), b.m_blocks[i]->data(), a.m_blocks[i]->size()) != 0) return false;
        return a.m_blocks.size() == b.m_blocks.size();
    }

    MBITMAP bitmap;
    PlaneLayout layout;

private:
    static constexpr int32_t kSpare = 5;
    static constexpr uint8_t kSpareValue = 0xA7;

    template <class Visit>
    void forEachByte(const Visit& visit) {
        for (int p = 0; p < static_cast<int>(m_blocks.size()); ++p)
            for (int i = 0; i < static_cast<int>(m_blocks[p]->size()); ++i)
                visit(m_blocks[p]->data()[i], p, i % bitmap.pitch[p], i / bitmap.pitch[p]);
    }

    std::vector<int32_t> m_used;
    std::vector<std::unique_ptr<GuardedBlock>> m_blocks;
};
