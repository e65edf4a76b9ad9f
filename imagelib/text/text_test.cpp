/*
 * Checks documents, bubbles, wrapping and the containers through the exported calls, with a few
 * looks at the font list and the shaping beneath them. A TestText carries the parameters, and its
 * document() gives back either the finished SVG or "failure " with the number of the result.
 * found() then picks the interesting parts out of that string, so a table of cases needs only a
 * pattern and the expected matches. Wrapping goes through wrapped(), which offers no more room
 * than the header asks for. Random texts come from fixed seeds, so a failure comes back on the
 * next run.
 */
#include "imagelib/text/text.h"

#include <gtest/gtest.h>

#include <random>
#include <regex>

#include "imagelib/text/arabic.h"
#include "imagelib/text/font_list.h"
#include "imagelib/text/test_document.h"
#include "imagelib/text/visual_order.h"
#include "platform/text.h"
#include "testing/folder.h"
#include "testing/full_disk.h"
#include "testing/guard.h"
#include "testing/mutate.h"

namespace {

// Compared byte for byte, so the indents, the line of blanks and the missing line break at the end
// all count. The width follows from the advances: (1540 + 569) * 40 / 2048 is 41.2, rounded up to
// 42. The bubble tests use it too, as the document that has no bubble.
constexpr const char* kHi = R"svg(<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1 Tiny//EN"
"http://www.w3.org/Graphics/SVG/1.1/DTD/svg11-tiny.dtd">

<svg width="42" height="67" viewBox="0 0 42 67" >
)svg"
                            "                                                 "
                            R"svg(
<font>
    <font-face font-family="fontname_0" units-per-em="2048" panose-1="2 11 6 3 3 8 4 2 2 4" ascent="1901" descent="-483" alphabetic="0" />
    <glyph unicode="&#72;" glyph-name="&#72;" horiz-adv-x="1540" d="M201 1493H403V881H1137V1493H1339V0H1137V711H403V0H201V1493Z" />
    <glyph unicode="&#105;" glyph-name="&#105;" horiz-adv-x="569" d="M193 1120H377V0H193V1120ZM193 1556H377V1323H193V1556Z" />
</font>

<g id="textgroup" visibility="visible" fill="rgb(0,0,0)" fill-opacity="1.000000" stroke="none" font-family="fontname_0" font-size="40" font-style="normal">
    <text x="0" y="48" text-decoration="none">&#72;&#105;</text>
</g>

</svg>)svg";

// Does nothing unless ZEL_ORACLES is defined, which is why the parameter may be unused. With it,
// xmllint must be on the path, or the exit code isn't 0 and the test fails.
void expectWellFormed([[maybe_unused]] const std::string& document) {
#ifdef ZEL_ORACLES
    const TestFolder folder;
    writeFile(folder / "text.svg", document);
    // The slash binds tighter than the plus, so the path is put together before it is appended to
    // the command. The option --nonet keeps xmllint from fetching the DTD that the document names.
    EXPECT_EQ(std::system(("xmllint --noout --nonet " + folder / "text.svg").c_str()), 0) << document;
#endif
}

// What stands in the document for each match, joined by blanks.
std::string found(const std::string& document, const char* pattern) {
    // The pattern needs a group of its own, since only group 1 is collected. No match at all gives
    // an empty string, which is how the tests show that something is absent.
    std::string all;
    // Has to be a named object: the iterators keep a pointer to the expression while the loop
    // runs.
    const std::regex expression(pattern);
    for (std::sregex_iterator at(document.begin(), document.end(), expression), end; at != end; ++at)
        all += (all.empty() ? "" : " ") + (*at)[1].str();
    return all;
}

// A failed call is reported here and leaves the size at 0 by 0, so the caller's comparison fails
// as well.
__tag_size sizeOf(const std::string& document) {
    __tag_size size{};
    EXPECT_EQ(MDVTextImgGetSize(TestStream(document).handle, &size), kOk);
    return size;
}

// Wraps a text in a buffer that ends where the promised room ends.
std::pair<Result, std::u16string> wrapped(const std::u16string& text, int32_t width, uint32_t flags = 0,
                                          const std::string& font = typeface("DejaVuSans")) {
    // Three times the text and one unit for the terminator: "Hi" gets 7 units, or 14 bytes.
    GuardedBlock room((3 * text.size() + 1) * sizeof(char16_t));
    auto* const units = reinterpret_cast<char16_t*>(room.data());
    // One unit more than the size, to take the terminating zero along.
    std::copy_n(text.c_str(), text.size() + 1, units);
    // The text given here is only a filler. The pointer is turned to the guarded units below,
    // because the call works in place.
    TestText parameters(u"", font);
    parameters.text = units;
    parameters.flags = flags;
    const Result result = MDVTextAutoMultiLine(&parameters, width);
    // The string is copied up to the first zero before the block goes away. It is handed back
    // after a failure too, so that a test can see what became of the text.
    return {result, units};
}

// The finished document is also read back, which ties the functions that measure a document to the
// form in which it is written.
TEST(VectorText, WritesADocumentThatCarriesItsLetters) {
    const std::string document = TestText(u"Hi").document();
    EXPECT_EQ(document, kHi);
    expectWellFormed(document);
    EXPECT_EQ(sizeOf(document), (__tag_size{42, 67}));
    int32_t fontSize = 0;
    EXPECT_EQ(MDVTextFontGetSize(TestStream(document).handle, &fontSize), kOk);
    EXPECT_EQ(fontSize, 40);
}

