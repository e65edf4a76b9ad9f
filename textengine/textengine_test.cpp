/*
 * Checks the renderer through its interface: extents against letters and lines counted by hand,
 * pictures against Pango's or against others drawn by the engine itself. A test makes a Text,
 * which wraps one renderer, sets it up, measures if a box matters, and takes the coverage as a
 * grey picture. Tests share one factory and the installed fonts, except where OtherFonts puts a
 * folder in their place; there a new factory has to be made after it.
 */
#include "textengine/textengine.h"

#include <gtest/gtest.h>

#include <cstring>
#include <numeric>
#include <thread>

#include "imagelib/text/test_font.h"
#include "platform/log.h"
#include "testing/compare.h"
#include "testing/fixture.h"
#include "testing/folder.h"
#include "testing/guard.h"
#include "testing/titles.h"

using namespace TextEngine;

namespace {

constexpr uint32_t kRgb = 0x16001777, kBgr = 0x16000777, kRgba = 0x37001777, kMask = 0x64001000;
constexpr double kLine = 41.906;  // of DejaVu Sans at 36
constexpr __tag_rect kCorner = {0, 0, 1, 1};

// Built on first use, even if two threads ask at once, and kept to the end of the process. Its
// fonts are loaded at the first measure, so a test must not use it under OtherFonts.
TextRendererFactory& sharedFactory() {
    static TextRendererFactory factory(nullptr);
    return factory;
}

struct Extent {
    double width = -1, height = -1;
};

MBITMAP viewOf(Picture& picture, uint32_t colorId) {
    return {colorId, picture.width, picture.height, {int32_t(picture.pitch())}, {picture.samples.data()}};
}

double sumOf(const Picture& picture) {
    return std::accumulate(picture.samples.begin(), picture.samples.end(), int64_t{0});
}

// The pixels that are not 0.
__tag_rect inkOf(const Picture& mask, int top = 0, int bottom = INT32_MAX) {
    // Right and bottom are one past the last inked pixel. Without ink, left stays at INT32_MAX and
    // right at 0.
    __tag_rect ink = {INT32_MAX, INT32_MAX, 0, 0};
    for (int y = top; y < std::min(bottom, mask.height); ++y)
        for (int x = 0; x < mask.width; ++x)
            if (*mask.at(x, y))
                ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1),
                       std::max(ink.bottom, y + 1)};
    return ink;
}

class Text {
public:
    // The factory is kept by reference and takes the renderer back in the destructor, so it has to
    // live longer than the Text.
    explicit Text(const std::string& text, const char* face = kTitleFace,
                  ITextRendererFactory& factory = sharedFactory())
        : m_factory(factory) {
        EXPECT_EQ(factory.CreateRenderer(&m_renderer), kOk);
        m_renderer->SetText(text.c_str());
        m_renderer->SetFontFace(face);
    }
    ~Text() { m_factory.DestroyRenderer(m_renderer); }
    ITextRenderer* operator->() const { return m_renderer; }

    Extent measure(int32_t boxWidth = 0, int32_t boxHeight = 10000) const {
        Extent extent;
        EXPECT_EQ(boxWidth ? m_renderer->MeasureInBox(boxWidth, boxHeight, &extent.width, &extent.height)
                           : m_renderer->Measure(&extent.width, &extent.height),
                  kOk);
        return extent;
    }

    // Draws whatever layout the renderer holds: the wrapped one after measure() with a box, or the
    // unwrapped text if nothing was measured since the last change. The matrix stays set
    // afterwards. The coloured picture is dropped, since the mask alone shows the shape.
    Picture coverage(__tag_rect region, Transform transform = {}, int32_t alignment = kAlignLeft) const {
        Picture mask(region.right - region.left, region.bottom - region.top, 1), image(mask.width, mask.height);
        MBITMAP imageView = viewOf(image, kRgb), maskView = viewOf(mask, kMask);
        m_renderer->SetTransform(&transform);
        EXPECT_EQ(m_renderer->RenderWithMask(&imageView, &maskView, &region, &kCorner, alignment), kOk);
        return mask;
    }

private:
    ITextRendererFactory& m_factory;
    ITextRenderer* m_renderer = nullptr;
};

