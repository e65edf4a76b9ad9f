#pragma once

// How nodes hold the path of a file, and how the project file stores it:
//
//   P\/photos/a.jpg      as it stands
//   $$czui\../a.jpg      relative to the folder of the project file, so that both can move together

#include <cstdint>
#include <string_view>

#include "foundation/quv_string.h"

namespace ProjectEngine {

// A path of any length, or none. Copies share the text.
class CPEFile {
public:
    CPEFile() = default;
    explicit CPEFile(const char16_t* path) : m_path(path) {}
    explicit CPEFile(std::u16string_view path) : m_path(path) {}

    // Null without a path.
    const char16_t* GetFSRef() const { return empty() ? nullptr : static_cast<const char16_t*>(m_path); }
    void SetFSRef(const char16_t* path) { *this = CPEFile(path); }
    void ReleaseFSRef() { m_path.Release(); }

    bool empty() const { return m_path.IsEmpty(); }
    const CQuvStringW& text() const { return m_path; }

    // Both ignore case. They are not opposites: two without a path neither name the same file nor differ.
    bool operator==(const char16_t* path) const;
    bool operator==(const CPEFile& other) const { return *this == other.GetFSRef(); }
    bool operator!=(const char16_t* path) const;

private:
    CQuvStringW m_path;
};

// From a file to its stored form.
class CPEPath {
public:
    // Path type 2 asks for the relative form.
    CPEPath(const CPEFile& file, int32_t pathType, const CPEFile& folder);

    bool ValidatedPath() const { return !m_file.empty() && (!m_relative || !m_folder.empty()); }
    // The relative form only where it leads back to the same file. False, and empty, when the path is not valid.
    bool GetFSExp(CQuvStringW& out) const;

private:
    CPEFile m_file;
    bool m_relative;
    CPEFile m_folder;
};

// From the stored form to a file.
class CPEParseZUIFile {
public:
    // The expression's text must outlive this object.
    explicit CPEParseZUIFile(std::u16string_view expression) : m_expression(expression) {}

    bool IsRelPath() const { return m_expression.size() >= 4 && m_expression.starts_with(u"$$"); }
    void SetRelPath(const CPEFile& folder) { m_folder = folder; }
    // Null for a text that is no expression, and for a relative one without an absolute folder.
    const char16_t* GetFSRef();

private:
    std::u16string_view m_expression;
    CPEFile m_folder;
    CPEFile m_resolved;
};

namespace pefile {
// The folder that holds the path. False for null.
bool GetPath(const char16_t* path, CPEFile& folder);
// From the last dot on, cut to the buffer. False without a dot.
bool GetFileExt(const char16_t* path, char16_t* out, int32_t units);
}  // namespace pefile

}  // namespace ProjectEngine
