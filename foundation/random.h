#pragma once

// The random numbers that book tools share: one seeds, the others draw. Any thread may call.

#include <cstdint>

// From the clock, in seconds: work done within one second repeats its draws.
void SeedSharedRandom();
void SeedSharedRandom(uint32_t seed);
// 0 to 2^31 - 1.
int32_t DrawSharedRandom();
