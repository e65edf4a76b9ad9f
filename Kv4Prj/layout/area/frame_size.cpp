// How wide the frames around the cells are.

#include <algorithm>

#include "Kv4Prj/framework/module.h"
#include "Kv4Prj/layout/area/area.h"
#include "platform/rect.h"

using namespace ProjectEngine;

// Looks from the top object downwards and takes the first photo cell that has an id of its own.
// Where no cell has one, GetImgFrameID decides; without a page the id stays empty.
CQuvStringW CKvPrjSmartPhotoLayoutObj::_GetFrameIdEx() {
    IPage* page = GetPhotoLayoutPePage();
    if (!page) return {};
    for (int32_t i = page->GetObjectCount() - 1; i >= 0; --i) {
        const auto cell = wrapOuter(PH::GetSub(page, i));
        const CQuvStringW id = cell->IsUserImg() ? cell->GetPropString(u"ObjCBGUID") : CQuvStringW();
        if (!id.IsEmpty()) return id;
    }
    return GetImgFrameID();
}

// Frames are drawn for a page whose shorter side has 2400 pixels.
double CKvPrjSmartPhotoLayoutObj::_CalFrZoom() {
    constexpr double kDesignedSide = 2400;
    IPage* outermost = PH::GetPage(GetPeObj());
    IPage* nearest = PH::GetFPage(GetPeObj());
    if (!outermost) return 1;
    const double scale =
        nearest == outermost ? 1 : placementOf(GetPeObj()).rx * CPETransInfoHelper::GetPageOnesize(nearest);
    const __tag_rect sheet = adopt(CreateKv4Page(outermost))->GetRectWithoutBinding();
    const int32_t side = std::min(widthOf(sheet), heightOf(sheet));
    // A shorter side of 1200 gives 0.5 at scale 1. An area drawn at scale 0.5 gives 1, which makes
    // up for the shrinking.
    return side > 0 && scale > 0 ? side / kDesignedSide / scale : 1;
}

// The result is a share of the area's shorter side, not pixels: a frame 60 wide at zoom 0.5 in an
// area of 1000 x 750 gives 60 * 0.5 / 750 = 0.04.
tagDSIZE CKvPrjSmartPhotoLayoutObj::_CalFrSize(const char16_t* frameId) {
    if (!s_IsSmartPhotoLayout(GetLayoutAlgorithm())) return {};
    const tagDSIZE frame =
        KVPRJ::CalFrameObjFrSizeInPage(frameId ? CQuvStringW(frameId) : _GetFrameIdEx(), GetPhotoLayoutPePage());
    const __tag_size area = GetSize();
    const double side = std::min(area.cx, area.cy);
    if (side <= 0) return {};
    const double zoom = _CalFrZoom() / side;
    return {frame.cx * zoom, frame.cy * zoom};
}
