#include "render/pixels/blur.h"

#include <cstring>
#include <memory>
#include <new>
#include <vector>

// Rows are blurred across as the window reaches them, and wait in a ring until it has passed. Down the columns one
// array of sums moves along. Masks are mostly flat, and where the sums stand still nothing is looked up.

namespace DozezUveraEngine {
namespace {

constexpr int32_t kBlock = 16;  // pixels that are tested for flatness together

// From the sum of `size` values to their mean. Stored themes were designed with this rounding.
std::vector<uint8_t> meansOfSums(int32_t size) {
    std::vector<uint8_t> means(size_t{256} * size);
    double mean = double(size / 2) / size;
    for (uint8_t& entry : means) {
        entry = static_cast<uint8_t>(mean);
        mean += 255.0 / (256.0 * size);
    }
    return means;
}

// `padded` begins with the first value of the first window, and has `size` values more than the row.
void blurAcross(uint8_t* __restrict out, const uint8_t* __restrict padded, int32_t width, int32_t size,
                const uint8_t* means) {
    int32_t sum = 0;
    for (int32_t i = 0; i < size; ++i) sum += padded[i];
    for (int32_t x = 0; x < width;) {
        const int32_t end = std::min(x + kBlock, width);
        if (end - x == kBlock && std::memcmp(padded + x, padded + x + size, kBlock) == 0) {
            std::memset(out + x, means[sum], kBlock);
            x = end;
        }
        for (; x < end; ++x) {
            out[x] = means[sum];
            sum += padded[x + size] - padded[x];
        }
    }
}

// Moves the window one row down. `out` holds the row above.
void moveDown(uint8_t* __restrict out, int32_t* __restrict sums, const uint8_t* entering, const uint8_t* leaving,
              int32_t width, const uint8_t* means) {
    for (int32_t x = 0; x < width; x += kBlock) {
        const int32_t end = std::min(x + kBlock, width);
        if (end - x == kBlock && std::memcmp(entering + x, leaving + x, kBlock) == 0) continue;
        for (int32_t i = x; i < end; ++i) out[i] = means[sums[i] += entering[i] - leaving[i]];
    }
}

void invertAll(const Patch& coverage) {
    for (int32_t y = coverage.place.top; y < coverage.place.bottom; ++y) {
        uint8_t* const row = coverage.row(y);
        for (int32_t x = 0, width = coverage.width(); x < width; ++x) row[x] = static_cast<uint8_t>(~row[x]);
    }
}

}  // namespace

Result boxBlur(const Patch& coverage, int32_t size, bool invert) {
    if (!blurs(size)) {
        if (invert) invertAll(coverage);
        return kOk;
    }
    const int32_t width = coverage.width(), height = coverage.height(), before = size / 2;
    if (width > kFarthest) return kNoMemory;
    const Patch rows = coverage.over({0, 0, width, height});
    const std::vector<uint8_t> means = meansOfSums(size);
    const std::vector<uint8_t> meansAcross = invert ? std::vector(means.rbegin(), means.rend()) : means;
    OwnedPatch ring, padded;
    ZEL_TRY(ring.allocate(kColorCoverage, {0, 0, width, size + 1}));
    ZEL_TRY(padded.allocate(kColorCoverage, {0, 0, width + size, 1}));
    const std::unique_ptr<int32_t[]> sums(new (std::nothrow) int32_t[width]());
    if (!sums) return kNoMemory;

    // A row is read before anything is written into it: the window is never behind the output.
    int32_t blurredRows = 0;
    const auto across = [&](int32_t y) {
        y = std::clamp(y, 0, height - 1);
        uint8_t* const out = ring.row(y % (size + 1));
        if (y < blurredRows) return out;
        const uint8_t* const in = rows.row(blurredRows++);
        std::memset(padded.pixels, in[0], before);
        std::memcpy(padded.pixels + before, in, width);
        std::memset(padded.pixels + before + width, in[width - 1], size - before);
        blurAcross(out, padded.pixels, width, size, meansAcross.data());
        return out;
    };

    for (int32_t y = -before; y < size - before; ++y) {
        const uint8_t* const row = across(y);
        for (int32_t x = 0; x < width; ++x) sums[x] += row[x];
    }
    for (int32_t x = 0; x < width; ++x) rows.pixels[x] = means[sums[x]];
    for (int32_t y = 1; y < height; ++y) {
        const uint8_t* const entering = across(y - before + size - 1);
        std::memcpy(rows.row(y), rows.row(y - 1), width);
        moveDown(rows.row(y), sums.get(), entering, across(y - before - 1), width, means.data());
    }
    return kOk;
}

Result CUtil::MatAverage(MBITMAP* mask, int32_t size, bool invert) {
    const Patch patch = mask ? Patch::at(*mask, {}) : Patch{};
    if (!patch) return kBadArgument;
    if (patch.colorId != kColorCoverage && patch.colorId != kColorGray8) return kUnsupported;
    return boxBlur(patch, size, invert);
}

}  // namespace DozezUveraEngine
