/*
 * Draws the page or cover that turns between two spreads, and eases its angle over time. drawTurn
 * lays down the two halves that stay flat, picks the face of the sheet that shows, and adds the
 * gutter's shadow where the book and the angle call for one. Nothing is kept between calls: the
 * caller gives the angle for each frame.
 */
#include "jni/view/turn.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

double radians(double degrees) { return degrees / 180 * std::numbers::pi; }

// The sheet swings about the spine at x = 0. Its free edge rises while it narrows, which gives the depth.
Quad turningSheet(Extent size, float degrees) {
    const double half = size.height / 2.0, width = size.width;
    const double slope = std::tan(radians(std::min(degrees, 180 - degrees)));
    // The free edge follows an ellipse with the half-axes width and half. With 100 for both, 45
    // degrees gives 70.7 across and as much rise, and 90 degrees gives nothing across and a rise
    // of 100.
    const double diagonal = std::hypot(half, width * slope);
    const auto across = static_cast<float>(width * half / diagonal);
    const auto rise = static_cast<float>(slope * width * half / diagonal);
    const auto bottom = static_cast<float>(-half), top = static_cast<float>(half);
    if (degrees < 90) return {0, bottom, 0, across, bottom + rise, 0, 0, top, 0, across, top + rise, 0};
    return {-across, bottom + rise, 0, 0, bottom, 0, -across, top + rise, 0, 0, top, 0};
}

// A cover that has just been opened, or is nearly closed, lifts the shadow's corner on its side.
void drawTurningGutter(const Canvas& canvas, int32_t lower, int32_t upper, float degrees) {
    const bool opensFront = lower == 0, closesBack = upper == canvas.book.pages;
    if ((opensFront && degrees <= 120) || (closesBack && degrees >= 60)) return;
    Quad quad = canvas.layout.shadowQuad;
    if (opensFront || closesBack) {
        constexpr size_t kBottomLeftY = 1, kBottomRightY = 4;
        // At 150 degrees the tangent is -0.577, so an opening front cover lifts its corner by 17.
        const auto lift = static_cast<float>(std::abs(std::trunc(30 * std::tan(radians(degrees)))));
        quad[opensFront ? kBottomLeftY : kBottomRightY] += lift;
    }
    const bool pageIsUp = !opensFront && !closesBack && degrees > 60 && degrees < 120;
    canvas.painter.drawShadow(quad, {0, canvas.layout.pageY, pageIsUp ? kShadowUnderPageDepth : kTurningDepth});
}

}  // namespace

float getInterpolation(float t, InterpolationMode mode) {
    // A quarter of the time gives 0.125 on the turn curve and 0.146 on the cosine.
    const double value = mode != kTurnCurve ? std::cos((t + 1.0) * std::numbers::pi) / 2 + 0.5
                         : t <= 0.63        ? 2.0 * t * t
                                            : 0.4054 * t + 0.5946;
    return std::clamp(static_cast<float>(value), 0.f, 1.f);
}

void drawTurn(const Canvas& canvas, int32_t lower, int32_t upper, float degrees) {
    // Between 4 and 6, pages 3 and 6 lie flat, while the sheet shows 4 before 90 degrees and 5
    // from there on.
    const Spread below = spreadAt(canvas.book, lower), above = spreadAt(canvas.book, upper);
    drawPlace(canvas, below.left, kLeftHalf);
    drawPlace(canvas, above.right, kRightHalf);

    const bool isCover = canvas.book.hasCover() && (lower == 0 || upper == canvas.book.pages);
    const BookLayout& layout = canvas.layout;
    canvas.painter.draw(turningSheet(isCover ? layout.turningCover : layout.turningPage, degrees),
                        canvas.textureOf(degrees < 90 ? below.right : above.left),
                        {0, isCover ? layout.coverY : layout.pageY, kTurningDepth});
    if (!canvas.book.butterfly) drawTurningGutter(canvas, lower, upper, degrees);
}
