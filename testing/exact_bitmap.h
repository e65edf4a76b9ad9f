/*
 * Builds a bitmap with a guarded block for each plane of the layout, without padding between lines
 * or after the last. The bitmap's pointers lead into these blocks, which live as long as the
 * object.
 */
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "imagelib/pixels/planes.h"
#include "testing/guard.h"

// A bitmap whose planes end exactly at unreadable pages.
class ExactBitmap {
public:
    ExactBitmap(uint32_t colorId, int32_t width, int32_t height) {
        EXPECT_EQ(PlaneLayout::of(colorId, &layout), kOk);
        bitmap = {colorId, width, height, {}, {}};
        for (int i = 0; i < layout.planes; ++i) {
            bitmap.pitch[i] = static_cast<int32_t>(layout.lineBytes(i, width));
            m_blocks.push_back(std::make_unique<GuardedBlock>(bitmap.pitch[i] * layout.lines(i, height)));
            bitmap.plane[i] = m_blocks.back()->data();
        }
        if (layout.isSemiPlanar()) {
            const bool vFirst = (colorId & ~kYuvRangeMask) == kColorNv21;
            // Both chroma pointers share one block, a byte apart. plane[2] is set first, because
            // it needs plane[1] before that moves.
            bitmap.plane[2] = bitmap.plane[1] + !vFirst;
            bitmap.plane[1] += vFirst;
            bitmap.pitch[2] = bitmap.pitch[1];
        }
    }
    // Goes by blocks rather than pointers, so shared chroma isn't repeated.
    std::string bytes() const {
        std::string all;
        for (const auto& block : m_blocks) all.append(reinterpret_cast<char*>(block->data()), block->size());
        return all;
    }

    MBITMAP bitmap;
    PlaneLayout layout;

private:
    std::vector<std::unique_ptr<GuardedBlock>> m_blocks;
};
