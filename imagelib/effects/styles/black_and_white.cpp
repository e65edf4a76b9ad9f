/*
 * Turns photos grey in two film looks that share one kind of state. Setting up fills a table of
 * 256 values and creates the vignette; the band routines then only read that state. Deep darkens
 * first and looks up the luma afterwards, while vintage looks up the lightness first and darkens
 * the result, so the two orders must not be swapped.
 */
#include "imagelib/effects/styles/style.h"
#include "imagelib/effects/styles/styles.h"

namespace effects {

namespace {

struct GrayFilmState : EffectState {
    Table curve;
    Vignette vignette;
};

template <class Value>
Result develop(Stage& stage, void* record, const Value& value) {
    GrayFilmState* state;
    ZEL_TRY(makeState(stage, record, &state));
    for (int32_t i = 0; i < 256; ++i) state->curve[static_cast<size_t>(i)] = static_cast<uint8_t>(toByte(value(i)));
    // Grey has the same chroma everywhere, so it is filled in instead of worked out. The shortcut
    // in deep relies on this, as it writes luma alone.
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Filled;
    return state->vignette.create(stage.image, copyOf<MIPStyleParam>(record));
}

// --- Deep: a steep curve over the luma. The vignette darkens the photo, and then the curve is looked up.

Result setUpDeep(Stage& stage, void* record) {
    constexpr CubicPiece kPieces[] = {
        {0, 23, 0, 360259, 0}, {93, -29, 6564, 970733, 50}, {190, 10, -2028, 1410714, 173}};
    return develop(stage, record, [&](int32_t i) {
        // Lifts the shadows and keeps white: 0 becomes 20, and 255 stays 255 because 82 * 255 is
        // 20910. Shifting the negated product rounds up, so 65025 / 256 gives 255 and not 254.
        const int32_t lifted = i + ((20910 - 82 * i) >> 10), x = -((-255 * lifted) >> 8);
        // The distance to the nearer end sets the gain, so 0 and 255 stay put while values between
        // move away from 128: a dark 64 gets a gain of 1.24 and becomes 48.
        const int32_t value = onPieces(kPieces, x), room = x < 93 || (x < 190 && value <= 128) ? value : 255 - value;
        const auto gain = static_cast<float>(room) * 0.00378f + 1.0f;
        return static_cast<int32_t>(static_cast<float>(value - 128) * gain + 128.0f);
    });
}

Result deep(Stage& stage, const Band& band) {
    const auto& state = static_cast<const GrayFilmState&>(*stage.state);
    // Without a vignette the stored luma can go straight through the curve, with no way through
    // red, green and blue.
    if (!isRgb(stage.layout) && !state.vignette)
        return changeLumaRows(stage.layout, band, [&](PixelRow& row) {
            for (int32_t i = 0; i < row.count; ++i) row.c[0][i] = state.curve[row.c[0][i]];
        });
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        state.vignette.darken(row);
        for (int32_t i = 0; i < row.count; ++i)
            row.c[0][i] = row.c[1][i] = row.c[2][i] = state.curve[static_cast<size_t>(Yuv10::luma(row.at(i)))];
    });
}

// --- Vintage: a flat curve over the lightness, and then the vignette

Result setUpVintage(Stage& stage, void* record) {
    constexpr CubicPiece kPieces[] = {
        {0, 0, 0, 0, 27}, {18, 55, 0, 481851, 27}, {75, -91, 9495, 1023071, 63}, {127, 12, -4721, 1271281, 126}};
    // Squeezes the lightness into 29 to 207 before the curve.
    return develop(stage, record, [&](int32_t i) { return onPieces(kPieces, toByte((7650 + 178 * i) >> 8)); });
}

Result vintage(Stage& stage, const Band& band) {
    const auto& state = static_cast<const GrayFilmState&>(*stage.state);
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        for (int32_t i = 0; i < row.count; ++i) {
            const Pixel rgb = row.at(i);
            // Half of the largest plus the smallest: pure red gives 127, where its luma would be
            // 76.
            row.c[0][i] = row.c[1][i] = row.c[2][i] =
                state.curve[static_cast<size_t>((mostOf(rgb) + leastOf(rgb)) >> 1)];
        }
        state.vignette.darken(row);
    });
}

}  // namespace

// No fast kernels are listed, so bands reach these effects through slow, which still works in
// rows.
std::span<const Effect> blackAndWhiteEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectDeepBlackAndWhite,
         .recordSize = sizeof(MIPStyleParam),
         .changes = isPhotoLayout,
         .setUp = setUpDeep,
         .slow = deep},
        {.id = kEffectVintageBlackAndWhite,
         .recordSize = sizeof(MIPStyleParam),
         .changes = isPhotoLayout,
         .setUp = setUpVintage,
         .slow = vintage},
    };
    return kEffects;
}

}  // namespace effects
