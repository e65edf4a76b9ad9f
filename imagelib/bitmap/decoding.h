#pragma once

#include <algorithm>

#include "imagelib/bitmap/owned.h"
#include "imagelib/bitmap/streams.h"
#include "imagelib/codec/decode.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/planes.h"

// What all loads share: a decoder that ends with them, and its lines on their way into a bitmap.

inline bool is565(uint32_t colorId) { return colorId == kColorRgb565 || colorId == kColorBgr565; }

template <class Handle, auto Set, auto Get, auto Lines, auto Destroy>
class OpenDecoder {
public:
    OpenDecoder() = default;
    ~OpenDecoder() { close(); }
    OpenDecoder(const OpenDecoder&) = delete;
    OpenDecoder& operator=(const OpenDecoder&) = delete;

    Result close() { return handle ? Destroy(std::exchange(handle, nullptr)) : kOk; }

    template <class Value>
    Result set(uint32_t id, Value value) {
        return Set(handle, id, &value, sizeof(value));
    }
    // Leaves the value alone when the decoder doesn't know.
    template <class Value>
    Result get(uint32_t id, Value& value) {
        Value found = {};
        const uint32_t result = Get(handle, id, &found, sizeof(found));
        if (result == kOk) value = found;
        return result;
    }
    Result lines(const Planes& planes, int32_t* first, int32_t* count) {
        return Lines(handle, planes.plane, planes.pitch, first, count);
    }

    // So many lines from the top of the output region. Decoders may bring fewer in one call.
    Result decode(const MBITMAP& bitmap, int32_t wanted) {
        PlaneLayout layout;
        ZEL_TRY(PlaneLayout::of(bitmap.colorId, &layout));
        for (int32_t done = 0; done < wanted;) {
            int32_t first = done, count = wanted - done;
            ZEL_TRY(lines(planesOf(bitmap).at(layout, 0, done), &first, &count));
            if (count < 1) return kReadFailed;
            done += std::min(count, wanted - done);
        }
        return kOk;
    }

    Handle handle = nullptr;
};

using CodecDecoder = OpenDecoder<MCodecHandle, MCodec_SetProp, MCodec_GetProp, MCodec_DecodeScanlines, MCodec_Destroy>;
using ImageDecoder = OpenDecoder<MIDecHandle, MIDec_SetProp, MIDec_GetProp, MIDec_Scanlines, MIDec_Destroy>;

// How a decoder brings its picture once region, size and colour are set.
struct Delivery {
    __tag_size output = {};  // of the whole picture, which isn't always the size that was asked for
    int32_t passes = 1;
    bool transparent = false;
    bool inOrder = false;  // each line once, from the top, and as few in a call as one likes
    // An animation's frame covers a part of the output, and comes line by line.
    bool isFrame = false;
    GIFFrameInfo frame = {};
};

// Region, size and resampling, in the order that matters. Answers whether the decoder keeps to exactly this size. PNG
// decoders could, but they leave pixels out, so they are not asked.
bool askForSize(CodecDecoder& decoder, uint32_t fileFormat, __tag_size size);
Result askForColor(CodecDecoder& decoder, uint32_t colorId);
Result readDelivery(CodecDecoder& decoder, uint32_t fileFormat, __tag_size size, bool exact, Delivery* delivery);

// Decodes into a bitmap of the output's size. With `merge` a frame's lines are 0x37000777 and blended over the bitmap.
Result s_Decode_Trans(CodecDecoder& decoder, const Delivery& delivery, const MBITMAP& bitmap, bool merge);
inline Result s_Decode(CodecDecoder& decoder, const Delivery& delivery, const MBITMAP& bitmap) {
    return s_Decode_Trans(decoder, delivery, bitmap, false);
}

// Decodes into a bitmap of any size. What becomes smaller is averaged. A frame that needs a size lies on white, if
// asked for, or on nothing.
Result decodeScaled(ZMCMHandle manager, CodecDecoder& decoder, Delivery delivery, MBITMAP& bitmap,
                    bool onWhite = false);

// Every pixel white and opaque: what shows where an animation's frame has none.
void whiten(const MBITMAP& bitmap);

// Blends 0x37000777 pixels over packed RGB ones, by their alpha. 2 for other colour ids.
Result s_MergerLine(int32_t width, uint8_t* destination, uint32_t destinationColor, const uint8_t* source,
                    uint32_t sourceColor);
Result s_MergerBuffer(int32_t width, int32_t height, uint8_t* destination, uint32_t destinationColor,
                      int32_t destinationPitch, const uint8_t* source, uint32_t sourceColor, int32_t sourcePitch);

// The format, detected where it is 0. 2 for formats that cannot be loaded, 3 for YUV out of anything but a JPEG.
Result chooseFormat(ZMCMHandle manager, MStreamHandle stream, uint32_t colorId, uint32_t* fileFormat);

// Runs a load on a file.
template <class Load>
Result withFile(const char* path, const Load& load) {
    const OwnedStream stream(MStreamOpenFromFileS(path, kOpenToRead));
    return stream ? load(stream) : kOpenFailed;
}
