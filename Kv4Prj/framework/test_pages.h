/*
 * Reduces a book and its pages to values that tests can compare. A page becomes a character of the
 * outline, or a picture that is saved through the framework and read back. Such pictures can then
 * be searched for a coloured box or measured against each other.
 */
#pragma once

// Ways to look at a book's pages.

#include "Kv4Prj/helpers/helpers.h"
#include "testing/book.h"

inline BookPagePtr pageAt(IKv4BookPrj& book, int32_t index) { return adopt(book.QueryBookPage(index)); }

// S the spread cover, F and B outside, f and b inside; an inner page is the number of its photos.
inline std::string outlineOf(IKv4BookPrj& book) {
    std::string outline;
    for (int32_t index = 0; index < book.GetKvPageCount(); ++index) {
        const BookPagePtr page = pageAt(book, index);
        const uint32_t type = page->GetPageType();
        // One character for a page holds up to 9 photos. A spread cover, an inner front cover and
        // pages with 1 and 2 photos give "Sf12".
        outline += type == kPageTypeSpreadCover       ? 'S'
                   : type == kPageTypeOuterFrontCover ? 'F'
                   : type == kPageTypeInnerFrontCover ? 'f'
                   : type == kPageTypeInnerBackCover  ? 'b'
                   : type == kPageTypeOuterBackCover  ? 'B'
                                                      : static_cast<char>('0' + photosOf(*page).size());
    }
    return outline;
}

inline Picture pictureOf(BookShop& shop, int32_t index, int32_t height) {
    // Each call overwrites the same file, so the picture is read back before returning.
    const std::string file = shop.folder / "page.jpg";
    EXPECT_EQ(shop.framework->SaveToFile(index, {height, height}, wide(file), 98), kOk);
    return readPhoto(file);
}

// Of the pixels that are nearer to the colour than to the paper's.
inline __tag_rect boxOfColor(const Picture& picture, Rgb color) {
    const auto isColor = [&](int x, int y) {
        // Summed over the three channels: a pixel 100 away from the paper and 40 from the colour
        // gives 60 and counts, a tie does not.
        int nearer = 0;
        for (int c = 0; c < 3; ++c)
            nearer += std::abs(picture.at(x, y)[c] - kPaperColor[c]) - std::abs(picture.at(x, y)[c] - color[c]);
        return nearer > 0;
    };
    // The search goes from the middle along one row and one column, so the colour has to cover the
    // middle. Right and bottom lie one past the last pixel: colour in columns 20 to 79 of 100
    // gives 20 and 80.
    const int x = picture.width / 2, y = picture.height / 2;
    __tag_rect box = {x, y, x, y};
    while (box.left > 0 && isColor(box.left - 1, y)) --box.left;
    while (box.top > 0 && isColor(x, box.top - 1)) --box.top;
    while (box.right < picture.width && isColor(box.right, y)) ++box.right;
    while (box.bottom < picture.height && isColor(x, box.bottom)) ++box.bottom;
    return box;
}

inline double meanDistance(const Picture& a, const Picture& b) {
    // Pictures that cannot be compared count as far apart, which also keeps the division below
    // from a count of zero.
    if (a.width != b.width || a.height != b.height || a.samples.empty()) return 255;
    double sum = 0;
    for (size_t index = 0; index < a.samples.size(); ++index) sum += std::abs(a.samples[index] - b.samples[index]);
    return sum / a.samples.size();
}
