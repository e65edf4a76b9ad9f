/*
 * Loads whole pictures from a stream or a path into a bitmap, scaled to its size and converted to
 * its colour id. Three routes do the work: load uses a codec decoder directly, loadInSteps brings
 * JPEG to 16 bits through the step loader, and loadWithDecodeHandle goes through a decode handle.
 * Each puts the stream's position back and has a LoadTarget prepare the bitmap first and finish it
 * with the result. The public functions choose the route, open files where a path is given and
 * pass the result through narrowed with g_dwLoadReturn.
 */
#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/results.h"
#include "imagelib/bitmap/steps.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/stream_reader.h"

namespace {

// The alpha is a pointer because 0 is a value that can be asked for; null means that nobody asked.
Result load(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap, const uint32_t* alpha) {
    if (!manager || !stream || !bitmap || !bitmap->colorId) return kBadArgument;
    ZEL_TRY(chooseFormat(manager, stream, bitmap->colorId, &fileFormat));
    // Made before the decoder and so destroyed after it: the position is put back once the decoder
    // no longer uses the stream. The seek makes decoding begin at the file's start wherever the
    // caller stood.
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, stream, 0, &decoder.handle));
    if (alpha) decoder.set(kPropAlpha, *alpha);

    __tag_size image = {};
    ZEL_TRY(decoder.get(kPropImageSize, image));
    LoadTarget target(*bitmap);
    // Must come before any use of sizeOf(*bitmap), because a bitmap that came without a size gets
    // the picture's here.
    ZEL_TRY(target.prepare(image));
    const bool exact = askForSize(decoder, fileFormat, sizeOf(*bitmap));
    const bool whitens = fileFormat == kFormatGif && !alpha;
    // Must happen before decoding: where a GIF's frame leaves pixels untouched, the white remains.
    // With an alpha asked for, the bitmap isn't whitened.
    if (whitens) whiten(*bitmap);
    ZEL_TRY(askForColor(decoder, bitmap->colorId));
    Delivery delivery;
    // Read only after size and colour were asked for, since the answer depends on both requests.
    ZEL_TRY(readDelivery(decoder, fileFormat, sizeOf(*bitmap), exact, &delivery));
    return target.finish(decodeScaled(manager, decoder, delivery, *bitmap, whitens));
}

// The caller has checked the pointers and that the stream holds a JPEG; neither is checked again
// here.
Result loadInSteps(ZMCMHandle manager, MStreamHandle stream, MBITMAP* bitmap) {
    const KeepPosition keep(stream);
    __tag_size image = {};
    ZEL_TRY(MdUtilsGetImgInfo(stream, nullptr, &image, nullptr));
    LoadTarget target(*bitmap);
    ZEL_TRY(target.prepare(image));
    StepOptions options;
    options.scale = 8;
    options.resample = kResampleBilinear;
    options.throughYuv = true;
    options.resetsRange = false;
    MdStepLoadHandle steps = nullptr;
    uint32_t left = 0;
    Result result = startStepLoad(manager, stream, kFormatJpeg, bitmap, options, &steps, &left);
    // The start tells how many steps are left. With 3, a failure in the second ends the loop
    // before the third, and the load is not ended a second time below. If the start itself fails,
    // no step runs.
    for (; result == kOk && left > 0; --left) result = MdBitmapLoadDoStep(steps);
    // A step that fails has ended the load itself.
    if (result == kOk) result = MdBitmapLoadEnd(steps);
    return target.finish(result);
}

