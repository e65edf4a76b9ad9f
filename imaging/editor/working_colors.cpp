/*
 * Keeps a YUV range in a manager's shared data and answers questions about color ids. The range is
 * stored as a value plus a flag, so that a manager without one can be told apart and gets
 * kYuvBt601Full. Ids converted from the old numbering take up that range if they are YUV. The
 * other functions need no manager and judge an id alone: its support, its color depth and how
 * coarse its chroma is, which in turn decides the YUV id that two pictures share.
 */
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "imaging/editor/bitmaps.h"

Result MUtils_GetITURMask(ZMCMHandle manager, uint32_t* rangeBits) {
    if (!manager) return kBadArgument;
    const bool isSet = sharedValue<uint32_t>(manager, kSharedEditorYuvRangeSet) != 0;
    *rangeBits = isSet ? sharedValue<uint32_t>(manager, kSharedEditorYuvRange) : kYuvBt601Full;
    return kOk;
}

Result MUtils_SetITURMask(ZMCMHandle manager, uint32_t rangeBits) {
    // Bits outside the mask are refused before anything is stored, so a bad call leaves the former
    // range in place.
    if (!manager || (rangeBits & ~kYuvRangeMask)) return kBadArgument;
    const uint32_t isSet = 1;
    ZEL_TRY(ZMCM_SetGlobalData(manager, kSharedEditorYuvRangeSet, &isSet, sizeof isSet));
    return ZMCM_SetGlobalData(manager, kSharedEditorYuvRange, &rangeBits, sizeof rangeBits);
}

// With a null manager the converted id comes back without a range put in, just as for ids that are
// not YUV.
uint32_t MUtilsColorIDOld2New(ZMCMHandle manager, uint32_t oldColorId) {
    const uint32_t colorId = MdUtilsOldColorID2New(oldColorId);
    uint32_t rangeBits = kYuvBt601Full;
    if (colorFamily(colorId) != kFamilyYuv || MUtils_GetITURMask(manager, &rangeBits) != kOk) return colorId;
    return withYuvRange(colorId, rangeBits);
}

uint32_t MUtilsColorIDNew2Old(ZMCMHandle, uint32_t colorId) { return MdUtilsNewColorID2Old(colorId); }

bool MIsSupportedYUV(uint32_t colorId) {
    // The range bits are masked off, so a layout counts as supported whatever its range.
    switch (colorId & ~kYuvRangeMask) {
        case kColorYuvPlanar11:
        case kColorYuvPlanar12:
        case kColorYuvPlanar21:
        case kColorYuvPlanar22:
            return true;
        default:
            return false;
    }
}

// With flagA 1 and flagB 0 the 32 bit ids are refused but the 666 ids still pass; those need both
// flags at 1 or more to be refused.
bool MIsSupportedRGB(int32_t flagA, int32_t flagB, uint32_t colorId) {
    switch (colorId) {
        case kColorBgr24:
        case kColorRgb24:
        case kColorRgb565:
        case kColorBgr565:
            return true;
        case kColorBgra32:
        case kColorRgba32:
            return flagA < 1;
        case kColorRgb666:
        case kColorBgr666:
            return flagA < 1 || flagB < 1;
        default:
            return false;
    }
}

int32_t MGetRgbQuality(uint32_t colorId) {
    switch (colorId) {
        case kColorRgb565:
        case kColorBgr565:
            return 16;
        case kColorRgb666:
        case kColorBgr666:
            return 18;
        default:
            return 24;
    }
}

uint32_t withoutAlpha(uint32_t colorId) {
    return colorId == kColorRgba32 ? kColorRgbx32 : colorId == kColorBgra32 ? kColorBgrx32 : colorId;
}

void MGetYuvSubQuality(uint32_t colorId, int32_t* across, int32_t* down) {
    const bool isYuv = colorFamily(colorId) == kFamilyYuv;
    const uint32_t chroma = colorId & 0xfff;
    *across = isYuv && (chroma == 0x800 || chroma == 0x801) ? 2 : 1;
    *down = isYuv && (chroma == 0x800 || chroma == 0x810) ? 2 : 1;
}

// A smaller product of the chroma factors means finer chroma, and the finer id wins: 1 beats 2,
// and 2 beats 4. Different ids with equal products give kColorYuvPlanar22 with the range of a. If
// neither id is supported, a range is still taken from a YUV or gray one, a first.
uint32_t MGetYuvFormat(uint32_t a, uint32_t b) {
    const auto smallest = [](uint32_t colorId) { return withYuvRange(kColorYuvPlanar22, colorId); };
    const auto hasRange = [](uint32_t colorId) {
        return colorFamily(colorId) == kFamilyYuv || colorFamily(colorId) == kFamilyGray;
    };
    if (MIsSupportedYUV(a) && MIsSupportedYUV(b)) {
        if (a == b) return a;
        const auto quality = [](uint32_t colorId) {
            int32_t across, down;
            MGetYuvSubQuality(colorId, &across, &down);
            return across * down;
        };
        const int32_t ofA = quality(a), ofB = quality(b);
        return ofA == ofB ? smallest(a) : ofA < ofB ? a : b;
    }
    if (MIsSupportedYUV(b)) return b;
    if (MIsSupportedYUV(a)) return a;
    return hasRange(a) ? smallest(a) : hasRange(b) ? smallest(b) : smallest(kYuvBt601Full);
}

void MGetSamplingFactorsShift(uint32_t oldColorId, int32_t across[3], int32_t down[3]) {
    across[0] = down[0] = 0;
    // These are shifts, not factors: the comparison gives 1 for halved chroma and 0 for full. Ids
    // not named here get 0 throughout.
    across[1] = across[2] = oldColorId == kOldYuvPlanar22 || oldColorId == kOldYuvPlanar21;
    down[1] = down[2] = oldColorId == kOldYuvPlanar22 || oldColorId == kOldYuvPlanar12;
}
