/*
 * Checks the catalogue by writing small XML files into a temporary folder, loading or updating
 * from them, and comparing the records with what was written. The first test goes through the
 * manager, whose calls answer 1 for success. The other catalogue tests work on the records
 * themselves, where success is 0. Handles taken before an update stay in use after it, so the
 * order of load, look-up and update matters. The last tests need no catalogue and try the
 * configuration's file names, the stored profile strings, and single records and lists.
 */
#include <gtest/gtest.h>

#include <string>

#include "products/catalog/object.h"
#include "testing/products.h"

using namespace OrderProducts;

namespace {

// Comparing in UTF-8 lets the expectations be ordinary literals.
std::string text(const char16_t* wide) { return toUtf8(ViewOf(wide)); }

EProductStatus statusOf(IProduct& product) {
    EProductStatus status;
    product.GetStatus(&status);
    return status;
}

// Call it with a variant that the product has, because the pointer is used right after the check.
// The look-up hands out a reference, which is given back once the status is read.
EProductStatus statusOf(IProduct& product, uint32_t variant) {
    ISubProduct* found = nullptr;
    EXPECT_EQ(product.GetSubProductByID(variant, &found), kOprOk);
    EProductStatus status;
    found->GetStatus(&status);
    found->Release();
    return status;
}

// Puts in the three sections a load insists on, so a test writes just the part it is about. The
// last argument becomes further sections beside the catalogs.
std::string catalogue(const std::string& catalogs, const std::string& setting = "", const std::string& more = "") {
    return "<c><vendors/><setting>" + setting + "</setting><catalogs>" + catalogs + "</catalogs>" + more + "</c>";
}

}  // namespace

TEST(Catalogue, ReadsWhatTheShopWrites) {
    struct Written {
        std::string name, price, skuid;
        uint32_t pageMin, pageMax;
    };
    // Keyed by id, so the test does not depend on the order in which the manager lists the
    // products.
    std::map<uint32_t, Written> products;
    // The byte order mark, the declaration, the comment and the line breaks before the sections
    // must not disturb the reader.
    std::string file =
        "\xEF\xBB\xBF<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<!-- shop --><c><vendors/><setting/>\n"
        "<catalogs>\n<catalog id=\"1\" code=\"a\">";
    for (uint32_t i = 0; i < 300; ++i) {
        // Products 1000 to 1149 go into the first catalogue and 1150 to 1299 into the second, so
        // the listing has to cover both.
        if (i == 150) file += "</catalog>\n<catalog id=\"2\" code=\"b\">\n";
        // Holds the decoded form, while the file gets entities for the same characters. The name
        // also has a four-byte UTF-8 sequence, which takes two units in UTF-16 and must survive
        // the way there and back.
        const std::string id = std::to_string(1000 + i);
        products[1000 + i] = {"\xE7\x85\xA7\xE7\x89\x87\xE4\xB9\xA6 <" + id + "> & \"\xF0\x9F\x93\x96\"", id + ".50",
                              "sku&" + id, i, 4 * i};
        // Single and double quotes, and a line break between attributes, are mixed on purpose: the
        // reader has to take both.
        file += "\t<product id='" + id + "' name='\xE7\x85\xA7\xE7\x89\x87\xE4\xB9\xA6 &lt;" + id +
                "&gt; &amp; &quot;\xF0\x9F\x93\x96&quot;' price=\"" + id + ".50\"\r\n venderskuid=\"sku&amp;" + id +
                "\" pagemin=\"" + std::to_string(i) + "\" pagemax=\"" + std::to_string(4 * i) + "\"/>\n";
    }
    TestFolder folder;
    writeFile(folder / "c.xml", file + "</catalog></catalogs></c>");
    TestFramework framework;
    framework.start(folder / "c.xml");
    ASSERT_EQ(framework.steps(1), (TestFramework::Steps{{6, 0}}));
    // There is room for more than the 300 products written, so a surplus would show in the size.
    // The call's answer is the number of ids and cuts off the unused rest.
    std::vector<uint32_t> ids(1000);
    ids.resize(framework.manager->GetProductListByType(nullptr, nullptr, ids.data(), 1000, 9));
    ASSERT_EQ(ids.size(), products.size());
    // Taken before the loop asks for the other products, so that the last check can compare it
    // with a later answer for the same id.
    const auto first = framework.product(ids.front());
    for (const uint32_t id : ids) {
        const auto product = framework.product(id);
        const Written& written = products.at(id);
        char16_t name[100], skuid[100], price[300];
        uint32_t units = 100;
        EXPECT_EQ(product->GetName(name, &units), 1);
        EXPECT_EQ(text(name), written.name);
        // The capacity is set anew, since the call before may have changed it.
        units = 100;
        EXPECT_EQ(product->GetVenderSkuid(skuid, &units), 1);
        EXPECT_EQ(text(skuid), written.skuid);
        product->GetPrice(price);
        EXPECT_EQ(text(price), written.price);
        // A page number below 1 is reported as 1. Product 1000 was written with 0 and 0 and
        // answers 1 and 1; product 1003 answers 3 and 12.
        EXPECT_EQ(product->GetMinPageNum(), std::max(1, static_cast<int32_t>(written.pageMin)));
        EXPECT_EQ(product->GetMaxPageNum(), std::max(1, static_cast<int32_t>(written.pageMax)));
        EXPECT_EQ(framework.manager->GetProductIDBySkuid(skuid), id);
    }
    EXPECT_EQ(framework.product(ids.back()).get(), framework.product(ids.back()).get());
    EXPECT_NE(framework.product(ids.front()).get(), first.get()) << "the manager keeps only the latest";
}

