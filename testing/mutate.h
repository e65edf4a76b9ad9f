#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// Seeded damage to good files: what broken cards, cut downloads and ill will make of them.

// A damaged copy: flipped bits, extreme bytes and numbers, cut, repeated and exchanged pieces. The same seed gives the
// same bytes on every target.
std::vector<uint8_t> mutated(std::span<const uint8_t> sample, uint32_t seed);

// Calls `check` with the seeds from 0 on: `count` of them, or as many as the environment variable ZEL_MUTATIONS says.
// Whatever goes wrong, also a crash, a sanitizer's finding or an endless loop, names the seed, and ZEL_MUTATION=seed
// runs that one alone.
void forEachSeed(int count, const std::function<void(uint32_t seed)>& check);

// The same with damaged copies of all samples in turn. More than a second of processor time for one copy is a failure,
// except under emulation.
void forEachMutation(const std::vector<std::vector<uint8_t>>& samples, int count,
                     const std::function<void(std::vector<uint8_t>& bytes)>& check);
