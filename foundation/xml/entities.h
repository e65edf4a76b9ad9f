#pragma once

// What an ampersand begins, XML 1.0, 4.1 and 4.6: one of the five named entities, or the number of a character.

#include <string_view>

struct XmlEntity {
    std::u16string_view code;  // behind the ampersand
    char16_t unit;
};
inline constexpr XmlEntity kXmlEntities[] = {
    {u"lt;", u'<'}, {u"amp;", u'&'}, {u"gt;", u'>'}, {u"apos;", u'\''}, {u"quot;", u'"'}};

struct XmlReference {
    size_t length = 0;    // behind the ampersand; 0 when it begins nothing, and stays as it is
    char16_t units[2]{};  // the character
    size_t unitCount = 0;
};
XmlReference readReference(std::u16string_view text);
