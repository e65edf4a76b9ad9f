/*
 * Opens an encoder for a file format and feeds it bands of lines. MCodec_EncodeCreate finds the
 * component, settles the colour with it and only then initialises it. MCodec_EncodeScanlines
 * passes bands on unchanged, thresholds them to one bit or converts them, the last two in pieces
 * through the buffer handle.lines. What reaches the encoder goes through MOld_EncodeScanlines.
 */
#include "imagelib/codec/encode.h"

#include <algorithm>

#include "imagelib/codec/handles.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"
#include "imagelib/convert/pool.h"
#include "imagelib/postprocess/mpp.h"

// Codec handles that encode: bands of any colour id become bands of the encoder's.

namespace {

// Both piece buffers are made for this many lines, so encodeInPieces must not ask its prepare
// function for more.
constexpr int32_t kPieceLines = 32;  // two rows of the tallest usual MCUs

// An id given by the caller is kept as it is. For an unknown format the id stays 0 and the answer
// is still kOk; the handle then has no component, and MOld_EncodeScanlines refuses it.
Result chooseEncoder(ZMCMHandle manager, uint32_t fileFormat, uint32_t* id) {
    if (*id) return kOk;
    const uint32_t subtype = GetCodecSubType(fileFormat);
    if (!subtype) return kOk;  // a handle without encoder
    return MdUtilsFindCodecComponents(manager, kTypeEncoder | subtype, id, 1);
}

// An encoder names the colour that it wants as soon as it's offered another one, and takes no other in Init.
void negotiateColor(MCodecRecord& handle, MEncCreateInfo& info) {
    const MEncoderTable& table = encoderTable(handle.component);
    uint32_t color = info.colorId;
    // The answer isn't checked, because an encoder may write its own colour over the offered one
    // and still report a failure. If the query below fails, whatever stands in color now is used.
    table.SetProp(handle.component, kPropBandColor, &color, sizeof(color));
    uint32_t own = 0;
    if (table.GetProp(handle.component, kPropBandColor, &own, sizeof(own)) == kOk) color = own;
    // Init is given this same info, so the colour must be in it before startEncoder goes on.
    info.colorId = handle.componentColor = handle.outputColor = color;
}

Result startEncoder(MCodecRecord& handle, MEncCreateInfo& info, uint32_t componentId) {
    // On a failure from here on the component may already be in the handle. The caller cleans up
    // by destroying the whole handle.
    ZEL_TRY(ZMCM_CreateComponent(handle.manager, componentId, &handle.component));
    if (!handle.component) return kBadArgument;
    const MEncoderTable& table = encoderTable(handle.component);
    table.GetTypeID(handle.component, &handle.componentId);
    negotiateColor(handle, info);
    return table.Init(handle.component, &info);
}

// Hands lines on until the encoder has taken all of them.
template <class Prepare>
Result encodeInPieces(MCodecRecord& handle, int32_t lines, const uint8_t* const* planes, const int32_t* pitches,
                      Prepare prepare) {
    for (int32_t top = 0; top < lines;) {
        int32_t count = std::min(lines - top, kPieceLines);
        ZEL_TRY(prepare(top, count));
        // The count goes in as the lines offered and comes back as the lines taken. What the
        // encoder left over is prepared again at the top of the buffer: of 40 lines with 16 taken
        // at a time, it's offered 32, 24 and 8.
        ZEL_TRY(MOld_EncodeScanlines(&handle, planes, pitches, &count));
        // Without this, an encoder that takes nothing would keep the loop running forever.
        if (count < 1) return kWriteFailed;
        top += count;
    }
    return kOk;
}

// 24-bit pixels become black or white.
void threshold(const uint8_t* from, uint8_t* to, int32_t width) {
    uint32_t bits = 0;
    for (int32_t x = 0; x < width; ++x, from += 3) {
        // The weights add up to 257, so a grey of 127 gives 32639 and stays 0, while 128 gives
        // 32896 and becomes 1. The leftmost pixel ends in the highest bit of its byte.
        bits = bits << 1 | (77u * from[0] + 151u * from[1] + 29u * from[2] >= 32768);
        if (x % 8 == 7) *to++ = uint8_t(bits);
    }
    // The rest of a line is moved up to the high bits: with 9 pixels, the last one alone is
    // shifted by 7 and a 1 becomes 0x80.
    if (width % 8) *to = uint8_t(bits << (8 - width % 8));
}

Result encodeThresholded(MCodecRecord& handle, const uint8_t* pixels, int32_t pitch, int32_t lines) {
    const int32_t width = handle.imageSize.cx;
    // Lines are padded to whole groups of 4 bytes: 9 pixels take 4 bytes, 33 take 8.
    const int32_t outputPitch = (width + 31) / 32 * 4;
    if (!handle.lines.reserve(size_t(outputPitch) * kPieceLines)) return kNoMemory;
    const uint8_t* const planes[3] = {handle.lines.data(), nullptr, nullptr};
    const int32_t pitches[3] = {outputPitch, 0, 0};
    return encodeInPieces(handle, lines, planes, pitches, [&](int32_t top, int32_t count) {
        for (int32_t y = 0; y < count; ++y)
            threshold(pixels + ptrdiff_t(top + y) * pitch, handle.lines.data() + size_t(y) * size_t(outputPitch),
                      width);
        return kOk;
    });
}

Result encodeConverted(MCodecRecord& handle, const uint8_t* const* planes, const int32_t* pitches, int32_t lines) {
    const int32_t width = handle.imageSize.cx;
    const PlaneLayout& layout = handle.target;
    int32_t piecePitches[3] = {};
    int64_t pieceLines[3] = {}, bytes = 0;
    for (int i = 0; i < layout.planes; ++i) {
        const int64_t pitch = roundUp(layout.lineBytes(i, width), 16);
        pieceLines[i] = layout.lines(i, kPieceLines);
        bytes += pitch * pieceLines[i];
        // The sum is checked before the pitch is narrowed to 32 bits. A line of 150 bytes gets a
        // pitch of 160, and 32 of them add 5120 bytes.
        if (bytes > INT32_MAX) return kNoMemory;
        piecePitches[i] = int32_t(pitch);
    }
    if (!handle.lines.reserve(size_t(bytes))) return kNoMemory;
    const Planes piece = planesIn(handle.lines.data(), layout, piecePitches, pieceLines);

    const MPPFormat target = {handle.target.colorId, width, lines, nullptr};
    const MPPFormat source = {handle.source.colorId, width, lines, nullptr};
    MPPParam param = {};
    param.alpha = 255;
    MdPPWrapperHandle wrapper = nullptr;
    MPPHandle conversion = nullptr;
    ZEL_TRY(MdPPWrapperCreateEx(handle.manager, &wrapper, &target, &source, &param, &conversion));

    // The result is held until the wrapper is destroyed, so that a failed piece doesn't leak it.
    const Result result = encodeInPieces(handle, lines, piece.plane, piece.pitch, [&](int32_t top, int32_t count) {
        const __tag_rect area = {0, top, width, top + count};
        const Planes origin = piece.at(layout, 0, -top);
        return MPProcess(conversion, origin.plane, &area, origin.pitch, planes, pitches);
    });
    MdPPWrapperDestroy(wrapper);
    return result;
}

}  // namespace

