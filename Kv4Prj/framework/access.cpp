/*
 * Finds the framework, the book, its pages and its product for other code, and turns raw interface
 * pointers into owning ones. The lookups form chains: from module to framework, then to the
 * current project or the print service, and from there to a book or product. A null link ends a
 * chain with null, false or an empty result. No state is kept here, so the answers follow the
 * project, selection and active module at the time of the call.
 */
#include "Kv4Prj/framework/access.h"

#include <algorithm>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/helpers/helpers.h"
#include "foundation/string_tools.h"
#include "products/manager/manager.h"

using Rovenqua::IOrderProduct;

namespace {

// Reads one text of a product through the getter it is given. The buffer starts zeroed, so a null
// product, or a getter that writes nothing, gives an empty string.
CQuvStringW textOf(IOrderProduct* product, int32_t (IOrderProduct::*getter)(char16_t*, uint32_t*)) {
    char16_t text[kPathUnits] = {};
    uint32_t capacity = kPathUnits;
    if (product) (product->*getter)(text, &capacity);
    return text;
}

}  // namespace

IKv4FrameWork* frameworkOf(IKvBookModuleInternal* module) { return module ? module->GetFrameWork() : nullptr; }

IKv4PrjFactory* objectFactory() {
    IKv4PrjLib* library = GetPrjLibImp();
    return library ? library->GetKv4PrjFactory() : nullptr;
}

CKVAutoPtr<IModulePrjCreate> hooksOf(IKvBookModuleInternal* module) {
    void* hooks = nullptr;
    if (module) module->QueryBookInnerInterface(IID_Kv4ModulePrjCreate, &hooks);
    // The query hands its reference over through the void pointer, and adopt takes charge of it
    // without adding another.
    return adopt(static_cast<IModulePrjCreate*>(hooks));
}

BookPtr asBook(IKv4Prj* project) { return KvQuery<IKv4BookPrj>(project, IID_Kv4BookProject); }

BookPtr currentBook(IKvBookModuleInternal* module) {
    IKv4FrameWork* framework = frameworkOf(module);
    return asBook(framework ? framework->GetCurPrj() : nullptr);
}

// A project that is given but is not a book gives null. It does not fall back to the current book.
BookPtr givenOrCurrentBook(IKv4Prj* project, IKvBookModuleInternal* module) {
    return project ? asBook(project) : currentBook(module);
}

// Asks about the one-piece cover first, because such a book needs no look at its last page.
// Otherwise the type of the last page alone decides between Apart and None.
BookCovers coversOf(IKv4BookPrj& book) {
    if (book.IsSpreadedBook()) return BookCovers::OnePiece;
    const BookPagePtr last = adopt(book.QueryBookPage(book.GetKvPageCount() - 1));
    return last && last->GetPageType() == kPageTypeOuterBackCover ? BookCovers::Apart : BookCovers::None;
}

BookPages innerPagesOf(IKv4BookPrj& book) {
    BookPages pages;
    // An index without a page is skipped, so a position in the result can differ from the index in
    // the book.
    for (int32_t index = 0, count = book.GetInnerPagesCount(); index < count; ++index)
        if (BookPagePtr page = adopt(book.QueryInnerPage(index))) pages.push_back(std::move(page));
    return pages;
}

BookPages coverPagesOf(IKv4BookPrj& book) {
    BookPages pages;
    for (int32_t index = 0, count = book.GetCoverPagesCount(); index < count; ++index)
        if (BookPagePtr page = adopt(book.QueryCoverPage(index))) pages.push_back(std::move(page));
    return pages;
}

BookPagePtr coverPageOfType(IKv4BookPrj& book, uint32_t type) {
    // The list lives until the loop ends, and the returned copy holds a reference of its own.
    for (const BookPagePtr& page : coverPagesOf(book))
        if (page->GetPageType() == type) return page;
    return {};
}

BookPagePtr cloneOf(IKv4BookPage& page) {
    IKv4PrjPage* clone = nullptr;
    page.Clone(&clone);
    // The adopted clone lives until the end of this statement, long enough to be queried for its
    // book page interface, and then gives up its first reference.
    return KvQuery<IKv4BookPage>(adopt(clone).get(), IID_Kv4BookPage);
}

// Each pointer must come with a reference that nobody else will release. Adopting the same list
// twice would release its objects twice.
Cells adoptAll(const KvObjectList& objects) {
    Cells held;
    for (IKvPrjObjBase* object : objects)
        if (object) held.push_back(adopt(object));
    return held;
}

Cells cellsOf(IKv4PrjPage& page) {
    KvObjectList cells;
    page.QueryUserImgObjs(cells);
    return adoptAll(cells);
}

bool isOpen(IKvPrjObjBase& cell) {
    ProjectEngine::IObject* photo = cell.GetUserImgObj();
    return photo && !photo->IsLocked() && photo->IsVisible();
}

