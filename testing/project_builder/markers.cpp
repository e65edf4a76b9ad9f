/*
 * Expands the built-in markers into layout text and gathers the strings, fonts and blobs they name
 * in contents. expand finds the name in a table of argument limits and member functions; these
 * read their arguments through toNumber, toInteger or toString and return pieces built from
 * encoded numbers or from the id of a stored resource. A fault does not stop the work: fail
 * records the first one and the methods carry on with substitute values, so the caller has to look
 * at error before using the results.
 */
#include "testing/project_builder/markers.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <numbers>
#include <sstream>

namespace builder {
namespace {

bool parseByte(std::string_view text, uint8_t& byte) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), byte, 16);
    // Leftover characters count as a failure; "1g" would otherwise pass as 1.
    return error == std::errc() && end == text.data() + text.size();
}

std::string hex(uint64_t value) {
    char digits[16];
    return {digits, std::to_chars(digits, std::end(digits), value, 16).ptr};
}

// A negative value is written as its 32-bit pattern, so -1 becomes #ffffffff, the same text as for
// 4294967295.
std::string integerText(int64_t value) { return "#" + hex(static_cast<uint32_t>(value)); }

// The bytes in memory order, without leading zeros.
std::string doubleText(double value) { return "~" + hex(__builtin_bswap64(std::bit_cast<uint64_t>(value))); }

template <class Value>
std::string idOf(const Value& value, std::map<Value, uint32_t>& ids, std::map<uint32_t, Value>& section) {
    // Ids count from 1 in order of first use. emplace changes nothing when the value is known, so
    // equal values share one id and one entry in the section.
    const auto [entry, added] = ids.emplace(value, static_cast<uint32_t>(ids.size() + 1));
    if (added) section[entry->second] = value;
    return integerText(entry->second);
}

std::pair<double, double> cosineAndSine(double degrees) {
    // Multiples of 90 degrees come from a table, since std::cos of a rounded quarter turn gives
    // about 6e-17 and not 0.
    if (std::fmod(degrees, 90) != 0) {
        const double angle = degrees * std::numbers::pi / 180;
        return {std::cos(angle), std::sin(angle)};
    }
    constexpr std::pair<double, double> kQuarters[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    // fmod keeps the sign, so 4 is added before the last remainder: -90 gives -1, then 3, which
    // picks {0, -1}.
    return kQuarters[static_cast<int>(std::fmod(degrees / 90, 4) + 4) % 4];
}

// Sums, products and brackets over decimal fractions.
class Calculation {
public:
    explicit Calculation(std::string_view text) : m_rest(text) {}

    double result() {
        const double value = sum();
        // Text left over, as in "1 2", is a fault too, and so is a result that has overflowed to
        // infinity.
        if (!m_rest.empty() || !std::isfinite(value)) fail("not a number");
        return m_error ? 0 : value;
    }
    // Null after a good result.
    const char* error() const { return m_error; }

private:
    // Limits the recursion; a leading minus counts like a bracket. The number inside takes a level
    // of its own, so 63 brackets around it pass and 64 do not.
    static constexpr int kDeepest = 64;

    // The methods follow the strength of the signs: sum calls product, product calls factor, and a
    // bracket starts again at sum. The loops work from left to right, so 8-4-2 is 2.
    double sum() {
        double value = product();
        for (;;) {
            if (takes('+'))
                value += product();
            else if (takes('-'))
                value -= product();
            else
                return value;
        }
    }
    double product() {
        double value = factor();
        for (;;) {
            if (takes('*')) {
                value *= factor();
            } else if (takes('/')) {
                const double divisor = factor();
                if (divisor == 0) fail("division by 0");
                value /= divisor;
            } else {
                return value;
            }
        }
    }
    double factor() {
        if (++m_depth > kDeepest) return fail("too many brackets");
        const double value = takes('-') ? -factor() : takes('(') ? inBrackets() : fraction();
        --m_depth;
        return value;
    }
    double inBrackets() {
        const double value = sum();
        return takes(')') ? value : fail("a bracket is not closed");
    }
    double fraction() {
        const size_t length = std::min(m_rest.find_first_not_of("0123456789."), m_rest.size());
        // The stream gets just digits and points, so exponents stay out. The eof test rejects a
        // second point: "1.2.3" stops after 1.2.
        std::istringstream digits{std::string(m_rest.substr(0, length))};
        double value = 0;
        if (!(digits >> value) || !digits.eof()) return fail("not a number");
        m_rest.remove_prefix(length);
        skipBlanks();
        return value;
    }

    bool takes(char sign) {
        // Blanks are skipped even if the sign is absent; fraction relies on this to start at a
        // digit.
        skipBlanks();
        if (!m_rest.starts_with(sign)) return false;
        m_rest.remove_prefix(1);
        skipBlanks();
        return true;
    }
    void skipBlanks() { m_rest.remove_prefix(std::min(m_rest.find_first_not_of(' '), m_rest.size())); }
    double fail(const char* reason) {
        if (!m_error) m_error = reason;
        // With the rest emptied no further sign matches, and the open calls unwind. The 1 gives a
        // failed divisor a value that can be divided by.
        m_rest = {};
        return 1;
    }

    std::string_view m_rest;
    const char* m_error = nullptr;
    int m_depth = 0;
};

}  // namespace

