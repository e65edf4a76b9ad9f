#pragma once

#include <string>

#include "imagelib/text/font_list.h"

// Gives Arabic letters their forms, in the order of reading. Lam with alef stays two letters where no font has the
// pair.
Result shapeFor(FontList& fonts, std::u16string& text);
// The same for a text that stands as it is drawn, from left to right.
Result shapeInVisualOrder(FontList& fonts, std::u16string& text);

// From the order of reading to that of drawing. Brackets around what runs to the left are turned.
void putIntoVisualOrder(std::u16string& text);
