/*
 * Searches the photos of a shared book for faces on worker threads, and has the layouts adjust to
 * them. Each call of place queues the photos of its page and of some pages ahead, waits for its
 * own, and then adjusts the page once more. The queue, the states and the end flag are shared
 * under one mutex, which is free while a photo is searched. One condition variable tells of new
 * work, of results and of the end alike.
 */
#include "jni/share_faces.h"

#include <algorithm>
#include <utility>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/share/page_pictures.h"
#include "jni/project_lock.h"
#include "jni/provider/face_scheduler.h"

// --- The search

FaceSearch::~FaceSearch() {
    {
        // Set under the mutex, so that no worker misses it between its check and its wait. The
        // block ends before the workers are cleared, since they need the mutex to leave run().
        const std::lock_guard guard(m_mutex);
        m_ended = true;
        m_changed.notify_all();
    }
    m_workers.clear();
}

void FaceSearch::add(const CQuvStringW& photo) {
    if (photo.IsEmpty() || m_listener->IsFacesDetectDone(photo)) return;
    const std::lock_guard guard(m_mutex);
    if (!m_photos.emplace(photo, State::Waiting).second) return;
    m_waiting.push_back(photo);
    m_changed.notify_all();
    if (m_workers.size() < pagesAtOnce())
        if (auto worker = Worker::start([this] { run(); })) m_workers.push_back(std::move(worker));
}

void FaceSearch::run() {
    std::unique_lock held(m_mutex);
    while (true) {
        m_changed.wait(held, [this] { return m_ended || !m_waiting.empty(); });
        if (m_ended) return;
        searchNext(held);
    }
}

void FaceSearch::searchNext(std::unique_lock<std::mutex>& held) {
    // Leaves the queue but stays Waiting in the map until its result is there, so await() also
    // waits for photos in the middle of a search.
    const CQuvStringW photo = std::move(m_waiting.front());
    m_waiting.pop_front();
    held.unlock();
    const auto hasEnded = [this] {
        const std::lock_guard guard(m_mutex);
        return m_ended;
    };
    const bool found = searchFaces(photo, *m_listener, hasEnded);
    held.lock();
    m_photos[photo] = found ? State::WithFaces : State::WithoutFaces;
    m_changed.notify_all();
}

bool FaceSearch::await(const std::vector<CQuvStringW>& photos) {
    std::unique_lock held(m_mutex);
    // Counts instead of stopping at the first photo with faces: all of them must be done before
    // the page is adjusted.
    return std::ranges::count_if(photos, [&](const CQuvStringW& photo) {
               const auto searched = m_photos.find(photo);
               // Never queued, because the path is empty or the listener knew the photo: nothing
               // to wait for, and no new find.
               if (searched == m_photos.end()) return false;
               const auto isDone = [&] { return searched->second != State::Waiting; };
               while (m_workers.empty() && !isDone()) searchNext(held);
               m_changed.wait(held, isDone);
               return searched->second == State::WithFaces;
           }) > 0;
}

// --- The pages

namespace {

// The application may be asked for each photo, and take its time.
void placePhotos(IKv4PrjPage& page) {
    while (page.GetPePage() && page.GetPePage()->AdjustLayoutBasedonFacesDoStep() == kOk) projectLock().letOthersIn();
}

}  // namespace

// The application goes first: it may know the faces.
void ShareFaces::prepare(IKv4PrjPage& page) {
    placePhotos(page);
    for (const CQuvStringW& photo : photosOf(page)) m_search.add(photo);
}

bool ShareFaces::place(IKv4Prj& book, int32_t index) {
    // So that the search has work while a page is drawn.
    constexpr int32_t kPagesAhead = 8;
    // With 20 pages, index 0 prepares pages 0 to 8; index 1 then adds only page 9.
    for (; m_prepared < std::min(index + 1 + kPagesAhead, book.GetKvPageCount()); ++m_prepared)
        if (const auto page = adopt(book.QueryKvPage(m_prepared))) prepare(*page);

    const auto page = adopt(book.QueryKvPage(index));
    if (!page) return false;
    const std::vector<CQuvStringW> photos = photosOf(*page);
    // One of them may have come since.
    for (const CQuvStringW& photo : photos) m_search.add(photo);
    const auto await = [&] {
        const ProjectPause pause;
        return m_search.await(photos);
    };
    const bool found = await();
    // Also without: the view may have been faster.
    placePhotos(*page);
    return found;
}
