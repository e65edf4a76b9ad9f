#include "jni/view/edit_drawing.h"

#include "platform/rect.h"

namespace {

class EditDrawing {
public:
    EditDrawing(Painter& painter, const EditPage& page, Extent surface, float top, const __tag_rect& clip)
        : m_painter(painter),
          m_page(page),
          m_surface(surface),
          m_top(top),
          m_clip(clip),
          m_depth(page.isCover ? kCoverDepth : kPageDepth) {}

    void draw(EditObject& object) const {
        if (object.dropShadow) drawPart(*object.dropShadow, object.opacity);
        if (object.held) {
            drawHeld(object);
        } else if (object.padding && object.layer && object.padding->rect == object.layer->rect) {
            // In one go, or what lies below would shine through their common edge.
            Painter::EditedPart part = partOf(*object.layer);
            part.layer = std::exchange(part.texture, object.padding->picture.name());
            part.opacity = object.layer->opacity;
            part.wholeOpacity = object.opacity;
            drawAt(object.layer->rect, part);
        } else {
            if (object.padding) drawPart(*object.padding, object.opacity);
            if (object.layer) drawPart(*object.layer, object.opacity);
        }
        if (object.innerShadow) drawPart(*object.innerShadow, object.opacity);
    }

private:
    // From the page's display pixels to the screen's.
    float screenX(double x) const { return m_surface.width / 2 + static_cast<float>(x - m_page.spine); }
    float screenY(double y) const { return m_top + static_cast<float>(y - m_page.shown.top); }
    Spot spotAt(double x, double y) const {
        const float units = unitsAt(m_depth);
        return {(screenX(x) - m_surface.width / 2) * units, (m_surface.height / 2 - screenY(y)) * units, m_depth};
    }

    static Painter::EditedPart partOf(EditPart& part) {
        Painter::EditedPart drawn;
        drawn.texture = part.picture.name();
        if (part.mask) drawn.mask = part.mask.name();
        return drawn;
    }
    void drawPart(EditPart& part, float opacity) const {
        Painter::EditedPart drawn = partOf(part);
        drawn.opacity = part.opacity * opacity;
        drawAt(part.rect, drawn);
    }
    void drawAt(const __tag_rect& rect, const Painter::EditedPart& part) const {
        const float units = unitsAt(m_depth);
        const Quad quad = quadOf(static_cast<float>(widthOf(rect)) * units, static_cast<float>(heightOf(rect)) * units);
        m_painter.drawEdit(quad, part, spotAt((rect.left + rect.right) / 2.0, (rect.top + rect.bottom) / 2.0));
    }

    // The whole photo, cut by its frame's box only.
    void drawHeld(EditObject& object) const {
        HeldPhoto& held = *object.held;
        if (object.padding) drawPart(*object.padding, object.opacity);
        const __tag_rect box = {toI32(screenX(object.bounds.left)), toI32(screenY(object.bounds.top)),
                                toI32(screenX(object.bounds.right)), toI32(screenY(object.bounds.bottom))};
        m_painter.clip(intersect(box, m_clip));
        Painter::EditedPart part;
        part.texture = held.picture.name();
        part.mirrored = held.mirrored;
        part.degrees = static_cast<float>(held.degrees);
        part.opacity = object.opacity * (object.layer ? object.layer->opacity : 1);
        const auto units = static_cast<double>(unitsAt(m_depth));
        m_painter.drawEdit(quadOf(static_cast<float>(held.width * units), static_cast<float>(held.height * units)),
                           part, spotAt(held.x, held.y));
        m_painter.clip(m_clip);
    }

    Painter& m_painter;
    const EditPage& m_page;
    Extent m_surface;
    float m_top;
    __tag_rect m_clip;
    float m_depth;
};

}  // namespace

void drawEditedPage(Painter& painter, EditPage& page, Extent surface, float top, const __tag_rect& clip) {
    const EditDrawing drawing(painter, page, surface, top, clip);
    painter.beginParts(clip);
    for (EditObject& object : page.objects) drawing.draw(object);
    painter.endParts();
}
