/*
 * Makes random stages, writes them as tables in the format of table.h, and works out by plain sums
 * what such stages answer for a window. TableMaker draws PlainStages from a seed; TableWriter
 * turns the same stages into words. PlainWindow gives the value of a feature by adding up pixels,
 * and runPlainly takes such values through the votes, stage by stage. TableWriter relies on the
 * order by kind or size in which TableMaker leaves the features.
 */
#pragma once

// Made-up tables with every kind of feature, and what they mean, in plain sums over pixels.

#include <cstring>
#include <random>
#include <vector>

#include "facedetect/geometry.h"
#include "facedetect/vote.h"

namespace facedetect {

// A full feature leaves `granules` empty; a sparse one leaves `full` zeroed.
struct PlainFeature {
    FullFeature full;
    std::vector<Granule> granules;
    Bins bins;
    Votes votes;
};

struct PlainStage {
    int32_t threshold;
    std::vector<PlainFeature> features;  // in the order of the table
};

class TableMaker {
public:
    explicit TableMaker(uint32_t seed) : m_random(seed) {}

    // Both ends are included. The generator gives the same sequence everywhere, but how the
    // distribution uses it is up to the standard library, so one seed can make different tables
    // with different libraries.
    int number(int first, int last) { return std::uniform_int_distribution(first, last)(m_random); }

    std::vector<PlainStage> fullStages(int count) {
        return stages(count, kKinds, [this](int kind) {
            PlainFeature feature = {};
            feature.full = fullFeature(kind);
            // Sums over dozens of pixels, each up to 255.
            feature.bins = bins(1 << 27, 500, 20000);
            return feature;
        });
    }
    std::vector<PlainStage> sparseStages(int count) {
        return stages(count, kGranuleSizes, [this](int size) {
            PlainFeature feature = {};
            // Sizes 1 to 4 give 2, 4, 6 and 8 granules.
            for (int i = 0; i < 2 * size; ++i) feature.granules.push_back(granule());
            feature.bins = bins(1 << 21, 100000, 2000000);
            return feature;
        });
    }

private:
    template <class Make>
    std::vector<PlainStage> stages(int count, int kinds, const Make& make) {
        std::vector<PlainStage> stages(count);
        for (PlainStage& stage : stages) {
            // Half of all windows go on.
            stage.threshold = -1;
            for (int kind = 1; kind <= kinds; ++kind)
                for (int i = number(0, 3); i >= 0; --i) {
                    stage.features.push_back(make(kind));
                    for (int16_t& vote : stage.features.back().votes.of)
                        vote = static_cast<int16_t>(number(-9000, 10000));
                }
        }
        return stages;
    }
    Bins bins(int32_t reach, int leastScale, int largestScale) {
        return {number(0, reach), number(leastScale, largestScale)};
    }
    Granule granule() {
        // The corner is drawn so that the square ends inside the window: level 3 is 8 pixels wide,
        // and its corner lies between 0 and 12.
        const int level = number(0, 3), last = kWindow - (1 << level);
        return {static_cast<uint8_t>(number(0, last)), static_cast<uint8_t>(number(0, last)),
                static_cast<uint8_t>(level)};
    }
    // Draws boxes at random and starts again whenever they don't fit, so the loop ends only with a
    // feature that staysInside accepts.
    FullFeature fullFeature(int kind) {
        const auto box = [](int x, int y, int width, int height) {
            return Box{static_cast<uint8_t>(x), static_cast<uint8_t>(y), static_cast<uint8_t>(width),
                       static_cast<uint8_t>(height)};
        };
        for (;;) {
            const int x = number(0, 17), y = number(0, 17), w = number(1, 9), h = number(1, 9);
            // The whole box of kQuarterAcross is made four cells wide here, while PlainWindow sums
            // three cells for it.
            const int fours = kind == kQuarterAcross ? 4 : cellsAcross(kind);
            const int width = w * fours, height = h * cellsDown(kind);
            const bool atEnd = number(0, 1);
            // The part starts out as the first cell; the lines below move it for the kinds that
            // measure another one.
            FullFeature feature = {static_cast<FeatureKind>(kind), box(x, y, width, height), box(x, y, w, h), 0, 0};
            // With x = 10 and w = 3, a box of four cells would end at 22, beyond 20, and is drawn
            // anew.
            if (x + width > kWindow || y + height > kWindow) continue;
            if (kind == kMiddleAcross) feature.part.x = static_cast<uint8_t>(x + w);
            if (kind == kMiddleDown) feature.part.y = static_cast<uint8_t>(y + h);
            if (kind == kCheckerboard) {
                feature.centreX = static_cast<uint8_t>(x + w);
                feature.centreY = static_cast<uint8_t>(y + h);
            }
            // The second box has the size of the first and may lie anywhere, even over it. Only
            // staysInside checks where it ends.
            if (kind == kTwoAlike) feature.part = box(number(0, 18), number(0, 18), w, h);
            if (kind == kTwoTouching) {
                const int w2 = number(1, 9), h2 = number(1, 9);
                // The boxes meet at a corner. With x = 8, w = 4 and w2 = 3 the second starts at
                // 12, right after the first, or at 5, ending right before it.
                const int x2 = atEnd ? x + w : x - w2, y2 = number(0, 1) ? y + h : y - h2;
                if (x2 < 0 || y2 < 0 || x2 + w2 > kWindow || y2 + h2 > kWindow) continue;
                feature.part = box(x2, y2, w2, h2);
            }
            if (atEnd && (kind == kThirdAcross || kind == kQuarterAcross))
                feature.part.x = static_cast<uint8_t>(x + width - w);
            if (atEnd && (kind == kThirdDown || kind == kQuarterDown))
                feature.part.y = static_cast<uint8_t>(y + height - h);
            if (staysInside(feature)) return feature;
        }
    }

