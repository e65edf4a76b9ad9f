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

constexpr char16_t kFathatanOnStroke = 0xFE71, kSukunOnStroke = 0xFE7F;

// Also of Persian and Urdu letters and of those two signs, which shapeCharacter leaves as they are.
char32_t withForm(char32_t character, ArabicForm form) {
    if (character > 0xFFFF) return character;
    const auto unit = static_cast<char16_t>(character);
    if (unit == kFathatanOnStroke || unit == kSukunOnStroke) return form == kMedialForm ? unit : unit - 1;
    const auto [letter, isolated] = ownerOf(unit);
    if (letter == 0 || isolated >= kFirstHarakaForm) return shapeCharacter(unit, form);
    if (formCount(arabicLetter(letter)) == 4) return isolated + form;
    return isolated + (form == kFinalForm);
}

// As the letter is drawn at a break, which parts it from the one before it or behind it.
char32_t atLineStart(char32_t character) {
    if (character == withForm(character, kMedialForm)) return withForm(character, kInitialForm);
    return character == withForm(character, kFinalForm) ? withForm(character, kIsolatedForm) : character;
}
char32_t atLineEnd(char32_t character) {
    if (character == withForm(character, kIsolatedForm)) return character;
    return withForm(character, character == withForm(character, kInitialForm) ? kIsolatedForm : kFinalForm);
}

// Or what stands in the alef's place, between lam with alef and its signs.
bool isVowelSign(char32_t character) {
    const auto unit = static_cast<char16_t>(character);
    if (unit != character) return false;
    return unit == kWordJoiner || isHarakaForm(unit) || arabicLetter(unit).joining & kTransparent;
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
        m_text[end] = atLineEnd(m_text[end]);
        ++end;
    }
    append(m_at, end);
    m_at = end;
    // What follows the word may be a blank, which belongs to this line.
    if (end == wordEnd) {
        m_lineWidth = m_limit + 1;
    } else {
        m_text[end] = atLineStart(m_text[end]);
        endLine();
    }
    return kOk;
}

// The last letter gets the form of a word's last one, which may be wider than that it had. Vowel signs stay on it.
Result Wrapper::findPart(size_t wordEnd, size_t& end) {
    const int64_t room = m_limit - m_lineWidth;
    int64_t taken = 0, width = 0;
    for (end = m_at; end < wordEnd; ++end) {
        ZEL_TRY(measure(m_text[end], width));
        if (taken + width > room) break;
        taken += width;
    }
    for (size_t last = end; last > m_at; --last) {
        if (!isVowelSign(m_text[last])) {
            size_t letter = last - 1;
            while (letter > m_at && isVowelSign(m_text[letter])) --letter;
            int64_t more = 0;
            for (size_t i = letter; i < last; ++i) {
                ZEL_TRY(measure(m_text[i], width));
                more -= width;
                ZEL_TRY(measure(atLineEnd(m_text[i]), width));
                more += width;
            }
            if (taken + more < room || atLineEnd(m_text[letter]) == m_text[letter]) {
                std::transform(&m_text[letter], &m_text[last], &m_text[letter], atLineEnd);
                end = last;
                break;
            }
        }
        ZEL_TRY(measure(m_text[last - 1], width));
        taken -= width;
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
