// What the active module answers about the book, and what it notes for the printer.

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/layout/manager.h"

TEST(BookModule, HandsOutItsTools) {
    BookShop shop;
    ASSERT_NE(shop.create(), nullptr);
    const auto hooks = shop.tool<IModulePrjCreate>(IID_Kv4ModulePrjCreate);
    EXPECT_EQ(hooks.get(), shop.tool<IModulePrjCreate>(IID_Kv4ModulePrjCreate).get()) << "one for the module";
    const auto paper = shop.tool<IDoToolBase>(IID_Kv4DoSetPaper);
    // The first tool is still held here. Were it released, a new one could be given the same
    // address and look like the same object.
    EXPECT_NE(paper.get(), shop.tool<IDoToolBase>(IID_Kv4DoSetPaper).get()) << "one for each query";
    for (const OPR_GUID& id : {IID_KV4DoAutoFillImg, IID_Kv4DoAddImgFile, IID_Kv4DoChangeTemplate,
                               IID_Kv4DoChangeKvPages, IID_Kv4ProdSizeChange})
        EXPECT_TRUE(shop.tool<IDoToolBase>(id));
    EXPECT_TRUE(shop.tool<IKv4ChangeCover>(IID_Kv4ChangeCover));
    EXPECT_TRUE(shop.tool<IModuleCreatePrjStep>(IID_IKv4ModuleCreatePrjStep));

    void* nothing = nullptr;
    // An id that the module does not know must give 0 and leave the pointer null.
    EXPECT_EQ(shop.framework->GetPrjLib()->GetActiveModule()->KvQueryInterface(moduleInterfaceId(99), &nothing), 0);
    EXPECT_EQ(nothing, nullptr);
    const auto support = shop.tool<IKvModuleSupport>(IID_IKvModuleSupport);
    // 999 and 1002 lie just outside the supported pair, so a range that is too wide would fail.
    for (const auto& [function, supported] : {std::pair(999, false), {1000, true}, {1001, true}, {1002, false}})
        EXPECT_EQ(support->IsSupportFunc(function, 0, 0), supported) << function;
}

TEST(BookModule, KnowsTheProductsPageLimits) {
    BookShop shop({.minPages = 20, .maxPages = 100});
    ASSERT_NE(shop.create(), nullptr);
    // Selects the product before it asks, and the selection stays afterwards.
    const auto limits = [&](uint32_t product, bool inSpreads) {
        shop.framework->SetSelProduct(product);
        int32_t least = 0, most = 0;
        GetModInternal()->GetCurBookMinMaxInnerPages(least, most, inSpreads);
        return std::pair(least, most);
    };
    EXPECT_EQ(limits(0, true), std::pair(20, 160)) << "no product";
    EXPECT_EQ(limits(uint32_t(BookKind::Printed), true), std::pair(20, 100));
    EXPECT_EQ(limits(uint32_t(BookKind::LayFlat), false), std::pair(20, 100));
    // Counted in spreads, the lay-flat limits are half the pages and one more: 20 / 2 + 1 = 11 and
    // 100 / 2 + 1 = 51. The printed book above keeps 20 and 100 even when spreads are asked for.
    EXPECT_EQ(limits(uint32_t(BookKind::LayFlat), true), std::pair(11, 51));
    // Product 0 means the selected one, which is still the lay-flat book from the last call of
    // limits. Moving this line above those calls would change its meaning.
    EXPECT_TRUE(GetModInternal()->IsCurProdButterflyBook(0));
    EXPECT_FALSE(GetModInternal()->IsCurProdButterflyBook(uint32_t(BookKind::Hard)));
}

TEST(BookModule, KeepsRoomBehindTheWindow) {
    for (const BookKind kind : {BookKind::Hard, BookKind::Window}) {
        BookShop shop({.kind = kind});
        ASSERT_NE(shop.create(), nullptr);
        const bool window = kind == BookKind::Window;
        // Starts at 7, a value the window book never answers, to show that a refusal leaves the
        // count untouched. With a window the flag makes the difference between 1 and 2.
        int32_t count = 7;
        EXPECT_EQ(GetModInternal()->ReserveFileNumForCover(kPageBehindWindow, false, count), window);
        EXPECT_EQ(count, window ? 1 : 7);
        EXPECT_EQ(GetModInternal()->ReserveFileNumForCover(kPageBehindWindow, true, count), window);
        EXPECT_EQ(count, window ? 2 : 7);
        // An ordinary inner page reserves nothing, whether or not the book has a window.
        EXPECT_FALSE(GetModInternal()->ReserveFileNumForCover(kOrdinaryInnerPage, true, count));
    }
}

// Tries the default codes first, in both letter cases, then a module file with a list of its own.
// That list replaces the default rather than adding to it, so K5301 no longer counts at the end.
TEST(BookModule, TellsLayFlatBindingsByTheirCodes) {
    BookShop shop;
    ASSERT_TRUE(shop.framework->GetPrjLib()->SetModuleXml(wide(shop.moduleFile())));
    for (const auto& [code, layFlat] : {std::pair(u"K5301", true), {u"k5302", true}, {u"K5305", false}, {u"", false}})
        EXPECT_EQ(IsButterflyBindingType(code), layFlat) << toUtf8(code);

    writeFile(shop.moduleFile(), "<m><prop_ButterflyBindTypeList>A1,B2</prop_ButterflyBindTypeList></m>");
    // Started afresh and given the module file again, so that the answers below come from the
    // newly written list.
    shop.start();
    ASSERT_TRUE(shop.framework->GetPrjLib()->SetModuleXml(wide(shop.moduleFile())));
    EXPECT_TRUE(IsButterflyBindingType(u"b2"));
    EXPECT_FALSE(IsButterflyBindingType(u"K5301"));
}

