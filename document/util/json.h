#pragma once

#include <cstdint>
#include <string>

namespace ProjectEngine {

// Builds the JSON text of a share file's animation. Every value is written as a string, also numbers and booleans:
// that is what the readers of share files get. The text is pure ASCII, so it survives being stored one byte a unit.
//
// A null key stands for none: the outermost object, and the items of an array.
class CJsonFormater {
public:
    void StartObject(const char16_t* key) { open(key, u'{'); }
    void StartArray(const char16_t* key) { open(key, u'['); }
    void EndObject() { close(u'}'); }
    void EndArray() { close(u']'); }

    void InsertKey(const char16_t* key);
    void InsertString(const char16_t* key, const char16_t* value);
    void InsertValue(const char16_t* key, int32_t value);
    // With six decimals.
    void InsertValue(const char16_t* key, double value);
    void InsertBoolean(const char16_t* key, bool value) { InsertString(key, value ? u"true" : u"false"); }

    const std::u16string& text() const { return m_text; }

private:
    void startItem(const char16_t* key);
    void open(const char16_t* key, char16_t bracket);
    void close(char16_t bracket);
    void quote(const char16_t* text);

    std::u16string m_text;
    bool m_commaDue = false;
};

}  // namespace ProjectEngine
