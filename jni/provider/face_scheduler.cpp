/*
 * Searches the photos around each page turn for faces, on two workers. The first takes the turns
 * in order and makes tasks of the photos on the pages near them; the second takes the most urgent
 * task, searches the photo, cancels the drawing of pages that use it and reports them through
 * m_facesFound. Turns, tasks, the listener and the end are shared under m_mutex, and m_changed
 * wakes both workers. The book is read under the project lock, which is taken before m_mutex where
 * both are needed.
 */
#include "jni/provider/face_scheduler.h"

#include <algorithm>
#include <array>
#include <utility>

#include "jni/project_lock.h"

using namespace ProjectEngine;

// --- Tasks

void FaceTasks::lowerAll() {
    // Older tasks are kept but wait behind those of the new turn. Photos that are still near get
    // their priority back through add().
    for (Task& task : m_tasks) task.priority = kFacesOfEarlierPages;
}

void FaceTasks::add(std::u16string_view photo, FacePriority priority) {
    const auto waiting = std::ranges::find(m_tasks, photo, &Task::photo);
    if (waiting != m_tasks.end())
        waiting->priority = priority;
    else
        m_tasks.push_back({std::u16string(photo), priority});
}

std::optional<std::u16string> FaceTasks::take() {
    // Among equals max_element returns the first, so photos of the same priority are taken in the
    // order they came.
    const auto next = std::ranges::max_element(m_tasks, {}, &Task::priority);
    if (next == m_tasks.end()) return std::nullopt;
    std::u16string photo = std::move(next->photo);
    m_tasks.erase(next);
    return photo;
}

// --- From outside

FaceScheduler::FaceScheduler(FacesFound facesFound) : m_facesFound(std::move(facesFound)) {
    // Frames report turns, and should not have to allocate.
    constexpr size_t kTurnsAtOnce = 64;
    m_turns.reserve(kTurnsAtOnce);
}

void FaceScheduler::setListener(FaceListenerPtr listener) {
    const std::lock_guard guard(m_mutex);
    // The old listener leaves in the parameter, which ends after the guard, so its destructor does
    // not run under m_mutex.
    m_listener.swap(listener);
    m_changed.notify_all();
}

void FaceScheduler::setBook(IKv4Prj* book) {
    // The workers read m_book under the project lock and not under m_mutex, so the caller has to
    // hold the project lock here.
    m_book = book;
    const std::lock_guard guard(m_mutex);
    m_turns.clear();
    m_tasks.clear();
}

void FaceScheduler::turned(const PageTurn& turn) {
    const std::lock_guard guard(m_mutex);
    if (m_ended) return;
    m_turns.push_back(turn);
    m_changed.notify_all();
    // The workers start with the first turn. After end() the test above keeps a late turn from
    // starting them again.
    if (!m_photoFinder) m_photoFinder = Worker::start([this] { findPhotos(); });
    if (!m_faceFinder) m_faceFinder = Worker::start([this] { findFaces(); });
}

void FaceScheduler::end() {
    // Declared before the guard so that they end after it. The workers need m_mutex to see
    // m_ended, and joining them while holding it would wait for ever.
    std::unique_ptr<Worker> photoFinder, faceFinder;  // joined without the lock
    const std::lock_guard guard(m_mutex);
    m_ended = true;
    m_changed.notify_all();
    photoFinder.swap(m_photoFinder);
    faceFinder.swap(m_faceFinder);
}

bool FaceScheduler::hasEnded() {
    const std::lock_guard guard(m_mutex);
    return m_ended;
}

// --- The photos

void FaceScheduler::findPhotos() {
    while (waitForTurn()) {
        // The book must stay the one that was turned.
        const ProjectGuard project(ProjectGuard::kLast);
        addPhotos();
    }
}

bool FaceScheduler::waitForTurn() {
    std::unique_lock held(m_mutex);
    m_changed.wait(held, [this] { return m_ended || (m_listener && !m_turns.empty()); });
    return !m_ended;
}

