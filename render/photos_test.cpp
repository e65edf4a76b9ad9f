// How sharp pictures and frames come out, and where.

#include <complex>

#include "render/test_scene.h"
#include "testing/fixture.h"
#include "testing/fixtures/page_references.h"
#include "testing/photo_file.h"

namespace DozezUveraEngine {
namespace {

// A Place is given by its centre, so this puts the picture near the middle of the canvas, moved by
// the two constants. The halves are whole numbers: a canvas 101 wide counts its middle as 50.
Place onCanvas(int width, int height, double shownWidth, double shownHeight, double degrees) {
    return {width / 2 + kBesideMiddleX, height / 2 + kBesideMiddleY, shownWidth, shownHeight, degrees};
}

// The page reaches from (0, 0) to the region's far corner, so the region may start further in but
// never ends beyond the page. Each call builds a scene of its own, and nothing drawn earlier can
// be reused.
Picture drawPhoto(const std::string& path, const Place& place, const __tag_rect& region, uint32_t padding = 0) {
    Scene scene;
    IPage* const page = scene.page(region.right, region.bottom, padding);
    scene.frame(page, scene.photo(path, place));
    return draw(page, region);
}

// Loses nothing only where all channels are equal, as with grey pictures on grey padding.
Picture firstChannel(const Picture& picture) {
    Picture grey(picture.width, picture.height, 1);
    for (size_t i = 0; i < grey.samples.size(); ++i) grey.samples[i] = picture.samples[i * picture.channels];
    return grey;
}

TEST(Photos, OneAtItsOwnSizeIsTheDecodedFile) {
    // The image editor cannot read the last two.
    for (const std::string name : {"444", "411", "sampling_24"}) {
        const Picture expected = readFixturePictures(name + ".ppm")[0];
        // Starting at (7, 5) keeps the picture off every even grid of the page, while its sides
        // stay whole pixels and no scaling is needed.
        const __tag_rect place = {7, 5, 7 + expected.width, 5 + expected.height};
        EXPECT_TRUE(areClose({expected}, {drawPhoto(fixturePath(name + ".jpg"), over(place), place)}, {.largest = 3}));
    }
}

// The photo holds two waves, one across and one down, each 8 photo pixels long and swinging by 50
// around 128. Both are measured in the drawn picture: how much of the swing is left, and how far
// the wave has moved.
TEST(Photos, KeepTheirContrastAndTheirPlace) {
    struct Case {
        double width, degrees, leastContrast;
        bool onWholePixels = false;
    };
    // At a width of 800 the 1600 photo pixels are halved and a wave is 4 pixels long. At 600.4 it
    // is about 3, close to the 2 below which it could not be drawn at all, so less contrast is
    // asked for there.
    constexpr Case kCases[] = {{800, 0, 0.90, true}, {600.4, 0, 0.72},  {600.4, 7, 0.72},  {600.4, 90, 0.72},
                               {900.4, 0, 0.90},     {900.4, 90, 0.90}, {2400.4, 30, 0.90}};
    for (const Case& c : kCases) {
        SCOPED_TRACE(testing::Message() << c.width << " at " << c.degrees);
        Place place = onCanvas(3000, 3000, c.width, c.width * 0.75, c.degrees);
        // Centred on 1500, a photo of 800 x 600 has its edges at 1100, 1900, 1200 and 1800, all on
        // whole pixels.
        if (c.onWholePixels) place.x = place.y = 1500;
        const __tag_rect inner = {1300, 1300, 1700, 1700};
        const Picture drawn = drawPhoto(fixturePath("waves.jpg"), place, inner);
        ASSERT_EQ(drawn.width, 400);

        // Each wave's amplitude and phase, under a window that keeps the other out.
        _tagMATRIX back = place.matrix();
        // The matrix takes a unit square around (0, 0) to the canvas. Its inverse takes canvas
        // pixels back, to between -0.5 and 0.5 within the photo.
        CMatrix::Inverse(&back);
        constexpr double kPi = std::numbers::pi;
        std::complex<double> sums[2];
        double weights = 0;
        for (int y = 0; y < drawn.height; ++y)
            for (int x = 0; x < drawn.width; ++x) {
                // The weight is largest in the middle and falls to 0 at x = 0 and y = 0, so waves
                // cut off at the border hardly count. Positions are those of pixel centres, hence
                // the 0.5.
                const double weight = 1.0 * x * (400 - x) * y * (400 - y), px = inner.left + x + 0.5,
                             py = inner.top + y + 0.5;
                // Adding 0.5 moves the origin from the photo's centre to its corner, and the
                // factors turn the unit square into photo pixels.
                const double inPhoto[] = {(back.m00 * px + back.m01 * py + back.tx + 0.5) * 1600,
                                          (back.m10 * px + back.m11 * py + back.ty + 0.5) * 1200};
                // Turning each sample back by the phase expected there makes a sine that starts at
                // the photo's edge add up to a positive real number. The other wave keeps turning
                // and cancels out.
                for (int i = 0; i < 2; ++i)
                    sums[i] += weight * (*drawn.at(x, y) - 128) * std::polar(1.0, kPi / 2 - inPhoto[i] * kPi / 4);
                weights += weight;
            }
        for (const std::complex<double> sum : sums) {
            // A wave of amplitude 50 leaves a mean of 25, so twice the mean over 50 is 1 for full
            // contrast. The angle becomes photo pixels at 4 / pi each, then canvas pixels: pi / 8
            // is half a photo pixel, and a quarter of a pixel at a width of 800. The height
            // shrinks by the same factor, so this holds for both waves.
            const double contrast = 2 * std::abs(sum) / weights / 50, shift = std::arg(sum) * 4 / kPi * c.width / 1600;
            EXPECT_GE(contrast, c.leastContrast);
            EXPECT_LE(std::abs(shift), 0.15);
        }
    }
}

TEST(Photos, ALargeOneShownSmallIsAsThePublicLibrariesDrawIt) {
    const Place place = onCanvas(kPhotoCanvasWidth, kPhotoCanvasHeight, kShownPhotoWidth, kShownPhotoWidth * 0.75, 0);
    const Picture drawn = drawPhoto(fixturePath("photo.jpg"), place, {0, 0, kPhotoCanvasWidth, kPhotoCanvasHeight});
    EXPECT_TRUE(areClose(readFixturePictures("photo_shown.ppm"), {drawn}, {.psnr = 44}));
}

TEST(Photos, AreMirroredTurnedAndShrunkBeyondTheCodec) {
    const TestFolder folder;
    struct Case {
        const char* why;
        Place place;
        std::array<Rgb, 4> corners;
    };
    // Corners go top left, top right, bottom left, bottom right. Unchanged, the picture has red,
    // green, blue and yellow there, as in the last case. A negative width mirrors it, and 90
    // degrees clockwise brings the blue corner from the bottom left to the top left.
    const Case cases[] = {
        {"mirrored", {20, 20, -40, 40}, {kGreen, kRed, kYellow, kBlue}},
        {"on its side", {20, 20, 40, 40, 90}, {kBlue, kRed, kYellow, kGreen}},
        {"a 32nd, from odd sides", {20, 20, 24, 20}, {kRed, kGreen, kBlue, kYellow}},
    };
    for (const char* name : {"quarters.jpg", "quarters.png"}) {
        writePhoto(folder / name, quartersPicture(801, 667));
        for (const Case& c : cases) {
            const Picture drawn = drawPhoto(folder / name, c.place, {0, 0, 40, 40});
            // The quarters meet at 20. Pixels 18 and 21 lie equally far from that line and show
            // whether it has moved; 12 and 27 lie well inside, even in the smallest place, which
            // covers 8 to 32 across and 10 to 30 down.
            for (int i = 0; i < 4; ++i)
                for (const int distance : {2, 8})
                    EXPECT_TRUE(hasColor(drawn, i % 2 ? 19 + distance : 20 - distance,
                                         i / 2 ? 19 + distance : 20 - distance, c.corners[i], 16))
                        << name << " " << c.why;
        }
    }
}

// Halved three times, 65 pixels come out as 9, of which the last stands for one alone.
TEST(Photos, OddSidesDoNotStretchThem) {
    const TestFolder folder;
    const Place place = {10, 10, 8.5, 8.5};
    for (const char* name : {"ramp.jpg", "ramp.png"}) {
        writePhoto(folder / name, smoothPicture(65, 65));
        const Picture drawn = drawPhoto(folder / name, place, {0, 0, 20, 20});
        for (int i = 7; i < 13; ++i) {
            // The place covers 5.75 to 14.25, so pixel 12 lies at 0.794 of the ramp and should be
            // about 202. Were all 9 reduced pixels taken as equally wide, they would stand for 72
            // pixels instead of 65 and give about 224, far outside the tolerance.
            const double expected = 255 * ((i + 0.5 - place.x) / place.width + 0.5);
            EXPECT_NEAR(drawn.at(i, 10)[0], expected, 6) << name << " " << i;
            EXPECT_NEAR(drawn.at(10, i)[1], expected, 6) << name << " " << i;
        }
    }
}

// No size that a codec reduces to.
TEST(Photos, TilesAreAsSmoothFromJpegAsFromPng) {
    const TestFolder folder;
    writePhoto(folder / "tile.jpg", photoPicture(400, 300));
    // The PNG is made from the decoded JPEG, not from the original picture. Both then carry the
    // same losses, and what differs comes from the drawing alone.
    writePhoto(folder / "tile.png", readPhoto(folder / "tile.jpg"));
    constexpr __tag_rect kSheet = {0, 0, 600, 450};
    const auto tiled = [&](const char* name) {
        Scene scene;
        return draw(scene.tiles(folder / name, over(kSheet), {850, 640}), kSheet);
    };
    EXPECT_TRUE(areClose({tiled("tile.png")}, {tiled("tile.jpg")}, {.psnr = 50}));
}

// One page and one layer serve all cases: the layer is placed anew and the padding changed before
// each drawing, so this also needs earlier results to be given up.
TEST(TransparentPictures, AreSmoothAndHaveNoFringe) {
    Scene scene;
    IPage* const page = scene.page(1400, 1400);
    IFileLayer* const layer = scene.photo(fixturePath("rings.png"), {});
    scene.frame(page, layer);
    for (const ShownRings& shown : kShownRings) {
        SCOPED_TRACE(ringsReference(shown));
        const __tag_rect canvas = {0, 0, shown.canvas, shown.canvas};
        Scene::placed(layer, onCanvas(shown.canvas, shown.canvas, shown.width, shown.width, shown.degrees));
        // The factor repeats one byte in all three channels, as 0x40 would become 0x404040, so the
        // padding is grey and its first channel says it all.
        page->SetPadding(true, kBehindRings * 0x010101);
        EXPECT_TRUE(areClose(readFixturePictures(ringsReference(shown)), {firstChannel(draw(page, canvas))},
                             {.psnr = shown.leastPsnr}));
        page->SetPadding(true, 0xFFFFFF);
        // On white, the rings must vanish. A darker sample would be colour that leaked out of
        // transparent pixels.
        EXPECT_GE(std::ranges::min(draw(page, canvas).samples), 253);
    }
}

TEST(TransparentPictures, TurnedOnesLeaveTheCornersOfTheirBox) {
    const TestFolder folder;
    Picture rim(60, 60, 4);
    // Opaque only further than 20 from the middle, that is in columns and rows 0 to 9 and 51 to
    // 59. The inside is clear.
    for (int y = 0; y < 60; ++y)
        for (int x = 0; x < 60; ++x) rim.at(x, y)[3] = std::max(std::abs(x - 30), std::abs(y - 30)) > 20 ? 255 : 0;
    writePhoto(folder / "rim.png", rim);
    writePhoto(folder / "white.png", plainPicture(8, 8, kWhite));
    writePhoto(folder / "black.png", plainPicture(8, 8, {}));

    // Turned by 30 degrees, a square of 60 needs an upright box of about 82, from 9 to 91. Its
    // corners belong to the box but not to the square.
    const Place turned = {50, 50, 60, 60, 30}, all = {50, 50, 100, 100};
    Scene scene;
    const std::pair<ILayer*, IMask*> cases[] = {
        {scene.photo(folder / "rim.png", turned), nullptr},
        {scene.tiles(folder / "rim.png", turned, {120, 120}), nullptr},
        {scene.photo(folder / "black.png", all), scene.tiledMask(folder / "white.png", turned, {60, 60})},
        {scene.photo(folder / "black.png", all), scene.fileMask(folder / "white.png", turned)},
    };
    for (const auto& [layer, mask] : cases) {
        IPage* const page = scene.page(100, 100);
        scene.frame(page, layer, mask);
        const Picture drawn = draw(page, {0, 0, 100, 100});
        // Pixels 12 and 87 are inside the box and outside the turned square, so the page must show
        // through untouched, with a tolerance of 0.
        for (const int x : {12, 87})
            for (const int y : {12, 87}) EXPECT_TRUE(hasColor(drawn, x, y, kWhite, 0)) << page->GetPageIndex();
        // Turned back, this pixel lies about 27.6 right of the centre and 0.8 below it: in the
        // opaque rim, which runs from 20 to 30, and under the white masks too.
        EXPECT_TRUE(hasColor(drawn, 73, 64, {}, 0)) << page->GetPageIndex();
    }
}

// A white disc. Each pixel is the mean of n x n places within it.
Picture discPicture(int width, int height, int channels, int n) {
    // The disc is measured in fractions of each side, so unequal sides give an oval. All channels
    // get the same value, which makes the outside transparent when there are four. With n = 1 a
    // pixel is 0 or 255; with n = 8, half of the 64 places inside give 127.
    Picture picture(width, height, channels);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            int inside = 0;
            for (int i = 0; i < n * n; ++i) {
                const double right = x + (i % n + 0.5) / n, below = y + (i / n + 0.5) / n;
                inside += std::hypot(right / width - 0.5, below / height - 0.5) < 0.48;
            }
            std::fill_n(picture.at(x, y), channels, uint8_t(inside * 255 / (n * n)));
        }
    return picture;
}

// The sources have hard edges, so every grey in the result comes from shrinking them. At 340 x 57
// they shrink about 3 times across and 17 times down, and one factor for both directions would
// leave steps or blur.
TEST(Pictures, HaveSmoothEdgesAlsoWhenTheyAreSqueezed) {
    const TestFolder folder;
    writePhoto(folder / "disc.png", discPicture(1000, 1000, 3, 1));
    writePhoto(folder / "disc.jpg", discPicture(1000, 1000, 3, 1));
    writePhoto(folder / "sticker.png", discPicture(1000, 1000, 4, 1));
    writePhoto(folder / "white.png", plainPicture(8, 8, kWhite));
    for (const __tag_size size : {__tag_size{340, 170}, {113, 340}, {340, 57}}) {
        const Picture expected = discPicture(size.cx, size.cy, 3, 8);
        const Place place = over({0, 0, size.cx, size.cy});
        Scene scene;
        const struct {
            const char* why;
            ILayer* layer;
            IMask* mask;
        } cases[] = {
            {"a photo", scene.photo(folder / "disc.jpg", place), nullptr},
            {"a sticker", scene.photo(folder / "sticker.png", place), nullptr},
            {"a tile", scene.tiles(folder / "sticker.png", place, {1000, 1000}), nullptr},
            {"a mask", scene.photo(folder / "white.png", place), scene.fileMask(folder / "disc.png", place)},
        };
        for (const auto& [why, layer, mask] : cases) {
            IPage* const page = scene.page(size.cx, size.cy, 0);
            scene.frame(page, layer, mask);
            EXPECT_TRUE(areClose({expected}, {draw(page, {0, 0, size.cx, size.cy})}, {.psnr = 36}))
                << why << " at " << size.cx << " x " << size.cy;
        }
    }
}

// Area and centre of gravity, weighted by coverage. A full pixel adds 255 to the area, and the
// centre counts in pixel indices. Without any coverage the centre is 0 / 0, which no EXPECT_NEAR
// accepts.
struct Spot {
    double area = 0, x = 0, y = 0;
    explicit Spot(const Picture& coverage) {
        for (int row = 0; row < coverage.height; ++row)
            for (int column = 0; column < coverage.width; ++column) {
                const int value = *coverage.at(column, row);
                area += value, x += value * column, y += value * row;
            }
        x /= area, y /= area;
    }
};

TEST(Frames, HaveTheAreaAndTheCentreThatCairoGives) {
    const __tag_rect canvas = {0, 0, kFrameCanvas, kFrameCanvas};
    for (const FrameShape shape : kFrameShapes)
        for (const int degrees : kFrameDegrees) {
            SCOPED_TRACE(frameReference(shape, degrees));
            const Picture expected = readFixturePictures(frameReference(shape, degrees))[0];
            const Place place = onCanvas(kFrameCanvas, kFrameCanvas, kFrameWidth, kFrameHeight, degrees);
            Scene scene;
            IRectangleMask* const rectangle = scene.rectangle(place);
            if (shape == FrameShape::kRounded) rectangle->SetCornerRadius(kFrameRadius, kFrameRadius);
            IMask* const mask = shape == FrameShape::kOval ? static_cast<IMask*>(scene.oval(place)) : rectangle;
            // Both areas are sums of bytes, so the 255 drops out of their ratio.
            const Spot ours(draw(mask, canvas, 1)), theirs(expected);
            EXPECT_NEAR(ours.area / theirs.area, 1, 0.005);
            EXPECT_NEAR(ours.x, theirs.x, 0.35);
            EXPECT_NEAR(ours.y, theirs.y, 0.35);
            // A photo without a mask has a rectangular outline, so only this shape's reference can
            // serve for its edges as well.
            if (shape != FrameShape::kRectangle) continue;

            IFileLayer* const photo = scene.photo(fixturePath("420.jpg"), place);
            // The request only starts the work, so it has to be stepped to its end before the
            // pixels are read.
            ASSERT_EQ(photo->Request(&canvas, DRM_HQ_ONLY, kColorRgb24, kMaskColor), kOk);
            stepToEnd(photo);
            EXPECT_TRUE(areClose({expected}, {read(photo, canvas, 1, DQ_HIGH, 99)}, {.largest = 20}));
        }
}

// While a page is edited, its photos are drawn by themselves and cut by their masks afterwards.
TEST(Frames, APhotoHasItsOwnOutlineButNoSecondEdgeAlongItsMask) {
    // The areas tell which outline applies. A turned photo that fills its mask grows by 1.25 on
    // each side, from 80 x 50 to 82.5 x 52.5. An upright one grows to whole pixels: 10.05 to 90.55
    // becomes 10 to 91, which is 81.
    const __tag_rect canvas = {0, 0, 100, 100};
    constexpr struct {
        const char* why;
        Place photo, mask;
        double area;
    } kCases[] = {
        {"turned, in a mask that is a little smaller", {50, 50, 80, 50, 30}, {50, 50, 78, 48, 30}, 80 * 50},
        {"turned, in one that it fills", {50, 50, 80, 50, 30}, {50, 50, 80, 50, 30}, 82.5 * 52.5},
        {"under an upright mask", {50, 50, 80, 50, 30}, {50, 50, 40, 30}, 40 * 30},
        {"filling its mask, on broken pixels", {50.3, 50.4, 80.5, 50.5}, {50.3, 50.4, 80.5, 50.5}, 81 * 51},
        {"filling it in one direction", {50.3, 50.4, 60.5, 50.5}, {50.3, 50.4, 80.5, 50.5}, 60.5 * 51},
    };
    for (const auto& [why, photo, mask, area] : kCases) {
        SCOPED_TRACE(why);
        Scene scene;
        ILayer* const layer = scene.photo(fixturePath("420.jpg"), photo);
        IMask* const frame = scene.rectangle(mask);
        // The layer is drawn without its frame below, but has to be in it first, as its outline
        // depends on the mask it is shown through.
        scene.frame(scene.page(100, 100), layer, frame);
        const Picture drawn = draw(layer, canvas, 4), cut = draw(frame, canvas, 1);
        double covered = 0;
        int lost = 0;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x) {
                const int alpha = drawn.at(x, y)[3], inside = *cut.at(x, y);
                covered += alpha / 255.0;
                // What the mask lets through but the photo does not cover. Under a full mask pixel
                // an alpha of 251 loses 4, the most that is allowed.
                lost = std::max(lost, inside * (255 - alpha) / 255);
            }
        EXPECT_NEAR(covered / area, 1, 0.02);
        // In the last case the photo is narrower than its mask and leaves parts of it bare, so
        // there the loss says nothing.
        EXPECT_LE(photo.width < mask.width ? 0 : lost, 4);
    }
}

TEST(Frames, ABorderIsARingInsideTheEdgeInTheParentsUnits) {
    Scene scene;
    IOvalMask* const oval = scene.oval({20, 20, 40, 40});
    oval->SetBorder(2);
    // The frame enlarges its contents 3 times: the oval gets its centre at (60, 60) and a radius
    // of 60, and the border of 2 becomes 6, which leaves a hole of radius 54.
    IContainer* const frame = Scene::placed(scene.make(PA_ContainerCreate, PA_ContainerDestroy), {0, 0, 3, 3});
    frame->SetMask(oval);
    const Picture ring = draw(oval, {0, 0, 120, 120}, 1);
    EXPECT_NEAR(Spot(ring).area / 255, std::numbers::pi * (60 * 60 - 54 * 54), 40);
    // On the middle row the ring covers pixels 0 to 5, so 3 is full and 8 lies in the hole.
    EXPECT_EQ(*ring.at(3, 60), 255);
    EXPECT_EQ(*ring.at(8, 60), 0);
}

}  // namespace
}  // namespace DozezUveraEngine
