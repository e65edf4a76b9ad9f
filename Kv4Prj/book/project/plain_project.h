/*
 * Keeps one document and answers for its pages, properties, theme lists and state. Page counts,
 * page wrappers and properties come from the document at each call, while the current page, the
 * file paths, the flags and the theme lists are kept beside it. A new document arrives through
 * Attach, which first calls Detach; that empties the old state if auto clear is on. The property
 * wrapper is tied to the document and is dropped whenever the document is replaced. Pages are
 * handed out as new wrappers and are not remembered here.
 */
#pragma once

// The project that owns a document. Books are laid over it.

#include <memory>

#include "Kv4Prj/book/inside.h"

// Replace the document of a living project only through setDocument. Assigning m_pePrj alone would
// leave m_pPropWrapper reading the old one.
class CKv4Project : public KvObject<IKv4Prj> {
public:
    // A direct assignment will do here, as no property wrapper can exist yet.
    explicit CKv4Project(ProjectEngine::IProject* document = nullptr) { m_pePrj = document; }

    int32_t CreateFromTemplate(const char16_t* templatePath, TemplateFileFilter, const CQuvStringW&) override;
    int32_t CreateFromPePrj(const char16_t* templatePath, const char16_t* documentPath, TemplateFileFilter,
                            const CQuvStringW&) override;
    // The flags are ignored. A null path loads nothing and still answers 1, so a 1 does not prove
    // that there is a document.
    int32_t Import(const char16_t* templatePath, uint32_t, TemplateFileFilter filter) override {
        return templatePath ? LoadTemplate(templatePath, filter) : 1;
    }
    int32_t OpenProject(const char16_t* path) override;
    int32_t OpenPeProject(const char16_t* path, const char16_t* documentPath) override;
    int32_t SavePeProject(const char16_t* path) override;
    int32_t Clone(IKv4Prj** clone) override;
    int32_t CopyProject(IKv4Prj* source, uint32_t flags) override;
    void BackupProjectData(CTagPackageData* package, uint32_t groups) override;
    void RestoreProjectData(CTagPackageData* package, uint32_t groups) override;
    int32_t Export(const char16_t* folder, uint32_t) override;

    int32_t OpenProjectForV3(const char16_t*) override { return 0; }
    int32_t RenameProject(const char16_t*) override;
    int32_t Delete(int32_t) override { return 1; }
    int32_t SetSession(const tagKV_SESSION*, int32_t) override { return 0; }
    int32_t GetSession(tagKV_SESSION*) override { return 0; }
    int32_t CreateTemplatePreview(const char16_t*) override { return 0; }
    // A theme book keeps the order of its papers, and every project is one.
    int32_t BeginReSortPagePaper() override { return 0; }
    int32_t ReSortPagePaper(int32_t, int32_t, std::vector<int32_t>*) override { return 0; }
    int32_t IsThemeBook() override { return 1; }

    CQuvStringW GetProjectFile() override;
    CQuvStringW GetTemplateFile() override;
    CQuvStringW GetTemplatePeFile(TemplateFileFilter) override;
    CQuvStringW GetKvPrjTmpPath() override;
    int32_t GetProjectName(CQuvStringW& name) override;
    int32_t SetProjectName(const char16_t* name, int32_t refuseTaken) override;
    static int32_t IsProjectFileExists(const char16_t* name);

    // A borrowed pointer, which the project may let go when it gets another document.
    ProjectEngine::IProject* GetPePrj() override { return m_pePrj; }
    int32_t Attach(ProjectEngine::IProject* document) override;
    int32_t Detach() override;
    CPEPropertyWrapper* GetPEPropWrapper() override;

    int32_t GetLocked() override;
    int32_t SetLocked(int32_t locked) override;
    int32_t SetPaper(const KV4_PAPER& paper) override;
    int32_t GetPaper(KV4_PAPER& paper) override;
    int32_t SetMargin(const KV4_MARGIN& margin) override;
    int32_t GetMargin(KV4_MARGIN& margin) override;

    ProjectEngine::IObject* FindFirstUserImage(CQuvStringW& path) override;
    int32_t GetUserImgFiles(std::vector<CQuvStringW>& files, int32_t which) override;
    int32_t ReplaceDefText() override;

