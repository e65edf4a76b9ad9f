#pragma once

// The one lock of the open book, its document and its framework. The document context is one for the process, and so
// is this lock: it outlives every album. Whoever takes it for an album says so, and finds that album's framework.
//
// Locks are taken in this order, and never the other way round:
//
//     project lock  ->  the view's lock  ->  the provider's texture lock
//
// So nobody waits for this lock while he holds one of the others. Frames, seeks, scrolling and the view's getters never
// wait for it at all, but for three frames: the first of a view that is younger than its surface, the one that ends a
// reorder, and the second of each spread while editing. All let go of the view's lock first.

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "foundation/albums.h"
#include "foundation/unknown.h"

// Recursive.
class ProjectLock {
public:
    void lock();
    // For the provider's threads, who take it again and again: everybody else who waits goes first.
    void lockLast();
    void unlock();
    // Has all who wait go first, in the middle of long work that can be left for a moment. The provider's threads still
    // go after it.
    void letOthersIn();
    bool isMine() const;
    // Whether somebody waits who goes before the provider's threads.
    bool isWanted() const;

    // Drops a reference to something of the document under this lock, without waiting for it: whoever holds the lock
    // next does it. For frames, which may neither wait nor release.
    template <class T>
    void releaseLater(CKVAutoPtr<T> reference) {
        if (T* object = reference.Detach()) later({object, [](void* held) { static_cast<T*>(held)->Release(); }});
    }

private:
    friend class ProjectPause;

    struct Reference {
        void* object;
        void (*release)(void* object);
    };
    void later(Reference reference);

    mutable std::mutex m_mutex;  // for all below, and only for moments
    std::condition_variable m_free;
    std::thread::id m_holder;
    int m_depth = 0;
    int m_waiting = 0;    // not counting those who go last
    int m_returning = 0;  // those who have let others in
    std::vector<Reference> m_references;
};

ProjectLock& projectLock();

class ProjectGuard {
public:
    enum Turn { kNext, kLast };
    // For the album that this thread works for already.
    explicit ProjectGuard(Turn turn = kNext) : ProjectGuard(WorkFor::current(), turn) {}
    explicit ProjectGuard(AlbumId album, Turn turn = kNext) : m_album(album) {
        turn == kLast ? projectLock().lockLast() : projectLock().lock();
    }
    ~ProjectGuard() { projectLock().unlock(); }
    ProjectGuard(const ProjectGuard&) = delete;
    ProjectGuard& operator=(const ProjectGuard&) = delete;

private:
    const WorkFor m_album;
};

// Lets go of the lock, however often it was taken, and has it back at the end of the scope.
class ProjectPause {
public:
    ProjectPause();
    ~ProjectPause();
    ProjectPause(const ProjectPause&) = delete;
    ProjectPause& operator=(const ProjectPause&) = delete;

private:
    int m_depth;
};

// Keeps the album's book and the order of its pages while the application is called in the middle of work on them:
// during an export, and while it is asked for faces. Made and ended under the lock. Whoever would create, reload,
// insert, remove, move or export asks active() under the lock, and gives his neutral answer when it is true.
class BookKept {
public:
    BookKept() { PerAlbum<BookKept>::add(this); }
    ~BookKept() { PerAlbum<BookKept>::remove(this); }
    BookKept(const BookKept&) = delete;
    BookKept& operator=(const BookKept&) = delete;

    static bool active() { return PerAlbum<BookKept>::find(); }
};
