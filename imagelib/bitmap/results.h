/*
 * Lists the codes that each family of functions may return, and narrows any other code to one of
 * them.
 */
#pragma once

#include "imagelib/bitmap/bitmap.h"

// What each family of functions may answer. Codes of lower layers that callers don't know become the first of the list.

inline constexpr uint32_t g_dwLoadReturn[] = {kBadArgument, kNoMemory,   kUnsupported,
                                              kSeekFailed,  kReadFailed, kOpenFailed};
// There is no kReadFailed here, so a save that ends with it answers kBadArgument.
inline constexpr uint32_t g_dwSaveReturn[] = {kBadArgument, kNoMemory, kUnsupported, kWriteFailed, 0x1004};
inline constexpr uint32_t g_dwFileResizeReturn[] = {kBadArgument, kNoMemory,   kUnsupported, kNoSuchFile,
                                                    kOpenFailed,  kSeekFailed, kReadFailed,  kWriteFailed};
inline constexpr uint32_t g_dwFileInfoReturn[] = {kBadArgument, kNoMemory, kUnsupported, kSeekFailed, kReadFailed};
inline constexpr uint32_t g_dwFileFrmtReturn[] = {kBadArgument, kNoMemory, kSeekFailed, kReadFailed};
inline constexpr uint32_t g_dwFillColorReturn[] = {kBadArgument, kNoMemory, kUnsupported};
inline constexpr uint32_t g_dwResampleReturn[] = {kBadArgument, kNoMemory, kUnsupported};
inline constexpr uint32_t g_dwGetMaskBufReturn[] = {kBadArgument, kUnsupported};

// The length comes from the array's type, so it can't disagree with the list. A bare pointer
// doesn't compile here; MdUtilConvertErrorCode takes one with a count.
template <int32_t Count>
Result narrowed(uint32_t code, const uint32_t (&list)[Count]) {
    return MdUtilConvertErrorCode(code, list, Count);
}
