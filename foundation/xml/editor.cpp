// Changes of the text that keep the table of elements true.

#include <algorithm>
#include <string>

#include "foundation/xml/document.h"
#include "foundation/xml/entities.h"

namespace {

std::u16string x_TextToDoc(std::u16string_view text, bool inAttribute) {
    std::u16string encoded;
    encoded.reserve(text.size() + text.size() / 10 + 7);
    for (const char16_t unit : text) {
        const auto* entity = std::find_if(std::begin(kXmlEntities), std::end(kXmlEntities),
                                          [unit](const XmlEntity& candidate) { return candidate.unit == unit; });
        const bool isQuote = unit == u'"' || unit == u'\'';
        if (entity == std::end(kXmlEntities) || (isQuote && !inAttribute))
            encoded += unit;
        else
            (encoded += u'&') += entity->code;
    }
    return encoded;
}

}  // namespace

// Every offset is that of a unit in the text, and moves with it.
bool CXmlDocument::x_DocChange(int32_t at, int32_t count, std::u16string_view text) {
    if (!m_text.replace(at, count, text)) return false;
    const int32_t shift = static_cast<int32_t>(text.size()) - count;
    const auto move = [behind = at + count, shift](int32_t& offset) {
        if (offset >= behind) offset += shift;
    };
    for (Element* e = m_elements + 1; e < m_elements + m_used; ++e) {
        move(e->startBegin);
        move(e->startEnd);
        move(e->endBegin);
        move(e->endEnd);
    }
    return true;
}

bool CXmlDocument::x_SetAttrib(int32_t element, const char16_t* name, const char16_t* value) {
    if (!isElement(element) || !name || !*name) return false;
    const Element& e = m_elements[element];
    const int32_t tagEnd = e.isEmpty() ? e.endBegin : e.startEnd;
    const std::u16string encoded = x_TextToDoc(ViewOf(value), true);

    // A raw '>' in a value ends the tag for the parser, but not for the search: such a tag is left alone.
    TokenPos token{};
    if (x_FindAttrib(token, element, name) == Find::kValue)
        return token.right + 1 < tagEnd && x_DocChange(token.left, token.right - token.left + 1, encoded);
    return token.left == tagEnd && x_DocChange(tagEnd, 0, u' ' + std::u16string(name) + u"=\"" + encoded + u'"');
}

bool CXmlDocument::x_SetData(int32_t element, const char16_t* value) {
    if (!isElement(element) || m_elements[element].firstChild) return false;
    const std::u16string encoded = x_TextToDoc(ViewOf(value), false);
    Element& e = m_elements[element];
    if (!e.isEmpty()) return x_DocChange(e.startEnd + 1, e.endBegin - e.startEnd - 1, encoded);
    if (encoded.empty()) return true;

    const TokenPos tag = tagName(element);
    const int32_t slash = e.endBegin;
    if (!x_DocChange(slash, 1, u'>' + encoded + u"</" + std::u16string(part(tag.left, tag.right)))) return false;
    e.startEnd = slash;
    e.endBegin = slash + 1 + static_cast<int32_t>(encoded.size());
    return true;
}

bool CXmlDocument::x_AddElem(const char16_t* name, const char16_t* value, bool insert, bool asChild) {
    const int32_t parent = asChild ? m_current : m_parent;
    const int32_t reference = asChild ? m_child : m_current;
    if (!name || !*name || (!parent && (asChild || IsWellFormed()))) return false;
    if (m_used == 0 && newElement() < 0) return false;
    const int32_t element = newElement();
    if (element < 0) return false;

    // The sibling in front of the new element.
    int32_t previous = !insert ? reference : 0;
    if (!previous && (!insert || reference)) {
        for (int32_t at = m_elements[parent].firstChild; at && at != reference; at = m_elements[at].next) previous = at;
    }

    const Element outer = m_elements[parent];
    const bool outerIsEmpty = parent && outer.isEmpty();
    int32_t at = !parent                ? m_text.length()
                 : outerIsEmpty         ? outer.endBegin
                 : reference && !insert ? m_elements[reference].endEnd + 1
                 : reference            ? m_elements[reference].startBegin
                 : insert               ? outer.startEnd + 1
                                        : outer.endBegin;
    if (!outerIsEmpty) {
        // On a line of its own, right in front of the next tag.
        const int32_t next = skipBlanks(at);
        if (unit(next) == u'<' || !unit(next)) at = next;
    }

    const std::u16string tag(name);
    const std::u16string encoded = x_TextToDoc(ViewOf(value), false);
    std::u16string text;
    if (outerIsEmpty)
        text = u">\r\n";
    else if (parent && outer.startEnd + 1 == outer.endBegin)
        text = u"\r\n";
    Element e{};
    e.startBegin = at + static_cast<int32_t>(text.size());
    if (encoded.empty()) {
        text += u'<' + tag + u"/>";
        e.endEnd = e.startEnd = at + static_cast<int32_t>(text.size()) - 1;
        e.endBegin = e.startEnd - 1;
    } else {
        text += u'<' + tag + u'>';
        e.startEnd = at + static_cast<int32_t>(text.size()) - 1;
        text += encoded;
        e.endBegin = at + static_cast<int32_t>(text.size());
        text += u"</" + tag + u'>';
        e.endEnd = at + static_cast<int32_t>(text.size()) - 1;
    }
    text += u"\r\n";
    const int32_t outerEnd = at + static_cast<int32_t>(text.size());
    if (outerIsEmpty) {
        const TokenPos outerTag = tagName(parent);
        text += u"</" + std::u16string(part(outerTag.left, outerTag.right));
    }
    if (!x_DocChange(at, outerIsEmpty, text)) {
        --m_used;
        return false;
    }

    e.parent = parent;
    int32_t& link = previous ? m_elements[previous].next : m_elements[parent].firstChild;
    e.next = link;
    link = element;
    m_elements[element] = e;
    if (outerIsEmpty) {
        m_elements[parent].startEnd = at;
        m_elements[parent].endBegin = outerEnd;
    }
    if (asChild)
        m_child = element;
    else
        ex_SetPos(element);
    return true;
}
