// Layouts by their names, and the pages of a template's "Layout.tlb".

#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/layout/cells/algorithm.h"
#include "Kv4Prj/layout/manager.h"
#include "Kv4Prj/layout/pages/layout_style.h"
#include "testing/mutate.h"

using namespace ProjectEngine;

namespace {

constexpr tagDSIZE kLandscape{1500, 1000}, kPortrait{1000, 1500}, kSquare{1000, 1000};
constexpr tagDSIZE kPageSize{2400, 1600};

// A layout page, marked with its number. Cells are 900 high.
struct Design {
    // Read by s_ParseLayoutStyle as photos_style_side, with ",Page" for a whole page. A page whose
    // number of photos is not positive, or whose style is 0, is dropped when the file is read.
    const char* description;
    // With the height of 900 a width of 1350 makes a landscape cell (1.5), 900 a square one, and
    // 720 (0.8) or 600 (0.67) a portrait one.
    std::vector<int> cellWidths;
    // A cell named "fr--bg" is the one holdsPhoto looks for, so such a page is checked against the
    // shape of a single photo.
    const char* cellName = "fr";
};

// Sets the material and the template for each test and reaches the layouts through the manager. A
// test writes "Layout.tlb" first and asks afterwards: once pages were found they are kept until
// the template changes, so a file written later goes unnoticed until then.
class Layouts : public testing::Test {
protected:
    Layouts() {
        shop.framework->GetPrjLib()->SetMaterialPrjFile(wide(shop.materialFile()));
        shop.framework->SetCurTemplate(wide(shop.templateFile()));
        manager = shop.framework->GetPrjLib()->GetLayoutMgr();
    }

    void write(const std::vector<Design>& designs) {
        std::string pages;
        for (size_t page = 0; page < designs.size(); ++page) {
            const auto& [description, widths, name] = designs[page];
            // The marker is an ordinary object of the page, so it is copied together with the
            // cells, and chosen() finds it in the finished page.
            pages += "page{ name{Page} desc{@t(\"" + std::string(description) +
                     "\")} sclm{#0} size{@xy(2400, 1600)} subs{ objt{ name{design" + std::to_string(page) +
                     "} tran{@m(1/1600, 1/1600, 0, 0)} subs{ txti{ text{@t(\"x\")} } } } ";
            // The cells of a page all lie at the same place; the choice compares only their shapes
            // and their order.
            for (const int width : widths)
                pages += "objt{ name{" + std::string(name) + "} tran{@m(1/1600, 1/1600, 0, 0)} subs{ imgi{} rctm{ " +
                         "tran{@m(" + std::to_string(width) + ", 900, 0, 0)} } } } ";
            pages += "} } ";
        }
        // A failed ASSERT_EQ leaves only this function, which must return void for it; the calling
        // test goes on.
        ASSERT_EQ(writeProject(layoutFile(), "proj{ vrsn{#1} subs{" + pages + "} }"), "");
    }
    std::string layoutFile() const { return shop.folder / "Themes/Layout.tlb"; }

    // The pages come back as plain pointers, which the caller has to adopt. The returned count
    // must agree with the list in every case, also when there is no page.
    IKVDesignLayoutMgr::Pages ask(const std::vector<tagDSIZE>& photos, const char16_t* style = nullptr,
                                  bool exact = false, const char16_t* id = kTemplateLayoutId) {
        IKVDesignLayoutMgr::Pages pages;
        const int32_t count = manager->GetPLPageByImgNum(id, static_cast<int32_t>(photos.size()), photos.data(),
                                                         &kPageSize, {}, pages, style, exact);
        EXPECT_EQ(count, std::ssize(pages));
        return pages;
    }
    // Which design the page comes from; -1 without a page.
    int chosen(const std::vector<tagDSIZE>& photos, const char16_t* style = nullptr, bool exact = false) {
        int found = -1;
        for (IPage* page : ask(photos, style, exact)) {
            const auto held = adopt(page);
            // Twenty numbers are more than any test here writes. If several markers are found, the
            // last one counts.
            for (int design = 0; design < 20; ++design)
                if (PH::FindObjByID(page, ("design" + std::to_string(design)).c_str())) found = design;
        }
        return found;
    }

