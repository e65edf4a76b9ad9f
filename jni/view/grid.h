#pragma once

// All pages as rows of small spreads, which scroll, fling, and change places under a finger. No GL.
//
// A page lies in the cell of its number, which has the shape of the book's pages; only what moves has a place of its
// own. All is in pixels of the surface.

#include <cstdint>

#include "jni/view/spread.h"
#include "platform/types.h"

struct GridSettings {
    __tag_rect padding{30, 100, 30, 60};
    __tag_size spacing{30, 30};
    int32_t across = 3, down = 3;  // spreads in a row, and rows on the screen; low pages leave room for more
};

class Grid {
public:
    struct Point {
        float x, y;
    };
    struct Rect {
        float x, y, width, height;
    };
    enum Activity {
        kIdle,
        kDragging,
        kScrolling,
        kFlinging,
        kReordering,
        kEntering,
        kLeaving,
        kDragScrolling,
    };
    // What the view has to do after a step.
    enum Outcome { kNothing, kEntered, kLeft, kMovePage };

    explicit Grid(const Book& book) : m_book(book) {}

    // Around the spread at that position, which shrinks into its cells.
    void open(int32_t position, Extent surface, const PageSize& page, const GridSettings& settings);
    // The surface, the pages or the rows have another size, and what is at the top stays in sight.
    void resize(Extent surface, const PageSize& page, const GridSettings& settings);
    // Back to the spread that is open at that position. Far rows are scrolled to first.
    void leave(int32_t position);
    void close() { begin(kIdle); }
    // The book has more pages behind this one, or fewer from it on.
    void pagesChanged(int32_t page, int32_t more);

    Activity activity() const { return m_activity; }
    // What a finger holds moves only with its gestures.
    bool needsFrames() const { return m_activity != kIdle && m_activity != kDragging && m_activity != kScrolling; }
    int32_t pressed() const { return m_pressed; }
    void press(int32_t page) { m_pressed = page; }
    // -1 between the pages.
    int32_t pageAt(float x, float y) const;

    void scrollBy(float distance);
    // Ends a scroll on a row; a fast one goes on for further rows.
    void fling(float speed);
    bool startDrag(float x, float y);
    void drag(float x, float y);
    // False while an animation still has to end the drag.
    bool endDrag();

    Outcome step(uint32_t now);
    // After kMovePage, with the page's way and whether it went.
    int32_t moveTarget() const { return m_target; }
    void moved(bool done);

    // The first and the last page on the screen; the last one is exclusive.
    void visiblePages(int32_t& first, int32_t& last) const;

    Extent cell() const { return m_cell; }
    // Of a cell's top left corner.
    Point placeOf(int32_t page) const;
    // What is seen of a page. A cover stands out of its cell, as it does of the pages of the open book.
    Rect rectOf(int32_t page) const;
    bool isLeft(int32_t page) const { return page % 2 == (m_book.butterfly ? 0 : 1); }
    // Where the book is open there, nothing lies beside it.
    bool isAlone(int32_t page) const;
    bool isOuterCover(int32_t page) const { return m_book.hasCover() && isAlone(page); }
    bool isVisible(int32_t page) const;
    bool isSliding(int32_t page) const;
    bool isUnderFinger(int32_t page) const;
    // 0: the open book; 1: the grid.
    float closed() const { return m_closed; }
    // Whose pages shrink and grow.
    int32_t position() const { return m_position; }

private:
    int32_t spreadOf(int32_t page) const { return page / 2; }
    int32_t partnerOf(int32_t page) const { return page ^ 1; }
    bool isMovable(int32_t page) const;
    void layOut(Extent surface, const PageSize& page, const GridSettings& settings);
    int32_t rowOf(int32_t page) const;
    Point cellOf(int32_t page) const;
    Point draggedPlace(int32_t page) const;
    int32_t pageUnderDragged() const;
    float lowestScroll() const;
    void scrollTo(float scroll);
    bool scrollsAtEdge(Point before);

    void begin(Activity activity);
    bool advance(uint32_t now, uint32_t duration, float& progress);

    const Book& m_book;
    GridSettings m_settings;
    Extent m_surface{}, m_cell{}, m_coverDistance{};
    float m_pitch = 1;  // from row to row

    Activity m_activity = kIdle;
    bool m_hasStarted = false;
    uint32_t m_start = 0;

    float m_scroll = 0;  // 0 or less
    float m_scrollStart = 0, m_scrollDistance = 0;
    bool m_scrollsDown = false;  // the pages move down
    uint32_t m_flingTime = 100;
    bool m_leavesAfterFling = false;

    int32_t m_position = 0;
    float m_closed = 1;

    int32_t m_pressed = -1, m_target = -1;
    float m_slid = 0;
    Point m_finger{};
    bool m_dragEnded = false;
    int m_movesAtEdge = 0;
};
