// Pictures of the current book, and its size on the screen.

#include <algorithm>
#include <cmath>
#include <optional>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/paper/cover_plan.h"
#include "Kv4Prj/framework/paper/sheets.h"
#include "Kv4Prj/framework/share/exports.h"
#include "Kv4Prj/framework/share/page_pictures.h"

using namespace ProjectEngine;

namespace {

constexpr int32_t kThumbnailSide = 320;

// Halves go up, below zero too: -2.5 gives -2, where std::round would give -3.
int32_t rounded(double value) { return toI32(std::floor(value + 0.5)); }

// A page that can be drawn.
struct Sheet {
    CKVAutoPtr<IKv4PrjPage> page;
    __tag_rect cut;        // without bleed and binding
    double width, height;  // of that, at least 1

    // The part is counted in pixels of the scaled sheet, bleed and binding included, not in those
    // of the page.
    PagePicture picture(double scale, const __tag_rect& part, const char16_t* path, int32_t quality) const {
        ZEL_LOG(LogPriority::Information, kFrameworkTag, "dRatio=%f, {%d, %d, %d, %d}", scale, part.left, part.top,
                part.right, part.bottom);
        const __tag_size full = page->GetFullSize();
        // The picture holds a reference of its own to the document page, so it may outlive this
        // Sheet.
        return {share(page->GetPePage()), {rounded(full.cx * scale), rounded(full.cy * scale)}, part, path, quality};
    }
};

// A Sheet that comes back has a cut area of at least one pixel each way, so callers may divide by
// its width and height. The caller's name goes into the log alone.
std::optional<Sheet> sheetAt(IKv4Prj* project, int32_t index, const char* caller) {
    auto page = adopt(project ? project->QueryKvPage(index) : nullptr);
    if (!page || !page->GetPePage()) {
        ZEL_LOG(LogPriority::Error, kFrameworkTag, "%s%s == MNull", caller, page ? "pPage" : "pBookPage");
        return std::nullopt;
    }
    const __tag_rect cut = page->GetRectWithoutBinding();
    // Widened to double before subtracting, so that extreme edges cannot overflow an int.
    const double width = static_cast<double>(cut.right) - cut.left, height = static_cast<double>(cut.bottom) - cut.top;
    if (width < 1 || height < 1) return std::nullopt;
    return Sheet{std::move(page), cut, width, height};
}

// Whether the book's first page is both its front and its back.
bool beginsWithSpread(IKv4Prj* project) {
    const BookPtr book = asBook(project);
    return book && (book->IsCoverPrintable() || book->IsButterflyBinding());
}

enum Half { kLeftHalf = 0, kRightHalf = 1 };

// The spread is scaled to cover two pictures side by side, and centred on them.
PagePicture halfOf(const Sheet& spread, Half half, __tag_size size, const char16_t* path, int32_t quality) {
    // The larger scale wins, so that both pictures are filled. For a spread of 4800 x 2400 and
    // pictures of 600 x 500, the width asks for 0.25 and the height for about 0.21, so 0.25 is
    // taken.
    const double scale = std::max(size.cy / spread.height, 2.0 * size.cx / spread.width);
    const double scaledEdge = std::floor(scale * spread.cut.top + 0.5);
    const double spare = std::trunc(scaledEdge + scale * spread.height) - scaledEdge - size.cy;
    // Half of the spare height is cut off at the top. In that example the scaled spread is 600
    // high, 100 more than needed, so the part starts 50 pixels below the edge.
    const int32_t top = toI32(scaledEdge + std::trunc(std::max(spare, 0.0) / 2));
    // The fold lies between two pixels, so that each half ends where the other begins.
    const int32_t fold = rounded(scale * spread.page->GetFullSize().cx / 2);
    const int32_t left = half == kRightHalf ? fold : fold - size.cx;
    PagePicture picture = spread.picture(scale, {left, top, left + size.cx, top + size.cy}, path, quality);
    // The sheet's width is set to twice the fold, to keep the fold in its exact middle. A scaled
    // width of 641 puts the fold at 321 and the sheet at 642.
    picture.sheet.cx = 2 * fold;
    return picture;
}

// The rightmost `frontWidth` pixels of the cover.
Result saveFront(const Sheet& cover, int32_t frontWidth, const char16_t* path) {
    __tag_size fit;
    CKv4FrameWork::getFitInSize(kThumbnailSide, kThumbnailSide, frontWidth, toI32(cover.height), fit.cx, fit.cy);
    // getFitInSize gives 0 for a front without width or height. Leaving here keeps the next line
    // from dividing by zero.
    if (fit.cx == 0) return kNotReady;
    const double scale = static_cast<double>(fit.cx) / frontWidth, scaleDown = fit.cy / cover.height;
    const double left = std::trunc(scale * cover.cut.left), top = std::trunc(scale * cover.cut.top);
    // What lies left of the front is skipped. With a cover 5000 wide, a front of 2400 and a fit of
    // 320, the part runs from 346 to 666. The sides are truncated so that it does not reach past
    // the cover.
    const __tag_rect front = {toI32(left + std::max(toI32((cover.width - frontWidth) * scale), 0)), toI32(top),
                              toI32(left + std::min(toI32(cover.width * scale), rounded(cover.width * scale))),
                              toI32(top + std::min(toI32(cover.height * scaleDown), rounded(cover.height * scale)))};
    return cover.picture(scale, front, path, 100).save();
}

// What both sizes on the screen are taken from.
struct Measures {
    ProductPtr product;
    __tag_size page;
};

std::optional<Measures> measuresOf(IKv4FrameWork& framework) {
    IKv4Prj* project = framework.GetCurPrj();
    if (!project || !framework.GetPrintService()) return std::nullopt;
    ProductPtr product = productOf(&framework, project->GetProductID());
    if (!product) {
        logFailure("pOrderProduct == MNull");
        return std::nullopt;
    }
    int32_t first = -1, last = -1;
    // The index stays at -1 if the book has no inner page, which leads to the product's own size
    // below.
    project->GetInnerPagesIndex(first, last);
    if (first < 0) {
        // A book without pages still has a size.
        tagDSIZE page = {};
        product->GetPageSize(page);
        // The page of a lay-flat book is a whole spread, so its width counts twice: a product of 8
        // x 8 inches gives 4800 x 2400 pixels.
        const double across = isLayFlat(product) ? 2 * page.cx : page.cx;
        return Measures{std::move(product), {rounded(across * kPixelsAnInch), rounded(page.cy * kPixelsAnInch)}};
    }
    const auto sheet = sheetAt(project, first, "");
    if (!sheet) return std::nullopt;
    // Measured without bleed and binding, since the screen shows the book as it looks when cut.
    return Measures{std::move(product), {toI32(sheet->width), toI32(sheet->height)}};
}

}  // namespace

