/*
 * Runs filterRowFast and Zm_Png_Filter_Row on the same random rows and asks for equal bytes, over
 * six pixel sizes, rows of 1 to 50 pixels and filter numbers 0 to 5, the last being none that PNG
 * defines.
 */
#include "imagelib/png/filter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "testing/guard.h"

namespace {

TEST(PngFilter, VectorsGiveThePlainBytes) {
    std::mt19937 random(3);
    for (int run = 0; run < 5000; ++run) {
        constexpr size_t kPixelBytes[] = {1, 2, 3, 4, 6, 8};
        const size_t pixel = kPixelBytes[random() % 6], bytes = pixel * (1 + random() % 50);
        const unsigned filter = random() % 6;
        // Only `plain` lacks the slack, since the fast code may load or store four bytes for a
        // pixel of three.
        GuardedBlock filtered(bytes + png::kVectorSlack), previous(bytes + png::kVectorSlack);
        GuardedBlock fast(bytes + png::kVectorSlack), plain(bytes);
        // Flat areas have a way of their own through the code: equal rows with a difference here and there.
        const uint32_t rare = 1 + random() % 30, values = 1 + random() % 256;
        // With `rare` at 1 every byte is random; at 30 about one in thirty is.
        for (uint8_t& byte : filtered.bytes()) byte = random() % rare ? 0 : static_cast<uint8_t>(random());
        for (uint8_t& byte : previous.bytes()) byte = static_cast<uint8_t>(random() % values);
        png::Zm_Png_Filter_Row(filter, plain.data(), filtered.data(), previous.data(), bytes, pixel);
        png::filterRowFast(filter, fast.data(), filtered.data(), previous.data(), bytes, pixel);
        ASSERT_TRUE(std::equal(plain.data(), plain.data() + bytes, fast.data()))
            << "filter " << filter << ", " << pixel << " bytes a pixel, " << bytes << " bytes";
    }
}

}  // namespace
