// Moving, zooming and fitting objects.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Kv4Prj/helpers/helpers.h"

using namespace ProjectEngine;
using Helper = CPETransInfoHelper;

namespace {

// Moves, scales and fits objects by reading a node's placement, changing a copy and writing back
// the parts that are named. Writes made through place() end in SetTransInfo, which refuses numbers
// that are not finite. Offsets count in one-size units, so distances in paper pixels are divided
// by the page's one-size first. The fitting methods shape the content, a mask or else a layer, and
// then put the object around it; measurements are taken again after each step that alters them.
constexpr uint32_t kAllButFlip = tagTransInfo::kAll & ~tagTransInfo::kFlip;

// At the centre of its page, with its content in paper units.
tagTransInfo atPaperScale(IPage* page) {
    // With a one-size of 1200 the scale is 1/1200, and a mask 600 wide covers 600 pixels of paper.
    const double scale = 1.0 / Helper::GetPageOnesize(page);
    return box({}, {scale, scale});
}

bool coverWithTiles(IObject* object, IPage& page, bool half, double offset) {
    tagTransInfo placement = placementOf(object);
    // Both scales are divisors below.
    if (placement.rx == 0 || placement.ry == 0) return false;
    // One pixel over each edge, against rounding.
    const __tag_size paper = paperSizeOf(page);
    const double one = Helper::GetPageOnesize(&page);
    // Rounded up, so that the tiles never fall short. A paper of 2400 x 1200 at a scale of 1/1200
    // and a one-size of 1200 gives 2402 x 1202.
    __tag_size frame{toI32(std::ceil((paper.cx + 2.0) / (placement.rx * one))),
                     toI32(std::ceil((paper.cy + 2.0) / (placement.ry * one)))};
    if (half) frame.cx /= 2;
    SetObjTileSize(object, frame);
    placement.dx = offset;
    // For the whole page nothing is written, because the caller has already taken the object's
    // offset away.
    return !half || place(object, placement);
}

// In pixels of the outermost page, as objects answer their bounds.
tagDRECT paperRectOf(IPage& page) {
    tagDRECT rect{};
    IObject* host = lend(page.RetainPLObject());
    // A page that is held by an object takes that object's bounds; otherwise the rectangle is its
    // own paper, starting at 0, 0.
    if (host && host->GetDBoundRect(&rect)) return rect;
    const __tag_size paper = paperSizeOf(page);
    return {0, 0, double(paper.cx), double(paper.cy)};
}

}  // namespace

bool place(IPEType* node, tagTransInfo placement, uint32_t parts) {
    // The record is a copy, so the caller's own bits stay as they were.
    placement.valid = parts;
    return Helper::SetTransInfo(node, placement);
}

bool Helper::SetTransInfo(IPEType* node, tagTransInfo& info) {
    // One sum tests all six numbers, since a NaN or an infinity in any of them carries through to
    // the total. They are tested even when info.valid leaves them out.
    ITransform* transform = GetPeTrans(node);
    // Whatever was divided by 0 on the way must not get into the book.
    return transform && std::isfinite(info.dx + info.dy + info.rx + info.ry + info.rot + info.skew) &&
           transform->SetInfo(&info);
}

// The offsets are not written, so the object grows or shrinks about its own origin. A factor of 0
// is finite and is written; an infinite one is refused.
bool zoom(IPEType* node, double factor) {
    tagTransInfo placement = placementOf(node);
    placement.rx *= factor;
    placement.ry *= factor;
    return place(node, placement, kScales);
}

void turnAboutCenter(IObject* object, double degrees) {
    ITransform* transform = Helper::GetPeTrans(object);
    if (!transform) return;
    // Set before the turn, which depends on it. The nudge below goes away from 0 in either
    // direction, so that a hair under 30 gives 30, and a hair above -30 gives -30.
    transform->SetOperateStyle(kAboutCenter);
    // Whole degrees come out of radians a hair too small.
    transform->Rotate(toI32(degrees + std::copysign(kNextToNothing, degrees)));
}

