// The tokens of a tag: names, quoted values and signs.

#include <algorithm>

#include "foundation/wide_string.h"
#include "foundation/xml/document.h"

namespace {

bool isBlank(char16_t unit) { return unit == u' ' || unit == u'\t' || unit == u'\n' || unit == u'\r'; }

// The NUL is among them, so a scan stops at the end of the text. The colon is not: "ns:item" is
// one token, and isNamed takes off the prefix.
bool endsToken(char16_t unit) {
    switch (unit) {
        case 0:
        case u' ':
        case u'\t':
        case u'\n':
        case u'\r':
        case u'<':
        case u'>':
        case u'=':
        case u'\\':
        case u'/':
        case u'?':
        case u'!':
            return true;
        default:
            return false;
    }
}

// A name asked for may be followed by more of a path, as in "item[2]".
bool isNamed(std::u16string_view token, const char16_t* name) {
    const size_t colon = token.rfind(u':');
    if (colon != token.npos) token.remove_prefix(colon + 1);
    // A token such as "ns:" has nothing left, and an empty text would count as the beginning of
    // every name.
    if (token.empty()) return false;
    const auto asked = ViewOf(name);
    if (!asked.starts_with(token)) return false;
    // The token "item" answers to "item" and "item[2]" but not to "items". Only the token loses
    // its prefix, so asking for "ns:item" finds nothing.
    return asked.size() == token.size() || quv_wcschr(u" =/[", asked[token.size()]);
}

}  // namespace

std::u16string_view CXmlDocument::part(int32_t left, int32_t right) const {
    // Both ends are inclusive, so an empty value has right = left - 1.
    return right < left ? std::u16string_view() : std::u16string_view(m_text.text() + left, right - left + 1);
}

int32_t CXmlDocument::findUnit(int32_t from, char16_t wanted) const {
    // Without a hit this ends on the terminator, not at -1; callers test the unit at the result.
    // from must not lie behind the terminator.
    const char16_t* at = m_text.text() + from;
    while (*at != wanted && *at) ++at;
    return static_cast<int32_t>(at - m_text.text());
}

int32_t CXmlDocument::skipBlanks(int32_t from) const {
    while (isBlank(unit(from))) ++from;
    return from;
}

bool CXmlDocument::x_FindToken(TokenPos& token) const {
    const int32_t at = skipBlanks(token.next);
    token = {.next = at, .left = at, .right = at};
    if (!unit(at)) return false;
    if (unit(at) == u'"' || unit(at) == u'\'') {
        const int32_t quote = findUnit(at + 1, unit(at));
        // For "ab" with its opening quote at 5, the closing one is at 8: left is 6, right 7, next
        // 9. Without a closing quote next stays on the terminator, and the following call returns
        // false.
        token = {.next = quote + (unit(quote) != 0), .left = at + 1, .right = quote - 1, .isString = true};
        return true;
    }
    int32_t end = at;
    while (!endsToken(unit(end))) ++end;
    // A sign ends a token at once, so end is still at. Taking at least one unit makes the sign a
    // token of its own and keeps callers' loops moving.
    token.next = std::max(end, at + 1);
    token.right = token.next - 1;
    return true;
}

bool CXmlDocument::isToken(const TokenPos& token, char16_t wanted) const {
    // A quoted value of one unit, such as ">", must not pass for the sign.
    return !token.isString && token.left == token.right && unit(token.left) == wanted;
}

CXmlDocument::TokenPos CXmlDocument::tagName(int32_t element) const {
    TokenPos token{.next = m_elements[element].startBegin + 1};
    x_FindToken(token);
    return token;
}

bool CXmlDocument::matches(int32_t element, const char16_t* name) const {
    // No name, or an empty one, fits any element.
    if (!name || !*name) return true;
    const TokenPos token = tagName(element);
    return isNamed(part(token.left, token.right), name);
}

// The token is then the name or the value that was found, or what ended the search.
CXmlDocument::Find CXmlDocument::x_FindAttrib(TokenPos& token, int32_t element, const char16_t* name) const {
    token = tagName(element);
    int32_t sinceMatch = 0;  // tokens, the matching name included
    while (x_FindToken(token)) {
        // In id="7" the name counts 1, the '=' 2 and the value 3. A string at any other distance
        // belongs to another attribute and is passed over.
        if (sinceMatch) ++sinceMatch;
        if (token.isString) {
            if (sinceMatch == 3) return Find::kValue;
            continue;
        }
        if (isToken(token, u'>') || isToken(token, u'/') || isToken(token, u'?')) return Find::kNone;
        if (isToken(token, u'=')) continue;
        // Without a name asked for, the first attribute's name ends the search.
        if (!name) return Find::kName;
        if (isNamed(part(token.left, token.right), name)) sinceMatch = 1;
    }
    return Find::kNone;
}
