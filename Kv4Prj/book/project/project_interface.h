#pragma once

// A project over one document, and a book over a project.
//
// A book's pages are its front covers, its inner pages and its back covers, in this order. A plain "index" counts all
// of them, an "inner index" the inner pages alone.

#include <cstdint>
#include <vector>

#include "Kv4Prj/book/names.h"
#include "Kv4Prj/book/paper.h"
#include "foundation/quv_string.h"
#include "foundation/unknown.h"

// Only books answer these two, and both with themselves.
inline constexpr OPR_GUID IID_Kv4Project = {
    0xbc8d5a01, 0x7348, 0x4b8e, {0x8b, 0x55, 0x1b, 0xab, 0xcf, 0x62, 0x48, 0x11}};
inline constexpr OPR_GUID IID_Kv4BookProject = {
    0xc21571c1, 0xa3f5, 0x47e3, {0xa1, 0x95, 0xa3, 0xaa, 0xd5, 0x0f, 0x62, 0x40}};

// Would choose among the files of a packed template. None is ever opened, so null will do.
using TemplateFileFilter = int32_t (*)(const CQuvStringW& file);
struct tagKV_SESSION;

// The groups of BackupProjectData and RestoreProjectData.
enum ProjectData : uint32_t {
    kProjectDocumentData = 0x1,  // the document's user data, description and properties
    kProjectState = 0x2,
    kProjectThemeLists = 0x4,
    kProjectPaths = 0x8,
};
// CopyProject takes these, and the last three groups to copy them from the source.
enum ProjectCopy : uint32_t { kCopyKeepsSourceData = 0x1, kCopyKeepsSourcePages = 0x10 };

// SetProjectFlag and TestProject.
enum ProjectFlag : uint32_t { kProjectTemplateChanged = 0x10, kProjectSpareFlag = 0x40 };

// GetUserImgFiles.
enum PhotoFiles : int32_t { kShownPhotos = 1, kShownAndOriginalPhotos = 2 };

// ProcessNotify.
enum BookNotice : uint32_t { kBookThemePrepared = 1, kBookPagesChanged = 4 };

// The project property "SubType" of a lay-flat book.
inline constexpr int32_t kButterflySubType = 9;

struct IKv4Prj : IKvUnknown {
    // A template is a ".prj" or ".qrv" file; its pages get their holders. 0 when no document came of it.
    virtual int32_t CreateFromTemplate(const char16_t* templatePath, TemplateFileFilter filter = nullptr,
                                       const CQuvStringW& unused = {}) = 0;
    // The same with a saved book as the document.
    virtual int32_t CreateFromPePrj(const char16_t* templatePath, const char16_t* documentPath,
                                    TemplateFileFilter filter = nullptr, const CQuvStringW& unused = {}) = 0;
    int32_t LoadTemplate(const char16_t* templatePath, TemplateFileFilter filter = nullptr) {
        return CreateFromTemplate(templatePath, filter);
    }
    virtual int32_t Import(const char16_t* templatePath, uint32_t flags, TemplateFileFilter filter) = 0;
    virtual int32_t OpenProject(const char16_t* path) = 0;
    virtual int32_t OpenPeProject(const char16_t* path, const char16_t* documentPath) = 0;
    // Without a path: to the document's own file. After a failure the old file is whole.
    virtual int32_t SavePeProject(const char16_t* path) = 0;
    // A project of the same kind over a copy of the document. 0 is success.
    virtual int32_t Clone(IKv4Prj** clone) = 0;
    // Moves this project's pages into the source's document, in place of its own, and works on that document from
    // then on. Always 0.
    virtual int32_t CopyProject(IKv4Prj* source, uint32_t flags) = 0;
    virtual void BackupProjectData(CTagPackageData* package, uint32_t groups) = 0;
    virtual void RestoreProjectData(CTagPackageData* package, uint32_t groups) = 0;
    // Never succeeds, which would be 0.
    virtual int32_t Export(const char16_t* folder, uint32_t flags) = 0;

    // These change nothing. Delete answers 1, the others 0.
    virtual int32_t OpenProjectForV3(const char16_t* path) = 0;
    virtual int32_t RenameProject(const char16_t* path) = 0;
    virtual int32_t Delete(int32_t flag) = 0;
    virtual int32_t SetSession(const tagKV_SESSION* session, int32_t flag) = 0;
    virtual int32_t GetSession(tagKV_SESSION* session) = 0;
    virtual int32_t CreateTemplatePreview(const char16_t* path) = 0;
    virtual int32_t BeginReSortPagePaper() = 0;
    virtual int32_t ReSortPagePaper(int32_t mode, int32_t from, std::vector<int32_t>* indexes) = 0;
    int32_t GetKvPageName(int32_t, CQuvStringW&) { return 0; }

