#include "foundation/xml/document.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "foundation/wide_string.h"
#include "platform/log.h"
#include "platform/new_file.h"
#include "platform/text.h"

// --- The text

namespace {

constexpr int64_t kLongest = 1 << 30;

}  // namespace

char16_t CMStr::s_empty[1] = {};

CMStr::~CMStr() {
    if (m_capacity) MMemFree(nullptr, m_text);
}

bool CMStr::reserve(int32_t length) {
    if (length < m_capacity) return true;
    void* block = MMemRealloc(nullptr, m_capacity ? m_text : nullptr, (size_t(length) + 1) * sizeof(char16_t));
    if (!block) return false;
    m_text = static_cast<char16_t*>(block);
    m_capacity = length + 1;
    m_text[m_length] = 0;
    return true;
}

CMStr& CMStr::operator=(const CMStr& other) {
    if (this != &other) SetString({other.m_text, size_t(other.m_length)});
    return *this;
}

CMStr& CMStr::operator=(CMStr&& other) noexcept {
    std::swap(m_text, other.m_text);
    std::swap(m_length, other.m_length);
    std::swap(m_capacity, other.m_capacity);
    return *this;
}

CMStr& CMStr::operator=(const char16_t* text) {
    SetString(text);
    return *this;
}

CMStr& CMStr::operator+=(const char16_t* text) {
    replace(m_length, 0, ViewOf(text));
    return *this;
}

bool CMStr::SetString(std::u16string_view text) { return replace(0, m_length, text); }

bool CMStr::replace(int32_t at, int32_t count, std::u16string_view text) {
    at = std::clamp(at, 0, m_length);
    count = std::clamp(count, 0, m_length - at);
    const int64_t length = int64_t{m_length} - count + static_cast<int64_t>(text.size());
    if (length == 0 && m_capacity == 0) return true;
    // Room for a few more edits, so that not each of them moves the whole document twice.
    if (length >= m_capacity && !(length < kLongest && reserve(int32_t(length + (m_capacity ? length / 16 : 0)))))
        return false;
    const auto inserted = static_cast<int32_t>(text.size());
    std::memmove(m_text + at + inserted, m_text + at + count, (m_length - at - count) * sizeof(char16_t));
    if (inserted) std::memcpy(m_text + at, text.data(), inserted * sizeof(char16_t));
    m_length = static_cast<int32_t>(length);
    m_text[m_length] = 0;
    return true;
}

bool CMStr::resize(int32_t n) {
    if (n < 0 || !reserve(n)) return false;
    if (n > m_length) std::fill(m_text + m_length, m_text + n, u'\0');
    m_text[n] = 0;
    m_length = n;
    return true;
}

int32_t CMStr::find(char16_t unit, int32_t start) const {
    if (start < 0 || start >= m_length) return -1;
    return static_cast<int32_t>(std::u16string_view(m_text, m_length).find(unit, start));
}

int32_t CMStr::find(const char16_t* text, int32_t start) const {
    if (start < 0 || start >= m_length) return -1;
    return static_cast<int32_t>(std::u16string_view(m_text, m_length).find(ViewOf(text), start));
}

bool CMStr::substr(int32_t start, int32_t count, char16_t* buffer, int32_t size) const {
    if (!buffer || size < 1) return false;
    buffer[0] = 0;
    if (start < 0 || start >= m_length || count < 1) return false;
    const int32_t n = std::min(count, m_length - start);
    if (n >= size) return false;
    std::copy_n(m_text + start, n, buffer);
    buffer[n] = 0;
    return true;
}

uint32_t CMStr::operator[](const CMStr&) const {
    uint32_t key = 0;
    for (int32_t i = 0; i < std::min(m_length, 4); ++i) key += uint32_t{m_text[i]} << (8 * i);
    return key;
}

// --- Scanning

namespace {

constexpr int32_t kDeepest = 256;
constexpr int32_t kLongestName = 255;

struct Entity {
    std::u16string_view code;  // behind the ampersand
    char16_t unit;
};
constexpr Entity kEntities[] = {{u"lt;", u'<'}, {u"amp;", u'&'}, {u"gt;", u'>'}, {u"apos;", u'\''}, {u"quot;", u'"'}};

bool isBlank(char16_t unit) { return unit == u' ' || unit == u'\t' || unit == u'\n' || unit == u'\r'; }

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
    if (token.empty()) return false;
    const auto asked = ViewOf(name);
    if (!asked.starts_with(token)) return false;
    return asked.size() == token.size() || quv_wcschr(u" =/[", asked[token.size()]);
}

std::u16string x_TextToDoc(std::u16string_view text, bool inAttribute) {
    std::u16string encoded;
    encoded.reserve(text.size() + text.size() / 10 + 7);
    for (const char16_t unit : text) {
        const auto* entity = std::find_if(std::begin(kEntities), std::end(kEntities),
                                          [unit](const Entity& candidate) { return candidate.unit == unit; });
        const bool isQuote = unit == u'"' || unit == u'\'';
        if (entity == std::end(kEntities) || (isQuote && !inAttribute))
            encoded += unit;
        else
            (encoded += u'&') += entity->code;
    }
    return encoded;
}

}  // namespace

