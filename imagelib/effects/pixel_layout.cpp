/*
 * Works out from the bits of a colour id how its pixels lie in memory, and which matrices lead to
 * luma and chroma and back. mbf_GetPixInfo() runs the steps in order: mbf_GetPixFormat() sets the
 * kind and the bits per pixel, which the RGB and YUV steps then rely on. The effects functions at
 * the end compare finished layouts and tell how many pixels and bytes the smallest piece of a
 * plane covers.
 */
#include "imagelib/effects/pixel_layout.h"

#include <algorithm>
#include <bit>

const MIPMatrix MIP_RGB2YCbCr601 = {
    {0.299f, 0.587f, 0.114f, 0}, {-0.1686f, -0.3311f, 0.4997f, 128}, {0.4998f, -0.4185f, -0.0813f, 128}};
// The fourth number of a row is an offset that already takes the 128 off the chroma: 1.4025 * 128
// is 179.52. Samples go in as they are stored.
const MIPMatrix MIP_YCbCr6012RGB = {
    {1, 0, 1.4025f, -179.52f}, {1, -0.34434f, -0.7144f, 135.519f}, {1, 1.77305f, 0, -226.95f}};
const MIPMatrix MIP_RGB2YUV601 = {
    {0.2558f, 0.5022f, 0.0975f, 16}, {-0.1476f, -0.2897f, 0.4372f, 128}, {0.4373f, -0.3662f, -0.0711f, 128}};
// Here the offsets also take 16 off the luma: 16 * 1.16895 is 18.7 and 128 * 1.60289 is 205.2,
// together about 223.9.
const MIPMatrix MIP_YUV6012RGB = {
    {1.16895f, 0, 1.60289f, -223.872f}, {1.16895f, -0.39353f, -0.81646f, 136.176f}, {1.16895f, 2.02634f, 0, -278.069f}};
const MIPMatrix MIP_RGB2YUV709 = {
    {0.1819f, 0.6119f, 0.0618f, 16}, {-0.1002f, -0.3372f, 0.4375f, 128}, {0.4375f, -0.3974f, -0.0401f, 128}};
const MIPMatrix MIP_YUV7092RGB = {
    {1.1689f, 0, 1.7998f, -249.077f}, {1.1689f, -0.2141f, -0.535f, 77.1824f}, {1.1689f, 2.1207f, 0, -290.152f}};
const MIPMatrix MIP_RGB2YCbCr709 = {
    {0.2126f, 0.7152f, 0.0722f, 0}, {-0.1146f, -0.3854f, 0.5f, 0}, {0.5f, -0.4542f, -0.0458f, 0}};
const MIPMatrix MIP_YCbCr7092RGB = {
    {1, 0, 1.5748f, -201.574f}, {1, -0.1873f, -0.4681f, 83.8912f}, {1, 1.8556f, 0, -237.517f}};
const MIPMatrix MIP_StdMATRIX = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};

// Works on a copy of its own and hands it over only on success, so the caller's info stays as it
// was after an error.
Result mbf_GetPixInfo(uint32_t colorId, MIPPixelInfo* info) {
    if (!info) return kBadArgument;
    MIPPixelInfo found = {};
    found.colorId = colorId;
    Result result = mbf_GetPixFormat(&found);
    if (result) return result;
    if (found.layoutKind == effects::kKindRgb) {
        result = mbf_GetRGBPixelInfo(&found);
    } else if (found.layoutKind == effects::kKindGray) {
        found.sampleBytes[0] = found.horizontal[0] = found.vertical[0] = found.planeCount = 1;
    } else {
        result = mbf_GetYUVPixelInfo(&found);
    }
    if (result == kOk) *info = found;
    return result;
}

