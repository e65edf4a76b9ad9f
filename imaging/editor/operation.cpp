/*
 * Keeps one picture's crop, quarter turns, flips and size as a single crop in source pixels, one
 * rotation type, two scales and a destination size, so that edits add up without touching pixels.
 * An edit first checks its arguments, then changes those values and derives the full size and the
 * region from them again. Turns, crops and resizes go through update for that, while MOP_SetInfo
 * does the same with its own rounding. Scales belong to the source's axes and destination sizes to
 * the outcome's, so code that mixes the two has to ask exchangesAxes first.
 */
#include "imaging/editor/operation.h"

#include <algorithm>

#include "imaging/editor/geometry.h"
#include "platform/result.h"

namespace {

// Halves go away from zero, so 2.5 gives 3 and -2.5 gives -3.
int32_t nearest(double value) { return toI32(value >= 0 ? value + 0.5 : value - 0.5); }

// Along the outcome's axes.
struct Scales {
    double x, y;
};
// After a quarter turn the outcome's horizontal axis is the source's vertical one: with scaleX 2
// and scaleY 3, x is 3 and y is 2.
Scales outputScales(const MOP& operation) {
    return exchangesAxes(operation.rotationType) ? Scales{operation.scaleY, operation.scaleX}
                                                 : Scales{operation.scaleX, operation.scaleY};
}

// The outcome's corner, kept so far inside that all of it has room.
void placeRegion(MOP& operation, int32_t left, int32_t top) {
    // Rounding can push the corner one pixel too far: with 100 in full, a destination of 30 and
    // left at 71, it moves to 70. The full size must be set before, as it is the limit here.
    left = std::min(left, operation.fullWidth - operation.destinationWidth);
    top = std::min(top, operation.fullHeight - operation.destinationHeight);
    operation.region = {left, top, left + operation.destinationWidth, top + operation.destinationHeight};
}

void setFullSize(MOP& operation, int32_t width, int32_t height) {
    // Full and destination sizes are rounded separately, so the full one could come out smaller.
    // Keeping it at least as large means that placeRegion never has to move a corner below zero.
    operation.fullWidth = std::max(width, operation.destinationWidth);
    operation.fullHeight = std::max(height, operation.destinationHeight);
}

// Derives the full size and the region from the crop, the scales and the rotation type. The
// destination size is an input here and stays as it is, so callers have to set it first.
void update(MOP& operation) {
    const Scales scales = outputScales(operation);
    int32_t width = operation.sourceWidth, height = operation.sourceHeight;
    if (exchangesAxes(operation.rotationType)) std::swap(width, height);
    setFullSize(operation, nearest(scales.x * width), nearest(scales.y * height));

    const double x = operation.scaleX, y = operation.scaleY;
    const __tag_rect& crop = operation.crop;
    __tag_rect place = {nearest(crop.left * x), nearest(crop.top * y), nearest(crop.right * x),
                        nearest(crop.bottom * y)};
    // The crop is scaled along the source's axes and only then turned, so the frame around it is
    // the scaled source before its sides are exchanged. Only the corner is used afterwards, since
    // the region takes its size from the destination.
    CRD_TransRect(operation.rotationType,
                  {0, 0, nearest(operation.sourceWidth * x), nearest(operation.sourceHeight * y)}, &place);
    placeRegion(operation, place.left, place.top);
}

void turn(MOP& operation, uint32_t type) {
    MMergeRotType(type, &operation.rotationType);
    // The new turn alone decides here, not the merged type, because the destination already lies
    // as the earlier turns left it. The scales stay, as they follow the source's axes.
    if (exchangesAxes(type)) std::swap(operation.destinationWidth, operation.destinationHeight);
    update(operation);
}

}  // namespace

Result MOP_Create(int32_t width, int32_t height, MOP* operation) { return MOP_CreateEx(width, height, operation); }

Result MOP_CreateEx(double width, double height, MOP* operation) {
    // Zero is let through, and nothing is written on failure.
    if (!operation || width < 0 || height < 0) return kBadArgument;
    *operation = {};
    // A width of 10.5 is kept as it is here, while the whole-number sizes get 11.
    operation->exactWidth = width;
    operation->exactHeight = height;
    operation->sourceWidth = operation->destinationWidth = operation->fullWidth = nearest(width);
    operation->sourceHeight = operation->destinationHeight = operation->fullHeight = nearest(height);
    operation->crop = operation->region = {0, 0, operation->sourceWidth, operation->sourceHeight};
    return kOk;
}

MOP_INFO MOP_GetInfo(const MOP& operation) {
    MOP_INFO info = {operation.destinationWidth,
                     operation.destinationHeight,
                     0,
                     0,
                     operation.sourceWidth,
                     operation.sourceHeight,
                     operation.crop,
                     operation.region,
                     operation.fullWidth,
                     operation.fullHeight};
    // Fills in the two zeros above from the merged type, so several turns and flips come back as
    // one rotation and one flip.
    MRotType2RotFlip(operation.rotationType, &info.rotation, &info.flip);
    return info;
}

void MOP_GetSrcSize_Double(const MOP& operation, double* width, double* height) {
    *width = operation.exactWidth;
    *height = operation.exactHeight;
}

