// Edit mode: how it begins and ends, and what fingers do in it. The provider's part of all this waits for the project
// lock, so it is never called under the view's.

#include "jni/project_lock.h"
#include "jni/view/edit_drawing.h"
#include "jni/view/state.h"

struct CGLEngine::Touch {
    int32_t page = -1, x = 0, y = 0;
};

namespace {

struct EditedSide {
    int32_t page;
    EditSide side;
};

// The page that stands for each side, or -1. A lay-flat spread is one sheet. Every frame asks, so nothing is allocated.
std::array<EditedSide, 2> sidesAt(const Book& book, int32_t position) {
    const Spread spread = spreadAt(book, position);
    return {{{spread.left.page, kLeftSide}, {book.butterfly ? -1 : spread.right.page, kRightSide}}};
}

}  // namespace

// --- Beginning and end

void CGLEngine::EntryEdit() {
    {
        const std::lock_guard guard(m_state->lock);
        if (m_state->mode != kPageView) return;
        m_state->edit.enter();
    }
    prepareObjects();
}

void CGLEngine::prepareObjects() {
    State& s = *m_state;
    if (!s.answers.needsObjects) return;
    // Whoever enters edit mode meets a frame here. The second of them finds the work done: if it were done again, a
    // text that was clicked in between would have no object for a moment, and lose its new words.
    const ProjectGuard project;
    if (!s.answers.needsObjects) return;
    std::array<EditedSide, 2> sides;
    int32_t position = 0;
    {
        const std::lock_guard guard(s.lock);
        position = s.position;
        sides = sidesAt(s.book, position);
    }
    // The old objects may be on the screen, and stay there until the new ones are drawn.
    for (const EditedSide& each : sides) {
        if (each.page >= 0)
            s.provider.PrepareEditPageData(each.page, each.side);
        else
            s.provider.ClearEditPageData(each.side);
    }
    const std::lock_guard guard(s.lock);
    if (s.position == position) s.edit.objectsAreThere();
}

void CGLEngine::EditInvalidatePage() {
    std::vector<int32_t> changed;
    {
        const std::lock_guard guard(m_state->lock);
        changed = m_state->edit.takeChanged();
        m_state->awaitsPages = m_state->edit.isAwaiting();
    }
    for (const int32_t page : changed) m_state->provider.InvalidatePage(page);
}

// The application waits for the event at its end, also when it had not entered.
void CGLEngine::ExitEdit() {
    EventsToSend events(m_state->listener);
    events.add(kEventRedraw);
    {
        const std::lock_guard guard(m_state->lock);
        m_state->edit.leave();
    }
    EditInvalidatePage();
}

bool CGLEngine::IsEditState() { return m_state->answers.isEdited; }

void CGLEngine::drawEditedPages() {
    State& s = *m_state;
    for (const EditedSide& each : sidesAt(s.book, s.position)) {
        if (each.page < 0 || !s.edit.isLive(each.page)) continue;
        const Spread spread = spreadAt(s.book, s.position);
        __tag_rect clip =
            each.side == kLeftSide ? s.rectOf(spread.left, kLeftHalf) : s.rectOf(spread.right, kRightHalf);
        if (s.book.butterfly) clip.right = s.rectOf(spread.right, kRightHalf).right;
        s.provider.DrawEditPage(each.side, [&](EditPage& page) {
            drawEditedPage(s.painter, page, s.surface, static_cast<float>(clip.top), clip);
        });
    }
}

// --- Gestures

bool CGLEngine::touch(float x, float y, Touch& touched) { return touch(x, y, touched, x, y, touched); }

bool CGLEngine::touch(float x1, float y1, Touch& first, float x2, float y2, Touch& second) {
    prepareObjects();  // fingers may be faster than the next frame
    // Both wait for one frame together.
    const std::lock_guard guard(m_state->lock);
    return findPage(x1, y1, first) && findPage(x2, y2, second);
}

