/*
 * Replaces square blocks of a picture by one colour, either their mean or their first pixel. Both
 * effects share setUpMosaic(), which checks the block size and keeps it in the stage's state,
 * where the drawing functions read it. Means come from averagePlane(), plane by plane, for layouts
 * with whole samples, and from mosaicPlain(), pixel by pixel, for others. First pixels go through
 * resample(), which needs to know just where each pixel comes from. Blocks are counted from the
 * picture's corner, not the area's, so bands of one picture fit together.
 */
#include "imagelib/effects/geometry/geometry.h"
#include "imagelib/effects/geometry/resample.h"
#include "imagelib/effects/geometry/states.h"
#include "imagelib/effects/pixel_rows.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

Result setUpMosaic(Stage& stage, void* record) {
    MosaicState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // The limit keeps column sums within 32 bits: 2^24 rows of 255 make 4278190080, just below
    // 2^32.
    constexpr int32_t kLargest = 1 << 24;
    int32_t& size = state->record.size;
    // Sizes below 1 must stop here, because the drawing functions divide by the size.
    if (size < 1) return kBadArgument;
    size = std::min(size, kLargest);
    return kOk;
}

int32_t sizeOf(const Stage& stage) { return static_cast<const MosaicState&>(*stage.state).record.size; }

// --- Mosaic: the mean colour of each block

// Calls visit(place, times) for the samples of a row or column of a block. Beyond the picture lies its last one again,
// so blocks may be much larger than the picture.
struct BlockLine {
    int32_t count, step = 1;  // of pixels
    int32_t shared = 1;       // pixels that have one sample

    // Once a place reaches the last sample, one visit stands for all that remain, so the work is
    // bounded by the picture and not by the block. With count 8, first 16 and last 19, it visits
    // 16, 17 and 18 once and 19 five times.
    template <class Visit>
    void forEach(int32_t first, int32_t last, const Visit& visit) const {
        for (int32_t i = 0; i < count; ++i) {
            const int32_t place = (first + i * step) / shared;
            if (place >= last) return visit(last, count - i);
            visit(place, 1);
        }
    }
};

ZEL_WIDE void addRow(uint32_t* __restrict sums, const uint8_t* __restrict row, uint32_t times, size_t count) {
    for (size_t i = 0; i < count; ++i) sums[i] += row[i] * times;
}

// One plane, whose samples may have several bytes.
Result averagePlane(const Cell& cell, const Rows& to, const Rows& from, const Rect& area, const Size& image,
                    int32_t size) {
    const auto bytes = static_cast<size_t>(cell.bytes);
    const int32_t begin = cell.firstColumn(area.left), end = cell.endColumn(area.right);
    // The columns of all blocks that the area touches.
    const int32_t first = cell.firstColumn(area.left / size * size), lastColumn = cell.endColumn(image.width) - 1,
                  lastRow = cell.endRow(image.height) - 1;
    // In 64 bits, as a coarse block may end far beyond the picture. The last block's end is then
    // cut to the last column, which is also where forEach() stops, so no index passes the end of
    // sums.
    const int64_t blocksEnd = (int64_t{area.right - 1} / size + 1) * size;
    const int32_t last = static_cast<int32_t>(std::min<int64_t>((blocksEnd - 1) / cell.across, lastColumn));
    const size_t summed = static_cast<size_t>(last - first + 1) * bytes,
                 written = static_cast<size_t>(end - begin) * bytes;
    const std::unique_ptr<uint32_t[]> sums(new (std::nothrow) uint32_t[summed]);
    const std::unique_ptr<uint8_t[]> means(new (std::nothrow) uint8_t[written]);
    if (!sums || !means) return kNoMemory;

    // Fills means with one finished output line for the row of blocks that starts at top. Rows are
    // added up first and columns after that, so each source row is read once for a row of blocks.
    const auto average = [&](int32_t top) {
        std::fill_n(sums.get(), summed, 0);
        // The start is rounded down to a whole chroma row. With size 3, top 3 and two rows to a
        // sample, the rows are 1, 1 and 2, where counting from 3 would give 1, 2 and 2.
        BlockLine{size, 1, cell.down}.forEach(top / cell.down * cell.down, lastRow, [&](int32_t row, int32_t times) {
            addRow(sums.get(), from[row] + static_cast<size_t>(first) * bytes, static_cast<uint32_t>(times), summed);
        });
        // Repeated edge samples count in full, so the divisor is size squared even where a block
        // leaves the picture. The largest total, 255 times 2^48, fits in 64 bits.
        const uint64_t samples = static_cast<uint64_t>(size) * static_cast<uint64_t>(size);
        int32_t block = -1;
        uint8_t mean[3] = {};
        for (int32_t column = begin; column < end; ++column) {
            // A chroma sample may lie across two blocks, and the block of its last pixel within
            // the area gets it. Columns ascend, so a mean is worked out just when the block
            // changes.
            if (const int32_t own = cell.lastX(column, area.right) / size; own != block) {
                block = own;
                uint64_t total[3] = {};
                BlockLine{size, 1, cell.across}.forEach(block * size, lastColumn, [&](int32_t x, int32_t times) {
                    for (size_t k = 0; k < bytes; ++k)
                        total[k] +=
                            uint64_t{sums[static_cast<size_t>(x - first) * bytes + k]} * static_cast<uint64_t>(times);
                });
                for (size_t k = 0; k < bytes; ++k) mean[k] = static_cast<uint8_t>(total[k] / samples);
            }
            std::memcpy(&means[static_cast<size_t>(column - begin) * bytes], mean, bytes);
        }
    };
    int32_t block = -1;
    for (int32_t row = cell.firstRow(area.top); row < cell.endRow(area.bottom); ++row) {
        // Rows of one block are alike, so the sums are made again only when a new row of blocks
        // begins. The other rows copy the line that is ready.
        if (const int32_t own = cell.lastY(row, area.bottom) / size; own != block) average((block = own) * size);
        std::memcpy(to[row] + static_cast<size_t>(begin) * bytes, means.get(), written);
    }
    return kOk;
}

