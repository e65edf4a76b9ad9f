/*
 * Darkens or tints a bitmap in place by mixing a repeating colour pattern into chosen pixels,
 * picked either by a gray mask or by a rectangle's inside or outside. Both entry points check
 * their arguments, turn the opacity into a weight, then walk the rows and hand each chosen pixel
 * to one shared brush. The brush alone knows the pixel formats, so a new format needs both a
 * branch there and a place in the colour check. A progress counter runs beside the rows and passes
 * the result through at the end.
 */
#include <algorithm>
#include <cstring>

#include "imagelib/bitmap/owned.h"
#include "imagelib/bitmap/rgb565.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/planes.h"

namespace {

// Not const, because a bitmap's planes are pointers to writable bytes; the brush only reads it.
uint8_t black[3] = {};
const MBITMAP kBlack = {kColorBgr24, 1, 1, {3}, {black}};

// Tells the caller's function 1 to 99 while rows are painted, and 100 in the end.
class Progress {
public:
    Progress(MdShadowProgress report, void* user) : m_report(report), m_user(user) {}
    void step() {
        if (m_report) m_report(++m_steps, m_user);
    }
    // Stays silent if the steps already reached 100, so the caller's function gets that number
    // once. Plain returns that bypass this call report nothing.
    Result finish(Result result) const {
        if (m_report && m_steps < 100) m_report(100, m_user);
        return result;
    }

private:
    MdShadowProgress m_report;
    void* m_user;
    int32_t m_steps = 0;
};

// 0 to 256.
int32_t weightOf(int32_t opacity) {
    // Goes through a 0 to 255 level so that full opacity gives exactly 256, which the shift in the
    // mixing turns into the pure colour. 50 gives 127 and then 127; 100 gives 255 and then 256.
    // The 64-bit product keeps huge opacities from overflowing before they are clamped.
    return int32_t(std::clamp<int64_t>(int64_t{opacity} * 255 / 100, 0, 255)) * 256 / 255;
}

// Weight 0 keeps the old value and 256 gives the colour. The shift rounds down for negative
// differences too: 200 towards 0 with weight 127 is -25400 >> 8 = -100, so 100 remains.
uint8_t mixed(int32_t old, int32_t color, int32_t weight) { return uint8_t(old + (weight * (color - old) >> 8)); }

// Keeps references, so both bitmaps must outlive it. It checks no bounds: the callers pass only
// points inside the image.
class Brush {
public:
    Brush(const MBITMAP& image, const MBITMAP& pattern, int32_t weight)
        : m_image(image), m_pattern(pattern), m_weight(weight) {}

    // The pattern repeats from the given point on.
    void paint(int32_t x, int32_t y, int64_t patternX, int64_t patternY) const {
        // The pattern's offsets must not be negative, since a negative remainder would point
        // before its first row or pixel.
        const uint8_t* const color =
            m_pattern.plane[0] + patternY % m_pattern.height * m_pattern.pitch[0] + patternX % m_pattern.width * 3;
        uint8_t* const line = m_image.plane[0] + ptrdiff_t{y} * m_image.pitch[0];
        if (m_image.colorId == kColorRgb565) {
            uint16_t word;
            // Copied bytewise, as a row of bytes promises no alignment for a 16-bit word.
            std::memcpy(&word, line + ptrdiff_t{x} * 2, 2);
            uint8_t fields[3];
            unpack565(word, fields);
            for (int i = 0; i < 3; ++i) fields[i] = mixed(fields[i], color[i], m_weight);
            word = packed565(fields);
            std::memcpy(line + ptrdiff_t{x} * 2, &word, 2);
            return;
        }
        // After the colour check, what is neither 565 nor BGR is RGB, where byte 0 takes the
        // pattern's byte 2.
        const bool isForward = m_image.colorId == kColorBgr24;
        uint8_t* const pixel = line + ptrdiff_t{x} * 3;
        for (int i = 0; i < 3; ++i) pixel[i] = mixed(pixel[i], color[isForward ? i : 2 - i], m_weight);
    }

private:
    const MBITMAP& m_image;
    const MBITMAP& m_pattern;
    int32_t m_weight;
};

// A pattern without pixels counts as none. The single black pixel then serves every point, as any
// remainder by 1 is 0.
const MBITMAP& patternOr(const MBITMAP* pattern) { return pattern && pattern->plane[0] ? *pattern : kBlack; }

Result checkColours(const MBITMAP& image, const MBITMAP& pattern) {
    if (pattern.colorId != kColorBgr24) return kUnsupported;
    if (image.colorId != kColorBgr24 && image.colorId != kColorRgb24 && image.colorId != kColorRgb565)
        return kUnsupported;
    return pattern.width < 1 || pattern.height < 1 || !image.plane[0] ? kBadArgument : kOk;
}

}  // namespace

