/*
 * Makes empty photo-book projects and pages, prepares a book once it is created, reloaded or
 * opened, and keeps a second project, the theme, beside it. For a created or reloaded theme book,
 * prepare marks the pages, gets the theme from the template file or from a clone, and only then
 * wraps the book's own pages in photo layouts. PostOpenKv4Prj leaves the pages alone and only
 * loads the theme. Both go through setTheme, which gives the same project to the layout manager
 * and to m_theme.
 */
#include "Kv4Prj/framework/modules/create_hooks.h"

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/paper/object_edits.h"
#include "Kv4Prj/framework/paper/sheets.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/layout/manager.h"
#include "Kv4Prj/objects/objects.h"
#include "foundation/string_tools.h"

using namespace ProjectEngine;

namespace {

BookBinding bindingOf(bool layFlat) { return layFlat ? BookBinding::Butterfly : BookBinding::Ordinary; }

void markThemePages(IKv4BookPrj& book) {
    for (int32_t index = 0; index < book.GetKvPageCount(); ++index)
        if (const auto page = adopt(book.QueryKvPage(index))) markThemePage(page->GetForegroundPage(), true);
}

// Before anybody works on it. A locked cover keeps its pictures, and takes photos into its empty cells.
void prepareDesign(IKv4BookPrj& theme) {
    noteDesignersPictures(theme);
    unlockForUser(theme);
    for (const BookPagePtr& cover : coverPagesOf(theme)) {
        // The lock goes inside before the cover itself is unlocked, since afterwards there might
        // be none left to move.
        moveLockInside(*cover->GetPePage());
        unlockForUser(*cover);
    }
}

// What the designer laid into a page's foreground moves into a photo layout, so that it can be exchanged as a whole.
void wrapInPhotoLayout(IKv4BookPage& page) {
    IPage* foreground = page.GetForegroundPage();
    // A page that already has a photo layout is skipped, so a second pass does not put one layout
    // into another.
    if (!foreground || adopt(page.QueryPhotoLayoutObj())) return;
    unlockForUser(page);
    // The copy is made before the foreground is emptied. If it fails, the page still has all its
    // objects.
    const auto design = adopt(PH::CopyPePage(foreground));
    if (!design) return;
    // Lives until the function returns, so it covers both the removal and whichever way the
    // content comes back.
    const LocksLifted free(page.GetPePage());
    PH::RemovePePageObjs(foreground);
    if (const auto layout = adopt(page.QuerySmartPhotoLayoutObj(objectFactory(), 1, nullptr))) {
        layout->ReplaceContent(design, nullptr, nullptr, 1);
        return;
    }
    // Without a layout the copied objects go back into the foreground as loose objects, so that
    // the page does not stay empty.
    PH::Objects objects;
    PH::EnumPageObjs(design, objects);
    PH::ReplaceSubObjs(foreground, objects);
}

void prepareThemePages(IKv4BookPrj& book) {
    for (const BookPagePtr& page : innerPagesOf(book)) {
        // A page fresh from a file has the size of some design. In the old format its layout stays as it is now.
        if (KV4_PAPER paper; isOldFormat(book) && page->GetPaper(paper) && paper.width > 1) setSheet(*page, paper);
        wrapInPhotoLayout(*page);
    }
}

void giveDefaultFrame(IKv4BookPrj& book) {
    CQuvStringW frame;
    book.GetFrameObjID(frame);
    IKv4Module* module = frame.IsEmpty() && GetPrjLibImp() ? GetPrjLibImp()->GetActiveModule() : nullptr;
    if (!module) return;
    // The fallback serves a module without this property. CModuleImp returns a property that is
    // present but empty as it is, and the frame then stays empty.
    module->GetPropString(u"objframe_id", frame, u"912BC6A8-7CF5-4dc1-BED2-4835550C7B4E");
    book.SetFrameObjID(frame);
}

// Null when the file is gone.
BookPtr loadTemplateOf(IKv4BookPrj& book) {
    const bool layFlat = book.IsButterflyBinding();
    BookPtr theme = adopt(NewBookProject(CreateKv4BasePrj(), bindingOf(layFlat)));
    theme->CreateFromTemplate(book.GetTemplateFile());
    if (!theme->GetPePrj()) return {};
    if (layFlat) theme->SetPropInt(u"SubType", kButterflySubType);
    markThemePages(*theme);
    prepareDesign(*theme);
    return theme;
}

}  // namespace

// Takes a reference for the caller before handing out the pointer. The result is 0 for other ids
// too, and *out is then left as it was, so callers must look at the pointer.
int32_t CKvBookPrjCreateImp::QueryInterfaceImp(const OPR_GUID& id, void** out) {
    if (out && id == IID_Kv4ModulePrjCreate) {
        KvAddRef();
        *out = static_cast<IModulePrjCreate*>(this);
    }
    return 0;
}

