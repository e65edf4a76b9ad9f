/*
 * Tests opening fonts, finding glyphs and loading outlines, mostly with small fonts that are built
 * in memory and written to a folder. The Font class opens one and closes it at the end of its
 * scope, and drawn turns a loaded letter into a line of text, so that a case is just a font, a
 * character and the expected line. Further tests feed in damaged fonts, and with ZEL_ORACLES
 * defined the outlines are also compared with those of FreeType.
 */
#include <gtest/gtest.h>

#include <memory>
#include <sstream>

#ifdef ZEL_ORACLES
#include <ft2build.h>
#include FT_FREETYPE_H
#endif

#include "imagelib/text/test_font.h"
#include "imagelib/text/text.h"
#include "platform/result.h"
#include "testing/folder.h"
#include "testing/mutate.h"

namespace {

// Owns one opened font. It can't be copied, since both copies would close the same font. A failed
// opening leaves the pointer null and the reason in result, and the tests look at either.
class Font {
public:
    explicit Font(const std::string& path) { result = OpenTTFFileEx(&font, path.c_str()); }
    explicit Font(const TestFont& content) {
        TestFolder folder;
        writeFile(folder / "font.ttf", content.bytes());
        result = OpenTTFFileEx(&font, (folder / "font.ttf").c_str());
    }
    ~Font() { CloseTTFFileEx(font); }
    Font(const Font&) = delete;
    Font& operator=(const Font&) = delete;

    // Must be null before the constructor's body runs, because OpenTTFFileEx closes whatever it
    // finds in the slot.
    TTFFontFile* font = nullptr;
    Result result = kFailed;
};

using Outline = std::unique_ptr<GlyphOutline, decltype(&ZMTE_Core_FreeCoords)>;

// The outline frees itself through ZMTE_Core_FreeCoords, and is null if none could be loaded.
Outline load(const Font& font, uint32_t character, uint32_t* found = nullptr) {
    return {ZMTE_Core_LoadCoords(font.font, character, 80, 32, found), &ZMTE_Core_FreeCoords};
}

// "advance bearing: x,y x,y* | x,y" with a star for points beside the curve, or "none".
std::string drawn(const Font& font, uint32_t character) {
    // Starts as something other than 0, so "lacking" is printed only if the call itself stores a
    // 0.
    uint32_t found = 7;
    const Outline outline = load(font, character, &found);
    if (!outline) return "none";
    std::ostringstream text;
    text << (found ? "" : "lacking ") << outline->advanceWidth << ' ' << outline->leftSideBearing << ':';
    // The point index runs on from one contour to the next, since the ends are inclusive indexes
    // into one list: ends 2 and 5 make two contours of three points. A blank letter has no
    // contours and prints just its two numbers and the colon.
    for (int contour = 0, point = 0; contour < outline->numberOfContours; ++contour) {
        if (contour) text << " |";
        for (; point <= outline->endPtsOfContours[contour]; ++point)
            text << ' ' << outline->xCoordinates[point] << ',' << outline->yCoordinates[point]
                 << (outline->flags[point] & 1 ? "" : "*");
    }
    return text.str();
}

#ifdef ZEL_ORACLES
TEST(TrueType, GivesTheOutlinesOfEveryLetterAsFreeTypeDoes) {
    struct Case {
        // The number of characters guards the walk itself: if the loop ended early, the
        // comparisons would all pass but the count would not.
        const char* name;
        int characters;
    };
    FT_Library library;
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    for (const Case& c : {Case{"DejaVuSans", 5370}, Case{"DejaVuSansMono", 3259}}) {
        FT_Face face;
        ASSERT_EQ(FT_New_Face(library, typeface(c.name).c_str(), 0, &face), 0);
        const Font font(typeface(c.name));
        ASSERT_EQ(font.result, kOk);
        int characters = 0;
        FT_UInt glyph;
        // FreeType gives glyph 0 when no character is left. Codes above 0xFFFF are left out of the
        // comparison and of the count.
        for (FT_ULong code = FT_Get_First_Char(face, &glyph); glyph && code <= 0xFFFF;
             code = FT_Get_Next_Char(face, code, &glyph), ++characters) {
            uint32_t found = 0;
            const Outline ours = load(font, static_cast<uint32_t>(code), &found);
            // Unscaled, so that its coordinates are in font units like ours.
            ASSERT_EQ(FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE), 0);
            const FT_Outline& theirs = face->glyph->outline;
            ASSERT_TRUE(ours && found) << c.name << code;
            ASSERT_EQ(ours->advanceWidth, face->glyph->metrics.horiAdvance) << c.name << code;
            ASSERT_EQ(ours->numberOfContours, theirs.n_contours) << c.name << code;
            for (int i = 0; i < theirs.n_contours; ++i)
                ASSERT_EQ(ours->endPtsOfContours[i], theirs.contours[i]) << c.name << code;
            // The contour ends were equal, so both outlines have the same number of points here.
            for (int i = 0; i < theirs.n_points; ++i) {
                // It moves a few letters sideways as a whole.
                ASSERT_EQ(ours->xCoordinates[i] - ours->xCoordinates[0], theirs.points[i].x - theirs.points[0].x)
                    << c.name << code;
                ASSERT_EQ(ours->yCoordinates[i], theirs.points[i].y) << c.name << code;
                ASSERT_EQ(ours->flags[i] & 1, FT_CURVE_TAG(theirs.tags[i]) == FT_CURVE_TAG_ON) << c.name << code;
            }
        }
        EXPECT_EQ(characters, c.characters);
        FT_Done_Face(face);
    }
    FT_Done_FreeType(library);
}
#endif