TEST(BookLibrary, CountsTheUsersTexts) {
    BookShop shop({.onEveryPage = R"(objt{ name{words} tran{@m(1/2400, 1/2400, 0, 900/2400)} otyp{#1} plch{#1}
        subs{ txti{ text{@t("Your text")} font{@f("DejaVu Sans", 72, center)} bdtx{#1} } } })"});
    IKv4PrjLib& library = *shop.framework->GetPrjLib();
    // Asked before there is a book, since a null project must simply count as 0.
    EXPECT_EQ(library.CountNoPlaceHolderObj(nullptr), 0);
    ASSERT_NE(shop.create(), nullptr);
    EXPECT_EQ(library.CountNoPlaceHolderObj(shop.book()), 2) << "the cover's; samples do not count";
}

// The product id goes in and comes out. With 0 the selected product is taken and its id written
// back, here 7. Any other id names the product itself.
TEST(BookLibrary, KnowsAProductsPaper) {
    BookShop shop;
    IKv4PrjLib& library = *shop.framework->GetPrjLib();
    library.SetModuleXml(wide(shop.moduleFile()));
    KV4_PAPER paper;
    uint32_t product = 0;
    EXPECT_FALSE(library.GetOrderSelPaper(paper, product)) << "none is selected";
    shop.framework->SetSelProduct(uint32_t(BookKind::Tall));
    ASSERT_TRUE(library.GetOrderSelPaper(paper, product));
    EXPECT_EQ(std::tuple(paper.width, paper.height, paper.specId, product), std::tuple(8.0, 10.0, 7u, 7u));
    EXPECT_EQ(paper.orientationFixed, 1);
    // The tall book is still selected, yet the id given here wins: the height is now 8 instead of
    // 10, and the paper's id 1 instead of 7.
    product = uint32_t(BookKind::Printed);
    ASSERT_TRUE(library.GetOrderSelPaper(paper, product));
    EXPECT_EQ(std::tuple(paper.height, paper.bleed.left, paper.specId), std::tuple(8.0, 0.125, 1u));
}

// The values are compared as text, so the number of decimals matters as well: six for paperw2,
// sixteen for the cover widths. An empty value stands for a property that must be absent, as the
// two cover widths exclude each other for these kinds.
TEST(BookBeforeSaving, TellsThePrinterItsSizes) {
    const struct {
        BookKind kind;
        const char16_t *key, *value;
    } cases[] = {
        {BookKind::Printed, u"orderprintInnerPages", u"6"},
        {BookKind::Printed, u"BookType", u"51"},
        {BookKind::Printed, u"IsProdPortrait", u"0"},
        {BookKind::Tall, u"IsProdPortrait", u"1"},
        {BookKind::Printed, u"paperw2", u"8.250000"},
        {BookKind::Printed, u"spreadedCoverWidth", u"16.4100000000000001"},
        {BookKind::Printed, u"LUXURYBOOKCoverWidth", u""},
        {BookKind::PrintedSides, u"LUXURYBOOKCoverWidth", u"8.5000000000000000"},
        {BookKind::PrintedSides, u"spreadedCoverWidth", u""},
    };
    for (const auto& [kind, key, value] : cases) {
        // A new book for each case, so that no property can be left over from an earlier save.
        BookShop shop({.kind = kind});
        ASSERT_NE(shop.create(), nullptr);
        ASSERT_TRUE(shop.tool<IModulePrjCreate>(IID_Kv4ModulePrjCreate)->PreSaveKv4Prj(shop.book()));
        EXPECT_EQ(propertyOf(*shop.book(), key), value) << toUtf8(key);
    }
}

// Both variants exist on disk, and whichever is given, the one for the product's orientation must
// come back: portrait for the tall book, landscape for the printed one. A template without such a
// pair stays as it is and still counts as success.
TEST(DefaultTemplate, IsTheVariantThatSuitsTheProduct) {
    BookShop shop;
    const std::string portrait = shop.folder / "Themes/a_portrait.prj",
                      landscape = shop.folder / "Themes/a_landscape.prj";
    for (const std::string& file : {portrait, landscape}) shop.writeTemplate(file, {1, 1, 1, 1});
    shop.framework->GetPrjLib()->SetModuleXml(wide(shop.moduleFile()));
    const auto hooks = shop.tool<IModulePrjCreate>(IID_Kv4ModulePrjCreate);
    ASSERT_TRUE(hooks);
    for (const auto& [file, product, chosen] : {std::tuple(portrait, BookKind::Tall, portrait),
                                                {landscape, BookKind::Tall, portrait},
                                                {portrait, BookKind::Printed, landscape},
                                                {landscape, BookKind::Printed, landscape},
                                                {shop.templateFile(), BookKind::Tall, shop.templateFile()}}) {
        // The hook writes its choice into the node, so each case begins with a new one.
        TTplNodeInfo node;
        node.templateFile = wide(file);
        EXPECT_TRUE(hooks->GetDefaultTemplate(node, uint32_t(product)));
        EXPECT_EQ(node.templateFile, wide(chosen)) << file;
    }
    // A node that names no template is refused.
    TTplNodeInfo empty;
    EXPECT_FALSE(hooks->GetDefaultTemplate(empty, uint32_t(BookKind::Printed)));
}
