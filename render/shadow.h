#pragma once

#include "render/context.h"
#include "render/pixels/patch.h"

namespace DozezUveraEngine {

// A shadow in context pixels. With the source's coverage c and the box blur B, a drop shadow covers the pixel p by
// B(c)(p - offset), an inner shadow by (255 - B(c)(p - offset)) c(p) / 255.
struct Shadow {
    ShadowType type = kDropShadow;
    int32_t dx = 0, dy = 0, blur = 0;
    uint32_t color = 0;
    int32_t opacity = 0;
    __tag_rect sourceBox = {};  // beyond it the source casts nothing

    // Offsets and blur grow with the smaller scale of the matrix.
    static Shadow scaled(ShadowType type, const _tagSHADOW_PARAM& param, const _tagMATRIX& toContext);

    // A hard shadow that falls only up and to the left is not.
    bool isDrawn() const { return blur >= 2 || dx > 0 || dy > 0; }
    // Where the shadow of a box can lie.
    __tag_rect castBy(const __tag_rect& box) const;
    // The part of the source that a region of the shadow is made of.
    __tag_rect sourceOf(const __tag_rect& region) const;

    friend bool operator==(const Shadow&, const Shadow&) = default;
};

// The finished coverage of a shadow, kept from request to request.
class ShadowCache {
public:
    bool holds(const Shadow& shadow, const __tag_rect& region, DataQuality quality) const;
    // `source` covers what the shadow needs of it for the region. A failure leaves the cache empty.
    Result build(const CGlobalContext& context, const Shadow& shadow, const __tag_rect& region, const Patch& source,
                 DataQuality quality);
    const Patch& coverage() const { return m_coverage; }

private:
    Shadow m_shadow;
    DataQuality m_quality = DQ_FAST;
    OwnedPatch m_memory;
    Patch m_coverage;
};

}  // namespace DozezUveraEngine
