/*
 * Runs an effect over a picture that arrives in bands from the top down, and reports which area
 * each band completes. Run::take chooses between runPoint, for effects that read just the pixel
 * itself, and runWindow, which keeps copies of source rows for those that read neighbours. Both go
 * through runBand, which calls the effect directly or by way of a 24-bit copy. The last area, the
 * next output row, the stored rows and a kept chroma row carry over between bands; a band that
 * doesn't follow on from the last one starts afresh.
 */
#include "imagelib/effects/bands.h"

#include <cstring>
#include <limits>

#include "imagelib/effects/pixel_rows.h"
#include "platform/rect.h"

namespace effects {

namespace {

uintptr_t columnsBytes(const Cell& cell, int32_t left, int32_t right) {
    return static_cast<uintptr_t>(cell.endColumn(right) - cell.firstColumn(left)) * static_cast<uintptr_t>(cell.bytes);
}

uintptr_t firstByte(const Cell& cell, int32_t left) {
    return static_cast<uintptr_t>(cell.firstColumn(left)) * static_cast<uintptr_t>(cell.bytes);
}

// Planes that the effect has left alone.
void finishPlanes(const Stage& stage, const Band& band) {
    for (int p = 0; p < 3; ++p) {
        const PlaneRule rule = p == 0 ? stage.luma : stage.chroma;
        const Cell cell = cellOf(stage.layout, p);
        if (rule == PlaneRule::Written || !cell.bytes) continue;
        const uintptr_t before = firstByte(cell, band.area.left);
        const size_t bytes = columnsBytes(cell, band.area.left, band.area.right);
        // In a pair V comes first and U second, so two-byte cells alternate between the two
        // values. One-byte cells use the first entry alone.
        const uint8_t fill[2] = {p == 2 ? stage.fillV : stage.fillU, stage.fillU};
        for (int32_t row = cell.firstRow(band.area.top); row < cell.endRow(band.area.bottom); ++row) {
            uint8_t* const to = band.to[p][row] + before;
            // Source and target may be the same memory, hence memmove.
            if (rule == PlaneRule::Copied)
                std::memmove(to, band.from[p][row] + before, bytes);
            else
                for (size_t i = 0; i < bytes; ++i) to[i] = fill[cell.bytes == 2 ? i % 2 : 0];
        }
    }
}

}  // namespace

// Divides before it multiplies, so x = 5 with pairs for two pixels gives 5 / 2 * 2 = 4, the start
// of the pair. The unsigned arithmetic wraps, which keeps a negative pitch correct once the offset
// is added to an address.
uintptr_t offsetOf(const PixelLayout& layout, int plane, int64_t x, int64_t y, ptrdiff_t pitch) {
    const Cell cell = cellOf(layout, plane == 1 && isSemiPlanar(layout) ? 2 : plane);
    return static_cast<uintptr_t>(y / cell.down) * static_cast<uintptr_t>(pitch) +
           static_cast<uintptr_t>(x / cell.across * cell.bytes);
}

// The planes begin at pixel (x, y), but the address is moved back so that rows and columns can be
// counted from the picture's corner. It may then lie outside the buffer, which is why it is kept
// as an integer and not as a pointer.
Surface::Surface(const PixelLayout& layout, const MIPPlanes& planes, int64_t x, int64_t y) {
    for (int p = 0; p < layout.planeCount; ++p) {
        // Both chroma planes of a semi-planar picture share the second pitch.
        pitch[p] = planes.pitch[p == 2 && isSemiPlanar(layout) ? 1 : p];
        plane[p] = reinterpret_cast<uintptr_t>(planes.plane[p]) - offsetOf(layout, p, x, y, pitch[p]);
    }
}

// What the surface held at the first position is found at the second one afterwards. runWindow
// uses it to put the first finished pixel at the start of the caller's band.
Surface Surface::moved(const PixelLayout& layout, int32_t fromX, int32_t fromY, int32_t toX, int32_t toY) const {
    Surface result = *this;
    for (int p = 0; p < layout.planeCount; ++p)
        result.plane[p] += offsetOf(layout, p, fromX, fromY, pitch[p]) - offsetOf(layout, p, toX, toY, pitch[p]);
    return result;
}

void Surface::getRows(const PixelLayout& layout, int32_t height, Rows (&rows)[3]) const {
    for (int p = 0; p < layout.planeCount; ++p) rows[p] = {plane[p], pitch[p], 0, cellOf(layout, p).endRow(height) - 1};
}

void Run::restart() {
    m_running = false;
    // No chroma row is kept, as rows count from 0.
    m_sharedRow = -1;
    for (Store& store : m_store) store = {};
}

void Run::releaseMemory() {
    // Comes first, so that no store points into memory that is gone.
    restart();
    m_memory.release();
}

// A band follows on if it has the same columns and begins where the last one ended.
bool Run::goesOn(const Rect& area) const {
    return m_running && area.top == m_last.bottom && area.left == m_last.left && area.right == m_last.right;
}

// A row is finished once the rows below it that the window needs have arrived, so the output lags
// behind until the last band brings the rest. With height 100, 3 rows below and bands 0 to 50 and
// 50 to 100, the outputs are 0 to 47 and 47 to 100.
Rect Run::outputOf(const Rect& area) const {
    const auto limited = [](int64_t value, int32_t from, int32_t to) {
        return static_cast<int32_t>(std::clamp<int64_t>(value, from, to));
    };
    const Size& image = stage.image;
    Rect output = area;
    output.top = m_next;
    output.bottom =
        area.bottom >= image.height ? image.height : limited(int64_t{area.bottom} - window.below, m_next, image.height);
    // Where the band stops short of the picture's side, the neighbours beyond it don't come, so
    // the output is narrower there.
    if (area.left > 0) output.left = limited(int64_t{area.left} + window.left, 0, image.width);
    if (area.right < image.width) output.right = limited(int64_t{area.right} - window.right, output.left, image.width);
    // An area narrower than the window gives an empty output, not a negative width.
    output.right = std::max(output.right, output.left);
    return output;
}

Result Run::take(const Rect& area, const Surface& to, const Surface& from, const Placed* picture, const Placed* mask,
                 Rect* given) {
    if (!goesOn(area)) {
        restart();
        // Below the picture's top the rows above are missing, so the output starts later: a band
        // from row 20 with 3 rows above begins at 23.
        m_next = area.top == 0
                     ? 0
                     : static_cast<int32_t>(std::min<int64_t>(int64_t{area.top} + window.above, stage.image.height));
        if (stage.state) stage.state->beginPicture();
        m_running = true;
    }
    Band band;
    // call keeps the whole output, while area is cut into strips further on.
    band.area = band.call = outputOf(area);
    band.picture = picture;
    band.mask = mask;
    *given = band.area;
    Result result;
    if (window.isPoint()) {
        to.getRows(layout, stage.image.height, band.to);
        from.getRows(layout, stage.image.height, band.from);
        result = runPoint(band);
    } else {
        result = runWindow(area, to, from, band);
    }
    m_last = area;
    // The next output starts where this one ended, which leaves no gap and no overlap.
    m_next = given->bottom;
    return result;
}

// Reads straight from the caller's memory. The trouble is a chroma row whose pixel rows fall into
// two bands: in place, the first band overwrites it before the second has read it. So the first
// band keeps a copy, and the second one reads that.
Result Run::runPoint(Band& band) {
    const Rect& area = band.area;
    const Cell cell = cellOf(layout, 2);
    const size_t bytes = columnsBytes(cell, area.left, area.right);
    // Two rows of both planes: the one that the last band kept, and the one for the next.
    const auto kept = [&](int plane, int slot) {
        return m_memory.data() + (static_cast<size_t>(slot) * 2 + (plane == 2)) * bytes;
    };
    if (m_sharedRow >= 0) {
        for (int p = 1; p < 3; ++p) {
            band.from[p].movedRow = m_sharedRow;
            // Moved back by the band's first column, so the copy is addressed with the same
            // columns as the picture.
            band.from[p].moved = reinterpret_cast<uintptr_t>(kept(p, m_sharedSlot)) - firstByte(cell, area.left);
        }
        // The pairs were copied as plane 2, and U is the byte after V.
        if (isSemiPlanar(layout)) band.from[1].moved = band.from[2].moved + 1;
    }
    const int32_t last = area.bottom / cell.down;
    // A bottom of 5 with two rows to a cell cuts chroma row 2, which rows 4 and 5 share. A row
    // that is kept already must not be copied again, since an earlier band may have changed it.
    if (area.bottom % cell.down && area.bottom < stage.image.height && last != m_sharedRow) {
        if (!m_memory.reserve(4 * bytes)) return kNoMemory;
        // The other slot, because this band may still read the row kept by the last one.
        m_sharedSlot ^= 1;
        m_sharedRow = last;
        // Has to happen before runBand, which may overwrite the row.
        for (int p = 1; p < 3; ++p)
            if (cellOf(layout, p).bytes)
                std::memcpy(kept(p, m_sharedSlot), band.from[p][last] + firstByte(cell, area.left), bytes);
    }
    return runBand(band);
}

// Lets the effect read from stored copies, since in place the rows around a pixel may be
// overwritten already, and rows of earlier bands are not read again from the caller. The output is
// made in strips: drop the rows that are done with, store the ones that the strip needs, run.
Result Run::runWindow(const Rect& area, const Surface& to, const Surface& from, Band& band) {
    const Rect output = band.area;
    if (output.left >= output.right) return kOk;
    if (!m_store[0].data) ZEL_TRY(openStore(area));

    // What a band gives begins at its first pixel, whatever rows of the picture they are.
    to.moved(layout, area.left, area.top, output.left, output.top).getRows(layout, stage.image.height, band.to);
    // Has to agree with openStore, which makes room for one strip and the rows around it.
    const int64_t strip = std::max<int64_t>(kStripHeight, int64_t{window.above} + window.below);
    while (band.area.top < output.bottom) {
        band.area.bottom = static_cast<int32_t>(std::min<int64_t>(band.area.top + strip, output.bottom));
        // Dropping comes first, as it makes the room that storeRows fills.
        dropRows(int64_t{band.area.top} - window.above);
        storeRows(area, from, int64_t{band.area.bottom} + window.below);
        for (int p = 0; p < layout.planeCount; ++p) {
            // The U of a semi-planar picture lies in the store of plane 2, one byte further on.
            const int pairs = p == 1 && isSemiPlanar(layout);
            const Store& store = m_store[p + pairs];
            const Cell cell = cellOf(layout, p + pairs);
            band.from[p].pitch = static_cast<ptrdiff_t>(store.pitch);
            // Chosen so that the picture's own row and column numbers lead into the store,
            // although that begins at store.first.
            band.from[p].origin = reinterpret_cast<uintptr_t>(store.data) - firstByte(cell, area.left) -
                                  static_cast<uintptr_t>(store.first) * store.pitch + static_cast<uintptr_t>(pairs);
            band.from[p].first = store.first;
            band.from[p].last = store.end - 1;
        }
        ZEL_TRY(runBand(band));
        band.area.top = band.area.bottom;
    }
    if (area.bottom >= stage.image.height) {
        m_memory.release();
        for (Store& store : m_store) store = {};
        return kOk;
    }
    // Keeps what the next band will look back on: the rows above its first output row, and the
    // rest of this band. Until then the caller may have overwritten them.
    dropRows(int64_t{output.bottom} - window.above);
    storeRows(area, from, area.bottom);
    return kOk;
}

// A picture has fewer rows than some windows ask for.
Result Run::openStore(const Rect& area) {
    const int64_t around = int64_t{window.above} + window.below;
    const int64_t height = std::min<int64_t>(stage.image.height, around + std::max<int64_t>(kStripHeight, around));
    uint64_t total = 0;
    uint64_t sizes[3] = {};
    for (int p = 0; p < layout.planeCount; ++p) {
        const Cell cell = cellOf(layout, p);
        m_store[p].pitch = columnsBytes(cell, area.left, area.right);
        m_store[p].first = m_store[p].end = cell.firstRow(area.top);
        // Up to two more rows are needed when cells are cut at the top and bottom, and one for the
        // chroma row that storeRows takes ahead.
        const uint64_t rows = std::min<uint64_t>(static_cast<uint64_t>(cell.endRow(stage.image.height)),
                                                 static_cast<uint64_t>(height) / static_cast<uint64_t>(cell.down) + 3);
        // A quarter of the range for each plane, so the sum of three can't overflow. The check for
        // a pitch of 0 keeps planes without bytes out of the division.
        constexpr uint64_t kMost = std::numeric_limits<size_t>::max() / 4;
        if (m_store[p].pitch && rows > kMost / m_store[p].pitch) return kNoMemory;
        sizes[p] = rows * m_store[p].pitch;
        total += sizes[p];
    }
    if (!m_memory.reserve(static_cast<size_t>(total))) return kNoMemory;
    uint8_t* data = m_memory.data();
    for (int p = 0; p < layout.planeCount; ++p) {
        m_store[p].data = data;
        data += sizes[p];
    }
    return kOk;
}

// Copies the rows up to bottom that aren't stored yet, as far as the band has brought them.
// store.end moves along, so a row is copied once and a later call goes on from there.
void Run::storeRows(const Rect& area, const Surface& from, int64_t bottom) {
    const auto luma = static_cast<int32_t>(std::min<int64_t>(bottom, area.bottom));
    for (int p = 0; p < layout.planeCount; ++p) {
        const Cell cell = cellOf(layout, p);
        if (!cell.bytes) continue;
        Store& store = m_store[p];
        // In place, the output's chroma rows can run one ahead.
        const int32_t end = std::min(cell.endRow(luma) + (cell.down > 1), cell.endRow(area.bottom));
        for (; store.end < end; ++store.end) {
            const uintptr_t row =
                from.plane[p] + static_cast<uintptr_t>(from.pitch[p]) * static_cast<uintptr_t>(store.end);
            std::memcpy(store.data + static_cast<size_t>(store.end - store.first) * store.pitch,
                        reinterpret_cast<const uint8_t*>(row + firstByte(cell, area.left)), store.pitch);
        }
    }
}

void Run::dropRows(int64_t top) {
    for (int p = 0; p < layout.planeCount; ++p) {
        Store& store = m_store[p];
        // Limited to the rows in the store, so a top above them drops nothing and one below them
        // empties it.
        const int32_t first = std::clamp(static_cast<int32_t>(std::max<int64_t>(top, 0) / cellOf(layout, p).down),
                                         store.first, store.end);
        // The rows that stay move to the front, and both ranges may overlap. Row numbers remain
        // those of the picture; just store.first changes.
        std::memmove(store.data, store.data + static_cast<size_t>(first - store.first) * store.pitch,
                     static_cast<size_t>(store.end - first) * store.pitch);
        store.first = first;
    }
}

// Calls the effect directly if it works in the picture's own layout. Otherwise the band goes
// through 24-bit copies, strip by strip.
Result Run::runBand(const Band& band) {
    if (isEmpty(band.area)) return kOk;
    if (stage.layout.colorId == layout.colorId) {
        const Result result = MIPEffectProcess_C(stage, band);
        if (result == kOk) finishPlanes(stage, band);
        return result;
    }
    // A copy of some rows stays in the processor's cache.
    const int32_t height = window.isPoint() ? kStripHeight : heightOf(band.area);
    Band strip = band;
    for (; strip.area.top < band.area.bottom; strip.area.top = strip.area.bottom) {
        // The height is limited before top is added, so the sum can't run past the band or
        // overflow.
        strip.area.bottom = std::min(band.area.bottom - strip.area.top, height) + strip.area.top;
        ZEL_TRY(runIn24Bits(strip));
    }
    return kOk;
}

// The effect gets a copy of all that it may read, and its colours go back into the caller's pixels.
Result Run::runIn24Bits(const Band& band) {
    const Rect& area = band.area;
    const auto [width, height] = stage.image;
    const auto within = [](int64_t value, int32_t size) {
        return static_cast<int32_t>(std::clamp<int64_t>(value, 0, size));
    };
    // The area and the window around it, cut off at the picture's sides.
    const Rect read = {
        within(int64_t{area.left} - window.left, width), within(int64_t{area.top} - window.above, height),
        within(int64_t{area.right} + window.right, width), within(int64_t{area.bottom} + window.below, height)};
    // One block holds the source copy with the output rows behind it. For rows 10 to 20 and a
    // window of 2 above and below, that is 8 to 22, so 14 rows and then 10 more.
    const uint64_t pitch = 3 * static_cast<uint64_t>(widthOf(read)),
                   rows = static_cast<uint64_t>(heightOf(read)) + static_cast<uint64_t>(heightOf(area));
    Block memory;
    if (rows > PTRDIFF_MAX / pitch || !memory.reserve(static_cast<size_t>(rows * pitch))) return kNoMemory;
    // Both parts start at column read.left and are addressed with the picture's coordinates, so
    // the effect needn't know that it works on a copy.
    const auto rowsFrom = [&](int64_t row, int32_t top, int32_t bottom) {
        const auto bytes = static_cast<uintptr_t>(pitch);
        const auto first = reinterpret_cast<uintptr_t>(memory.data()) + static_cast<uintptr_t>(row) * bytes;
        return Rows{first - static_cast<uintptr_t>(top) * bytes - static_cast<uintptr_t>(read.left) * 3,
                    static_cast<ptrdiff_t>(pitch), top, bottom - 1};
    };
    Band colors = band;
    colors.from[0] = rowsFrom(0, read.top, read.bottom);
    colors.to[0] = rowsFrom(heightOf(read), area.top, area.bottom);
    const auto at = [](const Rows& rows, const PixelRow& row) { return rows[row.y] + 3 * static_cast<size_t>(row.x); };
    PixelRow row;
    for (row.y = read.top; row.y < read.bottom; ++row.y)
        for (row.x = read.left; row.x < read.right; row.x += row.count) {
            // A PixelRow holds a limited number of pixels, so wide rows are taken in pieces.
            row.count = std::min(read.right - row.x, PixelRow::kMost);
            readColors(layout, row, band.from[0][row.y]);
            joinPixels(stage.layout, row, at(colors.from[0], row));
        }
    ZEL_TRY(MIPEffectProcess_C(stage, colors));
    // Has to come before the colours are taken out of the copy, since it fills in what the effect
    // left alone there.
    finishPlanes(stage, colors);
    return changeColorRows(layout, band, [&](PixelRow& row) { splitPixels(stage.layout, row, at(colors.to[0], row)); });
}

}  // namespace effects
