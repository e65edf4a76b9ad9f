/*
 * Answers questions about finished documents by searching their text for tags and markers, without
 * parsing them as XML. Each call reads its stream into a StreamText first, and the views it
 * searches point into that, so it must live until the answer is taken.
 */
#include <algorithm>

#include "imagelib/text/bubble.h"
#include "imagelib/text/stream_text.h"
#include "imagelib/text/svg_scan.h"

// What hosts ask about finished documents.

extern "C" {

uint32_t MDVTextImgGetSize(MStreamHandle document, __tag_size* size) {
    if (!document || !size) return kBadArgument;
    StreamText content;
    ZEL_TRY(content.read(document));
    const std::string_view text = content.text();
    Span span;
    ZEL_TRY(findKeyword(text, "<svg", ">", Match::Anywhere, span));
    const std::string_view element = text.substr(span.first, span.last - span.first);
    // Collected aside, so that the caller's size stays untouched if only one side is found.
    __tag_size found{};
    ZEL_TRY(findNumber(element, "width", found.cx));
    ZEL_TRY(findNumber(element, "height", found.cy));
    *size = found;
    return kOk;
}

uint32_t MDVTextFontGetSize(MStreamHandle document, int32_t* fontSize) {
    if (!document || !fontSize) return kBadArgument;
    StreamText content;
    ZEL_TRY(content.read(document));
    const std::string_view text = content.text();
    Span span;
    // Goes from tag to tag until the id fits. When no tag is left, findKeywordFrom fails, and
    // ZEL_TRY ends the loop with its result.
    for (size_t from = 0;; from = span.last) {
        ZEL_TRY(findKeywordFrom(text, from, "<g", ">", span));
        const std::string_view element = text.substr(span.first, span.last - span.first);
        std::string_view id;
        if (findValue(element, "id", id) == kOk && id == "textgroup")
            return findNumber(element, "font-size", *fontSize);
    }
}

uint32_t MDVTextBubTxtRtSize(MStreamHandle document, __tag_size* size) {
    if (!document || !size) return kBadArgument;
    constexpr uint32_t kFarthest = 1023;
    StreamText content;
    ZEL_TRY(content.read(document, kFarthest));
    const std::string_view text = content.text();
    const size_t at = text.find(kBubbleTextSize);
    if (at == text.npos) return kNotFound;
    // With "120 48" behind the marker, the second number is looked for in " 48". If there is no
    // blank, the position is cut to the size, since substr throws beyond it.
    const std::string_view numbers = text.substr(at + kBubbleTextSize.size());
    *size = {numberIn(numbers), numberIn(numbers.substr(std::min(numbers.find(' '), numbers.size())))};
    return kOk;
}

uint32_t MDVTextBubble2Text(MStreamHandle document, uint32_t* hadBubble, MStreamHandle output) {
    if (!document || !hadBubble || !output) return kBadArgument;
    StreamText content;
    if (content.read(document) != kOk) return kNoMemory;
    const std::string_view text = content.text();
    Span bubble;
    // A document without a bubble is no failure: it is copied too, and hadBubble tells the
    // difference.
    const Result result = findKeyword(text, kBubbleStart, kBubbleEnd, Match::Anywhere, bubble);
    if (result != kOk && result != kNotFound) return result;
    *hadBubble = result == kOk;
    // What stands before the bubble and what stands behind it, markers left out. Without a bubble,
    // first and last must be equal for the two parts to make up the whole document.
    for (const std::string_view part : {text.substr(0, bubble.first), text.substr(bubble.last)}) {
        const auto size = static_cast<uint32_t>(part.size());
        if (MStreamWrite(output, part.data(), size) != size) return kNoMemory;
    }
    if (!MStreamFlush(output)) return kNoMemory;
    MStreamSeek(output, kFromStart, 0);
    return kOk;
}
}
