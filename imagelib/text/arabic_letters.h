#pragma once

#include <array>
#include <cstdint>

// What the shaper knows of Arabic letters. Everything else about their forms follows from these lists.

enum Joining : uint8_t {
    kNotJoining = 0,
    kJoinsBefore = 1,  // to the letter before it, in the order of reading
    kJoinsAfter = 2,
    kJoinsBoth = 3,
    kTransparent = 4,  // a mark: letters join across it
    kLam = 16,
    kAlef = 32,
};

// Unicode has codes for lam with each alef only as drawn forms; these free ones stand for the pairs while they are
// shaped.
inline constexpr char16_t kFirstLamAlef = 0x065C;

inline constexpr char16_t kFirstLetter = 0x0622;
inline constexpr char16_t kLastLetter = 0x06D3;

struct JoiningRange {
    char16_t first, last;
    uint8_t joining;
};
inline constexpr JoiningRange kJoiningRanges[] = {
    {0x0622, 0x0623, kJoinsBefore | kAlef}, {0x0624, 0x0624, kJoinsBefore},
    {0x0625, 0x0625, kJoinsBefore | kAlef}, {0x0626, 0x0626, kJoinsBoth},
    {0x0627, 0x0627, kJoinsBefore | kAlef}, {0x0628, 0x0628, kJoinsBoth},
    {0x0629, 0x0629, kJoinsBefore},         {0x062A, 0x062E, kJoinsBoth},
    {0x062F, 0x0632, kJoinsBefore},         {0x0633, 0x063A, kJoinsBoth},
    {0x0640, 0x0643, kJoinsBoth},           {0x0644, 0x0644, kJoinsBoth | kLam},
    {0x0645, 0x0647, kJoinsBoth},           {0x0648, 0x0649, kJoinsBefore},
    {0x064A, 0x064A, kJoinsBoth},           {0x064B, 0x0655, kTransparent},
    {0x065C, 0x065F, kJoinsBefore},         {0x0670, 0x0670, kTransparent},
    {0x0672, 0x0673, kJoinsBefore | kAlef}, {0x0675, 0x0675, kJoinsBefore | kAlef},
    {0x0676, 0x0677, kJoinsBefore},         {0x0678, 0x0687, kJoinsBoth},
    {0x0688, 0x0699, kJoinsBefore},         {0x069A, 0x06BF, kJoinsBoth},
    {0x06C0, 0x06C0, kJoinsBefore},         {0x06C1, 0x06C2, kJoinsBoth},
    {0x06C3, 0x06CB, kJoinsBefore},         {0x06CC, 0x06CC, kJoinsBoth},
    {0x06CD, 0x06CD, kJoinsBefore},         {0x06CE, 0x06CE, kJoinsBoth},
    {0x06CF, 0x06CF, kJoinsBefore},         {0x06D0, 0x06D1, kJoinsBoth},
    {0x06D2, 0x06D3, kJoinsBefore},
};

