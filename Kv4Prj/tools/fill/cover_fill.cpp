/*
 * Pairs photos with cover cells by index and keeps the caller's list in step, so that it ends up
 * holding what still needs a place. The lists may name a photo twice, and takeOnce removes one
 * entry at a time, so copies are counted rather than merged. fillCover does the main work under a
 * rule that says which cells are free; FillCover runs it on a sorted list with a rule of its own.
 * After ignores such rules and refills the cover cells from the given photos and the book's
 * others. photosToPlace goes the other way and collects a list from a filled book.
 */
#include "Kv4Prj/tools/fill/cover_fill.h"

#include <algorithm>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/objects/objects.h"
#include "foundation/string_tools.h"

namespace {

using Photos = std::vector<CQuvStringW>;

Photos photosOnCover(IKv4BookPrj& book) {
    Photos photos;
    for (const BookPagePtr& page : coverPagesOf(book)) page->GetUserImgFiles(photos);
    return photos;
}

// Without those that lie in cells that nobody sees.
Photos photosSeenOnCover(IKv4BookPrj& book) {
    // One entry for each cell: a photo in two visible cells is listed twice and later takes two
    // copies off the caller's list.
    Photos photos;
    for (const BookPagePtr& page : coverPagesOf(book))
        for (const auto& cell : cellsOf(*page))
            if (whosePicture(*cell) == PictureOf::User && cell->GetUserImgObj()->IsVisible())
                photos.push_back(layerFileOf(*cell));
    return photos;
}

bool takesPhotos(IKv4BookPrj& book) {
    return book.IsCoverPrintable() || book.IsButterflyBinding() || isCanvasBook(book);
}

}  // namespace

// Only the first match goes: taking A from A, B, A leaves B, A.
bool takeOnce(Photos& list, const CQuvStringW& photo) {
    const auto listed = std::ranges::find(list, photo);
    if (listed == list.end()) return false;
    list.erase(listed);
    return true;
}

// Stable, so both groups keep their order: if A cannot be read, A, B, C becomes B, C, A and the
// answer is 2. A width of 0 counts as unreadable.
size_t moveReadableFirst(IKvBookModuleInternal& module, Photos& photos) {
    IKVFileInfoCache& cache = *module.GetFrameWork()->GetKvFileInfoCache();
    const auto isReadable = [&](const CQuvStringW& photo) { return cache.GetOrgImgFileDimension(photo).cx > 0; };
    return std::stable_partition(photos.begin(), photos.end(), isReadable) - photos.begin();
}

bool isCanvasBook(IKv4BookPrj& book) { return CKV4StrTool::EqualI(propertyOf(book, u"luxurybooktype"), u"canvasbook"); }

Cells coverCellsOf(IKv4BookPrj& book) {
    const BookPages covers = coverPagesOf(book);
    if (covers.empty()) return {};
    Cells cells = openCellsOf(*covers.front());
    // With a single cover page, front and back are the same one, and its cells would be listed
    // twice.
    if (covers.size() > 1 && isCanvasBook(book))
        for (const auto& cell : openCellsOf(*covers.back())) cells.push_back(cell);
    return cells;
}

// Say the cover shows A and B, only B's cell is free, and the list is A, B, C. B is struck from
// the kept ones, so just A leaves the list; B then goes into the free cell, and C remains for the
// inside.
void fillCover(IKvBookModuleInternal& module, IKv4BookPrj& book, Photos& photos, CellRule isFree) {
    Cells cells = takesPhotos(book) ? coverCellsOf(book) : Cells();
    std::erase_if(cells, [&](const auto& cell) { return !isFree(*cell); });
    Photos kept = photosSeenOnCover(book);
    for (const auto& cell : cells) takeOnce(kept, layerFileOf(*cell));
    for (const CQuvStringW& photo : kept) takeOnce(photos, photo);

    // Without free cells the list is not reordered. Otherwise unreadable photos move to its end
    // and stay listed.
    const size_t count = cells.empty() ? 0 : std::min(cells.size(), moveReadableFirst(module, photos));
    for (size_t index = 0; index < count; ++index) showUserPhoto(*cells[index], photos[index]);
    photos.erase(photos.begin(), photos.begin() + count);
}

bool showsSample(IKvPrjObjBase& cell) { return cell.IsSampleImg() || whosePicture(cell) != PictureOf::User; }

// With A and B on the cover and B and C inside, B is struck from the cover's share, and the result
// is A, B, C.
Photos photosToPlace(IKv4BookPrj& book) {
    Photos photos = photosOnCover(book), inside;
    for (const BookPagePtr& page : innerPagesOf(book)) page->GetUserImgFiles(inside);
    for (const CQuvStringW& photo : inside) takeOnce(photos, photo);
    photos.insert(photos.end(), inside.begin(), inside.end());
    return photos;
}

void CBookDoAutoFillCover::FillCover(Photos& photos) {
    const BookPtr book = currentBook(m_module);
    if (!book) return;
    // Sorting comes first because the cover takes from the front; the caller gets the remainder in
    // sorted order.
    if (takesPhotos(*book)) CSortVecFile(m_module).sort(photos);
    fillCover(*m_module, *book, photos, [](IKvPrjObjBase& cell) { return cell.GetPropInt(u"LayerEdited", 0) == 0; });
}

// Works on its own copy of the list, so the caller's stays as it is.
void CBookDoAutoFillCover::After(Photos photos) {
    const BookPtr book = givenOrCurrentBook(m_project, m_module);
    const ProductPtr product = book ? productOf(m_module, book->GetProductID()) : ProductPtr();
    const BookPagePtr cover = adopt(product ? book->QueryCoverPage(0) : nullptr);
    if (!cover || !(takesPhotos(*book) || isOfType(product, u"customhardBF"))) return;

    Photos others;
    // A book that was opened from its file has nothing but its own.
    if (!m_module->GetFrameWork()->GetCurCoverFiles(others)) book->GetUserImgFiles(others, kShownPhotos);
    // The given photos stay in front and so get the cells first. Each other one is added once, as
    // the check sees those already added.
    for (const CQuvStringW& photo : others)
        if (std::ranges::count(photos, photo) == 0) photos.push_back(photo);
    const Cells cells = coverCellsOf(*book);
    const size_t readable = moveReadableFirst(*m_module, photos);
    for (size_t index = 0; index < std::min(cells.size(), readable); ++index)
        showUserPhoto(*cells[index], photos[index]);
}
