// The pictures of the shop's styles. The application fetches them; here they are told apart and handed out.

#include <algorithm>
#include <deque>

#include "foundation/files.h"
#include "products/catalog/object.h"

namespace OrderProducts {

// Fills paths so that paths[kind][i] belongs to addresses[kind][i]; handOutStyles relies on the
// two having the same order. With root "r", catalogue 12 and code "ab" the folder is "r/12ab".
// Paths are appended, so a second call would list each of them twice.
void CStyleResource::MakeDstFilePath() {
    const CQuvStringW folder = MWFormat(u"%s/%u%s", rootFolder, catalog, code);
    MyFolderCreate(folder);
    for (int kind = 0; kind < kPictureKinds; ++kind) {
        for (const CQuvStringW& address : addresses[kind]) {
            CQuvStringW& path = paths[kind].emplace_back(folder);
            path += PictureName(address);
        }
    }
}

// A style is known by its catalogue and its code, whose case does not matter. When version 5 is
// held, 5 or 4 changes nothing and 6 takes its place at the end of the list. The answer is kOprOk
// either way.
Result CProductCatalog::UpdateStyleResource(std::shared_ptr<CStyleResource> style) {
    const auto held = std::find_if(m_styles.begin(), m_styles.end(), [&](const auto& one) {
        return one->catalog == style->catalog && quv_wcscmpi(one->code, style->code) == 0;
    });
    if (held != m_styles.end()) {
        if (style->version <= (*held)->version) return kOprOk;
        m_styles.erase(held);
    }
    style->isNew = true;
    m_styles.push_back(std::move(style));
    return kOprOk;
}

Result CProductCatalog::SetDemoCallBack(DemoCallback callback, void* context) {
    // Callback and context change under one lock, so handOutStyles cannot pair a new callback with
    // an old context.
    const std::lock_guard guard(m_demoLock);
    m_demoCallback = callback;
    m_demoContext = context;
    return kOprOk;
}

// Lists nothing and leaves the buffer alone: it only notes which style handOutStyles should take
// next, and answers kOprFailed each time.
Result CProductCatalog::GetLargeFileList(const char16_t* style, uint32_t catalog, char16_t*, uint32_t*) {
    const std::lock_guard guard(m_demoLock);
    m_priorityCode = style;
    m_priorityCatalog = catalog;
    return kOprFailed;
}

Result CProductCatalog::GetSmallFileList(const char16_t* style, uint32_t catalog, char16_t* to, uint32_t* room) {
    return GetLargeFileList(style, catalog, to, room);
}

// All small pictures first, so that the shop has something to show soon.
void CProductCatalog::handOutStyles(bool onlyMissing) {
    for (int kind = 0; kind < kPictureKinds; ++kind) {
        // The queue shares ownership, so a style that UpdateStyleResource replaces meanwhile lives
        // on until its turn is over.
        std::deque<std::shared_ptr<CStyleResource>> queue;
        std::copy_if(m_styles.begin(), m_styles.end(), std::back_inserter(queue),
                     [&](const auto& style) { return onlyMissing || style->isNew; });
        while (!queue.empty() && !m_isStopped) {
            // The wish is read anew for each style. With A, B and C waiting, a wish for C made
            // while A is handed out gives A, C, B.
            std::unique_lock guard(m_demoLock);
            auto next = queue.end();
            if (!m_priorityCode.IsEmpty() && m_priorityCatalog != 0)
                next = std::find_if(queue.begin(), queue.end(), [this](const auto& style) {
                    return style->code == m_priorityCode && style->catalog == m_priorityCatalog;
                });
            const bool isPriority = next != queue.end();
            if (!isPriority) next = queue.begin();
            // The wish outlasts the pass of small pictures, so that the same style leads among the
            // full ones too.
            if (isPriority && kind == kFullPicture) {
                m_priorityCode.Release();
                m_priorityCatalog = 0;
            }
            const DemoCallback callback = m_demoCallback;
            void* const context = m_demoContext;
            // Unlocked before the calls, so a callback may itself call GetLargeFileList or
            // SetDemoCallBack without waiting for its own thread.
            guard.unlock();

            // Copied before the erase, which destroys the queue's own pointer.
            const auto style = *next;
            queue.erase(next);
            for (size_t i = 0; callback && i < style->paths[kind].size(); ++i) {
                const CQuvStringW& path = style->paths[kind][i];
                if (onlyMissing && PathFileExists(path)) continue;
                callback(0, 0, static_cast<int32_t>(i), path, kind, context);
            }
            // Not cleared earlier: each pass picks its styles by this flag, and the full pictures
            // would otherwise be left out.
            if (kind == kFullPicture) style->isNew = false;
        }
    }
}

void CProductCatalog::StartDownLoadLostFile() {
    if (m_isLookingForLostFiles.exchange(true)) return;
    // This reference belongs to the thread, which gives it back through Attach when its function
    // ends. If no thread comes about, it is released here.
    AddRef();
    if (Zel_CreateThread(StartThreadLostFile, this, nullptr)) return;
    m_isLookingForLostFiles = false;
    Release();
}

void* CProductCatalog::StartThreadLostFile(void* object) {
    CKVAutoPtr<CProductCatalog> catalog;
    catalog.Attach(static_cast<CProductCatalog*>(object));
    catalog->handOutStyles(true);
    catalog->m_isLookingForLostFiles = false;
    return nullptr;
}

void CProductCatalog::DownloadCallback(int32_t value, const char*, int32_t, void* context) {
    if (context) *static_cast<int32_t*>(context) = value;
}

}  // namespace OrderProducts
