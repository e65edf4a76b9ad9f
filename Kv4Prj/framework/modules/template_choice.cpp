// Whether a book and its template suit a product.

#include <cmath>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/modules/create_hooks.h"
#include "Kv4Prj/framework/paper/sheets.h"

using namespace ProjectEngine;

namespace {

// Judges by the page in the middle, index 10 of 20. A missing page counts as portrait. A page of
// fixed scale is judged by its design size, where a square is not portrait.
bool isDesignedAsPortrait(IKv4BookPrj& book) {
    const auto page = adopt(book.GetPePrj() ? book.GetPePrj()->RetainPage(book.GetKvPageCount() / 2) : nullptr);
    if (!page) return true;
    if (page->GetScalableMode() != kScaleFixed) return page->GetScalableMode() != kScaleHorizontal;
    __tag_size design = {};
    page->GetDesignSize(&design);
    return design.cx < design.cy;
}

}  // namespace

bool CKvBookPrjCreateImp::GetDefaultThemeGUID(CQuvStringW& guid) {
    guid = u"AF389FFA-C561-4954-A52B-0A5DC2B8618A";
    return true;
}

bool CKvBookPrjCreateImp::GetDefaultTemplateGUID(CQuvStringW& guid) {
    guid = u"4B34307D-FC0F-45ab-A808-689C32FC329A";
    return true;
}

bool CKvBookPrjCreateImp::GetDefaultTemplate(TTplNodeInfo& node, uint32_t productId) {
    const BookPtr book = currentBook(m_module);
    const ProductPtr product = productOf(m_module, productId);
    // The book's own template goes before the one in the node, which matters only while no book is
    // open.
    CQuvStringW file = book ? book->GetTemplatePeFile() : node.templateFile;
    if (file.IsEmpty() || !product) return false;
    if (BKT(m_module).RedirectTemplateByPageNum(productId, file)) node.templateFile = file;
    // A template without a counterpart serves both orientations. A file already in the node,
    // perhaps from the redirect above, then stays.
    if (!BKT::IsTemplateHasBrother(file)) {
        if (node.templateFile.IsEmpty()) node.templateFile = file;
        return true;
    }
    // Without a book the file's orientation is compared with the product's: a landscape file suits
    // a landscape product. If they differ, the counterpart is taken.
    const bool suits = book ? IsCurPrjSupportProd(productId) : !product->IsPortrait() == BKT::IsLandscapFlag(file);
    if (!suits) return BKT::GetBrotherTemplate(file, node.templateFile);
    node.templateFile = file;
    return true;
}

bool CKvBookPrjCreateImp::IsCurPrjSupportProd(uint32_t productId) {
    const BookPtr book = currentBook(m_module);
    const ProductPtr product = productOf(m_module, productId);
    if (!book || !product) return true;
    CQuvStringW algorithm;
    book->GetPhotoLayoutAlgorithmID(algorithm);
    tagDSIZE cover = {};
    product->GetCoverSize(cover);
    // Orientation does not matter for a book with a layout algorithm, one in the old format, or a
    // square cover such as 8 by 8. These suit any product.
    if (!algorithm.IsEmpty() || isOldFormat(*book) || std::abs(cover.cx - cover.cy) < 1e-6) return true;
    return isDesignedAsPortrait(*book) == (product->IsPortrait() != 0);
}

// Changes nothing. It is true when one of book and product is lay-flat and the other is not.
bool CKvBookPrjCreateImp::SwitchToCurrentProduct() {
    const BookPtr book = currentBook(m_module);
    const ProductPtr product = givenOrSelectedProduct(m_module, 0);
    return book && product && (book->IsButterflyBinding() != 0) != isLayFlat(product);
}
