/*
 * Draws the visible pages of a grid as textured quads, with a highlight frame at the pressed page
 * and shadows in the gutters. Positions come from the grid in surface pixels and are turned into
 * units at a fixed depth around the middle of the screen. While the grid is entered or left, pages
 * are blended between the open book and their cells; otherwise they are drawn where the grid
 * places them, at a depth that depends on whether they rest, slide or are pressed. Nothing is kept
 * from one frame to the next.
 */
#include "jni/view/grid_drawing.h"

namespace {

// From back to front: frame, resting cells, sliding pages, pressed or held pages, gutter shadow.
// They differ by 0.4 at most, so sizes worked out at kCellDepth nearly fit the others.
constexpr float kCellDepth = -600, kSlidingDepth = -599.9f, kFrontDepth = -599.8f, kGutterDepth = -599.7f,
                kFrameDepth = -600.1f;

class GridDrawing {
public:
    GridDrawing(const Canvas& canvas, Extent surface, const Grid& grid)
        : m_canvas(canvas), m_surface(surface), m_grid(grid) {
        constexpr float kGutterWidth = 50;
        m_size = {grid.cell().width * unitsAt(kCellDepth), grid.cell().height * unitsAt(kCellDepth)};
        m_gutter = quadOf(kGutterWidth, m_size.height);
    }

    void draw() const {
        const bool isMoving = m_grid.activity() == Grid::kEntering || m_grid.activity() == Grid::kLeaving;
        for (int32_t page = 0; page < m_canvas.book.pages; ++page) {
            // This asks for the place of a page, not its cell, so a dragged page is drawn wherever
            // the finger has taken it.
            if (!m_grid.isVisible(page)) continue;
            if (isMoving)
                drawOnItsWay(page);
            else
                drawPage(page);
        }
    }

private:
    // A point of the screen at a depth.
    Spot spotAt(float x, float y, float depth) const {
        // Pixels count from the top left corner, units from the middle with y upwards: on 1280 by
        // 800 the corner (0, 0) becomes (-640, 400) times the scale.
        return {(x - m_surface.width / 2) * unitsAt(depth), (m_surface.height / 2 - y) * unitsAt(depth), depth};
    }
    Extent sizeOf(int32_t page) const {
        const Grid::Rect rect = m_grid.rectOf(page);
        return {rect.width * unitsAt(kCellDepth), rect.height * unitsAt(kCellDepth)};
    }
    Spot middleOf(int32_t page, float depth) const {
        const Grid::Rect rect = m_grid.rectOf(page);
        // Worked out at kCellDepth whatever the depth asked for, so a page keeps its x and y when
        // it comes to the front.
        const Spot spot = spotAt(rect.x, rect.y, kCellDepth);
        const Extent size = sizeOf(page);
        return {spot.x + size.width / 2, spot.y - size.height / 2, depth};
    }
    // Between the two pages of the right one's spread.
    Spot gutterOf(int32_t rightPage, float depth) const {
        const Grid::Point place = m_grid.placeOf(rightPage);
        Spot spot = spotAt(place.x, place.y + m_grid.cell().height / 2, kGutterDepth);
        spot.z = depth;
        return spot;
    }
    GLuint thumbnail(int32_t page) const { return m_canvas.textures.of(page, m_canvas.painter.white()); }
    void drawThumbnail(int32_t page, float depth) const {
        const Extent size = sizeOf(page);
        m_canvas.painter.draw(quadOf(size.width, size.height), thumbnail(page), middleOf(page, depth));
    }
    void drawFrame(const Extent& framed, const Spot& spot) const {
        // Added to the whole width and height, so 40 show on each side.
        constexpr float kFrame = 80;
        m_canvas.painter.draw(quadOf(framed.width + kFrame, framed.height + kFrame), m_canvas.painter.highlight(),
                              spot);
    }
    Extent spreadSize() const { return {2 * m_size.width, m_size.height}; }

