#pragma once

#include <cstddef>
#include <cstdint>

namespace png {

enum Filter : uint8_t { kNone, kSub, kUp, kAverage, kPaeth };

// Undoes a row's filter (ISO/IEC 15948, 9.2). `previous` is the row above, and all 0 above the first row. An unknown
// filter leaves the bytes as they are.
void Zm_Png_Filter_Row(unsigned filter, uint8_t* row, const uint8_t* filtered, const uint8_t* previous, size_t bytes,
                       size_t pixelBytes);

// The same with the processor's vectors, where they help. They take whole words: behind each row kVectorSlack bytes may
// be read, and behind `row` written.
inline constexpr size_t kVectorSlack = 16;
void filterRowFast(unsigned filter, uint8_t* row, const uint8_t* filtered, const uint8_t* previous, size_t bytes,
                   size_t pixelBytes);

}  // namespace png
