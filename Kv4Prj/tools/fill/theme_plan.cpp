#include "Kv4Prj/tools/fill/theme_plan.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <optional>

namespace {

using Cells = std::span<const int32_t>;
using Pair = std::array<int32_t, 2>;

int32_t sizeOf(Cells cells) { return static_cast<int32_t>(cells.size()); }

// The theme's first page and its last have their own places, so what a book needs more comes from between them.
std::optional<int32_t> findPage(Cells cells, int32_t wanted) {
    for (int32_t right = sizeOf(cells) - 2; right > 0; right -= 2)
        for (const int32_t page : {right - 1, right})
            if (page > 0 && cells[page] == wanted) return page;
    return std::nullopt;
}

// Best are neighbours, then a left page with a right one, then any two. Those from the theme's end first, since a small
// book already has the others.
std::optional<Pair> findPair(Cells cells, int32_t wanted) {
    const int32_t last = sizeOf(cells) - 1;
    for (int32_t right = last - 1; right > 1; right -= 2)
        if (cells[right - 1] + cells[right] == wanted) return Pair{right - 1, right};
    for (int32_t odd = (last - 2) | 1; odd > 0; odd -= 2)
        for (int32_t even = (last - 1) & ~1; even > 0; even -= 2)
            if (cells[even] + cells[odd] == wanted) return Pair{odd, even};
    for (int32_t earlier = 1; earlier < last; ++earlier)
        for (int32_t later = earlier + 1; later < last; ++later)
            if (cells[earlier] + cells[later] == wanted) return Pair{later, earlier};
    return std::nullopt;
}

// Adds one or two pages that have just so many cells; none when the theme has no such pages.
bool addPages(const ThemeOrder& order, int32_t wanted, ThemePlan& pages) {
    const auto add = [&](int32_t page) { pages.push_back(page); };
    if (const auto pair = findPair(order.cells, wanted)) {
        for (const int32_t page : *pair) add(page);
    } else if (const auto spread = findPage(order.cells, wanted); spread && order.layFlat) {
        add(*spread);
    } else if (const auto page = findPage(order.cells, wanted / 2); page && wanted % 2 == 0) {
        add(*page), add(*page);
    }
    return !pages.empty();
}

// Takes pairs of pages out before the last one, until the book no longer ends on empty cells. Before a last page
// without cells it is one pair.
ThemePlan withoutEmptyEnd(const ThemeOrder& order, ThemePlan plan) {
    constexpr size_t kFirstPairAndLast = 4;
    while (surplusOf(order, plan) < 0 && plan.size() >= kFirstPairAndLast) {
        plan.erase(plan.end() - 3, plan.end() - 1);
        if (order.cells[plan.back()] == 0) break;
    }
    return plan;
}

// Exchanges one page for one with a cell more, as near to the end as can be.
bool growOnePage(const ThemeOrder& order, ThemePlan& plan) {
    const int32_t last = static_cast<int32_t>(plan.size()) - 1;
    const int32_t earliest = order.window ? 1 : 0;
    for (int32_t place = std::max(last - 1, 1); place >= earliest; --place) {
        if (const auto page = findPage(order.cells, order.cells[plan[place]] + 1)) {
            plan[place] = *page;
            return true;
        }
    }
    return false;
}

// With as few empty cells as the theme allows. At worst it is the pair that the draft has there.
void addFittingPages(const ThemeOrder& order, const ThemePlan& draft, ThemePlan& plan, int32_t photos) {
    const Pair drafted = {draft[plan.size() - 1], draft[plan.size()]};
    const int32_t most = order.cells[drafted[0]] + order.cells[drafted[1]];
    ThemePlan pages;
    for (int32_t wanted = photos; wanted < most && !addPages(order, wanted, pages);) ++wanted;
    if (pages.empty())
        for (const int32_t page : drafted) pages.push_back(page);
    plan.insert(plan.end() - 1, pages.begin(), pages.end());
}

}  // namespace

int32_t cellsAt(const ThemeOrder& order, const ThemePlan& plan, size_t place) {
    return order.window && place == 0 ? 1 : order.cells[plan[place]];
}

int32_t surplusOf(const ThemeOrder& order, const ThemePlan& plan) {
    int32_t surplus = order.photos;
    for (size_t place = 0; place < plan.size(); ++place) surplus -= cellsAt(order, plan, place);
    return surplus;
}

bool takesWholeTheme(const ThemeOrder& order) {
    const int32_t printed = sizeOf(order.cells) * (order.layFlat ? 2 : 1);
    const bool hasJustThese = order.minPages == printed && order.maxPages == printed;
    return printed > 0 && (hasJustThese || (order.everyPage && order.maxPages >= printed));
}

ThemePlan draftTheme(const ThemeOrder& order) {
    if (takesWholeTheme(order)) {
        ThemePlan whole(order.cells.size());
        std::iota(whole.begin(), whole.end(), 0);
        return whole;
    }
    const int32_t last = sizeOf(order.cells) - 1;
    const int32_t printedEach = order.layFlat ? 2 : 1, step = order.layFlat ? 1 : 2;
    const bool byPhotos = order.pages < 0;
    const int32_t least = order.minPages / printedEach, most = (byPhotos ? order.maxPages : order.pages) / printedEach;

    // Blank pages never bring the surplus down.
    const bool pagesTakePhotos = std::ranges::any_of(order.cells.subspan(1, last - 1), [](int32_t n) { return n > 0; });
    ThemePlan plan = {0, last};
    int32_t surplus = surplusOf(order, plan);
    const auto wantsMore = [&] {
        const auto count = static_cast<int32_t>(plan.size());
        return count + step <= most && (!byPhotos || (surplus > 0 && pagesTakePhotos) || count < least);
    };
    for (int32_t next = 1; wantsMore();) {
        for (int32_t added = 0; added < step; ++added) {
            plan.insert(plan.end() - 1, next);
            surplus -= order.cells[next];
            next = next + 1 < last ? next + 1 : 1;
        }
    }
    return plan;
}

ThemePlan planTheme(const ThemeOrder& order) {
    const ThemePlan draft = draftTheme(order);
    if (takesWholeTheme(order)) return draft;
    ThemePlan plan = withoutEmptyEnd(order, draft);
    const int32_t surplus = surplusOf(order, plan);
    if (surplus <= 0 || plan.size() == draft.size()) return plan;
    if (surplus > 1 || !growOnePage(order, plan)) addFittingPages(order, draft, plan, surplus);
    return plan;
}
