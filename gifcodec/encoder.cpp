/*
 * Writes GIF files frame by frame to a stream. Frames arrive in two ways: as 24-bit lines, which
 * are gathered and reduced to 256 colours once the last one is in, or as ready indices with a
 * palette set beforehand. Both ways use up what was said about the next frame and end in
 * writeFrame, which puts the file's prologue first if it isn't out yet. So the loop count must be
 * set before the first frame is written, and a frame's record and delay before its pixels. The
 * first failed write is kept and stops later ones, and destroy adds the trailer and reports it.
 */
#include <algorithm>
#include <cstring>

#include "gifcodec/gifcodec.h"
#include "gifcodec/lzw_encode.h"
#include "imagelib/components/instance.h"
#include "imagelib/components/properties.h"
#include "imagelib/palette/palette.h"
#include "imagelib/pixels/color_id.h"
#include "platform/bytes.h"

namespace {

constexpr int32_t kColors = 256;
constexpr uint8_t kTrailer = 0x3B;

struct GifEncoder : ComponentInstance {
    MStreamHandle stream = nullptr;
    uint16_t width = 0, height = 0;
    int32_t loopCount = 0;
    int32_t algorithm = kQuantMedianCut;
    bool begun = false;
    Result failure = kOk;

    // What was said about the next frame.
    GIFFrameInfo next = {};
    bool hasNext = false;
    // Negative means none was set. Otherwise it wins over the delay in the record, whichever of
    // the two was set last.
    int32_t delay = -1;  // that of the record
    uint8_t palette[4 * kColors] = {};

