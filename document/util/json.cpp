/*
 * Appends JSON to one string, piece by piece. m_commaDue tells whether the next item needs a comma
 * before it: open clears it, and a finished value or close sets it. Nesting is not checked, so
 * callers must pair starts and ends themselves.
 */
#include "document/util/json.h"

#include "foundation/wide_string.h"

namespace ProjectEngine {

void CJsonFormater::InsertKey(const char16_t* key) {
    if (!key) return;
    quote(key);
    m_text += u": ";
}

void CJsonFormater::InsertString(const char16_t* key, const char16_t* value) {
    // With both null nothing is written, not even a due comma. A key alone gets an empty string.
    if (!key && !value) return;
    startItem(key);
    quote(value);
    m_commaDue = true;
}

void CJsonFormater::InsertValue(const char16_t* key, int32_t value) { InsertString(key, MWFormat(u"%d", value)); }
void CJsonFormater::InsertValue(const char16_t* key, double value) { InsertString(key, MWFormat(u"%f", value)); }

void CJsonFormater::startItem(const char16_t* key) {
    if (m_commaDue) m_text += u',';
    InsertKey(key);
}

void CJsonFormater::open(const char16_t* key, char16_t bracket) {
    startItem(key);
    m_text += bracket;
    m_commaDue = false;
}

void CJsonFormater::close(char16_t bracket) {
    m_text += bracket;
    m_commaDue = true;
}

// RFC 8259, section 7.
void CJsonFormater::quote(const char16_t* text) {
    m_text += u'"';
    // Goes by UTF-16 unit, so a character above 0xFFFF becomes two escapes: U+1F600 is written as
    // d83d and de00.
    for (const char16_t unit : ViewOf(text)) {
        if (unit == u'"' || unit == u'\\')
            m_text += {u'\\', unit};
        else if (unit < u' ' || unit > u'~')
            m_text += MWFormat(u"\\u%04x", unit).View();
        else
            m_text += unit;
    }
    m_text += u'"';
}

}  // namespace ProjectEngine