    BookShop shop;
    IKVDesignLayoutMgr* manager = nullptr;
};

}  // namespace

TEST_F(Layouts, AreKnownByTheirNames) {
    const int32_t algorithms = KVSMART::GetLayoutCount();
    EXPECT_EQ(manager->GetLayoutCount(), algorithms + 1);
    // The index after the last algorithm is the template's layout. GetLayoutPtr yields null there,
    // so the test expects kTemplateLayoutId, which is not smart and has 0 cells, as no
    // "Layout.tlb" was written.
    for (int32_t index = 0; index <= algorithms; ++index) {
        ZP2::IBaseLayout* algorithm = KVSMART::GetLayoutPtr(index);
        const CQuvStringW id(algorithm ? toUtf16(algorithm->GetID()).c_str() : kTemplateLayoutId);
        EXPECT_EQ(CQuvStringW(manager->GetLayoutIDByIndex(index)), id);
        EXPECT_EQ(manager->GetMaxSupportCellNumByLayoutIndex(index), algorithm ? algorithm->GetMaxSupportCellNum() : 0);
        EXPECT_EQ(CQuvStringW(manager->GetActualLayoutIDByName(id)), id);
        EXPECT_EQ(manager->GetLayoutAttribute(id, kLayoutSmart), algorithm != nullptr);
        EXPECT_EQ(manager->GetLayoutAttribute(id, kLayoutPhotoAsBackground), 0);
    }
    for (const int32_t outside : {-1, algorithms + 1}) {
        EXPECT_EQ(manager->GetLayoutIDByIndex(outside), nullptr);
        EXPECT_EQ(manager->GetMaxSupportCellNumByLayoutIndex(outside), 0);
    }
    EXPECT_EQ(manager->GetLayoutAttribute(u"e8b59bd7-fe73-4289-8ed3-defffc651f6b", kLayoutSmart), 1);
    EXPECT_EQ(manager->GetLayoutAttribute(u"", kLayoutSmart), 0);
    EXPECT_EQ(manager->GetActualLayoutIDByName(nullptr), nullptr);
}

TEST_F(Layouts, MayGetFurtherNames) {
    struct Entity final : IKVLayoutEntity {
        Entity(const char16_t* id, const char16_t* text) : id(id), text(text) {}
        CQuvStringW GetID() override { return id; }
        CQuvStringW GetDescription() override { return text; }
        // Only the pointers are kept. That is enough for the literals used here, which live as
        // long as the program.
        const char16_t *id, *text;
    };
    Entity other(u"other",
                 u"<l><UserImgAsBackground>Yes</UserImgAsBackground><Smart>1</Smart><LayoutGUID>"
                 u"A6BBC1FE-8B6F-41f9-8B60-CCF7ABAED711</LayoutGUID></l>");
    // The count before the call is the index that the added layout gets.
    const int32_t index = manager->GetLayoutCount();
    EXPECT_EQ(manager->AddLayout(&other, 0), 1);
    EXPECT_EQ(manager->GetLayoutCount(), index + 1);
    // The name is found although its case differs, and the LayoutGUID in the description makes it
    // lead to the windmill.
    EXPECT_EQ(CQuvStringW(manager->GetActualLayoutIDByName(u"Other")), kWindmillLayoutId);
    EXPECT_EQ(manager->GetMaxSupportCellNumByLayoutIndex(index), 8) << "the windmill's";
    EXPECT_EQ(manager->GetLayoutAttribute(u"other", kLayoutPhotoAsBackground), 1);

    // The name differs only in case, so it is the same layout: nothing is added and the result is
    // 0. The attributes are still replaced, and a text that is no XML leaves none of them set.
    Entity same(u"OTHER", u"no XML");
    EXPECT_EQ(manager->AddLayout(&same, 0), 0);
    EXPECT_EQ(manager->GetLayoutCount(), index + 1);
    EXPECT_EQ(manager->GetLayoutAttribute(u"other", kLayoutPhotoAsBackground | kLayoutSmart), 0);
    EXPECT_EQ(manager->GetMaxSupportCellNumByLayoutIndex(index), 8) << "its pages stay";
    EXPECT_EQ(manager->AddLayout(nullptr, 0), 0);
}