    // The frame whose lines are coming in, 24 bits a pixel.
    GIFFrameInfo frame = {};
    Block lines;
    // Zero between frames. Anything else means that a frame is unfinished, which bars index frames
    // and makes destroy fail.
    int32_t linesDone = 0;
};

GifEncoder& encoderOf(MComponentHandle component) { return *static_cast<GifEncoder*>(component); }

// Does nothing after a failure, so callers may write on and look at the result once, as destroy
// does.
Result write(GifEncoder& encoder, const void* bytes, uint32_t count) {
    if (!encoder.failure && MStreamWrite(encoder.stream, bytes, count) != count) encoder.failure = kWriteFailed;
    return encoder.failure;
}

// Always 32 bytes, so that whoever joins the frames of several streams knows where they begin.
Result begin(GifEncoder& encoder) {
    if (encoder.begun) return encoder.failure;
    // Set before writing, so that a prologue which failed halfway isn't written a second time.
    encoder.begun = true;
    uint8_t prologue[32] = {'G', 'I', 'F', '8', '9', 'a'};
    storeLittle16(prologue + 6, encoder.width);
    storeLittle16(prologue + 8, encoder.height);
    prologue[10] = 0x70;  // 8 bits a channel, no global table
    uint8_t* const block = prologue + 13;
    block[0] = 0x21;
    // Both blocks take 19 bytes after the 13 of the header. Here that is 1 + 15 + 2 for the count
    // and a closing zero, below 1 + 17 and a closing zero; the zeros come from the array's
    // initialiser. A text of another length would move the first frame away from byte 32.
    if (encoder.loopCount) {
        std::memcpy(block + 1, "\xFF\x0BNETSCAPE2.0\x03\x01", 15);
        // Zero stands for endless in this extension, so -1 is clamped to it. A loop count of 0
        // doesn't get here.
        storeLittle16(block + 16, uint16_t(std::clamp(encoder.loopCount, 0, 65535)));
    } else {
        // Without the extension players show the frames once.
        std::memcpy(block + 1,
                    "\xFE\x0F"
                    "An animated GIF",
                    17);
    }
    return write(encoder, prologue, sizeof(prologue));
}

// Using the record up keeps one frame's place, delay and transparency from leaking into the next.
// Without a record the frame covers the whole screen.
GIFFrameInfo takeNextFrame(GifEncoder& encoder) {
    GIFFrameInfo frame = encoder.next;
    if (!encoder.hasNext) {
        frame.width = encoder.width;
        frame.height = encoder.height;
    }
    if (encoder.delay >= 0) frame.delay = uint16_t(encoder.delay);
    encoder.next = {};
    encoder.hasNext = false;
    encoder.delay = -1;
    return frame;
}

// The palette must have 256 entries of four bytes, and pitch is the distance between rows of
// indices. The head is 8 bytes of graphic control, 10 of image descriptor and 768 of colours. Rows
// go out from top to bottom, whatever the record says of interlacing.
Result writeFrame(GifEncoder& encoder, const GIFFrameInfo& frame, const uint8_t* palette, const uint8_t* indices,
                  int32_t pitch) {
    ZEL_TRY(begin(encoder));
    uint8_t head[18 + 3 * kColors] = {0x21, 0xF9, 4};
    // Disposal 2 with transparency gives 2 << 2 | 1 = 9. The mask keeps a larger disposal out of
    // the reserved bits.
    head[3] = uint8_t((frame.disposal & 7) << 2 | (frame.hasTransparency != 0));
    storeLittle16(head + 4, frame.delay);
    head[6] = frame.transparentIndex;
    uint8_t* const image = head + 8;
    image[0] = 0x2C;
    storeLittle16(image + 1, frame.left);
    storeLittle16(image + 3, frame.top);
    storeLittle16(image + 5, frame.width);
    storeLittle16(image + 7, frame.height);
    image[9] = 0x87;  // a table of its own with 256 colours
    // Turns blue, green, red into the file's red, green, blue: an entry 1, 2, 3, 0 is written as
    // 3, 2, 1.
    for (int32_t i = 0; i < kColors; ++i)
        for (int c = 0; c < 3; ++c) head[18 + 3 * i + c] = palette[4 * i + 2 - c];
    ZEL_TRY(write(encoder, head, sizeof(head)));
    return encoder.failure = gif::writeLzw(encoder.stream, indices, pitch, frame.width, frame.height);
}

// Frees the quantiser on each of the early returns in reduceAndWrite. A copy would free the same
// handle twice, so copying is barred.
struct QuantHandle {
    explicit QuantHandle(int32_t algorithm) : handle(ZMQuant_CreatePalette(algorithm)) {}
    ~QuantHandle() { ZMQuant_DestroyPalette(handle); }
    QuantHandle(const QuantHandle&) = delete;
    QuantHandle& operator=(const QuantHandle&) = delete;
    const ZMQuantHandle handle;
};

Result reduceAndWrite(GifEncoder& encoder) {
    const GIFFrameInfo& frame = encoder.frame;
    // Rows without padding, just as encodeLines packs them; the two must change together.
    const int32_t pitch = 3 * frame.width;
    const uint8_t* const pixels = encoder.lines.data();
    const QuantHandle quantiser(encoder.algorithm);
    Block indices;
    if (!quantiser.handle || !indices.reserve(size_t(frame.width) * frame.height)) return kNoMemory;
    uint8_t palette[4 * kColors] = {};
    if (encoder.algorithm == kQuantWu) {
        // The table of the process is not for components, which may work side by side.
        Block workArea;
        if (!workArea.reserve(kWuWorkBytes)) return kNoMemory;
        ZEL_TRY(ZMQuant_AsynGetPalette(quantiser.handle, pixels, pitch, frame.width, frame.height, kColors, palette,
                                       workArea.data()));
    } else {
        ZEL_TRY(ZMQuant_GetPalette(quantiser.handle, pixels, pitch, frame.width, frame.height, kColors, palette));
    }
    ZEL_TRY(ZMQuant_Remapfloyd(quantiser.handle, pixels, pitch, indices.data(), frame.width, frame.width, frame.height,
                               palette));
    return writeFrame(encoder, frame, palette, indices.data(), frame.width);
}

Result init(MComponentHandle component, MEncCreateInfo* info) {
    if (!component || !info || !info->stream || !info->width || !info->height) return kBadArgument;
    // The header has 16 bits for each side. The stream is set only after these checks, so destroy
    // can tell by it whether there is a file to finish.
    if (info->width > 65535 || info->height > 65535) return kBadArgument;
    GifEncoder& encoder = encoderOf(component);
    encoder.stream = info->stream;
    encoder.width = uint16_t(info->width);
    encoder.height = uint16_t(info->height);
    return kOk;
}

Result destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    GifEncoder& encoder = encoderOf(component);
    Result result = kOk;
    if (encoder.stream) {
        // A file without frames still gets its prologue before the trailer.
        begin(encoder);
        write(encoder, &kTrailer, 1);
        if (!encoder.failure && !MStreamFlush(encoder.stream)) encoder.failure = kWriteFailed;
        // A write failure goes before an unfinished frame. The result is settled here because the
        // encoder is gone after destroyInstance.
        result = encoder.failure ? encoder.failure : encoder.linesDone ? kFailed : kOk;
    }
    destroyInstance(&encoder);
    return result;
}

// Even the question for the band format comes through setProp, which writes its answer into the
// value.
Result getProp(MComponentHandle, uint32_t, void*, int32_t) { return kUnsupported; }