// False beside the pages, and while they cannot be changed.
bool CGLEngine::findPage(float x, float y, Touch& touched) const {
    const State& s = *m_state;
    if (!s.edit.isOn() || s.edit.needsObjects() || s.mode != kPageView || s.isTurning()) return false;
    const Spread spread = spreadAt(s.book, s.position);
    for (const auto& [place, half] : {std::pair(spread.left, kLeftHalf), {spread.right, kRightHalf}}) {
        const __tag_rect rect = s.rectOf(place, half);
        if (place.page < 0 || !(x >= static_cast<float>(rect.left) && x < static_cast<float>(rect.right) &&
                                y >= static_cast<float>(rect.top) && y < static_cast<float>(rect.bottom)))
            continue;
        touched = {place.page, toI32(x) - rect.left, toI32(y) - rect.top};
        return true;
    }
    return false;
}

void CGLEngine::markChanged(int32_t page) {
    State& s = *m_state;
    EventsToSend events(s.listener);
    events.add(kEventRedraw);
    if (page < 0) return;
    bool isInSight = false;
    {
        const std::lock_guard guard(s.lock);
        isInSight = s.mode == kPageView && s.book.positionOf(page) == s.position;
        if (isInSight) s.edit.change(s.book, page);
    }
    // The book has moved on meanwhile, or the grid is open, so nobody waits for this page.
    if (!isInSight) return s.provider.InvalidatePage(page);
    // Whoever left edit mode meanwhile did not know of it.
    if (!IsEditState()) EditInvalidatePage();
}

int32_t CGLEngine::clickText(float x, float y) {
    if (Touch at; touch(x, y, at)) m_state->provider.OnClick(at.x, at.y, at.page);
    return 0;
}

int32_t CGLEngine::SetText(const char16_t* text) {
    markChanged(m_state->provider.SetText(text));
    // The application may have left edit mode while it asked for the text.
    EditInvalidatePage();
    return 0;
}

int32_t CGLEngine::OnDragDrop(const char16_t* path, int32_t x, int32_t y) {
    if (IsAnimation()) return 1;
    Touch at;
    if (!touch(static_cast<float>(x), static_cast<float>(y), at)) return -1;
    markChanged(m_state->provider.OnDragDrop(path, at.x, at.y, at.page) ? at.page : -1);
    return 0;
}

int32_t CGLEngine::dragPhoto(int32_t action, float x1, float y1, float x2, float y2, float dx, float dy) {
    const bool isEnd = (action & kGesturePhases) == kGestureEnd;
    Touch from, to;
    if (!touch(x1, y1, from, x2, y2, to) && !isEnd) return 0;
    const bool moves = m_state->provider.OnScroll(action, from.page, from.x, from.y, to.page, to.x, to.y, dx, dy);
    markChanged(moves ? from.page : -1);
    return 1;
}

int32_t CGLEngine::OnMultiTouchBegin(int32_t x1, int32_t y1, int32_t x2, int32_t y2) {
    Touch a, b;
    if (!touch(static_cast<float>(x1), static_cast<float>(y1), a, static_cast<float>(x2), static_cast<float>(y2), b))
        return 0;
    markChanged(m_state->provider.OnMultiTouchBegin(a.page, a.x, a.y, b.page, b.x, b.y) ? a.page : -1);
    return 0;
}

int32_t CGLEngine::OnMultiTouchMove(int32_t x1, int32_t y1, int32_t x2, int32_t y2, float scale, double angle) {
    Touch a, b;
    if (!touch(static_cast<float>(x1), static_cast<float>(y1), a, static_cast<float>(x2), static_cast<float>(y2), b))
        return 0;
    // Again, since a seek may have had the page drawn in the meantime.
    markChanged(m_state->provider.OnMultiTouchMove(a.page, a.x, a.y, b.page, b.x, b.y, scale, angle) ? a.page : -1);
    return 0;
}

// Wherever the fingers are now.
void CGLEngine::OnMultiTouchEnd(int32_t, int32_t, int32_t, int32_t, float, double) {
    m_state->provider.OnMultiTouchEnd();
    markChanged(-1);
}
