/*
 * Encodes bands of one picture as separate JPEG streams and joins them two at a time. The record
 * made by MdMultiThread_CreateEncoder() is only read while encoding, and each
 * MdMultiThread_Encode() opens a codec of its own, so calls can share the record as long as each
 * has its own stream. MdMultiThread_AttachStream() then puts the second band behind the first. The
 * record must outlive the last call that encodes with it.
 */
#include <memory>
#include <new>

#include "imagelib/bitmap/encoding.h"
#include "imagelib/bitmap/results.h"
#include "imagelib/bitmap/streams.h"
#include "imagelib/components/file_type.h"
#include "imagelib/pixels/planes.h"

// Bands of one JPEG that threads encode side by side.

struct MdBandEncoderRecord {
    // The size of the whole picture, with which every band is opened, however few lines it has.
    __tag_size size;
    uint32_t quality;
};

namespace {

Result encode(ZMCMHandle manager, const MdBandEncoderRecord& record, MStreamHandle stream, const MBITMAP& bitmap,
              int32_t firstLine, int32_t lineCount) {
    // `firstLine` is known not to be negative when it is subtracted, so this cannot overflow as a
    // sum of the two could.
    if (!hasPlanes(bitmap) || bitmap.width != record.size.cx || firstLine < 0 || lineCount < 1 ||
        lineCount > bitmap.height - firstLine)
        return kBadArgument;
    PlaneLayout layout;
    ZEL_TRY(PlaneLayout::of(bitmap.colorId, &layout));
    const Planes planes = planesOf(bitmap).at(layout, 0, firstLine);
    CodecEncoder encoder;
    // The steps are chained through `result` instead of returning early, so that close() is
    // reached after a failure too.
    Result result = encoder.open(manager, stream, kFormatJpeg, record.size, bitmap.colorId);
    if (result == kOk) result = encoder.set(kPropQuality, record.quality);
    if (result == kOk) result = encoder.takeColor(bitmap.colorId);
    if (result == kOk) result = encoder.set(kPropJoinableStrips, uint32_t{1});
    if (result == kOk) result = encoder.encode(planes.plane, planes.pitch, lineCount);
    return encoder.close(result);
}

}  // namespace

Result MdMultiThread_CreateEncoder(int32_t width, int32_t height, uint32_t fileFormat, int32_t quality,
                                   MdBandEncoderHandle* encoder) {
    // A quality below kLowestQuality is accepted and raised to it.
    if (!encoder || fileFormat != kFormatJpeg || quality < 0 || quality > 100) return kBadArgument;
    *encoder = new (std::nothrow) MdBandEncoderRecord{{width, height}, std::max(uint32_t(quality), kLowestQuality)};
    return *encoder ? kOk : kNoMemory;
}

Result MdMultiThread_Encode(ZMCMHandle manager, MdBandEncoderHandle encoder, MStreamHandle stream,
                            const MBITMAP* bitmap, const int32_t* firstLine, const int32_t* lineCount) {
    if (!manager || !encoder || !stream || !bitmap || !firstLine || !lineCount) return kBadArgument;
    return narrowed(encode(manager, *encoder, stream, *bitmap, *firstLine, *lineCount), g_dwSaveReturn);
}

Result MdMultiThread_AttachStream(MdBandEncoderHandle encoder, MStreamHandle output, MStreamHandle first,
                                  MStreamHandle second) {
    if (!encoder || !output || !first) return kBadArgument;
    if (!second) return MdUtilCopyStream(first, output);
    Block end;
    uint32_t endBytes = 0;
    // The second band is read first, because its length decides how large the common buffer must
    // be.
    ZEL_TRY(readAll(second, end, &endBytes));
    // Shifted by some bits, every byte of the second band may need a stuffed one behind it.
    constexpr uint64_t kJoint = 4096;
    // Bands of 100000 and 80000 bytes reserve 100000 + 160000 + 4096 = 264096.
    const uint64_t capacity = uint64_t{MStreamGetSize(first)} + uint64_t{endBytes} * 2 + kJoint;
    Block joined;
    uint32_t joinedBytes = 0;
    if (capacity > INT32_MAX || !joined.reserve(size_t(capacity))) return kNoMemory;
    // The first band goes straight to the start of the common buffer. `joinedBytes` is its length
    // here and that of both bands after the join.
    ZEL_TRY(readAll(first, joined, &joinedBytes));
    // The file is complete then: it has nothing behind its end that a third band would need.
    ZEL_TRY(MdUtilsJpgAttachStream(joined.data(), &joinedBytes, 0, end.data(), endBytes, uint32_t(joined.size())));
    return writeAll(output, joined.data(), joinedBytes);
}

Result MdMultiThread_DestoryEncoder(MdBandEncoderHandle encoder) {
    if (!encoder) return kBadArgument;
    delete encoder;
    return kOk;
}

Result MdUtilsJpgAttachStream(void* first, uint32_t* firstBytes, uint32_t joinable, const void* second,
                              uint32_t secondBytes, uint32_t capacity) {
    return MdUtilsJpgEncoderAttachStream(first, firstBytes, joinable, second, secondBytes, capacity);
}
