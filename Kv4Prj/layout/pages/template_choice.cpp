// Which of the template's pages a set of photos gets: of the wished style if there is one, else in turns; and rather
// one whose cells have the photos' shapes.

#include <algorithm>

#include "Kv4Prj/layout/pages/template_layout.h"
#include "foundation/string_tools.h"

using namespace ProjectEngine;

namespace {

using Photos = std::span<const tagDSIZE>;

// None stands for something without a measurable size and fits nothing.
enum class Shape { None, Portrait, Square, Landscape };

Shape shapeOf(double width, double height) {
    // Written as a negation so that NaN ends up here too, and the division below never sees a
    // height of 0.
    if (!(width > 0 && height > 0)) return Shape::None;
    const double ratio = width / height;
    // Both limits belong to Square: 0.9 and 1.1 are square, 720 by 900 (0.8) is a portrait.
    return ratio < 0.9 ? Shape::Portrait : ratio <= 1.1 ? Shape::Square : Shape::Landscape;
}

std::vector<Shape> shapesOfCells(IPage* page) {
    std::vector<Shape> shapes;
    for (const auto& cell : cellsOf(*adopt(CreateKv4Page(page)))) {
        // Starts at zero, so a rectangle that is not filled in gives Shape::None.
        tagDRECT rect{};
        CPETransInfoHelper::CalPeObjDRect(cell->GetPeObj(), rect);
        shapes.push_back(shapeOf(rect.right - rect.left, rect.bottom - rect.top));
    }
    return shapes;
}

// How the photos go into a page's cells, each into the first of its shape.
struct Fit {
    // Only equal shapes go together, so the order of cells and photos does not change the result.
    // A landscape and a portrait cell with two landscape photos leave one photo unplaced.
    Fit(IPage* page, Photos photos) {
        std::vector<Shape> left;
        for (const tagDSIZE& photo : photos) left.push_back(shapeOf(photo.cx, photo.cy));
        for (const Shape cell : shapesOfCells(page)) {
            ++cells;
            const auto photo = std::ranges::find(left, cell);
            // Without the check for None, a cell without a size would take a photo without one.
            if (cell != Shape::None && photo != left.end())
                left.erase(photo);
            else if (cell == Shape::Square)
                ++emptySquares;
        }
        unplaced = left.size();
    }
    int32_t cells = 0;
    size_t unplaced = 0;
    int32_t emptySquares = 0;  // into which any photo goes best
};

// Compares the whole descriptions without regard to case, so "3_2" and "3_2_L" are different here,
// although levelOf sees the same style number in both.
bool haveSameStyle(IPage& a, IPage& b) { return CKV4StrTool::EqualI(descriptionOf(a), descriptionOf(b)); }

// The order matters: from kOtherSide on the style number is the wished one, and GetData then takes
// the first candidate instead of the next in turn.
enum Level { kOtherStyle = 0, kOtherStyleSameSide = 7, kOtherSide = 8, kAnySide = 9, kExactly = 10 };

// For the wish "3_2_L" the page "3_2_L" is kExactly, "3_2" kAnySide, "3_2_R" kOtherSide and
// "3_1_L" kOtherStyleSameSide. The number of photos is not compared, as the pages were selected by
// it.
Level levelOf(const tagLAYOUT_STYLE_PROP& wanted, const tagLAYOUT_STYLE_PROP& page) {
    if (page.style != wanted.style) return page.side == wanted.side ? kOtherStyleSameSide : kOtherStyle;
    if (page.side == wanted.side) return kExactly;
    // The kAnySide reached through page and wanted is a side of the style; the bare one is the
    // level.
    return page.side == page.kAnySide || wanted.side == wanted.kAnySide ? kAnySide : kOtherSide;
}

// The best ones come first, and pages of one style stand together. Without a wish they keep the designer's order.
Level _GetMatchPageList(const std::vector<LayoutPage>& pages, const char16_t* text, std::vector<LayoutPage>& list) {
    Level best = kOtherStyle;
    if (ViewOf(text).empty()) {
        list = pages;
        return best;
    }
    const tagLAYOUT_STYLE_PROP wanted = s_ParseLayoutStyle(text);
    for (const LayoutPage& page : pages) {
        const Level level = levelOf(wanted, styleOf(*page));
        // Finds the first page of the same description, and the new one goes right behind it.
        // Three equally good pages A, B and C of one style thus end up as A, C, B.
        auto place = std::ranges::find_if(list, [&](const LayoutPage& other) { return haveSameStyle(*other, *page); });
        if (place != list.end()) ++place;
        // Only a strictly better page goes to the front, so among equals the designer's first one
        // stays first.
        list.insert(level > best ? list.begin() : place, page);
        best = std::max(best, level);
    }
    return best;
}

void setSize(IPage& page, const tagDSIZE& size) {
    tagPaperInfo_v2 paper;
    PH::InitPaperInfo(toI32(size.cx), toI32(size.cy), paper);
    page.SetPaperInfo(&paper);
}

// A page's single photo may come with a frame of its own, which must have its shape.
bool holdsPhoto(IPage& page, const PageRequest& request) {
    IObject* frame = PH::FindObjByID(&page, "fr--bg");
    if (!frame) return true;
    // The size is set on the template's own page, before the frame is measured.
    setSize(page, request.page);
    const auto wrapper = wrapOuter(frame);
    return isKind(wrapper, kKindFrame) && suits(*wrapper, request.photos[0]);
}

// Cells of another shape than their photo's are exchanged for the other page's. Photos go into the last cells.
void _AutoReplaceLayoutByImgSize(IPage& page, IPage& donor, Photos photos) {
    // Both lists are taken before anything is exchanged, so the positions stay comparable
    // throughout the loop.
    const Cells cells = cellsOf(*adopt(CreateKv4Page(&page))), others = cellsOf(*adopt(CreateKv4Page(&donor)));
    if (cells.size() != others.size()) return;
    // With three cells and two photos this is 1: the cells 1 and 2 get the photos 0 and 1.
    const size_t first = cells.size() - std::min(cells.size(), photos.size());
    for (size_t i = first; i < cells.size(); ++i) {
        auto *frame = as<IKvPrjObjFrame>(cells[i]), *other = as<IKvPrjObjFrame>(others[i]);
        if (!frame || !other || suits(*frame, photos[i - first])) continue;
        const double ratio = frame->GetShapeRatio(), otherRatio = other->GetShapeRatio();
        // Only a truly opposite cell helps, such as 1.5 for 0.67; a ratio of exactly 1 on either
        // side changes nothing.
        if (!(ratio > 1 && otherRatio < 1) && !(ratio < 1 && otherRatio > 1)) continue;
        IObject* old = frame->GetPeObj();
        // Taken before the removal, so that the copy gets the same place among the page's objects.
        // The copy is also made first: if it fails, the old cell stays.
        const int32_t index = PH::GetPeObjIndex(&page, old);
        const auto copy = adopt(other->GetPeObj()->Copy());
        if (copy && index >= 0 && page.RemoveObject(old)) page.InsertObject(index, copy);
    }
}

}  // namespace

