/*
 * Checks photos in cells from the outside: where they lie on the paper, which colours come out
 * when the page is rendered, and what is still there after saving and reopening. Most tests write
 * a small picture or just a photo's head into a folder, load a page with one cell, then change the
 * file, the mask or the placement and look again. The page is 2400 units wide and high, so its
 * middle is at 1200. The last test needs no page and checks a conversion of rectangles alone.
 */
#include <random>

#include "document/content/face_placement.h"
#include "document/test_scene.h"
#include "platform/platform.h"

using namespace ProjectEngine;

namespace {

class Photo : public Scene {
protected:
    // One cell in the middle of the page, with the photo "a.jpg".
    void loadCell(int width, int height, const std::string& keys = "eort{#1}") {
        loadPage("objt{ @at(0, 0) subs{ imgi{ file{@p(\"a.jpg\")} uimg{#1} " + keys + "} rctm{ tran{@m(" +
                 std::to_string(width) + ", " + std::to_string(height) + ", 0, 0)} } } }");
    }

    // Compares bounds on the paper, so width and height are those after turning: a 4000 x 3000
    // photo with orientation 6 in a cell of 1800 x 1200 shows 1800 x 2400.
    testing::AssertionResult shows(double width, double height, tagDPOINT offset = {}, int index = 0) {
        const double x = 1200 + offset.x, y = 1200 + offset.y;
        return isNear(paperBoundsOf(layer(index)), {x - width / 2, y - height / 2, x + width / 2, y + height / 2});
    }

    // Red, green, blue and yellow quarters, which end just outside x and y pixels from the page's middle.
    void expectUpright(int x, int y) {
        // One pixel is 20 units, and the middle lies between pixels 59 and 60, hence 60 - x on one
        // side and 59 + x on the other. A cell of 1200 x 800 covers pixels 30 to 89 and 40 to 79.
        // With x = 29 and y = 19 the red probe is at 31, 41, just inside, and the white one at 28,
        // 38, just outside.
        const Picture page = render(120);
        EXPECT_TRUE(hasColor(page, 60 - x, 60 - y, kRed));
        EXPECT_TRUE(hasColor(page, 59 + x, 60 - y, kGreen));
        EXPECT_TRUE(hasColor(page, 60 - x, 59 + y, kBlue));
        EXPECT_TRUE(hasColor(page, 59 + x, 59 + y, kYellow));
        EXPECT_TRUE(hasColor(page, 57 - x, 57 - y, kWhite));
    }

    // How far a corner of the mask lies outside the photo, in the object's units.
    double uncovered() {
        const tagTransInfo photo = infoOf(layer(0));
        // Takes the mask's corners into the photo's own square, which reaches from -0.5 to 0.5 on
        // both axes. What lies beyond is multiplied by the photo's size to get units again.
        // Starting from 0, a mask that is covered gives 0, not a negative number.
        const Matrix toPhoto = matrixOf(infoOf(mask(0))) * *inverseOf(matrixOf(photo));
        double most = 0;
        for (const tagDPOINT corner : defPoint) {
            const auto [x, y] = corner * toPhoto;
            most = std::max({most, (std::abs(x) - 0.5) * photo.rx, (std::abs(y) - 0.5) * photo.ry});
        }
        return most;
    }
};

// Reports one face for whatever file it is asked about, and counts the questions. The result
// points into the detector itself, so a test can change the face between two passes.
struct OneFace final : IFileFaceDetector {
    bool DetectFaces(const char16_t*, const __tag_rect** faces, int32_t* count) override {
        ++calls;
        *faces = &face;
        *count = 1;
        return true;
    }
    __tag_rect face{450, 300, 550, 400};
    int calls = 0;
};

}  // namespace

