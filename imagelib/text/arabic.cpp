/*
 * Replaces Arabic letters by the presentation forms that fit their neighbours, one unit for one
 * unit. Forms already in the text are first turned back into letters; then one walk picks each
 * form from how the letters on both sides join, and merges lam with alef. The exported function
 * checks its arguments and shapes a copy in the caller's buffer. The functions for single
 * characters use the same letter tables but look at no neighbours.
 */
#include "imagelib/text/arabic.h"

#include <algorithm>
#include <functional>
#include <string_view>

#include "imagelib/text/arabic_letters.h"
#include "imagelib/text/text.h"
#include "platform/result.h"

namespace {

// The seven letters of block A that texts also hold as forms.
bool isReadAsForm(char16_t letter) {
    constexpr std::u16string_view kLetters = u"\u0671\u067E\u0686\u0698\u06A9\u06AF\u06CC";
    return kLetters.find(letter) != kLetters.npos;
}

// Lam with alef comes back as one of the codes from kFirstLamAlef on, which the shaper treats as a
// letter: 0xFEFC gives 0x065F. Forms below the haraka forms are only turned back for the letters
// of isReadAsForm; others stay as they are.
char16_t baseOf(char16_t code) {
    if (isHarakaForm(code)) return static_cast<char16_t>(kFirstHaraka + (code - kFirstHarakaForm) / 2);
    if (code == 0xFE80) return 0x0621;                    // hamza, which has one form only
    if (code == 0xFB50 || code == 0xFB51) return 0x0671;  // alef wasla, which is not shaped
    const char16_t letter = ownerOf(code).letter;
    return letter && (code > kLastHarakaForm || isReadAsForm(letter)) ? letter : code;
}

uint8_t joiningOf(char16_t code) {
    // The zero width joiner makes its neighbours take joining forms, though it has no form itself.
    if (code == 0x200D) return kJoinsBoth;
    if ((code >= 0x206D && code <= 0x206F) || (code >= 0xFC5E && code <= 0xFC62)) return kTransparent;
    return arabicLetter(code).joining;
}

// By how the next letter, the last one and this one join.
constexpr uint8_t kForms[4][4][4] = {
    {{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 1, 0, 3}, {0, 1, 0, 1}},
    {{0, 0, 2, 2}, {0, 0, 1, 2}, {0, 1, 1, 2}, {0, 1, 1, 3}},
    {{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 1, 0, 3}, {0, 1, 0, 3}},
    {{0, 0, 1, 2}, {0, 0, 1, 2}, {0, 1, 1, 2}, {0, 1, 1, 3}},
};

// Holds how the last two letters and the next one join. Marks never enter this state, so letters
// join across them.
class Shaper {
public:
    Shaper(std::span<char16_t> text, bool joinsHarakat, char16_t filler)
        : m_text(text), m_joinsHarakat(joinsHarakat), m_filler(filler) {}

    void shape() {
        for (size_t i = 0; i < m_text.size(); ++i) {
            char16_t code = m_text[i];
            // Read before the unit is overwritten, since a form no longer tells how its letter
            // joins.
            uint8_t joining = joiningOf(code);
            if (isHaraka(code) || arabicLetter(code).isolated) {
                lookAhead(i);
                if (m_last & kLam && isLigatureAlef(code)) {
                    m_text[i] = m_filler;
                    // Goes on behind the lam, not behind the alef: marks between them are seen again.
                    i = m_lastAt;
                    // The pair joins to what stood before the lam. After beh, lam and 0x0627
                    // become 0x065F, whose final form is 0xFEFC; at the start of a word it is
                    // 0xFEFB.
                    m_last = m_beforeLast;
                    code = ligatureWith(code);
                    joining = arabicLetter(code).joining;
                }
                m_text[i] = isHaraka(code) ? harakaForm(code) : letterForm(code, joining);
            }
            if (joining & kTransparent) continue;
            m_beforeLast = m_last;
            m_last = joining;
            m_lastAt = i;
        }
    }

private:
    static constexpr std::u16string_view kAlefs = u"\u0622\u0623\u0625\u0627";
    static bool isLigatureAlef(char16_t code) { return kAlefs.find(code) != kAlefs.npos; }
    static char16_t ligatureWith(char16_t alef) { return static_cast<char16_t>(kFirstLamAlef + kAlefs.find(alef)); }

    // Finds the next letter that is no mark. Behind a ligature the answer stays good until the text reaches it.
    void lookAhead(size_t i) {
        if (m_nextAt > i) return;
        m_next = kNotJoining;
        for (m_nextAt = i + 1; m_nextAt < m_text.size(); ++m_nextAt) {
            m_next = joiningOf(m_text[m_nextAt]);
            if (!(m_next & kTransparent)) return;
        }
        m_next = kNotJoining;
    }

