/*
 * Shrinks a picture while holding just one row of column sums. Each line is added to them, weighed
 * by how many of its parts fall into the row that grows. A full row is then averaged across the
 * columns and written, and the sums start again from zero. begin must succeed before the first
 * add, and the last line closes its row even if that is not full.
 */
#include "imagelib/pixels/area_means.h"

#include <algorithm>
#include <new>

#include "imagelib/pixels/wide_registers.h"

// Lengths are counted in parts that both grids share: a pixel of the picture has `to` of them, and a new one `from`.

namespace {

ZEL_WIDE void addBytes(uint32_t* __restrict sums, const uint8_t* __restrict line, uint32_t part, size_t count) {
    for (size_t i = 0; i < count; ++i) sums[i] += part * line[i];
}

// Transparent pixels count a little, so that places without any others keep a colour.
ZEL_WIDE void addWeighed(uint32_t* __restrict sums, uint32_t* __restrict weights, const uint8_t* __restrict line,
                         uint32_t part, size_t pixels, size_t alphaByte) {
    // Colours are weighed by alpha and part, alpha itself by the part alone. The weights become
    // the divisor of the colours in writeRow.
    for (size_t i = 0; i < pixels; ++i) {
        const uint32_t alpha = line[4 * i + alphaByte], weight = part * (alpha ? alpha : 1);
        for (size_t k = 0; k < 4; ++k) sums[4 * i + k] += k == alphaByte ? part * alpha : weight * line[4 * i + k];
        weights[i] += weight;
    }
}

}  // namespace

// Rounds up: with {2, 1}, a length of 3 gives (3 + 1) / 2 = 2.
int32_t AreaMeans::Ratio::of(int32_t length) const {
    return static_cast<int32_t>((int64_t{length} * to + from - 1) / from);
}

Result AreaMeans::begin(__tag_size picture, Ratio across, Ratio down, Pixel pixel, uint8_t* target, int32_t pitch) {
    const auto reduces = [](const Ratio& ratio) { return ratio.to > 0 && ratio.to <= ratio.from; };
    // A column's sums have 32 bits.
    const bool hasAlpha = pixel.alpha >= 0;
    // A row gathers at most down.from parts, each worth up to 255, or 255 * 255 with alpha. So the
    // limit is 16843009 parts without alpha and 66051 with it.
    const int32_t mostParts = hasAlpha ? 0xFFFFFFFF / (255 * 255) : 0xFFFFFFFF / 255;
    if (picture.cx < 1 || picture.cy < 1 || !reduces(across) || !reduces(down) || down.from > mostParts ||
        pixel.bytes < 1 || pixel.bytes > 4 || (hasAlpha && pixel.bytes != 4) || !target)
        return kBadArgument;
    m_picture = picture;
    m_across = across;
    m_down = down;
    m_pixel = pixel;
    m_target = target;
    m_pitch = pitch;
    m_lines = 0;
    m_covered = 0;
    // Must start zeroed, since lines are only ever added. Alpha takes one more number for each
    // pixel.
    m_sums.reset(new (std::nothrow)
                     uint32_t[static_cast<size_t>(picture.cx) * static_cast<size_t>(pixel.bytes + hasAlpha)]());
    return m_sums ? kOk : kNoMemory;
}

void AreaMeans::add(const uint8_t* line) {
    if (m_lines == m_picture.cy) return;
    const auto whole = static_cast<uint32_t>(m_down.to), row = static_cast<uint32_t>(m_down.from);
    // A line has no more parts than a row, so it reaches into two rows at most. With {3, 2} a row
    // takes 3 parts and a line has 2: the first line gives 2, the second 1 and 1, the third 2.
    const uint32_t part = std::min(whole, row - m_covered);
    addPart(line, part);
    ++m_lines;
    if (m_covered == row || m_lines == m_picture.cy) writeRow();
    if (part == whole) return;
    // The rest belongs to the next row.
    addPart(line, whole - part);
    // The rest is always less than a full row, so only the end of the picture writes it here.
    if (m_lines == m_picture.cy) writeRow();
}

void AreaMeans::addPart(const uint8_t* line, uint32_t part) {
    const auto pixels = static_cast<size_t>(m_picture.cx);
    if (m_pixel.alpha < 0)
        addBytes(m_sums.get(), line, part, pixels * static_cast<size_t>(m_pixel.bytes));
    else
        addWeighed(m_sums.get(), m_sums.get() + 4 * pixels, line, part, pixels, static_cast<size_t>(m_pixel.alpha));
    m_covered += part;
}

void AreaMeans::writeRow() {
    const auto bytes = static_cast<size_t>(m_pixel.bytes), pixels = static_cast<size_t>(m_picture.cx);
    const uint32_t* const weights = m_pixel.alpha < 0 ? nullptr : m_sums.get() + 4 * pixels;
    // A new pixel begins in a column, behind so many of its parts.
    struct Border {
        size_t column = 0;
        uint32_t parts = 0;
    };
    const auto whole = static_cast<uint32_t>(m_across.to), step = static_cast<uint32_t>(m_across.from);
    uint8_t* to = m_target;
    for (Border left, right; left.column < pixels; left = right) {
        // With {3, 2} the step is 1 column and 1 part. Borders lie at column 0, at column 1 behind
        // 1 part, and at column 3 after the carry.
        right.column = left.column + step / whole;
        right.parts = left.parts + step % whole;
        if (right.parts >= whole) right = {right.column + 1, right.parts - whole};
        // Ends the last pixel at the picture's edge, so that its mean divides by what is there and
        // no column behind the end is read.
        if (right.column >= pixels) right = {pixels, 0};
        const auto sumOf = [&](const uint32_t* sums, size_t distance) {
            uint64_t sum = 0;
            for (size_t x = left.column; x < right.column; ++x) sum += sums[x * distance];
            // Takes off what the left column gave to the pixel before. For columns 0, 90, 60 and
            // {3, 2}, the second pixel has (90 + 60) * 2 - 90 = 210 over a width of 3, which is
            // 70.
            sum = sum * whole - uint64_t{left.parts} * sums[left.column * distance];
            return static_cast<double>(right.parts ? sum + uint64_t{right.parts} * sums[right.column * distance] : sum);
        };
        const uint64_t width = (right.column - left.column) * uint64_t{whole} + right.parts - left.parts;
        // Needs m_covered before it is reset below. Each part weighs at least 1, so the weights
        // cannot add up to 0.
        const double share = 1 / static_cast<double>(width * m_covered),
                     colorShare = weights ? 1 / sumOf(weights, 1) : share;
        for (size_t k = 0; k < bytes; ++k)
            *to++ = static_cast<uint8_t>(
                sumOf(m_sums.get() + k, bytes) * (static_cast<int>(k) == m_pixel.alpha ? share : colorShare) + 0.5);
    }
    std::fill_n(m_sums.get(), pixels * (bytes + (weights != nullptr)), 0);
    m_target += m_pitch;
    m_covered = 0;
}
