#pragma once

#include <algorithm>
#include <cstdint>

// Red, green and blue of 4:2:0 pixels and back, full-range BT.601. Each of the four ways rounds in its own places, and
// pictures that were made before must come out the same.
namespace effects {

// Samples widened to 8 bits: red, green, blue, or Y, U, V. Grey has the first only.
struct Pixel {
    int32_t c[3];
};

// Comparing is as fast as a table, and right for every value.
constexpr int32_t toByte(int32_t value) { return std::clamp(value, 0, 255); }

// By value: the standard's functions choose between places in memory, and that keeps loops from becoming vector code.
constexpr int32_t mostOf(const Pixel& pixel) {
    const int32_t most = pixel.c[0] > pixel.c[1] ? pixel.c[0] : pixel.c[1];
    return most > pixel.c[2] ? most : pixel.c[2];
}
constexpr int32_t leastOf(const Pixel& pixel) {
    const int32_t least = pixel.c[0] < pixel.c[1] ? pixel.c[0] : pixel.c[1];
    return least < pixel.c[2] ? least : pixel.c[2];
}

// What the chroma adds to each of red, green and blue. Pixels that share their chroma share this.
struct ChromaTerms {
    int32_t red, green, blue;
};
constexpr Pixel toRgb(int32_t luma, const ChromaTerms& chroma) {
    return {{toByte(luma + chroma.red), toByte(luma + chroma.green), toByte(luma + chroma.blue)}};
}

// Most effects.
struct Yuv10 {
    static constexpr ChromaTerms terms(int32_t u, int32_t v) {
        return {(1436 * v - 183296) >> 10, (-352 * u - 731 * v + 139136) >> 10, (1815 * u - 231808) >> 10};
    }
    static constexpr int32_t luma(const Pixel& rgb) {
        return toByte((306 * rgb.c[0] + 601 * rgb.c[1] + 117 * rgb.c[2]) >> 10);
    }
    static constexpr int32_t u(const Pixel& rgb) {
        return toByte(((-173 * rgb.c[0] - 339 * rgb.c[1] + 512 * rgb.c[2]) >> 10) + 128);
    }
    static constexpr int32_t v(const Pixel& rgb) {
        return toByte(((512 * rgb.c[0] - 428 * rgb.c[1] - 83 * rgb.c[2]) >> 10) + 128);
    }
};

// Soft toy-camera looks and partial colour.
struct Yuv10Floor {
    static constexpr ChromaTerms terms(int32_t u, int32_t v) {
        return {(1436 * v - 183808) >> 10, -((731 * v + 352 * u - 138624) >> 10), (1815 * u - 232320) >> 10};
    }
    static constexpr int32_t luma(const Pixel& rgb) { return Yuv10::luma(rgb); }
    static constexpr int32_t u(const Pixel& rgb) {
        return toByte(128 - ((173 * rgb.c[0] + 339 * rgb.c[1] - 512 * rgb.c[2]) >> 10));
    }
    static constexpr int32_t v(const Pixel& rgb) {
        return toByte(128 + ((512 * rgb.c[0] - 429 * rgb.c[1] - 83 * rgb.c[2]) >> 10));
    }
};

// Gradients laid over a photo.
struct Yuv8Floor {
    static constexpr ChromaTerms terms(int32_t u, int32_t v) {
        return {(359 * v - 45952) >> 8, -((183 * v + 88 * u - 34688) >> 8), (454 * u - 58112) >> 8};
    }
    static constexpr int32_t luma(const Pixel& rgb) {
        return toByte((77 * rgb.c[0] + 150 * rgb.c[1] + 29 * rgb.c[2]) >> 8);
    }
    static constexpr int32_t u(const Pixel& rgb) {
        return toByte(128 - ((43 * rgb.c[0] + 85 * rgb.c[1] - 128 * rgb.c[2]) >> 8));
    }
    static constexpr int32_t v(const Pixel& rgb) {
        return toByte(128 + ((128 * rgb.c[0] - 107 * rgb.c[1] - 21 * rgb.c[2]) >> 8));
    }
};

// Automatic corrections.
struct Yuv8 {
    static constexpr ChromaTerms terms(int32_t u, int32_t v) {
        return {(358 * v - 45210) >> 8, (-88 * u - 184 * v + 34544) >> 8, (453 * u - 57148) >> 8};
    }
    static constexpr int32_t luma(const Pixel& rgb) {
        return toByte((77 * rgb.c[0] + 150 * rgb.c[1] + 29 * rgb.c[2] + 128) >> 8);
    }
    static constexpr int32_t u(const Pixel& rgb) {
        return toByte(((-43 * rgb.c[0] - 85 * rgb.c[1] + 128 * rgb.c[2]) >> 8) + 127);
    }
    static constexpr int32_t v(const Pixel& rgb) {
        return toByte(((128 * rgb.c[0] - 107 * rgb.c[1] - 21 * rgb.c[2]) >> 8) + 127);
    }
};

}  // namespace effects
