/*
 * Draws a page from its objects, in the order of their list, between the painter's beginParts and
 * endParts. An object's drop shadow goes down first, then the object itself, then its inner
 * shadow. Places stay in the page's display pixels until they are turned into units at the page's
 * depth. For a held photo the texture corners are worked out anew each time, so it can follow a
 * finger without a new layer picture.
 */
#include "jni/view/edit_drawing.h"

#include "platform/rect.h"

using ProjectEngine::tagDPOINT;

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
        // A layer with a mask is drawn in its frame even while its photo is held, because the mask
        // must not move along.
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
        // Pixels count downwards and units upwards from the middle of the surface. With a height
        // of 800 and the page's top at 100, a point 300 down gives 400 - 100 - 300 = 0, the
        // middle.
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
        // Divided by 2.0 to keep half pixels: edges at 10 and 15 have their middle at 12.5.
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
            const __tag_rect& frame = object.layer->rect;
            // Corners run from 0 to 1 across the frame. With its left edge at 100 and a width of
            // 200, corner 1 is 300 on the page, and toPhoto tells which point of the photo lies
            // there.
            showPhoto(object, layer, [&](tagDPOINT corner) {
                return object.held->toPhoto(
                    {frame.left + corner.x * widthOf(frame), frame.top + corner.y * heightOf(frame)});
            });
        }
        if (object.padding && object.layer && object.padding->rect == object.layer->rect) {
            // In one go, or what lies below would shine through their common edge.
            layer.layer = std::exchange(layer.texture, object.padding->picture.name());
            // Applies to padding and layer as one, so the object's opacity is not multiplied into
            // the layer's here, as it is below.
            layer.wholeOpacity = object.opacity;
            return drawAt(object.layer->rect, layer);
        }
        if (object.padding) drawPart(*object.padding, object.opacity);
        layer.opacity *= object.opacity;
        if (object.layer) drawAt(object.layer->rect, layer);
    }
    // A photo under a finger takes its edges along.
    void drawWithoutFrame(EditObject& object) const {
        const PhotoPlace& photo = *object.held;
        Painter::EditedPart part;
        showPhoto(object, part, [&](tagDPOINT corner) {
            // The quad has the size of the whole photo, so its corners are the photo's own;
            // mirroring only swaps left and right.
            return tagDPOINT{photo.mirrored ? 1 - corner.x : corner.x, corner.y};
        });
        part.opacity = object.layer->opacity * object.opacity;
        part.degrees = static_cast<float>(photo.degrees);
        drawAround(photo.x, photo.y, photo.width, photo.height, part);
    }

    // `onPhoto` tells which point of a held photo is seen at each corner of the quad. A frame stays where it is, so
    // that its mask does.
    template <class OnPhoto>
    static void showPhoto(EditObject& object, Painter::EditedPart& part, OnPhoto onPhoto) {
        const __tag_rect& drawn = object.layer->rect;
        part.texture = object.whole ? object.whole.name() : object.layer->picture.name();
        for (size_t corner = 0; corner < part.onTexture.size(); corner += 2) {
            tagDPOINT point = onPhoto({textureVertexFront[corner], textureVertexFront[corner + 1]});
            if (!object.whole) {
                // The finger came first, so the part that was drawn has to do.
                const tagDPOINT onPage = object.place.toPage(point);
                // From the page to a fraction of the drawn part: with its left edge at 100 and a
                // width of 200, 150 becomes 0.25. Points outside the part fall below 0 or above 1.
                point = {(onPage.x - drawn.left) / widthOf(drawn), (onPage.y - drawn.top) / heightOf(drawn)};
            }
            part.onTexture[corner] = static_cast<float>(point.x);
            part.onTexture[corner + 1] = static_cast<float>(point.y);
        }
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
