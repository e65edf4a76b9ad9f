/*
 * Turns picture rows into plain bytes for filters that work channel by channel, and puts the
 * filtered bytes back. ColorRows points into the picture where samples are whole bytes and unpacks
 * into its own buffer otherwise; ChromaRows spreads shared chroma samples over the pixels they
 * cover. For both, begin sets the columns and must succeed before a row is asked for. Filtered
 * rows return through writeColors, which needs the source row too, for what the colours leave out.
 */
#include "imagelib/effects/neighbour/sample_rows.h"

#include "imagelib/effects/pixel_drivers.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// Columns count from the start of the row, but `to` starts with the pixel at `first`.
template <int kBytes>
void unpackRow(const PixelLayout& layout, const uint8_t* row, int32_t first, int32_t end, uint8_t* to) {
    const PackedPixels<kBytes> pixels(layout);
    for (int32_t x = first; x < end; ++x)
        for (const int32_t value : pixels.unpack(pixels.load(pixels.at(row, x))).c) *to++ = static_cast<uint8_t>(value);
}

// The pixel of `from` is loaded as well, because pack takes from it what the three colours do not
// fill.
template <int kBytes>
void packRow(const PixelLayout& layout, uint8_t* to, const uint8_t* from, const uint8_t* colors, int32_t left,
             int32_t right) {
    const PackedPixels<kBytes> pixels(layout);
    for (int32_t x = left; x < right; ++x, colors += 3)
        pixels.store(pixels.at(to, x),
                     pixels.pack({{colors[0], colors[1], colors[2]}}, pixels.load(pixels.at(from, x))));
}

// 32-bit pixels, but for one byte, which is that of `from`.
ZEL_WIDE void copyBeside(size_t byte, uint8_t* __restrict to, const uint8_t* __restrict from,
                         const uint8_t* __restrict colors, size_t count) {
    // Byte 3 gives 0xFF000000. Counting bytes from the low end fits machines that store the lowest
    // byte first.
    const uint32_t kept = 255u << 8 * byte;
    // The count is in bytes and must be a multiple of 4, as each turn reads and writes a whole
    // pixel.
    for (size_t i = 0; i < count; i += 4) {
        uint32_t color, before;
        std::memcpy(&color, colors + i, 4);
        std::memcpy(&before, from + i, 4);
        color = (color & ~kept) | (before & kept);
        std::memcpy(to + i, &color, 4);
    }
}

}  // namespace

int32_t ColorRows::channelsOf(const PixelLayout& layout) {
    // A 565 pixel has two bytes but unpacks to three channels, so its size would be the wrong
    // answer.
    return isRgb(layout) && !hasByteSamples(layout) ? 3 : layout.sampleBytes[0];
}

Result ColorRows::begin(int32_t first, int32_t end) {
    m_first = first;
    m_end = end;
    // Whole bytes are read in place and need no memory, so for them this cannot fail.
    return hasByteSamples(m_layout) || m_unpacked.reserve(3 * static_cast<size_t>(end - first)) ? kOk : kNoMemory;
}

// The pointer is to the pixel at the first column given to begin, not to column 0. Unpacked rows
// share one buffer, so a filter that needs several rows at once cannot hold on to these pointers.
const uint8_t* ColorRows::operator()(int32_t row) const {
    const uint8_t* const from = m_rows[row];
    const int32_t bytes = m_layout.sampleBytes[0];
    if (hasByteSamples(m_layout)) return from + static_cast<size_t>(m_first) * static_cast<size_t>(bytes);
    (bytes == 2   ? unpackRow<2>
     : bytes == 3 ? unpackRow<3>
                  : unpackRow<4>)(m_layout, from, m_first, m_end, m_unpacked.data());
    return m_unpacked.data();
}

std::array<size_t, 3> colorPlaces(const PixelLayout& layout) {
    if (!hasByteSamples(layout)) return {0, 1, 2};
    // A shift of 16 bits is byte 2. Unpacked rows have a fixed order instead, whatever the layout.
    return {static_cast<size_t>(layout.componentShift[0]) / 8, static_cast<size_t>(layout.componentShift[1]) / 8,
            static_cast<size_t>(layout.componentShift[2]) / 8};
}

void writeColors(const PixelLayout& layout, uint8_t* to, const uint8_t* from, const uint8_t* colors, int32_t left,
                 int32_t right) {
    const int32_t bytes = layout.sampleBytes[0];
    if (!hasByteSamples(layout))
        return (bytes == 2 ? packRow<2> : bytes == 3 ? packRow<3> : packRow<4>)(layout, to, from, colors, left, right);
    // `colors` starts at the pixel `left`, while both picture rows start at column 0 and have to
    // be moved on.
    const size_t before = static_cast<size_t>(left) * static_cast<size_t>(bytes),
                 count = static_cast<size_t>(right - left) * static_cast<size_t>(bytes);
    if (bytes == 4)
        copyBeside(alphaByte(layout), to + before, from + before, colors, count);
    else
        std::memcpy(to + before, colors, count);
}

Result ChromaRows::begin(int32_t first, int32_t end) {
    m_first = first;
    m_end = end;
    return m_pairs.reserve(2 * static_cast<size_t>(end - first)) ? kOk : kNoMemory;
}

const uint8_t* ChromaRows::operator()(int32_t row) const {
    const uint8_t *const u = m_u[m_cell.firstRow(row)], *const v = m_v[m_cell.firstRow(row)];
    uint8_t* to = m_pairs.data();
    // The first column may start inside a cell. With cells two pixels wide and a start at 5,
    // column 2 is written once, for pixel 5, and column 3 twice, for 6 and 7.
    for (int32_t column = m_cell.firstColumn(m_first), x = m_first; x < m_end; ++column) {
        const size_t at = static_cast<size_t>(column) * static_cast<size_t>(m_cell.bytes);
        for (const int32_t last = m_cell.lastX(column, m_end); x <= last; ++x) {
            *to++ = u[at];
            *to++ = v[at];
        }
    }
    return m_pairs.data();
}

}  // namespace effects