TEST_F(Layouts, HaveACellForEachPhoto) {
    // The windmill takes 8 photos at most, so ten of them give one page of 8 cells. The ratios
    // 1.333333 and 1.3333335 differ by 0.0000005 and must still count as one shape.
    const struct {
        const char* why;
        const char16_t* id;
        std::vector<tagDSIZE> photos;
        size_t pages;
        int32_t cells;
    } cases[] = {
        {"of one shape", kWindmillLayoutId, std::vector(5, kLandscape), 1, 5},
        {"more than it takes", kWindmillLayoutId, std::vector(10, kLandscape), 1, 8},
        {"mixed: also led by the odd one", kGridLayoutId, {kLandscape, kLandscape, kPortrait}, 2, 3},
        {"two are never reordered", kGridLayoutId, {kLandscape, kPortrait}, 1, 2},
        {"almost alike", kRandomLayoutId, {{1.333333, 1}, {1.3333335, 1}, {1.333333, 1}}, 1, 3},
        {"a photo without height", kRandomLayoutId, {{1, 0}}, 0, 0},
        {"an unknown layout", u"none", {kLandscape}, 0, 0},
        {"no layout", u"", {kLandscape}, 0, 0},
    };
    for (const auto& [why, id, photos, pageCount, cells] : cases) {
        const IKVDesignLayoutMgr::Pages pages = ask(photos, nullptr, false, id);
        EXPECT_EQ(pages.size(), pageCount) << why;
        // Each page has a cell for every photo: the mixed photos give two pages of three cells,
        // not three cells in all.
        for (IPage* page : pages) EXPECT_EQ(adopt(page)->GetObjectCount(), cells) << why;
    }
    // These photos give two pages in the table above; the last argument of 1 limits them to one.
    constexpr tagDSIZE kMixed[] = {kLandscape, kLandscape, kPortrait};
    IKVDesignLayoutMgr::Pages first;
    EXPECT_EQ(manager->GetPLPageByImgNum(kGridLayoutId, 3, kMixed, &kPageSize, {}, first, nullptr, false, 1), 1);
    for (IPage* page : first) adopt(page);
}

// A side of 1 comes from "L", 2 from "R" or "r", and 0 means none or an unknown letter. "Page"
// counts only as the whole word, so "4_1,Pages" is not a whole page. A negative number is passed
// on as it is, and the reader of the template drops the page.
TEST(LayoutStyle, IsReadFromAPagesDescription) {
    const struct {
        const char16_t* text;
        int photos, style, side, wholePage;
    } cases[] = {{u"3_2_L,Page", 3, 2, 1, 1}, {u"2_1", 2, 1, 0, 0},   {u"2_1_r", 2, 1, 2, 0}, {u"2_1_x", 2, 1, 0, 0},
                 {u"5,page", 5, 0, 0, 1},     {u"", 0, 0, 0, 0},      {u"4_", 4, 0, 0, 0},    {u"4_1_", 4, 1, 0, 0},
                 {u"4_1,Pages", 4, 1, 0, 0},  {u"-3_1", -3, 1, 0, 0}, {u"_", 0, 0, 0, 0}};
    for (const auto& [text, photos, style, side, wholePage] : cases) {
        const tagLAYOUT_STYLE_PROP found = s_ParseLayoutStyle(text);
        EXPECT_EQ(std::tuple(found.photos, found.style, int(found.side), int(found.wholePage)),
                  std::tuple(photos, style, side, wholePage))
            << toUtf8(text);
    }
}

