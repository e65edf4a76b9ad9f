#pragma once

// The section of fonts:
//
//   head size, tag, length, record size, count;  count x (id, record)
//
// A record is the font's size, four zeros, a byte each for bold and italic, two zeros, a byte for the alignment, three
// zeros, and the face's name.

#include <cstdint>
#include <vector>

#include "document/file/container.h"
#include "document/node/font_list.h"

namespace ProjectEngine {

void readFontSection(const StoredSection& section, CPEFontList& fonts);

// 0 without fonts.
uint64_t fontSectionSize(const CPEFontList& fonts);
void appendFontSection(std::vector<uint8_t>& bytes, const CPEFontList& fonts);

}  // namespace ProjectEngine
