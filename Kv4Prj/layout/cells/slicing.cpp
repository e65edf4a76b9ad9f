/*
 * Fills a page with photos by cutting it in two again and again. The ways to cut are worked out
 * once, on first use, with their outlines for sample shapes. MyFindBestLayout lets findSlicing
 * pick a way whose outline comes close to the page's shape, adds up the parts from the photos to
 * the whole, then cuts the whole back down to the photos. Both passes rely on each cut being
 * stored after the parts it joins.
 */
#include "Kv4Prj/layout/cells/slicing.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>

namespace SMARTLAYOUT {

namespace {

// Shapes are width / height. At equal height the widths add up, at equal width the heights do: two
// of 1.5 make 3 side by side and 0.75 stacked.
double joined(const Cut& cut, double first, double second) {
    return cut.sideBySide ? first + second : 1 / (1 / first + 1 / second);
}

// "1S" cuts the first photo from what S makes of the others, "1(A)B" the photos of A from those of B.
class Parser {
public:
    Slicing parse(std::string_view text) {
        // Each cut adds one part, so there is one photo more than cuts. part needs the number from
        // the start, because cuts are numbered after the photos.
        m_photos = static_cast<int8_t>(1 + std::ranges::count_if(text, [](char c) { return c == '0' || c == '1'; }));
        part(text);
        return {std::string(text), std::move(m_cuts)};
    }

private:
    int8_t part(std::string_view text) {
        if (text.empty()) return m_next++;
        // The first ')' is the right one as long as A has no brackets itself. Texts get them from
        // four photos on and A holds at most half the photos, so this is true below eight.
        const size_t bracket = text.size() > 2 && text[1] == '(' ? text.find(')') : 0;
        const int8_t first = part(bracket ? text.substr(2, bracket - 2) : "");
        const int8_t second = part(text.substr(bracket + 1));
        // Stored after both its parts, so a cut refers only to lower numbers and the last cut is
        // the whole. In "0(1)1" the photos are 0 to 3, the inner cuts 4 and 5, the outer one 6.
        m_cuts.push_back({text[0] == '1', first, second});
        return static_cast<int8_t>(m_photos + m_cuts.size() - 1);
    }

