/*
 * Drives moves, turns and zooms through ITransform and compares the bounds on the paper before and
 * after. The same steps run for an object, its mask and its photo, which are nested in a turned
 * group so that a mistake in changing between spaces shows up. Each expected rectangle is worked
 * out from the bounds read just before the gesture, so the steps of a test can build on one
 * another.
 */
#include <limits>

#include "document/test_scene.h"

using namespace ProjectEngine;

namespace {

// A cell in a group that is turned, shown at half the size of the paper.
class Gestures : public Scene {
protected:
    void SetUp() override {
        writePhotoHead("a.jpg", 400, 300);
        loadPage(R"(objt{ tran{@m(1/2400, 1/2400, 0.05, -0.05, 30)} subs{
                      objt{ tran{@m(1, 1, 200, 100)} subs{ imgi{ file{@p("a.jpg")} } rctm{ tran{@m(600, 300, 20, 0)} } } }
                    } })");
        // Half the paper's size, so one display pixel is two paper units.
        m_page->SetDisplaySize(1200, 1200);
        m_cell = adopt(object(0)->RetainSubObject(0));
        m_photo = adopt(m_cell->RetainLayer());
        m_mask = adopt(m_cell->RetainMask());
    }

    // What each of the three moves, and its bounds on the paper.
    struct Handle {
        const char* name;
        CKVAutoPtr<ITransform> transform;
        // A function rather than a rectangle, since the bounds are read again after each gesture.
        std::function<tagDRECT()> bounds;
    };
    std::vector<Handle> handles() {
        // The cell is measured by its mask, which bounds what can be seen of it.
        return {{"object", transformOf(m_cell), [this] { return paperBoundsOf(m_mask); }},
                {"mask", transformOf(m_mask), [this] { return paperBoundsOf(m_mask); }},
                {"photo", transformOf(m_photo), [this] { return paperBoundsOf(m_photo); }}};
    }

    CKVAutoPtr<IObject> m_cell;
    CKVAutoPtr<ILayer> m_photo;
    CKVAutoPtr<IMask> m_mask;
};

tagDRECT scaledAbout(const tagDRECT& r, tagDPOINT at, double x, double y) {
    return {at.x + (r.left - at.x) * x, at.y + (r.top - at.y) * y, at.x + (r.right - at.x) * x,
            at.y + (r.bottom - at.y) * y};
}

tagDPOINT middleOf(const tagDRECT& r) { return {(r.left + r.right) / 2, (r.top + r.bottom) / 2}; }

}  // namespace

// Display bounds are whole numbers, hence the tolerance of 1. On the paper the offset of 10 and -5
// pixels becomes 20 and -10.
TEST_F(Gestures, AMoveIsInDisplayPixels) {
    const tagPOINT offset{10, -5};
    __tag_rect before, after;
    ASSERT_TRUE(m_cell->GetDspBounds(&before));
    transformOf(m_cell)->MoveBy(&offset);
    ASSERT_TRUE(m_cell->GetDspBounds(&after));
    EXPECT_NEAR(after.left - before.left, 10, 1);
    EXPECT_NEAR(after.right - before.right, 10, 1);
    EXPECT_NEAR(after.top - before.top, -5, 1);
    EXPECT_NEAR(after.bottom - before.bottom, -5, 1);

    for (const Handle& handle : handles()) {
        tagDRECT expected = handle.bounds();
        RT::OffsetRect(expected, 20, -10);
        handle.transform->MoveBy(&offset);
        EXPECT_TRUE(isNear(handle.bounds(), expected)) << handle.name;
    }
}

// A quarter turn about the middle swaps the half width and the half height of the bounds, even for
// a box that is already tilted. A half turn about a pivot maps x to 2 * pivot.x - x, so with the
// pivot at 1000 the old right edge becomes the new left edge at 2000 - r.right.
TEST_F(Gestures, ATurnKeepsItsPivot) {
    for (const Handle& handle : handles()) {
        const tagDRECT was = handle.bounds();
        const auto [x, y] = middleOf(was);
        const double halfWidth = (was.right - was.left) / 2, halfHeight = (was.bottom - was.top) / 2;
        handle.transform->Rotate(90);
        EXPECT_TRUE(isNear(handle.bounds(), {x - halfHeight, y - halfWidth, x + halfHeight, y + halfWidth}))
            << handle.name;

        const tagDPOINT pivot{1000, 1100};
        const tagDRECT r = handle.bounds();
        handle.transform->SetOperateStyle(kAboutFreePoint);
        handle.transform->SetOperateFreePoint(&pivot);
        handle.transform->Rotate(180);
        EXPECT_TRUE(isNear(handle.bounds(), {2000 - r.right, 2200 - r.bottom, 2000 - r.left, 2200 - r.top}))
            << handle.name;
    }
}

TEST_F(Gestures, AZoomKeepsItsAnchor) {
    const tagDPOINT free{700, 900};
    for (const Handle& handle : handles())
        for (int style = kAboutCenter; style <= kAboutFreePoint; ++style) {
            const tagDRECT r = handle.bounds();
            // Indexed by the style, so the order must follow the values of PEOperateStyle. For an
            // edge style the 0 is harmless, as that axis is scaled by 1.
            const tagDPOINT anchors[] = {
                middleOf(r), {r.left, r.top}, {r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom},
                {r.left, 0}, {0, r.top},      {r.right, 0},     {0, r.bottom},       free};
            // Alternates between zooming out and zooming in, so both directions are covered.
            const double factor = style % 2 ? 0.9 : 1.1;
            const bool keepsWidth = style == kAboutTopEdge || style == kAboutBottomEdge;
            const bool keepsHeight = style == kAboutLeftEdge || style == kAboutRightEdge;
            handle.transform->SetOperateStyle(static_cast<PEOperateStyle>(style));
            handle.transform->SetOperateFreePoint(&free);
            handle.transform->ZoomBy(factor);
            EXPECT_TRUE(isNear(handle.bounds(),
                               scaledAbout(r, anchors[style], keepsWidth ? 1 : factor, keepsHeight ? 1 : factor)))
                << handle.name << " in style " << style;
        }
}

TEST_F(Gestures, APhotoZoomsWithinItsLevels) {
    const auto transform = transformOf(m_photo);
    // It is shown at 1.5 times its size.
    EXPECT_TRUE(transform->CanZoomBy(10));
    // 1.5 * 10 = 15 times the photo's size is still allowed, 1.5 * 11 = 16.5 is not.
    EXPECT_FALSE(transform->CanZoomBy(11));
    transform->SetZoomOutLevel(1);
    // With the lower level at 1, a factor of 0.7 leaves 1.05 times the size and passes, while 0.6
    // would leave 0.9.
    EXPECT_TRUE(transform->CanZoomBy(0.7));
    EXPECT_FALSE(transform->CanZoomBy(0.6));
}

TEST_F(Gestures, WhatIsNotFiniteChangesNothing) {
    for (const Handle& handle : handles()) {
        const tagDRECT was = handle.bounds();
        tagTransInfo info{.dx = std::numeric_limits<double>::quiet_NaN()};
        EXPECT_FALSE(handle.transform->SetInfo(&info)) << handle.name;
        // Infinity passes isZoomFactor, being above the minimum and not 1, so a later step has to
        // refuse it.
        handle.transform->ZoomBy(std::numeric_limits<double>::infinity());
        // A tolerance of 0: the bounds must be exactly what they were.
        EXPECT_TRUE(isNear(handle.bounds(), was, 0)) << handle.name;
    }
    // The refused edits must not have cost the photo its fit either.
    EXPECT_TRUE(m_photo->IsFitOut());
}
