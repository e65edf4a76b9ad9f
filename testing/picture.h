#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <vector>

// Pictures from formulas. Whole numbers only, so that every target computes the same bytes.

// Samples of one byte, interleaved: grey, RGB or RGBA.
struct Picture {
    int width = 0;
    int height = 0;
    int channels = 3;
    std::vector<uint8_t> samples;

    Picture() = default;
    Picture(int width, int height, int channels = 3)
        : width(width), height(height), channels(channels), samples(size_t(width) * height * channels) {}

    size_t pitch() const { return size_t(width) * channels; }
    uint8_t* row(int y) { return samples.data() + y * pitch(); }
    const uint8_t* row(int y) const { return samples.data() + y * pitch(); }
    uint8_t* at(int x, int y) { return row(y) + size_t(x) * channels; }
    const uint8_t* at(int x, int y) const { return row(y) + size_t(x) * channels; }

    friend bool operator==(const Picture&, const Picture&) = default;
};

inline uint8_t toSample(int value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); }

// A number for each place and seed that looks like chance.
inline uint32_t hashAt(int x, int y, uint32_t seed) {
    uint32_t h = seed * 0x9E3779B9u + static_cast<uint32_t>(x) * 0x85EBCA6Bu + static_cast<uint32_t>(y) * 0xC2B2AE35u;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    h = (h ^ h >> 12) * 0x297A2D39u;
    return h ^ h >> 15;
}

// Slow ramps that differ in each channel: what resampling and conversion must hit closely.
inline Picture smoothPicture(int width, int height, int channels = 3) {
    Picture picture(width, height, channels);
    const int across = std::max(width - 1, 1), down = std::max(height - 1, 1);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int right = 255 * x / across, below = 255 * y / down;
            const int values[] = {right, below, (510 - right - below) / 2, 255 - right / 2};
            for (int c = 0; c < channels; ++c) picture.at(x, y)[c] = static_cast<uint8_t>(values[c]);
        }
    return picture;
}

// Lines one to four pixels wide, closer from left to right: shows lost, doubled and shifted pixels.
inline Picture detailPicture(int width, int height, int channels = 3) {
    Picture picture(width, height, channels);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int line = 4 - 4 * x / std::max(width, 1);
            const bool lit[] = {x / line % 2 == 0, y / line % 2 == 0, (x + y) / line % 2 == 0, true};
            for (int c = 0; c < channels; ++c) picture.at(x, y)[c] = lit[c] ? 230 : 25;
        }
    return picture;
}

inline Picture noisePicture(int width, int height, uint32_t seed, int channels = 3) {
    Picture picture(width, height, channels);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const uint32_t value = hashAt(x, y, seed);
            for (int c = 0; c < channels; ++c) picture.at(x, y)[c] = static_cast<uint8_t>(value >> 8 * c);
        }
    return picture;
}

// Tells all eight turns and mirrorings apart: a red bar along the top, a green one down the left side that stops half
// way, a blue corner at the bottom right.
inline Picture markedPicture(int width, int height, int channels = 3) {
    Picture picture(width, height, channels);
    const int bar = std::max(std::min(width, height) / 5, 1);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            uint8_t rgba[4] = {200, 200, 200, 255};
            const auto paint = [&](uint8_t r, uint8_t g, uint8_t b) { rgba[0] = r, rgba[1] = g, rgba[2] = b; };
            if (y < bar)
                paint(220, 30, 30);
            else if (x < bar && y < height / 2)
                paint(30, 180, 30);
            else if (x >= width - 2 * bar && y >= height - bar)
                paint(30, 30, 220);
            if (channels == 1) rgba[0] = static_cast<uint8_t>((rgba[0] * 77 + rgba[1] * 150 + rgba[2] * 29) >> 8);
            std::copy_n(rgba, channels, picture.at(x, y));
        }
    return picture;
}

// Like a photo in what it costs a codec: clouds of every size, hard edges, fine texture and grain.
class PhotoFormula {
public:
    PhotoFormula(int width, int height, uint32_t seed) : m_width(width), m_height(height), m_seed(seed) {
        // The largest clouds take a third of the picture, each next octave half of that.
        int shift = 2;
        while ((3 << shift) < std::max(width, height)) ++shift;
        for (int octave = 0; octave < 10 && shift - octave >= 2; ++octave) m_shifts.push_back(shift - octave);
    }

    // RGB. Rows don't depend on each other.
    void writeRow(int y, uint8_t* rgb) const {
        std::vector<int> light(m_width, 118 << 8), warmth(m_width), tint(m_width);
        int amplitude = 110;
        for (size_t octave = 0; octave < m_shifts.size(); ++octave, amplitude = amplitude * 3 / 4)
            addCloud(light.data(), y, m_shifts[octave], amplitude, m_seed + octave);
        addCloud(warmth.data(), y, m_shifts[0], 70, m_seed + 100);
        addCloud(tint.data(), y, std::max(m_shifts[0] - 1, 2), 40, m_seed + 101);

        for (int x = 0; x < m_width; ++x) {
            int value = light[x] >> 8, red = warmth[x] >> 8, blue = -red + (tint[x] >> 8);
            addShapes(x, y, value, red, blue);
            const uint32_t grain = hashAt(x, y, m_seed + 200);
            value += static_cast<int>((grain & 15) + (grain >> 4 & 7)) - 11;
            rgb[3 * x] = toSample(value + red);
            rgb[3 * x + 1] = toSample(value - (red + blue) / 4);
            rgb[3 * x + 2] = toSample(value + blue);
        }
    }

private:
    // Random heights on a grid of 2^shift pixels, with straight lines between them. 8 fractional bits.
    void addCloud(int* row, int y, int shift, int amplitude, uint32_t seed) const {
        const int cell = 1 << shift, inner = y & (cell - 1);
        const auto height = [&](int column) {
            const auto corner = [&](int line) { return static_cast<int>(hashAt(column, line, seed) & 0xFF) - 128; };
            const int top = corner(y >> shift), bottom = corner((y >> shift) + 1);
            return (top * (cell - inner) + bottom * inner) * amplitude >> shift;
        };
        int left = height(0);
        for (int start = 0, column = 1; start < m_width; start += cell, ++column) {
            const int right = height(column);
            const int end = std::min(cell, m_width - start);
            for (int x = 0; x < end; ++x) row[start + x] += left + ((right - left) / 4 * x >> shift) * 4;
            left = right;
        }
    }

    // A leaning wall with fine stripes, a disc and a dark beam. Their places are parts of the picture's size.
    void addShapes(int x, int y, int& value, int& red, int& blue) const {
        const int u = 4096 * x / m_width, v = 4096 * y / m_height;
        if (u + v / 4 > 3200 && v > 900) {
            value = value / 2 + 70 + ((x + y / 2) % 6 < 3 ? 14 : -14);
            red = 25, blue = -20;
        }
        const int dx = u - 1000, dy = (v - 1300) * m_height / m_width;
        if (dx * dx + dy * dy < 420 * 420) value += 70, red += 20;
        if (std::abs(v - 3300 + u / 5) < 60) value = 28, red = 0, blue = 6;
    }

    int m_width, m_height;
    uint32_t m_seed;
    std::vector<int> m_shifts;
};

inline Picture photoPicture(int width, int height, uint32_t seed = 1) {
    Picture picture(width, height);
    const PhotoFormula formula(width, height, seed);
    for (int y = 0; y < height; ++y) formula.writeRow(y, picture.row(y));
    return picture;
}
