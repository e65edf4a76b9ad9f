#include "foundation/xml/document.h"

#include <algorithm>
#include <string>

#include "foundation/wide_string.h"
#include "foundation/xml/entities.h"
#include "platform/platform.h"

CXmlDocument::~CXmlDocument() { MMemFree(nullptr, m_elements); }

CXmlDocument& CXmlDocument::operator=(const CXmlDocument& other) {
    if (this == &other) return *this;
    clear();
    m_text = other.m_text;
    if (m_text.length() != other.m_text.length() || other.m_used == 0) return *this;
    void* block = MMemRealloc(nullptr, m_elements, other.m_used * sizeof(Element));
    if (!block) {
        clear();
        return *this;
    }
    m_elements = static_cast<Element*>(block);
    m_allocated = m_used = other.m_used;
    std::copy_n(other.m_elements, m_used, m_elements);
    m_parent = other.m_parent;
    m_current = other.m_current;
    m_child = other.m_child;
    m_isWindows1252 = other.m_isWindows1252;
    return *this;
}

void CXmlDocument::clear() {
    m_text = CMStr();
    m_used = 0;
    m_parent = m_current = m_child = 0;
    m_isWindows1252 = false;
}

// --- Getters

namespace {

XmlResult answer(XmlResult result, char16_t* buffer, int32_t* size) {
    if (*size > 0) buffer[0] = 0;
    return result;
}

XmlResult needRoom(size_t length, char16_t* buffer, int32_t* size) {
    if (*size > 0 && length < static_cast<size_t>(*size)) return kXmlOk;
    answer(kXmlBufferTooSmall, buffer, size);
    *size = static_cast<int32_t>(length) + 1;
    return kXmlBufferTooSmall;
}

XmlResult copy(std::u16string_view text, char16_t* buffer, int32_t* size) {
    const XmlResult result = needRoom(text.size(), buffer, size);
    if (result != kXmlOk) return result;
    *std::copy(text.begin(), text.end(), buffer) = 0;
    return kXmlOk;
}

}  // namespace

XmlResult CXmlDocument::x_TextFromDoc(int32_t left, int32_t right, char16_t* buffer, int32_t* size) const {
    std::u16string_view text = part(left, right);
    // Decoding never makes a text longer.
    const XmlResult result = needRoom(text.size(), buffer, size);
    if (result != kXmlOk) return result;
    while (!text.empty()) {
        const char16_t next = text[0];
        text.remove_prefix(1);
        const XmlReference reference = next == u'&' ? readReference(text) : XmlReference();
        if (reference.length == 0) *buffer++ = next;
        buffer = std::copy_n(reference.units, reference.unitCount, buffer);
        text.remove_prefix(reference.length);
    }
    *buffer = 0;
    return kXmlOk;
}

XmlResult CXmlDocument::x_GetTagName(int32_t element, char16_t* buffer, int32_t* size) const {
    if (!isElement(element)) return answer(kXmlNotFound, buffer, size);
    const TokenPos token = tagName(element);
    return copy(part(token.left, token.right), buffer, size);
}

XmlResult CXmlDocument::x_GetData(int32_t element, char16_t* buffer, int32_t* size, bool whole) const {
    if (!isElement(element)) return answer(kXmlNotFound, buffer, size);
    const Element& e = m_elements[element];
    if (e.isEmpty()) return answer(kXmlOk, buffer, size);

    constexpr std::u16string_view kOpen = u"<![CDATA[", kClose = u"]]>";
    const auto content = part(e.startEnd + 1, e.endBegin - 1);
    const size_t first = skipBlanks(e.startEnd + 1) - (e.startEnd + 1);
    if (first < content.size() && content.substr(first).starts_with(kOpen)) {
        const size_t begin = first + kOpen.size();
        const size_t end = content.find(kClose, begin);
        if (end != content.npos) return copy(content.substr(begin, end - begin), buffer, size);
    }
    if (e.firstChild && !whole) return x_TextFromDoc(e.startEnd + 1, findUnit(e.startEnd + 1, u'<') - 1, buffer, size);
    return x_TextFromDoc(e.startEnd + 1, e.endBegin - 1, buffer, size);
}

XmlResult CXmlDocument::x_GetAttrib(int32_t element, char16_t* buffer, int32_t* size, const char16_t* name) const {
    TokenPos token{};
    if (!isElement(element) || !name || x_FindAttrib(token, element, name) != Find::kValue)
        return answer(kXmlNoAttribute, buffer, size);
    return x_TextFromDoc(token.left, token.right, buffer, size);
}

XmlResult CXmlDocument::GetTagName(char16_t* buffer, int32_t* size) const {
    return x_GetTagName(m_current, buffer, size);
}
XmlResult CXmlDocument::GetChildTagName(char16_t* buffer, int32_t* size) const {
    return x_GetTagName(m_child, buffer, size);
}
XmlResult CXmlDocument::GetData(char16_t* buffer, int32_t* size, bool whole) const {
    return x_GetData(m_current, buffer, size, whole);
}
XmlResult CXmlDocument::GetChildData(char16_t* buffer, int32_t* size) const {
    return x_GetData(m_child, buffer, size, false);
}
XmlResult CXmlDocument::GetAttrib(char16_t* buffer, int32_t* size, const char16_t* name) const {
    return x_GetAttrib(m_current, buffer, size, name);
}
XmlResult CXmlDocument::GetChildAttrib(char16_t* buffer, int32_t* size, const char16_t* name) const {
    return x_GetAttrib(m_child, buffer, size, name);
}