Cells openCellsOf(IKv4PrjPage& page) {
    Cells cells = cellsOf(page);
    std::erase_if(cells, [](const auto& cell) { return !isOpen(*cell); });
    return cells;
}

std::vector<CQuvStringW> photosOf(IKv4PrjPage& page) {
    std::vector<CQuvStringW> photos;
    page.GetUserImgFiles(photos);
    return photos;
}

CQuvStringW propertyOf(IKv4Prj& project, const char16_t* key) {
    CPEPropertyWrapper* properties = project.GetPEPropWrapper();
    return properties ? properties->GetPropertyText(key) : CQuvStringW();
}

ProductPtr productOf(IKv4FrameWork* framework, uint32_t id) {
    Rovenqua::IProductMgr* service = framework ? framework->GetPrintService() : nullptr;
    return adopt(service ? service->QueryOrderProduct(id) : nullptr);
}

ProductPtr productOf(IKvBookModuleInternal* module, uint32_t id) { return productOf(frameworkOf(module), id); }

// Id 0 becomes the framework's selected product. Without a framework it stays 0, and productOf
// then answers null.
ProductPtr givenOrSelectedProduct(IKvBookModuleInternal* module, uint32_t id) {
    IKv4FrameWork* framework = frameworkOf(module);
    return productOf(framework, id == 0 && framework ? framework->GetSelProduct() : id);
}

bool isCatalogUsable(IKvBookModuleInternal* module) {
    constexpr int32_t kUnusable = 99;
    IKv4FrameWork* framework = frameworkOf(module);
    Rovenqua::IProductMgr* service = framework ? framework->GetPrintService() : nullptr;
    return service && service->GetCatalogState(1) != kUnusable;
}

bool isCalendar(IKvBookModuleInternal* module, IOrderProduct* product) {
    IKv4FrameWork* framework = frameworkOf(module);
    Rovenqua::IProductMgr* service = framework ? framework->GetPrintService() : nullptr;
    if (!service || !product) return false;
    const auto list = [&](uint32_t* ids, size_t capacity) {
        constexpr uint32_t kAnyState = ~0u;
        return service->GetProductListByType(u"Calendars", nullptr, ids, static_cast<uint32_t>(capacity), kAnyState);
    };
    // The first call passes no buffer and serves to learn the count. The second fills a vector of
    // that size.
    std::vector<uint32_t> calendars(list(nullptr, 0));
    list(calendars.data(), calendars.size());
    // The catalogue list is compared with the product's parent id, not with its own.
    return std::ranges::count(calendars, product->GetParentID()) > 0;
}

bool isLayFlat(IOrderProduct* product) {
    return IsButterflyBindingType(textOf(product, &IOrderProduct::GetBindingType));
}

bool hasBindingOf(IKv4BookPrj& book, IOrderProduct* product) {
    // An unknown product suits every book. Otherwise both must be lay-flat or neither; the
    // comparison with 0 turns the book's number into a bool first.
    return !product || isLayFlat(product) == (book.IsButterflyBinding() != 0);
}

bool hasWindow(IOrderProduct* product) { return product && product->GetBookType() == BOOK_CLASSIC_WINDOW; }

bool hasPrintedSides(IOrderProduct* product) {
    return product && (product->GetBookType() == BOOK_CUSTOM_HARD_E || product->GetBookType() == BOOK_CUSTOM_HARD_F);
}

bool isOfType(IOrderProduct* product, const char16_t* type) {
    return CKV4StrTool::EqualI(textOf(product, &IOrderProduct::GetType), type);
}

// Answers true only while the book module is active. The module's own list of codes replaces the
// default one, and letter case does not matter: with the default, "k5302" matches K5302. An empty
// code is turned away early, so it cannot match an empty entry in the list.
bool IsButterflyBindingType(const char16_t* code) {
    IKv4PrjLib* library = GetPrjLibImp();
    IKv4Module* module = library ? library->GetActiveModule() : nullptr;
    if (!module || module->GetID() != BOOK_MODULE_ID || ViewOf(code).empty()) return false;
    CQuvStringW list;
    module->GetPropString(u"ButterflyBindTypeList", list, u"K5301,K5302,K5303,K5304");
    std::vector<CQuvStringW> codes;
    CKV4StrTool::SplitString(list, u",", codes);
    for (const CQuvStringW& listed : codes)
        if (CKV4StrTool::EqualI(listed, code)) return true;
    return false;
}

bool IsQBNVBookType(IKv4BookPrj* book) {
    // A null book gives id 0, and so the selected product is judged instead.
    const ProductPtr product = givenOrSelectedProduct(GetModInternal(), book ? book->GetProductID() : 0);
    return isOfType(product, u"customhardBF") || isOfType(product, u"customhardBE");
}
