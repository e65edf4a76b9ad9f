/*
 * Answers what a caller may ask around the processing itself. The questions about lines and
 * rectangles add up the windows of the runs in a handle, to tell how much input an output area
 * needs or how much output an input area yields. The questions about effects and their merging
 * look the ids up in allEffects and need no handle. MIPCalcRectReset is the one that acts on the
 * runs, by restarting them.
 */
#include <cstring>

#include "imagelib/effects/context.h"

using namespace effects;

namespace {

constexpr Rect kNothing = {};

// Wide enough that the sums, and the int32_t edges added to them later, do not overflow before
// narrow brings them back.
struct Margins {
    int64_t above = 0, below = 0, left = 0, right = 0;
};

Margins marginsOf(MIPContext& context) {
    Margins sum;
    for (uint32_t i = 0; i < context.runCount; ++i) {
        const Window& window = context.run(i).window;
        sum.above += window.above;
        sum.below += window.below;
        sum.left += window.left;
        sum.right += window.right;
    }
    return sum;
}

// Clamps instead of wrapping, so a huge margin cannot change the sign of an edge.
int32_t narrow(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }

}  // namespace

Result MIPGetMaxOutLine(MIPHandle handle, uint32_t inLines, uint32_t* outLines) {
    if (!handle || !outLines) return kBadArgument;
    *outLines = static_cast<uint32_t>(std::min<int64_t>(inLines + marginsOf(*handle).below, handle->image.height));
    return kOk;
}

Result MIPCalcRect(MIPHandle handle, __tag_rect* output, __tag_rect* input) {
    if (!handle || !output || !input) return kBadArgument;
    const Margins margins = marginsOf(*handle);
    const int32_t width = handle->image.width, height = handle->image.height;
    // An output of four zeros asks for the output that the input yields; any other output asks for
    // the input it needs.
    if (*output == kNothing) {
        // Edges on the border of the image stay there, and the others move inwards: with 2 above,
        // a top of 10 becomes 12, but 0 stays 0.
        output->top = input->top ? narrow(input->top + margins.above) : 0;
        output->bottom = input->bottom == height ? height : narrow(input->bottom - margins.below);
        output->left = input->left ? narrow(input->left + margins.left) : 0;
        output->right = input->right == width ? width : narrow(input->right - margins.right);
        if (output->top > output->bottom || output->left > output->right) *output = kNothing;
    } else {
        // The other way round the area grows by the margins, but not beyond the image.
        input->top = narrow(std::max<int64_t>(output->top - margins.above, 0));
        input->left = narrow(std::max<int64_t>(output->left - margins.left, 0));
        input->bottom = narrow(std::min<int64_t>(output->bottom + margins.below, height));
        input->right = narrow(std::min<int64_t>(output->right + margins.right, width));
    }
    // Applies to both directions, so a given output can change too: top 1 with 2 above needs input
    // from 0, and the output top then becomes 0.
    if (input->top == 0) output->top = 0;
    if (input->bottom == height) output->bottom = height;
    if (input->left == 0) output->left = 0;
    if (input->right == width) output->right = width;
    return kOk;
}

Result MIPCalcRectReset(MIPHandle handle) {
    if (!handle) return kBadArgument;
    for (uint32_t i = 0; i < handle->runCount; ++i) handle->run(i).restart();
    return kOk;
}

int32_t MIPIsSupport(uint32_t colorId, uint32_t effectId) {
    const Effect* const effect = findEffect(allEffects(), effectId);
    if (!effect) return 0;
    switch (colorFamily(colorId)) {
        case kFamilyRgb:
            return effect->forRgb;
        case kFamilyYuv:
            return effect->forYuv;
        case kFamilyGray:
            return effect->forGray;
        default:
            return 0;
    }
}

uint32_t MIPIsSameInOutArea(uint32_t effectId) {
    constexpr uint32_t kNeverBuilt = 0x1500;  // callers have always been told yes
    const Effect* const effect = findEffect(allEffects(), effectId);
    return effectId == kNeverBuilt || (effect && effect->keepsArea);
}

uint32_t MIPIsSupEffMerge(uint32_t first, uint32_t next) {
    // findEffect gives null for an unknown id, so areOneLookUp must accept null.
    return areOneLookUp(findEffect(allEffects(), first), findEffect(allEffects(), next));
}

uint32_t MIPMergeable(uint32_t colorId, const MIPEffectList* list) {
    // Fewer than two effects leave nothing to merge. After this, a single unknown or never folding
    // effect refuses the whole list.
    if (!list || !list->effects || !(colorId & 0x70000000) || list->count < 2) return 0;
    for (uint32_t i = 0; i < list->count; ++i) {
        const Effect* const effect = findEffect(allEffects(), list->effects[i].id);
        if (!effect || effect->folding == Folding::Never) return 0;
    }
    return 1;
}

Result ImageProcessGetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* label, uint32_t labelSize) {
    if (major) *major = 1;
    if (minor) *minor = 0;
    if (build) *build = 8;
    constexpr char kLabel[] = "11072012";
    // The label is copied whole with its terminator, 9 bytes, or not at all; a smaller buffer
    // stays untouched and the result is still kOk.
    if (label && labelSize >= sizeof kLabel) std::memcpy(label, kLabel, sizeof kLabel);
    return kOk;
}
