/*
 * Turns relative paths into absolute ones and back by cutting and joining text. Both directions
 * first spell out names of dots with expandDots; a path that already has the wanted form just gets
 * its separators changed, and otherwise a folder that is not absolute ends the work without an
 * answer. The Util functions wrap this for raw buffers: handOver turns a missing answer or a short
 * buffer into a result code and copies the rest out.
 */
#include "document/util/paths.h"

#include <algorithm>

#include "document/util/fill_text.h"
#include "document/util/texts.h"
#include "foundation/quv_string.h"

namespace ProjectEngine {
namespace {

using Text = std::u16string_view;
constexpr Text kSeparators = u"/\\";

bool isSeparator(char16_t unit) { return unit == u'/' || unit == u'\\'; }
bool isAbsolute(Text path) { return !path.empty() && isSeparator(path.front()); }
Text firstName(Text path) { return path.substr(0, path.find_first_of(kSeparators)); }

std::u16string withSlashes(std::u16string path) {
    std::replace(path.begin(), path.end(), u'\\', u'/');
    return path;
}

// Only a name that is all dots: "Wait....jpg" is somebody's photo.
std::u16string expandDots(Text path) {
    std::u16string expanded;
    expanded.reserve(path.size());
    while (!path.empty()) {
        const Text name = firstName(path);
        // Three dots give "../..", four give "../../..": one "../" for each dot beyond the second,
        // then a last "..".
        if (name.size() > 2 && name.find_first_not_of(u'.') == Text::npos) {
            for (size_t dots = name.size(); dots > 2; --dots) expanded += u"../";
            expanded += u"..";
        } else {
            expanded += name;
        }
        expanded += path.substr(name.size(), 1);
        // The last name has no separator after it, and removing more than is left would be
        // undefined.
        path.remove_prefix(std::min(path.size(), name.size() + 1));
    }
    return expanded;
}

// Where the folders that two absolute paths have in common end: at a separator, or at the end of one of them.
size_t commonEnd(Text path, Text folder) {
    const size_t equal = std::mismatch(path.begin(), path.end(), folder.begin(), folder.end()).first - path.begin();
    const auto nameEnds = [equal](Text text) { return equal == text.size() || isSeparator(text[equal]); };
    if ((equal == path.size() || equal == folder.size()) && nameEnds(path) && nameEnds(folder)) return equal;
    // "/a/bc" and "/a/b" agree for 4 units, but inside a name, so the answer falls back to the
    // separator at 2. Zero is kept apart because equal - 1 would wrap round.
    return equal == 0 ? 0 : path.find_last_of(kSeparators, equal - 1);
}

Result handOver(std::optional<Text> path, char16_t* out, int32_t units) {
    if (!path || !out || units < 1) return kBadArgument;
    // The terminator needs a unit too: 8 units hold a text of 7.
    if (path->size() >= static_cast<size_t>(units)) return kBufferTooSmall;
    fillText(*path, out, units);
    return kOk;
}

}  // namespace

std::optional<std::u16string> absolutePath(Text path, Text folder) {
    const std::u16string expanded = expandDots(path);
    if (isAbsolute(expanded)) return withSlashes(expanded);
    if (!isAbsolute(folder)) return std::nullopt;

    if (isSeparator(folder.back())) folder.remove_suffix(1);
    Text rest = expanded;
    // Only leading dot names are worked off; in "a/../b" they stay. Once the folder is empty, the
    // root is reached and further ".." change nothing.
    for (Text name = firstName(rest); name == u"." || name == u".."; name = firstName(rest)) {
        if (name == u".." && !folder.empty()) folder = folder.substr(0, folder.find_last_of(kSeparators));
        rest.remove_prefix(std::min(rest.size(), name.size() + 1));
    }
    std::u16string joined(folder);
    // "." in "/a/b" gives "/a/b", but "./" keeps its separator, and an empty folder must still
    // become "/".
    if (!rest.empty() || folder.empty() || (!expanded.empty() && isSeparator(expanded.back()))) joined += u'/';
    return withSlashes(joined.append(rest));
}

std::optional<std::u16string> relativePath(Text path, Text folder) {
    const std::u16string expanded = expandDots(path);
    if (!isAbsolute(expanded)) return withSlashes(expanded);
    if (!isAbsolute(folder)) return std::nullopt;

    const size_t common = commonEnd(expanded, folder);
    std::u16string relative;
    // From "/a/c/d" to "/a/b/x.jpg" the common end is 2; the separators at 2 and 4 give "../../".
    // A separator at the very end opens no further folder and is not counted.
    for (size_t at = common; at + 1 < folder.size(); ++at)
        if (isSeparator(folder[at])) relative += u"../";
    if (common < expanded.size())
        relative.append(expanded, common + 1);
    else if (!relative.empty())
        relative.pop_back();
    if (relative.empty()) return isSeparator(expanded.back()) ? u"./" : u".";
    return withSlashes(relative);
}

Text parentOf(Text path) {
    const size_t separator = path.find_last_of(kSeparators);
    // "/abc" comes back whole, as does a path without separators, where substr runs to the end.
    return separator == 0 ? path : path.substr(0, separator);
}

// Without a separator, npos + 1 wraps to 0 and the whole path is the name.
Text fileNameOf(Text path) { return path.substr(path.find_last_of(kSeparators) + 1); }

Result UtilPathRel2Abs(const char16_t* path, const char16_t* folder, char16_t* out, int32_t units) {
    // The string that absolutePath returns lives until the end of this expression, so handOver can
    // copy from a view of it.
    return path ? handOver(absolutePath(path, ViewOf(folder)), out, units) : kNoMemory;
}

Result UtilPathAbs2Rel(const char16_t* path, const char16_t* folder, char16_t* out, int32_t units) {
    return path ? handOver(relativePath(path, ViewOf(folder)), out, units) : kNoMemory;
}

Result UtilPathGetParent(const char16_t* path, char16_t* out, int32_t units) {
    return path ? handOver(parentOf(path), out, units) : kBadArgument;
}

Result UtilPathStripPath(const char16_t* path, char16_t* out) {
    fillText(fileNameOf(ViewOf(path)), out, INT32_MAX);
    return kOk;
}

char16_t* UtilReplaceMultiSlash(const char16_t* path) { return path ? UtilStrDuplicate(expandDots(path)) : nullptr; }

}  // namespace ProjectEngine