// As long as it lives, a new factory sees the fonts in its folder and no others.
struct OtherFonts : TestFolder {
    // The usual value is a member, so it is read before this body replaces the variable.
    // FONTCONFIG_FILE has to be set by then, for a string cannot be made from a null pointer. The
    // destructor puts it back before the base class is destroyed.
    OtherFonts() {
        writeFile(*this / "fonts.conf",
                  "<fontconfig><dir>" + path() + "</dir><cachedir>" + *this / "cache" + "</cachedir></fontconfig>");
        setenv("FONTCONFIG_FILE", (*this / "fonts.conf").c_str(), 1);
    }
    ~OtherFonts() { setenv("FONTCONFIG_FILE", usual.c_str(), 1); }

    const std::string usual = getenv("FONTCONFIG_FILE");
};

TEST(TextEngine, SetsRealTitlesAsPangoDoes) {
    for (size_t i = 0; i < std::size(kTitles); ++i) {
        const Title& title = kTitles[i];
        SCOPED_TRACE(title.shows);
        const std::string name = "title_" + std::to_string(i);
        int width = 0, height = 0;
        ASSERT_EQ(std::sscanf(readFile(fixturePath(name + ".extent")).c_str(), "%d %d", &width, &height), 2);
        const Text text(title.text);
        text->SetBold(title.bold);
        const Extent extent = text.measure(title.boxWidth);
        EXPECT_NEAR(extent.height, height / 1000.0, 0.1);
        if (!title.boxWidth) {
            EXPECT_NEAR(extent.width, width / 1000.0, 0.1);
        }
        const std::vector<Picture> pango = readFixturePictures(name + ".pgm");
        const Picture ours = text.coverage({0, 0, kTitleCanvasWidth, kTitleCanvasHeight}, titleTransform<Transform>());
        // The allowed mean difference is 2 % of the average ink in Pango's picture: where that
        // average is 10 of 255, ours may be 0.2 off.
        EXPECT_TRUE(areClose(pango, {ours}, {.mean = 0.02 * sumOf(pango[0]) / double(ours.samples.size())}));
    }
}

TEST(TextEngine, BreaksLinesAtLineEndsAndAtTheBox) {
    const double letter = Text("n").measure().width;
    // The letters are those of the widest line that is kept, and the lines are counted likewise.
    // In a box 100 high, "n n nnn" has room for two lines of 41.906 but not for three, so its wide
    // last word does not count. A box width of 0 means no box, and the height is then ignored.
    const struct {
        const char *why, *text;
        int boxWidth, boxHeight, letters, lines;
    } kCases[] = {
        {"LF, CR and CR LF", "n\nnn\rn\r\nn", 0, 0, 2, 4},
        {"the separators of Unicode", "n\u2028nn\u2029n", 0, 0, 2, 3},
        {"controls that end a line", "n\vnn\fn\u0085n", 0, 0, 2, 4},
        {"an end at the very end adds none", "n\n\nn\n", 0, 0, 1, 3},
        {"the document's empty text", "\r\n", 0, 0, 0, 1},
        {"no text", "", 100, 100, 0, 1},
        {"spaces at a wrapped end do not count", "nnn   nn", 80, 1000, 3, 2},
        {"nor behind the last word", "nnn \nnn   ", 0, 0, 3, 2},
        {"a word wider than the box", "nnnnnnn", 80, 1000, 3, 3},
        {"soft hyphens, which are never drawn", "nn nn\u00ADnn", 110, 1000, 4, 2},
        {"what is pasted along with words", "n\x07n\x1B\x7Fn\u009D\uFFFC", 0, 0, 3, 1},
        {"a box narrower than a letter", "nn", 1, 1000, 1, 2},
        {"a box lower than the text", "n n nnn", 30, 100, 1, 2},
        {"a box lower than one line", "nn\nnnn", 200, 1, 2, 1},
    };
    for (const auto& c : kCases) {
        const Extent extent = Text(c.text).measure(c.boxWidth, c.boxHeight);
        EXPECT_NEAR(extent.width, c.letters * letter, 0.01) << c.why;
        EXPECT_NEAR(extent.height, c.lines * kLine, 0.01) << c.why;
    }
    EXPECT_EQ(sumOf(Text("\r\n").coverage({-50, -50, 50, 50})), 0);
    EXPECT_LT(Text("officeoffice").measure(36).width, 38) << "not even where a ligature is broken";
    EXPECT_EQ(Text("京n").measure().height, Text("n京").measure().height) << "as high as its highest font";
}

