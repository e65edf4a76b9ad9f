/*
 * Keeps a book's pages in rows of spreads and runs one activity at a time, set through begin().
 * layOut() derives the cell and the row pitch from the surface, and with m_scroll these place the
 * cells. Gestures choose an activity, and step(), called with the time of each frame, moves it on
 * and reports what the caller has to do. kMovePage has to be answered with moved(), as the grid
 * stays in kReordering until then. The book is held by reference, so its page count changes first
 * and pagesChanged() follows.
 */
#include "jni/view/grid.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "jni/view/turn.h"

namespace {

constexpr uint32_t kMillisecondsForRow = 100, kSlideMilliseconds = 200;
constexpr float kSpeedOfRow = 2000;

}  // namespace

void Grid::open(int32_t position, Extent surface, const PageSize& page, const GridSettings& settings) {
    m_pressed = m_position = position;
    m_target = -1;
    m_flingTime = kMillisecondsForRow;
    m_leavesAfterFling = m_dragEnded = false;
    m_movesAtEdge = 0;
    layOut(surface, page, settings);
    const int32_t screen = rowOf(position) / m_settings.down;
    // Starts at a whole screenful of rows. Page 100 with 3 spreads across lies in row 101 / 6 =
    // 16, so with 3 rows down the top one is 16 / 3 * 3 = 15. It needs the pitch and the raised
    // m_settings.down, hence layOut() goes first.
    scrollTo(-static_cast<float>(screen * m_settings.down) * m_pitch);
    m_closed = 0;
    begin(kEntering);
}

void Grid::resize(Extent surface, const PageSize& page, const GridSettings& settings) {
    // Taken in rows before layOut() replaces m_pitch and m_settings.
    float rows = m_scroll / m_pitch;
    // The same page falls into another row. From 3 to 4 across, -15 rows become -11.25, and ceil
    // gives -11, the row that holds the old top page; rounding down would scroll past it.
    if (settings.across != m_settings.across)
        rows = std::ceil(rows * static_cast<float>(m_settings.across) / static_cast<float>(settings.across));
    layOut(surface, page, settings);
    scrollTo(rows * m_pitch);
}

void Grid::layOut(Extent surface, const PageSize& page, const GridSettings& settings) {
    m_settings = settings;
    m_surface = surface;
    __tag_rect& padding = m_settings.padding;
    const auto across = static_cast<float>(m_settings.across), down = static_cast<float>(m_settings.down);
    const auto gapX = static_cast<float>(m_settings.spacing.cx), gapY = static_cast<float>(m_settings.spacing.cy);
    const float width =
        surface.width - static_cast<float>(padding.left) - static_cast<float>(padding.right) - (across - 1) * gapX;
    const float height = surface.height - static_cast<float>(padding.top) - gapY / 2 - (down - 1) * gapY;
    // With the defaults, 1280 by 800 gives 1160 / 3 / 2 = 193.33 by 625 / 3 = 208.33. One pixel is
    // left even when padding and gaps use up the surface.
    m_cell = {std::max(width / across / 2, 1.f), std::max(height / down, 1.f)};

    const __tag_size inner = page.inner();
    const float ratio = static_cast<float>(std::max(inner.cx, 1)) / static_cast<float>(std::max(inner.cy, 1));
    // The side that is too long for the page's shape is cut: pages of 400 by 800 narrow 193.33 to
    // 104.17, square ones lower 208.33 to 193.33.
    if (m_cell.width > m_cell.height * ratio) {
        m_cell.width = std::max(m_cell.height * ratio, 1.f);
        const float margin = (surface.width - (across - 1) * gapX - 2 * across * std::floor(m_cell.width)) / 2;
        padding.left = padding.right = padding.bottom = toI32(margin);
    } else {
        m_cell.height = std::max(m_cell.width / ratio, 1.f);
    }
    m_pitch = m_cell.height + gapY;
    // Lowered cells may let in more rows than were asked for, but never fewer. A surface of 450 by
    // 800 has square cells of 55 and a pitch of 85, and 715 / 85 gives 8 rows.
    const float room = surface.height - static_cast<float>(padding.top) + gapY / 2;
    m_settings.down = std::max(m_settings.down, toI32(room / m_pitch));

    const float scale = m_cell.width / static_cast<float>(std::max(inner.cx, 1));
    m_coverDistance = {scale * static_cast<float>(page.coverDistance.cx),
                       scale * static_cast<float>(page.coverDistance.cy)};
}