void allowGestures(IObject* object, bool allowed) {
    ITransform* transform = Helper::GetPeTrans(object);
    if (!transform) return;
    transform->SetCanMove(allowed);
    transform->SetCanResize(allowed);
    transform->SetCanRotate(allowed);
}

void takeGesturesOf(IObject* object, IObject* model) {
    ITransform* to = Helper::GetPeTrans(object);
    ITransform* from = Helper::GetPeTrans(model);
    // Both are needed; with only one, no right is changed.
    if (!to || !from) return;
    to->SetCanMove(from->CanMove());
    to->SetCanResize(from->CanResize());
    to->SetCanRotate(from->CanRotate());
}

void RemoveTransRotateSkewAndOffset(ITransform* transform) {
    tagTransInfo info;
    if (!transform || !transform->GetInfo(&info)) return;
    // A node that is already straight and centred is not written at all.
    if (std::max({std::abs(info.dx), std::abs(info.dy), std::abs(info.rot), std::abs(info.skew)}) <= kNextToNothing)
        return;
    info.dx = info.dy = info.rot = info.skew = 0;
    // Scales and flip are left out, and so survive.
    info.valid = kOffsets | tagTransInfo::kRot | tagTransInfo::kSkew;
    transform->SetInfo(&info);
}

void RemoveTransRotateSkewAndOffset(IPEType* node) { RemoveTransRotateSkewAndOffset(Helper::GetPeTrans(node)); }

bool SetObjTileSize(IObject* object, __tag_size size) {
    ILayer* tiles = tilesOf(object);
    return tiles && tiles->SetFrameSize(&size);
}

ILayer* tilesOf(IObject* object) {
    ILayer* layer = PH::GetLayer(object);
    return layer && layer->GetLayerStyle() != kTileNone ? layer : nullptr;
}

bool ZoomTileObj(IObject* object, double zoom) {
    // Rounds halves up: a frame of 1201 x 1202 at a zoom of 0.5 gives 600.5 and 601, and becomes
    // 601 x 601.
    __tag_size size{};
    return tilesOf(object) && tilesOf(object)->GetFrameSize(&size) &&
           SetObjTileSize(object, {toI32(std::floor(size.cx * zoom + 0.5)), toI32(std::floor(size.cy * zoom + 0.5))});
}

bool Helper::OffsetPEObjPageOneSize(IObject* object, tagDPOINT offset) {
    tagTransInfo placement = placementOf(object);
    placement.dx += offset.x;
    placement.dy += offset.y;
    return place(object, placement, kOffsets);
}

bool Helper::OffsetPEObj(IObject* object, tagDPOINT offset) {
    IPage* page = PH::GetFPage(object);
    // On a page with a one-size of 1200, 300 pixels of paper become an offset of 0.25.
    return page && OffsetPEObjPageOneSize(object, {offset.x / GetPageOnesize(page), offset.y / GetPageOnesize(page)});
}

bool Helper::ZoomPeObj(IObject* object, double factor) { return zoom(object, factor); }

void Helper::MakeObjCenterAt(IObject* object, tagDPOINT center) {
    // The content's centre counts, not the object's origin, as a mask may lie off that origin.
    const tagDPOINT now = centerOf(contentRect(object));
    OffsetPEObjPageOneSize(object, {center.x - now.x, center.y - now.y});
}

void Helper::FitObjInPage(IPage* page, IObject* object, double share) {
    const tagDSIZE size = sizeOf(contentRect(object));
    tagDSIZE whole{}, fitted{};
    // The width is a divisor below, and content without a size cannot be fitted.
    if (!GetPePage1Size(page ? page : PH::GetPage(object), whole) || size.cx <= 0 || size.cy <= 0) return;
    RT::GetFitInSize(whole.cx * share, whole.cy * share, size.cx, size.cy, fitted.cx, fitted.cy);
    // The fitted size keeps the content's ratio, so the widths alone give the factor. On a page of
    // 2 x 1 with a share of 0.75, a square of 0.5 is fitted to 0.75 and zoomed by 1.5.
    zoom(object, fitted.cx / size.cx);
}