// Level and upright lines become H and V, and the line back to the first point is written out
// before Z unless a curve already ends there. Between two control points lies an implied point
// halfway: (0,100) and (100,100) give 50 100, and the second curve shrinks to a T, whose control
// point is the mirror image of the last one. Halves lose their fraction here, as 0 and 9 give 4.
TEST(VectorText, WritesOutlinesAsPaths) {
    const struct {
        const char* why;
        std::vector<std::vector<TestPoint>> contours;
        const char* path;
        // The outline is moved until its smallest x lies on this number. In the last case that x
        // is 10 and the bearing 20, so 10 is added to every x of both contours.
        int bearing = 0;
    } cases[] = {
        {"a square", {{{0, 0}, {0, 100}, {100, 100}, {100, 0}}}, "M0 0V100H100V0H0Z"},
        {"one control point", {{{0, 0}, {50, 100, false}, {100, 0}}}, "M0 0Q50 100 100 0H0Z"},
        {"two control points", {{{0, 0}, {0, 100, false}, {100, 100, false}, {100, 0}}}, "M0 0Q0 100 50 100T100 0H0Z"},
        {"three, the last of them at the end",
         {{{0, 0}, {0, 9, false}, {9, 9, false}, {9, -3, false}}},
         "M0 0Q0 9 4 9T9 3T0 0Z"},
        {"a control point at the end", {{{0, 0}, {7, 9}, {9, 0, false}}}, "M0 0L7 9Q9 0 0 0Z"},
        {"lines that go on behind a curve", {{{0, 0}, {1, 2, false}, {3, 4}, {5, 7}}}, "M0 0Q1 2 3 4L5 7L0 0Z"},
        {"two contours, moved to their bearing",
         {{{10, 0}, {10, 5}, {15, 0}}, {{11, 1}, {12, 2}, {11, 3}}},
         "M20 0V5L25 0H20ZM21 1L22 2L21 3V1Z",
         20},
    };
    TestFolder folder;
    for (const auto& c : cases) {
        TestFont font;
        font.glyphs = {simpleGlyph(c.contours)};
        font.metrics = {{600, c.bearing}};
        writeFile(folder / "font.ttf", font.bytes());
        EXPECT_EQ(found(TestText(u"A", folder / "font.ttf").document(), " d=\"([^\"]*)"), c.path) << c.why;
    }
}

// Each case looks at one aspect of the document through its own pattern, while the whole document
// must still be well formed.
TEST(VectorText, StylesAndPlacesLines) {
    const std::string sans = typeface("DejaVuSans"), both = typeface("DejaVuSansMono") + "|" + sans;
    struct Case {
        const char* why;
        // "H\n\r\rH" holds two breaks, LF CR and a single CR, so the second H stands two lines of
        // 67 below the first: 48 + 134 is 182.
        std::u16string text;
        // The weight is bits 8 to 11, so 0x700 gives 700, while 0xA00 would be 10 and writes no
        // attribute. In the colour 0x80030201 the low bytes are red 1, green 2 and blue 3, and the
        // transparency 128 leaves an opacity of 127 / 255, or 0.498039.
        uint32_t flags, color, hasStroke;
        // With two fonts the first supplies H and i and the second the Hebrew letter. The line
        // falls into three text elements, but only two fonts are written.
        std::string fonts;
        const char* pattern;
        const char* expected;
    };
    // The group ends before the closing quote of y, so the expected strings lack that quote too.
    // For the right edge, HHH is 90.2 pixels wide and H 30.1, which puts the single H at 60.
    const char* const place = "<text (x=\"\\d+\" y=\"\\d+)";
    // The glyph elements hold the same codes, but there a quote follows. The lookahead skips those
    // and leaves the codes of the text elements, in the order in which they are drawn.
    const char* const letters = "(&#\\d+;)(?!\")";
    // In the Arabic cases four characters give three codes, because lam and alef melt into 65276.
    // In the case with brackets the codes 40 and 41 have changed places, so that they still
    // enclose the Hebrew letter after the line was turned round.
    const Case cases[] = {
        {"bold", u"H", 0x700, 0, 0, sans, "font-weight=\"(.*?)\"", "700"},
        {"no such weight", u"H", 0xA00, 0, 0, sans, "font-weight=\"(.*?)\"", ""},
        {"italic", u"H", kTextItalic, 0, 0, sans, "font-style=\"(.*?)\"", "italic"},
        {"decoration", u"H", 0x5000, 0, 0, sans, "text-decoration=\"(.*?)\"", "line-through underline"},
        {"colour", u"H", 0, 0x80030201, 0, sans, " fill=\"(.*?\" fill-opacity=.*?) ",
         "rgb(1,2,3)\" fill-opacity=\"0.498039\""},
        {"stroke", u"H", 0, 0, 1, sans, " stroke=\"(.*?\" stroke-width=.*?) ",
         "rgb(255,0,0)\" stroke-width=\"1.000000\""},
        {"left", u"HHH\r\nH", 0, 0, 0, sans, place, "x=\"0\" y=\"48 x=\"0\" y=\"115"},
        {"right", u"HHH\r\nH", kTextAlignRight, 0, 0, sans, place, "x=\"0\" y=\"48 x=\"60\" y=\"115"},
        {"LF CR is one break, and an empty line keeps its height", u"H\n\r\rH", 0, 0, 0, sans, place,
         "x=\"0\" y=\"48 x=\"0\" y=\"182"},
        {"each font has its own baseline", u"H\u05D0i", 0, 0, 0, both, place,
         "x=\"0\" y=\"49 x=\"24\" y=\"48 x=\"50\" y=\"49"},
        {"each font is written once", u"H\u05D0i", 0, 0, 0, both, "font-face font-family=\"(.*?)\"",
         "fontname_0 fontname_1"},
        {"a blank at the end stays off the edge", u"HHH \r\nH\t", kTextAlignRight, 0, 0, sans, place,
         "x=\"0\" y=\"48 x=\"60\" y=\"115"},
        {"a font that isn't needed is not even opened", u"Hi", 0, 0, 0, sans + "|missing.ttf", place, "x=\"0\" y=\"48"},
        {"Hebrew is turned round", u"\u05D0\u05D1 1\nab", 0, 0, 0, sans, letters,
         "&#49; &#32; &#1489; &#1488; &#97; &#98;"},
        {"Arabic is shaped and turned round", u"\u0628\u0627", 0, 0, 0, sans, letters, "&#65166; &#65169;"},
        {"brackets around Hebrew open to the left", u"(\u05D0) a", 0, 0, 0, sans, letters,
         "&#97; &#32; &#40; &#1488; &#41;"},
        {"lam with alef leaves no gap", u"\u0633\u0644\u0627\u0645", 0, 0, 0, sans, letters,
         "&#65249; &#65276; &#65203;"},
        {"nor does it in visual order", u"\u0645\u0627\u0644\u0633", kTextInVisualOrder, 0, 0, sans, letters,
         "&#65249; &#65276; &#65203;"},
        {"unless it was turned round before", u"\u0627\u0628 1", kTextInVisualOrder, 0, 0, sans, letters,
         "&#65166; &#65169; &#32; &#49;"},
    };
    for (const Case& c : cases) {
        TestText text(c.text, c.fonts);
        text.flags = c.flags;
        text.color = c.color;
        text.hasStroke = c.hasStroke;
        // Set for every case, but it shows only where hasStroke is 1. Red is the lowest byte, so
        // this is rgb(255,0,0).
        text.strokeColor = 0xFF;
        const std::string document = text.document();
        EXPECT_EQ(found(document, c.pattern), c.expected) << c.why;
        expectWellFormed(document);
    }
}