TEST(Catalogue, UpdatesInPlace) {
    TestFolder folder;
    TestCatalog catalog;
    // Left open after variant 11, so that the old file can add variant 12 and the new one can
    // close the list at once. In the new file 12 is the id of a product instead.
    const std::string kept = "<product id='1'><covercolors><covercolor ProductId='11'/>";
    writeFile(folder / "old.xml", catalogue("<catalog id='1'>" + kept +
                                                "<covercolor ProductId='12'/></covercolors></product>"
                                                "<product id='2'/></catalog>",
                                            "<retailercode>R</retailercode>"));
    const std::string newer =
        catalogue("<catalog id='1'>" + kept + "</covercolors></product><product id='12' name='new'/></catalog>",
                  "<retailercode>N</retailercode>");
    writeFile(folder / "new.xml", newer);
    ASSERT_EQ(catalog.load(folder / "old.xml"), kOprOk);
    // Held from before the update, to show that it changes these very objects and that a product
    // dropped from the file can still be read.
    const auto first = catalog.product(1), second = catalog.product(2);
    EXPECT_EQ(statusOf(*first.get()), kProductLoaded);

    ASSERT_EQ(catalog.update(folder / "new.xml"), kOprOk);
    EXPECT_EQ(catalog.product(1).get(), first.get());
    // Run after the good update and again after each failing one, which must leave both the
    // statuses and the retailer code N as they were.
    const auto expectStatus = [&] {
        EXPECT_EQ(statusOf(*first.get()), kProductKept);
        EXPECT_EQ(statusOf(*first.get(), 11), kProductKept);
        EXPECT_EQ(statusOf(*second.get()), kProductGone);
        EXPECT_EQ(text(TextOf(*catalog.object.get(), &IProductCatalog::GetProdRetailerID)), "N");
    };
    expectStatus();
    // Looking up a product also finds it by a variant's id. An update that matched product 12 in
    // that way would have overwritten product 1.
    EXPECT_EQ(first->GetID(), 1u) << "a product whose id is that of its variant is another one";

    // The closing tags take 25 characters, so cutting 30 ends the text inside the name of product
    // 12. The second text lacks the setting, and the third is empty.
    for (const std::string& broken :
         {newer.substr(0, newer.size() - 30), std::string("<c><vendors/><catalogs/></c>"), std::string()}) {
        writeFile(folder / "broken.xml", broken);
        EXPECT_EQ(catalog.update(folder / "broken.xml"), kOprFailed);
        expectStatus();
    }
    EXPECT_EQ(catalog.update(folder / "nowhere.xml"), kOprFailed);
    expectStatus();
}