void Grid::pagesChanged(int32_t page, int32_t more) {
    const int32_t next = m_book.butterfly ? (page | 1) + 1 : page + 1;
    // The finger must not go on with the page that takes its place.
    if (more < 0 && isUnderFinger(page)) begin(kIdle);
    // With page 3 removed, a pressed 7 becomes 6, while a pressed 3 keeps its number. The -1 for
    // no page stays, as next is at least 1.
    for (int32_t* each : {&m_pressed, &m_target})
        if (*each >= next) *each += more;
    // Fewer pages leave less to scroll, so the old value is clamped again.
    scrollTo(m_scroll);
}

void Grid::leave(int32_t position) {
    m_position = position;
    const int32_t firstRow = toI32(std::ceil(-m_scroll / m_pitch)), row = rowOf(position);
    // The last one on the screen may be cut off.
    if (row >= firstRow && row < firstRow + std::max(m_settings.down - 1, 2)) return begin(kLeaving);
    m_scrollStart = m_scroll;
    // Brings the row to where firstRow is now; step() goes on to kLeaving when the fling is over.
    m_scrollDistance = static_cast<float>(firstRow - row) * m_pitch;
    m_leavesAfterFling = true;
    begin(kFlinging);
}

void Grid::begin(Activity activity) {
    m_activity = activity;
    // The next advance() takes its own time as the start, so gestures need no clock.
    m_hasStarted = false;
}

// True at the end. An animation starts with its first step.
bool Grid::advance(uint32_t now, uint32_t duration, float& progress) {
    if (!m_hasStarted) m_start = now;
    m_hasStarted = true;
    // Unsigned, so it holds when the clock wraps: 0x10 - 0xFFFFFFF0 is 32.
    const uint32_t elapsed = now - m_start;
    progress = elapsed >= duration
                   ? 1
                   : getInterpolation(static_cast<float>(elapsed) / static_cast<float>(duration), kSmoothCurve);
    return elapsed >= duration;
}

Grid::Outcome Grid::step(uint32_t now) {
    float progress = 0;
    switch (m_activity) {
        case kFlinging: {
            const bool isOver = advance(now, m_flingTime, progress);
            scrollTo(m_scrollStart + progress * m_scrollDistance);
            if (isOver) begin(std::exchange(m_leavesAfterFling, false) ? kLeaving : kIdle);
            return kNothing;
        }
        case kDragScrolling: {
            const bool isOver = advance(now, kMillisecondsForRow, progress);
            scrollTo(m_scrollStart + progress * m_scrollDistance);
            if (isOver) begin(m_dragEnded ? kIdle : kDragging);
            return kNothing;
        }
        case kReordering:
            // Further steps return kMovePage again, with the pages kept at their new places, until
            // moved() ends it.
            return advance(now, kSlideMilliseconds, m_slid) ? kMovePage : kNothing;
        case kEntering: {
            const bool isOver = advance(now, kSlideMilliseconds, m_closed);
            if (isOver) begin(kIdle);
            return isOver ? kEntered : kNothing;
        }
        case kLeaving: {
            const bool isOver = advance(now, kSlideMilliseconds, progress);
            m_closed = 1 - progress;
            return isOver ? kLeft : kNothing;
        }
        case kIdle:
        case kDragging:
        case kScrolling:
            break;
    }
    return kNothing;
}

// --- Cells

int32_t Grid::rowOf(int32_t page) const {
    // The front cover of an ordinary book lies on the right, as if a page stood before it.
    const int64_t cell = int64_t{page} + !m_book.butterfly;
    // Page 7 with 3 across is cell 8, and 8 / 6 is row 1. In 64 bits neither the added cell nor
    // the doubled width overflows.
    return static_cast<int32_t>(cell / (int64_t{2} * m_settings.across));
}

Grid::Point Grid::cellOf(int32_t page) const {
    const int64_t inRow = (int64_t{page} + !m_book.butterfly) % (int64_t{2} * m_settings.across);
    const float gaps = static_cast<float>(inRow / 2) * static_cast<float>(m_settings.spacing.cx);
    return {static_cast<float>(m_settings.padding.left) + gaps + static_cast<float>(inRow) * m_cell.width,
            static_cast<float>(m_settings.padding.top) + static_cast<float>(rowOf(page)) * m_pitch + m_scroll};
}

