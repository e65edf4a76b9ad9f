/*
 * Measures how much fine detail a picture has and turns that into an amount of sharpening to ask
 * for. Both entries end in measure, which passes rows with their neighbours to getSharpness; there
 * the distances from the local mean are summed per block, and the strongest block's average
 * decides. AutoSharpPara hands over the rows of plane 0 as they are, while measureSharpness first
 * turns RGB into luma. The sums live on from row to row, so rows have to come from the top down.
 */
#include <cstdlib>
#include <new>

#include "imagelib/effects/auto/measured.h"

using namespace effects;

namespace {

constexpr int32_t kBlock = 64;

// How far each pixel is from the mean of the nine around it. The first and the last one of the row don't count.
template <class Luma>
void addRow(double* sums, int32_t width, int32_t end, int32_t blockSize, const Luma& luma) {
    // Each column is read once: three of them make a neighbourhood.
    struct Column {
        int32_t sum, centre;
    };
    const auto column = [&](int32_t x) {
        const int32_t centre = luma(1, x);
        return Column{luma(0, x) + centre + luma(2, x), centre};
    };
    // A sliding window: at x the three hold the columns x - 1, x and x + 1. It runs on across
    // block borders without being set up again. Reading columns 0 and 1 here needs a width of at
    // least 2.
    Column before = column(0), here = column(1);
    for (int32_t left = 0; left < end; left += blockSize) {
        int64_t sum = 0;
        for (int32_t x = std::max(left, 1); x < std::min(left + blockSize, width - 1); ++x) {
            const Column next = column(x + 1);
            sum += std::abs(here.centre - (before.sum + here.sum + next.sum) / 9);
            before = here;
            here = next;
        }
        sums[left / blockSize] += static_cast<double>(sum);
    }
}

// Weak detail asks for the most, 24 at a measure of 0.8, and from about 5.8 on the amount is 0.
// Example: stripes of height 3 on a width of 128 give 2 * 63 / 64 = 1.96875, then (2.4 - 0.476 -
// 1) * 20 = 18.47, so 18.
int32_t amountFor(double measure) {
    if (measure < 0.8 || measure > 16) return 0;
    const double amount = 2.4 - 0.242 * measure;
    return amount <= 1 ? 0 : toI32((amount - 1) * 20);
}

// Rows are asked for from the top down, each with its neighbours.
template <class RowAt>
Result measure(const MIPSharpnessImage& image, const RowAt& rowAt, int32_t* amount) {
    double strongest = 0;
    if (image.width >= kBlock && image.height >= kBlock) {
        // The empty parentheses zero the sums, which getSharpness only adds to.
        const std::unique_ptr<double[]> sums(new (std::nothrow) double[image.width / kBlock]());
        if (!sums) return kNoMemory;
        // Rows below the last whole block serve at most as neighbours.
        for (int32_t y = 0; y < image.height / kBlock * kBlock; ++y) {
            // Rows outside the picture are mirrored: row -1 is row 1, and the one below the last
            // is height - 2.
            const int32_t below = y + 1 < image.height ? y + 1 : image.height - 2;
            const uint8_t* const rows[3] = {rowAt(std::abs(y - 1)), rowAt(y), rowAt(below)};
            getSharpness(sums.get(), &image, rows, kBlock, y, &strongest);
        }
    }
    *amount = amountFor(strongest);
    return kOk;
}

}  // namespace

// Adds one row to the sums, with rows pointing to the row above, the row itself and the one below.
// When y + 1 is a multiple of blockSize, such as y = 63 for 64, the blocks are complete: they
// raise measure if they are stronger and go back to zero. The caller keeps sums, one entry per
// whole block, and zeroes them before the first row.
void getSharpness(double* sums, const MIPSharpnessImage* image, const uint8_t* const* rows, int32_t blockSize,
                  int32_t y, double* measure) {
    if (!sums || !image || !rows || !measure || blockSize < 1 || image->width < std::max(blockSize, 2)) return;
    const int32_t blocks = image->width / blockSize, end = blocks * blockSize;
    PixelLayout layout;
    if (isFixableYuv(image->colorId)) {
        addRow(sums, image->width, end, blockSize, [&](int row, int32_t x) { return int32_t{rows[row][x]}; });
    } else if (isFixableRgb(image->colorId) && mbf_GetPixInfo(image->colorId, &layout) == kOk) {
        withRgbPixels(layout, [&](const auto& pixels) {
            addRow(sums, image->width, end, blockSize, [&](int row, int32_t x) {
                return luma15(pixels.read(rows[row] + static_cast<size_t>(x) * pixels.kBytes));
            });
        });
    }
    if ((int64_t{y} + 1) % blockSize != 0) return;
    // The divisor counts the whole block although the picture's outermost columns add nothing, so
    // blocks at the sides come out a little low.
    for (int32_t block = 0; block < blocks; ++block) {
        *measure = std::max(*measure, sums[block] / (static_cast<double>(blockSize) * blockSize));
        sums[block] = 0;
    }
}

Result effects::measureSharpness(const Photo& photo, int32_t* amount) {
    const MBITMAP& image = photo.bitmap;
    PixelLayout layout;
    // A picture that can't be measured is no error: it asks for no sharpening.
    if (!hasPixels(image) || !isFixableRgb(image.colorId) || mbf_GetPixInfo(image.colorId, &layout)) {
        *amount = 0;
        return kOk;
    }
    // Luma of the last three rows.
    const auto width = static_cast<size_t>(image.width);
    const std::unique_ptr<uint8_t[]> luma(new (std::nothrow) uint8_t[3 * width]);
    if (!luma) return kNoMemory;
    int32_t next = 0;
    const auto rowAt = [&](int32_t y) {
        // Row y lives in slot y % 3. Loading row y + 1 replaces row y - 2, so the three pointers
        // that measure holds stay valid together. Asking for a row further back would return
        // another row's luma.
        for (; next <= y; ++next)
            visitLine(layout, photo, next,
                      [&](const PixelRow& row) { lumaOf(row, &luma[next % 3 * width + static_cast<size_t>(row.x)]); });
        return &luma[y % 3 * width];
    };
    // The rows are plain luma by now, so the picture passes as planar YUV and getSharpness reads
    // the bytes as they stand.
    return measure({kColorYuvPlanar22, image.width, image.height}, rowAt, amount);
}

Result GetAutoSharpPara(const MBITMAP* image, const uint8_t* plane, MIPAutoFixParam* request, const uint8_t*) {
    if (!image || !plane || !request) return kBadArgument;
    return measureSharpness(withPlane(*image, plane), &request->sharpness);
}

// The colour format goes along with the rows, so getSharpness picks the way to read them. A format
// that it doesn't take adds nothing to the sums and ends in an amount of 0.
Result AutoSharpPara(const MBITMAP* image, uint8_t* const*, MIPAutoFixParam* request, const uint8_t*) {
    if (!isReadable(image) || !request) return kBadArgument;
    return measure(
        {image->colorId, image->width, image->height}, [&](int32_t y) { return rowOf(*image, 0, y); },
        &request->sharpness);
}
