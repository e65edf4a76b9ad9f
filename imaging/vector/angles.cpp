/*
 * Works out quarter turns of pictures in fixed point and looks up sines and cosines. GetTransForm
 * alone decides which way a turn goes; GetOffset and GetSrcPoint read its matrix and so follow it.
 * The sine table is filled once, by the constructor, and also serves the cosine.
 */
#include "imaging/vector/angles.h"

#include <cmath>
#include <cstdlib>
#include <numbers>
#include <utility>

int GTransform::ToRightAngle(int degrees) {
    // The second remainder lifts negative angles into 0 to 359: -90 becomes 270, which is 3 turns.
    const int within = (degrees % 360 + 360) % 360;
    return within % 90 ? -1 : within / 90;
}

GMatrix GTransform::GetTransForm(GFixed scale, unsigned turns, _GPOINT p) {
    const GFixed opposite = wrapped(-int64_t{scale});
    switch (turns) {
        case 0:
            return {scale, 0, p.x, 0, scale, p.y};
        case 1:
            return {0, scale, p.x, opposite, 0, p.y};
        case 2:
            return {opposite, 0, p.x, 0, opposite, p.y};
        case 3:
            return {0, opposite, p.x, scale, 0, p.y};
        default:
            return {0, 0, 0, 0, 0, 0};
    }
}

_GPOINT GTransform::GetOffset(GFixed scale, unsigned turns, _GPOINT p, _GPOINT q) {
    const GMatrix m = GetTransForm(scale, turns, p);
    // At most one entry in each row of the matrix is not 0, so a single product gives each
    // coordinate.
    const GFixed x = m.a ? product(m.a, p.x) : product(m.b, p.y), y = m.c ? product(m.c, p.x) : product(m.d, p.y);
    return {wrapped(int64_t{q.x} - x), wrapped(int64_t{q.y} - y)};
}

_GPOINT GTransform::GetSrcPoint(GFixed scale, unsigned turns, _GPOINT p, _GPOINT q) {
    const GMatrix m = GetTransForm(scale, turns, p);
    const GFixed dx = wrapped(int64_t{q.x} - p.x), dy = wrapped(int64_t{q.y} - p.y);
    if (turns > 3) return {0, 0};
    // After an odd turn, x on the page comes from y in the picture and the reverse, so the
    // differences change places.
    return turns % 2 ? _GPOINT{quotient(dy, m.c), quotient(dx, m.b)} : _GPOINT{quotient(dx, m.a), quotient(dy, m.d)};
}

GFixed GTransform::GetZoomScale(int width, int height, int boxWidth, int boxHeight, unsigned turns) {
    if (boxWidth == 0 || boxHeight == 0) return 0;
    if (turns % 2) std::swap(width, height);
    // Compares proportions without dividing. A picture of 200 by 100 in a box of 100 by 100 gives
    // 20000 against 10000, so the width decides: 100 / 200.
    const bool isTall = int64_t{boxHeight} * width <= int64_t{boxWidth} * height;
    return isTall ? quotient(boxHeight, height) : quotient(boxWidth, width);
}

GAngleFunction::GAngleFunction() {
    for (int degrees = 0; degrees <= 90; ++degrees)
        m_sines[degrees] = static_cast<GFixed>(kOne * std::sin(degrees * std::numbers::pi / 180));
}

GFixed GAngleFunction::Sin(GFixed degrees) const {
    // 210 degrees fold to 30 and lie beyond 180, so the answer is negative; for -210 the sign
    // turns once more.
    const int whole = static_cast<int>(std::abs(int64_t{degrees}) / kOne % 360), half = whole % 180;
    const GFixed sine = m_sines[half <= 90 ? half : 180 - half];
    return (whole > 180) != (degrees < 0) ? -sine : sine;
}

GFixed GAngleFunction::Cos(GFixed degrees) const {
    const int whole = static_cast<int>(std::abs(int64_t{degrees}) / kOne % 360);
    // The cosine ignores the sign of the angle. 240 folds to 120, which gives minus the sine of
    // 30.
    const int half = whole > 180 ? 360 - whole : whole;
    return half <= 90 ? m_sines[90 - half] : -m_sines[half - 90];
}
