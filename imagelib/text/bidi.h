#pragma once

#include <array>
#include <cstdint>

// The classes of UAX #9, in the order in which the tables number them.
enum BidiClass : uint8_t { ON, L, R, AN, EN, AL, NSM, CS, ES, ET, BN, S, WS, B, RLO, RLE, LRO, LRE, PDF };

extern const uint8_t kBidiPages[];
extern const uint8_t kBidiClasses[];

// Brackets that enclose what runs to the left open to the left. Between setting a text and reordering it.
void mirrorBrackets(struct MUBIDIRecord& record);

inline int bidiClassOf(char16_t unit) { return kBidiClasses[64 * kBidiPages[unit / 64] + unit % 64]; }
