// Where things lie, and how large they are.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "platform/rect.h"

using namespace ProjectEngine;
using Helper = CPETransInfoHelper;

namespace {

IPEType* partOf(IObject* object, bool useLayer) {
    if (useLayer) return PH::GetLayer(object);
    return PH::GetMask(object);
}

// Without that part the record keeps its default values, and the map is made from those.
Matrix contentMap(IObject* object, bool useLayer, bool textBounds) {
    tagTransInfo content;
    Helper::CalPeObjContentTransInfo(object, content, useLayer, textBounds);
    return matrixOf(content);
}

// Through its parents, into one-size units.
Matrix chainOf(IObject* object) {
    Matrix map;
    // Points are multiplied from the left, so the object's own placement comes first and each
    // owner's is appended: for c in b in a, this is c * b * a. It ends at the nearest page, where
    // GetOwner answers null.
    for (; object; object = PH::GetOwner(object)) map = map * matrixOf(placementOf(object));
    return map;
}

Matrix paperMap(IPage* page) {
    tagTransInfo info;
    if (page) page->GetTransInfo(&info);
    return matrixOf(info);
}

tagTransInfo runTimePlacement(IObject* object, bool toDisplay) {
    tagTransInfo info;
    object->GetRTTransInfo(&info, toDisplay);
    return info;
}

// The part's size is scaled by the object's run-time size and divided by the one size of the
// outermost page. A part of 0.5 in an object 600 wide, with a one size of 1200, gives 0.25.
tagDSIZE sizeInPage(IObject* object, IPEType* part) {
    if (!part) return {};
    const tagTransInfo own = placementOf(part), chain = runTimePlacement(object, false);
    const double one = Helper::GetPageOnesize(PH::GetPage(object));
    return {own.rx * chain.rx / one, own.ry * chain.ry / one};
}

}  // namespace

// When the getter fails, a fresh record is returned and not the one it may have partly filled.
tagTransInfo placementOf(IPEType* node) {
    tagTransInfo info;
    return Helper::GetTransInfo(node, info) ? info : tagTransInfo{};
}

// The mask if there is one, otherwise the layer.
IPEType* contentOf(IObject* object) { return partOf(object, !PH::GetMask(object)); }

tagDRECT contentRect(IObject* object) {
    tagDRECT rect{};
    Helper::CalPeObjDRect(object, rect);
    return rect;
}

// Halves go up, also below zero: 2.5 degrees become 3, and -2.5 become -2.
double wholeDegrees(double radians) { return std::floor(radians * 180 / std::numbers::pi + 0.5); }

// True tells that the node is of a kind that can have a transform. Objects are known by their type
// number, masks and layers by a cast. Other kinds, such as a page, answer false and leave
// `transform` as it was.
bool QueryPEITransform(IPEType* node, CKVAutoPtr<ITransform>& transform) {
    if (!node) return false;
    if (const PEType type = node->GetType(); type == kTypeObject || type == kTypePLObject)
        transform.Attach(static_cast<IObject*>(node)->RetainITransform());
    else if (auto* mask = dynamic_cast<IMask*>(node))
        transform.Attach(mask->RetainITransform());
    else if (auto* layer = dynamic_cast<ILayer*>(node))
        transform.Attach(layer->RetainITransform());
    else
        return false;
    return true;
}

// The reference ends with the local pointer, so the transform is lent and the node must outlive
// its use.
ITransform* Helper::GetPeTrans(IPEType* node) {
    CKVAutoPtr<ITransform> transform;
    QueryPEITransform(node, transform);
    return transform;
}

bool Helper::GetTransInfo(IPEType* node, tagTransInfo& info) {
    ITransform* transform = GetPeTrans(node);
    return transform && transform->GetInfo(&info);
}

// The length that counts as 1 in object placements: the width when the page scales vertically,
// otherwise the height. A sheet of 1080 by 1920 gives 1080 or 1920. It is never below 1, so
// callers may divide by it.
int32_t Helper::GetPageOnesize(IPage* page) {
    if (!page) return 1;
    const __tag_size size = paperSizeOf(*page);
    return std::max(page->GetScalableMode() == kScaleVertical ? size.cx : size.cy, 1);
}

// The sheet measured in its own one size, taken from the layout rectangle unless that is empty.
// With 600 by 900 the answer is 1 by 1.5 when scaling vertically, else about 0.667 by 1. A side of
// zero or less fails and leaves `size` alone.
bool Helper::GetPePage1Size(IPage* page, tagDSIZE& size) {
    if (!page) return false;
    const tagPaperInfo_v2 paper = paperInfoOf(*page);
    const double width = isEmpty(paper.layout) ? paper.width : widthOf(paper.layout);
    const double height = isEmpty(paper.layout) ? paper.height : heightOf(paper.layout);
    if (width <= 0 || height <= 0) return false;
    size = page->GetScalableMode() == kScaleVertical ? tagDSIZE{1, height / width} : tagDSIZE{width / height, 1};
    return true;
}

