/*
 * Turns page sizes from pixels into GL units at the depth where each thing is drawn, so that it
 * covers its pixels exactly there.
 */
#include "jni/view/layout.h"

BookLayout::BookLayout(Extent surface, int32_t top, const PageSize& size) {
    constexpr float kShadowWidth = 120;
    const auto at = [](float depth, const __tag_size& pixels) {
        return Extent{static_cast<float>(pixels.cx) * unitsAt(depth), static_cast<float>(pixels.cy) * unitsAt(depth)};
    };
    page = at(kPageDepth, size.inner());
    cover = at(kCoverDepth, size.cover());
    turningPage = at(kTurningDepth, size.inner());
    turningCover = at(kTurningDepth, size.cover());

    // A cover has the same middle as its pages.
    const float above = surface.height / 2 - static_cast<float>(top) - static_cast<float>(size.inner().cy) / 2;
    // A surface 1000 high with pages 600 high from 100 on gives above = 100 pixels, so pageY = 100
    // * 8.002 = 800.2.
    pageY = above * unitsAt(kPageDepth);
    coverY = above * unitsAt(kCoverDepth);

    pageQuad = quadOf(page.width, page.height);
    coverQuad = quadOf(cover.width, cover.height);
    shadowQuad = quadOf(kShadowWidth, turningPage.height);
}
