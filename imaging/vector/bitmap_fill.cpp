/*
 * Colours pixels from a bitmap. InitCoordinates inverts the matrix once and must succeed before
 * anything is drawn. After that, each pixel is led back to a place in the picture, read there as
 * one pixel or a mix of four, and then passed through the colour transform and the channel order
 * of the target. The fill refers to the brush and copies nothing from it, so the brush must
 * outlive it.
 */
#include <new>
#include <utility>

#include "imaging/vector/fill_style.h"

namespace {

// Repeats a picture without end, or stretches its border pixels outwards.
class GFillStyleBmp final : public GFillStyle {
public:
    GFillStyleBmp(const GBmpBrush& brush, const Setup& setup)
        : GFillStyle(setup.mode), m_brush(brush), m_bitmap(brush.bitmap), m_swapRedBlue(setup.swapRedBlue) {}

    // False: the matrix has no inverse.
    bool InitCoordinates(const GMatrix& toPixels) {
        // A copy, because the entries are scaled below and the brush must stay as it is.
        GMatrix matrix = m_brush.matrix ? *m_brush.matrix : GMatrix();
        // Brushes count 20 units for a pixel.
        for (GFixed* entry : {&matrix.a, &matrix.b, &matrix.c, &matrix.d}) *entry = product(*entry, 1638);
        m_step = matrix * toPixels;
        // Splits the translation into whole pixels and a fraction, which has to happen before
        // Reverse replaces the matrix. For 2.25 pixels m_x is 2 and fx is -0.25. The shift rounds
        // down and the mask is never negative, so the two also agree left of 0.
        m_x = m_step.tx >> 15, m_y = m_step.ty >> 15;
        const GFixed fx = -(m_step.tx & (kOne - 1)), fy = -(m_step.ty & (kOne - 1));
        if (!m_step.Reverse()) return false;
        // The inverse applied to the negative fraction gives the place in the picture that belongs
        // to pixel (m_x, m_y).
        m_u = int64_t{product(m_step.a, fx)} + product(m_step.b, fy);
        m_v = int64_t{product(m_step.c, fx)} + product(m_step.d, fy);
        return true;
    }

    // Runs mix the four nearest pixels, single pixels take the nearest.
    void DrawLine(GOffscreen& offscreen, int x, int y, int last) override {
        for (; x <= last; ++x) drawPixel(offscreen, x, y, finished(mixedAt(place(x, y))));
    }
    _GRGBA GetPixel(int x, int y) override {
        const Place p = place(x, y);
        // Half a pixel more turns the rounding down in column and row into rounding to the
        // nearest.
        return finished(read(column(p.u + kOne / 2), row(p.v + kOne / 2)));
    }

private:
    struct Place {
        int64_t u, v;
    };
    Place place(int x, int y) const {
        // Each place is computed afresh from whole pixel distances in 64 bits, so no error adds up
        // along a line.
        const int64_t dx = x - m_x, dy = y - m_y;
        return {m_u + m_step.a * dx + m_step.b * dy, m_v + m_step.c * dx + m_step.d * dy};
    }

    int within(int64_t at, int size) const {
        // With 4 pixels, position -1 becomes 0 when stretched and 3 when tiled. The remainder of a
        // negative number is negative, hence the correction.
        if (m_brush.type != kTiledBrush) return static_cast<int>(std::clamp<int64_t>(at, 0, size - 1));
        const auto rest = static_cast<int>(at % size);
        return rest < 0 ? rest + size : rest;
    }
    int column(int64_t u) const { return within(u >> 15, m_bitmap.width); }
    int row(int64_t v) const { return within(v >> 15, m_bitmap.height); }

