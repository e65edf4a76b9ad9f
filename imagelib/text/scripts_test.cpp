/*
 * Checks right-to-left reordering and Arabic shaping, with tables of short texts and, when
 * ZEL_ORACLES is defined, with the Unicode data files. A table case names its reason, which a
 * failure prints, and texts are compared after escaped() so that invisible or right-to-left units
 * stay readable. The reordering tests go through the Reordering class, which sets a text on its
 * handle and then fetches the result. The shaping tests mostly go through shaped(), which calls
 * ShapeArabic with a buffer as long as the input.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <sstream>

#include "imagelib/text/arabic.h"
#include "imagelib/text/arabic_letters.h"
#include "imagelib/text/mirrored.h"
#include "imagelib/text/text.h"
#include "platform/result.h"
#include "platform/text.h"

namespace {

// Holds one MUBIDI handle from construction to destruction. Calling the object sets a text and
// returns it in drawing order. The form without a base goes through MUBIDI_SetText, the other
// hands its base to MUBIDI_SetTextEx.
class Reordering {
public:
    Reordering() { EXPECT_EQ(MUBIDI_Create(nullptr, &m_handle), kOk); }
    ~Reordering() { MUBIDI_Destroy(m_handle); }

    std::u16string operator()(const std::u16string& text) { return take(MUBIDI_SetText(m_handle, text.c_str())); }
    std::u16string operator()(const std::u16string& text, uint32_t base) {
        return take(MUBIDI_SetTextEx(m_handle, text.c_str(), base));
    }
    MUBIDIHandle handle() const { return m_handle; }

private:
    // The status arrives as an argument, so setting the text has already happened when the result
    // is fetched. EXPECT is used because a fatal ASSERT can only stand in a function that returns
    // void. A null pointer becomes an empty string.
    std::u16string take(Result result) {
        MWChar* text = nullptr;
        EXPECT_EQ(result, kOk);
        EXPECT_EQ(MUBIDI_GetReorderText(m_handle, &text), kOk);
        return text ? text : u"";
    }
    MUBIDIHandle m_handle = nullptr;
};

// Keeps visible ASCII and writes any other unit, the space included, as its hexadecimal code in
// angle brackets: a space shows as 20 and alef as 5D0. The cast to uint16_t makes the stream print
// a number.
std::string escaped(std::u16string_view text) {
    std::ostringstream result;
    for (const char16_t unit : text) {
        if (unit > ' ' && unit < 0x7F)
            result << static_cast<char>(unit);
        else
            result << '<' << std::hex << std::uppercase << uint16_t{unit} << '>';
    }
    return result.str();
}

// The expected texts list units as they are drawn from the left. Marks such as U+200F stay in the
// result. In the last case the first line is 05D0 05D1 0015 and turns into 0015 05D1 05D0. The
// line feed ends nothing, so 05D2 000A 05D3 turns as one line.
TEST(Reordering, DrawsTextsFromLeftToRight) {
    const struct {
        const char* why;
        std::u16string text, expected;
    } cases[] = {
        {"nothing runs to the left", u"Hi, you (2)!", u"Hi, you (2)!"},
        {"Hebrew", u"\u05D0\u05D1\u05D2", u"\u05D2\u05D1\u05D0"},
        {"digits keep their order", u"\u05D0\u05D1 123", u"123 \u05D1\u05D0"},
        {"a Hebrew word in a Latin line", u"a \u05D0\u05D1 b", u"a \u05D1\u05D0 b"},
        {"a date between Arabic letters", u"\u0627 1/2 \u0628", u"\u0628 1/2 \u0627"},
        {"Arabic digits", u"\u0627\u0661\u0662", u"\u0661\u0662\u0627"},
        {"a right-to-left mark turns what is behind it", u"\u05D0!\u200Fa", u"a\u200F!\u05D0"},
        {"a mark alone makes the text run to the left", u"\u200Fa!", u"!a\u200F"},
        {"letters of later Unicode versions run to the right", u"\u08A0b", u"\u08A0b"},
        {"lines end behind U+0015 only", u"\u05D0\u05D1\x15\u05D2\n\u05D3", u"\x15\u05D1\u05D0\u05D3\n\u05D2"},
    };
    // One handle serves all the cases, so each call also has to replace what the call before it
    // left.
    Reordering reorder;
    for (const auto& c : cases) EXPECT_EQ(escaped(reorder(c.text)), escaped(c.expected)) << c.why;
    // With base 1 the line runs to the left although its letters don't: "abc" keeps its order, and
    // the space at its end moves to the left edge.
    EXPECT_EQ(escaped(reorder(u"abc ", 1)), escaped(u" abc"));
}

// Each round first loads "abc", so there is a result that the failing call has to drop. Fetching
// still succeeds afterwards, but gives a null pointer.
TEST(Reordering, LeavesTheHandleEmptyAfterAFailure) {
    Reordering reorder;
    MWChar* text = nullptr;
    for (int i = 0; i < 3; ++i) {
        reorder(u"abc");
        // The three refused calls are an empty text, a null text and a base of 2, where the other
        // tests use 0 and 1.
        const Result result = i == 0   ? MUBIDI_SetText(reorder.handle(), u"")
                              : i == 1 ? MUBIDI_SetText(reorder.handle(), nullptr)
                                       : MUBIDI_SetTextEx(reorder.handle(), u"abc", 2);
        EXPECT_EQ(result, kBadArgument);
        EXPECT_EQ(MUBIDI_GetReorderText(reorder.handle(), &text), kOk);
        EXPECT_EQ(text, nullptr);
    }
}

#ifdef ZEL_ORACLES
// Turns a line of class names into a text with one UTF-16 unit for each name. Keep it one unit
// each, because the conformance test uses positions in the line as indexes into this text. A name
// that isn't in the table gives an empty text, and the caller skips that line.
std::u16string lineOf(const std::string& classes) {
    // Several of a class, so that an exchange shows.
    static const std::map<std::string, std::u16string> kUnits = {
        {"L", u"abcdefgh"},
        {"R", u"\u05D0\u05D1\u05D2\u05D3\u05D4"},
        {"AL", u"\u0627\u0628\u062A\u062B\u062C"},
        {"EN", u"0123456"},
        {"AN", u"\u0661\u0662\u0663\u0664\u0665"},
        {"ON", u"!&*;@"},
        {"ES", u"+-"},
        {"ET", u"#$%"},
        {"CS", u",.:"},
        {"NSM", u"\u0300\u0301\u0302"},
        {"BN", u"\u00AD"},
        {"S", u"\t"},
        {"WS", u" "},
        {"LRE", u"\u202A"},
        {"RLE", u"\u202B"},
        {"PDF", u"\u202C"},
        {"LRO", u"\u202D"},
        {"RLO", u"\u202E"},
    };
    std::u16string text;
    std::istringstream names(classes);
    for (std::string name; names >> name;) {
        const auto units = kUnits.find(name);
        if (units == kUnits.end()) return {};
        // The position in the line picks the unit: "L L R" gives a, b and then the third Hebrew
        // letter, U+05D2.
        text += units->second[text.size() % units->second.size()];
    }
    return text;
}

TEST(Reordering, KnowsEveryMirrorPictureOfUnicode) {
    std::ifstream file("/usr/share/unicode/BidiMirroring.txt");
    ASSERT_TRUE(file) << "package unicode-data is missing";
    int pairs = 0;
    for (std::string line; std::getline(file, line);) {
        // Takes lines such as "0028; 0029", ten characters at least with the semicolon behind four
        // digits. Comments, blank lines and longer codes fall out here.
        if (line.size() < 10 || line[4] != ';') continue;
        ++pairs;
        // stoi stops at the semicolon, so the whole line gives the first code. The second one
        // starts at character 6.
        EXPECT_EQ(mirrored(static_cast<char16_t>(std::stoi(line, nullptr, 16))), std::stoi(line.substr(6), nullptr, 16))
            << line;
    }
    // An entry of kMirrored stands for two lines of the file, one in each direction. The count
    // therefore finds pairs that the table lacks or has too many of.
    EXPECT_EQ(pairs, 2 * std::ssize(kMirrored));
}

// An "@Reorder:" line gives the drawing order for the data lines that follow it, until the next
// such line. A data line holds class names, a semicolon and a hexadecimal set of bits for the base
// directions to try.
TEST(Reordering, FollowsTheConformanceTestOfUnicode) {
    std::ifstream file("/usr/share/unicode/BidiTest.txt");
    ASSERT_TRUE(file) << "package unicode-data is missing";
    // The engine leaves these units in its result, while the file's order doesn't list their
    // positions. They are taken out before the comparison.
    const std::u16string removed = u"\u00AD\u202A\u202B\u202C\u202D\u202E";
    std::vector<size_t> order;
    Reordering reorder;
    int lines = 0, different = 0;
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with("@Reorder:")) {
            std::istringstream numbers(line.substr(9));
            order.clear();
            for (size_t number; numbers >> number;) order.push_back(number);
        }
        const size_t part = line.find(';');
        if (line.empty() || line[0] == '#' || line[0] == '@' || part == std::string::npos) continue;
        const std::u16string text = lineOf(line.substr(0, part));
        if (text.empty()) continue;
        std::u16string expected;
        for (const size_t number : order) expected += text[number];
        const int bases = std::stoi(line.substr(part + 1), nullptr, 16);
        for (int base = 0; base < 3; ++base) {
            // Bit 0 asks for the automatic base, bit 1 for base 0 and bit 2 for base 1. A value of
            // 7 runs the line three times, a value of 4 only with base 1.
            if (!(bases & 1 << base)) continue;
            std::u16string result = base == 0 ? reorder(text) : reorder(text, static_cast<uint32_t>(base - 1));
            std::erase_if(result, [&](char16_t unit) { return removed.find(unit) != removed.npos; });
            ++lines;
            different += result != expected;
        }
    }
    // Counts comparisons, not lines of the file, as a line counts once for each base it asks for.
    // The fixed number shows when the filters above let more or fewer lines through.
    EXPECT_EQ(lines, 333573);
    // One line nests deeper than the engine follows.
    EXPECT_EQ(different, 3);
}
#endif

// The length of -1 leaves it to ShapeArabic to find the end of the text. The result starts out as
// question marks, so units that weren't written show up in a comparison.
std::u16string shaped(const std::u16string& text, uint32_t options = 9) {
    std::u16string result(text.size(), u'?');
    const auto size = static_cast<int32_t>(text.size());
    EXPECT_EQ(ShapeArabic(text.c_str(), -1, result.data(), size, options), kOk);
    return result;
}

// The length never changes: lam with alef becomes one ligature and a space that fills the place of
// the second unit. In 0628 0644 0627 0628 the first beh is initial, the ligature final, and the
// last beh isolated because alef doesn't join what follows. Options 0x19 differ from the default 9
// by 0x10, which turns the vowel's FE77 into FE76.
TEST(Arabic, GivesLettersTheFormThatFits) {
    const struct {
        const char* why;
        std::u16string text, expected;
        uint32_t options = 9;
    } cases[] = {
        {"alone", u"\u0628", u"\uFE8F"},
        {"three that join", u"\u0628\u0628\u0628", u"\uFE91\uFE92\uFE90"},
        {"lam with alef", u"\u0644\u0627", u"\uFEFB "},
        {"lam with alef behind a letter", u"\u0628\u0644\u0627\u0628", u"\uFE91\uFEFC \uFE8F"},
        {"alef doesn't join what follows", u"\u0627\u0628", u"\uFE8D\uFE8F"},
        {"a vowel on the stroke", u"\u0628\u064E\u0628", u"\uFE91\uFE77\uFE90"},
        {"a vowel off the stroke", u"\u0628\u064E\u0628", u"\uFE91\uFE76\uFE90", 0x19},
        {"a vowel inside lam with alef", u"\u0644\u064E\u0627\u0628", u"\uFEFB\uFE76 \uFE8F"},
        {"other scripts part", u"\u0628a\u0628 1", u"\uFE8Fa\uFE8F 1"},
        {"a joiner", u"\u200D\u0628\u200D", u"\u200D\uFE92\u200D"},
        {"drawn forms are read as their letters", u"\uFE8F\uFE8F\uFEFB", u"\uFE91\uFE92\uFEFC"},
        {"Persian", u" \u067E\u0628", u" \uFB58\uFE90"},
        {"a copy", u"\u0628\u0628", u"\u0628\u0628", 0x11},
    };
    for (const auto& c : cases) EXPECT_EQ(escaped(shaped(c.text, c.options)), escaped(c.expected)) << c.why;
}

// The column "left" tells what the target holds after the call, since a refusal can come late.
// With 0x29 the letters are already shaped when kBadArgument comes back, and with 0xD the target
// holds a plain copy. The other cases leave the question marks alone.
TEST(Arabic, RefusesWhatItCannotDo) {
    const std::u16string text = u"\u0628\u0628";
    const struct {
        const char* why;
        int32_t capacity;
        uint32_t options;
        Result result;
        std::u16string left;
    } cases[] = {
        {"no mode for the length", 2, 8, kBadArgument, u"??"},
        {"too small", 1, 9, kBufferTooSmall, u"??"},
        {"the order of drawing", 2, 0xD, kBadArgument, text},
        {"digits", 2, 0x29, kBadArgument, u"\uFE91\uFE90"},
        {"nothing asked for", 2, 0, kOk, u"??"},
    };
    for (const auto& c : cases) {
        std::u16string to = u"??";
        EXPECT_EQ(ShapeArabic(text.c_str(), 2, to.data(), c.capacity, c.options), c.result) << c.why;
        EXPECT_EQ(escaped(to), escaped(c.left)) << c.why;
    }
    // Source and target share the unit at index 1, so writing the first result would overwrite
    // input. Such an overlap has to be refused.
    std::u16string both = u"\u0628\u0628\u0628";
    EXPECT_EQ(ShapeArabic(both.data(), 2, both.data() + 1, 2, 9), kBadArgument);
    EXPECT_EQ(ShapeArabic(nullptr, 2, both.data(), 2, 9), kBadArgument);
}

#ifdef ZEL_ORACLES
// Compares the shaped forms with the decompositions in UnicodeData.txt. The map's key is the
// form's bracketed name, a space and the letter's code, and its value is the code of the drawn
// form. For FE8F the key is "isolated", in its brackets, with 0628.
TEST(Arabic, UsesTheFormsThatUnicodeNames) {
    std::map<std::string, char16_t> forms;
    std::ifstream file("/usr/share/unicode/UnicodeData.txt");
    for (std::string line; std::getline(file, line);) {
        const size_t form = line.find(";<");
        if (form == std::string::npos || line.size() < 5 || line[4] != ';' || line[0] != 'F') continue;
        forms[line.substr(form + 1, line.find(';', form + 1) - form - 1)] =
            static_cast<char16_t>(std::stoi(line, nullptr, 16));
    }
    // A file that can't be opened yields no lines, so the size of the map also tells whether the
    // file was there.
    ASSERT_GT(forms.size(), 500u) << "package unicode-data is missing";
    for (const auto& [letter, isolated] : kIsolatedForms) {
        // The file names these four ligatures by two codes, so a key with a single letter can't
        // find them.
        if (letter >= kFirstLamAlef && letter < kFirstLamAlef + 4) continue;
        char code[8];
        std::snprintf(code, sizeof code, " %04X", unsigned{letter});
        const auto named = [&](const char* form) {
            const auto entry = forms.find(form + std::string(code));
            return entry == forms.end() ? u'?' : entry->second;
        };
        const std::u16string beh = u"\u0628", one(1, letter);
        // A letter that doesn't join what follows has no initial or medial form. Before a beh it
        // stays isolated, and between two behs it takes its final form.
        const bool joinsBoth = arabicLetter(letter).joining & kJoinsAfter;
        EXPECT_EQ(shaped(one)[0], named("<isolated>")) << code;
        EXPECT_EQ(shaped(beh + one)[1], named("<final>")) << code;
        EXPECT_EQ(shaped(one + beh)[0], named(joinsBoth ? "<initial>" : "<isolated>")) << code;
        EXPECT_EQ(shaped(beh + one + beh)[1], named(joinsBoth ? "<medial>" : "<final>")) << code;
    }
}
#endif

// A form that a letter lacks is replaced by the nearest one it has: the initial form of FE82 is
// the isolated FE81, and a vowel's final form is the isolated FE76. Codes such as 0628 and FB58
// come back unchanged.
TEST(Arabic, ChangesOneFormIntoAnother) {
    const struct {
        char16_t code;
        ArabicForm form;
        char16_t expected;
    } cases[] = {
        {0xFE91, kFinalForm, 0xFE90},    {0xFE82, kInitialForm, 0xFE81}, {0xFE8E, kFinalForm, 0xFE8E},
        {0xFEF4, kIsolatedForm, 0xFEF1}, {0x0628, kFinalForm, 0x0628},   {0xFEFB, kFinalForm, 0xFEFC},
        {0xFE78, kMedialForm, 0xFE79},   {0xFE77, kFinalForm, 0xFE76},   {0xFE80, kFinalForm, 0xFE80},
        {0xFB58, kFinalForm, 0xFB58},
    };
    for (const auto& c : cases) EXPECT_EQ(shapeCharacter(c.code, c.form), c.expected) << std::hex << unsigned{c.code};
}

}  // namespace