// The cell is 1800 x 1200. For 4000 x 3000 the scales are 0.45 across and 0.4 down, so fitting out
// gives 1800 x 1350 and fitting in 1600 x 1200. Upright it is 3000 x 4000, with 0.6 and 0.3, hence
// 1800 x 2400 or 900 x 1200.
TEST_F(Photo, IsFittedToItsMask) {
    constexpr struct {
        const char* why;
        int orientation;
        const char* keys;
        tagDSIZE shown;
    } kCases[] = {
        {"fitted out", 1, "eort{#1}", {1800, 1350}},
        {"fitted in", 1, "zoom{#1}", {1600, 1200}},
        {"turned upright", 6, "eort{#1}", {1800, 2400}},
        {"turned, and fitted in", 8, "eort{#1} zoom{#1}", {900, 1200}},
        {"the orientation is not asked for", 6, "", {1800, 1350}},
        {"a mirrored orientation is not applied", 5, "eort{#1}", {1800, 1350}},
    };
    for (const auto& c : kCases) {
        SCOPED_TRACE(c.why);
        m_project = {}, m_page = {};
        writePhotoHead("a.jpg", 4000, 3000, c.orientation);
        loadCell(1800, 1200, c.keys);
        EXPECT_TRUE(shows(c.shown.cx, c.shown.cy));

        // The copy's mask is made half as large and moved by 30, so its photo must be half as
        // large as well, while the first one stays as it was.
        ASSERT_TRUE(m_page->InsertObject(-1, adopt(object(0)->Copy())));
        ASSERT_TRUE(place(mask(1), {.dx = 30, .rx = 900, .ry = 600}));
        EXPECT_TRUE(shows(c.shown.cx / 2, c.shown.cy / 2, {30, 0}, 1)) << "a copy follows its own mask";
        EXPECT_TRUE(shows(c.shown.cx, c.shown.cy));
    }
}

TEST_F(Photo, ComesOutUprightAlsoInACopiedCell) {
    // Each picture is stored turned the other way, so that its orientation brings red, green, blue
    // and yellow back to the same corners. With 6, the stored rows are green, yellow and red,
    // blue; a quarter turn clockwise puts red at the top left and green at the top right.
    const struct {
        int orientation;
        Picture stored;
    } kCases[] = {
        {1, quartersPicture(160, 120, {kRed, kGreen, kBlue, kYellow})},
        {3, quartersPicture(160, 120, {kYellow, kBlue, kGreen, kRed})},
        {6, quartersPicture(120, 160, {kGreen, kYellow, kRed, kBlue})},
        {8, quartersPicture(120, 160, {kBlue, kRed, kYellow, kGreen})},
    };
    for (const auto& c : kCases) {
        SCOPED_TRACE(c.orientation);
        m_project = {}, m_page = {};
        writePhoto(m_folder / "a.jpg", c.stored, c.orientation);
        loadCell(1200, 800);
        expectUpright(29, 19);
        ASSERT_TRUE(m_page->InsertObject(-1, adopt(object(0)->Copy())));
        // The first cell goes away, so what is drawn now can come from the copy alone. Its mask of
        // 2000 units ends 50 pixels from the middle, hence the 49.
        ASSERT_TRUE(m_page->RemoveObject(object(0)));
        ASSERT_TRUE(place(mask(0), {.rx = 2000, .ry = 2000}));
        expectUpright(49, 49);
    }
}

