#pragma once

#include "imagelib/components/component.h"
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
struct MeExtExifInfo;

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
inline constexpr Result kNoExif = 0xFFFFFFFF;

extern "C" {

// --- The record

// Kind 1; kind 0 is a small record that holds nothing.
ZEL_EXPORT Result MeCreateExifInfo(MeExifInfo** record, uint32_t kind);
ZEL_EXPORT void MeFreeExifInfo(MeExifInfo* record);
// The mode is 1. A null record, and kNoExif, when there is nothing to read.
ZEL_EXPORT Result MeGetExifInfo(MStreamHandle stream, MeExifInfo** record, uint32_t mode);
// 0x80008 for a tag that isn't there.
ZEL_EXPORT Result MeGetExifFieldData(const MeExifInfo* record, uint32_t field, void* buffer, int32_t* size);
// Texts are deleted by a null pointer or a size of 0; a terminator is optional.
ZEL_EXPORT Result MeSetExifFieldData(MeExifInfo* record, uint32_t field, const void* data, int32_t size);
// Non-zero when it is there, and for tags that the record doesn't know.
ZEL_EXPORT uint32_t MeIsTagHas(const MeExifInfo* record, uint32_t field);
// Marks a tag as present, or a text as present when it isn't empty.
ZEL_EXPORT Result MeUpdateTagLength(MeExifInfo* record, uint32_t field);
ZEL_EXPORT Result MeUpdateTagLengthAll(MeExifInfo* record);

// --- The segments in front of the picture, one after another

// With a null block only the size is computed.
ZEL_EXPORT Result MeGetExifData(MStreamHandle stream, uint8_t** block, int32_t* size);
// Frees every block of this header, except thumbnails.
ZEL_EXPORT void MeFreeExifData(void* block);
ZEL_EXPORT Result MeGetThumbnailData(MStreamHandle stream, uint8_t** thumbnail, int32_t* size);
ZEL_EXPORT void MeFreeThumbnailData(uint8_t* thumbnail);

// In such a block. Nothing happens when it has no thumbnail; 2 when the new one doesn't fit into the segment.
ZEL_EXPORT Result MeReplaceThumbnailInExif(uint8_t** block, int32_t* size, const uint8_t* thumbnail,
                                           int32_t thumbnailSize);

// --- A record as a block of segments. What it had read from a file and nobody changed stays, thumbnails excepted: they
// are always given. A thumbnail that doesn't fit is left out; 2 when the rest is too long as well.

ZEL_EXPORT Result MeMakeExifData(const MeExifInfo* record, uint32_t withThumbnail, uint8_t** block, int32_t* size);
ZEL_EXPORT Result MeMakeExifDataEx(const MeExifInfo* record, const uint8_t* thumbnail, int32_t thumbnailSize,
                                   uint8_t** block, int32_t* size);
// The stream is any data that shall travel with the record.
ZEL_EXPORT Result MeMakeExifDataWithExternStream(const MeExifInfo* record, const uint8_t* thumbnail,
                                                 int32_t thumbnailSize, const uint8_t* stream, int32_t streamSize,
                                                 uint8_t** block, int32_t* size);
// 3 when the file has none.
ZEL_EXPORT Result MeGetExternStreamData(MStreamHandle stream, uint8_t** data, int32_t* size);

// --- Into a photo. The stream reads and writes (mode 3); it goes on with the changed file, where it stood.

// A block of segments. It replaces the segments of the kinds that it has, all others stay. Where the new ones are no
// longer than the old, the file keeps its size. kNoExif when the stream is no JPEG, 3 when it has no picture.
ZEL_EXPORT Result MeAddExifToJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size);
// Into the file's EXIF segment, which keeps its length when the block fits.
ZEL_EXPORT Result MeAddExifToReservedSpaceInJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size);
// The picture's size in the EXIF data of such a block.
ZEL_EXPORT void MeReplaceImageSize(uint8_t* block, int32_t size, uint32_t width, uint32_t height);
// The input's picture with a record into an empty output.
ZEL_EXPORT Result MeSetExifInfo(MStreamHandle output, MStreamHandle input, const MeExifInfo* record,
                                const uint8_t* thumbnail, int32_t thumbnailSize);

// --- One block of data behind the picture: the last bytes of the file (EXIF_FIELD_EXT_EXIF and its size)