// Glyph 0 stays the fallback, and the others belong to the letters from 'A' on: six glyphs give
// 'A' to 'E' the glyphs 1 to 5. There must be at least two. Each has advance 600 and bearing 0.
TestFont withGlyphs(std::vector<std::string> glyphs) {
    TestFont font;
    font.metrics.assign(glyphs.size(), {600, 0});
    font.characters = {{'A', 'A' + static_cast<uint32_t>(glyphs.size()) - 2, 1}};
    // Moved last, because the size is needed above.
    font.glyphs = std::move(glyphs);
    return font;
}

TEST(TrueType, PutsCompositesTogether) {
    // The odd coordinates show how halves are rounded, and the point beside the curve shows that
    // its flag is kept.
    const std::string triangle = simpleGlyph({{{-3, 3}, {100, 0, false}, {7, 50}}});
    const std::string two = simpleGlyph({{{0, 0}, {0, 9}, {9, 0}}, {{1, 1}, {2, 1}, {1, 2}}});
    struct Case {
        const char* why;
        std::string composite;
        const char* expected;
    };
    // The first number of a part is its flags: 1 for 16-bit arguments, 2 for offsets instead of
    // point numbers, 8, 0x40 and 0x80 for one scale, two scales or a matrix, 0x20 if another part
    // follows. The second is the glyph. Scales have 14 bits of fraction, so 0x2000 is a half. In
    // the first case -3,3 becomes -1,1 and then, moved by 10,20, gives 9,21. The quarter turn
    // takes x,y to -y,x, so 7,50 becomes -50,7.
    const Case cases[] = {
        {"halves are cut towards zero, offsets are not scaled", compositeGlyph({{0x000B, 2, 10, 20, 0x2000}}),
         "600 0: 9,21 60,20* 13,45"},
        {"a scale for each direction", compositeGlyph({{0x0043, 2, 0, 0, 0x4000, -0x4000}}),
         "600 0: -3,-3 100,0* 7,-50"},
        {"a quarter turn", compositeGlyph({{0x0083, 2, 0, 0, 0, 0x4000, -0x4000, 0}}), "600 0: -3,-3 0,100* -50,7"},
        {"numbers of points place nothing", compositeGlyph({{0x0001, 2, 10, 20}}), "600 0: -3,3 100,0* 7,50"},
        {"short offsets", compositeGlyph({{0x0002, 2, 0x01FF}}), "600 0: -2,2 101,-1* 8,49"},
        {"contours are counted on; a blank adds none",
         compositeGlyph({{0x0023, 3, 0, 0}, {0x0023, 4, 5, 5}, {0x0003, 2, 0, 0}}),
         "600 0: 0,0 0,9 9,0 | 1,1 2,1 1,2 | -3,3 100,0* 7,50"},
        {"a composite inside another", compositeGlyph({{0x0003, 5, 1, 1}}), "600 0: 8,8 111,5* 18,55"},
        {"a part that the font lacks", compositeGlyph({{0x0003, 99, 0, 0}}), "none"},
        {"a part that is itself", compositeGlyph({{0x0003, 1, 0, 0}}), "none"},
        {"two of itself", compositeGlyph({{0x0023, 1, 0, 0}, {0x0003, 1, 0, 0}}), "none"},
        {"a list without an end", compositeGlyph({{0x0023, 2, 0, 0}}), "none"},
    };
    // Each case runs with both widths of the location table, which must make no difference to the
    // outline.
    for (const Case& c : cases)
        for (const bool longLocations : {false, true}) {
            // The composite under test is glyph 1, reached by 'A'. Its parts are 2, the triangle,
            // 3, the two contours, 4, a blank, and 5, a composite that moves the triangle by 10,4.
            // With the further 1,1 of the nested case, -3,3 lands on 8,8.
            TestFont font =
                withGlyphs({square(0, 0, 5), c.composite, triangle, two, "", compositeGlyph({{0x0003, 2, 10, 4}})});
            font.longLocations = longLocations;
            EXPECT_EQ(drawn(Font(font), 'A'), c.expected) << c.why;
        }
}

