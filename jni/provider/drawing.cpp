// The thread that draws the pages.

#include <algorithm>
#include <map>
#include <set>

#include "Kv4Prj/framework/log.h"
#include "foundation/files.h"
#include "jni/project_lock.h"
#include "jni/provider/page_renderer.h"
#include "jni/provider/rooms.h"
#include "platform/platform.h"
#include "platform/text.h"

namespace {

constexpr uint32_t kPauseAfterStep = 100, kBetweenLooksForPhotos = 2000;  // milliseconds

std::vector<CQuvStringW> missingPhotosOf(IKv4PrjPage& page) {
    std::vector<CQuvStringW> photos;
    page.GetUserImgFiles(photos);
    std::erase_if(photos, [](const CQuvStringW& photo) { return photo.IsEmpty() || PathFileExists(photo); });
    return photos;
}

bool isAnyThere(const auto& photos) {
    return std::ranges::any_of(photos, [](const CQuvStringW& photo) { return PathFileExists(photo); });
}

}  // namespace

std::optional<PageTask> CDataProvider::Rooms::nextTask() {
    if (!queue.visible.isKnown()) return std::nullopt;
    std::optional<PageTask> next;
    const auto take = [&](PageTask::Kind kind, int32_t page) {
        next = {kind, page};
        return true;
    };
    const auto pageIsDue = [&](int32_t page) { return pages.find(page)->isDue() && take(PageTask::Page, page); };
    // A page's own texture can stand in for a thumbnail that was never drawn.
    const auto thumbnailIsDue = [&](int32_t page) {
        const PageTexture& thumbnail = *thumbnails.find(page);
        return thumbnail.isDue() && (thumbnail.pixels || !pages.find(page)->isShown()) &&
               take(PageTask::Thumbnail, page);
    };
    const bool grid = mode == kProviderThumbnails;
    // What is out of sight must be right when it comes back.
    const auto isOld = [&](int32_t page) {
        return grid ? pages.find(page)->pixels && pageIsDue(page)
                    : thumbnails.find(page)->pixels && thumbnailIsDue(page);
    };
    const bool found = (grid ? queue.visitThumbnails(thumbnailIsDue) : queue.visitPages(pageIsDue)) ||
                       (!queue.preparing && PageRange{0, queue.count}.visitAll(isOld));
    if (!found && cover != Cover::Done && !coverPath.empty()) take(PageTask::CoverFile, 0);
    return next;
}

void CDataProvider::Rooms::drawAll() {
    while (waitForTask())
        if (!drawEditedPhoto()) drawNext();
}

// False at the end.
bool CDataProvider::Rooms::waitForTask() {
    while (true) {
        lookForPhotos();
        {
            const CSimpleLock guard(&lock);
            // Else each step of a finger that moves a photo would wait for another page.
            const auto lacksWhole = [this] { return photoInNeed() && photoInNeed()->lacksWhole; };
            while (!ended && MGetCurTimeStamp() - lastStep < kPauseAfterStep && !lacksWhole())
                lock.Wait(kPauseAfterStep);
            while (!ended && !looksForPhotos && !photoInNeed() && !nextTask() &&
                   !(queue.preparing && queue.visible.isKnown())) {
                // Somebody may look at the page until its photo is back.
                const bool lacksPhotos = std::ranges::any_of(stores, &TextureStore::lacksPhotos);
                lock.Wait(lacksPhotos ? kBetweenLooksForPhotos : 0);
                looksForPhotos |= lacksPhotos;
            }
            if (ended) return false;
            if (looksForPhotos) continue;
            if (photoInNeed() || nextTask()) return true;
            // Before anybody hears of it: another book may be opened at any moment, and has first pages of its own.
            door.SetPrepareChache(false);
        }
        ZEL_LOG(LogPriority::Information, kFrameworkTag, "m_callback");
        door.raise(kEventFirstPagesReady);
    }
}

