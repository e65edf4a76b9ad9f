/*
 * Brings a decoder's output into a bitmap, whatever size, order or part of the picture the decoder
 * delivers. The decoder is first asked for size and colour; readDelivery then records in a
 * Delivery what it will really bring. decodeScaled compares that with the bitmap and decodes
 * directly, averages, or resamples. The lines themselves are written by s_Decode_Trans or, for
 * averaging in bands, by the decoder's own decode.
 */
#include "imagelib/bitmap/decoding.h"

#include <cstring>

#include "imagelib/pixels/area_means.h"

Result chooseFormat(ZMCMHandle manager, MStreamHandle stream, uint32_t colorId, uint32_t* fileFormat) {
    // A detected format is written back, so the caller goes on with the real one.
    if (*fileFormat == kFormatUnknown) ZEL_TRY(MdGetImgFileFormat(manager, stream, fileFormat));
    if (!MdUtils_bSupportedFileFormat(*fileFormat)) return kBadArgument;
    const bool isYuv = colorFamily(colorId) == kFamilyYuv || colorFamily(colorId) == kFamilySemiPlanar;
    return isYuv && *fileFormat != kFormatJpeg ? kUnsupported : kOk;
}

bool askForSize(CodecDecoder& decoder, uint32_t fileFormat, __tag_size size) {
    // Exact means a JPEG decoder that has accepted the region. readDelivery then trusts the size
    // and doesn't ask for it again.
    const bool exact =
        fileFormat == kFormatJpeg && decoder.set(kPropOutputRegion, __tag_rect{0, 0, size.cx, size.cy}) == kOk;
    // A refusal isn't reported: readDelivery finds out which size the decoder has settled on.
    if (fileFormat != kFormatPng) decoder.set(kPropOutputSize, size);
    decoder.set(kPropResample, kResampleBilinear);
    return exact;
}

Result askForColor(CodecDecoder& decoder, uint32_t colorId) { return decoder.set(kPropColor, codecColor(colorId)); }

Result readDelivery(CodecDecoder& decoder, uint32_t fileFormat, __tag_size size, bool exact, Delivery* delivery) {
    // Stays as it is if the decoder knows neither size property, since `get` leaves the value
    // alone on failure.
    delivery->output = size;
    uint32_t number = 0;
    if (fileFormat == kFormatPng) {
        if (decoder.get(kPropPassCount, number) == kOk) delivery->passes = int32_t(number);
        // With several passes a line is complete only after the last one, so the picture can't be
        // averaged in bands.
        delivery->inOrder = delivery->passes == 1;
        decoder.set(kPropTransparentIndex, uint8_t{0xFF});
        if (decoder.get(kPropTransparentColor, number) == kOk) delivery->transparent = number != 0;
    } else if (fileFormat == kFormatBmp) {
        decoder.set(kPropTransparentIndex, uint8_t{0});
        decoder.set(kPropWholeImage, uint32_t{1});
    } else if (fileFormat == kFormatIco) {
        delivery->transparent = true;
    }
    // Decoders that cannot scale bring their own size.
    if (!exact && decoder.get(kPropOutputSize, delivery->output) != kOk) decoder.get(kPropImageSize, delivery->output);
    if (fileFormat == kFormatGif) {
        ZEL_TRY(decoder.get(kPropGifFrame, delivery->frame));
        delivery->isFrame = true;
        delivery->transparent = delivery->frame.hasTransparency != 0;
    }
    return delivery->output.cx > 0 && delivery->output.cy > 0 ? kOk : kBadArgument;
}

