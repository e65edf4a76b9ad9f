/*
 * Allocates just the bytes that a rectangle of a larger picture needs, one guarded block for each
 * plane in memory, and shifts the plane pointers so that callers keep using coordinates of the
 * whole. The constructor works out where each block lies within the whole; copyFrom uses these
 * positions to cut a part out of a bigger picture. Filling, clearing and comparing go over the
 * blocks themselves, not over the pointers.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <memory>
#include <random>
#include <span>
#include <vector>

#include "imagelib/postprocess/mpp.h"
#include "imagelib/postprocess/pixel_layout.h"
#include "platform/rect.h"
#include "testing/guard.h"

namespace postprocess {

// A picture of any colour id, or the part of one that is there, in guarded memory. Planes address pixel (0, 0) of the
// whole, as post-processing wants them.
class GuardedPicture {
public:
    GuardedPicture(uint32_t colorId, Rect part, GuardedBlock::Side guard = GuardedBlock::Behind) : m_part(part) {
        EXPECT_TRUE(describePixels(colorId, m_layout)) << std::hex << colorId;
        const bool interleaved = m_layout.components == 3 && !m_layout.packed && m_layout.step[1] == 2;
        // Blocks in memory, not components: interleaved chroma shares the second one.
        const int planes = m_layout.components == 1 || m_layout.packed ? 1 : interleaved ? 2 : 3;
        for (int p = 0; p < planes; ++p) {
            const int c = p == 0 ? 0 : 1;
            const Rect samples = samplesOf(c);
            const int64_t width = widthOf(samples);
            int64_t bytes = p == 0 ? width * m_layout.step[0] : width * m_layout.step[1];
            int64_t before = int64_t{samples.left} * m_layout.step[c];
            if (m_layout.family == Family::Palette) {
                // Pixels may share a byte, so the start rounds down and the end up. At 4 bits,
                // pixels 3 to 5 (right = 6) lie in bytes 1 and 2: before is 1, bytes is 3 - 1 = 2.
                before = floorDiv(int64_t{part.left} * m_layout.bits, 8);
                bytes = floorDiv(int64_t{part.right} * m_layout.bits + 7, 8) - before;
            } else if (m_layout.pairedLuma) {
                // Two pixels share four bytes, so pairs stay whole: for left = 3 and right = 6,
                // before is 4 and bytes is 12 - 4 = 8, which covers pixels 2 to 5.
                before = floorDiv(part.left, 2) * 4;
                bytes = floorDiv(part.right + 1, 2) * 4 - before;
            }
            m_bytes[p] = static_cast<int32_t>(bytes);
            m_rows[p] = heightOf(samples);
            m_before[p] = before;
            m_top[p] = samples.top;
            pitch[p] = m_bytes[p];
            m_blocks[p] = std::make_unique<GuardedBlock>(static_cast<size_t>(bytes * m_rows[p]), guard);
            // The result may point outside the block; only positions within the part may be
            // accessed through it.
            plane[p] = moved(m_blocks[p]->data(), -(before + int64_t{samples.top} * pitch[p]));
        }
        if (interleaved) {
            pitch[2] = pitch[1];
            uint8_t* const pairs = plane[1];
            // With an even id, plane[2] takes the first byte of each pair and plane[1] the second;
            // with an odd one it is the other way round.
            const bool crFirst = colorId % 2 == 0;
            plane[1] = moved(pairs, crFirst ? 1 : 0);
            plane[2] = moved(pairs, crFirst ? 0 : 1);
        }
    }
    GuardedPicture(uint32_t colorId, int width, int height) : GuardedPicture(colorId, {0, 0, width, height}) {}

    // The same seed gives the same bytes to pictures of equal id and part.
    void fill(uint32_t seed) {
        std::mt19937 random(seed);
        for (auto& block : m_blocks)
            if (block)
                for (uint8_t& byte : block->bytes()) byte = static_cast<uint8_t>(random());
    }
    void clear(uint8_t value) {
        for (auto& block : m_blocks)
            if (block) std::memset(block->data(), value, block->size());
    }
    // Takes what this part shows from the whole picture of the same id.
    void copyFrom(const GuardedPicture& whole) {
        // Both pictures need the same id, and `whole` must contain this part. Differences of m_top
        // and m_before locate it: a part from row 10 reads row 10 of a picture that starts at 0.
        for (int p = 0; p < 3; ++p) {
            if (!m_blocks[p]) continue;
            for (int row = 0; row < m_rows[p]; ++row)
                std::memcpy(m_blocks[p]->data() + int64_t{row} * pitch[p],
                            whole.m_blocks[p]->data() + (m_top[p] - whole.m_top[p] + int64_t{row}) * whole.pitch[p] +
                                m_before[p] - whole.m_before[p],
                            m_bytes[p]);
        }
    }
    // Compares sizes of this picture only, so the other must have the same id and part.
    bool operator==(const GuardedPicture& other) const {
        for (int p = 0; p < 3; ++p)
            if (m_blocks[p] && std::memcmp(m_blocks[p]->data(), other.m_blocks[p]->data(), m_blocks[p]->size()) != 0)
                return false;
        return true;
    }

    // What the planes lie in, one after the other.
    std::vector<std::span<const uint8_t>> memory() const {
        std::vector<std::span<const uint8_t>> blocks;
        for (const auto& block : m_blocks)
            if (block) blocks.push_back(block->bytes());
        return blocks;
    }
    const PixelLayout& layout() const { return m_layout; }
    // Takes pixel coordinates of the whole picture, also for subsampled components.
    uint8_t& sample(int c, int x, int y) const {
        const int p = m_layout.plane[c];
        return *moved(plane[p],
                      m_layout.offset[c] + floorDiv(y, m_layout.subY[c]) * pitch[p] + columnOffset(m_layout, c, x));
    }

    uint8_t* plane[3] = {};
    int32_t pitch[3] = {};

private:
    // The part in samples of a component, including those it covers partly. With subX = 2, pixels
    // 3 to 5 (right = 6) need samples 1 and 2: left is 1, right is 5 / 2 + 1 = 3.
    Rect samplesOf(int c) const {
        const int x = m_layout.subX[c], y = m_layout.subY[c];
        return {static_cast<int32_t>(floorDiv(m_part.left, x)), static_cast<int32_t>(floorDiv(m_part.top, y)),
                static_cast<int32_t>(floorDiv(m_part.right - 1, x) + 1),
                static_cast<int32_t>(floorDiv(m_part.bottom - 1, y) + 1)};
    }

    Rect m_part;
    PixelLayout m_layout;
    int32_t m_bytes[3] = {}, m_rows[3] = {}, m_top[3] = {};
    // Bytes of a line of the whole that lie left of the block.
    int64_t m_before[3] = {};
    std::unique_ptr<GuardedBlock> m_blocks[3];
};

}  // namespace postprocess