// Nothing is random here: starting at the cursor, it takes the first page whose frame holds the
// photo. If none does, it comes round to the page it started with. The candidates must not be
// empty.
size_t TemplateLayout::_GetRandPageIndex(const PageRequest& request, const Candidates& candidates) {
    size_t& cursor = m_cursors[0];
    size_t pick = cursor % candidates.size();
    for (size_t tries = 0; tries < candidates.size() && !holdsPhoto(*candidates[pick], request); ++tries)
        pick = (pick + 1) % candidates.size();
    cursor = pick;
    // Moves the cursor on to the next style. The limit ends the loop when all candidates have one
    // style, and the cursor is then back at the pick.
    for (size_t moves = 0; moves < candidates.size(); ++moves) {
        const size_t last = std::exchange(cursor, (cursor + 1) % candidates.size());
        if (!haveSameStyle(*candidates[last], *candidates[cursor])) break;
    }
    return pick;
}

size_t TemplateLayout::nextStyle(int32_t photos, const Candidates& candidates) {
    // There are 50 cursors, so from 50 photos on there are no turns and the first candidate is
    // taken.
    if (photos >= std::ssize(m_cursors)) return 0;
    // The list may be shorter than at the last request, hence the remainder.
    size_t pick = m_cursors[photos] % candidates.size();
    while (pick + 1 < candidates.size() && haveSameStyle(*candidates[pick], *candidates[pick + 1])) ++pick;
    m_cursors[photos] = (pick + 1) % candidates.size();
    return pick;
}