TEST(TextEngine, KeepsUnderlinedBlanksBehindTheLastWord) {
    const Text toWriteOn("Name      ");
    const double word = toWriteOn.measure().width;
    toWriteOn->SetUnderline(1);
    EXPECT_GT(toWriteOn.measure().width, 1.5 * word);
}

TEST(TextEngine, ShrinksWhatWouldLoseOrCutWords) {
    const double letter = Text("n").measure().width;
    // The box is 100 wide. Two lines at 36 take 83.8 of a height of 84, and so do three at 24,
    // since 3 * 41.906 * 24 / 36 is the same; at 25 they would need 87.3. The last resort is for
    // lost words, not for cut ones: nine letters in a height of 126 stay at 36, cut into 4, 4 and
    // 1.
    const struct {
        const char *why, *text;
        int boxHeight, smallest, lines, letters, size, lastResort = 0;
    } kCases[] = {
        {"it fits", "nnn\nnnn", 84, 12, 2, 3, 36},
        {"a line too many", "nnn\nnnn\nnnn", 84, 12, 3, 3, 24},
        {"only line ends are left", "nnn\nnnn\n\n\n", 84, 12, 2, 3, 36},
        {"not even so", "nnn\nnnn\nnnn", 84, 30, 2, 3, 30},
        {"but as a last resort", "nnn\nnnn\nnnn", 84, 30, 3, 3, 24, 12},
        {"it may not", "nnn\nnnn\nnnn", 84, 0, 2, 3, 36},
        {"its least size is no less", "nnn\nnnn\nnnn", 84, 40, 2, 3, 36},
        {"a word is wider than the box", "nnnnnn", 84, 12, 1, 6, 26},
        {"and stays so", "nnnnnnnnn", 126, 30, 3, 4, 36, 12},
        {"and would not fit cut either", "nnnnnnnnn", 84, 24, 2, 5, 31},
    };
    // Capturing starts before the log is switched on and ends after it is switched off. The switch
    // is global, so left on it would make later tests log as well.
    testing::internal::CaptureStderr();
    ZelLog::on = true;
    for (const auto& c : kCases) {
        const Text text(c.text);
        text->SetSmallestFontSize(c.smallest, c.lastResort);
        const Extent extent = text.measure(100, c.boxHeight);
        EXPECT_NEAR(extent.width, c.letters * letter * c.size / 36, 0.01) << c.why;
        EXPECT_NEAR(extent.height, c.lines * kLine * c.size / 36, 0.01) << c.why;
    }
    ZelLog::on = false;
    const std::string log = testing::internal::GetCapturedStderr();
    EXPECT_EQ(std::ranges::count(log, '\n'), 2) << log;
    EXPECT_NE(log.find("no room in their box): nnn\n"), log.npos);
}

TEST(TextEngine, AlignsLinesWithinTheWidestAndDrawsTheLastMeasure) {
    const Text text("HHHHH H");
    const double letter = Text("H").measure().width;
    // Five letters stand above one, so the second line starts 0, 2 or 4 letters further in.
    // Setting the same text again must not drop this layout. Row 42 parts the two lines, which are
    // 41.9 high.
    text.measure(140);
    text->SetText("HHHHH H");
    for (const auto& [alignment, letters] : {std::pair{kAlignLeft, 0}, {kAlignCenter, 2}, {kAlignRight, 4}, {7, 2}}) {
        const Picture mask = text.coverage({0, 0, 200, 100}, {}, alignment);
        EXPECT_NEAR(inkOf(mask, 42).left - inkOf(mask, 0, 42).left, letters * letter, 1) << alignment;
    }
    text->SetFontSize(35);
    EXPECT_LT(inkOf(text.coverage({0, 0, 200, 100})).bottom, 42) << "a change forgets the box";
}

