#pragma once

// Where a full feature lies in an integral image, for each window size and quarter turn.

#include <algorithm>

#include "facedetect/table.h"

namespace facedetect {

// Index 0 is the largest window.
struct WindowScale {
    double factor;
    int fixed;   // in 1/1024
    int window;  // pixels
    int border;  // the deviation is measured inside of it,
    int inner;   // in a square of this side

    constexpr int operator()(int length) const { return (fixed * length + 512) >> 10; }
};

constexpr int roundedUp(double value) { return static_cast<int>(value + 0.5); }

constexpr WindowScale windowScale(double factor) {
    return {factor, static_cast<int>(1024 * factor), roundedUp(kWindow * factor), roundedUp(factor),
            roundedUp((kWindow - 2) * factor)};
}

constexpr WindowScale windowScaleAt(int index) {
    double factor = 1;
    for (int step = kScales - 1; step > index; --step) factor *= 1.2;
    return windowScale(factor);
}

// One cell of the feature's first rectangle, and its second rectangle where it has one.
struct PlacedFeature {
    int x, y, width, height;
    int x2, y2, width2, height2;
};

constexpr PlacedFeature place(const FullFeature& feature, const WindowScale& scale) {
    const Box &whole = feature.whole, &part = feature.part;
    const int width = scale(whole.width), height = scale(whole.height);
    const int thirdAcross = (width * 1365 + 2048) >> 12, thirdDown = (height * 1365 + 2048) >> 12;
    switch (feature.kind) {
        // Cells hang on the line or the cell in the middle, so that rounding keeps them alike.
        case kHalvesAcross: {
            const int cell = (width + 1) >> 1;
            return {scale(whole.x + part.width) - cell, scale(whole.y), cell, height, 0, 0, 0, 0};
        }
        case kHalvesDown: {
            const int cell = (height + 1) >> 1;
            return {scale(whole.x), scale(whole.y + part.height) - cell, scale(part.width), cell, 0, 0, 0, 0};
        }
        case kMiddleAcross:
            return {scale(part.x) - thirdAcross, scale(part.y), thirdAcross, height, 0, 0, 0, 0};
        case kMiddleDown:
            return {scale(part.x), scale(part.y) - thirdDown, scale(part.width), thirdDown, 0, 0, 0, 0};
        case kCheckerboard: {
            const int across = (width + 1) >> 1, down = (height + 1) >> 1;
            return {scale(feature.centreX) - across, scale(feature.centreY) - down, across, down, 0, 0, 0, 0};
        }
        case kTwoAlike:
            return {scale(whole.x),
                    scale(whole.y),
                    (scale(2 * whole.width) + 1) >> 1,
                    (scale(2 * whole.height) + 1) >> 1,
                    scale(part.x),
                    scale(part.y),
                    0,
                    0};
        case kTwoTouching: {
            const int x2 = scale(part.x), y2 = scale(part.y), width2 = scale(part.width), height2 = scale(part.height);
            const int x = whole.x < part.x ? x2 - width : x2 + width2;
            const int y = whole.y < part.y ? y2 - height : y2 + height2;
            return {x, y, width, height, x2, y2, width2, height2};
        }
        case kThirdAcross:
            return {scale(whole.x), scale(whole.y), thirdAcross, height, scale(part.x), scale(part.y), 0, 0};
        case kThirdDown:
            return {scale(whole.x), scale(whole.y), width, thirdDown, scale(part.x), scale(part.y), 0, 0};
        case kQuarterAcross: {
            // The first rectangle is the other three quarters.
            const int quarter = (scale.fixed * whole.width + 512) >> 12, x = scale(whole.x), y = scale(whole.y);
            const bool atLeft = part.x == whole.x;
            return {atLeft ? x + quarter : x, y, quarter, height, atLeft ? x : x + 3 * quarter, y, 0, 0};
        }
        case kQuarterDown: {
            const int quarter = (scale.fixed * whole.height + 512) >> 12, x = scale(whole.x), y = scale(whole.y);
            return {x, y, width, quarter, x, part.y == whole.y ? y : y + 3 * quarter, 0, 0};
        }
    }
    return {};
}

// How many cells the first rectangle has across and down.
constexpr int cellsAcross(int kind) {
    return kind == kHalvesAcross || kind == kCheckerboard                            ? 2
           : kind == kMiddleAcross || kind == kThirdAcross || kind == kQuarterAcross ? 3
                                                                                     : 1;
}
constexpr int cellsDown(int kind) {
    return kind == kHalvesDown || kind == kCheckerboard ? 2
           : kind == kMiddleDown || kind == kThirdDown  ? 3
           : kind == kQuarterDown                       ? 4
                                                        : 1;
}
constexpr bool hasSecondRectangle(int kind) { return kind >= kTwoAlike; }

// Rounding can push a scaled feature a pixel out of its window.
constexpr bool staysInside(const FullFeature& feature) {
    for (int index = 0; index < kScales; ++index) {
        const WindowScale scale = windowScaleAt(index);
        const PlacedFeature at = place(feature, scale);
        if (at.x < 0 || at.y < 0 || at.x + cellsAcross(feature.kind) * at.width > scale.window ||
            at.y + cellsDown(feature.kind) * at.height > scale.window)
            return false;
        const int width2 = feature.kind == kTwoTouching ? at.width2 : at.width;
        const int height2 = feature.kind == kTwoTouching ? at.height2 : at.height;
        if (hasSecondRectangle(feature.kind) &&
            (at.x2 < 0 || at.y2 < 0 || at.x2 + width2 > scale.window || at.y2 + height2 > scale.window))
            return false;
    }
    return true;
}

constexpr Box mirrored(Box box) {
    return {static_cast<uint8_t>(kWindow - box.x - box.width), box.y, box.width, box.height};
}
constexpr FullFeature mirrored(const FullFeature& feature) {
    return {feature.kind, mirrored(feature.whole), mirrored(feature.part),
            static_cast<uint8_t>(kWindow - feature.centreX), feature.centreY};
}
constexpr Granule mirrored(Granule granule) {
    return {static_cast<uint8_t>(kWindow - granule.x - granule.size()), granule.y, granule.level};
}

// The four rotations: upright, a quarter turn counter-clockwise, one clockwise, a half turn. A step to the model's
// right or down is a signed number of elements in the image, so one formula serves all four.
struct Turn {
    int rotation;
    int window;
    int pitch;