// A memory card may be out for a while, and a photo that is synchronised may come late.
void CDataProvider::Rooms::lookForPhotos() {
    std::map<int32_t, std::set<CQuvStringW>> missing;  // of each page
    {
        const CSimpleLock guard(&lock);
        if (!std::exchange(looksForPhotos, false)) return;
        for (TextureStore* store : stores)
            for (int32_t page = 0; page < store->count(); ++page)
                if (const PageTexture& texture = *store->find(page); texture.lacksPhotos())
                    missing[page].insert(texture.missing.begin(), texture.missing.end());
    }
    bool areBack = false;
    for (const auto& [page, photos] : missing) {
        if (!isAnyThere(photos)) continue;
        door.InvalidatePage(page);
        areBack = true;
    }
    const CSimpleLock guard(&lock);
    if (areBack) searchFacesAround();
}

void CDataProvider::Rooms::drawNext() {
    PageMap::ViewPages done;
    {
        // While this is held, nobody opens a book or moves a page. Others go first, and may change what is due.
        const ProjectGuard guard(ProjectGuard::kLast);
        std::optional<PageTask> task;
        IKv4Prj* book = nullptr;
        {
            const CSimpleLock held(&lock);
            task = nextTask();
            if (!task || ended) return;
            book = project;
        }
        if (task->kind == PageTask::CoverFile)
            writeCover(book);
        else
            done = drawPages(book, *task);
    }
    for (const int32_t page : {done.right, done.left})
        if (page != kNoPage) door.tell({page});
}

// Answers the pages whose request is done, whatever came of it.
PageMap::ViewPages CDataProvider::Rooms::drawPages(IKv4Prj* book, const PageTask& task) {
    TextureStore& store = task.kind == PageTask::Thumbnail ? thumbnails : pages;
    PageSize size;
    PageRange visible;
    bool withFaces;
    {
        const CSimpleLock held(&lock);
        store.begin(task.page);
        size = task.kind == PageTask::Thumbnail ? thumbnailSize() : pageSize;
        withFaces = placeFaces;
        const bool isPage = task.kind == PageTask::Page;
        if (isPage) visible = queue.visible;
        drawnPage = isPage ? task.page : kNoPage;
        isDrawnInVain = ended.load();
    }
    // Whoever starts to edit what is in sight should not wait until its photos are read again.
    if (book) keepPixels(*book, visible, size);
    // Whoever waits for the book goes first, since he may be the thread that fingers are on.
    const bool goesOn = std::exchange(interrupted, std::nullopt) == task;
    const auto stops = [&] {
        if (projectLock().isWanted()) interrupted = task;
        return interrupted || isDrawnInVain;
    };
    PageMap::ViewPages views = {kNoPage, task.page};
    DrawnPages drawn;
    std::vector<CQuvStringW> missing;
    if (const OpenPage open = book ? openPage(*book, PageMap::of(*book), task.page, size) : OpenPage()) {
        views = open.views;
        if (open.isSpread()) {
            const CSimpleLock held(&lock);
            store.begin(views.left == task.page ? views.right : views.left);
        }
        // One that comes back meanwhile may not be on the picture yet.
        missing = missingPhotosOf(*open.page);
        if (goesOn && isAnyThere(leftOut)) open.document()->CancelRequest();
        drawn = drawPage(open, withFaces, goesOn, stops);
        for (CQuvStringW& photo : missingPhotosOf(*open.page)) missing.push_back(std::move(photo));
        if (interrupted) leftOut = missing;
        // The document would hand out a page without its photos also when they are back.
        if (isDrawnInVain || (!interrupted && !missing.empty())) open.document()->CancelRequest();
        if (task.kind == PageTask::Page) refreshMoved(views);
    }
    const CSimpleLock held(&lock);
    if (interrupted)
        for (const int32_t page : {views.left, views.right}) store.invalidate(page);
    if (!store.put(views.left, std::move(drawn.left), missing)) views.left = kNoPage;
    if (!store.put(views.right, std::move(drawn.right), missing)) views.right = kNoPage;
    return views;
}

void CDataProvider::Rooms::writeCover(IKv4Prj* book) {
    std::string path;
    PageSize size;
    {
        const CSimpleLock held(&lock);
        const Cover wanted = std::exchange(cover, Cover::Done);
        if (!book || (wanted == Cover::WriteIfMissing && PathFileExists(toUtf16(coverPath).c_str()))) return;
        path = coverPath;
        size = pageSize;
    }
    const uint32_t start = MGetCurTimeStamp();
    saveFront(*book, size, path);
    ZEL_LOG(LogPriority::Information, kFrameworkTag, "Re-save cover take time = %u", MGetCurTimeStamp() - start);
}
