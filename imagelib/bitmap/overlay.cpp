/*
 * Loads a picture over what a bitmap already shows, so that transparent parts keep the old pixels.
 * load() sets up the decoder and decides whether blending is needed. If so, blend() either lets
 * the decoder's frame go straight into the bitmap or decodes to BGRA at the bitmap's size and
 * merges that line by line. The s_Merger functions do this last step and can also be called on
 * their own. Bitmaps with an alpha channel are decoded without blending.
 */
#include <cstring>

#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/results.h"
#include "imagelib/bitmap/rgb565.h"
#include "imagelib/components/stream_reader.h"

namespace {

// An alpha of 255 needs its own case, because the shift divides by 256: 255 over 0 would end at
// 255 * 255 >> 8 = 254. For smaller alphas the result stays between the old value and the colour,
// so the cast loses nothing.
void blendOver(uint8_t target[3], const uint8_t* pixel, const int order[3]) {
    const int alpha = pixel[3];
    for (int i = 0; i < 3; ++i) {
        const int color = pixel[order[i]];
        target[i] = uint8_t(alpha == 255 ? color : target[i] + ((color - target[i]) * alpha >> 8));
    }
}

// Sources are BGRA, so the forward order suits targets that begin with blue and the backward order
// those that begin with red.
constexpr int kForward[3] = {0, 1, 2}, kBackward[3] = {2, 1, 0};

void mergeBytes(int32_t width, uint8_t* target, const uint8_t* source, const int order[3]) {
    // Pixels with alpha 0 are skipped, which leaves the background bytes untouched. A width of 0
    // or less does nothing.
    for (; width > 0; --width, target += 3, source += 4)
        if (source[3]) blendOver(target, source, order);
}

void merge565(int32_t width, uint8_t* target, const uint8_t* source, const int order[3]) {
    for (; width > 0; --width, target += 2, source += 4) {
        if (!source[3]) continue;
        uint16_t word;
        // Copied through memcpy because a byte pointer doesn't promise the alignment of a 16-bit
        // word.
        std::memcpy(&word, target, 2);
        uint8_t fields[3];
        unpack565(word, fields);
        blendOver(fields, source, order);
        word = packed565(fields);
        std::memcpy(target, &word, 2);
    }
}

// Width and height come from the bitmap alone, so over must be at least as large.
Result merge(const MBITMAP& bitmap, const MBITMAP& over) {
    return s_MergerBuffer(bitmap.width, bitmap.height, bitmap.plane[0], bitmap.colorId, bitmap.pitch[0], over.plane[0],
                          over.colorId, over.pitch[0]);
}

// Expects the decoder to be set to BGRA already, which load() does before it calls this.
Result blend(ZMCMHandle manager, CodecDecoder& decoder, const Delivery& delivery, const MBITMAP& bitmap) {
    if (delivery.isFrame && delivery.output == sizeOf(bitmap)) return s_Decode_Trans(decoder, delivery, bitmap, true);
    OwnedBitmap decoded;
    // The intermediate has the bitmap's size, so scaling happens while decoding and the merge can
    // go pixel by pixel.
    ZEL_TRY(decoded.allocate(kColorBgra32, bitmap.width, bitmap.height));
    ZEL_TRY(decodeScaled(manager, decoder, delivery, decoded));
    return merge(bitmap, decoded);
}

Result load(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap) {
    if (!manager || !stream || !bitmap || !bitmap->colorId) return kBadArgument;
    ZEL_TRY(chooseFormat(manager, stream, bitmap->colorId, &fileFormat));
    // keep has to exist before the seek moves the stream from where the caller left it. Being
    // declared before decoder, it is also destroyed after it.
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, stream, 0, &decoder.handle));
    __tag_size image = {};
    ZEL_TRY(decoder.get(kPropImageSize, image));
    LoadTarget target(*bitmap);
    // The bitmap's size is first read after prepare(); before that load() uses just its colour id.
    ZEL_TRY(target.prepare(image));

    const bool exact = askForSize(decoder, fileFormat, sizeOf(*bitmap));
    Delivery delivery;
    ZEL_TRY(readDelivery(decoder, fileFormat, sizeOf(*bitmap), exact, &delivery));
    // A frame that is scaled must not take the background around it along.
    const bool showsBackground = delivery.transparent || (delivery.isFrame && delivery.output != sizeOf(*bitmap));
    // A target with alpha can hold the transparency itself. Otherwise the decoder must deliver
    // BGRA, even for an opaque frame, when that frame is scaled.
    const bool blends = showsBackground && colorFamily(bitmap->colorId) != kFamilyRgbAlpha;
    ZEL_TRY(askForColor(decoder, blends ? kColorBgra32 : bitmap->colorId));
    // A new colour makes the decoder forget its frame.
    if (delivery.isFrame) decoder.get(kPropGifFrame, delivery.frame);

    // Either path's result goes through finish(), so a failed decode reaches target as well.
    return target.finish(blends ? blend(manager, decoder, delivery, *bitmap)
                                : decodeScaled(manager, decoder, delivery, *bitmap));
}

}  // namespace

Result s_MergerLine(int32_t width, uint8_t* destination, uint32_t destinationColor, const uint8_t* source,
                    uint32_t sourceColor) {
    // Both checks come before the first write, so a refused line leaves the destination as it was.
    if (!destination || !source || sourceColor != kColorBgra32) return kBadArgument;
    switch (destinationColor) {
        case kColorBgr24:
            mergeBytes(width, destination, source, kForward);
            return kOk;
        case kColorRgb24:
            mergeBytes(width, destination, source, kBackward);
            return kOk;
        case kColorRgb565:
            merge565(width, destination, source, kBackward);
            return kOk;
        case kColorBgr565:
            merge565(width, destination, source, kForward);
            return kOk;
        default:
            return kBadArgument;
    }
}

Result s_MergerBuffer(int32_t width, int32_t height, uint8_t* destination, uint32_t destinationColor,
                      int32_t destinationPitch, const uint8_t* source, uint32_t sourceColor, int32_t sourcePitch) {
    // Offsets are computed in ptrdiff_t, since row times pitch can exceed 32 bits in large
    // pictures. The colours are the same for every line, so an unsupported one fails at the first.
    // A height of 0 succeeds without looking at the pointers.
    for (int32_t y = 0; y < height; ++y)
        ZEL_TRY(s_MergerLine(width, destination + ptrdiff_t{y} * destinationPitch, destinationColor,
                             source + ptrdiff_t{y} * sourcePitch, sourceColor));
    return kOk;
}

Result MdBitmapLoadWithTransColor(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap) {
    return narrowed(load(manager, stream, fileFormat, bitmap), g_dwLoadReturn);
}

Result MdBitmapLoadWithTransColor2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap) {
    // Checked before withFile(), so that a missing bitmap doesn't cost opening the file.
    if (!path || !bitmap) return kBadArgument;
    return withFile(
        path, [&](MStreamHandle stream) { return MdBitmapLoadWithTransColor(manager, stream, fileFormat, bitmap); });
}