// The font knows only the plain characters. The document must still name the shaped forms, such as
// 65247 for a lam at the start, and take their outlines from the plain letters.
TEST(VectorText, ShowsPlainLettersWhereTheFontHasNoForms) {
    TestFolder folder;
    TestFont font;
    // Each square has a size of its own, so the number behind V in the path tells which glyph was
    // drawn: 1 for alef, 2 for lam, 3 for fatha. The fallback, glyph 0, would show as a 5, the
    // first digit of 500.
    font.glyphs = {square(0, 0, 500), square(0, 0, 1), square(0, 0, 2), square(0, 0, 3), square(0, 0, 4)};
    font.metrics = std::vector<TestFont::Metrics>(5, {500, 0});
    // Alef, lam and fatha.
    font.characters = {{0x0627, 0x0627, 1}, {0x0644, 0x0644, 2}, {0x064E, 0x064E, 3}};
    writeFile(folder / "font.ttf", font.bytes());
    const auto drawn = [&](const char16_t* text) {
        return found(TestText(text, folder / "font.ttf").document(), "glyph unicode=\"(.*? d=\"M0 0V\\d)");
    };
    const auto glyph = [](const char* code, const char* size) {
        return std::string("&#") + code + ";\" glyph-name=\"&#" + code + ";\" horiz-adv-x=\"500\" d=\"M0 0V" + size;
    };
    EXPECT_EQ(drawn(u"\u0644\u0644\u064E"),
              glyph("65142", "3") + " " + glyph("65246", "2") + " " + glyph("65247", "2"));
    // Here lam and alef stay two letters. The glyphs come in the order of drawing, from the left:
    // alef, fatha, lam.
    EXPECT_EQ(drawn(u"\u0644\u064E\u0627"),
              glyph("65166", "1") + " " + glyph("65142", "3") + " " + glyph("65247", "2"));
}

// A surrogate pair becomes one code, while lone halves, control characters other than the tab and
// the units FFFE and FFFF vanish. A soft hyphen is drawn as 45 only where a line breaks behind it,
// not inside a line or at the end of the text. The literal with the halves is split because a
// hexadecimal escape would swallow the b that follows.
TEST(VectorText, StaysWellFormedWhateverTheTextHolds) {
    const struct {
        std::u16string text;
        const char* expected;
    } cases[] = {
        {u"a\U0001F600b", "&#97; &#128512; &#98;"},
        {u"a\xD83D"
         u"b\xDE00",
         "&#97; &#98;"},
        {u"\x01\x1F\t\xFFFE\xFFFF!", "&#9; &#33;"},
        {u"<&\">", "&#60; &#38; &#34; &#62;"},
        {u"a\u200C\u200E\u00AD\uFE0Fb\u00AD\nc\u00AD", "&#97; &#98; &#45; &#99;"},
        {u"\x01\n", ""},
    };
    for (const auto& c : cases) {
        const std::string document = TestText(c.text).document();
        EXPECT_EQ(found(document, "(&#\\d+;)(?!\")"), c.expected);
        // A text of which nothing is left to draw is refused, and there is no document to look at.
        if (*c.expected)
            expectWellFormed(document);
        else
            EXPECT_EQ(document, "failure 2");
    }
}

