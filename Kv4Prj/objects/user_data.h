#pragma once

// The properties of objects and pages: INI text behind a header, in the node's user data, and so in the file.
//
// Each of these reads the node's block when it is made, and writes it back with every change: make one for each use.
// Sections ignore case, keys do not; a null section is "Property". An empty value counts as no number. A write that
// could not be read back, such as one with a line break, is refused.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "document/document.h"
#include "foundation/files.h"
#include "foundation/quv_string.h"

// The section of all properties that wrappers keep.
inline constexpr char16_t kPropertySection[] = u"sec";

class NodeProperties {
public:
    NodeProperties(const NodeProperties&) = delete;
    NodeProperties& operator=(const NodeProperties&) = delete;

    // All of it, however long.
    CQuvStringW GetPropertyText(const char16_t* section, const char16_t* key, const char16_t* defaultText) const;
    // The value's length, and as much of it as fits. An absent one answers 0, and the buffer gets the default.
    int32_t GetPropertyString(const char16_t* section, const char16_t* key, const char16_t* defaultText,
                              char16_t* buffer, int32_t units) const;
    int32_t GetPropertyInt(const char16_t* section, const char16_t* key, int32_t defaultValue) const;
    double GetPropertyDouble(const char16_t* section, const char16_t* key, double defaultValue) const;
    // An absent record is all zeros.
    bool GetPropertyStruct(const char16_t* section, const char16_t* key, void* record, uint32_t size) const;

    bool SetPropertyString(const char16_t* section, const char16_t* key, const char16_t* value);
    bool SetPropertyInt(const char16_t* section, const char16_t* key, int32_t value);
    bool SetPropertyDouble(const char16_t* section, const char16_t* key, double value);
    bool SetPropertyStruct(const char16_t* section, const char16_t* key, const void* record, uint32_t size);
    bool Delete(const char16_t* section, const char16_t* key);

protected:
    NodeProperties(ProjectEngine::IPEType* node, bool keepsEmptyValues);
    ~NodeProperties() = default;

    // Gives the node a block with this text.
    virtual bool save(std::u16string_view text) = 0;
    // Up to the first terminator.
    void findText(size_t firstByte, size_t bytes);
    bool write(const void* header, size_t headerBytes, std::u16string_view text);

    ProjectEngine::IPEType* m_node;
    std::u16string m_block;  // as units, since the text is searched where it lies
    size_t m_bytes = 0;
    std::u16string_view m_text;

private:
    std::optional<std::u16string_view> find(const char16_t* section, const char16_t* key) const;

    bool m_keepsEmptyValues;
};

// A header of 1068 bytes, and at most 10,239 units of text.
class CObjUserData final : public NodeProperties {
public:
    explicit CObjUserData(ProjectEngine::IObject* object);

    // The header's fields: "MYID" (8-bit text of up to 9), "LOCKFLAG" and "USERADDEDFLAG" (32 bits), and
    // "QW2_BK_ORG_NAME" (UTF-16 text of up to 519). The getter answers a text's length, or 4.
    int32_t GetProperty(const char16_t* name, void* out) const;
    bool SetProperty(const char16_t* name, const void* value);

private:
    static constexpr size_t kHeaderBytes = 1068;
    void readHeader(uint8_t* header) const;
    bool save(std::u16string_view text) override;
};

// A header that begins with its own size, the length of the text, and the text.
class CPePageUserData final : public NodeProperties {
public:
    explicit CPePageUserData(ProjectEngine::IPage* page);

    bool IsCanPePageBeCopied() const;
    // Nothing here sets it. Without a header the time stays.
    void GetLastModifed(FILETIME& time) const;

private:
    uint32_t word(size_t index, uint32_t otherwise) const;
    bool save(std::u16string_view text) override;
};
