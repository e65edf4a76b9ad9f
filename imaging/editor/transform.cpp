/*
 * Keeps track of the turns, flips, crops and resizes made to a photo and works out the resulting
 * size and matrix. Until an angle other than a quarter turn arrives, the operation record holds
 * everything; enterFreeMode then converts it to scales, rotation and flip, and an uneven resize of
 * a turned picture converts those to a matrix. Free resizes start from a remembered base, and
 * MTFM_ResizeCalcSize stores the exact sizes behind its rounded proposals for MTFM_Resize to find.
 * Turns, flips and crops end such a chain through resetResizes.
 */
#include "imaging/editor/transform.h"

#include <algorithm>
#include <cmath>

#include "imaging/editor/geometry.h"
#include "platform/result.h"

namespace {

using Size = MTFM::Size;

constexpr double kOne = 10000;
constexpr int32_t kStripWidth = 64;

int32_t rounded(double value) { return toI32(value + 0.5); }
bool isQuarterTurn(int32_t degrees) { return degrees % 90 == 0; }
// The remainder of a negative number is negative in C++, hence the added 360: -90 becomes 270, and
// 450 becomes 90. The 64-bit argument lets a caller add two angles without overflow.
int32_t normalized(int64_t degrees) { return static_cast<int32_t>((degrees % 360 + 360) % 360); }

// Scales belong to the source's axes, but the destination size is measured after the turn, so its
// sides trade places at 90 and 270 degrees. A 4000 by 3000 source turned by 90 into 300 by 400
// gives 400 * 10000 / 4000 = 1000 for both scales.
MTFM_TRANSINFO parametersOf(const MOP& operation) {
    const MOP_INFO info = MOP_GetInfo(operation);
    const bool isUpright = info.rotation == 90 || info.rotation == 270;
    MTFM_TRANSINFO parameters;
    parameters.scaleX = (isUpright ? info.destinationHeight : info.destinationWidth) * kOne / operation.exactWidth;
    parameters.scaleY = (isUpright ? info.destinationWidth : info.destinationHeight) * kOne / operation.exactHeight;
    parameters.rotation = info.rotation;
    parameters.flip = info.flip;
    return parameters;
}

// The order is fixed: scale along the source's axes, then rotate, then flip. MTFM_Rotate and
// MTFM_Flip rely on it when they change the parameters directly.
DMatrix matrixOf(const MTFM_TRANSINFO& info) {
    if (info.isMatrix) return info.matrix;
    DMatrix matrix;
    DMatrix_Identify(&matrix);
    if (info.scaleX != kOne || info.scaleY != kOne) DMatrix_Scale(&matrix, info.scaleX / kOne, info.scaleY / kOne);
    if (info.rotation != 0) DMatrix_Rotate(&matrix, info.rotation);
    if (info.flip != kFlipNone) DMatrix_Flip(&matrix, static_cast<int32_t>(info.flip));
    return matrix;
}

Size boundsUnder(const DMatrix& matrix, const MQuadRect& quad) {
    MQuadRect bounds;
    MCalcQuadWithDMatrix(&matrix, &quad, &bounds);
    return {bounds.point[3].x - bounds.point[0].x, bounds.point[3].y - bounds.point[0].y};
}

void updateSize(MTFM& transform) {
    if (transform.isFree)
        transform.current = boundsUnder(matrixOf(transform.free), transform.source);
    else
        transform.current = {double(transform.operation.destinationWidth),
                             double(transform.operation.destinationHeight)};
}

// Ends a chain of resizes. The stored proposals stay and can still be matched, but the next one
// gets a new entry instead of replacing the last.
void resetResizes(MTFM& transform) {
    transform.base = {};
    transform.isSeeded = false;
}

Result enterFreeMode(MTFM& transform) {
    const MOP& operation = transform.operation;
    // The free parameters have no place for a crop, so a cropped picture can't make the change.
    if (operation.crop != __tag_rect{0, 0, operation.sourceWidth, operation.sourceHeight}) return kUnsupported;
    transform.free = parametersOf(operation);
    transform.isFree = true;
    return kOk;
}

// A size with the base's proportions inside the wanted one.
Size keepProportions(const MTFM& transform, Size base, Size wanted) {
    if (!MTFM_IsFreeRotated(transform)) return wanted;
    // The smaller factor wins, so that the result fits inside. A base of 400 by 200 and a wish for
    // 200 by 50 give 5000 and 2500, and so 100 by 50.
    const double across = wanted.width * kOne / base.width, down = wanted.height * kOne / base.height;
    if (across > down) return {base.width * down / kOne, wanted.height};
    if (across < down) return {wanted.width, base.height * across / kOne};
    return wanted;
}

MTFM::Proposal proposalOf(Size size) { return {size, rounded(size.width), rounded(size.height)}; }

void addProposal(MTFM& transform, Size size) {
    if (transform.proposals.size() < MTFM::kProposals) {
        transform.proposals.push_back(proposalOf(size));
        transform.lastProposal = transform.proposals.size() - 1;
    } else {
        // Once all 50 places are taken, the index wraps from 49 to 0 and the oldest entry is
        // replaced.
        transform.lastProposal = (transform.lastProposal + 1) % MTFM::kProposals;
        transform.proposals[transform.lastProposal] = proposalOf(size);
    }
}

// Finds the fractions behind a whole size. The base comes first, so that going back to its size
// restores it exactly, then the proposals; an unknown size is taken as it stands.
Size exactSizeOf(const MTFM& transform, int32_t width, int32_t height) {
    const auto matches = [&](const MTFM::Proposal& proposal) {
        return proposal.width == width && proposal.height == height;
    };
    if (const MTFM::Proposal base = proposalOf(transform.base.size); transform.base.isValid && matches(base))
        return base.exact;
    const auto known = std::find_if(transform.proposals.begin(), transform.proposals.end(), matches);
    return known == transform.proposals.end() ? Size{double(width), double(height)} : known->exact;
}

Result resizeFree(MTFM& transform, int32_t width, int32_t height) {
    // Compared as whole numbers, so asking for the present size doesn't disturb its fractions.
    if (const MTFM::Proposal now = proposalOf(transform.current); now.width == width && now.height == height)
        return kOk;
    // A later resize in the chain goes back to the base's parameters, and the first one records
    // the present state as the base. Shrinking to a few pixels and growing again therefore loses
    // nothing.
    if (transform.base.isValid)
        transform.free = transform.base.info;
    else
        transform.base = {true, transform.current, transform.free};
    const Size base = transform.base.size, target = exactSizeOf(transform, width, height);
    const double across = target.width / base.width, down = target.height / base.height;
    MTFM_TRANSINFO& info = transform.free;

    const bool isTurnedFreely = MTFM_IsFreeRotated(transform);
    // A freely turned picture counts as keeping its proportions if the fitted size is within 3
    // pixels of the wanted one on both sides. That absorbs rounding, which would otherwise force a
    // matrix.
    const Size fitted = keepProportions(transform, base, target);
    const bool keepsProportions =
        std::abs(rounded(fitted.width - target.width)) <= 3 && std::abs(rounded(fitted.height - height)) <= 3;
    if (!isTurnedFreely && exchangesAxes(MRotFlip2RotType(info.rotation, info.flip))) {
        // After a quarter turn the source's x axis runs down the picture, so the height factor
        // goes to scaleX and the width factor to scaleY.
        info.scaleX *= down;
        info.scaleY *= across;
    } else if (!info.isMatrix && (!isTurnedFreely || keepsProportions)) {
        // Scaling before the rotation is right here: either the axes still line up, or both
        // factors are nearly equal and the angle doesn't matter.
        info.scaleX *= across;
        info.scaleY *= down;
    } else {
        // An uneven stretch acts on the already turned picture, which scales and an angle can't
        // express. matrixOf must run before isMatrix is set, or it would return the unfilled
        // matrix.
        info.matrix = matrixOf(info);
        info.isMatrix = true;
        DMatrix_Scale(&info.matrix, across, down);
    }
    transform.current = target;
    return kOk;
}

}  // namespace

