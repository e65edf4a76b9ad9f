#pragma once

// What a project file may ask of us. The writer counts with the same numbers as the reader, so whatever is saved
// loads again. A book of 160 pages has 2.6 MB, 3,360 nodes and a depth of 6.

#include <cstddef>
#include <cstdint>

namespace ProjectEngine {

inline constexpr size_t kMostFileBytes = 64 << 20;
// Pages, objects, layers and masks.
inline constexpr size_t kMostNodes = 100'000;
// Pages and objects inside each other, counted across PL pages.
inline constexpr int32_t kMostDepth = 64;
// Texts, paths and blobs in the nodes. Each use counts, since a small file can name one blob many times.
inline constexpr size_t kMostHandedBytes = 64 << 20;
// Items of one design-size list. Further ones are ignored, also in editing.
inline constexpr size_t kMostDesignSizes = 256;

}  // namespace ProjectEngine
