#pragma once

#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/encoding.h"

// From a JPEG decoder into an encoder without ever holding the whole picture.

// The decoder is set up for the scaled picture; the window is the part of it that is written. Without an encoder the
// bands are only decoded.
inline Result copyBands(CodecDecoder& decoder, const __tag_rect& window, uint32_t colorId, int32_t bandLines,
                        CodecEncoder* encoder) {
    OwnedBitmap band;
    // A band that begins between two chroma lines may touch one more of them.
    ZEL_TRY(band.allocate(colorId, widthOf(window), bandLines + 2));
    for (int32_t top = window.top; top < window.bottom;) {
        int32_t first = top, lines = std::min(bandLines, window.bottom - top);
        decoder.set(kPropOutputRegion, __tag_rect{window.left, top, window.right, top + lines});
        ZEL_TRY(decoder.lines(planesOf(band), &first, &lines));
        if (lines < 1) return kReadFailed;
        if (encoder) ZEL_TRY(encoder->encode(band, lines));
        top += lines;
    }
    return kOk;
}
