// Pages that go from one project to another, and copies of projects.

#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// Copies and clones whole projects and checks which photos each one has afterwards. The fixture
// gives each cell a photo file named after its book and a running number, so the list from
// photosIn tells whose pages a project holds and in which order. The flags given to CopyProject
// decide whether the target keeps its own pages or takes those of the source.
std::vector<CQuvStringW> photosIn(IKv4Prj* book) {
    std::vector<CQuvStringW> photos;
    book->GetUserImgFiles(photos, kShownPhotos);
    return photos;
}

class MovingPages : public testing::Test {
protected:
    // Each cell has a photo of its own.
    CKVAutoPtr<IKv4BookPrj> filledBook(const std::string& name) const {
        auto book = files.theme();
        // The counter runs on across pages: the nine cells of "mine" get mine0.jpg to mine8.jpg.
        int cell = 0;
        for (int32_t i = 0; i < book->GetKvPageCount(); ++i) {
            HeldObjects cells;
            adopt(book->QueryKvPage(i))->QueryUserImgObjs(cells);
            for (IKvPrjObjBase* own : cells)
                own->SetLayerFileName(files.photo(name + std::to_string(cell++) + ".jpg", plainPicture(8, 8, kRed)));
        }
        return book;
    }

    const PlainBook files;
};

TEST_F(MovingPages, KeepTheirPhotosWhenTheOtherProjectGoes) {
    const auto book = filledBook("mine");
    auto other = filledBook("theirs");
    const auto photos = photosIn(book);
    ASSERT_EQ(photos.size(), 9u);

    EXPECT_EQ(book->CopyProject(other, kProjectThemeLists | kProjectPaths), 0);
    // Both wrappers now share one document, yet the photos in it are those of the target.
    EXPECT_EQ(book->GetPePrj(), other->GetPePrj());
    other.release();
    EXPECT_EQ(photosIn(book), photos);
    const CQuvStringW file = files.path("books/moved.qrv");
    // Saving and reading back shows that the photos are in the document itself and not just in the
    // wrapper.
    ASSERT_EQ(book->SavePeProject(file), 1);
    const auto reloaded = adopt(NewPlainProject());
    ASSERT_EQ(reloaded->OpenProject(file), 1);
    EXPECT_EQ(photosIn(reloaded), photos);
}

TEST_F(MovingPages, AreNeverLost) {
    const auto book = filledBook("mine"), other = filledBook("theirs"), empty = files.emptyBook();
    const auto photos = photosIn(book), theirs = photosIn(other);
    // The second round starts from what the first copy has left of both projects.
    for (int round = 0; round < 2; ++round) {
        book->CopyProject(other, 0);
        EXPECT_EQ(photosIn(book), photos) << "round " << round;
    }
    empty->CopyProject(book, 0);
    EXPECT_EQ(photosIn(empty), photos) << "a project without a document adopts the pages as they are";
    book->CopyProject(files.emptyBook(), 0);
    EXPECT_EQ(photosIn(book), photos) << "a source without a document";

    // A fresh pair, as the copies above have already been at work on the others. With these two
    // flags the target ends up with the photos of the source.
    const auto third = filledBook("third"), fourth = filledBook("fourth");
    const auto kept = photosIn(fourth);
    third->CopyProject(fourth, kCopyKeepsSourceData | kCopyKeepsSourcePages);
    EXPECT_EQ(photosIn(third), kept);
}

TEST_F(MovingPages, OfACloneAreItsOwn) {
    const auto book = filledBook("mine");
    const auto photos = photosIn(book);
    book->SetCurPageIndex(2);
    {
        // The clone lives in this block alone, so the checks after it also show that the book
        // outlasts its clone. Clone returns 0 when it has made one, and 1 without a place to put
        // it.
        IKv4Prj* made = nullptr;
        ASSERT_EQ(book->Clone(&made), 0);
        const auto clone = adopt(made);
        EXPECT_EQ(photosIn(clone), photos);
        EXPECT_EQ(clone->GetCurPageIndex(), 2);
        EXPECT_TRUE(KvQuery<IKv4BookPrj>(clone.get(), IID_Kv4BookProject));
        HeldObjects cells;
        adopt(clone->QueryKvPage(0))->QueryUserImgObjs(cells);
        // A cell, a property and the page count of the clone are changed; none of it may show in
        // the book.
        cells[0]->SetLayerFileName(photos[3]);
        clone->SetPropInt(u"SubType", 9);
        clone->RemovePage(1);
    }
    EXPECT_EQ(photosIn(book), photos);
    EXPECT_EQ(book->GetPropInt(u"SubType", -1), 0);
    EXPECT_EQ(book->Clone(nullptr), 1);
}

TEST_F(MovingPages, TakeTheStateThatIsAskedFor) {
    const auto book = filledBook("mine");
    const auto other = filledBook("theirs");
    // Of the three entries the empty one is dropped, which moves "b" from index 2 to 1.
    other->SetPageThemePapers({u"a", u"", u"b"});
    other->SetPageTheme({u"c"});
    other->SetCurPageIndex(3);
    other->SetProjectFlag(1, kProjectTemplateChanged);
    book->CopyProject(other, kProjectState | kProjectThemeLists);
    EXPECT_EQ(book->GetPageThemePapers(1), u"b") << "empty entries fall out";
    // An index past the end still finds the single entry.
    EXPECT_EQ(book->GetPageTheme(5), u"c");
    EXPECT_EQ(book->GetCurPageIndex(), 3);
    EXPECT_EQ(book->TestProject(kProjectTemplateChanged, 0), 1);
    EXPECT_EQ(book->GetDirty(), 1);
    EXPECT_EQ(book->GetPrjCreateFlag(), 1);
}

}  // namespace