    // A book made from a template has no file and no name.
    virtual CQuvStringW GetProjectFile() = 0;
    virtual CQuvStringW GetTemplateFile() = 0;
    virtual CQuvStringW GetTemplatePeFile(TemplateFileFilter filter = nullptr) = 0;
    virtual CQuvStringW GetKvPrjTmpPath() = 0;
    virtual int32_t GetProjectName(CQuvStringW& name) = 0;
    virtual int32_t SetProjectName(const char16_t* name, int32_t refuseTaken) = 0;

    operator ProjectEngine::IProject*() { return GetPePrj(); }
    virtual ProjectEngine::IProject* GetPePrj() = 0;
    virtual int32_t Attach(ProjectEngine::IProject* document) = 0;
    virtual int32_t Detach() = 0;
    // Valid until the project gets another document. Null only in a book without an inner project.
    virtual CPEPropertyWrapper* GetPEPropWrapper() = 0;

    // Kept as the document's properties. The pages have papers and margins of their own.
    virtual int32_t GetLocked() = 0;
    virtual int32_t SetLocked(int32_t locked) = 0;
    virtual int32_t SetPaper(const KV4_PAPER& paper) = 0;
    virtual int32_t GetPaper(KV4_PAPER& paper) = 0;
    virtual int32_t SetMargin(const KV4_MARGIN& margin) = 0;
    virtual int32_t GetMargin(KV4_MARGIN& margin) = 0;

    // Looks at the first page only.
    virtual ProjectEngine::IObject* FindFirstUserImage(CQuvStringW& path) = 0;
    // Appends in page order, and answers how many.
    virtual int32_t GetUserImgFiles(std::vector<CQuvStringW>& files, int32_t which) = 0;
    // Puts the framework's default texts into the placeholders. Always 0.
    virtual int32_t ReplaceDefText() = 0;

    // With `printed`, a butterfly book counts both halves of its spreads.
    virtual int32_t GetInnerPagesCount(int32_t printed = 0) = 0;
    // In a book the indexes of the first and the last inner page, -1 without any. A plain project gives 0 and its
    // count.
    virtual int32_t GetInnerPagesIndex(int32_t& first, int32_t& last) = 0;
    // The same without the page that shows through a window in the cover.
    virtual int32_t GetNotFixedPagesIndex(int32_t& first, int32_t& last) = 0;
    virtual int32_t GetKvPageCount() = 0;
    virtual IKv4PrjPage* QueryKvPage(int32_t index) = 0;
    virtual int32_t GetCurPageIndex() = 0;
    virtual int32_t SetCurPageIndex(int32_t index) = 0;
    virtual int32_t SetCurPageIndex(IKv4PrjPage* page) = 0;
    virtual IKv4PrjPage* QueryCurKvPage() = 0;
    virtual int32_t RemovePage(int32_t index) = 0;
    // A plain page, also in a book.
    virtual IKv4PrjPage* RemovePageRetain(int32_t index) = 0;
    // -1 appends. The document takes its own reference.
    virtual int32_t InsertPage(int32_t index, IKv4PrjPage* page) = 0;
    virtual int32_t TransformThemePage(ProjectEngine::IPage* page) = 0;
    virtual IKv4PrjPage* CreateNewEmptyPage(int32_t index) = 0;

    // Two lists of ids that pages take in turns.
    virtual void SetPageThemePapers(std::vector<CQuvStringW> papers) = 0;
    virtual void SetPageTheme(std::vector<CQuvStringW> themes) = 0;
    virtual CQuvStringW GetPageThemePapers(int32_t index) = 0;
    virtual CQuvStringW GetPageTheme(int32_t index) = 0;
    // The background ids or photos that the current spread of a butterfly book would keep under a new template.
    virtual int32_t GetTemplateSpecifyPapers(CQuvStringW& leftId, CQuvStringW& rightId, CQuvStringW& leftPhoto,
                                             CQuvStringW& rightPhoto) = 0;

    // Of this wrapper, not of the document.
    virtual int32_t GetPrjCreateFlag() = 0;
    virtual int32_t GetPrjTitleSyncFlag() = 0;
    virtual void SetPrjTitleSyncFlag(int32_t on) = 0;
    virtual int32_t TestProject(uint32_t flags, int32_t unused) = 0;
    virtual void SetProjectFlag(int32_t on, uint32_t flags) = 0;
    virtual int32_t GetDirty() = 0;
    virtual int32_t SetDirty(int32_t dirty) = 0;
    virtual int32_t GetAutoCreated() = 0;
    virtual void SetAutoCreated(int32_t on) = 0;
    virtual void SetAutoClear(int32_t on) = 0;

