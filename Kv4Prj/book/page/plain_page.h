/*
 * Wraps one document page as a project page and works out its printed rectangles. The foreground,
 * background and spine are holder objects found by name, and the page inside a holder is reached
 * through that object. The rectangles build on one another: the full size gives the rectangle
 * without binding, and that gives the foreground. The functions in sheet do this arithmetic and
 * call back into the page for its size, paper and margin. Without a document page the size is zero
 * and merging gives no bitmap.
 */
#pragma once

// The page that holds a document page. Book pages are laid over it.

#include "Kv4Prj/book/inside.h"
#include "Kv4Prj/book/page/sheet.h"

class CKv4PrjPage final : public KvObject<IKv4PrjPage> {
public:
    // The document page goes into a smart pointer through share, whereas the parent is kept as a
    // bare pointer without a reference being taken here.
    CKv4PrjPage(IKv4Prj* parent, ProjectEngine::IPage* page) : m_page(share(page)), m_parent(parent) {}

    // Hands out the bare pointer that m_page holds, so it can be null, and callers such as
    // sheet::merge test it first.
    ProjectEngine::IPage* GetPePage() override { return m_page; }
    IKv4Prj* GetParentPrj() override { return m_parent; }
    IKv4Prj* RetainParentPrj() override;
    int32_t Attach(ProjectEngine::IPage* page) override;
    // Detaching is attaching null, so Attach must go on accepting null.
    int32_t Detach() override { return Attach(nullptr); }
    // The null test comes first, so a page without a document page answers 0 instead of being
    // dereferenced.
    int32_t IsLocked() override { return m_page && m_page->IsLocked(); }
    void Lock(int32_t lock) override;
    int32_t Clone(IKv4PrjPage** clone) override;
    int32_t GetName(CQuvStringW& name) override;
    // The type depends on nothing but whether a document page is there.
    uint32_t GetPageType() override { return m_page ? kPageTypeInner : kPageTypeNone; }

    int32_t SetPaper(const KV4_PAPER& paper) override;
    int32_t GetPaper(KV4_PAPER& paper) override;
    // The project's paper when the page has none.
    void _GetPaper(KV4_PAPER& paper);
    int32_t SetMargin(const KV4_MARGIN& margin) override;
    int32_t GetMargin(KV4_MARGIN& margin) override;
    // A zero size is a valid answer for the callers: sheet::withoutBinding turns it into an empty
    // rectangle, and sheet::merge stops at that.
    __tag_size GetFullSize() override { return m_page ? paperSizeOf(*m_page) : __tag_size{}; }
    // One page across, with the top edge rounded up: a top bleed of 37.5 pixels puts the edge at
    // 38.
    __tag_rect GetRectWithoutBinding() override { return sheet::withoutBinding(*this, 1, sheet::Top::RoundedUp); }
    __tag_size GetCutError() override;
    // Top and bottom margins in percent are taken from the height here: 10 percent of a cut of
    // 2400 by 1600 is 240 at the sides and 160 above and below.
    __tag_rect GetForegroundRect() override { return sheet::foreground(*this, 1, sheet::Percent::OfEachSide); }
    int32_t CalPhotoLayoutMargin() override { return 0; }

    // Goes through the holder object, as do the background and spine getters below, so the page
    // and the object they report belong together.
    ProjectEngine::IPage* GetForegroundPage() override { return PH::GetPlPage(GetForegroundObj()); }
    ProjectEngine::IObject* GetForegroundObj() override { return holder("foreground"); }
    ProjectEngine::IPage* GetBackgroundPage() override { return PH::GetPlPage(GetBackgroundPlObj()); }
    ProjectEngine::IObject* GetBackgroundPlObj() override { return holder("background"); }
    ProjectEngine::IPage* GetSpinePage() override { return PH::GetPlPage(GetSpinePlObj()); }
    ProjectEngine::IObject* GetSpinePlObj() override { return holder("spine"); }

