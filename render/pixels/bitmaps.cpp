/*
 * Checks bitmaps and rectangles given as plain records, then passes the work on to Patch, MUtils
 * and MPP. Functions that take a rectangle first cut out a view of it that shares the bitmap's
 * pixels, so results land directly in the caller's memory. A turn read from EXIF data has the form
 * that BitmapCropRotFlipResample takes, which joins it with cropping and scaling in one
 * conversion.
 */
#include "render/pixels/bitmaps.h"

#include <cstdio>
#include <iterator>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/exif/exif.h"
#include "imagelib/postprocess/mpp.h"
#include "render/pixels/patch.h"
#include "render/sources/stream_handle.h"

namespace DozezUveraEngine::CUtil {
namespace {

constexpr uint32_t kOrientationTag = 274;

// Turns down missing arguments, bitmaps without pixels, empty rectangles and those that reach
// outside. The order matters, as the pointers are tested before they are followed.
bool holds(const MBITMAP* bitmap, const __tag_rect* rect) {
    return bitmap && rect && bitmap->plane[0] && !isEmpty(*rect) &&
           contains({0, 0, bitmap->width, bitmap->height}, *rect);
}

// A rectangle of a bitmap, laid at (0, 0).
Patch cornerPatch(const MBITMAP* bitmap, const __tag_rect* rect) {
    if (!holds(bitmap, rect)) return {};
    // Laid at (0, 0), parts from different spots have equal places exactly when their sizes are
    // equal: {10, 20, 40, 60} becomes {0, 0, 30, 40}. The callers compare sizes that way and use
    // the same x and y for both.
    return Patch::at(*bitmap, {}).part(*rect).over({0, 0, widthOf(*rect), heightOf(*rect)});
}

Result viewOf(const MBITMAP& bitmap, const __tag_rect& rect, MBITMAP& view) {
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(bitmap.colorId, &format));
    view = GetRectBmp({0, 0, bitmap.width, bitmap.height}, bitmap, rect, format);
    return kOk;
}

// As an MPPTurn.
uint32_t orientationOf(int32_t rotation, uint32_t flip) {
    // Indexed by quarter turns, so the rotation must be 0, 90, 180 or 270. The caller has checked
    // that; 360 would read past the end.
    constexpr uint32_t kOfQuarterTurns[] = {kUpright, kTurnBy90, kTurnBy180, kTurnBy270};
    // The shift binds before the XOR. Flips of 1 and 2 become 2 and 4, other bits are dropped, and
    // a mirror bit that the turn has as well cancels out.
    return (flip & (kMirrorLeftRight | kMirrorTopBottom)) << 1 ^ kOfQuarterTurns[rotation / 90];
}

}  // namespace

Result CreateBitmap(MMemContext memory, MBITMAP** bitmap, int32_t width, int32_t height, uint32_t colorId) {
    if (!bitmap) return kBadArgument;
    auto* record = static_cast<MBITMAP*>(MMemAlloc(memory, sizeof(MBITMAP)));
    if (!record) return kNoMemory;
    *record = {colorId, width, height, {}, {}};
    const Result result = MdBitmapAlloc(record);
    // Clears `record` too, so after a failed pixel allocation the caller gets null along with the
    // error. When the record itself cannot be had, the caller's pointer stays as it was.
    if (result != kOk) DestroyBitmap(memory, &record);
    *bitmap = record;
    return result;
}

// The pixels go first, as only the record knows where they are. The pointer is cleared, which
// makes a second call do nothing.
void DestroyBitmap(MMemContext memory, MBITMAP** bitmap) {
    if (!bitmap || !*bitmap) return;
    MdBitmapFree(*bitmap);
    MMemFree(memory, *bitmap);
    *bitmap = nullptr;
}

MBITMAP GetRectBmp(const __tag_rect& place, const MBITMAP& bitmap, const __tag_rect& part, const PixelFormat& format) {
    const __tag_rect common = intersect(place, part);
    return isEmpty(common) ? MBITMAP{} : MUtilsGetRectBmp(place, bitmap, common, format);
}

void GetOrgPtr(const __tag_rect& place, const MBITMAP& bitmap, const PixelFormat& format, uint8_t* planes[3]) {
    MUtilsGetOrgPtr(place, bitmap, format, planes);
}

void GetNewPtr(const __tag_rect& place, const MBITMAP& bitmap, __tag_point at, const PixelFormat& format,
               uint8_t* planes[3]) {
    // MUtils takes a rectangle, of which an empty one at the point is enough.
    MUtilsGetNewPtr(place, bitmap, {at.x, at.y, at.x, at.y}, format, planes);
}

Result ConvertImageMask2RGBA(const MBITMAP* image, const MBITMAP* mask, MBITMAP* rgba, const __tag_rect* from,
                             const __tag_rect* to) {
    const Patch colors = cornerPatch(image, from), alpha = cornerPatch(mask, from), out = cornerPatch(rgba, to);
    if (!is24Bit(colors.colorId) || alpha.colorId != kColorCoverage || out.colorId != kColorRgba32 ||
        out.place != colors.place)
        return kBadArgument;
    // Alpha comes after the colours, so that the mask has the last word on the fourth byte.
    convert(out, colors);
    setAlpha(out, alpha);
    return kOk;
}

