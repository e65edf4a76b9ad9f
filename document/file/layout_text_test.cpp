/*
 * Holds the text form of layouts to its rules from both sides: a double printed by LayoutPrinter
 * has to come back from CZUILayoutParser as the same number, and a table of hand-written texts has
 * to be read or refused as stated. The table goes through one helper that folds the value, a
 * refusal and the parser's position afterwards into one string.
 */
#include "document/file/layout_text.h"

#include <gtest/gtest.h>

#include <cmath>

namespace ProjectEngine {
namespace {

TEST(LayoutText, DoublesBothWays) {
    // The digits are the bytes of the double, lowest first, without leading zeros: 3.0 is
    // 0x4008000000000000, its last two bytes are 08 40, and 840 remains.
    const struct {
        double value;
        std::string digits;
    } cases[] = {{1.0, "f03f"}, {2.0, "40"}, {3.0, "840"}, {0.0, "0"}, {-1.0, "f0bf"}, {0.1, "9a9999999999b93f"}};
    for (const auto& c : cases) {
        LayoutPrinter printer;
        printer.real(ZUI_KEY_X_W, c.value);
        // NAN leaves no trace in the text, not even its key.
        printer.real(ZUI_KEY_Y_W, NAN);
        EXPECT_EQ(printer.layoutText(), "x{~" + c.digits + "}");

        CZUILayoutParser parser(printer.layoutText());
        Key key = 0;
        std::optional<double> value;
        EXPECT_TRUE(parser.GetKey(key) && parser.GetDouble(value));
        EXPECT_EQ(value, c.value);
    }
}

// The first value of a text, read as the kind that its key names, then the key that follows.
std::string reading(std::string_view text) {
    CZUILayoutParser parser(text);
    Key key = 0;
    int32_t integer = 0;
    std::optional<double> real;
    std::string value;
    if (!parser.GetKey(key)) return "refused";
    const bool read = key == packKey("i")   ? parser.GetLong(integer)
                      : key == packKey("d") ? parser.GetDouble(real)
                      : key == packKey("n") ? parser.GetID(value, 31)
                                            : parser.SkipContent();
    if (!read) return "refused";
    if (key == packKey("i")) value = std::to_string(integer);
    if (real) value = std::to_string(*real);
    // The following key is found only if the value was consumed up to its closing brace.
    return value + (parser.GetKey(key) && key == packKey("next") ? ", next" : "");
}

TEST(LayoutText, ReadsWhatIsWellFormedAndNothingElse) {
    // Limits show in pairs: ten hexadecimal digits pass and eleven do not, an ID of 31 characters
    // passes and one of 32 does not.
    const struct {
        const char *text, *expected;
    } cases[] = {
        {"i{#80}next{", "128, next"},
        {"i{#FFffFFff}", "-1"},
        {"i{#000000001f}", "31"},
        {"i{#0000000001f}", "refused"},
        {"i{#0x1f}", "refused"},
        {"i{#-1}", "refused"},
        {"i{1}", "refused"},
        {"i{#1", "refused"},
        {" i\r\n{ # 1\tf } ne xt {", "31, next"},
        {"d{~}", "0.000000"},
        {"d{~f07f}next{", ", next"},
        {"d{~0000000000000f03f}", "refused"},
        {"d{~g}", "refused"},
        {R"(n{a\}b\\\'\"{}next{)", R"(a}b\'"{, next)"},
        {R"(n{a\xb})", R"(a\xb)"},
        {"n{'my page' 2}", "my page2"},
        {"n{0123456789012345678901234567890}", "0123456789012345678901234567890"},
        {"n{01234567890123456789012345678901}", "refused"},
        {"n{ab", "refused"},
        {R"(abcd{e{f{#1}}g{\}\{\\}}next{)", ", next"},
        {"abcd{e{}", "refused"},
        {"abcde{}", "refused"},
    };
    for (const auto& c : cases) EXPECT_EQ(reading(c.text), c.expected) << c.text;
}

}  // namespace
}  // namespace ProjectEngine
