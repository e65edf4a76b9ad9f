#pragma once

// For which album the calling thread works.
//
// An application has two albums when a screen is made anew before the old one is gone, or when a preview stands over a
// book. Much of the engine finds its framework, its products and its content folder by functions that name no album, so
// whoever calls it for one says so first:
//
//     const WorkFor album(m_album);
//
// Threads that start meanwhile work for the same one. Where nobody says anything, the newest of each kind is found.

#include <cstdint>
#include <mutex>
#include <utility>
#include <vector>

enum class AlbumId : uint32_t {};
inline constexpr AlbumId kNoAlbum{};
// One that was never given before.
AlbumId newAlbumId();

class WorkFor {
public:
    explicit WorkFor(AlbumId album) : m_before(std::exchange(s_album, album)) {}
    ~WorkFor() { s_album = m_before; }
    WorkFor(const WorkFor&) = delete;
    WorkFor& operator=(const WorkFor&) = delete;

    static AlbumId current() { return s_album; }

private:
    static thread_local AlbumId s_album;
    const AlbumId m_before;
};

// All objects of one kind, each for the album that its maker worked for. Any thread may ask.
template <class T>
class PerAlbum {
public:
    // The newest of this thread's album; for a thread without one, the newest of all.
    static T* find() {
        const AlbumId album = WorkFor::current();
        const std::lock_guard guard(all().mutex);
        for (auto each = all().entries.rbegin(); each != all().entries.rend(); ++each)
            if (album == kNoAlbum || each->album == album) return each->object;
        return nullptr;
    }
    static void add(T* object) {
        const std::lock_guard guard(all().mutex);
        all().entries.push_back({WorkFor::current(), object});
    }
    static void remove(T* object) {
        const std::lock_guard guard(all().mutex);
        std::erase_if(all().entries, [object](const Entry& entry) { return entry.object == object; });
    }

private:
    struct Entry {
        AlbumId album;
        T* object;
    };
    struct All {
        std::mutex mutex;
        std::vector<Entry> entries;
    };
    static All& all() {
        // Never destroyed: a thread that ends an album may outlive the process's other globals.
        static All& made = *new All;
        return made;
    }
};
