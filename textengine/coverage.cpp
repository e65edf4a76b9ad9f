/*
 * Draws laid out text as one byte of coverage per pixel. cover() finds which pixels the text
 * touches inside the region, sizes the Coverage to them and then passes each glyph to fill().
 * There FreeType turns the outline into spans, which addSpans() adds to the rows. The Coverage has
 * to be reset before the first glyph, because fill() clips to its area.
 */
#include "textengine/coverage.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <span>

#include FT_OUTLINE_H

namespace TextEngine {
namespace {

// 268,435,456 pixels, and as many bytes.
constexpr int64_t kMostPixels = int64_t{1} << 28;
// Where `long` has 32 bits, FreeType never comes to the end of a line of 32,768 pixels. Its spans have 16-bit columns.
constexpr double kFarthestPoint = 1 << 14;
constexpr int32_t kWidestGlyph = INT16_MAX;

Point apply(const Transform& m, Point p) { return {m.a * p.x + m.c * p.y + m.tx, m.b * p.x + m.d * p.y + m.ty}; }

// The target's pixels that a box of the text touches; nothing where the numbers overflow.
std::optional<__tag_rect> pixelsOf(const Box& box, const Transform& transform) {
    // All four corners are needed: once the text is turned, any of them may be the outermost.
    // Rounding goes outwards, so 1.2 to 3.1 covers the pixels from 1 up to 4.
    Box image;
    for (const double x : {box.left, box.right})
        for (const double y : {box.top, box.bottom}) {
            const Point corner = apply(transform, {x, y});
            if (!std::isfinite(corner.x) || !std::isfinite(corner.y)) return std::nullopt;
            image.add(corner);
        }
    return __tag_rect{toI32(std::floor(image.left)), toI32(std::floor(image.top)), toI32(std::ceil(image.right)),
                      toI32(std::ceil(image.bottom))};
}

// Moves the zero point of the text to `origin` and leaves scale and turn alone. At a scale of 3
// with tx = 5, an origin of x = 10 gives tx = 35.
Transform startingAt(Transform transform, Point origin) {
    const Point image = apply(transform, origin);
    transform.tx = image.x;
    transform.ty = image.y;
    return transform;
}

struct SpanTarget {
    Coverage& coverage;
    __tag_rect clip;
};

// Sums, so that letters which meet in a pixel show no seam.
void addSpans(int y, int count, const FT_Span* spans, void* user) {
    const auto& [coverage, clip] = *static_cast<SpanTarget*>(user);
    // FreeType counts y and x from the corner of the clip, while the row begins at the left edge
    // of the area; the difference is added once here.
    uint8_t* const row = coverage.row(clip.top + y) + (clip.left - coverage.area().left);
    // 200 + 100 stays at 255, where a plain byte would wrap to 44.
    for (const FT_Span& span : std::span(spans, count))
        for (uint8_t& pixel : std::span(row + span.x, span.len)) pixel = uint8_t(std::min(pixel + span.coverage, 255));
}

Result fill(FT_Library rasteriser, const Outline& outline, const Transform& transform, Coverage& coverage) {
    const auto pixels = pixelsOf(outline.ink, transform);
    if (!pixels) return kBadArgument;
    SpanTarget target = {coverage, intersect(*pixels, coverage.area())};
    // A glyph wholly outside the area is no error, and its points are never converted.
    if (isEmpty(target.clip)) return kOk;
    if (widthOf(target.clip) > kWidestGlyph) return kBadArgument;

    std::vector<FT_Vector> points;
    points.reserve(outline.points.size());
    for (const Point& point : outline.points) {
        const Point image = apply(transform, point);
        const double x = image.x - target.clip.left, y = image.y - target.clip.top;
        // Asked this way round so that a NaN, which fails every comparison, is refused too.
        if (!(std::abs(x) < kFarthestPoint && std::abs(y) < kFarthestPoint)) return kBadArgument;
        // FreeType takes 64ths of a pixel: 1.5 becomes 96. floor() with a half rounds negative
        // values in the same direction as positive ones.
        points.push_back({FT_Pos(std::floor(x * 64 + 0.5)), FT_Pos(std::floor(y * 64 + 0.5))});
    }
    FT_Outline shape = {};
    shape.n_points = decltype(shape.n_points)(points.size());
    shape.points = points.data();
    // The structure has no const pointers, but rendering only reads the points' tags and contours.
    shape.tags = reinterpret_cast<decltype(shape.tags)>(const_cast<char*>(outline.tags.data()));
    shape.n_contours = decltype(shape.n_contours)(outline.contourEnds.size());
    shape.contours = reinterpret_cast<decltype(shape.contours)>(const_cast<int16_t*>(outline.contourEnds.data()));

    FT_Raster_Params parameters = {};
    // Direct means that spans go to addSpans() instead of a bitmap. Clipping is essential, since
    // addSpans() writes without checking its bounds.
    parameters.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT | FT_RASTER_FLAG_CLIP;
    parameters.gray_spans = addSpans;
    parameters.user = &target;
    parameters.clip_box = {0, 0, widthOf(target.clip), heightOf(target.clip)};
    return FT_Outline_Render(rasteriser, &shape, &parameters) == 0 ? kOk : kBadArgument;
}

}  // namespace

Result Coverage::reset(const __tag_rect& area) {
    // In 64 bits, as the distance between two 32-bit edges may not fit into 32. Testing the width
    // alone first keeps the product from overflowing.
    const int64_t width = int64_t{area.right} - area.left, height = int64_t{area.bottom} - area.top;
    if (width > kMostPixels || width * height > kMostPixels) return kNoMemory;
    m_bytes.reset(new (std::nothrow) uint8_t[size_t(width * height)]());
    // Without memory the area becomes empty, and at() then gives 0 everywhere instead of reading
    // through a null pointer.
    m_area = m_bytes ? area : __tag_rect{};
    return m_bytes ? kOk : kNoMemory;
}

Result cover(const Placement& text, const __tag_rect& region, Coverage& coverage) {
    const Layout& layout = text.layout;
    const Transform transform =
        startingAt(text.transform, {text.corner.x - layout.extent.left, text.corner.y - layout.extent.top});
    const auto pixels = pixelsOf(layout.extent, transform);
    if (!pixels) return kBadArgument;
    ZEL_TRY(coverage.reset(intersect(*pixels, region)));

    // The share of a line's free space that goes to its left. With a widest line of 300 and a line
    // of 200, the line moves by 0, 50 or 100. Any value other than left or right centres.
    const double share = text.alignment == kAlignLeft ? 0 : text.alignment == kAlignRight ? 1 : 0.5;
    for (const Line& line : layout.lines)
        for (const Mark& mark : line.marks) {
            const Point at = {mark.at.x + text.offset.x + share * (layout.widestLine - line.width),
                              mark.at.y + text.offset.y};
            ZEL_TRY(fill(text.rasteriser, *mark.outline, startingAt(transform, at), coverage));
        }
    return kOk;
}

}  // namespace TextEngine