void FaceScheduler::addPhotos() {
    PageTurn turn;
    FaceListenerPtr listener;
    {
        const std::lock_guard guard(m_mutex);
        // Asked again because m_mutex was free since waitForTurn(), and setBook() may have cleared
        // the turns meanwhile.
        if (!m_listener || m_turns.empty()) return;
        listener = m_listener;
        turn = m_turns.front();
        m_turns.erase(m_turns.begin());
        m_tasks.lowerAll();
    }
    if (!m_book) return;
    const PageMap map = PageMap::of(*m_book);
    const auto isInSight = [&](int32_t page) {
        return page != kNoPage && page >= turn.visible.first && page <= turn.visible.last;
    };
    const auto addPage = [&](int32_t viewPage) {
        const int32_t index = map.documentPageOf(viewPage);
        const auto page = adopt(index == kNoPage ? nullptr : m_book->QueryKvPage(index));
        if (!page) return false;
        const PageMap::ViewPages shown = map.viewPagesOf(index);
        // A document page can fill two view pages, and either one puts it in sight. If only page 4
        // is visible, a spread on 4 and 5 is also in sight when it is reached through 5.
        const FacePriority priority = isInSight(shown.left) || isInSight(shown.right) ? kFacesInSight : kFacesNearby;
        std::vector<CQuvStringW> photos;
        page->GetUserImgFiles(photos);
        for (const CQuvStringW& photo : photos) {
            if (photo.IsEmpty() || listener->IsFacesDetectDone(photo)) continue;
            const std::lock_guard guard(m_mutex);
            m_tasks.add(photo.View(), priority);
            m_changed.notify_all();
        }
        return false;
    };
    // The end is one past the window but not past the count: with 20 pages, a last of 9 gives 10
    // and a last of 19 gives 20.
    const PageRange near = {turn.window.first, std::min(turn.window.last + 1, turn.count)};
    near.visitAll(addPage);
    // The covers are looked at wherever the reader is, the back ones only with withBack. With 20
    // pages these are 0, 1, 18 and 19, less those that the range above has visited.
    for (const int32_t cover : {0, 1, turn.count - 2, turn.count - 1})
        if (!near.has(cover) && (cover < 2 || turn.withBack)) addPage(cover);
}

// --- Their faces

void FaceScheduler::findFaces() {
    std::unique_lock held(m_mutex);
    while (true) {
        m_changed.wait(held, [this] { return m_ended || (m_listener && !m_tasks.isEmpty()); });
        if (m_ended) return;
        // This has a value, since the wait ended with a task and the mutex has been held since.
        const std::optional<std::u16string> photo = m_tasks.take();
        const FaceListenerPtr listener = m_listener;
        // The search calls hasEnded(), which locks m_mutex itself, and restartPagesWith() takes
        // the project lock, which must not be waited for while holding m_mutex.
        held.unlock();
        // Nobody who ends the album should wait for a whole photo.
        if (searchFaces(photo->c_str(), *listener, [this] { return hasEnded(); }))
            for (const int32_t page : restartPagesWith(*photo)) m_facesFound(page);
        held.lock();
    }
}

bool searchFaces(const char16_t* photo, IFaceListener& listener, const std::function<bool()>& ended) {
    // Asked again here, as the photo may have been finished while its task waited.
    if (listener.IsFacesDetectDone(photo)) return false;
    std::array<__tag_rect, 5> faces{};
    int32_t count = 0;
    const FaceDetectHandle detection = PE_FaceDetectStart(photo, faces.data(), faces.size(), &count);
    if (!detection) return false;
    Result step = kOk;
    while (step == kOk && !(ended && ended())) step = PE_FaceDetectDostep(detection);
    // Reached after success, failure and a stop by ended() alike, so the handle is released in
    // each case.
    PE_FaceDetectEnd(detection);
    if (step != kFinished) return false;
    // Also called with a count of 0, so the listener learns of a finished search without faces.
    // The result is true only if there were some, as other pages need no new drawing.
    listener.AddFaceInfo(photo, faces.data(), count);
    return count > 0;
}

std::vector<int32_t> FaceScheduler::restartPagesWith(const std::u16string& photo) {
    const ProjectGuard project(ProjectGuard::kLast);
    std::vector<int32_t> found;
    // The book may have gone during the search, which ran without the project lock.
    if (!m_book) return found;
    const PageMap map = PageMap::of(*m_book);
    for (int32_t index = 0; index < m_book->GetKvPageCount(); ++index) {
        const auto page = adopt(m_book->QueryKvPage(index));
        std::vector<CQuvStringW> photos;
        if (page) page->GetUserImgFiles(photos);
        // The search goes on after a match, since the same photo may stand on several pages.
        if (std::ranges::find(photos, photo, &CQuvStringW::View) == photos.end()) continue;
        // One that is half drawn may have passed the photo already.
        if (IPage* const document = page->GetPePage()) document->CancelRequest();
        const PageMap::ViewPages shown = map.viewPagesOf(index);
        for (const int32_t view : {shown.left, shown.right})
            if (view != kNoPage) found.push_back(view);
    }
    return found;
}