TEST(VectorText, RefusesWhatItCannotDraw) {
    TestFolder folder;
    TestFont flat;
    // Lengths in the font are divided by this number, so a zero has to be refused before anything
    // is scaled.
    flat.unitsPerEm = 0;
    writeFile(folder / "flat.ttf", flat.bytes());
    const struct {
        const char* why;
        // These lambdas capture nothing and so convert to plain function pointers. They may
        // overwrite the two letters of "Hi" in place.
        void (*change)(TestText&);
        Result expected;
    } cases[] = {
        {"no text", [](TestText& text) { text.text = nullptr; }, kBadArgument},
        {"empty", [](TestText& text) { text.words[0] = 0; }, kBadArgument},
        {"only breaks", [](TestText& text) { text.words[0] = text.words[1] = '\n'; }, kBadArgument},
        {"no fonts", [](TestText& text) { text.fontFiles = ""; }, kBadArgument},
        {"null fonts", [](TestText& text) { text.fontFiles = nullptr; }, kBadArgument},
        {"a missing font", [](TestText& text) { text.fontFiles = "missing.ttf"; }, kOpenFailed},
        {"other fonts", [](TestText& text) { text.fontType = 2; }, kUnsupported},
        {"another kind of output", [](TestText& text) { text.outputKind = 256; }, kBadArgument},
        {"no size", [](TestText& text) { text.fontSize = 0; }, kBadArgument},
        {"larger than any picture", [](TestText& text) { text.fontSize = 0x7FFFFFFF; }, kTooLarge},
    };
    for (const auto& c : cases) {
        // Built anew for each case, so that no change carries over to the next.
        TestText text(u"Hi");
        c.change(text);
        const TestStream output;
        EXPECT_EQ(MdVTextLoadAndInitEx(&text, output.handle), c.expected) << c.why;
        // A refused call must not leave the beginning of a document behind.
        EXPECT_EQ(output.content(), "") << c.why;
    }
    EXPECT_EQ(TestText(u"A", folder / "flat.ttf").document(), "failure 2");
    // 500 letters of 1540 units at size 200 make a line of about 75,000 pixels. The font size
    // alone is acceptable here; it is the sum that is too large.
    TestText wide(std::u16string(500, 'H'));
    wide.fontSize = 200;
    EXPECT_EQ(wide.document(), "failure " + std::to_string(kTooLarge));

    const TestText text(u"Hi");
    EXPECT_EQ(MdVTextLoadAndInit(&text, TestStream("something").handle), kBadArgument);
    // Opened before the disk fills up and closed after it is free again, so that the failure falls
    // into the writing. What the file then holds is not checked, since the header promises nothing
    // for a failure of the stream's own.
    const MStreamHandle file = MStreamFileCreateS((folder / "full.svg").c_str());
    {
        const FullDisk disk(500);
        EXPECT_EQ(MdVTextLoadAndInit(&text, file), kWriteFailed);
    }
    MStreamClose(file);
}

// Damage may lead to a document or to an error, but not to half a document.
TEST(VectorText, MakesADocumentOrAnErrorOfDamagedFonts) {
    TestFolder folder;
    TestFont font;
    // Glyph 1 has two control points in a row and glyph 2 no outline at all. The text below needs
    // both, and also glyph 0 for the i that the font lacks.
    font.glyphs = {square(0, 0, 500), simpleGlyph({{{0, 0}, {50, 100, false}, {90, 90, false}, {100, 0}}}), ""};
    font.metrics = {{600, 0}, {500, -10}, {250, 0}};
    font.characters = {{' ', ' ', 2}, {'H', 'H', 1}};
    const std::string bytes = font.bytes(), path = folder / "font.ttf";
    forEachMutation({{bytes.begin(), bytes.end()}}, 1000, [&](std::vector<uint8_t>& damaged) {
        writeFile(path, std::string(damaged.begin(), damaged.end()));
        const std::string document = TestText(u"H i\nH", path).document();
        EXPECT_TRUE(document.starts_with("failure ") || document.ends_with("</svg>"));
        // The result is left aside. The guarded buffer is what matters here, along with advances
        // that may have become absurd.
        wrapped(u"HH iHHH", 50, 0, path);
    });
}

// --- Bubbles

std::string bubbleWith(const std::string& inside) {
    // The first rect covers the whole picture, and only the last one, 200 by 100 at (20,30), is
    // the text area. Whatever is put inside stands between them.
    return "<?xml version=\"1.0\" encoding=\"UTF-16\"?>\n<svg width=\"240\" height=\"160\" viewBox=\"0 0 240 160\">"
           "<rect x=\"0\" y=\"0\" width=\"240\" height=\"160\"/>" +
           inside + "<rect x=\"20\" y=\"30\" width=\"200\" height=\"100\"/></svg>\n";
}

