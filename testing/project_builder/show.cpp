/*
 * Prints a project file as source text in marker notation. showProject unpacks the bytes, puts the
 * properties first if there are any, and then lets showLayout walk the layout text. showValue
 * turns values back into markers, looking up the resources they refer to by key and id. The
 * helpers reverse what the Markers class does, so a change to a marker's form concerns both; a
 * value without a fitting marker is printed as it stands.
 */
#include <bit>
#include <charconv>
#include <cmath>

#include "testing/project_builder.h"
#include "testing/project_builder/contents.h"

namespace builder {
namespace {

std::string quoted(std::u16string_view text) {
    constexpr std::string_view kSpecial = "\"\\\n\r\t", kEscapes = "\"\\nrt";
    std::string out = "\"";
    for (const char c : narrow(text)) {
        // The lists are those of Markers::toString, looked up in the other direction.
        const size_t special = kSpecial.find(c);
        if (special != kSpecial.npos) out += '\\';
        out += special == kSpecial.npos ? c : kEscapes[special];
    }
    return out + '"';
}

std::string showPath(std::u16string_view path) {
    if (path.starts_with(u"P\\/")) return "@p(" + quoted(path.substr(2)) + ")";
    // The prefix is 7 units long. A slash after it calls for @rawpath, because @p would turn "/a"
    // into P\/a and not into $$czui\/a.
    if (path.starts_with(u"$$czui\\") && !path.substr(7).starts_with(u'/')) return "@p(" + quoted(path.substr(7)) + ")";
    return "@rawpath(" + quoted(path) + ")";
}

std::string showFont(const Font& font) {
    std::string text = "@f(" + quoted(font.face) + ", " + std::to_string(font.size);
    if (font.bold) text += ", bold";
    if (font.italic) text += ", italic";
    // Left is 0 and is not written; values above 2 are shown as center too.
    if (font.alignment) text.append(", ").append(kAlignments[font.alignment == 1 ? 1 : 2]);
    return text + ")";
}

std::string showBlob(const Bytes& blob) {
    std::string text = "@u(\"";
    for (const uint8_t byte : blob) text += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return text + "\")";
}

std::string showProperties(const Bytes& blob) {
    std::u16string text;
    for (size_t at = 0; at + 1 < blob.size(); at += 2) text += static_cast<char16_t>(blob[at] | blob[at + 1] << 8);
    std::string lines;
    // Each round jumps over a line and its two-unit break, so a break at the very end yields no
    // empty line. The heading is dropped from first place, as @props adds it again.
    for (size_t at = 0, end; at < text.size(); at = end + 2) {
        end = std::min(text.find(u"\r\n", at), text.size());
        const std::u16string line = text.substr(at, end - at);
        if (at > 0 || line != u"[ProjectEngine]") lines += (lines.empty() ? "" : ", ") + quoted(line);
    }
    return "@props(" + lines + ")\n";
}

std::string showValue(std::string_view key, std::string_view value, const Contents& contents) {
    uint64_t number = 0;
    const char* const end = value.data() + value.size();
    // The digits have to fill the whole value after its first character, or it is shown unchanged.
    if (value.size() < 2 || std::from_chars(value.data() + 1, end, number, 16).ptr != end) return std::string(value);
    // Infinity and NaN keep their raw form, since the calculations in @d cannot express them.
    if (const auto real = std::bit_cast<double>(__builtin_bswap64(number)); value[0] == '~' && std::isfinite(real)) {
        // Fixed notation is needed because @d reads no exponents. Even the longest double takes
        // fewer than 400 characters in this form.
        char digits[400];
        return "@d(" +
               std::string(digits, std::to_chars(digits, std::end(digits), real, std::chars_format::fixed).ptr) + ")";
    }
    // A sign and six digits count as a colour, so #ffffff stays as it is while #ffffffff becomes
    // @i(-1).
    const bool colour = value.size() == 7;
    if (value[0] != '#' || key == "name" || colour || number > UINT32_MAX) return std::string(value);
    const auto id = static_cast<uint32_t>(number);
    if ((key == "text" || key == "desc" || key == "prid" || key == "fcnm") && contents.texts.contains(id))
        return "@t(" + quoted(contents.texts.at(id)) + ")";
    if (key == "file" && contents.paths.contains(id)) return showPath(contents.paths.at(id));
    if (key == "font" && contents.fonts.contains(id)) return showFont(contents.fonts.at(id));
    if (key == "usdt" && contents.blobs.contains(id)) return showBlob(contents.blobs.at(id));
    // Resource keys whose id has no entry in the file end up here too.
    return "@i(" + std::to_string(static_cast<int32_t>(id)) + ")";
}

// The place of the first of `braces` that no backslash protects.
size_t findBrace(std::string_view text, std::string_view braces) {
    // A backslash and the character after it are passed over together.
    for (size_t at = 0; at < text.size(); at += text[at] == '\\' ? 2 : 1)
        if (braces.find(text[at]) != braces.npos) return at;
    return text.npos;
}

std::string showLayout(const Contents& contents) {
    // Deeper levels are still counted, but the indent stops at 400 blanks, which keeps deeply
    // nested text from swelling the output.
    constexpr size_t kDeepestIndent = 200;
    std::string out;
    size_t depth = 0;
    const auto line = [&](std::string_view text) {
        out.append(2 * std::min(depth, kDeepestIndent), ' ').append(text) += '\n';
    };
    for (std::string_view rest = contents.layout; !rest.empty();) {
        // A closing brace has to come at once and inside an open block; this also keeps depth from
        // falling below 0.
        const size_t brace = findBrace(rest, "{}");
        if (brace == rest.npos || (rest[brace] == '}' && (brace > 0 || depth == 0)))
            return out + "error: a key without a brace\n";
        const std::string key(rest.substr(0, brace));
        const bool closes = rest[brace] == '}';
        rest.remove_prefix(brace + 1);
        // A name may hold an opening brace.
        const size_t next = findBrace(rest, key == "name" ? "}" : "{}");
        // The next brace tells a block from a value: in a{b{#1}} an opening brace follows a, which
        // starts a block, while a closing one follows b, which prints as b{@i(1)}.
        if (closes) {
            --depth;
            line("}");
        } else if (next != rest.npos && rest[next] == '}') {
            line(key + "{" + showValue(key, rest.substr(0, next), contents) + "}");
            rest.remove_prefix(next + 1);
        } else {
            line(key + "{");
            ++depth;
        }
    }
    return depth == 0 ? out : out + "error: the layout text ends too early\n";
}

}  // namespace
}  // namespace builder

std::string showProject(std::span<const uint8_t> file) {
    const auto contents = builder::unpack(file);
    if (!contents) return "error: not a whole project file\n";
    const auto properties = contents->blobs.find(builder::kPropertyBlob);
    return (properties == contents->blobs.end() ? "" : builder::showProperties(properties->second)) +
           builder::showLayout(*contents);
}