TEST(Catalogue, MarksVariantsThatAreGone) {
    TestFolder folder;
    TestCatalog catalog;
    const auto file = [](const char* variants, const char* more) {
        return catalogue("<catalog id='1'><product id='1' price='5'><covercolors>" + std::string(variants) +
                         "</covercolors></product>" + more + "</catalog>");
    };
    writeFile(folder / "old.xml",
              file("<covercolor ProductId='11'/><covercolor ProductId='12'/>", "<product id='2'/>"));
    writeFile(folder / "new.xml", file("<covercolor ProductId='11'/>", "<product id='3'/>"));
    ASSERT_EQ(catalog.load(folder / "old.xml"), kOprOk);
    // Fetched while product 2 is still in the file, so its status can be read afterwards without a
    // look-up.
    const auto gone = catalog.product(2);
    ASSERT_EQ(catalog.update(folder / "new.xml"), kOprOk);
    const auto product = catalog.product(1);
    EXPECT_EQ(statusOf(*product.get(), 11), kProductKept);
    EXPECT_EQ(statusOf(*product.get(), 12), kProductGone);
    EXPECT_EQ(statusOf(*gone.get()), kProductGone);
    EXPECT_EQ(statusOf(*catalog.product(3).get()), kProductAdded);

    // The appended file names neither product 3 nor variant 11. It brings a new variant for
    // product 1, which shows up in the handle already held.
    writeFile(folder / "more.xml", file("<covercolor ProductId='13'/>", "<product id='4' venderskuid='x'/>"));
    ASSERT_EQ(catalog.object->AppendCatalog(toUtf16(folder / "more.xml").c_str()), kOprOk);
    EXPECT_EQ(statusOf(*catalog.product(3).get()), kProductAdded) << "an append marks nothing as gone";
    EXPECT_EQ(statusOf(*product.get(), 13), kProductAdded);
    // The file gives x, but an append does not take this attribute over, unlike the load in the
    // first test. TextOf turns the missing text into an empty one.
    EXPECT_EQ(text(TextOf(*catalog.product(4).get(), &IProduct::GetVenderSkuid)), "");
}

TEST(Catalogue, NeedsItsSectionsAndVariantIds) {
    TestFolder folder;
    struct Case {
        const char* why;
        std::string file;
        uint32_t expected;
    };
    // The vendors, the setting and the catalogs must all be there, though empty ones will do, and
    // their order is free.
    const Case cases[] = {
        {"the smallest", kCatalogXml, kOprOk},
        {"no vendors", "<c><setting/><catalogs/></c>", kOprFailed},
        {"no setting", "<c><vendors/><catalogs/></c>", kOprFailed},
        {"no catalogs", "<c><vendors/><setting/></c>", kOprFailed},
        {"a variant without id",
         catalogue("<catalog><product id='1'><covercolors><covercolor/></covercolors></product></catalog>"),
         kOprFailed},
        {"any order", "<c><catalogs/><setting/><vendors/></c>", kOprOk},
    };
    for (const Case& c : cases) {
        TestCatalog catalog;
        writeFile(folder / "c.xml", c.file);
        EXPECT_EQ(catalog.load(folder / "c.xml"), c.expected) << c.why;
    }
    // The file left by the last case is one that loads, so the failure here comes from cutting the
    // owner and not from the text.
    TestCatalog orphan;
    orphan.owner->cut();
    EXPECT_EQ(orphan.load(folder / "c.xml"), kOprFailed) << "its manager is gone";
}

