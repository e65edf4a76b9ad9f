#pragma once

#include "imagelib/bitmap/owned.h"
#include "imagelib/effects/mip.h"

// What the corrections share.

inline constexpr uint32_t kMostAmount = 100;

inline bool haveOneFormat(const MBITMAP& a, const MBITMAP& b) {
    return a.colorId == b.colorId && a.width == b.width && a.height == b.height;
}
inline bool hasPicture(const MBITMAP* bitmap) {
    return bitmap && bitmap->width > 0 && bitmap->height > 0 && hasPlanes(*bitmap);
}

// Runs an effect on a rectangle of a picture that has the frame's colour id and size. The bitmaps hold what lies from
// the rectangle's first pixel on.
Result runEffect(ZMCMHandle manager, MIPEffect effect, const MBITMAP& frame, __tag_rect rect, const MBITMAP& source,
                 const MBITMAP& destination);

// Corrections give bitmaps of the source's format. Others get that resampled.
template <class Correct>
Result correctInto(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, const Correct& correct) {
    if (!source || !destination) return kBadArgument;
    if (haveOneFormat(*source, *destination)) return correct(destination);
    if (!hasPicture(source)) return kBadArgument;
    OwnedBitmap corrected;
    ZEL_TRY(corrected.allocate(source->colorId, source->width, source->height));
    ZEL_TRY(correct(&corrected));
    return MdBitmapResample(manager, &corrected, destination);
}
