#pragma once

#include "platform/result.h"
#include "platform/types.h"

// Converts lines of pixels between two ids of the older colour numbering: palette, grey and low-depth sources into what
// callers show. The routine is chosen once for a pair of ids; palette and transparency can change between lines.
struct MLineConverter;

// The pair is (source id << 16) + destination id; 3 when nobody converts it.
Result MdInitConvert(uint32_t pair, MLineConverter** converter);
void MdUninitConvert(MLineConverter* converter);
void MdConvertLine(const uint8_t* source, uint8_t* destination, int32_t pixels, const MLineConverter* converter);
// A set bit of the mask makes its pixel transparent. Only after MdSetbICOTransColor.
void MdConvertLine_ICO(const uint8_t* source, const uint8_t* mask, uint8_t* destination, int32_t pixels,
                       const MLineConverter* converter);
// One line without palette and settings.
Result MdConvertRGB(const uint8_t* source, uint8_t* destination, uint32_t sourceId, uint32_t destinationId,
                    int32_t pixels);

// Palettes are copied: as many entries of blue, green, red, alpha as the depth allows. The source's is prepared with
// the transparency set so far, so that comes first.
Result MdSetPallette(MLineConverter* converter, const uint8_t* source, const uint8_t* destination);
Result MdGetPalette(const MLineConverter* converter, const uint8_t** destination, uint32_t* reserved);

// 255: the alpha byte of 32-bit sources means opacity. Any other value: transparency.
void MdSetTransColor(MLineConverter* converter, uint32_t value);
void MdSetBackGroundColor(MLineConverter* converter, uint32_t color);  // 0x00RRGGBB
void MdSetbTransColorGif(MLineConverter* converter, uint32_t flag);
void MdSetbTransColorPng(MLineConverter* converter, uint32_t flag);
void MdSetbSupportTransparency(MLineConverter* converter, uint32_t flag);
void MdSetdwTransColorGif(MLineConverter* converter, uint32_t index);
void MdSetAlpha(MLineConverter* converter, uint32_t on, uint32_t value);
void MdSetbICOTransColor(MLineConverter* converter, uint32_t flag);
// Mode 1: from now on empty source pixels leave the destination as it is. 3 when the pair has no such form.
Result MdSetFillMode(MLineConverter* converter, uint32_t mode);
