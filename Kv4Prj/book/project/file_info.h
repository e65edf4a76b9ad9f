#pragma once

// The properties of a stored project, without loading its document.

#include <cstdint>
#include <vector>

#include "foundation/quv_string.h"
#include "foundation/unknown.h"

// Only a ".qrv" file is read; any other path starts empty and keeps what is set in memory.
struct IKv4PrjFileInfo : IKvUnknown {
    virtual int32_t IsValid() = 0;
    virtual int32_t GetModuleID() = 0;
    virtual int32_t GetModuleName(CQuvStringW& name) = 0;
    virtual int32_t GetPrjName(CQuvStringW& name) = 0;
    virtual int32_t GetTemplatePathFile(CQuvStringW& path) = 0;
    // Renames nothing: -1, or 0 for null.
    virtual int32_t SetPrjName(const char16_t* name) = 0;
    virtual int32_t GetLocked() = 0;
    virtual int32_t SetLocked(int32_t locked) = 0;
    virtual int32_t GetGuid(char16_t* buffer, int32_t units) = 0;
    virtual int32_t SetPropString(const char16_t* key, const char16_t* value) = 0;
    // 0 when the key is absent; the buffer then holds the default.
    virtual int32_t GetPropString(const char16_t* key, const char16_t* defaultText, char16_t* buffer,
                                  int32_t units) = 0;
    virtual int32_t SetPropInt(const char16_t* key, int32_t value) = 0;
    virtual int32_t GetPropInt(const char16_t* key, int32_t defaultValue) = 0;
    // Records never reach the file.
    virtual int32_t SetPropStruct(const char16_t* key, const void* record, uint32_t size) = 0;
    virtual int32_t GetPropStruct(const char16_t* key, void* record, uint32_t size) = 0;
    // Writes the changes into the file.
    virtual int32_t Save() = 0;

protected:
    ~IKv4PrjFileInfo() = default;
};

// CKv4PrjFileInfoImp.
IKv4PrjFileInfo* NewProjectFileInfo(const char16_t* path);

// A fixed choice of a project file's properties as one block: its size, the version 1, zeros up to byte 1704, and the
// properties as INI text in UTF-16. All little-endian.
class CPePrjProp2JpegHeader {
public:
    explicit CPePrjProp2JpegHeader(const char16_t* path);
    const uint8_t* GetHeader() const { return m_block.data(); }

private:
    std::vector<uint8_t> m_block;
};
