#include "jni/view/layout.h"

BookLayout::BookLayout(Extent surface, const __tag_rect& workspace, float coverDistX, float coverDistY) {
    constexpr float kPageUnits = unitsAt(kPageDepth), kCoverUnits = unitsAt(kCoverDepth);
    constexpr float kShadowWidth = 120;
    const auto half = static_cast<float>(workspace.right - workspace.left) / 2;
    const auto height = static_cast<float>(workspace.bottom - workspace.top);
    const auto top = static_cast<float>(workspace.top);

    const auto pageAt = [&](float units) {
        return Extent{(half - coverDistX) * units, (height - 2 * coverDistY) * units};
    };
    page = pageAt(kPageUnits);
    cover = {half * kCoverUnits, height * kCoverUnits};
    turningPage = pageAt(unitsAt(kTurningDepth));
    turningCover = {half * unitsAt(kTurningDepth), height * unitsAt(kTurningDepth)};

    pageY = (surface.height / 2 - top) * kPageUnits - page.height / 2;
    coverY = surface.height / 2 * kCoverUnits - top * kPageUnits - page.height / 2;

    pageQuad = quadOf(page.width, page.height);
    coverQuad = quadOf(cover.width, cover.height);
    shadowQuad = quadOf(kShadowWidth, turningPage.height);
}
