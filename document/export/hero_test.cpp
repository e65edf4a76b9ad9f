/*
 * Tests the pictures that are made from a single photo: square, frame, screen and the exported
 * user image. The photos mostly have a colour for each quarter, so the corners tell whether the
 * picture is whole and which way up it is. The column where red ends tells how the photo was
 * scaled and moved. The fixture loads a page with one cell, and its helpers return an empty
 * picture on failure.
 */
#include "document/test_scene.h"

using namespace ProjectEngine;

namespace {

class Hero : public Scene {
protected:
    // The photo "a.jpg" in a frame, both in the pixels of the page.
    void loadCell(const std::string& photo, const std::string& frame, const std::string& object = "@at(300, -200)") {
        loadPage("objt{" + object + "subs{ imgi{ file{@p(\"a.jpg\")} " + photo + "} rctm{ tran{@m(" + frame +
                 ")} } } }");
    }

    // The three targets share one bitmap, so the flags should name one picture at a time. They
    // overwrite what the given info holds, while its faces and sizes are kept.
    Picture make(uint16_t which, tagHeroImageInfo info = {}) {
        OwnedBitmap bitmap;
        info.flags = which;
        info.square = info.frame = info.screen = {.kind = kMediumBitmap, .bitmap = &bitmap};
        return object(0)->CreateHeroImage(&info) ? samplesOf(bitmap).front() : Picture();
    }
    Picture exported() {
        OwnedBitmap bitmap;
        tagUserImageInfo info;
        info.exportImage = true;
        info.output = {.kind = kMediumBitmap, .bitmap = &bitmap};
        return object(0)->ExportUserImage(&info) ? samplesOf(bitmap).front() : Picture();
    }
};

// The picture has that size, and these colours in its corners.
void expectPicture(const Picture& picture, __tag_size size,
                   std::array<Rgb, 4> corners = {kRed, kGreen, kBlue, kYellow}) {
    // A wrong size ends the helper here, so the corners are not looked up outside the picture.
    ASSERT_EQ((__tag_size{picture.width, picture.height}), size);
    // The index runs row by row: upper left, upper right, lower left, lower right.
    for (int i = 0; i < 4; ++i)
        EXPECT_TRUE(hasColor(picture, i % 2 * (size.cx - 1), i / 2 * (size.cy - 1), corners[i]));
}

// Where red ends in the first row.
int widthOfRed(const Picture& picture) {
    // The second channel tells the red quarter from the green one to its right.
    int x = 0;
    while (x < picture.width && picture.at(x, 0)[1] < 105) ++x;
    return x;
}

}  // namespace

TEST_F(Hero, ALargePhotoIsScaledToTheBoxes) {
    writePhoto(m_folder / "a.jpg", quartersPicture(4000, 3000), 6);
    loadCell("zoom{#2} tran{@m(2000, 1500, 50, 0)}", "1500, 1000, 0, 0");
    // The frame holds 3000 x 2000 of the photo's pixels, and its middle lies 100 to the left of the photo's.
    const Picture frame = make(tagHeroImageInfo::kFrame);
    expectPicture(frame, {2048, 1536});
    // The photo's middle lies 100 pixels to the right of the frame's. At the scale of 1536 / 2000
    // = 0.768 that is 76.8, so red ends near 1100.8.
    EXPECT_NEAR(widthOfRed(frame), 1024 + 100 * 0.768, 1.5);
    // A height of 600 holds 1200 of the photo's pixels, which is less than the box. So nothing is
    // scaled, the width is cut from 3000 to 2048, and the 100 pixels count in full.
    ASSERT_TRUE(place(mask(0), {.rx = 1500, .ry = 600}));
    const Picture low = make(tagHeroImageInfo::kFrame);
    expectPicture(low, {2048, 1200});
    EXPECT_NEAR(widthOfRed(low), 1024 + 100, 1.5);

    expectPicture(make(tagHeroImageInfo::kScreen), {2048, 1536});
    expectPicture(exported(), {1024, 768});
    ASSERT_TRUE(layer(0)->SetExifOrientation(true));
    // The picture has made a quarter turn clockwise: the sides are swapped, and blue has come from
    // the lower left to the upper left.
    expectPicture(exported(), {768, 1024}, {kBlue, kRed, kYellow, kGreen});
}

TEST_F(Hero, AllThreeGoIntoFilesAndNothingIsEnlargedForTheScreen) {
    writePhoto(m_folder / "a.jpg", quartersPicture(1000, 800));
    loadCell("", "500, 300, 0, 0");
    const std::u16string square = path("square.jpg"), frame = path("frame.jpg"), screen = path("screen.jpg");
    tagHeroImageInfo info;
    // A square size of zero asks for the usual side, which is 480.
    info.squareSize = {0, 0};
    info.square = {.quality = 95, .path = square.c_str()};
    info.frame = {.quality = 95, .path = frame.c_str()};
    info.screen = {.quality = 95, .path = screen.c_str()};
    // Without flags the call succeeds and writes nothing, even though all the paths are set.
    info.flags = 0;
    const size_t files = m_folder.entries();
    EXPECT_TRUE(object(0)->CreateHeroImage(&info));
    EXPECT_EQ(m_folder.entries(), files);

    info.flags = tagHeroImageInfo::kSquare | tagHeroImageInfo::kFrame | tagHeroImageInfo::kScreen;
    // A locked object can still be exported.
    object(0)->Lock(true);
    ASSERT_TRUE(object(0)->CreateHeroImage(&info));
    expectPicture(readPhoto(m_folder / "square.jpg"), {480, 480});
    // The frame is 5 to 3 and the photo fills its width, so it holds 1000 x 600 pixels, kept one
    // to one.
    expectPicture(readPhoto(m_folder / "frame.jpg"), {1000, 600});
    expectPicture(readPhoto(m_folder / "screen.jpg"), {1000, 800});
}

