/*
 * Supplies tests with layers in guarded memory and with ready-made matrices. A layer owns its
 * block and points the inherited data at it. Filling, copying and comparing work on the whole
 * block, row padding included, so that stray writes between rows are noticed.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <random>

#include "imaging/transmerge/layers.h"
#include "testing/guard.h"

namespace TRANSMERGE {

// A layer whose pixels end, or begin, at an unreadable page.
class GuardedLayer : public LAYER {
public:
    GuardedLayer(uint32_t bits, const __tag_rect& area, int32_t extraPitch = 0,
                 GuardedBlock::Side side = GuardedBlock::Behind)
        : m_side(side) {
        format = bits == 8 ? kMaskLayer : kColourLayer;
        bitsPerPixel = bits;
        rect = area;
        const int32_t rowBytes = width() * bytesPerPixel(*this);
        pitch = rowBytes + extraPitch;
        // The last row goes without padding, so its final pixel touches the end of the block: 10
        // by 4 pixels of 24 bits with 2 spare bytes per row take 3 * 32 + 30 = 126 bytes. The area
        // must not be empty.
        m_block = std::make_unique<GuardedBlock>(size_t(height() - 1) * pitch + rowBytes, side);
        data = m_block->data();
    }
    GuardedLayer(const GuardedLayer& other)
        : GuardedLayer(other.bitsPerPixel, other.rect, other.pitch - other.width() * bytesPerPixel(other),
                       other.m_side) {
        std::copy_n(other.data, m_block->size(), data);
    }
    GuardedLayer(GuardedLayer&&) = default;
    GuardedLayer& operator=(GuardedLayer&&) = default;

    int32_t width() const { return rect.right - rect.left; }
    int32_t height() const { return rect.bottom - rect.top; }
    std::span<uint8_t> bytes() { return m_block->bytes(); }
    uint8_t* at(int32_t x, int32_t y) const { return pixelAt(*this, x, y); }
    void fill(uint8_t value) { std::fill(bytes().begin(), bytes().end(), value); }
    void fillRandomly(std::mt19937& random) {
        for (uint8_t& byte : bytes()) byte = static_cast<uint8_t>(random());
    }
    // Masks hold long runs of 0 and 255.
    void fillLikeMask(std::mt19937& random) {
        int left = 0, kind = 0;
        for (uint8_t& byte : bytes()) {
            // A run lasts 1 to 40 bytes: this one and up to 39 more. Kind 2 draws each byte of the
            // run anew.
            if (left-- == 0) left = static_cast<int>(random() % 40), kind = static_cast<int>(random() % 3);
            byte = kind == 0 ? 0 : kind == 1 ? 255 : static_cast<uint8_t>(random());
        }
    }

private:
    GuardedBlock::Side m_side;
    std::unique_ptr<GuardedBlock> m_block;
};

// Takes no notice of rectangles or formats; blocks of different sizes are unequal.
inline bool operator==(GuardedLayer& a, GuardedLayer& b) {
    return std::equal(a.bytes().begin(), a.bytes().end(), b.bytes().begin(), b.bytes().end());
}

// Scales first, then turns, then shifts: 90 degrees with a scaleX of 2 and no shift take (1, 0) to
// (0, 2).
inline TMATRIX turned(double degrees, double scaleX, double scaleY, double dx, double dy) {
    const double angle = degrees * 3.141592653589793 / 180, c = std::cos(angle), s = std::sin(angle);
    return {c * scaleX, s * scaleX, 0, -s * scaleY, c * scaleY, 0, dx, dy, 1};
}

inline TMATRIX shifted(double dx, double dy) { return {1, 0, 0, 0, 1, 0, dx, dy, 1}; }

}  // namespace TRANSMERGE
