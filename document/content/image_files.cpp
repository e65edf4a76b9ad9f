#include "document/content/image_files.h"

namespace ProjectEngine {

CImageFileManage& CImageFileManage::GetInstance() {
    static CImageFileManage* const instance = new CImageFileManage;
    return *instance;
}

uint32_t CImageFileManage::AddFile(const CQuvStringW& path) {
    if (path.IsEmpty()) return 0;
    const std::lock_guard guard(m_lock);
    return ++m_files[path].users;
}

void CImageFileManage::RemoveFile(const CQuvStringW& path) {
    const std::lock_guard guard(m_lock);
    const auto file = m_files.find(path);
    if (file != m_files.end() && --file->second.users == 0) m_files.erase(file);
}

void CImageFileManage::forget(const CQuvStringW& path) {
    const std::lock_guard guard(m_lock);
    if (const auto file = m_files.find(path); file != m_files.end()) file->second.facts.reset();
}

std::optional<ImageFacts> CImageFileManage::facts(const CQuvStringW& path) {
    const std::lock_guard guard(m_lock);
    const auto file = m_files.find(path);
    if (file == m_files.end()) return std::nullopt;
    std::optional<ImageFacts>& known = file->second.facts;
    // Also "this is no picture" is worth keeping.
    if (ImageFacts read; !known && readImageFacts(path, read) != kOpenFailed) known = read;
    return known;
}

bool CImageFileManage::GetProperty(Property kind, const CQuvStringW& path, void* out) {
    if (kind != kImageSize && kind != kHasAlpha) return false;
    const std::optional<ImageFacts> known = facts(path);
    if (known && out && kind == kImageSize) *static_cast<__tag_size*>(out) = known->size;
    if (known && out && kind == kHasAlpha) *static_cast<int32_t*>(out) = known->hasAlpha;
    return known.has_value();
}

}  // namespace ProjectEngine
