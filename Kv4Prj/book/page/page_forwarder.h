/*
 * Owns an inner page and passes calls to it, so that derived classes override just what the book
 * changes. If there is no inner page, the forwards answer with 0, null, an empty structure or the
 * caller's default and leave output arguments alone. The page test is the exception and answers 1.
 * A derived override can still reach the forwarded behaviour by naming this class.
 */
#pragma once

// The base of the book pages: what they do not answer themselves goes to an inner page, which may be missing. The inner
// page calls its own operations, never the overrides.

#include "Kv4Prj/book/page/page_interface.h"

class CKv4PrjPageAggregationImp : public KvObject<IKv4BookPage> {
public:
    // Takes over the caller's reference.
    explicit CKv4PrjPageAggregationImp(IKv4PrjPage* inner) { m_inner.Attach(inner); }

    // Answered here without asking the inner page: a page takes one background unless a derived
    // class says otherwise.
    int32_t GetSupportBgSpreadCount() override { return 1; }

    // Null without an inner page. The book page derives its type, and whether it is a cover, from
    // this pointer.
    ProjectEngine::IPage* GetPePage() override { return m_inner ? m_inner->GetPePage() : nullptr; }
    IKv4Prj* GetParentPrj() override { return m_inner ? m_inner->GetParentPrj() : nullptr; }
    IKv4Prj* RetainParentPrj() override { return m_inner ? m_inner->RetainParentPrj() : nullptr; }
    // Gives the inner page another underlying page. It does not replace the inner page itself,
    // which the smart pointer's function of the same name does in the constructor.
    int32_t Attach(ProjectEngine::IPage* page) override { return m_inner ? m_inner->Attach(page) : 0; }
    int32_t Detach() override { return m_inner ? m_inner->Detach() : 0; }
    int32_t IsLocked() override { return m_inner ? m_inner->IsLocked() : 0; }
    void Lock(int32_t lock) override {
        if (m_inner) m_inner->Lock(lock);
    }

    int32_t SetPaper(const KV4_PAPER& paper) override { return m_inner ? m_inner->SetPaper(paper) : 0; }
    // On 0 from a missing inner page, paper has not been written. Check the result before using
    // it; the same holds for GetMargin.
    int32_t GetPaper(KV4_PAPER& paper) override { return m_inner ? m_inner->GetPaper(paper) : 0; }
    int32_t SetMargin(const KV4_MARGIN& margin) override { return m_inner ? m_inner->SetMargin(margin) : 0; }
    int32_t GetMargin(KV4_MARGIN& margin) override { return m_inner ? m_inner->GetMargin(margin) : 0; }
    // A missing inner page gives 0 by 0, so test the size before dividing by it.
    __tag_size GetFullSize() override { return m_inner ? m_inner->GetFullSize() : __tag_size{}; }
    // The lay-flat page replaces this with its own calculation. Code running inside the inner page
    // still gets the inner page's rectangle.
    __tag_rect GetRectWithoutBinding() override { return m_inner ? m_inner->GetRectWithoutBinding() : __tag_rect{}; }
    __tag_size GetCutError() override { return m_inner ? m_inner->GetCutError() : __tag_size{}; }
    int32_t CalPhotoLayoutMargin() override { return m_inner ? m_inner->CalPhotoLayoutMargin() : 0; }

    ProjectEngine::IPage* GetForegroundPage() override { return m_inner ? m_inner->GetForegroundPage() : nullptr; }
    ProjectEngine::IObject* GetForegroundObj() override { return m_inner ? m_inner->GetForegroundObj() : nullptr; }
    ProjectEngine::IPage* GetBackgroundPage() override { return m_inner ? m_inner->GetBackgroundPage() : nullptr; }
    ProjectEngine::IObject* GetBackgroundPlObj() override { return m_inner ? m_inner->GetBackgroundPlObj() : nullptr; }
    ProjectEngine::IPage* GetSpinePage() override { return m_inner ? m_inner->GetSpinePage() : nullptr; }
    ProjectEngine::IObject* GetSpinePlObj() override { return m_inner ? m_inner->GetSpinePlObj() : nullptr; }

    int32_t RemoveObj(IKvPrjObjBase* object) override { return m_inner ? m_inner->RemoveObj(object) : 0; }
    // Without an inner page the list is neither filled nor cleared, so entries from an earlier
    // query remain in it.
    int32_t QueryAllObjs(KvObjectList& objects) override { return m_inner ? m_inner->QueryAllObjs(objects) : 0; }
    IKvPrjObjBase* QueryCurObj() override { return m_inner ? m_inner->QueryCurObj() : nullptr; }
    int32_t SetCurObj(IKvPrjObjBase* object) override { return m_inner ? m_inner->SetCurObj(object) : 0; }
    ProjectEngine::IObject* GetCurObject() override { return m_inner ? m_inner->GetCurObject() : nullptr; }
    void SetCurObject(ProjectEngine::IObject* object) override {
        if (m_inner) m_inner->SetCurObject(object);
    }
    int32_t QueryUserImgObjs(KvObjectList& objects) override {
        return m_inner ? m_inner->QueryUserImgObjs(objects) : 0;
    }
    int32_t QueryImgTxtObjs(KvObjectList& objects) override { return m_inner ? m_inner->QueryImgTxtObjs(objects) : 0; }
    int32_t QueryTxtObjs(KvObjectList& objects) override { return m_inner ? m_inner->QueryTxtObjs(objects) : 0; }
    int32_t GetUserImgFiles(std::vector<CQuvStringW>& files) override {
        return m_inner ? m_inner->GetUserImgFiles(files) : 0;
    }
    int32_t GetOriginImgFiles(std::vector<CQuvStringW>& files) override {
        return m_inner ? m_inner->GetOriginImgFiles(files) : 0;
    }
    // The cells filled are those of the inner page. The source is handed on unchanged, so it may
    // be a book page.
    int32_t CopyImgAndText(IKv4PrjPage* source) override { return m_inner ? m_inner->CopyImgAndText(source) : 0; }
    int32_t IsPageHaveNoUserImg() override { return m_inner ? m_inner->IsPageHaveNoUserImg() : 0; }
    int32_t IsNeedShowAssist(int32_t kind) override { return m_inner ? m_inner->IsNeedShowAssist(kind) : 0; }
    // A missing inner page answers 0, which means not empty. Such a page is therefore not taken
    // for a free one when the book looks for room.
    int32_t IsPageEmpty(int32_t unused) override { return m_inner ? m_inner->IsPageEmpty(unused) : 0; }
    // Here 1 means no objection. The book page stops on 0 and otherwise goes on to its own rules,
    // so these decide alone when there is no inner page.
    int32_t TestPEPage(uint32_t tests) override { return m_inner ? m_inner->TestPEPage(tests) : 1; }

