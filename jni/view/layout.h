#pragma once

// Where the open book lies on the screen. Its spine stands in the middle of the surface.

#include "jni/provider/page_size.h"
#include "jni/view/painter.h"
#include "platform/types.h"

// Farther things lie behind nearer ones.
constexpr float kTurningDepth = -600, kShadowUnderPageDepth = -600.1f, kPageDepth = -600.2f, kCoverDepth = -600.6f;

struct Extent {
    float width, height;
};

struct BookLayout {
    BookLayout() = default;
    // From the top of the pages on.
    BookLayout(Extent surface, int32_t top, const PageSize& size);

    // In GL units at their depths.
    Extent page{}, cover{}, turningPage{}, turningCover{};
    float pageY = 0, coverY = 0;  // of their middles
    Quad pageQuad{}, coverQuad{}, shadowQuad{};
};
