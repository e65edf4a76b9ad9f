/*
 * Plays an animated GIF frame by frame onto a bitmap of the caller. Creation opens a decode handle
 * and reports the number of frames; each MdUtilsAGIFDecode_DecodeFrame then undoes the previous
 * frame as its disposal asks and draws the next one over what remains. The caller must therefore
 * hand in the same picture each time, unchanged between calls. The decoder carries over the
 * previous frame's place and disposal, and a saved copy of the pixels for frames that are to be
 * taken back.
 */
#include <algorithm>
#include <cstring>

#include "imagelib/bitmap/owned.h"
#include "imagelib/codec/decode.h"
#include "imagelib/components/block.h"
#include "imagelib/components/properties.h"
#include "imagelib/gif/gif.h"
#include "imagelib/pixels/color_id.h"

struct AGIFDecoder {
    ~AGIFDecoder() { MIDec_Destroy(handle); }

    MIDecHandle handle = nullptr;
    uint32_t colorId = 0;
    int32_t bits = 0;  // a pixel
    uint32_t index = 0;
    uint32_t previousDisposal = 0;
    __tag_rect previous = {};
    OwnedBitmap saved;  // what a frame that goes again has covered
    Block line;
};

namespace {

Result open(AGIFDecoder& decoder, ZMCMHandle manager, MStreamHandle stream, const __tag_size* outputSize,
            uint32_t* frameCount) {
    // Comes first because the bits of a pixel are needed for all later offsets, and an unknown
    // colour fails before the stream is opened.
    ZEL_TRY(MdUtilsFormatColorID(decoder.colorId, nullptr, nullptr, &decoder.bits, nullptr));
    ZEL_TRY(MIDec_Create(manager, stream, kFormatGif, &decoder.handle));
    if (outputSize) {
        __tag_size size = *outputSize;
        ZEL_TRY(MIDec_SetProp(decoder.handle, kPropOutputSize, &size, sizeof(size)));
    }
    uint32_t count = 0;
    ZEL_TRY(MIDec_GetProp(decoder.handle, kPropFrameCount, &count, sizeof(count)));
    if (frameCount) *frameCount = count;
    return kOk;
}

// Where a frame lies on the bitmap.
__tag_rect placeOf(const GIFFrameInfo& frame, const MBITMAP& bitmap) {
    // Cut to the bitmap: a frame at 90 with a width of 20 covers 90 to 100 on a bitmap 100 wide.
    // One that begins at 120 becomes 100 to 100, which clears nothing.
    return {std::min<int32_t>(frame.left, bitmap.width), std::min<int32_t>(frame.top, bitmap.height),
            std::min<int32_t>(frame.left + frame.width, bitmap.width),
            std::min<int32_t>(frame.top + frame.height, bitmap.height)};
}

void clear(const MBITMAP& bitmap, const __tag_rect& part, int32_t pixelBytes) {
    for (int32_t y = part.top; y < part.bottom; ++y)
        std::memset(bitmap.plane[0] + ptrdiff_t{y} * bitmap.pitch[0] + ptrdiff_t{part.left} * pixelBytes, 0,
                    size_t(part.right - part.left) * size_t(pixelBytes));
}

template <class Line>
void eachLine(const AGIFDecoder& decoder, const MBITMAP& bitmap, const Line& line) {
    // Goes row by row because the two bitmaps may differ in pitch. The bytes between the rows'
    // ends and the pitch aren't copied.
    const size_t bytes = size_t(bitmap.width) * size_t(decoder.bits) / 8;
    for (int32_t y = 0; y < bitmap.height; ++y)
        line(bitmap.plane[0] + ptrdiff_t{y} * bitmap.pitch[0],
             decoder.saved.plane[0] + ptrdiff_t{y} * decoder.saved.pitch[0], bytes);
}

// Acts on the frame drawn by the previous call. Disposals other than these two leave its pixels in
// place.
void dispose(const AGIFDecoder& decoder, const MBITMAP& bitmap) {
    if (decoder.previousDisposal == kGifToBackground) clear(bitmap, decoder.previous, decoder.bits / 8);
    if (decoder.previousDisposal == kGifToPrevious)
        eachLine(decoder, bitmap,
                 [](uint8_t* shown, const uint8_t* saved, size_t bytes) { std::memcpy(shown, saved, bytes); });
}

// The decode handle draws each row into a view of the bitmap that begins where the frame does.
Result drawFrame(AGIFDecoder& decoder, const GIFFrameInfo& frame, const MBITMAP& bitmap) {
    if (frame.left >= bitmap.width || frame.top >= bitmap.height) return kOk;
    MBITMAP window = {bitmap.colorId, bitmap.width - frame.left, bitmap.height - frame.top, {bitmap.pitch[0]}, {}};
    window.plane[0] =
        bitmap.plane[0] + ptrdiff_t{frame.left} * (decoder.bits / 8) + ptrdiff_t{frame.top} * bitmap.pitch[0];
    ZEL_TRY(MIDec_SetProp(decoder.handle, kPropCanvas, &window, sizeof(window)));
    // Rounded up to a multiple of 4, so a width of 10 takes 12 bytes. The line is a scratch buffer
    // used again for each row; the visible pixels go through the canvas set above.
    const int32_t pitch = (frame.width + 3) & ~3;
    if (!decoder.line.reserve(size_t(pitch) + 1)) return kNoMemory;
    for (int32_t left = frame.height; left > 0; --left) {
        uint8_t* const planes[3] = {decoder.line.data()};
        const int32_t pitches[3] = {pitch};
        int32_t done = 0, count = 1;
        ZEL_TRY(MIDec_Scanlines(decoder.handle, planes, pitches, &done, &count));
    }
    return kOk;
}

}  // namespace

