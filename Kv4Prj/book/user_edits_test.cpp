// What users did to a book, in books of every kind.

#include <random>

#include "Kv4Prj/framework/test_pages.h"
#include "document/test_book.h"

using namespace ProjectEngine;

namespace {

// One random generator runs through the kinds in this order, so adding or moving an entry changes
// the edits made to the kinds after it.
constexpr BookKind kAllKinds[] = {BookKind::Printed,      BookKind::Hard,         BookKind::Window, BookKind::LayFlat,
                                  BookKind::PrintedFront, BookKind::PrintedSides, BookKind::Tall};

// Draws the pages at a twelfth of their paper size, which keeps the proportions and makes
// comparing cheap: 2400 by 1200 becomes 200 by 100.
std::vector<Picture> picturesOf(IKv4BookPrj& book) {
    std::vector<Picture> pictures;
    for (int32_t index = 0; index < book.GetKvPageCount(); ++index) {
        IPage* page = PH::GetSubPage(book.GetPePrj(), index);
        const __tag_size paper = paperSizeOf(*page);
        pictures.push_back(shown(page, paper.cx / 12, paper.cy / 12));
    }
    return pictures;
}

// A background with a part of its photo chosen, a turned photo and a turned text, on a page whose cells have moved.
void editLikeAUser(IKv4BookPage& page, BookShop& shop, std::mt19937& random) {
    // The upper bound is left out: between(-200, 200) takes the remainder by 400, 0 to 399, and
    // gives -200 to 199. High must be greater than low, since equal bounds would divide by zero.
    const auto between = [&](int low, int high) { return low + static_cast<int>(random() % (high - low)); };
    const auto anyPhoto = [&]() -> const CQuvStringW& { return shop.photos[random() % shop.photos.size()]; };

    KVPRJ::SetBackground4KVPage(&page, nullptr, anyPhoto(), nullptr);
    // A page may have no background object to adjust, and then this step is passed over.
    if (const auto background = adopt(page.QueryBgSpreadObj())) {
        ILayer* picture = PH::GetLayer(background->GetPeObj());
        zoom(picture, 1.5);
        place(picture, {.dx = between(-200, 200) * 1.0}, tagTransInfo::kDx);
    }
    HeldObjects cells;
    page.QueryUserImgObjs(cells);
    // Shifts the cells sideways from where they are, by -50/300 to 49/300, about a sixth of a unit
    // at most. The kDx flag goes with a placement that sets dx alone.
    for (const auto& cell : cells)
        if (!isKind(cell, kKindBackground))
            place(*cell, {.dx = placementOf(*cell).dx + between(-50, 50) / 300.0}, tagTransInfo::kDx);

    const auto photo = wrapOuter(adopt(CKv4PrjFactory::GetInst()->CreateImgObj()));
    const auto text = wrapOuter(adopt(CKv4PrjFactory::GetInst()->CreateTextObj()));
    // A failed assertion leaves this helper but not the test that called it.
    for (const auto& added : {photo, text}) ASSERT_TRUE(page.InsertObjInFg(-1, added));
    CPETransInfoHelper::SetCellRectKeepMask(*photo, {-500, -400, between(0, 500) * 1.0, between(0, 500) * 1.0});
    photo->SetLayerFileName(anyPhoto());
    place(*text, {.dy = 0.1}, tagTransInfo::kDy);
    for (const auto& added : {photo, text}) turnAboutCenter(*added, between(0, 360));
}

// The counts are asserted first because the loop indexes both lists by the length of one. Pictures
// may differ by a mean distance below 0.2, so slight drawing differences pass.
void expectSame(const std::vector<Picture>& now, const std::vector<Picture>& before) {
    ASSERT_EQ(now.size(), before.size());
    for (size_t index = 0; index < now.size(); ++index)
        EXPECT_LT(meanDistance(now[index], before[index]), 0.2) << "page " << index;
}

TEST(UserEdits, LookTheSameEachTimeTheBookOpens) {
    // The fixed seed gives the same edits on every run, so a failure can be repeated.
    std::mt19937 random(22);
    for (const BookKind kind : kAllKinds) {
        SCOPED_TRACE("kind " + std::to_string(static_cast<int>(kind)));
        BookShop shop({.kind = kind, .cells = {1, 2, 3, 1}, .photos = 9, .markedPhotos = true});
        ASSERT_TRUE(shop.create());
        for (int32_t index = 0; index < shop.book()->GetInnerPagesCount(); ++index)
            editLikeAUser(*adopt(shop.book()->QueryInnerPage(index)), shop, random);
        const std::vector<Picture> before = picturesOf(*shop.book());
        // Both rounds compare with the pictures from before the first reload. A small drift that
        // adds up with each opening would therefore show in the second round.
        for (int round = 0; round < 2; ++round) {
            ASSERT_TRUE(shop.reload());
            expectSame(picturesOf(*shop.book()), before);
        }
    }
}

TEST(UserEdits, StayWhereTheyAreInABookOfTheOldFormat) {
    BookShop shop({.kind = BookKind::Tall, .markedPhotos = true});
    ASSERT_TRUE(shop.create());
    // Marked before the reload, so that the edits below are made in a book that was already
    // reopened with the mark.
    shop.book()->SetPropInt(u"isoldversion", 1);
    ASSERT_TRUE(shop.reload());
    const BookPagePtr cover = pageAt(*shop.book(), 0), page = adopt(GetModInternal()->CreateBookPage(1, 0));
    PH::RemovePePageObjs(cover->GetBackgroundPage());
    KVPRJ::SetBackground4KVPage(cover, nullptr, shop.photos[0], nullptr);
    page->Reset();
    ASSERT_TRUE(shop.book()->InsertInnerPage(1, page));
    const auto photo = wrapOuter(adopt(CKv4PrjFactory::GetInst()->CreateImgObj()));
    ASSERT_TRUE(page->InsertObjInFg(-1, photo));
    photo->SetLayerFileName(shop.photos[1]);
    place(*photo, {.dx = 0.2, .dy = 0.2}, kOffsets);

    const std::vector<Picture> before = picturesOf(*shop.book());
    ASSERT_TRUE(shop.reload());
    expectSame(picturesOf(*shop.book()), before);
}

}  // namespace