TEST(Catalogue, RecordsOfEveryKind) {
    TestFolder folder;
    TestCatalog catalog;
    writeFile(
        folder / "c.xml",
        "<c><vendors><vendor id='3' name='V' City='Brno'><desc>d</desc></vendor><vendor id='4' Port='80'/></vendors>"
        "<covers><cover id='Ab' color='red'/></covers><resources><resource id='r' desc='t'/></resources>"
        "<setting><x:currency>EUR</x:currency><symbol>EUR</symbol><foo>bar</foo><foo>baz</foo>"
        "<customresource>base/</customresource><RetailerLogo>img/r.png</RetailerLogo><retailercode>R9</retailercode>"
        "<LogoPage><Option>1</Option><Detail><Thumbnail Auto='TRUE'>t.jpg</Thumbnail><Logo>l.jpg</Logo>"
        "<Valign>bottom</Valign></Detail></LogoPage>"
        "<extendProduct><extend id='1' name='e'><Res value='u'/><Res value=''/></extend></extendProduct></setting>"
        "<catalogs><catalog><product id='77'><spec><a>1</a></spec><desc/></product></catalog></catalogs>"
        "<SpecialProducts><productid contentslist='l' tagflag='5'>9</productid></SpecialProducts></c>");
    ASSERT_EQ(catalog.load(folder / "c.xml"), kOprOk);
    CProductCatalog& object = *catalog.object.get();

    IVendor* vendor = nullptr;
    ASSERT_EQ(object.GetVendorByID(3, &vendor), kOprOk);
    // This vendor has no Port attribute, and 443 is what it answers then. The cast is needed
    // because IVendor has no such getter.
    EXPECT_EQ(static_cast<CVendor*>(vendor)->GetPort(), 443u);
    EXPECT_EQ(text(TextOf(*vendor, &IVendor::GetDescription)), "d");
    vendor->Release();
    EXPECT_EQ(object.GetVendorByID(5, &vendor), kOprFailed);
    // The failed look-up has to store null itself, as the variable still held the address of the
    // vendor released above.
    EXPECT_EQ(vendor, nullptr);
    EXPECT_EQ(object.GetVendorByID(3, nullptr), kOprBadArgument);
    ICover* cover = nullptr;
    // The file says Ab; ids match in any ASCII letter case.
    ASSERT_EQ(object.GetCoverByID(u"aB", &cover), kOprOk);
    void* same = nullptr;
    EXPECT_EQ(cover->QueryInterface(IVendor::kId, &same), kOprNoInterface);
    EXPECT_EQ(cover->QueryInterface(IID_IOprUnknown, &same), kOprOk);
    cover->Release();
    // The list, the look-up and the query each hold a reference. Two releases bring 3 down to 1.
    // The cast fits because QueryInterface stores an Interface pointer even when asked for
    // IOprUnknown.
    EXPECT_EQ(static_cast<ICover*>(same)->Release(), 1) << "the list holds the last one";
    ISpecProd* special = nullptr;
    ASSERT_EQ(object.GetSpecProdByID(9, &special), kOprOk);
    EXPECT_EQ(special->GetTagflag(), 5u);
    special->Release();

    IOPRSetting* setting = nullptr;
    object.GetSetting(&setting);
    ESupportedCurrency currency;
    char16_t symbol;
    // The text is optional: without a buffer and a capacity the code alone is answered.
    setting->GetCurrency(&currency, nullptr, nullptr);
    setting->GetSymbol(&symbol);
    EXPECT_EQ(currency, kCurrencyEUR);
    // Of the three letters in the file only the first is given, with no terminator behind it.
    EXPECT_EQ(symbol, u'E');
    EXPECT_EQ(text(TextOf(*setting, &IOPRSetting::GetLogoUrl)), "base/img/r.png");
    char16_t buffer[260], logo[260] = u"x";
    uint32_t units = 260, logoUnits = 260, option, flags;
    // The setting has foo twice and the later value wins. Unlike ids, property names must match in
    // letter case, so Foo finds nothing.
    EXPECT_EQ(setting->GetPropBuff(u"foo", buffer, &units), kOprOk);
    EXPECT_EQ(text(buffer), "baz");
    EXPECT_EQ(setting->GetPropBuff(u"Foo", buffer, &units), kOprFailed);
    setting->GetLogoOption(&option, &flags);
    // 1 for the thumbnail and 2 for the logo; the file has no co-operation logo, so the 4 is
    // missing.
    EXPECT_EQ(flags, 3u);
    uint32_t alignment;
    // Both buffers held other text before. The thumbnail marked Auto comes back empty, the logo
    // gets the address of the custom resources in front, and the third picture may be left out
    // with nulls.
    EXPECT_EQ(setting->GetLogoDetail(buffer, &units, logo, &logoUnits, nullptr, nullptr, &alignment), kOprOk);
    EXPECT_EQ(text(buffer) + text(logo), "base/l.jpg");
    EXPECT_EQ(alignment, 2u);
    setting->Release();

    // Names on this device.
    catalog.config->resourceFolder = u"/res";
    EXPECT_EQ(text(TextOf(object, &CProductCatalog::GetLogFile)), "/res/-1/S1_en_logo.png");
    // Every call changes the capacity to what its text needed, so it starts from the full 260 each
    // time.
    const auto folderOf = [&](uint32_t id) {
        units = 260;
        object.GetProductResPathByID(id, buffer, &units);
        return text(buffer);
    };
    EXPECT_EQ(folderOf(77), "/res/77");
    catalog.product(77)->SetResRetailerSpecial(1);
    EXPECT_EQ(folderOf(77), "/res/77/R9");
    // The path is built from the id alone; no product 78 exists.
    EXPECT_EQ(folderOf(78), "/res/78");
    writeFile(folder / "c.xml",
              catalogue("", "<RetailerLogo>a.b/../c</RetailerLogo><retailercode>../R</retailercode>"));
    ASSERT_EQ(catalog.update(folder / "c.xml"), kOprOk);
    EXPECT_EQ(folderOf(77), "/res/77") << "a code that would leave the folder";
    EXPECT_EQ(object.GetLogFile(buffer, &units), kOprFailed);
}