    std::mt19937 m_random;
};

class TableWriter {
public:
    static std::vector<uint32_t> full(const std::vector<PlainStage>& stages) {
        TableWriter table(stages.size());
        for (const PlainStage& stage : stages) {
            table.add(stage.features.size());
            // The kind of a feature is not written, so it follows from these counts alone.
            // Features out of order would be read as other kinds.
            for (int kind = 1; kind <= kKinds; ++kind)
                table.add(std::count_if(stage.features.begin(), stage.features.end(),
                                        [kind](auto& feature) { return feature.full.kind == kind; }));
            table.add(stage.threshold);
            for (const PlainFeature& feature : stage.features) {
                table.addBytes(feature.full.whole);
                table.addBytes(feature.full.part);
                if (feature.full.kind == kCheckerboard)
                    table.addBytes(Box{feature.full.centreX, feature.full.centreY, 0, 0});
                // The table holds the lower end of the range, and Bins holds 8192 less that:
                // offset 10000 is written as -1808.
                table.add(8192 - feature.bins.offset);
                table.add(feature.bins.scale);
            }
            // Two passes put the votes of kinds 1 and 5 in front. Within each pass they keep the
            // order of the features.
            for (const bool own : {true, false})
                for (const PlainFeature& feature : stage.features)
                    if (turnsSignInMirror(feature.full.kind) == own) table.addBytes(feature.votes);
        }
        return table.m_words;
    }
    static std::vector<uint32_t> sparse(const std::vector<PlainStage>& stages) {
        TableWriter table(stages.size());
        for (const PlainStage& stage : stages) {
            table.add(stage.features.size());
            table.add(stage.threshold);
            for (size_t granules = 2; granules <= 8; granules += 2)
                table.add(std::count_if(stage.features.begin(), stage.features.end(),
                                        [granules](auto& feature) { return feature.granules.size() == granules; }));
            for (const PlainFeature& feature : stage.features)
                for (size_t i = 0; i < feature.granules.size(); i += 2)
                    table.add(codeOf(feature.granules[i]) | codeOf(feature.granules[i + 1]) << 16);
            // Unlike in a full table, the offset is written just as Bins holds it.
            for (const PlainFeature& feature : stage.features) table.addBytes(feature.bins);
            for (const PlainFeature& feature : stage.features) table.addBytes(feature.votes);
        }
        return table.m_words;
    }

private:
    explicit TableWriter(size_t stages) : m_words{1, static_cast<uint32_t>(stages), kWindow, kWindow} {}
    // Takes counts as well as negative thresholds and keeps the low 32 bits: -1 becomes
    // 0xFFFFFFFF.
    void add(int64_t word) { m_words.push_back(static_cast<uint32_t>(word)); }
    template <class Thing>
    void addBytes(const Thing& thing) {
        // The size must be a multiple of 4, as it is for Box, Bins and Votes; otherwise the copy
        // would run past the end.
        m_words.resize(m_words.size() + sizeof thing / 4);
        std::memcpy(m_words.data() + m_words.size() - sizeof thing / 4, &thing, sizeof thing);
    }

