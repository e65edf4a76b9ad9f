// What needs no context: which page is drawn next, which one it is in the document, its pixels, and where its texture
// goes.

#include <gtest/gtest.h>

#include "jni/provider/face_scheduler.h"
#include "jni/provider/page_geometry.h"
#include "jni/provider/page_renderer.h"
#include "jni/provider/task_queue.h"
#include "jni/provider/texture_store.h"
#include "testing/book.h"

using Pages = std::vector<int32_t>;

// Compares the whole order in which pages are handed out, not just the first of them.
TEST(TaskQueue, DrawsTheCoversThenWhatIsVisibleThenWhatIsNear) {
    struct Case {
        const char* why;
        TaskQueue queue;
        Pages expected;
    };
    // In the middle of 24 pages, the covers 0, 1, 22 and 23 come first, then what is visible from
    // 9 on, then neighbours by turns before and behind: 8, 12, 7, 13 and so on. With the third
    // value true the back of the book is left out: {1, 3} gives just 0 to 4.
    const Case cases[] = {
        {"the first pages of a closed book", {24, false, true, {0, 1}}, {0, 1, 2}},
        {"the first pages of an open one", {24, false, true, {1, 3}}, {0, 1, 2, 3, 4}},
        {"in the middle", {24, false, false, {9, 11}}, {0, 1, 22, 23, 9, 10, 11, 8, 12, 7, 13, 6, 14, 5}},
        {"nothing but covers", {4, false, false, {1, 3}}, {0, 1, 2, 3}},
        {"the last page", {24, false, false, {24, 24}}, {0, 1, 22, 23, 21, 20, 19}},
        {"whole spreads", {24, true, false, {10, 12}}, {0, 1, 22, 23, 10, 11, 12, 9, 13, 8, 14, 7, 15, 6}},
        {"a calendar", {13, false, false, {11, 13}, false}, {11, 12, 10, 9, 8, 7}},
        {"nothing is visible yet", {24, false, true, {}}, {}},
    };
    for (const auto& [why, queue, expected] : cases) {
        Pages drawn;
        // The comma makes the callback answer false after noting the page, so that the visit goes
        // on instead of ending at the first one.
        queue.visitPages([&](int32_t page) { return drawn.push_back(page), false; });
        EXPECT_EQ(drawn, expected) << why;
    }
    // Thumbnails have no covers that go first. From 3 the order spreads outwards until all 8 pages
    // have come, but while preparing it ends after 3 and 4.
    for (const auto& [preparing, expected] : {std::pair(false, Pages{3, 4, 5, 2, 6, 1, 7, 0}), {true, {3, 4}}}) {
        Pages thumbnails;
        TaskQueue{8, false, preparing, {3, 5}}.visitThumbnails(
            [&](int32_t page) { return thumbnails.push_back(page), false; });
        EXPECT_EQ(thumbnails, expected);
    }
}

TEST(PageMap, FindsThePagesOfEachKindOfBook) {
    struct Case {
        const char* why;
        PageMap map;
        Pages documentPages;  // of each view page
    };
    // Five document pages with a cover make six view pages. The printed cover comes back at place
    // 5 as document page 0; the hard one leaves place 4 empty and shows document page 4 at place
    // 5.
    const Case cases[] = {
        {"a printed cover is one sheet", {PageMap::Kind::PrintedCover, 5}, {0, 1, 2, 3, 4, 0}},
        {"a hard cover has no page at the last place but one", {PageMap::Kind::BackCover, 5}, {0, 1, 2, 3, -1, 4}},
        {"spreads", {PageMap::Kind::Spreads, 3}, {0, 0, 1, 1, 2, 2}},
        {"a calendar", {PageMap::Kind::NoCover, 3}, {0, 1, 2}},
    };
    for (const auto& [why, map, documentPages] : cases) {
        ASSERT_EQ(map.viewPageCount(), std::ssize(documentPages)) << why;
        for (int32_t page = 0; page < map.viewPageCount(); ++page) {
            const int32_t index = map.documentPageOf(page);
            EXPECT_EQ(index, documentPages[page]) << why << ", " << page;
            const PageMap::ViewPages back = map.viewPagesOf(index);
            // The way back must name the page on one of its sides. An empty place has the index
            // kNoPage, for which both sides are kNoPage, so neither can match.
            EXPECT_EQ(back.left == page || back.right == page, index != kNoPage) << why << ", " << page;
        }
        // The places just outside of the view at both ends.
        for (const int32_t page : {-1, map.viewPageCount()}) EXPECT_EQ(map.documentPageOf(page), kNoPage) << why;
    }
}

