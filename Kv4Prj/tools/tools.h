#pragma once

// The book operations: filling a book with photos, the page commands, and the changes of cover, template and size.
//
// A tool comes from the active module, new for each query, and works on the framework's current book:
//
//     auto tool = KvQuery<IDoToolBase>(GetPrjLibImp()->GetActiveModule(), IID_Kv4DoChangeKvPages);
//
// 1 is done, 0 refused; a refusal leaves the book as it was. No photo is left out while the product has room for
// more pages, and the log names each one that is. One thread at a time.

#include <cstdint>
#include <limits>
#include <vector>

#include "Kv4Prj/framework/module.h"
#include "foundation/quv_string.h"
#include "foundation/unknown.h"

struct IKVUndoRedoNode;

// What command and argument mean stands at each tool's identifier.
struct IDoToolBase : IKvUnknown {
    virtual int32_t Do(uintptr_t command, intptr_t argument, IKVUndoRedoNode** undo) = 0;
    virtual int32_t DoForV3(uintptr_t, intptr_t) { return 0; }
    // How many photos a book of that template would take, at most `cap`. With -1 pages the photos decide their number.
    virtual int32_t GetBookMaxNeededPicNum(int32_t /*pages*/, const std::vector<CQuvStringW>& /*photos*/,
                                           uint32_t /*productId*/, uint32_t /*templateId*/,
                                           const CQuvStringW& /*templateFile*/, int32_t /*cap*/) {
        return 0;
    }
    virtual void ReSetSpreadCoverHalfShow() {}
    virtual int32_t DoForCoverFirst(uintptr_t, intptr_t) { return 0; }
    virtual int32_t DoForNoCover(uintptr_t, intptr_t) { return 0; }

protected:
    ~IDoToolBase() = default;
};

struct IKv4ChangeCover : IKvUnknown {
    // The cover file that comes with the book's template; empty when there is none.
    virtual CQuvStringW FindThemeCover() = 0;
    // A new printed cover, with the old one's photos and edited texts. The empty name is the template's own cover.
    virtual bool ChangeCustomCover(CQuvStringW& name, bool showFirstPage) = 0;
    // Moves a hard-cover book to another product, which gives the cover its texture.
    virtual bool ChangeHardCover(uint32_t productId, bool showFirstPage) = 0;

protected:
    ~IKv4ChangeCover() = default;
};

struct IModuleCreatePrjStep : IKvUnknown {
    // False, and `next` stays, when the module's own rules shall decide.
    virtual bool CreatePrjStep_GetNext(KV_PAGE_ID current, KV_PAGE_ID& next) = 0;

protected:
    ~IModuleCreatePrjStep() = default;
};

// Do(IKv4Prj* or 0 for the current one, tagAutoFillParam*): replaces the inner pages by pages that hold the photos.
inline constexpr OPR_GUID IID_KV4DoAutoFillImg = {
    0x06897086, 0xF106, 0x4A80, {0x98, 0xDD, 0x77, 0xD8, 0x8F, 0xCA, 0xC7, 0xDC}};
// Do adds nothing and answers 0.
inline constexpr OPR_GUID IID_Kv4DoAddImgFile = {
    0xB8BD2509, 0x2C06, 0x47FD, {0xA5, 0x83, 0xB1, 0x7C, 0x31, 0x8D, 0xAD, 0xC2}};
// Do(0 keeps the book's paper, else it gets the selected product's; TTplNodeInfo*).
inline constexpr OPR_GUID IID_Kv4DoChangeTemplate = {
    0x8D026586, 0xFD32, 0x4366, {0xB3, 0x6E, 0x2E, 0xB1, 0x2D, 0xA0, 0x7A, 0x19}};
// IModuleCreatePrjStep
inline constexpr OPR_GUID IID_IKv4ModuleCreatePrjStep = {
    0x1964CCE3, 0x249E, 0x41C8, {0x93, 0xC7, 0xF5, 0xD6, 0x68, 0xCB, 0x76, 0xC5}};
// Do(0 asks that, in a lay-flat book, the page is one of its spreads; tagPagesChangeParam*). Hands out an undo node.
inline constexpr OPR_GUID IID_Kv4DoChangeKvPages = {
    0x326B0C93, 0xB84D, 0x4BE5, {0xB8, 0x71, 0x4D, 0xBC, 0xFC, 0x96, 0x0D, 0x10}};
// IKv4ChangeCover
inline constexpr OPR_GUID IID_Kv4ChangeCover = {
    0x476119B7, 0x2EDB, 0x496C, {0x98, 0x51, 0xE6, 0xA7, 0x26, 0x32, 0x60, 0x39}};
// Do(the new product's id, KV4_PAPER* for the inner pages).
inline constexpr OPR_GUID IID_Kv4ProdSizeChange = {
    0x894294E3, 0x8661, 0x4ECA, {0x9F, 0xF5, 0x43, 0x46, 0x7F, 0xEF, 0x31, 0x10}};

