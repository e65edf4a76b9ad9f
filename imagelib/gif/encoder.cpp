/*
 * Writes animated GIF files through a general MIEnc encoder. Creation opens that encoder on the
 * stream; some settings go straight to it as properties, while delay and loop count wait in the
 * struct until a frame is added. A frame is announced first, with its record and delay, and its
 * pixels follow: either BGR scanlines, or a palette and ready indices. The loop count goes out
 * with the first announcement, so it must be set before. Destroying the handle closes the inner
 * encoder and frees the wrapper.
 */
#include "imagelib/codec/encode.h"
#include "imagelib/components/block.h"
#include "imagelib/components/properties.h"
#include "imagelib/gif/gif.h"
#include "imagelib/pixels/color_id.h"

struct AGIFEncoder {
    MIEncHandle encoder = nullptr;
    int32_t loopCount = -1;
    int32_t delay = 10;  // 1/100 s
    // Stays set when one of the two header properties is refused, so the next frame sends both
    // again.
    bool headerPending = true;
    int32_t frameCount = 0;
};

namespace {

constexpr int32_t kMostFrames = 500;
constexpr int32_t kMostPixels = 65535;   // of a side
constexpr int32_t kFrameCountValue = 2;  // what components expect there, whatever the number of frames

template <class Value>
Result set(const AGIFEncoder& encoder, uint32_t id, Value value) {
    return MIEnc_SetProp(encoder.encoder, id, &value, sizeof(value));
}

// Keeps values in the range of the uint16_t fields that frameAt fills, so its casts lose nothing:
// sides from 1 to 65535, offsets from 0.
bool fits(int32_t width, int32_t height, int32_t left, int32_t top) {
    const auto isPlace = [](int32_t place) { return place >= 0 && place <= kMostPixels; };
    return width > 0 && height > 0 && isPlace(width) && isPlace(height) && isPlace(left) && isPlace(top);
}

Result announceFrame(AGIFEncoder& encoder, const GIFFrameInfo& frame) {
    if (encoder.headerPending) {
        ZEL_TRY(set(encoder, kPropLoopCount, encoder.loopCount));
        ZEL_TRY(set(encoder, kPropFrameCount, kFrameCountValue));
        encoder.headerPending = false;
    }
    ZEL_TRY(set(encoder, kPropEncodeGifFrame, frame));
    // Read anew for each frame, so a changed duration counts from the next frame on.
    return set(encoder, kPropFrameDelay, encoder.delay);
}

GIFFrameInfo frameAt(int32_t width, int32_t height, int32_t left, int32_t top) {
    // Zeroed first: a frame has no transparency unless the caller adds it afterwards.
    GIFFrameInfo frame = {};
    frame.left = uint16_t(left);
    frame.top = uint16_t(top);
    frame.width = uint16_t(width);
    frame.height = uint16_t(height);
    frame.bitsPerIndex = 8;
    frame.hasPalette = 1;
    return frame;
}

}  // namespace

Result MdUtilsAGIFEncode_Create(ZMCMHandle manager, MStreamHandle stream, int32_t width, int32_t height,
                                AGIFEncoderHandle* encoder) {
    if (!encoder) return kBadArgument;
    *encoder = nullptr;
    // The output is null by now, so a failure leaves the caller no handle.
    if (!manager || !stream || !fits(width, height, 0, 0)) return kBadArgument;
    auto* const made = makeIn<AGIFEncoder>(nullptr);
    if (!made) return kNoMemory;
    Result result = MIEnc_Create(manager, stream, kFormatGif, width, height, kColorBgr24, &made->encoder);
    if (result == kOk) result = set(*made, kPropColor, kColorBgr24);
    if (result != kOk) {
        MdUtilsAGIFEncode_Destroy(made);
        return result;
    }
    *encoder = made;
    return kOk;
}

Result MdUtilsAGIFEncode_Destroy(AGIFEncoderHandle encoder) {
    if (!encoder) return kOk;
    // The inner encoder can be null when MdUtilsAGIFEncode_Create failed to open it. The wrapper
    // is freed even if closing fails, and the result still tells of that.
    const Result result = encoder->encoder ? MIEnc_Destroy(encoder->encoder) : kOk;
    destroyIn(nullptr, encoder);
    return result;
}

Result MdUtilsAGIFEncode_SetDurationTime(AGIFEncoderHandle encoder, int32_t milliseconds) {
    if (!encoder) return kBadArgument;
    // 125 ms become 12 steps, and 9 ms become 0.
    encoder->delay = milliseconds / 10;
    return kOk;
}

Result MdUtilsAGIFEncode_SetLoopNum(AGIFEncoderHandle encoder, int32_t count) {
    if (!encoder) return kBadArgument;
    // Only stored here. announceFrame sends it once, so a change after that no longer reaches the
    // file.
    encoder->loopCount = count;
    return kOk;
}

Result MdUtilsAGIFEncode_SetAlgorithmType(AGIFEncoderHandle encoder, int32_t algorithm) {
    return encoder ? set(*encoder, kPropPaletteAlgorithm, algorithm) : kBadArgument;
}

Result MdUtilsAGIFEncode_UsePalette(AGIFEncoderHandle encoder, int32_t value) {
    return encoder ? set(*encoder, kPropUsePalette, value) : kBadArgument;
}

Result MdUtilsAGIFEncode_AddFrame(AGIFEncoderHandle encoder, const MBITMAP* bitmap, int32_t left, int32_t top) {
    // The 501st frame is refused here, before anything of it reaches the encoder.
    if (!encoder || !bitmap || encoder->frameCount >= kMostFrames) return kBadArgument;
    if (!fits(bitmap->width, bitmap->height, left, top)) return kBadArgument;
    ZEL_TRY(announceFrame(*encoder, frameAt(bitmap->width, bitmap->height, left, top)));
    int32_t lines = bitmap->height;
    ZEL_TRY(MIEnc_Scanlines(encoder->encoder, bitmap->plane, bitmap->pitch, &lines));
    ++encoder->frameCount;
    return kOk;
}

Result MdUtilsAGIFEncode_AddFrameWithData(AGIFEncoderHandle encoder, const AGIFPalette* palette, const uint8_t* indices,
                                          uint32_t, int32_t width, int32_t height, int32_t left, int32_t top) {
    if (!encoder || !palette || !indices || encoder->frameCount >= kMostFrames) return kBadArgument;
    if (!fits(width, height, left, top)) return kBadArgument;
    GIFFrameInfo frame = frameAt(width, height, left, top);
    if (palette->hasTransparency) {
        frame.hasTransparency = palette->hasTransparency;
        frame.transparentIndex = palette->transparentIndex;
    }
    ZEL_TRY(announceFrame(*encoder, frame));
    // The sizes are the number of colours and that of rows.
    ZEL_TRY(MIEnc_SetProp(encoder->encoder, kPropEncoderPalette, const_cast<uint8_t*>(palette->palette), 256));
    ++encoder->frameCount;
    return MIEnc_SetProp(encoder->encoder, kPropIndexPixels, const_cast<uint8_t*>(indices), height);
}
