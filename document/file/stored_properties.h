#pragma once

#include <cstdint>
#include <memory>

namespace ProjectEngine {

class CProcProperty;

// The properties of a stored project, without loading its pages. The file is read at once and not kept open; one that
// cannot be read has no properties. Keys are compared without regard to case. One thread at a time.
class CPrjProperty {
public:
    explicit CPrjProperty(const char16_t* path);
    ~CPrjProperty();

    // Count, then fill, and here the terminator is counted. 0, and nothing written, when there is no such text.
    int32_t GetPropertyString(const char16_t* key, char16_t* buffer, int32_t units) const;
    // All lines "key=value".
    int32_t GetPropertySection(char16_t* buffer, int32_t units) const;

    // A null or empty value removes the key. False for a key that is empty, holds '=' or a line break, or begins
    // with '['.
    bool SetPropertyString(const char16_t* key, const char16_t* value);
    bool SetPropertySection(const char16_t* lines);

    // Puts these properties into the file as it is now; all else in it keeps its bytes. After a failure the file is
    // as it was.
    bool Save() const;

private:
    std::unique_ptr<CProcProperty> m_properties;
};

}  // namespace ProjectEngine
