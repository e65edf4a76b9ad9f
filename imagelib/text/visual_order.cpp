/*
 * Gives Arabic letters their joined forms and turns lines from reading order into drawing order.
 * Shaping needs the order of reading, so text that already stands as drawn has its right-to-left
 * runs turned round, shaped and turned back. Reordering goes line by line through one MUBIDI
 * handle.
 */
#include "imagelib/text/visual_order.h"

#include <algorithm>

#include "imagelib/text/arabic.h"
#include "imagelib/text/arabic_letters.h"
#include "imagelib/text/bidi.h"
#include "imagelib/text/text.h"
#include "platform/result.h"

namespace {

bool isRightToLeft(char16_t unit) {
    return (unit >= 0x0590 && unit <= 0x07FF) || (unit >= 0xFB50 && unit <= 0xFDFF) ||
           (unit >= 0xFE70 && unit <= 0xFEFF) || unit == kWordJoiner;
}

// Turning twice restores the text, since what counts as right-to-left depends on the unit alone,
// not on its place.
void reverseRuns(std::u16string& text) {
    for (auto at = text.begin(); at != text.end();) {
        const auto first = std::find_if(at, text.end(), isRightToLeft);
        at = std::find_if_not(first, text.end(), isRightToLeft);
        std::reverse(first, at);
    }
}

}  // namespace

Result shapeFor(FontList& fonts, std::u16string& text) {
    shapeArabic(text, true);
    // Goes by index, because the insertion below can move the text in memory.
    for (size_t at = 0; at < text.size(); ++at) {
        if (!isLamAlef(text[at])) continue;
        bool isDrawnAsOne = false;
        ZEL_TRY(fonts.has(text[at], isDrawnAsOne));
        if (isDrawnAsOne) continue;
        const auto [lam, alef] = partsOfLamAlef(text[at]);
        text[at] = lam;
        // Shaping has kept the alef's place, behind the marks of the lam.
        size_t place = at + 1;
        while (place < text.size() && isHarakaForm(text[place])) ++place;
        // Without a kept place the alef goes right behind the lam and before its marks, and the
        // text grows by one unit.
        if (place < text.size() && text[place] == kWordJoiner)
            text[place] = alef;
        else
            text.insert(at + 1, 1, alef);
    }
    return kOk;
}

void putIntoVisualOrder(std::u16string& text) {
    MUBIDIHandle handle = nullptr;
    if (MUBIDI_Create(nullptr, &handle) != kOk) return;
    constexpr std::u16string_view kBreaks = u"\r\n";
    for (size_t start = 0; (start = text.find_first_not_of(kBreaks, start)) != text.npos;) {
        const size_t length = std::min(text.find_first_of(kBreaks, start), text.size()) - start;
        char16_t* line = nullptr;
        // Without memory the rest stays as it is: better than no picture at all.
        if (MUBIDI_SetText(handle, text.substr(start, length).c_str()) != kOk) break;
        mirrorBrackets(*handle);
        MUBIDI_GetReorderText(handle, &line);
        // The line is replaced by as many units, so start then lands on the break behind it.
        text.replace(start, length, line, length);
        start += length;
    }
    MUBIDI_Destroy(handle);
}

Result shapeInVisualOrder(FontList& fonts, std::u16string& text) {
    reverseRuns(text);
    ZEL_TRY(shapeFor(fonts, text));
    reverseRuns(text);
    return kOk;
}
