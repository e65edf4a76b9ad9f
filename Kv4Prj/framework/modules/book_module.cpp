/*
 * Puts the photo-book module together: one object that hands out editing tools by interface id and
 * answers questions about the current book and its product. Creating it registers it as the
 * internal module, through which the tools reach the framework. Tools are made anew for each
 * query, while the creation hooks live as long as the module, so the theme template can be asked
 * for through them. Most answers are worked out from the current book and product at the time of
 * the call, with fallbacks when there is neither; only the two cover display settings are stored
 * here.
 */
#include "Kv4Prj/framework/modules/book_module.h"

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/globals.h"
#include "Kv4Prj/framework/modules/create_hooks.h"
#include "Kv4Prj/layout/manager.h"
#include "foundation/string_tools.h"

namespace {

class CKvBookModuleSupport : public KvObject<IKvModuleSupport> {
public:
    bool IsSupportFunc(uint32_t function, uint32_t, intptr_t) override { return function == 1000 || function == 1001; }
};

using Module = IKvBookModuleInternal*;

// A new one for each query.
constexpr struct {
    const OPR_GUID& id;
    // Where the class is named here, it is cast to its interface before it becomes a void*. The
    // caller turns the pointer back into that interface, and a pointer to the whole object might
    // have another address.
    void* (*create)(Module module);
} kTools[] = {
    {IID_Kv4DoSetPaper, [](Module m) -> void* { return static_cast<IDoToolBase*>(new CKvBookDoSetPaperImp(m)); }},
    {IID_KV4DoAutoFillImg, [](Module m) -> void* { return createAutoFillTool(m); }},
    {IID_Kv4DoAddImgFile, [](Module m) -> void* { return createAddImagesTool(m); }},
    {IID_Kv4DoChangeTemplate, [](Module m) -> void* { return createTemplateChangeTool(m); }},
    {IID_IKv4ModuleCreatePrjStep, [](Module m) -> void* { return createWizardStep(m->GetFrameWork()); }},
    {IID_Kv4DoChangeKvPages, [](Module m) -> void* { return createPageCommandsTool(m); }},
    {IID_Kv4ChangeCover, [](Module m) -> void* { return createCoverChangeTool(m); }},
    {IID_IKvModuleSupport, [](Module) -> void* { return static_cast<IKvModuleSupport*>(new CKvBookModuleSupport); }},
    {IID_Kv4ProdSizeChange, [](Module m) -> void* { return createSizeChangeTool(m); }},
};

// The members are built before the constructor's body runs, so the hooks exist when the module is
// registered. On the way out the destructor's body withdraws it before the hooks are released.
class CBookIUnknown : public KvObject<IKvUnknown>, public IKvBookModuleInternal {
public:
    explicit CBookIUnknown(IKv4FrameWork* framework) : m_framework(framework) { SetModInternal(this); }
    ~CBookIUnknown() override { withdraw(this); }

    // An unknown id also answers 0 and leaves `out` as it was. Callers therefore clear the pointer
    // first and test it, not the result.
    int32_t QueryInterfaceImp(const OPR_GUID& id, void** out) override {
        if (!out) return 0;
        if (id == IID_Kv4ModulePrjCreate) return m_hooks->KvQueryInterface(id, out);
        for (const auto& tool : kTools)
            if (id == tool.id) *out = tool.create(this);
        return 0;
    }
    int32_t QueryBookInnerInterface(const OPR_GUID& id, void** out) override { return QueryInterfaceImp(id, out); }
    IKv4FrameWork* GetFrameWork() override { return m_framework; }
    IKv4BookPrj* GetThemeTemplatePrj() override { return m_hooks->GetThemeTemplatePrj(); }
    IKv4Prj* GetThemeTemplateCover(IKv4BookPrj* book) override { return m_hooks->GetThemeCover(book); }
    bool IsCurProdButterflyBook(uint32_t id) override { return isLayFlat(givenOrSelectedProduct(this, id)); }

    IKv4BookPage* CreateBookPage(int32_t index, int32_t) override {
        const BookPtr book = currentBook(this);
        if (!book) return nullptr;
        if (book->IsThemeBook()) {
            CBookInnerPagesMgrTool theme(this, nullptr);
            theme.OpenPagesBetweenEnds();
            // The smart pointer holds the one reference until Detach passes it to the caller.
            BookPagePtr page = adopt(theme.CreateThemePage(-1, nullptr));
            // Where nothing is shown, nobody would look for a cell.
            KVPRJ::FillKvPageImgs(page, std::vector<CQuvStringW>());
            return page.Detach();
        }
        return book->CreateEmptySmartPage(index, book->IsButterflyBinding(), nullptr);
    }