    std::vector<uint32_t> m_words;
};

// A window's pixels as the model sees them.
class PlainWindow {
public:
    template <class PixelAt>
    PlainWindow(int side, int rotation, const PixelAt& pixelAt) : m_side(side), m_pixels(side * side) {
        const int last = side - 1;
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                // Finds the photo's pixel for each of the model's. With side 20, the model's top
                // left pixel comes from column 0, row 19 in rotation 2, from column 19, row 0 in
                // rotation 3, and from the far corner in a half turn, which is any rotation but 1
                // to 3.
                const int column = rotation == 1 ? x : rotation == 2 ? y : rotation == 3 ? last - y : last - x;
                const int row = rotation == 1 ? y : rotation == 2 ? last - x : rotation == 3 ? x : last - y;
                m_pixels[y * side + x] = pixelAt(column, row);
            }
    }

    // Nothing is checked here: the box has to lie inside the window.
    int sum(int x, int y, int width, int height) const {
        int sum = 0;
        for (int row = y; row < y + height; ++row)
            for (int column = x; column < x + width; ++column) sum += m_pixels[row * m_side + column];
        return sum;
    }

    int value(const FullFeature& feature, const WindowScale& scale) const {
        const PlacedFeature at = place(feature, scale);
        const auto cell = [&](int across, int down) {
            return sum(at.x + across * at.width, at.y + down * at.height, at.width, at.height);
        };
        const auto row = [&](int cells) { return sum(at.x, at.y, cells * at.width, at.height); };
        const auto column = [&](int cells) { return sum(at.x, at.y, at.width, cells * at.height); };
        const int second = hasSecondRectangle(feature.kind) ? sum(at.x2, at.y2, at.width, at.height) : 0;
        switch (feature.kind) {
            case kHalvesAcross:
                return cell(0, 0) - cell(1, 0);
            case kHalvesDown:
                return cell(0, 0) - cell(0, 1);
            case kMiddleAcross:
                // Three times one cell less all three is 0 on an even grey, so brightness alone
                // gives no value.
                return 3 * cell(1, 0) - row(3);
            case kMiddleDown:
                return 3 * cell(0, 1) - column(3);
            case kCheckerboard:
                return cell(0, 0) - cell(1, 0) - cell(0, 1) + cell(1, 1);
            case kTwoAlike:
                return second - cell(0, 0);
            case kTwoTouching:
                // The two boxes can differ in size, so here an even grey need not cancel out.
                return sum(at.x2, at.y2, at.width2, at.height2) - cell(0, 0);
            case kThirdAcross:
                return 3 * second - row(3);
            case kThirdDown:
                return 3 * second - column(3);
            case kQuarterAcross:
                return 3 * second - row(3);
            case kQuarterDown:
                return 4 * second - column(4);
        }
        return 0;
    }
    int value(const std::vector<Granule>& granules) const {
        int value = 0;
        for (size_t i = 0; i < granules.size(); ++i) {
            // Granules are not scaled: they cover the first 20 x 20 pixels whatever the side. Each
            // mean is rounded down before it is added, so a sum of 7 over 4 pixels counts as 1.
            const int size = granules[i].size(), mean = sum(granules[i].x, granules[i].y, size, size) / (size * size);
            // The first half adds and the second subtracts: of four granules, 0 and 1 add, 2 and 3
            // subtract.
            value += 2 * i < granules.size() ? mean : -mean;
        }
        return value;
    }

private:
    int m_side;
    std::vector<int> m_pixels;
};

struct PlainAnswer {
    int32_t result;  // 1, or minus the stage that refused
    int32_t total;   // of what the passed stages were above their thresholds, in 1/1024
};

template <class Value>
PlainAnswer runPlainly(const std::vector<PlainStage>& stages, int32_t inverseDeviation, const Value& valueOf) {
    PlainAnswer answer = {1, 0};
    for (size_t i = 0; i < stages.size(); ++i) {
        // Starting from minus the threshold, a stage passes when its votes exceed the threshold.
        // With -1, votes that add up to 0 give 1 and pass; -1 gives 0 and is refused.
        int32_t sum = -stages[i].threshold;
        for (const PlainFeature& feature : stages[i].features)
            sum += voteOf(wrappingProduct(inverseDeviation, valueOf(feature)), feature.bins, feature.votes);
        // Stages count from 0, so a refusal by the first one gives 0, not a negative number.
        if (sum < 1) return {-static_cast<int32_t>(i), answer.total};
        // Each stage is rounded by itself: two stages of 1600 add 1 + 1 = 2, though 3200 >> 10
        // would be 3.
        answer.total += sum >> 10;
    }
    return answer;
}

}  // namespace facedetect
