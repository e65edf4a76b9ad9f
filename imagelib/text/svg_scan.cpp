/*
 * Finds keywords, values and attributes in SVG text by plain string search. findKeyword is the
 * base for findKeywordFrom, findValue and findNumber, while findAttribute has stricter rules and
 * serves removeAttributes and s_FindAttrib. Spans exclude their last position, so a caller can
 * continue the search from there.
 */
#include "imagelib/text/svg_scan.h"

#include <algorithm>
#include <vector>

#include "imagelib/text/text.h"
#include "platform/platform.h"

namespace {

constexpr size_t kNone = std::string_view::npos;

bool isBlank(char c) { return c == ' ' || c == '\r' || c == '\n'; }

}  // namespace

// A match must be followed by a blank, '>' or '=', so "font" doesn't match in "fontname".
// WholeWord also wants a blank before it, unless it starts the text. The end mark is searched from
// the keyword's own start. An empty mark is found at once, and the span then ends with the
// keyword.
Result findKeyword(std::string_view text, std::string_view keyword, std::string_view endMark, Match match, Span& span) {
    if (text.empty() || keyword.empty()) return kBadArgument;
    for (size_t at = text.find(keyword); at != kNone; at = text.find(keyword, at + keyword.size())) {
        if (match == Match::WholeWord && at > 0 && !isBlank(text[at - 1])) continue;
        const size_t behind = at + keyword.size();
        // Nothing follows the keyword here, so it can't count, and no later match is possible.
        if (behind == text.size()) break;
        if (!isBlank(text[behind]) && text[behind] != '>' && text[behind] != '=') continue;
        const size_t end = text.find(endMark, at);
        if (end == kNone) return kNotFound;
        span = {at, endMark.empty() ? behind : end + endMark.size()};
        return kOk;
    }
    return kNotFound;
}

Result findKeywordFrom(std::string_view text, size_t from, std::string_view keyword, std::string_view endMark,
                       Span& span) {
    // Without this, the empty rest at the end of the text would give kBadArgument, and substr
    // would throw for a place beyond it.
    if (from >= text.size()) return kNotFound;
    ZEL_TRY(findKeyword(text.substr(from), keyword, endMark, Match::Anywhere, span));
    span = {span.first + from, span.last + from};
    return kOk;
}

// In the text g x="12" the key x has the span 2 to 3 and the quotes are at 4 and 7, so the value
// is the two characters from 5 on. Only double quotes count. The view lives no longer than the
// text.
Result findValue(std::string_view text, std::string_view key, std::string_view& value) {
    Span span;
    ZEL_TRY(findKeyword(text, key, {}, Match::WholeWord, span));
    const size_t first = text.find('"', span.last);
    const size_t last = first == kNone ? kNone : text.find('"', first + 1);
    if (last == kNone) return kNotFound;
    value = text.substr(first + 1, last - first - 1);
    return kOk;
}

// MStoi needs a terminated string, which a view doesn't promise. The limit of 64 characters keeps
// the copy short.
int32_t numberIn(std::string_view text) { return MStoi(std::string(text.substr(0, 64)).c_str()); }

Result findNumber(std::string_view text, std::string_view key, int32_t& number) {
    std::string_view value;
    ZEL_TRY(findValue(text, key, value));
    number = numberIn(value);
    return kOk;
}

// Blanks may stand before the sign: '=' makes it an attribute, ':' a style property. Without a
// sign the answer is kNotFound. A name that doesn't follow a space or a quote, line breaks aside,
// gives kBadArgument, as does one at the very start of the text.
Result findAttribute(std::string_view text, size_t from, std::string_view name, Span& span) {
    if (text.empty() || name.empty()) return kBadArgument;
    const size_t at = text.find(name, from);
    if (at == kNone) return kNotFound;
    const size_t sign = text.find_first_not_of(" \r\n", at + name.size());
    if (sign == kNone || (text[sign] != '=' && text[sign] != ':')) return kNotFound;
    const size_t before = at == 0 ? kNone : text.find_last_not_of("\r\n", at - 1);
    if (before == kNone || (text[before] != ' ' && text[before] != '"' && text[before] != '\'')) return kBadArgument;

    size_t end;
    if (text[sign] == ':') {
        // A property ends with its ';' or before the quote that ends the whole list.
        end = text.find_first_of(";\"'", sign);
        if (end != kNone && text[end] == ';') ++end;
    } else {
        // The value ends at the same kind of quote that opened it, so the other kind may stand
        // inside.
        const size_t quote = text.find_first_of("\"'", sign);
        end = quote == kNone ? kNone : text.find(text[quote], quote + 1);
        if (end != kNone) ++end;
    }
    // What reaches into another element was no attribute but text.
    if (end == kNone || text.substr(at, end - at).find('<') != kNone) return kBadArgument;
    span = {at, end};
    return kOk;
}

// Collects in rest what stays, with kept as the start of the part not yet copied. Removing x from
// g x="1" y copies "g " and then goes on at 7, so both spaces remain.
Result removeAttributes(std::string& text, std::string_view name) {
    std::string rest;
    size_t kept = 0;
    for (size_t from = 0; from < text.size();) {
        Span span;
        const Result result = findAttribute(text, from, name, span);
        if (result == kNotFound) break;
        if (result != kOk) return result;
        from = span.last;
        // As kept doesn't move, the skipped attribute is copied along with the next piece.
        if (std::string_view(text).substr(span.first, span.last - span.first).find("none") != kNone) continue;
        rest.append(text, kept, span.first - kept);
        kept = span.last;
    }
    text = rest.append(text, kept);
    return kOk;
}

extern "C" uint32_t s_FindAttrib(const char* text, const char* name, int32_t* start, int32_t* end,
                                 uint32_t (*canRemove)(const char* attribute, uint32_t* answer)) {
    if (!text || !name || !start || !end) return kBadArgument;
    const std::string_view all = text;
    Span span;
    ZEL_TRY(findAttribute(all, 0, name, span));
    if (canRemove) {
        // The callback may turn the answer to 0. The span then shrinks to nothing at the
        // attribute's end, so there is nothing to cut, but a caller still learns where to go on.
        uint32_t answer = 1;
        ZEL_TRY(canRemove(std::string(all.substr(span.first, span.last - span.first)).c_str(), &answer));
        if (!answer) span.first = span.last;
    }
    *start = static_cast<int32_t>(span.first);
    *end = static_cast<int32_t>(span.last);
    return kOk;
}