TEST(TextEngine, DrawsNothingOutsideTheExtent) {
    const struct {
        const char* text;
        bool bold, italic, underline;
        uint32_t shadow;
    } kCases[] = {
        {"fjord WolW\nf", false, true, false, 0},     {"Ẫ\u0302\u0303", false, false, false, 0},
        {"我们的婚礼", true, false, false, 0},        {"gap", false, false, true, 0},
        {"Shade\nf", false, true, false, 0xC0000000},
    };
    for (const auto& c : kCases)
        for (const int32_t alignment : {kAlignLeft, kAlignRight}) {
            const Text text(c.text);
            text->SetBold(c.bold), text->SetItalic(c.italic), text->SetUnderline(c.underline);
            text->SetShadow(4, -9, 12, c.shadow);
            const Extent extent = text.measure();
            // The matrix doubles everything and puts the extent's corner at 100, 100. With one
            // pixel to spare on each side, ink may lie from 99 to 101 plus twice the extent.
            const Picture mask = text.coverage({0, 0, 600, 400}, {2, 0, 0, 2, 100, 100}, alignment);
            const __tag_rect ink = inkOf(mask);
            EXPECT_TRUE(ink.left >= 99 && ink.top >= 99) << c.text;
            EXPECT_TRUE(ink.right <= 101 + 2 * extent.width && ink.bottom <= 101 + 2 * extent.height) << c.text;
            if (c.shadow) continue;
            // A shadow too faint to show only widens the extent: no more ink may come to light.
            text->SetShadow(30, 0, 0, 0x01000000);
            // The corner of the wider extent stays at 100, 100, which moves the text right and
            // down; hence the larger region. Comparing sums does not depend on where the ink lies.
            EXPECT_NEAR(sumOf(text.coverage({0, 0, 700, 500}, {2, 0, 0, 2, 100, 100}, alignment)) / sumOf(mask), 1,
                        0.002)
                << c.text;
        }
}

// Two strokes that meet within a pixel fill it.
TEST(TextEngine, JoinsStrokesWithoutASeamAlsoFarAway) {
    const Text text("████████");
    const Picture mask = text.coverage({0, 0, 100, 60}, {0.37, 0, 0, 0.37, 3.3, 0});
    const __tag_rect ink = inkOf(mask);
    const int middle = (ink.top + ink.bottom) / 2;
    ASSERT_GT(ink.right - ink.left, 50);
    for (int x = ink.left + 2; x < ink.right - 2; ++x) EXPECT_GE(*mask.at(x, middle), 250) << x;
    // Moved by a whole number of pixels, the picture has to be the same in every sample. A float
    // near 100000 has steps of 1/128, so positions kept in one would shift.
    EXPECT_EQ(text.coverage({100000, 0, 100100, 60}, {0.37, 0, 0, 0.37, 100003.3, 0}), mask);
}

TEST(TextEngine, CastsItsShadowAsideAndUnderItself) {
    const Text text("l");
    // Found before the shadow is set, yet still right afterwards: a shadow without blur that falls
    // to the right and down does not move the extent's corner.
    const __tag_rect alone = inkOf(text.coverage({0, 0, 60, 80}));
    text->SetFontColor(0xFF0000);
    text->SetShadow(0, 10, 5, 0xFF00FF00);
    Picture picture(60, 80, 4);
    MBITMAP image = viewOf(picture, kRgba);
    const __tag_rect region = {0, 0, 60, 80};
    ASSERT_EQ(text->Render(&image, &region, &kCorner, kAlignLeft), kOk);
    const auto pixelIn = [&](int dx, int dy) {
        const uint8_t* pixel = picture.at((alone.left + alone.right) / 2 + dx, (alone.top + alone.bottom) / 2 + dy);
        return std::vector(pixel, pixel + 4);
    };
    EXPECT_EQ(pixelIn(0, 0), (std::vector<uint8_t>{255, 0, 0, 255}));
    EXPECT_EQ(pixelIn(10, 5), (std::vector<uint8_t>{0, 255, 0, 255}));
}

