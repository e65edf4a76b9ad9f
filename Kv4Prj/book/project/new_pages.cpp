// New pages for a book, with its layout, frame and backgrounds.

#include "Kv4Prj/book/page/photo_areas.h"
#include "Kv4Prj/book/project/book_project.h"

using namespace ProjectEngine;

namespace {

// The four sides are filled in pairs, so the first equals the third and the second equals the
// fourth: percentMargin(2, 4) gives 2, 4, 2, 4.
KV4_MARGIN percentMargin(double across, double down) {
    KV4_MARGIN margin;
    margin.margins = {across, down, across, down};
    return margin;
}

// Answers the layout that the areas then have.
CQuvStringW giveLayoutAndFrame(IKv4BookPrj& book, const PhotoAreas& areas) {
    CQuvStringW algorithm, frame;
    if (areas.first) algorithm = areas.first->GetLayoutAlgorithm();
    // The book is asked only when the first area names no layout, because the call writes its
    // answer into algorithm and would otherwise replace the area's own. Without a first area
    // nothing is asked, the second area gets no layout either, and the answer is empty.
    const bool takesLayout = areas.first && algorithm.IsEmpty() && book.GetPhotoLayoutAlgorithmID(algorithm);
    const bool takesFrame = book.GetFrameObjID(frame);
    // Either pointer may be null. The frame does not depend on the layout: an area that keeps its
    // own layout still takes the book's frame.
    for (IKvPrjObjSmartPhotoLayout* area : {areas.first.get(), areas.second.get()}) {
        if (area && takesLayout) area->SetLayoutAlgorithm(algorithm);
        if (area && takesFrame) area->SetImgFrameID(frame);
    }
    return algorithm;
}

// False when photos found no place, as in a book that names no layout.
bool fill(IKvPrjObjSmartPhotoLayout* area, const CQuvStringW& style, const std::vector<SUBFRAME_FILE_NODE>& files) {
    // The style goes in before the photos, so that it is already set when AddImageFiles runs.
    if (area && !style.IsEmpty()) area->SetPropString(u"LayoutStyle", style);
    const bool filled = area && area->AddImageFiles(files, nullptr, 0);
    // An empty list counts as filled even where the area is missing, so a page may be made with
    // photos for one half only.
    return filled || files.empty();
}

// A layout may ask for one of its photos behind all others, over the whole page.
void spreadBackgroundFrames(IKv4BookPage& page) {
    HeldObjects cells;
    page.QueryUserImgObjs(cells);
    for (IKvPrjObjBase* cell : cells) {
        IObject* object = cell->GetPeObj();
        if (!isNamed(*object, "fr--bg")) continue;
        // The name is a mark that is used up here: once it reads "fr", the test above no longer
        // picks this cell on a later pass.
        object->SetIdentifier("fr");
        CPETransInfoHelper::FitoutObjInPage(object, kFitWholePage, page.GetPePage());
    }
}

// Gives either the photo or the id, never both. Without a background both stay as the caller had
// them.
void readBackground(IKvPrjObjBase* background, const CQuvStringW& storedId, CQuvStringW& id, CQuvStringW& photo) {
    if (!background) return;
    if (background->IsUserImg())
        photo = layerFileOf(*background);
    else
        id = storedId;
}

}  // namespace

IKv4BookPage* CKv4BookPrj::CreateInnerPage(int32_t second, int32_t index) {
    const int32_t count = GetInnerPagesCount();
    // An empty book has nothing to copy, and the modulo below would divide by zero.
    if (count == 0) return nullptr;
    // With six inner pages, index 8 copies page 2. A negative index copies page 1 when second is
    // set and page 0 otherwise; in a book with a single inner page the modulo turns that 1 into 0.
    const auto source = adopt(QueryInnerPage((index >= 0 ? index : second != 0) % count));
    auto page = cloneOf(*source);
    if (!page || !page->GetPePage()) return nullptr;
    page->Reset();
    return page.Detach();
}

// The first source that yields a page wins: the given page, then an emptied copy of an inner page,
// then a newly made one. The last is what a book without inner pages comes to, since
// CreateInnerPage answers null there.
CKVAutoPtr<IKv4BookPage> CKv4BookPrj::blankPage(int32_t index, bool twoHalves, IKv4PrjPage* templatePage) {
    if (auto given = adopt(_CreateBookPage(templatePage ? templatePage->GetPePage() : nullptr))) {
        given->SetMargin(percentMargin(0, 0));
        return given;
    }
    if (auto copy = adopt(CreateInnerPage(twoHalves, index))) return copy;
    auto seed = adopt(_CreateBookPage(adopt(CKv4PrjFactory::GetInst()->CreatePage())));
    if (!seed) return {};
    seed->GetPePage()->SetIdentifier("seedPage");
    // A page of two halves gets margins of 2, 4, 2, 4, any other 4 on every side.
    seed->SetMargin(percentMargin(twoHalves ? 2 : 4, 4));
    return seed;
}

