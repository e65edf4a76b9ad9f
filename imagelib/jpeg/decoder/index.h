#pragma once

#include "imagelib/jpeg/decoder/scan.h"

namespace jpeg {

// Entropy-coded data can only be read forwards. This notes on the way where groups of MCUs begin, so that a later read
// starts nearby. The whole index is one block of bytes that callers may keep and load again:
//   u32 magic, u32 interval, u32 entries, u32 entries x components,
//   u32 for each entry: its place in the stream in bits, 0 when not yet seen,
//   i16 for each entry and component of the scan: the DC predictor there.
class McuIndex {
public:
    // One entry for so many MCUs of a row.
    [[nodiscard]] bool create(Memory& memory, const Scan& scan, uint32_t interval);
    JpgResult load(Memory& memory, const Scan& scan, const JpgIndexInfo& blob, uint64_t streamEnd);
    void drop() {
        m_blob.reset();
        m_missing = 0;
    }

    bool exists() const { return static_cast<bool>(m_blob); }
    bool complete() const { return exists() && m_missing == 0; }
    uint32_t interval() const { return m_interval; }
    JpgIndexInfo blob() const { return {static_cast<uint32_t>(m_blob.size()), m_blob.get()}; }

    // Before every MCU is read.
    void record(Scan& scan, int32_t column, int32_t row) {
        if (m_missing && column % static_cast<int32_t>(m_interval) == 0) recordGroup(scan, column, row);
    }
    // The same for MCUs of one row that share their place, since the data has ended.
    void recordRun(Scan& scan, int32_t column, int32_t row, int32_t count) {
        const auto interval = static_cast<int32_t>(m_interval);
        const int32_t end = column + count;
        for (column = (column + interval - 1) / interval * interval; m_missing && column < end; column += interval)
            recordGroup(scan, column, row);
    }
    // The start of the MCU's group, when it is known.
    bool find(const Scan& scan, int32_t& column, int32_t row, ScanPlace& place) const;

private:
    void recordGroup(Scan& scan, int32_t column, int32_t row);
    uint32_t position(uint32_t entry) const;
    uint8_t* predictors(uint32_t entry, const Scan& scan) const;

    Array<uint8_t> m_blob;
    uint32_t m_interval = 1;
    uint32_t m_perRow = 0;
    uint32_t m_entries = 0;
    uint32_t m_missing = 0;
    int64_t m_moved = 0;  // how far the photo's data lies from where it was when the index was made
};

// The finest interval whose index fits into so many bytes.
uint32_t indexInterval(const Scan& scan, uint32_t bytes);

}  // namespace jpeg
