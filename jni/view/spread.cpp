/*
 * Steps through the positions at which a book opens, finds what lies on each half, and draws it.
 * drawSpread takes its two places from spreadAt and passes them to drawPlace. drawGutter belongs
 * after it, since the shadow only darkens what is there already.
 */
#include "jni/view/spread.h"

#include <algorithm>

int32_t Book::after(int32_t position) const { return std::min(position + 2, last()); }

// & ~1 rounds down to an even number: 9 leads to 8, and so does 10.
int32_t Book::before(int32_t position) const {
    // From the back cover of a book with an odd number of pages it is one step only.
    const int32_t previous = butterfly ? position - 2 : (position - 1) & ~1;
    return std::max(previous, first());
}

int32_t Book::positionOf(int32_t page) const {
    if (page <= 0 && page != -1) return first();
    // An empty lay-flat book has last() = -1, hence the max.
    if (page == -1 || page >= pages - 1) return std::max(last(), first());
    // In a lay-flat book pages 3 and 4 show at 3 and 5, otherwise both show at 4.
    return butterfly ? page | 1 : page + (page & 1);
}

int32_t Book::reported(int32_t position) const {
    if (!butterfly) return position;
    // first() is asked first: a lay-flat book of two pages has both ends at 1, and reports 0.
    return position == first() ? 0 : position == last() ? pages : position;
}

Spread spreadAt(const Book& book, int32_t position) {
    const auto pageAt = [&](int32_t page) {
        if (book.isCover(page)) return Place{Place::kWhite};
        return page >= 0 && page < book.pages ? Place{Place::kPage, page} : Place{};
    };
    if (!book.hasCover()) return {pageAt(position - 1), pageAt(position)};
    if (position <= 0) return {{}, {Place::kCover, 0}};
    if (position >= book.pages) return {{Place::kCover, book.pages - 1}, {}};
    return {pageAt(position - 1), pageAt(position)};
}

void drawPlace(const Canvas& canvas, const Place& place, HalfOfSpread half) {
    if (place.kind == Place::kNothing) return;
    const BookLayout& layout = canvas.layout;
    const auto side = static_cast<float>(half);
    // A kPage place draws two quads: a white cover, and the page nearer to the eye.
    if (canvas.book.hasCover()) {
        const GLuint texture = place.kind == Place::kCover ? canvas.textureOf(place) : canvas.painter.white();
        canvas.painter.draw(layout.coverQuad, texture, {side * layout.cover.width / 2, layout.coverY, kCoverDepth});
    }
    if (place.kind == Place::kPage)
        canvas.painter.draw(layout.pageQuad, canvas.textureOf(place),
                            {side * layout.page.width / 2, layout.pageY, kPageDepth});
}

void drawSpread(const Canvas& canvas, int32_t position) {
    const Spread spread = spreadAt(canvas.book, position);
    drawPlace(canvas, spread.left, kLeftHalf);
    drawPlace(canvas, spread.right, kRightHalf);
}

void drawGutter(const Canvas& canvas, int32_t position) {
    if (!canvas.book.butterfly && position > 0 && position < canvas.book.pages)
        canvas.painter.drawShadow(canvas.layout.shadowQuad, {0, canvas.layout.pageY, kTurningDepth});
}
