#pragma once

#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// A block that begins with "ZELM" and holds two fields of bytes, and its place at the end of a file.

struct MeZelmInfo;

inline constexpr uint32_t kZelmIndex = 0x1001;  // where a JPEG decoder finds the parts of the picture
inline constexpr uint32_t kZelmCopy = 0x1002;   // a reduced copy of the picture, as a JPEG file

extern "C" {

// Without a block the record is empty. There is a record after every answer but 4, also for a block that is refused.
ZEL_EXPORT Result MeCreateZELMInfo(MeZelmInfo** record, const uint8_t* block, int32_t blockSize);
ZEL_EXPORT Result MeDestoryZELMInfo(MeZelmInfo* record);
// Deletes the field without data. Other tags are ignored.
ZEL_EXPORT Result MeSetZELMFieldData(MeZelmInfo* record, uint32_t tag, const void* data, int32_t size);
// With a null buffer the size is set; the buffer must hold the whole field.
ZEL_EXPORT Result MeGetZELMFieldData(const MeZelmInfo* record, uint32_t tag, void* buffer, int32_t* size);
// Fields of less than 5 bytes are left out. MeFreeExifData frees the block.
ZEL_EXPORT Result MeMakeZELMData(const MeZelmInfo* record, uint8_t** block, int32_t* size);

// Behind everything else in the stream, or in place of an older block there.
ZEL_EXPORT Result MeAddedZELMTOStream(MStreamHandle stream, const uint8_t* block, int32_t size);
// *block must be null for the block at the end; anything else reads one at the start of the stream.
ZEL_EXPORT Result MeReadZELMFormStream(MStreamHandle stream, uint8_t** block, int32_t* size);

// A block with a copy of a JPEG in any size and the index of its parts, which comes every so many MCUs (0: 11). Quality
// 0 to 100. Progressive pictures have no index and are refused.
ZEL_EXPORT Result MUtils_CreateMetaDataFromStream(MStreamHandle stream, int32_t quality, uint32_t indexInterval,
                                                  int32_t width, int32_t height, uint8_t** block, int32_t* size);

}  // extern "C"

// 3, and the size of the stream, when it doesn't end with such a block.
Result sGotoEOISegment(MStreamHandle stream, uint32_t* position);