    virtual int32_t IsThemeBook() = 0;
    virtual int32_t IsThumbBook() { return 0; }
    virtual void ChangeDisplayMode(int32_t mode) = 0;
    virtual int32_t GetDisplayMode() = 0;

    int32_t IsPortrait();
    int32_t IsArrangementVertical();
    int32_t IsSmartEnumLayout();
    int32_t GetPropInt(const char16_t* key, int32_t defaultValue);
    void SetPropInt(const char16_t* key, int32_t value);
    int32_t GetEnableOrder();
    void SetEnableOrder(int32_t enable);
    uint32_t GetPageProductID();
    void SetPageProductID(uint32_t id);
    uint32_t GetProductID();
    void SetProductID(uint32_t id);
    int32_t GetUserImgObjCount();
    // -1 when the page is not in this project.
    int32_t GetKvPageIndex(IKv4PrjPage* page);
    // 1 for the older format, else 2.
    int32_t GetProjectVersion();

protected:
    ~IKv4Prj() = default;
};

struct IKv4BookPrj : IKv4Prj {
    // An inner index of -1, or behind the last, appends.
    virtual int32_t InsertInnerPage(int32_t innerIndex, IKv4BookPage* page) = 0;
    virtual int32_t RemoveInnerpage(int32_t innerIndex) = 0;
    // -1 for a cover, and for a page of another book.
    virtual int32_t GetInnerPageIndex(IKv4BookPage* page) = 0;
    virtual IKv4BookPage* QueryInnerPage(int32_t innerIndex) = 0;
    virtual int32_t GetCoverPagesCount() = 0;
    virtual IKv4BookPage* QueryCoverPage(int32_t coverIndex) = 0;
    virtual int32_t GetBookPagesCount() = 0;
    virtual IKv4BookPage* QueryBookPage(int32_t index) = 0;
    virtual int32_t GetPageIndex(IKv4BookPage* page) = 0;

    virtual int32_t GetPhotoLayoutAlgorithmID(CQuvStringW& id) = 0;
    virtual int32_t SetPhotoLayoutAlgorithmID(const CQuvStringW& id) = 0;
    virtual int32_t GetBkgObjID(CQuvStringW& id, int32_t index) = 0;
    virtual int32_t SetBkgObjID(const CQuvStringW& id) = 0;
    virtual int32_t GetFrameObjID(CQuvStringW& id) = 0;
    virtual int32_t SetFrameObjID(const CQuvStringW& id) = 0;

    virtual int32_t IsGraduateBook() = 0;
    virtual int32_t IsSupportCover(uint32_t pageType) = 0;
    virtual int32_t IsCoverHasHole() = 0;
    virtual int32_t IsButterflyInnerPage(int32_t innerIndex) = 0;
    virtual int32_t IsSpreadedBook() = 0;

    // These four make pages of this book's kind and insert none.
    // A wrapper of the given page.
    virtual IKv4BookPage* _CreateBookPage(ProjectEngine::IPage* page, int32_t unused = 0) = 0;
    // An emptied copy of the inner page at index modulo their count; for a negative index, of the first or second.
    virtual IKv4BookPage* CreateInnerPage(int32_t second, int32_t index) = 0;
    // The same with empty photo areas and the book's layout, frame and background. A given page is used itself.
    virtual IKv4BookPage* CreateEmptySmartPage(int32_t index, int32_t twoHalves, IKv4PrjPage* templatePage) = 0;
    virtual IKv4BookPage* CreateBookPageFromImgs(int32_t twoHalves, const std::vector<SUBFRAME_FILE_NODE>& leftFiles,
                                                 const std::vector<SUBFRAME_FILE_NODE>& rightFiles, int32_t unused,
                                                 int32_t index) = 0;

    virtual int32_t ProcessNotify(uint32_t notice, int32_t unused) = 0;

    int32_t IsFirstInnerPageFixed() { return IsCoverHasHole(); }
    int32_t IsButterflyBinding();
    // Turns printed pages into spreads; 0, and no change, in any other book.
    int32_t CalMinMaxPages(int32_t& min, int32_t& max);
    int32_t GetLogoPageCount();
    int32_t CanInsertInnerPageBefore(int32_t index);
    int32_t IsCoverPrintable();
    int32_t RemoveAllCoverPage();

protected:
    ~IKv4BookPrj() = default;
};
