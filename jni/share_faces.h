#pragma once

// Places the photos of a book around their faces while it is shared, also on pages that nobody has looked at.

#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "foundation/quv_string.h"
#include "jni/events.h"
#include "jni/worker.h"

struct IKv4Prj;
struct IKv4PrjPage;

// Searches photos for faces, as many at once as an export draws pages. For the one thread that shares: without workers
// it searches them itself.
class FaceSearch {
public:
    explicit FaceSearch(FaceListenerPtr listener) : m_listener(std::move(listener)) {}
    // Drops what was not searched yet. With no lock held, since it waits for the threads.
    ~FaceSearch();
    FaceSearch(const FaceSearch&) = delete;
    FaceSearch& operator=(const FaceSearch&) = delete;

    // Unless the listener knows the photo.
    void add(const CQuvStringW& photo);
    // Waits for those that were added, and answers whether one of them has faces.
    bool await(const std::vector<CQuvStringW>& photos);

private:
    enum class State { Waiting, WithoutFaces, WithFaces };
    void run();
    // The next one that waits. Lets go of the lock meanwhile.
    void searchNext(std::unique_lock<std::mutex>& held);

    const FaceListenerPtr m_listener;
    std::mutex m_mutex;  // for all below. Nothing else is locked under it.
    std::condition_variable m_changed;
    std::map<CQuvStringW, State> m_photos;
    std::deque<CQuvStringW> m_waiting;
    bool m_ended = false;
    std::vector<std::unique_ptr<Worker>> m_workers;  // as many as the system allows
};

class ShareFaces {
public:
    explicit ShareFaces(FaceListenerPtr listener) : m_search(std::move(listener)) {}

    // Under the project lock, which others may have while photos are searched. Answers whether faces were found, so
    // that an earlier picture of the page is out of date.
    bool place(IKv4Prj& book, int32_t page);

private:
    void prepare(IKv4PrjPage& page);

    FaceSearch m_search;
    int32_t m_prepared = 0;  // pages
};
