// What keeps dragged objects and photos within reach, and drops objects on a page.

#include <algorithm>
#include <cmath>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

using namespace ProjectEngine;
using Helper = CPETransInfoHelper;

namespace {

// In its object's units.
tagDSIZE layerExtent(IObject* object) { return sizeOf(boundsOf(matrixOf(placementOf(PH::GetLayer(object))))); }

// One-size units for one unit of the display.
std::optional<tagDSIZE> displayScale(IPage* page, const tagDRECT& display) {
    tagDSIZE whole{};
    const tagDSIZE size = sizeOf(display);
    // An empty display would make the division below fail. A page 3000 wide on a display 600 wide
    // gives 5.
    if (!Helper::GetPePage1Size(page, whole) || size.cx <= 0 || size.cy <= 0) return std::nullopt;
    return tagDSIZE{whole.cx / size.cx, whole.cy / size.cy};
}

// The caller's point is changed as well: it leaves as the distance from the display's centre,
// still in display units. On a display from 0 to 600 with scale 5, 450 becomes 150 and the
// object's centre goes to 750.
void dropAt(IObject* object, tagDPOINT& point, const tagDRECT& display, tagDSIZE scale) {
    point = {point.x - centerOf(display).x, point.y - centerOf(display).y};
    Helper::MakeObjCenterAt(object, {point.x * scale.cx, point.y * scale.cy});
}

}  // namespace

bool Helper::LimitPeObjsMoveByPt(const PH::Objects& objects, tagPOINT& point) {
    constexpr int32_t kEdge = 30;
    // The page of the first object stands for all of them.
    IPage* page = objects.empty() ? nullptr : PH::GetPage(objects[0]);
    tagTransInfo display;
    if (!page || !page->GetDspTransInfo(&display)) return false;
    // The display's offset is taken as half its size. With 400, a point at 10 moves to 30 and one
    // at 790 to 770.
    const auto limited = [](int32_t at, double half) {
        return at < kEdge ? kEdge : std::min(at, toI32(std::trunc(2 * half) - kEdge));
    };
    const tagPOINT before = point;
    point = {limited(point.x, display.dx), limited(point.y, display.dy)};
    // True tells that the point was changed; false covers a missing page too.
    return point != before;
}

void Helper::LimitPeLayerRect(IObject* object) {
    if (!PH::GetLayer(object) || !PH::GetMask(object)) return;
    const tagTransInfo mask = placementOf(PH::GetMask(object)), layer = placementOf(PH::GetLayer(object));
    const tagDSIZE extent = layerExtent(object);
    tagTransInfo limited = layer;
    // The mask's centre stays within the photo's bounds, turned photos included. With the mask at
    // 0 and a photo 200 wide, an offset of 130 comes back to 100.
    limited.dx = std::clamp(layer.dx, mask.dx - extent.cx / 2, mask.dx + extent.cx / 2);
    limited.dy = std::clamp(layer.dy, mask.dy - extent.cy / 2, mask.dy + extent.cy / 2);
    // Differences next to nothing are not written, so a photo within reach is left untouched.
    const uint32_t parts = (std::abs(limited.dx - layer.dx) >= kNextToNothing ? tagTransInfo::kDx : 0) |
                           (std::abs(limited.dy - layer.dy) >= kNextToNothing ? tagTransInfo::kDy : 0);
    if (parts) place(PH::GetLayer(object), limited, parts);
}

// Without a layer or a mask the value stays and the answer is true. A photo without extent gives
// false, any other sets the value to 0.
bool Helper::LimitPeLayerZoomOutvalue(IObject* object, double& value) {
    if (!PH::GetLayer(object) || !PH::GetMask(object)) return true;
    const tagDSIZE extent = layerExtent(object);
    if (extent.cx <= 0 || extent.cy <= 0) return false;
    value = 0;
    return true;
}

// False for anything but a frame that carries the property, which lets the caller zoom the whole
// object instead. Here the masks of the first child and of the object itself are zoomed.
bool ZoomBasicFrame(IObject* object, double factor) {
    const auto frame = wrapOuter(object);
    if (!isKind(frame, kKindFrame) || frame->GetPropString(u"BasicFrameInfo").IsEmpty()) return false;
    zoom(PH::GetMask(PH::GetSub(object, 0)), factor);
    return zoom(PH::GetMask(object), factor);
}

void Helper::MoveObj2Pt(IPage* page, IObject* object, tagDPOINT& point, const tagDRECT& display,
                        const __tag_size* size) {
    const __tag_size wanted = size ? *size : __tag_size{160, 160};
    const tagDSIZE now = sizeOf(contentRect(object));
    const auto scale = displayScale(page, display);
    if (!scale || std::max(now.cx, now.cy) <= 0) return;
    // The longer side decides. An object of 1000 by 500 at scale 5 gets 160 * 5 / 1000 = 0.8 when
    // no size is given.
    const double factor = now.cx >= now.cy ? wanted.cx * scale->cx / now.cx : wanted.cy * scale->cy / now.cy;
    // Tiles and basic frames have their own ways to zoom; the plain one runs when both have
    // declined, so that no object is zoomed twice.
    if (!ZoomTileObj(object, factor) && !ZoomBasicFrame(object, factor)) zoom(object, factor);
    dropAt(object, point, display, *scale);
}

void Helper::MoveObj2Pt(IPage* page, IObject* object, tagDPOINT& point, const tagDRECT& display, tagDPOINT&,
                        const __tag_size* size) {
    const double width = sizeOf(contentRect(object)).cx;
    const auto scale = displayScale(page, display);
    if (!scale || width <= 0) return;
    // The width alone decides here, with 100 as the default: 1000 wide at scale 5 gives 0.5. The
    // unnamed point is not used.
    zoom(object, (size ? size->cx : 100) * scale->cx / width);
    dropAt(object, point, display, *scale);
}
