#pragma once

#include "imagelib/effects/pixel_drivers.h"

// The fast twins of changeColors: effects get runs of pixels as rows of bytes, which compilers turn into vector code.
namespace effects {

// Pixels of one line, from column x on.
struct PixelRow {
    static constexpr int32_t kMost = 256;

    alignas(32) uint8_t c[3][kMost];   // red, green and blue, or luma alone
    alignas(32) uint8_t other[kMost];  // a fourth byte, which comes back as it was
    int32_t count, x, y;

    Pixel at(int32_t i) const { return {{c[0][i], c[1][i], c[2][i]}}; }
};

// Splits packed pixels and joins them again.
void splitPixels(const PixelLayout& layout, PixelRow& row, const uint8_t* from);
void joinPixels(const PixelLayout& layout, const PixelRow& row, uint8_t* to);

// Red, green and blue of packed pixels in any layout, from a line of the picture.
void readColors(const PixelLayout& layout, PixelRow& row, const uint8_t* line);

// Looks up red, green and blue.
void lookUp(const ChannelTables& tables, PixelRow& row);
void lookUp(const Table& table, PixelRow& row);

// Luma and chroma have a sample for each pixel of the row.
void splitYuv(Yuv10, PixelRow& row, const uint8_t* luma, const uint8_t* u, const uint8_t* v);
void splitYuv(Yuv10Floor, PixelRow& row, const uint8_t* luma, const uint8_t* u, const uint8_t* v);
void splitYuv(Yuv8Floor, PixelRow& row, const uint8_t* luma, const uint8_t* u, const uint8_t* v);
void splitYuv(Yuv8, PixelRow& row, const uint8_t* luma, const uint8_t* u, const uint8_t* v);
void joinLuma(Yuv10, const PixelRow& row, uint8_t* luma);
void joinLuma(Yuv8Floor, const PixelRow& row, uint8_t* luma);
void joinLuma(Yuv8, const PixelRow& row, uint8_t* luma);
inline void joinLuma(Yuv10Floor, const PixelRow& row, uint8_t* luma) { joinLuma(Yuv10(), row, luma); }

inline bool isYuv420(const PixelLayout& layout) {
    const Cell chroma = cellOf(layout, 2);
    return layout.planeCount == 3 && chroma.across == 2 && chroma.down == 2;
}
// Red, green and blue are whole bytes, or have 5, 6 and 5 bits.
inline bool hasColorRows(const PixelLayout& layout) {
    return isRgb(layout) ? hasByteSamples(layout) || is565(layout) : isYuv420(layout);
}

// Calls change(row) with red, green and blue, whatever the layout. Pixels that share their chroma get that of the first
// one.
template <class Yuv = Yuv10, class Change>
Result changeColorRows(const PixelLayout& layout, const Band& band, const Change& change) {
    PixelRow row;
    if (!hasColorRows(layout)) {
        row.count = 1;
        return changeColors<Yuv>(layout, band, [&](Pixel& pixel, int32_t x, int32_t y) {
            row.x = x;
            row.y = y;
            for (int k = 0; k < 3; ++k) row.c[k][0] = static_cast<uint8_t>(pixel.c[k]);
            change(row);
            for (int k = 0; k < 3; ++k) pixel.c[k] = row.c[k][0];
        });
    }
    const Rect& area = band.area;
    if (isRgb(layout)) {
        const auto bytes = static_cast<size_t>(layout.sampleBytes[0]);
        for (row.y = area.top; row.y < area.bottom; ++row.y)
            for (row.x = area.left; row.x < area.right; row.x += row.count) {
                row.count = std::min(area.right - row.x, PixelRow::kMost);
                const size_t offset = static_cast<size_t>(row.x) * bytes;
                splitPixels(layout, row, band.from[0][row.y] + offset);
                change(row);
                joinPixels(layout, row, band.to[0][row.y] + offset);
            }
        return kOk;
    }
    // In place, chroma is gone after the first line that shares it, so both lines of a cell are done together.
    const Cell cell = cellOf(layout, 2);
    const auto step = static_cast<size_t>(cell.bytes);
    uint8_t u[PixelRow::kMost], v[PixelRow::kMost];
    for (int32_t line = cell.firstRow(area.top); line < cell.endRow(area.bottom); ++line)
        for (row.x = area.left; row.x < area.right; row.x += row.count) {
            row.count = std::min(area.right - row.x, PixelRow::kMost - row.x % 2);
            for (int32_t i = 0; i < row.count; ++i) {
                const size_t column = static_cast<size_t>((row.x + i) / 2) * step;
                u[i] = band.from[1][line][column];
                v[i] = band.from[2][line][column];
            }
            const int32_t first = std::max(2 * line, area.top);
            for (row.y = first; row.y <= cell.lastY(line, area.bottom); ++row.y) {
                splitYuv(Yuv(), row, band.from[0][row.y] + row.x, u, v);
                change(row);
                joinLuma(Yuv(), row, band.to[0][row.y] + row.x);
                if (row.y != first) continue;
                for (int32_t i = 0; i < row.count; i += 2 - (row.x + i) % 2) {
                    const size_t column = static_cast<size_t>((row.x + i) / 2) * step;
                    const Pixel rgb = row.at(i);
                    band.to[1][line][column] = static_cast<uint8_t>(Yuv::u(rgb));
                    band.to[2][line][column] = static_cast<uint8_t>(Yuv::v(rgb));
                }
            }
        }
    return kOk;
}

// The same for effects that make each pixel by itself: calls change(pixel, x, y), and so is the twin of changeColors.
template <class Yuv = Yuv10, class Change>
Result changeEachColor(const PixelLayout& layout, const Band& band, const Change& change) {
    return changeColorRows<Yuv>(layout, band, [&](PixelRow& row) {
        for (int32_t i = 0; i < row.count; ++i) {
            Pixel pixel = row.at(i);
            change(pixel, row.x + i, row.y);
            for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(pixel.c[k]);
        }
    });
}

// Calls change(row) with the first plane's samples, and leaves the others alone.
template <class Change>
Result changeLumaRows(const PixelLayout& layout, const Band& band, const Change& change) {
    if (isRgb(layout) || isPackedYuv(layout)) return kUnsupported;
    const Rect& area = band.area;
    PixelRow row;
    for (row.y = area.top; row.y < area.bottom; ++row.y)
        for (row.x = area.left; row.x < area.right; row.x += row.count) {
            row.count = std::min(area.right - row.x, PixelRow::kMost);
            std::copy_n(band.from[0][row.y] + row.x, row.count, row.c[0]);
            change(row);
            std::copy_n(row.c[0], row.count, band.to[0][row.y] + row.x);
        }
    return kOk;
}

// Calls change(row, channels) with red, green and blue, or with luma alone.
template <class Change>
Result changeChannelRows(const PixelLayout& layout, const Band& band, const Change& change) {
    if (isRgb(layout)) return changeColorRows(layout, band, [&](PixelRow& row) { change(row, 3); });
    return changeLumaRows(layout, band, [&](PixelRow& row) { change(row, 1); });
}

}  // namespace effects