Result mbf_GetPixFormat(MIPPixelInfo* info) {
    if (!info) return kBadArgument;
    const uint32_t size = info->colorId >> 24 & 15;
    // Sizes 4 to 7 stand for 8, 16, 24 and 32 bits. Other sizes leave bitsPerPixel alone; coming
    // from mbf_GetPixInfo() it is then 0, which the RGB and grey cases refuse.
    if (size >= 4 && size <= 7) info->bitsPerPixel = static_cast<int32_t>(size - 3) * 8;
    switch (colorFamily(info->colorId)) {
        case kFamilyRgb:
        case kFamilyRgbAlpha:
            info->layoutKind = effects::kKindRgb;
            return info->bitsPerPixel == 16 || info->bitsPerPixel == 24 || info->bitsPerPixel == 32 ? kOk
                                                                                                    : kBadArgument;
        case kFamilyYuv:
            if ((info->colorId >> 8 & 15) == 8) {
                info->bitsPerPixel = 8;
                // Two bits of the id become one of the kinds 2, 4, 8 or 16, which never meet the
                // kinds that have names.
                info->layoutKind = 2u << (info->colorId >> 12 & 3);
                return kOk;
            }
            info->layoutKind = effects::kKindPackedYuv;
            return info->colorId == kColorYuv422Code4 ? kOk : kBadArgument;
        case kFamilyGray:
            info->layoutKind = effects::kKindGray;
            return info->bitsPerPixel == 8 ? kOk : kBadArgument;
        case kFamilySemiPlanar:
            info->layoutKind = effects::kKindSemiPlanar;
            return info->colorId == effects::kColorNv21Inside ? kOk : kBadArgument;
        default:
            return kBadArgument;
    }
}

// Needs layoutKind and bitsPerPixel from mbf_GetPixFormat(). The id holds each component's size
// less one in four bits: 4, 5, 4 means 5-6-5 bits.
Result mbf_GetRGBPixelInfo(MIPPixelInfo* info) {
    if (!info || info->layoutKind != effects::kKindRgb) return kBadArgument;
    constexpr uint32_t kFirstIsLowest = 0x1000, kAlphaIsLowest = 0x4000;
    const int32_t sizes[3] = {static_cast<int32_t>(info->colorId >> 8 & 15) + 1,
                              static_cast<int32_t>(info->colorId >> 4 & 15) + 1,
                              static_cast<int32_t>(info->colorId & 15) + 1};
    const int32_t alpha = info->colorId & kAlphaIsLowest ? 8 : 0;
    // Colour ids come from outside, and their fields can claim more than the pixel has.
    if (std::max({sizes[0], sizes[1], sizes[2]}) > 8 || alpha + sizes[0] + sizes[1] + sizes[2] > info->bitsPerPixel)
        return kBadArgument;
    // Components are stacked from the lowest free bit upwards, which is bit 8 if alpha lies below
    // them.
    int32_t shift = alpha;
    for (int i = 0; i < 3; ++i) {
        // Without kFirstIsLowest the third component comes first: 5-6-5 bits give it the mask
        // 0x1F, the second 0x7E0 and the first 0xF800.
        const int k = info->colorId & kFirstIsLowest ? i : 2 - i;
        info->componentMask[k] = ((1u << sizes[k]) - 1) << shift;
        info->componentSize[k] = mbf_GetMaskSize(info->componentMask[k]);
        info->componentShift[k] = mbf_GetMaskPos(info->componentMask[k]);
        shift += sizes[k];
    }
    info->sampleBytes[0] = info->bitsPerPixel / 8;
    info->planeCount = info->horizontal[0] = info->vertical[0] = 1;
    return kOk;
}

