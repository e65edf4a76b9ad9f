/*
 * Translates between view pages and document pages, and lays a document page out in pixels.
 * PageMap::of reads the kind of book once; after that both directions are plain arithmetic on the
 * kind and the page count. openPage takes the document page from the map, derives one zoom from
 * the wanted width and the page without its binding, and scales the sheet and the visible part by
 * it. It then sets the display size on the document itself, so the project lock must be held.
 */
#include "jni/provider/page_geometry.h"

#include <algorithm>
#include <cmath>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/log.h"
#include "platform/rect.h"

using ProjectEngine::adopt;

namespace {

// Halves go up for negative values too: -2.5 becomes -2.
int32_t rounded(double value) { return toI32(std::floor(value + 0.5)); }

}  // namespace

// --- Which page

PageMap PageMap::of(IKv4Prj& project) {
    const int32_t pages = project.GetKvPageCount();
    const BookPtr book = asBook(&project);
    if (!book) return {Kind::NoCover, pages};
    // Asked before the covers, so a lay-flat book shows as spreads whatever its covers are.
    if (book->IsButterflyBinding()) return {Kind::Spreads, pages};
    switch (coversOf(*book)) {
        case BookCovers::OnePiece:
            return {Kind::PrintedCover, pages};
        case BookCovers::Apart:
            return {Kind::BackCover, pages};
        case BookCovers::None:
            break;
    }
    return {Kind::NoCover, pages};
}

int32_t PageMap::documentPageOf(int32_t viewPage) const {
    const int32_t last = m_documentPages;  // the back cover's place
    // Must come first: the switch relies on a place that exists. With a cover that includes one
    // place more than the document has pages.
    if (viewPage < 0 || viewPage >= viewPageCount()) return kNoPage;
    switch (m_kind) {
        case Kind::Spreads:
            return viewPage / 2;
        case Kind::PrintedCover:
            return viewPage == last ? 0 : viewPage;
        case Kind::BackCover:
            // With 5 document pages, place 5 shows page 4, place 4 shows none, and 0 to 3 show
            // themselves.
            return viewPage == last ? last - 1 : viewPage == last - 1 ? kNoPage : viewPage;
        case Kind::NoCover:
            break;
    }
    return viewPage;
}

PageMap::ViewPages PageMap::viewPagesOf(int32_t documentPage) const {
    if (documentPage < 0 || documentPage >= m_documentPages) return {};
    if (m_kind == Kind::Spreads) return {2 * documentPage, 2 * documentPage + 1};
    // The back is the left half of the sheet and the front the right one, so with 5 pages this is
    // {5, 0}, and the cover is drawn as a spread.
    if (m_kind == Kind::PrintedCover && documentPage == 0) return {m_documentPages, 0};
    if (m_kind == Kind::BackCover && documentPage == m_documentPages - 1) return {kNoPage, m_documentPages};
    return {kNoPage, documentPage};
}

// --- Where

PageSize PageSize::shrunkInto(__tag_size box) const {
    // One factor for both sides keeps the proportions, and the 1.0 prevents enlarging: 600 by 400
    // in a box of 300 by 300 becomes 300 by 200.
    const double scale = std::min({1.0, static_cast<double>(box.cx) / width, static_cast<double>(box.cy) / height});
    const auto scaled = [scale](int32_t length) { return rounded(length * scale); };
    return {
        std::max(scaled(width), 1), std::max(scaled(height), 1), {scaled(coverDistance.cx), scaled(coverDistance.cy)}};
}

OpenPage openPage(IKv4Prj& project, const PageMap& map, int32_t viewPage, const PageSize& size) {
    const int32_t index = map.documentPageOf(viewPage);
    OpenPage open;
    open.page = adopt(index == kNoPage ? nullptr : project.QueryKvPage(index));
    if (!open || !open.document()) return {};
    open.views = map.viewPagesOf(index);

    const bool inner = open.page->GetPageType() == kPageTypeInner;
    const __tag_size each = inner ? size.inner() : size.cover();
    const int64_t width = each.cx * int64_t{open.isSpread() ? 2 : 1}, height = each.cy;
    // What bounds a picture's side in the image library also keeps the sums below in range.
    constexpr int64_t kLongestSide = 1 << 15;
    const __tag_rect cut = open.page->GetRectWithoutBinding();
    // Rules out a division by zero below.
    if (isEmpty(cut) || width < 1 || height < 1 || std::max(width, height) > kLongestSide) return {};

    // The width alone decides. A wanted height beyond the sheet's makes the shown part reach below
    // it.
    const double zoom = static_cast<double>(width) / widthOf(cut);
    const __tag_size full = open.page->GetFullSize();
    open.geometry.display = {rounded(full.cx * zoom), rounded(full.cy * zoom)};
    int32_t left = rounded(cut.left * zoom);
    const int32_t top = rounded(cut.top * zoom);
    if (open.isSpread()) {
        // The fold lies between two pixels, or a photo that ends there would show on the other page as well.
        const int32_t fold = rounded(full.cx * zoom / 2);
        // If the sheet is 605 wide, the fold is at 303 and the display becomes 606. With pages of
        // 300 the shown part starts at 3, so its middle is the fold again.
        open.geometry.display.cx = 2 * fold;
        left = fold - each.cx;
    }
    open.geometry.shown = {left, top, static_cast<int32_t>(left + width), static_cast<int32_t>(top + height)};
    const auto& [display, shown] = open.geometry;
    // Only reached after every check, so a page that is refused keeps its display size.
    open.document()->SetDisplaySize(display.cx, display.cy);
    ZEL_LOG(LogPriority::Information, kFrameworkTag, "index = %d, pPage= %p, page type = %p, bIsCover=%d", index,
            static_cast<void*>(open.document()), reinterpret_cast<void*>(uintptr_t{open.page->GetPageType()}), !inner);
    ZEL_LOG(LogPriority::Information, kFrameworkTag,
            "page size={%d, %d}, display size={%d, %d}, zoom=%f, {%d, %d, %d, %d}, {%d, %d, %d, %d}", size.width,
            size.height, display.cx, display.cy, zoom, cut.left, cut.top, cut.right, cut.bottom, shown.left, shown.top,
            shown.right, shown.bottom);
    return open;
}