TEST(TextEngine, MakesUpStylesAndFallsBackOnOtherFonts) {
    constexpr __tag_rect kRegion = {0, 0, 300, 60};
    const Text chinese("我们的婚礼"), stem("l");
    const double regular = sumOf(chinese.coverage(kRegion));
    chinese->SetBold(1);
    EXPECT_GT(sumOf(chinese.coverage(kRegion)), 1.25 * regular);
    stem->SetItalic(1);
    const Picture leaning = stem.coverage(kRegion);
    // Upright, both parts of the stem would start at the same column. Leaning, the top twelve rows
    // start more than 2 pixels further right than those from 28 down.
    EXPECT_GT(inkOf(leaning, 0, 12).left, inkOf(leaning, 28).left + 2);

    // The serif face has to borrow these letters. The next check shows that the two faces do
    // differ, without which this one would prove nothing.
    EXPECT_EQ(Text("رحلتنا", "DejaVu Serif").coverage(kRegion), Text("رحلتنا").coverage(kRegion));
    EXPECT_NE(Text("Serif", "DejaVu Serif").coverage(kRegion), Text("Serif").coverage(kRegion));
    EXPECT_EQ(Text("Zu\u0308rich o\u031B\u0309").coverage(kRegion), Text("Zürich \u1EDF").coverage(kRegion));
    // A blank between Chinese letters comes from their font.
    const double inside = Text("京 京").measure().width - Text("京京").measure().width;
    EXPECT_GT(std::abs(inside - (Text("n n").measure().width - Text("nn").measure().width)), 0.1);
    for (const char* face : {"", "No Such Face", "DejaVu Serif-20:bold"})
        EXPECT_EQ(Text("Serif", face).coverage(kRegion), Text("Serif").coverage(kRegion)) << face;
}

TEST(TextEngine, KeepsTheOldLettersOfNames) {
    constexpr __tag_rect kRegion = {0, 0, 150, 60};
    const auto drawn = [](const char* name) { return Text(name).coverage(kRegion); };
    // U+FA10 and U+FA19 decompose canonically to the common forms beside them, so normalising the
    // whole text would make these pairs equal.
    EXPECT_NE(drawn("大\uFA10"), drawn("大塚"));
    EXPECT_NE(drawn("\uFA19谷"), drawn("神谷"));
    EXPECT_EQ(drawn("\U0002F804 Zu\u0308rich"), drawn("你 Zürich")) << "no font has this one";

    const OtherFonts fonts;
    // The first round has only a font with the common letter, which must stand in; the second adds
    // one with the old form, which must win. Both files are then in the folder, and each round
    // needs a new factory to see them. The 999 of glyph 0 would show in the width if the box for a
    // missing letter were drawn.
    for (const auto& [letter, width] : {std::pair{U'塚', 500}, {U'\uFA10', 700}}) {
        TestFont font;
        font.metrics = {{999, 0}, {width, 0}};
        font.characters = {{letter, letter, 1}};
        writeFile(fonts / std::to_string(width), font.bytes());
        TextRendererFactory factory(nullptr);
        EXPECT_NEAR(Text("\uFA10", "", factory).measure().width, 0.036 * width, 0.01) << "the usual one at least";
    }
}

TEST(TextEngine, PaintsEachColourId) {
    constexpr __tag_rect kRegion = {-3, 2, 60, 40};
    const Text text("HH");
    text->SetFontColor(0x55FF0000);
    const Picture mask = text.coverage(kRegion);
    for (const uint32_t id : {kRgb, kBgr, kRgba}) {
        const int bytes = id == kRgba ? 4 : 3, red = id == kBgr ? 2 : 0;
        GuardedBlock block(mask.samples.size() * bytes);
        std::memset(block.data(), 100, block.size());
        MBITMAP image = {id, mask.width, mask.height, {mask.width * bytes}, {block.data()}};
        ASSERT_EQ(text->Render(&image, &kRegion, &kCorner, kAlignLeft), kOk);
        for (size_t i = 0; i < mask.samples.size(); ++i) {
            const uint8_t* pixel = block.data() + i * bytes;
            // With 24 bits the colour is mixed over the 100 set above: a coverage of 51 gives red
            // 100 + 31 and blue 100 - 20. With 32 bits the colour is whole everywhere, and the
            // coverage goes to the fourth byte.
            const int share = id == kRgba ? 255 : mask.samples[i];
            ASSERT_NEAR(pixel[red], 100 + 155 * share / 255.0, 0.5) << id;
            ASSERT_NEAR(pixel[2 - red], 100 - 100 * share / 255.0, 0.5) << id;
            ASSERT_TRUE(id != kRgba || pixel[3] == mask.samples[i]);
        }
    }
}

