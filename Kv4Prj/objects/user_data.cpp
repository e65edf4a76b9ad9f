/*
 * Keeps named values as INI text behind a binary header in a node's user data. The constructor
 * copies the node's block, and the derived class points m_text at the text in it through findText.
 * Getters scan that copy; setters build the whole text anew with withLine and pass it to the
 * derived save, which adds the header and ends in write. Since m_text is a view into m_block, the
 * two must change together.
 */
#include "Kv4Prj/objects/user_data.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "document/util/fill_text.h"
#include "foundation/string_tools.h"
#include "foundation/text_ini.h"
#include "foundation/wide_string.h"
#include "platform/bytes.h"

using namespace ProjectEngine;
using std::u16string_view;

static_assert(std::endian::native == std::endian::little, "the stored text is read where it lies");

namespace {

u16string_view sectionName(const char16_t* section) { return section ? section : u"Property"; }

bool sameSection(u16string_view a, u16string_view b) {
    return a == b || std::ranges::equal(a, b, {}, quv_towlower, quv_towlower);
}

// Refuses what would split differently when read: key "a=b" with value "1" would come back as key
// "a" with value "b=1". A value may contain "=", because the first one on the line ends the key.
bool canBeReadBack(u16string_view section, u16string_view key, u16string_view value) {
    constexpr size_t kNone = u16string_view::npos;
    return section.find_first_of(u"]\r\n") == kNone && !key.empty() && quv_iswalnum(key[0]) &&
           key.find_first_of(u"=\r\n") == kNone && value.find_first_of(u"\r\n") == kNone;
}

// With the blanks in front of it, which the scanner passes over: no writer of these texts adds any of its own.
u16string_view wholeValue(const IniScanner& scan) {
    // The value starts one unit behind the key, past the "=". In "name= Tom" the key ends at 4, so
    // the value starts at 5 and keeps its blank.
    return {scan.key.data() + scan.key.size() + 1, scan.value.data() + scan.value.size()};
}

// Offsets into a text. Each end lies behind the line feed, if there is one.
struct Places {
    size_t lineStart = 0, lineEnd = 0;  // the key's line; equal without one
    size_t sectionEnd = 0;              // 0 without that section
    size_t textEnd = 0;                 // of all that can be read
};

// The subtractions need the scanner's views to lie inside this very text. For "[sec]\na=1\n" and
// key "a", the line runs from 6 to 10, and both the section and the text end at 10. If a key or
// section stands twice, the later one wins, as in find.
Places placesIn(u16string_view text, u16string_view section, u16string_view key) {
    Places places;
    for (IniScanner scan(text); scan.next();) {
        const bool isHeader = scan.key.empty();
        const u16string_view last = isHeader ? scan.section : scan.value;
        // A header's view stops before its "]", hence the one unit more: in "[sec]" the name ends
        // at 4 and the header at 5.
        size_t end = last.data() + last.size() + isHeader - text.data();
        while (end < text.size() && (text[end] == u'\r' || text[end] == u'\n')) ++end;
        places.textEnd = end;
        if (!sameSection(scan.section, section)) continue;
        places.sectionEnd = end;
        if (isHeader || scan.key != key) continue;
        places.lineStart = scan.key.data() - text.data();
        places.lineEnd = end;
    }
    return places;
}

// Without a value, the key's line goes.
std::u16string withLine(u16string_view text, u16string_view section, u16string_view key,
                        std::optional<u16string_view> value) {
    const Places places = placesIn(text, section, key);
    const bool hasLine = places.lineEnd != 0;
    // A known key is rewritten in its place, a new one goes to the end of its section, and a new
    // section to the end of the text. That keeps the order in which keys were first set.
    const size_t from = hasLine ? places.lineStart : places.sectionEnd ? places.sectionEnd : places.textEnd;
    std::u16string result;
    // The 8 covers the six units that may be added: a line feed in front, "[", "]", its line feed,
    // "=" and the last line feed.
    result.reserve(text.size() + section.size() + key.size() + (value ? value->size() : 0) + 8);
    result = text.substr(0, from);
    // A stored text may lack its last line feed; without this one, "a=1" and "b=2" would become a
    // single line.
    if (from > 0 && result.back() != u'\n') result += u'\n';
    if (!places.sectionEnd) result.append(u"[").append(section).append(u"]\n");
    if (value) result.append(key).append(u"=").append(*value).append(u"\n");
    // An old line is skipped here. Setting a to 9 in "[sec]\na=1\nb=2\n" keeps 0 to 6, adds
    // "a=9\n" and goes on at 10.
    const size_t rest = hasLine ? places.lineEnd : from;
    return result.append(text.substr(rest, places.textEnd - rest));
}

}  // namespace

NodeProperties::NodeProperties(IPEType* node, bool keepsEmptyValues)
    : m_node(node), m_keepsEmptyValues(keepsEmptyValues) {
    const int32_t bytes = node ? node->GetUserData(nullptr) : 0;
    if (bytes < 1) return;
    // One unit more than the half, so that an odd count fits: 5 bytes get 3 units, 6 bytes get 4.
    m_block.resize(bytes / 2 + 1);
    tagPEUserData data{.length = bytes, .data = m_block.data()};
    m_bytes = node->GetUserData(&data);
}

