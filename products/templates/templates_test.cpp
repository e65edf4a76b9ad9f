/*
 * Runs the book manager and the product manager against real files in a test folder. A test writes
 * products.xml or takes the one the fixture left, loads it, then searches, saves or loads again
 * and compares the outcome. The fixture first loads the catalogue, since templates name their
 * product by stock-keeping id and get the numeric product id through the service. Searches fill
 * the fixture's shared item, so what one call leaves there is still visible to the next check.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <regex>

#include "products/templates/templates.h"
#include "testing/products.h"

namespace {

class TestHost : public IProductsHost {
public:
    // The service is borrowed and may be null, which stands for a host without a catalogue.
    explicit TestHost(const std::string& contents, Rovenqua::IProductMgr* service)
        : m_contents(toUtf16(contents).c_str()), m_service(service) {}
    CQuvStringW GetContentPath() override { return m_contents; }
    Rovenqua::IProductMgr* GetPrintService() override { return m_service; }

private:
    CQuvStringW m_contents;
    Rovenqua::IProductMgr* m_service;
};

// The catalogue is loaded; its one product has the stock-keeping id "A".
class Templates : public testing::Test {
protected:
    Templates() {
        writeCatalogFiles(folder);
        framework.start(folder / "catalog.xml");
        framework.steps(1);
    }
    std::u16string path(const std::string& name) const { return toUtf16(folder / name); }

    // The order of these members matters: host takes the folder's path and the manager while it is
    // initialised, before the constructor body calls start, and books keeps to the host declared
    // above it.
    TestFolder folder;
    TestFramework framework;
    TestHost host{folder.path(), framework.manager};
    CSmartBookMgr books{&host};
    tagSmartBookItem item;
};

}  // namespace

TEST_F(Templates, TheSharedFilesGiveOne) {
    EXPECT_EQ(books.CreateItems(path("products.xml").c_str()), 1);
    ASSERT_EQ(books.FindItemByTemplate(item, path("T.PRJ").c_str()), 1);
    EXPECT_EQ(item.dwProdID, 1u);
    EXPECT_EQ(item.tpl.strThumb, item.tpl.strFile);

    // Without a service no stock-keeping id can be matched, so the file that gave one item above
    // gives none.
    TestHost withoutService(folder.path(), nullptr);
    EXPECT_EQ(CSmartBookMgr(&withoutService).CreateItems(path("products.xml").c_str()), 0);
}

TEST_F(Templates, ReadsTemplatesAndTheirStyles) {
    std::filesystem::create_directory(folder / "t");
    // Of the five templates here three become items: "lost" has an id the catalogue lacks, and the
    // empty one has no id at all. The id "a" of the first still matches "A", so case does not
    // count.
    writeFile(folder / "products.xml",
              R"(<p><product name="Books"><templates>
                <template name="one" file="%contents%\t\one.prj" picdir="%contents%\p" tagName="Travel" templateID="7"
                  venderskuid="a" style="%contents%\t\s.xml"><TGUID>G</TGUID><music id="4"/></template>
                <template name="two" file="two.prj" venderskuid="A" style="%contents%/t/s.xml"/>
                <template name="lost" file="lost.prj" venderskuid="unknown" theme="Travel"/></templates></product>
                <product name="None"/><product><templates><template/></templates></product><product name="Cards"><templates>
                <template name="three" file="three.prj" venderskuid="A"/></templates></product></p>)");
    writeFile(folder / "t/s.xml", R"(<s><Project Name="x" File=".\blue" BGColor="255,128,0" BGFile="./bg.jpg"/>
                <Project File="./" BGColor="300,0,0"/><Project BGColor="1,2,3,4"/></s>)");
    EXPECT_EQ(books.CreateItems(path("products.xml").c_str()), 3);
    ASSERT_TRUE(books.GetItem(2));
    EXPECT_EQ(books.GetItem(2)->strProdName, u"Cards") << "a product without templates hides none";
    EXPECT_FALSE(books.GetItem(3));
    EXPECT_FALSE(books.GetItem(-1));

    // "lost" carries this theme as well, but it never became an item, so the hit can only be
    // "one".
    ASSERT_EQ(books.FindItemByTheme(item, u"TRAVEL"), 1);
    EXPECT_EQ(item.strProdName, u"Books");
    EXPECT_EQ(item.tpl.strFile, path("t/one.prj").c_str());
    // The picture directory keeps its backslash after %contents% is replaced, whereas the file
    // above comes out with forward slashes.
    EXPECT_EQ(item.tpl.strPicDir, (toUtf16(folder.path()) + u"\\p").c_str());
    EXPECT_EQ(item.tpl.dwTemplateID, 7u);
    EXPECT_EQ(item.tpl.dwMusicID, 4u);
    ASSERT_EQ(item.tpl.vecStyle.size(), 3u);
    // Red is the lowest byte: 255 + 128 * 256 = 33023, which is 0x80FF.
    EXPECT_EQ(item.tpl.vecStyle[0].dwBGColor, 0x80FFu);
    EXPECT_EQ(item.tpl.vecStyle[0].strBGFile, path("t/bg.jpg").c_str());
    EXPECT_EQ(item.tpl.vecStyle[1].strFile, path("t/").c_str());
    // Each part is cut to a byte, so 300 becomes 300 - 256 = 44.
    EXPECT_EQ(item.tpl.vecStyle[1].dwBGColor, 44u);
    // Four numbers are no colour, and the value stays 0.
    EXPECT_EQ(item.tpl.vecStyle[2].dwBGColor, 0u);
    ASSERT_EQ(books.FindItemByStyleFile(item, path("T/Blue").c_str()), 1);
    EXPECT_EQ(item.tpl.strName, u"two") << "the last one that has it";
    EXPECT_EQ(books.FindItemByGuid(item, u"g"), 1);
    EXPECT_EQ(books.FindItemByTemplate(item, u"lost.prj"), 0);
    EXPECT_EQ(item.tpl.strName, u"one") << "as it was";
}

TEST_F(Templates, AreWrittenBack) {
    // The names "t" and "T" differ only in case and both have product "A", so each saved path has
    // to return to its own element.
    const std::string file =
        R"(<?xml version="1.0"?><!-- kept --><p a="&lt;"><product name="P"><templates><template name="t" other="1" file="%contents%/t.prj" )"
        R"(venderskuid="A"/></templates></product><product name="Q"><templates><template name="T" file="%contents%/q.prj" venderskuid="A"/>)"
        R"(</templates></product></p>)";
    writeFile(folder / "products.xml", file);
    ASSERT_EQ(books.CreateItems(path("products.xml").c_str()), 2);
    EXPECT_EQ(books.Save(), 1);

    const std::string saved = readFile(folder / "products.xml");
    EXPECT_NE(saved.find(R"(ProductID="1")"), saved.npos);
    // These are the attributes a save may add or rewrite. They are cut from both texts with the
    // blank before them, so everything else, including the comment, the entity and the unknown
    // attribute, must match exactly.
    const std::regex ours(R"re( (ProductID|templateID|file|thumb|templatename)="[^"]*")re");
    EXPECT_EQ(std::regex_replace(saved, ours, ""), std::regex_replace(file, ours, ""));
    CSmartBookMgr again(&host);
    ASSERT_EQ(again.CreateItems(path("products.xml").c_str()), 2);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(again.GetItem(i)->tpl.strFile, books.GetItem(i)->tpl.strFile) << "each its own file";
        EXPECT_EQ(again.GetItem(i)->tpl.strThumb, books.GetItem(i)->tpl.strThumb);
        EXPECT_EQ(again.GetItem(i)->dwProdID, 1u);
    }
#ifdef ZEL_ORACLES
    EXPECT_EQ(std::system(("xmllint --noout " + (folder / "products.xml")).c_str()), 0);
#endif

    CProductMgr products(&host);
    ASSERT_EQ(products.Load(path("products.xml").c_str()), 1);
    EXPECT_EQ(products.Save(path("copy.xml").c_str()), 1) << "begins with a copy of the loaded file";
    // The loaded file has already been saved once, so saving it again must change nothing.
    EXPECT_EQ(readFile(folder / "copy.xml"), saved);
    // A failed load also drops the products of the load before it.
    EXPECT_EQ(products.Load(path("nowhere.xml").c_str()), 0);
    EXPECT_EQ(products.GetCount(), 0);
    EXPECT_EQ(products.Save(nullptr), 0);
}

TEST_F(Templates, TheSameFileIsReadOnce) {
    ASSERT_EQ(books.CreateItems(path("products.xml").c_str()), 1);
    std::filesystem::remove(folder / "products.xml");
    // With the file gone, this answer can only come from memory, and the path is compared without
    // regard to case. Clear forgets it, so the next call needs the file and finds none.
    EXPECT_EQ(books.CreateItems(path("PRODUCTS.xml").c_str()), 1);
    books.Clear();
    EXPECT_EQ(books.CreateItems(path("products.xml").c_str()), 0);
}