Result loadWithDecodeHandle(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap) {
    if (!stream || !bitmap) return kBadArgument;
    if (fileFormat == kFormatUnknown) ZEL_TRY(MdGetImgFileFormat(manager, stream, &fileFormat));
    // MdUtils_bSupportedFileFormat says no to SVG, so the vector formats have to be let past that
    // check.
    const bool isVector = fileFormat == kFormatSvg || fileFormat == kFormatSwf;
    if (!isVector && !MdUtils_bSupportedFileFormat(fileFormat)) return kBadArgument;
    // A GIF comes as a frame with a place, a palette and transparency of its own, and a PNG leaves out pixels where it
    // is made smaller. Decode handles leave both to their caller.
    if (fileFormat == kFormatGif || fileFormat == kFormatPng) return load(manager, stream, fileFormat, bitmap, nullptr);
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    ImageDecoder decoder;
    ZEL_TRY(MIDec_Create(manager, stream, fileFormat, &decoder.handle));
    __tag_size image = {};
    ZEL_TRY(decoder.get(kPropImageSize, image));
    LoadTarget target(*bitmap);
    ZEL_TRY(target.prepare(image));
    ZEL_TRY(decoder.set(kPropColor, bitmap->colorId));
    __tag_size output = sizeOf(*bitmap);
    // The request may be refused or met only roughly, so its result isn't looked at; the size read
    // back decides. If even that can't be read, the picture's own size is taken.
    decoder.set(kPropOutputSize, output);
    if (decoder.get(kPropOutputSize, output) != kOk) output = image;
    OwnedBitmap decoded;
    // If a bitmap of 203 by 151 is asked for and the decoder answers 320 by 241, it decodes into a
    // bitmap of that size, which is then resampled. If the sizes agree, it writes straight into
    // the caller's bitmap.
    const bool resamples = output != sizeOf(*bitmap);
    if (resamples) ZEL_TRY(decoded.allocate(bitmap->colorId, output.cx, output.cy));
    Result result = decoder.decode(resamples ? decoded : *bitmap, output.cy);
    if (result == kOk && resamples) result = MdBitmapResample(manager, &decoded, bitmap);
    return target.finish(result);
}

}  // namespace

Result MdBitmapLoad(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap) {
    return narrowed(load(manager, stream, fileFormat, bitmap, nullptr), g_dwLoadReturn);
}

// Leads with fast as 0 through MdBitmapLoadEx2 and MdBitmapLoadEx to MdBitmapLoad, so the path is
// checked there.
Result MdBitmapLoad2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap) {
    return MdBitmapLoadEx2(manager, path, fileFormat, bitmap, 0);
}

Result MdBitmapLoadWithAlphaTrans(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                                  uint32_t alpha) {
    return narrowed(load(manager, stream, fileFormat, bitmap, &alpha), g_dwLoadReturn);
}

Result MdBitmapLoad2WithAlphaTrans(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap,
                                   uint32_t alpha) {
    // Stricter than the stream's version, which passes on any alpha: 128 is refused here before
    // the file is opened.
    if (!path || !bitmap || (alpha != 0 && alpha != 255)) return kBadArgument;
    return withFile(path, [&](MStreamHandle stream) {
        return MdBitmapLoadWithAlphaTrans(manager, stream, fileFormat, bitmap, alpha);
    });
}

Result MdBitmapLoadEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap, uint32_t fast) {
    // The short way needs all of this at once. A null argument skips it and is refused by
    // MdBitmapLoad; a format found here is kept for the usual way.
    if (fast && manager && stream && bitmap && is565(bitmap->colorId)) {
        if (fileFormat == kFormatUnknown) ZEL_TRY(MdGetImgFileFormat(manager, stream, &fileFormat));
        if (fileFormat == kFormatJpeg) return narrowed(loadInSteps(manager, stream, bitmap), g_dwLoadReturn);
    }
    return MdBitmapLoad(manager, stream, fileFormat, bitmap);
}

Result MdBitmapLoadEx2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap, uint32_t fast) {
    if (!path || !bitmap) return kBadArgument;
    return withFile(path,
                    [&](MStreamHandle stream) { return MdBitmapLoadEx(manager, stream, fileFormat, bitmap, fast); });
}

// Differs from MdBitmapLoad only in its route, and not even in that for GIF and PNG, which
// loadWithDecodeHandle hands back to load.
Result MdUtilsLoad(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap) {
    return narrowed(loadWithDecodeHandle(manager, stream, fileFormat, bitmap), g_dwLoadReturn);
}

Result MdUtilsLoad2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap) {
    if (!path || !bitmap) return kBadArgument;
    return withFile(path, [&](MStreamHandle stream) { return MdUtilsLoad(manager, stream, fileFormat, bitmap); });
}