struct Markers::Kind {
    std::string_view name;
    size_t least, most;
    std::string (Markers::*expand)(const Arguments&);
};

const Markers::Kind* Markers::find(std::string_view name) {
    static constexpr Kind kKinds[] = {
        {"i", 1, 1, &Markers::integer},       {"d", 1, 1, &Markers::real},
        {"xy", 2, 2, &Markers::point},        {"m", 4, 5, &Markers::matrix},
        {"t", 1, 1, &Markers::text},          {"p", 1, 1, &Markers::path},
        {"rawpath", 1, 1, &Markers::rawPath}, {"f", 2, 5, &Markers::font},
        {"u", 1, 1, &Markers::blob},          {"props", 0, SIZE_MAX, &Markers::properties},
    };
    const Kind* kind = std::ranges::find(kKinds, name, &Kind::name);
    return kind == std::end(kKinds) ? nullptr : kind;
}

bool Markers::knows(std::string_view name) { return find(name); }

std::string Markers::expand(std::string_view name, const Arguments& arguments) {
    // The name has to be one that knows accepts, because find gives null for others.
    const Kind& kind = *find(name);
    if (arguments.size() >= kind.least && arguments.size() <= kind.most) return (this->*kind.expand)(arguments);
    fail("@" + std::string(name) + " does not take " + std::to_string(arguments.size()) + " arguments");
    return {};
}

std::string Markers::integer(const Arguments& arguments) { return integerText(toInteger(arguments[0])); }

std::string Markers::real(const Arguments& arguments) { return doubleText(toNumber(arguments[0])); }

std::string Markers::point(const Arguments& arguments) {
    return "x{" + integerText(toInteger(arguments[0])) + "}y{" + integerText(toInteger(arguments[1])) + "}";
}

std::string Markers::matrix(const Arguments& arguments) {
    // The matrix scales by rx and ry and turns by the optional angle. The arguments 2, 2, 0, 0, 90
    // give tm00{~0}tm01{~c0}tm10{~40}tm11{~0}.
    const double rx = toNumber(arguments[0]), ry = toNumber(arguments[1]);
    const auto [cosine, sine] = cosineAndSine(arguments.size() > 4 ? toNumber(arguments[4]) : 0);
    const struct {
        const char* key;
        double value, identity;
    } elements[] = {{"tm00", rx * cosine, 1},
                    {"tm01", -rx * sine, 0},
                    {"tm10", ry * sine, 0},
                    {"tm11", ry * cosine, 1},
                    {"tm20", toNumber(arguments[2]), 0},
                    {"tm21", toNumber(arguments[3]), 0}};
    std::string items;
    // Elements within 1e-6 of the identity are left out. A negative zero is replaced by 0, as it
    // would otherwise come out as ~80.
    for (const auto& [key, value, identity] : elements)
        if (std::abs(value - identity) > 1e-6) items += key + ("{" + doubleText(value == 0 ? 0 : value) + "}");
    // The identity still writes one element, tm00 as 1, so that the piece is not empty.
    return items.empty() ? "tm00{~f03f}" : items;
}

std::string Markers::text(const Arguments& arguments) {
    return idOf(toString(arguments[0]), m_textIds, contents.texts);
}

std::string Markers::path(const Arguments& arguments) {
    const std::u16string name = toString(arguments[0]);
    // "/a.png" becomes P\/a.png and "a.png" becomes $$czui\a.png. The ids are shared with rawPath,
    // so the same final string is stored once, whichever marker made it.
    return idOf((name.starts_with(u'/') ? u"P\\" : u"$$czui\\") + name, m_pathIds, contents.paths);
}

