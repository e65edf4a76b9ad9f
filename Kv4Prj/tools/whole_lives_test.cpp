// Books of every kind, from their first photo through all that a user may do to them, in any order. A tool that holds
// alone can still be undone by what another one has put into the book before.
//
// A failure names its seed and tells the whole life. ZEL_MUTATION=seed lives that one alone, and tells it step by step.

#include <iostream>
#include <random>
#include <set>
#include <span>

#include "Kv4Prj/book/inside.h"
#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/tools/edited_texts.h"
#include "Kv4Prj/tools/inner_pages.h"
#include "Kv4Prj/tools/test_changes.h"
#include "Kv4Prj/tools/undo.h"
#include "document/file/project_file.h"
#include "document/handles/handles.h"
#include "document/node/page.h"
#include "testing/mutate.h"

using namespace ProjectEngine;

namespace {

using Names = std::set<std::string>;
using UndoPtr = CKVAutoPtr<IKVUndoRedoNode>;

constexpr BookKind kKinds[] = {BookKind::Printed,      BookKind::Hard,         BookKind::Window, BookKind::LayFlat,
                               BookKind::PrintedFront, BookKind::PrintedSides, BookKind::Tall};

// Three themes, each for every product. One has a cover with a photo, one a cover with three, and one none.
struct Theme {
    const char* folder;
    std::vector<int> cells;
    int coverCells;
};
const Theme kThemes[] = {
    {"Themes", {1, 2, 3, 1, 2, 1}, 1}, {"Other", {2, 1, 1, 4, 2, 2, 1}, 3}, {"Bare", {1, 1, 2, 1}, 0}};

// A shop on disk with 3 themes for 7 kinds, so 21 templates, plus covers for the two themes that
// have cover cells, a product list and 60 photos. The constructor writes them before start().
struct Shop : BookShop {
    // On every page a decoration that its designer has locked, and a text.
    static constexpr char kDecoration[] = R"(
        objt{ name{cl--bg} lock{#1} tran{@m(1/2400, 1/2400, 0, 0)} subs{ imgi{file{@p("paper.jpg")}} rctm{ tran{@m(200, 200, 0, 0)} } } }
        objt{ name{caption} tran{@m(1/2400, 1/2400, 0, 1/3)} plch{#1} subs{ txti{ text{@t("Our summer")} font{@f("", 96)} } } })";

    explicit Shop(int minPages = 4, int maxPages = 20)
        : BookShop({.photos = 0, .minPages = minPages, .maxPages = maxPages, .onEveryPage = kDecoration}) {
        std::string templates;
        for (const Theme& theme : kThemes) {
            std::filesystem::create_directories(folder / (std::string(theme.folder) + "/cover"));
            for (const BookKind kind : kKinds) {
                const std::string number = std::to_string(uint32_t(kind));
                writeTemplate(fileOf(theme, kind), theme.cells, kind == BookKind::LayFlat);
                if (&theme == &kThemes[1]) lockGrounds(fileOf(theme, kind));
                templates += "<template name='Our book' theme='" + std::string(theme.folder) + number + "' file='" +
                             fileOf(theme, kind) + "' venderskuid='" + number + "'/>";
            }
            if (theme.coverCells)
                writeCover(folder / (std::string(theme.folder) + "/cover/our.cover"), theme.coverCells);
        }
        std::filesystem::remove(coverFile());
        writeFile(productsFile(), "<p><product name='Books'><templates>" + templates + "</templates></product></p>");
        for (int number = 0; number < 60; ++number) all.push_back(addPhoto(std::to_string(number) + ".jpg", number));
        // The names of what an empty cell shows, and of a designer's sample.
        for (const int number : {2, 3, 7, 12, 30}) {
            // Odd numbers get design.jpg, so 3 and 7, and even ones demo.jpg, so 2, 12 and 30. The
            // new path replaces the plain one in the list, and check() goes by the Photos folder
            // in it.
            const std::string trip = "trip" + std::to_string(number);
            std::filesystem::create_directories(folder / ("Photos/" + trip));
            all[number] = addPhoto(trip + (number % 2 ? "/design.jpg" : "/demo.jpg"), number);
        }
        start();
    }
    std::string fileOf(const Theme& theme, BookKind kind) const {
        return folder / (std::string(theme.folder) + "/Theme" + std::to_string(uint32_t(kind)) + ".prj");
    }

    // The same themes by designers who do more than lay out empty cells.
    void designAnew(uint32_t seed) const {
        // The designs draw from this one generator, so a seed gives the same ones again. The
        // templates are overwritten in place, so this has to run before a life makes its book.
        std::mt19937 random(seed);
        writePhoto(folder / "design.jpg", plainPicture(48, 32, {200, 0, 200}));
        for (const Theme& theme : kThemes) {
            const std::string own = folder / (std::string(theme.folder) + "/design.jpg");
            writePhoto(own, plainPicture(32, 48, {0, 200, 200}));
            const std::string pictures[] = {own, folder / "design.jpg"};
            std::vector<std::string> objects(4 + random() % 4);
            for (std::string& page : objects) page = anyObjects(random, pictures, 0);
            for (const BookKind kind : kKinds) writeDesign(fileOf(theme, kind), objects, kind == BookKind::LayFlat);
            if (theme.coverCells)
                writeCoverDesign(folder / (std::string(theme.folder) + "/cover/our.cover"),
                                 anyObjects(random, pictures, 1224));
        }
    }

    std::vector<CQuvStringW> all;

private:
    // Up to four in a row: cells, samples of what they may show, and logos.
    static std::string anyObjects(std::mt19937& random, std::span<const std::string> pictures, int centre) {
        static constexpr const char* kNames[] = {"fr", "fr", "photo", "fr--bg"};
        static constexpr const char* kFlags[] = {"", "", "", "", "lock{#1}", "visi{#0}", "enab{#0}"};
        std::string objects;
        // With centre 0 the objects lie at -750, -250, 250 and 750, with 1224 at 474, 974, 1474
        // and 1974, in units of 1/2400. A count of 0 gives an empty string.
        for (int number = 0, count = random() % 5; number < count; ++number) {
            const std::string name = kNames[random() % std::size(kNames)], flags = kFlags[random() % std::size(kFlags)];
            const std::string file = random() % 2 ? "file{@p(\"" + pictures[random() % pictures.size()] + "\")}" : "";
            objects += "objt{ name{" + name + "} " + flags + " tran{@m(1/2400, 1/2400, " +
                       std::to_string(centre + 500 * number - 750) + "/2400, 0)} subs{ imgi{" + file +
                       "} rctm{ tran{@m(400, 600, 0, 0)} } } }";
        }
        return objects;
    }

    static void lockGrounds(const std::string& file) {
        const auto document = adopt(OpenPeprj(wide(file)));
        for (int32_t index = 0; index < document->GetPageCount(); ++index)
            PH::FindObjByID(PH::GetSubPage(document, index), "bg")->Lock(true);
        EXPECT_TRUE(document->Save());
    }
};

// Lives one book from a seed. create() makes it, then live() runs random steps and has check()
// judge the book after each one. A step puts into m_mayGo what it may lose. Edits with an undo
// node go through remember() into m_done, from where undo() and redo() replay them, and m_others
// tells replay() whether something else came between.
class Life {
public:
    Life(Shop& shop, uint32_t seed) : m_shop(shop), m_random(seed) {}

    // Answers what went wrong.
    std::string live() {
        // The 19 entries are equally likely, so a step named twice comes twice as often. Adding or
        // moving an entry changes what a known seed lives.
        static constexpr void (Life::*kSteps[])() = {
            &Life::changeTemplate, &Life::changeTemplate, &Life::changeProduct, &Life::changeSize,  &Life::changeCover,
            &Life::saveAndOpen,    &Life::insertPage,     &Life::removePage,    &Life::movePages,   &Life::placePhoto,
            &Life::placePhoto,     &Life::takePhotoOut,   &Life::movePhoto,     &Life::placeBehind, &Life::undo,
            &Life::undo,           &Life::redo,           &Life::write,         &Life::write,
        };
        create();
        for (int step = 0; m_problem.empty() && step < 20; ++step) {
            // This and the next line must come before the step: the step fills m_mayGo itself, and
            // check() compares this set with what is left.
            const Names before = theirs();
            m_mayGo.clear();
            const std::string log = logOf([&] { (this->*kSteps[upTo(std::size(kSteps))])(); });
            check(before, log);
        }
        return m_problem.empty() ? "" : m_problem + "\n" + m_story;
    }

private:
    // What can be taken back, with the file before and after.
    struct Edit {
        UndoPtr node;
        std::string before, after;
        Names theirsBefore, theirsAfter;
        // The value of m_others when the edit was recorded. If it is still the same at replay,
        // nothing without a node has changed the book since, and the file must match exactly.
        int others;
    };

    // The end must not be 0, as the remainder would be undefined. anyOf() therefore needs a list
    // with entries, and anyCell() tests for that first.
    int upTo(size_t end) { return static_cast<int>(m_random() % end); }
    template <class List>
    const auto& anyOf(const List& list) {
        return list[upTo(std::size(list))];
    }
    // The direct output is flushed at each step, so it names the last step even if the process
    // dies in it.
    void tell(const std::string& step) {
        m_story += step + " -> ";
        if (std::getenv("ZEL_MUTATION")) std::cout << step << std::endl;
    }
    void fail(const std::string& problem) {
        if (m_problem.empty()) m_problem = problem;
    }

    IKv4BookPrj& book() const { return *m_shop.book(); }
    BookKind kind() const { return static_cast<BookKind>(book().GetProductID()); }
    Names photos() const {
        Names names;
        for (const CQuvStringW& photo : photosOf(book())) names.insert(toUtf8(photo));
        return names;
    }
    static Names twiceOn(const BookPages& pages) {
        Names once, twice;
        for (const BookPagePtr& page : pages)
            for (const CQuvStringW& photo : photosOf(*page))
                if (!once.insert(toUtf8(photo)).second) twice.insert(toUtf8(photo));
        return twice;
    }
    Names twiceInside() const { return twiceOn(innerPagesOf(book())); }
    // What the file would be.
    std::string saved() const {
        // Gives the present document as bytes, so that two moments can be compared exactly. The
        // project is reached through the first page, so the book must have one.
        const auto bytes = projectBytes(*nodeOf(PH::GetSubPage(book().GetPePrj(), 0))->GetProject());
        return {bytes->begin(), bytes->end()};
    }
    // The photos and words that the user has put into the book.
    Names theirs() const {
        // Photos are full paths and words are plain text, yet they share one set, so that check()
        // finds lost ones of both sorts in the same way.
        Names names = photos();
        for (int32_t index = 0; index < book().GetKvPageCount(); ++index) names.merge(wordsOn(*pageAt(book(), index)));
        return names;
    }
    static Names wordsOn(IKv4PrjPage& page) {
        Names words;
        for (const EditedText& text : editedTextsOn(page)) words.insert(toUtf8(text.words));
        return words;
    }
    // create() has used the first 1 to 24 photos, and a step takes one at most, so 20 steps reach
    // no further than 44 of the 60. Handing out a photo twice would make the test itself cause the
    // repeats that check() looks for.
    CQuvStringW newPhoto() { return m_next < m_shop.all.size() ? m_shop.all[m_next++] : CQuvStringW(); }
    // Without a slash rfind gives npos, and npos + 1 is 0, so written words come back whole.
    static std::string nameOf(const std::string& path) { return path.substr(path.rfind('/') + 1); }

    void check(const Names& before, const std::string& log) {
        m_story += outlineOf(book()) + "\n";
        if (std::getenv("ZEL_MUTATION")) std::cout << "  " << outlineOf(book()) << std::endl;
        const Names now = theirs();
        // What was there before must still be there, unless the step has allowed its loss or the
        // log names it. The line break in the pattern keeps a longer name from passing for a
        // shorter one.
        for (const std::string& photo : before)
            if (!now.contains(photo) && !m_mayGo.contains(photo) && log.find("): " + photo + "\n") == log.npos)
                fail("lost without a word: " + nameOf(photo));
        // Rather than nothing, a window shows the photo behind its page.
        if (kind() == BookKind::Window) m_mayRepeat.merge(twiceOn({adopt(book().QueryInnerPage(0))}));
        // What m_mayRepeat has admitted stays admitted in later steps, until replay() fills that
        // set anew.
        for (const std::string& photo : twiceInside())
            if (!m_mayRepeat.contains(photo)) fail("twice inside: " + nameOf(photo));
        // Designers' pictures and some of the user's photos share a file name, so the folder
        // decides: trip3/design.jpg under Photos may count, a theme's own design.jpg may not.
        for (const std::string& photo : now)
            if (nameOf(photo) == "design.jpg" && photo.find("/Photos/") == photo.npos)
                fail("a designer's picture counts as a photo");
        for (const BookPagePtr& page : innerPagesOf(book()))
            for (const auto& cell : cellsOf(*page)) {
                // A user's photo must lie in an open cell. The reverse matters when the log says
                // that there was no room: then an open cell without a photo is a problem.
                const bool hasPhoto = whosePicture(*cell) == PictureOf::User;
                if (hasPhoto && !isOpen(*cell)) fail("where nobody sees it: " + nameOf(toUtf8(layerFileOf(*cell))));
                if (!hasPhoto && isOpen(*cell) && log.find("(no room)") != log.npos)
                    fail("left out beside a free cell");
            }
        // Zero stands for no page yet. Comparing a page with the one before it is enough to find
        // two sizes.
        __tag_size size{};
        for (const BookPagePtr& page : innerPagesOf(book())) {
            if (size != __tag_size{} && page->GetFullSize() != size) fail("pages of two sizes");
            size = page->GetFullSize();
        }
    }

    // --- Books

    // What got no photo looks as its designer made it.
    void compareWithDesign() {
        // This holds right after a book is made or given a template, before other steps change its
        // cells. Pages are paired through templateIndexOf, since a page's place in the book need
        // not be its place in the template.
        IKv4BookPrj& theme = *GetModInternal()->GetThemeTemplatePrj();
        for (const BookPagePtr& page : innerPagesOf(book())) {
            if (book().IsCoverHasHole() && book().GetInnerPageIndex(page) == 0) continue;
            const Cells cells = cellsOf(*page),
                        designed = cellsOf(*adopt(theme.QueryInnerPage(templateIndexOf(*page))));
            if (cells.size() != designed.size()) return fail("not the design's cells");
            for (size_t index = 0; index < cells.size(); ++index) {
                // A cell that the design has locked must show the designer's file even beside
                // photos of the user. The other cells are held to the design on pages without such
                // photos, as elsewhere a photo may have taken them.
                const bool isLogo = designed[index]->GetLocked();
                if (isLogo != (cells[index]->GetLocked() != 0)) fail("not the design's locks");
                if ((isLogo || photosOf(*page).empty()) && layerFileOf(*cells[index]) != layerFileOf(*designed[index]))
                    fail("not as it was designed");
            }
        }
    }

    void create() {
        const Theme& theme = anyOf(kThemes);
        const BookKind kind = anyOf(kKinds);
        m_next = 1 + upTo(24);
        tell("kind " + std::to_string(uint32_t(kind)) + ", " + theme.folder + ", " + std::to_string(m_next) +
             " photos");
        const std::string log = logOf([&] {
            m_shop.framework->CreateBook(wide(m_shop.fileOf(theme, kind)),
                                         {m_shop.all.begin(), m_shop.all.begin() + m_next});
        });
        m_theme = &theme;
        Names given;
        // There was no book before this step, so the photos handed to CreateBook serve as the set
        // before it. They have to turn up in the book or in the log.
        for (size_t index = 0; index < m_next; ++index) given.insert(toUtf8(m_shop.all[index]));
        check(given, log);
        compareWithDesign();
    }

    void changeTemplate() {
        // Counted before it is known whether the tool does anything. A needless count merely
        // spares older edits the exact comparison in replay().
        ++m_others;
        const bool keepsProduct = upTo(2);
        const BookKind wanted = keepsProduct ? kind() : anyOf(kKinds);
        const Theme& theme = anyOf(kThemes);
        tell(std::string("template ") + theme.folder +
             (keepsProduct ? "" : " on product " + std::to_string(uint32_t(wanted))));
        if (!keepsProduct) m_shop.framework->SetSelProduct(uint32_t(wanted));
        // The theme is noted on success alone, because saveAndOpen() picks the template file by
        // m_theme and must find the one that the book really has.
        if (::changeTemplate(m_shop, m_shop.fileOf(theme, wanted), !keepsProduct)) {
            m_theme = &theme;
            compareWithDesign();
        }
    }

    void changeProduct() {
        ++m_others;
        const BookKind wanted = anyOf(kKinds);
        // This step does not cross between lay-flat and the other kinds. changeTemplate() can, as
        // it brings a template made for the wanted kind.
        if ((wanted == BookKind::LayFlat) != (kind() == BookKind::LayFlat)) return tell("no other product");
        tell("product " + std::to_string(uint32_t(wanted)));
        ::changeProduct(m_shop, wanted);
    }

    void changeSize() {
        ++m_others;
        static constexpr tagDSIZE kSizes[] = {{8, 8}, {8, 10}, {10, 8}};
        const tagDSIZE& size = anyOf(kSizes);
        tell("size " + std::to_string(int(size.cx)) + " x " + std::to_string(int(size.cy)));
        KV4_PAPER paper;
        // Filled from the book first, so that the fields other than width and height keep their
        // present values.
        book().GetPaper(paper);
        paper.width = size.cx;
        paper.height = size.cy;
        m_shop.tool<IDoToolBase>(IID_Kv4ProdSizeChange)
            ->Do(book().GetProductID(), reinterpret_cast<intptr_t>(&paper), nullptr);
    }

    void changeCover() {
        ++m_others;
        tell("cover");
        const auto tool = m_shop.tool<IKv4ChangeCover>(IID_Kv4ChangeCover);
        CQuvStringW name;
        if (kind() == BookKind::Hard || kind() == BookKind::Window)
            tool->ChangeHardCover(uint32_t(kind() == BookKind::Hard ? BookKind::Window : BookKind::Hard), false);
        else
            tool->ChangeCustomCover(name, false);
    }

    void saveAndOpen() {
        tell("open");
        const BookKind product = kind();
        const CQuvStringW file = wide(m_shop.savedFile());
        if (!book().GetPePrj()->SaveAs(file)) return fail("cannot be saved");
        m_shop.framework->ReloadBook(wide(m_shop.fileOf(*m_theme, product)), file);
        // The nodes belong to the book from before the reload, so they cannot be replayed on the
        // new one. With no edit left to compare, m_others need not be raised here.
        m_done.clear();
        m_undone.clear();
    }

    // --- Pages

    void runPageCommand(tagPagesChangeParam change) {
        const std::string before = saved();
        const Names theirsBefore = theirs();
        change.view = reinterpret_cast<IDesignPrjView*>(this);
        change.project = &book();
        // If this is still null after the command, the tool has refused, and the book must be the
        // same byte for byte. Otherwise remember() takes the node over and tries it at once.
        IKVUndoRedoNode* node = nullptr;
        m_shop.tool<IDoToolBase>(IID_Kv4DoChangeKvPages)->Do(1, reinterpret_cast<intptr_t>(&change), &node);
        if (node)
            remember(adopt(node), before, theirsBefore);
        else if (saved() != before)
            fail("a refusal changed the book");
    }
    int anyPageIndex() {
        int32_t first = 0, last = 0;
        book().GetInnerPagesIndex(first, last);
        // One more than there are inner pages: if these are 2 to 5, upTo(5) leads to 2 to 6, where
        // 6 is the place after the last.
        return first + upTo(last - first + 2);
    }
    BookPagePtr anyPage() { return adopt(book().QueryInnerPage(upTo(book().GetInnerPagesCount()))); }

    void insertPage() {
        const bool empty = upTo(2);
        const int index = anyPageIndex();
        tell(std::string("insert ") + (empty ? "an empty page" : "a page") + " at " + std::to_string(index));
        book().SetCurPageIndex(index);
        const BookPagePtr page = adopt(book().CreateInnerPage(0, upTo(4)));
        runPageCommand({.command = empty ? tagPagesChangeParam::kInsertEmpty : tagPagesChangeParam::kInsert,
                        .page = page,
                        .pages = {},
                        .index = index});
    }

    void removePage() {
        const BookPagePtr page = anyPage();
        tell("remove page " + std::to_string(book().GetPageIndex(page)));
        // Noted while the page is still in the book. If the command refuses, the permission simply
        // goes unused.
        for (const CQuvStringW& photo : photosOf(*page)) m_mayGo.insert(toUtf8(photo));
        m_mayGo.merge(wordsOn(*page));
        runPageCommand({.command = tagPagesChangeParam::kRemove, .page = page, .pages = {}});
    }

    void movePages() {
        // Both draws may give the same page, and the target may be the place of a moved page, so
        // the command meets these cases too.
        const BookPagePtr first = anyPage(), second = anyPage();
        const int index = anyPageIndex();
        tell("move " + std::to_string(book().GetPageIndex(first)) + " and " +
             std::to_string(book().GetPageIndex(second)) + " to " + std::to_string(index));
        runPageCommand({.command = tagPagesChangeParam::kMove, .pages = {first, second}, .index = index});
    }

    // --- Photos

    CKVAutoPtr<IKvPrjObjBase> anyCell(bool inside) {
        const BookPages pages = inside ? innerPagesOf(book()) : coverPagesOf(book());
        if (pages.empty()) return {};
        // One page is drawn and no other is searched, so the answer is null if that page has no
        // open cell, even when others have some. Callers must test for that.
        const Cells cells = openCellsOf(*anyOf(pages));
        return cells.empty() ? CKVAutoPtr<IKvPrjObjBase>() : anyOf(cells);
    }

    void placePhoto() {
        const bool inside = upTo(3);
        const auto cell = anyCell(inside);
        const CQuvStringW photo = newPhoto();
        if (!cell || photo.IsEmpty()) return tell("no cell");
        CQuvStringW old = layerFileOf(*cell);
        tell(std::string(inside ? "photo " : "cover photo ") + nameOf(toUtf8(photo)) + " over " + nameOf(toUtf8(old)));
        m_mayGo.insert(toUtf8(old));
        // So that no tool takes it for one of its own.
        if (!inside && cell->SetPropInt(u"LayerEdited", 1)) ++m_others;
        // Taken after LayerEdited has been set: the node records the picture and not this mark, so
        // the file from before must already contain it. Older edits do not have it in theirs,
        // which is why m_others went up.
        const std::string before = saved();
        const Names theirsBefore = theirs();
        auto* const node = new CKV4ObjSetLayerFileUndoRedo(cell, old);
        node->Begin();
        showUserPhoto(*cell, photo);
        node->End();
        remember(adopt<IKVUndoRedoNode>(node), before, theirsBefore);
    }

    void takePhotoOut() {
        const auto cell = anyCell(true);
        const auto parent = adopt(cell ? cell->QueryParent() : nullptr);
        if (!parent) return tell("no cell");
        CQuvStringW old = layerFileOf(*cell);
        tell("take out " + nameOf(toUtf8(old)));
        m_mayGo.insert(toUtf8(old));
        const std::string before = saved();
        const Names theirsBefore = theirs();
        IKVUndoRedoNode* node = nullptr;
        if (parent->RemoveSubObj(cell, &node)) remember(adopt(node), before, theirsBefore);
    }

    void movePhoto() {
        ++m_others;
        const auto cell = anyCell(upTo(2));
        if (!cell) return tell("no cell");
        tell("move " + nameOf(toUtf8(layerFileOf(*cell))));
        ILayer* layer = PH::GetLayer(cell->GetUserImgObj());
        zoom(layer, 1.5);
        // The flag limits the change to dx, so the zoom from the line above stays.
        place(layer, {.dx = placementOf(layer).dx + 20}, tagTransInfo::kDx);
    }

    void placeBehind() {
        ++m_others;
        const BookPagePtr page = anyPage();
        const CQuvStringW photo = newPhoto();
        if (photo.IsEmpty()) return tell("no photo");
        const bool right = book().IsButterflyBinding() && upTo(2);
        tell(std::string("behind ") + (right ? "the right half of " : "") + "page " +
             std::to_string(book().GetPageIndex(page)) + ": " + nameOf(toUtf8(photo)));
        // A function and not a value, because setting the background may replace or create the
        // object, and the ground has to be asked for anew afterwards.
        const auto groundOf = [&] {
            const Backgrounds grounds = backgroundsOf(*page);
            return right ? grounds.right : grounds.left;
        };
        // A photo reuses the ground if there is one, so 2 objects stay 2. Without one the count
        // grows by one, from 2 to 3.
        const int32_t objects = page->GetBgObjsCount() + (groundOf() ? 0 : 1);
        if (groundOf()) m_mayGo.insert(toUtf8(layerFileOf(*groundOf())));
        (right ? KVPRJ::SetRBackground4KVPage : KVPRJ::SetBackground4KVPage)(page, nullptr, photo, nullptr);
        if (!groundOf() || layerFileOf(*groundOf()) != photo || page->GetBgObjsCount() != objects)
            fail("the photo does not take the ground's place");
    }

    void write() {
        ++m_others;
        const BookPagePtr page = pageAt(book(), upTo(book().GetKvPageCount()));
        HeldObjects texts;
        if (page->QueryTxtObjs(texts) == 0) return tell("no text");
        // The words of the whole page may go, since the text to be overwritten is drawn later. The
        // running number in the new words keeps them apart from those written earlier in this
        // life.
        m_mayGo = wordsOn(*page);
        const std::string words = "Words " + std::to_string(++m_written);
        tell("write " + words + " on page " + std::to_string(book().GetPageIndex(page)));
        auto* const text = as<IKvPrjObjText>(anyOf(texts));
        if (!text->SetText(wide(words))) fail("cannot be written on");
        text->SetTextEdited(1);
    }

    // --- Taking back

    void remember(UndoPtr node, const std::string& before, const Names& theirsBefore) {
        const std::string after = saved();
        // The edit is undone and redone right away, while nothing can have come between. The book
        // ends in the state after the edit, so theirs() below still gives the names that belong to
        // it.
        if (node->Undo() != 0 || saved() != before) fail("undo does not give back what was there");
        if (node->Redo() != 0 || saved() != after) fail("redo does not give back what was there");
        m_done.push_back({node, before, after, theirsBefore, theirs(), m_others});
        m_undone.clear();
    }

    // Other tools may have been at work since.
    void replay(std::vector<Edit>& from, std::vector<Edit>& to, bool back) {
        tell(back ? "undo" : "redo");
        if (from.empty()) return;
        const Edit edit = from.back();
        from.pop_back();
        const std::string present = saved();
        const int32_t answer = back ? edit.node->Undo() : edit.node->Redo();
        const std::string now = saved();
        if (answer != 0 && now != present) fail("a refusal changed the book");
        // A refused edit goes to neither list, so it is not tried again.
        if (answer == 0) to.push_back(edit);
        // Say edit A was recorded at m_others 3, a text was written, and edit B was recorded at 4.
        // Undoing B must succeed and give its exact file. Undoing A may be refused or give another
        // file, as the new words are not in its record.
        if (edit.others == m_others && (answer != 0 || now != (back ? edit.before : edit.after)))
            fail("what was there does not come back");
        // Names that belong to the state being left and not to the one coming back may vanish
        // without a log entry. On undo that is a photo the edit had put in, on redo one it had
        // taken out.
        const Names &goes = back ? edit.theirsAfter : edit.theirsBefore,
                    &comes = back ? edit.theirsBefore : edit.theirsAfter;
        for (const std::string& photo : goes)
            if (!comes.contains(photo)) m_mayGo.insert(photo);
        // Another tool may have found a new place for a photo that comes back to its old one.
        if (edit.others != m_others) m_mayRepeat = twiceInside();
    }
    void undo() { replay(m_done, m_undone, true); }
    void redo() { replay(m_undone, m_done, false); }

    Shop& m_shop;
    std::mt19937 m_random;
    const Theme* m_theme = nullptr;
    size_t m_next = 0;  // of the photos that no step has used
    std::vector<Edit> m_done, m_undone;
    int m_written = 0;
    int m_others = 0;  // changes that hand out no undo node
    // m_mayGo is emptied before each step, while m_mayRepeat lasts over steps, because a permitted
    // repeat can stay in the book.
    Names m_mayGo, m_mayRepeat;
    std::string m_story, m_problem;
};

TEST(WholeLives, KeepEveryPhotoOnceAndAllWords) {
    Shop shop;
    // The lives share one shop, and each of them makes its own book there.
    forEachSeed(100, [&](uint32_t seed) { EXPECT_EQ(Life(shop, seed).live(), ""); });
}

TEST(WholeLives, TellPhotosFromTheDesignersPictures) {
    for (const int most : {20, 0}) {
        SCOPED_TRACE("at most " + std::to_string(most) + " pages");
        Shop shop(most ? 4 : 0, most);
        forEachSeed(25, [&](uint32_t seed) {
            // The designs must be written first, because create() makes the book from those files.
            shop.designAnew(seed);
            EXPECT_EQ(Life(shop, seed).live(), "");
        });
    }
}

}  // namespace
