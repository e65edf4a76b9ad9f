#include <algorithm>
#include <string>
#include <unordered_map>
#include <vector>

#include "imagelib/text/arabic.h"
#include "imagelib/text/arabic_letters.h"
#include "imagelib/text/characters.h"
#include "imagelib/text/font_list.h"
#include "imagelib/text/visual_order.h"

// Breaks texts into lines. Widths are in 1/1024 em here, as the font list measures them.

namespace {

bool isBlank(char32_t character) { return character == ' ' || character == '\t'; }
bool isBreak(char32_t character) { return character == '\r' || character == '\n'; }

char32_t withForm(char32_t character, ArabicForm form) {
    return character > 0xFFFF ? character : shapeCharacter(static_cast<char16_t>(character), form);
}

class Wrapper {
public:
    Wrapper(FontList& fonts, int64_t limit) : m_fonts(fonts), m_limit(limit) {}

    Result wrap(std::u16string_view text);
    // Without the breaks at the end.
    std::u16string_view result() const { return {m_result.data(), m_result.find_last_not_of(u"\r\n") + 1}; }
    bool hasForced() const { return m_hasForced; }

private:
    Result measure(char32_t character, int64_t& width);
    void append(char32_t character);
    void append(size_t first, size_t last) {
        for (size_t i = first; i < last; ++i) append(m_text[i]);
    }
    void endLine() {
        m_result += u"\r\n";
        m_lineWidth = 0;
    }
    Result takeBlank();
    void takeBreak();
    Result takeWord();
    Result takePart(size_t wordEnd);
    Result findPart(size_t wordEnd, size_t& end);

    FontList& m_fonts;
    const int64_t m_limit;
    std::unordered_map<char32_t, int64_t> m_widths;
    std::vector<char32_t> m_text;
    size_t m_at = 0;
    std::u16string m_result;
    int64_t m_lineWidth = 0;
    bool m_hasForced = false;
};

Result Wrapper::measure(char32_t character, int64_t& width) {
    width = 0;
    if (!isDrawn(character)) return kOk;
    const auto known = m_widths.find(character);
    if (known == m_widths.end()) {
        int32_t measured = 0;
        // In a text that is shaped later, vowel signs will take the room of their drawn forms.
        const bool isVowelSign = character >= kFirstHaraka && character <= kLastHaraka;
        const char32_t drawn = isVowelSign ? kFirstHarakaForm + 2 * (character - kFirstHaraka) + 1 : character;
        ZEL_TRY(m_fonts.measure(drawn, measured));
        width = m_widths[character] = measured;
    } else {
        width = known->second;
    }
    return kOk;
}

void Wrapper::append(char32_t character) {
    if (character > 0xFFFF) {
        m_result += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
        character = 0xDC00 + (character & 0x3FF);
    }
    m_result += static_cast<char16_t>(character);
}

Result Wrapper::wrap(std::u16string_view text) {
    for (size_t i = 0; i < text.size();) m_text.push_back(nextCharacter(text, i));
    if (std::none_of(m_text.begin(), m_text.end(), isDrawn)) return kBadArgument;
    while (m_at < m_text.size()) {
        if (isBlank(m_text[m_at]))
            ZEL_TRY(takeBlank());
        else if (isBreak(m_text[m_at]))
            takeBreak();
        else
            ZEL_TRY(takeWord());
    }
    return kOk;
}

// Behind a full line blanks hang over its end.
Result Wrapper::takeBlank() {
    int64_t width = 0;
    ZEL_TRY(measure(m_text[m_at], width));
    m_lineWidth += width;
    append(m_text[m_at++]);
    return kOk;
}

void Wrapper::takeBreak() {
    const bool isPair = m_text[m_at] == '\r' && m_at + 1 < m_text.size() && m_text[m_at + 1] == '\n';
    m_at += isPair ? 2 : 1;
    endLine();
}

Result Wrapper::takeWord() {
    size_t end = m_at;
    int64_t wordWidth = 0;
    for (; end < m_text.size() && !isBlank(m_text[end]) && !isBreak(m_text[end]); ++end) {
        int64_t width = 0;
        ZEL_TRY(measure(m_text[end], width));
        wordWidth += width;
    }
    if (wordWidth > m_limit) return takePart(end);
    if (m_lineWidth + wordWidth > m_limit) endLine();
    append(m_at, end);
    m_lineWidth += wordWidth;
    m_at = end;
    return kOk;
}

// As much of a word as the line takes, for a word that is wider than any line.
Result Wrapper::takePart(size_t wordEnd) {
    if (m_lineWidth > m_limit) endLine();
    size_t end = m_at;
    ZEL_TRY(findPart(wordEnd, end));
    if (end == m_at) {
        if (m_lineWidth > 0) m_result += u'\r';
        m_hasForced = true;
        ++end;
    }
    append(m_at, end);
    m_at = end;
    // What follows the word may be a blank, which belongs to this line.
    if (end == wordEnd)
        m_lineWidth = m_limit + 1;
    else
        endLine();
    return kOk;
}

// Arabic letters at the break get the forms of a word's first and last letter, which may be wider than those they had.
Result Wrapper::findPart(size_t wordEnd, size_t& end) {
    const int64_t room = m_limit - m_lineWidth;
    const char32_t first = m_text[m_at];
    const char32_t firstDrawn = withForm(first, m_at + 1 == m_text.size() ? kIsolatedForm : kInitialForm);
    int64_t taken = 0, width = 0, previous = 0;
    if (firstDrawn != first) {
        ZEL_TRY(measure(firstDrawn, taken));
        ZEL_TRY(measure(first, width));
        taken -= width;
    }
    for (end = m_at; end < wordEnd; ++end) {
        ZEL_TRY(measure(m_text[end], width));
        if (taken + width > room) break;
        taken += width;
        previous = width;
    }
    m_text[m_at] = firstDrawn;

    for (size_t last = end; last > m_at; --last) {
        const char32_t character = m_text[last - 1], drawn = withForm(character, kFinalForm);
        if (drawn != character) {
            ZEL_TRY(measure(drawn, width));
            if (taken - previous + width >= room) {
                taken -= previous;
                previous = 0;
                if (last - m_at >= 2) ZEL_TRY(measure(m_text[last - 2], previous));
                continue;
            }
            m_text[last - 1] = drawn;
        }
        end = last;
        break;
    }
    return kOk;
}

}  // namespace

extern "C" uint32_t MDVTextAutoMultiLine(MDVTextParam* parameters, int32_t maxWidth) {
    if (!parameters || !parameters->text || maxWidth <= 0) return kBadArgument;
    constexpr uint32_t kOtherFontFiles = 2;
    if (parameters->fontType != kTrueTypeFiles && parameters->fontType != kOtherFontFiles) return kUnsupported;
    std::u16string text = parameters->text;
    if (text.empty() || !parameters->fontFiles || parameters->fontSize < 1) return kBadArgument;
    FontList fonts(parameters->fontFiles);
    if (!(parameters->flags & kTextUnshaped)) ZEL_TRY(shapeFor(fonts, text));
    const int64_t fontSize = parameters->fontSize;
    Wrapper wrapper(fonts, (int64_t{maxWidth} * 1024 + fontSize - 1) / fontSize);
    ZEL_TRY(wrapper.wrap(text));
    const std::u16string_view result = wrapper.result();
    if (result.size() > 3 * text.size()) return kBufferTooSmall;
    *std::copy(result.begin(), result.end(), parameters->text) = 0;
    return wrapper.hasForced() ? kBadArgument : kOk;
}