// Other bits have no effect.
enum AutoFillFlag : uint32_t {
    kFillCover = 0x100,             // the oldest photos go onto a printed cover first
    kFillBackgrounds = 0x1000,      // smart books: a page's first photo becomes its background
    kFillCountByPhotos = 0x400000,  // else the book keeps its number of pages, within the product's limits
};

struct tagAutoFillParam {
    static constexpr uint32_t kSize = 52;
    uint32_t size = kSize;
    std::vector<CQuvStringW> photos;  // those that go onto the cover are taken out
    uint32_t flags = 0;
    int32_t pagesBefore = 0;  // printed ones, of a book that is filled anew for the same product
    int32_t photosAway = 0;   // for which the caller finds places afterwards
};

struct tagPagesChangeParam {
    enum Command : int32_t { kInsert = 1, kRemove = 2, kMove = 3, kInsertEmpty = 4 };
    Command command = {};
    IDesignPrjView* view = nullptr;   // a move wants one, but only to see that it is there
    IKv4Prj* project = nullptr;       // in which pages move
    IKv4BookPage* page = nullptr;     // to insert or remove; to move, when `pages` is empty
    std::vector<IKv4PrjPage*> pages;  // to move; they end up in this order
    int32_t index = 0;                // in the book: pages go before this one
};

// For the module's registry. Each with one reference.
IDoToolBase* createAutoFillTool(IKvBookModuleInternal* module);
IDoToolBase* createAddImagesTool(IKvBookModuleInternal* module);
IDoToolBase* createTemplateChangeTool(IKvBookModuleInternal* module);
IDoToolBase* createPageCommandsTool(IKvBookModuleInternal* module);
IDoToolBase* createSizeChangeTool(IKvBookModuleInternal* module);
IKv4ChangeCover* createCoverChangeTool(IKvBookModuleInternal* module);
IModuleCreatePrjStep* createWizardStep(IKv4FrameWork* framework);

// Makes inner pages as copies of the theme template's inner pages.
class CBookInnerPagesMgrTool {
public:
    // Without a template it takes the module's.
    CBookInnerPagesMgrTool(IKvBookModuleInternal* module, IKv4BookPrj* themeTemplate);
    ~CBookInnerPagesMgrTool();

    int32_t GetPageCount() const { return m_pageCount; }
    // For a book that grows: where no page between the first and the last takes a photo, these are opened. Until then
    // they are as their designer has locked them.
    void OpenPagesBetweenEnds();
    // The photo cells of each page of the template.
    std::vector<int32_t> CountCells() const;
    // On the paper of the target's pages; null stands for the current book. A negative index picks a page at random,
    // from between the first and the last. One reference, or null.
    IKv4BookPage* CreateThemePage(int32_t index, IKv4BookPrj* target);

private:
    IKvBookModuleInternal* m_module;
    CKVAutoPtr<IKv4BookPrj> m_template;
    int32_t m_pageCount = 0;
};

inline constexpr int32_t kFewestPrintedPages = 4;

// How many printed pages tools leave the current book. A catalogue may leave out the limits of a product.
struct PageLimits {
    static constexpr int32_t kNoMost = std::numeric_limits<int32_t>::max();
    int32_t least = 0, most = kNoMost;
    bool areGiven() const { return least > 1 || most < kNoMost; }
};
// A book that has had more pages, since the shop has lowered the limit after it was made, may have as many again.
PageLimits pageLimitsOf(IKvBookModuleInternal& module, int32_t pagesBefore = 0);

class CDoChangeBookInnerPagesNum : public KvObject<IDoToolBase> {
public:
    explicit CDoChangeBookInnerPagesNum(IKvBookModuleInternal* module) : m_module(module) {}
    int32_t Do(uintptr_t, intptr_t, IKVUndoRedoNode**) override { return 0; }
    // Adds or removes pages at the end, before the logo pages, until the book has that many printed pages. Null stands
    // for the current book.
    bool SetBookNewInnerNum(IKv4BookPrj* book, int32_t printedPages, bool userChange);

private:
    IKvBookModuleInternal* m_module;
};

// Puts photos into the cells of a printed cover.
class CBookDoAutoFillCover : public KvObject<IDoToolBase> {
public:
    CBookDoAutoFillCover(IKvBookModuleInternal* module, IKv4Prj* project) : m_module(module), m_project(project) {}
    int32_t Do(uintptr_t, intptr_t, IKVUndoRedoNode**) override { return 0; }
    // The current book's cover takes the oldest photos. The list comes back in the order of time, without them.
    void FillCover(std::vector<CQuvStringW>& photos);
    // The project's cover takes these photos, and then the framework's cover files.
    void After(std::vector<CQuvStringW> photos = {});

private:
    IKvBookModuleInternal* m_module;
    IKv4Prj* m_project;
};
