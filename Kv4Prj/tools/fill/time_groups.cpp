/*
 * Cuts a line of photos into consecutive runs and returns only their sizes, which is enough
 * because the photos never change order. Both ways by time start from one run of everything and
 * cut it at its longest pause until a rule is met. A fixed number of pages is then reached by
 * joining neighbours; a free number changes by one where the total would be odd. If joining gets
 * stuck, sizes are drawn from a shared random source, evened out and mixed.
 */
#include "Kv4Prj/tools/fill/time_groups.h"

#include <algorithm>
#include <limits>

#include "foundation/random.h"

namespace {

constexpr int64_t kSecondsADay = 86400;
constexpr int64_t kLargestInt = std::numeric_limits<int32_t>::max();

// Photos that follow each other.
struct Run {
    int32_t first, count;
    bool tooFullToMerge = false;
};
using Runs = std::vector<Run>;

// Behind which of its photos the most time passes; the earliest of equals. For runs of two photos or more.
Gaps::iterator largestGap(const Run& run, Gaps gaps) {
    // The gap behind the run's last photo leads out of the run, so it is not searched.
    return std::ranges::max_element(gaps.subspan(run.first, run.count - 1));
}

void cut(Runs& runs, size_t index, Gaps gaps) {
    const Run whole = runs[index];
    // The first photo of the later part: four photos with gaps 5, 90, 5, 0 split behind the
    // second, into two and two.
    const auto second = static_cast<int32_t>(largestGap(whole, gaps) - gaps.begin()) + 1;
    runs[index].count = second - whole.first;
    runs.insert(runs.begin() + index + 1, Run{second, whole.first + whole.count - second});
}

template <class Rule>
Runs cutWhile(Gaps gaps, Rule tooLong) {
    Runs runs = {{0, static_cast<int32_t>(gaps.size())}};
    // By index, because cut() inserts into the vector. The later part is looked at when the index
    // reaches it.
    for (size_t index = 0; index < runs.size(); ++index)
        while (runs[index].count > 1 && tooLong(runs[index])) cut(runs, index, gaps);
    return runs;
}

// Joins the two neighbours that are closest in time, if a page holds them. False when no two are left to try.
bool mergeClosest(Runs& runs, Gaps gaps, int32_t mostPerPage) {
    auto closest = runs.end();
    int64_t smallest = kLargestInt;
    for (auto run = runs.begin(); run + 1 < runs.end(); ++run) {
        const int64_t gap = gaps[run->first + run->count - 1];
        if (run->tooFullToMerge || gap >= smallest) continue;
        closest = run;
        smallest = gap;
    }
    if (closest == runs.end()) return false;
    if (closest[0].count + closest[1].count > mostPerPage) {
        // Holds for the rest of the merging, since runs only grow. Each call sets a mark or
        // removes a run, so a loop of calls ends.
        closest->tooFullToMerge = true;
    } else {
        closest[0].count += closest[1].count;
        runs.erase(closest + 1);
    }
    return true;
}

// The neighbours of the smallest run take its photos, if they have room.
bool dissolveSmallest(Runs& runs, int32_t perPage) {
    const auto smallest = std::ranges::min_element(runs.rbegin(), runs.rend(), {}, &Run::count).base() - 1;
    Run* before = smallest > runs.begin() ? &smallest[-1] : nullptr;
    Run* after = smallest + 1 < runs.end() ? &smallest[1] : nullptr;
    const int32_t photos = smallest->count;

    // With perPage 4, a run of 2 between two runs of 3 fits into neither, but all 8 fit on two
    // pages: one photo goes to each side. As the first two tests have failed by then, both sides
    // get at least one.
    int32_t toBefore;
    if (before && before->count + photos <= perPage)
        toBefore = photos;
    else if (after && after->count + photos <= perPage)
        toBefore = 0;
    else if (before && after && before->count + photos + after->count <= 2 * perPage)
        toBefore = perPage - before->count;
    else
        return false;
    if (before) before->count += toBefore;
    if (after) *after = {smallest->first + toBefore, after->count + photos - toBefore};
    // Last, because `before` and `after` point into the same vector.
    runs.erase(smallest);
    return true;
}

// One page fewer if the smallest can go, otherwise one more. If no run has two photos to cut
// between, the new page is an empty one at the end.
void changeCountByOne(Runs& runs, Gaps gaps, int32_t perPage) {
    if (dissolveSmallest(runs, perPage)) return;
    const auto largest = std::ranges::max_element(runs, {}, &Run::count);
    if (largest->count > 1)
        cut(runs, largest - runs.begin(), gaps);
    else
        runs.push_back({static_cast<int32_t>(gaps.size()), 0});
}

PageSizes sizesOf(const Runs& runs) {
    PageSizes sizes;
    for (const Run& run : runs) sizes.push_back(run.count);
    return sizes;
}

// Full pages move behind those that are drawn from.
void spreadAtRandom(PageSizes& sizes, int32_t photos, int32_t mostPerPage) {
    for (int64_t last = std::ssize(sizes) - 1; photos > 0; --photos) {
        int32_t& drawn = sizes[last * DrawSharedRandom() / kLargestInt];
        // A full page leaves the range that is drawn from. There must be fewer photos than free
        // places, or the range would run out.
        if (++drawn >= mostPerPage) std::swap(drawn, sizes[last--]);
    }
}

double varianceOf(const PageSizes& sizes, double mean) {
    double sum = 0;
    for (const int32_t size : sizes) sum += (size - mean) * (size - mean);
    return sum / static_cast<double>(sizes.size());
}

void balance(PageSizes& sizes, int32_t photos) {
    const auto pages = static_cast<int32_t>(sizes.size());
    const double mean = static_cast<double>(photos) / pages;
    // The first check measures from the whole quotient, later ones from the exact mean. 11 photos
    // as 4, 3, 2, 2 give 1.25 around 2, so one moves: 3, 3, 3, 2.
    for (double variance = varianceOf(sizes, photos / pages); variance > 1; variance = varianceOf(sizes, mean)) {
        int32_t &fullest = *std::ranges::max_element(sizes), &emptiest = *std::ranges::min_element(sizes);
        --fullest;
        ++emptiest;
    }
}

PageSizes withDifferentNeighbours(PageSizes left) {
    PageSizes ordered;
    while (!left.empty()) {
        const auto differs = [&](int32_t size) { return ordered.empty() || size != ordered.back(); };
        if (const auto other = std::ranges::find_if(left, differs); other != left.end()) {
            ordered.push_back(*other);
            left.erase(other);
            continue;
        }
        // All that is left equals the last size placed. A 3 left over from 1, 2, 3 goes between
        // two that differ from it: 1, 3, 2, 3.
        const int32_t size = left.back();
        const auto gap =
            std::ranges::adjacent_find(ordered, [&](int32_t a, int32_t b) { return a != size && b != size; });
        ordered.insert(gap == ordered.end() ? gap : gap + 1, size);
        left.pop_back();
    }
    return ordered;
}

}  // namespace

