// Which photos share a page, told by when they were taken.

#include "Kv4Prj/tools/fill/time_span.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// Photos are called a, b, c and so on. All were taken in January 2020, a few seconds after midnight.
struct Order {
    int32_t pages;  // -1 for as many as the gaps ask for
    // What the window page may hold, its background included; 0 for a book without such a page.
    int32_t behindWindow;
    // An ordinary page then takes a background besides its two photos, three in all.
    bool backgrounds;
    // One for each photo, a first; they need not ascend.
    std::vector<int64_t> seconds;
};

// Counts months of 28 days, so that the day stays within 1 to 28 and exists in every month. Forty
// days become 13 February, and later seconds still give a later date.
_SYSTEMTIME timeAt(int64_t seconds) {
    return {2020,
            static_cast<uint16_t>(1 + seconds / 86400 / 28),
            0,
            static_cast<uint16_t>(1 + seconds / 86400 % 28),
            static_cast<uint16_t>(seconds / 3600 % 24),
            static_cast<uint16_t>(seconds / 60 % 60),
            static_cast<uint16_t>(seconds % 60),
            0};
}

PageNodes pagesFor(const Order& order) {
    PhotoRecords photos;
    for (size_t index = 0; index < order.seconds.size(); ++index)
        photos.push_back({CQuvStringW(std::u16string(1, static_cast<char16_t>('a' + index)).c_str())});
    // The letter leads back to the photo's index, c to 2. The order is held by reference and has
    // to outlive the assigner.
    const auto timeOf = [&](const CQuvStringW& photo) { return timeAt(order.seconds[photo.View()[0] - 'a']); };
    const CAssign2PageByTimeSpan assigner(timeOf, order.behindWindow, 2, order.backgrounds);
    return order.pages < 0 ? assigner.GetOptimalPageList(photos) : assigner.GetPageList(order.pages, photos);
}

// A background in brackets, '-' for an empty page, and '|' behind the page at the window.
std::string outlineOf(const PageNodes& pages) {
    // "b(c)| d(a)" reads: b with background c at the window, then d with background a.
    std::string outline;
    for (const _tagPageNode& page : pages) {
        if (!outline.empty()) outline += ' ';
        for (const auto& photo : page.photos) outline += static_cast<char>(photo.path.View()[0]);
        if (!page.background.path.IsEmpty())
            outline += {'(', static_cast<char>(page.background.path.View()[0]), ')'};
        else if (page.photos.empty())
            outline += '-';
        if (page.kind == kPageBehindWindow) outline += '|';
    }
    return outline;
}

TEST(TimeSpan, CutsWhereMostTimePassed) {
    std::vector<int64_t> twenty;
    for (int64_t second = 0; second < 20; ++second) twenty.push_back(second);
    // Expected pages follow from the gaps: 0, 100 and 110 are cut at the gap of 100, giving "a
    // bc". Twenty photos on four pages of two fill up with a to h, and the rest is left out.
    const struct {
        const char* why;
        Order order;
        const char* pages;
    } cases[] = {
        {"a page for each photo", {8, 0, false, {1, 2, 3, 4, 5}}, "a b c d e - - -"},
        {"in the order of time", {3, 0, false, {3, 1, 2}}, "b c a"},
        {"no photos, no pages", {4, 0, false, {}}, ""},
        {"a single photo", {4, 0, false, {1}}, "a - - -"},
        {"the earliest two behind the window", {2, 2, true, {3, 1, 2, 4}}, "b(c)| d(a)"},
        {"only the window", {1, 1, false, {1, 2}}, "a|"},
        {"the latest find no room", {4, 0, false, twenty}, "ab cd ef gh"},
        {"the largest gaps", {2, 0, false, {0, 100, 110}}, "a bc"},
        {"an even number", {-1, 0, false, {0, 10}}, "a b"},
        {"two and one", {-1, 0, false, {0, 10, 1000}}, "ab c"},
        {"the same with backgrounds", {-1, 0, true, {0, 10, 1000}}, "b(a) (c)"},
        {"a blank page beside the window", {-1, 1, false, {5}}, "a| -"},
        {"taken in the same second", {-1, 0, false, {7, 7, 7}}, "a bc"},
    };
    for (const auto& c : cases) EXPECT_EQ(outlineOf(pagesFor(c.order)), c.pages) << c.why;

    EXPECT_EQ(timeKeyOf({1970, 1, 0, 1, 0, 0, 0, 0}), 0u);
    // Years count 365 days and months 30, without leap days: 30 * 365 + 2 * 30 = 11010 days and 12
    // hours make 951307200 seconds.
    EXPECT_EQ(timeKeyOf({2000, 3, 0, 1, 12, 0, 0, 0}), 951307200u);
    EXPECT_EQ(GetGroupList(6, 3, 2, 2), (PageSizes{2, 2, 2}));
    // Seven in three groups leaves one over, which goes to the middle.
    EXPECT_EQ(GetGroupList(7, 3, 2, 3), (PageSizes{2, 3, 2}));
}