    _GRGBA mixedAt(Place p) const {
        const auto isBeyond = [](int64_t at, int size) { return at < 0 || at > (int64_t{size} - 1) * kOne; };
        // Outside the centres of the border pixels in either direction, a stretched picture gives
        // a single border pixel and mixes nothing. A tiled one goes on, and its last column blends
        // with its first.
        if (m_brush.type != kTiledBrush && (isBeyond(p.u, m_bitmap.width) || isBeyond(p.v, m_bitmap.height)))
            return read(column(p.u), row(p.v));
        const int left = column(p.u), right = column(p.u + kOne), top = row(p.v), bottom = row(p.v + kOne);
        const _GRGBA corners[] = {read(left, top), read(right, top), read(left, bottom), read(right, bottom)};
        const int fu = p.u & (kOne - 1), fv = p.v & (kOne - 1);
        const auto mix = [&](uint8_t _GRGBA::*channel) {
            // Mixes downwards on both sides first, then across. From 100 to 200 with a quarter
            // part this gives 125. The result stays between a and b, so it fits a byte.
            const auto between = [](int a, int b, int part) { return ((b - a) * part + a * kOne) >> 15; };
            return static_cast<uint8_t>(between(between(corners[0].*channel, corners[2].*channel, fv),
                                                between(corners[1].*channel, corners[3].*channel, fv), fu));
        };
        return {mix(&_GRGBA::red), mix(&_GRGBA::green), mix(&_GRGBA::blue), mix(&_GRGBA::alpha)};
    }

    // Unknown formats and colours beyond the palette are clear.
    _GRGBA read(int x, int y) const {
        const uint8_t* p = m_bitmap.pixels + int64_t{y} * m_bitmap.pitch + int64_t{x} * m_bitmap.bitsPerPixel / 8;
        // The separate alpha has one byte per pixel and is read at the picture's own coordinates,
        // so it must cover the whole picture.
        const uint8_t alpha = m_brush.alpha ? m_brush.alpha[int64_t{y} * m_brush.alphaPitch + x] : 255;
        const auto wide = [](int bits) { return static_cast<uint8_t>(bits); };
        const int format = m_bitmap.format;
        switch (m_bitmap.bitsPerPixel) {
            case 8: {
                if (format == kYglGrey) return {*p, *p, *p, alpha};
                if ((format != kYgl888 && format != kYgl8888) || *p >= m_bitmap.paletteCount || !m_bitmap.palette)
                    return {};
                // Entries of 3 bytes take their alpha from the brush, entries of 4 bring their
                // own.
                const uint8_t* entry = m_bitmap.palette + *p * (format == kYgl888 ? 3 : 4);
                return {entry[0], entry[1], entry[2], format == kYgl888 ? alpha : entry[3]};
            }
            case 16:
                // The four bits of each channel move to the top and the rest stays 0, so 15
                // becomes 240.
                if (format == kYgl444) return {wide(p[0] << 4), wide(p[1] & 0xF0), wide(p[1] << 4), alpha};
                // Five bits for each channel, with green spread over both bytes. The low three
                // bits are set, so 31 becomes 255 and 0 becomes 7. The brush's alpha is not used
                // here.
                return {wide(p[0] << 1 | 7), wide(p[0] << 6 | 7 | (p[1] & 0xE0) >> 2), wide(p[1] << 3 | 7), 255};
            case 24:
                return {p[0], p[1], p[2], alpha};
            case 32:
                if (format == kYgl8888) return {p[0], p[1], p[2], p[3]};
                return {p[1], p[2], p[3], alpha};
            default:
                return {};
        }
    }

    _GRGBA finished(_GRGBA colour) const {
        // The transform comes first, as it expects red, green and blue in their own places. In the
        // other modes red then carries the brightness.
        if (m_brush.cxform) colour = m_brush.cxform->Transform(colour);
        if (m_mode != kColours)
            colour.red = luminance(colour);
        else if (m_swapRedBlue)
            std::swap(colour.red, colour.blue);
        return colour;
    }

    const GBmpBrush& m_brush;
    const _GBITMAP& m_bitmap;
    const bool m_swapRedBlue;
    int m_x = 0, m_y = 0;      // the pixel at which
    int64_t m_u = 0, m_v = 0;  // this place of the picture lies,
    GMatrix m_step;            // and what a pixel to the right or down adds
};

}  // namespace

GFillStyle* createBitmapFill(const GBmpBrush& brush, const GFillStyle::Setup& setup) {
    const _GBITMAP& bitmap = brush.bitmap;
    // An empty picture must be refused here, because `within` divides by the size and clamps to
    // size - 1.
    if (!bitmap.pixels || bitmap.width <= 0 || bitmap.height <= 0) return nullptr;
    auto* fill = new (std::nothrow) GFillStyleBmp(brush, setup);
    if (fill && fill->InitCoordinates(setup.matrix)) return fill;
    delete fill;
    return nullptr;
}
