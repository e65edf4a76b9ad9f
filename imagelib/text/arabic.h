#pragma once

#include <span>

// The drawn forms of a letter, in the order of the presentation forms.
enum ArabicForm { kIsolatedForm, kFinalForm, kInitialForm, kMedialForm };

// Gives every Arabic letter the form that fits its neighbours, in the order of reading.
void shapeArabic(std::span<char16_t> text, bool joinsHarakat);

// Another form of the letter that this is a form of, or the code itself where there is none.
char16_t shapeCharacter(char16_t code, ArabicForm form);