// Gives the bytes as they would lie in a file, with the mark U+FEFF in front on request.
std::string inUtf16(const std::string& text, ByteOrder order, bool hasMark) {
    std::string bytes;
    for (const char16_t unit : (hasMark ? u"\xFEFF" : u"") + toUtf16(text)) {
        char both[2];
        storeNumber(both, uint16_t{unit}, order);
        // The length has to be given, because one byte of each Latin letter is zero.
        bytes.append(both, 2);
    }
    return bytes;
}

TEST(Bubble, IsScaledAroundTheText) {
    TestText text(u"Hi");
    // Another picture inside doesn't end this one.
    const std::string bubble = bubbleWith("<svg><title>\U0001F600</title></svg>");
    std::string first;
    // The order of the bytes has to be recognized with and without a mark. All four forms must
    // lead to the same document.
    for (const ByteOrder order : {ByteOrder::Little, ByteOrder::Big})
        for (const bool hasMark : {true, false}) {
            text.useBubble(inUtf16(bubble, order, hasMark));
            const std::string document = text.document();
            if (first.empty()) first = document;
            EXPECT_EQ(document, first);
        }
    expectWellFormed(first);
    // The same picture as UTF-8, with its own mark and a declaration that fits.
    text.useBubble("\xEF\xBB\xBF" + std::regex_replace(bubble, std::regex("UTF-16"), "UTF-8"));
    EXPECT_EQ(text.document(), first);

    // The area of 200 by 100 shrinks to the text's 42 by 67, which gives 0.21 and 0.67. The text
    // then starts at 20 * 0.21 = 4.2 and its baseline lies at 30 * 0.67 + 48 = 68.1. The whole
    // picture measures 50.4 by 107.2, rounded up to 51 by 108.
    EXPECT_EQ(found(first, "transform=\"(.*?)\""), "scale(0.210000 0.670000)");
    EXPECT_EQ(found(first, "<text (x=\"\\d+\" y=\"\\d+)"), "x=\"4\" y=\"68");
    EXPECT_EQ(sizeOf(first), (__tag_size{51, 108}));

    // Neither 0 nor 1, so that an answer that was not written would show.
    uint32_t hadBubble = 7;
    const TestStream plain, again;
    ASSERT_EQ(MDVTextBubble2Text(TestStream(first).handle, &hadBubble, plain.handle), kOk);
    EXPECT_EQ(hadBubble, 1u);
    expectWellFormed(plain.content());
    EXPECT_EQ(found(plain.content(), "(<rect)"), "");
    // The picture keeps its size without the bubble, so the text stays where it was.
    EXPECT_EQ(sizeOf(plain.content()), (__tag_size{51, 108}));
    __tag_size area{};
    EXPECT_EQ(MDVTextBubTxtRtSize(plain.handle, &area), kOk);
    EXPECT_EQ(area, (__tag_size{43, 68}));
    int32_t fontSize = 0;
    EXPECT_EQ(MDVTextFontGetSize(plain.handle, &fontSize), kOk);
    EXPECT_EQ(fontSize, 40);
    // A second pass finds no bubble and copies the document unchanged.
    ASSERT_EQ(MDVTextBubble2Text(plain.handle, &hadBubble, again.handle), kOk);
    EXPECT_EQ(hadBubble, 0u);
    EXPECT_EQ(again.content(), plain.content());
    EXPECT_EQ(MDVTextBubTxtRtSize(TestStream(kHi).handle, &area), kNotFound);
    EXPECT_EQ(MDVTextFontGetSize(TestStream("<svg ><g id=\"other\"></g></svg>").handle, &fontSize), kNotFound);
}

// The new colour is set once, on the group around the picture. A fill or stroke of a shape's own
// would win over it and is therefore taken out, whereas "none" stays, or an open outline would be
// filled.
TEST(Bubble, TakesAnotherColor) {
    const struct {
        const char *path, *expected;
    } cases[] = {
        {"<path fill=\"red\" d=\"M0 0\"/>", "<path  d=\"M0 0\"/>"},
        {"<path fill=\"none\" d=\"M0 0\"/>", "<path fill=\"none\" d=\"M0 0\"/>"},
        {"<path style=\"fill:red\" d=\"M0 0\"/>", "<path style=\"\" d=\"M0 0\"/>"},
        {"<path style=\"stroke:blue; fill:red\" d=\"M0 0\"/>", "<path style=\" \" d=\"M0 0\"/>"},
        {"<path fill='red' d=\"M0 0\"/>", "<path  d=\"M0 0\"/>"},
        {"<path stroke=\"blue\" fill=\"red\"/>", "<path  />"},
        // Here the colours stay.
        {"<path fill-opacity=\"1\" fill=\"red\"/>", "<path fill-opacity=\"1\" fill=\"red\"/>"},
        {"<path style=\"x:y;fill:red\"/>", "<path style=\"x:y;fill:red\"/>"},
        {"<desc>a fill: b</desc><path d=\"M0 0\"/>", "<path d=\"M0 0\"/>"},
    };
    for (const auto& c : cases) {
        TestText text(u"Hi");
        // In UTF-16 because that is what the declaration of bubbleWith names.
        text.useBubble(inUtf16(bubbleWith(c.path), ByteOrder::Little, true));
        text.bubbleColor = 0x00030201;
        const std::string document = text.document();
        EXPECT_EQ(found(document, "(<path.*?/>)"), c.expected);
        EXPECT_EQ(found(document, "bubblescale.*? fill=\"(.*?)\""), "rgb(1,2,3)");
        expectWellFormed(document);
    }
}

