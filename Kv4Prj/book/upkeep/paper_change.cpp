/*
 * Saves the placement of the user's objects before a page's paper changes, and restores it
 * afterwards for those that do not know the new shape. What an object knows is its ratio range:
 * the old shape is added to it before the change, and the new shape is tested against it.
 * CPrePostSetPaper does this between explicit Begin and End calls, CPrePostSetPaperOld between its
 * constructor and destructor. Both then pull movable objects back into the page, as a placement
 * from another shape may lie outside.
 */
#include "Kv4Prj/book/upkeep/paper_change.h"

#include <cmath>
#include <vector>

#include "Kv4Prj/book/page/plain_page.h"
#include "Kv4Prj/book/upkeep/ratio_range.h"
#include "platform/rect.h"

using namespace ProjectEngine;

namespace {

using Snapshots = std::vector<PH::CSaveObjInfo>;

// The wrapper lives only for the one call, so a visitor that keeps something must keep the
// document object, as the snapshots do.
template <class Visit>
void forEachUserObject(IPage* page, Visit visit) {
    std::vector<IObject*> objects;
    PH::EnumPageObjs(page, objects, true, false);
    for (IObject* object : objects)
        if (const auto wrapper = wrapPlainly(object); !isTemplateObject(*wrapper)) visit(*wrapper);
}

void bringBackIntoPage(IPage* page) {
    std::vector<IObject*> objects;
    PH::EnumPageObjs(page, objects, false, true);
    for (IObject* object : objects)
        if (object->IsVisible() && !object->IsLocked() && wrapOuter(object)->CanMove())
            CPETransInfoHelper::LimitPeObjRect(page, object);
}

// Of the page that the user's objects lie on.
double foregroundRatio(IKv4PrjPage& page) {
    if (!page.GetForegroundPage()) return ratioOf(page.GetFullSize());
    const __tag_rect rect = page.GetForegroundRect();
    return ratioOf({widthOf(rect), heightOf(rect)});
}

// In paper units; nothing for a page without paper.
tagDSIZE sheetOf(IKv4PrjPage& page) {
    const KV4_PAPER paper = sheet::paperOf(page);
    if (paper.width <= 1) return {};
    tagDSIZE sheet = sheetOf(paper);
    // An inner page spans several sheets: with a spread count of 2, a sheet of 210 by 297 becomes
    // 420 by 297.
    if (IsBookInnerPage(page)) sheet.cx *= page.GetSupportBgSpreadCount();
    return sheet;
}

// A page fresh from a file names its paper, but has the size of some design. The user has never seen his objects so,
// and what a snapshot kept of them would replace the placement that he saved.
bool liesOnItsPaper(IKv4PrjPage& page, tagDSIZE sheet) {
    constexpr double kRounding = 3;
    const __tag_size pixels = page.GetFullSize();
    // The test for a width comes first, as a page without paper has an empty sheet and would
    // divide by zero. For a sheet of 200 by 100 and a page 1000 pixels high, widths from 1997 to
    // 2003 pass.
    return sheet.cx > 0 && std::abs(pixels.cx - pixels.cy * sheet.cx / sheet.cy) <= kRounding;
}

bool haveSameShape(__tag_size a, __tag_size b) {
    // Without a height there is no ratio; two such sizes count as the same shape.
    if (a.cy == 0 || b.cy == 0) return a.cy == b.cy;
    return std::abs(ratioOf(a) - ratioOf(b)) < 0.0001;
}

CKVAutoPtr<IKvPrjObjBase> backgroundOf(IPage* page) { return adopt(CKv4PrjPage(nullptr, page).QueryBgSpreadObj()); }

}  // namespace

struct PH::CPrePostSetPaper::State {
    CKVAutoPtr<IKv4PrjPage> page;
    bool hadPaper = false;
    // Means something only when hadPaper is true; End tests that first.
    double ratio = 0;
    Snapshots snapshots;
};