bool Grid::isUnderFinger(int32_t page) const {
    const bool isHeld = m_activity == kDragging || m_activity == kReordering || m_activity == kDragScrolling;
    if (!isHeld || m_pressed < 0) return false;
    return page == m_pressed || (m_book.butterfly && page == partnerOf(m_pressed));
}

bool Grid::isSliding(int32_t page) const {
    if (m_activity != kReordering || isUnderFinger(page)) return false;
    const int32_t unit = m_book.butterfly ? 2 : 1;
    const int32_t from = m_pressed / unit, to = m_target / unit, place = page / unit;
    // The pages from the old place to the new one, with the target. If 7 goes to 3, pages 3 to 6
    // slide; if 3 goes to 7, pages 4 to 7.
    return from < to ? place > from && place <= to : place >= to && place < from;
}

Grid::Point Grid::placeOf(int32_t page) const {
    if (isUnderFinger(page)) return draggedPlace(page);
    const Point cell = cellOf(page);
    if (!isSliding(page)) return cell;
    // They fill the place that the dragged page left, so they go against its direction, by a whole
    // spread in a butterfly book. The next cell may be in another row; the way there is a straight
    // line.
    const int32_t step = (m_book.butterfly ? 2 : 1) * (m_pressed < m_target ? -1 : 1);
    const Point next = cellOf(page + step);
    return {cell.x + m_slid * (next.x - cell.x), cell.y + m_slid * (next.y - cell.y)};
}

// The finger holds the middle of the pressed page, and beside it the other page of a spread that moves as a whole.
Grid::Point Grid::draggedPlace(int32_t page) const {
    const auto aside = static_cast<float>(page - m_pressed);
    return {m_finger.x + (aside - 0.5f) * m_cell.width, m_finger.y - m_cell.height / 2};
}

bool Grid::isAlone(int32_t page) const {
    const Spread spread = spreadAt(m_book, m_book.positionOf(page));
    return spread.left.kind == Place::kNothing || spread.right.kind == Place::kNothing;
}

Grid::Rect Grid::rectOf(int32_t page) const {
    const Point place = placeOf(page);
    if (!isOuterCover(page)) return {place.x, place.y, m_cell.width, m_cell.height};
    const auto [x, y] = m_coverDistance;
    return {place.x - (isLeft(page) ? x : 0), place.y - y, m_cell.width + x, m_cell.height + 2 * y};
}

bool Grid::isVisible(int32_t page) const {
    const float top = placeOf(page).y;
    return top + m_cell.height >= 0 && top <= m_surface.height;
}

int32_t Grid::pageAt(float x, float y) const {
    for (int32_t page = 0; page < m_book.pages; ++page) {
        const Rect seen = rectOf(page);
        if (x > seen.x && x < seen.x + seen.width && y > seen.y && y < seen.y + seen.height) return page;
    }
    return -1;
}

void Grid::visiblePages(int32_t& first, int32_t& last) const {
    const auto top = static_cast<float>(m_settings.padding.top);
    const float bottom =
        top + static_cast<float>(m_settings.down) * m_pitch - static_cast<float>(m_settings.spacing.cy);
    first = 0;
    while (first < m_book.pages && cellOf(first).y + m_cell.height < top) ++first;
    last = first;
    while (last < m_book.pages && cellOf(last).y < bottom) ++last;
}

// --- Scrolling

float Grid::lowestScroll() const {
    // 24 pages fill rows 0 to 4, so 3 on the screen leave 2 hidden. An empty book counts as one
    // row, and a short one cannot scroll.
    const int32_t hiddenRows = rowOf(std::max(m_book.pages - 1, 0)) + 1 - m_settings.down;
    return -static_cast<float>(std::max(hiddenRows, 0)) * m_pitch;
}

void Grid::scrollTo(float scroll) { m_scroll = std::clamp(scroll, lowestScroll(), 0.f); }

void Grid::scrollBy(float distance) {
    // std::clamp passes a NaN on, which would then stay in m_scroll.
    if ((m_activity != kIdle && m_activity != kScrolling) || std::isnan(distance)) return;
    if (m_activity == kIdle) {
        begin(kScrolling);
        m_scrollStart = m_scroll;
    }
    m_scrollsDown = distance > 0;
    scrollTo(m_scroll + distance);
}

