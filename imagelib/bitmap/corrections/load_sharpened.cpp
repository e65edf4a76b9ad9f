/*
 * Loads a picture into a bitmap of its own and sharpens it from there into the caller's.
 * loadSharpened opens a decoder just to learn size, colour and alpha, has LoadTarget prepare the
 * caller's bitmap, and leaves the decoding to MdBitmapLoad. The public functions wrap it: one
 * narrows its result, one may put a thumbnail in place of the photo, and one opens a path first.
 */
#include "imagelib/bitmap/corrections/corrections.h"
#include "imagelib/bitmap/corrections/filter.h"
#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/results.h"
#include "imagelib/bitmap/thumbnail.h"
#include "imagelib/components/stream_reader.h"

namespace {

// The file's own colours, so that nothing is converted before it is sharpened. Palettes and their like can't be.
// Transparent pixels come as the bitmap will show them: what colour they have in the file is not meant to be seen.
uint32_t colorToSharpen(uint32_t fileColor, bool isTransparent, uint32_t wanted) {
    MIPPixelInfo info;
    // A nonzero answer means that the file's colour has no pixel description, so the bitmap's own
    // colour is loaded.
    if (mbf_GetPixInfo(fileColor, &info)) return wanted;
    if (!isTransparent) return fileColor;
    return colorFamily(wanted) == kFamilyRgbAlpha ? kColorRgba32 : kColorRgb24;
}

Result loadSharpened(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap, uint32_t amount) {
    if (!manager || !stream || !bitmap || !bitmap->colorId || amount > kMostAmount) return kBadArgument;
    // Reading starts at 0 wherever the caller has left the stream, and the caller's position is
    // back after the return.
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    __tag_size image = {};
    uint32_t fileColor = 0, isTransparent = 0;
    {
        // The block ends this decoder before MdBitmapLoad reads the same stream.
        CodecDecoder decoder;
        ZEL_TRY(MCodec_DecodeCreate(manager, stream, 0, &decoder.handle));
        ZEL_TRY(decoder.get(kPropImageSize, image));
        ZEL_TRY(decoder.get(kPropSourceColor, fileColor));
        // A failure here is no error: the flag stays 0 and the picture counts as opaque.
        decoder.get(kPropHasAlpha, isTransparent);
    }
    LoadTarget target(*bitmap);
    // Has to come before loadIn, which takes its size from the bitmap. One without a size has the
    // picture's from here on.
    ZEL_TRY(target.prepare(image));
    OwnedBitmap loaded;
    const auto loadIn = [&](uint32_t color) {
        ZEL_TRY(loaded.allocate(color, bitmap->width, bitmap->height));
        return MdBitmapLoad(manager, stream, fileFormat, &loaded);
    };
    Result result = loadIn(colorToSharpen(MdUtilsOldColorID2New(fileColor), isTransparent, bitmap->colorId));
    // JPEG files can have chroma in sizes that no bitmap is loaded with.
    if (result == kUnsupported) result = loadIn(bitmap->colorId);
    ZEL_TRY(result);
    return target.finish(MdUtilsSharpen(manager, &loaded, bitmap, amount));
}

}  // namespace

Result MdBitmapLoadSharpen(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                           uint32_t amount) {
    return narrowed(loadSharpened(manager, stream, fileFormat, bitmap, amount), g_dwLoadReturn);
}

Result MdBitmapLoadFastSharpen(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                               uint32_t amount) {
    return loadFromThumbnailOr(manager, stream, fileFormat, bitmap,
                               [&](MStreamHandle picture, uint32_t format, MBITMAP* target) {
                                   return MdBitmapLoadSharpen(manager, picture, format, target, amount);
                               });
}

Result MdBitmapLoadFastSharpen2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap,
                                uint32_t amount) {
    if (!path || !bitmap) return kBadArgument;
    return withFile(path, [&](MStreamHandle stream) {
        return MdBitmapLoadFastSharpen(manager, stream, fileFormat, bitmap, amount);
    });
}