TEST_F(Photo, FollowsItsFileWhileTheBookIsOpen) {
    writePhoto(m_folder / "a.jpg", quartersPicture(160, 120, {kRed, kGreen, kBlue, kYellow}));
    loadCell(1200, 800, "eort{#1} zoom{#1}");
    // Fitted in, 160 x 120 becomes about 1067 x 800 units, which ends 26.7 pixels from the middle
    // across and 20 down. The cropped 80 x 160 further on becomes 400 x 800, so 10 pixels across.
    expectUpright(25, 19);
    {
        SCOPED_TRACE("turned by another application");
        writePhoto(m_folder / "a.jpg", quartersPicture(120, 160, {kGreen, kYellow, kRed, kBlue}), 6);
        expectUpright(25, 19);
    }
    {
        SCOPED_TRACE("cropped there");
        writePhoto(m_folder / "a.jpg", quartersPicture(80, 160, {kRed, kGreen, kBlue, kYellow}));
        expectUpright(9, 19);
    }
    {
        SCOPED_TRACE("turned back there, and put into another cell before this one is drawn");
        writePhoto(m_folder / "a.jpg", quartersPicture(160, 120, {kRed, kGreen, kBlue, kYellow}));
        // The other layer reads the changed file first. The photo on the page must still notice
        // the change, so it cannot rely on being the first to ask; it compares with the edition it
        // kept for itself.
        const auto copy = adopt(m_page->Copy());
        const auto other = adopt(objectAt(copy, {0})->RetainLayer());
        __tag_size size{};
        EXPECT_TRUE(other->SetFSRef(u"") && other->SetFSRef(path("a.jpg").c_str()) && other->GetOriginSize(&size));
        expectUpright(25, 19);
    }
    const std::string photo = readFile(m_folder / "a.jpg");
    std::filesystem::remove(m_folder / "a.jpg");
    saveAndReopen();
    // The pixel at 55, 45 lies within the red quarter when the photo is there, so white means that
    // nothing is drawn for the lost file.
    EXPECT_TRUE(hasColor(render(120), 55, 45, kWhite));
    writeFile(m_folder / "a.jpg", photo);
    {
        SCOPED_TRACE("back again");
        expectUpright(25, 19);
    }
}

TEST_F(Photo, IsFittedAnewWhenItsFileHasAnotherShape) {
    writePhoto(m_folder / "a.jpg", quartersPicture(160, 120));
    loadCell(1200, 800, "eort{#1} uimg{#1}");
    // The fit is 1200 x 900, and the zoom makes it 1440 x 1080 and a placement by hand. With the
    // square file later on, that matrix would stretch the picture by a third, so it is given up
    // and the photo is fitted out to 1200 x 1200.
    transformOf(layer(0))->ZoomBy(1.2);
    const tagPOINT aside{100, 0};
    transformOf(layer(0))->MoveBy(&aside);
    const tagDRECT placed = paperBoundsOf(layer(0));
    saveAndReopen();
    render(120);
    EXPECT_TRUE(isNear(paperBoundsOf(layer(0)), placed)) << "the same photo stays where it was put";

    writePhoto(m_folder / "a.jpg", quartersPicture(120, 120));
    saveAndReopen();
    render(120);
    EXPECT_TRUE(shows(1200, 1200));
}

TEST_F(Photo, FlipsWhetherFittedOrPlacedByHand) {
    writePhoto(m_folder / "a.jpg", quartersPicture(64, 64));
    loadCell(2400, 2400);
    ASSERT_TRUE(layer(0)->FlipHorizontal());
    // The photo fills the page, so this pixel is in its top left quarter. It shows green after one
    // flip, yellow after both and red when they are cleared.
    EXPECT_TRUE(hasColor(render(40), 10, 10, kGreen));
    transformOf(layer(0))->ZoomBy(0.9);
    transformOf(layer(0))->SetZoomInLevel(100);
    transformOf(layer(0))->ZoomBy(1.2);
    // Makes sure that the next flip meets a photo placed by hand, which is mirrored through its
    // matrices and not by a new fit.
    ASSERT_FALSE(layer(0)->IsFitOut());
    ASSERT_TRUE(layer(0)->FlipVertical());
    EXPECT_TRUE(hasColor(render(40), 10, 10, kYellow));
    saveAndReopen();
    EXPECT_TRUE(hasColor(render(40), 10, 10, kYellow));
    ASSERT_TRUE(layer(0)->FlipClear());
    EXPECT_TRUE(hasColor(render(40), 10, 10, kRed));
}

