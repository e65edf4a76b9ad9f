#pragma once

#include <cmath>
#include <cstdint>

namespace training {

// The same numbers on every machine, and cheap enough to be asked for every pixel.
class Random {
public:
    explicit Random(uint64_t seed) : m_state(seed * 0x9E3779B97F4A7C15u + 1) {}

    uint32_t bits() {
        m_state += 0x9E3779B97F4A7C15u;
        uint64_t mixed = (m_state ^ m_state >> 30) * 0xBF58476D1CE4E5B9u;
        mixed = (mixed ^ mixed >> 27) * 0x94D049BB133111EBu;
        return static_cast<uint32_t>(mixed >> 32);
    }
    int below(int limit) { return static_cast<int>(uint64_t{bits()} * static_cast<uint32_t>(limit) >> 32); }
    int integer(int first, int last) { return first + below(last - first + 1); }
    double between(double low, double high) { return low + (high - low) * bits() / 4294967296.0; }
    bool oneIn(int chances) { return below(chances) == 0; }
    // Between the limits, but more often near the middle.
    double nearMiddle(double limit) { return (between(-limit, limit) + between(-limit, limit)) / 2; }
    // So that halving is as likely as doubling.
    double factor(double low, double high) { return std::exp(between(std::log(low), std::log(high))); }
    // The sum of the four bytes has the bell's shape; deviation 1, at most 3.5.
    float noise() {
        const uint32_t four = bits();
        const int sum = static_cast<int>((four & 255) + (four >> 8 & 255) + (four >> 16 & 255) + (four >> 24));
        return static_cast<float>(sum - 510) * (1 / 147.8f);
    }

private:
    uint64_t m_state;
};

}  // namespace training
