#pragma once

// Which pictures are drawn next. Nothing is queued in advance: the order is worked out from what is visible now, so
// that no change leaves a task behind that nobody needs. Under the texture lock.

#include <algorithm>
#include <cstdint>

// The last page of each range is exclusive.
struct PageRange {
    int32_t first = kUnknown, last = kUnknown;

    static constexpr int32_t kUnknown = -1;
    bool isKnown() const { return first != kUnknown; }
    bool has(int32_t page) const { return page >= first && page < last; }
    // Calls visit(page) in ascending order, until it answers true.
    template <class Visit>
    bool visitAll(Visit&& visit) const {
        for (int32_t page = first; page < last; ++page)
            if (visit(page)) return true;
        return false;
    }
    // The pages of `all` outside of this range, the nearest first and those behind it before those in front.
    template <class Visit>
    bool visitAround(PageRange all, Visit&& visit) const {
        const int32_t steps = std::max(all.last - last, first - all.first);
        for (int32_t step = 1; step <= steps; ++step) {
            const int32_t behind = last - 1 + step, before = first - step;
            if (behind < all.last && visit(behind)) return true;
            if (before >= all.first && visit(before)) return true;
        }
        return false;
    }
    friend bool operator==(const PageRange&, const PageRange&) = default;
};

struct TaskQueue {
    int32_t count = 0;  // pages of the view
    bool spreads = false;
    bool preparing = true;  // only the first few pages
    PageRange visible;
    bool hasCover = true;

    void setCount(int32_t pages) {
        count = pages;
        if (visible.isKnown()) visible = clipped(visible.first, visible.last);
    }

    // In order, and inside the book.
    PageRange clipped(int32_t first, int32_t last) const {
        first = std::clamp(first, 0, count);
        last = std::clamp(last, 0, count);
        return {std::min(first, last), std::max(first, last)};
    }

    // About ten pages around the visible ones keep their pictures. Both halves of a spread come from one drawing, so
    // they stay together.
    PageRange window() const {
        constexpr int32_t kPagesKept = 10, kFirstMargin = 2;
        const int32_t margin = preparing ? kFirstMargin : (visible.first + kPagesKept - visible.last) / 2;
        const PageRange kept = {std::max(visible.first - margin, 0), std::min(visible.last + margin, count)};
        return spreads ? PageRange{kept.first & ~1, std::min((kept.last + 1) & ~1, count)} : kept;
    }
    // The four sides of the covers are always at hand: a book is often closed, and its first turn shows two of them.
    bool isCover(int32_t page) const { return hasCover && (page < 2 || page >= count - 2); }
    // These are white.
    bool isInsideOfCover(int32_t page) const { return hasCover && !spreads && (page == 1 || page == count - 2); }
    bool isKept(int32_t page) const { return isCover(page) || window().has(page); }

    // Calls visit(page) in the order of drawing, until it answers true.
    template <class Visit>
    bool visitPages(Visit&& visit) const {
        if (!visible.isKnown()) return false;
        const auto visitInner = [&](int32_t page) { return !isCover(page) && visit(page); };
        const int32_t sides = hasCover ? 2 : 0;
        const PageRange front = {0, std::min(sides, count)}, back = {std::max(count - sides, sides), count};
        return front.visitAll(visit) || (!preparing && back.visitAll(visit)) || visible.visitAll(visitInner) ||
               visible.visitAround(window(), visitInner);
    }
    template <class Visit>
    bool visitThumbnails(Visit&& visit) const {
        return visible.isKnown() && (visible.visitAll(visit) || (!preparing && visible.visitAround({0, count}, visit)));
    }
};
