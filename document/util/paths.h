#pragma once

// Relative and absolute paths, worked out on their text alone: no file is looked at. Both '/' and '\' part the names
// in what they take; what they make has '/'. A name of three dots means "../..", and each further dot one folder more.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/result.h"

namespace ProjectEngine {

// Paths of any length. A path that has the wanted form already is only tidied; for any other the folder must be
// absolute, or there is no answer.
std::optional<std::u16string> absolutePath(std::u16string_view path, std::u16string_view folder);
std::optional<std::u16string> relativePath(std::u16string_view path, std::u16string_view folder);
// What stands before the last separator; the whole path when nothing does.
std::u16string_view parentOf(std::u16string_view path);
// What follows the last separator.
std::u16string_view fileNameOf(std::u16string_view path);

// The same into a caller's buffer of so many units: kOk, kBadArgument or kBufferTooSmall. The first two answer
// kNoMemory for a null path.
Result UtilPathRel2Abs(const char16_t* path, const char16_t* folder, char16_t* out, int32_t units);
Result UtilPathAbs2Rel(const char16_t* path, const char16_t* folder, char16_t* out, int32_t units);
Result UtilPathGetParent(const char16_t* path, char16_t* out, int32_t units);
// The buffer must hold as much as the path.
Result UtilPathStripPath(const char16_t* path, char16_t* out);
// The path with its names of dots spelled out, to be freed with UtilStrFree. Null for null.
char16_t* UtilReplaceMultiSlash(const char16_t* path);

}  // namespace ProjectEngine
