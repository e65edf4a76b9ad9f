#pragma once

#include "imagelib/codec/component.h"
#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// What a JPEG file tells about its picture: capture data, places, thumbnails and the library's own blocks.
//
// Every function answers a result code. Fields are EXIF tag numbers, or one of the EXIF_FIELD_... ids below. A value is
// fetched in two calls: with a null buffer the size is set, with a buffer of that size it is filled. Numbers are in
// the host's order, rationals are two of them.
//
// Rewriting a photo changes what was set and nothing else. A call that fails leaves the photo as it was.

struct MeExifInfo;

enum MExifField : uint32_t {
    EXIF_FIELD_THUMB_BITMAP = 0xFFFF00F1,         // MBITMAP; read handle only
    EXIF_FIELD_HAS_EXIF = 0xFFFF00F2,             // 1 or 0
    EXIF_FIELD_THUMB_SIZE = 0xFFFF00F3,           // width and height
    EXIF_FIELD_THUMB_DATA = 0xFFFF00F4,           // the thumbnail's JPEG file
    EXIF_FIELD_APP2_STREAM1_BITMAP = 0xFFFF00F5,  // MBITMAP; read handle only
    EXIF_FIELD_APP2_STREAM1_DATA = 0xFFFF00F6,
    EXIF_FIELD_FPXR_STREAM = 0xFFFF00F7,  // bytes of any length that belong to the EXIF data
    EXIF_FIELD_INTEROP_INDEX = 0xFFFF00F8,
    EXIF_FIELD_EXT_EXIF = 0xFFFF00F9,  // the block behind the picture: bytes, or MBITMAP in the read handle
    EXIF_FIELD_EXT_EXIF_SIZE = 0xFFFF00FA,
    EXIF_FIELD_APP2_STREAM2_DATA = 0xFFFF00FB,  // read handle only
    EXIF_FIELD_INTEROP_VERSION = 0xFFFF00FC,
};

// When a file has no EXIF data.
inline constexpr uint32_t kNoExif = 0xFFFFFFFF;

extern "C" {

// --- The record

// Kind 1; kind 0 is a small record that holds nothing.
ZEL_EXPORT uint32_t MeCreateExifInfo(MeExifInfo** record, uint32_t kind);
ZEL_EXPORT void MeFreeExifInfo(MeExifInfo* record);
// The mode is 1. A null record, and kNoExif, when there is nothing to read.
ZEL_EXPORT uint32_t MeGetExifInfo(MStreamHandle stream, MeExifInfo** record, uint32_t mode);
// 0x80008 for a tag that isn't there.
ZEL_EXPORT uint32_t MeGetExifFieldData(const MeExifInfo* record, uint32_t field, void* buffer, int32_t* size);
// Texts are deleted by a null pointer or a size of 0; a terminator is optional.
ZEL_EXPORT uint32_t MeSetExifFieldData(MeExifInfo* record, uint32_t field, const void* data, int32_t size);
// Non-zero when it is there, and for tags that the record doesn't know.
ZEL_EXPORT uint32_t MeIsTagHas(const MeExifInfo* record, uint32_t field);
// Marks a tag as present, or a text as present when it isn't empty.
ZEL_EXPORT uint32_t MeUpdateTagLength(MeExifInfo* record, uint32_t field);
ZEL_EXPORT uint32_t MeUpdateTagLengthAll(MeExifInfo* record);

// --- The segments in front of the picture, one after another

// With a null block only the size is computed.
ZEL_EXPORT uint32_t MeGetExifData(MStreamHandle stream, uint8_t** block, int32_t* size);
// Frees every block of this header, except thumbnails.
ZEL_EXPORT void MeFreeExifData(void* block);
ZEL_EXPORT uint32_t MeGetThumbnailData(MStreamHandle stream, uint8_t** thumbnail, int32_t* size);
ZEL_EXPORT void MeFreeThumbnailData(uint8_t* thumbnail);

// --- Reading from a stream. Changes are written into it when the handle is destroyed.

using MdExifHandle = struct MdExifRecord*;

// The stream must live as long as the handle, and be writable to change anything. The last argument isn't used.
ZEL_EXPORT uint32_t MdExifCreate(ZMCMHandle manager, MStreamHandle stream, MdExifHandle* handle, uint32_t reserved = 0);
ZEL_EXPORT uint32_t MdExifGetFieldData(MdExifHandle handle, uint32_t field, void* buffer, int32_t* size);
ZEL_EXPORT uint32_t MdExifDestroy(MdExifHandle handle);
// Several fields at once. What a single one answers is not told.
ZEL_EXPORT uint32_t MdGetExifFieldData(ZMCMHandle manager, MStreamHandle stream, const uint32_t* fields, void** buffers,
                                       int32_t* sizes, int32_t count);

// Its name carries the version of the EXIF functions.
ZEL_EXPORT uint32_t Label_exif_4_0_42_02162011(uint32_t word);

}  // extern "C"
