#pragma once

// Edits of a book as a whole that several tools share: its covers, its paper, the variants of its template.
// What is missing (a product, a page, a file) makes a step fall away. One thread at a time.

#include <cstdint>
#include <vector>

#include "Kv4Prj/framework/module.h"
#include "Kv4Prj/framework/paper/cover_plan.h"
#include "Kv4Prj/tools/tools.h"
#include "foundation/geometry.h"

namespace Rovenqua {
struct IOrderProduct;
}

class BKT {
public:
    explicit BKT(IKvBookModuleInternal* module) : m_module(module) {}

    // What the printer reads in the book's properties: its paper, and which luxury book it is.
    static void NoteProduct(IKv4BookPrj& book, Rovenqua::IOrderProduct& product);

    // --- Printed covers

    // The cover of the current book's template, with one reference. A cover with a name is never found.
    IKv4Prj* CreateCustomCover(const CQuvStringW& coverGuid, Rovenqua::IOrderProduct*);
    static constexpr char16_t kDefaultCoverGuid[] = u"F68C2D44-1301-4760-88BD-F9716A6A67DD";
    // Turns the designer's pages of a cover file into cover pages.
    bool PreProcessCustomCover(IKv4Prj* coverProject, int32_t);
    // Gives the book copies of those cover pages that its product has, in place of its own unless it shall keep them.
    void CopyCoverPages(IKv4Prj* coverProject, IKv4BookPrj* book, bool keepCover, const int32_t* holeFlag);
    // Where a page of its type belongs.
    static void InsertCoverPage(IKv4BookPrj& book, IKv4BookPage& page);
    // CopyCoverPages from the template's design, and for boards behind the print from the hard cover as well.
    void PutOnPrintedCover(IKv4Prj* design, IKv4BookPrj* book);
    // Sizes the cover for the product and the book's thickness. False when no page changed.
    bool InitCustomCoverPaperInfo(IKv4BookPrj* book, Rovenqua::IOrderProduct* product);
    // The same, and dresses what is not printed.
    void FitCover(IKv4BookPrj* book, Rovenqua::IOrderProduct* product);
    // After the number of pages has changed. Other covers than printed ones have no spine.
    void FitSpine(IKv4BookPrj* book);
    bool GetTemplateCover(IKv4BookPrj* book, CQuvStringW& coverFile);
    // The first "cover/*.cover" beside a template; empty when there is none.
    static CQuvStringW FindCoverFile(const CQuvStringW& templateFile);

    // --- Hard covers

    // CopyCoverPages from a project below the content folder. False, and the book stays, when it cannot be read.
    bool CopyCoverPagesOfFile(CQuvStringW resource, IKv4BookPrj* book, bool keepCover);
    static constexpr char16_t kHardCoverFile[] = u"Modules\\RodadEvur\\BookHardCoverPrj\\cover.prj";
    // Texture, colours and window, as the product has them.
    void DressHardCover(IKv4BookPrj* book, Rovenqua::IOrderProduct* product);
    static CQuvStringW GetDefaultTexture(bool luxury);
    void SetHardNotPrintedCoverOutTexture(IKv4BookPrj* book, CQuvStringW textureFile);
    // The one that the cover has.
    void FitHardCoverTexture(IKv4BookPrj* book);
    void SetHardNotPrintedCoverInnerColor(IKv4BookPrj* book, uint32_t colour);

    // --- Covers with a window

    // In the page's pixels. False when the product has no such area.
    bool CallHolePicRectInPage(IKv4PrjPage* page, Rovenqua::IOrderProduct* product, ProjectEngine::tagDRECT& rect);
    bool CallHoleRectInPage(IKv4PrjPage* page, Rovenqua::IOrderProduct* product, ProjectEngine::tagDRECT& rect);
    // The first of them, counted from the corner of the whole sheet.
    bool CallHolePicRectInSheet(IKv4PrjPage* page, Rovenqua::IOrderProduct* product, ProjectEngine::tagDRECT& rect);
    // Moves the page's photo layout to where the window shows it.
    void PlaceLayoutBehindWindow(IKv4PrjPage* page, Rovenqua::IOrderProduct* product);
    bool PrepareOutCoverHolePicData(IKv4BookPrj* book, Rovenqua::IOrderProduct* product);
    void InitHardNotPrinteFrontInnerCoverObjs(IKv4BookPrj* book, Rovenqua::IOrderProduct* product);
    void InitHardNotPrinteFrontOutCoverObjs(IKv4BookPrj* book, Rovenqua::IOrderProduct* product);
    // One cell for each photo, or a single empty one. The second first clears a theme's page of its design.
    void LayPhotosBehindWindow(IKvPrjObjSmartPhotoLayout& layout, std::vector<SUBFRAME_FILE_NODE> photos);
    void UpdateNotPrintedCoverFirstInnerPageForThemeBook(IKv4PrjPage* page, std::vector<SUBFRAME_FILE_NODE> photos);

