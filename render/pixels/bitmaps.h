#pragma once

#include "imagelib/components/component.h"
#include "imagelib/pixels/mbitmap.h"
#include "imaging/editor/mimg.h"

// Plain bitmap records, for those who hold no Patch. 2 for a missing argument, or bitmaps that do not go together.
// Pages are drawn without it.
namespace DozezUveraEngine::CUtil {

// The record comes from the memory context.
Result CreateBitmap(MMemContext memory, MBITMAP** bitmap, int32_t width, int32_t height, uint32_t colorId);
void DestroyBitmap(MMemContext memory, MBITMAP** bitmap);

// What lies inside `part` of a bitmap at `place`, without a copy; all zeros when that is nothing.
MBITMAP GetRectBmp(const __tag_rect& place, const MBITMAP& bitmap, const __tag_rect& part, const PixelFormat& format);
// The planes at pixel (0, 0), or at another one, of a bitmap at `place`.
void GetOrgPtr(const __tag_rect& place, const MBITMAP& bitmap, const PixelFormat& format, uint8_t* planes[3]);
void GetNewPtr(const __tag_rect& place, const MBITMAP& bitmap, __tag_point at, const PixelFormat& format,
               uint8_t* planes[3]);

// Both rectangles have the same size, and lie inside their bitmaps.
Result ConvertImageMask2RGBA(const MBITMAP* image, const MBITMAP* mask, MBITMAP* rgba, const __tag_rect* from,
                             const __tag_rect* to);
Result ExtractMaskFromRGBA(const MBITMAP* rgba, MBITMAP* mask, const __tag_rect* from, const __tag_rect* to);

// Rotations are 0, 90, 180 or 270 degrees clockwise.
inline constexpr uint32_t kMirrorLeftRight = 1, kMirrorTopBottom = 2;
Result BitmapCropRotFlipResample(MBITMAP* to, const MBITMAP* from, const __tag_rect* toRect, const __tag_rect* fromRect,
                                 int32_t rotation, uint32_t flip);
Result BitmapResample(MBITMAP* to, const MBITMAP* from);

// What the function above must do to show a JPEG upright. After a failure that is nothing.
Result GetExifRotFlipInfo(ZMCMHandle manager, MStreamHandle stream, int32_t* rotation, uint32_t* flip);
Result GetExifRotFlipInfo(ZMCMHandle manager, const char* path, int32_t* rotation, uint32_t* flip);

// For debugging on a phone: the raw bytes into a file on its card.
Result DumpMBitmap(const MBITMAP* bitmap, int32_t index);

}  // namespace DozezUveraEngine::CUtil
