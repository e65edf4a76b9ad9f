#pragma once

#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// A buffer in front of a stream, for reading or for writing. Without memory for it everything goes straight through.

using MdBSHandle = struct MdBSRecord*;

inline constexpr uint32_t kBufferReads = 1;
inline constexpr uint32_t kBufferWrites = 2;

extern "C" {

// The stream must stand at its start. It stays the caller's.
ZEL_EXPORT Result MdBSInit(MStreamHandle stream, uint32_t mode, MMemContext context, int32_t bufferSize,
                           MdBSHandle* handle);
// 0x1007 when the last bytes could not be written. The handle is gone in any case.
ZEL_EXPORT Result MdBSUninit(MdBSHandle handle);
ZEL_EXPORT uint32_t MdBSRead(MdBSHandle handle, void* buffer, uint32_t size);
// 1 when all was taken, 0 when not. Without a buffer: the bytes written.
ZEL_EXPORT uint32_t MdBSWrite(MdBSHandle handle, const void* data, uint32_t size);
// Origins as in MStreamSeek; 0 or 1 for a failure.
ZEL_EXPORT uint32_t MdBSSeek(MdBSHandle handle, uint32_t origin, int32_t offset);
ZEL_EXPORT int32_t MdBSTell(MdBSHandle handle);
ZEL_EXPORT int32_t MdBSGetSize(MdBSHandle handle);
// As MStreamFlush, or 0x1007 when the buffer could not be written.
ZEL_EXPORT Result MdBSFlush(MdBSHandle handle);

}  // extern "C"
