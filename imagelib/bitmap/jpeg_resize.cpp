/*
 * Scales a JPEG and, if a budget is given, looks for the highest quality in its steps whose file
 * still fits. MdFileResize wraps files around MdFileResizeStream, which leaves the search to
 * s_MdAutoResize. Small pictures are decoded once and encoded until they fit. For large ones
 * s_GetFitQuality first estimates a quality, then s_CodecFileByLine makes the real file from there
 * downwards, decoding the source again on each try. The destination is written only by
 * replaceWith, after a fitting result exists.
 */
#include "imagelib/bitmap/jpeg_bands.h"
#include "imagelib/bitmap/results.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/stream_reader.h"
#include "platform/new_file.h"

// JPEG files into smaller ones. The result is made in memory first: nothing is lost when it cannot be made.

namespace {

constexpr uint32_t kBestQuality = 90, kLeastQuality = 40;
// The estimate moves in coarse steps, and the final encoding of large pictures in finer ones.
constexpr uint32_t kSearchStep = 10, kFittingStep = 5;
constexpr int64_t kSmallPicture = 204801;  // bytes of its pixels

constexpr uint32_t kYuv = withYuvRange(kColorYuvPlanar22, kYuvBt601Full);
constexpr uint32_t kGray = withYuvRange(kColorGray8, kYuvBt601Full);

// Grey stays grey, everything else is written as 4:2:0.
Result openAtSize(ZMCMHandle manager, MStreamHandle source, __tag_size size, CodecDecoder& decoder, uint32_t* colorId) {
    // Each attempt decodes from the beginning, wherever the last one left the stream.
    MStreamSeek(source, kFromStart, 0);
    ZEL_TRY(MCodec_DecodeCreate(manager, source, 0, &decoder.handle));
    uint32_t native = 0;
    decoder.get(kPropColor, native);
    *colorId = native == kOldGray8 ? kGray : kYuv;
    askForSize(decoder, kFormatJpeg, size);
    return askForColor(decoder, *colorId);
}

Result s_CodecFileByLine(ZMCMHandle manager, MStreamHandle source, MStreamHandle destination, __tag_size size,
                         uint32_t quality) {
    CodecDecoder decoder;
    uint32_t colorId = 0;
    ZEL_TRY(openAtSize(manager, source, size, decoder, &colorId));
    CodecEncoder encoder;
    Result result = encoder.open(manager, destination, kFormatJpeg, size, colorId);
    // From here on failures are carried in the result instead of returning at once, so that the
    // encoder is closed in every case and close has the last word.
    if (result == kOk) result = encoder.set(kPropQuality, quality);
    if (result == kOk) result = encoder.takeColor(colorId);
    if (result == kOk) result = copyBands(decoder, {0, 0, size.cx, size.cy}, colorId, 16, &encoder);
    return encoder.close(result);
}

Result replaceWith(MStreamHandle result, MStreamHandle destination) {
    if (MStreamSeek(destination, kFromStart, 0) != 0) return kSeekFailed;
    ZEL_TRY(MdUtilCopyStream(result, destination));
    // Cutting comes after copying, so that nothing of a longer old file remains behind the new
    // photo.
    return MStreamSetSize(destination, MStreamGetSize(result)) == 0 ? kOk : kWriteFailed;
}

// Goes in with the quality to start at and comes back with the last one tried, which after a
// success is the one that fits.
struct Trial {
    int32_t divisor;  // of both sides
    uint32_t quality;
};

// Encodes a copy in several qualities until it keeps the budget, and tells the last one.
Result s_GetFitQuality(ZMCMHandle manager, MStreamHandle source, MStreamHandle destination, __tag_size size,
                       int32_t budget, Trial& trial) {
    // A side of 1 divided by 2 would be 0, which is no picture.
    const __tag_size tried = {std::max(size.cx / trial.divisor, 1), std::max(size.cy / trial.divisor, 1)};
    OwnedBitmap copy;
    {
        // The decoder is gone before anything is written, since the destination may be the source
        // itself.
        CodecDecoder decoder;
        uint32_t colorId = 0;
        ZEL_TRY(openAtSize(manager, source, tried, decoder, &colorId));
        ZEL_TRY(copy.allocate(colorId, tried.cx, tried.cy));
        ZEL_TRY(decoder.decode(copy, tried.cy));
    }
    // The qualities are 90, 80 and so on down to 40. The unsigned value cannot wrap, because the
    // lowest quality is larger than the step.
    for (uint32_t quality = trial.quality; quality >= kLeastQuality; quality -= kSearchStep) {
        trial.quality = quality;
        const OwnedStream stream(memoryStream());
        if (!stream) return kNoMemory;
        ZEL_TRY(MdBitmapSaveEx(manager, stream, kFormatJpeg, &copy, quality, copy.colorId));
        // A reduced copy stands for the full picture: 30000 bytes at a divisor of 2 count as
        // 120000. The 64-bit product cannot overflow here.
        if (int64_t{MStreamGetSize(stream)} * trial.divisor * trial.divisor > budget) continue;
        // Without a destination only the quality is wanted, and the encoded copy is thrown away.
        return destination ? replaceWith(stream, destination) : kOk;
    }
    return kBadArgument;
}

Result s_MdAutoResize(ZMCMHandle manager, MStreamHandle source, MStreamHandle destination, __tag_size size,
                      int32_t budget) {
    uint32_t format = kFormatUnknown;
    __tag_size image = {};
    int32_t bits = 0;
    ZEL_TRY(MdUtilsGetImgInfo(source, &format, &image, &bits));
    if (format != kFormatJpeg) return kBadArgument;

    uint32_t quality = kBestQuality;
    if (budget > 0) {
        Trial trial = {1, kBestQuality};
        // The size of the source counts here, not the one asked for.
        if (int64_t{bits / 8} * image.cx * image.cy < kSmallPicture)
            return s_GetFitQuality(manager, source, destination, size, budget, trial);
        // A quarter of the pixels makes about a quarter of the file.
        trial.divisor = 2;
        if (s_GetFitQuality(manager, source, nullptr, size, budget, trial) != kOk) {
            // The estimate from the half-size copy may be too pessimistic, so the full size gets
            // one try at the lowest quality before giving up.
            trial = {1, kLeastQuality};
            ZEL_TRY(s_GetFitQuality(manager, source, nullptr, size, budget, trial));
        }
        // Starting one step higher makes up for an estimate that was too low: a trial that fits at
        // 70 leads to 80, 75, 70 and on down to 40 if needed.
        quality = std::min(trial.quality + kSearchStep, kBestQuality);
    }
    for (; quality >= kLeastQuality; quality -= kFittingStep) {
        const OwnedStream stream(memoryStream());
        if (!stream) return kNoMemory;
        ZEL_TRY(s_CodecFileByLine(manager, source, stream, size, quality));
        // Without a budget the first result, at quality 90, is taken.
        if (budget < 1 || MStreamGetSize(stream) <= uint32_t(budget)) return replaceWith(stream, destination);
    }
    return kBadArgument;
}

}  // namespace

Result MdFileResizeStream(ZMCMHandle manager, MStreamHandle source, int32_t width, int32_t height, int32_t budget,
                          MStreamHandle destination) {
    if (!manager || !source || !destination || width < 1 || height < 1) return kBadArgument;
    const Result result = s_MdAutoResize(manager, source, destination, {width, height}, budget);
    // The source is rewound after failures too, so that the caller can use it again from the
    // start.
    MStreamSeek(source, kFromStart, 0);
    return narrowed(result, g_dwFileResizeReturn);
}

Result MdFileResize(ZMCMHandle manager, const char* source, int32_t width, int32_t height, int32_t budget,
                    const char* destination) {
    if (!manager || !source || !destination || width < 1 || height < 1) return kBadArgument;
    return withFile(source, [&](MStreamHandle from) {
        NewFile to(destination);
        if (!to.stream()) return kWriteFailed;
        const Result result = MdFileResizeStream(manager, from, width, height, budget, to.stream());
        // Only a complete result is committed under the destination's name, and a commit that
        // fails counts as a failed write.
        return result == kOk && !to.commit() ? kWriteFailed : result;
    });
}
