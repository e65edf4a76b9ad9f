#include "Kv4Prj/tools/fill/cover_fill.h"

#include <algorithm>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/objects/objects.h"
#include "foundation/string_tools.h"

size_t moveReadableFirst(IKvBookModuleInternal& module, std::vector<CQuvStringW>& photos) {
    IKVFileInfoCache& cache = *module.GetFrameWork()->GetKvFileInfoCache();
    const auto unreadable = std::ranges::stable_partition(
        photos, [&](const CQuvStringW& photo) { return cache.GetOrgImgFileDimension(photo).cx > 0; });
    return photos.size() - unreadable.size();
}

bool isCanvasBook(IKv4BookPrj& book) { return CKV4StrTool::EqualI(propertyOf(book, u"luxurybooktype"), u"canvasbook"); }

Cells coverCellsOf(IKv4BookPrj& book) {
    const BookPages covers = coverPagesOf(book);
    if (covers.empty()) return {};
    Cells cells = openCellsOf(*covers.front());
    if (covers.size() > 1 && isCanvasBook(book))
        for (const auto& cell : openCellsOf(*covers.back())) cells.push_back(cell);
    return cells;
}

void CBookDoAutoFillCover::FillCover(std::vector<CQuvStringW>& photos) {
    const BookPtr book = currentBook(m_module);
    if (!book || book->GetCoverPagesCount() == 0 || !(book->IsCoverPrintable() || isCanvasBook(*book))) return;
    const Cells cells = coverCellsOf(*book);
    CSortVecFile(m_module).sort(photos);

    // From the last pair, because photos leave the list.
    for (size_t index = std::min(cells.size(), moveReadableFirst(*m_module, photos)); index-- > 0;) {
        if (cells[index]->GetPropInt(u"LayerEdited", 0) == 0) {
            showUserPhoto(*cells[index], photos[index]);
        } else {
            CQuvStringW chosenByHand = layerFileOf(*cells[index]);
            if (!CKV4StrTool::EqualI(chosenByHand, photos[index])) continue;
        }
        photos.erase(photos.begin() + index);
    }
}

void CBookDoAutoFillCover::After(std::vector<CQuvStringW> photos) {
    const BookPtr book = givenOrCurrentBook(m_project, m_module);
    const ProductPtr product = book ? productOf(m_module, book->GetProductID()) : ProductPtr();
    const BookPagePtr cover = adopt(product ? book->QueryCoverPage(0) : nullptr);
    if (!cover || !(book->IsCoverPrintable() || book->IsButterflyBinding() || isOfType(product, u"customhardBF")))
        return;

    std::vector<CQuvStringW> others;
    // A book that was opened from its file has nothing but its own.
    if (!m_module->GetFrameWork()->GetCurCoverFiles(others)) book->GetUserImgFiles(others, kShownPhotos);
    for (const CQuvStringW& photo : others)
        if (std::ranges::count(photos, photo) == 0) photos.push_back(photo);
    const Cells cells = openCellsOf(*cover);
    const size_t readable = moveReadableFirst(*m_module, photos);
    for (size_t index = 0; index < std::min(cells.size(), readable); ++index)
        showUserPhoto(*cells[index], photos[index]);
}
