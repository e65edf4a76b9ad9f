#pragma once

// Where the open book lies on the screen. Its spine stands in the middle of the surface; the work area gives the rest.

#include "jni/view/painter.h"
#include "platform/types.h"

// Farther things lie behind nearer ones.
constexpr float kTurningDepth = -600, kShadowUnderPageDepth = -600.1f, kPageDepth = -600.2f, kCoverDepth = -600.6f;

struct Extent {
    float width, height;
};

struct BookLayout {
    BookLayout() = default;
    // A cover stands out by coverX at the side, and by coverY above and below the pages.
    BookLayout(Extent surface, const __tag_rect& workspace, float coverX, float coverY);

    // In GL units at their depths.
    Extent page{}, cover{}, turningPage{}, turningCover{};
    float pageY = 0, coverY = 0;  // of their middles
    Quad pageQuad{}, coverQuad{}, shadowQuad{};
};
