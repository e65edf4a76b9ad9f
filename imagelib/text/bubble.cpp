/*
 * Stretches an SVG picture so that the area marked by its rectangles fits a laid-out text. The
 * area and the layout give one scale for each axis; the picture is written inside a group with
 * that scale, recoloured if asked. Then the place of the text is worked out in scaled coordinates
 * and handed back, along with converted line widths. The text itself is not written here.
 */
#include "imagelib/text/bubble.h"

#include <limits>

#include "imagelib/text/svg_scan.h"
#include "imagelib/text/svg_text.h"

namespace {

// In 64 bits, because the sum of a position and a size may not fit 32.
struct Area {
    int64_t left, top, right, bottom;
};

// The innermost of nested rectangles: each that begins further to the right and further down takes over.
Result findTextArea(std::string_view text, Area& area) {
    bool isFound = false;
    Span span;
    for (size_t from = 0;; from = span.last) {
        const Result result = findKeywordFrom(text, from, "<rect", ">", span);
        // Once a rectangle is found, failing to find another is the normal end.
        if (result != kOk) return isFound ? kOk : result;
        const std::string_view element = text.substr(span.first, span.last - span.first);
        int32_t x = 0, y = 0, width = 0, height = 0;
        findNumber(element, "x", x);
        findNumber(element, "y", y);
        findNumber(element, "width", width);
        findNumber(element, "height", height);
        // Both edges must move inwards. After rectangles at 0,0 and 10,10, one at 10,20 does not
        // take over.
        if (!isFound || (x > area.left && y > area.top)) area = {x, y, int64_t{x} + width, int64_t{y} + height};
        isFound = true;
    }
}

// In single precision, because sizes lie on the edge of a whole number and readers know the old ones.
struct Scale {
    float x, y;
    int64_t across(int64_t length) const { return toI32(x * static_cast<float>(length)); }
    int64_t down(int64_t length) const { return toI32(y * static_cast<float>(length)); }
};

// Multiplies first, so that only the final division rounds. The divisor must not be 0. The result
// may be the same variable as an input, since inputs are copies.
Result proportion(int64_t value, int64_t times, int64_t by, int64_t& result) {
    if (__builtin_mul_overflow(value, times, &result)) return kTooLarge;
    result /= by;
    return kOk;
}

void writePicture(std::string_view head, std::string_view body, const Scale& scale, const Area& area, int64_t width,
                  int64_t height, uint32_t color, SvgWriter& svg) {
    // Stands in for the picture's own start tag, whose other attributes are not carried over.
    svg << head << "<svg  width=\"" << width << "\" height=\"" << height << "\" >\n<desc>" << kBubbleTextSize
        << scale.across(area.right - area.left) + 1 << " " << scale.down(area.bottom - area.top) + 1 << "</desc>"
        << kBubbleStart << "\n<g id=\"bubblescale\" transform=\"scale(" << scale.x << " " << scale.y << ")\"";
    if (color < kKeepBubbleColors) {
        svg << " fill=\"";
        writeColor(color, svg);
        svg << "\"";
    }
    svg << ">\n" << body << "</g>" << kBubbleEnd << "\n";
}

// Puts the text into the middle of the scaled area, which is never much larger than the text itself.
Result placeText(const Area& area, int32_t fontSize, TextLayout& layout, TextPlace& place) {
    const int64_t width = area.right - area.left, height = area.bottom - area.top;
    int64_t size = 0;
    ZEL_TRY(proportion(fontSize, width, layout.width, size));
    // Also keeps a font size of 0 from becoming a divisor below.
    if (size <= 1) return kBadArgument;
    // Overwrites the caller's widths, so placing the same layout again would convert them twice.
    for (int64_t& line : layout.lineWidths) ZEL_TRY(proportion(fontSize, line, size, line));

    place = {area.left, area.top, 0};
    int64_t taken = 0;
    // Compares proportions without dividing. An area of 100 by 50 and a layout of 100 by 40 give
    // 5000 > 4000: the height has room to spare, and the top moves down by 5.
    if (height * layout.width > width * layout.height) {
        ZEL_TRY(proportion(layout.height, size, fontSize, taken));
        place.top += (height - taken) >> 1;
    } else {
        ZEL_TRY(proportion(layout.width, size, fontSize, taken));
        place.left += (width - taken) >> 1;
    }
    // Leaves the same margin on the right as on the left: from 10 to 110 with the text at 13, the
    // edge is 107.
    place.edge = area.left + area.right - place.left;
    return kOk;
}

}  // namespace

Result writeBubble(std::string picture, uint32_t color, int32_t fontSize, TextLayout& layout, TextPlace& place,
                   SvgWriter& svg) {
    Area area{};
    // An empty area would make the divisions for the scale fail.
    if (findTextArea(picture, area) != kOk || area.left >= area.right || area.top >= area.bottom) return kUnsupported;
    constexpr int64_t kMost = std::numeric_limits<int32_t>::max();
    if (layout.width > kMost || layout.height > kMost) return kTooLarge;
    const Scale scale = {static_cast<float>(layout.width) / static_cast<float>(area.right - area.left),
                         static_cast<float>(layout.height) / static_cast<float>(area.bottom - area.top)};
    // A layout without width would also be a divisor of 0 in placeText.
    if (scale.x == 0 || scale.y == 0) return kBadArgument;
    if (color < kKeepBubbleColors) {
        // Where they can't be told apart, the template keeps its colours.
        removeAttributes(picture, "fill");
        removeAttributes(picture, "stroke");
    }

    // Taken only now, because removing attributes changes the string and may invalidate views into
    // it.
    const std::string_view text = picture;
    Span tag;
    if (findKeyword(text, "<svg", ">", Match::Anywhere, tag) != kOk) return kBadArgument;
    const std::string_view start = text.substr(tag.first, tag.last - tag.first);
    int32_t width = 0, height = 0;
    ZEL_TRY(findNumber(start, "width", width));
    ZEL_TRY(findNumber(start, "height", height));
    const int64_t newWidth = scale.across(width) + 1, newHeight = scale.down(height) + 1;
    // Checked before anything is written.
    if (newWidth > kLargestPicture || newHeight > kLargestPicture) return kTooLarge;
    // The last one, since pictures may hold others.
    const size_t end = text.rfind("</svg>");
    if (end == text.npos || end < tag.last) return kBadArgument;

    writePicture(text.substr(0, tag.first), text.substr(tag.last, end - tag.last), scale, area, newWidth, newHeight,
                 color, svg);
    // Scales edges, not lengths, so rounding can make the area differ slightly from the layout.
    const Area scaled = {scale.across(area.left), scale.down(area.top), scale.across(area.right),
                         scale.down(area.bottom)};
    // If this fails, the picture has already gone to the writer.
    return placeText(scaled, fontSize, layout, place);
}