Result ExtractMaskFromRGBA(const MBITMAP* rgba, MBITMAP* mask, const __tag_rect* from, const __tag_rect* to) {
    const Patch in = cornerPatch(rgba, from), out = cornerPatch(mask, to);
    if (in.colorId != kColorRgba32 || out.colorId != kColorCoverage || in.place != out.place) return kBadArgument;
    for (int32_t y = 0; y < out.height(); ++y)
        for (int32_t x = 0; x < out.width(); ++x) *out.pixel(x, y) = in.pixel(x, y)[3];
    return kOk;
}

Result BitmapCropRotFlipResample(MBITMAP* to, const MBITMAP* from, const __tag_rect* toRect, const __tag_rect* fromRect,
                                 int32_t rotation, uint32_t flip) {
    if (!to || !from || rotation < 0 || rotation > 270 || rotation % 90) return kBadArgument;
    // Comes before the rectangle checks, which would report a bitmap without width or height as a
    // bad argument instead.
    if (std::min({to->width, to->height, from->width, from->height}) < 1) return kUnsupported;
    if (!holds(to, toRect) || !holds(from, fromRect)) return kBadArgument;
    MBITMAP target, source;
    ZEL_TRY(viewOf(*to, *toRect, target));
    ZEL_TRY(viewOf(*from, *fromRect, source));

    MPPParam param = {};
    // With alpha on either side each target pixel takes one source pixel whole, so colours and
    // alpha of neighbours are not mixed.
    param.resample =
        to->colorId == kColorRgba32 || from->colorId == kColorRgba32 ? kResampleNearest : kResampleBilinear;
    param.rotate = orientationOf(rotation, flip);
    param.stageMode = kBlocksAndRim;
    param.alpha = 255;
    // The sizes are those of the views, so MPP sees each rectangle as a whole picture and scales
    // one to the other.
    const MPPFormat targetFormat = {target.colorId, target.width, target.height, nullptr};
    const MPPFormat sourceFormat = {source.colorId, source.width, source.height, nullptr};
    MPPHandle conversion;
    ZEL_TRY(MPPCreate(&targetFormat, &sourceFormat, &param, &conversion));
    // The result is kept rather than returned at once, because the conversion has to be destroyed
    // after a failure too.
    const Result result = MPProcess(conversion, target.plane, nullptr, target.pitch, source.plane, source.pitch);
    MPPDestroy(conversion);
    return result;
}

Result BitmapResample(MBITMAP* to, const MBITMAP* from) {
    if (!to || !from) return kBadArgument;
    const __tag_rect toRect = {0, 0, to->width, to->height}, fromRect = {0, 0, from->width, from->height};
    return BitmapCropRotFlipResample(to, from, &toRect, &fromRect, 0, 0);
}

Result GetExifRotFlipInfo(ZMCMHandle manager, MStreamHandle stream, int32_t* rotation, uint32_t* flip) {
    if (!rotation || !flip) return kBadArgument;
    *rotation = 0;
    *flip = 0;
    MdExifHandle exif;
    // Both outputs are already 0 here, so any failure from now on means no turn and no flip.
    ZEL_TRY(MdExifCreate(manager, stream, &exif));
    uint16_t orientation = 0;
    int32_t size = sizeof(orientation);
    const Result result = MdExifGetFieldData(exif, kOrientationTag, &orientation, &size);
    MdExifDestroy(exif);
    ZEL_TRY(result);

    // Indexed by the EXIF orientation, with 0 treated like 1, upright. A 6 asks for a quarter turn
    // clockwise, and a 5 for the same with a left-right flip. From 9 on there is no entry and the
    // call fails.
    constexpr struct {
        int32_t rotation;
        uint32_t flip;
    } kTurns[] = {{0, 0},
                  {0, 0},
                  {0, kMirrorLeftRight},
                  {180, 0},
                  {0, kMirrorTopBottom},
                  {90, kMirrorLeftRight},
                  {90, 0},
                  {90, kMirrorTopBottom},
                  {270, 0}};
    if (orientation >= std::size(kTurns)) return kFailed;
    *rotation = kTurns[orientation].rotation;
    *flip = kTurns[orientation].flip;
    return kOk;
}

Result GetExifRotFlipInfo(ZMCMHandle manager, const char* path, int32_t* rotation, uint32_t* flip) {
    const OwnedStreamHandle file(MStreamOpenFromFileS(path, kOpenToRead));
    return file ? GetExifRotFlipInfo(manager, file.get(), rotation, flip) : kOpenFailed;
}

Result DumpMBitmap(const MBITMAP* bitmap, int32_t index) {
    if (!bitmap || !bitmap->plane[0]) return kOk;
    const char* const kind = bitmap->colorId == kColorRgb24    ? "rgb24"
                             : bitmap->colorId == kColorRgba32 ? "rgb32"
                                                               : "rgb";
    char path[96];
    std::snprintf(path, sizeof(path), "/sdcard/%dx%d_lektamor_pagedata_%05d.%s", bitmap->width, bitmap->height, index,
                  kind);
    const OwnedStreamHandle file(MStreamOpenFromFileS(path, kOpenEmpty));
    // Only the first plane is written, in full rows with their padding. An rgb24 bitmap 10 pixels
    // wide with a pitch of 32 has 2 bytes to skip after each row, and the file name does not give
    // the pitch.
    MStreamWrite(file.get(), bitmap->plane[0], uint32_t(bitmap->height) * uint32_t(bitmap->pitch[0]));
    return kOk;
}

}  // namespace DozezUveraEngine::CUtil
