/*
 * Turns paper, bleed, binding and margins, given in paper units or percent, into pixel rectangles
 * of a sheet, and renders the part that remains after the cut. The binding and bleed come off the
 * full size first, then the margins come off that cut to give the foreground. Merging scales the
 * cut, limits it to a clip or fits it to a size, and lets listeners know before the bitmap is
 * made. A second group of functions decides how far a fixed design must shrink on a narrower sheet
 * and where the height left over goes. Nothing is kept between calls; the page is asked afresh.
 */
#include "Kv4Prj/book/page/sheet.h"

#include <algorithm>
#include <cmath>

#include "Kv4Prj/book/inside.h"
#include "platform/rect.h"

using namespace ProjectEngine;

namespace {

// How far from an edge of the sheet, in its pixels, an object still reaches it.
constexpr double kRounding = 3;

// Papers and margins come from files. Within this limit, sums and differences of two sides fit 32 bits.
int32_t toPixel(double value) {
    // 1 << 29 is 536870912, so two clamped sides are at most 1073741824 apart, about half of what
    // a signed 32-bit number holds.
    constexpr int32_t kLimit = 1 << 29;
    return std::clamp(toI32(value), -kLimit, kLimit);
}

__tag_rect toPixels(double left, double top, double right, double bottom) {
    return {toPixel(left), toPixel(top), toPixel(right), toPixel(bottom)};
}

// Scales the corner alone and adds a size that is already settled. Were left and right rounded
// separately, the bitmap could come out a pixel wider or narrower than asked for.
__tag_rect scaledCorner(const __tag_rect& rect, double scale, double width, double height) {
    const int32_t left = toPixel(rect.left * scale), top = toPixel(rect.top * scale);
    return toPixels(left, top, left + width, top + height);
}

// An empty region ends here before the notification, so listeners hear of a merge only if
// rendering is about to be tried.
MBITMAP* mergeRegion(IKv4PrjPage& page, double scale, __tag_rect region, int32_t mode) {
    if (isEmpty(region)) return nullptr;
    KVPRJ::NotifyPreKvPageMerge(&page, scale, mode);
    return PH::CreatePePageDib(page.GetPePage(), scale, &region);
}

}  // namespace

// The result of GetPaper is not looked at: a new KV4_PAPER has zero width and height, which
// hasSize turns down if nothing was filled in.
KV4_PAPER sheet::paperOf(IKv4PrjPage& page) {
    KV4_PAPER paper;
    page.GetPaper(paper);
    return paper;
}

// Also guards the divisions by width and height in withoutBinding and margins.
bool sheet::hasSize(const KV4_PAPER& paper) { return paper.width > 0.1 && paper.height > 0.1; }

// Converts by proportion, without a fixed resolution. A sheet of 2550 by 2475 pixels for paper 8
// by 8, bleed 0.125 all round and binding 0.25 measures 8.5 by 8.25 units. The left edge is
// ceil(112.5) = 113 and the right edge 2550 - 112 = 2438; the top is 38 or 37 by the rounding
// asked for, the bottom 2438. Without a paper the full sheet is the answer.
__tag_rect sheet::withoutBinding(IKv4PrjPage& page, int32_t pagesAcross, Top rounding) {
    const auto [cx, cy] = page.GetFullSize();
    const KV4_PAPER paper = paperOf(page);
    if (!hasSize(paper)) return toPixels(0, 0, cx, cy);
    const tagDRECT& bleed = paper.bleed;
    const double binding = paper.bindingWidth;
    // Also where two pages meet in a fold, the sheet has the bleed of both.
    const double left = pagesAcross * bleed.left, right = pagesAcross * bleed.right;
    // Page width and bleed count once per page, the binding once per sheet.
    const double width = pagesAcross * paper.width + left + right + binding;
    const double height = paper.height + bleed.top + bleed.bottom;
    const double top = cy * bleed.top / height;
    // The sheet does not know on which side it will be bound, so the binding goes off both.
    return toPixels(std::ceil(cx * (left + binding) / width),
                    rounding == Top::RoundedUp ? std::ceil(top) : std::floor(top),
                    cx - std::floor(cx * (binding + right) / width), cy - std::floor(cy * bleed.bottom / height));
}