// The display's dx is a centre, so twice that is taken as the shown width: 270 on a sheet 1080
// wide gives 0.5. Without a display placement or a width the zoom is 0.
double Helper::GetPageZoom(IPage* page) {
    tagTransInfo display;
    const int32_t width = page && page->GetDspTransInfo(&display) ? paperSizeOf(*page).cx : 0;
    return width > 0 ? 2 * display.dx / width : 0;
}

// The upright box around the transform. An unturned one gives its size directly; one of 100 by 50
// turned by a quarter gives 50 by 100.
tagDSIZE Helper::GetTransInfoSize(ITransform* transform) {
    tagTransInfo info;
    if (transform) transform->GetInfo(&info);
    if (std::abs(info.skew) < kNextToNothing && std::abs(info.rot) < kNextToNothing) return {info.rx, info.ry};
    info.flip = 0;
    const tagDRECT box = boundsOf(matrixOf(info));
    return {box.right - box.left, box.bottom - box.top};
}

// The rectangle is rewritten as centre and size, because a placement turns about its centre. From
// 0, 0, 4, 2 a quarter turn gives 1, -1, 3, 3.
void GetRotateRect(const tagDRECT& rect, double radians, tagDRECT* out) {
    tagTransInfo turned;
    turned.dx = (rect.left + rect.right) / 2;
    turned.dy = (rect.top + rect.bottom) / 2;
    turned.rx = rect.right - rect.left;
    turned.ry = rect.bottom - rect.top;
    turned.rot = radians;
    if (out) *out = boundsOf(matrixOf(turned));
}

// The points lie on a unit square around 0, 0, and `style` is the index, so the table must keep
// the order of the enum: centre, four corners, four edges. A style outside that range takes the
// centre.
tagDPOINT Helper::CalFixedPoint(PEOperateStyle style, const Matrix& map) {
    static constexpr tagDPOINT kPoints[] = {{0, 0},    {-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5},
                                            {-0.5, 0}, {0, -0.5},    {0.5, 0},    {0, 0.5}};
    return kPoints[style >= kAboutCenter && style <= kAboutBottomEdge ? style : kAboutCenter] * map;
}

// The corners are appended, so a caller that reuses its vector has to empty it first.
bool Helper::TransMap2Points(const Matrix& map, std::vector<tagDPOINT>& corners) {
    for (const tagDPOINT corner : defPoint) corners.push_back(corner * map);
    return true;
}

bool Helper::TransMap2Points(const Matrix& map, std::vector<tagPOINT>& corners) {
    for (const tagDPOINT corner : defPoint) corners.push_back({toI32((corner * map).x), toI32((corner * map).y)});
    return true;
}

// Without the page the map ends in one-size units; with it, it goes on into the nearest page.
bool Helper::CalPEObjTransMap(IObject* object, Matrix& map, bool withPage) {
    if (!object) return false;
    map = chainOf(object) * paperMap(withPage ? PH::GetFPage(object) : nullptr);
    return true;
}

bool Helper::CalPeObjContentTransInfo(IObject* object, tagTransInfo& info, bool useLayer, bool textBounds) {
    IPEType* part = partOf(object, useLayer);
    if (!part) return false;
    info = placementOf(part);
    IText* text = useLayer && textBounds ? PH::GetText(object) : nullptr;
    // Bounded text is as large as its limits, not as its placement says. Width and height are
    // replaced separately, so text with only a wrap width keeps its placed height.
    if (!text || !text->BBoundsText()) return true;
    if (text->GetWrapWidth() < kUnboundedText) info.rx = text->GetWrapWidth();
    if (text->GetLimitHeight() < kUnboundedText) info.ry = text->GetLimitHeight();
    return true;
}

// Content comes first and the parents after it, as matrix products do not commute. A null object
// leaves `map` untouched.
bool Helper::CalPeObjFullTransMap(IObject* object, bool useLayer, bool textBounds, Matrix& map) {
    if (object) map = contentMap(object, useLayer, textBounds) * chainOf(object);
    return object != nullptr;
}

// This one needs a nearest page and fails without it, where CalPeObjFullTransMap needs only the
// object.
bool Helper::CalPeObjTransMapInPage(IObject* object, bool useLayer, bool textBounds, Matrix& map) {
    IPage* page = PH::GetFPage(object);
    if (page) map = contentMap(object, useLayer, textBounds) * chainOf(object) * paperMap(page);
    return page != nullptr;
}

