/*
 * Ties a layer or mask to its picture file and finds out, when first asked, whether the file is a
 * picture and how large. CBufferRef registers its path with CImageFileManage and makes a CPEBuffer
 * on demand; the buffer gets its size from that same manager. The buffer points back to its
 * reference, through which it reaches the photo that owns it.
 */
#include "document/content/buffers.h"

#include "document/content/image_files.h"
#include "document/content/photo_layer.h"
#include "platform/platform.h"

namespace ProjectEngine {

std::unique_ptr<CPEBuffer> CPEBuffer::CreatePEBuffer(const CQuvStringW& path, PE_BUFFER_TYPE& type) {
    // The type is changed on success alone, so a missing file leaves it unknown.
    if (!MStreamFileExistsW(path) || (type != kBufferUnknown && type != kBufferImageFile)) return nullptr;
    type = kBufferImageFile;
    return std::make_unique<CImageBuffer>(path);
}

bool CPEBuffer::IsValidBuf() {
    if (!m_validityKnown) m_valid = IsValidBufPri();
    m_validityKnown = true;
    return m_valid;
}

void CPEBuffer::SetFSRef(const CQuvStringW& path) {
    ResetValidState();
    m_path = path;
}

bool CImageBuffer::IsValidBufPri() {
    // Also fills m_size, which GetImageSize hands out once the check has passed.
    return CImageFileManage::GetInstance().GetImageSize(m_path, &m_size) && m_size.cx > 0 && m_size.cy > 0;
}

bool CImageBuffer::GetImageSize(__tag_size* size) {
    if (!size || !IsValidBuf()) return false;
    *size = m_size;
    return true;
}

FILTER_TYPE CImageBuffer::GetRTFilter() const {
    const CPEImageLayer* photo = m_reference ? m_reference->owningPhoto() : nullptr;
    return photo ? photo->GetRTFilter() : kNoFilter;
}

// A reference that had found no file counts as not prepared in the copy, which therefore looks for
// the file again.
CBufferRef::CBufferRef(const CBufferRef& other, const CPEWrapBase* owner)
    : m_owner(owner), m_path(other.m_path), m_type(other.m_type), m_prepared(other.m_buffer != nullptr) {
    CImageFileManage::GetInstance().Copied(m_path);
    if (!other.m_buffer) return;
    m_buffer = other.m_buffer->CopyBuffer();
    // The copied buffer still points to the other reference.
    m_buffer->m_reference = this;
}

CBufferRef::~CBufferRef() {
    if (!m_path.IsEmpty()) CImageFileManage::GetInstance().RemoveFile(m_path);
}

uint32_t CBufferRef::SetFSRef(const CQuvStringW& path, PE_BUFFER_TYPE type) {
    CImageFileManage& files = CImageFileManage::GetInstance();
    ReleaseBuffer();
    // Leaving the old path comes before joining the new one. Setting the same path again as its
    // one user thus drops the manager's entry and starts a fresh one.
    if (!m_path.IsEmpty()) files.RemoveFile(m_path);
    m_path = path;
    m_type = type;
    return files.AddFile(m_path);
}

CPEBuffer* CBufferRef::GetBuffer() {
    if (m_prepared) return m_buffer.get();
    m_prepared = true;
    m_buffer = CPEBuffer::CreatePEBuffer(m_path, m_type);
    if (m_buffer) m_buffer->m_reference = this;
    return m_buffer.get();
}

PE_BUFFER_TYPE CBufferRef::GetBufferType() {
    // Making the buffer is what settles an unknown type.
    GetBuffer();
    return m_type;
}

void CBufferRef::ReleaseBuffer() {
    m_prepared = false;
    m_buffer.reset();
}

const CPEImageLayer* CBufferRef::owningPhoto() const {
    return m_owner->GetPEType() == kTypeImageLayer ? static_cast<const CPEImageLayer*>(m_owner) : nullptr;
}

bool CBufferRef::BeUserImage() const { return owningPhoto() && owningPhoto()->IsUserImage(); }

}  // namespace ProjectEngine
