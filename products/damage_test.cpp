/*
 * Feeds cut and altered input to the readers of catalogues, page properties, product lists, styles
 * and version files, and checks that they still answer within bounds. forAllDamage writes each
 * damaged copy to the same path and calls the test's check on it; the property test does the same
 * with text in memory. A damaged copy can still be valid, so many checks allow both outcomes and
 * only limit what may follow from each. Cuts alone drive the test of the refused catalogue, where
 * the outcome is known.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>

#include "products/manager/updater.h"
#include "products/manager/versions.h"
#include "products/order/object.h"
#include "products/templates/templates.h"
#include "testing/mutate.h"
#include "testing/products.h"

// Catalogues come over bad connections and from other people's tools. Whatever they hold, reading them answers.

using namespace OrderProducts;

namespace {

using Bytes = std::vector<uint8_t>;

Bytes bytesOf(const std::string& text) { return {text.begin(), text.end()}; }

// Every beginning of the sample, then damaged copies, each as a file.
void forAllDamage(const std::string& sample, int count, const std::function<void(const std::string& path)>& check) {
    // Thousands of files that each wait for the disk would take minutes.
    TestFolder folder(std::filesystem::is_directory("/dev/shm") ? "/dev/shm" : std::filesystem::temp_directory_path());
    // One path serves all copies, so a check must be done with the file when it returns: the next
    // write replaces it.
    const std::string path = folder / "file.xml";
    const auto write = [&](const Bytes& bytes) {
        writeFile(path, std::string(bytes.begin(), bytes.end()));
        check(path);
    };
    // Starts with the empty file and stops one byte short of the sample: "abc" gives "", "a" and
    // "ab".
    for (size_t size = 0; size < sample.size(); ++size) write(bytesOf(sample.substr(0, size)));
    forEachMutation({bytesOf(sample)}, count, write);
}

// Has an entry for each section that the tests want damaged, from vendors to special products.
// Product 1 and the sku "A" are looked up by name below, so they have to stay.
constexpr char kFull[] =
    "<c><vendors><vendor id='3' City='x'><desc>d</desc></vendor></vendors><covers><cover id='a'/></covers><setting>"
    "<symbol>$</symbol><LogoPage><Option>1</Option><Detail><Logo>a.b</Logo></Detail></LogoPage><extendProduct>"
    "<extend id='1'><Res value='u'/></extend></extendProduct></setting><catalogs><catalog id='1' code='x'>"
    "<product id='1' pagemin='4' price='5' venderskuid='A'><spec><unit>mm</unit><width>80</width><spine>1:2</spine>"
    "<image top='1' width='4'/></spec><covercolors><covercolor ProductId='2' id='r'/></covercolors></product></catalog>"
    "</catalogs><StyleResources><StyleResource code='s' CatalogID='1'><PicList><image>a/b</image></PicList>"
    "</StyleResource></StyleResources><SpecialProducts><productid tagflag='1'>9</productid></SpecialProducts></c>";

}  // namespace

TEST(Damage, Catalogue) {
    TestFolder folder;
    writeFile(folder / "good.xml", kFull);
    int loaded = 0;
    forAllDamage(kFull, 2000, [&](const std::string& path) {
        TestCatalog first;
        const Result result = first.load(path);
        loaded += result == kOprOk;
        // An ASSERT inside the lambda leaves only the lambda. A failure thus ends the check of
        // this one file, and the remaining copies are still tried.
        ASSERT_LE(result, 1u);
        // The damage may have removed product 1 or changed its id; then there is nothing to
        // measure.
        if (const auto record = first.product(1)) {
            CKVAutoPtr<Rovenqua::COrderProduct> product;
            product.Attach(new Rovenqua::COrderProduct(record, 2));
            ProjectEngine::tagDSIZE size;
            ProjectEngine::tagDRECT rect{};
            product->GetWholeCoverSize(size, 40);
            product->GetImageRect(rect);
            ASSERT_FALSE(std::isnan(size.cx));
        }
        TestCatalog updated;
        // A fresh good catalogue for each copy, so that one damaged update cannot influence the
        // check of the next.
        ASSERT_EQ(updated.load(folder / "good.xml"), kOprOk);
        // Fetched before the update, so that the status of this very record can be read after it.
        const auto before = updated.product(1);
        if (updated.update(path) != kOprOk) {
            EProductStatus status;
            before->GetStatus(&status);
            ASSERT_NE(status, kProductGone) << "a file that is not complete takes nothing away";
        }
        updated.object->DownloadNewRes();
    });
    // Guards the test itself: if nearly all copies were refused, the checks on loaded products
    // would hardly run and still pass.
    EXPECT_GT(loaded, 20);
}

TEST(Damage, RefusedCatalogueAnswersNothing) {
    TestFramework framework;
    const std::string file(kFull);
    TestFolder folder;
    // Cuts at 0, 37, 74 and so on, always short of the end, so no file here is complete.
    for (size_t size = 0; size < file.size(); size += 37) {
        writeFile(folder / "c.xml", file.substr(0, size));
        ASSERT_EQ(framework.start(folder / "c.xml"), 1);
        // The steps add up over the starts, two for each: 2 are awaited at size 0, 4 at size 37, 6
        // at size 74.
        const auto steps = framework.steps(2 * (size / 37 + 1));
        // Step 6 ends the loading, and -1 with it says that the catalogue was refused.
        ASSERT_EQ(steps.back(), (TestFramework::Steps::value_type{6, -1})) << size;
        ASSERT_FALSE(framework.product(1));
        ASSERT_EQ(framework.manager->GetProductIDBySkuid(u"A"), 0u);
        ASSERT_EQ(framework.manager->GetProductListByType(nullptr, nullptr, nullptr, 0, 9), 0u);
    }
}

TEST(Damage, PropertyDocument) {
    const std::string spec =
        "<spec><unit>cm</unit><width>8e3</width><DPI>300</DPI><spine>0.1:2</spine><hole top='1' right='2'/></spec>";
    const auto check = [](const Bytes& bytes) {
        const Rovenqua::PropertyDocument document(toUtf16(std::string(bytes.begin(), bytes.end())).c_str());
        // NaN survives addition, so one look at the sum covers both the page width and the spine.
        // The page count is the largest an int32_t holds, to drive the spine's formula to its
        // limit.
        ASSERT_FALSE(std::isnan(document.page.cx + document.spine(INT32_MAX)));
    };
    for (size_t size = 0; size < spec.size(); ++size) check(bytesOf(spec.substr(0, size)));
    forEachMutation({bytesOf(spec)}, 5000, check);
}

TEST(Damage, ProductsAndStyles) {
    TestFramework framework;
    TestFolder folder;
    writeCatalogFiles(folder);
    framework.start(folder / "catalog.xml");
    framework.steps(1);
    // The style file is a parameter because the test damages two files in turn: first the product
    // file itself, then the style file that an intact product file points to.
    const auto sampleOf = [](const std::string& style) {
        return "<p><product name='x'><templates><template name='t' file='%contents%\\t.prj' venderskuid='A' style='" +
               style + "'><TGUID>g</TGUID></template></templates></product></p>";
    };
    forAllDamage(sampleOf("%contents%/s.xml"), 1000, [&](const std::string& path) {
        CSmartBookMgr books;
        const int32_t count = books.CreateItems(toUtf16(path).c_str());
        // The count is one past the last index, so with one item GetItem(1) has to be null.
        ASSERT_EQ(books.GetItem(count), nullptr);
        CProductMgr products;
        // Saving over the input does not disturb the loop, since forAllDamage writes the file anew
        // for the next copy.
        if (products.Load(toUtf16(path).c_str())) products.Save(toUtf16(path).c_str());
    });
    forAllDamage("<s><Project Name='n' File='./a' BGColor='1,2,3' BGFile='.\\b'/><Project File='.'/></s>", 1000,
                 [&](const std::string& path) {
                     writeFile(folder / "p.xml", sampleOf(path));
                     CSmartBookMgr books;
                     // The product file is whole here, so its template has to turn up however
                     // little of the style file can be read.
                     ASSERT_EQ(books.CreateItems(toUtf16(folder / "p.xml").c_str()), 1) << "a template without styles";
                 });
}

TEST(Damage, VersionFile) {
    forAllDamage(kVersionXml, 1000, [](const std::string& path) {
        CVersionMgr versions;
        const std::u16string file = toUtf16(path);
        const int32_t isLoaded = versions.LoadVersion(file.c_str());
        uint32_t id, resource, retailer, picture;
        int32_t count = 0;
        // Walks the records as an application would. The bound below also holds after a refused
        // load, when the walk has to find nothing.
        for (int32_t isOne = versions.GetProductFirstResVersion(id, resource, retailer, picture); isOne;
             isOne = versions.GetProductNextResVersion(id, resource, retailer, picture))
            ++count;
        ASSERT_LE(count, isLoaded ? 10 : 0);
        // Saving and updating are tried whether or not the load succeeded, with a null among the
        // arguments.
        versions.SaveProductVer();
        versions.SaveCatalogInfo(file.c_str());
        versions.UpdateProductVer(7, 1, 2, 3, nullptr, 4);
    });
}
