#pragma once

#include <span>
#include <utility>

// The drawn forms of a letter, in the order of the presentation forms.
enum ArabicForm { kIsolatedForm, kFinalForm, kInitialForm, kMedialForm };

// Never drawn, and no end of a word.
inline constexpr char16_t kWordJoiner = 0x2060;

// Gives every Arabic letter the form that fits its neighbours, in the order of reading. Lam with alef becomes one
// character, and the filler keeps the place of the other.
void shapeArabic(std::span<char16_t> text, bool joinsHarakat, char16_t filler = kWordJoiner);

// Both letters that such a character stands for, in forms that join.
std::pair<char16_t, char16_t> partsOfLamAlef(char16_t form);

// The letter or vowel sign that this is a drawn form of. Lam with alef has none, and is its own answer.
char16_t plainLetterOf(char16_t form);

// Another form of the letter that this is a form of, or the code itself where there is none.
char16_t shapeCharacter(char16_t code, ArabicForm form);
