// Inserting, removing and moving pages as a user does, and taking it back.

#include <functional>
#include <random>

#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/tools/undo_pages.h"

using namespace ProjectEngine;

namespace {

using Command = tagPagesChangeParam::Command;
using UndoPtr = CKVAutoPtr<IKVUndoRedoNode>;

// Books of six inner pages, which are called a to f. The move asks for a view only to see that there is one.
struct Book {
    // The book may come with more than six inner pages. The surplus is removed on the book itself
    // and not through the command, so no blank page is added for it.
    explicit Book(BookKind kind)
        : shop({.kind = kind, .photos = 9, .minPages = 4, .maxPages = 14}), book(*shop.create()) {
        while (book.GetInnerPagesCount() > 6) book.RemoveInnerpage(6);
        for (int32_t index = 0; index < book.GetInnerPagesCount(); ++index)
            name(*adopt(book.QueryInnerPage(index)), static_cast<char>('a' + index));
    }
    // The letter stands behind the four characters of "Page", which is why pages() reads it at
    // position 4.
    static void name(IKv4BookPage& page, char letter) {
        page.GetPePage()->SetIdentifier((std::string("Page") + letter).c_str());
    }

    // A blank page that the engine added is a '+'.
    std::string pages() const {
        std::string letters;
        for (const BookPagePtr& page : innerPagesOf(book))
            letters += page->IsAssist() ? '+' : page->GetPePage()->GetIdentifier()[4];
        return letters;
    }
    // C stands for the first cover. A letter that isn't in the book gives null, which is how the
    // cases ask for an unknown page. With equal letters the first page is meant.
    BookPagePtr page(char letter) const {
        if (letter == 'C') return adopt(book.QueryCoverPage(0));
        const size_t index = pages().find(letter);
        return adopt(index == std::string::npos ? nullptr : book.QueryInnerPage(static_cast<int32_t>(index)));
    }
    // Moves all the pages; the other commands take the first one, or a new page n. The index is an inner one.
    bool run(int command, const std::string& letters, int32_t index, UndoPtr& undo) {
        // The command wants an index among all pages, so the number of pages ahead of the inner
        // ones is added.
        int32_t first = 0, last = 0;
        book.GetInnerPagesIndex(first, last);
        std::vector<BookPagePtr> pages;
        for (const char letter : letters) pages.push_back(page(letter));
        if (command == Command::kInsert) {
            pages = {adopt(book.CreateInnerPage(0, 1))};
            name(*pages[0], 'n');
        }
        // The address of the shop serves as the view, because the move only compares it with null.
        // It must not be used as a real view.
        tagPagesChangeParam change{.command = static_cast<Command>(command),
                                   .view = reinterpret_cast<IDesignPrjView*>(&shop),
                                   .project = &book,
                                   .page = pages.empty() ? nullptr : pages[0].get(),
                                   .pages = {},
                                   .index = first + index};
        // A single page is passed in the page field alone and the list stays empty, so the move's
        // fallback to that field is run as well.
        if (pages.size() > 1) change.pages.assign(pages.begin(), pages.end());
        IKVUndoRedoNode* node = nullptr;
        const auto tool = shop.tool<IDoToolBase>(IID_Kv4DoChangeKvPages);
        // The 1 skips the test that the page is a spread, so pages are not refused for their kind.
        // The pages vector above keeps its references until the command is through.
        const bool done = tool->Do(1, reinterpret_cast<intptr_t>(&change), &node);
        undo = adopt(node);
        return done;
    }