    constexpr int right() const { return rotation == 1 ? 1 : rotation == 2 ? -pitch : rotation == 3 ? pitch : -1; }
    constexpr int down() const { return rotation == 1 ? pitch : rotation == 2 ? 1 : rotation == 3 ? -1 : -pitch; }
    constexpr int point(int x, int y) const {
        const int column = rotation == 1 ? x : rotation == 2 ? y : rotation == 3 ? window - y : window - x;
        const int row = rotation == 1 ? y : rotation == 2 ? window - x : rotation == 3 ? x : window - y;
        return std::max(row, 0) * pitch + std::max(column, 0);
    }
    // After a quarter turn the corners of a rectangle change their signs.
    constexpr int sign() const { return rotation == 2 || rotation == 3 ? -1 : 1; }
};

constexpr int recordLength(int kind) { return kind == kTwoTouching ? 6 : hasSecondRectangle(kind) ? 4 : 3; }

// {corner, step across, step down}, then the second corner, then its steps.
constexpr int writeRecord(int kind, const PlacedFeature& at, const Turn& turn, int32_t* record) {
    record[0] = turn.point(at.x, at.y);
    record[1] = at.width * turn.right();
    record[2] = at.height * turn.down();
    if (hasSecondRectangle(kind)) record[3] = turn.point(at.x2, at.y2);
    if (kind == kTwoTouching) {
        record[4] = at.width2 * turn.right();
        record[5] = at.height2 * turn.down();
    }
    return recordLength(kind);
}

// `at` reads the integral image so many elements behind the window's corner.
template <class Read>
constexpr auto rectangleSum(const Read& at, int corner, int across, int down) {
    return at(corner) - at(corner + across) - at(corner + down) + at(corner + across + down);
}

// `sum` answers the sum over a rectangle: its corner, and the steps across and down it.
template <int kind, class Sum>
constexpr auto featureValue(const int32_t* record, const Sum& sum) {
    const int o = record[0], a = record[1], b = record[2];
    if constexpr (kind == kHalvesAcross) return sum(o, a, b) - sum(o + a, a, b);
    if constexpr (kind == kHalvesDown) return sum(o, a, b) - sum(o + b, a, b);
    if constexpr (kind == kMiddleAcross) return 3 * sum(o + a, a, b) - sum(o, 3 * a, b);
    if constexpr (kind == kMiddleDown) return 3 * sum(o + b, a, b) - sum(o, a, 3 * b);
    if constexpr (kind == kCheckerboard)
        return sum(o, a, b) - sum(o + a, a, b) - sum(o + b, a, b) + sum(o + a + b, a, b);
    if constexpr (kind == kTwoAlike) return sum(record[3], a, b) - sum(o, a, b);
    if constexpr (kind == kTwoTouching) return sum(record[3], record[4], record[5]) - sum(o, a, b);
    if constexpr (kind == kThirdAcross || kind == kQuarterAcross) return 3 * sum(record[3], a, b) - sum(o, 3 * a, b);
    if constexpr (kind == kThirdDown) return 3 * sum(record[3], a, b) - sum(o, a, 3 * b);
    if constexpr (kind == kQuarterDown) return 4 * sum(record[3], a, b) - sum(o, a, 4 * b);
}

}  // namespace facedetect
