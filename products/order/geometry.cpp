// Sizes and areas of an order product, in inches.

#include "products/order/object.h"

namespace Rovenqua {

using ProjectEngine::tagDRECT;
using ProjectEngine::tagDSIZE;

int32_t COrderProduct::GetPageSize(tagDSIZE& size) {
    size = document().page;
    return 1;
}

int32_t COrderProduct::GetBodySize(tagDSIZE& size) {
    size = document().body;
    return 1;
}

int32_t COrderProduct::GetCoverSize(tagDSIZE& size) {
    size = document().cover;
    return 1;
}

// A square body does not count as portrait.
int32_t COrderProduct::IsPortrait() { return document().body.cx < document().body.cy; }

// The body surrounds the page evenly.
int32_t COrderProduct::GetBodyBleedRect(tagDRECT& margins) {
    const PropertyDocument& size = document();
    // A body of 8.5 by 11.25 around a page of 8.25 by 11 gives 0.125 for both margins. deriveSizes
    // keeps the body at least as large as the page, so neither is negative.
    const double x = (size.body.cx - size.page.cx) / 2, y = (size.body.cy - size.page.cy) / 2;
    margins = {x, y, x, y};
    return 1;
}

int32_t COrderProduct::GetCoverBleedRect(tagDRECT& margins) {
    const double x = document().inches(u"coverbleed");
    // The vertical bleed follows the horizontal one unless it has a property of its own, even one
    // of 0.
    const double y = document().find(u"coverHbleed") ? document().inches(u"coverHbleed") : x;
    margins = {x, y, x, y};
    return x > kNoLength && y > kNoLength;
}

int32_t COrderProduct::GetWholeCoverSize(tagDSIZE& size, int32_t pages) {
    const double spine = GetBookType() == BOOK_PERFECT_WITHOUT_SPINE ? 0 : GetSpineWidth(pages);
    tagDRECT bleed;
    GetCoverBleedRect(bleed);
    const PropertyDocument& product = document();
    // A cover of 8 by 10 with bleed 0.125, flap 3, no thickness and spine 0.5 gives panels of
    // 11.125 and a whole of 22.75 by 10.25.
    const double panel = product.cover.cx + bleed.left + product.inches(u"coverflap") + GetCoverThickness();
    size = {2 * panel + spine, product.cover.cy + 2 * bleed.top};
    return 1;
}

// The document measures an area from the page's right edge.
int32_t COrderProduct::areaRect(const char16_t* area, tagDRECT& rect) {
    const auto side = [&](const char16_t* name) {
        CQuvStringW key(area);
        key += name;
        return key;
    };
    const PropertyDocument& product = document();
    // The top entry stands for the whole area; without it rect keeps what the caller put there.
    if (product.find(side(u"top"))) {
        rect.top = product.inches(side(u"top"));
        // On a page 8 wide, right 1 and width 3 put the area between 4 and 7.
        rect.right = product.page.cx - product.inches(side(u"right"));
        rect.left = rect.right - product.inches(side(u"width"));
        rect.bottom = rect.top + product.inches(side(u"height"));
    }
    return RT::IsRectEmpty(&rect);
}

int32_t COrderProduct::GetImageRect(tagDRECT& rect) { return areaRect(u"image", rect); }
int32_t COrderProduct::GetCoverHoleRect(tagDRECT& rect) { return areaRect(u"hole", rect); }

int32_t COrderProduct::GetBanxiSize(tagDSIZE& size) {
    size = {document().inches(u"banxinwidth"), document().inches(u"banxinheight")};
    return 1;
}

double COrderProduct::GetCalendarBindingSize() {
    const double printed = document().inches(u"banxinheight");
    // A page 11 high with 9.5 printed leaves 1.5 for the binding. Without a printed height the
    // answer is 0, not the whole page.
    return printed > kNoLength ? document().page.cy - printed : 0;
}

double COrderProduct::GetPaperThickness() {
    return document().find(u"paperthickness") ? document().inches(u"paperthickness") : document().spinePerSheet;
}

}  // namespace Rovenqua
