/*
 * Writes a bitmap to a stream or a file through an encoder. All entry points end in
 * MdBitmapSaveEx, which checks the arguments, runs the encoder and narrows its result. Those with
 * a path write to a NewFile and commit it only after success, so a failed save leaves an existing
 * file as it was.
 */
#include "imagelib/bitmap/encoding.h"
#include "imagelib/bitmap/results.h"
#include "platform/new_file.h"

namespace {

constexpr uint32_t kUsualQuality = 90;

// BMP encoders of hosts: all lines come at once.
constexpr uint32_t kPropWholeBmp = 0x2203;

Result encode(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, const MBITMAP& bitmap, uint32_t quality,
              uint32_t colorId) {
    CodecEncoder encoder;
    Result result = encoder.open(manager, stream, fileFormat, sizeOf(bitmap), colorId);
    if (result == kOk && fileFormat == kFormatJpeg)
        result = encoder.set(kPropQuality, std::max(quality, kLowestQuality));
    // The result is ignored on purpose: an encoder that refuses this property still gets its
    // lines.
    if (result == kOk && fileFormat == kFormatBmp) encoder.set(kPropWholeBmp, uint32_t{1});
    if (result == kOk) result = encoder.takeColor(bitmap.colorId);
    if (result == kOk) result = encoder.encode(bitmap, bitmap.height);
    // Reached after a failure too, since each later step is skipped once one has failed.
    return encoder.close(result);
}

Result check(ZMCMHandle manager, uint32_t fileFormat, const MBITMAP* bitmap, uint32_t quality) {
    if (!manager || !fileFormat || !bitmap || !hasPlanes(*bitmap)) return kBadArgument;
    if (fileFormat == kFormatGif || fileFormat == kFormatWbmp) return kUnsupported;
    return fileFormat == kFormatJpeg && quality > 100 ? kBadArgument : kOk;
}

}  // namespace

Result MdBitmapSaveEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, const MBITMAP* bitmap,
                      uint32_t quality, uint32_t colorId) {
    if (!stream) return kBadArgument;
    ZEL_TRY(check(manager, fileFormat, bitmap, quality));
    return narrowed(encode(manager, stream, fileFormat, *bitmap, quality, colorId), g_dwSaveReturn);
}

Result MdBitmapSave(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, const MBITMAP* bitmap) {
    // A null bitmap gets colour id 0 here just to reach the check that refuses it.
    return MdBitmapSaveEx(manager, stream, fileFormat, bitmap, kUsualQuality, bitmap ? bitmap->colorId : 0);
}

Result MdBitmapSaveEx2(ZMCMHandle manager, const char* path, uint32_t fileFormat, const MBITMAP* bitmap,
                       uint32_t quality, uint32_t colorId) {
    if (!path) return kBadArgument;
    // MdBitmapSaveEx checks again, but a refused call should end before NewFile touches the disk.
    ZEL_TRY(check(manager, fileFormat, bitmap, quality));
    NewFile file(path);
    if (!file.stream()) return kWriteFailed;
    const Result result = MdBitmapSaveEx(manager, file.stream(), fileFormat, bitmap, quality, colorId);
    return result == kOk && !file.commit() ? kWriteFailed : result;
}

Result MdBitmapSave2(ZMCMHandle manager, const char* path, uint32_t fileFormat, const MBITMAP* bitmap) {
    return MdBitmapSaveEx2(manager, path, fileFormat, bitmap, kUsualQuality, bitmap ? bitmap->colorId : 0);
}