Result MOP_SetInfo(MOP& operation, const __tag_rect& crop, int32_t rotation, uint32_t flip, int32_t destinationWidth,
                   int32_t destinationHeight) {
    const __tag_rect source = {0, 0, operation.sourceWidth, operation.sourceHeight};
    // All checks come before the first change, so a refused call leaves the operation as it was.
    // The crop can't be empty, which the divisions by its sides below rely on.
    if (flip > kFlipVertical || rotation % 90 != 0 || isEmpty(crop) || !contains(source, crop) ||
        destinationWidth < 0 || destinationHeight < 0)
        return kBadArgument;
    operation.rotationType = static_cast<uint8_t>(MRotFlip2RotType(rotation, flip));
    operation.crop = crop;
    const bool exchanged = exchangesAxes(operation.rotationType);
    // One missing side is enough to replace both, with the crop's sides as they lie after the
    // turn.
    if (destinationWidth == 0 || destinationHeight == 0) {
        destinationWidth = exchanged ? heightOf(crop) : widthOf(crop);
        destinationHeight = exchanged ? widthOf(crop) : heightOf(crop);
    }
    operation.destinationWidth = destinationWidth;
    operation.destinationHeight = destinationHeight;
    // The destination is given as the outcome lies, the scales as the source lies. A crop of 200 x
    // 100 turned by 90 degrees into 50 x 100 gives 100 / 200 and 50 / 100, so both scales are 0.5.
    operation.scaleX = double(exchanged ? destinationHeight : destinationWidth) / widthOf(crop);
    operation.scaleY = double(exchanged ? destinationWidth : destinationHeight) / heightOf(crop);

    const int32_t across = toI32(operation.sourceWidth * operation.scaleX);
    const int32_t down = toI32(operation.sourceHeight * operation.scaleY);
    setFullSize(operation, exchanged ? down : across, exchanged ? across : down);
    __tag_rect place = crop;
    // Here the crop is turned in source pixels and scaled afterwards, so it needs the outcome's
    // scales, where update scales first and turns then.
    CRD_TransRect(operation.rotationType, source, &place);
    const Scales scales = outputScales(operation);
    placeRegion(operation, toI32(place.left * scales.x), toI32(place.top * scales.y));
    return kOk;
}

Result MOP_Crop(MOP& operation, const __tag_rect& rect) {
    if (isEmpty(rect) || !contains({0, 0, operation.destinationWidth, operation.destinationHeight}, rect))
        return kBadArgument;
    const Scales scales = outputScales(operation);
    const double across = 1 / scales.x, down = 1 / scales.y;
    // In source pixels, but still as the outcome lies.
    __tag_rect part = {nearest(rect.left * across), nearest(rect.top * down), nearest(rect.right * across),
                       nearest(rect.bottom * down)};
    // In an enlarged picture a small rectangle can round to nothing: at scale 4, one pixel from 0
    // to 1 becomes 0 to 0.25, so both edges are 0. At least one source pixel has to remain.
    part.right = std::max(part.right, part.left + 1);
    part.bottom = std::max(part.bottom, part.top + 1);
    const __tag_rect present = {0, 0, nearest(operation.destinationWidth * across),
                                nearest(operation.destinationHeight * down)};
    // Undoes the turns within the present outcome, measured in source pixels, so that the part
    // lies as the source does and can be added to the old crop's corner.
    CRD_TransRect(MGetReverseTransform(operation.rotationType), present, &part);

    const int32_t left = std::max(part.left + operation.crop.left, 0);
    const int32_t top = std::max(part.top + operation.crop.top, 0);
    operation.crop = {left, top, std::min(left + widthOf(part), operation.sourceWidth),
                      std::min(top + heightOf(part), operation.sourceHeight)};
    // The destination is exactly what was asked for and the scales aren't derived again from the
    // rounded crop, so repeated crops don't change the zoom.
    operation.destinationWidth = widthOf(rect);
    operation.destinationHeight = heightOf(rect);
    update(operation);
    return kOk;
}

Result MOP_Rotate(MOP& operation, int32_t degrees) {
    // Brings negative and large angles into 0 to 359: -90 becomes 270 and 450 becomes 90.
    const int32_t angle = (degrees % 360 + 360) % 360;
    if (angle % 90 != 0) return kBadArgument;
    if (angle != 0) turn(operation, MRotFlip2RotType(angle, kFlipNone));
    return kOk;
}

Result MOP_Flip(MOP& operation, uint32_t flip) {
    if (flip > kFlipVertical) return kBadArgument;
    turn(operation, MRotFlip2RotType(0, flip));
    return kOk;
}

Result MOP_Resize(MOP& operation, int32_t width, int32_t height) {
    if (width < 1 || height < 1) return kBadArgument;
    // The same size again leaves the scales untouched.
    if (operation.destinationWidth == width && operation.destinationHeight == height) return kOk;
    double across = double(width) / operation.destinationWidth, down = double(height) / operation.destinationHeight;
    // The ratios are along the outcome's axes. Going from 100 x 50 to 200 x 50 on a picture turned
    // by 90 degrees doubles scaleY, not scaleX.
    if (exchangesAxes(operation.rotationType)) std::swap(across, down);
    operation.scaleX *= across;
    operation.scaleY *= down;
    operation.destinationWidth = width;
    operation.destinationHeight = height;
    update(operation);
    return kOk;
}