struct IsolatedForm {
    char16_t letter, form;
};
inline constexpr IsolatedForm kIsolatedForms[] = {
    {0x0622, 0xFE81}, {0x0623, 0xFE83}, {0x0624, 0xFE85}, {0x0625, 0xFE87}, {0x0626, 0xFE89}, {0x0627, 0xFE8D},
    {0x0628, 0xFE8F}, {0x0629, 0xFE93}, {0x062A, 0xFE95}, {0x062B, 0xFE99}, {0x062C, 0xFE9D}, {0x062D, 0xFEA1},
    {0x062E, 0xFEA5}, {0x062F, 0xFEA9}, {0x0630, 0xFEAB}, {0x0631, 0xFEAD}, {0x0632, 0xFEAF}, {0x0633, 0xFEB1},
    {0x0634, 0xFEB5}, {0x0635, 0xFEB9}, {0x0636, 0xFEBD}, {0x0637, 0xFEC1}, {0x0638, 0xFEC5}, {0x0639, 0xFEC9},
    {0x063A, 0xFECD}, {0x0641, 0xFED1}, {0x0642, 0xFED5}, {0x0643, 0xFED9}, {0x0644, 0xFEDD}, {0x0645, 0xFEE1},
    {0x0646, 0xFEE5}, {0x0647, 0xFEE9}, {0x0648, 0xFEED}, {0x0649, 0xFEEF}, {0x064A, 0xFEF1}, {0x065C, 0xFEF5},
    {0x065D, 0xFEF7}, {0x065E, 0xFEF9}, {0x065F, 0xFEFB}, {0x0679, 0xFB66}, {0x067A, 0xFB5E}, {0x067B, 0xFB52},
    {0x067E, 0xFB56}, {0x067F, 0xFB62}, {0x0680, 0xFB5A}, {0x0683, 0xFB76}, {0x0684, 0xFB72}, {0x0686, 0xFB7A},
    {0x0687, 0xFB7E}, {0x0688, 0xFB88}, {0x068C, 0xFB84}, {0x068D, 0xFB82}, {0x068E, 0xFB86}, {0x0691, 0xFB8C},
    {0x0698, 0xFB8A}, {0x06A4, 0xFB6A}, {0x06A6, 0xFB6E}, {0x06A9, 0xFB8E}, {0x06AD, 0xFBD3}, {0x06AF, 0xFB92},
    {0x06B1, 0xFB9A}, {0x06B3, 0xFB96}, {0x06BB, 0xFBA0}, {0x06BE, 0xFBAA}, {0x06C1, 0xFBA6}, {0x06C5, 0xFBE0},
    {0x06C6, 0xFBD9}, {0x06C7, 0xFBD7}, {0x06C8, 0xFBDB}, {0x06C9, 0xFBE2}, {0x06CB, 0xFBDE}, {0x06CC, 0xFBFC},
    {0x06D0, 0xFBE4}, {0x06D2, 0xFBAE}, {0x06D3, 0xFBB0},
};

struct ArabicLetter {
    uint8_t joining = kNotJoining;
    // The final, initial and medial forms follow it, as far as the letter joins. 0: it has no forms.
    char16_t isolated = 0;
};

inline constexpr auto kArabicLetters = [] {
    std::array<ArabicLetter, kLastLetter - kFirstLetter + 1> letters;
    for (const JoiningRange& range : kJoiningRanges)
        for (char16_t code = range.first; code <= range.last; ++code)
            letters[code - kFirstLetter].joining = range.joining;
    for (const IsolatedForm& entry : kIsolatedForms) letters[entry.letter - kFirstLetter].isolated = entry.form;
    return letters;
}();

constexpr ArabicLetter arabicLetter(char16_t code) {
    return code >= kFirstLetter && code <= kLastLetter ? kArabicLetters[code - kFirstLetter] : ArabicLetter{};
}
constexpr int formCount(const ArabicLetter& letter) { return letter.joining & kJoinsAfter ? 4 : 2; }

// The other way round, for both blocks of presentation forms.
struct FormOwner {
    char16_t letter = 0;
    char16_t isolated = 0;
};
inline constexpr char16_t kFirstForm = 0xFB50;
inline constexpr char16_t kLastForm = 0xFEFC;
inline constexpr auto kFormOwners = [] {
    std::array<FormOwner, kLastForm - kFirstForm + 1> owners;
    for (const auto& [letter, isolated] : kIsolatedForms)
        for (int i = 0; i < formCount(arabicLetter(letter)); ++i)
            owners[isolated + i - kFirstForm] = {letter, isolated};
    return owners;
}();
constexpr FormOwner ownerOf(char16_t form) {
    return form >= kFirstForm && form <= kLastForm ? kFormOwners[form - kFirstForm] : FormOwner{};
}

// Four pairs of an isolated and a final form, one for each alef.
inline constexpr char16_t kFirstLamAlefForm = 0xFEF5;
constexpr bool isLamAlef(char16_t code) { return code >= kFirstLamAlefForm && code <= kFirstLamAlefForm + 7; }

// Fathatan to sukun have an isolated form and, but for two, one on a joining stroke, in the same order.
inline constexpr char16_t kFirstHaraka = 0x064B;
inline constexpr char16_t kLastHaraka = 0x0652;
inline constexpr char16_t kFirstHarakaForm = 0xFE70;
inline constexpr char16_t kLastHarakaForm = 0xFE7F;
constexpr bool isHaraka(char16_t code) { return code >= kFirstHaraka && code <= kLastHaraka; }
constexpr bool isHarakaForm(char16_t code) { return code >= kFirstHarakaForm && code <= kLastHarakaForm; }