TEST_F(Layouts, OfTheTemplateTakeTurns) {
    write({{"3_1", {900, 900, 900}},
           {"3_1", {900, 900, 900}},
           {"3_2", {900, 900, 900}},
           {"3_3", {900, 900, 900}},
           {"3_3", {900, 900, 900}}});
    const std::vector photos(3, kSquare);
    // Without a wish the last page of each style is taken in turn: 1 for "3_1", 2 for "3_2", 4 for
    // "3_3", and then it starts over.
    for (const int expected : {1, 2, 4, 1, 2}) {
        EXPECT_EQ(chosen(photos), expected);
        std::filesystem::remove(layoutFile());  // it was read once
    }
    std::vector<int32_t> counts;
    // Five pages, but all of them for three photos, so the list has a single number.
    EXPECT_EQ(manager->GetPhotosLists(kTemplateLayoutId, counts), 1);
    EXPECT_EQ(counts, (std::vector{3}));
    EXPECT_EQ(manager->GetMaxSupportCellNumByLayoutIndex(manager->GetLayoutCount() - 1), 3);

    IKVDesignLayoutMgr::Pages pages;
    // Neighbours with the same description count once, which leaves the designs 0, 2 and 3.
    EXPECT_EQ(manager->CreatePageLayouts(kTemplateLayoutId, 3, {2400, 1600}, pages), 3) << "one of each style";
    for (IPage* page : pages) EXPECT_EQ(cellsOf(*adopt(CreateKv4Page(adopt(page)))).size(), 3u);

    shop.framework->SetCurTemplate(u"/elsewhere/other.prj");
    EXPECT_EQ(chosen(photos), -1) << "another template has other pages";
}

TEST_F(Layouts, AreCountedForTheBook) {
    // The 7 shows that the list is emptied even if there is nothing to report.
    std::vector<int32_t> counts = {7};
    EXPECT_EQ(manager->EnumThemePageLayouts(), 0) << "no book";
    EXPECT_EQ(manager->EnumSmartPageLayouts(), 0) << "no book";
    EXPECT_EQ(manager->GetPhotosLists(counts), 0);
    EXPECT_TRUE(counts.empty());

    shop.writeTemplate(shop.templateFile(), {3, 1, 0, 3, 2});
    IKv4BookPrj* book = shop.create();
    ASSERT_TRUE(book);
    // Of the numbers 3, 1, 0, 3 and 2 the 0 is left out and the 3 counts once.
    EXPECT_EQ(manager->EnumThemePageLayouts(), 3);
    EXPECT_EQ(manager->GetPhotosLists(counts), 3);
    EXPECT_EQ(counts, (std::vector{1, 2, 3}));

    // The smart count is about the current page. GetPhotosLists reports the count that ran last,
    // so the theme's three numbers give way to this one.
    book->SetCurPageIndex(book->GetKvPageCount() - 1);
    EXPECT_EQ(manager->EnumSmartPageLayouts(), 1);
    EXPECT_EQ(manager->GetPhotosLists(counts), 1);
    EXPECT_EQ(counts[0], countOf(cellsOf(*adopt(book->QueryCurKvPage()))));
}

TEST_F(Layouts, OfTheTemplateSuitTheWishAndThePhotos) {
    // Cells 9 wide have a ratio of 0.01 and are portraits. A wish for "4_1" gets a page for four
    // even with two photos, as the wish's number goes first. Without a wish two photos get the
    // page for three, the next larger number, and of 60 photos only the first two count if no page
    // takes more.
    const struct {
        const char* why;
        std::vector<Design> designs;
        std::vector<tagDSIZE> photos;
        const char16_t* style;
        bool exact;
        int chosen;
    } cases[] = {
        {"the very style",
         {{"3_1", {9, 9, 9}}, {"3_2_R", {9, 9, 9}}, {"3_2_L", {9, 9, 9}}},
         std::vector(3, kPortrait),
         u"3_2_L",
         true,
         2},
        {"only for another side",
         {{"3_1", {9, 9, 9}}, {"3_2", {9, 9, 9}}},
         std::vector(3, kPortrait),
         u"3_2_L",
         true,
         -1},
        {"that will do otherwise",
         {{"3_1", {9, 9, 9}}, {"3_2", {9, 9, 9}}},
         std::vector(3, kPortrait),
         u"3_2_L",
         false,
         1},
        {"a style for more photos",
         {{"2_1", {900, 900}}, {"4_1", {900, 900, 900, 900}}},
         std::vector(2, kSquare),
         u"4_1",
         false,
         1},
        {"a frame of the photo's shape",
         {{"1_1", {720}, "fr--bg"}, {"1_1", {720}, "fr--bg"}, {"1_1", {1350}, "fr--bg"}},
         {kLandscape},
         nullptr,
         false,
         2},
        {"cells in another order fit",
         {{"2_1", {1350, 600}}, {"2_1", {1350, 1350}}},
         {kPortrait, kLandscape},
         u"2_1",
         false,
         0},
        {"another page of the style fits",
         {{"2_1", {1350, 600}}, {"2_1", {1350, 1350}}},
         {kLandscape, kLandscape},
         u"2_1",
         false,
         1},
        {"no page for so few", {{"3_1", {900, 900, 900}}}, {kSquare, kSquare}, nullptr, false, 0},
        {"as many as there are", {{"2_1", {900, 900}}}, std::vector(60, kSquare), nullptr, false, 0},
        {"no usable page", {{"3_0", {900}}, {"-3_1", {900}}, {"", {900}}}, std::vector(3, kSquare), nullptr, false, -1},
    };
    for (const auto& [why, designs, photos, style, exact, expected] : cases) {
        write(designs);
        shop.framework->SetCurTemplate(u"");  // forgets the pages before
        // The template is compared only when pages are asked for. Without this request the change
        // to no template and back would go unnoticed, and the pages of the case before would stay.
        chosen(photos);
        shop.framework->SetCurTemplate(wide(shop.templateFile()));
        EXPECT_EQ(chosen(photos, style, exact), expected) << why;
    }
}

