/*
 * Checks how template files are told apart by the marks in their names, and which neighbour in the
 * folder is picked for another orientation or number of pages. The tests that need files build one
 * folder anew for each case through file(), pass the path to BKT and compare the bare name of the
 * answer through nameOf(). The files hold a single letter, so the choice can rest on nothing but
 * names.
 */
#include "Kv4Prj/framework/book_tools.h"
#include "testing/book.h"

namespace {

// A folder with capital letters, since paths are only compared without regard to case, and opened as they are.
struct Variants : testing::Test {
    // Members are built before this body runs, so the shop is ready although it is declared last.
    Variants() { shop.framework->GetPrjLib()->SetModuleXml(wide(shop.moduleFile())); }

    // Makes the folder anew with these files.
    CQuvStringW file(std::initializer_list<const char*> names, const std::string& asked) const {
        const std::string folder = shop.folder / "My Templates";
        // Files left from the case before could be picked as variants.
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
        for (const char* name : names) writeFile(folder + "/" + name, "x");
        // The asked file need not be among the names, which is how a missing template is tested.
        return wide(folder + "/" + asked);
    }
    static std::string nameOf(const CQuvStringW& path) {
        const std::string text = toUtf8(path);
        // An expectation and not an assertion, since gtest's fatal assertions need a function that
        // returns void.
        EXPECT_TRUE(std::filesystem::exists(text)) << text;
        return text.substr(text.rfind('/') + 1);
    }

    // The 20 pages are what the names with _20p answer to in the last test; _40p does not suit.
    BookShop shop{{.minPages = 20}};
};

}  // namespace

TEST_F(Variants, AreToldByTheFileNameAlone) {
    // A folder called portrait does not count, nor does a mark without the extension: x_bp.prj is
    // portrait, x_bp is nothing.
    for (const auto& [path, portrait, landscape] : {std::tuple(u"/portrait/a.prj", false, false),
                                                    {u"/a/Dodiv_Portrait.prj", true, false},
                                                    {u"x_BL.prj", false, true},
                                                    {u"x_bp.prj", true, false},
                                                    {u"x_bp", false, false},
                                                    {u"", false, false}}) {
        EXPECT_EQ(BKT::IsPortaitFlag(path), portrait) << toUtf8(path);
        EXPECT_EQ(BKT::IsLandscapFlag(path), landscape) << toUtf8(path);
        EXPECT_EQ(BKT::IsTemplateHasBrother(path), portrait || landscape) << toUtf8(path);
    }
}

TEST_F(Variants, InTheOtherOrientationAreBrothers) {
    // A.prj stands in the first two cases as a wrong choice: it must lose to the file that differs
    // in the mark alone.
    const struct {
        const char* why;
        std::initializer_list<const char*> files;
        const char *asked, *brother;
    } cases[] = {
        {"named alike",
         {"A.prj", "Dodiv_Portrait.prj", "Dodiv_Landscape.prj"},
         "Dodiv_Portrait.prj",
         "Dodiv_Landscape.prj"},
        {"the other way", {"A.prj", "x_bp.prj", "X_BL.prj"}, "X_BL.prj", "x_bp.prj"},
        {"no name alike: the first other one", {"B.prj", "c.prj", "x_bl.prj"}, "x_bl.prj", "B.prj"},
        {"alone in its folder", {"x_bl.prj"}, "x_bl.prj", "x_bl.prj"},
        {"without a mark", {"a.prj", "b.prj"}, "b.prj", "b.prj"},
    };
    for (const auto& [why, files, asked, expected] : cases) {
        CQuvStringW brother;
        // True also when the answer is the asked file itself, as for one alone in its folder or
        // without a mark.
        EXPECT_TRUE(BKT::GetBrotherTemplate(file(files, asked), brother)) << why;
        EXPECT_EQ(nameOf(brother), expected) << why;
    }
    CQuvStringW brother;
    // The folder is empty and the asked file is not there, so there is nothing to answer.
    EXPECT_FALSE(BKT::GetBrotherTemplate(file({}, "gone_bl.prj"), brother));
}

TEST_F(Variants, ForANumberOfPagesSuitTheProduct) {
    ASSERT_TRUE(shop.framework->GetPrjLib()->ActivateModule(BOOK_MODULE_ID));
    BKT tools(GetModInternal());
    // The kind serves as the product's id and is selected before the redirection. The path is
    // changed in place, and "none" stands for a refusal.
    const auto redirected = [&](std::initializer_list<const char*> files, BookKind kind) {
        shop.framework->SetSelProduct(uint32_t(kind));
        CQuvStringW path = file(files, "Book.prj");
        return tools.RedirectTemplateByPageNum(0, path) ? nameOf(path) : "none";
    };
    EXPECT_EQ(redirected({"Book.prj", "Book_20p.prj", "Book_20P_bl.prj"}, BookKind::Printed), "Book_20p.prj");
    EXPECT_EQ(redirected({"Book.prj", "Book_20p.prj", "Book_20P_bl.prj"}, BookKind::LayFlat), "Book_20P_bl.prj");
    // Without a _bl file the lay-flat book takes the plain one with the right number of pages.
    EXPECT_EQ(redirected({"Book.prj", "Book_20p.prj"}, BookKind::LayFlat), "Book_20p.prj");
    EXPECT_EQ(redirected({"Book.prj", "Book_40p.prj"}, BookKind::Printed), "none");
    EXPECT_EQ(redirected({"Book_20p.prj"}, BookKind::Printed), "none") << "nothing to choose from";

    // A fitting variant lies in the folder, so the refusal below comes from the product id.
    CQuvStringW path = file({"Book.prj", "Book_20p.prj"}, "Book.prj");
    EXPECT_FALSE(tools.RedirectTemplateByPageNum(999, path)) << "no such product";
    EXPECT_FALSE(tools.IsButterflyThemeTemplate(path));
}
