#pragma once

// Has the photos around the visible pages searched for faces, so that the document can place them in their frames
// before anybody sees them. One thread finds the photos, another one their faces. Both start with the first turn.

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "jni/events.h"
#include "jni/provider/page_geometry.h"
#include "jni/provider/task_queue.h"
#include "jni/worker.h"

enum FacePriority : int32_t { kFacesOfEarlierPages = 0, kFacesNearby = 1, kFacesInSight = 2 };

// The photos that wait, each once.
class FaceTasks {
public:
    void lowerAll();
    // A photo that waits already only takes the new priority.
    void add(std::u16string_view photo, FacePriority priority);
    // The oldest of the highest priority.
    std::optional<std::u16string> take();
    void clear() { m_tasks.clear(); }
    bool isEmpty() const { return m_tasks.empty(); }

private:
    struct Task {
        std::u16string photo;
        FacePriority priority;
    };
    std::vector<Task> m_tasks;
};

// What is visible now, and what else may soon be.
struct PageTurn {
    PageRange visible, window;
    int32_t count = 0;
    bool withBack = true;  // also the back cover
};

// Searches a photo that the listener does not know, and tells it the faces. Answers whether there are any. After a
// failure, or when the search was ended early, the photo counts as not searched: it may only be missing for now.
bool searchFaces(const char16_t* photo, IFaceListener& listener, const std::function<bool()>& ended = {});

// Any thread may call it, but only one that may join the workers may end it.
class FaceScheduler {
public:
    // Is told of view pages whose photos have faces now, with no lock held.
    using FacesFound = std::function<void(int32_t page)>;

    explicit FaceScheduler(FacesFound facesFound);
    ~FaceScheduler() { end(); }
    FaceScheduler(const FaceScheduler&) = delete;
    FaceScheduler& operator=(const FaceScheduler&) = delete;

    void setListener(FaceListenerPtr listener);
    // Under the project lock. The book is lent until the next call, and null takes it away. What waits is dropped.
    void setBook(IKv4Prj* book);
    void turned(const PageTurn& turn);
    void end();

private:
    void findPhotos();
    bool waitForTurn();
    void addPhotos();
    void findFaces();
    // Answers the view pages that show the photo.
    std::vector<int32_t> restartPagesWith(const std::u16string& photo);
    bool hasEnded();

    const FacesFound m_facesFound;

    IKv4Prj* m_book = nullptr;  // under the project lock

    std::mutex m_mutex;  // for all below. Nothing else is locked under it.
    std::condition_variable m_changed;
    FaceListenerPtr m_listener;
    std::vector<PageTurn> m_turns;
    FaceTasks m_tasks;
    bool m_ended = false;
    std::unique_ptr<Worker> m_photoFinder, m_faceFinder;
};
