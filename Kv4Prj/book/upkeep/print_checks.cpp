// What should be looked at before a page is printed.

#include "Kv4Prj/book/inside.h"
#include "Kv4Prj/book/page/sheet.h"
#include "platform/rect.h"

using namespace ProjectEngine;

namespace {

constexpr int32_t kLeastResolution = 200;
constexpr double kTiny = 1e-6;

// From the centre of a page of this size.
tagDRECT rectOf(IKvPrjObjBase& wrapper, int32_t width, int32_t height) {
    IObject* object = wrapper.GetPeObj();
    tagDRECT rect{};
    // The document has bounds only for a text with a mask. Any other would count as safe wherever it lies.
    if (isKind(&wrapper, kKindText) && object->GetDBoundRect(&rect))
        RT::OffsetRect(rect, -(width / 2), -(height / 2));
    else
        CPETransInfoHelper::CalPeObjDRectInPage(object, rect);
    return rect;
}

}  // namespace

int32_t KVPRJ::IsObjLowQualityImgInPage(IKv4PrjPage* page, IKvPrjObjBase* object) {
    if (!page || !object || object->IsUserImgDemo() || object->IsSampleImg()) return 0;
    const KV4_PAPER paper = sheet::paperOf(*page);
    if (!sheet::hasSize(paper)) return 0;
    tagDSIZE whole{}, layer{};
    CPETransInfoHelper::GetPePage1Size(page->GetPePage(), whole);
    CPETransInfoHelper::GetPeLayerSize2InPage(object->GetUserImgObj(), layer);
    __tag_size pixels{};
    if (layer.cx <= kTiny || layer.cy <= kTiny || !object->GetImgOrgSize(pixels) || pixels.cx <= 0 || pixels.cy <= 0)
        return 0;
    // A photo of exactly the least resolution must not fail by a rounding error.
    return pixels.cx * whole.cx / (layer.cx * paper.width) + kTiny < kLeastResolution ||
           pixels.cy * whole.cy / (layer.cy * paper.height) + kTiny < kLeastResolution;
}

int32_t KVPRJ::IsObjRectSafeForOderInPage(IKv4PrjPage* page, IKvPrjObjBase* object, double margin) {
    if (!page || !object || !object->CanTrans()) return 1;
    const KV4_PAPER paper = sheet::paperOf(*page);
    if (paper.width < kTiny || paper.height < kTiny) return 0;
    const __tag_rect cut = page->GetRectWithoutBinding();
    const double width = widthOf(cut), height = heightOf(cut);
    tagDRECT rect = rectOf(*object, widthOf(cut), heightOf(cut));
    RT::OffsetRect(rect, width / 2, height / 2);

    const double across = width * margin / paper.width, down = height * margin / paper.height;
    const bool inside =
        rect.left >= across && rect.top >= down && width - rect.right >= across && height - rect.bottom >= down;
    const bool touchesPage = rect.left < width && rect.right > 0 && rect.top < height && rect.bottom > 0;
    return inside || !touchesPage || !object->GetVisible() || !object->GetEnable();
}