Result mbf_GetYUVPixelInfo(MIPPixelInfo* info) {
    if (!info) return kBadArgument;
    // Of the kinds that mbf_GetPixFormat() sets, only kKindPackedYuv has this bit.
    const bool packed = info->layoutKind & 0x40;
    int32_t horizontal = static_cast<int32_t>(info->colorId >> 4 & 15) + 1;
    const int32_t vertical = static_cast<int32_t>(info->colorId & 15) + 1;
    // A pair of chroma bytes serves two pixels, so a chroma row has one byte per pixel of width.
    // The 2 from the id of NV21 becomes 1 here, while cellOf() counts whole pairs and says 2
    // across.
    if (info->layoutKind == effects::kKindSemiPlanar) horizontal >>= 1;
    for (int p = 0; p < 3; ++p) {
        info->sampleBytes[p] = packed && p ? 2 : 1;
        info->horizontal[p] = p ? horizontal : 1;
        info->vertical[p] = p ? vertical : 1;
    }
    info->planeCount = packed ? 1 : 3;
    return kOk;
}

int32_t mbf_GetMaskSize(uint32_t mask) { return std::popcount(mask); }

// countr_zero gives 32 for an empty mask, which would be no valid shift for a 32-bit word, hence
// the 0.
int32_t mbf_GetMaskPos(uint32_t mask) { return mask ? std::countr_zero(mask) : 0; }

// Both pointers are set to the full-range BT.601 pair before the family is checked, so they also
// change when a later check fails. That pair stays for range bits that match no case.
Result mbf_GetMatrix(const MIPMatrix** forward, const MIPMatrix** inverse, const MIPPixelInfo* info) {
    if (!forward || !inverse || !info) return kBadArgument;
    *forward = &MIP_RGB2YCbCr601;
    *inverse = &MIP_YCbCr6012RGB;
    const uint32_t family = colorFamily(info->colorId);
    // Relies on the order of the family values: whatever lies from kFamilyRgb to kFamilyPalette
    // gets the identity both ways.
    if (family >= kFamilyRgb && family <= kFamilyPalette) {
        *forward = *inverse = &MIP_StdMATRIX;
        return kOk;
    }
    if (family != kFamilyYuv && family != kFamilyGray) return kUnsupported;
    if (family == kFamilyYuv && (info->colorId >> 8 & 15) != 8) return kBadArgument;
    switch (info->colorId & kYuvRangeMask) {
        case kYuvBt601Studio:
            *forward = &MIP_RGB2YUV601;
            *inverse = &MIP_YUV6012RGB;
            break;
        case kYuvBt709Studio:
            *forward = &MIP_RGB2YUV709;
            *inverse = &MIP_YUV7092RGB;
            break;
        case kYuvBt709Full:
            *forward = &MIP_RGB2YCbCr709;
            *inverse = &MIP_YCbCr7092RGB;
            break;
    }
    return kOk;
}

namespace effects {

// Compares layouts rather than colour ids. Component sizes and shifts need no test of their own,
// because they are derived from the masks.
bool haveSameSamples(const PixelLayout& a, const PixelLayout& b) {
    if (isRgb(a) != isRgb(b) || isSemiPlanar(a) != isSemiPlanar(b) || a.planeCount != b.planeCount) return false;
    for (int i = 0; i < 3; ++i)
        if (a.sampleBytes[i] != b.sampleBytes[i] || a.horizontal[i] != b.horizontal[i] ||
            a.vertical[i] != b.vertical[i] || a.componentMask[i] != b.componentMask[i])
            return false;
    return true;
}

Cell cellOf(const PixelLayout& layout, int plane) {
    // Two pixels share four bytes, all counted for plane 0. The other planes report 0 bytes, so
    // that nothing is counted twice.
    if (isPackedYuv(layout)) return plane == 0 ? Cell{2, 1, 4} : Cell{1, 1, 0};
    if (plane >= layout.planeCount) return {1, 1, 0};
    // sampleBytes is 1 here, so the pair is spelled out: plane 2 owns both bytes and plane 1 none.
    // Callers that step through chroma by the cell of plane 2 thus move by 2 bytes.
    if (plane > 0 && isSemiPlanar(layout)) return {2, layout.vertical[plane], plane == 2 ? 2 : 0};
    return {layout.horizontal[plane], layout.vertical[plane], layout.sampleBytes[plane]};
}

}  // namespace effects
