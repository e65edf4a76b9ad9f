// Where the editor of a text stands on the display.

#include "Kv4Prj/helpers/helpers.h"

using namespace ProjectEngine;

void _CalcTextEditingDspRect(IObject* object, __tag_rect& rect) {
    Matrix map;
    CPETransInfoHelper::CalPeObjTransMapInDspPage(object, !PH::GetMask(object), false, map);
    tagTransInfo upright = partsOf(map);
    // Without the turn, the bounds are those of the upright box and not the larger ones around a
    // tilted one.
    upright.rot = 0;
    CalcRectBounds(&rect, matrixOf(upright));
}

namespace {

// The text's box; in a direction without a bound, its letters.
__tag_rect uprightBox(IObject* object, int32_t width, int32_t height) {
    tagTransInfo upright;
    object->GetRTTransInfo(&upright, true);
    upright.rot = 0;
    __tag_rect box = truncated(boundsOf(scaling(width, height) * matrixOf(upright)));
    if (width != 0 && width != kUnboundedText && height != 0 && height != kUnboundedText) return box;

    const tagTransInfo placement = placementOf(object);
    __tag_rect letters{};
    // The object itself is set upright for the measurement and then turned back, so nothing may
    // return between these two calls.
    place(object, {}, tagTransInfo::kRot);
    _CalcTextEditingDspRect(object, letters);
    place(object, placement, tagTransInfo::kRot);
    // Only the unbounded direction is replaced: with width 0 and a fixed height, left and right
    // come from the letters, top and bottom from the box.
    if (width == 0 || width >= kUnboundedText) box = {letters.left, box.top, letters.right, box.bottom};
    if (height == 0 || height >= kUnboundedText) box = {box.left, letters.top, box.right, letters.bottom};
    return box;
}

}  // namespace

void CPETransInfoHelper::GetTextEditingRectNoRotate(IObject* object, __tag_rect& rect, bool bounded) {
    constexpr int32_t kBorder = 5;
    if (!object) return;
    if (IText* text = PH::GetText(object); bounded && text && text->BBoundsText()) {
        rect = uprightBox(object, text->GetWrapWidth(), text->GetLimitHeight());
        Zel_InflateRect(&rect, kBorder, 2);
    } else {
        _CalcTextEditingDspRect(object, rect);
        Zel_InflateRect(&rect, kBorder, kBorder);
    }
    // Adds to the border set above: a text with bounds gets 5 + 5 across and 2 + 5 down, other
    // bounded calls 10 both ways, unbounded ones 5.
    if (bounded) Zel_InflateRect(&rect, kBorder, kBorder);
}