std::vector<CKVAutoPtr<IObject>> firstPhotosOf(IKv4Prj* project) {
    std::vector<CKVAutoPtr<IObject>> photos;
    const BookPtr book = asBook(project);
    // A project that is not a book takes this way too, and a null project gives an empty list.
    if (!book || !book->IsButterflyBinding()) {
        CQuvStringW file;
        if (IObject* photo = project ? project->FindFirstUserImage(file) : nullptr) photos.push_back(share(photo));
        return photos;
    }
    for (int32_t index = 0; index < book->GetKvPageCount(); ++index)
        for (const auto& cell : cellsOf(*adopt(book->QueryBookPage(index))))
            if (whosePicture(*cell) == PictureOf::User) photos.push_back(share(cell->GetUserImgObj()));
    return photos;
}

bool saveFirst(const std::vector<CKVAutoPtr<IObject>>& photos, const tagHeroImageInfo& images) {
    // Stops at the first photo that could be written, so an unreadable one merely passes the turn
    // to the next. An empty list gives false.
    return std::ranges::any_of(photos, [&](const auto& photo) { return photo && photo->CreateHeroImage(&images); });
}

PagePictures pictureOfPage(IKv4Prj* project, int32_t index, __tag_size size, const char16_t* path, int32_t quality) {
    const auto sheet = sheetAt(project, index, "SaveToFile: ");
    if (!sheet) return {};
    // The size may be the page's own, rounded. Then the picture has just that one, and no edge of another page.
    const double byHeight = size.cy / sheet->height, byWidth = size.cx / sheet->width;
    // The wanted shape counts as the page's own if the width is less than 2 pixels off. For a
    // square page, 320 x 320 passes, while 500 x 320 does not and gives a picture 320 wide, the
    // page's own width at that height.
    const bool hasShape = std::abs(byHeight * sheet->width - size.cx) < 2;
    // With the page's own shape the larger scale is used, so that rounding leaves no empty line on
    // either side.
    const double scale = hasShape ? std::max(byHeight, byWidth) : byHeight;
    const int32_t left = rounded(scale * sheet->cut.left), top = rounded(scale * sheet->cut.top);
    // A side that comes out a hair below a whole number must not lose its last pixel.
    const int32_t width = hasShape ? size.cx : toI32((scale + 0.000001) * sheet->width);
    const __tag_rect part = {left, top, left + width, top + size.cy};
    return {sheet->picture(scale, part, path, quality)};
}