Result MTFM_Create(int32_t width, int32_t height, MTFM* transform) { return MTFM_CreateEx(width, height, transform); }

Result MTFM_CreateEx(double width, double height, MTFM* transform) {
    if (!transform) return kBadArgument;
    // Built aside and moved over at the end, so a failure leaves the caller's transform as it was.
    MTFM made;
    ZEL_TRY(MOP_CreateEx(width, height, &made.operation));
    made.initial = made.current = {width, height};
    // The source is centred on the origin so that turns go round its middle: 300 by 200 runs from
    // (-150, -100) to (150, 100).
    const MDPoint first = {-width * 0.5, -height * 0.5}, last = {first.x + width, first.y + height};
    MQuadRectSetValue(&made.source, &first, &last);
    *transform = std::move(made);
    return kOk;
}

void MTFM_InitFromTFM(MTFM& destination, const MTFM& source) { destination = source; }

void MTFM_GetSize(const MTFM& transform, int32_t* width, int32_t* height) {
    *width = rounded(transform.current.width);
    *height = rounded(transform.current.height);
}

void MTFM_GetSizeOrig(const MTFM& transform, int32_t* width, int32_t* height) {
    *width = rounded(transform.initial.width);
    *height = rounded(transform.initial.height);
}

// Gives the current size, like MTFM_GetSize, but without rounding.
void MTFM_GetOrgSize_Double(const MTFM& transform, double* width, double* height) {
    *width = transform.current.width;
    *height = transform.current.height;
}

