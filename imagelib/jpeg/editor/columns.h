#pragma once

#include "imagelib/components/block.h"
#include "imagelib/jpeg/decoder/decoder.h"

namespace jpeg {

// Photos with several scans can only be decoded by whole rows. Quarter turns want columns, so many of them are taken
// from each pass and kept.
class ColumnReader {
public:
    // MCUs as coefficients. The pitch is in bytes.
    JpgResult read(JpgDecoderHandle decoder, int32_t column, int32_t row, int32_t columns, int32_t rows, uint8_t* to,
                   int32_t pitch);

private:
    JpgResult fill(JpgDecoderHandle decoder, int32_t column);

    Block m_window;  // all rows of so many columns
    int32_t m_left = 0, m_columns = 0;
};

}  // namespace jpeg