IKv4Prj* CKvBookPrjCreateImp::CreateKv4Prj(uint32_t, intptr_t) {
    return NewBookProject(CreateKv4BasePrj(), bindingOf(m_module->IsCurProdButterflyBook(0)));
}

IKv4PrjPage* CKvBookPrjCreateImp::CreateKv4PrjPage() {
    IKv4FrameWork* framework = frameworkOf(m_module);
    IKv4Prj* current = framework ? framework->GetCurPrj() : nullptr;
    // The project's own subtype is enough, whatever the product says. Without a current project
    // the page is ordinary, even for a lay-flat product.
    const bool layFlat =
        current && (current->GetPropInt(u"SubType", 0) == kButterflySubType || m_module->IsCurProdButterflyBook(0));
    return NewBookPage(CreateKv4BasePrjPage(), nullptr, bindingOf(layFlat));
}

// False only when the project is no book or has no document. A book that is not a theme book ends
// up with no theme, and its pages are rebuilt only when it comes from a template.
bool CKvBookPrjCreateImp::prepare(IKv4Prj* project, Origin origin) {
    const BookPtr book = asBook(project);
    if (!book || !book->GetPePrj()) return false;
    if (m_module->IsCurProdButterflyBook(0)) book->SetPropInt(u"SubType", kButterflySubType);
    book->SetPropInt(u"orientation", 1);
    // What belonged to the previous book goes first, so an early return cannot leave its cover or
    // theme behind.
    m_cover.release();
    setTheme({});
    if (!book->IsThemeBook()) {
        if (origin == Origin::Template) prepareSmartBook(*book);
        return true;
    }

    markThemePages(*book);
    if (origin == Origin::Template) prepareDesign(*book);
    BookPtr theme = origin == Origin::SavedBook ? loadTemplateOf(*book) : BookPtr();
    // Serves new books, and saved ones whose template file is gone. The clone is taken before the
    // book gets its frame and layouts, and setTheme prepares the clone's pages separately.
    if (IKv4Prj* clone = nullptr; !theme && book->Clone(&clone) == 0) theme = asBook(adopt(clone));
    giveDefaultFrame(*book);
    prepareThemePages(*book);
    setTheme(std::move(theme));
    // Sent last, so that a listener already finds the new theme through GetThemeTemplatePrj.
    book->ProcessNotify(kBookThemePrepared, 0);
    return true;
}

bool CKvBookPrjCreateImp::PostOpenKv4Prj(IKv4Prj* project) {
    const BookPtr book = asBook(project);
    if (!book) return false;
    if (book->IsCoverPrintable()) m_module->SetSpreadCoverHalfShow(book->IsSpreadedBook());
    setTheme(book->IsThemeBook() ? loadTemplateOf(*book) : BookPtr());
    return true;
}

void CKvBookPrjCreateImp::setTheme(BookPtr theme) {
    // The manager gets the theme before the next line moves it away and leaves the parameter
    // empty.
    if (IKVDesignLayoutMgr* layouts = s_GetDsgCntMgr()) layouts->SetThemeTemplateProject(theme);
    m_theme = std::move(theme);
    if (m_theme) prepareThemePages(*m_theme);
}

// A smart book starts with as few empty pages as its product allows.
void CKvBookPrjCreateImp::prepareSmartBook(IKv4BookPrj& book) {
    CQuvStringW algorithm;
    book.GetPhotoLayoutAlgorithmID(algorithm);
    if (algorithm.IsEmpty()) book.SetPhotoLayoutAlgorithmID(kGridLayoutId);
    // The text is the one read above, so a book that has just received the grid layout goes on.
    // "Enum" in either case keeps the pages it has.
    if (CKV4StrTool::EqualI(algorithm, u"Enum")) return;

    PH::RemovePageFromProject(book.GetPePrj(), -1);
    int32_t least, most;
    m_module->GetCurBookMinMaxInnerPages(least, most, true);
    const bool spreads = book.IsButterflyBinding() && !book.IsSupportCover(kPageTypeInnerFrontCover);
    // Serves as a pattern and is not inserted itself: a minimum of 20 gives 20 clones of it. If it
    // cannot be made, no page is inserted.
    const BookPagePtr sample = adopt(book.CreateEmptySmartPage(0, spreads, nullptr));
    for (int32_t page = 0; sample && page < least; ++page) book.InsertInnerPage(-1, cloneOf(*sample));
}

IKv4Prj* CKvBookPrjCreateImp::GetThemeCover(IKv4BookPrj* book) {
    // A cover found earlier is returned whatever book is passed. A failed search stores nothing,
    // so the next call tries again.
    if (m_cover) return m_cover;
    BKT tools(m_module);
    CQuvStringW file;
    if (!tools.GetTemplateCover(givenOrCurrentBook(book, m_module), file)) return nullptr;
    const auto document = adopt(OpenPeprj(file));
    if (!document) return nullptr;
    m_cover.Attach(::CreateKv4Prj(document));
    tools.PreProcessCustomCover(m_cover, 0);
    return m_cover;
}