// Somebody may wait for the book each time.
TEST(PageRenderer, ComesToItsEndHoweverOftenItIsStopped) {
    BookShop shop({.photos = 7, .cellsFillPage = true});
    ASSERT_NE(shop.create(), nullptr);
    const OpenPage page = openPage(*shop.book(), PageMap::of(*shop.book()), 2, {300, 360});
    ASSERT_TRUE(page);
    DrawnPages drawn;
    // The last argument asks to stop at every chance, and the third tells that an earlier call was
    // stopped. A picture only comes if each call gets something done that the next one keeps. The
    // bound turns a drawing that never gets on into a failure instead of a hang.
    for (int stopped = 0; !drawn.right && stopped < 10000; ++stopped)
        drawn = drawPage(page, true, stopped > 0, [] { return true; });
    EXPECT_TRUE(drawn.right);
}

// Covers of some products are shown higher than they are printed.
TEST(PageRenderer, RepeatsTheLastLineBelowTheSheet) {
    BookShop shop({.photos = 7, .cellsFillPage = true});
    ASSERT_NE(shop.create(), nullptr);
    const OpenPage cover = openPage(*shop.book(), PageMap::of(*shop.book()), 0, {300, 360});
    ASSERT_TRUE(cover);
    const int last = cover.geometry.display.cy - cover.geometry.shown.top - 1;
    // Leaves at least 40 of the 360 lines below the sheet, so that the loop has something to
    // compare.
    ASSERT_LT(last, 320);
    const DrawnPages drawn = drawPage(cover, false, false, [] { return false; });
    for (const PagePixels* side : {&drawn.left, &drawn.right}) {
        ASSERT_EQ(side->width(), 300);
        ASSERT_EQ(side->height(), 360);
        for (int y = last + 1; y < 360; ++y)
            EXPECT_TRUE(std::equal(side->row(y), side->row(y) + side->pitch(), side->row(last))) << y;
    }
    // The right half is the front. The pixel at x 200, y 100, three bytes each, must still show
    // photo 0.
    const uint8_t* const front = drawn.right.row(100) + 3 * 200;
    for (int c = 0; c < 3; ++c) EXPECT_NEAR(front[c], BookFiles::colorOf(0)[c], 4);
}

TEST(TextureStore, MovesTexturesWithTheirPages) {
    DiscardedTextures discarded;
    TextureStore store(discarded);
    store.setCount(6);
    // Page 0 gets the name 10, page 5 gets 15, so that each name tells where its texture came
    // from.
    for (int32_t page = 0; page < 6; ++page) store.find(page)->name = static_cast<GLuint>(10 + page);
    const auto names = [&] {
        std::vector<GLuint> all;
        for (int32_t page = 0; page < store.count(); ++page) all.push_back(store.nameOf(page));
        return all;
    };
    using Names = std::vector<GLuint>;
    store.move(4, 1, 1);
    EXPECT_EQ(names(), (Names{10, 14, 11, 12, 13, 15}));
    store.move(1, 4, 1);
    EXPECT_EQ(names(), (Names{10, 11, 12, 13, 14, 15}));
    // The target is the place after the block was taken out: 10 and 11 leave four others behind
    // and follow them at 4.
    store.move(0, 4, 2);
    EXPECT_EQ(names(), (Names{12, 13, 14, 15, 10, 11}));
    store.move(4, 0, 2);
    // A new page has the name 0 until it gets a texture.
    store.insert(2, 1);
    EXPECT_EQ(names(), (Names{10, 11, 0, 12, 13, 14, 15}));
    // Takes out 11 and the new page's 0.
    store.remove(1, 2);
    EXPECT_EQ(names(), (Names{10, 12, 13, 14, 15}));
}

