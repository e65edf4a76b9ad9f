// What lies over what, with how much of it: against the plain arithmetic.

#include "render/test_scene.h"
#include "testing/fixture.h"
#include "testing/photo_file.h"
#include "textengine/textengine.h"

namespace DozezUveraEngine {
namespace {

constexpr __tag_rect kPage = {0, 0, 100, 100};
// Centre, then size: kLeft covers columns 10 to 49 and rows 30 to 69, kMiddle 30 to 69 both ways,
// kAll the whole page.
constexpr Place kLeft = {30, 50, 40, 40}, kMiddle = {50, 50, 40, 40}, kAll = {50, 50, 100, 100};

// Rounds to the nearest: 200 and 100 give 20127 / 255 = 78. Half of 255 is no whole number, so
// there are no ties.
int times(int a, int b) { return (a * b + 127) / 255; }

// Both products are rounded on their own. Weight 0 leaves what is below and 255 gives what is
// above; 240 over 255 with weight 200 is 255 - 200 + 188 = 243.
Rgb mixed(Rgb below, Rgb above, int weight) {
    for (int c = 0; c < 3; ++c) below[c] = uint8_t(below[c] - times(weight, below[c]) + times(weight, above[c]));
    return below;
}

class Composition : public testing::Test, public Scene {
protected:
    // One colour throughout, so enlarging the 4 by 4 picture to its place brings in no other
    // colour.
    IFileLayer* flat(Rgb color, const Place& place) { return photo(file(plainPicture(4, 4, color)), place); }
    // The number of entries names the next file, which is a new name only while nothing is removed
    // from the folder.
    std::string file(const Picture& picture) {
        const std::string path = m_folder / (std::to_string(m_folder.entries()) + ".png");
        writePhoto(path, picture);
        return path;
    }
    // Returns the object with its own type, so that the call can stand inside frame().
    template <class Object>
    static Object* faint(Object* object, int opacity) {
        object->SetOpacity(opacity);
        return object;
    }
    // A tile of 30 pixels in a frame of 100: both ways, the fourth tile is cut after 10 pixels; a
    // single row or column is centred at (100 - 30) / 2 = 35 and ends at 64.
    ITileImageLayer* tiled(TileStyle style) {
        ITileImageLayer* const layer = tiles(file(quartersPicture(30, 30)), kAll, {100, 100});
        EXPECT_EQ(layer->SetTileStyle(style), kOk);
        return layer;
    }

