/*
 * Splits INI text into pieces and keeps them in memory as ordered sections of keys, whose values
 * are read and changed as text, numbers or colours. Parse drives IniScanner and stores its pieces
 * through sectionFor and SetValue, as Set does. Both levels pair a list with a map: the list holds
 * the order, the map finds the entry, and whatever adds or removes one must touch both. The
 * numeric forms of Get and Set go through the text forms, so the store itself holds strings.
 */
#include "foundation/ini.h"

#include <algorithm>
#include <string>

#include "foundation/wide_string.h"

bool IniScanner::next() {
    constexpr std::u16string_view kLineEnds = u"\r\n";
    constexpr size_t kNone = std::u16string_view::npos;
    while (m_at < m_text.size()) {
        const char16_t unit = m_text[m_at];
        // A bracket opens a header wherever the scan stands, not just at the start of a line. The
        // name runs to the next ']', even over a line break; without one the scan ends.
        if (unit == u'[') {
            const size_t end = m_text.find(u']', m_at + 1);
            if (end == kNone) break;
            section = m_text.substr(m_at + 1, end - m_at - 1);
            key = value = {};
            m_inSection = true;
            m_at = end + 1;
            return true;
        }
        // Before the first header neither comments nor keys are known, so that text is stepped
        // over unit by unit.
        if (m_inSection && unit == u';') {
            m_at = std::min(m_text.find_first_of(kLineEnds, m_at), m_text.size());
        } else if (m_inSection && quv_iswalnum(unit)) {
            const size_t equals = m_text.find(u'=', m_at);
            if (equals == kNone) break;
            // Line ends are not skipped: for "k=" with a line end behind it, begin lands on that
            // line end and the value is empty. If nothing but blanks follows up to the end of the
            // text, the key is dropped.
            const size_t begin = m_text.find_first_not_of(u" \t", equals + 1);
            if (begin == kNone) break;
            const size_t end = std::min(m_text.find_first_of(kLineEnds, begin), m_text.size());
            key = m_text.substr(m_at, equals - m_at);
            value = m_text.substr(begin, end - begin);
            m_at = end;
            return true;
        } else {
            ++m_at;
        }
    }
    // The early breaks land here too, so further calls keep answering false.
    m_at = m_text.size();
    return false;
}

namespace {

bool writeUnits(FILE* file, std::u16string_view text) {
    return std::fwrite(text.data(), sizeof(char16_t), text.size(), file) == text.size();
}

}  // namespace

void CIniSection::Clear() {
    m_keys.clear();
    m_values.clear();
}

bool CIniSection::GetValue(const char16_t* key, CQuvStringW& value) const {
    const auto found = m_values.find(key);
    if (found == m_values.end()) return false;
    value = found->second;
    return true;
}

bool CIniSection::SetValue(const CQuvStringW& key, const CQuvStringW& value) {
    // The answer tells whether the key is new; an old one is in m_keys already and must not be
    // listed twice.
    if (m_values.insert_or_assign(key, value).second) m_keys.push_back(key);
    return true;
}

bool CIniSection::Delete(const char16_t* key) {
    const auto found = m_values.find(key);
    if (found == m_values.end()) return false;
    // The list goes first, because found->first is gone once the map has erased the entry.
    m_keys.remove(found->first);
    m_values.erase(found);
    return true;
}

bool CIniSection::Write(FILE* file, const char16_t* name) const {
    std::u16string text = u'[' + std::u16string(ViewOf(name)) + u"]\n";
    for (const CQuvStringW& key : m_keys) {
        text += key.View();
        text += u'=';
        // The lookup cannot miss as long as m_keys and m_values hold the same keys.
        text += m_values.find(key)->second.View();
        text += u'\n';
    }
    return writeUnits(file, text);
}

bool CStrPredicate::operator()(const char16_t* a, const char16_t* b) const { return quv_wcscmpi(a, b) < 0; }

void CIniTools::Clear() {
    m_path.Release();
    m_order.clear();
    m_sections.clear();
    m_modified = false;
}

