#pragma once

#include "imagelib/jpeg/memory.h"

namespace jpeg {

class BitWriter;

// Notes where groups of MCUs begin in the file that is being written. A decoder that loads the block can start at any
// of them; decoder/index.h says what is in it.
class WrittenIndex {
public:
    [[nodiscard]] bool create(Memory& memory, int32_t mcusPerRow, int32_t mcuRows, int componentCount,
                              uint32_t interval);
    void drop();

    bool exists() const { return static_cast<bool>(m_blob); }
    bool complete() const { return exists() && m_missing == 0; }
    uint32_t interval() const { return m_interval; }
    JpgIndexInfo blob() const { return {static_cast<uint32_t>(m_blob.size()), m_blob.get()}; }

    bool wants(int32_t column) const { return m_missing && static_cast<uint32_t>(column) % m_interval == 0; }
    void record(int32_t column, int32_t row, uint64_t position, const int16_t predictors[3]);

private:
    Array<uint8_t> m_blob;
    uint32_t m_interval = 1;
    uint32_t m_perRow = 0;
    uint32_t m_entries = 0;
    uint32_t m_missing = 0;
    int m_componentCount = 0;
};

// The finest interval whose index fits into so many bytes.
uint32_t finestInterval(int32_t mcusPerRow, int32_t mcuRows, int componentCount, uint32_t bytes);

}  // namespace jpeg
