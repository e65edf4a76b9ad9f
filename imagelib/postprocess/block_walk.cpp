#include "imagelib/postprocess/block_walk.h"

#include <utility>

namespace postprocess {
namespace {

// A 2 x 2 block; its pixels are 0 top left, 1 top right, 2 bottom left, 3 bottom right.
struct Square {
    int order[4] = {0, 1, 2, 3};
    bool reads[4] = {true, true, true, true};
    bool stores[4] = {true, true, true, true};
};

constexpr bool rightColumn(int pixel) { return pixel & 1; }
constexpr bool bottomRow(int pixel) { return pixel & 2; }

// Chroma is read where the source has a sample of its own; the others share it, also when the stage enlarges and their
// own positions fall into the next sample.
void readOncePerSample(const PixelLayout& source, Square& square) {
    for (int p = 0; p < 4; ++p)
        square.reads[p] = !(rightColumn(p) && source.subX[1] > 1) && !(bottomRow(p) && source.subY[1] > 1);
}

// The general loops store the chroma of a group's first pixel as the source has it, also when the stage mirrors.
Square generalSquare(const StagePlan& plan) {
    Square square;
    // Down the columns first: then a pixel that reads no chroma follows one of its own column.
    const bool halfRows = plan.src.subX[1] == 1 && plan.src.subY[1] == 2;
    const bool halfColumns = plan.src.subX[1] == 2 && plan.src.subY[1] == 1;
    if (plan.transpose || halfRows) std::swap(square.order[1], square.order[2]);
    if (!plan.src.rgb() && plan.notShrinking && !(plan.transpose && halfColumns)) readOncePerSample(plan.src, square);
    if (!plan.dst.rgb()) {
        for (int p = 0; p < 4; ++p) {
            square.stores[p] = !(rightColumn(p) && plan.dstSubX > 1) && !(bottomRow(p) && plan.dstSubY > 1);
            if (plan.kind == Kind::YuvToYuv) square.reads[p] = square.reads[p] && square.stores[p];
        }
    }
    return square;
}

// The block loops put results into registers by their place in the destination, and store the chroma of the pixel that
// lands on a sample's first place. Mirroring y turns the rows only when they are stored.
Square placedSquare(const StagePlan& plan) {
    Square square;
    // Row by row, chroma that is halved in y alone would come from the wrong column: there every pixel reads its own.
    const bool halfRows = plan.src.subX[1] == 1 && plan.src.subY[1] == 2;
    const bool shrinksToRgb = plan.loop == Loop::AnyToRgb2x2Stretch && !plan.notShrinking;
    if (!plan.src.rgb() && !halfRows && !shrinksToRgb) readOncePerSample(plan.src, square);
    for (int p = 0; p < 4; ++p) {
        int place = p;
        if (plan.transpose) place = place >> 1 | (place & 1) << 1;
        if (plan.mirrorX) place ^= 1;
        square.stores[p] = !(rightColumn(place) && plan.dst.subX[1] > 1) && !(bottomRow(place) && plan.dst.subY[1] > 1);
    }
    return square;
}

// Lays the square side by side until it fills the block.
BlockWalk repeat(const Square& square, int width, int height) {
    BlockWalk walk{};
    walk.width = static_cast<uint8_t>(width);
    walk.height = static_cast<uint8_t>(height);
    for (int top = 0; top < height; top += 2)
        for (int left = 0; left < width; left += 2)
            for (int p : square.order)
                walk.pixels[walk.count++] = {static_cast<uint8_t>(left + rightColumn(p)),
                                             static_cast<uint8_t>(top + bottomRow(p)), square.reads[p],
                                             square.stores[p]};
    return walk;
}

// Plane by plane, down the columns: every sample comes from its own pixel.
BlockWalk planeWalk(const StagePlan& plan) {
    BlockWalk walk{};
    walk.width = walk.height = 4;
    for (uint8_t column = 0; column < 4; ++column)
        for (uint8_t row = 0; row < 4; ++row) {
            const bool stores = !(column & 1 && plan.dstSubX > 1) && !(row & 1 && plan.dstSubY > 1);
            walk.pixels[walk.count++] = {column, row, stores, stores};
        }
    return walk;
}

}  // namespace

BlockWalk makeWalk(const StagePlan& plan) {
    BlockWalk walk{};
    switch (plan.loop) {
        case Loop::AnyToAnyStretch:
            walk = repeat(generalSquare(plan), 2, 2);
            break;
        case Loop::AnyToAnyFix: {
            const int size = plan.body == FixBody::Packed422ToPlanar || plan.body == FixBody::PlanarToPlanar ? 4 : 2;
            walk = repeat(generalSquare(plan), size, size);
            break;
        }
        case Loop::AnyToAny2x2:
            if (plan.kind == Kind::RgbToYuv && plan.cpuFeatures & 2 && !plan.transpose) {
                walk = repeat(placedSquare(plan), 4, 2);
                walk.multiplies = true;
            } else {
                walk = repeat(placedSquare(plan), 2, 2);
                walk.doubled = !plan.sameSize;
                if (walk.doubled) walk.width = walk.height = 4;
            }
            break;
        case Loop::AnyToRgb2x2Stretch:
            walk = repeat(placedSquare(plan), 2, 2);
            break;
        case Loop::AnyToYuv4x4Stretch:
            walk = planeWalk(plan);
            break;
        default:
            walk.width = walk.height = walk.count = 1;
            walk.pixels[0] = {0, 0, true, true};
            break;
    }
    walk.carriesError = plan.dither && plan.kind == Kind::YuvToRgb && plan.dst.bits == 16 &&
                        (plan.loop == Loop::AnyToAny2x2 || plan.loop == Loop::AnyToRgb2x2Stretch);
    return walk;
}

}  // namespace postprocess