TEST(TextEngine, GivesThePartsOfOnePictureAndItsMirrorImage) {
    const Text text("Our Wedding\n東京");
    text->SetShadow(3, 4, 4, 0x80000000);
    const Transform turned = {1.3, 0.4, -0.4, 1.3, -20.3, -30.6};
    const Picture whole = text.coverage({-100, -40, 300, 200}, turned);
    // Adding 100 and 40 brings the corner of the whole to 0, 0. The shadow blurs across the cuts
    // at 71 and 33, so the pieces agree only if each takes in ink from beyond its own edges.
    Picture joined(400, 240, 1);
    for (const __tag_rect& part :
         {__tag_rect{-100, -40, 71, 33}, {71, -40, 300, 33}, {-100, 33, 71, 200}, {71, 33, 300, 200}}) {
        const Picture piece = text.coverage(part, turned);
        for (int y = 0; y < piece.height; ++y)
            std::memcpy(joined.at(part.left + 100, part.top + 40 + y), piece.row(y), piece.pitch());
    }
    EXPECT_TRUE(areClose({whole}, {joined}, {.largest = 2}));

    // Mirroring negates a, c and tx, and the columns from -100 to 300 become those from -300 to
    // 100. The determinant turns from 1.85 to -1.85, while the blur radius has to stay the same.
    Picture mirrored = text.coverage({-300, -40, 100, 200}, {-1.3, 0.4, 0.4, 1.3, 20.3, -30.6});
    for (int y = 0; y < mirrored.height; ++y) std::reverse(mirrored.row(y), mirrored.row(y) + mirrored.width);
    EXPECT_TRUE(areClose({whole}, {mirrored}, {.mean = 0.1}));
}

TEST(TextEngine, BearsBadInput) {
    std::string words, marks = "a";
    for (int i = 0; i < 20000; ++i) words += "word ";
    for (int i = 0; i < 1000; ++i) marks += "\u0301";
    // Cut-off and impossible UTF-8, surrogates encoded on their own, very many words, one endless
    // word, and a thousand marks on one letter. Each has to give some width and some ink.
    for (const std::string& bad : {std::string("\xC3(\xFF\xF0\x9F"), std::string("a\xED\xA0\x80z\xED\xB0\x80"), words,
                                   std::string(100000, 'x'), marks}) {
        const Text text(bad);
        EXPECT_GT(text.measure(300, INT32_MAX).width, 0);
        EXPECT_GT(sumOf(text.coverage({0, 0, 100, 100})), 0);
    }

    const Text text("Big");
    Picture picture(50, 50);
    MBITMAP image = viewOf(picture, kRgb), grey = viewOf(picture, kMask);
    // One column more than the picture has, a width that overflows 32 bits, and no pixels at all.
    const __tag_rect region = {0, 0, 50, 50}, larger = {0, 0, 51, 50}, endless = {INT32_MIN, 0, INT32_MAX, 1},
                     none = {};
    for (const __tag_rect& bad : {larger, endless, none})
        EXPECT_EQ(text->Render(&image, &bad, &kCorner, 0), kBadArgument);
    EXPECT_EQ(text->Render(&grey, &region, &kCorner, 0), kUnsupported);
    EXPECT_EQ(text->SetFontSize(0), kBadArgument);
    const Transform notANumber = {.a = NAN};
    EXPECT_EQ(text->SetTransform(&notANumber), kBadArgument);
    // Letters with lines longer than 32-bit arithmetic reaches.
    const Text tall("May");
    const Extent extent = tall.measure();
    for (const double height : {7e3, 7e4, 7e5}) {
        // The text's width runs 43 right and 25 down, while its height runs far to the left. Half
        // of that height in tx brings the middle of the text back over the picture: its centre
        // lands at 47.5, 36. Only the smallest height has to succeed.
        const Transform stretched = {43 / extent.width,  25 / extent.width, -height / extent.height,
                                     35 / extent.height, 26 + height / 2,   6};
        tall->SetTransform(&stretched);
        const Result result = tall->Render(&image, &region, &kCorner, 0);
        EXPECT_TRUE(result == kOk || (result == kBadArgument && height > 7e3)) << height;
    }
    text->SetShadow(1e9, 1e300, 0, 0xFF000000);
    // What is drawn is left open here, and either answer will do, for sizes and matrices near the
    // ends of their ranges and for one matrix that flattens everything to a point.
    for (const int32_t size : {36, INT32_MAX})
        for (const Transform& transform : {Transform{},
                                           {1500, 0, 0, 1500, -3e4, -2e4},
                                           {1e30, 0, 0, 1e30, -1e31, -2e31},
                                           {1e308, 1e308},
                                           {0, 0, 0, 0}}) {
            text->SetFontSize(size);
            text->SetTransform(&transform);
            const Result result = text->Render(&image, &region, &kCorner, 0);
            EXPECT_TRUE(result == kOk || result == kBadArgument);
        }
}

