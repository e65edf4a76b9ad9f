#pragma once

// libvips as measurements see it, and the photo that both sides get.

#include <malloc.h>
#include <vips/vips8>

#include <cmath>
#include <cstdint>
#include <vector>

#include "bench/measure.h"

inline constexpr int kWidth = 4000, kHeight = 3000;

// One thread, and results in memory that was in use before, as ours are.
inline bool beginVips(const char* program) {
    if (VIPS_INIT(program)) return false;
    vips_concurrency_set(1);
    vips_cache_set_max(0);
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    return true;
}

// libvips computes nothing before somebody wants the pixels.
inline void compute(const vips::VImage& image) {
    size_t size = 0;
    void* const pixels = image.write_to_memory(&size);
    keep(pixels);
    g_free(pixels);
}

// Smooth shapes with some grain.
inline std::vector<uint8_t> photo(int bytes) {
    std::vector<uint8_t> samples(size_t{kWidth} * kHeight * size_t(bytes));
    const size_t pitch = size_t{kWidth} * size_t(bytes);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = uint8_t(128 + 100 * std::sin(double(i % pitch) / 290) * std::cos(double(i / pitch) / 70) +
                             double(i * 7 % 13));
    return samples;
}

// Sky above, and a textured ground.
inline std::vector<uint8_t> landscape() {
    std::vector<uint8_t> samples(size_t{kWidth} * kHeight * 3);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = uint8_t(i < samples.size() / 2 ? 150 + i % 3 * 20 + i / 900000 : i * 7 % 61 + i / 977 % 130);
    return samples;
}

inline vips::VImage imageOf(std::vector<uint8_t>& rgb) {
    return vips::VImage::new_from_memory(rgb.data(), size_t{kWidth} * kHeight * 3, kWidth, kHeight, 3,
                                         VIPS_FORMAT_UCHAR);
}

// What effects with a small window are compared with.
inline void convolve(const vips::VImage& image) {
    const auto mask = vips::VImage::new_matrixv(3, 3, -1.0, -1.0, -1.0, -1.0, 16.0, -1.0, -1.0, -1.0, -1.0);
    compute(image.conv(mask, vips::VImage::option()->set("precision", VIPS_PRECISION_INTEGER)));
}