TEST(Catalogue, HandsOutStylePictures) {
    TestFolder folder;
    TestCatalog catalog;
    catalog.config->resourceFolder = u"/r";
    // Only the last part of an image path is used. x/a/s.jpg becomes s.jpg, while the two that end
    // in .. give no file name, and the folder itself is asked for.
    const auto style = [](const char* code, const char* version) {
        return "<StyleResource code='" + std::string(code) + "' CatalogID='12' version='" + version +
               "'><PicListSmall><image>x/a/s.jpg</image><image>..\\</image></PicListSmall>"
               "<PicList><image>x/..</image></PicList></StyleResource>";
    };
    const auto write = [&](const std::string& styles) {
        writeFile(folder / "c.xml", catalogue("", "", "<StyleResources>" + styles + "</StyleResources>"));
    };
    // a and A count as one style, asked for once as a. The code ../c would lead out of the folder
    // and does not turn up in the requests at all.
    write(style("a", "3") + style("A", "2") + style("b", "1") + style("../c", "1"));
    ASSERT_EQ(catalog.load(folder / "c.xml"), kOprOk);
    std::string asked;
    // The callback is a plain function pointer, so the lambda captures nothing and reaches the
    // string through the user pointer. An entry reads kind, index, path: 01/r/12b is the second
    // small picture of style b.
    catalog.object->SetDemoCallBack(
        [](int32_t, uint32_t, int32_t index, const char16_t* path, int32_t kind, void* context) {
            *static_cast<std::string*>(context) += std::to_string(kind) + std::to_string(index) + text(path) + ' ';
            return 0;
        },
        &asked);
    catalog.object->GetLargeFileList(u"b", 12, nullptr, nullptr);
    catalog.object->DownloadNewRes();
    EXPECT_EQ(asked, "00/r/12b/s.jpg 01/r/12b 00/r/12a/s.jpg 01/r/12a 10/r/12b 10/r/12a ");
    asked.clear();
    catalog.object->DownloadNewRes();
    EXPECT_EQ(asked, "") << "once only";
    // Style a keeps version 3 and was already asked for, while b goes from 1 to 2, so b's three
    // pictures are requested again.
    write(style("a", "3") + style("b", "2"));
    ASSERT_EQ(catalog.update(folder / "c.xml"), kOprOk);
    catalog.object->DownloadNewRes();
    EXPECT_EQ(asked, "00/r/12b/s.jpg 01/r/12b 10/r/12b ") << "only the newer one";
}

TEST(CatalogueConfig, NamesItsFiles) {
    const auto config = MakeOpr<CGlobalConfig>();
    // A null text is refused with 0; empty ones are accepted. Success is 1 here.
    EXPECT_EQ(config->Init(u"", u"", nullptr, u"", u"cs", u"S"), 0);
    ASSERT_EQ(config->Init(u"", u"", u"", u"", u"cs", u"S"), 1);
    CQuvStringW path(u"kept");
    // Without a data folder there is no file name, and the caller's path stays untouched.
    EXPECT_EQ(config->GetHostFile(path), 0);
    EXPECT_EQ(path, u"kept");
    config->dataFolder = u"/d";
    config->GetHostFile(path);
    EXPECT_EQ(path, u"/d/S_csweburl.set");
    config->GetCurCatalogFile(path);
    EXPECT_EQ(path, u"/d/cscatalog.xml");
    config->regionFolder = u"r";
    config->GetNewResVerFile(path);
    EXPECT_EQ(path, u"/d/S_r_csresversionnew.xml");
    config->SetCatalogUrl(u"u");
    config->SetRegionDir(u"/x");
    // The two parts are joined as they are, with no separator put between them.
    EXPECT_EQ(text(config->GetReqUrl(2)), "/xu");
    EXPECT_EQ(config->GetReqSite(6), nullptr);
}