bool Helper::FitoutObjInPage(IObject* object, uint32_t mode, IPage* page) {
    if (!page) page = PH::GetPage(object);
    tagDSIZE whole{};
    if (!object || !GetPePage1Size(page, whole)) return false;
    const LocksLifted free(object);
    ILayer* layer = PH::GetLayer(object);
    IMask* mask = PH::GetMask(object);
    const bool half = mode == kFitLeftHalf || mode == kFitRightHalf;
    // The centre of a half lies a quarter of the page's width from the page's centre: 0.5 when the
    // page is 2 wide.
    const double offset = half ? (mode == kFitLeftHalf ? -0.25 : 0.25) * whole.cx : 0;
    const __tag_size paper = paperSizeOf(*page);
    // The content's box in paper pixels; atPaperScale then brings it down to one-size units.
    const tagTransInfo shape = box({}, {paper.cx / (half ? 2.0 : 1.0), double(paper.cy)});
    tagTransInfo placement = atPaperScale(page);
    placement.dx = offset;
    // Fitted again, a photo would lose the part that the user has chosen.
    if (mask && layer && layer->IsUserImage() && PH::operator==(placementOf(mask), shape) &&
        PH::operator==(placementOf(object), placement))
        return true;

    // An old turn or offset in any of the three would carry the content off the area it shall
    // cover.
    for (IPEType* node : std::initializer_list<IPEType*>{object, mask, layer}) RemoveTransRotateSkewAndOffset(node);
    // Tiles cover by the size of their frame, so they leave before the content is scaled.
    if (tilesOf(object)) return coverWithTiles(object, *page, half, offset);
    place(contentOf(object), shape);
    // Fits the photo to the mask, and so has to wait until the mask has its new shape.
    if (mask && layer) layer->FitOut();
    return place(object, placement);
}

bool Helper::LimitPeObjRect(IPage* page, IObject* object) {
    constexpr double kLeastOverlap = 200;
    if (!page) page = PH::GetPage(object);
    tagDRECT bounds{};
    // An object that has an owner is not moved by itself.
    if (!page || !object || PH::GetOwner(object) || !object->GetDBoundRect(&bounds)) return false;
    tagDPOINT shift{};
    RT::LimitRectInRect(paperRectOf(*page), bounds, kLeastOverlap, shift);
    // The shift is in paper pixels, as both rectangles are. It stays 0 when the overlap suffices,
    // and then the answer is false.
    return (shift.x != 0 || shift.y != 0) && OffsetPEObj(object, shift);
}

bool Helper::SetImgObjRect(IObject* object, const tagDRECT& rect) {
    IPage* page = PH::GetFPage(object);
    const LocksLifted free(object);
    // Puts the object on the page's centre, which is what the offset at the end counts from. The
    // flip is kept.
    if (!page || !place(object, atPaperScale(page), kAllButFlip)) return false;
    if (PH::GetMask(object)) return true;
    if (!object->BePLObject()) return false;
    const __tag_size size{toI32(sizeOf(rect).cx), toI32(sizeOf(rect).cy)};
    object->SetPLSize(&size);
    return OffsetPEObj(object, centerOf(rect));
}

bool Helper::SetImgObjRectInOPage(IObject* object, const tagDRECT& rect) {
    IPage* page = PH::GetPage(object);
    if (!page) return false;
    const tagTransInfo centred = box(centerOf(rect), sizeOf(rect));
    const __tag_size paper = paperSizeOf(*page);
    Matrix map;
    // Solved before anything is written. A rectangle without width or height has no inverse, and
    // then mask and object both stay as they were.
    if (!LeftDivide(map, matrixOf(centred) * translation(paper.cx / 2.0, paper.cy / 2.0), matrixOf(centred)))
        return false;
    place(PH::GetMask(object), centred);
    return place(object, partsOf(map));
}

