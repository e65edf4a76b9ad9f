/*
 * Converts between the colour of a light and its temperature and tint, in both directions.
 * whiteBalanceOf turns gains into a chromaticity, and lightColorOf finds the two lines of the
 * table around it. SetWBTemperatureTint goes the other way: chromaticityOf interpolates between
 * the same lines, and the resulting light becomes a correction matrix and a white in whole
 * numbers. Both directions share the table, the mixing of neighbouring lines and kTintScale, so a
 * change to one of these shifts both.
 */
#include "imagelib/effects/auto/temperature.h"

#include <algorithm>
#include <cmath>

#include "imagelib/effects/auto/auto.h"
#include "platform/types.h"

using namespace effects;

namespace {

// Lines of equal correlated temperature in the CIE 1960 diagram (Robertson 1968): where they cross the black bodies,
// and their slope there.
struct TemperatureLine {
    // Mired is a million divided by kelvin: 200 stands for 5000 K, and 0 for an endlessly hot
    // body.
    double mired, u, v, slope;
};
// Must stay sorted by rising mired, as both searches walk it upwards and stop at the first line
// that fits.
constexpr TemperatureLine kTempTable[] = {
    {0, 0.18006, 0.26352, -0.24341},   {10, 0.18066, 0.26589, -0.25479},  {20, 0.18133, 0.26846, -0.26876},
    {30, 0.18208, 0.27119, -0.28539},  {40, 0.18293, 0.27407, -0.30470},  {50, 0.18388, 0.27709, -0.32675},
    {60, 0.18494, 0.28021, -0.35156},  {70, 0.18611, 0.28342, -0.37915},  {80, 0.18740, 0.28668, -0.40955},
    {90, 0.18880, 0.28997, -0.44278},  {100, 0.19032, 0.29326, -0.47888}, {125, 0.19462, 0.30141, -0.58204},
    {150, 0.19962, 0.30921, -0.70471}, {175, 0.20525, 0.31647, -0.84901}, {200, 0.21142, 0.32312, -1.0182},
    {225, 0.21807, 0.32909, -1.2168},  {250, 0.22511, 0.33439, -1.4512},  {275, 0.23247, 0.33904, -1.7298},
    {300, 0.24010, 0.34308, -2.0637},  {325, 0.24792, 0.34655, -2.4681},  {350, 0.25591, 0.34951, -2.9641},
    {375, 0.26400, 0.35200, -3.5814},  {400, 0.27218, 0.35407, -4.3633},  {425, 0.28039, 0.35577, -5.3762},
    {450, 0.28863, 0.35714, -6.7262},  {475, 0.29685, 0.35823, -8.5955},  {500, 0.30505, 0.35907, -11.324},
    {525, 0.31320, 0.35968, -15.628},  {550, 0.32129, 0.36011, -23.325},  {575, 0.32931, 0.36038, -40.770},
    {600, 0.33724, 0.36051, -116.45},
};
constexpr int kLastLine = std::size(kTempTable) - 1;
// Tint per unit of distance in the diagram: 0.01 off the curve is a tint of 30. The minus sign
// makes tint positive towards smaller u and larger v.
constexpr double kTintScale = -3000;

struct Vector {
    double x, y;
};
Vector toLengthOne(Vector v) {
    const double length = std::hypot(v.x, v.y);
    return {v.x / length, v.y / length};
}
// So much of a, the rest of b.
Vector mixed(Vector a, Vector b, double share) {
    return {a.x * share + b.x * (1 - share), a.y * share + b.y * (1 - share)};
}
Vector crossing(const TemperatureLine& line) { return {line.u, line.v}; }
Vector direction(const TemperatureLine& line) { return toLengthOne({1, line.slope}); }

using Color = std::array<double, 3>;
using Matrix = std::array<double, 9>;

constexpr Matrix kRgbToXyz = {0.4361, 0.3851, 0.1431, 0.2225, 0.7169, 0.0606, 0.0139, 0.0971, 0.7141};
// The same conversion with more digits, used only for the last step of the correction. The other
// matrix serves the gains and the way to the light.
constexpr Matrix kFineRgbToXyz = {0.43607, 0.38515, 0.14307, 0.22249, 0.71687, 0.06061, 0.01392, 0.09708, 0.7141};
constexpr Matrix kBradford = {0.8951, 0.2664, -0.1614, -0.7502, 1.7135, 0.0367, 0.0389, -0.0685, 1.0296};
constexpr Vector kD50 = {0.3457, 0.3585};

Color operator*(const Matrix& m, const Color& c) {
    Color product;
    for (int i = 0; i < 3; ++i) product[i] = m[3 * i] * c[0] + m[3 * i + 1] * c[1] + m[3 * i + 2] * c[2];
    return product;
}
Matrix operator*(const Matrix& a, const Matrix& b) {
    Matrix product = {};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            for (int k = 0; k < 3; ++k) product[3 * i + j] += a[3 * i + k] * b[3 * k + j];
    return product;
}
// For the matrices here, which all have an inverse.
Matrix inverse(const Matrix& m) {
    Matrix result;
    const auto minor = [&](int row, int column) {
        // Counting on in a circle gives the cofactor its sign, so no minus is needed for odd
        // places: minor(0, 1) is m[5] * m[6] - m[3] * m[8].
        const int r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
        return m[3 * r1 + c1] * m[3 * r2 + c2] - m[3 * r1 + c2] * m[3 * r2 + c1];
    };
    const double determinant = m[0] * minor(0, 0) + m[1] * minor(0, 1) + m[2] * minor(0, 2);
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) result[3 * i + j] = minor(j, i) / determinant;
    return result;
}

