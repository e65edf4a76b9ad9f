#pragma once

#include <string>

#include "platform/result.h"

// Folders with all that lies in them. Their paths end with a separator. Nothing here is safe against other writers.
// Drawing pages takes none of it.
namespace DozezUveraEngine::CUtil {

bool IsDirExist(const char* folder);
// And those above it that are missing.
Result CreateDir(const char* folder);

// The first entry that matches; without one `out` stays as it is.
Result SearchFileOrDirInDir(const char* folder, const char* pattern, bool isFile, std::string* out);
Result SearchFileInDir(const char* folder, const char* pattern, std::string* out);

// These answer 2 for a path without its closing separator, which would match the folder's neighbours.
Result RemoveDirEx(const char* folder, bool keepFolder);
Result RemoveDir(const char* folder);
// In bytes; it stops at the largest number that fits.
Result GetDirSize(const char* folder, int32_t* size);

}  // namespace DozezUveraEngine::CUtil