TEST(Bubble, IsReadFromAFileAndRefusedWithoutATextArea) {
    TestFolder folder;
    const std::string path = folder / "bubble.svg";
    TestText text(u"Hi");
    // Only the pointer is stored, so the path has to outlive the calls.
    text.bubbleSource = path.c_str();
    text.bubbleSourceKind = kBubbleFromPath;
    // The file does not exist yet. A bubble that cannot be opened is left out and the text is
    // drawn alone, unlike the files below, which open but cannot be used.
    EXPECT_EQ(text.document(), kHi);
    // An area of width 0 is refused because the scale is a division by it. In the last case 42 / 9
    // * 99999 is more than 460,000 pixels.
    const struct {
        const char* bubble;
        Result expected;
    } cases[] = {
        {"", kUnsupported},
        {"<svg width=\"9\" height=\"9\"></svg>", kUnsupported},
        {"<svg width=\"9\" height=\"9\"><rect width=\"0\" height=\"9\"/></svg>", kUnsupported},
        {"<svg width=\"9\"><rect width=\"9\" height=\"9\"/></svg>", kNotFound},
        {"<svg width=\"9\" height=\"9\"><rect width=\"9\" height=\"9\"/>", kBadArgument},
        {"<svg width=\"99999\" height=\"9\"><rect width=\"9\" height=\"9\"/></svg>", kTooLarge},
    };
    for (const auto& c : cases) {
        writeFile(path, c.bubble);
        EXPECT_EQ(text.document(), "failure " + std::to_string(c.expected)) << c.bubble;
    }
}

// There is no expectation on the result: the test is that every damaged template is worked through
// to an end.
TEST(Bubble, SurvivesDamagedTemplates) {
    std::vector<std::vector<uint8_t>> samples;
    const std::string bubble = bubbleWith("<path style=\"stroke:blue; fill:red\" fill='red' d=\"M0 0\"/>");
    for (const std::string& sample : {bubble, inUtf16(bubble, ByteOrder::Big, true)})
        samples.emplace_back(sample.begin(), sample.end());
    forEachMutation(samples, 1000, [](std::vector<uint8_t>& bytes) {
        TestText text(u"Hi");
        text.useBubble(std::string(bytes.begin(), bytes.end()));
        // Any value but kKeepBubbleColors makes the call recolour, so the search for attributes
        // and style properties runs over the damaged bytes too.
        text.bubbleColor = 0;
        text.document();
    });
}

// --- Wrapping

TEST(Wrapping, BreaksLinesWhereTheyAreFull) {
    const struct {
        const char* why;
        std::u16string text;
        // In pixels at font size 40, where an H takes 30.1: a width of 100 holds three of them,
        // and a fourth would need 120.3.
        int32_t width;
        std::u16string expected;
        // kBadArgument also stands beside a text that was wrapped completely, when a letter was
        // wider than the line.
        Result result = kOk;
        uint32_t flags = 0;
    } cases[] = {
        {"it fits", u"Hello", 150, u"Hello"},
        {"the blank stays where it fits", u"Hello world", 150, u"Hello \r\nworld"},
        {"and hangs over the end where it doesn't", u"Hello \t you", 103, u"Hello \t \r\nyou"},
        {"also before a word that is cut", u"Hello HHHHH", 103, u"Hello \r\nHHH\r\nHH"},
        {"lam with alef is no end of a word", u"\u0628\u0628\u0628 \u0633\u0644\u0627\u0645", 110,
         u"\uFE91\uFE92\uFE90 \r\n\uFEB3\uFEFC\u2060\uFEE1"},
        {"breaks become CR LF, and go at the end", u"a\nb\r\n\nc\n\r\n", 150, u"a\r\nb\r\n\r\nc"},
        {"inside a word", u"HHHHHHH", 100, u"HHH\r\nHHH\r\nH"},
        {"narrower than a letter", u"Hi\U0001F600", 1, u"H\r\ni\r\n\U0001F600", kBadArgument},
        {"narrower than a blank", u"a b", 1, u"a \r\nb", kBadArgument},
        {"Arabic is shaped", u"\u0628\u0628", 150, u"\uFE91\uFE90"},
        {"also at a break", std::u16string(10, u'\u0628'), 100,
         u"\uFE91\uFE92\uFE92\uFE92\uFE92\uFE90\r\n\uFE91\uFE92\uFE92\uFE90"},
        {"or not", u"\u0628\u0628", 150, u"\u0628\u0628", kOk, kTextUnshaped},
        {"a vowel sign stays on lam with alef", u"\u0633\u0644\u0627\u064E\u0645\u0644\u0627\u064E\u0645", 120,
         u"\uFEB3\uFEFC\u2060\uFE76\uFEE1\r\n\uFEFB\u2060\uFE76\uFEE1"},
    };
    for (const auto& c : cases) {
        const auto [result, text] = wrapped(c.text, c.width, c.flags);
        // Compared as UTF-8, which makes the letters readable in a failure message.
        EXPECT_EQ(toUtf8(text), toUtf8(c.expected)) << c.why;
        EXPECT_EQ(result, c.result) << c.why;
    }
    EXPECT_EQ(wrapped(u"Hi", 0).first, kBadArgument);
    EXPECT_EQ(wrapped(u"\r\n", 10).first, kBadArgument);
    // The fonts are needed for measuring, so a missing one fails the call, and the text must come
    // back untouched.
    const auto failed = wrapped(u"Hello world", 50, 0, "missing.ttf");
    EXPECT_EQ(failed.first, kOpenFailed);
    EXPECT_EQ(failed.second, u"Hello world");
}