// The way through the parents comes from the object's run-time placement here and is not
// multiplied up by chainOf, so no page is asked for.
bool Helper::CalPeObjTransMapInPage2(IObject* object, bool useLayer, bool textBounds, Matrix& map) {
    if (object) map = contentMap(object, useLayer, textBounds) * matrixOf(runTimePlacement(object, false));
    return object != nullptr;
}

bool Helper::CalPeObjTransMapInDspPage(IObject* object, bool useLayer, bool textBounds, Matrix& map) {
    if (object) map = contentMap(object, useLayer, textBounds) * matrixOf(runTimePlacement(object, true));
    return object != nullptr;
}

// The display placement is that of the outermost page. When there is none the answer is still
// true, and the map stays in one-size units.
bool Helper::CalPeObjTransMapInDspPage2(IObject* object, Matrix& map, bool withDspPage) {
    if (!object) return false;
    map = chainOf(object);
    tagTransInfo display;
    IPage* page = withDspPage ? PH::GetPage(object) : nullptr;
    if (page && page->GetDspTransInfo(&display)) map = map * matrixOf(display);
    return true;
}

void Helper::CalPeObjDspPoints(IObject* object, bool useLayer, bool textBounds, std::vector<tagPOINT>& corners) {
    if (Matrix map; CalPeObjTransMapInDspPage(object, useLayer, textBounds, map)) TransMap2Points(map, corners);
}

// An object without a mask is measured by its layer, whatever `useLayer` says. Bounded text counts
// with its limits.
bool Helper::CalPeObjDRect(IObject* object, tagDRECT& rect, bool useLayer) {
    Matrix map;
    return CalPeObjFullTransMap(object, useLayer || !PH::GetMask(object), true, map) && CalcDRectBounds(&rect, map);
}

bool Helper::CalPeObjDRectInPage(IObject* object, tagDRECT& rect, bool useLayer) {
    IPage* page = PH::GetFPage(object);
    if (!page || !CalPeObjDRect(object, rect, useLayer)) return false;
    RT::ZoomRect(rect, GetPageOnesize(page));
    return true;
}

void CalPeObjDRectEx(IObject* object, tagDRECT& rect) {
    rect = {};
    // The object is measured outside its parent and goes back when the scope ends. If the parent
    // is locked it stays inside and is measured there.
    const CTmpRemovePeObjFromParent alone(object);
    if (object) object->GetDBoundRect(&rect);
}

bool Helper::GetPeObjsRect(const PH::Objects& objects, tagDRECT& rect) {
    if (objects.empty() || !PH::GetPage(objects[0])) return false;
    // The start is inside out, so the first rectangle replaces all four edges. From 10 to 20 and
    // 15 to 40 then give 10 to 40. Objects that are null or give no bounds are passed over.
    rect = {INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (IObject* object : objects) {
        tagDRECT own{};
        if (!object || !object->GetDBoundRect(&own)) continue;
        rect = {std::min(rect.left, own.left), std::min(rect.top, own.top), std::max(rect.right, own.right),
                std::max(rect.bottom, own.bottom)};
    }
    return true;
}

bool Helper::GetPeObjsCenter(const PH::Objects& objects, tagDPOINT& center) {
    tagDRECT rect{};
    if (!GetPeObjsRect(objects, rect)) return false;
    center = centerOf(rect);
    return true;
}

void Helper::GetPeMaskSize2InPage(IObject* object, tagDSIZE& size) { size = sizeInPage(object, PH::GetMask(object)); }

void Helper::GetPeLayerSize2InPage(IObject* object, tagDSIZE& size) { size = sizeInPage(object, PH::GetLayer(object)); }

double Helper::GetObjRotate(IObject* object) { return wholeDegrees(placementOf(object).rot); }

// The picture's turn within its object plus the turn of the wrapper's own object. Each is rounded
// before they are added: 10.4 and 10.4 give 20, not 21.
double Helper::GetPeLayerRotate(IKvPrjObjBase* wrapper) {
    if (!wrapper) return 0;
    IObject* photo = wrapper->GetUserImgObj() ? wrapper->GetUserImgObj() : wrapper->GetPeObj();
    return wholeDegrees(placementOf(PH::GetLayer(photo)).rot) + GetObjRotate(wrapper->GetPeObj());
}

double GetObjRatioInPage(IObject* object) {
    tagDSIZE page{};
    tagDRECT rect{};
    if (!Helper::GetPePage1Size(PH::GetFPage(object), page) || !Helper::CalPeObjDRect(object, rect)) return 0;
    return std::hypot(sizeOf(rect).cx, sizeOf(rect).cy) / std::hypot(page.cx, page.cy);
}