// Sizes of palettes and indices are no numbers of bytes: callers say how many colours, and how many rows.
Result setProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    GifEncoder& encoder = encoderOf(component);
    int32_t number = 0;
    switch (id) {
        case kPropBandColor:
            return giveValue(uint32_t{kOldBgr24}, value, size);
        case kPropLoopCount:
            return takeValue(encoder.loopCount, value, size) ? kOk : kBadArgument;
        case kPropFrameCount:
        case kPropUsePalette:
            return kOk;
        case kPropPaletteAlgorithm:
            if (!takeValue(number, value, size) || number < kQuantMedianCut || number > kQuantWu) return kBadArgument;
            encoder.algorithm = number;
            return kOk;
        case kPropFrameDelay:
            if (!takeValue(number, value, size)) return kBadArgument;
            // Clamping at 0 also keeps a negative delay from reading as none set.
            encoder.delay = std::clamp(number, 0, 65535);
            return kOk;
        case kPropEncodeGifFrame: {
            // Read into a local first, so that a refused record leaves the earlier one in place.
            GIFFrameInfo frame;
            if (!takeValue(frame, value, size) || !frame.width || !frame.height) return kBadArgument;
            encoder.next = frame;
            encoder.hasNext = true;
            return kOk;
        }
        case kPropEncoderPalette:
            if (size != kColors) return kBadArgument;
            // The size counts colours, yet 1024 bytes are read from the value.
            std::memcpy(encoder.palette, value, sizeof(encoder.palette));
            return kOk;
        case kPropIndexPixels: {
            if (!encoder.stream || encoder.linesDone) return kNotReady;
            const int32_t height = encoder.hasNext ? encoder.next.height : encoder.height;
            // Checked before takeNextFrame, so that a wrong number of rows doesn't use up the
            // record.
            if (size != height) return kBadArgument;
            const GIFFrameInfo frame = takeNextFrame(encoder);
            // Index rows are padded to a multiple of four: 5 pixels take 8 bytes, 8 pixels take 8.
            return writeFrame(encoder, frame, encoder.palette, static_cast<const uint8_t*>(value),
                              (frame.width + 3) & ~3);
        }
        default:
            return kUnsupported;
    }
}

// The colours of a frame are chosen when all of it is there.
Result encodeLines(MComponentHandle component, const uint8_t* const* planes, const int32_t* pitches,
                   int32_t* lineCount) {
    if (!component || !planes || !planes[0] || !pitches || !lineCount) return kBadArgument;
    GifEncoder& encoder = encoderOf(component);
    if (!encoder.stream) return kNotReady;
    ZEL_TRY(encoder.failure);
    GIFFrameInfo& frame = encoder.frame;
    if (!encoder.linesDone) {
        frame = takeNextFrame(encoder);
        // 24-bit pixels have no transparent colour.
        frame.hasTransparency = 0;
        // Worked out in 64 bits, as a screen of 65535 by 65535 needs about 12.9 billion bytes,
        // more than a 32-bit size can hold.
        const uint64_t bytes = uint64_t{3} * frame.width * frame.height;
        if (bytes > PTRDIFF_MAX || !encoder.lines.reserve(size_t(bytes))) return kNoMemory;
    }
    const size_t bytes = size_t{3} * frame.width;
    // Lines beyond the end of the frame are not taken, and the caller learns from lineCount how
    // many were. For 75 rows in bands of 16 the fifth call takes 11; a negative count takes none.
    const int32_t taken = std::min(*lineCount, frame.height - encoder.linesDone);
    for (int32_t y = 0; y < taken; ++y)
        std::memcpy(encoder.lines.data() + bytes * size_t(encoder.linesDone + y), planes[0] + ptrdiff_t{y} * pitches[0],
                    bytes);
    *lineCount = std::max(taken, 0);
    encoder.linesDone += *lineCount;
    if (encoder.linesDone < frame.height) return kOk;
    // Cleared before the frame is written, so that the next line starts a new frame and destroy
    // doesn't see an unfinished one.
    encoder.linesDone = 0;
    return reduceAndWrite(encoder);
}

constexpr ComponentName kName = {kGifEncoder, {1, 0, 0}, "GIF"};
constexpr MEncoderTable kTable = {init,    destroy, getTypeID<kName>, getVersionInfo<kName>,
                                  getProp, setProp, encodeLines};

}  // namespace

Result MEncoder_GIFCreate(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<GifEncoder>(manager, component, &kTable);
}