// As if it stood alone.
TEST(Wrapping, ShapesEachLineOfAWordThatIsCut) {
    std::mt19937 random(65);
    FontList fonts(typeface("DejaVuSans"));
    const std::u16string alphabets[] = {
        u"\u0628\u0633\u0644\u0645\u0647\u0627\u062F\u0631\u0648\u0621\u064E\u0651\u0652\u064B",
        u"\u067E\u0686\u0698\u06A9\u06AF\u06CC\u0679\u0688\u0691\u06BE\u06C1\u06D2\u0644\u0627\u064E",
    };
    for (int i = 0; i < 500; ++i) {
        const std::u16string& letters = alphabets[i % 2];
        // Starts with a letter that joins, so that no word begins with a vowel sign.
        std::u16string word = u"\u0628";
        while (word.size() < 20) word += letters[random() % letters.size()];
        // Widths of 80 to 279 pixels cut words of 20 units in different places.
        const auto [result, lines] = wrapped(word, static_cast<int32_t>(80 + random() % 200));
        for (size_t start = 0; start < lines.size();) {
            const size_t end = std::min(lines.find(u"\r\n", start), lines.size());
            const std::u16string line = lines.substr(start, end - start);
            std::u16string alone = line;
            // Undoes the shaping unit by unit, so that the line can be shaped afresh without its
            // neighbours and compared.
            std::transform(line.begin(), line.end(), alone.begin(), plainLetterOf);
            ASSERT_EQ(shapeFor(fonts, alone), kOk);
            EXPECT_EQ(toUtf8(line), toUtf8(alone)) << toUtf8(word);
            // Steps over CR LF. Behind the last line this goes past the end, which ends the loop.
            start = end + 2;
        }
    }
}

TEST(Wrapping, LeavesRoomForVowelSignsThatAreShapedLater) {
    const std::u16string text = u"\u0628\u064E \u0628\u064E \u0628\u064E \u0628\u064E";
    // The number of LFs stands for the number of breaks. It must be the same whether signs are
    // shaped now or later, or a line wrapped with kTextUnshaped would grow too long once a
    // document is made of it.
    for (int32_t width = 50; width < 250; width += 5)
        EXPECT_EQ(std::ranges::count(wrapped(text, width, kTextUnshaped).second, u'\n'),
                  std::ranges::count(wrapped(text, width).second, u'\n'))
            << width;
}

// Measures count 1024 to the em: 1229 * 1024 / 2048 is 614.5 and becomes 615, and 1000 gives
// exactly 500.
TEST(Wrapping, MeasuresLettersInFractionsOfAnEmRoundedUp) {
    TestFolder folder;
    TestFont font;
    font.unitsPerEm = 2048;
    font.metrics = {{1229, 0}, {1000, 0}};
    writeFile(folder / "font.ttf", font.bytes());
    FontList fonts(folder / "font.ttf");
    int32_t lacking = 0, blank = 0;
    EXPECT_EQ(fonts.measure('A', lacking), kOk);
    EXPECT_EQ(fonts.measure(' ', blank), kOk);
    EXPECT_EQ(lacking, 615);
    EXPECT_EQ(blank, 500);
}

TEST(Wrapping, KeepsEveryTextWholeAndEveryLineShort) {
    std::mt19937 random(34);
    FontList fonts(typeface("DejaVuSans"));
    const std::u16string letters = u"abcdeWiil.  \t";
    const std::u16string breaks = u"\r\n";
    for (int i = 0; i < 400; ++i) {
        std::u16string text = u"x";
        for (size_t count = random() % 60; text.size() < count;) text += letters[random() % letters.size()];
        // Odd rounds take at most 30 pixels, where many letters need a line of their own, and even
        // rounds up to 300.
        const auto width = static_cast<int32_t>(1 + random() % (i % 2 ? 30 : 300));
        auto [result, lines] = wrapped(text, width, kTextUnshaped);
        // A text may be refused for lack of room, but then it must not have been changed.
        if (result == kBufferTooSmall) {
            EXPECT_EQ(lines, text);
            continue;
        }
        // The width in the unit of measure(), 1024 to the em at font size 40, rounded up: 100
        // pixels are 2560, and 1 pixel is 26.
        const int64_t limit = (int64_t{width} * 1024 + 39) / 40;
        std::u16string together;
        for (size_t start = 0; start < lines.size();) {
            const size_t end = std::min(lines.find_first_of(breaks, start), lines.size());
            // Blanks may hang over the end.
            const size_t behind = lines.substr(start, end - start).find_last_not_of(u" \t") + 1;
            int64_t taken = 0;
            for (size_t at = start; at < start + behind; ++at) {
                int32_t letter = 0;
                ASSERT_EQ(fonts.measure(lines[at], letter), kOk);
                taken += letter;
            }
            // A single letter may be wider than the line, since it cannot be broken further.
            if (behind > 1) {
                EXPECT_LE(taken, limit) << toUtf8(lines);
            }
            together.append(lines, start, end - start);
            // Skips only the CR. The next round starts at the LF and finds an empty line, which
            // adds nothing.
            start = end + 1;
        }
        EXPECT_EQ(toUtf8(together), toUtf8(text)) << width;
    }
}

