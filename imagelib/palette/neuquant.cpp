/*
 * Finds 256 colours by training a line of neurons on the pixels. For each pixel `contest` picks a
 * neuron and `move` pulls it and its neighbours towards the colour, while `train` lowers the
 * strength and the reach step by step. Colours are 16 times as large during training; unbiasnet
 * brings them back to bytes before the quick table is built. IndexSearch is a separate lookup in a
 * net that its caller has sorted.
 */
#include <algorithm>
#include <cstdlib>

#include "imagelib/palette/builders.h"

// A. Dekker, "Kohonen neural networks for optimal colour quantization" (Network 5, 1994): every pixel in turn draws the
// neuron that is nearest to it, and a shrinking number of neighbours, towards its colour.

namespace {

constexpr int32_t kNeurons = 256;
constexpr int32_t kCycles = 100;
// Fixed point: an alpha of 1,024 and a scaled radius of 64 each stand for one.
constexpr int32_t kAlphaOne = 1 << 10, kRadiusOne = 1 << 6, kFirstRadius = 32;

// An array for each channel, so that the contest runs over several neurons at once.
struct Network {
    int32_t channel[3][kNeurons];
    int32_t frequency[kNeurons];
    int32_t bias[kNeurons];
    int32_t radiusPower[kFirstRadius];

    Network() {
        for (int32_t i = 0; i < kNeurons; ++i) {
            // The neurons start as a ramp of greys from 0 to 4,080, the range of the scaled
            // colours.
            channel[0][i] = channel[1][i] = channel[2][i] = 16 * i;
            frequency[i] = 65536 / kNeurons;
            bias[i] = 0;
        }
        setRadius(kFirstRadius, kAlphaOne);
    }

    void setRadius(int32_t radius, int32_t alpha) {
        // The pull falls from alpha * 256 at the winner to nearly nothing at the edge: with radius
        // 32, a neuron 16 away gets alpha * 192. For radius 0 the loop doesn't run, so nothing is
        // divided by zero.
        for (int32_t i = 0; i < radius; ++i)
            radiusPower[i] = alpha * ((radius * radius - i * i) * 256 / (radius * radius));
    }

    // The nearest neuron, but those that win often step back. Distances carry the neuron's number in their low bits:
    // the smaller number wins a tie.
    int32_t contest(const int32_t (&color)[3]) {
        int32_t nearest = INT32_MAX, winner = INT32_MAX;
        for (int32_t i = 0; i < kNeurons; ++i) {
            const int32_t distance = std::abs(channel[0][i] - color[0]) + std::abs(channel[1][i] - color[1]) +
                                     std::abs(channel[2][i] - color[2]);
            nearest = std::min(nearest, distance * kNeurons + i);
            // A win costs 65,536 of bias, which adds 16 to the neuron's distance in later
            // contests. The key may turn negative, but its low 8 bits still hold the number.
            winner = std::min(winner, (distance - (bias[i] >> 12)) * kNeurons + i);
            // Zero while the frequency is below 1,024, so a neuron regains bias only after it has
            // won often.
            const int32_t part = frequency[i] >> 10;
            frequency[i] -= part;
            bias[i] += part * 1024;
        }
        nearest &= kNeurons - 1;
        // The truly nearest neuron is charged for the win, even when the bias lets another one be
        // moved.
        frequency[nearest] += 64;
        bias[nearest] -= 65536;
        return winner & (kNeurons - 1);
    }

