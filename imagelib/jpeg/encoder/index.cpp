/*
 * Builds a table of entry points into the scan: for MCUs a fixed interval apart in each row, a
 * position and the predictors there. finestInterval turns a memory limit into an interval, create
 * sizes the blob, and record fills it while m_missing counts the entries still to come.
 */
#include "imagelib/jpeg/encoder/index.h"

#include <algorithm>

#include "platform/bytes.h"

namespace jpeg {

namespace {

constexpr uint32_t kMagic = 0x18100C0D;
constexpr size_t kHeader = 16;

}  // namespace

bool WrittenIndex::create(Memory& memory, int32_t mcusPerRow, int32_t mcuRows, int componentCount, uint32_t interval) {
    m_interval = std::clamp<uint32_t>(interval, 1, static_cast<uint32_t>(mcusPerRow));
    // Rounded up, as each row starts its own entries: 13 MCUs at interval 5 give 3.
    m_perRow = (static_cast<uint32_t>(mcusPerRow) + m_interval - 1) / m_interval;
    m_entries = m_perRow * static_cast<uint32_t>(mcuRows);
    m_componentCount = componentCount;
    m_missing = 0;
    const auto predictors = static_cast<uint32_t>(componentCount) * m_entries;
    if (!m_blob.allocate(memory, kHeader + size_t{m_entries} * 4 + size_t{predictors} * 2)) return false;
    m_missing = m_entries;
    const uint32_t header[] = {kMagic, m_interval, m_entries, predictors};
    for (int i = 0; i < 4; ++i) storeLittle32(m_blob.get() + i * 4, header[i]);
    return true;
}

void WrittenIndex::drop() {
    m_blob.reset();
    m_missing = 0;
}

void WrittenIndex::record(int32_t column, int32_t row, uint64_t position, const int16_t predictors[3]) {
    const size_t entry = static_cast<size_t>(row) * m_perRow + static_cast<uint32_t>(column) / m_interval;
    // A position beyond 32 bits isn't stored, and m_missing goes on counting its entry.
    if (entry >= m_entries || position > UINT32_MAX) return;
    storeLittle32(m_blob.get() + kHeader + entry * 4, static_cast<uint32_t>(position));
    uint8_t* to = m_blob.get() + kHeader + size_t{m_entries} * 4 + entry * 2 * static_cast<size_t>(m_componentCount);
    for (int i = 0; i < m_componentCount; ++i) storeLittle16(to + i * 2, static_cast<uint16_t>(predictors[i]));
    --m_missing;
}

uint32_t finestInterval(int32_t mcusPerRow, int32_t mcuRows, int componentCount, uint32_t bytes) {
    // With 3 components an entry takes 10 bytes. For 10 rows, 1000 bytes allow 10 entries a row,
    // so 100 MCUs a row give interval 10.
    const int64_t entryRow = (int64_t{componentCount} + 2) * 2 * mcuRows;
    const int64_t perRow = std::max<int64_t>(1, bytes / entryRow);
    return static_cast<uint32_t>(std::max<int64_t>(1, mcusPerRow / perRow));
}

}  // namespace jpeg
