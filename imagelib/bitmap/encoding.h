#pragma once

#include <algorithm>
#include <utility>

#include "imagelib/bitmap/owned.h"
#include "imagelib/codec/encode.h"
#include "imagelib/pixels/color_id.h"

// An encoder for as long as a save lasts.
class CodecEncoder {
public:
    CodecEncoder() = default;
    ~CodecEncoder() { close(kOk); }
    CodecEncoder(const CodecEncoder&) = delete;
    CodecEncoder& operator=(const CodecEncoder&) = delete;

    // The colour id is what the file holds; an encoder that cannot chooses the nearest.
    Result open(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, __tag_size size, uint32_t colorId) {
        if (size.cx < 1 || size.cy < 1) return kBadArgument;
        // Files that keep alpha know one order of it.
        const uint32_t fileColor = colorId == kColorAbgr32 ? kOldRgba32 : MdUtilsNewColorID2Old(colorId);
        MEncCreateInfo info = {stream, uint32_t(size.cx), uint32_t(size.cy), fileColor, 1000, 1000};
        return MCodec_EncodeCreate(manager, &info, fileFormat, 0, &m_handle);
    }
    template <class Value>
    Result set(uint32_t id, Value value) {
        return MCodec_SetProp(m_handle, id, &value, sizeof(value));
    }
    // They are not copied, and live until the end.
    Result setBytes(uint32_t id, uint8_t* bytes, uint32_t count) {
        return MCodec_SetProp(m_handle, id, bytes, int32_t(count));
    }
    // The colour id of the lines that follow.
    Result takeColor(uint32_t colorId) { return set(kPropBandColor, codecColor(colorId)); }
    Result encode(const uint8_t* const planes[3], const int32_t pitches[3], int32_t lines) {
        return MCodec_EncodeScanlines(m_handle, planes, pitches, &lines);
    }
    Result encode(const MBITMAP& bitmap, int32_t lines) { return encode(bitmap.plane, bitmap.pitch, lines); }

    // Completes the file. The answer is the first failure: that of the work so far, or that of this last step.
    Result close(Result result) {
        if (!m_handle) return result;
        const uint32_t ended = MCodec_Destroy(std::exchange(m_handle, nullptr));
        return result == kOk ? ended : result;
    }

private:
    MCodecHandle m_handle = nullptr;
};

inline constexpr uint32_t kLowestQuality = 3;