XmlResult CXmlDocument::GetElemSet(const char16_t* name, char16_t* buffer, int32_t* size) const {
    if (!isElement(m_current) || !name || !*name || !matches(m_current, name))
        return answer(kXmlNoElementSet, buffer, size);
    int32_t last = m_current;
    while (m_elements[last].next && matches(m_elements[last].next, name)) last = m_elements[last].next;
    return copy(part(m_elements[m_current].startBegin, m_elements[last].endEnd), buffer, size);
}

std::vector<XmlAttribute> CXmlDocument::GetAllAttrib() const {
    std::vector<XmlAttribute> attributes;
    if (!isElement(m_current)) return attributes;
    std::u16string_view name;
    for (TokenPos token = tagName(m_current); x_FindToken(token);) {
        if (isToken(token, u'>') || isToken(token, u'/') || isToken(token, u'?')) break;
        if (!token.isString) {
            if (!isToken(token, u'=')) name = part(token.left, token.right);
            continue;
        }
        int32_t size = token.right - token.left + 2;
        std::u16string value(size, u'\0');
        x_TextFromDoc(token.left, token.right, value.data(), &size);
        if (value[0]) attributes.push_back({CQuvStringW(name), CQuvStringW(value.c_str())});
    }
    return attributes;
}

bool CXmlDocument::HasAttrib(int32_t element, const char16_t* name) const {
    TokenPos token{};
    return isElement(element) && name && x_FindAttrib(token, element, name) == Find::kValue;
}

std::vector<CXmlDocument::AttribPos> CXmlDocument::FindAttribs(int32_t element) const {
    std::vector<AttribPos> attributes;
    if (!isElement(element)) return attributes;
    attributes.reserve(32);
    TokenPos token = tagName(element);
    TokenPos previous{}, beforePrevious{};
    while (x_FindToken(token)) {
        if (token.isString) {
            // A value's name stands two tokens before it, in front of the '='. Of a repeated name the last one counts.
            const auto name = part(beforePrevious.left, beforePrevious.right);
            const bool isName = beforePrevious.next && !beforePrevious.isString && !isToken(beforePrevious, u'=');
            if (isName && (previous.isString || name != part(previous.left, previous.right)))
                attributes.push_back({name.substr(name.rfind(u':') + 1), token.left, token.right});
        } else if (isToken(token, u'>') || isToken(token, u'/') || isToken(token, u'?')) {
            break;
        }
        beforePrevious = previous;
        previous = token;
    }
    return attributes;
}

XmlResult CXmlDocument::GetAttrib(const AttribPos& attribute, char16_t* buffer, int32_t* size) const {
    return x_TextFromDoc(attribute.left, attribute.right, buffer, size);
}

// --- Positions

void CXmlDocument::ex_SetPos(int32_t element) {
    m_current = isElement(element) ? element : 0;
    m_parent = m_current ? m_elements[m_current].parent : 0;
    m_child = 0;
}

// The next child of the parent behind `after`, or the first one, that has any of the names. No list: any element.
int32_t CXmlDocument::firstOf(int32_t parent, const char16_t* const* names, int32_t count, int32_t after,
                              int32_t* which) const {
    if (m_used == 0) return 0;
    int32_t at = after ? m_elements[after].next : m_elements[parent].firstChild;
    for (; at; at = m_elements[at].next) {
        if (!names) return at;
        for (int32_t i = 0; i < count; ++i) {
            if (!matches(at, names[i])) continue;
            if (which) *which = i;
            return at;
        }
    }
    return 0;
}

bool CXmlDocument::FindElem(const char16_t* name) {
    const int32_t found = firstOf(m_parent, &name, 1, m_current, nullptr);
    if (found) ex_SetPos(found);
    return found != 0;
}

bool CXmlDocument::FindChildElem(const char16_t* name) {
    if (!m_current && !FindElem(nullptr)) return false;
    const int32_t found = firstOf(m_current, &name, 1, m_child, nullptr);
    if (!found) return false;
    m_child = found;
    m_parent = m_elements[m_current].parent;
    return true;
}

bool CXmlDocument::FindMultiElem(char16_t* found, const char16_t* const* names, int32_t count) {
    if (names && count > 0 && !names[0]) names = nullptr;
    int32_t which = 0;
    const int32_t element = firstOf(m_parent, names, count, m_current, &which);
    if (!element) return false;
    if (found && names) quv_wcscpy(found, names[which]);
    ex_SetPos(element);
    return true;
}

bool CXmlDocument::IntoElem() {
    if (!m_current) return false;
    m_parent = m_current;
    m_current = m_child;
    m_child = 0;
    return true;
}

bool CXmlDocument::OutOfElem() {
    if (!m_parent) return false;
    m_child = m_current;
    m_current = m_parent;
    m_parent = m_elements[m_current].parent;
    return true;
}
