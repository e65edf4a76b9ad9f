/*
 * Wraps an inner project and translates between three ways of counting pages: the document's
 * index, the inner index and the cover index. The queries work out the inner range afresh from the
 * page types, turn their index into a document index and wrap that page for the caller. Creating a
 * book stamps the binding into the document's SubType, and binding() reads it back from there. The
 * remaining overrides store book choices as text properties or answer what kind of book this is.
 */
#pragma once

// A project seen as covers and inner pages. The pages' identifiers say which they are, and the document says how it is
// bound: a change of template may give an open book another binding.

#include "Kv4Prj/book/inside.h"
#include "Kv4Prj/book/project/project_forwarder.h"

// Differences between the bindings are decided here by binding() and not by overrides in the
// derived class, since an object of either class may hold a document with the other binding.
class CKv4BookPrj : public CKV4PrjAggregationImp {
public:
    // The binding counts until there is a document that says it.
    explicit CKv4BookPrj(IKv4Prj* inner, BookBinding binding = BookBinding::Ordinary)
        : CKV4PrjAggregationImp(inner), m_madeAs(binding) {}

    int32_t QueryInterfaceImp(const OPR_GUID& id, void** out) override;
    int32_t CreateFromTemplate(const char16_t* templatePath, TemplateFileFilter, const CQuvStringW& name) override;
    int32_t CreateFromPePrj(const char16_t* templatePath, const char16_t* documentPath, TemplateFileFilter,
                            const CQuvStringW& name) override;
    CQuvStringW GetTemplatePeFile(TemplateFileFilter) override;
    // Whether this variant of a template has the orientation of the current book's product.
    static int32_t s_LPFIsPeFileMatch(const CQuvStringW& file);
    int32_t Clone(IKv4Prj** clone) override;
    void RestoreProjectData(CTagPackageData* package, uint32_t groups) override;
    int32_t TestProject(uint32_t flags, int32_t unused) override;
    int32_t ProcessNotify(uint32_t notice, int32_t) override;
    int32_t PreSavePrj(uint32_t);

    int32_t GetBookPagesCount() override { return GetKvPageCount(); }
    int32_t GetInnerPagesCount(int32_t printed = 0) override;
    // Relies on the default printed = 0, which counts a spread once. Of 6 pages with an inner
    // range of 4, 2 are covers, and a page of another kind inside that range is not among them.
    int32_t GetCoverPagesCount() override { return GetBookPagesCount() - GetInnerPagesCount(); }
    int32_t GetInnerPagesIndex(int32_t& first, int32_t& last) override;
    int32_t GetNotFixedPagesIndex(int32_t& first, int32_t& last) override;
    // Like the other page queries, it gives a new wrapper that the caller has to adopt, or null
    // for an index without a page.
    IKv4PrjPage* QueryKvPage(int32_t index) override { return QueryBookPage(index); }
    IKv4PrjPage* QueryCurKvPage() override { return QueryBookPage(GetCurPageIndex()); }
    IKv4BookPage* QueryBookPage(int32_t index) override;
    IKv4BookPage* QueryInnerPage(int32_t innerIndex) override;
    IKv4BookPage* QueryCoverPage(int32_t coverIndex) override;
    // This is the index in the whole document. GetInnerPageIndex subtracts the start of the inner
    // range from it.
    int32_t GetPageIndex(IKv4BookPage* page) override { return GetKvPageIndex(page); }
    int32_t GetInnerPageIndex(IKv4BookPage* page) override;
    int32_t InsertInnerPage(int32_t innerIndex, IKv4BookPage* page) override;
    int32_t RemoveInnerpage(int32_t innerIndex) override;

    int32_t GetPhotoLayoutAlgorithmID(CQuvStringW& id) override { return _GetPropStr(u"BK_SPLID", id); }
    int32_t SetPhotoLayoutAlgorithmID(const CQuvStringW& id) override { return _SetPropStr(u"BK_SPLID", id); }
    int32_t GetBkgObjID(CQuvStringW& id, int32_t index) override;
    int32_t SetBkgObjID(const CQuvStringW& id) override { return _SetPropStr(u"BK_BKGID", id); }
    int32_t GetFrameObjID(CQuvStringW& id) override { return _GetPropStr(u"BK_FRID", id); }
    int32_t SetFrameObjID(const CQuvStringW& id) override { return _SetPropStr(u"BK_FRID", id); }
    int32_t GetTemplateSpecifyPapers(CQuvStringW& leftId, CQuvStringW& rightId, CQuvStringW& leftPhoto,
                                     CQuvStringW& rightPhoto) override;

    int32_t IsGraduateBook() override;
    int32_t IsSupportCover(uint32_t pageType) override;
    int32_t IsCoverHasHole() override;
    int32_t IsButterflyInnerPage(int32_t innerIndex) override;
    int32_t IsSpreadedBook() override;
    int32_t IsThumbBook() override;

    IKv4BookPage* _CreateBookPage(ProjectEngine::IPage* page, int32_t = 0) override;
    IKv4PrjPage* CreateNewEmptyPage(int32_t index) override;
    IKv4BookPage* CreateInnerPage(int32_t second, int32_t index) override;
    IKv4BookPage* CreateEmptySmartPage(int32_t index, int32_t twoHalves, IKv4PrjPage* templatePage) override;
    IKv4BookPage* CreateBookPageFromImgs(int32_t twoHalves, const std::vector<SUBFRAME_FILE_NODE>& leftFiles,
                                         const std::vector<SUBFRAME_FILE_NODE>& rightFiles, int32_t,
                                         int32_t index) override;

private:
    // Ask this and not m_madeAs for the current binding, because the document may have changed it.
    BookBinding binding();
    // From the first to the last inner page, whatever lies between.
    struct InnerRange {
        // The -1 belongs to a count of 0, so an empty range also reports -1 to callers of
        // GetInnerPagesIndex.
        int32_t first = -1;
        int32_t count = 0;
        // Takes an index relative to first, not a document index: {1, 3} has 0, 1 and 2. An empty
        // range has none.
        bool has(int32_t innerIndex) const { return innerIndex >= 0 && innerIndex < count; }
    };
    InnerRange innerRange();
    // Gives a document index, even for an inner index out of range or a book without inner pages.
    int32_t insertionIndex(int32_t innerIndex);
    void stampProduct();
    int32_t _GetPropStr(const char16_t* key, CQuvStringW& text);
    int32_t _SetPropStr(const char16_t* key, const char16_t* text);

    CKVAutoPtr<IKv4BookPage> blankPage(int32_t index, bool twoHalves, IKv4PrjPage* templatePage);
    void giveBackgrounds(IKv4BookPage& page, int32_t index, bool keepOwn);

    // Fixed for the object's life. It serves as the default for SubType, is what stampProduct
    // writes, and is what a document must match in CreateFromPePrj.
    const BookBinding m_madeAs;
};