    int32_t RemoveObj(IKvPrjObjBase* object) override;
    int32_t QueryAllObjs(KvObjectList& objects) override;
    IKvPrjObjBase* QueryCurObj() override;
    int32_t SetCurObj(IKvPrjObjBase* object) override;
    int32_t CanAddObjs() override { return 1; }
    // There is nothing to prepare for this kind of page. sheet::merge calls it before it measures
    // the page and ignores the answer.
    int32_t PrepareForOut() override { return 0; }
    // Shares one search with QueryImgTxtObjs; the flag decides whether texts are listed too.
    int32_t QueryUserImgObjs(KvObjectList& objects) override { return queryCells(objects, false); }
    int32_t QueryImgTxtObjs(KvObjectList& objects) override { return queryCells(objects, true); }
    int32_t QueryTxtObjs(KvObjectList& objects) override;
    int32_t QueryOriginImgObjs(KvObjectList& objects);
    int32_t GetUserImgFiles(std::vector<CQuvStringW>& files) override;
    int32_t GetOriginImgFiles(std::vector<CQuvStringW>& files) override;
    int32_t CopyImgAndText(IKv4PrjPage* source) override;
    int32_t IsPageHaveNoUserImg() override { return 0; }
    int32_t IsNeedShowAssist(int32_t kind) override;
    int32_t IsPageEmpty(int32_t) override;
    int32_t TestPEPage(uint32_t tests) override;

    // Counts a list that is put together anew for this call, so a loop should not expect an
    // earlier count to hold after an insertion or removal.
    int32_t GetFgObjsCount() override { return countOf(foregroundObjects()); }
    IKvPrjObjBase* QueryFgObj(int32_t index) override;
    int32_t InsertObjInFg(int32_t index, IKvPrjObjBase* object) override;
    int32_t RemoveObjInFg(int32_t index) override;
    int32_t GetBgObjsCount() override { return countOf(backgroundObjects()); }
    IKvPrjObjBase* QueryBgObj(int32_t index) override;
    int32_t InsertObjInBg(int32_t index, IKvPrjObjBase* object) override;
    int32_t RemoveObjInBg(int32_t index) override;

    IKvPrjObjBase* QueryBgSpreadObj() override;
    IKvPrjObjBase* QueryBgSpreadObjEx(IKvPrjObjBase** second) override;
    int32_t UpdateKvBkgObjRect() override;
    int32_t GetSupportBgSpreadCount() override { return 1; }
    int32_t InsertBgSpreadObj(IKvPrjObjBase* background, int32_t enable) override;
    // There is room for one background, so the left one is taken, and the right one when left is
    // null. If both are given, right is not used.
    int32_t InsertBgSpreadObjEx(IKvPrjObjBase* left, IKvPrjObjBase* right, int32_t enable) override {
        return InsertBgSpreadObj(left ? left : right, enable);
    }

    // Here the scale fixes the size of the bitmap, and clip, which may be null, selects a part of
    // it.
    MBITMAP* MergePage(double scale, const __tag_rect* clip, int32_t mode) override {
        return sheet::merge(*this, scale, clip, mode);
    }
    // Here the size is given and the scale follows from it. A fit other than 0 keeps the
    // proportions of the page.
    MBITMAP* MergePage(int32_t width, int32_t height, int32_t fit) override {
        return sheet::merge(*this, {width, height}, fit);
    }

    int32_t GetPropInt(const char16_t* key, int32_t defaultValue) override;
    double GetPropDouble(const char16_t* key, double defaultValue) override;
    CQuvStringW GetPropString(const char16_t* key, const char16_t* defaultText = nullptr) override;
    int32_t SetPropInt(const char16_t* key, int32_t value) override;
    int32_t SetPropDouble(const char16_t* key, double value) override;
    int32_t SetPropString(const char16_t* key, const CQuvStringW& value) override;
    int32_t SetPropStruct(const char16_t* key, const void* record, uint32_t size) override;
    int32_t GetPropStruct(const char16_t* key, void* record, uint32_t size) override;

    ProjectEngine::IObject* GetCurObject() override { return PH::GetCur(m_page); }
    void SetCurObject(ProjectEngine::IObject* object) override;

private:
    ProjectEngine::IObject* holder(const char* name);
    ProjectEngine::IObject* flatBackground();
    int32_t behindBackground(int32_t index);
    std::vector<ProjectEngine::IObject*> foregroundObjects();
    std::vector<ProjectEngine::IObject*> backgroundObjects();
    int32_t queryCells(KvObjectList& objects, bool withTexts);

    CKVAutoPtr<ProjectEngine::IPage> m_page;
    // Not owned: the constructor stores the pointer as it comes.
    IKv4Prj* m_parent;
};