void Helper::SetCellRectKeepMask(IObject* object, const tagDRECT& rect) {
    IPage* page = PH::GetFPage(object);
    if (!page) return;
    const tagDSIZE size = sizeOf(rect);
    if (size.cx <= 0 || size.cy <= 0) {
        zoom(object, 0);
        return;
    }
    IMask* mask = PH::GetMask(object);
    if (!mask || sizeOf(contentRect(object)).cx <= 0) return;
    const double width = placementOf(mask).rx, one = GetPageOnesize(page);
    // The mask keeps its width and takes the rectangle's ratio: a mask 1200 wide becomes 1200 x
    // 1200 for a rectangle of 600 x 600. The object's zoom then brings it to the wanted size.
    place(mask, box({}, {width, size.cy * width / size.cx}), kAllButFlip);
    zoom(object, size.cx / (sizeOf(contentRect(object)).cx * one));
    // Measured after the zoom, which has moved the corner that is to meet the rectangle's.
    const tagDRECT now = contentRect(object);
    OffsetPEObjPageOneSize(object, {rect.left / one - now.left, rect.top / one - now.top});
}

void Helper::CopyPEObjFormat(IObject* source, IObject* target) {
    if (!source || !target || sizeOf(contentRect(target)).cx <= 0) return;
    const tagTransInfo model = placementOf(source);
    const bool turned = std::abs(model.rot) > 0.0005;
    const double degrees = model.rot * 180 / std::numbers::pi;
    // A turned object has a wider box than it has content, so the source is set upright to be
    // measured. Both turns are cut to the same whole degrees, which brings it back to where it
    // was.
    if (turned) turnAboutCenter(source, -degrees);
    const tagDRECT wanted = contentRect(source);
    if (turned) turnAboutCenter(source, degrees);

    // Comes before the measuring, as it shifts the target's content.
    place(PH::GetMask(target), {}, kOffsets);
    const tagDRECT now = contentRect(target);
    const double factor = sizeOf(wanted).cx / sizeOf(now).cx;
    const tagTransInfo own = placementOf(target);
    // Turn, skew and flip come from the source. The scales are the target's own times one factor,
    // so the target keeps its ratio and only its width matches.
    tagTransInfo placement = model;
    placement.rx = own.rx * factor;
    placement.ry = own.ry * factor;
    placement.dx = own.dx + centerOf(wanted).x - centerOf(now).x;
    placement.dy = own.dy + centerOf(wanted).y - centerOf(now).y;
    place(target, placement);
}

bool __DoInPageInAllPaper(IDoInAllPaper* work) {
    if (!work) return false;
    // Runs on the present paper before the page is asked for; without a page the answer is false
    // whatever this run said.
    bool done = work->DoInCurrentPaper();
    IPage* page = work->GetTargetPage();
    if (!page) return false;
    const tagPaperInfo_v2 own = paperInfoOf(*page);
    std::vector<__tag_size> sizes;
    PH::GetPageDesignSize(page, page->GetScalableMode(), sizes);
    for (const auto [cx, cy] : sizes) {
        // Either side may be the divisor below.
        if (cx <= 0 || cy <= 0) continue;
        tagPaperInfo_v2 paper;
        if (page->GetScalableMode() == kScaleVertical)
            PH::InitPaperInfo(toI32(double(own.height) * cx / cy), own.height, paper);
        else
            PH::InitPaperInfo(own.width, toI32(double(own.width) * cy / cx), paper);
        // Vertical scaling keeps the page's height and derives the width, other modes the reverse.
        // A page of 1000 x 500 with a design of 3 x 2 becomes 1000 x 666, the fraction being cut
        // off.
        page->SetPaperInfo(&paper);
        if (work->DoInCurrentPaper()) done = true;
    }
    // The work has run on other papers, so the page's own one is put back last.
    page->SetPaperInfo(&own);
    return done;
}
