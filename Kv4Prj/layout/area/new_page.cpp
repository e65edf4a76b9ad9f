// A page of empty cells for a set of photos.

#include "Kv4Prj/framework/module.h"
#include "Kv4Prj/layout/area/area.h"
#include "foundation/wide_string.h"

using namespace ProjectEngine;

namespace {

// The module file may name a fixed page for a number of photos.
int32_t findFixedPage(IKVDesignLayoutMgr& layouts, int32_t photos, IKVDesignLayoutMgr::Pages& pages) {
    IKv4Module* module = GetPrjLibImp()->GetActiveModule();
    if (!module || !module->GetPropInt(u"usedefaultlayout", 0)) return 0;
    // Three photos ask for usedefaultlayout_3_img; a missing entry gives id 0.
    return layouts.GetPLPageByPLID(module->GetPropInt(MWFormat(u"usedefaultlayout_%d_img", photos), 0), pages);
}

// Photos of mixed shapes give a second page.
CKVAutoPtr<IPage> firstOf(const IKVDesignLayoutMgr::Pages& found) {
    std::vector<CKVAutoPtr<IPage>> pages;
    // The pages arrive with a reference for the caller. All are adopted, so those after the first
    // are released here.
    for (IPage* page : found) pages.push_back(adopt(page));
    return pages.empty() ? CKVAutoPtr<IPage>() : pages.front();
}

CKVAutoPtr<IPage> emptyPage() {
    auto page = adopt(CKv4PrjFactory::GetInst()->CreatePage());
    PH::RemovePePageObjs(page);
    return page;
}

}  // namespace

// Gives one shape per photo in the same order, as pageOfLayout passes the array on with its count.
// A photo whose width or height is not known counts as 3000 x 2000.
std::vector<tagDSIZE> shapesOf(const IKvPrjObjSmartPhotoLayout::Photos& photos) {
    constexpr tagDSIZE kUsualPhoto{3000, 2000};
    std::vector<tagDSIZE> shapes;
    for (const SUBFRAME_FILE_NODE& photo : photos)
        shapes.push_back(photo.cx > 0 && photo.cy > 0 ? tagDSIZE{double(photo.cx), double(photo.cy)} : kUsualPhoto);
    return shapes;
}

// In background mode the number of photos does not matter. Otherwise it takes exactly one photo,
// PLBkgPrior set to 1, and a layout for which IsLayoutNeedUserImgBkg answers false.
bool CKvPrjSmartPhotoLayoutObj::wantsOneFullCell(const Photos& photos) {
    return IsBkgMode() || (photos.size() == 1 && GetPropInt(u"PLBkgPrior", 0) == 1 && !IsLayoutNeedUserImgBkg());
}

CKVAutoPtr<IPage> CKvPrjSmartPhotoLayoutObj::_QueryLayoutPePageForImgs(const Photos& photos) {
    const CQuvStringW id = GetLayoutAlgorithm();
    if (wantsOneFullCell(photos)) {
        // An empty list gives a page without the cell.
        auto page = pageWithOneCell(!photos.empty());
        wrapPage(page)->SetPropString(u"LayoutID", id.IsEmpty() ? CQuvStringW(kGridLayoutId) : id);
        return page;
    }

    const bool theme = IsThemeLayout();
    CKVAutoPtr<IPage> page = pageFromManager(id, photos, theme);
    // Without photos a missing page is no failure: an empty one is made instead. For a theme it is
    // returned before a LayoutID is filled in.
    if (!page && photos.empty()) {
        page = emptyPage();
        wrapPage(page)->SetPropInt(u"themepage", theme);
        if (theme) return page;
    }
    // A page that brings its own LayoutID keeps it.
    if (const auto settings = wrapPage(page); settings->GetPropString(u"LayoutID").IsEmpty())
        settings->SetPropString(u"LayoutID", id);
    return page;
}

CKVAutoPtr<IPage> CKvPrjSmartPhotoLayoutObj::pageWithOneCell(bool withCell) {
    auto page = emptyPage();
    if (!page || !withCell) return page;
    tagPaperInfo_v2 paper;
    PH::InitPaperInfo(GetSize(), paper);
    const auto cell = adopt(CKv4PrjFactory::GetInst()->CreateDemoImgObj());
    // The paper is set before the cell goes in, for the fit below is to the whole page.
    if (!cell || !page->SetPaperInfo(&paper) || !page->InsertObject(0, cell)) return {};
    CPETransInfoHelper::FitoutObjInPage(cell, kFitWholePage);
    if (IsBkgMode()) allowGestures(cell, false);
    return page;
}

CKVAutoPtr<IPage> CKvPrjSmartPhotoLayoutObj::pageFromManager(const CQuvStringW& id, const Photos& photos, bool theme) {
    IKVDesignLayoutMgr* layouts = s_GetDsgCntMgr();
    if (!layouts) return {};
    IKVDesignLayoutMgr::Pages found;
    // The answer can be ignored, as found stays empty without a fixed page. A fixed page goes
    // before a theme page, and the layout's own arrangement comes last.
    findFixedPage(*layouts, countOf(photos), found);
    if (found.empty() && theme) layouts->GetThemePage(countOf(photos), found);
    return found.empty() ? pageOfLayout(id, shapesOf(photos), GetFrSize()) : firstOf(found);
}

CKVAutoPtr<IPage> CKvPrjSmartPhotoLayoutObj::pageOfLayout(const CQuvStringW& id, const std::vector<tagDSIZE>& photos,
                                                          const tagDSIZE& frame) {
    const __tag_size area = GetSize();
    const tagDSIZE size{double(area.cx), double(area.cy)};
    IKVDesignLayoutMgr::Pages found;
    // The manager is not checked here: pageFromManager and switchTo do that before they get to
    // this call.
    s_GetDsgCntMgr()->GetPLPageByImgNum(id, countOf(photos), photos.data(), &size, frame, found,
                                        GetPropString(u"LayoutStyle"), false, 1);
    return firstOf(found);
}