PagePictures pictureOfCover(IKv4Prj* project, int32_t index, __tag_size size, const char16_t* path, int32_t quality) {
    const auto cover = sheetAt(project, 0, "SaveCoverToFile: ");
    if (!cover) return {};
    // On a spread the front is the right half. Index 0 means the front, and any other index the
    // back.
    if (beginsWithSpread(project)) return {halfOf(*cover, index == 0 ? kRightHalf : kLeftHalf, size, path, quality)};
    // Without a spread, the back is the last page of the book. The project cannot be null here, as
    // sheetAt has found a page in it.
    return pictureOfPage(project, index == 0 ? 0 : project->GetKvPageCount() - 1, size, path, quality);
}

PagePictures picturesOfSpread(IKv4Prj* project, int32_t index, __tag_size size, const char16_t* leftPath,
                              const char16_t* rightPath, int32_t quality) {
    const auto spread = sheetAt(project, index, "SaveCrossFile: ");
    if (!spread) return {};
    return {halfOf(*spread, kLeftHalf, size, leftPath, quality), halfOf(*spread, kRightHalf, size, rightPath, quality)};
}

void CKv4FrameWork::getFitInSize(int32_t boxWidth, int32_t boxHeight, int32_t width, int32_t height, int32_t& fitWidth,
                                 int32_t& fitHeight) {
    fitWidth = fitHeight = 0;
    // Any side of zero or less gives 0 x 0, which callers can use as the sign of failure.
    if (std::min({boxWidth, boxHeight, width, height}) <= 0) return;
    // Compares the two shapes by cross multiplication in 64 bits, without rounding or overflow.
    // For a box of 320 x 320 and a page of 2400 x 3000, 960000 is not less than 768000, so the
    // height is the limit and the fit is 256 x 320.
    const bool wider = int64_t{boxWidth} * height < int64_t{boxHeight} * width;
    // A very narrow page still gets one pixel, so that 0 keeps its meaning as a failure.
    fitWidth = wider ? boxWidth : std::max(rounded(static_cast<double>(boxHeight) * width / height), 1);
    fitHeight = wider ? std::max(rounded(static_cast<double>(boxWidth) * height / width), 1) : boxHeight;
}

void CKv4FrameWork::OffsetRect(__tag_rect& rect, int32_t dx, int32_t dy) { Zel_OffsetRect(&rect, dx, dy); }

