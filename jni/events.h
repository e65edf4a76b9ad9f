#pragma once

// What the album tells the application, and the two interfaces that it tells it through. Java implements them in
// jni/java_listeners.h; view and provider know no Java.

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "document/document.h"

// The application compares these numbers.
enum DodivEventCode : int32_t {
    kEventRedraw = 0x1000,        // the picture changed; during a turn with the current page
    kEventTurnProgress = 0x2001,  // the current page and whole degrees, while the last spread is left
    kEventPageShown = 0x2002,     // the page, and 1 at the end of the book
    kEventFirstPagesReady = 0x3000,
    kEventPagesChanged = 0x3001,
    kEventShareProgress = 0x3002,  // pages done, pages in all
    kEventGridEntered = 0x4000,
    kEventGridLeft = 0x4001,
    kEventGridLeaving = 0x4002,
    kEventDragWithoutMove = 0x4003,
    kEventTextClicked = 0x5000,  // a ClickedText, and the text
    kEventClosed = 0x6000,       // all textures are gone
    kEventEditLeft = 0x6001,
};

enum ClickedText : int32_t { kCoverTitle = 1, kCoverText = 2, kPageText = 3 };

// OnScroll's action is a kind and a phase.
enum ScrollKind : int32_t { kScrollGrid = 0x000, kScrollObject = 0x100, kScrollNothing = 0x200, kScrollKinds = 0xF00 };
// Also OnDrag's action.
enum GesturePhase : int32_t { kGestureStart = 0, kGestureMove = 1, kGestureEnd = 2, kGesturePhases = 0xF };

struct IAlbumListener {
    // On any thread, and never under a lock: the handler may call whatever it likes, also the album's end. The text is
    // lent, and null where the event has none.
    virtual void notify(DodivEventCode code, int32_t first, int32_t second, const char16_t* text) = 0;

protected:
    ~IAlbumListener() = default;
};
using AlbumListenerPtr = std::shared_ptr<IAlbumListener>;

// Finds faces for the document and keeps what is known of each photo. Any thread may ask.
struct IFaceListener : ProjectEngine::IFileFaceDetector {
    // Without faces a photo still counts as searched.
    virtual Result AddFaceInfo(const char16_t* path, const __tag_rect* faces, int32_t count) = 0;
    virtual bool IsFacesDetectDone(const char16_t* path) = 0;

protected:
    ~IFaceListener() = default;
};
using FaceListenerPtr = std::shared_ptr<IFaceListener>;

// Events that are raised while locks are held. They are sent in their order at the end of the scope, so declare this
// before the lock's guard:
//
//     EventsToSend events(m_listener);
//     const CSimpleLock guard(&m_lock);
//     ...
//     events.add(kEventRedraw);
//
// A handful needs no allocation.
class EventsToSend {
public:
    explicit EventsToSend(AlbumListenerPtr listener) : m_listener(std::move(listener)) {}
    ~EventsToSend() {
        if (!m_listener) return;
        for (size_t i = 0; i < m_count; ++i) send(m_first[i]);
        for (const Event& event : m_further) send(event);
    }
    EventsToSend(const EventsToSend&) = delete;
    EventsToSend& operator=(const EventsToSend&) = delete;

    void add(DodivEventCode code, int32_t first = 0, int32_t second = 0) {
        const Event event{code, first, second};
        if (m_count < m_first.size())
            m_first[m_count++] = event;
        else
            m_further.push_back(event);
    }

private:
    struct Event {
        DodivEventCode code;
        int32_t first, second;
    };
    void send(const Event& event) const { m_listener->notify(event.code, event.first, event.second, nullptr); }

    AlbumListenerPtr m_listener;
    std::array<Event, 8> m_first{};
    size_t m_count = 0;
    std::vector<Event> m_further;
};
