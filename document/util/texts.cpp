/*
 * Converts and copies texts into memory from MMemAllocZero, which UtilStrFree gives back, and
 * finds the first character that is not blank.
 */
#include "document/util/texts.h"

#include "platform/platform.h"
#include "platform/text.h"

namespace ProjectEngine {
namespace {

template <class Unit>
Unit* duplicate(std::basic_string_view<Unit> text) {
    // The extra unit stays zero and ends the text.
    auto* copy = static_cast<Unit*>(MMemAllocZero(nullptr, (text.size() + 1) * sizeof(Unit)));
    if (copy) text.copy(copy, text.size());
    return copy;
}

}  // namespace

// The unit type is spelled out because a string does not deduce as a view.
char* UtilStrUnicode2Utf8(const char16_t* text) { return text ? duplicate<char>(toUtf8(text)) : nullptr; }
char16_t* UtilStrMultiByte2Unicode(const char* text) { return text ? duplicate<char16_t>(toUtf16(text)) : nullptr; }
char16_t* UtilStrDuplicate(std::u16string_view text) { return duplicate(text); }
void UtilStrFree(void* text) { MMemFree(nullptr, text); }

const char16_t* UtilStrOffsetToFirstNoneWhiteSpace(const char16_t* text) {
    const size_t at = ViewOf(text).find_first_not_of(u" \t\n\f\r");
    return at == std::u16string_view::npos ? nullptr : text + at;
}

}  // namespace ProjectEngine