Result MCodec_EncodeCreate(ZMCMHandle manager, MEncCreateInfo* info, uint32_t fileFormat, uint32_t componentId,
                           MCodecHandle* handle) {
    if (!manager || !info || !handle) return kBadArgument;
    *handle = nullptr;
    if (!info->stream || !info->width || !info->height || info->width > INT32_MAX || info->height > INT32_MAX)
        return kBadArgument;
    ZEL_TRY(chooseEncoder(manager, fileFormat, &componentId));

    const auto context = sharedValue<MMemContext>(manager, kSharedMemContext);
    MCodecRecord* made = makeIn<MCodecRecord>(context, context);
    if (!made) return kNoMemory;
    made->manager = manager;
    made->decodes = false;
    made->fileFormat = fileFormat;
    made->imageSize = {int32_t(info->width), int32_t(info->height)};
    // Remembered before startEncoder, which overwrites the colour in info with the encoder's own.
    uint32_t bandColor = made->componentColor = made->outputColor = info->colorId;
    if (componentId)
        if (const Result result = startEncoder(*made, *info, componentId)) {
            MOld_Destroy(made);
            return result;
        }
    *handle = made;
    // The handle is already given out here, so the caller has to destroy it even if this call
    // fails.
    return MCodec_SetProp(made, kPropBandColor, &bandColor, sizeof(bandColor));
}

Result MCodec_EncodeScanlines(MCodecHandle handle, const uint8_t* const* planes, const int32_t* pitches,
                              int32_t* lineCount) {
    if (!handle || handle->decodes || !planes || !pitches || !lineCount) return kBadArgument;
    if (handle->source.colorId == handle->target.colorId || handle->target.colorId == kColorIndex8) {
        // The encoder writes its count into this copy, and the caller's number stays as it was.
        int32_t lines = *lineCount;
        return MOld_EncodeScanlines(handle, planes, pitches, &lines);
    }
    if (*lineCount < 1) return kOk;
    if (!planes[0]) return kBadArgument;
    // Only this pair of depths is thresholded here; other pairs that differ go through the
    // postprocessing library.
    if (handle->target.bits == 1 && handle->source.bits == 24)
        return encodeThresholded(*handle, planes[0], pitches[0], *lineCount);
    return encodeConverted(*handle, planes, pitches, *lineCount);
}

Result MCodec_EncodeData(MCodecHandle handle, const uint8_t* pixels, int32_t pitch) {
    if (!handle || !pixels) return kBadArgument;
    const uint8_t* const planes[3] = {pixels, nullptr, nullptr};
    const int32_t pitches[3] = {pitch, 0, 0};
    // The picture is offered in one call and without conversion, so its height comes from the
    // handle.
    int32_t lines = handle->imageSize.cy;
    return MOld_EncodeScanlines(handle, planes, pitches, &lines);
}

Result MOld_EncodeScanlines(MCodecHandle handle, const uint8_t* const* planes, const int32_t* pitches,
                            int32_t* lineCount) {
    if (!handle || !handle->component || handle->decodes) return kBadArgument;
    return encoderTable(handle->component).EncScanlines(handle->component, planes, pitches, lineCount);
}
