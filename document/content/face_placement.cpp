#include "document/content/face_placement.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/rect.h"

namespace ProjectEngine {
namespace {

// In widths and heights of a face. Doubles hold every sum of the 32-bit numbers that a caller may send.
struct Margins {
    double left, right, top, bottom;
};

// The widest margin is where the body lies.
Margins personAround(int32_t turn) {
    switch (turn) {
        case 90:
            return {3, 10, 4, 4};
        case 180:
            return {4, 4, 10, 3};
        case 270:
            return {10, 3, 4, 4};
        default:
            return {4, 4, 3, 10};
    }
}

tagDRECT unionOf(std::span<const __tag_rect> faces, const Margins& margins = {}) {
    tagDRECT all{};
    for (const __tag_rect& face : faces) {
        const double width = static_cast<double>(face.right) - face.left;
        const double height = static_cast<double>(face.bottom) - face.top;
        const tagDRECT widened{
            face.left - std::trunc(margins.left * width), face.top - std::trunc(margins.top * height),
            face.right + std::trunc(margins.right * width), face.bottom + std::trunc(margins.bottom * height)};
        RT::UnionRect(&all, &all, &widened);
    }
    return all;
}

// The scale at which the part of a region that lies in the photo just fits into the frame.
double scaleToShow(const tagDRECT& region, __tag_size photo, tagDSIZE frame) {
    const double width = std::min<double>(region.right, photo.cx) - std::max(region.left, 0.0);
    const double height = std::min<double>(region.bottom, photo.cy) - std::max(region.top, 0.0);
    return std::min(frame.cx / width, frame.cy / height);
}

// Brings the middle between two edges to the middle of the frame, as far as the photo goes on covering it.
double shiftOnAxis(double low, double high, int32_t photoSide, double frameSide, double scale) {
    const double room = std::max(photoSide * scale - frameSide, 0.0) / 2;
    return std::clamp(std::trunc((photoSide - low - high) / 2) * scale, -room, room);
}

}  // namespace

std::optional<FacePlacement> placeAroundFaces(std::span<const __tag_rect> given, __tag_size photo, int32_t turn,
                                              tagDSIZE frame) {
    std::vector<__tag_rect> faces;
    std::ranges::copy_if(given, std::back_inserter(faces), [photo](const __tag_rect& face) {
        return !isEmpty(intersect(face, {0, 0, photo.cx, photo.cy}));
    });
    if (faces.empty()) return std::nullopt;

    const double covering = std::max(frame.cx / photo.cx, frame.cy / photo.cy);
    const double scale = std::max(covering, scaleToShow(unionOf(faces, personAround(turn)), photo, frame));

    // Of faces that do not fit into the frame together, the first one is kept in view.
    tagDRECT middle = unionOf(faces);
    if (std::trunc((middle.right - middle.left) * scale) > frame.cx ||
        std::trunc((middle.bottom - middle.top) * scale) > frame.cy)
        middle = unionOf(std::span(faces).first(1));
    return FacePlacement{scale,
                         {shiftOnAxis(middle.left, middle.right, photo.cx, frame.cx, scale),
                          shiftOnAxis(middle.top, middle.bottom, photo.cy, frame.cy, scale)}};
}

void AdjustRectRotFlip(int32_t width, int32_t height, int32_t turn, FlipMode flip, __tag_rect& rect) {
    const bool onItsSide = turn == 90 || turn == 270;
    const int32_t x = onItsSide ? height : width, y = onItsSide ? width : height;
    if (flip == kFlipHorizontal) rect = {x - rect.right, rect.top, x - rect.left, rect.bottom};
    if (flip == kFlipVertical) rect = {rect.left, y - rect.bottom, rect.right, y - rect.top};
    if (turn == 90) rect = {rect.top, x - rect.right, rect.bottom, x - rect.left};
    if (turn == 180) rect = {x - rect.right, y - rect.bottom, x - rect.left, y - rect.top};
    if (turn == 270) rect = {y - rect.bottom, rect.left, y - rect.top, rect.right};
}

}  // namespace ProjectEngine