    int32_t GetPrjPhotoLayoutMaxImgNum() override {
        constexpr int32_t kWhenUnknown = 6;
        const BookPtr book = currentBook(this);
        IKVDesignLayoutMgr* layouts = s_GetDsgCntMgr();
        if (!book || !layouts || layouts->GetLayoutCount() == 0) return kWhenUnknown;
        CQuvStringW id;
        book->GetPhotoLayoutAlgorithmID(id);
        // Asking has a side effect: a book without a layout algorithm is given the grid, and keeps
        // it.
        if (id.IsEmpty()) book->SetPhotoLayoutAlgorithmID(id = kGridLayoutId);
        // Runs from the end, so if two layouts shared an id the later one would count.
        for (int32_t index = layouts->GetLayoutCount() - 1; index >= 0; --index)
            if (CKV4StrTool::EqualI(layouts->GetLayoutIDByIndex(index), id))
                return layouts->GetMaxSupportCellNumByLayoutIndex(index);
        return kWhenUnknown;
    }

    // With the flag, a lay-flat product's limits turn from pages into spreads: 20 to 160 pages
    // become 11 to 81.
    void GetCurBookMinMaxInnerPages(int32_t& min, int32_t& max, bool halveForButterfly) override {
        const ProductPtr product = givenOrSelectedProduct(this, 0);
        min = product ? product->GetMinPageNum() : 20;
        max = product ? product->GetMaxPageNum() : 160;
        if (!halveForButterfly || !isLayFlat(product)) return;
        min = min / 2 + 1;
        max = max / 2 + 1;
    }

    // Goes from the book's product to the product that stands for its pages, and takes that one's
    // price. If a link is missing, the price is 0 and the answer false.
    bool GetCurBookPagePrice(float& price) override {
        const BookPtr book = currentBook(this);
        const ProductPtr product = productOf(this, book ? book->GetProductID() : 0);
        const ProductPtr page = product ? productOf(this, product->GetPageID()) : ProductPtr();
        price = page ? static_cast<float>(page->GetPrice(nullptr)) : 0;
        return page;
    }

    // Without a hole in the cover `count` isn't touched. With one, the page behind the window
    // takes 1 photo, or 2 with a background. Any other kind sets 0 and answers false.
    bool ReserveFileNumForCover(BOOK_PAGE_TYPE kind, bool withBackground, int32_t& count) override {
        const BookPtr book = currentBook(this);
        if (!book || !book->IsCoverHasHole()) return false;
        count = kind != kPageBehindWindow ? 0 : withBackground ? 2 : 1;
        return count > 0;
    }

    void SetSpreadCoverHalfShow(bool half) override { m_halfShow = half; }
    // The wish is kept when the current book has no spread cover, and takes effect again with one
    // that has.
    bool GetSpreadCoverHalfShow() override {
        const BookPtr book = currentBook(this);
        return m_halfShow && book && book->IsSpreadedBook();
    }

    void SetSpreadCoverShowType(enumSpreadedCoverShowType type) override { m_showType = type; }
    // The stored type counts only for a book with a known product and a cover, which must also
    // have printed sides or be spread. Otherwise the answer is the zero type, and the stored one
    // stays for later.
    enumSpreadedCoverShowType GetSpreadCoverShowType() override {
        const BookPtr book = currentBook(this);
        const ProductPtr product = book ? productOf(this, book->GetProductID()) : ProductPtr();
        if (!product || book->GetCoverPagesCount() == 0) return {};
        return hasPrintedSides(product) || book->IsSpreadedBook() ? m_showType : enumSpreadedCoverShowType{};
    }

private:
    IKv4FrameWork* m_framework;
    // Declared after the framework pointer, as members are built in this order and the hooks are
    // handed `this`.
    CKVAutoPtr<CKvBookPrjCreateImp> m_hooks = adopt(new CKvBookPrjCreateImp(this));
    bool m_halfShow = false;
    enumSpreadedCoverShowType m_showType = {};
};

}  // namespace

// Takes effect at once: from here on GetModInternal answers with the new module.
IKvUnknown* createBookModule(IKv4FrameWork* framework) { return new CBookIUnknown(framework); }
