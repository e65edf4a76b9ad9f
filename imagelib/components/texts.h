#pragma once

#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// Paths, numbers and versions as 8-bit texts.

extern "C" {

// From the extension's dot on, or null.
ZEL_EXPORT const char* ZDK_GetFileExt(const char* path);
// "/a/b/c.jpg" gives "/a/b/", "c" and ".jpg". Each output may be null.
ZEL_EXPORT Result ZDK_SplitFullPath(MMemContext context, const char* path, char* folder, char* name, char* extension);
// Answers the count of characters written; what doesn't fit is cut at its end.
ZEL_EXPORT uint32_t ZDK_U2Str(uint32_t value, char* buffer, uint32_t bytes);
// "major.minor.build.label". Only the label may be cut; 9 when the numbers don't fit.
ZEL_EXPORT Result ZDK_FormatVersionInfo(uint32_t major, uint32_t minor, uint32_t build, const char* label, char* buffer,
                                        uint32_t bytes);
ZEL_EXPORT Result ZDKUTILS_GetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* buffer,
                                          uint32_t bytes);

}  // extern "C"
