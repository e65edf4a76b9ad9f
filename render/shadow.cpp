#include "render/shadow.h"

#include "render/pixels/blur.h"
#include "render/pixels/transform.h"

namespace DozezUveraEngine {
namespace {

// Pixels. What is blurred further is seen no more, and would still be drawn from a sheet that large.
constexpr int32_t kWidestBlur = 2048;

// Leaves room in 32 bits beside the farthest box.
int32_t rounded(double pixels) { return std::clamp(toI32(pixels + 0.5), -kFarthest / 4, kFarthest / 4); }

// What a region of the shadow is blurred from, moved to where the shadow lies.
__tag_rect withMargin(const Shadow& shadow, const __tag_rect& region) {
    return widened(region, reachOfBlur(shadow.blur));
}

}  // namespace

Shadow Shadow::scaled(ShadowType type, const _tagSHADOW_PARAM& param, const _tagMATRIX& toContext) {
    double scaleX, scaleY;
    CMatrix::GetRxRy(&toContext, &scaleX, &scaleY);
    const double scale = std::min(scaleX, scaleY);
    const int32_t blur = param.feather > 1 ? rounded((param.feather - 1) * scale + 1) : int32_t(param.feather);
    return {type,        rounded(param.x * scale),     rounded(param.y * scale), std::min(blur, kWidestBlur),
            param.color, int32_t(param.opacity & 0xFF)};
}

// An inner shadow is darkest along the edges that it has moved away from, so its box does not move.
__tag_rect Shadow::castBy(const __tag_rect& box) const {
    if (isEmpty(box) || type == kInnerShadow) return box;
    return widened(moved(box, dx, dy), blur >= 2 ? blur : 0);
}

__tag_rect Shadow::sourceOf(const __tag_rect& region) const {
    if (isEmpty(region)) return {};
    const __tag_rect blurred = intersect(moved(withMargin(*this, region), -dx, -dy), sourceBox);
    return type == kInnerShadow ? around(blurred, intersect(region, sourceBox)) : blurred;
}

bool ShadowCache::holds(const Shadow& shadow, const __tag_rect& region, DataQuality quality) const {
    return m_coverage && m_shadow == shadow && contains(m_coverage.place, region) &&
           (m_quality == DQ_HIGH || quality == DQ_FAST);
}

Result ShadowCache::build(const CGlobalContext& context, const Shadow& shadow, const __tag_rect& region,
                          const Patch& source, DataQuality quality) {
    *this = {};
    OwnedPatch pixels;
    ZEL_TRY(pixels.allocate(kColorCoverage, withMargin(shadow, region)));
    convert(pixels.over(moved(pixels.place, -shadow.dx, -shadow.dy)), source.part(shadow.sourceBox));
    ZEL_TRY(boxBlur(pixels, shadow.blur, shadow.type == kInnerShadow));
    if (shadow.type == kInnerShadow) multiplyCoverage(context.mergeEngine(), pixels, source);

    m_shadow = shadow;
    m_quality = quality;
    m_memory = std::move(pixels);
    m_coverage = m_memory.part(shadow.type == kInnerShadow ? intersect(region, source.place) : region);
    return kOk;
}

}  // namespace DozezUveraEngine
