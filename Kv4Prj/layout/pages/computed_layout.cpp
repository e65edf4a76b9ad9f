// Pages whose cells an algorithm computes in the photos' own shapes.

#include <algorithm>
#include <cmath>

#include "Kv4Prj/layout/cells/algorithm.h"
#include "Kv4Prj/layout/pages/layout_item.h"
#include "Kv4Prj/objects/objects.h"

using namespace ProjectEngine;

namespace {

using Photos = std::span<const tagDSIZE>;
using PhotoOrder = std::vector<size_t>;

double ratioOf(const tagDSIZE& photo) { return photo.cx / photo.cy; }

// The photos as they come; and of several mixed ones also led by the first that has another shape.
std::vector<PhotoOrder> _ShufflePicFiles(Photos photos) {
    constexpr double kSameShape = 1e-5;
    PhotoOrder order(photos.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = i;
    std::vector<PhotoOrder> orders = {order};
    if (photos.size() < 3) return orders;
    const auto differs = [&](size_t photo) {
        return std::ranges::any_of(photos.first(photo), [&](const tagDSIZE& earlier) {
            return std::abs(ratioOf(earlier) - ratioOf(photos[photo])) > kSameShape;
        });
    };
    const auto leader = std::ranges::find_if(order, differs);
    if (leader == order.end()) return orders;
    std::rotate(order.begin(), leader, leader + 1);
    orders.push_back(order);
    return orders;
}

class ComputedLayout final : public CKv4LayoutItem {
public:
    using CKv4LayoutItem::CKv4LayoutItem;

    int32_t GetMaxSupportCellCount() override {
        ZP2::IBaseLayout* algorithm = KVSMART::GetLayoutPtr(GetLayoutID());
        return algorithm ? algorithm->GetMaxSupportCellNum() : 0;
    }

    std::vector<LayoutPage> GetData(const PageRequest& request) override {
        ZP2::IBaseLayout* algorithm = KVSMART::GetLayoutPtr(GetLayoutID());
        std::vector<LayoutPage> pages;
        if (!algorithm || request.photos.empty()) return pages;
        const size_t most = algorithm->GetMaxSupportCellNum();
        const Photos photos = request.photos.last(std::min(request.photos.size(), most));
        // Copies of one empty cell: a new one would look for the placeholder's picture each time.
        const auto cell = adopt(CKv4PrjFactory::GetInst()->CreateDemoImgObj());
        for (const PhotoOrder& order : _ShufflePicFiles(photos)) {
            if (std::ssize(pages) >= request.most) break;
            if (LayoutPage page = pageOf(request.page, cell, cellsOf(*algorithm, request, photos, order)))
                pages.push_back(std::move(page));
        }
        return pages;
    }

private:
    // One for each photo, whatever the order that they were laid out in. None when the algorithm refuses them.
    static std::vector<tagDRECT> cellsOf(ZP2::IBaseLayout& algorithm, const PageRequest& request, Photos photos,
                                         const PhotoOrder& order) {
        const auto count = static_cast<int32_t>(order.size());
        std::vector<ZP2::_tagTSize> sizes;
        for (const size_t photo : order) sizes.push_back({.width = photos[photo].cx, .height = photos[photo].cy});
        algorithm.SetParamPageSize({.width = request.page.cx, .height = request.page.cy});
        algorithm.SetParamVecPicSize(sizes.data(), count);
        const double gap = KVSMART::GetCellsGap(count);
        algorithm.SetParamCellSpace(gap, gap);
        const ZP2::_tagTSize frame = {.width = request.frame.cx, .height = request.frame.cy};
        algorithm.Reserve(ZP2::kSetFrameSize, reinterpret_cast<intptr_t>(&frame));
        algorithm.Reserve(ZP2::kSetBasicLayout, true);
        // Around a photo in the background there is room to see it.
        ZP2::LayoutRequest fitOut = {!request.photoAsBackground, 0};
        algorithm.Reserve(ZP2::kSetFitOut, reinterpret_cast<intptr_t>(&fitOut));

        std::vector<ZP2::_tagTCELL> cells(order.size());
        int32_t unused = 0;
        if (!algorithm.GetLayout(cells.data(), count, unused)) return {};
        std::vector<tagDRECT> rects(order.size());
        for (size_t i = 0; i < order.size(); ++i)
            rects[order[i]] = {cells[i].left, cells[i].top, cells[i].right, cells[i].bottom};
        return rects;
    }

    // A cell is its mask, placed from the page's centre. Null when one cannot be made: its photo would be lost.
    static LayoutPage pageOf(const tagDSIZE& size, IObject* empty, const std::vector<tagDRECT>& cells) {
        LayoutPage page = adopt(cells.empty() || !empty ? nullptr : CKv4PrjFactory::GetInst()->CreatePage());
        if (!page) return {};
        PH::RemovePePageObjs(page);
        tagPaperInfo_v2 paper;
        PH::InitPaperInfo(toI32(size.cx), toI32(size.cy), paper);
        page->SetPaperInfo(&paper);

        const double unit = 1 / (page->GetScalableMode() == kScaleVertical ? size.cx : size.cy);
        for (const tagDRECT& cell : cells) {
            // Placed before it is inserted, so that the page need not hear of every step.
            const auto photo = adopt(empty->Copy());
            place(photo, box({}, {unit, unit}));
            place(PH::GetMask(photo),
                  box({(cell.left + cell.right - size.cx) / 2, (cell.top + cell.bottom - size.cy) / 2},
                      {cell.right - cell.left, cell.bottom - cell.top}));
            if (!photo || !page->InsertObject(-1, photo)) return {};
        }
        return page;
    }
};

}  // namespace

std::unique_ptr<CKv4LayoutItem> newComputedLayout(const CQuvStringW& id) {
    return std::make_unique<ComputedLayout>(id);
}
