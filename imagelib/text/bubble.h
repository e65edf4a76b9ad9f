#pragma once

#include <string>

#include "imagelib/text/layout.h"

// What a bubble's picture says of itself inside a finished document.
inline constexpr std::string_view kBubbleTextSize = "ZelBubTextSize";
inline constexpr std::string_view kBubbleStart = "<desc>zelbubblestart</desc>";
inline constexpr std::string_view kBubbleEnd = "<desc>zelbubbleend</desc>";

// Scales a template so that its text area takes the size of the text, and writes it up to its own end. The line widths
// are scaled along, and `place` says where the text goes.
Result writeBubble(std::string picture, uint32_t color, int32_t fontSize, TextLayout& layout, TextPlace& place,
                   SvgWriter& svg);
