#pragma once

// Which pages of a theme a book gets for a number of photos. Numbers only: no page is made before the plan stands.

#include <cstdint>
#include <span>
#include <vector>

// A theme needs a first page, a last one, and a pair between them, unless the book takes it as a whole.
inline constexpr int32_t kSmallestTheme = 4;
inline constexpr int32_t kPagesByPhotos = -1;

struct ThemeOrder {
    std::span<const int32_t> cells;  // of each page of the theme
    int32_t photos = 0;
    int32_t pages = kPagesByPhotos;  // printed pages, as are the product's limits
    int32_t minPages = 0, maxPages = 0;
    bool layFlat = false;  // a page of the theme is a spread
    bool window = false;   // the book's first page holds one photo, whatever the theme says
    // Of a calendar, and of whatever may have any number of pages.
    bool everyPage = false;
};

// Each page of the theme once, as long as the product has room for them. Also when it has just as many pages.
bool takesWholeTheme(const ThemeOrder& order);

// Indexes into the theme.
using ThemePlan = std::vector<int32_t>;

// The first page, the middle ones round and round until there are enough, and the last.
ThemePlan draftTheme(const ThemeOrder& order);

// The draft, with its end rebuilt so that the book does not close on empty cells, where the theme allows it. Every
// photo that has a cell in the draft has one in the plan.
ThemePlan planTheme(const ThemeOrder& order);

// The cells of the book's page at that place.
int32_t cellsAt(const ThemeOrder& order, const ThemePlan& plan, size_t place);

// The photos that find no cell; negative when cells stay empty.
int32_t surplusOf(const ThemeOrder& order, const ThemePlan& plan);
