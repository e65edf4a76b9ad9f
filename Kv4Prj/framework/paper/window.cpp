// A hard cover with a window, through which the photo of the first inner page shows.

#include <cstring>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/paper/object_edits.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/layout/manager.h"
#include "Kv4Prj/objects/objects.h"
#include "Kv4Prj/tools/edited_texts.h"
#include "foundation/paths.h"
#include "platform/rect.h"

using namespace ProjectEngine;
using Rovenqua::IOrderProduct;

namespace {

constexpr char kHole[] = "coverwhole";

// From the product's inches to the page's pixels, counted from the corner of the page with its binding.
bool areaInPage(IKv4PrjPage* page, IOrderProduct* product, int32_t (IOrderProduct::*area)(tagDRECT&), tagDRECT& rect) {
    if (!page || !product) return false;
    tagDRECT inches = {};
    tagDSIZE paper = {};
    // The two calls report in opposite ways: a nonzero result of the area getter is a failure,
    // while GetPageSize returns true on success.
    if ((product->*area)(inches) || !product->GetPageSize(paper)) return false;
    const __tag_size size = page->GetSize();
    return RT::GetZoomRect(paper, inches, {static_cast<double>(size.cx), static_cast<double>(size.cy)}, rect, false);
}

// A holder's page counts from its centre, and lies where its object does.
void moveIntoHolder(IPage& inner, tagDRECT& rect) {
    tagDRECT holder = {};
    // Without such an object the holder stays at zero, and the rect is moved by half the paper
    // alone.
    if (const auto object = adopt(inner.RetainPLObject())) object->GetDBoundRect(&holder);
    const tagPaperInfo_v2 paper = paperInfoOf(inner);
    // With a holder at 100 and a paper 400 wide, a left edge at 350 becomes 350 - 100 - 200 = 50,
    // counted from the holder's centre.
    RT::OffsetRect(rect, -holder.left - paper.width * 0.5, -holder.top - paper.height * 0.5);
}

void removeBackgroundFrames(IKv4PrjPage& page) {
    // Runs from the end, because removing an object shifts the indexes of those behind it.
    for (int32_t index = page.GetBgObjsCount() - 1; index >= 0; --index) {
        const auto object = adopt(page.QueryBgObj(index));
        if (object && std::strcmp(object->GetPeObj()->GetIdentifier(), "fr") == 0) page.RemoveObjInBg(index);
    }
}

}  // namespace

bool BKT::CallHolePicRectInPage(IKv4PrjPage* page, IOrderProduct* product, tagDRECT& rect) {
    return areaInPage(page, product, &IOrderProduct::GetImageRect, rect);
}

// The hole is scaled by the first inner page, not by the page passed in, so a book without inner
// pages gives false. The page passed in supplies its height for the shift below.
bool BKT::CallHoleRectInPage(IKv4PrjPage* page, IOrderProduct* product, tagDRECT& rect) {
    const BookPtr book = currentBook(m_module);
    const BookPagePtr first = adopt(book ? book->QueryInnerPage(0) : nullptr);
    if (!page || !areaInPage(first, product, &IOrderProduct::GetCoverHoleRect, rect)) return false;
    // The inner page lies centred in the height of the cover: with 2500 pixels against 2400, the
    // hole moves down by 50.
    RT::OffsetRect(rect, 0, (page->GetSize().cy - first->GetSize().cy) * 0.5);
    return true;
}

bool BKT::CallHolePicRectInSheet(IKv4PrjPage* page, IOrderProduct* product, tagDRECT& rect) {
    if (!CallHolePicRectInPage(page, product, rect)) return false;
    const __tag_rect cut = page->GetRectWithoutBinding();
    // Adds the offset of the cut area within the sheet. If the page is 1800 wide and its cut runs
    // from 30 to 1830, the rect moves right by 30.
    RT::OffsetRect(rect, cut.right - page->GetSize().cx, cut.bottom - page->GetSize().cy);
    return true;
}

void BKT::PlaceLayoutBehindWindow(IKv4PrjPage* page, IOrderProduct* product) {
    const auto layout = adopt(page ? page->QueryPhotoLayoutObj() : nullptr);
    tagDRECT rect;
    if (!layout || !CallHolePicRectInSheet(page, product, rect)) return;
    IObject* object = layout->GetPeObj();
    // A layout nested in a holder has a nearest page other than its outer one. Its rect must then
    // be counted from the holder's centre, or the photo would miss the window.
    if (IPage* nearest = PH::GetFPage(object); nearest && nearest != PH::GetPage(object))
        moveIntoHolder(*nearest, rect);
    CPETransInfoHelper::SetImgObjRect(object, rect);
}

void BKT::InitHardNotPrinteFrontInnerCoverObjs(IKv4BookPrj* book, IOrderProduct* product) {
    constexpr char kPatch[] = "innerWHIOLE_OBJ_ID";
    constexpr uint32_t kGrey = 0xD0D0D0;
    const BookPagePtr page = book ? coverPageOfType(*book, kPageTypeInnerFrontCover) : BookPagePtr();
    if (!page) return;
    // The patch is looked up by its identifier first, so repeated calls reuse one patch instead of
    // stacking new ones.
    auto patch = share(PH::FindObjByID(page->GetPePage(), kPatch));
    if (!patch) {
        patch = addImageObject(*page);
        if (!patch) return;
        patch->SetIdentifier(kPatch);
        showOnlyColour(*patch, kGrey);
    }
    patch->SetPadding(kGrey);

    // Seen from inside, the hole lies mirrored.
    if (tagDRECT hole; CallHoleRectInPage(page, product, hole)) {
        const __tag_rect cut = page->GetRectWithoutBinding();
        const double halfWidth = widthOf(cut) * 0.5, halfHeight = heightOf(cut) * 0.5;
        // Coordinates count from the middle of the cut area, and left and right change places.
        // With a cut 2000 wide, a hole from 1200 to 1600 becomes -600 to -200, while top and
        // bottom are merely shifted.
        CPETransInfoHelper::SetImgObjRect(
            patch, {halfWidth - hole.right, hole.top - halfHeight, halfWidth - hole.left, hole.bottom - halfHeight});
    }
    // The patch is placed but kept hidden, whether it was found or newly made.
    patch->Show(false);
}

