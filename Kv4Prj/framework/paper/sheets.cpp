/*
 * Turns a product's measures in inches into pages in pixels, and makes what lies on a page follow.
 * The paper record is filled from the product, converted at 300 pixels an inch, and then stored on
 * the page together with the resulting size. After a change of size, refitToPaper adjusts the two
 * page rects first, then the ground, then declares the sheet the design, and adjusts the photo
 * areas last.
 */
#include "Kv4Prj/framework/paper/sheets.h"

#include <algorithm>
#include <cmath>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

using namespace ProjectEngine;

namespace {

bool hasGroundForAHalf(IKv4PrjPage& spread) {
    IKvPrjObjBase* held = nullptr;
    // The call returns one object and hands out a second through the pointer. Both are adopted, so
    // neither reference leaks, and either may be null.
    const auto first = adopt(spread.QueryBgSpreadObjEx(&held)), second = adopt(held);
    return (first && isInRightHalf(*first)) || (second && isInRightHalf(*second));
}

}  // namespace

void takePaperFrom(Rovenqua::IOrderProduct& product, KV4_PAPER& paper) {
    tagDSIZE page = {paper.width, paper.height};
    product.GetPageSize(page);
    paper.width = page.cx;
    paper.height = page.cy;
    product.GetBodyBleedRect(paper.bleed);
    paper.bindingWidth = product.GetBookBindingSize();

    char16_t name[kPathUnits] = {};
    uint32_t capacity = kPathUnits;
    product.GetName(name, &capacity);
    paper.setName(name);
}

__tag_size pixelsOf(const KV4_PAPER& paper, bool spread) {
    const auto pixels = [](double inches) { return toI32(std::floor(inches * kPixelsAnInch + 0.5)); };
    const tagDSIZE sheet = sheetOf(paper);
    // A spread is doubled before rounding. A sheet of 6.125 inches gives 1838 pixels, but its
    // spread gives 3675, not 3676.
    return {pixels(spread ? 2 * sheet.cx : sheet.cx), pixels(sheet.cy)};
}

void setSheet(IKv4PrjPage& page, const KV4_PAPER& paper, bool spread) {
    const __tag_size pixels = pixelsOf(paper, spread);
    tagPaperInfo_v2 sheet;
    PH::InitPaperInfo(pixels.cx, pixels.cy, sheet);
    page.SetPaper(paper);
    page.GetPePage()->SetPaperInfo(&sheet);
}

void setDesignSheet(IKv4PrjPage& page, const KV4_PAPER& paper) {
    setSheet(page, paper);
    PH::SetCurPaperAsDesign(page.GetPePage());
}

void coverSheetWithGround(IKv4BookPage& page) {
    IPage* background = page.GetBackgroundPage();
    const auto ground = adopt(background ? background->RetainSubObject(0) : nullptr);
    tagDRECT bounds{};
    if (!ground || !(isNamed(*ground, "bg") || isNamed(*ground, "bgSpread")) || !ground->GetDBoundRect(&bounds)) return;
    const LocksLifted free(ground.get());
    const __tag_size sheet = page.GetFullSize();
    constexpr double kSmall = 0.02;
    // Half of a spread may have a ground of its own.
    const bool centred = std::abs(bounds.left + bounds.right - sheet.cx) < kSmall * sheet.cx;
    // A design is scaled by one side of the paper. Where it leaves a border even there, the border belongs to it.
    const double across = sheet.cx / sizeOf(bounds).cx, down = sheet.cy / sizeOf(bounds).cy;
    // On a sheet of 1800 x 1800, a ground of 1800 x 1500 has across 1 and down 1.2. In vertical
    // mode across is tested, so it is zoomed by 1.2; in another mode down exceeds 1.02 and the
    // border stays.
    const bool bordered = (background->GetScalableMode() == kScaleVertical ? across : down) > 1 + kSmall;
    if (const double factor = std::max(across, down); centred && !bordered && factor > 1) zoom(ground, factor);
}

void refitToPaper(IKv4BookPage& page) {
    KVPRJ::AdjustKvPageFgRect(&page);
    KVPRJ::AdjustKvPageBgRect(&page);
    if (hasGroundForAHalf(page))
        page.UpdateKvBkgObjRect();
    else
        coverSheetWithGround(page);
    PH::SetCurPaperAsDesign(page.GetPePage());
    KVPRJ::AdjustKvPagePhotoAreas(&page);
}