// --- Containers

TEST(FileBuffer, ReadsAheadAndKeepsWhatWasNotRead) {
    const TestStream stream("0123456789");
    char bytes[8] = {};
    FileBuffer* buffer = FileBuffer_Create(stream.handle, 4);
    EXPECT_EQ(FileBuffer_Read(buffer, bytes, 3), kOk);
    // Three bytes of the first four are used up, so this read takes the one that is left and three
    // from the next block.
    EXPECT_EQ(FileBuffer_Read(buffer, bytes + 3, 4), kOk);
    EXPECT_STREQ(bytes, "0123456");
    // More than the buffer's size is refused without using anything up, and so the next read still
    // gets "789".
    EXPECT_EQ(FileBuffer_Read(buffer, bytes, 5), kUnsupported);
    EXPECT_EQ(FileBuffer_Read(buffer, bytes, 3), kOk);
    EXPECT_EQ(std::string(bytes, 3), "789");
    EXPECT_EQ(FileBuffer_Read(buffer, bytes, 1), kReadFailed);
    FileBuffer_Destroy(buffer);

    // The first buffer has moved the stream, which is still open after the buffer's end. From 6
    // on, four bytes are left.
    MStreamSeek(stream.handle, kFromStart, 6);
    buffer = FileBuffer_Create(stream.handle, 100);
    // Five would fit into the size of 100, but only four bytes could be read ahead. They stay
    // available for the next read.
    EXPECT_EQ(FileBuffer_Read(buffer, bytes, 5), kUnsupported);
    EXPECT_EQ(FileBuffer_Read(buffer, bytes, 4), kOk);
    FileBuffer_Destroy(buffer);
    EXPECT_EQ(FileBuffer_Create(stream.handle, 0), nullptr);
}

// Lies outside the test because the release callback is a plain function pointer and cannot
// capture. The letters show which blocks were dropped, and in which order.
std::string released;

TEST(CharBuffer, DropsOrRefusesWhatIsTooMuch) {
    const auto release = [](void* data) { released += *static_cast<char*>(data); };
    char blocks[] = "abcd";
    uint32_t error = 7;
    for (const uint32_t policy : {kReplaceFirst, kRefuse}) {
        released.clear();
        CharBuffer* buffer = ZMTE_Core_CreateCharBuffer(3, 100, policy, release);
        // The sum has to stay below 100, so a block of exactly 100 is refused even by an empty
        // buffer, and it is not released.
        EXPECT_EQ(ZMTE_Core_AddCharIntoBuffer(buffer, blocks, 'a', 100), kUnsupported);
        EXPECT_EQ(ZMTE_Core_AddCharIntoBuffer(buffer, blocks, 'a', 40), kOk);
        EXPECT_EQ(ZMTE_Core_AddCharIntoBuffer(buffer, blocks + 1, 'b', 10), kOk);
        const Result full = policy == kReplaceFirst ? kOk : kUnsupported;
        // 40 + 10 + 50 reaches 100. With kReplaceFirst, c takes the place of a, which leaves 60.
        EXPECT_EQ(ZMTE_Core_AddCharIntoBuffer(buffer, blocks + 2, 'c', 50), full);
        // Now c stands first and is the one to go, not the older b: 60 - 50 + 60 is 70.
        EXPECT_EQ(ZMTE_Core_AddCharIntoBuffer(buffer, blocks + 3, 'd', 60), full);
        EXPECT_EQ(released, policy == kReplaceFirst ? "ac" : "");
        EXPECT_EQ(ZMTE_Core_GetCharBufInfo(buffer, 'b', &error), blocks + 1);
        // The key is compared in full. Cut to 16 bits it would find b.
        EXPECT_EQ(ZMTE_Core_GetCharBufInfo(buffer, 0x10000 + 'b', &error), nullptr);
        EXPECT_EQ(ZMTE_Core_GetCharBufInfo(buffer, 'b', nullptr), nullptr);
        EXPECT_EQ(ZMTE_Core_DestroyCharBuffer(buffer), kOk);
        // What is still held is released in the order of its places, so d, which took the first
        // one, comes before b.
        EXPECT_EQ(released, policy == kReplaceFirst ? "acdb" : "ab");
    }
    EXPECT_EQ(ZMTE_Core_GetCharBufInfo(nullptr, 'b', &error), nullptr);
    EXPECT_EQ(error, kBadArgument);
    EXPECT_EQ(ZMTE_Core_CreateCharBuffer(3, 100, 4, release), nullptr);
}

TEST(VectorText, WritesUnitsAsUtf8) {
    const struct {
        uint32_t code;
        std::string expected;
    } cases[] = {{'A', "A"}, {0xE9, "\xC3\xA9"}, {0x20AC, "\xE2\x82\xAC"}, {0xD83D, "\xED\xA0\xBD"}};
    for (const auto& c : cases) {
        // Room for the longest answer. No terminator is written, so the count has to mark the end.
        uint8_t bytes[3];
        const int32_t count = MVTEnc_Cy_wctou8(bytes, c.code);
        EXPECT_EQ(std::string(bytes, bytes + count), c.expected);
    }
    // The code 0 is answered before anything is written, so even a null buffer will do.
    EXPECT_EQ(MVTEnc_Cy_wctou8(nullptr, 0), -1);
}

}  // namespace
