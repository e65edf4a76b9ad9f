// Whatever a book file holds: the book opens or not, and what opens can be used.

#include "testing/mutate.h"
#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// Damages a saved book in two ways and then works with whatever is left. One way changes the bytes
// of the file before it is opened, the other opens the good file and changes the user data of its
// pages and objects in memory. Both end in useAll, which reads the pages, changes the paper and
// saves; apart from that save, the test asks for no particular values, just that the calls come
// back.
void mutateUserData(IKv4Prj& project, uint32_t seed) {
    PH::Objects objects;
    PH::EnumPrjObjsRecursive(project.GetPePrj(), objects);
    std::vector<IPEType*> nodes(objects.begin(), objects.end());
    for (int32_t i = 0; i < project.GetKvPageCount(); ++i) nodes.push_back(PH::GetSubPage(project.GetPePrj(), i));
    for (IPEType* node : nodes) {
        // The call without a buffer gives the size, the second one fills the bytes.
        std::vector<uint8_t> bytes(node->GetUserData(nullptr));
        tagPEUserData data{.length = countOf(bytes), .data = bytes.data()};
        if (bytes.empty() || !node->GetUserData(&data)) continue;
        bytes = mutated(bytes, seed++);
        // The mutated bytes may have another length and another address, so the descriptor is
        // filled anew.
        data = {.length = countOf(bytes), .data = bytes.data()};
        node->SetUserData(&data);
    }
}

void useAll(IKv4BookPrj& book, const CQuvStringW& file) {
    for (int32_t i = 0; i < book.GetKvPageCount(); ++i) {
        const auto page = adopt(book.QueryBookPage(i));
        // All three queries append to one list, so an object may be in it more than once, each
        // time with a reference of its own.
        HeldObjects objects;
        page->QueryAllObjs(objects);
        page->QueryUserImgObjs(objects);
        page->QueryTxtObjs(objects);
        for (IKvPrjObjBase* object : objects) {
            KVPRJ::IsObjLowQualityImgInPage(page, object);
            KVPRJ::IsObjRectSafeForOderInPage(page, object, 0.25);
        }
        std::vector<CQuvStringW> files;
        page->GetUserImgFiles(files);
        page->GetForegroundRect();
        page->PrepareForOut();
    }
    // The book was saved with 8 by 8 paper, so this is a real change of size for its pages.
    setPaper(book, paperOf(8, 10.5, 0.125));
    EXPECT_EQ(book.SavePeProject(file), 1);
}

TEST(DamagedBook, OpensAndSavesOrIsRefused) {
    const PlainBook files;
    const CQuvStringW theme = files.themeFile(), damaged = files.path("damaged.qrv"), saved = files.path("saved.qrv");
    const auto good = files.bookFrom(theme);
    setPaper(*good, paperOf(8, 8, 0.125));
    ASSERT_EQ(good->SavePeProject(saved), 1);
    const std::string bytes = readFile(files.folder / "saved.qrv");

    uint32_t seed = 0;
    forEachMutation({{bytes.begin(), bytes.end()}}, 150, [&](std::vector<uint8_t>& copy) {
        const BookBinding binding = seed % 2 ? BookBinding::Butterfly : BookBinding::Ordinary;
        writeFile(files.folder / "damaged.qrv", {copy.begin(), copy.end()});
        const auto reloaded = files.emptyBook(binding);
        // A refusal to open is a valid outcome; a book that does open must be usable.
        if (reloaded->CreateFromPePrj(theme, damaged)) useAll(*reloaded, files.path("out.qrv"));
        const auto whole = files.emptyBook(binding);
        ASSERT_EQ(whole->OpenProject(saved), 1);
        // The factor gives each round its own stretch of seeds, 0, 1000, 2000 and so on, as
        // mutateUserData counts up by one for each node with data. The increment also switches the
        // binding for the next round.
        mutateUserData(*whole, 1000 * seed++);
        useAll(*whole, files.path("out.qrv"));
    });
}

}  // namespace