Result CKv4FrameWork::SaveToFile(int32_t index, __tag_size size, const char16_t* path, int32_t quality) {
    return saveAll(pictureOfPage(m_current, index, size, path, quality));
}

Result CKv4FrameWork::SaveCoverToFile(int32_t index, __tag_size size, int32_t, const char16_t* path, int32_t quality) {
    return saveAll(pictureOfCover(m_current, index, size, path, quality));
}

Result CKv4FrameWork::SaveCrossFile(int32_t index, __tag_size size, const char16_t* leftPath, const char16_t* rightPath,
                                    int32_t quality) {
    return saveAll(picturesOfSpread(m_current, index, size, leftPath, rightPath, quality));
}

bool CKv4FrameWork::CreateHeroCover(const char16_t* path) {
    tagHeroImageInfo images;
    images.squareSize = {kThumbnailSide, kThumbnailSide};
    images.square = heroFile(path);
    return saveFirstPhoto(m_current, images);
}

void CKv4FrameWork::SaveThumbnail(const char16_t* path) {
    // A photo of the user is preferred. The cover is drawn below only when none could be written.
    if (!hasBookAndProducts(*this) || CreateHeroCover(path)) return;
    const auto cover = sheetAt(m_current, 0, "");
    if (!cover) return logFailure("pBookCover == MNull");
    const ProductPtr product = productOf(this, m_current->GetProductID());
    if (!product) return logFailure("pProduct == MNull");

    const BookPtr book = asBook(m_current);
    const double spine = coverMeasuresOf(*product, m_current->GetInnerPagesCount(1)).spine * kPixelsAnInch;
    // A printed cover is back, spine and front in one sheet. With 5000 pixels and a spine of 0.5
    // inches, the front is (5000 - 150) / 2 = 2425 wide. On other covers the whole page is the
    // front.
    const double frontWidth = book && book->IsCoverPrintable() ? (cover->width - toI32(spine)) / 2 : cover->width;
    if (saveFront(*cover, toI32(frontWidth), path) != kOk) logFailure("saveThumbnail failed!");
}

bool CKv4FrameWork::GetDisplaySize(int32_t width, int32_t height, __tag_size* size, __tag_size* coverDistance,
                                   bool butterfly) {
    if (width <= 0 || height <= 0 || !size || !coverDistance) return false;
    *coverDistance = {};
    const auto book = measuresOf(*this);
    if (!book) return false;
    tagDSIZE cover = {}, page = {};
    book->product->GetCoverSize(cover);
    book->product->GetPageSize(page);
    // Both sides are divisors below.
    if (page.cx <= 0 || page.cy <= 0) return false;

    __tag_size fit;
    // One page is fitted into half the width, as two lie side by side. The cover's edge is then
    // added outside: in 1000 x 500, pages of 8 x 8 inches get 500 x 500 each, and a cover of 8.5 x
    // 8.5 adds 15 on every side, which makes 1030 x 530.
    getFitInSize(width / 2, height, butterfly ? book->page.cx / 2 : book->page.cx, book->page.cy, fit.cx, fit.cy);
    *coverDistance = {toI32((cover.cx - page.cx) / page.cx * fit.cx * 0.5),
                      toI32((cover.cy - page.cy) / page.cy * fit.cy * 0.5)};
    *size = {toI32(2.0 * fit.cx + 2.0 * coverDistance->cx), toI32(fit.cy + 2.0 * coverDistance->cy)};
    return true;
}

bool CKv4FrameWork::GetThumbnailDisplaySize(int32_t width, int32_t height, __tag_size* size) {
    // Arguments are checked before the book is measured. When the result is false, the caller's
    // size has not been written.
    const auto book = width > 0 && height > 0 && size ? measuresOf(*this) : std::nullopt;
    if (book) getFitInSize(width, height, book->page.cx, book->page.cy, size->cx, size->cy);
    return book.has_value();
}
