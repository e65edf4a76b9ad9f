#pragma once

// A project's properties by type. All are kept as text, fractions with six decimals; keys ignore case, and an empty
// value is an absent one.

#include "document/document.h"
#include "foundation/quv_string.h"

// Of an open document, which it holds and which may be null. They are saved with it.
class CPEPropertyWrapper {
public:
    explicit CPEPropertyWrapper(ProjectEngine::IProject* document) { m_document = document; }

    // All of it, however long.
    CQuvStringW GetPropertyText(const char16_t* key, const char16_t* defaultText = nullptr) const;
    // How many units were copied, of the value or else of the default; without a buffer, the value's length.
    int32_t GetPropertyString(const char16_t* key, char16_t* buffer, const char16_t* defaultText, int32_t units) const;
    int32_t GetPropertyInt(const char16_t* key, int32_t defaultValue) const;
    double GetPropertyDouble(const char16_t* key, double defaultValue) const;
    int32_t GetPropertySection(char16_t* buffer, int32_t units) const;

    bool SetPropertyString(const char16_t* key, const char16_t* value);
    bool SetPropertyInt(const char16_t* key, int32_t value);
    bool SetPropertyDouble(const char16_t* key, double value);
    bool SetPropertySection(const char16_t* lines);
    bool Save() const { return m_document != nullptr; }

private:
    CKVAutoPtr<ProjectEngine::IProject> m_document;
};

// Of a project file that is not open. Changes reach it with Save.
class CPEPropertyWrapper2 {
public:
    explicit CPEPropertyWrapper2(const char16_t* path) : m_stored(path) {}
    bool IsValid() const { return true; }

    CQuvStringW GetPropertyText(const char16_t* key) const;
    // The value's length with its terminator. An absent one answers 0, and the buffer gets the default.
    int32_t GetPropertyString(const char16_t* key, char16_t* buffer, const char16_t* defaultText, int32_t units) const;
    // An absent number is 0, whatever the default.
    int32_t GetPropertyInt(const char16_t* key, int32_t) const;
    double GetPropertyDouble(const char16_t* key, double) const;

    bool SetPropertyString(const char16_t* key, const char16_t* value);
    bool SetPropertyInt(const char16_t* key, int32_t value);
    bool SetPropertyDouble(const char16_t* key, double value);
    bool Save() const { return m_stored.Save(); }

private:
    ProjectEngine::CPrjProperty m_stored;
};