TEST(TextureStore, DropsPicturesThatAreOutOfDateWhenTheyArrive) {
    DiscardedTextures discarded;
    TextureStore store(discarded);
    store.setCount(1);
    const PageTexture& page = *store.find(0);
    // Plays one drawing: meanwhile runs between begin and put, where another thread could change
    // the page. The answer is whether the store accepted the result.
    const auto draw = [&](int32_t width, auto&& meanwhile) {
        store.begin(0);
        EXPECT_FALSE(page.isDue());
        meanwhile();
        return store.put(0, PagePixels(width, 1));
    };
    // The page changed after begin, so the picture is refused and the page is due again.
    EXPECT_FALSE(draw(1, [&] { store.invalidate(0); }));
    EXPECT_TRUE(page.isDue());
    EXPECT_TRUE(draw(2, [] {}));
    EXPECT_FALSE(page.isDue());

    EXPECT_FALSE(draw(3, [&] { store.invalidate(0); }));
    EXPECT_TRUE(page.isDue());
    EXPECT_EQ(page.pixels.width(), 2) << "the old picture stays until the new one is there";
    // An empty result is accepted, as it is up to date, but it doesn't replace the picture of
    // width 2.
    EXPECT_TRUE(draw(0, [] {}));
    EXPECT_FALSE(page.isDue()) << "a page that can't be drawn is not tried again and again";
    EXPECT_EQ(page.pixels.width(), 2);
    store.retryFailed();
    EXPECT_TRUE(page.isDue());
}

// Both photos carry 1000. The looks come 1'000, 59'000, 61'000 and 999'000 after that: one photo
// drops out between the second and the third, the other is still awaited at the last.
TEST(TextureStore, AwaitsAPhotoUntilItHasRested) {
    DiscardedTextures discarded;
    TextureStore store(discarded);
    store.setCount(1);
    store.begin(0);
    // A stamp that lies ahead of any clock, so this photo never grows old.
    const FileStamp ahead = {.seconds = INT64_MAX};
    store.put(0, PagePixels(1, 1), {{u"away", {}, true, 1000}, {u"young", ahead, true, 1000}});
    const auto awaited = [&](uint32_t now) {
        std::map<int32_t, DrawnPhotos> late;
        store.findLatePhotos(now, late);
        // Without late photos the index makes an empty entry, which counts as 0.
        return late[0].size();
    };
    EXPECT_EQ(awaited(2000), 2u);
    EXPECT_EQ(awaited(60'000), 2u) << "a last look";
    EXPECT_EQ(awaited(62'000), 1u);
    EXPECT_EQ(awaited(1'000'000), 1u);
}

// Lowering puts the first two behind even a nearby photo. Adding "both times" again lifts its
// priority but keeps its old place, so it comes before "in sight", which was added earlier the
// second time round. "seen before" stays lowered and comes last.
TEST(FaceTasks, TakeTheOldestPhotoInSight) {
    FaceTasks tasks;
    tasks.add(u"seen before", kFacesInSight);
    tasks.add(u"both times", kFacesInSight);
    tasks.lowerAll();
    tasks.add(u"near", kFacesNearby);
    tasks.add(u"in sight", kFacesInSight);
    tasks.add(u"both times", kFacesInSight);
    std::vector<std::u16string> order;
    while (const auto photo = tasks.take()) order.push_back(*photo);
    EXPECT_EQ(order, (std::vector<std::u16string>{u"both times", u"in sight", u"near", u"seen before"}));
}
