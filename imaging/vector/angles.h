#pragma once

#include "imaging/vector/math.h"

// Quarter turns of pictures. Turns are counted 0 to 3; others give an empty answer.
class GTransform {
public:
    // -1: not a right angle.
    static int ToRightAngle(int degrees);
    // Scales, turns, and moves by p.
    static GMatrix GetTransForm(GFixed scale, unsigned turns, _GPOINT p);
    // What brings the turned and scaled p to q.
    static _GPOINT GetOffset(GFixed scale, unsigned turns, _GPOINT p, _GPOINT q);
    // The point that lands on q when p is the translation.
    static _GPOINT GetSrcPoint(GFixed scale, unsigned turns, _GPOINT p, _GPOINT q);
    // The largest at which a turned picture fits into a box.
    static GFixed GetZoomScale(int width, int height, int boxWidth, int boxHeight, unsigned turns);
};

// Of whole degrees; fractions are cut off.
class GAngleFunction {
public:
    GAngleFunction();
    GFixed Sin(GFixed degrees) const;
    GFixed Cos(GFixed degrees) const;

private:
    GFixed m_sines[91];
};
