#pragma once

#include "render/pixels/squeeze.h"
#include "render/sources/decoder.h"

namespace DozezUveraEngine {

// How a read comes from the picture at its own size divided by 1, 2, 4 ..., the smallest that is no smaller than the
// read: as a copy, or in one bilinear pass.
class Reduction {
public:
    Reduction() = default;
    Reduction(__tag_size own, __tag_size zoomed);

    int halvings() const { return m_halvings; }
    bool isCopy() const { return m_isCopy; }
    // What a part of the read needs of the halved picture.
    __tag_rect sourceOf(const __tag_rect& part) const;
    // From the halved picture, or as much of it.
    Result make(const Read& part, Patch from) const;

private:
    int m_halvings = 0;
    bool m_isCopy = false;
    __tag_size m_halved = {};
    Squeeze m_squeeze;
    _tagMATRIX m_toZoomed = {};
};

}  // namespace DozezUveraEngine
