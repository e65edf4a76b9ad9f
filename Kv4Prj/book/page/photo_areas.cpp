/*
 * Finds photo areas by wrapping a document page's objects from the top down until one is a smart
 * photo layout. A moving index lets a second search go on beneath the first hit, which gives the
 * two areas of a spread. The queries on whole pages try the foreground first and turn to the
 * background when that has none.
 */
#include "Kv4Prj/book/page/photo_areas.h"

using namespace ProjectEngine;

namespace {

// Moves the index down to the next area.
CKVAutoPtr<IKvPrjObjSmartPhotoLayout> areaBelow(IPage* page, int32_t& index) {
    while (--index >= 0) {
        const auto object = adopt(CreateKv4PrjObj(PH::GetSub(page, index), false));
        if (auto* area = as<IKvPrjObjSmartPhotoLayout>(object)) return share(area);
    }
    return {};
}

}  // namespace

CKVAutoPtr<IKvPrjObjSmartPhotoLayout> topPhotoArea(IPage* page) {
    int32_t index = page ? page->GetObjectCount() : 0;
    return areaBelow(page, index);
}

PhotoAreas topPhotoAreas(IPage* page) {
    int32_t index = page ? page->GetObjectCount() : 0;
    // The order of these two calls matters, as they share the index: with areas at 1 and 4,
    // `upper` is the one at 4 and `lower` the one at 1.
    const auto upper = areaBelow(page, index);
    const auto lower = areaBelow(page, index);
    return lower ? PhotoAreas{lower, upper} : PhotoAreas{upper, {}};
}

PhotoAreas photoAreasOf(IKv4PrjPage& page) {
    PhotoAreas areas = topPhotoAreas(page.AutoGetFgPage());
    if (!areas.first) areas.first = topPhotoArea(page.AutoGetBgPage());
    return areas;
}

PhotoAreas queryPhotoAreas(IKv4BookPage& page, bool create, bool twoHalves) {
    IKvPrjObjSmartPhotoLayout* second = nullptr;
    // A statement of its own, because the call has to fill `second` before that is adopted.
    auto first = adopt(page.QuerySmartPhotoLayoutObj(CKv4PrjFactory::GetInst(), create, twoHalves ? &second : nullptr));
    return {std::move(first), adopt(second)};
}

IKvPrjObjSmartPhotoLayout* IKv4PrjPage::QueryPhotoLayoutObj() {
    auto area = topPhotoArea(AutoGetFgPage());
    return area ? area.Detach() : topPhotoArea(AutoGetBgPage()).Detach();
}
