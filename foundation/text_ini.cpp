/*
 * Turns numbers and raw records into text and back, on top of a store of sections and keys.
 * Setters hand text or a number to the store; getters fetch the text and convert it, with a
 * default or zeros when there is nothing to convert. Parse fills the store from one text, and
 * GetIniStrData writes it out again through wholeText.
 */
#include "foundation/text_ini.h"

#include <algorithm>
#include <string>

#include "foundation/string_tools.h"
#include "foundation/wide_string.h"

namespace {

const char16_t* sectionOf(const char16_t* name) { return name ? name : u"Property"; }

int32_t hexDigit(char16_t unit) {
    if (quv_iswdigit(unit)) return unit - u'0';
    const char16_t letter = quv_towlower(unit);
    return letter >= u'a' && letter <= u'f' ? letter - u'a' + 10 : -1;
}

// The size includes the terminator: with 4 units "abcdef" becomes "abc". A size of 0 or less
// writes nothing, not even the terminator.
void copyWhatFits(char16_t* buffer, int32_t size, std::u16string_view text) {
    if (size <= 0) return;
    text = text.substr(0, size - 1);
    *std::copy(text.begin(), text.end(), buffer) = 0;
}

std::u16string wholeText(const CIniTools& store) {
    std::u16string text;
    for (const CQuvStringW& name : store.Sections()) {
        const CIniSection* section = store.GetSection(name);
        bool isOpen = false;
        for (const CQuvStringW& key : section->Keys()) {
            CQuvStringW value;
            if (!section->GetValue(key, value) || value.IsEmpty()) continue;
            // The heading waits for the first value that is written, so a section with nothing but
            // empty values leaves no trace in the text.
            if (!isOpen) ((text += u'[') += name.View()) += u"]\n";
            isOpen = true;
            (((text += key.View()) += u'=') += value.View()) += u'\n';
        }
    }
    return text;
}

}  // namespace

void _Struct2String(const void* source, uint32_t size, char16_t* text) {
    const auto* bytes = static_cast<const uint8_t*>(source);
    for (uint32_t i = 0; i < size; ++i) {
        *text++ = u"0123456789abcdef"[bytes[i] >> 4];
        *text++ = u"0123456789abcdef"[bytes[i] & 15];
    }
    *text = 0;
}

// Fills the whole target however short the text is. "1f" for three bytes gives 1f 1f 1f, because
// the byte is kept when no digit follows. A high digit without a valid low one stands for itself:
// "a" gives 0x0a.
void _String2Struct(void* to, uint32_t size, const char16_t* text) {
    std::u16string_view rest = ViewOf(text);
    uint8_t byte = 0;
    for (uint32_t i = 0; i < size; ++i) {
        const int32_t high = rest.empty() ? -1 : hexDigit(rest[0]);
        const int32_t low = rest.size() < 2 ? -1 : hexDigit(rest[1]);
        if (high >= 0) byte = static_cast<uint8_t>(low >= 0 ? high << 4 | low : high);
        static_cast<uint8_t*>(to)[i] = byte;
        // An odd text leaves one unit at the end, and remove_prefix must not take more than there
        // is.
        rest.remove_prefix(std::min<size_t>(2, rest.size()));
    }
}

int32_t CTextIniTool::GetPropertyString(const char16_t* section, const char16_t* key, const char16_t* defaultText,
                                        char16_t* buffer, int32_t size) const {
    if (!buffer) return 0;
    CQuvStringW value;
    if (m_store.Get(sectionOf(section), key, value)) {
        copyWhatFits(buffer, size, value.View());
        // The length before any cut: an answer of size or more means that the buffer got a
        // shortened text.
        return value.GetLength();
    }
    // Without a default the buffer stays as it was.
    if (defaultText) copyWhatFits(buffer, size, defaultText);
    return 0;
}

int32_t CTextIniTool::GetPropertyInt(const char16_t* section, const char16_t* key, int32_t defaultValue) const {
    CQuvStringW value;
    m_store.Get(sectionOf(section), key, value);
    // A missing key and an empty value both give the default. A text without a number is not
    // empty, so it gives 0 instead.
    return value.IsEmpty() ? defaultValue : CKV4StrTool::Str2Long(value);
}

double CTextIniTool::GetPropertyDouble(const char16_t* section, const char16_t* key, double defaultValue) const {
    CQuvStringW value;
    m_store.Get(sectionOf(section), key, value);
    return value.IsEmpty() ? defaultValue : CKV4StrTool::Str2Double(value);
}

bool CTextIniTool::GetPropertyStruct(const char16_t* section, const char16_t* key, void* to, uint32_t size) const {
    if (!to || size == 0) return false;
    CQuvStringW value;
    m_store.Get(sectionOf(section), key, value);
    // A missing key leaves the value empty, which _String2Struct turns into zeros.
    _String2Struct(to, size, value);
    return true;
}

bool CTextIniTool::SetPropertyString(const char16_t* section, const char16_t* key, const char16_t* text) {
    if (ViewOf(text).find_first_of(u"\r\n") != std::u16string_view::npos) return false;
    return m_store.Set(sectionOf(section), key, text);
}

bool CTextIniTool::SetPropertyInt(const char16_t* section, const char16_t* key, int32_t value) {
    return m_store.Set(sectionOf(section), key, value);
}

bool CTextIniTool::SetPropertyDouble(const char16_t* section, const char16_t* key, double value) {
    CQuvStringW text;
    // Six decimals are kept, so a third is stored as 0.333333 and reads back as that.
    return m_store.Set(sectionOf(section), key, CKV4StrTool::Double2Str(text, value, false));
}

bool CTextIniTool::SetPropertyStruct(const char16_t* section, const char16_t* key, const void* source, uint32_t size) {
    // Two digits a byte; the terminator that _Struct2String adds falls on the string's own. A null
    // source stores an empty text, which GetPropertyStruct reads as zeros.
    std::u16string text(source ? size_t{size} * 2 : 0, u'\0');
    if (source) _Struct2String(source, size, text.data());
    return m_store.Set(sectionOf(section), key, text.c_str());
}

bool CTextIniTool::Parse(uint32_t, const char16_t* text) {
    // The old values are gone even if parsing then fails.
    m_store.Clear();
    return m_store.Parse(text);
}

int32_t CTextIniTool::GetIniStrData(char16_t* buffer, int32_t size) const {
    const std::u16string text = wholeText(m_store);
    // One more for the terminator: "[S]\nk=v\n" has 8 units and needs 9. The text is built anew on
    // each call, so a size asked for earlier holds only while the store is unchanged.
    const auto needed = static_cast<int32_t>(text.size()) + 1;
    if (!buffer) return needed;
    // A buffer that is too small is left untouched rather than given half a text.
    if (size < needed) return 0;
    copyWhatFits(buffer, size, text);
    return 1;
}
