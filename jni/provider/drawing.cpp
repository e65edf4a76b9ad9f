// The thread that draws the pages.

#include <algorithm>
#include <ctime>
#include <iterator>
#include <map>

#include "Kv4Prj/framework/log.h"
#include "foundation/files.h"
#include "jni/project_lock.h"
#include "jni/provider/page_renderer.h"
#include "jni/provider/rooms.h"
#include "platform/platform.h"
#include "platform/text.h"

namespace {

constexpr uint32_t kPauseAfterStep = 100, kBetweenLooksForPhotos = 2000;  // milliseconds

std::optional<FileStamp> stampOf(const CQuvStringW& photo) { return ::stampOf(toUtf8(photo.View())); }

bool isAway(const DrawnPhoto& photo) { return !photo.stamp; }

// Somebody may still be writing it. By a clock that is ahead, it has a time to come.
bool isYoung(const FileStamp& file) { return file.seconds > std::time(nullptr) - int64_t{kSecondsUntilWhole}; }

DrawnPhotos photosFoundOn(IKv4PrjPage& page, const DrawnPhotos& awaited) {
    std::vector<CQuvStringW> paths;
    page.GetUserImgFiles(paths);
    DrawnPhotos photos;
    for (const CQuvStringW& path : paths) {
        if (path.IsEmpty()) continue;
        const std::optional<FileStamp> stamp = stampOf(path);
        // Whatever time its file has, one that is just coming back may not be whole.
        const bool isLate = !stamp || isYoung(*stamp) || std::ranges::count(awaited, path, &DrawnPhoto::path) > 0;
        photos.push_back({path, stamp, isLate, MGetCurTimeStamp()});
    }
    return photos;
}

// One that has gone since may still be on the picture.
bool hasChanged(const DrawnPhoto& photo) {
    const std::optional<FileStamp> now = stampOf(photo.path);
    return now && now != photo.stamp;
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
                const bool awaitsPhotos = std::ranges::any_of(stores, &TextureStore::awaitsPhotos) ||
                                          std::ranges::any_of(sides, &EditPage::awaitsPhotos);
                lock.Wait(awaitsPhotos ? kBetweenLooksForPhotos : 0);
                looksForPhotos |= awaitsPhotos;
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

// A memory card may be out for a while, and a photo that is synchronised may come late, and bit by bit.
void CDataProvider::Rooms::lookForPhotos() {
    std::map<int32_t, DrawnPhotos> late;  // of each page
    {
        const CSimpleLock guard(&lock);
        if (!std::exchange(looksForPhotos, false)) return;
        const uint32_t now = MGetCurTimeStamp();
        for (TextureStore* store : stores) store->findLatePhotos(now, late);
        // What fingers move is read at other times than the picture of its page.
        for (EditPage& edited : sides)
            for (EditObject& object : edited.objects)
                if (object.file.isLate) {
                    late[edited.page].push_back(object.file);
                    object.file.isLate = !object.file.hasRested(now);
                }
    }
    std::map<CQuvStringW, DrawnPhoto> changed;
    for (auto& [page, photos] : late) {
        std::erase_if(photos, [](const DrawnPhoto& photo) { return !hasChanged(photo); });
        for (const DrawnPhoto& photo : photos) changed[photo.path] = findPhoto(photo.path);
        if (!photos.empty()) door.InvalidatePage(page);
    }
    if (changed.empty()) return;
    const CSimpleLock guard(&lock);
    // What fingers move was made of the old file.
    for (EditPage& edited : sides)
        for (EditObject& object : edited.objects)
            if (const auto file = changed.find(object.file.path); file != changed.end()) {
                object.file = file->second;
                object.content = {};
                object.lacksWhole = true;
            }
    searchFacesAround();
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
    DrawnPhotos awaited, photos;
    bool withFaces;
    {
        const CSimpleLock held(&lock);
        awaited = store.begin(task.page);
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
    // Any of them may have been exchanged meanwhile, and not be whole.
    if (goesOn) awaited = halfDrawn;
    const auto stops = [&] {
        if (projectLock().isWanted()) interrupted = task;
        return interrupted || isDrawnInVain;
    };
    PageMap::ViewPages views = {kNoPage, task.page};
    DrawnPages drawn;
    if (const OpenPage open = book ? openPage(*book, PageMap::of(*book), task.page, size) : OpenPage()) {
        views = open.views;
        if (open.isSpread()) {
            const CSimpleLock held(&lock);
            store.begin(views.left == task.page ? views.right : views.left);
        }
        // One that comes back meanwhile may not be on the picture yet.
        photos = photosFoundOn(*open.page, awaited);
        if (goesOn && std::ranges::any_of(halfDrawn, hasChanged)) open.document()->CancelRequest();
        drawn = drawPage(open, withFaces, goesOn, stops);
        // Somebody may have begun to write over one.
        for (DrawnPhoto& photo : photos) photo.isLate |= hasChanged(photo);
        std::ranges::copy_if(photosFoundOn(*open.page, awaited), std::back_inserter(photos), isAway);
        if (interrupted) halfDrawn = photos;
        // The document would hand out a page without its photos also when they are back.
        if (isDrawnInVain || (!interrupted && std::ranges::any_of(photos, isAway))) open.document()->CancelRequest();
        if (task.kind == PageTask::Page) refreshMoved(views);
    }
    std::erase_if(photos, [](const DrawnPhoto& photo) { return !photo.isLate; });
    const CSimpleLock held(&lock);
    if (interrupted)
        for (const int32_t page : {views.left, views.right}) store.invalidate(page);
    if (!store.put(views.left, std::move(drawn.left), photos)) views.left = kNoPage;
    if (!store.put(views.right, std::move(drawn.right), photos)) views.right = kNoPage;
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