// The id comes from the theme papers if they have one for this index, else from GetBkgObjID. With
// keepOwn the id is still looked up, but the page's main background is not replaced; the right
// half below is handled regardless.
void CKv4BookPrj::giveBackgrounds(IKv4BookPage& page, int32_t index, bool keepOwn) {
    // Read once, before the property may be raised to 1 below. That raise cannot bring in a second
    // background, which needs 2 or more.
    const int32_t inUse = GetPropInt(u"usebknum", 0);
    CQuvStringW id = GetPageThemePapers(index);
    if (id.IsEmpty()) {
        GetBkgObjID(id, index);
        if (inUse < 1) SetPropInt(u"usebknum", 1);
    }
    if (!keepOwn) KVPRJ::SetBackground4KVPage(&page, nullptr, nullptr, id);
    if (inUse < 2 || !IsButterflyBinding()) return;

    CQuvStringW rightId;
    // The right half takes the id after the left one, and the list wraps round: with three ids,
    // index 2 gives id 2 on the left and id 0 on the right.
    GetBkgObjID(rightId, index + 1);
    page.SetPropInt(u"BgSpreadMode", kBgBothHalves);
    if (!rightId.IsEmpty()) KVPRJ::SetRBackground4KVPage(&page, nullptr, nullptr, rightId);
}

IKv4BookPage* CKv4BookPrj::CreateEmptySmartPage(int32_t index, int32_t twoHalves, IKv4PrjPage* templatePage) {
    auto page = blankPage(index, twoHalves, templatePage);
    if (!page) return nullptr;
    const CQuvStringW algorithm = giveLayoutAndFrame(*this, queryPhotoAreas(*page, !templatePage, twoHalves));
    // This needs the layout the first area ends up with, so the areas come first. A page laid out
    // by "Enum" keeps the background it has.
    giveBackgrounds(*page, index, CKV4StrTool::EqualI(algorithm, u"Enum"));
    return page.Detach();
}

IKv4BookPage* CKv4BookPrj::CreateBookPageFromImgs(int32_t twoHalves, const std::vector<SUBFRAME_FILE_NODE>& leftFiles,
                                                  const std::vector<SUBFRAME_FILE_NODE>& rightFiles, int32_t,
                                                  int32_t index) {
    // Without a template page the new page is a copy of an inner page or a seed, already with
    // layout, frame and background.
    auto page = adopt(CreateEmptySmartPage(index, twoHalves, nullptr));
    if (!page) return nullptr;
    const CQuvStringW style = wholeText(*page->GetPePage(), &IPage::GetDescription);
    const PhotoAreas areas = queryPhotoAreas(*page, true, twoHalves);
    // If the left photos find no place, the right ones are not tried. The page is then let go by
    // its holder and the caller gets null, not a half-filled page.
    if (!fill(areas.first, style, leftFiles) || !fill(areas.second, style, rightFiles)) return nullptr;
    // Comes after both fills, so that it sees the cells as the photos left them.
    if (IsSmartEnumLayout()) spreadBackgroundFrames(*page);
    return page.Detach();
}

int32_t CKv4BookPrj::GetBkgObjID(CQuvStringW& id, int32_t index) {
    // Below 2 the book has one background for all pages, and the index plays no part.
    if (GetPropInt(u"usebknum", 0) < 2) return _GetPropStr(u"BK_BKGID", id);
    id = GetPageThemePapers(index);
    if (!id.IsEmpty()) return 1;
    std::vector<CQuvStringW> ids;
    CKV4StrTool::SplitString(propertyOf(*this, u"usebkguid"), u":", ids);
    // The split ids become the theme papers, so the next call with a valid index is answered by
    // the list above without splitting again.
    SetPageThemePapers(ids);
    if (ids.empty()) return _GetPropStr(u"BK_BKGID", id);
    // A negative index gets here even with a full list, because GetPageThemePapers answers it with
    // an empty id. The cast keeps the result inside the list: -1 becomes 4294967295, and modulo 4
    // that is 3.
    id = ids[static_cast<uint32_t>(index) % ids.size()];
    return !id.IsEmpty();
}

int32_t CKv4BookPrj::GetTemplateSpecifyPapers(CQuvStringW& leftId, CQuvStringW& rightId, CQuvStringW& leftPhoto,
                                              CQuvStringW& rightPhoto) {
    // Which two single pages lie open, only a project view could say.
    const auto spread = adopt(IsButterflyBinding() ? QueryCurKvPage() : nullptr);
    // A book of another binding, or one without a current page, answers 0 and leaves all four
    // strings untouched.
    if (!spread) return 0;
    const Backgrounds backgrounds = backgroundsOf(*spread);
    readBackground(backgrounds.left, spread->GetPropString(u"Page_BKG_ID"), leftId, leftPhoto);
    readBackground(backgrounds.right, spread->GetPropString(u"Page_BKG_ID2"), rightId, rightPhoto);
    return 1;
}
