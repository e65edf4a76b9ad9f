#pragma once

#include <optional>
#include <string_view>

#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// How a photo was adjusted, kept in the photo itself.

struct VexaltoInfo {
    int32_t RedHue, GreenHue, BlueHue;
    int32_t Saturation, Brightness, Contrast, ContrastMin, Sharpness, Shadows, FillLight, ColorNoiseReduction;
    int32_t Zoom, RotDegree;
    int32_t Cropleft, Croptop, Cropright, Cropbottom;
};

extern "C" {

// Replaces older values and nothing else. The stream reads and writes.
ZEL_EXPORT Result MExif_AddVexaltoInfoToJpegFile(MStreamHandle stream, const VexaltoInfo* values);
// 12 when the file has none.
ZEL_EXPORT Result MExif_GetVexaltoInfoFromJpegFile(MStreamHandle stream, VexaltoInfo* values);

// The same with a whole XMP segment.
ZEL_EXPORT Result MeAddVexaltoInfoToJpegFile(MStreamHandle stream, const uint8_t* segment, int32_t size);
// Our XMP packet, else the first one, with the zero byte in front of it. MeFreeExifData frees it.
ZEL_EXPORT Result MeGetVexaltoInfoFromExif(MStreamHandle stream, uint8_t** data, int32_t* size);

}  // extern "C"

// The number in front of the next quotation mark, and the characters up to behind that; nothing without a mark.
std::optional<int32_t> s_GetXmpValue(std::string_view text, size_t* consumed);
