// A page's properties. Every access reads the page's present block, so wrappers never write over each other.

#include "Kv4Prj/book/page/plain_page.h"

// All these accessors share kPropertySection, so a new key must differ from those of the paper and
// margin records, which SetPaper and SetMargin write through here.
int32_t CKv4PrjPage::GetPropInt(const char16_t* key, int32_t defaultValue) {
    return CPePageUserData(m_page).GetPropertyInt(kPropertySection, key, defaultValue);
}

double CKv4PrjPage::GetPropDouble(const char16_t* key, double defaultValue) {
    return CPePageUserData(m_page).GetPropertyDouble(kPropertySection, key, defaultValue);
}

CQuvStringW CKv4PrjPage::GetPropString(const char16_t* key, const char16_t* defaultText) {
    return CPePageUserData(m_page).GetPropertyText(kPropertySection, key, defaultText);
}

// There is no default to fall back on, so the answer must be checked before the record is used.
int32_t CKv4PrjPage::GetPropStruct(const char16_t* key, void* record, uint32_t size) {
    return CPePageUserData(m_page).GetPropertyStruct(kPropertySection, key, record, size);
}

int32_t CKv4PrjPage::SetPropInt(const char16_t* key, int32_t value) {
    return CPePageUserData(m_page).SetPropertyInt(kPropertySection, key, value);
}

int32_t CKv4PrjPage::SetPropDouble(const char16_t* key, double value) {
    return CPePageUserData(m_page).SetPropertyDouble(kPropertySection, key, value);
}

int32_t CKv4PrjPage::SetPropString(const char16_t* key, const CQuvStringW& value) {
    return CPePageUserData(m_page).SetPropertyString(kPropertySection, key, value);
}

// The record is handed over as `size` bytes without a type. It ends up in the file, so a pointer
// inside it would mean nothing after loading.
int32_t CKv4PrjPage::SetPropStruct(const char16_t* key, const void* record, uint32_t size) {
    return CPePageUserData(m_page).SetPropertyStruct(kPropertySection, key, record, size);
}
