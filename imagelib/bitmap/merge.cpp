/*
 * Merges a picture into a bitmap in place, at a given opacity and optionally under a grey mask.
 * The region where bitmap, picture and mask meet is worked out in the bitmap's coordinates. Then a
 * merge effect is created for the whole bitmaps, and plane pointers moved to the region's first
 * pixel are passed to it with the region and both positions. The effect's wrapper lives for this
 * one call.
 */
#include <algorithm>

#include "imagelib/bitmap/effect_planes.h"
#include "imagelib/bitmap/owned.h"
#include "imagelib/convert/pool.h"
#include "imagelib/effects/mip.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/planes.h"

namespace {

// Alpha and the YUV standard change nothing about where the samples lie.
uint32_t arrangementOf(uint32_t colorId) {
    // Two bitmaps can be merged when these values agree. A palette id stays whole, so it matches
    // just itself.
    switch (colorFamily(colorId)) {
        case kFamilyRgb:
        case kFamilyRgbAlpha:
            return colorId & ~0x20000000u;
        case kFamilyPalette:
            return colorId;
        default:
            return withYuvRange(colorId, 0);
    }
}

// The part of the bitmap that a picture covers when its first pixel lies there.
__tag_rect covered(const MBITMAP& bitmap, const MBITMAP& picture, const tagPOINT& at) {
    // The sum is made in 64 bits, as a position near INT32_MAX plus a length would overflow. A
    // picture 10 wide at x = -4 ends at 6; one at INT32_MIN ends at 0 and covers nothing.
    const auto end = [](int32_t start, int32_t length, int32_t limit) {
        return int32_t(std::clamp<int64_t>(int64_t{start} + length, 0, limit));
    };
    return intersect(boundsOf(bitmap), {std::max(at.x, 0), std::max(at.y, 0), end(at.x, picture.width, bitmap.width),
                                        end(at.y, picture.height, bitmap.height)});
}

// Planes that address what lies under the region's first pixel, so that no pointer leaves its plane.
MIPPlanes planesUnder(const PlaneLayout& layout, const MBITMAP& bitmap, const __tag_rect& region, const tagPOINT& at) {
    // For a region that isn't empty the differences lie within the bitmap that starts at the given
    // position: a region from 0 under a picture at -4 starts at the picture's column 4.
    return effectPlanes(planesOf(bitmap).at(layout, region.left - at.x, region.top - at.y));
}

}  // namespace

Result MdBitmapMerge(ZMCMHandle manager, MBITMAP* bitmap, const MBITMAP* picture, const tagPOINT* position,
                     const MBITMAP* mask, const tagPOINT* maskPosition, int32_t opacity) {
    if (!bitmap || !picture || !position) return kBadArgument;
    if (mask && mask->colorId != kColorGray8) return kUnsupported;
    if (bitmap->width < 1 || bitmap->height < 1 || picture->width < 1 || picture->height < 1) return kUnsupported;
    if (arrangementOf(bitmap->colorId) != arrangementOf(picture->colorId)) return kBadArgument;
    if (!hasPlanes(*bitmap) || !hasPlanes(*picture) || (mask && !mask->plane[0])) return kBadArgument;
    // Positions at or past the right or lower edge are errors, whereas a picture wholly before the
    // left or upper edge passes and ends below as success with nothing to do.
    if (position->x >= bitmap->width || position->y >= bitmap->height) return kBadArgument;
    PlaneLayout layout, maskLayout;
    ZEL_TRY(PlaneLayout::of(bitmap->colorId, &layout));
    ZEL_TRY(PlaneLayout::of(kColorGray8, &maskLayout));

    const tagPOINT maskAt = maskPosition ? *maskPosition : tagPOINT{0, 0};
    __tag_rect region = covered(*bitmap, *picture, *position);
    if (mask) region = intersect(region, covered(*bitmap, *mask, maskAt));
    // planesUnder() relies on this return: with a position of INT32_MIN its subtraction would
    // overflow.
    if (isEmpty(region)) return kOk;

    // The list points to effect and effect to param, so all three have to stay alive while the
    // merge uses them.
    MIPMergeParam param = {opacity, {}};
    MIPEffect effect = {kEffectMergePicture, &param, sizeof(param)};
    const MIPEffectList effects = {&effect, 1, 0};
    MBITMAP second = *picture;
    // The ids may still differ in the bits that arrangementOf() ignores. The copy takes the
    // bitmap's id without touching the caller's picture.
    second.colorId = bitmap->colorId;
    MdIPWrapperHandle wrapper = nullptr;
    MIPHandle merge = nullptr;
    ZEL_TRY(MdIPMergeWrapperCreateEX(manager, &wrapper, bitmap, bitmap, &second, mask, &effects, &merge));
    const MIPPlanes target = planesUnder(layout, *bitmap, region, {0, 0});
    const MIPPlanes over = planesUnder(layout, *picture, region, *position);
    const MIPPlanes cover = mask ? planesUnder(maskLayout, *mask, region, maskAt) : MIPPlanes{};
    MIPMergeRect rect = {region.left, region.top,  region.right, region.bottom,
                         position->x, position->y, maskAt.x,     maskAt.y};
    // The bitmap is both source and target here. The result is kept aside so that the wrapper is
    // destroyed on failure too.
    const Result result = MIPMerge(merge, &target, &target, &over, mask ? &cover : nullptr, &rect);
    MdIPWrapperDestroy(wrapper);
    return result;
}