TEST_F(Photo, PlacedByHandItStaysUntilAnotherComes) {
    writePhotoHead("a.jpg", 4000, 3000);
    writePhotoHead("b.jpg", 1000, 2000);
    loadCell(1800, 1200);
    // Just dx is given, yet the whole placement now counts as made by hand. That is why the
    // smaller mask leaves 1800 x 1350 alone.
    ASSERT_TRUE(place(layer(0), {.valid = tagTransInfo::kDx, .dx = 50}));
    ASSERT_TRUE(place(mask(0), {.rx = 600, .ry = 600}));
    EXPECT_TRUE(shows(1800, 1350, {50, 0}));
    ASSERT_TRUE(layer(0)->SetFSRef(path("a.jpg").c_str()));
    EXPECT_TRUE(shows(1800, 1350, {50, 0})) << "the same again";
    ASSERT_TRUE(layer(0)->SetFSRef(path("b.jpg").c_str()));
    // The new photo of 1000 x 2000 is fitted out into the mask as it is now, 600 x 600: the scales
    // are 0.6 and 0.3, and the larger one wins. The style is back to fitting out, so asking for it
    // changes nothing and returns false.
    EXPECT_TRUE(shows(600, 1200));
    EXPECT_FALSE(layer(0)->FitOut()) << "it is so already";
}

TEST_F(Photo, ANameInAnotherCaseIsAnotherPhoto) {
    writePhoto(m_folder / "a.jpg", plainPicture(32, 32, kRed));
    // Needs a file system that tells the case of names apart; elsewhere this would write over the
    // red picture.
    writePhoto(m_folder / "A.jpg", plainPicture(32, 32, kBlue));
    loadCell(2400, 2400);
    EXPECT_TRUE(hasColor(render(20), 10, 10, kRed));
    ASSERT_TRUE(layer(0)->SetFSRef(path("A.jpg").c_str()));
    EXPECT_TRUE(hasColor(render(20), 10, 10, kBlue));
}

TEST_F(Photo, APathThatIsSetAnewIsReadAnew) {
    writePhotoHead("a.jpg", 4000, 3000);
    loadCell(1800, 1200);
    EXPECT_TRUE(shows(1800, 1350));
    // Another layer goes on using the path while this one lets go of it. The new size must be
    // found even so: 1000 x 1000 fitted out into 1800 x 1200 is 1800 x 1800.
    const auto keepsThePathKnown = adopt(layer(0)->Copy());
    writePhotoHead("a.jpg", 1000, 1000);
    ASSERT_TRUE(layer(0)->SetFSRef(nullptr) && layer(0)->SetFSRef(path("a.jpg").c_str()));
    EXPECT_TRUE(shows(1800, 1800));
}

TEST_F(Photo, WhatWasTakenAwayIsNotShown) {
    writePhoto(m_folder / "a.jpg", plainPicture(32, 32, kRed));
    writePhoto(m_folder / "b.jpg", plainPicture(32, 32, kBlue));
    loadCell(2400, 2400);
    const std::u16string missing = path("missing.jpg");
    // Four runs: the picture comes from a file or from a stream, and is replaced by no path or by
    // one that leads nowhere. The missing path is still reported by GetFSRef, though nothing is
    // drawn for it.
    for (const char16_t* other : {static_cast<const char16_t*>(nullptr), missing.c_str()})
        for (const bool fromStream : {false, true}) {
            if (fromStream)
                EXPECT_EQ(layer(0)->SetStream(MStreamOpenFromFileW(path("b.jpg").c_str(), kOpenToRead)), nullptr);
            else
                ASSERT_TRUE(layer(0)->SetFSRef(path("a.jpg").c_str()));
            EXPECT_TRUE(hasColor(render(20), 10, 10, fromStream ? kBlue : kRed));
            ASSERT_TRUE(layer(0)->SetFSRef(other));
            EXPECT_TRUE(hasColor(render(20), 10, 10, kWhite));
            EXPECT_TRUE(ViewOf(layer(0)->GetFSRef()) == ViewOf(other));
            EXPECT_EQ(layer(0)->GetStream(), nullptr);
        }
}

