#pragma once

#include <cstdint>

namespace DozezUveraEngine {

// x' = m00 x + m01 y + tx, y' = m10 x + m11 y + ty.
struct _tagMATRIX {
    double m00, m01, tx, m10, m11, ty;
    friend bool operator==(const _tagMATRIX&, const _tagMATRIX&) = default;
};

struct _tagMATRIX3X3 {
    double m[3][3];  // row by row
};

// Angles are in radians. Matrices are changed in place, and an output may be one of the inputs.
class CMatrix {
public:
    static void Identity(_tagMATRIX* m);
    static void InitWithZoom(_tagMATRIX* m, double zoomX, double zoomY);
    static void InitWithOffset(_tagMATRIX* m, double dx, double dy);
    static void InitWithRotate(_tagMATRIX* m, double angle);

    // `first` is applied first.
    static void Multiply(const _tagMATRIX* first, const _tagMATRIX* then, _tagMATRIX* out);
    static void Multiply(const _tagMATRIX3X3* first, const _tagMATRIX3X3* then, _tagMATRIX3X3* out);
    // False leaves a singular matrix as it is.
    static bool Inverse(_tagMATRIX* m);
    static bool Inverse(_tagMATRIX3X3* m);

    // Also a shear counts; scales, flips and offsets do not.
    static bool IsRotated(const _tagMATRIX* m);
    // A source enlarged by these factors lands where the source did before.
    static void ZoomSrcWithoutAffectingDst(_tagMATRIX* m, double zoomX, double zoomY);

    // Every output may be null. The angle has the opposite sense of InitWithRotate's.
    static void SeparateTransform(const _tagMATRIX* m, double* scaleX, double* scaleY, double* tx, double* ty,
                                  double* angle, double* skew, int32_t* flip);
    static void GetRxRy(const _tagMATRIX* m, double* scaleX, double* scaleY);
    // The way back from SeparateTransform.
    static void CalcRTransform(_tagMATRIX* m, double scaleX, double scaleY, double tx, double ty, double angle,
                               double skew, int32_t flip);
};

}  // namespace DozezUveraEngine