Result MdDrawShadowWithMask(MBITMAP* image, const MBITMAP* mask, const MBITMAP* pattern, int32_t opacity,
                            MdShadowProgress report, void* user) {
    Progress progress(report, user);
    if (!image || !mask || !image->pitch[0] || !mask->pitch[0]) return progress.finish(kBadArgument);
    // Nothing to paint is a success here, and the caller's progress function is not called.
    if (pattern == image || mask->width < 1 || mask->height < 1) return kOk;
    const MBITMAP& colors = patternOr(pattern);
    if (const Result result = checkColours(*image, colors)) return progress.finish(result);
    if (mask->colorId != kColorGray8 && mask->colorId != (kColorGray8 | kYuvBt601Full))
        return progress.finish(kUnsupported);
    if (!mask->plane[0]) return progress.finish(kBadArgument);
    const int32_t weight = weightOf(opacity);
    if (weight == 0 || image->width < 1 || image->height < 1) return kOk;

    // The mask is stretched over the image, in 1/1024 pixels.
    const int64_t stepX = int64_t{mask->width} * 1024 / image->width;
    // Rounding the step down keeps the lookup inside the mask. A mask 3 wide over an image 10 wide
    // has the step 307, and the last pixel reads 9 * 307 >> 10 = 2. The mask's values above 128
    // select a pixel; they don't grade the weight.
    const int64_t stepY = int64_t{mask->height} * 1024 / image->height;
    const Brush brush(*image, colors, weight);
    // Rounded up, so there are at most 100 steps: 250 rows give 3 rows a step and 84 steps.
    const int32_t rowsPerStep = (image->height + 99) / 100;
    for (int32_t y = 0; y < image->height; ++y) {
        if (y % rowsPerStep == 0) progress.step();
        const uint8_t* const line = mask->plane[0] + (y * stepY >> 10) * mask->pitch[0];
        for (int32_t x = 0; x < image->width; ++x)
            if (line[x * stepX >> 10] > 128) brush.paint(x, y, x, y);
    }
    return progress.finish(kOk);
}

Result MdDrawShadowWithRect(MBITMAP* image, const __tag_rect* rect, const MBITMAP* pattern, int32_t opacity,
                            uint32_t inside, MdShadowProgress report, void* user) {
    Progress progress(report, user);
    if (!image || !rect) return progress.finish(kBadArgument);
    if (pattern == image) return kOk;
    if (rect->right < rect->left || rect->bottom < rect->top) return kBadArgument;
    const MBITMAP& colors = patternOr(pattern);
    if (const Result result = checkColours(*image, colors)) return progress.finish(result);
    const int32_t weight = weightOf(opacity);
    if (weight == 0) return kOk;

    const __tag_rect all = boundsOf(*image), shown = intersect(*rect, all);
    __tag_rect areas[4] = {shown, {}, {}, {}};
    // The pattern starts at the rectangle's own corner even if that lies outside the image. With
    // left at -5, column 0 takes the pattern's column 5.
    tagPOINT origins[4] = {{rect->left, rect->top}, {}, {}, {}};
    if (!inside) {
        if (rect->right < 1 || rect->left >= all.right || rect->bottom < 1 || rect->top >= all.bottom)
            return kBadArgument;
        const __tag_rect hole = {std::max(rect->left, 0), std::max(rect->top, 0), std::min(rect->right, all.right),
                                 std::min(rect->bottom, all.bottom)};
        if (hole.top >= hole.bottom && hole.left >= hole.right) return kBadArgument;
        // Full-width strips above and below, then the sides between them. They must not overlap,
        // or the shared pixels would be mixed twice. In a 100x80 image around (20, 10, 60, 50)
        // they are rows 0 to 10, rows 50 to 80, and columns 0 to 20 and 60 to 100 of rows 10 to
        // 50. The pattern starts anew in each strip.
        areas[0] = {0, 0, all.right, hole.top};
        areas[1] = {0, hole.bottom, all.right, all.bottom};
        areas[2] = {0, hole.top, hole.left, hole.bottom};
        areas[3] = {hole.right, hole.top, all.right, hole.bottom};
        for (int i = 0; i < 4; ++i) origins[i] = {areas[i].left, areas[i].top};
    }

    int64_t rows = 0, done = 0;
    for (const __tag_rect& area : areas) rows += heightOf(area);
    // Zero when no area has rows, but then the loop that divides by it never runs.
    const int64_t rowsPerStep = (rows + 99) / 100;
    const Brush brush(*image, colors, weight);
    for (int i = 0; i < 4; ++i)
        for (int32_t y = areas[i].top; y < areas[i].bottom; ++y) {
            if (++done % rowsPerStep == 0) progress.step();
            for (int32_t x = areas[i].left; x < areas[i].right; ++x)
                brush.paint(x, y, int64_t{x} - origins[i].x, int64_t{y} - origins[i].y);
        }
    return progress.finish(kOk);
}