void NodeProperties::findText(size_t firstByte, size_t bytes) {
    // Units are addressed, so the offset must be even. The length is compared with what is left,
    // not added to the offset, so a huge stored length cannot wrap around. A refusal leaves m_text
    // empty.
    if (firstByte % 2 || firstByte > m_bytes || bytes > m_bytes - firstByte) return;
    m_text = u16string_view(m_block).substr(firstByte / 2, bytes / 2);
    m_text = m_text.substr(0, m_text.find(u'\0'));
}

// Needs a node and a header of an even number of bytes. The text may be m_text itself, so the new
// block is finished before the old one is replaced.
bool NodeProperties::write(const void* header, size_t headerBytes, u16string_view text) {
    std::u16string block;
    block.reserve(headerBytes / 2 + text.size());
    block.resize(headerBytes / 2);
    std::memcpy(block.data(), header, headerBytes);
    m_block = std::move(block.append(text));
    // The terminator is stored too: a header of 1068 bytes and 15 units of text make 2 * (534 + 15
    // + 1) = 1100 bytes.
    m_bytes = 2 * (m_block.size() + 1);
    m_text = u16string_view(m_block).substr(headerBytes / 2);
    const tagPEUserData data{.length = static_cast<int32_t>(m_bytes), .data = m_block.data()};
    m_node->SetUserData(&data);
    return true;
}

// Of a key that stands twice, the later one counts.
std::optional<u16string_view> NodeProperties::find(const char16_t* section, const char16_t* key) const {
    const u16string_view wanted = ViewOf(key), place = sectionName(section);
    std::optional<u16string_view> value;
    for (IniScanner scan(m_text); !wanted.empty() && scan.next();)
        if (scan.key == wanted && sameSection(scan.section, place)) value = wholeValue(scan);
    return value;
}

CQuvStringW NodeProperties::GetPropertyText(const char16_t* section, const char16_t* key,
                                            const char16_t* defaultText) const {
    return CQuvStringW(find(section, key).value_or(ViewOf(defaultText)));
}

int32_t NodeProperties::GetPropertyString(const char16_t* section, const char16_t* key, const char16_t* defaultText,
                                          char16_t* buffer, int32_t units) const {
    if (!m_node || !buffer) return 0;
    const auto value = find(section, key);
    // With neither a value nor a default, the buffer is left as it was.
    if (value || defaultText) fillText(value.value_or(ViewOf(defaultText)), buffer, units);
    return value ? static_cast<int32_t>(value->size()) : 0;
}

int32_t NodeProperties::GetPropertyInt(const char16_t* section, const char16_t* key, int32_t defaultValue) const {
    // Room for the longest number, "-2147483648", which takes 11 units and a terminator.
    char16_t digits[16];
    return GetPropertyString(section, key, nullptr, digits, std::size(digits)) ? CKV4StrTool::Str2Long(digits)
                                                                               : defaultValue;
}

double NodeProperties::GetPropertyDouble(const char16_t* section, const char16_t* key, double defaultValue) const {
    // Read at full length, not through a small buffer: 1e300 written with "%f" has 308 characters.
    const CQuvStringW value = GetPropertyText(section, key, nullptr);
    return value.IsEmpty() ? defaultValue : CKV4StrTool::Str2Double(value);
}

bool NodeProperties::GetPropertyStruct(const char16_t* section, const char16_t* key, void* record,
                                       uint32_t size) const {
    if (!record || size == 0) return false;
    _String2Struct(record, size, GetPropertyText(section, key, nullptr));
    return true;
}

bool NodeProperties::SetPropertyString(const char16_t* section, const char16_t* key, const char16_t* text) {
    if (!m_node || !canBeReadBack(sectionName(section), ViewOf(key), ViewOf(text))) return false;
    const u16string_view value = ViewOf(text);
    // On pages an empty value removes the line, and an absent key is already a success. Objects
    // keep "key=", which find tells apart from an absent key.
    if (value.empty() && !m_keepsEmptyValues) return !find(section, key) || Delete(section, key);
    // An equal value counts as written, and the node is not touched.
    return find(section, key) == value || save(withLine(m_text, sectionName(section), key, value));
}

bool NodeProperties::SetPropertyInt(const char16_t* section, const char16_t* key, int32_t value) {
    return SetPropertyString(section, key, MWFormat(u"%d", value));
}

bool NodeProperties::SetPropertyDouble(const char16_t* section, const char16_t* key, double value) {
    // Six decimals are kept: 0.5 becomes "0.500000", and 0.0000001 becomes "0.000000".
    return SetPropertyString(section, key, MWFormat(u"%f", value));
}

bool NodeProperties::SetPropertyStruct(const char16_t* section, const char16_t* key, const void* record,
                                       uint32_t size) {
    // Two digits for each byte, so 01 ab ff becomes "01abff". A null record gives an empty value,
    // which on a page removes the key.
    std::u16string digits(record ? size_t{size} * 2 : 0, u'\0');
    if (record) _Struct2String(record, size, digits.data());
    return SetPropertyString(section, key, digits.c_str());
}

bool NodeProperties::Delete(const char16_t* section, const char16_t* key) {
    return find(section, key) && save(withLine(m_text, sectionName(section), key, std::nullopt));
}