const CIniSection* CIniTools::GetSection(const char16_t* name) const {
    const auto found = m_sections.find(name);
    return found == m_sections.end() ? nullptr : &found->second;
}

CIniSection& CIniTools::sectionFor(const char16_t* name) {
    if (CIniSection* section = GetSection(name)) return *section;
    m_order.emplace_back(name);
    return m_sections[m_order.back()];
}

bool CIniTools::Get(const char16_t* section, const char16_t* key, CQuvStringW& value) const {
    const CIniSection* found = GetSection(section);
    return found && found->GetValue(key, value);
}

bool CIniTools::Get(const char16_t* section, const char16_t* key, uint32_t& colour) const {
    CQuvStringW text;
    if (!Get(section, key, text)) return false;
    colour = DecodeRGB(text);
    return true;
}

bool CIniTools::Get(const char16_t* section, const char16_t* key, int32_t& value) const {
    CQuvStringW text;
    if (!Get(section, key, text)) return false;
    value = quv_wtoi(text);
    return true;
}

bool CIniTools::Set(const char16_t* section, const char16_t* key, const CQuvStringW& value) {
    m_modified = true;
    return sectionFor(section).SetValue(key, value);
}

bool CIniTools::Set(const char16_t* section, const char16_t* key, const char16_t* value) {
    return Set(section, key, CQuvStringW(value));
}

bool CIniTools::Set(const char16_t* section, const char16_t* key, int32_t value) {
    return Set(section, key, MWFormat(u"%d", value));
}

bool CIniTools::Set(const char16_t* section, const char16_t* key, uint32_t colour) {
    // The top byte is dropped: 0x030201 becomes "1,2,3".
    return Set(section, key, MWFormat(u"%d,%d,%d", colour & 255, colour >> 8 & 255, colour >> 16 & 255));
}

bool CIniTools::Delete(const char16_t* section, const char16_t* key) {
    const auto found = m_sections.find(section);
    if (found == m_sections.end()) return false;
    m_modified = true;
    if (key) return found->second.Delete(key);
    // The caller's spelling may differ from the stored one, so the list is searched with the
    // comparison that the map uses.
    m_order.remove_if([section](const CQuvStringW& name) { return quv_wcscmpi(name, section) == 0; });
    m_sections.erase(found);
    return true;
}

bool CIniTools::Insert(const char16_t* section) {
    if (GetSection(section)) return false;
    sectionFor(section);
    m_modified = true;
    return true;
}

bool CIniTools::Parse(const char16_t* text) {
    CIniSection* current = nullptr;
    for (IniScanner scan(ViewOf(text)); scan.next();) {
        if (scan.key.empty()) {
            // The scanner gives no key before a header, so current is set by the time it is used.
            // A section that comes twice is continued, and a repeated key takes the later value.
            current = &sectionFor(CQuvStringW(scan.section));
        } else {
            current->SetValue(CQuvStringW(scan.key), CQuvStringW(scan.value));
            m_modified = true;
        }
    }
    return true;
}

uint32_t CIniTools::DecodeRGB(const char16_t* text) {
    uint32_t parts[4] = {};
    int part = 0;
    for (const char16_t unit : ViewOf(text)) {
        // Ends at the third comma, so part stays within 0 to 2 where it serves as an index.
        if (unit == u',' && ++part == 3) break;
        // Other units are skipped without ending the number: "1;2" gives 12.
        if (quv_iswdigit(unit)) parts[part] = parts[part] * 10 + (unit - u'0');
    }
    return parts[0] | parts[1] << 8 | parts[2] << 16;
}

bool CIniTools::WriteHeader(FILE* file) { return std::fwrite("\xFF\xFE", 1, 2, file) == 2; }

bool CIniTools::Write(FILE* file, const char16_t* text, bool newLine) {
    return writeUnits(file, ViewOf(text)) && (!newLine || writeUnits(file, u"\n"));
}
