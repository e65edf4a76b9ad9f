/*
 * Builds a ZELM block for a JPEG stream: a resized JPEG copy of the picture and, if the decoder
 * offers one, the index of its parts. MUtils_CreateMetaDataFromStream sets up a private component
 * manager, and encodeCopy decodes the picture into a memory stream. After that, fill takes the
 * index from the same decoder and the copy from that stream into a record, which becomes the
 * block. The decoder therefore has to stay open until fill is done.
 */
#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/encoding.h"
#include "imagelib/bitmap/owned.h"
#include "imagelib/components/manager.h"
#include "imagelib/exif/splice.h"
#include "imagelib/exif/zelm.h"

using namespace exif;

namespace {

constexpr int32_t kBand = 32;

// Knows the JPEG codec and nothing else.
class JpegManager {
public:
    // A failed creation leaves the handle null, which the user of the class tests through the
    // conversion to ZMCMHandle.
    JpegManager() {
        if (ZMCM_Create(nullptr, &m_manager) != kOk) return;
        ZMCM_RegisterEx(m_manager, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, kPriorityBuiltIn, MDecoder_ZJL2Create);
        ZMCM_RegisterEx(m_manager, kJpegEncoder, kTypeEncoder, kSubtypeJpeg, kPriorityBuiltIn, MEncoder_ZJL2Create);
    }
    ~JpegManager() {
        if (m_manager) ZMCM_Destroy(m_manager);
    }
    JpegManager(const JpegManager&) = delete;
    JpegManager& operator=(const JpegManager&) = delete;
    operator ZMCMHandle() const { return m_manager; }

private:
    ZMCMHandle m_manager = nullptr;
};

// Band by band, so that neither picture is ever whole in memory.
Result encodeCopy(ZMCMHandle manager, CodecDecoder& decoder, __tag_size size, uint32_t quality, MStreamHandle to) {
    // Region and size first describe the whole output. The loop then narrows the region to one
    // band at a time, in pixels of the output.
    Result result = decoder.set(kPropOutputRegion, __tag_rect{0, 0, size.cx, size.cy});
    if (result == kOk) result = decoder.set(kPropOutputSize, size);
    if (result == kOk) result = decoder.set(kPropResample, kResampleBilinear);
    uint32_t color = 0;
    if (result == kOk) result = decoder.get(kPropColor, color);
    if (result != kOk) return result;
    const uint32_t colorId = MdUtilsOldColorID2New(color);
    OwnedBitmap band;
    result = band.allocate(colorId, size.cx, kBand);
    if (result == kOk) result = decoder.set(kPropColor, color);

    CodecEncoder encoder;
    if (result == kOk) result = encoder.open(manager, to, kFormatJpeg, size, colorId);
    if (result == kOk) result = encoder.set(kPropQuality, std::max(quality, kLowestQuality));
    if (result == kOk) result = encoder.takeColor(colorId);
    // A height of 100 gives bands at 0, 32, 64 and 96, the last with 4 rows. The decoder may
    // deliver fewer rows than asked for; y moves on by what came, and the next region starts
    // there.
    for (int32_t y = 0; result == kOk && y < size.cy;) {
        result = decoder.set(kPropOutputRegion, __tag_rect{0, y, size.cx, std::min(y + kBand, size.cy)});
        int32_t first = 0, rows = std::min(kBand, size.cy - y);
        if (result == kOk) result = MCodec_DecodeScanlines(decoder.handle, band.plane, band.pitch, &first, &rows);
        // Without this, a decoder that succeeds but delivers no rows would keep y in place and the
        // loop would not end.
        if (result == kOk && rows < 1) result = kFailed;
        if (result == kOk) result = encoder.encode(band, rows);
        y += rows;
    }
    return encoder.close(result);
}

Result setField(MeZelmInfo* record, uint32_t tag, ByteSpan bytes) {
    return MeSetZELMFieldData(record, tag, bytes.data(), static_cast<int32_t>(bytes.size()));
}

Result fill(MeZelmInfo* record, CodecDecoder& decoder, MStreamHandle copy) {
    uint32_t indexSize = 0;
    ZEL_TRY(decoder.get(kPropMcuIndexSize, indexSize));
    // Without an index the field stays empty and the block holds the copy alone.
    if (indexSize > 0) {
        const void* index = nullptr;
        ZEL_TRY(decoder.get(kPropMcuIndex, index));
        ZEL_TRY(setField(record, kZelmIndex, {static_cast<const uint8_t*>(index), indexSize}));
    }
    Buffer file;
    const uint32_t size = MStreamGetSize(copy);
    if (!file.resize(size)) return kNoMemory;
    if (MStreamSeek(copy, kFromStart, 0) != 0 || MStreamRead(copy, file.data(), size) != size) return kReadFailed;
    return setField(record, kZelmCopy, file);
}

}  // namespace

Result MUtils_CreateMetaDataFromStream(MStreamHandle stream, int32_t quality, uint32_t indexInterval, int32_t width,
                                       int32_t height, uint8_t** block, int32_t* size) {
    // Cleared before the arguments are checked, so the outputs are null and 0 after every failure
    // up to the making of the block.
    if (block) *block = nullptr;
    if (size) *size = 0;
    if (!stream || !block || !size || quality < 0 || quality > 100 || width < 1 || height < 1) return kBadArgument;
    // Declared before the decoder and so destroyed after it, since the decoder is created from
    // this manager.
    const JpegManager manager;
    if (!manager) return kNoMemory;
    uint32_t format = 0;
    ZEL_TRY(MdGetImgFileFormat(manager, stream, &format));
    if (format != kFormatJpeg) return kUnsupported;
    const OwnedStream copy(memoryStream());
    if (!copy) return kNoMemory;

    const KeepPosition position(stream);
    if (MStreamSeek(stream, kFromStart, 0) != 0) return kSeekFailed;
    // The interval reaches the codec through the manager's global data, so it is stored before the
    // decoder is created.
    const uint32_t interval = indexInterval != 0 ? indexInterval : 11;
    ZMCM_SetGlobalData(manager, kSharedJpegIndexInterval, &interval, sizeof interval);
    CodecDecoder decoder;
    Result result = MCodec_DecodeCreate(manager, stream, 0, &decoder.handle);
    if (result == kOk) result = encodeCopy(manager, decoder, {width, height}, static_cast<uint32_t>(quality), copy);
    if (result != kOk) return result;

    MeZelmInfo* record = nullptr;
    result = MeCreateZELMInfo(&record, nullptr, 0);
    if (result == kOk) result = fill(record, decoder, copy);
    if (result == kOk) result = MeMakeZELMData(record, block, size);
    // Reached on success and failure alike. The finished block is separate from the record and
    // belongs to the caller.
    MeDestoryZELMInfo(record);
    return result;
}
