/*
 * Reads and writes properties as lines of text, and finds their section in a larger blob.
 * splitPropertyBlob looks for the bytes of the head, loads UTF-16 from there and cuts at the next
 * head; joinPropertyBlob puts the parts together again. Both the line reader and the splitting
 * rely on nextSection for the end of a section, and isPropertyKey refuses keys that could pass for
 * a head.
 */
#include "document/node/property_text.h"

#include <algorithm>

#include "document/util/utf16_bytes.h"

namespace ProjectEngine {
namespace {

using Text = std::u16string_view;
constexpr Text kLineBreaks = u"\r\n";

std::u16string sectionTag() { return u'[' + std::u16string(PROPERTY_SECTION_PROJECT) + u']'; }

// Where the first '[' stands that has only blanks before it in its line. The first line does not count.
size_t nextSection(Text text) {
    // Starting at 2 also keeps bracket - 1 from wrapping round. In "  [x]" only blanks precede the
    // bracket, so before is npos and the search goes on.
    for (size_t bracket = text.find(u'[', 2); bracket != Text::npos; bracket = text.find(u'[', bracket + 1)) {
        const size_t before = text.find_last_not_of(u' ', bracket - 1);
        if (before != Text::npos && IsLineBreak(text[before])) return bracket;
    }
    return text.size();
}

// Without the next section, and without the blanks before its head.
Text firstSection(Text text) {
    const size_t end = nextSection(text);
    // The line break before the head stays: "a=1\r\n  [O]" is cut to "a=1\r\n".
    return end == text.size() ? text : text.substr(0, text.find_last_not_of(u' ', end - 1) + 1);
}

}  // namespace

bool isPropertyKey(Text key) {
    if (key.empty() || key.find_first_of(u"=\r\n") != Text::npos) return false;
    const size_t first = key.find_first_not_of(u' ');
    return first == Text::npos || key[first] != u'[';
}

void forEachPropertyLine(Text text, const std::function<void(const PropertyLine&)>& take) {
    for (Text rest = firstSection(text); !rest.empty();) {
        const Text line(rest.begin(), std::find_if(rest.begin(), rest.end(), IsLineBreak));
        // The last line may lack a break, hence the min. The "\n" of a "\r\n" leaves an empty
        // line, which is passed over.
        rest.remove_prefix(std::min(rest.size(), line.size() + 1));
        if (line.empty()) continue;
        // The search starts at 1, so "=c" is a key without a value, while "e=f=g" gives the key e
        // and the value "f=g".
        const size_t equals = line.find(u'=', 1);
        const bool hasValue = equals != Text::npos;
        take({line.substr(0, equals), hasValue ? line.substr(equals + 1) : Text(), hasValue});
    }
}

std::u16string propertyLines(std::span<const tagPEPropNode> pairs) {
    std::u16string lines;
    for (const tagPEPropNode& pair : pairs) {
        lines.append(pair.key.View()).append(u"=").append(pair.value.View());
        // Replaced unit for unit within the value just appended, so its length stays and the
        // "\r\n" that follows is not touched.
        std::replace_if(lines.end() - pair.value.GetLength(), lines.end(), IsLineBreak, u' ');
        lines += kLineBreaks;
    }
    return lines;
}

PropertyBlob splitPropertyBlob(std::span<const uint8_t> blob) {
    // Sought as bytes, since what stands before it need not be text.
    std::vector<uint8_t> tag;
    appendUtf16(tag, sectionTag());
    const size_t start = std::search(blob.begin(), blob.end(), tag.begin(), tag.end()) - blob.begin();
    if (start == blob.size()) return {blob, {}, {}};

    const std::u16string text = loadUtf16(blob.subspan(start));
    Text lines = firstSection(text).substr(tag.size() / sizeof(char16_t));
    // If nothing but line breaks is left, find_first_not_of gives npos, and the min then removes
    // them all.
    lines.remove_prefix(std::min(lines.size(), lines.find_first_not_of(kLineBreaks)));
    // prefix and suffix are views into the blob, which must outlive them. Blanks before the next
    // head end up in neither lines nor suffix.
    return {blob.first(start), std::u16string(lines), blob.subspan(start + nextSection(text) * sizeof(char16_t))};
}

std::vector<uint8_t> joinPropertyBlob(const PropertyBlob& parts) {
    std::vector<uint8_t> blob(parts.prefix.begin(), parts.prefix.end());
    if (!parts.lines.empty()) {
        appendUtf16(blob, sectionTag().append(kLineBreaks));
        appendUtf16(blob, parts.lines);
    }
    blob.insert(blob.end(), parts.suffix.begin(), parts.suffix.end());
    return blob;
}

}  // namespace ProjectEngine