namespace {

// The colour id in which pixels are averaged: whole bytes. 0 where a mean makes no sense, or nobody asks for one.
uint32_t averagedColor(uint32_t colorId) {
    switch (colorFamily(colorId)) {
        case kFamilyRgb:
        case kFamilyRgbAlpha:
            // Colours with the low 12 bits of kColorRgb24 are averaged as they are. Others, such
            // as 565, take a detour over kColorRgb24.
            return (colorId & 0xFFF) == (kColorRgb24 & 0xFFF) ? colorId : kColorRgb24;
        case kFamilyGray:
            return (colorId & ~kYuvRangeMask) == kColorGray8 ? colorId : 0;
        default:
            return 0;
    }
}

AreaMeans::Pixel averagedPixel(uint32_t colorId, bool isTransparent) {
    // Bits 24 to 27 hold the bytes of a pixel plus 3: 0x37000777 has 7 there, which makes 4 bytes.
    const int bytes = int(colorId >> 24 & 15) - 3;
    if (colorFamily(colorId) != kFamilyRgbAlpha || !isTransparent) return {bytes};
    // The second value is the place of the alpha byte within the pixel, first or last.
    return {bytes, colorId == kColorAbgr32 || colorId == kColorArgb32 ? 0 : 3};
}

// What has to be there at once are some lines, or all of a picture that comes in no order.
bool isTooLargeToAverage(const Delivery& delivery) {
    constexpr int64_t kMostPixels = 16 << 20;
    const auto [width, height] = delivery.output;
    // Counted in 64 bits. Without an order 4096 x 4096 is just allowed and 5000 x 4000 is not; in
    // order the width may reach 262144, as 64 lines stand for the whole.
    return height > UINT16_MAX || int64_t{width} * (delivery.inOrder ? 64 : height) > kMostPixels;
}

// Lines are averaged as they come. Pictures without an order have to be there as a whole.
Result decodeAveraged(CodecDecoder& decoder, const Delivery& delivery, const MBITMAP& bitmap, bool onWhite) {
    const __tag_size picture = delivery.output;
    AreaMeans means;
    ZEL_TRY(means.begin(picture, {picture.cx, bitmap.width}, {picture.cy, bitmap.height},
                        averagedPixel(bitmap.colorId, delivery.transparent), bitmap.plane[0], bitmap.pitch[0]));
    OwnedBitmap band;
    // In order, 100 lines come as six bands of 16 and one of 4. Otherwise the band is as high as
    // the picture and the loop below runs once.
    ZEL_TRY(band.allocate(bitmap.colorId, picture.cx, delivery.inOrder ? std::min(picture.cy, 16) : picture.cy));
    if (onWhite) whiten(band);
    for (int32_t done = 0; done < picture.cy; done += band.height) {
        const int32_t lines = std::min(band.height, picture.cy - done);
        ZEL_TRY(delivery.inOrder ? decoder.decode(band, lines) : s_Decode(decoder, delivery, band));
        for (int32_t y = 0; y < lines; ++y) means.add(band.plane[0] + ptrdiff_t{band.pitch[0]} * y);
    }
    return kOk;
}

}  // namespace

Result decodeScaled(ZMCMHandle manager, CodecDecoder& decoder, Delivery delivery, MBITMAP& bitmap, bool onWhite) {
    // `delivery` is a copy, so the size and frame updated below don't reach the caller. A picture
    // of 4000 x 3000 for a bitmap of 400 x 300 is averaged; one of 400 x 300 for 500 x 200 is
    // resampled, since one side grows.
    const __tag_size size = sizeOf(bitmap);
    __tag_size& picture = delivery.output;
    uint32_t color = averagedColor(bitmap.colorId);
    if (picture != size && isTooLargeToAverage(delivery)) {
        // Decoders that can make it smaller leave pixels out.
        decoder.set(kPropOutputSize, size);
        // The decoder may have chosen another size than the one it was asked for. Colour 0 then
        // sends the rest through MdBitmapResample.
        decoder.get(kPropOutputSize, picture);
        color = 0;
    }
    // The bitmap isn't whitened here: what a frame doesn't cover keeps its pixels.
    if (picture == size) return s_Decode(decoder, delivery, bitmap);

    OwnedBitmap decoded;
    if (!color || size.cx > picture.cx || size.cy > picture.cy) {
        ZEL_TRY(decoded.allocate(bitmap.colorId, picture.cx, picture.cy));
        if (onWhite) whiten(decoded);
        ZEL_TRY(s_Decode(decoder, delivery, decoded));
        return MdBitmapResample(manager, &decoded, &bitmap);
    }
    if (color == bitmap.colorId) return decodeAveraged(decoder, delivery, bitmap, onWhite);
    ZEL_TRY(askForColor(decoder, color));
    // A new colour makes the decoder forget its frame.
    if (delivery.isFrame) decoder.get(kPropGifFrame, delivery.frame);
    // Already of the final size, as MdBitmapColorConvert refuses to scale.
    ZEL_TRY(decoded.allocate(color, size.cx, size.cy));
    ZEL_TRY(decodeAveraged(decoder, delivery, decoded, onWhite));
    return MdBitmapColorConvert(manager, &decoded, &bitmap);
}