    void move(int32_t winner, int32_t radius, int32_t alpha, const int32_t (&color)[3]) {
        // Both bounds are exclusive and cut off at the ends of the line. With radius 0 only the
        // winner moves.
        const int32_t end = std::min(winner + radius, kNeurons), start = std::max(winner - radius, -1);
        for (int k = 0; k < 3; ++k) {
            int32_t* const c = channel[k];
            const int32_t x = color[k];
            c[winner] -= alpha * (c[winner] - x) / kAlphaOne;
            // At most 262,144 * 4,080, which still fits in 32 bits. A neuron never overshoots the
            // colour, so its values stay in range.
            for (int32_t i = winner + 1; i < end; ++i) c[i] -= radiusPower[i - winner] * (c[i] - x) / (kAlphaOne * 256);
            for (int32_t i = winner - 1; i > start; --i)
                c[i] -= radiusPower[winner - i] * (c[i] - x) / (kAlphaOne * 256);
        }
    }
};

// A prime number of pixels that doesn't divide the picture visits all of them, far from one another.
int64_t stepOver(int64_t pixels) {
    // A picture of 998 pixels is a multiple of 499 and takes 491. A step that shared a factor with
    // the size would come round early and miss pixels.
    for (const int64_t prime : {499, 491, 487})
        if (3 * pixels % prime) return prime;
    return 503;
}

void train(Network& network, const Pixels& source) {
    const int64_t pixels = int64_t{source.width} * source.height;
    // At least 1: a countdown that starts at 0 would skip past the test, and nothing would ever
    // decay.
    const int64_t step = stepOver(pixels), cycle = std::max<int64_t>(pixels / kCycles, 1);
    int32_t alpha = kAlphaOne, radiusLeft = kFirstRadius * kRadiusOne, radius = kFirstRadius;
    int64_t position = 0, untilDecay = cycle;
    for (int64_t left = pixels; left > 0; --left) {
        const uint8_t* pixel = source.row(int32_t(position / source.width)) + 3 * (position % source.width);
        const int32_t color[3] = {16 * pixel[0], 16 * pixel[1], 16 * pixel[2]};
        network.move(network.contest(color), radius, alpha, color);
        position = (position + step) % pixels;
        if (--untilDecay) continue;
        untilDecay = cycle;
        alpha -= alpha / 30;
        radiusLeft -= radiusLeft / 30;
        // The first decay takes radiusLeft from 2,048 to 1,980 and the radius from 32 to 30. A
        // radius of 1 reaches no neighbour, so it becomes 0.
        radius = radiusLeft / kRadiusOne > 1 ? radiusLeft / kRadiusOne : 0;
        // `move` takes the neighbours' pull from this table, so it must follow every change of
        // alpha or radius.
        network.setRadius(radius, alpha);
    }
}

}  // namespace

void unbiasnet(NeuQuantNet* net, uint8_t* palette) {
    for (int32_t i = 0; i < kNeurons; ++i) {
        for (int k = 0; k < 3; ++k)
            palette[4 * i + k] = uint8_t(net->neurons[i][k] = std::min((net->neurons[i][k] + 8) >> 4, 255));
        // Remembers the palette entry, which IndexSearch returns after the neurons have been
        // sorted.
        net->neurons[i][3] = i;
    }
}

Result buildNeural(const Pixels& source, uint8_t* palette, uint8_t* quickTable) {
    Network network;
    // An empty picture skips the training, and the palette becomes the plain ramp of greys from 0
    // to 255.
    if (source.first && source.width > 0 && source.height > 0) train(network, source);
    NeuQuantNet net = {};
    for (int32_t i = 0; i < kNeurons; ++i)
        for (int k = 0; k < 3; ++k) net.neurons[i][k] = network.channel[k][i];
    unbiasnet(&net, palette);
    return buildQuickTable(palette, kNeurons, quickTable);
}

void neu_GetPalette(const uint8_t* source, uint8_t* palette, uint8_t* quickTable, int32_t width, int32_t height,
                    int32_t) {
    // The result is dropped, so the caller doesn't learn of a failure. There are 256 colours
    // whatever number is passed.
    buildNeural(paddedPixels(source, width, height), palette, quickTable);
}

int32_t IndexSearch(const NeuQuantNet* net, int32_t blue, int32_t green, int32_t red) {
    // More than the largest distance between two colours of bytes, 3 * 255 = 765, so the first
    // neuron looked at is accepted.
    int32_t best = 1000, result = -1;
    // False once no neuron on this side can be nearer.
    const auto look = [&](const int32_t(&neuron)[4], int32_t greenDistance) {
        // The neurons are sorted by green, so this distance only grows along a side. With a best
        // of 10, a neuron 12 greener ends the way up.
        if (greenDistance >= best) return false;
        int32_t distance = std::abs(greenDistance) + std::abs(neuron[0] - blue);
        if (distance < best) distance += std::abs(neuron[2] - red);
        if (distance < best) {
            best = distance;
            result = neuron[3];
        }
        return true;
    };
    // Starts where the green is close and goes outwards both ways by turns, so that a small `best`
    // soon ends both sides.
    int32_t up = net->greenIndex[green], down = up - 1;
    while (up < kNeurons || down >= 0) {
        if (up < kNeurons) up = look(net->neurons[up], net->neurons[up][1] - green) ? up + 1 : kNeurons;
        if (down >= 0) down = look(net->neurons[down], green - net->neurons[down][1]) ? down - 1 : -1;
    }
    return result;
}
