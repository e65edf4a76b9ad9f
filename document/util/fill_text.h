#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>

namespace ProjectEngine {

// Count, then fill. Without a buffer it answers the text's length; with one it copies what fits before a terminator,
// and answers how many units that were.
inline int32_t fillText(std::u16string_view text, char16_t* buffer, int32_t units) {
    if (!buffer || units < 1) return static_cast<int32_t>(text.size());
    const size_t copied = text.copy(buffer, std::min(text.size(), static_cast<size_t>(units - 1)));
    buffer[copied] = 0;
    return static_cast<int32_t>(copied);
}

}  // namespace ProjectEngine
