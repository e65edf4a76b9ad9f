/*
 * Gives the inner pages of the current book another paper and then fits the cover to the product.
 * A missing paper, book or product number, or a product bound in another way, is refused before
 * anything changes.
 */
#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/book_tools.h"

namespace {

// The pages and the cover get their sizes. The book's own paper record and its product stay.
class CBookDoProdChangeSize : public KvObject<IDoToolBase> {
public:
    explicit CBookDoProdChangeSize(IKvBookModuleInternal* module) : m_module(module) {}

    int32_t Do(uintptr_t productId, intptr_t paperAddress, IKVUndoRedoNode**) override {
        const auto* given = reinterpret_cast<const KV4_PAPER*>(paperAddress);
        const BookPtr book = currentBook(m_module);
        if (productId == 0 || !given || !book) return 0;
        // A copy, because the product number is written into it and the caller's record must stay
        // as it is.
        KV4_PAPER paper = *given;
        paper.specId = static_cast<uint32_t>(productId);
        const ProductPtr product = productOf(m_module, paper.specId);
        if (!hasBindingOf(*book, product)) return 0;
        CKvBookDoSetPaperImp(m_module).DoSetInnerPagePaperInfo(book, paper);
        BKT(m_module).FitCover(book, product);
        return 1;
    }

private:
    IKvBookModuleInternal* m_module;
};

}  // namespace

IDoToolBase* createSizeChangeTool(IKvBookModuleInternal* module) { return new CBookDoProdChangeSize(module); }
