#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/paper/sheets.h"

namespace {

// The pages get the paper. The book's own paper record and its product stay.
class CBookDoProdChangeSize : public KvObject<IDoToolBase> {
public:
    explicit CBookDoProdChangeSize(IKvBookModuleInternal* module) : m_module(module) {}

    int32_t Do(uintptr_t productId, intptr_t paperAddress, IKVUndoRedoNode**) override {
        const auto* paper = reinterpret_cast<const KV4_PAPER*>(paperAddress);
        const BookPtr book = currentBook(m_module);
        if (productId == 0 || !paper || !book) return 0;
        const ProductPtr product = productOf(m_module, static_cast<uint32_t>(productId));
        if (product && product->IsPrintedCover()) BKT(m_module).InitCustomCoverPaperInfo(book, product);

        int32_t index = 0;
        for (const BookPagePtr& page : innerPagesOf(*book)) {
            setSheet(*page, *paper, book->IsButterflyBinding() && book->IsButterflyInnerPage(index++));
            refitToPaper(*page);
        }
        return 1;
    }

private:
    IKvBookModuleInternal* m_module;
};

}  // namespace

IDoToolBase* createSizeChangeTool(IKvBookModuleInternal* module) { return new CBookDoProdChangeSize(module); }