void whiten(const MBITMAP& bitmap) {
    PlaneLayout layout;
    if (PlaneLayout::of(bitmap.colorId, &layout) != kOk) return;
    for (int i = 0; i < layout.planes; ++i) {
        // Interleaved chroma is one plane with two pointers into it, in either order. The lower
        // one is where its line starts.
        uint8_t* line = layout.isSemiPlanar() && i ? std::min(bitmap.plane[1], bitmap.plane[2]) : bitmap.plane[i];
        if (!line) continue;
        const auto bytes = size_t(layout.lineBytes(i, bitmap.width));
        for (int64_t left = layout.lines(i, bitmap.height); left > 0; --left, line += bitmap.pitch[i])
            std::memset(line, 0xFF, bytes);
    }
}

Result s_Decode_Trans(CodecDecoder& decoder, const Delivery& delivery, const MBITMAP& bitmap, bool merge) {
    if (merge && !delivery.isFrame) return kBadArgument;
    // Without a pass nothing would be written, and the loops below would still report success.
    if (delivery.passes < 1) return kFailed;
    if (!delivery.isFrame) {
        // Each pass goes over the same bitmap from the top, adding to what the passes before have
        // left there.
        for (int32_t pass = 0; pass < delivery.passes; ++pass)
            ZEL_TRY(decoder.decode(bitmap, std::min(bitmap.height, delivery.output.cy)));
        return kOk;
    }

    const GIFFrameInfo& frame = delivery.frame;
    PlaneLayout layout, lineLayout;
    ZEL_TRY(PlaneLayout::of(bitmap.colorId, &layout));
    ZEL_TRY(PlaneLayout::of(merge ? kColorBgra32 : bitmap.colorId, &lineLayout));
    if (layout.planes > 1) return kUnsupported;
    // A decoder writes a whole line of the picture, however narrow the frame is.
    __tag_size picture = {};
    decoder.get(kPropImageSize, picture);
    const int64_t width = std::max({int32_t{frame.width}, delivery.output.cx, picture.cx});
    // 101 pixels of 3 bytes make 303, rounded up to 304.
    const int64_t pitch = roundUp(lineLayout.lineBytes(0, width), 4);
    Block line;
    if (pitch > INT32_MAX || !line.reserve(size_t(pitch))) return kNoMemory;
    Planes planes;
    planes.plane[0] = line.data();
    planes.pitch[0] = int32_t(pitch);

    // Cut at the right edge: a frame of 30 pixels at 90 shows 10 in a bitmap 100 wide. Zero or
    // less means that it lies outside.
    const int32_t visible = std::min<int32_t>(bitmap.width - frame.left, frame.width);
    for (int32_t left = delivery.passes * frame.height; left > 0; --left) {
        int32_t number = 0, count = 1;
        ZEL_TRY(decoder.lines(planes, &number, &count));
        // Lines that don't show are still decoded, because the decoder has to get past them to the
        // next ones. `number` counts within the frame, not within the picture.
        if (visible < 1 || number < 0 || number >= std::min<int32_t>(frame.height, bitmap.height - frame.top)) continue;
        uint8_t* const target =
            bitmap.plane[0] + ptrdiff_t{frame.top + number} * bitmap.pitch[0] + layout.lineBytes(0, frame.left);
        if (!merge)
            std::memcpy(target, line.data(), size_t(layout.lineBytes(0, visible)));
        else
            ZEL_TRY(s_MergerLine(visible, target, bitmap.colorId, line.data(), kColorBgra32));
    }
    return kOk;
}
