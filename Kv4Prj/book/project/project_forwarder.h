/*
 * Passes project calls on to one inner project, and gives a fixed neutral answer when there is
 * none. A derived book overrides what it must do differently and reaches the inner project through
 * inner(). Document, properties, current page, theme lists and marks all live in the inner
 * project, so the book and it see the same state. A forwarded call does not come back: inside it,
 * the inner project uses its own methods, not the book's overrides. Operations such as
 * QueryKvPage, Clone and TestProject are not forwarded and remain for the derived class.
 */
#pragma once

// The base of the books: what they do not answer themselves goes to an inner project, which may be missing.

#include <utility>

#include "Kv4Prj/book/project/project_interface.h"

// The inner project is set once, in the constructor, and stays for the life of the object. A book
// made without one therefore keeps giving the neutral answers.
class CKV4PrjAggregationImp : public KvObject<IKv4BookPrj> {
public:
    // Takes over the caller's reference.
    explicit CKV4PrjAggregationImp(IKv4Prj* inner) { m_inner.Attach(inner); }

    // The 1 without an inner project matches what the plain project answers when it has no
    // template to load.
    int32_t Import(const char16_t* path, uint32_t flags, TemplateFileFilter filter) override {
        return m_inner ? m_inner->Import(path, flags, filter) : 1;
    }
    int32_t OpenProject(const char16_t* path) override { return m_inner ? m_inner->OpenProject(path) : 0; }
    int32_t OpenPeProject(const char16_t* path, const char16_t* documentPath) override {
        return m_inner ? m_inner->OpenPeProject(path, documentPath) : 0;
    }
    int32_t SavePeProject(const char16_t* path) override { return m_inner ? m_inner->SavePeProject(path) : 0; }
    // The source is passed on as it is, so the inner project may be given a whole book to copy
    // from.
    int32_t CopyProject(IKv4Prj* source, uint32_t flags) override {
        return m_inner ? m_inner->CopyProject(source, flags) : 0;
    }
    // Without an inner project the package stays as the caller made it.
    void BackupProjectData(CTagPackageData* package, uint32_t groups) override {
        if (m_inner) m_inner->BackupProjectData(package, groups);
    }
    void RestoreProjectData(CTagPackageData* package, uint32_t groups) override {
        if (m_inner) m_inner->RestoreProjectData(package, groups);
    }
    // Here 0 would mean success, so a missing inner project must answer 1.
    int32_t Export(const char16_t* folder, uint32_t flags) override {
        return m_inner ? m_inner->Export(folder, flags) : 1;
    }

    int32_t OpenProjectForV3(const char16_t* path) override { return m_inner ? m_inner->OpenProjectForV3(path) : 0; }
    int32_t RenameProject(const char16_t* path) override { return m_inner ? m_inner->RenameProject(path) : 0; }
    // The same 1 that a plain project gives, so callers see no difference when the inner project
    // is missing.
    int32_t Delete(int32_t flag) override { return m_inner ? m_inner->Delete(flag) : 1; }
    int32_t SetSession(const tagKV_SESSION* session, int32_t flag) override {
        return m_inner ? m_inner->SetSession(session, flag) : 1;
    }
    int32_t GetSession(tagKV_SESSION* session) override { return m_inner ? m_inner->GetSession(session) : 1; }
    int32_t CreateTemplatePreview(const char16_t* path) override {
        return m_inner ? m_inner->CreateTemplatePreview(path) : 0;
    }
    int32_t BeginReSortPagePaper() override { return m_inner ? m_inner->BeginReSortPagePaper() : 0; }
    int32_t ReSortPagePaper(int32_t mode, int32_t from, std::vector<int32_t>* indexes) override {
        return m_inner ? m_inner->ReSortPagePaper(mode, from, indexes) : 0;
    }

    // Must be a string in every case: GetProjectVersion looks at its ending without a further
    // check.
    CQuvStringW GetProjectFile() override { return m_inner ? m_inner->GetProjectFile() : CQuvStringW(); }
    CQuvStringW GetTemplateFile() override { return m_inner ? m_inner->GetTemplateFile() : CQuvStringW(); }
    CQuvStringW GetKvPrjTmpPath() override { return m_inner ? m_inner->GetKvPrjTmpPath() : CQuvStringW(); }
    // A 0 from a missing inner project leaves the name untouched.
    int32_t GetProjectName(CQuvStringW& name) override { return m_inner ? m_inner->GetProjectName(name) : 0; }
    int32_t SetProjectName(const char16_t* name, int32_t refuseTaken) override {
        return m_inner ? m_inner->SetProjectName(name, refuseTaken) : 0;
    }

    // The shared helpers of the interface, such as IsPortrait and GetKvPageIndex, start from this
    // pointer. They thus work on the inner project's document, and must cope with null.
    ProjectEngine::IProject* GetPePrj() override { return m_inner ? m_inner->GetPePrj() : nullptr; }
    // The book holds no document itself, so GetPePrj and GetPEPropWrapper both follow the change
    // at once.
    int32_t Attach(ProjectEngine::IProject* document) override { return m_inner ? m_inner->Attach(document) : 0; }
    int32_t Detach() override { return m_inner ? m_inner->Detach() : 0; }
    // On null, GetPropInt answers 0 and not the caller's default, and SetPropInt does nothing.
    CPEPropertyWrapper* GetPEPropWrapper() override { return m_inner ? m_inner->GetPEPropWrapper() : nullptr; }