    // With 0 for a missing inner page, loops over the foreground such as the one in Reset do not
    // run.
    int32_t GetFgObjsCount() override { return m_inner ? m_inner->GetFgObjsCount() : 0; }
    IKvPrjObjBase* QueryFgObj(int32_t index) override { return m_inner ? m_inner->QueryFgObj(index) : nullptr; }
    // A result of 0 means the object was not taken. The book page then drops the photo area it has
    // just made.
    int32_t InsertObjInFg(int32_t index, IKvPrjObjBase* object) override {
        return m_inner ? m_inner->InsertObjInFg(index, object) : 0;
    }
    int32_t RemoveObjInFg(int32_t index) override { return m_inner ? m_inner->RemoveObjInFg(index) : 0; }
    int32_t GetBgObjsCount() override { return m_inner ? m_inner->GetBgObjsCount() : 0; }
    // The result comes with a reference for the caller to release, as the lay-flat page does by
    // adopting it.
    IKvPrjObjBase* QueryBgObj(int32_t index) override { return m_inner ? m_inner->QueryBgObj(index) : nullptr; }
    int32_t InsertObjInBg(int32_t index, IKvPrjObjBase* object) override {
        return m_inner ? m_inner->InsertObjInBg(index, object) : 0;
    }
    int32_t RemoveObjInBg(int32_t index) override { return m_inner ? m_inner->RemoveObjInBg(index) : 0; }

    IKvPrjObjBase* QueryBgSpreadObj() override { return m_inner ? m_inner->QueryBgSpreadObj() : nullptr; }
    // Without an inner page, second stays unwritten. Set it to null before the call.
    IKvPrjObjBase* QueryBgSpreadObjEx(IKvPrjObjBase** second) override {
        return m_inner ? m_inner->QueryBgSpreadObjEx(second) : nullptr;
    }
    int32_t UpdateKvBkgObjRect() override { return m_inner ? m_inner->UpdateKvBkgObjRect() : 0; }
    // The lay-flat page also ends up here when one background is to cover the whole spread.
    int32_t InsertBgSpreadObj(IKvPrjObjBase* background, int32_t enable) override {
        return m_inner ? m_inner->InsertBgSpreadObj(background, enable) : 0;
    }
    // Hands both backgrounds on as they are. The lay-flat page overrides it to place them half by
    // half.
    int32_t InsertBgSpreadObjEx(IKvPrjObjBase* left, IKvPrjObjBase* right, int32_t enable) override {
        return m_inner ? m_inner->InsertBgSpreadObjEx(left, right, enable) : 0;
    }

    // The caller's default stands in for a missing inner page, so the result does not show whether
    // the property was absent or the page was.
    int32_t GetPropInt(const char16_t* key, int32_t defaultValue) override {
        return m_inner ? m_inner->GetPropInt(key, defaultValue) : defaultValue;
    }
    double GetPropDouble(const char16_t* key, double defaultValue) override {
        return m_inner ? m_inner->GetPropDouble(key, defaultValue) : defaultValue;
    }
    CQuvStringW GetPropString(const char16_t* key, const char16_t* defaultText) override {
        return m_inner ? m_inner->GetPropString(key, defaultText) : CQuvStringW(defaultText);
    }
    // Answers 0 when there is no inner page to hold the value, and the value is then lost. The
    // other setters do the same.
    int32_t SetPropInt(const char16_t* key, int32_t value) override {
        return m_inner ? m_inner->SetPropInt(key, value) : 0;
    }
    int32_t SetPropDouble(const char16_t* key, double value) override {
        return m_inner ? m_inner->SetPropDouble(key, value) : 0;
    }
    int32_t SetPropString(const char16_t* key, const CQuvStringW& value) override {
        return m_inner ? m_inner->SetPropString(key, value) : 0;
    }
    // The record travels as a bare address and a byte count, so it must be at least size bytes
    // long, and reading it back takes the same layout.
    int32_t SetPropStruct(const char16_t* key, const void* record, uint32_t size) override {
        return m_inner ? m_inner->SetPropStruct(key, record, size) : 0;
    }
    // Fill the record with defaults beforehand, since a missing inner page leaves it untouched.
    int32_t GetPropStruct(const char16_t* key, void* record, uint32_t size) override {
        return m_inner ? m_inner->GetPropStruct(key, record, size) : 0;
    }

protected:
    // A borrowed pointer that may be null. It adds no reference, so do not release it or keep it
    // beyond the life of this page.
    IKv4PrjPage* inner() const { return m_inner; }

private:
    // Set in the constructor and not exchanged afterwards, so a page keeps the same inner page for
    // life. Its reference goes when this page does.
    CKVAutoPtr<IKv4PrjPage> m_inner;
};
