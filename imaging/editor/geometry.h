#pragma once

#include "imagelib/bitmap/matrix.h"
#include "imagelib/pixels/mbitmap.h"
#include "imagelib/pixels/planes.h"

// Quarter turns, sizes and rectangles. Points lie on the edges of pixels, so rectangles map exactly.

// The eight ways to lay a picture onto its new frame. Turns are clockwise.
enum RotationType : uint32_t {
    kAsItIs,
    kMirroredAcross,  // left to right
    kMirroredDown,
    kTurnedBy90,
    kTurnedBy180,
    kTurnedBy270,
    kTurnedBy90ThenAcross,
    kTurnedBy90ThenDown,
};

constexpr bool exchangesAxes(uint32_t type) {
    return type == kTurnedBy90 || type == kTurnedBy270 || type == kTurnedBy90ThenAcross || type == kTurnedBy90ThenDown;
}
// The same as an MPPTurn.
uint32_t conversionTurn(uint32_t type);

void MRotType2RotFlip(uint32_t type, int32_t* degrees, uint32_t* flip);
uint32_t MRotFlip2RotType(int32_t degrees, uint32_t flip);
// The current transform, and then the new one.
void MMergeRotType(uint32_t next, uint8_t* current);
// What leads from the outcome of `from` to the outcome of `to`.
uint32_t MRotTypeSub(uint32_t from, uint32_t to);
uint32_t MGetReverseTransform(uint32_t type);

struct RectD {
    double left, top, right, bottom;
};

// The frame gives only its size.
void CRD_TransPos(uint32_t type, const __tag_rect& frame, int32_t* x, int32_t* y);
void CRD_TransPos_DB(uint32_t type, const __tag_rect& frame, double* x, double* y);
void CRD_TransRect(uint32_t type, const __tag_rect& frame, __tag_rect* rect);
void CRD_TransRect_DB(uint32_t type, const __tag_rect& frame, RectD* rect);
// A picture's size together with a rectangle in it.
void CRD_TransInfo(uint32_t type, int32_t* width, int32_t* height, __tag_rect* rect);

// --- Sizes. Unless forced, a picture that is no larger than the box stays as it is. No side is ever below 1.

extern "C" void MGetFitInSize(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, int32_t* fitWidth,
                              int32_t* fitHeight);
void MGetFitInSizeEx(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, bool force, int32_t* fitWidth,
                     int32_t* fitHeight);
void MGetFitOutSize(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, int32_t* fitWidth,
                    int32_t* fitHeight);
void MGetFitOutSizeEx(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, bool force, int32_t* fitWidth,
                      int32_t* fitHeight);
// The place in the middle of the box, and the scale with 15 fraction bits; both may be null. Answers bit 0 when the
// width is the box's, and bit 1 when the height is.
uint32_t MGetFitInParam(__tag_rect* place, int32_t* scale, int32_t width, int32_t height, int32_t boxWidth,
                        int32_t boxHeight);
uint32_t MGetFitInParamEx(__tag_rect* place, int32_t* scale, int32_t width, int32_t height, int32_t boxWidth,
                          int32_t boxHeight, bool force);

// --- Rectangles

bool MGetRectIntersect(const __tag_rect& a, const __tag_rect& b, __tag_rect* common);
void MConstrainRectInside(__tag_rect* rect, const __tag_rect& bounds);
// From one size of a picture to another, a little too large.
void MConvertRectInflate(int32_t oldWidth, int32_t oldHeight, const __tag_rect& rect, int32_t newWidth,
                         int32_t newHeight, __tag_rect* converted);
// Lets a rectangle begin where all planes have a sample.
Result MAdjustRectWithPixFormat(int32_t horizontal, int32_t vertical, const __tag_rect& rect, __tag_rect* adjusted);

// Takes b out of a. What remains may not be a rectangle: then the largest part of it does, or, with the flag, all of a.
void MUtilsSubRectEx(__tag_rect* a, const __tag_rect& b, bool wholeCutsOnly);
// The parts of outer around inner, 2 when inner isn't inside. Parts that don't exist are all zero.
Result MUtilsSubRect4(const __tag_rect& outer, const __tag_rect& inner, __tag_rect parts[4], uint32_t present[4]);
Result MUtilsSubRect8(const __tag_rect& outer, const __tag_rect& inner, __tag_rect parts[8], uint32_t present[8]);

// --- Strips of a mask

struct MaskStrip {
    __tag_rect rect;
    uint32_t needed;
};

// Which strips of the rectangle hold a value above (or below) the threshold. `merged` joins equal neighbours, `count`
// of them; both arrays have room for every strip.
Result MCalcRectFromMaskData(const MBITMAP& mask, bool above, const __tag_rect& rect, int32_t stripWidth,
                             int32_t threshold, MaskStrip* strips, MaskStrip* merged, int32_t* count);
// Which strips hold anything but 0.
Result MCalcRectFromMarkData(const MBITMAP& mark, const __tag_rect& rect, int32_t stripWidth, MaskStrip* strips,
                             MaskStrip* merged, int32_t* count);

// 2 for a matrix that cannot be inverted.
Result Matrix_Invert(const MFixedMatrix& matrix, MFixedMatrix* inverse);
