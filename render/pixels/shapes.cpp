/*
 * Draws an ellipse or a rectangle, filled or as an outline, into a grey mask with the ygl
 * rasteriser. The size is first taken out of the matrix and put into the shape, which leaves a
 * space measured in context pixels where a border is equally wide on all sides. Numbers that the
 * rasteriser's fixed-point format cannot hold are refused before anything is drawn. The offscreen
 * surface is the caller's mask itself, so nothing has to be copied afterwards.
 */
#include "render/pixels/shapes.h"

#include <memory>

#include "imaging/vector/ygl.h"
#include "render/pixels/patch.h"

namespace DozezUveraEngine::CUtil {
namespace {

constexpr double kLargest = 65535;  // that Q15 holds
constexpr uint32_t kSixteenSamples = 1, kIntoOffscreen = 1;
constexpr uint16_t kRoundCap = 0, kMiterJoin = 1;
constexpr _GRGBA kInside = {255, 255, 255, 255};

// Rounded: cut off, the last samples before a pixel's edge would be missing.
int32_t q15(double value) { return toI32(std::round(value * 32768)); }

// A shape around the origin of a space whose units are context pixels.
struct Shape {
    bool isEllipse;
    double stroke, halfWidth, halfHeight, radiusX, radiusY;
    _tagMATRIX toContext;

    bool fits() const {
        const _tagMATRIX& m = toContext;
        // The greatest value allowed becomes 65535 x 32768 = 2147450880, just within 32 bits. The
        // negated comparison turns NaN away as well.
        for (const double value : {stroke, halfWidth, halfHeight, m.m00, m.m01, m.tx, m.m10, m.m11, m.ty})
            if (!(std::abs(value) <= kLargest)) return false;
        return true;
    }
};

Result rasterise(const Shape& shape, const Patch& mask) {
    const __tag_rect& clip = mask.place;
    // The surface starts at the mask's corner in the context, so the clip box and the matrix below
    // can use context coordinates as they are.
    const _GOFFSCR offscreen = {clip.left, clip.top, mask.width(), mask.height(), kYglGrey, mask.pitch, mask.pixels};
    const bool stroked = shape.stroke > 0;
    _GPEN pen = {q15(shape.stroke), kInside, kRoundCap, kMiterJoin, q15(shape.stroke / 2), 0, 0, nullptr};
    // Declared before the renderer and the path on purpose: locals are destroyed in reverse order,
    // so the path goes first, then the renderer, and last the pen or brush that was set into it.
    const std::unique_ptr<void, decltype(&yglDeleteObject)> tool(
        stroked ? yglCreatePen(&pen) : yglCreateSolidBrush(kInside), yglDeleteObject);
    const std::unique_ptr<GRender, decltype(&yglDestroy)> owner(yglCreate(&offscreen), yglDestroy);
    GRender* const render = owner.get();
    if (!tool || !render) return kNoMemory;

    yglSetQualityLevel(render, kSixteenSamples);
    yglBeginCanvas(render, kIntoOffscreen);
    yglBeginShape(render, kNonZeroRule, kFillMono, nullptr);
    // Just one of the two tools is set: a pen alone leaves the inside empty, a brush alone draws
    // no outline.
    yglSetPen(render, stroked ? static_cast<_GPEN*>(tool.get()) : nullptr);
    yglSetBrush(render, stroked ? nullptr : tool.get());
    yglSetClipFlag(render, 1);
    yglSetClipBox(render, clip.left, clip.top, clip.right, clip.bottom);
    const _tagMATRIX& m = shape.toContext;
    const _GMATRIX matrix = {q15(m.m00), q15(m.m01), q15(m.tx), q15(m.m10), q15(m.m11), q15(m.ty)};
    yglSetTransform(render, &matrix);

    const std::unique_ptr<_GURENDER, decltype(&ygluDestroy)> path(ygluCreate(render), ygluDestroy);
    if (!path) return kNoMemory;
    const int32_t a = q15(shape.halfWidth), b = q15(shape.halfHeight);
    if (shape.isEllipse)
        ygluEllipse(path.get(), 0, 0, a, b);
    else
        ygluRectangle(path.get(), -a, -b, a, b, q15(shape.radiusX), q15(shape.radiusY));
    yglEndShape(render);
    yglEndCanvas(render, kIntoOffscreen);
    // The drawing calls above are not checked one by one; an error that the renderer has kept is
    // picked up here.
    return yglGetLastError(render) ? kNoMemory : kOk;
}

Result draw(bool isEllipse, double border, double radiusX, double radiusY, const _tagMATRIX* parentMatrix,
            const _tagMATRIX* matrix, const __tag_rect* region, MBITMAP* mask) {
    // A missing region, a missing mask and a mask smaller than its region all end as an empty
    // patch, and so as a bad argument.
    const Patch patch = region ? Patch::of(mask, *region) : Patch{};
    if (!matrix || !patch) return kBadArgument;
    double parentX = 1, parentY = 1, width, height;
    if (parentMatrix) CMatrix::GetRxRy(parentMatrix, &parentX, &parentY);
    CMatrix::GetRxRy(matrix, &width, &height);
    // A shape without area covers nothing, so the mask stays as it is and that counts as success.
    if (width == 0 || height == 0) return kOk;

    // The smaller scale of the parent decides, so a border does not depend on direction. A
    // negative border becomes 0 and fills the shape.
    const double unit = std::min(parentX, parentY), stroke = std::max(unit * border, 0.0);
    // The pen runs along the middle of the outline, so the path is drawn in by half a stroke. With
    // a width of 200 and a stroke of 15, half the width is 92.5, and the outer edge lies at 92.5 +
    // 7.5 = 100.
    Shape shape = {isEllipse,      stroke, (width - stroke) / 2, (height - stroke) / 2, unit * radiusX,
                   unit * radiusY, *matrix};
    CMatrix::ZoomSrcWithoutAffectingDst(&shape.toContext, width, height);
    return shape.fits() ? rasterise(shape, patch) : kBadArgument;
}

}  // namespace

Result DrawEllipse(double border, const _tagMATRIX* parentMatrix, const _tagMATRIX* matrix, const __tag_rect* region,
                   MBITMAP* mask) {
    return draw(true, border, 0, 0, parentMatrix, matrix, region, mask);
}

Result DrawRectangle(double border, double radiusX, double radiusY, const _tagMATRIX* parentMatrix,
                     const _tagMATRIX* matrix, const __tag_rect* region, MBITMAP* mask) {
    return draw(false, border, radiusX, radiusY, parentMatrix, matrix, region, mask);
}

}  // namespace DozezUveraEngine::CUtil
