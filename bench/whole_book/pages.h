#pragma once

// The page images of a whole book as numbers, for libraries that know no books: the printed theme of demo/ with 60
// photos. All places are in inches; a page is 8 x 8.

#include <string>
#include <vector>

#include "Kv4Prj/tools/fill/theme_plan.h"

namespace whole_book {

inline constexpr int kPhotos = 60, kSide = 1024, kQuality = 90;

enum class Shape { Rectangle, Rounded, Oval };

struct Cell {
    double x, y, width, height;
    Shape shape = Shape::Rectangle;
    double radius = 0;
    bool shadow = false;
    double turn = 0;  // degrees to the left; a turned one is a print with a white edge
};

struct Page {
    const char* ground;  // null: white
    std::vector<Cell> cells;
    const char* caption = "";
    double line = 0;  // the middle of the caption
};

inline const Page kFront{"slate", {{0, 0, 8, 5.5}}}, kBack{"slate", {}}, kInside{nullptr, {}};

inline const std::vector<Page> kTheme = {
    {"cream", {{1.2, 1.4, 5.6, 4.2, Shape::Oval, 0, true}}, "Days to remember", 6.4},
    {"cream", {{0, 0, 8, 8}}},
    {"cream", {{1.6, 0.7, 4.8, 3.2}, {1.6, 4.1, 4.8, 3.2}}},
    {"sage",
     {{0.6, 1.2, 3.7, 5.6, Shape::Rounded, 0.15, true},
      {4.5, 1.2, 2.9, 2.7, Shape::Rounded, 0.15, true},
      {4.5, 4.1, 2.9, 2.7, Shape::Rounded, 0.15, true}}},
    {"slate", {{0.8, 1.3, 6.4, 4.3}}, "The light that day", 6.4},
    {"cream", {{0.8, 0.9, 4.2, 3, Shape::Rectangle, 0, true, 4}, {3, 4.2, 4.2, 3, Shape::Rectangle, 0, true, -3}}},
    {"cream", {{1.9, 0.85, 4.2, 6.3, Shape::Rounded, 0.3, true}}},
    {"sage",
     {{0.7, 0.7, 3.2, 3.2, Shape::Rounded, 0.15, true},
      {4.1, 0.7, 3.2, 3.2, Shape::Rounded, 0.15, true},
      {0.7, 4.1, 3.2, 3.2, Shape::Rounded, 0.15, true},
      {4.1, 4.1, 3.2, 3.2, Shape::Rounded, 0.15, true}}},
    {"cream", {{0, 0, 8, 5.6}}, "Along the way", 6.7},
    {"slate", {{1.8, 1.3, 4.4, 4.4, Shape::Oval, 0, true}}, "To be continued", 6.5},
};

// From the front cover to the back.
inline std::vector<Page> pages() {
    std::vector<int32_t> cells;
    for (const Page& page : kTheme) cells.push_back(static_cast<int32_t>(page.cells.size()));
    std::vector<Page> book = {kFront, kInside};
    for (const int32_t index : planTheme({.cells = cells, .photos = kPhotos - 1, .minPages = 4, .maxPages = 160}))
        book.push_back(kTheme[index]);
    book.push_back(kInside);
    book.push_back(kBack);
    return book;
}

inline int pixels(double inches) { return static_cast<int>(inches * kSide / 8 + 0.5); }
inline std::string photoName(int index) { return "photo" + std::to_string(index) + ".jpg"; }
inline std::string pageName(int index) {
    const std::string number = std::to_string(index);
    return "ScrapBook_" + std::string(3 - number.size(), '0') + number + ".jpg";
}

}  // namespace whole_book
