/*
 * Turns UTF-16 text into numbers that index a list of its distinct characters, numbered as they
 * first appear. Lines are kept as start and end offsets into those numbers, not into the source,
 * so skipped characters don't count.
 */
#include <unordered_map>

#include "imagelib/text/characters.h"
#include "imagelib/text/context.h"

Result analyseText(std::u16string_view text, Ttf2SvgContext& context) {
    std::unordered_map<char32_t, uint32_t> numbers;
    size_t lineStart = 0;
    const auto endLine = [&] {
        context.lines.push_back({lineStart, context.text.size()});
        lineStart = context.text.size();
    };
    for (size_t i = 0; i < text.size();) {
        const char32_t character = nextCharacter(text, i);
        if (character == '\r' || character == '\n') {
            endLine();
            // CR LF or LF CR ends one line, while LF LF ends two.
            if (i < text.size() && text[i] == (character == '\r' ? '\n' : '\r')) ++i;
        } else if (isDrawn(character)) {
            const auto [entry, isNew] = numbers.try_emplace(character, static_cast<uint32_t>(numbers.size()));
            if (isNew) context.characters.push_back({character});
            context.text.push_back(entry->second);
        }
    }
    // No break follows the last line.
    endLine();
    return context.text.empty() ? kBadArgument : kOk;
}