    // The mask drops the lam and alef flags, which would run past the table. Beh between two
    // letters that join both ways gets 3, so 0xFE8F becomes 0xFE92. Letters that join only
    // backwards get 0 or 1, and so stay within their two forms.
    char16_t letterForm(char16_t code, uint8_t joining) const {
        return static_cast<char16_t>(arabicLetter(code).isolated + kForms[m_next & 3][m_last & 3][joining & 3]);
    }

    char16_t harakaForm(char16_t code) const {
        // A mark between lam and alef gets no stroke. Fatha, 0x064E, becomes 0xFE76, or 0xFE77 on
        // a stroke.
        const bool hasStroke = m_last & kJoinsAfter && m_next & kJoinsBefore && !(m_next & kAlef && m_last & kLam);
        const bool hasForm = code != 0x064C && code != 0x064D;
        return static_cast<char16_t>(kFirstHarakaForm + 2 * (code - kFirstHaraka) +
                                     (m_joinsHarakat && hasStroke && hasForm));
    }

    std::span<char16_t> m_text;
    const bool m_joinsHarakat;
    const char16_t m_filler;
    uint8_t m_last = kNotJoining, m_beforeLast = kNotJoining, m_next = kNotJoining;
    size_t m_lastAt = 0, m_nextAt = 0;
};

// std::less orders pointers into different arrays too, which the plain operator does not promise.
// Ranges that only touch do not overlap.
bool overlap(const char16_t* a, int32_t sizeOfA, const char16_t* b, int32_t sizeOfB) {
    return std::less<>()(a, b + sizeOfB) && std::less<>()(b, a + sizeOfA);
}

// Fields of several bits, to be compared after masking: kShapeBesideHarakat includes the bit of
// kShapeLetters.
enum Option : uint32_t {
    kLengthMode = 0x03,
    kVisualOrder = 0x04,
    kLetterMode = 0x18,
    kShapeLetters = 0x08,
    kShapeBesideHarakat = 0x18,  // these keep their isolated forms
    kDigitModes = 0xE0,
};

}  // namespace

void shapeArabic(std::span<char16_t> text, bool joinsHarakat, char16_t filler) {
    // Has to finish before shaping starts, because the shaper looks ahead and would take a form
    // for a unit that doesn't join.
    std::transform(text.begin(), text.end(), text.begin(), baseOf);
    Shaper(text, joinsHarakat, filler).shape();
}

// Needs a code that passes isLamAlef, or the index leaves the array. 0xFEFC is place 7: medial lam
// and the last alef, 0xFE8E.
std::pair<char16_t, char16_t> partsOfLamAlef(char16_t form) {
    constexpr char16_t kInitialLam = 0xFEDF, kMedialLam = 0xFEE0;
    constexpr char16_t kFinalAlefs[] = {0xFE82, 0xFE84, 0xFE88, 0xFE8E};
    const int place = form - kFirstLamAlefForm;
    return {place % 2 ? kMedialLam : kInitialLam, kFinalAlefs[place / 2]};
}

char16_t plainLetterOf(char16_t form) {
    // Asked first, because the owner table would answer with an internal code.
    if (isLamAlef(form)) return form;
    const char16_t letter = ownerOf(form).letter;
    return letter && !isHarakaForm(form) ? letter : baseOf(form);
}

char16_t shapeCharacter(char16_t code, ArabicForm form) {
    if (code >= 0xFE77 && code <= 0xFE7E) return static_cast<char16_t>((code & ~1) + (form == kMedialForm));
    const auto [letter, isolated] = ownerOf(code);
    if (letter == 0 || isolated < kFirstHarakaForm) return code;
    if (formCount(arabicLetter(letter)) == 4) return static_cast<char16_t>(isolated + form);
    // Letters with two forms have no initial or medial one and answer with the isolated form:
    // 0xFE8E asked for its medial form gives 0xFE8D.
    return static_cast<char16_t>(isolated + (form == kFinalForm));
}

extern "C" uint32_t ShapeArabic(const MWChar* source, int32_t length, MWChar* destination, int32_t capacity,
                                uint32_t options) {
    if (!source || length < -1 || capacity < 0 || (!destination && capacity != 0)) return kBadArgument;
    if (length == -1) length = static_cast<int32_t>(std::u16string_view(source).size());
    if (length == 0) return kOk;
    if (destination && overlap(source, length, destination, capacity)) return kBadArgument;
    const uint32_t mode = options & kLetterMode;
    if (mode != 0) {
        if ((options & kLengthMode) == 0) return kBadArgument;
        // Also stops a null destination, which can only come with capacity 0, before the copy.
        if (capacity < length) return kBufferTooSmall;
        std::copy_n(source, length, destination);
        if (options & kVisualOrder) return kBadArgument;
        if (mode & kShapeLetters)
            shapeArabic({destination, static_cast<size_t>(length)}, mode != kShapeBesideHarakat, u' ');
    }
    // Decided last, so with digit modes the destination may already hold shaped text although the
    // call fails.
    return options & kDigitModes ? kBadArgument : kOk;
}
