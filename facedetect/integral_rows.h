/*
 * Two loops turn rows of bytes into running sums, with an extra top row and left column of zeros.
 * integrate keeps a total for each column in scratch rows behind the image and stores it cut to
 * the element's size; integrateExactly needs no scratch, because it adds the running total of a
 * row to the image row above. A Pixels type changes the pixels before integrate sums or squares
 * them.
 */
#pragma once

// The loops behind all builders of integral images.

#include <cstring>

#include "facedetect/integral.h"

namespace facedetect {

struct WholePixels {
    static constexpr int of(int pixel) { return pixel; }
};

struct SourceRows {
    const uint8_t* pixels;
    int32_t step, width, height;
    const uint8_t* row(int y) const { return pixels + static_cast<ptrdiff_t>(y) * step; }
};

template <class Element>
struct IntegralRows {
    Element* elements;
    int32_t step;  // bytes
    Element* row(int y) const {
        return reinterpret_cast<Element*>(reinterpret_cast<uint8_t*>(elements) + static_cast<ptrdiff_t>(y) * step);
    }
};

// One row more of an integral image. The columns' sums are wider than its elements, and never wrap.
template <class Element, class Column, class ValueOf>
void integrateRow(const uint8_t* source, int width, const ValueOf& valueOf, Column* columns, Element* row) {
    // sum runs along this row only, columns down all rows so far. Rows 1 2 and 3 4 leave columns
    // at 1 3, then at 4 10, so the second call writes 0 4 10.
    Column sum = 0;
    row[0] = 0;
    for (int x = 0; x < width; ++x) {
        sum += static_cast<Column>(valueOf(source[x]));
        columns[x] += sum;
        // A rectangle read back from 16-bit elements is exact while its true sum stays below
        // 65536: 16 x 16 pixels of 255 give 65280.
        row[x + 1] = static_cast<Element>(columns[x]);
    }
}

// 16-bit sums, and 32-bit sums of squares where they have a place.
template <class Pixels, class SquareColumn>
void integrate(const SourceRows& source, const IntegralRows<uint16_t>& sum, const IntegralRows<uint32_t>& squares) {
    const auto width = static_cast<size_t>(source.width);
    // Four-byte totals over two-byte elements take up two rows, provided that the step spans width
    // + 1 elements.
    auto* columns = reinterpret_cast<uint32_t*>(sum.row(source.height + 1));
    std::memset(sum.elements, 0, (width + 1) * sizeof(uint16_t));
    std::memset(columns, 0, width * sizeof(uint32_t));
    const auto value = [](int pixel) { return Pixels::of(pixel); };
    const auto square = [](int pixel) { return gvrt_zf8x32fSqrTab[Pixels::of(pixel)]; };
    if (!squares.elements) {
        for (int y = 0; y < source.height; ++y)
            integrateRow(source.row(y), source.width, value, columns, sum.row(y + 1));
        return;
    }
    auto* squareColumns = reinterpret_cast<SquareColumn*>(squares.row(source.height + 1));
    std::memset(squares.elements, 0, (width + 1) * sizeof(uint32_t));
    std::memset(squareColumns, 0, width * sizeof(SquareColumn));
    for (int y = 0; y < source.height; ++y) {
        integrateRow(source.row(y), source.width, value, columns, sum.row(y + 1));
        integrateRow(source.row(y), source.width, square, squareColumns, squares.row(y + 1));
    }
}

// Sums that the elements hold in full.
template <class Square>
void integrateExactly(const ZFMat& source, const ZFMat& sum, const ZFMat* squares) {
    // Row 0 must be zero before the loop, which reads it as the row above the first.
    std::memset(sum.data, 0, static_cast<size_t>(source.columns + 1) * sizeof(int32_t));
    if (squares) std::memset(squares->data, 0, static_cast<size_t>(source.columns + 1) * sizeof(Square));
    for (int y = 0; y < source.rows; ++y) {
        const uint8_t* pixels = source.row<const uint8_t>(y);
        const int32_t* above = sum.row<int32_t>(y);
        int32_t* below = sum.row<int32_t>(y + 1);
        below[0] = 0;
        for (int32_t x = 0, total = 0; x < source.columns; ++x) {
            total += pixels[x];
            below[x + 1] = above[x + 1] + total;
        }
        if (!squares) continue;
        const Square* squaresAbove = squares->row<Square>(y);
        Square* squaresBelow = squares->row<Square>(y + 1);
        squaresBelow[0] = 0;
        Square total = 0;
        for (int32_t x = 0; x < source.columns; ++x) {
            // With 32 bits this holds 33025 pixels of 255, as each adds 65025.
            total += static_cast<Square>(gvrt_zf8x32fSqrTab[pixels[x]]);
            squaresBelow[x + 1] = squaresAbove[x + 1] + total;
        }
    }
}

}  // namespace facedetect