TEST(TextEngine, AnswersOneWithoutAUsableFont) {
    const std::string font = readFile(typeface("DejaVuSans"));
    // Nothing, 300 bytes and half of the file: the first two have to fail, while half a font may
    // still open and give a width.
    for (const size_t kept : {size_t{0}, size_t{300}, font.size() / 2}) {
        const OtherFonts fonts;
        writeFile(fonts / "cut.ttf", font.substr(0, kept));
        TextRendererFactory factory(nullptr);
        Extent extent;
        const Result result = Text("Ab", "", factory)->Measure(&extent.width, &extent.height);
        EXPECT_TRUE(result == kFailed || (result == kOk && kept > 300)) << kept;
    }
}

TEST(TextEngine, KnowsAPhoneWithoutAConfiguration) {
    const OtherFonts fonts;
    for (const char* font : {"DejaVuSans", "DejaVuSansMono"}) writeFile(fonts / font, readFile(typeface(font)));
    TextRendererFactory factory(nullptr);
    // The configuration names folders but no default family. DejaVu Sans has to be chosen all the
    // same, and not the monospaced font beside it.
    for (const char* face : {"", "No Such Face"})
        EXPECT_EQ(Text("iiMM", face, factory).measure().width, Text("iiMM", "DejaVu Sans", factory).measure().width);
    // Neither has a melting face or a keycap.
    EXPECT_EQ(Text("a\U0001FAE01\uFE0F\u20E3", "DejaVu Sans", factory).measure().width,
              Text("a1", "DejaVu Sans", factory).measure().width);
}

TEST(TextEngine, DrawsNoSkinToneByItself) {
    // A hand, two tones, and the hand in the first of them.
    TestFont font;
    font.glyphs.assign(5, "");
    font.metrics = {{999, 0}, {500, 0}, {300, 0}, {300, 0}, {700, 0}};
    font.encoding = 10;
    font.characters = {{0x1F3FB, 0x1F3FC, 2}, {0x1F44D, 0x1F44D, 1}};
    const std::string joinsFirst = words({4, 0, 1, 8, 1, 8, 1, 14, 1, 1, 1, 1, 4, 4, 2, 2});
    font.others["GSUB"] = words({1, 0, 10, 30, 44, 1}) + "DFLT" + words({8, 4, 0, 0, -1, 1, 0, 1}) + "liga" +
                          words({8, 0, 1, 0, 1, 4}) + joinsFirst;
    const OtherFonts fonts;
    writeFile(fonts / "hands.ttf", font.bytes());
    TextRendererFactory factory(nullptr);
    // The joined glyph is 700 wide. With the second tone nothing joins, and the tone's own 300
    // must vanish instead of bringing the width to 0.8 em.
    EXPECT_NEAR(Text("\U0001F44D\U0001F3FB", "", factory).measure().width, 0.7 * 36, 0.01);
    EXPECT_NEAR(Text("\U0001F44D\U0001F3FC", "", factory).measure().width, 0.5 * 36, 0.01);
}

TEST(TextEngine, ServesTwoThreads) {
    const auto draw = [](const Title& title) { return Text(title.text).coverage({0, 0, 400, 50}); };
    std::vector<Picture> alone;
    for (const Title& title : kTitles) alone.push_back(draw(title));
    const auto work = [&] {
        for (size_t i = 0; i < 5 * alone.size(); ++i)
            EXPECT_EQ(draw(kTitles[i % alone.size()]), alone[i % alone.size()]);
    };
    // Declared after the pictures and the function it uses, so it is joined before they are
    // destroyed. Each drawing has its own renderer; what the two threads share is the factory.
    const std::jthread other(work);
    work();
}

}  // namespace
