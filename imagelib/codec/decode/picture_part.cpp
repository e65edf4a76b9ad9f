/*
 * Decodes a rectangle of a picture, shrunk by a zoom factor, into the caller's pixels in one call.
 * chooseWindow turns the rectangle into coordinates of the zoomed picture. The built-in JPEG
 * decoder then gets that window as properties and decodes just the part, while other decoders
 * deliver the whole picture into a temporary bitmap from which the part is picked.
 */
#include <algorithm>

#include "imagelib/codec/handles.h"

// A part of a picture, shrunk, in one call.

namespace {

struct Window {
    __tag_size whole;  // the picture's size after zooming
    __tag_rect part;   // of that
};

Result chooseWindow(const __tag_size& image, double zoom, const __tag_rect* rect, Window& window) {
    __tag_rect part = rect ? *rect : __tag_rect{0, 0, image.cx, image.cy};
    // Clipped to the picture before zooming, so a rectangle wholly outside is refused instead of
    // shrinking to a stray pixel.
    part = {std::max(part.left, 0), std::max(part.top, 0), std::min(part.right, image.cx),
            std::min(part.bottom, image.cy)};
    if (isEmpty(part)) return kBadArgument;
    window.whole = image;
    MdUtilsCalcZoomSize(&window.whole.cx, &window.whole.cy, zoom);
    MdUtilsCalcZoomRegion(&part, zoom);
    // Shrinking can leave nothing, so at least one pixel is kept. In a zoomed width of 10, a part
    // from 10 to 10 becomes 9 to 10.
    part.left = std::min(part.left, window.whole.cx - 1);
    part.top = std::min(part.top, window.whole.cy - 1);
    part.right = std::clamp(part.right, part.left + 1, window.whole.cx);
    part.bottom = std::clamp(part.bottom, part.top + 1, window.whole.cy);
    window.part = part;
    return kOk;
}

Result decodeJpeg(MCodecHandle handle, Window window, uint8_t* pixels, int32_t pitch) {
    // Taken before the properties change, so that the same colour can be set again after decoding.
    uint32_t color = handle->outputColor;
    uint8_t* const planes[3] = {pixels, nullptr, nullptr};
    const int32_t pitches[3] = {pitch, 0, 0};
    int32_t firstLine = 0, lines = heightOf(window.part);
    Result result = MCodec_SetProp(handle, kPropOutputRegion, &window.part, sizeof(window.part));
    if (result == kOk) result = MCodec_SetProp(handle, kPropOutputSize, &window.whole, sizeof(window.whole));
    if (result == kOk) result = MCodec_SetProp(handle, kPropColor, &color, sizeof(color));
    if (result == kOk) result = MCodec_DecodeScanlines(handle, planes, pitches, &firstLine, &lines);
    // Runs after a failure too, which is why the steps above chain through result instead of
    // returning early.
    handle->zoomed = false;
    MOld_SetProp(handle, kPropColor, &color, sizeof(color));
    return result;
}

// Decoders without regions deliver all of it, an interlaced picture several times.
Result decodeWhole(MCodecHandle handle, const Window& window, uint8_t* pixels, int32_t pitch) {
    uint32_t wholeImage = 1, passes = 1;
    __tag_size size = window.whole;
    MOld_SetProp(handle, kPropWholeImage, &wholeImage, sizeof(wholeImage));
    ZEL_TRY(MOld_SetProp(handle, kPropOutputSize, &size, sizeof(size)));
    // A decoder that can't tell its passes gets one.
    if (MOld_GetProp(handle, kPropPassCount, &passes, sizeof(passes)) != kOk) passes = 1;

    // The decoder may keep the ratio a little differently, or not zoom at all.
    if (MOld_GetProp(handle, kPropOutputSize, &size, sizeof(size)) != kOk) size = handle->imageSize;
    if (size.cx < 1 || size.cy < 1) return kBadArgument;

    const PlaneLayout layout = PlaneLayout::ofOld(handle->outputColor);
    // Pixels are copied one by one below, so each must stand alone in a single plane.
    if (layout.planes != 1 || layout.pixelsTogether() > 1) return kUnsupported;
    const size_t pixelBytes = size_t(layout.bits) / 8;
    // Lines are padded to four bytes: 5 pixels of 3 bytes take 15 and get 16.
    const uint64_t linePitch = (uint64_t(size.cx) * pixelBytes + 3) / 4 * 4;
    const uint64_t bytes = linePitch * uint32_t(size.cy);
    Block bitmap(handle->context);
    if (bytes > INT32_MAX || !bitmap.reserve(size_t(bytes))) return kNoMemory;
    uint8_t* const planes[3] = {bitmap.data(), nullptr, nullptr};
    const int32_t pitches[3] = {int32_t(linePitch), 0, 0};
    // Each pass goes into the same bitmap, so later passes complete what earlier ones left. The
    // line numbers are set afresh, as a decoder may change them.
    for (; passes > 0; --passes) {
        int32_t firstLine = 0, lines = size.cy;
        ZEL_TRY(MOld_DecodeScanlines(handle, planes, pitches, &firstLine, &lines));
    }
    const __tag_rect& part = window.part;
    // The pitch limits the width, so a line can't spill into the next. Its absolute value is taken
    // in 64 bits because it may be negative, for bottom-up pixels.
    const int32_t width = int32_t(std::min(size_t(widthOf(part)), size_t(std::abs(int64_t{pitch})) / pixelBytes));
    for (int32_t y = part.top; y < part.bottom; ++y, pixels += pitch) {
        const uint8_t* const line = bitmap.data() + size_t(int64_t{y} * size.cy / window.whole.cy) * size_t(linePitch);
        if (size.cx == window.whole.cx) {
            MMemCpy(pixels, line + size_t(part.left) * pixelBytes, size_t(width) * pixelBytes);
            continue;
        }
        for (int32_t x = 0; x < width; ++x) {
            // Same for columns: with 300 delivered for 100 wanted, left 5 and x 2 read column 21.
            const int64_t from = int64_t{part.left + x} * size.cx / window.whole.cx;
            MMemCpy(pixels + size_t(x) * pixelBytes, line + size_t(from) * pixelBytes, pixelBytes);
        }
    }
    return kOk;
}

}  // namespace

Result MCodec_DecodeData(MCodecHandle handle, double zoom, const __tag_rect* rect, uint8_t* pixels, int32_t pitch) {
    // Written as a negated range so that a NaN zoom is refused as well. Enlarging isn't offered.
    if (!handle || !handle->component || !handle->decodes || !(zoom > 0 && zoom <= 1.0)) return kNotReady;
    if (!pixels) return kBadArgument;
    Window window;
    ZEL_TRY(chooseWindow(handle->imageSize, zoom, rect, window));
    // Chosen by component and not by format, so a JPEG opened by another decoder is decoded whole.
    // The caller's buffer must hold a line of pitch bytes for each line of the zoomed part.
    return handle->componentId == kJpegDecoder ? decodeJpeg(handle, window, pixels, pitch)
                                               : decodeWhole(handle, window, pixels, pitch);
}
