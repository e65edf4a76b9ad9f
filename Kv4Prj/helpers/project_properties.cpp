/*
 * Reads and writes project properties as text, turning numbers into text and back, through one
 * wrapper for an open document and another for a stored project. Getters by key fetch the whole
 * value with wholeText, which asks for the length first and then fills, and they treat an empty
 * result as an absent property. Number setters format their value and go through SetPropertyString
 * of their own class. The first wrapper checks for a missing document on each access; the second
 * works on m_stored directly.
 */
#include "Kv4Prj/helpers/project_properties.h"

#include "Kv4Prj/helpers/words.h"
#include "document/util/fill_text.h"
#include "foundation/wide_string.h"

using namespace ProjectEngine;

CQuvStringW CPEPropertyWrapper::GetPropertyText(const char16_t* key, const char16_t* defaultText) const {
    const CQuvStringW value = m_document ? wholeText(*m_document, &IProject::GetPropertyString, key) : nullptr;
    return value.IsEmpty() ? CQuvStringW(defaultText) : value;
}

int32_t CPEPropertyWrapper::GetPropertyString(const char16_t* key, char16_t* buffer, const char16_t* defaultText,
                                              int32_t units) const {
    // Without a buffer the default is dropped, so a call that only measures counts the stored
    // value, never the default.
    const CQuvStringW value = GetPropertyText(key, buffer ? defaultText : nullptr);
    return value.IsEmpty() && !defaultText ? 0 : fillText(value.View(), buffer, units);
}

int32_t CPEPropertyWrapper::GetPropertyInt(const char16_t* key, int32_t defaultValue) const {
    const CQuvStringW value = GetPropertyText(key);
    // A stored "0" is a value and answers 0; the default stands in only for empty text.
    return value.IsEmpty() ? defaultValue : CKV4StrTool::Str2Long(value);
}

double CPEPropertyWrapper::GetPropertyDouble(const char16_t* key, double defaultValue) const {
    const CQuvStringW value = GetPropertyText(key);
    return value.IsEmpty() ? defaultValue : CKV4StrTool::Str2Double(value);
}

int32_t CPEPropertyWrapper::GetPropertySection(char16_t* buffer, int32_t units) const {
    return m_document ? m_document->GetPropertySection(buffer, units) : 0;
}

bool CPEPropertyWrapper::SetPropertyString(const char16_t* key, const char16_t* value) {
    return m_document && key && value && m_document->SetPropertyString(key, value);
}

bool CPEPropertyWrapper::SetPropertyInt(const char16_t* key, int32_t value) {
    return SetPropertyString(key, MWFormat(u"%d", value));
}

bool CPEPropertyWrapper::SetPropertyDouble(const char16_t* key, double value) {
    // Six decimals remain: 0.1234567 is kept as "0.123457", and 0.0000001 as "0.000000", which
    // reads back as 0.
    return SetPropertyString(key, MWFormat(u"%f", value));
}

bool CPEPropertyWrapper::SetPropertySection(const char16_t* lines) {
    return m_document && m_document->SetPropertySection(lines);
}

CQuvStringW CPEPropertyWrapper2::GetPropertyText(const char16_t* key) const {
    return wholeText(m_stored, &CPrjProperty::GetPropertyString, key);
}

int32_t CPEPropertyWrapper2::GetPropertyString(const char16_t* key, char16_t* buffer, const char16_t* defaultText,
                                               int32_t units) const {
    const CQuvStringW value = GetPropertyText(key);
    if (!value.IsEmpty() || defaultText) fillText(value.IsEmpty() ? defaultText : value.View(), buffer, units);
    // Counted from the value, not from what was copied: "abc" answers 4 whatever units is.
    return value.IsEmpty() ? 0 : value.GetLength() + 1;
}

int32_t CPEPropertyWrapper2::GetPropertyInt(const char16_t* key, int32_t) const {
    return CKV4StrTool::Str2Long(GetPropertyText(key));
}

double CPEPropertyWrapper2::GetPropertyDouble(const char16_t* key, double) const {
    return CKV4StrTool::Str2Double(GetPropertyText(key));
}

bool CPEPropertyWrapper2::SetPropertyString(const char16_t* key, const char16_t* value) {
    return m_stored.SetPropertyString(key, value);
}

bool CPEPropertyWrapper2::SetPropertyInt(const char16_t* key, int32_t value) {
    return SetPropertyString(key, MWFormat(u"%d", value));
}

bool CPEPropertyWrapper2::SetPropertyDouble(const char16_t* key, double value) {
    return SetPropertyString(key, MWFormat(u"%f", value));
}
