#include "foundation/xml/entities.h"

#include <algorithm>
#include <cstdint>

namespace {

constexpr uint32_t kLastCharacter = 0x10FFFF;

int32_t digitOf(char16_t unit) {
    if (unit >= u'0' && unit <= u'9') return unit - u'0';
    const char16_t letter = unit | 0x20;
    return letter >= u'a' && letter <= u'f' ? letter - u'a' + 10 : 16;
}

// XML 1.0, 2.2. A NUL or half a character would spoil the text that it comes into.
bool isCharacter(uint32_t code) {
    if (code < 0x20) return code == u'\t' || code == u'\n' || code == u'\r';
    return code <= kLastCharacter && (code < 0xD800 || code > 0xDFFF) && code != 0xFFFE && code != 0xFFFF;
}

XmlReference readNumber(std::u16string_view text) {
    const bool isHex = text.starts_with(u"#x");
    const int32_t base = isHex ? 16 : 10;
    size_t at = isHex ? 2 : 1;
    uint32_t code = 0;
    for (; at < text.size() && digitOf(text[at]) < base; ++at)
        code = std::min(code * base + digitOf(text[at]), kLastCharacter + 1);
    if (at == text.size() || text[at] != u';' || !isCharacter(code)) return {};
    if (code < 0x10000) return {at + 1, {static_cast<char16_t>(code)}, 1};
    const uint32_t high = 0xD800 + ((code - 0x10000) >> 10), low = 0xDC00 + (code & 0x3FF);
    return {at + 1, {static_cast<char16_t>(high), static_cast<char16_t>(low)}, 2};
}

}  // namespace

XmlReference readReference(std::u16string_view text) {
    if (text.starts_with(u'#')) return readNumber(text);
    for (const XmlEntity& entity : kXmlEntities)
        if (text.starts_with(entity.code)) return {entity.code.size(), {entity.unit}, 1};
    return {};
}
