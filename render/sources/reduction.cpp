#include "render/sources/reduction.h"

#include "render/pixels/halve.h"
#include "render/pixels/transform.h"

namespace DozezUveraEngine {

Reduction::Reduction(__tag_size own, __tag_size zoomed)
    : m_halvings(halvingsWithin(own, zoomed.cx, zoomed.cy)), m_halved(halved(own, m_halvings)) {
    m_isCopy = m_halved == zoomed;
    // The last pixel of an odd side stands for less than the others.
    CMatrix::InitWithZoom(&m_toZoomed, std::ldexp(zoomed.cx, m_halvings) / own.cx,
                          std::ldexp(zoomed.cy, m_halvings) / own.cy);
}

__tag_rect Reduction::sourceOf(const __tag_rect& part) const {
    if (m_isCopy) return part;
    const _tagMATRIX back = {1 / m_toZoomed.m00, 0, 0, 0, 1 / m_toZoomed.m11, 0};
    // More than the neighbours, since the sampler's steps are rounded.
    return intersect(widened(boxAround(part, back), 2), rectOf(m_halved));
}

Result Reduction::make(const Read& part, Patch from) const {
    if (m_isCopy) {
        convert(part.image, from, bytesPerPixel(from.colorId) == 4 ? part.mask : Patch{});
        return kOk;
    }
    OwnedPatch premultiplied, scaled;
    if (from.colorId == kColorRgba32) {
        ZEL_TRY(premultiplied.allocate(kColorPremultiplied, intersect(sourceOf(part.image.place), from.place)));
        convert(premultiplied, from);
        from = premultiplied;
    }
    ZEL_TRY(scaled.allocate(from.colorId, part.image.place));
    resample(scaled, from, m_toZoomed, Sampling::kBilinear);
    convert(part.image, scaled, from.colorId == kColorPremultiplied ? part.mask : Patch{});
    return kOk;
}

}  // namespace DozezUveraEngine
