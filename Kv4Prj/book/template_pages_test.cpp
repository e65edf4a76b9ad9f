// How a designer's flat pages get their holders.

#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// A flat page with a paper, a photo marked by the suffix --bg and a title. Unprepared, its objects
// are called bg, photo--bg and title.
constexpr char kDesignerPage[] = R"(
    @page(Page1, @paper() @picture(photo--bg, 300, 200, 800, 600, paper.jpg) @text(title, 900)))";

IPage* firstPage(IKv4Prj* project) { return PH::GetSubPage(project->GetPePrj(), 0); }

// Compares the prepared book with an untouched project of the same page: objects may change their
// names and parents, but not where they appear.
TEST(TemplatePages, GetABackgroundAndAForegroundThatLookAsBefore) {
    const PlainBook files;
    const auto raw = files.rawProject(kDesignerPage);
    const auto book = files.bookOf(kDesignerPage);
    // The paper is renamed to bgSpread, the photo loses its suffix and lies behind with the paper,
    // and the title goes to the foreground.
    ASSERT_EQ(outlineOf(firstPage(book)), "background(bgSpread photo) foreground(title)");

    const auto page = adopt(book->QueryKvPage(0));
    EXPECT_TRUE(KVPRJ::AdjustKvPageBgRect(page));
    EXPECT_TRUE(KVPRJ::AdjustKvPageFgRect(page));
    // Both functions return whether they changed something, so a second call on the same paper
    // must give 0.
    EXPECT_FALSE(KVPRJ::AdjustKvPageBgRect(page) || KVPRJ::AdjustKvPageFgRect(page)) << "nothing is left to do";
    for (const auto& [designed, prepared] :
         {std::pair("bg", "bgSpread"), std::pair("photo--bg", "photo"), std::pair("title", "title")}) {
        IObject* object = objectNamed(book, prepared);
        ASSERT_TRUE(object);
        // Objects that came with the template carry this mark after preparation.
        EXPECT_EQ(wrapPlainly(object)->GetPropInt(u"tplObj", 0), 1) << prepared;
        EXPECT_TRUE(isAbout(rectOf(object), rectOf(objectNamed(raw, designed)), 1)) << prepared;
    }
}

TEST(TemplatePages, LoseNothingWhateverTheyHold) {
    const PlainBook files;
    // The outline writes each holder with its content in brackets. In the first row the paper lies
    // above a cell: it still goes to the background holder, but stays bg instead of becoming
    // bgSpread.
    const struct {
        const char* why;
        std::string pages, outline;
    } cases[] = {
        {"a second background keeps its name", "@page(Page1, @cell(0, 0, 600, 400) @paper())",
         "background(bg) foreground(fr)"},
        {"the background alone", "@page(Page1, @paper())", "background(bgSpread) foreground()"},
        {"prepared already",
         "@page(Page1, @holder(background, 0) @holder(foreground, 1)) @inside(@paper()) "
         "@inside(@text(title, 0))",
         "background(bg) foreground(title)"},
        {"only a background holder", "@page(Page1, @holder(background, 0) @text(title, 0)) @inside(@paper())",
         "background(bg) title"},
        {"only a foreground holder",
         "@page(Page1, @picture(bgSpread, 0, 0, 2400, 2400, paper.jpg) @holder(foreground, 0)) @inside(@text(title, "
         "0))",
         "background(bgSpread) foreground(title)"},
        {"a background holder that shows nothing",
         "@page(Page1, @holder(background, 9) @holder(foreground, 0)) @inside(@text(title, 0))",
         "background() foreground(title)"},
    };
    // The rows with existing holders show that those are used as they are, and that a missing one
    // is not added.
    for (const auto& c : cases) EXPECT_EQ(outlineOf(firstPage(files.bookOf(c.pages))), c.outline) << c.why;
}

// Of all that lies on the page, through two changes of its shape.
std::vector<std::pair<std::string, tagDRECT>> placesOnTwoPapers(IKv4Prj& project) {
    // Both papers go into one list, and the second fit starts from the result of the first, so
    // errors of the first show in the second as well.
    std::vector<std::pair<std::string, tagDRECT>> places;
    for (const KV4_PAPER& paper : {paperOf(8, 8, 0.125), paperOf(12, 8, 0.125)}) {
        setPaper(project, paper);
        PH::Objects objects;
        PH::EnumPageObjsRecursive(firstPage(&project), objects);
        for (IObject* object : objects) places.emplace_back(object->GetIdentifier(), rectOf(object));
    }
    return places;
}

// Prepares and fits the same page twice, once free and once locked at each level. The free one
// serves as the measure, so locks must change neither the outline nor the places.
TEST(TemplatePages, AreNamedAndFittedAlsoWhereTheyAreLocked) {
    const PlainBook files;
    constexpr char kPage[] = R"(
        @page(Page1, @paper() @picture(cl--bg, 300, 200, 800, 600, paper.jpg) @cell(0, 0, 900, 600)))";
    const auto free = files.rawProject(kPage), locked = files.rawProject(kPage);
    IPage* page = firstPage(locked);
    PH::Objects objects;
    PH::EnumPageObjs(page, objects);
    ASSERT_EQ(objects.size(), 3);
    // Objects, page and project are locked one by one, since a lock on any of these levels could
    // stop the preparation.
    for (IObject* object : objects) object->Lock(true);
    page->Lock(true);
    locked->GetPePrj()->Lock(true);

    for (IKv4Prj* project : {free.get(), locked.get()}) KPIG::PreProcessTemplatePrj(project->GetPePrj());
    EXPECT_EQ(outlineOf(page), "background(bgSpread cl) foreground(fr)");
    const auto places = placesOnTwoPapers(*free), lockedPlaces = placesOnTwoPapers(*locked);
    // Two papers with five entries each. The fixed number also keeps the loop from passing on an
    // empty list.
    ASSERT_EQ(places.size(), 10);
    for (size_t index = 0; index < places.size(); ++index)
        EXPECT_TRUE(isAbout(lockedPlaces[index].second, places[index].second, 0.01)) << places[index].first;

    // These pointers were taken before the preparation, so the very same objects must have been
    // moved into the holders and still be locked.
    for (IObject* object : objects) EXPECT_TRUE(object->IsLockFlagOn()) << object->GetIdentifier();
    EXPECT_TRUE(page->IsLockFlagOn() && locked->GetPePrj()->IsLocked());
}

// Without the factory's material no holder can be made, and the page must then keep its objects,
// their names and their order.
TEST(TemplatePages, StayFlatWhereNoHolderCanBeMade) {
    const PlainBook files;
    const auto raw = files.rawProject(kDesignerPage);
    IPage* page = firstPage(raw);
    // Comes after the project and its page are built, so only the separation below has to do
    // without the factory.
    CKv4PrjFactory::UnInit();
    EXPECT_EQ(KPIG::SperateFgAndBg(page), 0);
    EXPECT_EQ(outlineOf(page), "bg photo--bg title") << "no material project";
}

}  // namespace
