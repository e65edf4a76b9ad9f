#pragma once

// Which pages of the open spread are being changed, and which of them still have an old picture.
//
// A changed page is drawn object by object. When edit mode ends, or a page is turned, its picture is drawn again first,
// and the objects stay on the screen until it is there.

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "jni/view/spread.h"

class EditMode {
public:
    bool isOn() const { return m_isOn; }
    // After the last change was shown.
    bool hasLeft() const { return m_isLeaving && m_changed.empty() && m_awaited.empty(); }
    void enter() {
        m_isOn = true;
        m_isLeaving = false;
        m_needsObjects = m_wasDrawn = true;
    }
    void leave() {
        m_isOn = false;
        m_isLeaving = true;
    }
    void end() { *this = {}; }
    // Nothing is awaited any more, but whoever was leaving still hears that he has left.
    void closeBook() {
        const bool wasLeaving = m_isLeaving;
        end();
        m_isLeaving = wasLeaving;
    }

    // Another spread is shown, whose objects have to be made. What is out of sight may never be drawn, so nobody waits
    // for it.
    void showOther() {
        m_live.clear();
        m_awaited.clear();
        m_needsObjects = m_isOn;
        m_wasDrawn = false;
    }
    bool needsObjects() const { return m_needsObjects; }
    // After each frame that shows the spread: whether an earlier one did.
    bool wasDrawn() { return std::exchange(m_wasDrawn, true); }
    void objectsAreThere() { m_needsObjects = false; }

    // Pages of the view; both of a lay-flat spread.
    void change(const Book& book, int32_t page) {
        for (int32_t each : {page, book.butterfly ? page ^ 1 : page}) {
            add(m_live, each);
            add(m_changed, each);
        }
    }
    bool isLive(int32_t page) const { return std::ranges::find(m_live, page) != m_live.end(); }
    // They have to be drawn again, and are awaited from now on.
    std::vector<int32_t> takeChanged() {
        for (const int32_t page : m_changed) add(m_awaited, page);
        return std::exchange(m_changed, {});
    }
    void arrived(int32_t page) { std::erase(m_awaited, page); }
    bool isAwaiting() const { return !m_awaited.empty(); }

private:
    static void add(std::vector<int32_t>& pages, int32_t page) {
        if (std::ranges::find(pages, page) == pages.end()) pages.push_back(page);
    }

    bool m_isOn = false, m_isLeaving = false, m_needsObjects = false, m_wasDrawn = false;
    std::vector<int32_t> m_live, m_changed, m_awaited;
};