TEST(TrueType, RefusesDamagedOutlines) {
    // A header of two contours in a box from 0,0 to 9,9. The words added in the cases are the two
    // contour ends and the length of the instructions.
    const std::string box = words({2, 0, 0, 9, 9});
    // The 40 filler bytes are enough for the small outlines: a point with flag 1 takes 5 bytes, so
    // two points need 10. Such a case thus fails for the damage it names and not for want of data.
    // The flag 0x39 has the repeat bit 8, and 0xFF repeats it 255 times where only two points
    // exist.
    const struct {
        const char* why;
        std::string glyph;
    } cases[] = {
        {"contours that end before they begin", box + words({3, 1, 0}) + std::string(40, '\1')},
        {"a contour end below zero", box + words({0, -1, 0}) + std::string(40, '\1')},
        {"more points than there are bytes", box + words({1, 32766, 0}) + std::string(40, '\1')},
        {"a flag repeated beyond the last point", box + words({0, 1, 0}) + "\x39\xFF" + std::string(40, '\1')},
        {"instructions beyond the end", box + words({0, 1, 999}) + std::string(40, '\1')},
        {"half a header", words({1, 0})},
    };
    // Glyph 0 is good in these fonts, so "none" also shows that a damaged letter isn't replaced by
    // the fallback.
    for (const auto& c : cases) EXPECT_EQ(drawn(Font(withGlyphs({square(0, 0, 5), c.glyph})), 'A'), "none") << c.why;
}