void Grid::fling(float speed) {
    if (m_activity != kScrolling) return;
    const float direction = m_scrollsDown ? 1 : -1;
    const int32_t rows = std::max(toI32(direction * speed / kSpeedOfRow), 1);
    // What is left of the row that the finger has begun.
    const float begun = (m_scroll - m_scrollStart) * direction / m_pitch;
    // Dragged by -250 at a pitch of 223.33, 1.12 rows are begun and 0.88 are left, so it ends two
    // rows on. Exactly on a row, a full one is left.
    const float left = std::floor(begun) + 1 - begun;
    m_scrollStart = m_scroll;
    m_scrollDistance = direction * m_pitch * (static_cast<float>(rows - 1) + left);
    m_flingTime =
        static_cast<uint32_t>(std::clamp((static_cast<float>(rows - 1) + left) * kMillisecondsForRow, 0.f, 1e6f));
    m_leavesAfterFling = false;
    begin(kFlinging);
}

// --- Dragging

bool Grid::isMovable(int32_t page) const { return !m_book.isCover(page); }

bool Grid::startDrag(float x, float y) {
    if (m_activity != kIdle) return false;
    m_dragEnded = false;
    const int32_t page = pageAt(x, y);
    if (page < 0) return false;
    // Set even if the drag is refused, so a touched cover becomes the pressed page too.
    m_pressed = page;
    if (!isMovable(page)) return false;
    m_finger = {x, y};
    m_movesAtEdge = 0;
    begin(kDragging);
    return true;
}

void Grid::drag(float x, float y) {
    if (m_activity != kDragging && m_activity != kReordering) return;
    const Point before = std::exchange(m_finger, {x, y});
    // While pages slide, the finger is followed but the target stays, as step() and moved() still
    // need it.
    if (m_activity != kDragging || scrollsAtEdge(before)) return;
    m_target = pageUnderDragged();
    if (m_target >= 0) {
        m_slid = 0;
        begin(kReordering);
    }
}

// A page that is pushed against an edge for more than three moves takes the grid along by a row.
bool Grid::scrollsAtEdge(Point before) {
    const float top = draggedPlace(m_pressed).y;
    const bool isAtTop = top <= 0 && m_scroll < 0;
    const bool isAtBottom = top + m_cell.height >= m_surface.height && m_scroll > lowestScroll();
    if (!isAtTop && !isAtBottom) {
        m_movesAtEdge = 0;
        return false;
    }
    // The first move counts whichever way it goes, later ones when they press on towards the edge.
    // Others neither count nor reset.
    if (m_movesAtEdge == 0 || (isAtTop ? m_finger.y < before.y : m_finger.y > before.y)) ++m_movesAtEdge;
    if (m_movesAtEdge <= 3) return false;
    m_movesAtEdge = 0;
    m_scrollStart = m_scroll;
    m_scrollDistance = isAtTop ? m_pitch : -m_pitch;
    begin(kDragScrolling);
    return true;
}

// The movable page, or spread, of which the dragged one covers more than half.
int32_t Grid::pageUnderDragged() const {
    constexpr float kEnough = 0.53f;
    const int32_t unit = m_book.butterfly ? 2 : 1;
    const float width = m_cell.width * static_cast<float>(unit);
    const Point dragged = draggedPlace(m_pressed / unit * unit);
    for (int32_t page = 0; page < m_book.pages; page += unit) {
        if (!isMovable(page) || page / unit == m_pressed / unit) continue;
        const Point place = cellOf(page);
        const float across = width - std::abs(place.x - dragged.x),
                    down = m_cell.height - std::abs(place.y - dragged.y);
        // Both are checked, as two negative lengths would give a positive area. Cells lie apart,
        // so at most one can be covered by more than half, and the first match is the one.
        if (across > 0 && down > 0 && across * down >= kEnough * width * m_cell.height) return page;
    }
    return -1;
}

bool Grid::endDrag() {
    // Set before the check, so that a running slide or scroll ends in kIdle.
    m_dragEnded = true;
    if (m_activity != kDragging) return false;
    begin(kIdle);
    return true;
}

void Grid::moved(bool done) {
    if (m_activity != kReordering) return;
    // The pressed side of a spread is kept: 5 with the target 10 becomes 10 + 1 = 11.
    if (done) m_pressed = m_book.butterfly ? m_target / 2 * 2 + m_pressed % 2 : m_target;
    m_target = -1;
    begin(m_dragEnded ? kIdle : kDragging);
}
