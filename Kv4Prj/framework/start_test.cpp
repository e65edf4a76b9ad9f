// Starting and stopping, what is kept in between, and books that cannot be made.

#include <gtest/gtest.h>

#include <chrono>

#include "testing/book.h"

namespace {

// The files are named before InitFramework, which begins to load the catalogue. Loading may still
// go on when this returns, and the tests below depend on that.
std::unique_ptr<CKv4FrameWork> startedOn(const std::string& catalog, const BookFiles& files) {
    auto framework = std::make_unique<CKv4FrameWork>();
    framework->SetCatalog(wide(catalog));
    framework->SetModuleFile(wide(files.moduleFile()));
    framework->SetMaterialFile(wide(files.materialFile()));
    framework->CreateThemeItemList(wide(files.productsFile()));
    framework->InitFramework();
    return framework;
}

double secondsOf(const std::function<void()>& work) {
    // A steady clock, since one that can be set while the work runs would give wrong durations.
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace

TEST(Framework, WaitsForItsCatalogue) {
    const BookFiles files({.cells = {1, 1}, .photos = 1});
    // Whether the catalogue is ready when the book is asked for depends on timing, so one good
    // round would prove little.
    for (int round = 0; round < 50; ++round) {
        const auto framework = startedOn(files.catalogFile(), files);
        framework->CreateBook(wide(files.templateFile()), files.photos);
        ASSERT_NE(framework->GetCurPrj(), nullptr) << round;
    }
}

// For one that is still loading it waits four seconds.
TEST(Framework, DoesNotWaitForACatalogueThatIsNotThere) {
    const BookFiles files({.cells = {1, 1}, .photos = 1});
    // A file that doesn't exist, a name of 300 characters and no name at all.
    for (const std::string& catalog : {files.folder / "missing.xml", std::string(300, 'a'), std::string()}) {
        const auto framework = startedOn(catalog, files);
        // Less than the four seconds of the full wait, which shows that it gave up early and
        // didn't just run out of time.
        EXPECT_LT(secondsOf([&] { framework->CreateBook(wide(files.templateFile()), files.photos); }), 4) << catalog;
        EXPECT_EQ(framework->GetCurPrj(), nullptr) << catalog;
    }
    // This one was never started, so there is no loading that it could wait for.
    CKv4FrameWork idle;
    EXPECT_LT(secondsOf([&] { idle.CreateBook(wide(files.templateFile()), files.photos); }), 4);
    EXPECT_EQ(idle.GetCurPrj(), nullptr);
}

TEST(Framework, TakesAnotherCatalogueWhenItIsStartedAgain) {
    const BookFiles files({.cells = {1, 1}, .photos = 1});
    const std::string empty = files.folder / "empty.xml";
    // Can be read but lists nothing, so loading ends without a product to make a book from.
    writeFile(empty, "<catalogue/>");
    const auto framework = startedOn(empty, files);
    framework->CreateBook(wide(files.templateFile()), files.photos);
    ASSERT_EQ(framework->GetCurPrj(), nullptr);
    framework->SetCatalog(wide(files.catalogFile()));
    // The new name counts only from this second start on; the book is then made by the same
    // framework that failed before.
    framework->InitFramework();
    framework->CreateBook(wide(files.templateFile()), files.photos);
    EXPECT_NE(framework->GetCurPrj(), nullptr);
}

TEST(Framework, MayGoWhileItsCatalogueLoads) {
    const BookFiles files({.photos = 0});
    // The framework is returned and dropped in the same statement, usually while the catalogue
    // still loads. Many rounds let it go at different moments.
    for (int round = 0; round < 200; ++round) startedOn(files.catalogFile(), files);
    // Whatever the last one registered for the whole process has to be gone with it.
    EXPECT_EQ(GetAppFrameWork(), nullptr);
    EXPECT_EQ(GetPrjLibImp(), nullptr);
    EXPECT_EQ(GetModInternal(), nullptr);
}

TEST(Framework, OutlivesTheOneBeforeIt) {
    BookShop shop({.cells = {1, 1}, .photos = 1});
    ASSERT_NE(shop.create(), nullptr);
    // Both exist for a moment, and the newer one is what the process-wide pointer gives.
    auto second = shop.newFramework();
    EXPECT_EQ(GetAppFrameWork(), second.get());
    shop.framework = std::move(second);  // the first goes here
    // The first may clear that pointer only if it is still its own, else its end would cut off its
    // successor.
    EXPECT_EQ(GetAppFrameWork(), shop.framework.get());
    ASSERT_NE(shop.create(), nullptr);
    EXPECT_NE(GetModInternal(), nullptr);
}

TEST(Framework, KeepsWhatTheApplicationSays) {
    CKv4FrameWork framework;
    CQuvStringW language, title, text;
    framework.GetUILanguageStr(language);
    EXPECT_EQ(language, u"en");
    framework.SetChineseVersion(true);
    framework.GetUILanguageStr(language);
    EXPECT_EQ(language, u"cs");

    // Long enough to show a title that is cut on its way in or out.
    const CQuvStringW longText = toUtf16(std::string(511, 'x')).c_str();
    framework.SetDodivTitle(longText);
    framework.SetDodivText(u"text");
    framework.GetTextDefStr(title, text);
    EXPECT_EQ(title, longText) << "kept whole";
    EXPECT_EQ(text, u"text");

    // Filled beforehand, to see that the list is emptied even when the answer is false.
    std::vector<CQuvStringW> files = {u"old"};
    EXPECT_FALSE(framework.GetCurCoverFiles(files));
    EXPECT_TRUE(files.empty());
    // There is no such template, but the cover files are kept although no book comes of it.
    framework.CreateBook(u"none", {u"a", u"b", u"c"});
    EXPECT_TRUE(framework.GetCurCoverFiles(files));
    EXPECT_EQ(files, (std::vector<CQuvStringW>{u"a", u"b", u"c"}));
    framework.ReloadBook(u"none", u"none");
    EXPECT_FALSE(framework.GetCurCoverFiles(files)) << "they belong to the book before";

    // Null as the reason still counts as a failure. Beginning the next upload clears it.
    framework.SetShareFail(nullptr);
    EXPECT_TRUE(framework.HasShareFailed());
    framework.startShareUpload();
    EXPECT_FALSE(framework.HasShareFailed());
    EXPECT_EQ(framework.KvRelease(), 0) << "it is not counted";
    EXPECT_EQ(fnKv4PrjInit(&framework, nullptr), 1);
}

TEST(Framework, SurvivesMissingAndDamagedFiles) {
    using Damage = void (*)(const BookFiles& files);
    // The flag says whether a book is still made. Without a usable template, module or products
    // file there is none; without the material project or a cover the book is made all the same.
    const struct {
        const char* why;
        Damage damage;
        bool book;
        BookKind kind = BookKind::Printed;
    } cases[] = {
        {"no template", [](const BookFiles& f) { std::filesystem::remove(f.templateFile()); }, false},
        {"a damaged template", [](const BookFiles& f) { writeFile(f.templateFile(), "no project"); }, false},
        {"no module file", [](const BookFiles& f) { std::filesystem::remove(f.moduleFile()); }, false},
        {"a damaged module file", [](const BookFiles& f) { writeFile(f.moduleFile(), "<m"); }, false},
        {"no products file", [](const BookFiles& f) { std::filesystem::remove(f.productsFile()); }, false},
        {"no material project", [](const BookFiles& f) { std::filesystem::remove(f.materialFile()); }, true},
        {"a damaged material project", [](const BookFiles& f) { writeFile(f.materialFile(), "no project"); }, true},
        {"no cover file", [](const BookFiles& f) { std::filesystem::remove(f.coverFile()); }, true},
        {"a damaged cover file", [](const BookFiles& f) { writeFile(f.coverFile(), "no project"); }, true},
        {"no hard cover", [](const BookFiles& f) { std::filesystem::remove(f.hardCoverFile()); }, true, BookKind::Hard},
        {"a damaged hard cover", [](const BookFiles& f) { writeFile(f.hardCoverFile(), "no project"); }, true,
         BookKind::Window},
        {"a product without a size", [](const BookFiles&) {}, true, BookKind::WithoutSize},
    };
    for (const auto& [why, damage, hasBook, kind] : cases) {
        SCOPED_TRACE(why);
        {
            // Declared before the framework and so destroyed after it, which keeps the files in
            // place as long as it may read them.
            const BookFiles files({.kind = kind, .cells = {1, 1}, .photos = 2});
            damage(files);
            const auto framework = startedOn(files.catalogFile(), files);
            framework->CreateBook(wide(files.templateFile()), files.photos);
            EXPECT_EQ(framework->GetCurPrj() != nullptr, hasBook);
        }
        // Made after the framework of the case is gone, to show that the damage leaves nothing
        // behind in the process.
        BookShop good({.cells = {1, 1}, .photos = 1});
        EXPECT_NE(good.create(), nullptr) << "afterwards";
    }
}

TEST(Framework, ReloadsNothingFromDamagedBooks) {
    BookShop shop({.cells = {1, 1}, .photos = 1});
    ASSERT_NE(shop.create(), nullptr);
    // A reload that works comes first, so that the failures below can be put down to the content.
    ASSERT_NE(shop.reload(), nullptr);
    const std::string good = readFile(shop.savedFile());
    // Nothing, something that is no project, and a real one that breaks off in the middle.
    for (const std::string& content : {std::string(), std::string("no project"), good.substr(0, good.size() / 2)}) {
        writeFile(shop.savedFile(), content);
        shop.framework->ReloadBook(wide(shop.templateFile()), wide(shop.savedFile()));
        // A failed reload leaves no book, not even the one that was open before.
        EXPECT_EQ(shop.book(), nullptr) << content.size();
    }
    writeFile(shop.savedFile(), good);
    // The saved file is whole again, but it was made from another template, and that alone has to
    // be enough to refuse it.
    shop.framework->ReloadBook(u"another template", wide(shop.savedFile()));
    EXPECT_EQ(shop.book(), nullptr);
    // With the right template the same file loads, so the failures before it have spoiled neither
    // the file nor the framework.
    shop.framework->ReloadBook(wide(shop.templateFile()), wide(shop.savedFile()));
    EXPECT_NE(shop.book(), nullptr);
}