std::string Markers::rawPath(const Arguments& arguments) {
    return idOf(toString(arguments[0]), m_pathIds, contents.paths);
}

std::string Markers::font(const Arguments& arguments) {
    Font font{toString(arguments[0]), static_cast<uint32_t>(toInteger(arguments[1]))};
    // The record has 32 units, and one is kept for the closing zero.
    if (font.face.size() > kLongestFace) fail("a face has at most 31 units");
    // Tracked apart from font.alignment, because "left" is stored as 0 and would look like no
    // alignment at all.
    bool aligned = false;
    for (const std::string& word : std::span(arguments).subspan(2)) {
        const auto* alignment = std::ranges::find(kAlignments, word);
        if (word == "bold") {
            font.bold = 1;
        } else if (word == "italic") {
            font.italic = 1;
        } else if (alignment != std::end(kAlignments) && !aligned) {
            font.alignment = static_cast<uint8_t>(alignment - kAlignments);
            aligned = true;
        } else {
            fail("a font takes bold, italic and one alignment, not " + word);
        }
    }
    return idOf(font, m_fontIds, contents.fonts);
}

std::string Markers::blob(const Arguments& arguments) {
    const std::string digits = narrow(toString(arguments[0]));
    Bytes bytes(digits.size() / 2);
    bool good = digits.size() % 2 == 0;
    // Two digits make one byte, so "0aff" gives 10 and 255. An odd digit at the end gets no byte,
    // which is why the length is tested separately.
    for (size_t i = 0; i < bytes.size(); ++i) good &= parseByte(std::string_view(digits).substr(2 * i, 2), bytes[i]);
    if (!good) fail("a blob is pairs of hexadecimal digits");
    // Blobs are not compared with earlier ones: each call takes the next id, the first being 300,
    // written as #12c.
    contents.blobs[m_nextBlob] = std::move(bytes);
    return integerText(m_nextBlob++);
}

// The lines go to one fixed blob id, so a project has room for one such marker, and it adds
// nothing to the layout text.
std::string Markers::properties(const Arguments& arguments) {
    if (contents.blobs.contains(kPropertyBlob)) fail("@props stands twice");
    std::u16string lines = u"[ProjectEngine]\r\n";
    for (const std::string& line : arguments) lines += toString(line) + u"\r\n";
    Bytes& bytes = contents.blobs[kPropertyBlob];
    for (const char16_t unit : lines) bytes.insert(bytes.end(), {static_cast<uint8_t>(unit), uint8_t(unit >> 8)});
    return {};
}

int64_t Markers::toInteger(std::string_view argument) {
    // round takes halves away from zero, so 2.5 becomes 3. The range covers both signed and
    // unsigned 32-bit values.
    const double value = std::round(toNumber(argument));
    if (value >= INT32_MIN && value <= UINT32_MAX) return static_cast<int64_t>(value);
    fail("not an integer of 32 bits: " + std::string(argument));
    return 0;
}

double Markers::toNumber(std::string_view argument) {
    Calculation calculation(argument);
    const double value = calculation.result();
    if (calculation.error()) fail(calculation.error() + (": " + std::string(argument)));
    return value;
}

std::u16string Markers::toString(std::string_view argument) {
    // The two lists run in parallel: the place of the character after the backslash picks its
    // meaning.
    constexpr std::string_view kEscapes = "\"\\nrt", kMeanings = "\"\\\n\r\t";
    std::string text;
    size_t at = 1;
    for (; at < argument.size() && argument[at] != '"'; ++at) {
        // An unknown escape keeps its backslash, and the next character is then read as usual.
        const size_t escape =
            argument[at] == '\\' && at + 1 < argument.size() ? kEscapes.find(argument[at + 1]) : kEscapes.npos;
        text += escape == kEscapes.npos ? argument[at] : kMeanings[escape];
        at += escape != kEscapes.npos;
    }
    // The loop has to stop on a quote that is the last character. An escaped last quote fails
    // here, and so does text after the string.
    if (!argument.starts_with('"') || at + 1 != argument.size()) fail("not a string: " + std::string(argument));
    return widen(text);
}

void Markers::fail(std::string reason) {
    // The first reason stays, since later ones may merely follow from it.
    if (error.empty()) error = std::move(reason);
}

}  // namespace builder