    TestFolder m_folder;
};

// Each case builds on a sheet of its own, which is drawn once afterwards and compared without
// tolerance. Builders that draw in between do so to have pixels ready before the change under
// test.
TEST_F(Composition, FlatColours) {
    struct Pixel {
        int x, y;
        Rgb color;
    };
    struct Case {
        const char* why;
        std::function<void(IPage*)> build;
        std::vector<Pixel> expected;
    };
    // The same colour as the padding 0x1080F0, whose lowest byte is red.
    const Rgb orange = {0xF0, 0x80, 0x10};
    // In the first two cases the opacities 200 and 100 are joined in different ways, by a cut
    // division and by a rounded one; both come to 78.
    const Case cases[] = {
        {"both opacities; without a mask there is no padding",
         [&](IPage* page) { faint(frame(page, faint(flat(kRed, kLeft), 100)), 200)->SetPadding(true, 0); },
         {{10, 30, mixed(kWhite, kRed, 200 * 100 / 255)}, {9, 30, kWhite}, {50, 30, kWhite}}},
        {"both opacities, under a mask",
         [&](IPage* page) { faint(frame(page, faint(flat(kRed, kLeft), 100), rectangle(kMiddle)), 200); },
         {{40, 50, mixed(kWhite, kRed, times(200, 100))}, {20, 50, kWhite}, {60, 50, kWhite}}},
        {"padding fills the mask behind the layer, red in the low byte",
         [&](IPage* page) {
             // Column 40 has the layer over the padding. Column 60 is beyond the layer, which ends
             // at 50, but still under the mask, so the padding shows alone. Column 75 is outside
             // the mask.
             faint(frame(page, faint(flat(kBlue, kLeft), 100), rectangle(kMiddle)), 200)->SetPadding(true, 0x1080F0);
         },
         {{40, 50, mixed(kWhite, mixed(orange, kBlue, 100), 200)},
          {60, 50, mixed(kWhite, orange, 200)},
          {75, 50, kWhite}}},
        {"a new padding colour shows",
         [&](IPage* page) {
             // Without a layer only the padding can give the colour. The draw in between makes
             // sure that the first colour has been shown before it is replaced.
             IContainer* const padded = frame(page, nullptr, rectangle(kMiddle));
             padded->SetPadding(true, 0);
             draw(page, kPage);
             padded->SetPadding(true, 0x1080F0);
         },
         {{50, 50, orange}}},
        {"the last is on top",
         [&](IPage* page) {
             frame(page, flat(kRed, kLeft));
             frame(page, flat(kBlue, kMiddle));
         },
         {{40, 50, kBlue}, {20, 50, kRed}}},
        {"photos that touch show a quarter of the page where each covers half a pixel",
         [&](IPage* page) {
             // The first photo ends at 30.25 + 20.25 = 50.5 and the second begins there, so column
             // 50 is half covered by each. Two black halves over white leave 255 / 4, about 64.
             for (const Place& place : {Place{30.25, 50, 40.5, 40}, Place{70.25, 50, 39.5, 40}})
                 frame(page, flat({}, place), rectangle(place));
         },
         {{50, 50, {64, 64, 64}}, {49, 50, {}}, {51, 50, {}}}},
        {"until it is sent back",
         [&](IPage* page) {
             // Sending the blue one back puts it below the red: column 40, where both lie, turns
             // red, and column 60 has blue alone.
             frame(page, flat(kRed, kLeft));
             page->ChangeChildZOrder(frame(page, flat(kBlue, kMiddle)), -1);
         },
         {{40, 50, kRed}, {60, 50, kBlue}}},
        {"an added child sticks out of its parent",
         [&](IPage* page) { frame(frame(page, flat(kRed, kLeft)), flat(kBlue, kMiddle)); },
         {{20, 50, kRed}, {40, 50, kBlue}, {60, 50, kBlue}}},
        {"an inserted child does not",
         [&](IPage* page) {
             // Made apart rather than through frame(), as it must enter by InsertContainer. The
             // parent's layer ends at column 50 and cuts the child there, so column 60 stays
             // white.
             IContainer* const child = placed(make(PA_ContainerCreate, PA_ContainerDestroy), {0, 0, 1, 1});
             child->SetLayer(flat(kBlue, kMiddle));
             frame(page, flat(kRed, kLeft))->InsertContainer(child, 0);
         },
         {{40, 50, kBlue}, {60, 50, kWhite}}},
        {"a hidden group hides its children",
         [&](IPage* page) {
             // Drawn while still visible, so that hiding must also take away what has been shown
             // already.
             IContainer* const group = frame(page);
             frame(group, flat(kRed, kLeft));
             draw(page, kPage);
             group->SetVisible(false);
         },
         {{30, 50, kWhite}}},
        {"a mask that grows shows more of the layer",
         [&](IPage* page) {
             // The pixel at 90, 90 is outside the old mask. Page and layer are both drawn before
             // it grows, so pixels made for the smaller area must not be taken for the whole.
             IMask* const mask = rectangle(kLeft);
             ILayer* const layer = flat(kRed, kAll);
             frame(page, layer, mask);
             draw(page, kPage);
             draw(layer, kPage, 4);
             placed(mask, kAll);
         },
         {{90, 90, kRed}}},
        {"a sub-page",
         [&](IPage* page) {
             // The inner page covers 30 to 69 and pads only that. Its child reaches from 10 to 49,
             // so red is expected at column 20 too, outside the inner page.
             IPage* const inner = placed(make(PA_PageCreate, PA_PageDestroy), {50, 50, 1, 1});
             inner->SetSize(40, 40);
             inner->SetPadding(true, 0x1080F0);
             frame(page)->SetPage(inner);
             frame(inner, flat(kRed, kLeft));
         },
         {{60, 50, orange}, {40, 50, kRed}, {20, 50, kRed}, {80, 50, kWhite}}},
        {"a turned page pads only itself",
         [&](IPage* page) {
             // A square of 60 turned by 45 degrees has corners 42.4 from its centre. The pixel 38
             // above the centre is inside; those 35 away in both directions are outside and keep
             // the black of the empty picture.
             placed(page, {50, 50, 0.6, 0.6, 45});
         },
         {{50, 12, kWhite}, {15, 15, {}}, {85, 85, {}}}},
        {"a grey picture as mask",
         [&](IPage* page) {
             // The mask's quarters meet at 50, 50: black hides the layer, white shows it whole,
             // grey lets it through with weight 128. Column 80 is beyond the mask.
             const Picture greys = quartersPicture(40, 40, {Rgb{}, kWhite, kGrey, kGrey});
             frame(page, flat(kRed, kAll), fileMask(file(greys), kMiddle));
         },
         {{40, 40, kWhite}, {60, 40, kRed}, {40, 60, mixed(kWhite, kRed, 128)}, {80, 60, kWhite}}},
        {"of a mask file only the grey counts",
         [&](IPage* page) {
             Picture clearWhite(16, 16, 4);
             // Three samples of white and a fourth of 0 for each pixel: were the fourth counted,
             // nothing of the red would show.
             for (size_t i = 0; i < clearWhite.samples.size(); ++i) clearWhite.samples[i] = i % 4 < 3 ? 255 : 0;
             frame(page, flat(kRed, kAll), fileMask(file(clearWhite), {50, 50, 6, 6}));
         },
         {{50, 50, kRed}}},
        {"a file mask without a file is a rectangle",
         [&](IPage* page) { frame(page, flat(kRed, kAll), fileMask("no such file", kMiddle)); },
         {{31, 31, kRed}, {29, 31, kWhite}}},
        {"tiles begin at the frame's corner",
         [&](IPage* page) { frame(page, tiled(kTileBothWays)); },
         {{0, 0, kRed}, {29, 0, kGreen}, {30, 59, kBlue}, {89, 89, kYellow}, {99, 99, kRed}}},
        {"one row is centred",
         [&](IPage* page) { frame(page, tiled(kTileOneRow)); },
         {{0, 34, kWhite}, {0, 35, kRed}, {89, 64, kYellow}, {89, 65, kWhite}}},
        {"one column too",
         [&](IPage* page) { frame(page, tiled(kTileOneColumn)); },
         {{34, 0, kWhite}, {35, 0, kRed}, {64, 89, kYellow}, {65, 89, kWhite}}},
        {"tiles shrink with their frame",
         [&](IPage* page) {
             // Laid out for 200 and shown at 100, the tile of 40 becomes 20, and its quarters
             // change colour every 10 pixels.
             frame(page, tiles(file(quartersPicture(40, 40)), kAll, {200, 200}));
         },
         {{9, 9, kRed}, {10, 9, kGreen}, {20, 19, kBlue}}},
        {"and their number stays",
         [&](IPage* page) {
             // 320 / 40 gives 8 tiles of 12.5 pixels. Column 90 is 0.2 into the last one, hence
             // red; tiles rounded to 12 or 13 pixels would show green there.
             frame(page, tiles(file(quartersPicture(40, 40)), kAll, {320, 320}));
         },
         {{90, 3, kRed}, {96, 3, kGreen}, {90, 97, kBlue}}},
    };
    for (const Case& c : cases) {
        IPage* const sheet = page(100, 100);
        c.build(sheet);
        const Picture drawn = draw(sheet, kPage);
        for (const Pixel& pixel : c.expected) EXPECT_TRUE(hasColor(drawn, pixel.x, pixel.y, pixel.color, 0)) << c.why;
    }
}

TEST_F(Composition, TheOtherOrderOfBytesIsTheSamePageAlsoFromTheSamePixels) {
    IPage* const sheet = page(100, 100, 0x1080F0);
    IContainer* const padded = frame(sheet, photo(fixturePath("420.jpg"), {40, 50, 50, 40, 7}), oval(kMiddle));
    padded->SetPadding(true, 0x30C060);
    castShadow(padded, kDropShadow, {5, 0x0000FF, 3, 3, 200});
    frame(sheet, photo(fixturePath("png_rgba8.png"), {80, 80, 30, 30}));
    const auto drawReversed = [&] {
        Picture reversed(100, 100);
        MBITMAP bitmap = viewOf(reversed);
        bitmap.colorId = kColorBgr24;
        // Only high quality is asked for, so stepping to the end leaves pixels that Get can hand
        // out as DQ_HIGH.
        sheet->Request(&kPage, DRM_HQ_ONLY, kColorBgr24);
        stepToEnd(sheet);
        EXPECT_EQ(sheet->Get(&kPage, &bitmap, DQ_HIGH), kOk);
        // The bitmap, not the Picture beneath it, knows the reversed order, so the samples are
        // taken through it.
        return samplesOf(bitmap);
    };
    // The reversed drawing must come first: the plain one after it then finds the page as that
    // request left it.
    const std::vector<Picture> decodedReversed = drawReversed();
    EXPECT_TRUE(areEqual(decodedReversed, {draw(sheet, kPage)}));
    // Moves the sheet away and back, so the second comparison is of a page that has changed in
    // between and yet must look the same.
    placed(placed(sheet, {}), {50, 50, 1, 1});
    EXPECT_TRUE(areEqual(decodedReversed, {draw(sheet, kPage)}));
}

// Beyond the picture there is no coverage.
int blurredAt(const Picture& coverage, int x, int y, int size, bool inverted) {
    const auto at = [&](int column, int row) {
        return column >= 0 && row >= 0 && column < coverage.width && row < coverage.height ? *coverage.at(column, row)
                                                                                           : 0;
    };
    // A window of 0 or 1 pixels does not blur, so the table below is never made for size 0.
    if (size < 2) return inverted ? 255 - at(x, y) : at(x, y);
    static std::vector<int> means;
    // The table is kept between calls, and its length tells which size it was made for.
    if (means.size() != 256u * size) {
        means.clear();
        // Turns a sum of size samples into their mean, cut to a whole number. For size 9 the steps
        // are 255 / 2304 from a start of 4 / 9: a full row sums to 2295 and gives 254.
        for (double mean = double(size / 2) / size; means.size() < 256u * size; mean += 255.0 / (256.0 * size))
            means.push_back(int(mean));
    }
    int down = 0;
    for (int row = 0; row < size; ++row) {
        int across = 0;
        // An even window reaches one pixel further to the left and up: for size 6 it runs from -3
        // to +2.
        for (int column = 0; column < size; ++column) across += at(x - size / 2 + column, y - size / 2 + row);
        // Inverting reads the table from its far end, in this pass only; the pass down reads it
        // straight. Since every row's mean is cut before the rows are summed, the order of the
        // passes matters.
        down += means[inverted ? 256 * size - 1 - across : across];
    }
    return means[down];
}

TEST_F(Composition, ShadowsAreABoxBlurOfTheMask) {
    struct Case {
        ShadowType type;
        _tagSHADOW_PARAM shadow;
    };
    // Both types come with an even or odd window and with offsets of either sign or 0; sizes 0 and
    // 1 test the way without blur.
    constexpr Case kCases[] = {
        {kDropShadow, {9, 0x102030, 4, 6, 255}},  {kDropShadow, {6, 0, -9, 0, 128}},  {kDropShadow, {0, 0, 4, 0, 255}},
        {kInnerShadow, {9, 0x102030, 4, 6, 255}}, {kInnerShadow, {2, 0, 12, -5, 90}}, {kInnerShadow, {1, 0, 3, 3, 255}},
    };
    const Place place = {50.3, 50.6, 50, 40, 7};
    const Picture coverage = draw(rectangle(place), kPage, 1);
    for (const auto& [type, shadow] : kCases) {
        SCOPED_TRACE(testing::Message() << type << ", blur " << shadow.feather);
        IPage* const sheet = page(100, 100);
        // With neither layer nor padding, the shadow is all that this container puts on the page.
        IContainer* const caster = frame(sheet, nullptr, rectangle(place));
        castShadow(caster, type, shadow);
        // Half a pixel is added, and the sum is cut towards 0.
        const int dx = int(shadow.x + 0.5), dy = int(shadow.y + 0.5);
        const Rgb color = {uint8_t(shadow.color), uint8_t(shadow.color >> 8), uint8_t(shadow.color >> 16)};
        Picture expected(100, 100), expectedMask(100, 100, 1);
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x) {
                // Looking back by the offset moves the shadow forward by it.
                const int blurred = blurredAt(coverage, x - dx, y - dy, shadow.feather, type == kInnerShadow);
                // An inner shadow is the blurred outside, so it is cut by the mask itself.
                const int covered = type == kInnerShadow ? times(blurred, *coverage.at(x, y)) : blurred;
                *expectedMask.at(x, y) = uint8_t(covered);
                // The shadow's opacity and the container's 200 are joined first and cut: 128 * 200
                // / 255 is 100.
                std::ranges::copy(mixed(kWhite, color, times(shadow.opacity * 200 / 255, covered)), expected.at(x, y));
            }

        __tag_rect box;
        ASSERT_EQ(caster->GetShadowBoundingBox(type, &box), kOk);
        Picture mask(100, 100, 1);
        // Points into the large picture at the box's corner, with its row length of 100. Whatever
        // lies outside the box stays 0, so the comparison also shows whether the box is too small.
        MBITMAP bitmap = {kMaskColor, box.right - box.left, box.bottom - box.top, {100}, {mask.at(box.left, box.top)}};
        ASSERT_EQ(caster->GetShadowMask(type, &bitmap), kOk);
        EXPECT_TRUE(areEqual({expectedMask}, {mask}));
        // Set only after the mask was fetched; the page drawn next is the one that needs the 200.
        caster->SetOpacity(200);
        EXPECT_TRUE(areEqual({expected}, {draw(sheet, kPage)}));
    }
}

TEST_F(Composition, ShadowsDoNotKnowWhereThePageEnds) {
    const Place place = {90, 50, 70, 50, 7};
    Picture drawn[2];
    for (const int i : {0, 1}) {
        // The first sheet ends at column 100 and cuts the photos, the second has 100 columns more.
        // Only the part they share is drawn and compared.
        IPage* const sheet = page(100 + 100 * i, 100);
        IContainer* const photo = frame(sheet, flat(kYellow, place), rectangle(place));
        for (const ShadowType type : {kDropShadow, kInnerShadow}) castShadow(photo, type, {25, 0, -5, 5, 255});
        castShadow(frame(sheet, flat(kBlue, {90, 90, 50, 40})), kDropShadow, {25, 0, 3, 3, 255});
        drawn[i] = draw(sheet, kPage);
    }
    EXPECT_TRUE(areEqual({drawn[1]}, {drawn[0]}));
}

TEST_F(Composition, ShadowsGrowWithTheSmallerScale) {
    IContainer* const caster = placed(make(PA_ContainerCreate, PA_ContainerDestroy), {0, 0, 2, 0.5});
    caster->SetMask(rectangle({50, 200, 50, 120}));
    castShadow(caster, kDropShadow, {5, 0, 10, -10, 255});
    __tag_rect box;
    caster->GetShadowBoundingBox(kDropShadow, &box);
    // The mask scales to 50..150 by 70..130. With the smaller scale, 0.5, the offsets become 5 and
    // -5, the latter cut to -4 after half a pixel is added, and the blur of 2.5 widens the box by
    // 3.
    EXPECT_EQ(box, (__tag_rect{50 + 5 - 3, 70 - 4 - 3, 150 + 5 + 3, 130 - 4 + 3}));
    caster->GetShadowBoundingBox(kInnerShadow, &box);
    // No inner shadow was cast, so its box is empty.
    EXPECT_EQ(box, __tag_rect{});
}

TEST_F(Composition, BoxesAreCutByTheMaskAndGrowWithTheShadow) {
    ILayer* const layer = flat(kRed, kAll);
    IContainer* const group = frame(page(100, 100), layer, rectangle(kMiddle));
    castShadow(group, kDropShadow, {4, 0, 10, 0, 255});
    const auto boxOf = [](IRenderObj* object, Result (IRenderObj::*get)(__tag_rect*)) {
        __tag_rect box;
        EXPECT_EQ((object->*get)(&box), kOk);
        return box;
    };
    // The shadow of the mask, moved by 10 and widened by 4, covers 36..84 by 26..74; joined with
    // the mask's 30..70, this gives the box. The exact box leaves the shadow out.
    EXPECT_EQ(boxOf(group, &IRenderObj::GetBoundingBox), (__tag_rect{30, 26, 84, 74}));
    EXPECT_EQ(boxOf(group, &IRenderObj::GetExactBoundingBox), (__tag_rect{30, 30, 70, 70}));
    EXPECT_EQ(boxOf(layer, &IRenderObj::GetBoundingBox), (__tag_rect{30, 30, 70, 70}));
    // Without limitation the mask does not cut the layer's box.
    EXPECT_EQ(boxOf(layer, &IRenderObj::GetBoundingBoxNoLimitation), kPage);
    group->SetMask(nullptr);
    EXPECT_EQ(boxOf(layer, &IRenderObj::GetBoundingBox), kPage);
    ITextLayer* const title = text("May", kMiddle);
    EXPECT_EQ(boxOf(title, &IRenderObj::GetBoundingBox), (__tag_rect{30, 30, 70, 70}));
    // The title is in no container that could cut it, and this box may reach beyond its place,
    // here by 5 to the right and 2 below.
    EXPECT_EQ(boxOf(title, &IRenderObj::GetExactBoundingBoxNoLimitation), (__tag_rect{30, 30, 75, 72}));
}

TEST(Titles, AreWhatTheTextEngineDrawsUnderTheSameMatrix) {
    constexpr const char* kTitle = "Our Wedding\nin May";
    constexpr __tag_rect kSheet = {0, 0, 400, 240};
    // Declared before the scene, so it is destroyed after it: the scene's context is given a
    // pointer to it.
    TextEngine::TextRendererFactory factory(nullptr);
    Scene scene;
    ITextLayer* const layer = scene.text(kTitle, {});
    double width, height;
    EXPECT_EQ(layer->GetTextExtent(&width, &height), kNotReady);
    scene.context->SetITextRendererFactory(&factory);
    layer->SetFontColor(0xC02010);
    layer->SetFontStyle(ITextLayer::kBold);
    layer->SetAlignment(ITextLayer::kAlignRight);
    ASSERT_EQ(layer->GetTextExtent(&width, &height), kOk);
    // 1.25 times its own extent, off the pixel grid and turned, so that scale, shift and angle all
    // have to agree.
    const Place place = {200.3, 120.6, 1.25 * width, 1.25 * height, 7};
    IPage* const page = scene.page(kSheet.right, kSheet.bottom);
    scene.frame(page, Scene::placed(layer, place));

    TextEngine::ITextRenderer* renderer;
    factory.CreateRenderer(&renderer);
    renderer->SetText(kTitle);
    renderer->SetFontColor(0xC02010);
    renderer->SetBold(1);
    const _tagMATRIX m = place.matrix();
    // The place's matrix maps a unit square around its centre. Dividing by the extent lets it take
    // the text's own units, and taking off half of both axes moves the origin to the text's
    // corner. Without the turn, the scale would be 1.25.
    const TextEngine::Transform transform = {m.m00 / width,
                                             m.m10 / width,
                                             m.m01 / height,
                                             m.m11 / height,
                                             m.tx - (m.m00 + m.m01) / 2,
                                             m.ty - (m.m10 + m.m11) / 2};
    renderer->SetTransform(&transform);
    Picture expected = plainPicture(kSheet.right, kSheet.bottom, kWhite);
    MBITMAP bitmap = viewOf(expected);
    // Rounded up, so that a last column or row that is only partly used still counts.
    const __tag_rect textRect = {0, 0, int(std::ceil(width)), int(std::ceil(height))};
    EXPECT_EQ(renderer->Render(&bitmap, &kSheet, &textRect, TextEngine::kAlignRight), kOk);
    factory.DestroyRenderer(renderer);
    EXPECT_TRUE(areClose({expected}, {draw(page, kSheet)}, {.largest = 1}));
    layer->SetText("\r\n");
    EXPECT_EQ(draw(layer, kSheet, 4), Picture(kSheet.right, kSheet.bottom, 4)) << "ready at once, with nothing";
}

// The rectangle must lie inside the whole picture, which needs as many samples per pixel as the
// part, since whole rows are copied.
Picture cut(const Picture& whole, const __tag_rect& rect) {
    Picture part(rect.right - rect.left, rect.bottom - rect.top);
    for (int y = 0; y < part.height; ++y) std::copy_n(whole.at(rect.left, rect.top + y), part.pitch(), part.row(y));
    return part;
}

// Can be called again with the same scene and then gives a new page of equal content. Most centres
// end in .3 and .6, so that edges fall between pixels.
IPage* pageWithEverything(Scene& scene) {
    IPage* const page = scene.page(900, 600, 0xE8F0F4);
    scene.frame(page, scene.tiles(fixturePath("png_rgba8.png"), {450, 560, 880, 60, -1}, {1100, 75}));
    IContainer* const enlarged =
        scene.frame(page, scene.photo(fixturePath("420_100x100.jpg"), {230.3, 200.6, 400, 330}),
                    scene.oval({230.3, 200.6, 360, 300}));
    Scene::castShadow(enlarged, kInnerShadow, {15, 0, 8, 8, 200});
    IRectangleMask* const rounded = scene.rectangle({600.3, 300.6, 380, 280, 7});
    rounded->SetCornerRadius(24, 24);
    IContainer* const turned =
        scene.frame(page, scene.photo(fixturePath("420_640x481.jpg"), {600.3, 300.6, 400, 300, 7}), rounded);
    Scene::castShadow(turned, kDropShadow, {25, 0x201000, 12, 14, 180});
    ITextLayer* const title = scene.text("Our Wedding", {300.3, 420.6, 420, 80, -7});
    title->SetFontColor(0xA02040);
    Scene::castShadow(scene.frame(page, title), kDropShadow, {5, 0, 3, 3, 140});
    scene.frame(page, scene.photo(fixturePath("420_640x481.jpg"), {300.3, 410.6, 210, 15, 80}));
    // The group's mask covers only 10..30, where its padding shows; its children lie far outside
    // it and must still be drawn.
    IContainer* const group = scene.frame(page, nullptr, scene.rectangle({20, 20, 20, 20}));
    group->SetPadding(true, 0x2060C0);
    scene.frame(group, scene.photo(fixturePath("orientation_1.jpg"), {820.3, 70.6, 110, 80, 90}));
    scene.frame(group, scene.photo(fixturePath("png_palette8_transparent.png"), {600.3, 60.6, 130, 90, 30}));
    IPage* const inner = Scene::placed(scene.make(PA_PageCreate, PA_PageDestroy), {850, 450, 1, 1, 20});
    inner->SetSize(60, 40);
    inner->SetPadding(true, 0x40A0E0);
    scene.frame(page)->SetPage(inner);
    scene.frame(inner, scene.photo(fixturePath("gray.jpg"), {860.3, 300.6, 60, 50}));
    return page;
}

TEST(Parts, EqualTheWholePage) {
    TextEngine::TextRendererFactory factory(nullptr);
    Scene scene;
    scene.context->SetITextRendererFactory(&factory);
    IPage* const page = pageWithEverything(scene);
    const Picture whole = draw(page, {0, 0, 900, 600});
    // Stops here if drawing failed, as cut() would otherwise copy from outside the picture.
    ASSERT_EQ(whole.width, 900);
    // With the variable set, the page is also written to that path, to be looked at.
    if (const char* path = std::getenv("ZEL_PAGE_PNG")) writePhoto(path, whole);
    for (int i = 0; i < 9; ++i) {
        // Columns come from i % 3 and rows from i / 3: 5 gives {600, 200, 900, 400}.
        const __tag_rect ninth = {i % 3 * 300, i / 3 * 200, i % 3 * 300 + 300, i / 3 * 200 + 200};
        // Read from the page drawn above, so it must be equal to the last bit.
        EXPECT_TRUE(areEqual({cut(whole, ninth)}, {read(page, ninth)})) << i;
        // A new page that is asked for this ninth alone may differ by up to 2.
        EXPECT_TRUE(areClose({cut(whole, ninth)}, {draw(pageWithEverything(scene), ninth)}, {.largest = 2})) << i;
        // Set at the end of the round, so the first ninth is compared under the number the scene
        // began with.
        scene.context->SetPageCacheNum(1);
    }
}

}  // namespace
}  // namespace DozezUveraEngine
