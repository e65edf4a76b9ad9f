/*
 * Splits paths and formats numbers and versions into buffers that the caller owns.
 * ZDK_SplitFullPath takes the extension off first and then divides the rest at its last separator;
 * ZDK_FormatVersionInfo builds on ZDK_U2Str and counts down the room left after each part.
 */
#include "imagelib/components/texts.h"

#include <algorithm>
#include <string_view>

#include "platform/platform.h"

namespace {

bool isSeparator(char character) { return character == '/' || character == '\\'; }

// The destination needs text.size() + 1 bytes; nothing here checks that. Null means that the
// caller doesn't want this part.
void copyText(char* destination, std::string_view text) {
    if (!destination) return;
    MMemCpy(destination, text.data(), text.size());
    destination[text.size()] = 0;
}

}  // namespace

const char* ZDK_GetFileExt(const char* path) {
    if (!path) return nullptr;
    for (const char* at = path + MSCsLen(path); at != path;) {
        --at;
        if (*at == '.') return at;
        // A dot further left belongs to a folder: "dir.x/file" has no extension.
        if (isSeparator(*at)) return nullptr;
    }
    return nullptr;
}

Result ZDK_SplitFullPath(MMemContext, const char* path, char* folder, char* name, char* extension) {
    // Outputs are emptied before path is looked at, so they hold valid texts on failure too. None
    // of them may be the buffer of path itself.
    for (char* output : {folder, name, extension})
        if (output) *output = 0;
    if (!path || !*path) return kBadArgument;

    std::string_view rest(path);
    if (const char* dot = ZDK_GetFileExt(path)) {
        copyText(extension, rest.substr(size_t(dot - path)));
        rest = rest.substr(0, size_t(dot - path));
    }
    const size_t separator = rest.find_last_of("/\\");
    // The folder keeps its separator. Without one, start is 0: the folder is empty and the name is
    // all that's left.
    const size_t start = separator == rest.npos ? 0 : separator + 1;
    copyText(name, rest.substr(start));
    copyText(folder, rest.substr(0, start));
    return kOk;
}

uint32_t ZDK_U2Str(uint32_t value, char* buffer, uint32_t bytes) {
    if (!buffer || !bytes) return 0;
    // Ten digits hold the largest value, 4294967295. They are filled from the end, as the
    // remainders bring the last digit first.
    char digits[10];
    char* first = std::end(digits);
    do *--first = char('0' + value % 10);
    while (value /= 10);
    const uint32_t length = std::min(uint32_t(std::end(digits) - first), bytes - 1);
    copyText(buffer, {first, length});
    return length;
}

Result ZDK_FormatVersionInfo(uint32_t major, uint32_t minor, uint32_t build, const char* label, char* buffer,
                             uint32_t bytes) {
    if (!label || !buffer || !bytes) return kBadArgument;
    *buffer = 0;
    bool first = true;
    for (const uint32_t number : {major, minor, build}) {
        if (!first) {
            copyText(buffer++, ".");
            --bytes;
        }
        first = false;
        const uint32_t length = ZDK_U2Str(number, buffer, bytes);
        // A dot and the terminator must still fit after each number. This also catches a number
        // that ZDK_U2Str cut, and it leaves bytes at 2 or more, so bytes - 2 below can't wrap.
        if (bytes <= length + 1) return kBufferTooSmall;
        buffer += length;
        bytes -= length;
    }
    if (!*label) return kOk;
    copyText(buffer, ".");
    copyText(buffer + 1, std::string_view(label).substr(0, bytes - 2));
    return kOk;
}

Result ZDKUTILS_GetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* buffer, uint32_t bytes) {
    if (major) *major = 1;
    if (minor) *minor = 2;
    if (build) *build = 0;
    // The outcome is ignored, so a caller may pass a null buffer and ask for the numbers alone.
    ZDK_FormatVersionInfo(1, 2, 0, "01302007", buffer, bytes);
    return kOk;
}
