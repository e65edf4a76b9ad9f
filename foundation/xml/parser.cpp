// From a text to the table of its elements.

#include <algorithm>

#include "foundation/wide_string.h"
#include "foundation/xml/document.h"
#include "platform/platform.h"
#include "platform/text.h"
#include "platform/windows_1252.h"

namespace {

// x_ParseElem calls itself once per level, so this bounds the stack it uses. The root has depth 1;
// 256 nested levels pass and the next one fails.
constexpr int32_t kDeepest = 256;
constexpr int32_t kLongestName = 255;

}  // namespace

// The new record's number, or -1 without memory. References to records end here.
int32_t CXmlDocument::newElement() {
    // The first block is sized by the text, later ones grow by half. A text of 6,400 units starts
    // with 6400 / 64 + 8 = 108 records, and when these are used up the table grows to 108 + 54 + 8
    // = 170.
    if (m_used == m_allocated) {
        const int32_t wanted = std::max(m_allocated + m_allocated / 2, m_text.length() / 64) + 8;
        void* block = MMemRealloc(nullptr, m_elements, wanted * sizeof(Element));
        // m_elements is overwritten only after this check, so that a failure doesn't lose the
        // table that is still in use.
        if (!block) return -1;
        m_elements = static_cast<Element*>(block);
        m_allocated = wanted;
    }
    m_elements[m_used] = {};
    return m_used++;
}

// Returns -1 so that a caller can pass the error on in the same statement.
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
        // Steps over the two dashes that open the comment, so that they can't be taken for part of
        // the closing ones: "<!-->" is not yet complete.
        from += 2;
    } else {
        // The first '>' ends the tag, even one between quotes.
        const int32_t end = findUnit(from, u'>');
        return unit(end) ? end : -1;
    }
    const size_t at = std::u16string_view(m_text.text(), m_text.length()).find(closing, from);
    // The position of the last unit of the closing sign: "-->" found at 10 gives 10 + 3 - 1 = 12.
    return at == std::u16string_view::npos ? -1 : static_cast<int32_t>(at + closing.size()) - 1;
}

// Reads the next element under the parent. Its number; 0 at the parent's end tag, -1 after an error.
int32_t CXmlDocument::x_ParseElem(int32_t parent, int32_t depth) {
    // While an element's content is read, its endBegin is the place to go on from. When its end
    // tag turns up, it holds the '<' of that tag, where x_ParseEndTag starts.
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
        // right is inclusive, so the difference is the length less one, and a name of exactly 255
        // units still passes.
        if (isName && token.right - token.left < kLongestName) break;
        begin = findUnit(end, u'<');
    }
    if (depth > kDeepest) return fail(u"Elements too deep at %s", part(token.left, token.right));

    // May move the table. From here on records are reached by number, and no reference to one is
    // kept across a call that reads children.
    const int32_t element = newElement();
    if (element < 0) return fail(u"Out of memory");
    const bool isEmpty = unit(end - 1) == u'/';
    // In "<a/>" at 0 the tag ends at 3, and endBegin is 2, the '/'. In "<a>" endBegin is 3, the
    // first unit of the content; both it and endEnd are corrected as children and end tag are
    // read.
    m_elements[element] = {.startBegin = begin,
                           .startEnd = end,
                           .endBegin = isEmpty ? end - 1 : end + 1,
                           .endEnd = end,
                           .parent = parent,
                           .firstChild = 0,
                           .next = 0};
    if (isEmpty) return element;

    // 0 means "no child yet", which no real child can be mistaken for, since record 0 is the
    // holder above the root.
    for (int32_t last = 0;;) {
        const int32_t child = x_ParseElem(element, depth + 1);
        if (child < 0) return child;
        if (child == 0) break;
        (last ? m_elements[last].next : m_elements[element].firstChild) = child;
        // The next child is looked for behind this one, not inside it.
        m_elements[element].endBegin = m_elements[child].endEnd + 1;
        last = child;
    }
    return x_ParseEndTag(element, part(token.left, token.right)) ? element : -1;
}

bool CXmlDocument::x_ParseEndTag(int32_t element, std::u16string_view name) {
    TokenPos token{.next = m_elements[element].endBegin + 1};
    x_FindToken(token);  // the '/' that ended the children
    const bool isHere = x_FindToken(token) && !token.isString;
    // The whole names are compared, prefix included.
    if (!isHere || part(token.left, token.right) != name) {
        fail(u"End tag does not correspond to %s", name);
        return false;
    }
    // Whatever stands between the name and the '>' is skipped.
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
    // Record 0 is made first, as the parent of the root; its endBegin of 0 starts the reading at
    // the beginning of the text. Only one element is read under it, so what follows the root is
    // not looked at.
    const int32_t root = newElement() == 0 && m_text.length() > 0 ? x_ParseElem(0, 1) : 0;
    // 0 means that the text was empty or began with an end tag; both are failures too.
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
    // Ends the text at the first NUL; without one, find gives npos and substr keeps everything.
    source = source.substr(0, source.find('\0'));
    // Whoever writes 8-bit texts means this code page, also when he calls it Latin-1.
    const bool isWindows1252 = !isUtf8(source);
    // Each Windows-1252 byte becomes one unit. For UTF-8 a first call without a buffer only
    // counts.
    const size_t units = isWindows1252 ? source.size() : writeUtf16(source, nullptr, 0);
    CMStr text;
    // A text that is too long or finds no memory stays empty, and parse then refuses it.
    if (units < CMStr::kLongest && text.resize(static_cast<int32_t>(units))) {
        if (isWindows1252)
            std::ranges::transform(source, text.text(), fromWindows1252);
        else
            writeUtf16(source, text.text(), units);
    }
    const bool isGood = parse(std::move(text));
    m_isWindows1252 = isGood && isWindows1252;
    return isGood;
}
