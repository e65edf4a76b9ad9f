/*
 * Loads the thumbnail inside a picture's stream, reads its size, or does a fast load in which
 * loadFromThumbnailOr picks the stream to decode. The functions that take a path check their
 * pointers, open the file through withFile and go on to the stream functions. Results are narrowed
 * in the stream functions, so the path functions pass them on as they are. Variants without a fast
 * argument use 0.
 */
#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/results.h"
#include "imagelib/bitmap/thumbnail.h"
#include "imagelib/components/stream_reader.h"

namespace {

Result loadThumbnail(ZMCMHandle manager, MStreamHandle stream, MBITMAP* bitmap, uint32_t fast) {
    if (!stream || !bitmap) return kBadArgument;
    // Made before the seek, while the stream still stands where the caller left it.
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    const Thumbnail thumbnail(stream);
    if (thumbnail.result != kOk) return thumbnail.result;
    // The format is found from the thumbnail's own stream, not taken from the picture around it.
    uint32_t format = kFormatUnknown;
    ZEL_TRY(MdGetImgFileFormat(manager, thumbnail.stream, &format));
    return MdBitmapLoadEx(manager, thumbnail.stream, format, bitmap, fast);
}

Result readSize(ZMCMHandle manager, MStreamHandle stream, int32_t* width, int32_t* height) {
    if (!manager || !stream) return kBadArgument;
    // Either pointer may be null. Sizes are cleared here, so a failure further down leaves 0 x 0,
    // while a missing manager or stream leaves them untouched.
    if (width) *width = 0;
    if (height) *height = 0;
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    const Thumbnail thumbnail(stream);
    if (thumbnail.result != kOk) return thumbnail.result;
    MImgFileInfo info;
    ZEL_TRY(MdGetImgFileInfo(manager, thumbnail.stream, &info));
    if (width) *width = int32_t(info.width);
    if (height) *height = int32_t(info.height);
    return kOk;
}

}  // namespace

Result MdBitmapLoadJPEGThumbEx(ZMCMHandle manager, MStreamHandle stream, MBITMAP* bitmap, uint32_t fast) {
    return narrowed(loadThumbnail(manager, stream, bitmap, fast), g_dwLoadReturn);
}

Result MdBitmapLoadJPEGThumb(ZMCMHandle manager, MStreamHandle stream, MBITMAP* bitmap) {
    return MdBitmapLoadJPEGThumbEx(manager, stream, bitmap, 0);
}

Result MdBitmapLoadJPEGThumbEx2(ZMCMHandle manager, const char* path, MBITMAP* bitmap, uint32_t fast) {
    if (!path || !bitmap) return kBadArgument;
    return withFile(path, [&](MStreamHandle stream) { return MdBitmapLoadJPEGThumbEx(manager, stream, bitmap, fast); });
}

Result MdBitmapLoadJPEGThumb2(ZMCMHandle manager, const char* path, MBITMAP* bitmap) {
    return MdBitmapLoadJPEGThumbEx2(manager, path, bitmap, 0);
}

Result MdImgGetJPEGThumbSize(ZMCMHandle manager, MStreamHandle stream, int32_t* width, int32_t* height) {
    return narrowed(readSize(manager, stream, width, height), g_dwLoadReturn);
}

Result MdBitmapLoadFastEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                          uint32_t fast) {
    // Carries the manager and the fast setting along, so the choice of stream, format and target
    // is all that loadFromThumbnailOr has to supply.
    const auto load = [&](MStreamHandle picture, uint32_t format, MBITMAP* target) {
        return MdBitmapLoadEx(manager, picture, format, target, fast);
    };
    return narrowed(loadFromThumbnailOr(manager, stream, fileFormat, bitmap, load), g_dwLoadReturn);
}

Result MdBitmapLoadFast(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap) {
    return MdBitmapLoadFastEx(manager, stream, fileFormat, bitmap, 0);
}

Result MdBitmapLoadFastEx2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap, uint32_t fast) {
    if (!path || !bitmap) return kBadArgument;
    return withFile(
        path, [&](MStreamHandle stream) { return MdBitmapLoadFastEx(manager, stream, fileFormat, bitmap, fast); });
}

Result MdBitmapLoadFast2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap) {
    return MdBitmapLoadFastEx2(manager, path, fileFormat, bitmap, 0);
}