std::u16string_view CXmlDocument::part(int32_t left, int32_t right) const {
    return right < left ? std::u16string_view() : std::u16string_view(m_text.text() + left, right - left + 1);
}

int32_t CXmlDocument::findUnit(int32_t from, char16_t wanted) const {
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
        token = {.next = quote + (unit(quote) != 0), .left = at + 1, .right = quote - 1, .isString = true};
        return true;
    }
    int32_t end = at;
    while (!endsToken(unit(end))) ++end;
    token.next = std::max(end, at + 1);
    token.right = token.next - 1;
    return true;
}

bool CXmlDocument::isToken(const TokenPos& token, char16_t wanted) const {
    return !token.isString && token.left == token.right && unit(token.left) == wanted;
}

CXmlDocument::TokenPos CXmlDocument::tagName(int32_t element) const {
    TokenPos token{.next = m_elements[element].startBegin + 1};
    x_FindToken(token);
    return token;
}

bool CXmlDocument::matches(int32_t element, const char16_t* name) const {
    if (!name || !*name) return true;
    const TokenPos token = tagName(element);
    return isNamed(part(token.left, token.right), name);
}

// The token is then the name or the value that was found, or what ended the search.
CXmlDocument::Find CXmlDocument::x_FindAttrib(TokenPos& token, int32_t element, const char16_t* name) const {
    token = tagName(element);
    int32_t sinceMatch = 0;  // tokens, the matching name included
    while (x_FindToken(token)) {
        if (sinceMatch) ++sinceMatch;
        if (token.isString) {
            if (sinceMatch == 3) return Find::kValue;
            continue;
        }
        if (isToken(token, u'>') || isToken(token, u'/') || isToken(token, u'?')) return Find::kNone;
        if (isToken(token, u'=')) continue;
        if (!name) return Find::kName;
        if (isNamed(part(token.left, token.right), name)) sinceMatch = 1;
    }
    return Find::kNone;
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
        char16_t next = text[0];
        text.remove_prefix(1);
        if (next == u'&') {
            for (const Entity& entity : kEntities) {
                if (!text.starts_with(entity.code)) continue;
                next = entity.unit;
                text.remove_prefix(entity.code.size());
                break;
            }
        }
        *buffer++ = next;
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

// --- Parsing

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
    m_widened = other.m_widened;
    return *this;
}

void CXmlDocument::clear() {
    m_text = CMStr();
    m_used = 0;
    m_parent = m_current = m_child = 0;
    m_widened = false;
}

// The new record's number, or -1 without memory. References to records end here.
int32_t CXmlDocument::newElement() {
    if (m_used == m_allocated) {
        const int32_t wanted = std::max(m_allocated + m_allocated / 2, m_text.length() / 64) + 8;
        void* block = MMemRealloc(nullptr, m_elements, wanted * sizeof(Element));
        if (!block) return -1;
        m_elements = static_cast<Element*>(block);
        m_allocated = wanted;
    }
    m_elements[m_used] = {};
    return m_used++;
}

int32_t CXmlDocument::fail(const char16_t* message, std::u16string_view name) {
    m_error = MWFormat(message, CQuvStringW(name.substr(0, 61)));
    return -1;
}

// The last unit of a tag, or -1.
int32_t CXmlDocument::endOfTag(const TokenPos& name) const {
    std::u16string_view closing = u">";
    int32_t from = name.next;
    if (isToken(name, u'?')) {
        closing = u"?>";
    } else if (isToken(name, u'!') && unit(from) == u'[') {
        closing = u"]]>";
    } else if (isToken(name, u'!') && unit(from) == u'-') {
        closing = u"-->";
        from += 2;
    } else {
        const int32_t end = findUnit(from, u'>');
        return unit(end) ? end : -1;
    }
    const size_t at = std::u16string_view(m_text.text(), m_text.length()).find(closing, from);
    return at == std::u16string_view::npos ? -1 : static_cast<int32_t>(at + closing.size()) - 1;
}