// Free mode alone isn't enough: two turns by 45 degrees stay in free mode, yet add up to 90 and
// don't count. A matrix counts whatever its angle.
bool MTFM_IsFreeRotated(const MTFM& transform) {
    return transform.isFree && (transform.free.isMatrix || !isQuarterTurn(transform.free.rotation));
}

Result MTFM_GetInfo(const MTFM& transform, MTFM_INFO* info) {
    if (!info) return kBadArgument;
    *info = {};
    DMatrix matrix;
    DMatrix_Identify(&matrix);
    // The operation describes the whole outcome here, so the matrix stays the identity.
    if (!transform.isFree) {
        info->operation = MOP_GetInfo(transform.operation);
        MDMatrix2Matrix(&matrix, &info->matrix);
        info->rotation = info->operation.rotation;
        info->flip = info->operation.flip;
        info->outputWidth = info->operation.destinationWidth;
        info->outputHeight = info->operation.destinationHeight;
        return kOk;
    }

    // What an upright reader delivers, and the matrix that makes the outcome of it.
    const MTFM_TRANSINFO& free = transform.free;
    const Size& initial = transform.initial;
    MOP operation;
    ZEL_TRY(MOP_CreateEx(initial.width, initial.height, &operation));
    double across = free.scaleX / kOne, down = free.scaleY / kOne;
    if (free.isMatrix) {
        // The turn is mixed into the matrix, so each scale is read as the length that a unit step
        // along a source axis gets. A scale of 0.5 turned by 30 degrees gives hypot(0.433, 0.25) =
        // 0.5.
        across = std::hypot(free.matrix.m[0], free.matrix.m[3]);
        down = std::hypot(free.matrix.m[1], free.matrix.m[4]);
    }
    // At least one pixel a side, which also keeps the divisions below from dividing by zero.
    const int32_t width = std::max(rounded(initial.width * across), 1);
    const int32_t height = std::max(rounded(initial.height * down), 1);
    ZEL_TRY(MOP_Resize(operation, width, height));
    if (free.isMatrix) {
        // The free matrix starts from the full source, but the reader delivers a reduced picture,
        // so that reduction is undone first. A width of 1000 read as 250 is scaled by 4. Using the
        // rounded sizes makes up for the rounding too.
        DMatrix_Scale(&matrix, initial.width / width, initial.height / height);
        DMatrix_MultiplyDirect(&matrix, &free.matrix);
    } else {
        info->rotation = free.rotation;
        info->flip = free.flip;
        // The operation can do quarter turns by itself and the matrix stays the identity. For
        // other angles the operation only scales, and the matrix carries the turn and the flip.
        if (isQuarterTurn(free.rotation)) {
            MOP_Rotate(operation, free.rotation);
            MOP_Flip(operation, free.flip);
        } else {
            DMatrix_Rotate(&matrix, free.rotation);
            DMatrix_Flip(&matrix, static_cast<int32_t>(free.flip));
        }
    }
    info->operation = MOP_GetInfo(operation);
    MDMatrix2Matrix(&matrix, &info->matrix);
    MTFM_GetSize(transform, &info->outputWidth, &info->outputHeight);
    return kOk;
}

Result MTFM_SetInfo(MTFM& transform, const MTFM_INFO& info) {
    resetResizes(transform);
    if (transform.isFree) return kUnsupported;
    const MOP_INFO& wanted = info.operation;
    ZEL_TRY(MOP_SetInfo(transform.operation, wanted.crop, wanted.rotation, wanted.flip, wanted.destinationWidth,
                        wanted.destinationHeight));
    updateSize(transform);
    return kOk;
}

DMatrix MTFM_GetTransformMatrix(const MTFM& transform) {
    return matrixOf(transform.isFree ? transform.free : parametersOf(transform.operation));
}