void BKT::InitHardNotPrinteFrontOutCoverObjs(IKv4BookPrj* book, IOrderProduct* product) {
    const BookPagePtr front = book && product ? coverPageOfType(*book, kPageTypeOuterFrontCover) : BookPagePtr();
    if (!front) return;
    IPage* page = front->GetPePage();
    // A product without a window takes both window objects off the cover, so a book that changes
    // from a window to a plain hard cover keeps no trace of them.
    if (!hasWindow(product)) {
        for (const char* name : {kHole, "coverwholepic"})
            if (IObject* object = PH::FindObjByID(page, name)) page->RemoveObject(object);
        return;
    }

    IObject* hole = PH::FindObjByID(page, kHole);
    const BookPagePtr first = adopt(book->QueryInnerPage(0));
    if (!hole || !first) return;
    hole->Enable(false);
    KV4_PAPER paper;
    first->GetPaper(paper);
    const double sheetWidth = paper.bleed.left + paper.bleed.right + paper.width;
    tagDRECT rect;
    // The check on the width guards the division below it. A product without a usable hole leaves
    // the object where it was, though already disabled.
    if (sheetWidth <= 0 || !CallHoleRectInPage(front, product, rect)) return;
    const double inset = first->GetFullSize().cx * paper.bleed.left / sheetWidth + paper.bindingWidth;
    RT::OffsetRect(rect, -first->GetSize().cx * 0.5 - inset, -front->GetSize().cy * 0.5);
    CPETransInfoHelper::SetImgObjRect(hole, rect);
}

bool BKT::PrepareOutCoverHolePicData(IKv4BookPrj* book, IOrderProduct* product) {
    // Cover page 0 has to be the outer front cover. A null book or module, a product without a
    // window, or another type of page gives false before anything is changed.
    const BookPagePtr front = adopt(book && m_module && hasWindow(product) ? book->QueryCoverPage(0) : nullptr);
    if (!front || front->GetPageType() != kPageTypeOuterFrontCover) return false;
    IObject* hole = PH::FindObjByID(front->GetPePage(), kHole);
    if (!hole) return false;
    if (const BookPagePtr first = adopt(book->QueryInnerPage(0))) first->PrepareForOut();

    // This must stay a named variable: a nameless temporary would be destroyed at once, before the
    // layer's file name and path type are changed.
    const CTmpRemovePeObjFromParent detached(hole);
    PH::SetPeLayerFileName(hole, u"", true);
    if (ILayer* picture = PH::GetLayer(hole)) picture->SetPathType(kPathRelative);
    return true;
}

void BKT::UpdateNotPrintedCoverFirstInnerPageForThemeBook(IKv4PrjPage* page, std::vector<SUBFRAME_FILE_NODE> photos) {
    if (!page) return;
    // Its lock would keep out the photo that shows through the window.
    page->Lock(0);
    removeBackgroundFrames(*page);
    const auto layout = adopt(page->QueryPhotoLayoutObj());
    if (!layout) return;
    // Edited texts are read before the cells are cleared and carried back afterwards. In the other
    // order there might be none left to carry.
    const std::vector<EditedText> texts = editedTextsOn(*page);
    if (IPage* cells = layout->GetPhotoLayoutPePage()) {
        // The test looks at two letters, so both "bg" and "bgSpread" stay, while photos and other
        // objects of the layout go.
        removeObjectsIf(*cells, [](IObject& object) { return std::strncmp(object.GetIdentifier(), "bg", 2) != 0; });
        markThemePage(cells, false);
    }
    carryTexts(texts, *page);

    // Without a current book the frame ID stays empty and is still set, which replaces whatever
    // frame the layout had.
    CQuvStringW frame;
    if (const BookPtr book = currentBook(m_module)) book->GetFrameObjID(frame);
    layout->SetPropInt(kBehindWindowKey, 1);
    layout->SetLayoutAlgorithm(kGridLayoutId);
    layout->SetImgFrameID(frame);
    // The photos come last, so that they meet a layout that already has its mark, its grid
    // algorithm and its frame.
    LayPhotosBehindWindow(*layout, std::move(photos));
}

// The list is taken by value because an empty one gets the sample picture added, which must not
// show up at the caller. Without a framework the sample goes in with a size of 0 x 0.
void BKT::LayPhotosBehindWindow(IKvPrjObjSmartPhotoLayout& layout, std::vector<SUBFRAME_FILE_NODE> photos) {
    if (photos.empty()) {
        const CQuvStringW demo = CKvPath::GetDemoPicFile();
        IKv4FrameWork* framework = frameworkOf(m_module);
        const __tag_size size =
            framework ? framework->GetKvFileInfoCache()->GetImgFileDimensionAfterExifRotate(demo) : __tag_size{};
        photos.push_back({demo, size.cx, size.cy});
    }
    layout.AddImageFiles(photos, nullptr, 0xFFFF);
}
