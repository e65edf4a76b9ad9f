/*
 * Drives the manager through TestFramework with catalogue files written into a TestFolder, and
 * compares the steps its callback heard, as pairs of step and result. The first tests go through
 * IProductMgr: loading, replacing, refusing, looking up variants, and stopping while other threads
 * ask. The later ones use the common manager and CVersionMgr directly, where the version files on
 * disk carry the state from one object to the next. Steps arrive on another thread, so a test
 * waits for them before it looks at what they left behind.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "products/catalog/config.h"
#include "products/manager/common.h"
#include "testing/products.h"

using namespace OrderProducts;
using Steps = TestFramework::Steps;

namespace {

// Asks the manager from inside the callback, at step 6, which works only if the tables are in
// place before the callback is called.
class FrameworkThatAsks : public TestFramework {
public:
    ~FrameworkThatAsks() override {
        // The callback reaches into this class.
        Stop_ProductMgr(this);
    }
    // Both fields start with the opposite of what the test expects, so a callback that never asked
    // cannot pass.
    double width = 0;
    bool hasSecond = true;

protected:
    void onStep(uint32_t step) override {
        if (step != 6) return;
        // Zeroed, so that width stays 0 when product 1 is not found.
        ProjectEngine::tagDSIZE page{};
        if (const auto first = product(1)) first->GetPageSize(page);
        width = page.cx;
        hasSecond = product(2) != nullptr;
    }
};

// What each query must answer without a loaded catalogue: before the first start, and again after
// a start that failed.
void expectNothing(TestFramework& framework) {
    char16_t text[260];
    EXPECT_FALSE(framework.product(1));
    // No buffer means counting, and 9 lies above the states in these files, so a 0 here cannot
    // come from the capacity or the state limit.
    EXPECT_EQ(framework.manager->GetProductListByType(nullptr, nullptr, nullptr, 0, 9), 0u);
    EXPECT_EQ(framework.manager->GetSubProductList(1, nullptr, 0, 9), 0u);
    EXPECT_EQ(framework.manager->GetProductIDBySkuid(u"A"), 0u);
    EXPECT_EQ(framework.manager->GetPrintServiceResourcePath(text, 260), 0);
    EXPECT_EQ(framework.manager->GetResourceUrl(text, text, 260, 260), 0);
}

}  // namespace

TEST(ProductManager, LoadsTheCatalogueOnce) {
    TestFolder folder;
    writeCatalogFiles(folder);
    FrameworkThatAsks framework;
    expectNothing(framework);
    ASSERT_EQ(framework.start(folder / "catalog.xml"), 1);
    EXPECT_EQ(framework.steps(1), (Steps{{6, 0}}));
    EXPECT_EQ(framework.width, 8) << "the callback may ask already";
    EXPECT_FALSE(framework.hasSecond);
    const auto product = framework.product(1);
    EXPECT_EQ(product->GetMinPageNum(), 4);
    EXPECT_EQ(product->GetMaxPageNum(), 40);

    // A second run waits for the first one, so whatever that reports comes before.
    EXPECT_EQ(framework.manager->StartDownloadCatalog(), 1);
    // One step of the start and two of the download make three. Waiting for them lets the first
    // download finish before the next is asked for.
    framework.steps(3);
    EXPECT_EQ(framework.manager->StartDownloadCatalog(), 1);
    EXPECT_EQ(framework.steps(5), (Steps{{6, 0}, {3, 0}, {4, -1}, {3, 0}, {4, -1}}));
    // Step 4 with a failure does not touch the tables, so the product can still be asked for.
    EXPECT_TRUE(framework.product(1));

    ASSERT_EQ(framework.start(folder / "nowhere.xml"), 1) << "another catalogue takes the place of this one";
    // Five steps so far, then 3 and 6 from this start, make seven. The start had already taken the
    // old tables away, and a failed step 6 puts nothing in their place.
    EXPECT_EQ(framework.steps(7).back(), (Steps::value_type{6, -1}));
    expectNothing(framework);
    EXPECT_EQ(product->GetMaxPageNum(), 40) << "what was handed out lives on";
}

TEST(ProductManager, RefusesWhatItCannotLoad) {
    TestFolder folder;
    writeFile(folder / "cut.xml", std::string(kCatalogXml).substr(0, 120));
    // Both a file that is missing and one that breaks off lead to step 3 and then a failed step 6.
    // A framework for each name keeps their steps apart.
    for (const char* name : {"nowhere.xml", "cut.xml"}) {
        TestFramework framework;
        ASSERT_EQ(framework.start(folder / name), 1);
        EXPECT_EQ(framework.steps(2), (Steps{{3, 0}, {6, -1}})) << name;
        expectNothing(framework);
    }
    TestFramework framework;
    // Null is refused before a common manager is made, so there is no step to wait for.
    EXPECT_EQ(framework.manager->Start(nullptr, nullptr, nullptr, 0), 0);
}

TEST(ProductManager, ColourVariants) {
    TestFolder folder;
    // Product 10 has the variants 11 and 12. The codes of the two catalogues, and the types of 10
    // and 20, differ in case only. The last product has no id and is read as id 0: lists count it,
    // but nobody can ask for it.
    writeFile(
        folder / "c.xml",
        "<c><vendors><vendor id='3' ShippingCity='Brno'/></vendors>"
        "<covers><cover id='RED' color='#f00' material='silk'/></covers>"
        "<setting><symbol>$</symbol><resourceserver>server</resourceserver><customresource>http://x/</customresource>"
        "</setting><catalogs>"
        "<catalog id='1' code='Books'><product id='10' vid='3' price='10' type='perfect'><covercolors>"
        "<covercolor ProductId='11' id='red' price='' Status='1'/>"
        "<covercolor ProductId='12' id='../blue' price='12' Status='2'/></covercolors></product></catalog>"
        "<catalog id='2' code='books'><product id='20' type='PERFECT' Status='3' venderskuid='Sku'/>"
        "<product id='21' price='1e300'/><product name='without id'/></catalog></catalogs></c>");
    TestFramework framework;
    framework.start(folder / "c.xml");
    ASSERT_EQ(framework.steps(1), (Steps{{6, 0}}));
    const auto red = framework.product(11), blue = framework.product(12);
    ASSERT_TRUE(red && blue);
    // The second query is answered from the cache, with the same object.
    EXPECT_EQ(framework.product(11).get(), red.get());
    EXPECT_EQ(red->GetID(), 11u);
    EXPECT_EQ(red->GetParentID(), 10u);
    char16_t text[300];
    EXPECT_EQ(red->GetPrice(text), 10) << "its product's, for it has none";
    EXPECT_EQ(blue->GetPrice(text), 12);
    // The discount is an amount, not a percentage: 10 less 1.5 gives the 8.5 below.
    EXPECT_EQ(red->SetUserDiscount(u"1.5"), 0);
    EXPECT_EQ(red->GetPrice(text), 8.5);
    EXPECT_EQ(CQuvStringW(text), u"$8.50");
    EXPECT_EQ(blue->GetState(), 2u);
    // Written out, 1e300 has 301 digits before the point, while text has 300 units. The price
    // comes back as 0 with just the symbol in the text.
    const auto dear = framework.product(21);
    EXPECT_EQ(dear->SetUserDiscount(u"1"), 0);
    EXPECT_EQ(dear->GetPrice(text), 0) << "more digits than a buffer for prices holds";
    EXPECT_EQ(CQuvStringW(text), u"$");

    char16_t material[20];
    // The variant says red and the cover RED: covers are found whatever the case.
    EXPECT_EQ(red->GetColorMaterial(text, material, 300, 20), 1);
    EXPECT_EQ(CQuvStringW(material), u"silk");
    EXPECT_EQ(red->GetTexturePath(text, 300, 0, 0), 1);
    EXPECT_EQ(*text, 0) << "no resource folder is set";
    EXPECT_EQ(blue->GetTexturePath(text, 300, 0, 0), 0) << "a colour that would leave the folder";
    EXPECT_EQ(red->GetResourceUrl(nullptr, text, 0, 300), 1);
    EXPECT_EQ(CQuvStringW(text), u"http://x/11/");
    // The address has 12 characters and needs 13 units with its terminator. At 5 the call still
    // answers 1 and empties the text.
    EXPECT_EQ(red->GetResourceUrl(nullptr, text, 0, 5), 1);
    EXPECT_EQ(*text, 0) << "never half an address";
    // "server" needs 7 units with its terminator and is offered 6, so the old content must give
    // way to an empty text. The other address fits and is written all the same.
    char16_t server[9] = u"old";
    EXPECT_EQ(red->GetTextureUrl(server, text, 6, 300), 1);
    EXPECT_EQ(*server, 0);
    EXPECT_EQ(CQuvStringW(text), u"http://x/Quillory/bookcovertexture/red.jpg");
    // "/11" takes exactly 4 units with its terminator; one unit less is refused.
    EXPECT_EQ(red->GetResourcePath(text, 4), 1);
    EXPECT_EQ(CQuvStringW(text), u"/11") << "no resource folder is set";
    EXPECT_EQ(red->GetResourcePath(text, 3), 0);
    uint32_t units = 300;
    EXPECT_EQ(red->GetVendorCity(text, &units), 1);
    EXPECT_EQ(CQuvStringW(text), u"Brno");

    Rovenqua::IProductMgr& manager = *framework.manager;
    uint32_t ids[4] = {};
    // Without a catalogue code the type is ignored, even one that no product has. The four are 10,
    // 20, 21 and the one with id 0.
    EXPECT_EQ(manager.GetProductListByType(nullptr, u"any", nullptr, 0, 9), 4u);
    EXPECT_EQ(manager.GetProductListByType(u"BOOKS", u"perfect", ids, 4, 9), 2u) << "one row for both catalogues";
    EXPECT_EQ(ids[1], 20u);
    // A limit of 0 stands for the one given at the start, and the state of product 20 is above it.
    EXPECT_EQ(manager.GetProductListByType(u"BOOKS", u"perfect", ids, 4, 0), 1u) << "state 3 is not on sale";
    // Four products have this code; the list ends when the two places are filled.
    EXPECT_EQ(manager.GetProductListByType(u"books", nullptr, ids, 2, 9), 2u);
    // 12 is itself a variant, so the list is that of its product 10: 11 with state 1 and 12 with
    // state 2, both within the limit.
    EXPECT_EQ(manager.GetSubProductList(12, ids, 4, 2), 2u) << "siblings";
    EXPECT_EQ(manager.GetSubProductList(10, ids, 4, 0), 1u);
    EXPECT_EQ(manager.GetProductIDBySkuid(u"SKU"), 20u);
    // 10, 21 and the product without id all lack a stock-keeping id; the first one read keeps the
    // empty key.
    EXPECT_EQ(manager.GetProductIDBySkuid(u""), 10u) << "the first without one";
    EXPECT_TRUE(framework.product(20)) << "also in the second catalogue of one code";
    EXPECT_FALSE(framework.product(99));
    EXPECT_FALSE(framework.product(0)) << "what an unknown stock-keeping id gives";
}

// Counts the threads of this process by its entries under /proc, so it needs Linux.
static ptrdiff_t threads() {
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator());
}

// Frameworks come and go while the catalogue loads and others ask. Nobody is called back after his stop.
TEST(ProductManager, StopsAtAnyMoment) {
    TestFolder folder;
    writeFile(folder / "catalog.xml",
              "<c><vendors/><setting><customresource>http://x/</customresource><retailercode>R</retailercode></setting>"
              "<catalogs><catalog><product id='1' price='5'/></catalog></catalogs></c>");
    class Framework : public TestFramework {
    public:
        // The flag goes up only after the stop has returned. A callback that came later would find
        // it set and fail the test.
        ~Framework() override {
            Stop_ProductMgr(this);
            m_isGone = true;
        }

    protected:
        void onStep(uint32_t) override {
            EXPECT_FALSE(m_isGone);
            // Asking while holding a lock of one's own is allowed, as long as no stop is called
            // under it; the destructor takes none.
            const std::lock_guard guard(m_lock);
            product(1);
        }

    private:
        std::mutex m_lock;
        std::atomic<bool> m_isGone{false};
    };
    std::thread([] {}).join();  // a sanitizer's own helper comes with the first thread
    const ptrdiff_t before = threads();
    // Even rounds stop the one framework. Odd rounds let a second one take the manager over, and
    // in every other of these a download is asked for too, so that stops meet different moments of
    // the work.
    for (int round = 0; round < 200; ++round) {
        auto framework = std::make_unique<Framework>();
        framework->start(folder / "catalog.xml");
        std::atomic<bool> isOver{false};
        // These frameworks start nothing. They only ask, and keep references to the manager and
        // its products while others stop and replace the catalogue.
        const auto ask = [&] {
            TestFramework asking;
            while (!isOver) {
                char16_t text[300];
                uint32_t units = 300;
                const auto found = asking.product(1);
                if (found) found->GetPrice(text);
                if (found) found->GetVendorCity(text, &units);
            }
        };
        std::thread first(ask), second(ask);
        if (round % 2) {
            Framework other;
            other.start(folder / "catalog.xml");
            if (round % 4 == 1) other.manager->StartDownloadCatalog();
        }
        // Goes while both threads still ask, so the stop runs against queries. In odd rounds the
        // other framework has taken over, and this stop finds a different user pointer.
        framework.reset();
        isOver = true;
        first.join();
        second.join();
    }
    // The system lists a thread for a moment after it was joined, maybe one of an earlier test before the first round.
    for (int i = 0; i < 4000 && threads() > before; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    // The loop above gives up after 4000 waits of 5 ms, about 20 seconds. A worker that outlived
    // its manager would still be counted then.
    EXPECT_LE(threads(), before);
}

// --- The runtime below

TEST(CommonManager, StopsFromItsOwnCallback) {
    TestFolder folder;
    writeCatalogFiles(folder);
    void* made = nullptr;
    ASSERT_EQ(CreateOPRObject(g_IOPRCommonManager, &made), 0u);
    CKVAutoPtr<IOPRCommonManager> manager;
    // CreateOPRObject hands out a reference; Attach takes it over without adding another.
    manager.Attach(static_cast<IOPRCommonManager*>(made));
    std::atomic<int> steps{0};
    struct Context {
        IOPRCommonManager* manager;
        std::atomic<int>* steps;
    } context{manager, &steps};
    // Captures nothing, so that it can be passed as a plain function pointer; Context carries what
    // it needs. The count rises after Stop has returned, so a Stop that waited for its own
    // callback would keep the loop below spinning.
    const auto callback = [](int32_t, EOPRCommMgrStep, void* user) {
        auto* at = static_cast<Context*>(user);
        at->manager->Stop();
        ++*at->steps;
        return 0;
    };
    const ptrdiff_t before = threads();
    EXPECT_EQ(manager->CheckNewestCatalog(), kOprOk);
    EXPECT_EQ(manager->StartDownloadFunc(), kOprOk);
    EXPECT_LE(threads(), before) << "nobody listens yet";
    const std::u16string path = toUtf16(folder / "catalog.xml");
    // The fourth text is the language. Null is refused there, while the empty texts around it pass
    // in the next call.
    EXPECT_EQ(manager->Start(u"", u"", u"", nullptr, u"", callback, &context, path.c_str(), u"", u"", 0),
              kOprBadArgument);
    EXPECT_EQ(manager->Start(u"", u"", u"", u"en", u"", callback, &context, path.c_str(), u"", u"", 0), 0u);
    while (steps == 0) std::this_thread::yield();
    EXPECT_EQ(manager->StartDownloadFunc(), kOprOk) << "but no thread is made after a stop";
    // Stopping again, this time from outside the callback, is allowed, and no second step may have
    // been heard by then.
    manager->Stop();
    EXPECT_EQ(steps, 1);
    EXPECT_EQ(CreateOPRObject(IID_IOprUnknown, &made), kOprUnknownClass);
}

TEST(CommonManager, ChecksResourceVersions) {
    TestFolder folder;
    writeFile(folder / "catalog.xml",
              "<c><vendors/><setting><RetailerLogo>l.png</RetailerLogo></setting><catalogs><catalog><product "
              "id='7'/><product id='8'/></catalog></catalogs></c>");
    // Both names begin with the store code S and the language en, which Start is given below.
    writeFile(folder / "S_enresversion.xml", kVersionXml);
    writeFile(folder / "S_enresversionnew.xml",
              "<s version='2'><catalog serverversion='1' site='y'/><resource><product id='7' resversion='3'/>"
              "<product id='8' resversion='1'/></resource></s>");
    // Made as the class itself, not through CreateOPRObject, because the settings and resource
    // callbacks must be in place before the start.
    const auto manager = MakeOpr<COPRCommonManager>();
    manager->config().dataFolder = toUtf16(folder.path()).c_str();
    manager->config().resourceServer = u"server";
    struct Log {
        std::mutex lock;
        std::condition_variable changed;
        std::vector<uint32_t> steps;
        std::vector<std::pair<uint32_t, uint32_t>> products;
    } log;
    // Product 8 is reported as dropped, so it must be missing from the products logged below.
    manager->resourceCallbacks.isDropped = [](int32_t, uint32_t id, void*) -> int32_t { return id == 8; };
    // Takes no lock: the test reads this list only after the manager has stopped.
    manager->resourceCallbacks.product = [](Result result, uint32_t id, void* user) {
        static_cast<Log*>(user)->products.emplace_back(id, result);
    };
    const auto callback = [](int32_t, EOPRCommMgrStep step, void* user) {
        auto* to = static_cast<Log*>(user);
        const std::lock_guard guard(to->lock);
        to->steps.push_back(step);
        to->changed.notify_all();
        return 0;
    };
    const std::u16string path = toUtf16(folder / "catalog.xml");
    // Looks at the last step alone, so it suits only a step after which nothing follows by itself,
    // as 6 and 7 here.
    const auto wait = [&](uint32_t step) {
        std::unique_lock guard(log.lock);
        EXPECT_TRUE(log.changed.wait_for(guard, std::chrono::minutes(2),
                                         [&] { return !log.steps.empty() && log.steps.back() == step; }));
    };
    ASSERT_EQ(manager->Start(u"", u"", u"", u"en", u"", callback, &log, path.c_str(), u"S", u"", 0), 0u);
    wait(6);
    manager->CheckNewestCatalog();
    wait(7);
    manager->Stop();
    // 6 ends the start; all the others come from the one call of CheckNewestCatalog.
    EXPECT_EQ(log.steps, (std::vector<uint32_t>{6, 3, 4, 1, 2, 5, 7}));
    EXPECT_EQ(log.products, (std::vector<std::pair<uint32_t, uint32_t>>{{0xFFFFFFFF, 0xFFFFFFF4}, {7, 0xFFFFFFF4}}));

    CVersionMgr versions;
    // Read from disk by a fresh object after the stop, so this shows what was really saved.
    ASSERT_EQ(versions.LoadVersion(toUtf16(folder / "S_enresversion.xml").c_str()), 1);
    EXPECT_EQ(versions.GetSite(), u"y") << "taken over from the newer file";
    uint32_t id, resource, retailer, picture;
    EXPECT_EQ(versions.GetProductFirstResVersion(id, resource, retailer, picture), 1);
    // The newer file offers 3 for product 7, but the kept version may rise only when the resource
    // has arrived.
    EXPECT_EQ(std::pair(id, resource), std::pair(7u, 1u)) << "nothing was fetched";
    EXPECT_EQ(versions.GetProductNextResVersion(id, resource, retailer, picture), 1);
    EXPECT_EQ(std::pair(id, resource), std::pair(8u, 0u));
    EXPECT_EQ(versions.GetProductNextResVersion(id, resource, retailer, picture), 0);
    EXPECT_EQ(versions.IsProductUpdated(7, 2), 0);
    EXPECT_EQ(versions.IsProductUpdated(7, 3), 1);
}

TEST(CommonManager, PutsAskedProductsFirst) {
    const auto manager = MakeOpr<COPRCommonManager>();
    manager->setDownloadList({1, 9, 5});
    const uint32_t ids[] = {5, 9, 77};
    // Asked products move to the front in the order asked, the rest follow, and 77, which is not
    // in the list, is not added.
    manager->SetHighPriProd(ids, 3);
    EXPECT_EQ(manager->downloadList(), (std::vector<uint32_t>{5, 9, 1}));
}

TEST(VersionFile, IsMadeWhenThereIsNone) {
    TestFolder folder;
    writeFile(folder / "new.xml",
              "<s version='2' language='en'><catalog serverversion='5' site='x' latestdate='d'/>"
              "<region>eu</region><resource/></s>");
    const std::u16string path = toUtf16(folder / "kept.xml");
    CVersionMgr versions;
    // Answers 0 as there is no file yet, but the path is remembered: the saves below write to it.
    EXPECT_EQ(versions.LoadVersion(path.c_str()), 0);
    EXPECT_EQ(versions.SaveCatalogInfo(toUtf16(folder / "new.xml").c_str()), 1);
    // An unknown product is added and answered with 0; the second call finds it, answers 1 and
    // raises the retailer's version from 0 to 2.
    EXPECT_EQ(versions.UpdateProductVer(7, 9, 4, 0, nullptr, 0), 0) << "new";
    EXPECT_EQ(versions.UpdateProductVer(7, 9, 4, 2, nullptr, 0), 1);
    EXPECT_EQ(versions.SaveProductVer(), 1);

    // A second object, so that the values can only come from the file.
    CVersionMgr read;
    ASSERT_EQ(read.LoadVersion(path.c_str()), 1);
    EXPECT_EQ(read.GetCatalogVersion(), 5u);
    EXPECT_EQ(read.GetCatalogRegion(), u"eu");
    uint32_t resource, retailer;
    EXPECT_EQ(read.GetProductResVersionByProdID(7, resource, &retailer, nullptr), 1);
    EXPECT_EQ(std::pair(resource, retailer), std::pair(9u, 2u));
}