TEST_F(Photo, ACopyReadsAStreamOfItsOwn) {
    writePhoto(m_folder / "b.jpg", plainPicture(32, 16, kBlue));
    loadCell(2400, 2400);
    layer(0)->SetStream(MStreamOpenFromFileW(path("b.jpg").c_str(), kOpenToRead));
    ASSERT_TRUE(m_page->InsertObject(-1, adopt(object(0)->Copy())));
    // With the first object gone, the copy has to manage with what it holds itself. 32 x 16 fitted
    // out into 2400 x 2400 is scaled by 150, hence 4800 x 2400.
    ASSERT_TRUE(m_page->RemoveObject(object(0)));
    EXPECT_TRUE(shows(4800, 2400));
    EXPECT_TRUE(hasColor(render(20), 10, 10, kBlue));
}

TEST_F(Photo, ADesignedSizeStandsInWhereThereIsNoMask) {
    loadPage("objt{ @at(0, 0) subs{ imgi{ uimg{#1} } } }");
    __tag_size size;
    EXPECT_FALSE(layer(0)->GetOriginSize(&size));
    // There is neither file nor mask, so the designed size is used at one unit per pixel. The call
    // with a width of 0 is refused and must not disturb the size set before.
    ASSERT_TRUE(layer(0)->SetDesignedUserImageOrigSize(600, 400));
    EXPECT_FALSE(layer(0)->SetDesignedUserImageOrigSize(0, 100));
    EXPECT_TRUE(shows(600, 400));
}