PH::CPrePostSetPaper::CPrePostSetPaper(IKv4PrjPage* page) {
    if (!page || !page->GetPePage()) return;
    m_state = std::make_unique<State>();
    m_state->page = page;
}

// Defined here because the unique_ptr can delete State only where the type is complete.
PH::CPrePostSetPaper::~CPrePostSetPaper() = default;

void PH::CPrePostSetPaper::Begin() {
    if (!m_state) return;
    State& before = *m_state;
    IKv4PrjPage& page = *before.page;
    before.hadPaper = liesOnItsPaper(page, sheetOf(page));
    if (!before.hadPaper) return;
    before.ratio = foregroundRatio(page);
    forEachUserObject(page.AutoGetFgPage(), [&](IKvPrjObjBase& object) {
        if (!object.GetEnable() || !object.GetVisible()) return;
        // The object was seen in this shape, so the shape joins its range before anything moves.
        // Begin does not know the new paper and therefore saves each enabled, visible object; End
        // chooses among them.
        widenRatioRange(object, before.ratio);
        before.snapshots.emplace_back().SaveInfo(object.GetPeObj());
    });
}

void PH::CPrePostSetPaper::End() {
    if (!m_state) return;
    State& before = *m_state;
    IKv4PrjPage& page = *before.page;
    // The holders are refitted first, because the ratio below is measured on the foreground
    // rectangle.
    KVPRJ::AdjustKvPageFgRect(&page);
    KVPRJ::AdjustKvPageBgRect(&page);
    for (IPage* part : {page.GetPePage(), page.GetForegroundPage(), page.GetBackgroundPage()})
        PH::SetCurPaperAsDesign(part);

    constexpr double kSameShape = 0.001;
    // From 2000 by 1000 to 1500 by 1000 the ratio falls from 2 to 1.5: an object with the range 2
    // to 2 is put back, one with 1.4 to 2 stays where the new paper left it.
    if (const double ratio = foregroundRatio(page); before.hadPaper && std::abs(ratio - before.ratio) > kSameShape) {
        for (PH::CSaveObjInfo& snapshot : before.snapshots)
            if (!ratioRangeCovers(*wrapPlainly(snapshot.GetPeObj()), ratio)) snapshot.RestoreInfo();
        bringBackIntoPage(page.AutoGetFgPage());
    }
    before.snapshots.clear();
    page.UpdateKvBkgObjRect();
}

struct PH::CPrePostSetPaperOld::State {
    CKVAutoPtr<IPage> page;
    __tag_size size;
    CKVAutoPtr<IKvPrjObjBase> background;
    Snapshots snapshots;
};

PH::CPrePostSetPaperOld::CPrePostSetPaperOld(IPage* page, const tagPaperInfo_v2& newPaper) {
    if (!page) return;
    m_state.reset(new State{share(page), paperSizeOf(*page), {}, {}});
    const __tag_size newSize{newPaper.width, newPaper.height};
    if (haveSameShape(m_state->size, newSize)) return;
    m_state->background = backgroundOf(page);
    forEachUserObject(page, [&](IKvPrjObjBase& object) {
        widenRatioRange(object, ratioOf(m_state->size));
        // Here the new paper is known beforehand, so only objects that do not cover its shape are
        // saved.
        if (!ratioRangeCovers(object, ratioOf(newSize))) m_state->snapshots.emplace_back().SaveInfo(object.GetPeObj());
    });
}

PH::CPrePostSetPaperOld::~CPrePostSetPaperOld() {
    // Measures the paper that the page has now, not the one announced, so nothing is restored when
    // the change did not take place.
    if (!m_state || haveSameShape(m_state->size, paperSizeOf(*m_state->page))) return;
    for (PH::CSaveObjInfo& snapshot : m_state->snapshots) snapshot.RestoreInfo();
    bringBackIntoPage(m_state->page);
    if (objectOf(m_state->background) != objectOf(backgroundOf(m_state->page)))
        KVPRJ::UpdateKvBkgObjRect(m_state->background);
}
