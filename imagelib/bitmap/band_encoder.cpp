/*
 * Encodes a picture as JPEG from bands that arrive from top to bottom. Creating opens the encoder
 * for the full size and colour, linesDone keeps track of the lines taken, and destroying closes
 * the encoder and gives its result, so that result has to be looked at too.
 */
#include <memory>
#include <new>

#include "imagelib/bitmap/encoding.h"
#include "imagelib/bitmap/results.h"

struct MdEncoderRecord {
    CodecEncoder encoder;
    __tag_size size = {};
    uint32_t colorId = 0;
    int32_t linesDone = 0;
};

namespace {

constexpr uint32_t kBandQuality = 85;

Result open(ZMCMHandle manager, MStreamHandle stream, MdEncoderRecord& record) {
    CodecEncoder& encoder = record.encoder;
    ZEL_TRY(encoder.open(manager, stream, kFormatJpeg, record.size, record.colorId));
    ZEL_TRY(encoder.set(kPropQuality, kBandQuality));
    return encoder.takeColor(record.colorId);
}

Result create(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, const __tag_size* size, uint32_t colorId,
              MdEncoderHandle* encoder) {
    if (!manager || !stream || !fileFormat || !size || !encoder) return kBadArgument;
    // A stream to be written has no format to recognise, so an unknown one is refused here, unlike
    // in decoding.
    if (fileFormat != kFormatJpeg) return kUnsupported;
    std::unique_ptr<MdEncoderRecord> record(new (std::nothrow) MdEncoderRecord);
    if (!record) return kNoMemory;
    record->size = *size;
    record->colorId = colorId;
    ZEL_TRY(open(manager, stream, *record));
    *encoder = record.release();
    return kOk;
}

}  // namespace

Result MdEncoder_Create(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, const __tag_size* size,
                        uint32_t colorId, MdEncoderHandle* encoder) {
    if (encoder) *encoder = nullptr;
    return narrowed(create(manager, stream, fileFormat, size, colorId, encoder), g_dwSaveReturn);
}

Result MdEncoder_Scanlines(MdEncoderHandle encoder, const MBITMAP* band) {
    if (!encoder || !band || !hasPlanes(*band)) return kBadArgument;
    const int32_t left = encoder->size.cy - encoder->linesDone;
    // Only the band that reaches the bottom may have a height that isn't a multiple of 16. With
    // 100 lines, bands of 48, 48 and 4 pass, but a first band of 40 is refused.
    if (band->height % 16 != 0 && band->height < left) return kUnsupported;
    if (band->width != encoder->size.cx || band->colorId != encoder->colorId || band->height < 1 || left < 1)
        return kBadArgument;
    // A band that reaches below the picture is cut: with 4 lines left, 4 of its 48 are encoded.
    const int32_t lines = std::min(band->height, left);
    const Result result = encoder->encoder.encode(*band, lines);
    if (result == kOk) encoder->linesDone += lines;
    return result;
}

Result MdEncoder_Destroy(MdEncoderHandle encoder) {
    if (!encoder) return kBadArgument;
    // The record is freed even if closing fails, so the handle is dead after this call in either
    // case.
    const std::unique_ptr<MdEncoderRecord> ending(encoder);
    return narrowed(ending->encoder.close(kOk), g_dwSaveReturn);
}
