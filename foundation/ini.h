#pragma once

// INI text in memory: sections with keys, both in the order in which they came. Section names ignore ASCII case,
// keys do not.

#include <cstdint>
#include <cstdio>
#include <functional>
#include <list>
#include <map>
#include <string_view>

#include "foundation/quv_string.h"

// Reads INI text piece by piece, without copying it:
//
//     for (IniScanner scan(text); scan.next();) use(scan.section, scan.key, scan.value);
//
// A section's header comes as a piece of its own, with an empty key. A key begins with an ASCII letter or digit and
// keeps the blanks before its '='; a value loses its leading blanks.
class IniScanner {
public:
    explicit IniScanner(std::u16string_view text) : m_text(text) {}
    bool next();

    std::u16string_view section;
    std::u16string_view key;
    std::u16string_view value;

private:
    std::u16string_view m_text;
    size_t m_at = 0;
    bool m_inSection = false;
};

class CIniSection {
public:
    virtual ~CIniSection() = default;

    void Clear();
    bool GetValue(const char16_t* key, CQuvStringW& value) const;
    // A key that is there keeps its place.
    bool SetValue(const CQuvStringW& key, const CQuvStringW& value);
    bool Delete(const char16_t* key);
    // UTF-16 in the machine's byte order. Empty values are written too.
    bool Write(FILE* file, const char16_t* name) const;

    const std::list<CQuvStringW>& Keys() const { return m_keys; }

private:
    std::list<CQuvStringW> m_keys;
    std::map<CQuvStringW, CQuvStringW, std::less<>> m_values;
};

struct CStrPredicate {
    using is_transparent = void;
    bool operator()(const char16_t* a, const char16_t* b) const;
};

class CIniTools {
public:
    // The path is kept and has no effect.
    explicit CIniTools(const char16_t* path = nullptr) : m_path(path) {}
    virtual ~CIniTools() = default;

    bool Load(const char16_t*) { return false; }
    bool Save(const char16_t*) { return false; }
    void Clear();
    // Set by every change.
    void SetModifiedFlag(bool modified) { m_modified = modified; }
    bool IsModified() const { return m_modified; }

    const CIniSection* GetSection(const char16_t* name) const;
    CIniSection* GetSection(const char16_t* name) {
        return const_cast<CIniSection*>(static_cast<const CIniTools*>(this)->GetSection(name));
    }
    const std::list<CQuvStringW>& Sections() const { return m_order; }

    // Without a hit the output stays. Colours are 0x00BBGGRR, stored as "red,green,blue".
    bool Get(const char16_t* section, const char16_t* key, CQuvStringW& value) const;
    bool Get(const char16_t* section, const char16_t* key, uint32_t& colour) const;
    bool Get(const char16_t* section, const char16_t* key, int32_t& value) const;

    bool Set(const char16_t* section, const char16_t* key, const CQuvStringW& value);
    bool Set(const char16_t* section, const char16_t* key, const char16_t* value);
    bool Set(const char16_t* section, const char16_t* key, int32_t value);
    bool Set(const char16_t* section, const char16_t* key, uint32_t colour);

    // A null key deletes the whole section.
    bool Delete(const char16_t* section, const char16_t* key);
    // False when a section of that name is there.
    bool Insert(const char16_t* section);
    // Adds to what is there.
    bool Parse(const char16_t* text);

    // "red,green,blue" to 0x00BBGGRR. Numbers above 255 run over into the next colour.
    static uint32_t DecodeRGB(const char16_t* text);
    static bool WriteHeader(FILE* file);
    static bool Write(FILE* file, const char16_t* text, bool newLine);

private:
    CIniSection& sectionFor(const char16_t* name);

    CQuvStringW m_path;
    std::list<CQuvStringW> m_order;
    std::map<CQuvStringW, CIniSection, CStrPredicate> m_sections;
    bool m_modified = false;
};