Result MdUtilsAGIFDecode_Create(ZMCMHandle manager, MStreamHandle stream, uint32_t colorId,
                                const __tag_size* outputSize, uint32_t* frameCount, AGIFDecoderHandle* decoder) {
    if (!decoder) return kBadArgument;
    *decoder = nullptr;
    if (!manager || !stream) return kBadArgument;
    auto* const made = makeIn<AGIFDecoder>(nullptr);
    if (!made) return kNoMemory;
    made->colorId = colorId;
    if (const Result result = open(*made, manager, stream, outputSize, frameCount)) {
        destroyIn(nullptr, made);
        return result;
    }
    *decoder = made;
    return kOk;
}

Result MdUtilsAGIFDecode_DecodeFrame(AGIFDecoderHandle decoder, const MBITMAP* bitmap) {
    // The colour must be that of creation, since the pixel size was worked out from it.
    if (!decoder || !bitmap || !bitmap->plane[0] || bitmap->colorId != decoder->colorId) return kBadArgument;
    OwnedBitmap& saved = decoder->saved;
    // Allocated on the first call, in the size of that bitmap. Later bitmaps must have the same
    // size, or rows copied back would not match.
    if (!saved.plane[0]) ZEL_TRY(saved.allocate(bitmap->colorId, bitmap->width, bitmap->height));
    if (sizeOf(saved) != sizeOf(*bitmap)) return kBadArgument;

    GIFFrameInfo frame = {};
    // The frame is looked up before the bitmap is touched, so a failure here leaves the picture as
    // it was.
    ZEL_TRY(MIDec_SetProp(decoder->handle, kPropFrameIndex, &decoder->index, sizeof(decoder->index)));
    ZEL_TRY(MIDec_GetProp(decoder->handle, kPropGifFrame, &frame, sizeof(frame)));
    dispose(*decoder, *bitmap);
    // Must stand between dispose and drawFrame. Earlier, the copy would still contain the previous
    // frame and overwrite the pixels that dispose restores; later, it would contain the new frame
    // itself.
    if (frame.disposal == kGifToPrevious)
        eachLine(*decoder, *bitmap,
                 [](const uint8_t* shown, uint8_t* kept, size_t bytes) { std::memcpy(kept, shown, bytes); });
    ZEL_TRY(drawFrame(*decoder, frame, *bitmap));
    // Moves on after a successful draw, so a failed frame is tried again by the next call. Nothing
    // here returns to 0 after the last frame.
    ++decoder->index;
    decoder->previousDisposal = frame.disposal;
    decoder->previous = placeOf(frame, *bitmap);
    return kOk;
}

Result MdUtilsAGIFDecode_Destroy(AGIFDecoderHandle decoder) {
    destroyIn(nullptr, decoder);
    return kOk;
}
