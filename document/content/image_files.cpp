/*
 * Keeps one entry for each path in use, with its number of users, the stamp of the file when last
 * read, an edition and the facts read from the picture. AddFile and RemoveFile decide how long an
 * entry lives; questions about a path without users find nothing. One lock guards all entries and
 * is held even while a picture is read.
 */
#include "document/content/image_files.h"

#include "platform/text.h"

namespace ProjectEngine {

CImageFileManage& CImageFileManage::GetInstance() {
    // Never destroyed, so references that go away at program exit can still sign off.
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

// Call with the lock held. The first stamp leaves the edition alone; each later change raises it
// by one and drops the facts. A file that is gone answers false and keeps what was known.
bool CImageFileManage::IFIItem::follow(const CQuvStringW& path) {
    const std::optional<FileStamp> now = stampOf(toUtf8(path.View()));
    if (!now || now == read) return now.has_value();
    if (read) ++edition;
    read = now;
    facts.reset();
    return true;
}

uint32_t CImageFileManage::edition(const CQuvStringW& path) {
    const std::lock_guard guard(m_lock);
    const auto file = m_files.find(path);
    if (file == m_files.end()) return 0;
    if (file->second.read) file->second.follow(path);
    return file->second.edition;
}

std::optional<ImageFacts> CImageFileManage::facts(const CQuvStringW& path) {
    const std::lock_guard guard(m_lock);
    const auto found = m_files.find(path);
    if (found == m_files.end()) return std::nullopt;
    IFIItem& file = found->second;
    // Answered without looking at the file: a change is noticed through edition or forget.
    if (file.facts) return file.facts;
    // One that comes at this very moment may still be empty, and nothing would tell that it is another one later.
    if (!file.follow(path)) return std::nullopt;
    // Also "this is no picture" is worth keeping.
    if (ImageFacts read; readImageFacts(path, read) != kOpenFailed) file.facts = read;
    return file.facts;
}

bool CImageFileManage::GetProperty(Property kind, const CQuvStringW& path, void* out) {
    if (kind != kImageSize && kind != kHasAlpha) return false;
    const std::optional<ImageFacts> known = facts(path);
    if (known && out && kind == kImageSize) *static_cast<__tag_size*>(out) = known->size;
    if (known && out && kind == kHasAlpha) *static_cast<int32_t*>(out) = known->hasAlpha;
    return known.has_value();
}

}  // namespace ProjectEngine
