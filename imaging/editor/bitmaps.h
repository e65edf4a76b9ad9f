#pragma once

#include "imagelib/components/component.h"
#include "imagelib/components/virtual_memory.h"
#include "imagelib/pixels/mbitmap.h"
#include "imaging/editor/views.h"

// Pixels between bitmaps: views, sizes, blending, and what the editor thinks of colour ids.

// --- Views

// As MUtilsGetRectBmp but in place, unless planes are missing.
void MAdjustBufferWithRect(MBITMAP* bitmap, const __tag_rect& place, const __tag_rect& part, const PixelFormat& format);

// Planes as MUtilsGetOrgPtr gives them. Both bitmaps have the same layout.
void MUtilsBitmapCopy2Bitmap_OnePlane(const uint8_t* source, uint8_t* destination, int32_t sourcePitch,
                                      int32_t destinationPitch, const __tag_rect& area, int32_t bits);
void MUtilsBitmapCopy2Bitmap_3Plane(const uint8_t* const source[3], uint8_t* const destination[3],
                                    const int32_t sourcePitch[3], const int32_t destinationPitch[3],
                                    const __tag_rect& area, const PixelFormat& format);

// --- Blending

struct MOPACITYINFO {
    uint32_t percent, alpha;  // 0 to 100, 0 to 255
    uint32_t opaque, transparent, partial;
};
void MOpacityInfoSet(MOPACITYINFO* opacity, uint32_t percent);

inline constexpr int32_t kLowThreshold = 15;
inline constexpr int32_t kHighThreshold = 239;

// The source over the destination: copied where the mask is above the high threshold, left out where it isn't above the
// low one, and blended between them. All three bitmaps begin at the same pixel; `area` tells where that lies when
// chroma is smaller. 3 when the two colour ids don't go together; then nothing was written.
Result MUtils_MergeWithAlphaEx(const MBITMAP& source, MBITMAP& destination, const MBITMAP& mask, bool invert,
                               const __tag_rect* area, const MOPACITYINFO* opacity, int32_t lowThreshold,
                               int32_t highThreshold);

// The outcome is V, U, Y.
Result MRgb2Yuv(ZMCMHandle manager, const uint8_t rgb[3], uint8_t vuy[3]);

// --- Colour ids. The YUV standard is one for all handles of a component manager.

Result MUtils_GetITURMask(ZMCMHandle manager, uint32_t* rangeBits);
Result MUtils_SetITURMask(ZMCMHandle manager, uint32_t rangeBits);
uint32_t MUtilsColorIDOld2New(ZMCMHandle manager, uint32_t oldColorId);
uint32_t MUtilsColorIDNew2Old(ZMCMHandle manager, uint32_t colorId);
bool MIsSupportedYUV(uint32_t colorId);
bool MIsSupportedRGB(int32_t flagA, int32_t flagB, uint32_t colorId);
int32_t MGetRgbQuality(uint32_t colorId);  // bits of colour
// 2 where chroma has full resolution.
void MGetYuvSubQuality(uint32_t colorId, int32_t* across, int32_t* down);
// The same bytes without transparency. Samplers never mix pixels of two transparent bitmaps, so copies of photos, which
// have none, must not pass for such.
uint32_t withoutAlpha(uint32_t colorId);
// The YUV id to work in between two ids.
uint32_t MGetYuvFormat(uint32_t a, uint32_t b);
void MGetSamplingFactorsShift(uint32_t oldColorId, int32_t across[3], int32_t down[3]);

// --- Sizes of buffers. 3 for other plane counts than 1 and 3, 4 for more than a bitmap can have.

Result MGetLineBytes(const PixelFormat& format, int32_t width, int32_t pitch[3]);
Result MGetMemoryCost(const PixelFormat& format, int32_t height, const int32_t pitch[3], uint32_t* bytes);
Result MGetMaxLines(uint32_t colorId, uint32_t budget, int32_t width, int32_t* lines);

// --- Bitmaps over buffers of somebody else

Result MUtilsBitmapAttachBuffer(MBITMAP* bitmap, void* buffer, uint32_t bytes, int32_t pitch);
void MUtilsBitmapDetachBuffer(MBITMAP* bitmap);
void MClearBitmap(MBITMAP* bitmap);  // the planes only
void MUtilsBitmapSwapBuffer(MBITMAP* a, MBITMAP* b);
bool MUtilsBitmap_IsBufferAttached(const MBITMAP& bitmap, const void* buffer, uint32_t bytes);
// A locked block for the bitmap's size. The one given is used again when it is large enough, else it is replaced by one
// of zeros. After a failure there is none.
Result MUtilsGetBimapAttachedBuffer(VMMHandle vmm, VMMBlockHandle* block, uint32_t* blockBytes, MBITMAP* bitmap);
struct RegionBitmap {
    VMMBlockHandle block;
    MBITMAP bitmap;
};
void MUtilsUnlockRegionBitmapAttachedBuffer(VMMHandle vmm, RegionBitmap* region, uint32_t modified);
// Black: samples 0, chroma 128.
Result MUtilsBitmapFillMemory(MBITMAP* bitmap);