ZEL_EXPORT Result MeCreateExtExifInfo(MeExtExifInfo** record);
ZEL_EXPORT void MeFreeExtExifInfo(MeExtExifInfo* record);
// 0x1006 when the file has none.
ZEL_EXPORT Result MeGetExtExifInfo(MStreamHandle stream, MeExtExifInfo** record);
ZEL_EXPORT Result MeSetExtExifFieldData(MeExtExifInfo* record, uint32_t field, const void* data, int32_t size);
ZEL_EXPORT Result MeGetExtExifFieldData(const MeExtExifInfo* record, uint32_t field, void* buffer, int32_t* size);
ZEL_EXPORT Result MeMakeExtExifData(const MeExtExifInfo* record, uint8_t** block, int32_t* size);
// 0x1006 when the file ends neither with its picture nor with such a block.
ZEL_EXPORT Result MeAddExtExifToJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size);

// --- Streams of bytes, types 1 to 10, as segments in front of the picture

// Needs 22 bytes for each 65514 begun, of the data and of the room reserved behind them.
ZEL_EXPORT Result MeWriteExifApp2(uint8_t* to, int32_t toSize, uint32_t type, const uint8_t* data, int32_t size,
                                  int32_t reserved);
// From a block of MeGetExifData; 3 when it has no such stream.
ZEL_EXPORT Result MeReadExifApp2(const uint8_t* block, int32_t blockSize, uint32_t type, uint8_t** data, int32_t* size,
                                 int32_t* reserved);

// --- Reading from a stream. Changes are written into it when the handle is destroyed.

using MdExifHandle = struct MdExifRecord*;

// The stream must live as long as the handle, and be writable to change anything. The last argument isn't used.
ZEL_EXPORT Result MdExifCreate(ZMCMHandle manager, MStreamHandle stream, MdExifHandle* handle, uint32_t reserved = 0);
ZEL_EXPORT Result MdExifGetFieldData(MdExifHandle handle, uint32_t field, void* buffer, int32_t* size);
ZEL_EXPORT Result MdExifSetFieldData(MdExifHandle handle, uint32_t field, const void* data, int32_t size);
// Not 0 when changes could not be written. What stands in front of the picture and the block behind it are each as they
// were, or changed as a whole.
ZEL_EXPORT Result MdExifDestroy(MdExifHandle handle);
// Several fields at once. What a single one answers is not told.
ZEL_EXPORT Result MdGetExifFieldData(ZMCMHandle manager, MStreamHandle stream, const uint32_t* fields, void** buffers,
                                     int32_t* sizes, int32_t count);

// --- Editing. The handle lends blocks for the functions above and never writes by itself. The stream is only read
// while it is initialised.

using MExifHandle = struct MExifRecord*;

ZEL_EXPORT Result MExif_Create(MMemContext context, MExifHandle* handle);
// Also 0 when the file has no EXIF data, or none that can be read: then changes are refused with the reason.
ZEL_EXPORT Result MExif_InitFromStream(MExifHandle handle, MStreamHandle stream);
ZEL_EXPORT Result MExif_InitExtExifFromStream(MExifHandle handle, MStreamHandle stream);
ZEL_EXPORT Result MExif_InitBlank(MExifHandle handle);  // keeps what is there
ZEL_EXPORT Result MExif_GetFieldData(MExifHandle handle, uint32_t field, void* buffer, int32_t* size);
ZEL_EXPORT Result MExif_SetFieldData(MExifHandle handle, uint32_t field, const void* data, int32_t size);
// The block stays the handle's. It lives until it is unlocked, or as long as the handle. Null when there is no record.
ZEL_EXPORT Result MExif_LockExifData(MExifHandle handle, uint8_t** block, int32_t* size);
ZEL_EXPORT Result MExif_UnLockExifData(MExifHandle handle);
ZEL_EXPORT Result MExif_LockExtExifData(MExifHandle handle, uint8_t** block, int32_t* size);
ZEL_EXPORT Result MExif_UnLockExtExifData(MExifHandle handle);
ZEL_EXPORT Result MExif_AddExifToJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size);
ZEL_EXPORT Result MExif_AddExifToReservedSpaceInJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size);
ZEL_EXPORT Result MExif_AddExtExifToJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size);
ZEL_EXPORT Result MExif_UnInit(MExifHandle handle);
ZEL_EXPORT Result MExif_Destroy(MExifHandle handle);

// Its name carries the version of the EXIF functions.
ZEL_EXPORT uint32_t Label_exif_4_0_42_02162011(uint32_t word);

}  // extern "C"
