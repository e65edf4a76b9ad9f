#pragma once

// Properties by section and key, kept as text that can be stored and read back. A null section means "Property".

#include <cstdint>

#include "foundation/ini.h"

// Raw records as text: two lower-case hexadecimal digits a byte, terminated. The text needs 2 * size + 1 units.
void _Struct2String(const void* source, uint32_t size, char16_t* text);
// Where the text has no digits a byte repeats the one before it, the first is 0.
void _String2Struct(void* to, uint32_t size, const char16_t* text);

class CTextIniTool {
public:
    // The value's whole length; the buffer receives as much of it as fits with a terminator. A missing key gives
    // the default text, when there is one, and 0.
    int32_t GetPropertyString(const char16_t* section, const char16_t* key, const char16_t* defaultText,
                              char16_t* buffer, int32_t size) const;
    int32_t GetPropertyInt(const char16_t* section, const char16_t* key, int32_t defaultValue) const;
    double GetPropertyDouble(const char16_t* section, const char16_t* key, double defaultValue) const;
    // A missing key gives zeros, and true.
    bool GetPropertyStruct(const char16_t* section, const char16_t* key, void* to, uint32_t size) const;

    // False, and the old value stays, for a value with a line break: it could not be read back.
    bool SetPropertyString(const char16_t* section, const char16_t* key, const char16_t* text);
    bool SetPropertyInt(const char16_t* section, const char16_t* key, int32_t value);
    bool SetPropertyDouble(const char16_t* section, const char16_t* key, double value);
    bool SetPropertyStruct(const char16_t* section, const char16_t* key, const void* source, uint32_t size);

    // Replaces everything. The text is NUL-terminated; null leaves the store empty.
    bool Parse(uint32_t length, const char16_t* text);
    // The whole store as text with LF line ends. A null buffer answers the units needed, the terminator included;
    // a buffer that holds them gives 1, a smaller one 0. Empty values are left out.
    int32_t GetIniStrData(char16_t* buffer, int32_t size) const;

private:
    CIniTools m_store;
};
