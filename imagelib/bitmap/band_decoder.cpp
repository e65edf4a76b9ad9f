/*
 * Decodes a JPEG from a stream band by band into bitmaps of the caller. Creating fixes the size
 * and colour of the whole picture, each successful call for scanlines moves nextLine down, and
 * destroying puts the stream back where it stood. The record doesn't own the stream, which has to
 * stay open until then.
 */
#include <memory>
#include <new>

#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/results.h"

struct MdDecoderRecord {
    CodecDecoder decoder;
    MStreamHandle stream = nullptr;
    uint32_t position = 0;  // where the stream stood
    __tag_size output = {};
    uint32_t colorId = 0;
    int32_t nextLine = 0;
};

namespace {

void putBack(const MdDecoderRecord& record) {
    // Seeking takes a signed offset, so a position beyond INT32_MAX can't be restored.
    if (record.position <= INT32_MAX) MStreamSeek(record.stream, kFromStart, int32_t(record.position));
}

Result open(ZMCMHandle manager, const __tag_size* size, MdDecoderRecord& record) {
    MStreamSeek(record.stream, kFromStart, 0);
    CodecDecoder& decoder = record.decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, record.stream, 0, &decoder.handle));
    ZEL_TRY(decoder.get(kPropImageSize, record.output));
    // Without a size from the caller, the picture's own size stays.
    if (size) record.output = *size;
    if (record.output.cx < 1 || record.output.cy < 1) return kBadArgument;
    askForSize(decoder, kFormatJpeg, record.output);
    return askForColor(decoder, record.colorId);
}

Result create(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, const __tag_size* size, uint32_t colorId,
              MdDecoderHandle* decoder) {
    if (!manager || !stream || !colorId || !decoder) return kBadArgument;
    if (fileFormat == kFormatUnknown) ZEL_TRY(MdGetImgFileFormat(manager, stream, &fileFormat));
    if (fileFormat != kFormatJpeg) return kBadArgument;
    std::unique_ptr<MdDecoderRecord> record(new (std::nothrow) MdDecoderRecord);
    if (!record) return kNoMemory;
    record->stream = stream;
    record->position = MStreamTell(stream);
    record->colorId = colorId;
    // Any result but kOk is nonzero. The stream is put back, and the record goes with its owner.
    if (const Result result = open(manager, size, *record)) {
        putBack(*record);
        return result;
    }
    *decoder = record.release();
    return kOk;
}

}  // namespace

Result MdDecoder_Create(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, const __tag_size* size,
                        uint32_t colorId, MdDecoderHandle* decoder) {
    // After a failure the caller finds null, not an old handle.
    if (decoder) *decoder = nullptr;
    return narrowed(create(manager, stream, fileFormat, size, colorId, decoder), g_dwLoadReturn);
}

Result MdDecoder_Scanlines(MdDecoderHandle decoder, MBITMAP* band) {
    if (!decoder || !band || !hasPlanes(*band) || band->height < 1 || band->colorId != decoder->colorId ||
        band->width != decoder->output.cx || decoder->nextLine >= decoder->output.cy)
        return kBadArgument;
    // The last band may be filled in part: 100 lines in bands of 48 come as 48, 48 and 4.
    int32_t first = decoder->nextLine, lines = std::min(band->height, decoder->output.cy - first);
    decoder->decoder.set(kPropOutputRegion, __tag_rect{0, first, band->width, first + lines});
    const Result result = decoder->decoder.lines(planesOf(*band), &first, &lines);
    // lines was passed by address, so its value after the call counts. After a failure the same
    // band is still next.
    if (result == kOk) decoder->nextLine += lines;
    return result;
}

Result MdDecoder_Destroy(MdDecoderHandle decoder) {
    if (!decoder) return kOk;
    const std::unique_ptr<MdDecoderRecord> ending(decoder);
    const Result result = ending->decoder.close();
    // Comes after closing, so that nothing the decoder does can move the stream again.
    putBack(*ending);
    return result;
}
