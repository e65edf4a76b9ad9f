#pragma once

#include <cstdint>

// Draws filled and stroked shapes with soft edges into pixels that belong to the caller.
//
// Coordinates, widths, angles and matrix entries are Q15: 32768 is one unit. Offscreens and clip boxes are in whole
// pixels. A handle is used by one thread at a time; handles don't know of each other.
// A null handle is ignored. Functions that answer int32_t say 1 for done and 0 for not done.

struct GRender;    // from yglCreate
struct _GURENDER;  // from ygluCreate
struct GMatrix;    // imaging/vector/math.h
struct GCxform;

struct _GPOINT {
    int32_t x, y;
    friend bool operator==(const _GPOINT&, const _GPOINT&) = default;
};

struct _GRGBA {
    uint8_t red, green, blue, alpha;
    friend bool operator==(const _GRGBA&, const _GRGBA&) = default;
};

// x' = a x + b y + tx, y' = c x + d y + ty
struct _GMATRIX {
    int32_t a = 32768, b = 0, tx = 0, c = 0, d = 32768, ty = 0;
    friend bool operator==(const _GMATRIX&, const _GMATRIX&) = default;
};

// How pixels are stored: the names tell the bits of red, green and blue.
enum GPixelFormat : int32_t {
    kYglGrey = 8,
    kYgl444 = 12,
    kYgl555 = 15,
    kYgl565 = 16,
    kYgl666 = 18,  // in three bytes
    kYgl888 = 24,
    kYgl888Padded = 32,   // only to combine with
    kYgl4444 = 256 + 12,  // an offscreen takes its alpha from yglClear alone
    kYgl8888 = 256 + 24,  // only to fill with
    kYglPremultiplied = 4096 + 32,
};

// The caller's pixels and where their first one lies.
struct _GOFFSCR {
    int32_t x, y, width, height;
    int32_t format;  // a GPixelFormat; negative: red and blue swapped
    int32_t pitch;   // bytes from row to row
    uint8_t* pixels;
};

struct _GPEN {
    int32_t width;
    _GRGBA colour;
    uint16_t cap;   // 0 round, 1 butt, 2 square
    uint16_t join;  // 0 round, 1 miter, 2 bevel
    int32_t limit;  // of miters, in widths
    int32_t dashPhase;
    int32_t dashCount;
    const int32_t* dashes;  // on, off, on...
};

struct _GGRADIENT {
    int32_t ratio;  // 0 to 255, ascending
    _GRGBA colour;
};

// A picture to fill with. It must outlive its brush. With 8 bits a pixel, kYgl888 and kYgl8888 are those of its
// palette.
struct _GBITMAP {
    int32_t format, width, height;
    int32_t bitsPerPixel, pitch;
    const uint8_t* pixels;
    const uint8_t* palette;
    int32_t paletteCount;
};

enum GBrushType : int32_t {
    kSolidBrush = 1,
    kLinearBrush = 2,
    kRadialBrush = 3,
    kTiledBrush = 4,      // repeats its picture
    kStretchedBrush = 5,  // stretches its picture's border outwards
};

enum _EFillLayer : uint8_t {
    kFillMono = 1,   // one brush
    kFillMulti = 2,  // the winding number selects the brush
};

// With a device point: the next shape is not drawn, yglEndShape answers whether the point lies in it.
constexpr uint32_t kTestPoint = 1;
struct _RENDERPARAM {
    uint32_t kind;
    const void* data;
};

// --- A handle draws into one offscreen, which must outlive it. Null: no memory, or sizes that no picture has.
GRender* yglCreate(const _GOFFSCR* offscreen);
void yglDestroy(GRender* render);
// Bit 0: something was left out for lack of memory. Reading clears it. -1 without a handle.
int32_t yglGetLastError(GRender* render);
// 1: 16 samples a pixel, 2: 4 samples, 3: one. Others are ignored.
void yglSetQualityLevel(GRender* render, uint32_t quality);

// --- Canvas modes: 1 draws into the offscreen; 2 draws coverage and 3 luminance into a mask, through which everything
// is drawn once the canvas has ended. 30 masks can be open.
int32_t yglBeginCanvas(GRender* render, uint32_t mode);
void yglEndCanvas(GRender* render, uint32_t mode);
void yglDestroyMask(GRender* render);
void yglMoveMask(GRender* render, int32_t x, int32_t y);
void yglClear(GRender* render, const _GRGBA* colour);  // null: white

