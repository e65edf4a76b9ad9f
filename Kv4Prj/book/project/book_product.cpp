// What a book takes from the product that it is made for, and tells the module.

#include <cmath>

#include "Kv4Prj/book/project/book_project.h"
#include "Kv4Prj/framework/book_tools.h"

using namespace ProjectEngine;

// The caller's filter is ignored in favour of the orientation check in s_LPFIsPeFileMatch. The
// design is preprocessed and stamped only once the inner project has a document.
int32_t CKv4BookPrj::CreateFromTemplate(const char16_t* templatePath, TemplateFileFilter, const CQuvStringW& name) {
    if (!inner() || !inner()->CreateFromTemplate(templatePath, s_LPFIsPeFileMatch, name)) return 0;
    KPIG::PreProcessDesign(GetPePrj());
    stampProduct();
    return 1;
}

int32_t CKv4BookPrj::CreateFromPePrj(const char16_t* templatePath, const char16_t* documentPath, TemplateFileFilter,
                                     const CQuvStringW& name) {
    if (!inner() || !inner()->CreateFromPePrj(templatePath, documentPath, s_LPFIsPeFileMatch, name)) return 0;
    // Its spreads would be taken for pages, or its pages for spreads.
    if ((IsButterflyBinding() != 0) != (m_madeAs == BookBinding::Butterfly)) {
        Detach();
        return 0;
    }
    stampProduct();
    return 1;
}

// SubType is written for ordinary books too, as 0, so a value left by the template cannot make
// binding() answer wrongly. Without a product nothing else is noted.
void CKv4BookPrj::stampProduct() {
    SetPropInt(u"SubType", m_madeAs == BookBinding::Butterfly ? kButterflySubType : 0);
    IKv4FrameWork* framework = frameworkOf(GetModInternal());
    const auto product = productOf(framework, framework ? framework->GetSelProduct() : 0);
    if (product) BKT::NoteProduct(*this, *product);
}

CQuvStringW CKv4BookPrj::GetTemplatePeFile(TemplateFileFilter) {
    return inner() ? inner()->GetTemplatePeFile(s_LPFIsPeFileMatch) : CQuvStringW();
}

// Being static, it finds the product through the module's current book. Whatever leaves the
// orientation open accepts the file: no sibling variant, no book or no product.
int32_t CKv4BookPrj::s_LPFIsPeFileMatch(const CQuvStringW& file) {
    if (file.IsEmpty() || !GetModInternal()) return 0;
    const auto book = currentBook(GetModInternal());
    if (!BKT::IsTemplateHasBrother(file) || !book) return 1;
    const auto product = productOf(GetModInternal(), book->GetProductID());
    if (!product) return 1;
    tagDSIZE cover{};
    product->GetCoverSize(cover);
    // A square cover takes either variant, and so does a size left at its initial zeros. A cover
    // of 10 by 8 needs a file whose portrait flag equals the product's.
    return std::abs(cover.cx - cover.cy) < 1e-6 || BKT::IsPortaitFlag(file) == (product->IsPortrait() != 0);
}

int32_t CKv4BookPrj::IsThumbBook() {
    const auto product = productOf(GetModInternal(), GetProductID());
    return product && product->GetBookType() == BOOK_THUMB_COPIES;
}

// The base class restores first, because IsSpreadedBook reads the type of the document's first
// page.
void CKv4BookPrj::RestoreProjectData(CTagPackageData* package, uint32_t groups) {
    CKV4PrjAggregationImp::RestoreProjectData(package, groups);
    if (IKvBookModuleInternal* module = GetModInternal()) module->SetSpreadCoverHalfShow(IsSpreadedBook());
}

IKv4PrjPage* CKv4BookPrj::CreateNewEmptyPage(int32_t index) {
    IKvBookModuleInternal* module = GetModInternal();
    return module ? module->CreateBookPage(index, 0) : nullptr;
}