// Brings both units to percent and then applies them to the cut. A margin of 0.4 on paper 8 wide
// is 5 percent, which is 120 pixels of a cut 2400 wide. Margins in paper units need a paper;
// without one they are zero.
tagDRECT sheet::margins(IKv4PrjPage& page, const __tag_rect& cut, int32_t pagesAcross, Percent percent) {
    KV4_MARGIN margin;
    page.GetMargin(margin);
    tagDRECT share = margin.margins;
    const double width = widthOf(cut);
    double height = percent == Percent::OfTheWidth ? width : heightOf(cut);
    if (margin.unit == kMarginInPaperUnits) {
        const KV4_PAPER paper = paperOf(page);
        if (!hasSize(paper)) return {};
        const double across = pagesAcross * paper.width;
        share = {share.left * 100 / across, share.top * 100 / paper.height, share.right * 100 / across,
                 share.bottom * 100 / paper.height};
        // Shares taken from the paper's height must be applied to the height, even when percent
        // asks for the width. On a cut of 3600 by 2400, 5 percent would otherwise give 180 pixels
        // instead of 120.
        height = heightOf(cut);
    }
    return {width * share.left / 100, height * share.top / 100, width * share.right / 100, height * share.bottom / 100};
}

// Asks the page for its cut through the virtual call, so a page that computes it in its own way
// gets a foreground to match.
__tag_rect sheet::foreground(IKv4PrjPage& page, int32_t pagesAcross, Percent percent) {
    const __tag_rect cut = page.GetRectWithoutBinding();
    const tagDRECT margin = margins(page, cut, pagesAcross, percent);
    return toPixels(cut.left + margin.left, cut.top + margin.top, cut.right - margin.right, cut.bottom - margin.bottom);
}

tagDRECT sheet::foregroundFromCentre(IKv4PrjPage& page) {
    const __tag_rect rect = page.GetForegroundRect();
    const __tag_size full = page.GetFullSize();
    // With a foreground holder the origin is the middle of the foreground itself, so {100, 200,
    // 2300, 2200} becomes {-1100, -1000, 1100, 1000}. Otherwise it is the middle of the full page,
    // and uneven margins show up as uneven sides.
    const tagPOINT centre = page.GetForegroundObj()
                                ? tagPOINT{rect.left + widthOf(rect) / 2, rect.top + heightOf(rect) / 2}
                                : tagPOINT{full.cx / 2, full.cy / 2};
    const __tag_rect centred = moved(rect, -centre.x, -centre.y);
    return {double(centred.left), double(centred.top), double(centred.right), double(centred.bottom)};
}

double sheet::shareOfHeight(IPage* design, __tag_size sheet) {
    __tag_size designed{};
    // A design with several sizes knows what to do.
    if (!design || design->GetScalableMode() != kScaleFixed || !design->GetDesignSize(&designed)) return 1;
    // Keeps zero and negative sizes away from the divisions below.
    if (std::min({designed.cx, designed.cy, sheet.cx, sheet.cy}) <= 0) return 1;
    // The sheet's width to height divided by the design's: a design of 3600 by 2400 on a sheet of
    // 2400 by 2400 gives 2/3. Differences of up to 2 percent count as the same shape, and wider
    // sheets give 1.
    const double share = static_cast<double>(sheet.cx) * designed.cy / sheet.cy / designed.cx;
    constexpr double kSameShape = 0.98;
    return share < kSameShape ? share : 1;
}

double sheet::spareHeight(IKv4PrjPage& page, IObject& holder, __tag_size room) {
    // A saved book stays as its user has seen it.
    if (__tag_size present{}; holder.GetPLSize(&present) && present == room) return 0;
    // With a share of 2/3, a room 2400 high leaves 800 free.
    return room.cy * (1 - shareOfHeight(PH::GetPlPage(&holder), page.GetFullSize()));
}