TEST(TrueType, FindsTheGlyphOfACharacter) {
    // Each square stands at its own x, so the expected text tells which glyph was taken.
    TestFont font = withGlyphs({square(0, 0, 1), square(1, 0, 1), square(2, 0, 1), ""});
    font.metrics = {{500, 0}, {510, 1}, {0, 2}, {0, 3}};
    // Only glyphs 0 and 1 have an advance of their own. Glyphs 2 and 3 take the last one, 510, and
    // keep their bearings 2 and 3.
    font.longMetrics = 2;
    const std::string fallback = "lacking 500 0: 0,0 0,1 1,1 1,0", first = "510 1: 1,0 1,1 2,1 2,0";
    struct Case {
        const char* why;
        int encoding;
        std::vector<TestFont::Range> characters;
        uint32_t character;
        std::string expected;
    };
    std::vector<TestFont::Range> many;
    // Every second code is left out, so the ranges can't be read as one. Only range 700, at 0x100
    // + 1400, leads to glyph 1; a search that is off by one range gives glyph 2 or the fallback.
    for (uint32_t i = 0; i < 900; ++i) many.push_back({0x100 + 2 * i, 0x100 + 2 * i, i == 700 ? 1 : 2});
    // The second value is the encoding: 0 for symbols, 1 for 16-bit Unicode, 10 for the whole of
    // it. Symbol fonts are asked for U+F041 when the text has 'A', and for U+F080 when it has the
    // euro sign.
    const Case cases[] = {
        {"the second of a range has the last advance and its own bearing",
         1,
         {{'A', 'C', 1}},
         'B',
         "510 2: 2,0 2,1 3,1 3,0"},
        {"no outline", 1, {{'A', 'C', 1}}, 'C', "510 3:"},
        {"between two ranges", 1, {{'A', 'A', 1}, {'C', 'C', 1}}, 'B', fallback},
        {"mapped to glyph 0", 1, {{'A', 'A', 0}}, 'A', fallback},
        {"mapped beyond the glyphs", 1, {{'A', 'A', 40}}, 'A', fallback},
        {"one of 900 ranges", 1, many, 0x100 + 1400, first},
        {"no 16 bits of a larger number", 1, {{'A', 'A', 1}}, 0x10041, fallback},
        {"a symbol font's letter", 0, {{0xF041, 0xF041, 1}}, 'A', first},
        {"a symbol font's euro sign", 0, {{0xF080, 0xF080, 1}}, 0x20AC, first},
        {"a symbol font has no 16 bits of a larger number either", 0, {{0xF041, 0xF041, 1}}, 0x10041, fallback},
        {"an emoji", 10, {{'A', 'A', 2}, {0x1F600, 0x1F600, 1}}, 0x1F600, first},
        {"beyond the last group", 10, {{'A', 'A', 2}}, 'B', fallback},
        {"a map without groups", 10, {}, 'B', fallback},
    };
    for (const Case& c : cases) {
        font.encoding = c.encoding;
        font.characters = c.characters;
        EXPECT_EQ(drawn(Font(font), c.character), c.expected) << c.why;
    }

    // Two ranges that look their glyphs up: one in the array, one far behind it.
    font.encoding = 1;
    // The segments are 'A' to 'B' and 'C' alone. The first has delta 1 and offset 4, counted from
    // byte 28, so 'A' reads the 0 at byte 32 and stays lacking, while 'B' reads the 1 at byte 34
    // and becomes glyph 2. The offset 9998 of 'C' leads behind the 36 bytes.
    font.others["cmap"] =
        words({0, 1, 3, 1, 0, 12}) + words({4, 36, 0, 4, 0, 0, 0, 'B', 'C', 0, 'A', 'C', 1, 0, 4, 9998, 0, 1});
    EXPECT_EQ(drawn(Font(font), 'A'), fallback);
    EXPECT_EQ(drawn(Font(font), 'B'), "510 2: 2,0 2,1 3,1 3,0");
    EXPECT_EQ(drawn(Font(font), 'C'), fallback);
}

TEST(TrueType, AsksTheLargestMapThatItCanRead) {
    TestFont font = withGlyphs({square(0, 0, 1), square(1, 0, 1)});
    font.metrics = {{500, 0}, {510, 1}};
    font.characters = {{'A', 'A', 1}};
    // Taken while the font still maps 'A', before the characters are changed for the large map.
    // Two records make the head 20 bytes long, so the small map starts at 20 and the large one
    // behind it. The small map's record comes first, which shows that the order of records doesn't
    // decide.
    const std::string small = font.segments(), head = words({0, 2, 3, 1, 0, 20, 3, 10}) + longWord(20 + small.size());
    font.characters = {{0x1F600, 0x1F600, 1}};
    font.others["cmap"] = head + small + font.groups();
    EXPECT_EQ(drawn(Font(font), 0x1F600), "510 1: 1,0 1,1 2,1 2,0");
    // These 6 bytes are too short for a header of groups, so the load must go on to the small map.
    font.others["cmap"] = head + small + "no map";
    EXPECT_EQ(drawn(Font(font), 'A'), "510 1: 1,0 1,1 2,1 2,0");
}