TEST_F(Layouts, OfTheTemplateLendTheirCells) {
    // Nothing fits two landscapes, but the other page has a wide cell where this one has a narrow one.
    write({{"2_1", {600, 1350}}, {"2_1", {1350, 600}}});
    const auto widths = [&](IPage* page) {
        std::vector<bool> wide;
        for (const auto& cell : cellsOf(*adopt(CreateKv4Page(page))))
            wide.push_back(as<IKvPrjObjFrame>(cell)->GetShapeRatio() > 1);
        return wide;
    };
    // Page 0 is picked, and its first cell (0.67) does not suit a landscape. Page 1 has a cell of
    // 1.5 at the same position, whose copy takes its place, so both cells end up wide.
    for (IPage* page : ask({kLandscape, kLandscape}, u"2_1")) EXPECT_EQ(widths(adopt(page)), (std::vector{true, true}));

    // Cell 0 of the first page is narrow and does not suit the photo, so the search goes on to the
    // second page, whose cell 0 is wide. The calls below fail for a cell beyond the last, an
    // absent style and an empty one.
    const auto cell = adopt(manager->CreateRelatedObject(kTemplateLayoutId, 2, 0, u"2_1", {1500, 1000}, {2400, 1600}));
    ASSERT_TRUE(cell);
    EXPECT_FALSE(adopt(manager->CreateRelatedObject(kTemplateLayoutId, 2, 7, u"2_1", {1500, 1000}, {2400, 1600})));
    EXPECT_FALSE(adopt(manager->CreateRelatedObject(kTemplateLayoutId, 2, 0, u"2_9", {1500, 1000}, {2400, 1600})));
    EXPECT_FALSE(adopt(manager->CreateRelatedObject(kTemplateLayoutId, 2, 0, u"", {1500, 1000}, {2400, 1600})));
}

TEST_F(Layouts, OfADamagedTemplateDoNoHarm) {
    write({{"1_1", {1350}, "fr--bg"}, {"2_1", {600, 1350}}, {"2_1", {1350, 600}}, {"3_1_L", {600, 600, 600}}});
    const std::string good = readFile(layoutFile());
    forEachMutation({{good.begin(), good.end()}}, 200, [&](std::vector<uint8_t>& bytes) {
        writeFile(layoutFile(), {bytes.begin(), bytes.end()});
        // The same template is set again each time, so only the request without a template in
        // between makes the changed file be read.
        shop.framework->SetCurTemplate(u"");
        chosen({kLandscape});
        shop.framework->SetCurTemplate(wide(shop.templateFile()));
        // No design is expected here, but ask() still compares the count with the list. The two
        // landscapes lead to the exchange of cells if the file is still readable.
        for (const auto& photos : {std::vector{kPortrait}, {kLandscape, kLandscape}, std::vector(3, kSquare)})
            chosen(photos, u"2_1");
    });
}