// Reads the next element under the parent. Its number; 0 at the parent's end tag, -1 after an error.
int32_t CXmlDocument::x_ParseElem(int32_t parent, int32_t depth) {
    int32_t begin = findUnit(m_elements[parent].endBegin, u'<');
    int32_t end;
    TokenPos token;
    for (;;) {
        if (!unit(begin)) return fail(u"Element tag not found");
        m_elements[parent].endBegin = begin;
        token = {.next = begin + 1};
        if (!x_FindToken(token)) return fail(u"Abrupt end within tag");
        if (token.isString) return fail(u"Tag starts with quote");
        if (isToken(token, u'/')) return 0;
        end = endOfTag(token);
        if (end < 0) return fail(u"End of tag not found");
        // Instructions, comments, declarations and names that no getter could hold are passed over.
        const bool isName = !isToken(token, u'?') && !isToken(token, u'!');
        if (isName && token.right - token.left < kLongestName) break;
        begin = findUnit(end, u'<');
    }
    if (depth > kDeepest) return fail(u"Elements too deep at %s", part(token.left, token.right));

    const int32_t element = newElement();
    if (element < 0) return fail(u"Out of memory");
    const bool isEmpty = unit(end - 1) == u'/';
    m_elements[element] = {.startBegin = begin,
                           .startEnd = end,
                           .endBegin = isEmpty ? end - 1 : end + 1,
                           .endEnd = end,
                           .parent = parent,
                           .firstChild = 0,
                           .next = 0};
    if (isEmpty) return element;

    for (int32_t last = 0;;) {
        const int32_t child = x_ParseElem(element, depth + 1);
        if (child < 0) return child;
        if (child == 0) break;
        (last ? m_elements[last].next : m_elements[element].firstChild) = child;
        m_elements[element].endBegin = m_elements[child].endEnd + 1;
        last = child;
    }
    return x_ParseEndTag(element, part(token.left, token.right)) ? element : -1;
}

bool CXmlDocument::x_ParseEndTag(int32_t element, std::u16string_view name) {
    TokenPos token{.next = m_elements[element].endBegin + 1};
    x_FindToken(token);  // the '/' that ended the children
    const bool isHere = x_FindToken(token) && !token.isString;
    if (!isHere || part(token.left, token.right) != name) {
        fail(u"End tag does not correspond to %s", name);
        return false;
    }
    while (x_FindToken(token)) {
        if (!isToken(token, u'>')) continue;
        m_elements[element].endEnd = token.left;
        return true;
    }
    fail(u"End tag not completed for element %s", name);
    return false;
}

bool CXmlDocument::parse(CMStr text) {
    clear();
    m_error.Release();
    m_text = std::move(text);
    const int32_t root = newElement() == 0 && m_text.length() > 0 ? x_ParseElem(0, 1) : 0;
    if (root <= 0) {
        clear();
        return false;
    }
    m_elements[0].firstChild = root;
    return true;
}

bool CXmlDocument::SetDoc(const char16_t* text) { return parse(CMStr(text)); }

bool CXmlDocument::SetDoc(const char* bytes, size_t length) {
    std::string_view source(bytes ? bytes : "", bytes ? length : 0);
    source = source.substr(0, source.find('\0'));
    const bool isWide = !isUtf8(source);
    const size_t units = isWide ? source.size() : writeUtf16(source, nullptr, 0);
    CMStr text;
    if (units < kLongest && text.resize(static_cast<int32_t>(units))) {
        if (isWide)
            std::transform(source.begin(), source.end(), text.text(), [](char c) { return static_cast<uint8_t>(c); });
        else
            writeUtf16(source, text.text(), units);
    }
    const bool isGood = parse(std::move(text));
    m_widened = isGood && isWide;
    return isGood;
}

// --- Files

namespace {

void logStep(const char* step) { ZEL_LOG(LogPriority::Information, "MARKUP", "CXmlDocument::Open %s", step); }

struct Block {
    explicit Block(size_t bytes) : data(static_cast<char*>(MMemAlloc(nullptr, bytes))) {}
    ~Block() { MMemFree(nullptr, data); }
    Block(const Block&) = delete;
    Block& operator=(const Block&) = delete;
    char* data;
};

}  // namespace

bool CXmlDocument::Open(const char16_t* path) {
    logStep("1");
    clear();
    logStep("2");
    bool isGood = false;
    if (const MStreamHandle stream = MStreamOpenFromFileW(path, kOpenToRead)) {
        const uint32_t size = MStreamGetSize(stream);
        logStep("3");
        const Block bytes(size);
        const bool isRead = bytes.data && MStreamRead(stream, bytes.data, size) == size;
        logStep("4");
        isGood = isRead && SetDoc(bytes.data, size);
        logStep("5");
        logStep("6");
        MStreamClose(stream);
        logStep("7");
    }
    logStep("end");
    return isGood;
}

bool CXmlDocument::Save(const char16_t* path) const {
    if (m_text.length() == 0) return false;
    const std::u16string_view text(m_text.text(), m_text.length());
    std::string bytes;
    if (m_widened && std::all_of(text.begin(), text.end(), [](char16_t unit) { return unit < 0x100; }))
        bytes.assign(text.begin(), text.end());
    // Open takes what looks like UTF-8 for UTF-8.
    if (bytes.empty() || isUtf8(bytes)) bytes = toUtf8(text);

    NewFile file(toUtf8(ViewOf(path)));
    const auto size = static_cast<uint32_t>(bytes.size());
    return MStreamWrite(file.stream(), bytes.data(), size) == size && file.commit();
}

// --- Editing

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