TEST(TrueType, OpensWhatItCanReadAndLeavesTheSlotOtherwise) {
    const std::string good = TestFont().bytes();
    // Replaces one table of a good font. Empty bytes leave the table out altogether.
    const auto with = [](const char* table, const std::string& bytes) {
        TestFont font;
        font.others[table] = bytes;
        return font.bytes();
    };
    // One record for platform 3 and encoding 10, with its map at byte 12, right behind the record.
    const std::string wideMap = words({0, 1, 3, 10, 0, 12});
    const struct {
        const char* why;
        std::string font;
        Result expected;
    } cases[] = {
        {"no OS/2", with("OS/2", ""), kOk},
        {"an OS/2 that ends behind PANOSE", with("OS/2", std::string(42, '\1')), kOk},
        {"half of PANOSE", with("OS/2", std::string(35, '\1')), kReadFailed},
        {"no post", with("post", ""), kOk},
        {"no hmtx", with("hmtx", ""), kUnsupported},
        {"no glyf", with("glyf", ""), kUnsupported},
        {"no advance at all", with("hhea", std::string(36, '\0')), kUnsupported},
        {"only a map for old Macintoshes", with("cmap", words({0, 1, 1, 0, 0, 12}) + std::string(99, '\0')),
         kUnsupported},
        {"no map", with("cmap", words({0, 0})), kUnsupported},
        {"a map far away", with("cmap", words({0, 1, 3, 1, 100, 0})), kReadFailed},
        {"12 times the groups wraps to the length given",
         with("cmap", wideMap + words({12, 0}) + longWord(16 + 12) + longWord(0) + longWord(0x40000001 * 4u + 1)),
         kBadArgument},
        {"groups beyond the end", with("cmap", wideMap + words({12, 0}) + longWord(28) + longWord(0) + longWord(1)),
         kReadFailed},
        {"cut in the directory", good.substr(0, 100), kReadFailed},
        {"cut in the last table", good.substr(0, good.size() - 1), kReadFailed},
        {"empty", "", kReadFailed},
    };
    TestFolder folder;
    for (const auto& c : cases) {
        // A good font is open before each attempt, to see whether it is kept. Braces are needed,
        // since with parentheses this line would declare a function.
        Font font{TestFont()};
        TTFFontFile* const before = font.font;
        writeFile(folder / "font.ttf", c.font);
        EXPECT_EQ(OpenTTFFileEx(&font.font, (folder / "font.ttf").c_str()), c.expected) << c.why;
        // The new font is allocated before the old one is freed, so after a success the pointers
        // can't be equal by chance.
        EXPECT_EQ(font.font == before, c.expected != kOk) << c.why;
        // Whichever font the slot now holds must still draw: after a failure that is the old one,
        // which must not have been closed.
        EXPECT_EQ(drawn(font, ' '), "250 0:") << c.why;
    }
    Font font{TestFont()};
    EXPECT_EQ(font.font->info->panose[1], 4);
    // Neither failure may touch the open font, which the destructor closes once.
    EXPECT_EQ(OpenTTFFileEx(&font.font, (folder / "missing.ttf").c_str()), kOpenFailed);
    EXPECT_EQ(OpenTTFFileEx(&font.font, nullptr), kBadArgument);
    EXPECT_EQ(OpenTTFFileEx(nullptr, "font.ttf"), kBadArgument);
    EXPECT_EQ(ZMTE_Core_LoadCoords(nullptr, 'A', 80, 32, nullptr), nullptr);
}

TEST(TrueType, SurvivesDamagedFonts) {
    std::vector<std::vector<uint8_t>> samples;
    // One sample for each kind of map, so that the changes reach both searches and the detour for
    // symbols. Long locations are used in one of the three.
    for (const int encoding : {0, 1, 10}) {
        // Glyph 2 joins a half-sized glyph 1 with glyph 3, itself a composite, so damage can also
        // hit nested parts.
        TestFont font = withGlyphs({square(0, 0, 5), square(1, 1, 5),
                                    compositeGlyph({{0x002B, 1, 10, 20, 0x2000}, {0x0003, 3, 0, 0}}),
                                    compositeGlyph({{0x0003, 1, 0, 0}}), ""});
        font.encoding = encoding;
        font.longLocations = encoding == 1;
        // The symbol map needs 'A' to 'D' at their places from U+F041 on, or no letter would be
        // found.
        if (encoding == 0) font.characters = {{0xF041, 0xF044, 1}};
        const std::string bytes = font.bytes();
        samples.emplace_back(bytes.begin(), bytes.end());
    }
    TestFolder folder;
    const std::string path = folder / "font.ttf";
    forEachMutation(samples, 1000, [&](std::vector<uint8_t>& bytes) {
        writeFile(path, std::string(bytes.begin(), bytes.end()));
        const Font font(path);
        // A font must be there exactly when the result is kOk, whatever the damage.
        EXPECT_EQ(font.font != nullptr, font.result == kOk);
        // Goes past 'D', the last mapped letter, to ask for lacking ones too. The text isn't
        // compared, because a damaged font may draw anything; loading only has to come to an end.
        for (uint32_t character = 'A'; font.font && character <= 'F'; ++character) drawn(font, character);
    });
}

}  // namespace
