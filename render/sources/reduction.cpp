/*
 * Fits a halved picture to the exact size of a read. The constructor settles the halvings, the
 * squeeze and the scale once; sourceOf turns a part of the read into the pixels it needs, and make
 * cuts its input by that same answer before it squeezes and resamples.
 */
#include "render/sources/reduction.h"

#include "render/pixels/halve.h"
#include "render/pixels/transform.h"

namespace DozezUveraEngine {

Reduction::Reduction(__tag_size own, __tag_size zoomed)
    : m_halvings(halvingsWithin(own, zoomed.cx, zoomed.cy)), m_halved(halved(own, m_halvings)) {
    m_isCopy = m_halved == zoomed;
    // The last pixel of an odd side stands for less than the others.
    const double width = std::ldexp(own.cx, -m_halvings), height = std::ldexp(own.cy, -m_halvings);
    if (!m_isCopy) m_squeeze = Squeeze::forSampling(width, height, zoomed.cx, zoomed.cy);
    // The scale starts from the squeezed picture, hence the factors across and down. A width of
    // 1001 halved once counts as 500.5 here.
    CMatrix::InitWithZoom(&m_toZoomed, zoomed.cx * m_squeeze.across / width, zoomed.cy * m_squeeze.down / height);
}

__tag_rect Reduction::sourceOf(const __tag_rect& part) const {
    if (m_isCopy) return part;
    const _tagMATRIX back = {1 / m_toZoomed.m00, 0, 0, 0, 1 / m_toZoomed.m11, 0};
    // More than the neighbours, since the sampler's steps are rounded.
    return m_squeeze.sourceOf(widened(boxAround(part, back), 2), m_halved);
}

Result Reduction::make(const Read& part, Patch from) const {
    if (m_isCopy) {
        convert(part.image, from, bytesPerPixel(from.colorId) == 4 ? part.mask : Patch{});
        return kOk;
    }
    from = from.part(sourceOf(part.image.place));
    OwnedPatch premultiplied, squeezed, scaled;
    // Bilinear mixing needs premultiplied colours: otherwise the hidden colour of transparent
    // pixels would bleed into their neighbours.
    if (from.colorId == kColorRgba32) {
        ZEL_TRY(premultiplied.allocate(kColorPremultiplied, from.place));
        convert(premultiplied, from);
        from = premultiplied;
    }
    if (!m_squeeze.isNone()) {
        ZEL_TRY(squeezed.allocate(from.colorId, m_squeeze.resultOf(from.place)));
        squeeze(squeezed, from, m_squeeze);
        from = squeezed;
    }
    ZEL_TRY(scaled.allocate(from.colorId, part.image.place));
    resample(scaled, from, m_toZoomed, Sampling::kBilinear);
    convert(part.image, scaled, from.colorId == kColorPremultiplied ? part.mask : Patch{});
    return kOk;
}

}  // namespace DozezUveraEngine