Result mosaic(Stage& stage, const Band& band) {
    for (int p = 0; p < stage.layout.planeCount; ++p)
        if (const Cell cell = cellOf(stage.layout, p); cell.bytes)
            ZEL_TRY(averagePlane(cell, band.to[p], band.from[p], band.area, stage.image, sizeOf(stage)));
    return kOk;
}

// Other layouts. Where the size is a power of two, they have always had the mean of every second pixel.
Result mosaicPlain(Stage& stage, const Band& band) {
    const int32_t size = sizeOf(stage), left = band.area.left / size;
    // Size 8 takes pixels 0, 2, 4 and 6 each way, so 16 samples instead of 64. Size 1 is left out,
    // as half of it would be no samples at all.
    const bool isPower = size > 1 && size <= 256 && !(size & (size - 1));
    const BlockLine line = isPower ? BlockLine{size / 2, 2} : BlockLine{size};
    // The latest mean of one column of blocks, and the row of blocks it belongs to. No real row is
    // -1, so the first pixel of a block always triggers the sum.
    struct Block {
        int32_t row = -1;
        Pixel mean;
    };
    const std::unique_ptr<Block[]> blocks(new (std::nothrow)
                                              Block[static_cast<size_t>((band.area.right - 1) / size - left + 1)]);
    if (!blocks) return kNoMemory;
    return changePixels(stage.layout, band, [&](const auto& pixels, Pixel& pixel, int32_t x, int32_t y) {
        Block& block = blocks[static_cast<size_t>(x / size - left)];
        if (block.row != y / size) {
            block.row = y / size;
            int64_t total[3] = {};
            line.forEach(block.row * size, stage.image.height - 1, [&](int32_t row, int32_t rows) {
                line.forEach(x / size * size, stage.image.width - 1, [&](int32_t column, int32_t columns) {
                    const Pixel sample = pixels.read(band.from, column, row);
                    for (int k = 0; k < 3; ++k) total[k] += int64_t{rows} * columns * sample.c[k];
                });
            });
            for (int k = 0; k < 3; ++k)
                block.mean.c[k] = static_cast<int32_t>(total[k] / (int64_t{line.count} * line.count));
        }
        pixel = block.mean;
    });
}

bool hasWholeSamples(const PixelLayout& layout) { return is24Bit(layout) || isYuv420(layout); }

constexpr FastKernel kMosaicKernels[] = {{hasWholeSamples, mosaic}};

// --- Block mosaic: the first pixel of each block

Result blockMosaic(Stage& stage, const Band& band) {
    const int32_t size = sizeOf(stage);
    return resample(stage, band, [&](Origins& origins) {
        std::fill_n(origins.fromY, origins.count, origins.y / size * size);
        for (int32_t i = 0; i < origins.count;) {
            // A run may begin inside a block. With size 6 and a run from x = 10, the first two
            // pixels come from column 6 and the next six from column 12.
            const int32_t from = (origins.x + i) / size * size, end = std::min(from + size - origins.x, origins.count);
            std::fill(origins.fromX + i, origins.fromX + end, from);
            i = end;
        }
    });
}

// A pixel lies at most size - 1 from the edges of its block. Rounding to a chroma row can add one
// more, so a margin of size is enough.
Window blockAround(const Stage& stage) { return Window::around(sizeOf(stage)); }

}  // namespace

std::span<const Effect> mosaicEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectMosaic,
         .recordSize = sizeof(MIPMosaicParam),
         .setUp = setUpMosaic,
         .window = blockAround,
         .fast = kMosaicKernels,
         .slow = mosaicPlain,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
        {.id = kEffectBlockMosaic,
         .recordSize = sizeof(MIPMosaicParam),
         .changes = hasWholeSamples,
         .setUp = setUpMosaic,
         .window = blockAround,
         .slow = blockMosaic,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
    };
    return kEffects;
}

}  // namespace effects