    BookShop shop;
    IKv4BookPrj& book;
};

TEST(PageCommands, KeepABookThatCanBeBound) {
    constexpr int kRemove = Command::kRemove, kInsert = Command::kInsert, kMove = Command::kMove;
    // The last field tells what the inner pages should be afterwards. Where it is "abcdef", the
    // command has to refuse. In "acdbef" the target 0 has become 1, because a may not leave its
    // place.
    const struct {
        const char* why;
        BookKind kind;
        int command;
        const char* letters;
        int32_t index;
        const char* pages;
    } cases[] = {
        {"a blank page makes the number even", BookKind::Printed, kInsert, "", 2, "abncdef+"},
        {"the page behind the window stays first", BookKind::Window, kInsert, "", 0, "anbcdef+"},
        {"a spread counts twice", BookKind::LayFlat, kInsert, "", 1, "anbcdef"},
        {"a blank page takes the place", BookKind::Printed, kRemove, "b", 0, "acdef+"},
        {"the page behind the window stays", BookKind::Window, kRemove, "a", 0, "abcdef"},
        {"no such page", BookKind::Printed, kRemove, "x", 0, "abcdef"},
        {"before itself", BookKind::Printed, kMove, "cd", 2, "abcdef"},
        {"into itself", BookKind::Printed, kMove, "cd", 3, "abcdef"},
        {"behind itself", BookKind::Printed, kMove, "cd", 4, "abcdef"},
        {"to the front", BookKind::Printed, kMove, "cd", 0, "cdabef"},
        {"in the given order", BookKind::Printed, kMove, "eb", 0, "ebacdf"},
        {"listed twice", BookKind::Printed, kMove, "bb", 0, "abcdef"},
        {"not in the book", BookKind::Printed, kMove, "bx", 0, "abcdef"},
        {"not before the page behind the window", BookKind::Window, kMove, "cd", 0, "acdbef"},
        {"covers stay", BookKind::Printed, kMove, "C", 3, "abcdef"},
        {"so does the page behind the window", BookKind::Window, kMove, "ab", 4, "abcdef"},
        {"no such command", BookKind::Printed, 9, "b", 0, "abcdef"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.why);
        Book book(c.kind);
        ASSERT_EQ(book.pages(), "abcdef");
        UndoPtr undo;
        // Comparing with a std::string looks at the letters, while two plain literals would be
        // compared by address. A refusal must answer false and also leave no node.
        EXPECT_EQ(book.run(c.command, c.letters, c.index, undo), c.pages != std::string("abcdef"));
        EXPECT_EQ(book.pages(), c.pages);
        EXPECT_EQ(undo != nullptr, c.pages != std::string("abcdef"));
        // One Undo must also take back the blank page that came with the command.
        if (undo) undo->Undo();
        EXPECT_EQ(book.pages(), "abcdef");
    }
}

TEST(PageCommands, KeepAnEmptyPageBehindTheWindow) {
    Book book(BookKind::Window);
    // A page that shows only the demo picture counts as empty, as the next line makes sure.
    // Removing c leaves five pages, so the command looks for an empty one to drop. It must pass
    // over a and add a blank instead.
    for (const auto& cell : cellsOf(*book.page('a'))) cell->SetLayerFileName(CKvPath::GetDemoPicFile());
    ASSERT_TRUE(book.page('a')->IsPageEmpty());
    UndoPtr undo;
    EXPECT_TRUE(book.run(Command::kRemove, "c", 0, undo));
    EXPECT_EQ(book.pages(), "abdef+");
}

// 0.02 inches for every sheet.
TEST(PageCommands, KeepTheSpineAsThickAsTheBook) {
    Book book(BookKind::Printed);
    const auto coverWidth = [&] { return paperSizeOf(*book.page('C')->GetPePage()).cx; };
    UndoPtr first, second;
    ASSERT_TRUE(book.run(Command::kInsert, "", 1, first));
    // Six pages, the new one and a blank make eight, which is four sheets.
    const int32_t four = coverWidth();
    // The first of these two insertions uses up the blank, so the book stays at eight pages. The
    // second makes nine, and a new blank makes ten. That is one sheet more: 0.02 inches, or 6
    // units at 300 to the inch.
    ASSERT_TRUE(book.run(Command::kInsert, "", 1, second) && book.run(Command::kInsert, "", 1, second));
    EXPECT_EQ(coverWidth(), four + 6) << book.pages();
    // The variable was overwritten by the last insertion, so this takes back just that one and
    // returns to eight pages.
    second->Undo();
    EXPECT_EQ(coverWidth(), four);
}

// A limit of 1 is read by pageLimitsOf as no limit. Taken literally, it would make nearly the
// whole book surplus, and LimitInnerPageCount would drop even pages with photos.
TEST(PageCommands, KeepThePhotosWhenTheProductHasNoLimits) {
    BookShop shop({.photos = 3, .minPages = 1, .maxPages = 1});
    IKv4BookPrj* const book = shop.create();
    ASSERT_TRUE(book);
    const BookPagePtr page = adopt(book->CreateInnerPage(0, 1));
    // View and project stay unset, as only the move asks for them. The index counts all pages of
    // the book.
    const tagPagesChangeParam change{.command = Command::kInsert, .page = page, .pages = {}, .index = 3};
    EXPECT_TRUE(shop.tool<IDoToolBase>(IID_Kv4DoChangeKvPages)->Do(0, reinterpret_cast<intptr_t>(&change), nullptr));
    EXPECT_EQ(outlineOf(*book), "Sf101000b");
}

TEST(PageCommands, StayWhenTheBookHasBecomeAnotherOneSince) {
    KV4_PAPER tall;
    tall.width = 8;
    tall.height = 10;
    const struct {
        const char* why;
        std::function<int32_t(BookShop&)> change;
    } cases[] = {
        {"a new cover",
         [](BookShop& shop) {
             CQuvStringW name;
             return shop.tool<IKv4ChangeCover>(IID_Kv4ChangeCover)->ChangeCustomCover(name, false);
         }},
        {"pages of another size",
         [&](BookShop& shop) {
             // The size tool refuses product 0, so a nonzero number is needed for the change to
             // happen at all.
             return shop.tool<IDoToolBase>(IID_Kv4ProdSizeChange)->Do(1, reinterpret_cast<intptr_t>(&tall), nullptr);
         }},
    };
    for (const auto& [why, change] : cases) {
        SCOPED_TRACE(why);
        Book book(BookKind::Printed);
        UndoPtr undo;
        ASSERT_TRUE(book.run(Command::kRemove, "b", 0, undo) && change(book.shop));
        // Taken after the change, so the comparison below shows whether a refused Undo or Redo has
        // touched the changed book.
        const std::vector<CQuvStringW> photos = photosOf(book.book);
        for (int round = 0; round < 2; ++round) {
            // Here 1 means refused, while the test below expects 0 from a step that works. The
            // second round checks that a refusal doesn't open the way for the next try.
            EXPECT_EQ(undo->Undo(), 1);
            EXPECT_EQ(undo->Redo(), 1);
        }
        EXPECT_EQ(book.pages(), "acdef+");
        EXPECT_EQ(photosOf(book.book), photos);
    }
}

TEST(PageCommands, CanAllBeTakenBack) {
    // The fixed seed gives the same commands in each run, so a failure can be repeated.
    std::mt19937 random(24);
    const auto upTo = [&](int32_t end) { return static_cast<int32_t>(random() % end); };
    for (const BookKind kind : {BookKind::Printed, BookKind::Window, BookKind::LayFlat}) {
        Book book(kind);
        // The pages are compared by address, so Undo has to bring back the very same pages and not
        // copies.
        const auto state = [&] {
            std::vector<IPage*> pages;
            for (int32_t index = 0; index < book.book.GetKvPageCount(); ++index)
                pages.push_back(PH::GetSubPage(book.book.GetPePrj(), index));
            return std::pair(pages, book.book.GetCurPageIndex());
        };
        std::vector<UndoPtr> nodes;
        // There is one state more than there are nodes: states[n] is the book before node n, and
        // states[n + 1] the book after it.
        std::vector states{state()};
        for (int round = 0; round < 100; ++round) {
            const std::string pages = book.pages();
            const int32_t count = static_cast<int32_t>(pages.size());
            const auto anyPage = [&] { return pages[upTo(count)]; };
            book.book.SetCurPageIndex(upTo(book.book.GetKvPageCount()));
            const auto before = state();
            UndoPtr node;
            // This reaches all four commands only as long as their values follow one another from
            // kInsert.
            const int command = Command::kInsert + upTo(4);
            // The two letters may be equal, which makes a move refuse. Such refusals are wanted
            // here too.
            const std::string letters = {anyPage(), anyPage()};
            const bool done = book.run(command, letters, upTo(count + 1), node);
            ASSERT_EQ(done, node != nullptr);
            if (!done) {
                ASSERT_EQ(state(), before) << "a refusal changes nothing";
                continue;
            }
            // Somebody may have turned the page since the last command.
            states.back().second = before.second;
            nodes.push_back(node);
            states.push_back(state());
        }
        // Makes sure that enough commands were accepted for the steps below to mean something.
        ASSERT_GT(nodes.size(), 30);
        // The test comes before the decrement, so the unsigned counter runs down to 0 and stops
        // there.
        for (size_t step = nodes.size(); step-- > 0;) {
            EXPECT_EQ(nodes[step]->Undo(), 0);
            ASSERT_EQ(state(), states[step]) << "kind " << int(kind) << ", undo " << step;
        }
        for (size_t step = 0; step < nodes.size(); ++step) {
            EXPECT_EQ(nodes[step]->Redo(), 0);
            // Only the pages are compared, because the stored current page was overwritten with
            // the one chosen before the next command. The last state was never overwritten, so it
            // is compared in full after the loop.
            ASSERT_EQ(state().first, states[step + 1].first) << "kind " << int(kind) << ", redo " << step;
        }
        EXPECT_EQ(state(), states.back());
    }
}

}  // namespace
