#pragma once

// Properties as text: a line "key=value" for each. A project stores them under the line "[ProjectEngine]", in a blob
// that may hold other things before and behind that section.

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/quv_string.h"

namespace ProjectEngine {

inline constexpr char16_t PROPERTY_SECTION_PROJECT[] = u"ProjectEngine";

struct tagPEPropNode {
    CQuvStringW key;
    CQuvStringW value;
};

inline bool IsLineBreak(char16_t unit) { return unit == u'\n' || unit == u'\r'; }

// Whether a line with this key reads back as that key: it is not empty, holds neither '=' nor a line break, and does
// not look like the head of another section.
bool isPropertyKey(std::u16string_view key);

struct PropertyLine {
    std::u16string_view key;  // never empty: a line's first unit belongs to it, even a '='
    std::u16string_view value;
    bool hasValue;
};
// Every line that is not empty, up to the head of the next section.
void forEachPropertyLine(std::u16string_view text, const std::function<void(const PropertyLine&)>& take);

// Line breaks inside a value become blanks.
std::u16string propertyLines(std::span<const tagPEPropNode> pairs);

// A blob in its three parts. Without the section all of it is prefix.
struct PropertyBlob {
    std::span<const uint8_t> prefix;
    std::u16string lines;
    std::span<const uint8_t> suffix;
};
PropertyBlob splitPropertyBlob(std::span<const uint8_t> blob);
// Without lines the section's head is left out too.
std::vector<uint8_t> joinPropertyBlob(const PropertyBlob& parts);

}  // namespace ProjectEngine
