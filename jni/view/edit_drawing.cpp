#include "jni/view/edit_drawing.h"

#include <cmath>
#include <numbers>

#include "platform/rect.h"

namespace {

class EditDrawing {
public:
    EditDrawing(Painter& painter, const EditPage& page, Extent surface, float top)
        : m_painter(painter),
          m_page(page),
          m_surface(surface),
          m_top(top),
          m_depth(page.isCover ? kCoverDepth : kPageDepth) {}

    void draw(EditObject& object) const {
        if (object.dropShadow) drawPart(*object.dropShadow, object.opacity);
        if (object.held && object.layer && !object.layer->mask)
            drawWithoutFrame(object);
        else
            drawInFrame(object);
        if (object.innerShadow) drawPart(*object.innerShadow, object.opacity);
    }

private:
    // From the page's display pixels.
    Spot spotAt(double x, double y) const {
        const float right = static_cast<float>(x - m_page.spine), down = static_cast<float>(y - m_page.shown.top);
        return {right * unitsAt(m_depth), (m_surface.height / 2 - m_top - down) * unitsAt(m_depth), m_depth};
    }

    static Painter::EditedPart partOf(EditPart& part) {
        Painter::EditedPart drawn;
        drawn.texture = part.picture.name();
        if (part.mask) drawn.mask = part.mask.name();
        drawn.opacity = part.opacity;
        return drawn;
    }
    void drawPart(EditPart& part, float opacity) const {
        Painter::EditedPart drawn = partOf(part);
        drawn.opacity *= opacity;
        drawAt(part.rect, drawn);
    }
    void drawAt(const __tag_rect& rect, const Painter::EditedPart& part) const {
        drawAround((rect.left + rect.right) / 2.0, (rect.top + rect.bottom) / 2.0, widthOf(rect), heightOf(rect), part);
    }
    void drawAround(double x, double y, double width, double height, const Painter::EditedPart& part) const {
        const double units{unitsAt(m_depth)};
        m_painter.drawEdit(quadOf(static_cast<float>(width * units), static_cast<float>(height * units)), part,
                           spotAt(x, y));
    }

    void drawInFrame(EditObject& object) const {
        Painter::EditedPart layer = object.layer ? partOf(*object.layer) : Painter::EditedPart();
        if (object.held && object.layer) {
            layer.texture = object.held->picture.name();
            layer.onTexture = onPhoto(*object.held, object.layer->rect);
        }
        if (object.padding && object.layer && object.padding->rect == object.layer->rect) {
            // In one go, or what lies below would shine through their common edge.
            layer.layer = std::exchange(layer.texture, object.padding->picture.name());
            layer.wholeOpacity = object.opacity;
            return drawAt(object.layer->rect, layer);
        }
        if (object.padding) drawPart(*object.padding, object.opacity);
        layer.opacity *= object.opacity;
        if (object.layer) drawAt(object.layer->rect, layer);
    }
    // A photo under a finger takes its edges along.
    void drawWithoutFrame(EditObject& object) const {
        HeldPhoto& photo = *object.held;
        Painter::EditedPart part;
        part.texture = photo.picture.name();
        part.onTexture = photo.mirrored ? textureVertexBack : textureVertexFront;
        part.opacity = object.layer->opacity * object.opacity;
        part.degrees = static_cast<float>(photo.degrees);
        drawAround(photo.x, photo.y, photo.width, photo.height, part);
    }

    // Which part of a photo lies in a frame. The frame stays where it is, so that its mask does.
    static QuadOnTexture onPhoto(const HeldPhoto& photo, const __tag_rect& frame) {
        const double angle = photo.degrees * std::numbers::pi / 180, cosine = std::cos(angle), sine = std::sin(angle);
        QuadOnTexture found = textureVertexFront;
        for (size_t corner = 0; corner < found.size(); corner += 2) {
            const double right = frame.left + found[corner] * widthOf(frame) - photo.x;
            const double down = frame.top + found[corner + 1] * heightOf(frame) - photo.y;
            const double x = (right * cosine - down * sine) / photo.width + 0.5;
            const double y = (right * sine + down * cosine) / photo.height + 0.5;
            found[corner] = static_cast<float>(photo.mirrored ? 1 - x : x);
            found[corner + 1] = static_cast<float>(y);
        }
        return found;
    }

    Painter& m_painter;
    const EditPage& m_page;
    Extent m_surface;
    float m_top;
    float m_depth;
};

}  // namespace

void drawEditedPage(Painter& painter, EditPage& page, Extent surface, float top, const __tag_rect& clip) {
    const EditDrawing drawing(painter, page, surface, top);
    painter.beginParts(clip);
    for (EditObject& object : page.objects) drawing.draw(object);
    painter.endParts();
}