TEST_F(Photo, WithTheLimitItNeverUncoversItsMask) {
    writePhotoHead("a.jpg", 4000, 3000, 6);
    loadPage(R"(objt{ tran{@m(1/2400, 1/2400, 0.1, 0, 20)} subs{
                  imgi{ file{@p("a.jpg")} eort{#1} ilim{#1} } rctm{ tran{@m(900, 500, 70, -40, 10)} } } })");
    m_page->SetDisplaySize(800, 800);
    const auto transform = transformOf(layer(0));
    // A fixed seed, so a failure comes back at the same step.
    std::mt19937 random(4);
    const auto upTo = [&](int most) { return static_cast<int>(random() % (2 * most + 1)) - most; };
    int moves = 0;
    for (int i = 0; i < 1000; ++i) {
        // Of every four steps two are moves, one is a zoom between 0.6 and 1.4 and one a turn, and
        // the operating style changes after each four. Every seventh offset is purely vertical.
        const tagPOINT offset{i % 7 ? upTo(200) : 0, upTo(200)};
        const tagTransInfo before = infoOf(layer(0));
        transform->SetOperateStyle(static_cast<PEOperateStyle>(i / 4 % 5));
        if (i % 4 < 2) transform->MoveBy(&offset);
        if (i % 4 == 2) transform->ZoomBy(1 + upTo(40) / 100.0);
        if (i % 4 == 3) transform->Rotate(upTo(180));
        ASSERT_LE(uncovered(), 1e-6) << i;
        // Half of the 1000 steps are moves. More than 250 of them must change dy, or a limit that
        // refused everything would pass the check above.
        moves += i % 4 < 2 && infoOf(layer(0)).dy != before.dy;
    }
    EXPECT_GT(moves, 250) << "the limit is no lock";
}

TEST_F(Photo, ADragSlidesAlongTheEdgeUnlessItFollowsAnAxis) {
    writePhotoHead("a.jpg", 4000, 3000);
    loadCell(1800, 1200, "ilim{#1}");
    const tagPOINT slanting{30, 200}, across{100, 0};
    transformOf(layer(0))->MoveBy(&slanting);
    // The photo is as wide as the cell and 150 higher, so there is no room across and 75 on either
    // side up and down. The slanting drag loses its 30 and keeps 75 of its 200.
    EXPECT_TRUE(shows(1800, 1350, {0, 75}));

    // Turned by 45 degrees, with 10 units of room along one of its axes and plenty along the other.
    const double diagonal = 1000 * std::sqrt(2.0);
    ASSERT_TRUE(place(mask(0), {.rx = 1000, .ry = 1000}));
    ASSERT_TRUE(place(layer(0), {.rx = 4000, .ry = diagonal + 20, .rot = std::atan(1.0)}));
    transformOf(layer(0))->MoveBy(&across);
    // Seen along the photo's axes, the mask is 1000 * sqrt(2) = 1414.2 across its corners. A drag
    // along x uses up the 10 units of room after 10 * sqrt(2) = 14.14, which is diagonal / 100. It
    // stops there and does not slide, so dy stays 0.
    EXPECT_NEAR(infoOf(layer(0)).dx, diagonal / 100, 1e-6);
    EXPECT_NEAR(infoOf(layer(0)).dy, 0, 1e-6);
}

TEST_F(Photo, WhatTheLimitCorrectsIsWrittenBackAndSaved) {
    writePhotoHead("a.jpg", 4000, 3000);
    loadCell(1800, 1200);
    layer(0)->SetLimit(true);
    EXPECT_TRUE(layer(0)->IsFitOut());
    tagTransInfo wish{.dy = 500, .rx = 900, .ry = 675};
    ASSERT_TRUE(transformOf(layer(0))->SetInfo(&wish));
    // SetInfo writes the corrected values back into what it was given: 900 x 675 has to double to
    // cover the width of 1800, and dy of 500 is cut to the 75 that 1350 leaves over 1200.
    EXPECT_NEAR(wish.rx, 1800, 1e-6);
    EXPECT_NEAR(wish.dy, 75, 1e-6);

    layer(0)->SetLimit(false);
    ASSERT_TRUE(layer(0)->FitIn());
    layer(0)->SetLimit(true);
    // Fitted in, it was 1600 x 1200 and left strips bare. Switching the limit on enlarges it, and
    // the result has to survive a reopening.
    EXPECT_TRUE(shows(1800, 1350));
    saveAndReopen();
    EXPECT_TRUE(shows(1800, 1350));
}

TEST_F(Photo, IsPlacedAroundItsFaces) {
    // At 1000 x 2000 in a cell of 1000 x 1000 there is room for 500 up or down. In the first case
    // the face's centre is at 350, which is 650 above the photo's centre at 1000, and the move is
    // cut to 500. In the third, the first face is centred at 1200, hence -200. Faces are given in
    // stored pixels, so those of a turned or flipped photo must be converted before they are used.
    const struct {
        const char* why;
        __tag_size stored;
        int orientation;
        const char* keys;
        std::vector<__tag_rect> faces;
        tagDSIZE shown;
        tagDPOINT offset;
    } kCases[] = {
        {"moved as far as it covers", {1000, 2000}, 0, "", {{450, 300, 550, 400}}, {1000, 2000}, {0, 500}},
        {"a small person fills the frame",
         {1000, 2000},
         0,
         "",
         {{390, 890, 410, 915}},
         {1e6 / 350, 2e6 / 350},
         {1e5 / 350, 97e3 / 350}},
        {"too far apart: the first",
         {1000, 2000},
         0,
         "",
         {{450, 1150, 550, 1250}, {450, 10, 550, 110}},
         {1000, 2000},
         {0, -200}},
        {"stored on its side", {2000, 1000}, 6, "eort{#1}", {{300, 450, 400, 550}}, {1000, 2000}, {0, 500}},
        {"left on its side", {2000, 1000}, 6, "", {{300, 450, 400, 550}}, {2000, 1000}, {500, 0}},
        {"flipped", {2000, 1000}, 0, "flip{#1}", {{300, 400, 500, 600}}, {2000, 1000}, {-500, 0}},
        {"no face is in it", {1000, 2000}, 0, "", {{2000, 0, 2100, 100}, {5, 5, 5, 5}}, {1000, 2000}, {}},
        {"any numbers", {1000, 2000}, 0, "", {{INT32_MIN, INT32_MIN, INT32_MAX, 100}}, {1000, 2000}, {0, 500}},
    };
    for (const auto& c : kCases) {
        m_project = {}, m_page = {};
        writePhotoHead("a.jpg", c.stored.cx, c.stored.cy, c.orientation);
        loadCell(1000, 1000, c.keys);
        layer(0)->AdjustLayoutBasedonFD(c.faces.data(), static_cast<int32_t>(c.faces.size()));
        EXPECT_TRUE(shows(c.shown.cx, c.shown.cy, c.offset)) << c.why;
    }
}

TEST_F(Photo, ForgetsTheFacesOfAPictureThatAnotherReplaces) {
    OneFace detector;
    const auto pass = [this] {
        while (m_page->AdjustLayoutBasedonFacesDoStep() == kOk) continue;
    };
    for (const bool movedByHand : {false, true}) {
        writePhotoHead("a.jpg", 1000, 2000);
        loadCell(1000, 1000);
        m_project->SetFaceDetector(&detector);
        detector.face = {450, 300, 550, 400};
        pass();
        ASSERT_TRUE(shows(1000, 2000, {0, 500}));
        tagTransInfo byHand{.valid = tagTransInfo::kDy, .dy = 300};
        if (movedByHand) {
            ASSERT_TRUE(transformOf(layer(0))->SetInfo(&byHand));
        }

        // The size is the same as before, so the proportions give no hint, and it must be noticed
        // that the file itself is another. The face is now centred at 1250, which moves the photo
        // by -250, unless the hand has placed it since: then dy stays 300.
        writePhotoHead("a.jpg", 1000, 2000, 1);
        detector.face = {450, 1200, 550, 1300};
        pass();
        EXPECT_TRUE(shows(1000, 2000, {0, movedByHand ? 300.0 : -250.0})) << movedByHand;
    }
}

TEST_F(Photo, TheDetectorIsAskedOnceForEachPicture) {
    writePhotoHead("a.jpg", 1000, 2000);
    writePhotoHead("b.jpg", 1000, 2000);
    loadCell(1000, 1000);
    OneFace detector;
    m_project->SetFaceDetector(&detector);
    const auto pass = [this] {
        Result step = kOk;
        while (step == kOk) step = m_page->AdjustLayoutBasedonFacesDoStep();
        EXPECT_EQ(step, kFinished);
    };
    pass();
    EXPECT_TRUE(shows(1000, 2000, {0, 500}));
    // Fitting out again takes back the placement but not the knowledge that this picture was
    // searched, so the count stays at 1. Another file clears that, and the detector is asked
    // again.
    ASSERT_TRUE(layer(0)->FitOut());
    pass();
    EXPECT_EQ(detector.calls, 1);
    ASSERT_TRUE(layer(0)->SetFSRef(path("b.jpg").c_str()));
    pass();
    EXPECT_EQ(detector.calls, 2);

    const auto bare = adopt(PE_CreateObject(m_book.context));
    ASSERT_TRUE(bare->SetLayer(layer(0)->Copy()) && m_page->InsertObject(-1, bare));
    // Fitting it out makes the copy due for faces, so the refusal comes from the lack of a mask
    // and not from a photo that is done or placed by hand.
    ASSERT_TRUE(layer(1)->FitOut());
    EXPECT_EQ(layer(1)->AdjustLayoutBasedonFacesDoStep(), kBadArgument) << "without a mask";
}

// 100 x 60 is the stored size, and the rectangle is 10 wide and 20 high at the top left of the
// upright photo. With a quarter turn clockwise, that corner is the stored bottom left: the 10
// become rows 50 to 60, and the 20 become columns 0 to 20.
TEST(Faces, ARectangleOfTheUprightPhotoFindsItsStoredPixels) {
    constexpr struct {
        int32_t turn;
        FlipMode flip;
        __tag_rect stored;
    } kCases[] = {{0, kFlipHorizontal, {90, 0, 100, 20}},
                  {90, kFlipNone, {0, 50, 20, 60}},
                  {180, kFlipNone, {90, 40, 100, 60}},
                  {270, kFlipNone, {80, 0, 100, 10}}};
    for (const auto& c : kCases) {
        __tag_rect topLeft{0, 0, 10, 20};
        AdjustRectRotFlip(100, 60, c.turn, c.flip, topLeft);
        EXPECT_EQ(topLeft, c.stored) << c.turn;
    }
}
