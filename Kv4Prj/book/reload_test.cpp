// Saved books, opened again.

#include "testing/full_disk.h"
#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// One object reduced to plain copies of its names, its photo's file and its rectangles. The copies
// outlive the book they were read from, which the reload test needs because it replaces the book
// before it compares.
struct SeenObject {
    std::string page, name;
    std::u16string photo;
    tagDRECT rect, picture;
};

// Pages are walked by index and their objects recursively, so two books with the same structure
// give lists that can be compared entry by entry.
std::vector<SeenObject> seenIn(IKv4Prj* book) {
    std::vector<SeenObject> seen;
    for (int32_t i = 0; i < book->GetKvPageCount(); ++i) {
        IPage* page = PH::GetSubPage(book->GetPePrj(), i);
        PH::Objects objects;
        PH::EnumPageObjsRecursive(page, objects);
        for (IObject* object : objects) {
            CQuvStringW photo;
            PH::GetPeLayerFileName(object, photo);
            tagDRECT picture{};
            // Objects without a photo keep an all-zero picture, so theirs compare equal before and
            // after.
            if (!photo.IsEmpty()) PH::GetLayer(object)->GetDRect(&picture);
            seen.push_back({page->GetIdentifier(), object->GetIdentifier(), std::u16string(photo.View()),
                            rectOf(object), picture});
        }
    }
    return seen;
}

// Moves a photo in its cell, and lays one more on the page.
void editAsAUserWould(IKv4PrjPage& page) {
    HeldObjects cells;
    if (page.QueryUserImgObjs(cells)) {
        ILayer* photo = PH::GetLayer(cells[0]->GetUserImgObj());
        tagTransInfo placement = placementOf(photo);
        // The placement was read before this zoom, so the shift of 20 and -30 counts from where
        // the photo lay at first.
        zoom(photo, 1.5);
        EXPECT_TRUE(place(photo, {.dx = placement.dx + 20, .dy = placement.dy - 30}, kOffsets));
    }
    const auto added = wrapOuter(adopt(CKv4PrjFactory::GetInst()->CreateImgObj()));
    EXPECT_TRUE(page.InsertObjInFg(-1, added));
    // The new image is 700 by 400 around (-550, -500), and is then turned by 30 degrees about that
    // centre.
    CPETransInfoHelper::SetCellRectKeepMask(*added, {-900, -700, -200, -300});
    turnAboutCenter(*added, 30);
}

class Reload : public testing::TestWithParam<BookBinding> {};
INSTANTIATE_TEST_SUITE_P(Bindings, Reload, testing::Values(BookBinding::Ordinary, BookBinding::Butterfly));

// Fills the cells, edits the pages on two papers, then saves and reopens three times. Each round
// is measured against the list taken before the first save, so small shifts cannot pass by adding
// up from round to round.
TEST_P(Reload, KeepsPagesPhotosAndPlaces) {
    const PlainBook files;
    const CQuvStringW theme = files.themeFile();
    auto book = files.bookFrom(theme, GetParam());
    const CQuvStringW photos[] = {files.photo("\xe7\x85\xa7\xe7\x89\x87.jpg"),
                                  files.photo("turned.jpg", quartersPicture(64, 48), 6), files.photo("third.jpg")};
    int32_t cells = 0;
    for (int32_t i = 0; i < book->GetKvPageCount(); ++i) {
        HeldObjects own;
        adopt(book->QueryKvPage(i))->QueryUserImgObjs(own);
        // The counter runs on across the pages, so cells 0, 3 and 6 get the first photo, and each
        // photo lands in three of the nine cells.
        for (IKvPrjObjBase* cell : own) EXPECT_TRUE(cell->SetLayerFileName(photos[cells++ % 3]));
    }
    ASSERT_EQ(cells, 9);
    const int pagesAcross = GetParam() == BookBinding::Butterfly ? 2 : 1;
    const KV4_PAPER paper = paperOf(8, 10.5, 0.125, 0.25);
    // The second pass edits pages that were already edited and refitted, and its paper is the one
    // set again after each reopening.
    for (const KV4_PAPER& each : {paperOf(8, 8, 0.125), paper}) {
        setPaper(*book, each, pagesAcross);
        for (int32_t i = 0; i < book->GetKvPageCount(); ++i) editAsAUserWould(*adopt(book->QueryKvPage(i)));
    }
    const auto before = seenIn(book);

    const CQuvStringW file = files.path("books/summer.qrv");
    for (int round = 1; round <= 3; ++round) {
        // From the second round on, the book saved here is itself a reopened one.
        ASSERT_EQ(book->SavePeProject(file), 1);
        book = files.emptyBook(GetParam());
        ASSERT_EQ(book->CreateFromPePrj(theme, file), 1);
        // Rectangles depend on the paper, so it has to be the same as for the first list before
        // they are read.
        setPaper(*book, paper, pagesAcross);
        const auto now = seenIn(book);
        // The loop below indexes both lists by one counter, so a difference in length must end the
        // test here.
        ASSERT_EQ(now.size(), before.size());
        for (size_t i = 0; i < now.size(); ++i) {
            EXPECT_EQ(now[i].page, before[i].page);
            EXPECT_EQ(now[i].name, before[i].name);
            EXPECT_EQ(now[i].photo, before[i].photo);
            EXPECT_TRUE(isAbout(now[i].rect, before[i].rect, 0.5))
                << "round " << round << ", " << now[i].name << " on " << now[i].page;
            EXPECT_TRUE(isAbout(now[i].picture, before[i].picture, 0.5))
                << "round " << round << ", the picture of " << now[i].name << " on " << now[i].page;
        }
    }
}

TEST(Saving, LeavesTheOldFileWholeAfterAFullDisk) {
    const PlainBook files;
    const auto book = files.theme();
    const CQuvStringW file = files.path("summer.qrv");
    ASSERT_EQ(book->SavePeProject(file), 1);
    // The bytes and the number of entries are both kept: the first shows a damaged old file, the
    // second a leftover beside it.
    const std::string whole = readFile(files.folder / "summer.qrv");
    const size_t entries = files.folder.entries();
    {
        // The inner block ends the life of this object, so the last save below runs without it.
        const FullDisk full(1024);
        EXPECT_EQ(book->SavePeProject(file), 0);
    }
    EXPECT_EQ(readFile(files.folder / "summer.qrv"), whole);
    EXPECT_EQ(files.folder.entries(), entries) << "nothing half written stays";
    EXPECT_EQ(book->SavePeProject(file), 1) << "once there is room again";
}

}  // namespace
