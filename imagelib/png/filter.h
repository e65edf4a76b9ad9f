#pragma once

#include <cstddef>
#include <cstdint>

namespace png {

// Undoes a row's filter (ISO/IEC 15948, 9.2). `filtered` may be `row` itself. `previous` is the row above, and all 0
// above the first row. An unknown filter leaves the bytes as they are. Behind each row one word may be read, and behind
// `row` written.
void Zm_Png_Filter_Row(unsigned filter, uint8_t* row, const uint8_t* filtered, const uint8_t* previous, size_t bytes,
                       size_t pixelBytes);

}  // namespace png
