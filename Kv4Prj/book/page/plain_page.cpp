// Who the page is, and its paper.

#include "Kv4Prj/book/page/plain_page.h"

#include <cmath>

using namespace ProjectEngine;

IKv4PrjPage* NewPlainPage() { return new CKv4PrjPage(nullptr, nullptr); }

IKv4Prj* CKv4PrjPage::RetainParentPrj() {
    // Either way the caller gets a reference of its own to release.
    return m_parent ? share(m_parent).Detach() : CreateKv4Prj(PH::GetPrj(m_page));
}

int32_t CKv4PrjPage::Attach(IPage* page) {
    m_page = page;
    return 1;
}

void CKv4PrjPage::Lock(int32_t lock) {
    if (m_page) m_page->Lock(lock != 0);
}

// Here 1 is failure, as with a null `clone`. The copy gets no parent, so RetainParentPrj on it
// goes by the copied page's document.
int32_t CKv4PrjPage::Clone(IKv4PrjPage** clone) {
    if (!clone) return 1;
    *clone = new CKv4PrjPage(nullptr, adopt(PH::CopyPePage(m_page)));
    return 0;
}

int32_t CKv4PrjPage::GetName(CQuvStringW& name) {
    if (nameBegins(m_page, "Cover")) {
        name = u"C";
        return 1;
    }
    // The index counts from 0, so 2 gives "3". A page that is not found in the project leaves
    // `name` as it was.
    const int32_t index = PH::GetPePageIndex(m_parent ? m_parent->GetPePrj() : PH::GetPrj(m_page), m_page);
    if (index < 0) return 0;
    name = MWFormat(u"%d", index + 1);
    return 1;
}

int32_t CKv4PrjPage::SetPaper(const KV4_PAPER& paper) {
    if (!m_page) return 0;
    SetPropString(u"papername", paper.name);
    SetPropDouble(u"paperwidth", paper.width);
    SetPropDouble(u"paperheight", paper.height);
    SetPropDouble(u"paperbndw", paper.bindingWidth);
    SetPropInt(u"paperorifixed", paper.orientationFixed);
    SetPropInt(u"paperspecid", static_cast<int32_t>(paper.specId));
    SetPropString(u"paperbleed", edgesAsText(paper.bleed));
    return 1;
}

// Answers 1 for a page without a paper record too; width and height are then 0, so _GetPaper also
// tests the size before it settles for this record.
int32_t CKv4PrjPage::GetPaper(KV4_PAPER& paper) {
    if (!m_page) return 0;
    paper.setName(GetPropString(u"papername"));
    paper.width = GetPropDouble(u"paperwidth", 0);
    paper.height = GetPropDouble(u"paperheight", 0);
    paper.bindingWidth = GetPropDouble(u"paperbndw", 0);
    paper.orientationFixed = GetPropInt(u"paperorifixed", 0);
    paper.specId = static_cast<uint32_t>(GetPropInt(u"paperspecid", 0));
    CKV4StrTool::Str2DRect(GetPropString(u"paperbleed"), paper.bleed);
    return 1;
}

void CKv4PrjPage::_GetPaper(KV4_PAPER& paper) {
    if (GetPaper(paper) && !sheet::hasSize(paper)) adopt(RetainParentPrj())->GetPaper(paper);
}

int32_t CKv4PrjPage::SetMargin(const KV4_MARGIN& margin) {
    if (!m_page) return 0;
    SetPropString(u"pagemargin", edgesAsText(margin.margins));
    SetPropInt(u"marginunit", margin.unit);
    return 1;
}

int32_t CKv4PrjPage::GetMargin(KV4_MARGIN& margin) {
    if (!m_page) return 0;
    CKV4StrTool::Str2DRect(GetPropString(u"pagemargin"), margin.margins);
    margin.unit = GetPropInt(u"marginunit", kMarginInPercent);
    return 1;
}

__tag_size CKv4PrjPage::GetCutError() {
    constexpr double kInches = 0.12;
    constexpr int32_t kUsualDpi = 300;
    const auto product = productOf(GetAppFrameWork(), sheet::paperOf(*this).specId);
    // At 300 dots per inch, which is also assumed without a product, this is 300 * 0.12 = 36
    // pixels.
    const int32_t pixels = toI32((product ? product->GetDPI() : kUsualDpi) * kInches);
    return {pixels, pixels};
}

int32_t CKv4PrjPage::IsNeedShowAssist(int32_t kind) {
    if (kind == kAssistNoPhoto) return IsPageHaveNoUserImg();
    return kind == kAssistBlankPage && logoFlagOf(*this) == kBlankBeforeLogoPage;
}

// Looks at kPageTestAddToBook alone and lets the other tests pass. The page's own paper record is
// compared with the paper of the framework's current project; without such a project the answer is
// 0.
int32_t CKv4PrjPage::TestPEPage(uint32_t tests) {
    if (!(tests & kPageTestAddToBook)) return 1;
    IKv4Prj* project = GetAppFrameWork() ? GetAppFrameWork()->GetCurPrj() : nullptr;
    KV4_PAPER own, wanted;
    if (!GetPaper(own) || !project) return 0;
    project->GetPaper(wanted);
    // Equal size and name are enough, whatever the bleed.
    if (own.width == wanted.width && own.height == wanted.height && CKV4StrTool::EqualI(own.name, wanted.name))
        return 1;
    constexpr double kTolerance = 0.0005;
    // Otherwise the page together with its bleed must fill the wanted size: a width of 210 with 3
    // on the left and 3 on the right fits a wanted 216. The names no longer count here.
    return std::abs(own.bleed.left + own.bleed.right + own.width - wanted.width) < kTolerance &&
           std::abs(own.bleed.top + own.bleed.bottom + own.height - wanted.height) < kTolerance;
}
