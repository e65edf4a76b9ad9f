#pragma once

// The five named entities, XML 1.0, 4.6.

#include <string_view>

struct XmlEntity {
    std::u16string_view code;  // behind the ampersand
    char16_t unit;
};
inline constexpr XmlEntity kXmlEntities[] = {
    {u"lt;", u'<'}, {u"amp;", u'&'}, {u"gt;", u'>'}, {u"apos;", u'\''}, {u"quot;", u'"'}};