TEST(CatalogueConfig, KeepsProfileStrings) {
    TestFolder folder;
    const std::u16string file = toUtf16(folder / "p.xml");
    char16_t value[10] = {};
    // The file does not exist yet. The given standard is copied out, and that counts as success.
    EXPECT_EQ(LoadProfileString(u"s", u"k", u"standard", value, 10, file.c_str()), kOprOk);
    EXPECT_EQ(text(value), "standard");
    EXPECT_EQ(WriteProfileString(u"s", u"k", u"a<b", file.c_str()), kOprOk);
    EXPECT_EQ(WriteProfileString(u"s", u"k2", u"c", file.c_str()), kOprOk);
    // Replaces the first value of k although k2 was written in between. The < must come back
    // unchanged.
    EXPECT_EQ(WriteProfileString(u"s", u"k", u"d<e", file.c_str()), kOprOk);
    EXPECT_EQ(LoadProfileString(u"s", u"k", nullptr, value, 10, file.c_str()), kOprOk);
    EXPECT_EQ(text(value), "d<e");
    // The text d<e takes three units and its terminator a fourth.
    EXPECT_EQ(LoadProfileString(u"s", u"k", nullptr, value, 3, file.c_str()), kOprFailed) << "no room";
    // The path lies below a regular file, so it cannot be created.
    EXPECT_EQ(WriteProfileString(u"s", u"k", u"", (file + u"/x").c_str()), kOprFailed) << "not written";

    // Both kinds of slash separate folders, and missing parents are made too.
    EXPECT_EQ(CreateDir(toUtf16(folder / "a\\b/c").c_str()), 1);
    // Creates what stands before the last separator; the last part is taken for a file name and
    // left alone.
    EXPECT_EQ(MyMultipleDirCreate(toUtf16(folder / "a/d/file").c_str()), 1);
    EXPECT_TRUE(std::filesystem::is_directory(folder / "a/b/c"));
    EXPECT_TRUE(std::filesystem::is_directory(folder / "a/d"));
    EXPECT_FALSE(std::filesystem::exists(folder / "a/d/file"));
}

TEST(CatalogueRecords, Texts) {
    const auto product = MakeOpr<CProduct>();
    // With its terminator this name fills 260 units, the most that is accepted.
    product->SetName(std::u16string(259, u'a').c_str());
    product->SetName(std::u16string(260, u'b').c_str());
    EXPECT_EQ(text(TextOf(*product.get(), &IProduct::GetName)), std::string(259, 'a')) << "too long: the old one stays";
    product->SetName(u"abc");
    char16_t name[4] = u"x";
    // The usual two steps: with room for 3 the call fails, leaves the buffer alone and reports 4,
    // and with that capacity it succeeds.
    uint32_t units = 3;
    EXPECT_EQ(product->GetName(name, &units), kOprFailed);
    EXPECT_EQ(units, 4u);
    EXPECT_EQ(text(name), "x");
    EXPECT_EQ(product->GetName(name, &units), kOprOk);
    EXPECT_EQ(text(name), "abc");
    // An unchanged capacity lets the caller tell a missing text from a buffer that is too small.
    units = 77;
    EXPECT_EQ(product->GetSpecialProperties(name, &units), kOprFailed);
    EXPECT_EQ(units, 77u) << "there is none";
    product->SetPrice(u"19.9");
    EXPECT_EQ(product->SetUserDiscount(u"5"), kOprOk);
    // The refused null leaves the discount of 5 in force: 19.9 less 5 is given with two decimals
    // as 14.90.
    EXPECT_EQ(product->SetUserDiscount(nullptr), kOprFailed);
    EXPECT_EQ(text(TextOf(*product.get(), &IProduct::GetPrice)), "14.90");
    ISubProduct* variant = nullptr;
    EXPECT_EQ(product->GetDemoFileList(u"", 1, nullptr, nullptr, 0), kOprFailed) << "no manager";
    EXPECT_EQ(product->GetSubProductByID(1, &variant), kOprFailed);
}

TEST(CatalogueRecords, ListsHoldTheirItems) {
    const auto list = MakeOpr<COurList>(), other = MakeOpr<COurList>();
    const auto item = MakeOpr<CResource>();
    EXPECT_EQ(list->PushBack(item), 1);
    // The cast picks the overload that appends the items of a list, so the resource itself gets
    // into the second list.
    EXPECT_EQ(other->PushBack(static_cast<IOurList*>(list.get())), 1);
    EXPECT_EQ(other->PushBack(static_cast<IOprUnknown*>(nullptr)), 0);
    // Adding and releasing a reference is a way to read the count: the local pointer and the two
    // lists make 3.
    item->AddRef();
    EXPECT_EQ(item->Release(), 3);
    // One past the end is refused. The unsigned literal selects removal by index, not by object.
    EXPECT_EQ(list->RemoveItem(1u), 0);
    EXPECT_EQ(list->RemoveItem(0u), 1);
    EXPECT_EQ(other->RemoveItem(list), 1) << "not in the list";
    EXPECT_EQ(other->GetItemCount(), 1u);
    // Clearing gives back the second list's reference, which leaves the local pointer's alone.
    other->Clear();
    item->AddRef();
    EXPECT_EQ(item->Release(), 1);
}