// Looks through the background for objects at the top or bottom edge. Grounds are passed over,
// since they reach both and would hide the photo that decides. The size is read in the loop
// condition, before the body needs it.
double sheet::shareAbove(IKv4PrjPage& page) {
    IObject* holder = page.GetBackgroundPlObj();
    IPage* background = PH::GetPlPage(holder);
    __tag_size size{};
    bool top = false, bottom = false;
    for (int32_t index = 0; background && holder->GetPLSize(&size) && index < background->GetObjectCount(); ++index) {
        const auto object = adopt(background->RetainSubObject(index));
        tagDRECT bounds{};
        if (isGround(*object, size) || !object->GetDBoundRect(&bounds)) continue;
        top |= bounds.top <= kRounding;
        bottom |= bounds.bottom >= size.cy - kRounding;
    }
    // Both edges or neither give an even split; otherwise the bool itself becomes 0 or 1.
    return top == bottom ? 0.5 : bottom;
}

// Goes by name first, then by cover with 3 pixels of tolerance: on a sheet of 2400 by 1600, {2, 3,
// 2398, 1597} is a ground, but a top of 4 is not.
bool sheet::isGround(IObject& object, __tag_size sheet) {
    tagDRECT bounds{};
    return isNamed(object, "bg") || isNamed(object, "bgSpread") ||
           (object.GetDBoundRect(&bounds) && std::max(bounds.left, bounds.top) <= kRounding &&
            std::min(bounds.right - sheet.cx, bounds.bottom - sheet.cy) >= -kRounding);
}

MBITMAP* sheet::merge(IKv4PrjPage& page, double scale, const __tag_rect* clip, int32_t mode) {
    if (!page.GetPePage()) return nullptr;
    // Comes before the cut is read, so that the rectangle is that of the prepared page.
    page.PrepareForOut();
    const __tag_rect cut = page.GetRectWithoutBinding();
    if (isEmpty(cut)) return nullptr;
    __tag_rect region =
        scaledCorner(cut, scale, std::floor(widthOf(cut) * scale + 0.5), std::floor(heightOf(cut) * scale + 0.5));
    if (clip) {
        const __tag_rect part = toPixels(clip->left, clip->top, clip->right, clip->bottom);
        // The clip counts from the corner of the scaled cut. With that corner at (50, 50), a clip
        // of {0, 0, 100, 100} becomes {50, 50, 150, 150}, and what reaches beyond the cut falls
        // away.
        region = intersect(moved(part, region.left, region.top), region);
    }
    return mergeRegion(page, scale, region, mode);
}

MBITMAP* sheet::merge(IKv4PrjPage& page, __tag_size size, bool fit) {
    if (!page.GetPePage() || size.cx <= 0 || size.cy <= 0) return nullptr;
    page.PrepareForOut();
    const __tag_rect cut = page.GetRectWithoutBinding();
    if (isEmpty(cut)) return nullptr;
    if (fit) RT::GetFitInSize(size.cx, size.cy, widthOf(cut), heightOf(cut), size.cx, size.cy);
    // The width alone sets the scale, while the region keeps the pixel size settled above. The
    // empty test before it rules out a division by zero.
    const double scale = double(size.cx) / widthOf(cut);
    return mergeRegion(page, scale, scaledCorner(cut, scale, size.cx, size.cy), 1);
}

// withoutBinding takes the binding off both sides, so one is added back. In its example the cut is
// 2325 wide and a binding of 0.25 is 75 pixels, which makes 2400, the full 8 units of the page.
__tag_size IKv4PrjPage::GetSize() {
    const __tag_rect cut = GetRectWithoutBinding();
    const KV4_PAPER paper = sheet::paperOf(*this);
    const double width = paper.bindingWidth + paper.width + paper.bleed.left + paper.bleed.right;
    const double binding = width > 0 ? GetFullSize().cx * paper.bindingWidth / width : 0;
    return {toI32(widthOf(cut) + binding), heightOf(cut)};
}
