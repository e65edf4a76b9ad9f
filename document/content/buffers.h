#pragma once

// How a layer or mask holds on to its picture file. One thread at a time.

#include <memory>

#include "document/records.h"
#include "document/util/texts.h"

namespace ProjectEngine {

class CBufferRef;
class CPEImageLayer;
class CPEWrapBase;

enum PE_BUFFER_TYPE : int32_t { kBufferUnknown = 0, kBufferImageFile = 1 };

// A file that can tell whether it is a picture, and how large.
class CPEBuffer {
public:
    // Null for a file that is not there, and for an unknown type. "Unknown" becomes what was made.
    static std::unique_ptr<CPEBuffer> CreatePEBuffer(const CQuvStringW& path, PE_BUFFER_TYPE& type);
    virtual ~CPEBuffer() = default;

    virtual std::unique_ptr<CPEBuffer> CopyBuffer() const = 0;
    virtual bool GetImageSize(__tag_size* size) = 0;
    // Asked once for each file.
    bool IsValidBuf();
    void ResetValidState() { m_validityKnown = false; }
    void SetFSRef(const CQuvStringW& path);

protected:
    explicit CPEBuffer(const CQuvStringW& path) : m_path(path) {}
    CPEBuffer(const CPEBuffer&) = default;
    virtual bool IsValidBufPri() = 0;

    CQuvStringW m_path;
    const CBufferRef* m_reference = nullptr;

private:
    friend class CBufferRef;
    bool m_validityKnown = false, m_valid = false;
};

class CImageBuffer final : public CPEBuffer {
public:
    explicit CImageBuffer(const CQuvStringW& path) : CPEBuffer(path) {}

    std::unique_ptr<CPEBuffer> CopyBuffer() const override { return std::make_unique<CImageBuffer>(*this); }
    bool GetImageSize(__tag_size* size) override;
    FILTER_TYPE GetRTFilter() const;

private:
    bool IsValidBufPri() override;

    __tag_size m_size{};
};

// Counts as a user of its path in the image file manager for as long as it points there. Its buffer is made when
// somebody asks for it.
class CBufferRef {
public:
    explicit CBufferRef(const CPEWrapBase* owner) : m_owner(owner) {}
    CBufferRef(const CBufferRef& other, const CPEWrapBase* owner);
    CBufferRef(const CBufferRef&) = delete;
    CBufferRef& operator=(const CBufferRef&) = delete;
    ~CBufferRef();

    // An empty path lets go of the file. Answers how many users the path has now.
    uint32_t SetFSRef(const CQuvStringW& path, PE_BUFFER_TYPE type);
    const CQuvStringW& UpdateImage() const { return m_path; }

    // Null for a missing file, which is not looked for again before ReleaseBuffer.
    CPEBuffer* GetBuffer();
    PE_BUFFER_TYPE GetBufferType();
    void ReleaseBuffer();

    // Null when the owner is anything else.
    const CPEImageLayer* owningPhoto() const;
    bool BeUserImage() const;

private:
    const CPEWrapBase* m_owner;
    CQuvStringW m_path;
    PE_BUFFER_TYPE m_type = kBufferUnknown;
    bool m_prepared = false;
    std::unique_ptr<CPEBuffer> m_buffer;
};

}  // namespace ProjectEngine
