/*
 * Turns paths into the prefixed expressions of the project file and back, and takes folders and
 * extensions from paths. CPEPath writes the relative form when it is asked for and proves to lead
 * back to the same path, and otherwise the path as it stands. CPEParseZUIFile tries the two
 * prefixes in turn and keeps its first result, so the folder has to be set before a relative
 * expression can resolve.
 */
#include "document/file/path_expression.h"

#include <optional>
#include <string>

#include "document/util/fill_text.h"
#include "document/util/paths.h"
#include "foundation/wide_string.h"

namespace ProjectEngine {
namespace {

using Text = std::u16string_view;
constexpr Text kRelativePrefix = u"$$czui\\";
constexpr Text kAbsolutePrefix = u"P\\";
constexpr int32_t kRelativeType = 2;

// What follows the prefix, which may be in either case; empty without it.
Text behind(Text prefix, Text expression) {
    // A prefix with nothing behind it counts as no expression. The test also keeps the comparison
    // below within the text.
    if (expression.size() <= prefix.size()) return {};
    if (MWCsNICmp(expression.data(), prefix.data(), static_cast<int32_t>(prefix.size())) != 0) return {};
    return expression.substr(prefix.size());
}

// In "/a/./b" a step up in the text is no step up on the disk.
bool canBeClimbed(Text folder) {
    // The closing slash lets a detour at the very end be found: "/a/.." becomes "/a/../".
    const std::u16string closed = std::u16string(folder) + (folder.ends_with(u'/') ? u"" : u"/");
    for (const Text detour : {u"//", u"/./", u"/../"})
        if (closed.find(detour) != Text::npos) return false;
    return true;
}

std::optional<std::u16string> safeRelativePath(Text path, Text folder) {
    auto relative = relativePath(path, folder);
    // The way back has to give the path exactly, letter case included. A relative form that fails
    // this is dropped, and GetFSExp falls back to the absolute prefix.
    if (!relative || absolutePath(*relative, folder) != path) return std::nullopt;
    if (relative->starts_with(u"../") && !canBeClimbed(folder)) return std::nullopt;
    return relative;
}

}  // namespace

bool CPEFile::operator==(const char16_t* path) const { return !empty() && path && MWCsICmp(m_path, path) == 0; }
bool CPEFile::operator!=(const char16_t* path) const { return MWCsICmp(m_path, path ? path : u"") != 0; }

CPEPath::CPEPath(const CPEFile& file, int32_t pathType, const CPEFile& folder)
    : m_file(file), m_relative(pathType == kRelativeType), m_folder(folder) {}

bool CPEPath::GetFSExp(CQuvStringW& out) const {
    // Emptied first, so that a refused path leaves no earlier text behind.
    out.Release();
    if (!ValidatedPath()) return false;
    const Text path = m_file.text();
    const auto relative = m_relative ? safeRelativePath(path, m_folder.text()) : std::nullopt;
    std::u16string expression(relative ? kRelativePrefix : kAbsolutePrefix);
    out = CQuvStringW(expression.append(relative ? Text(*relative) : path));
    return !out.IsEmpty();
}

const char16_t* CPEParseZUIFile::GetFSRef() {
    if (!m_resolved.empty()) return m_resolved.GetFSRef();
    // A relative expression without a folder resolves nothing and is tried again on the next call,
    // so SetRelPath may still follow. A text with neither prefix gives an empty file, hence null.
    const Text relative = behind(kRelativePrefix, m_expression);
    if (relative.empty())
        m_resolved = CPEFile(behind(kAbsolutePrefix, m_expression));
    else if (!m_folder.empty())
        m_resolved = CPEFile(absolutePath(relative, m_folder.text()).value_or(u""));
    return m_resolved.GetFSRef();
}

bool pefile::GetPath(const char16_t* path, CPEFile& folder) {
    if (!path) return false;
    // In "/book.zui" the name starts right behind the first slash, and the folder is the root
    // itself. The comparison of addresses works because fileNameOf returns a view into the same
    // text.
    const bool liesInRoot = path[0] == u'/' && fileNameOf(path).data() == path + 1;
    folder = CPEFile(liesInRoot ? u"/" : parentOf(path));
    return true;
}

bool pefile::GetFileExt(const char16_t* path, char16_t* out, int32_t units) {
    const char16_t* dot = path ? MWCsRChr(path, u'.') : nullptr;
    if (!dot || !out) return false;
    fillText(dot, out, units);
    return true;
}

}  // namespace ProjectEngine