uint32_t timeKeyOf(const _SYSTEMTIME& time) {
    // 1 January 1970 is day 0. 31 January and 1 February are the same day, so a later photo can
    // get the smaller key.
    const int64_t days = 365 * time.wYear + 30 * (time.wMonth - 1) + time.wDay - 719051;
    return static_cast<uint32_t>(days * kSecondsADay + 3600 * time.wHour + 60 * time.wMinute + time.wSecond);
}

PageSizes groupIntoPages(Gaps gaps, int32_t pages, int32_t mostPerPage) {
    if (std::ssize(gaps) <= pages || pages == 0) {
        PageSizes sizes(gaps.size(), 1);
        sizes.resize(pages);
        return sizes;
    }
    const auto photos = static_cast<int32_t>(std::min<int64_t>(std::ssize(gaps), int64_t{pages} * mostPerPage));
    gaps = gaps.first(photos);
    // With no run above the rounded-down average there are never fewer runs than pages, so only
    // merging remains: 10 photos for 4 pages make at least 5 runs.
    Runs runs = cutWhile(gaps, [&](const Run& run) { return run.count > photos / pages; });
    // Runs of 2, 2 and 2 cannot become two pages of at most 3 by merging; GetGroupList() then
    // gives 3 and 3.
    while (std::ssize(runs) > pages)
        if (!mergeClosest(runs, gaps, mostPerPage)) return GetGroupList(photos, pages, photos / pages, mostPerPage);
    return sizesOf(runs);
}

PageSizes groupByGaps(Gaps gaps, int32_t perPage, int32_t mostPerPage, int32_t otherPages) {
    if (gaps.empty()) return PageSizes(otherPages % 2);
    Runs runs = cutWhile(gaps, [&](const Run& run) {
        return run.count > mostPerPage || (run.count > perPage && *largestGap(run, gaps) >= 30 * kSecondsADay);
    });
    if ((runs.size() + otherPages) % 2 != 0) changeCountByOne(runs, gaps, perPage);
    return sizesOf(runs);
}

PageSizes GetGroupList(int32_t photos, int32_t pages, int32_t planned, int32_t mostPerPage) {
    SeedSharedRandom();
    if (photos <= 0 || pages <= 0 || mostPerPage <= 0) return {};
    if (pages == 1) return {photos};
    const int64_t room = int64_t{pages} * mostPerPage;
    if (photos >= room) return photos == room ? PageSizes(pages, mostPerPage) : PageSizes();
    // 10 photos on 4 pages at 3 each are too few, so each page starts with 1 and the other 6 are
    // drawn.
    if (int64_t{pages} * planned > photos) planned = photos >= pages ? 1 : 0;

    PageSizes sizes(pages, planned);
    spreadAtRandom(sizes, photos - pages * planned, mostPerPage);
    balance(sizes, photos);
    return withDifferentNeighbours(std::move(sizes));
}
