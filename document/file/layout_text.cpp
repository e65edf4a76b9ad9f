/*
 * Reads and writes the layout text. The parser moves a view forward over the text: GetKey takes a
 * key and its brace, then exactly one reader takes the content up to and including the closing
 * brace. Text with blanks or quotes is first copied without them. The printer appends to one
 * string, and its Item objects close the braces in the reverse order of opening.
 */
#include "document/file/layout_text.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "platform/bytes.h"

namespace ProjectEngine {
namespace {

constexpr size_t kLongestKey = 4;
// Ten digits are 40 bits, more than an int32_t has; GetLong limits the result.
constexpr size_t kMostIntegerDigits = 10;
constexpr size_t kMostDoubleDigits = 16;
constexpr int kColourDigits = 6;

bool isBlank(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }
bool isQuote(char c) { return c == '"' || c == '\''; }
bool needsEscape(char c) { return c == '\\' || c == '}' || isQuote(c); }

int digitValue(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

// A double's digits begin with its lowest byte.
uint64_t reversedBytes(uint64_t bits) {
    uint8_t bytes[sizeof bits];
    storeLittle64(bytes, bits);
    return loadBig64(bytes);
}

bool hasBlanksOrQuotes(std::string_view text) {
    constexpr std::string_view kSought = " \t\n\r\"'";
    return std::ranges::any_of(kSought, [text](char c) { return text.find(c) != text.npos; });
}

// Escapes stay for whoever reads the value.
std::string withoutBlanksAndQuotes(std::string_view text) {
    std::string kept;
    kept.reserve(text.size());
    bool escaped = false;
    bool quoted = false;
    for (const char c : text) {
        if (isQuote(c) && !escaped) {
            quoted = !quoted;
        } else if (quoted || !isBlank(c)) {
            kept += c;
            // A backslash that is itself escaped does not escape what follows, so a quote after
            // two backslashes still counts as a quote.
            escaped = c == '\\' && !escaped;
        }
    }
    return kept;
}

}  // namespace

CZUILayoutParser::CZUILayoutParser(std::string_view text) : m_rest(text) {
    // Text without blanks and quotes is read in place, without a copy.
    if (!hasBlanksOrQuotes(text)) return;
    m_filtered = withoutBlanksAndQuotes(text);
    m_rest = m_filtered;
}

bool CZUILayoutParser::GetKey(Key& key) {
    // One character more than the longest key, to leave room for its brace. If none turns up in
    // these five, the key is malformed.
    const std::string_view ahead = m_rest.substr(0, kLongestKey + 1);
    for (size_t i = 0; i < ahead.size(); i += ahead[i] == '\\' ? 2 : 1) {
        if (ahead[i] != '{') continue;
        key = packKey(ahead.substr(0, i));
        m_rest.remove_prefix(i + 1);
        return true;
    }
    return false;
}

std::optional<uint64_t> CZUILayoutParser::readDigits(char mark, size_t most) {
    if (!take(mark)) return std::nullopt;
    uint64_t value = 0;
    // The closing brace is tested before the digit count, so exactly `most` digits pass. A mark
    // with no digits reads as 0.
    for (size_t count = 0; !IsEndBracket(); ++count) {
        const int digit = m_rest.empty() || count == most ? -1 : digitValue(m_rest.front());
        if (digit < 0) return std::nullopt;
        value = value << 4 | digit;
        m_rest.remove_prefix(1);
    }
    return value;
}

bool CZUILayoutParser::GetLong(int32_t& value) {
    const auto digits = readDigits('#', kMostIntegerDigits);
    // Nine digits fffffffff are held to ffffffff, which becomes -1, instead of losing their upper
    // bits.
    if (digits) value = static_cast<int32_t>(std::min<uint64_t>(*digits, UINT32_MAX));
    return digits.has_value();
}

bool CZUILayoutParser::GetDouble(std::optional<double>& value) {
    const auto digits = readDigits('~', kMostDoubleDigits);
    if (!digits) return false;
    const auto number = std::bit_cast<double>(reversedBytes(*digits));
    value = std::isfinite(number) ? std::optional(number) : std::nullopt;
    return true;
}

bool CZUILayoutParser::GetID(std::string& name, size_t longest) {
    name.clear();
    while (!IsEndBracket()) {
        // The length counts characters after unescaping, and a name of exactly `longest` passes.
        if (m_rest.empty() || name.size() == longest) return false;
        if (m_rest.size() > 1 && m_rest[0] == '\\' && needsEscape(m_rest[1])) m_rest.remove_prefix(1);
        name += m_rest.front();
        m_rest.remove_prefix(1);
    }
    return true;
}

bool CZUILayoutParser::SkipContent() {
    // Starts at 1 for the brace that GetKey took. Counting instead of recursing keeps the stack
    // flat however deep the content is.
    size_t depth = 1;
    for (size_t i = 0; i < m_rest.size(); i += m_rest[i] == '\\' ? 2 : 1) {
        if (m_rest[i] == '{') ++depth;
        if (m_rest[i] == '}' && --depth == 0) {
            m_rest.remove_prefix(i + 1);
            return true;
        }
    }
    return false;
}

void LayoutPrinter::open(Key key) {
    for (; key != 0; key >>= 8) m_text += static_cast<char>(key);
    m_text += '{';
}

void LayoutPrinter::digits(Key key, char mark, uint64_t value, int fewest) {
    const Item item(*this, key);
    m_text += mark;
    // Rounds up to whole digits: 960 has 10 bits and gives 3 digits, 3c0. Zero has no bits, so
    // `fewest` supplies its single 0.
    const int needed = (static_cast<int>(std::bit_width(value)) + 3) / 4;
    for (int digit = std::max(needed, fewest) - 1; digit >= 0; --digit)
        m_text += "0123456789abcdef"[value >> (4 * digit) & 15];
}

void LayoutPrinter::integer(Key key, int32_t value) { digits(key, '#', static_cast<uint32_t>(value), 1); }
void LayoutPrinter::colour(Key key, uint32_t value) { digits(key, '#', storedColour(value), kColourDigits); }

void LayoutPrinter::real(Key key, double value) {
    // Reversing first turns the low zero bytes of a double into leading zeros, which are then
    // dropped: 1.0 is written as ~f03f.
    if (std::isfinite(value)) digits(key, '~', reversedBytes(std::bit_cast<uint64_t>(value)), 1);
}

// An opening brace stays bare: readers know no escape for it, and need none inside a name.
void LayoutPrinter::name(Key key, std::string_view value) {
    const Item item(*this, key);
    // Blanks survive reading only inside quotes. Quotes within the name are escaped below, so they
    // cannot end it early.
    const std::string_view quote = std::ranges::any_of(value, isBlank) ? "\"" : "";
    m_text += quote;
    for (const char c : value) {
        if (needsEscape(c)) m_text += '\\';
        m_text += c;
    }
    m_text += quote;
}

}  // namespace ProjectEngine