std::vector<LayoutPage> TemplateLayout::GetData(const PageRequest& request) {
    // Must come first, as the largest number of cells below is taken from the pages it reads.
    GetLayout();
    const auto wanted = std::min(static_cast<int32_t>(request.photos.size()), GetMaxSupportCellCount());
    if (wanted <= 0) return {};
    // There is always such an entry, because wanted is at most the largest key. With pages for 2
    // and 4, three photos get 4, and so do sixty.
    const int32_t count = m_pages.lower_bound(wanted)->first;
    const Photos photos = request.photos.first(std::min(request.photos.size(), static_cast<size_t>(count)));

    const tagLAYOUT_STYLE_PROP style = s_ParseLayoutStyle(request.style);
    Candidates candidates;
    const Level level = _GetMatchPageList(pagesFor(style.photos > 0 ? style.photos : count), request.style, candidates);
    // An exact request without a wish ends here too, since its level is kOtherStyle.
    if (candidates.empty() || (request.exact && level != kExactly)) return {};
    const bool single = count == 1;
    size_t pick = 0;
    if (level >= kOtherSide) {
        // The best candidate is kept unless its own frame does not suit the single photo.
        if (single && !holdsPhoto(*candidates[0], request)) pick = _GetRandPageIndex(request, candidates);
    } else {
        pick = single ? _GetRandPageIndex(request, candidates) : nextStyle(count, candidates);
    }

    // The picked page, or one of its style that fits better.
    const LayoutPage picked = candidates[pick];
    const auto copyOf = [&](IPage& page) {
        return request.exact ? adopt(page.Copy()) : _CreatePhotoLayoutPage(request.page, page);
    };
    const auto measure = [&](IPage& page) {
        setSize(page, request.page);
        return Fit(&page, photos);
    };
    Fit bestFit = measure(*picked);
    LayoutPage best = picked, donor, result;
    if (bestFit.cells == count && bestFit.unplaced == 0) result = copyOf(*picked);
    // The first other page of the style that takes all photos ends the search. The donor is simply
    // the first other one, while best matters only to an exact request.
    for (size_t i = 0; i < candidates.size() && !result; ++i) {
        if (i == pick || !haveSameStyle(*candidates[i], *picked)) continue;
        const Fit fit = measure(*candidates[i]);
        if (fit.cells == count && fit.unplaced == 0) result = copyOf(*candidates[i]);
        if (!donor) donor = candidates[i];
        if (fit.cells != count || bestFit.cells != count) continue;
        // Fewer unplaced photos are better; with equally many, more empty squares are.
        if (fit.unplaced > bestFit.unplaced ||
            (fit.unplaced == bestFit.unplaced && fit.emptySquares <= bestFit.emptySquares))
            continue;
        best = candidates[i];
        bestFit = fit;
    }
    if (!result && request.exact) {
        result = adopt(best->Copy());
    } else if (!result) {
        result = _CreatePhotoLayoutPage(request.page, *picked);
        const tagLAYOUT_STYLE_PROP own = styleOf(*picked);
        // Cells are exchanged only if neither the wish nor the picked page is for a whole page.
        if (result && donor && !style.wholePage && !own.wholePage && own.style != 0)
            _AutoReplaceLayoutByImgSize(*result, *donor, photos);
    }
    return result ? std::vector<LayoutPage>{result} : std::vector<LayoutPage>();
}
