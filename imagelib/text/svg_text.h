#pragma once

#include "imagelib/text/layout.h"

struct TextStyle {
    int32_t fontSize;
    uint32_t color;  // red in the lowest byte, then green, blue and transparency
    uint32_t flags;  // TextFlag
    bool hasStroke;
    uint32_t strokeColor;
};

// Each run in a group of its own.
void writeRuns(const Ttf2SvgContext& context, const std::vector<TextRun>& runs, const TextStyle& style, SvgWriter& svg);

// "rgb(255,0,0)"
void writeColor(uint32_t color, SvgWriter& svg);