// Of brightness 1.
Color toXyz(Vector chromaticity) {
    // The lower limit keeps the division by y finite. The limit on the sum keeps Z above 0: 0.6
    // and 0.6 become 0.495 each, which leaves 0.01.
    double x = std::max(chromaticity.x, 0.01), y = std::max(chromaticity.y, 0.01);
    if (x + y > 0.99) {
        const double scale = 0.99 / (x + y);
        x *= scale;
        y *= scale;
    }
    return {x / y, 1, (1 - x - y) / y};
}

Vector chromaticityOf(double temperature, double tint) {
    const double mired = 1e6 / temperature;
    int i = 0;
    while (i < kLastLine - 1 && mired >= kTempTable[i + 1].mired) ++i;
    const TemperatureLine &line = kTempTable[i], &next = kTempTable[i + 1];
    const double share = (next.mired - mired) / (next.mired - line.mired);
    const Vector onCurve = mixed(crossing(line), crossing(next), share);
    const Vector along = toLengthOne(mixed(direction(line), direction(next), share));
    const double u = onCurve.x + along.x * tint / kTintScale, v = onCurve.y + along.y * tint / kTintScale;
    // Back from CIE 1960 to CIE 1931 coordinates, with numerators and denominator halved.
    return {1.5 * u / (u - 4 * v + 2), v / (u - 4 * v + 2)};
}

// What makes colours under a D50 white look as they do under the light (Bradford).
Matrix adaptationTo(const Color& light) {
    const Color from = kBradford * toXyz(kD50), to = kBradford * light;
    Matrix scale = {};
    // The places 0, 4 and 8 are the diagonal. The lower limit of 0.1 keeps the matrix invertible
    // for extreme lights, which SetWBTemperatureTint relies on.
    for (int i = 0; i < 3; ++i) scale[4 * i] = std::max(to[i] / from[i], 0.1);
    return inverse(kBradford) * scale * kBradford;
}

}  // namespace

namespace effects {

LightColor lightColorOf(double x, double y) {
    // From CIE 1931 to CIE 1960 coordinates, again halved.
    const double scale = -x + 6 * y + 1.5;
    const Vector light = {2 * x / scale, 3 * y / scale};
    // Above the line the distance is positive.
    const auto distanceTo = [&](const TemperatureLine& line) {
        const Vector along = direction(line);
        return (light.y - line.v) * along.x - (light.x - line.u) * along.y;
    };
    int i = 1;
    double before = 0, distance = distanceTo(kTempTable[1]);
    while (distance > 0 && i < kLastLine) {
        before = distance;
        distance = distanceTo(kTempTable[++i]);
    }
    const double beyond = std::max(-distance, 0.0);
    const double share = i == 1 ? 0 : beyond / (before + beyond);
    const TemperatureLine &line = kTempTable[i - 1], &next = kTempTable[i];
    const Vector onCurve = mixed(crossing(line), crossing(next), share);
    const Vector along = toLengthOne(mixed(direction(line), direction(next), share));
    return {1e6 / (line.mired * share + next.mired * (1 - share)),
            ((light.x - onCurve.x) * along.x + (light.y - onCurve.y) * along.y) * kTintScale};
}

// The light is the reverse of the gains that make it grey: a blue gain of 2048 means a light with
// half the blue. Gains have to be above 0.
WhiteBalance whiteBalanceOf(const Gains& gains) {
    const Color xyz = kRgbToXyz * Color{1024.0 / gains[0], 1024.0 / gains[1], 1024.0 / gains[2]};
    const double sum = xyz[0] + xyz[1] + xyz[2];
    const LightColor light = lightColorOf(xyz[0] / sum, xyz[1] / sum);
    // Rounds to steps of 50 K: 4180 / 50 + 0.5 = 84.1 gives 4200. The limits are those of
    // SetWBTemperatureTint, which therefore takes the result unchanged.
    return {std::clamp(50 * toI32(light.temperature / 50 + 0.5), 2000, 12000),
            std::clamp(toI32(std::round(light.tint)), -150, 150)};
}

}  // namespace effects

// Gives the matrix that removes the cast of a light, with 1024 as 1, and the light's own white
// from 0 to 255. Both have blue first: matrix[0] is blue's share in blue. Temperature and tint
// outside their limits are clamped, not refused.
Result SetWBTemperatureTint(const int32_t* temperature, const int32_t* tint, MIPWBCoefficients* coefficients) {
    if (!temperature || !tint || !coefficients) return kBadArgument;
    // The daylight that pictures are made for.
    if (*temperature == 5000 && *tint == 10) {
        *coefficients = {{1024, 0, 0, 0, 1024, 0, 0, 0, 1024}, {255, 255, 255}};
        return kOk;
    }
    const Color light = toXyz(chromaticityOf(std::clamp(*temperature, 2000, 12000), std::clamp(*tint, -150, 150)));
    // Leads from XYZ under D50 to RGB under the light, so its inverse below takes the cast away.
    Matrix toLight = inverse(kRgbToXyz) * adaptationTo(light);
    const Color white = toLight * toXyz(kD50);
    const double brightest = std::max({white[0], white[1], white[2]});
    // Scaled so that the white's brightest channel is 1. The correction then takes that white back
    // to full red, green and blue.
    for (double& entry : toLight) entry /= brightest;
    const Matrix correction = inverse(kFineRgbToXyz) * inverse(toLight);
    for (int i = 0; i < 9; ++i) coefficients->matrix[i] = toI32(1024 * correction[8 - i]);
    // A channel can turn negative for a strongly coloured light, hence the lower limit.
    for (int i = 0; i < 3; ++i) coefficients->white[i] = toI32(255 * std::max(white[2 - i] / brightest, 0.0));
    return kOk;
}
