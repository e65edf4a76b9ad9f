#pragma once

#include <cstdint>
#include <string_view>

#include "document/node/node.h"
#include "document/node/properties.h"

namespace ProjectEngine {

// A node with a name and with properties: the project, its pages and their objects.
class CPEIdentifier : public CPEWrapBase {
public:
    static constexpr size_t kLongestIdentifier = 31;

    // Never null.
    const char* GetIdentifier() const { return m_identifier; }
    bool SameIdentifier(const char* name) const { return name && std::string_view(name) == m_identifier; }
    // A longer name is cut. False for null and on a locked node.
    bool SetIdentifier(const char* name) {
        if (!name || IsIdLocked()) return false;
        storeIdentifier(name);
        return true;
    }
    // The same without asking the lock, for the file's reader.
    void storeIdentifier(std::string_view name) {
        name = name.substr(0, kLongestIdentifier);
        std::char_traits<char>::move(m_identifier, name.data(), name.size());
        m_identifier[name.size()] = 0;
    }
    virtual bool IsIdLocked() const { return false; }

    int32_t GetPropertyString(const char16_t* key, char16_t* buffer, int32_t units) {
        return m_properties.GetPropertyString(key, buffer, units);
    }
    bool SetPropertyString(const char16_t* key, const char16_t* value) {
        return m_properties.SetPropertyString(key, value);
    }
    int32_t GetPropertySection(char16_t* buffer, int32_t units) {
        return m_properties.GetPropertySection(buffer, units);
    }
    bool SetPropertySection(const char16_t* lines) {
        m_properties.SetPropertySection(lines);
        return true;
    }
    CPEPropertyManage& properties() { return m_properties; }

protected:
    explicit CPEIdentifier(CPEContext* context) : CPEWrapBase(context) {}
    CPEIdentifier(const CPEIdentifier&) = default;

private:
    char m_identifier[kLongestIdentifier + 1] = {};
    CPEPropertyManage m_properties;
};

}  // namespace ProjectEngine