    // --- Title and copyright

    // From the settings file, as parts of the page's height: how far the text's upper edge lies above the page's lower
    // one, and the height of two lines.
    bool GetPeTextPosAndHeightInPage(IKv4BookPage* page, ProjectEngine::IObject* text, double& position,
                                     double& height);
    bool UpdatePeTextPosAndHeight(IKv4BookPage* page, ProjectEngine::IObject* text, double position, double height,
                                  bool halveSingleLine = true);
    // Both for the title and the copyright lines of the book's printed cover, or else of its first inner page. False
    // when it has neither page.
    bool UpdateBookTitleAndCopyright(IKv4BookPrj* book, bool halveSingleLine);
    void GetCopyRightText(CQuvStringW& text);
    void InitCustomCoverCopyRightText(IKv4BookPrj* book);
    void InitFirstInnerPageCopyRightText(IKv4BookPrj* book, Rovenqua::IOrderProduct* product);
    void SetLogoPage(IKv4BookPrj* book);

    // --- Variants of a template, told by their file names in any letter case

    static bool IsPortaitFlag(const CQuvStringW& templateFile);
    static bool IsLandscapFlag(const CQuvStringW& templateFile);
    static bool IsTemplateHasBrother(const CQuvStringW& templateFile);
    // The same template in the other orientation. Answers whether that file exists.
    static bool GetBrotherTemplate(const CQuvStringW& templateFile, CQuvStringW& brother);
    // The variant for the product's least number of pages. Product 0 is the selected one.
    bool RedirectTemplateByPageNum(uint32_t productId, CQuvStringW& templateFile);
    // Only a content browser would know, and there is none.
    bool IsButterflyThemeTemplate(const char16_t*) { return false; }

private:
    IKvBookModuleInternal* m_module;
};

// Whether a product's binding code means lay-flat. The module file may name these codes.
bool IsButterflyBindingType(const char16_t* code);
bool IsQBNVBookType(IKv4BookPrj* book);

class CSortVecFile {
public:
    explicit CSortVecFile(IKvBookModuleInternal* module) : m_module(module) {}
    // Oldest file first; files of the same second keep their order.
    void sort(std::vector<CQuvStringW>& files);

private:
    IKvBookModuleInternal* m_module;
};

// Puts a book on a product's paper: its inner pages, its cover, and for a new product its number of pages. 0, and the
// book stays, for a product that is bound in the other way.
//
// Each entry takes a KV4_PAPER* whose product id names the product, and fills in the rest. The second argument is an
// IKv4Prj*, or one of the two numbers below. No undo node comes back.
class CKvBookDoSetPaperImp : public KvObject<IDoToolBase> {
public:
    static constexpr intptr_t kCurrentBook = 0;
    static constexpr intptr_t kCurrentBookSwitched = 1;  // the same: no book changes its binding

    explicit CKvBookDoSetPaperImp(IKvBookModuleInternal* module) : m_module(module) {}

    int32_t Do(uintptr_t paper, intptr_t book, IKVUndoRedoNode**) override;
    // Keeps the cover pages and the number of pages.
    int32_t DoForCoverFirst(uintptr_t paper, intptr_t book) override;
    int32_t DoForNoCover(uintptr_t paper, intptr_t book) override;
    // For books of the old format. 1 when the number of pages had to change.
    int32_t DoForV3(uintptr_t paper, intptr_t project) override;
    void ReSetSpreadCoverHalfShow() override;

    void DoSetInnerPagePaperInfo(IKv4BookPrj* book, const KV4_PAPER& paper);

private:
    enum class Work { All, CoverFirst, NoCover };
    int32_t run(uintptr_t paper, intptr_t book, Work work);
    void setInnerPapers(IKv4BookPrj& book, const KV4_PAPER& paper);
    void _UpdateFirstInnerPageForCover(IKv4BookPrj& book, const KV4_PAPER& paper, bool wasBehindWindow);
    void _ApplyCoverToBook(const KV4_PAPER& paper, IKv4BookPrj& book, Work work);
    bool replaceCover(IKv4BookPrj& book, Rovenqua::IOrderProduct& product);
    void _LimitInnerPageCount(IKv4BookPrj& book, const KV4_PAPER& paper, bool mayLosePages);

    IKvBookModuleInternal* m_module;
};
