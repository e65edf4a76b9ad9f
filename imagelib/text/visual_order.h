#pragma once

#include <string>

// Give Arabic letters their forms, and leave the text in the order in which it is drawn from left to right.
void putIntoVisualOrder(std::u16string& text);
// For a text that stands in that order already.
void shapeInVisualOrder(std::u16string& text);
