#pragma once

// Rectangles, sizes and points: fitting, zooming, turning, keeping inside.
// Outputs may be the inputs. Angles are in degrees.

#include <cstdint>
#include <vector>

#include "platform/types.h"

namespace ProjectEngine {
struct tagDRECT {
    double left, top, right, bottom;
};
struct tagDSIZE {
    double cx, cy;
};
struct tagDPOINT {
    double x, y;
};
}  // namespace ProjectEngine

// On whole pixels; right and bottom lie outside.
void Zel_SetRect(__tag_rect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom);
void Zel_SetRectEmpty(__tag_rect* rect);
void Zel_CopyRect(__tag_rect* to, const __tag_rect* from);
void Zel_OffsetRect(__tag_rect* rect, int32_t dx, int32_t dy);
void Zel_InflateRect(__tag_rect* rect, int32_t dx, int32_t dy);
void Zel_InsetRect(__tag_rect* rect, int32_t dx, int32_t dy);
bool Zel_EqualRect(const __tag_rect* a, const __tag_rect* b);
bool Zel_IsRectEmpty(const __tag_rect* rect);
bool Zel_PtInRect(const __tag_rect* rect, tagPOINT point);
// Only a width or height of exactly 0 counts as empty here, not a negative one.
void Zel_UnionRect(__tag_rect* out, const __tag_rect* a, const __tag_rect* b);
// False, and all zeros in out, when nothing is common to both. out may be null.
bool Zel_IntersectRect(__tag_rect* out, const __tag_rect* a, const __tag_rect* b);

namespace RT {

using ProjectEngine::tagDPOINT;
using ProjectEngine::tagDRECT;
using ProjectEngine::tagDSIZE;

void SetRect(tagDRECT* rect, double left, double top, double right, double bottom);
void SetRectEmpty(tagDRECT& rect);
void OffsetRect(tagDRECT& rect, double dx, double dy);
void InflateDRect(tagDRECT& rect, double dx, double dy);
void ZoomRect(tagDRECT& rect, double factor);
bool IsRectEmpty(const tagDRECT* rect);
bool IsRectInRect(const tagDRECT& outer, const tagDRECT& inner);
// An empty rectangle adds nothing. False when both are empty; out then stays.
bool UnionRect(tagDRECT* out, const tagDRECT* a, const tagDRECT* b);
// The common part, turned inside out when there is none.
void InterDRect(const tagDRECT& a, const tagDRECT& b, tagDRECT& out);
// The common part, all zeros when there is none.
bool GetDrectInDrect(const tagDRECT& a, const tagDRECT& b, tagDRECT& out);

// The largest size of the source's proportions inside the box; 0 x 0 when any input is 0 or less.
void GetFitInSize(double boxCx, double boxCy, double sourceCx, double sourceCy, double& cx, double& cy);
void GetFitInSize(int32_t boxCx, int32_t boxCy, int32_t sourceCx, int32_t sourceCy, int32_t& cx, int32_t& cy);
// The smallest size of the source's proportions that covers the box. The outputs stay when any input is 0 or less.
void GetFitOutSize(double boxCx, double boxCy, double sourceCx, double sourceCy, double& cx, double& cy);
void GetAutoCropSize(int32_t boxCx, int32_t boxCy, int32_t sourceCx, int32_t sourceCy, int32_t& cx, int32_t& cy);

// Maps a rectangle of the source size to the target size, at least 1 x 1 and inside the target when it lay inside
// the source. With scaleExtent the extent is scaled by itself, not as the difference of the scaled edges.
bool GetZoomRect(const tagDSIZE& source, const tagDRECT& rect, const tagDSIZE& target, tagDRECT& out, bool scaleExtent);
// The shift that makes rect overlap area by the margin. A direction that needs none keeps its value,
// so set the shift to 0 before.
bool LimitRectInRect(const tagDRECT& area, const tagDRECT& rect, double margin, tagDPOINT& shift);

// The bounding box of the turned rectangle. The angle is rounded to whole degrees.
// GetRotateRect and the form of RotatePoint with a centre turn one way, RotatePoint without a centre the other.
void GetRotateRect(tagDRECT& rect, double angle, const tagDPOINT& centre);
void GetRotateRect(__tag_rect& rect, double angle, const tagPOINT& centre);
void RotatePoint(tagDPOINT& point, double angle);
void RotatePoint(tagPOINT& point, double angle);
void RotatePoint(const tagPOINT& centre, tagPOINT& point, double angle);

void InitRectFromSize(__tag_rect& rect, const __tag_size& size);
void Rt2QuvRt(const __tag_rect& from, __tag_rect& to);
void ZoomRect(__tag_rect& rect, double factor);
// Whether one size is the other one scaled, within rounding.
bool IsSameSizeRatio(const __tag_size& a, const __tag_size& b);
// The smallest and largest width / height. False when no size has a height.
bool CalMinMaxRatio(const std::vector<__tag_size>& sizes, double& min, double& max);
// All four edges count as inside, unlike Zel_PtInRect.
bool IsPointInRect(tagPOINT point, __tag_rect rect);
// Moves the centre of a box of this size so that the box stays inside the rectangle.
void LimitPtSizeInRect(const __tag_rect& rect, tagPOINT& point, int32_t width, int32_t height);
void LimitPtSizeInRect(const __tag_rect& rect, tagPOINT& point, const __tag_size& size);
void Rect2Points(const __tag_rect& rect, std::vector<tagPOINT>& points);

}  // namespace RT
