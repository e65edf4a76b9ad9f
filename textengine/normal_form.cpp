/*
 * Brings text into ICU's composed form (NFC), either whole or with the CJK compatibility
 * ideographs left alone. So "e" with U+0301 becomes U+00E9 in both, while U+FA19 becomes U+795E
 * only in withUsualForms.
 */
#include "textengine/normal_form.h"

#include <unicode/unorm2.h>
#include <unicode/uset.h>

namespace TextEngine {
namespace {

std::u16string normalise(const UNormalizer2* form, std::u16string_view text) {
    UErrorCode error = U_ZERO_ERROR;
    std::u16string result(text.size() * 3, u'\0');  // it never grows more
    const int32_t length = unorm2_normalize(form, text.data(), static_cast<int32_t>(text.size()), result.data(),
                                            static_cast<int32_t>(result.size()), &error);
    // On failure the text comes back unchanged.
    if (U_FAILURE(error)) return std::u16string(text);
    result.resize(static_cast<size_t>(length));
    return result;
}

const UNormalizer2* usualForm() {
    UErrorCode error = U_ZERO_ERROR;
    return unorm2_getNFCInstance(&error);
}

const UNormalizer2* formThatKeepsNames() {
    USet* const others = uset_open(0, 0x10FFFF);
    // CJK Compatibility Ideographs, and their supplement.
    uset_removeRange(others, 0xF900, 0xFAFF);
    uset_removeRange(others, 0x2F800, 0x2FA1F);
    // The filtered form keeps using this set without copying it, so the set must neither change
    // nor be closed.
    uset_freeze(others);
    UErrorCode error = U_ZERO_ERROR;
    return unorm2_openFiltered(usualForm(), others, &error);
}

}  // namespace

std::u16string composed(std::u16string_view text) {
    // Built at the first call and kept for good, as the filter is costly to set up.
    static const UNormalizer2* const form = formThatKeepsNames();
    return normalise(form, text);
}

std::u16string withUsualForms(std::u16string_view text) { return normalise(usualForm(), text); }

}  // namespace TextEngine
