#pragma once

#include <string>

#include "platform/result.h"
#include "platform/types.h"

// Paths in UTF-8, of any length. Both '/' and '\' part them. Only folders.h needs some of this.
namespace DozezUveraEngine::CUtil {

constexpr bool isSeparator(char c) { return c == '/' || c == '\\'; }

// Null without memory.
char* CopyString(MMemContext memory, const char* text);
void FreeString(MMemContext memory, char* text);

// What follows the last separator.
const char* GetFileName(const char* path);
// The last dot, unless it comes first; else null.
const char* GetSuffixOfFile(const char* path);
// The last separator; '/' without one.
char GetDirChar(const char* path);
// 0 when they differ in nothing but the kind of their separators, else -1.
int32_t CmpFilePath(const char* a, const char* b);
// These two answer 2 for a null or empty path.
Result CheckPathNameNotNull(const char* path);
Result CheckPathNameInZipFile(const char* path, bool* isFolder);
bool IsLocalFile(const char* path);
bool IsRemoteFile(const char* path);
// The name under which a file is written until it is whole.
Result GetIntegrityFile(const char* path, std::string* out);

// With its closing separator; 2 when the path is not that deep. 0 levels only take the last character away.
Result GetParentDir(const char* path, std::string* out, int32_t levels = 1);
// Follows the "./" and "../" that the relative path begins with.
Result MakeFilePath(const char* folder, const char* relative, std::string* out);

}  // namespace DozezUveraEngine::CUtil