constexpr uint32_t kNonZeroRule = 1;  // all others are even-odd

// --- A shape is a path between these two.
int32_t yglBeginShape(GRender* render, uint32_t rule, _EFillLayer layer, const _RENDERPARAM* param);
int32_t yglEndShape(GRender* render);
void yglMoveTo(GRender* render, int32_t x, int32_t y);
void yglLineTo(GRender* render, int32_t x, int32_t y);
void yglCurveTo(GRender* render, int32_t cx, int32_t cy, int32_t x, int32_t y);
void yglCubicCurveTo(GRender* render, int32_t c1x, int32_t c1y, int32_t c2x, int32_t c2y, int32_t x, int32_t y);
void yglArcTo(GRender* render, int32_t rx, int32_t ry, int32_t degrees, int32_t largeArc, int32_t sweep, int32_t x,
              int32_t y);

// --- What shapes are drawn with. It stays from shape to shape, but brushes are made for the canvas that is open when
// they are set.
void yglSetTransform(GRender* render, const _GMATRIX* matrix);  // null: identity
void yglSetClipBox(GRender* render, int32_t left, int32_t top, int32_t right, int32_t bottom);
// Every line is cut to the clip box, whatever the flag says.
void yglSetClipFlag(GRender* render, int32_t flag);
void yglSetBrush(GRender* render, const void* brush);  // null: no filling
void yglSetBrushes(GRender* render, const void* const* brushes, int32_t count);
// The brushes to the two sides of the lines that follow.
void yglUseBrush(GRender* render, int32_t a, int32_t b);
void yglSetPen(GRender* render, const _GPEN* pen);  // null: no stroke
void yglSetPens(GRender* render, const _GPEN* const* pens, int32_t count);
void yglUsePen(GRender* render, int32_t index);

// --- Pens and brushes belong to the caller, who keeps them while a handle uses them. Null: bad arguments or no memory.
// The limit for miters in pixels is written back into the description.
_GPEN* yglCreatePen(_GPEN* pen);
void* yglCreateSolidBrush(_GRGBA colour);
// Linear or radial. Spread 1 pads, 2 reflects, others repeat.
void* yglCreateGradientBrush(int32_t type, int32_t count, const _GGRADIENT* stops, int32_t spread, int32_t focalX,
                             int32_t focalY, const GMatrix* matrix, const GCxform* cxform);
// Tiled or stretched.
void* yglCreateBmpBrush(int32_t type, const _GBITMAP* bitmap, const uint8_t* alpha, int32_t alphaPitch,
                        const GMatrix* matrix, const GCxform* cxform);
void yglDeleteObject(void* penOrBrush);

// Lays a premultiplied source over a background and writes both into a third picture. 0: formats or places don't fit.
int32_t yglCombineOffScr(const _GOFFSCR* source, const _GOFFSCR* back, const _GOFFSCR* destination);

// --- Ready-made shapes, with a matrix of their own.
_GURENDER* ygluCreate(GRender* render);
void ygluDestroy(_GURENDER* layer);
GRender* ygluGetYGLHandle(_GURENDER* layer);
// 0: the matrix moves points only; else it widens pens too, which is the default.
void ygluSetPenScaleFlag(_GURENDER* layer, int32_t flag);
void ygluSetTransform(_GURENDER* layer, const _GMATRIX* matrix);
void ygluMoveTo(_GURENDER* layer, _GPOINT point);
void ygluLineTo(_GURENDER* layer, _GPOINT point);
void ygluCurveTo(_GURENDER* layer, _GPOINT control, _GPOINT end);
void ygluCubicBezier(_GURENDER* layer, int32_t c1x, int32_t c1y, int32_t c2x, int32_t c2y, int32_t x, int32_t y);
// Without a stroked closing line, no pen is selected afterwards.
void ygluPolygon(_GURENDER* layer, const _GPOINT* points, int32_t count, int32_t strokeClosing);
void ygluPolylineTo(_GURENDER* layer, const _GPOINT* points, int32_t count, int32_t strokeClosing);
void ygluRectangle(_GURENDER* layer, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t rx, int32_t ry);
void ygluEllipse(_GURENDER* layer, int32_t cx, int32_t cy, int32_t rx, int32_t ry);
void ygluCircle(_GURENDER* layer, int32_t cx, int32_t cy, int32_t radius);