    // A plain project has no covers and no spreads, so every page is an inner page and the request
    // for printed pages changes nothing.
    int32_t GetInnerPagesCount(int32_t) override { return GetKvPageCount(); }
    int32_t GetInnerPagesIndex(int32_t& first, int32_t& last) override;
    // There is no cover window to leave a page out for, so the range is the same, again with the
    // count in last.
    int32_t GetNotFixedPagesIndex(int32_t& first, int32_t& last) override { return GetInnerPagesIndex(first, last); }
    // The answer of 0 without a document also protects others: SetCurPageIndex and
    // RemovePageRetain check against it and then refuse every index.
    int32_t GetKvPageCount() override { return m_pePrj ? m_pePrj->GetPageCount() : 0; }
    IKv4PrjPage* QueryKvPage(int32_t index) override;
    int32_t GetCurPageIndex() override { return m_lCurPage; }
    int32_t SetCurPageIndex(int32_t index) override;
    // A page of another document has index -1, which the other overload refuses, so the current
    // page stays.
    int32_t SetCurPageIndex(IKv4PrjPage* page) override { return SetCurPageIndex(GetKvPageIndex(page)); }
    IKv4PrjPage* QueryCurKvPage() override { return QueryKvPage(m_lCurPage); }
    int32_t RemovePage(int32_t index) override;
    IKv4PrjPage* RemovePageRetain(int32_t index) override;
    int32_t InsertPage(int32_t index, IKv4PrjPage* page) override;
    int32_t TransformThemePage(ProjectEngine::IPage* page) override;
    IKv4PrjPage* CreateNewEmptyPage(int32_t) override { return nullptr; }

    // Replaces the whole list. After an empty one GetPageThemePapers answers empty ids, which
    // sends callers to the book's own background.
    void SetPageThemePapers(std::vector<CQuvStringW> papers) override { m_vecTemplateThemePapers = std::move(papers); }
    void SetPageTheme(std::vector<CQuvStringW> themes) override { m_vecPageThemes = std::move(themes); }
    CQuvStringW GetPageThemePapers(int32_t index) override;
    CQuvStringW GetPageTheme(int32_t index) override;
    // Only a butterfly book has such papers; the four strings are left untouched.
    int32_t GetTemplateSpecifyPapers(CQuvStringW&, CQuvStringW&, CQuvStringW&, CQuvStringW&) override { return 0; }

    int32_t GetPrjCreateFlag() override { return m_bCreateFlag; }
    int32_t GetPrjTitleSyncFlag() override { return m_bTitleSync; }
    void SetPrjTitleSyncFlag(int32_t on) override { m_bTitleSync = on; }
    int32_t TestProject(uint32_t flags, int32_t) override;
    // Touches only the given bits: with 0x10 set, switching 0x40 on gives 0x50, and switching 0x10
    // off then leaves 0x40.
    void SetProjectFlag(int32_t on, uint32_t flags) override {
        m_dwPrjFlags = on ? m_dwPrjFlags | flags : m_dwPrjFlags & ~flags;
    }
    int32_t GetDirty() override { return m_bDirty; }
    int32_t SetDirty(int32_t dirty) override;
    int32_t GetAutoCreated() override { return m_bAutoCreated; }
    void SetAutoCreated(int32_t on) override { m_bAutoCreated = on; }
    // Matters at the next Detach, and so at the next Attach of another document; nothing is
    // cleared now.
    void SetAutoClear(int32_t on) override { m_bAutoClear = on; }

    void ChangeDisplayMode(int32_t mode) override;
    int32_t GetDisplayMode() override;

private:
    void _Clear();
    // Replaces the document and drops the property wrapper in one step. The current page and the
    // paths are left to the caller.
    void setDocument(CKVAutoPtr<ProjectEngine::IProject> document);
    bool create(const char16_t* templatePath, const CQuvStringW& documentPath);
    void finishOpening();

    CKVAutoPtr<ProjectEngine::IProject> m_pePrj;
    std::unique_ptr<CPEPropertyWrapper> m_pPropWrapper;  // over m_pePrj, made on first use
    // -1 while no page is current. SetCurPageIndex admits existing pages only, and
    // RemovePageRetain lowers it when the list gets too short.
    int32_t m_lCurPage = -1;
    CQuvStringW m_strPrjFile;
    CQuvStringW m_strPePrjFile;  // where a save without a path goes
    int32_t m_bDirty = 0;
    // Goes back to 0 as soon as SetDirty reports a change.
    int32_t m_bAutoCreated = 0;
    int32_t m_bCreateFlag = 0;
    int32_t m_bTitleSync = 1;
    // While on, changing the document also resets the current page, both paths and the dirty mark.
    // While off, these carry over to the new document.
    int32_t m_bAutoClear = 1;
    std::vector<CQuvStringW> m_vecSortedPagePapers;
    // Taken by index modulo the size. A book may also store here the ids that it splits from its
    // "usebkguid" property.
    std::vector<CQuvStringW> m_vecTemplateThemePapers;
    std::vector<CQuvStringW> m_vecPageThemes;
    int32_t m_iPaperArrangeType = 0;
    // ProjectFlag bits, written by SetProjectFlag and read by TestProject.
    uint32_t m_dwPrjFlags = 0;
};
