#include "document/node/font_list.h"

#include <gtest/gtest.h>

#include "document/util/fill_text.h"

namespace ProjectEngine {
namespace {

tagPEFont fontNamed(const char16_t* face) {
    tagPEFont font;
    fillText(face, font.face, std::size(font.face));
    return font;
}

TEST(FontList, ANewFontNeverTakesAnotherOnesId) {
    const struct {
        const char* why;
        std::vector<int32_t> taken;
        const char16_t* face;
        int32_t asked, expected;
    } cases[] = {
        {"ids begin at 1", {}, u"New", -1, 1},
        {"a free id", {1}, u"New", 7, 7},
        {"the first gap above", {1, 3}, u"New", 1, 2},
        {"not a gap below", {2, 3, 4}, u"New", 2, 5},
        {"the same font in other letters", {1}, u"OLD", 1, 1},
        {"no room above", {1, INT32_MAX - 1, INT32_MAX}, u"New", INT32_MAX - 1, 2},
    };
    for (const auto& c : cases) {
        CPEFontList fonts;
        for (const int32_t id : c.taken) fonts.ParseInsertFont(id, fontNamed(u"Old"));
        const tagPEFont font = fontNamed(c.face);
        EXPECT_EQ(fonts.SetNewFont(&font, c.asked), c.expected) << c.why;
        EXPECT_TRUE(fonts.GetFont(c.expected)) << c.why;
        for (const int32_t id : c.taken) EXPECT_TRUE(faceOf(*fonts.GetFont(id)) == u"Old") << c.why;
    }
}

TEST(FontList, ADeletedIdIsFreeAgain) {
    CPEFontList fonts;
    const tagPEFont font = fontNamed(u"New");
    EXPECT_EQ(fonts.SetNewFont(nullptr, 1), 1);
    for (const int32_t expected : {2, 3, 4}) EXPECT_EQ(fonts.SetNewFont(&font, 1), expected);
    fonts.DeletePEFont(2);
    int32_t ids[2] = {};
    EXPECT_EQ(fonts.GetIndex(nullptr, 10), 3);
    EXPECT_EQ(fonts.GetIndex(ids, 2), 2);
    EXPECT_EQ(ids[1], 3);
    EXPECT_EQ(fonts.SetNewFont(&font, 1), 2);
}

}  // namespace
}  // namespace ProjectEngine