    int8_t m_photos = 0, m_next = 0;
    std::vector<Cut> m_cuts;
};

// Parts that are cut alike would give the same rectangles as fewer brackets.
std::vector<std::string> enumerate(const std::array<std::vector<std::string>, kMostPhotos + 1>& smaller,
                                   size_t photos) {
    std::vector<std::string> texts;
    for (const std::string& rest : smaller[photos - 1])
        for (const char* cut : {"0", "1"}) texts.push_back(cut + rest);
    // Single photos were cut off above, and stopping at half means the front part never has more
    // photos than the rest. Four photos get 8 texts from above, and "1(0)0" and "0(1)1" from here.
    for (size_t first = 2; first <= photos / 2; ++first)
        for (const std::string& a : smaller[first])
            for (const std::string& b : smaller[photos - first])
                if (a[0] == b[0]) texts.push_back((a[0] == '1' ? "0(" : "1(") + a + ")" + b);
    return texts;
}

// For each number of photos the ways to cut, and their outlines for photos of 3:2 and 2:3: bit i of a pattern is set
// when photo i is a wide one. These outlines tell which ways are worth a try for the real photos.
struct Tables {
    Tables() {
        std::array<std::vector<std::string>, kMostPhotos + 1> texts;
        texts[1] = {""};
        for (size_t photos = 2; photos <= kMostPhotos; ++photos) texts[photos] = enumerate(texts, photos);
        for (int32_t photos = 1; photos <= kMostPhotos; ++photos) {
            for (const std::string& text : texts[photos]) slicings[photos].push_back(Parser().parse(text));
            for (uint32_t pattern = 0; pattern < 1u << photos; ++pattern) {
                std::array<double, kMostPhotos> shapes;
                for (int32_t i = 0; i < photos; ++i) shapes[i] = pattern >> i & 1 ? 1.5 : 1 / 1.5;
                // findSlicing computes its index from this order: pattern by pattern, and within
                // each in the order of slicings.
                for (const Slicing& slicing : slicings[photos])
                    aspects[photos].push_back(slicing.aspectOf({shapes.data(), size_t(photos)}));
            }
        }
    }
    std::array<std::vector<Slicing>, kMostPhotos + 1> slicings;
    std::array<std::vector<double>, kMostPhotos + 1> aspects;
};

const Tables& tables() {
    static const Tables tables;
    return tables;
}

// A part's width grows with its height: width = slope * height + offset.
struct Extent {
    double slope, offset;
    double widthAt(double height) const { return slope * height + offset; }
    double heightAt(double width) const { return (width - offset) / slope; }
};

Extent joined(const Cut& cut, const Extent& first, const Extent& second) {
    const double slope = joined(cut, first.slope, second.slope);
    if (cut.sideBySide) return {slope, first.offset + second.offset};
    // Both parts have the same width, and their heights add up. Two with slope 1.5 and offset -15
    // give 0.75 and 0.75 * (-10 - 10) = -15, so a width of 330 takes a height of 460, twice 230.
    return {slope, slope * (first.offset / first.slope + second.offset / second.slope)};
}

void split(const Cut& cut, const Extent& first, const tagDRECT& whole, tagDRECT& a, tagDRECT& b) {
    // When stacked, the first part takes the bottom edge; the second gets what remains either way.
    a = b = whole;
    if (cut.sideBySide)
        a.right = b.left = whole.left + first.widthAt(whole.bottom - whole.top);
    else
        a.top = b.bottom = whole.bottom - first.heightAt(whole.right - whole.left);
}

}  // namespace

double Slicing::aspectOf(std::span<const double> photos) const {
    std::array<double, 2 * kMostPhotos> parts;
    size_t count = std::ranges::copy(photos, parts.begin()).out - parts.begin();
    for (const Cut& cut : cuts) parts[count++] = joined(cut, parts[cut.first], parts[cut.second]);
    return parts[count - 1];
}

const std::vector<Slicing>& slicingsOf(int32_t photos) { return tables().slicings[photos]; }

const Slicing& findSlicing(double aspect, std::span<const double> photos) {
    constexpr double kCloseEnough = 0.02;
    const auto count = static_cast<int32_t>(photos.size());
    const std::vector<Slicing>& slicings = slicingsOf(count);
    const std::vector<double>& outlines = tables().aspects[count];
    const auto wide = std::ranges::count_if(photos, [](double photo) { return photo > 1; });

    // Each way is tried once, as soon as its outline for some pattern lies in a window that grows around the page's.
    std::vector<const Slicing*> untried;
    for (const Slicing& slicing : slicings) untried.push_back(&slicing);
    const Slicing* best = nullptr;
    double distance = std::numeric_limits<double>::infinity();
    // The factor is squared each round, 1.3, 1.69, 2.86 and so on, so the window in time takes in
    // every outline that is left. For a page of 1.5 it starts at about 1.15 to 1.95.
    for (double factor = 1.3; !untried.empty() && distance > kCloseEnough; factor *= factor) {
        const double low = aspect / factor, high = aspect * factor;
        for (uint32_t pattern = 0; pattern < 1u << count; ++pattern) {
            // As many clear bits as wide photos: this decides which of several good ways is found first.
            if (count - std::popcount(pattern) != wide) continue;
            const double* outline = &outlines[pattern * slicings.size()];
            auto kept = untried.begin();
            for (const Slicing* slicing : untried) {
                const double likely = outline[slicing - slicings.data()];
                // Ways outside the window move to the front of untried and wait for a later
                // pattern or round; those inside are measured with the real photos and dropped
                // from the list.
                if (!(low < likely && likely < high)) {
                    *kept++ = slicing;
                    continue;
                }
                const double off = std::abs(slicing->aspectOf(photos) - aspect);
                if (best && !(off < distance)) continue;
                best = slicing;
                distance = off;
                if (distance < kCloseEnough) return *best;
            }
            untried.erase(kept, untried.end());
        }
    }
    return *best;
}

bool ValidateMySmartSize(const tagDSIZE& size) {
    // NaN fails as well, since no comparison with it holds.
    return size.cx > 0 && size.cy > 0 && size.cx / size.cy >= 0.001 && size.cx / size.cy <= 1000;
}

std::optional<TSMARTLAYOUT> MyFindBestLayout(const tagDSIZE& page, const tagDSIZE& frame, const tagDSIZE& gap,
                                             std::span<const tagDSIZE> photos) {
    if (!ValidateMySmartSize(page) || photos.empty() || photos.size() > kMostPhotos ||
        !std::ranges::all_of(photos, ValidateMySmartSize))
        return std::nullopt;
    std::vector<double> shapes;
    for (const tagDSIZE& photo : photos) shapes.push_back(photo.cx / photo.cy);
    const Slicing& slicing = findSlicing(page.cx / page.cy, shapes);

    const double space = std::min(page.cx * gap.cx, page.cy * gap.cy), shorter = std::min(page.cx, page.cy);
    const double across = space + shorter * frame.cx, down = space + shorter * frame.cy;
    std::vector<Extent> parts;
    // The photo is shape * (height - down) wide, and across comes on top. With shape 1.5 and 30
    // for both, the offset is 30 - 45 = -15: a cell 230 high is 330 wide around a photo of 300 by
    // 200.
    for (const double shape : shapes) parts.push_back({shape, across - shape * down});
    for (const Cut& cut : slicing.cuts) parts.push_back(joined(cut, parts[cut.first], parts[cut.second]));

    const Extent& whole = parts.back();
    // The side that runs out first sets the scale, and the rest of the other is split evenly. On
    // 1000 by 800 a slope of 1.2 without offset gives a width of 960, which leaves 20 at either
    // side.
    const bool fillsHeight = whole.widthAt(page.cy) <= page.cx;
    const double width = fillsHeight ? whole.widthAt(page.cy) : page.cx;
    const double height = fillsHeight ? page.cy : whole.heightAt(page.cx);
    std::vector<tagDRECT> rects(parts.size());
    const double left = (page.cx - width) / 2, top = (page.cy - height) / 2;
    rects.back() = {left, top, left + width, top + height};
    // Goes backwards, so that a part has its own rectangle before it is cut.
    for (size_t part = parts.size(); part-- > photos.size();) {
        const Cut& cut = slicing.cuts[part - photos.size()];
        split(cut, parts[cut.first], rects[part], rects[cut.first], rects[cut.second]);
    }
    rects.resize(photos.size());
    // Half the space off each side leaves neighbours a full space apart. The room for the frame
    // stays inside the cell.
    for (tagDRECT& rect : rects) RT::InflateDRect(rect, -space / 2, -space / 2);
    return TSMARTLAYOUT{width, height, std::move(rects)};
}

}  // namespace SMARTLAYOUT