    int32_t GetLocked() override { return m_inner ? m_inner->GetLocked() : 0; }
    int32_t SetLocked(int32_t locked) override { return m_inner ? m_inner->SetLocked(locked) : 0; }
    int32_t SetPaper(const KV4_PAPER& paper) override { return m_inner ? m_inner->SetPaper(paper) : 0; }
    // Check the answer before using the paper: without an inner project it is 0 and the structure
    // is not filled. The same holds for GetMargin.
    int32_t GetPaper(KV4_PAPER& paper) override { return m_inner ? m_inner->GetPaper(paper) : 0; }
    int32_t SetMargin(const KV4_MARGIN& margin) override { return m_inner ? m_inner->SetMargin(margin) : 0; }
    int32_t GetMargin(KV4_MARGIN& margin) override { return m_inner ? m_inner->GetMargin(margin) : 0; }

    ProjectEngine::IObject* FindFirstUserImage(CQuvStringW& path) override {
        return m_inner ? m_inner->FindFirstUserImage(path) : nullptr;
    }
    // Without an inner project nothing is appended, and the count of 0 says so.
    int32_t GetUserImgFiles(std::vector<CQuvStringW>& files, int32_t which) override {
        return m_inner ? m_inner->GetUserImgFiles(files, which) : 0;
    }
    int32_t ReplaceDefText() override { return m_inner ? m_inner->ReplaceDefText() : 0; }

    // The 0 lets loops over the pages run no times, so they need no check of their own.
    int32_t GetKvPageCount() override { return m_inner ? m_inner->GetKvPageCount() : 0; }
    // The same -1 that a plain project starts with when no page is current.
    int32_t GetCurPageIndex() override { return m_inner ? m_inner->GetCurPageIndex() : -1; }
    int32_t SetCurPageIndex(int32_t index) override { return m_inner ? m_inner->SetCurPageIndex(index) : 0; }
    // The inner project looks the page up by its document page, so a book's page wrapper is found
    // there as well.
    int32_t SetCurPageIndex(IKv4PrjPage* page) override { return m_inner ? m_inner->SetCurPageIndex(page) : 0; }
    int32_t RemovePage(int32_t index) override { return m_inner ? m_inner->RemovePage(index) : 0; }
    // The answer is the inner project's plain page, bound to that project and not to this book.
    IKv4PrjPage* RemovePageRetain(int32_t index) override {
        return m_inner ? m_inner->RemovePageRetain(index) : nullptr;
    }
    int32_t InsertPage(int32_t index, IKv4PrjPage* page) override {
        return m_inner ? m_inner->InsertPage(index, page) : 0;
    }
    int32_t TransformThemePage(ProjectEngine::IPage* page) override {
        return m_inner ? m_inner->TransformThemePage(page) : 0;
    }

    // The list arrives by value and is moved on, so this layer adds no copy. Without an inner
    // project it is lost, and later questions get empty ids.
    void SetPageThemePapers(std::vector<CQuvStringW> papers) override {
        if (m_inner) m_inner->SetPageThemePapers(std::move(papers));
    }
    void SetPageTheme(std::vector<CQuvStringW> themes) override {
        if (m_inner) m_inner->SetPageTheme(std::move(themes));
    }
    // Callers take an empty id as the sign to look elsewhere, as the choice of a new page's
    // background does.
    CQuvStringW GetPageThemePapers(int32_t index) override {
        return m_inner ? m_inner->GetPageThemePapers(index) : CQuvStringW();
    }
    CQuvStringW GetPageTheme(int32_t index) override { return m_inner ? m_inner->GetPageTheme(index) : CQuvStringW(); }

    int32_t GetPrjCreateFlag() override { return m_inner ? m_inner->GetPrjCreateFlag() : 0; }
    int32_t GetPrjTitleSyncFlag() override { return m_inner ? m_inner->GetPrjTitleSyncFlag() : 0; }
    void SetPrjTitleSyncFlag(int32_t on) override {
        if (m_inner) m_inner->SetPrjTitleSyncFlag(on);
    }
    // The bits are kept by the inner project, so a test of them must ask that project too.
    void SetProjectFlag(int32_t on, uint32_t flags) override {
        if (m_inner) m_inner->SetProjectFlag(on, flags);
    }
    int32_t GetDirty() override { return m_inner ? m_inner->GetDirty() : 0; }
    // In a plain inner project this also ends the auto-created mark when dirty is not 0.
    int32_t SetDirty(int32_t dirty) override { return m_inner ? m_inner->SetDirty(dirty) : 0; }
    int32_t GetAutoCreated() override { return m_inner ? m_inner->GetAutoCreated() : 0; }
    void SetAutoCreated(int32_t on) override {
        if (m_inner) m_inner->SetAutoCreated(on);
    }
    // Governs what the inner project's Detach clears; the book's own fields are not affected.
    void SetAutoClear(int32_t on) override {
        if (m_inner) m_inner->SetAutoClear(on);
    }
    // A plain inner project answers 1, so without an override 0 tells of a missing one.
    int32_t IsThemeBook() override { return m_inner ? m_inner->IsThemeBook() : 0; }
    void ChangeDisplayMode(int32_t mode) override {
        if (m_inner) m_inner->ChangeDisplayMode(mode);
    }
    int32_t GetDisplayMode() override { return m_inner ? m_inner->GetDisplayMode() : 0; }

protected:
    // Borrowed, and null in a book without an inner project: derived classes must check before
    // use.
    IKv4Prj* inner() const { return m_inner; }

private:
    // Holds the reference taken over by the constructor and releases it together with the book.
    CKVAutoPtr<IKv4Prj> m_inner;
};