Result MTFM_Rotate(MTFM& transform, int32_t degrees) {
    const int32_t angle = normalized(degrees);
    // Returns before the reset, so a full turn doesn't break a chain of resizes.
    if (angle == 0) return kOk;
    resetResizes(transform);
    if (!isQuarterTurn(angle) && !transform.isFree) ZEL_TRY(enterFreeMode(transform));
    if (!transform.isFree)
        MOP_Rotate(transform.operation, angle);
    else if (transform.free.isMatrix)
        DMatrix_Rotate(&transform.free.matrix, angle);
    else  // a flip after the rotation turns its sense round
        transform.free.rotation = normalized(int64_t{transform.free.rotation} + (transform.free.flip ? -angle : angle));
    // A half turn leaves the size alone and a quarter turn swaps its sides, which keeps the exact
    // fractions. Other angles need the box measured again.
    if (angle == 180) return kOk;
    if (isQuarterTurn(angle))
        std::swap(transform.current.width, transform.current.height);
    else
        updateSize(transform);
    return kOk;
}

Result MTFM_Flip(MTFM& transform, uint32_t flip) {
    if (flip == kFlipNone) return kOk;
    if (flip > kFlipVertical) return kBadArgument;
    resetResizes(transform);
    if (!transform.isFree) return MOP_Flip(transform.operation, flip);
    if (transform.free.isMatrix) return DMatrix_Flip(&transform.free.matrix, static_cast<int32_t>(flip));
    // The same flip twice cancels out. Two different ones make kFlipBoth, which equals a half turn
    // and is stored as one, so the flip field holds at most one direction.
    transform.free.flip ^= flip;
    if (transform.free.flip != kFlipBoth) return kOk;
    transform.free.flip = kFlipNone;
    return MTFM_Rotate(transform, 180);
}

Result MTFM_Crop(MTFM& transform, const __tag_rect& rect) {
    // Checked before the reset, so a refused crop leaves the resize chain intact.
    if (transform.isFree) return kUnsupported;
    resetResizes(transform);
    ZEL_TRY(MOP_Crop(transform.operation, rect));
    updateSize(transform);
    return kOk;
}

Result MTFM_Resize(MTFM& transform, int32_t width, int32_t height) {
    if (width < 1 || height < 1) return kBadArgument;
    if (transform.isFree) return resizeFree(transform, width, height);
    ZEL_TRY(MOP_Resize(transform.operation, width, height));
    updateSize(transform);
    return kOk;
}

Result MTFM_ResizeCalcSize(MTFM& transform, int32_t* width, int32_t* height) {
    if (!width || !height || *width < 1 || *height < 1) return kBadArgument;
    const Size wanted = {double(*width), double(*height)};
    const Size base = transform.base.isValid ? transform.base.size : transform.current;
    const Size fitted = keepProportions(transform, base, wanted);
    // Nothing to adjust or remember. Pictures that aren't freely turned end here, because
    // keepProportions returns their wish unchanged.
    if (fitted.width == wanted.width && fitted.height == wanted.height) return kOk;
    // The first proposal of a chain also stores the current size, so that a return to it is exact.
    // Later ones replace the last entry, so a long series of tries doesn't fill the list. With a
    // base of 300.4 by 200.2, a wish for 150 by 150 yields 150 by 100, with about 99.97 remembered
    // as the exact height.
    if (!transform.isSeeded) {
        addProposal(transform, transform.current);
        addProposal(transform, fitted);
    } else {
        transform.proposals[transform.lastProposal] = proposalOf(fitted);
    }
    transform.isSeeded = true;
    *width = rounded(fitted.width);
    *height = rounded(fitted.height);
    return kOk;
}

Result MTFM_GetDstBlockRegionCnt(const MTFM& transform, const __tag_rect& rect, int32_t* count) {
    __tag_rect all = {};
    MTFM_GetSize(transform, &all.right, &all.bottom);
    if (!count || isEmpty(rect) || !contains(all, rect)) return kBadArgument;
    *count = MTFM_IsFreeRotated(transform) ? (widthOf(rect) + kStripWidth - 1) / kStripWidth : 1;
    return kOk;
}

Result MTFM_GetDstBlockRegion(const MTFM& transform, const __tag_rect& rect, __tag_rect* blocks, int32_t count) {
    int32_t expected = 0;
    ZEL_TRY(MTFM_GetDstBlockRegionCnt(transform, rect, &expected));
    // The count must be exactly what MTFM_GetDstBlockRegionCnt gives for the same rectangle.
    if (!blocks || count != expected) return kBadArgument;
    for (int32_t i = 0; i < count; ++i) {
        const int32_t left = rect.left + i * kStripWidth;
        // The last block ends at the rectangle's edge: 10 to 160 splits into 10 to 74, 74 to 138
        // and 138 to 160. A single block covers the full width in the same way.
        blocks[i] = {left, rect.top, i + 1 < count ? left + kStripWidth : rect.right, rect.bottom};
    }
    return kOk;
}