TEST_F(Hero, TheSquareIsUprightAndSlidesTowardsTheFaces) {
    writePhoto(m_folder / "a.jpg", quartersPicture(400, 300));
    // The frame shows 300 x 200 of the photo, and the square 200 x 200 of that.
    loadCell("zoom{#2} tran{@m(400, 300, 0, 0)}", "300, 200, 0, 0", "tran{@m(1/1200, 1/1200, 0.1, 0, 30)}");
    // Here red is the column where red ends. The photo's middle is at 200, and the square can
    // slide by (300 - 200) / 2 = 50 either way. Faces from 150 to 210 have their middle at 180,
    // which gives 100 + 20 = 120. A face at 330 would need 130 but gets 50, which leaves 50. A
    // face at 10 is 190 away, beyond the frame's half width of 150, so nothing moves.
    const struct {
        const char* why;
        std::vector<__tag_rect> faces;
        int red;
    } kCases[] = {
        {"no faces", {}, 100},
        {"to the middle of all", {{9, 9, 9, 9}, {150, 100, 170, 120}, {190, 100, 210, 120}}, 120},
        {"never out of the frame", {{320, 100, 340, 120}}, 50},
        {"faces outside the frame", {{0, 100, 20, 120}}, 100},
    };
    for (const auto& c : kCases) {
        SCOPED_TRACE(c.why);
        tagHeroImageInfo info;
        info.faces = c.faces.data();
        info.faceCount = static_cast<int32_t>(c.faces.size());
        // The odd height shows that only the width sets the side.
        info.squareSize = {200, 1};
        const Picture square = make(tagHeroImageInfo::kSquare, info);
        // The object is turned by 30, yet the colours sit in the corners, so the square is
        // upright.
        expectPicture(square, {200, 200});
        EXPECT_NEAR(widthOfRed(square), c.red, 1);
    }
}

TEST_F(Hero, APhotoNeedNotCoverItsFrame) {
    writePhoto(m_folder / "a.png", quartersPicture(400, 300));
    loadCell("", "500, 500, 0, 0", "tran{@m(1/2400, 1/2400, 0, 0, 20)}");
    ASSERT_TRUE(layer(0)->SetFSRef(path("a.png").c_str()) && layer(0)->FitIn());
    // The square scales the photo by 480 / 400 to 480 x 360, in rows 60 to 420. The point lies in
    // its upper left quarter.
    EXPECT_TRUE(hasColor(make(tagHeroImageInfo::kSquare), 120, 200, kRed));
    // The frame's picture keeps the turn of 20, so it is the box around a turned square, roughly
    // 512 pixels a side.
    EXPECT_TRUE(hasColor(make(tagHeroImageInfo::kFrame), 180, 220, kRed));

    writePhoto(m_folder / "alpha.png", smoothPicture(400, 300, 4));
    ASSERT_TRUE(layer(0)->SetFSRef(path("alpha.png").c_str()));
    EXPECT_EQ(make(tagHeroImageInfo::kSquare).width, 480);
}

TEST_F(Hero, AMissingOrCutPhotoMakesNone) {
    loadCell("", "500, 300, 0, 0");
    // No file has been written yet, so the photo is missing.
    EXPECT_EQ(make(tagHeroImageInfo::kSquare), Picture());
    EXPECT_EQ(exported(), Picture());

    // Its head tells the size, and it ends before its pixels begin.
    writePhoto(m_folder / "cut.jpg", quartersPicture(40, 30));
    const std::string whole = readFile(m_folder / "cut.jpg");
    writeFile(m_folder / "cut.jpg", whole.substr(0, whole.find("\xff\xda")));
    __tag_size size;
    // The size can still be read, so the failure below has to come from the pixels.
    ASSERT_TRUE(layer(0)->SetFSRef(path("cut.jpg").c_str()) && layer(0)->GetOriginSize(&size));
    EXPECT_EQ(exported().width, 0);

    writePhoto(m_folder / "b.jpg", quartersPicture(40, 30));
    ASSERT_TRUE(layer(0)->SetFSRef(path("b.jpg").c_str()));
    // The photo is shown once before its file goes. The hero picture is drawn on a page of its
    // own, so it needs the file again.
    render(50);
    std::filesystem::remove(m_folder / "b.jpg");
    EXPECT_EQ(make(tagHeroImageInfo::kSquare), Picture()) << "gone since it was shown";
}
