#pragma once

#include "imagelib/jpeg/memory.h"

namespace jpeg {

// The MCUs of a picture, and the components whose DC predictors belong to them.
struct McuGrid {
    int32_t mcusPerRow, mcuRows;
    int componentCount;
};

// Entropy-coded data can only be read forwards. This notes where groups of MCUs begin, while a photo is read or
// written, so that a later read starts nearby. The whole index is one block of bytes that callers may keep and load
// again:
//   u32 magic, u32 interval, u32 entries, u32 entries x components,
//   u32 for each entry: its place in the stream in bits, 0 when not yet seen,
//   i16 for each entry and component: the DC predictor there.
class McuIndex {
public:
    // One entry for so many MCUs of a row.
    [[nodiscard]] bool create(Memory& memory, const McuGrid& grid, uint32_t interval);
    // One that was made for the same photo, whose data may lie elsewhere now. Both places are in bits.
    JpgResult load(Memory& memory, const McuGrid& grid, const JpgIndexInfo& blob, uint64_t dataStart,
                   uint64_t streamEnd);
    void drop() {
        m_blob.reset();
        m_missing = 0;
    }

    bool exists() const { return static_cast<bool>(m_blob); }
    bool complete() const { return exists() && m_missing == 0; }
    uint32_t interval() const { return m_interval; }
    JpgIndexInfo blob() const { return {static_cast<uint32_t>(m_blob.size()), m_blob.get()}; }

    // Whether a group that is still missing begins there.
    bool wants(int32_t column, int32_t row) const {
        return m_missing && static_cast<uint32_t>(column) % m_interval == 0 && !position(entryOf(column, row));
    }
    void record(int32_t column, int32_t row, uint64_t position, const int16_t* predictors);

    struct Entry {
        int32_t column;  // of the group's first MCU
        uint64_t position;
        int16_t predictors[3];
    };
    // False when the MCU's group isn't known.
    bool find(int32_t column, int32_t row, Entry& entry) const;

private:
    uint32_t entryOf(int32_t column, int32_t row) const {
        return static_cast<uint32_t>(row) * m_perRow + static_cast<uint32_t>(column) / m_interval;
    }
    uint32_t position(uint32_t entry) const;
    uint8_t* predictors(uint32_t entry) const;

    Array<uint8_t> m_blob;
    uint32_t m_interval = 1;
    uint32_t m_perRow = 0;
    uint32_t m_entries = 0;
    uint32_t m_missing = 0;
    size_t m_predictorBytes = 0;  // of one entry
    int64_t m_moved = 0;          // how far the photo's data lies from where it was when the index was made
};

// The finest interval whose index fits into so many bytes.
uint32_t finestInterval(const McuGrid& grid, uint32_t bytes);

}  // namespace jpeg