// Months are counted as 30 days, which makes these two equal.
TEST(TimeSpan, PutsTheThirtyFirstBeforeTheFirst) {
    // february comes first in the list and has the earlier hour, so neither the input order nor
    // the time of day alone would put january on the first page.
    const PhotoRecords photos = {{u"february"}, {u"january"}};
    const auto timeOf = [](const CQuvStringW& photo) -> _SYSTEMTIME {
        return photo == u"january" ? _SYSTEMTIME{2020, 1, 0, 31, 10, 0, 0, 0} : _SYSTEMTIME{2020, 2, 0, 1, 9, 0, 0, 0};
    };
    const PageNodes pages = CAssign2PageByTimeSpan(timeOf, 0, 2, false).GetPageList(2, photos);
    ASSERT_EQ(pages.size(), 2);
    EXPECT_EQ(pages[0].photos[0].path, u"january");
}

TEST(TimeSpan, PlacesEachPhotoOnceAndInOrder) {
    constexpr int64_t kGaps[] = {0, 5, 3600, 86400, 40 * 86400};
    // The fixed seed repeats the same rounds in each run, so a round number in a failure can be
    // found again.
    std::mt19937 random(24);
    for (int round = 0; round < 1000; ++round) {
        Order order{static_cast<int32_t>(random() % 20) - 1, static_cast<int32_t>(random() % 3), random() % 2 == 1, {}};
        // The window page holds one photo, and one more as its background where backgrounds are
        // on.
        if (order.behindWindow > 0) order.behindWindow = 1 + order.backgrounds;
        int64_t second = 0;
        // At most 26 photos, as each needs a letter from a to z. Seconds never go down here, so
        // alphabetical order is also the order of time.
        for (size_t count = 1 + random() % 26; order.seconds.size() < count;) {
            order.seconds.push_back(second);
            // The gap of 40 days can come up only when the inner draw is 0, one time in eight. A
            // gap of 0 gives photos of the same second.
            second += kGaps[random() % (random() % 8 == 0 ? 5 : 4)];
        }
        const PageNodes pages = pagesFor(order);
        SCOPED_TRACE("round " + std::to_string(round) + ": " + outlineOf(pages));
        // Happens for 0 pages with a window page to place, since 0 < 1.
        const bool refused = order.pages >= 0 && order.pages < (order.behindWindow > 0);
        if (order.pages >= 0)
            ASSERT_EQ(pages.size(), refused ? 0 : order.pages);
        else
            ASSERT_EQ(pages.size() % 2, 0);

        std::string placed;
        bool full = true;
        for (const _tagPageNode& page : pages) {
            std::string here;
            for (const auto& photo : page.photos) here += static_cast<char>(photo.path.View()[0]);
            // Puts the background back where it stood in time: second on the window page, first on
            // an ordinary one. "b(c)" becomes "bc" and "d(a)" becomes "ad".
            if (!page.background.path.IsEmpty())
                here.insert(page.kind == kPageBehindWindow ? 1 : 0, 1,
                            static_cast<char>(page.background.path.View()[0]));
            const size_t most = page.kind == kPageBehindWindow ? order.behindWindow : 2 + order.backgrounds;
            ASSERT_LE(here.size(), most);
            full = full && here.size() == most;
            placed += here;
        }
        // Letters must run from a without a gap or a repeat, so photos that are left out can only
        // be the latest.
        for (size_t index = 0; index < placed.size(); ++index) ASSERT_EQ(placed[index], static_cast<char>('a' + index));
        // With no pages at all, full stays true, so a refused order passes.
        ASSERT_TRUE(full || placed.size() == order.seconds.size()) << "photos are left, and so is room";
    }
}

}  // namespace