    // The two pages of the open spread shrink into their cells; the others grow out of the screen's middle.
    void drawOnItsWay(int32_t page) const {
        const BookLayout& layout = m_canvas.layout;
        const float closed = m_grid.closed();
        // The position is the number of the right page. At 0 there is no left one, and at the page
        // count no right one.
        const bool isLeft = page == m_grid.position() - 1, isRight = page == m_grid.position();
        const Extent size = sizeOf(page);
        const Quad quad = quadOf(size.width, size.height);
        if (!isLeft && !isRight)
            return m_canvas.painter.draw(quad, thumbnail(page), middleOf(page, kCellDepth), closed, closed,
                                         Painter::kFromCentre);
        // The open value at closed 0 and the cell's at 1: from 400 to 100, a quarter of the way is
        // 325.
        const auto between = [&](float open, float cell) { return open + closed * (cell - open); };
        const Extent opened = m_grid.isOuterCover(page) ? layout.cover : layout.page;
        const float scaleX = between(opened.width / size.width, 1);
        const float scaleY = between(opened.height / size.height, 1);
        const Spot cell = middleOf(page, kFrontDepth);
        // Half a page from the middle, so that the inner edges of the open pages meet at x = 0.
        const float openX = opened.width / 2 * (isLeft ? -1.f : 1.f);
        m_canvas.painter.draw(quad, thumbnail(page),
                              {between(openX, cell.x), between(layout.pageY, cell.y), kFrontDepth}, scaleX, scaleY);
        if (isRight && page != 0 && !m_canvas.book.butterfly)
            m_canvas.painter.drawShadow(
                m_gutter, {between(0, cell.x - m_size.width / 2), between(layout.pageY, cell.y), kGutterDepth}, scaleX,
                scaleY);
    }

    void drawPage(int32_t page) const {
        const int32_t pressed = m_grid.pressed(), last = m_canvas.book.pages - 1;
        // The grid may have been opened behind the last page, at 164 of 164 pages; then the last
        // one is highlighted.
        const bool isPressed = page == pressed || (page == last && pressed > last);
        if (m_grid.isUnderFinger(page)) {
            if (m_canvas.book.butterfly) {
                // Both pages of the spread are under the finger, and this one draws the frame for
                // the two.
                if (isPressed) drawFrame(spreadSize(), middleOfSpread(page, kFrontDepth));
            } else {
                drawFrame(m_size, middleOf(page, kFrontDepth));
            }
            return drawThumbnail(page, kFrontDepth);
        }
        if (!isPressed) {
            drawThumbnail(page, restingDepth(page));
        } else {
            if (m_grid.isAlone(page))
                drawFrame(sizeOf(page), middleOf(page, kFrameDepth));
            else
                drawFrame(spreadSize(), middleOfSpread(page, kFrameDepth));
            drawThumbnail(page, kFrontDepth);
        }
        const bool isRightPage = !m_canvas.book.butterfly && !m_grid.isLeft(page) && !m_grid.isAlone(page);
        // A sliding page has left its neighbour, so no gutter lies between them. If either page of
        // the spread is pressed, the shadow comes forward with it.
        if (isRightPage && !m_grid.isSliding(page))
            m_canvas.painter.drawShadow(m_gutter,
                                        gutterOf(page, isPressed || page - 1 == pressed ? kGutterDepth : kCellDepth));
    }

    float restingDepth(int32_t page) const {
        if (m_grid.isSliding(page)) return kSlidingDepth;
        // The shift pairs pages as they lie: 7 and 8 both give 4, while in a butterfly book 6 and
        // 7 both give 3.
        const int32_t pressed = m_grid.pressed(), shift = m_canvas.book.butterfly ? 0 : 1;
        // At another depth its edge would lie elsewhere, and the highlight shine through between the two.
        const bool isBesidePressed = (page + shift) / 2 == (pressed + shift) / 2 && !m_grid.isUnderFinger(pressed);
        return isBesidePressed ? kFrontDepth : kCellDepth;
    }

    Spot middleOfSpread(int32_t page, float depth) const {
        Spot spot = middleOf(page, depth);
        // From the middle of a page to the edge it shares with the other one.
        spot.x += m_size.width / 2 * (m_grid.isLeft(page) ? 1.f : -1.f);
        return spot;
    }

    const Canvas& m_canvas;
    Extent m_surface;
    const Grid& m_grid;
    Extent m_size{};  // of a cell
    Quad m_gutter{};
};

}  // namespace

void drawGrid(const Canvas& canvas, Extent surface, const Grid& grid) { GridDrawing(canvas, surface, grid).draw(); }
