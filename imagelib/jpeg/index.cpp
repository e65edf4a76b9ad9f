/*
 * Stores where groups of MCUs begin in a JPEG stream, with their DC predictors, and finds the
 * group from which to read towards a given MCU. An index starts with create, which counts all
 * entries as missing until record fills them, or with load, which checks a kept block against the
 * picture's grid and copies it. A stored place of 0 means that the group is unknown, so find fails
 * there.
 */
#include "imagelib/jpeg/index.h"

#include <algorithm>

#include "platform/bytes.h"

namespace jpeg {

namespace {

constexpr uint32_t kMagic = 0x18100C0D;
constexpr uint32_t kHeader = 16;

// Rounds up, so that a shorter last group gets its entry: 100 MCUs at an interval of 8 make 13
// groups, the last of 4. The interval must not be 0.
uint32_t groupsPerRow(const McuGrid& grid, uint32_t interval) {
    return (static_cast<uint32_t>(grid.mcusPerRow) + interval - 1) / interval;
}

uint64_t entrySize(const McuGrid& grid) { return 4 + 2 * static_cast<uint64_t>(grid.componentCount); }

}  // namespace

bool McuIndex::create(Memory& memory, const McuGrid& grid, uint32_t interval) {
    m_interval = std::clamp<uint32_t>(interval, 1, static_cast<uint32_t>(grid.mcusPerRow));
    m_perRow = groupsPerRow(grid, m_interval);
    m_entries = m_perRow * static_cast<uint32_t>(grid.mcuRows);
    m_predictorBytes = 2 * static_cast<size_t>(grid.componentCount);
    m_moved = 0;
    const bool made = m_blob.allocate(memory, kHeader + m_entries * entrySize(grid));
    // After a failed allocation nothing counts as missing, so wants() says no before it would read
    // the absent block.
    m_missing = made ? m_entries : 0;
    if (!made) return false;
    const uint32_t header[] = {kMagic, m_interval, m_entries, m_entries * static_cast<uint32_t>(grid.componentCount)};
    for (int i = 0; i < 4; ++i) storeLittle32(m_blob.get() + i * 4, header[i]);
    return true;
}

// A blob may come from a file that somebody else wrote.
JpgResult McuIndex::load(Memory& memory, const McuGrid& grid, const JpgIndexInfo& blob, uint64_t dataStart,
                         uint64_t streamEnd) {
    if (!blob.data) return kJpgBadArgument;
    const auto* bytes = static_cast<const uint8_t*>(blob.data);
    if (blob.size < kHeader || loadLittle32(bytes) != kMagic) return kJpgUnsupported;
    const uint32_t interval = loadLittle32(bytes + 4);
    if (interval < 1 || interval > static_cast<uint32_t>(grid.mcusPerRow)) return kJpgUnsupported;
    const uint32_t entries = groupsPerRow(grid, interval) * static_cast<uint32_t>(grid.mcuRows);
    // The number of entries comes from the grid and not from the blob, and the size must match
    // exactly, which keeps the reads below inside it. 650 entries of three components need 16 +
    // 650 x 10 = 6516 bytes.
    if (blob.size != kHeader + entries * entrySize(grid)) return kJpgUnsupported;

    // The first entry marks the start of the data. If it says 5000 and the data now starts at
    // 5800, all places move by 800.
    const int64_t moved = static_cast<int64_t>(dataStart) - loadLittle32(bytes + kHeader);
    int64_t previous = 0;
    for (uint32_t entry = 0; entry < entries; ++entry) {
        // previous starts at 0, so a negative position is refused before it is cast to unsigned.
        const int64_t position = loadLittle32(bytes + kHeader + entry * 4) + moved;
        // Of a cut-off photo the last entries are equal.
        if (position < previous || static_cast<uint64_t>(position) > streamEnd) return kJpgUnsupported;
        previous = position;
    }

    // Built aside, so that a refused blob or a lack of memory leaves the present index as it is.
    McuIndex loaded;
    if (!loaded.create(memory, grid, interval)) return kJpgNoMemory;
    std::memcpy(loaded.m_blob.get(), bytes, blob.size);
    loaded.m_missing = 0;
    loaded.m_moved = moved;
    *this = std::move(loaded);
    return kJpgOk;
}

uint32_t McuIndex::position(uint32_t entry) const { return loadLittle32(m_blob.get() + kHeader + entry * 4); }

uint8_t* McuIndex::predictors(uint32_t entry) const {
    return m_blob.get() + kHeader + size_t{m_entries} * 4 + entry * m_predictorBytes;
}

// Only for a group that wants() asks for: each stored entry lowers the missing count, so storing
// one twice would count it twice. A place beyond 32 bits, from 512 MiB on, is not stored, and the
// index then stays incomplete.
void McuIndex::record(int32_t column, int32_t row, uint64_t position, const int16_t* from) {
    if (position > UINT32_MAX) return;
    const uint32_t entry = entryOf(column, row);
    storeLittle32(m_blob.get() + kHeader + entry * 4, static_cast<uint32_t>(position));
    for (size_t i = 0; i < m_predictorBytes; i += 2)
        storeLittle16(predictors(entry) + i, static_cast<uint16_t>(from[i / 2]));
    --m_missing;
}

bool McuIndex::find(int32_t column, int32_t row, Entry& found) const {
    if (!exists()) return false;
    const uint32_t entry = entryOf(column, row);
    if (!position(entry)) return false;
    const auto interval = static_cast<int32_t>(m_interval);
    // Rounds down to the group's first MCU: column 21 at an interval of 8 gives 16, and the caller
    // has to read on from there. Predictors of absent components stay 0.
    found = {column / interval * interval, static_cast<uint64_t>(position(entry) + m_moved), {}};
    for (size_t i = 0; i < m_predictorBytes; i += 2)
        found.predictors[i / 2] = static_cast<int16_t>(loadLittle16(predictors(entry) + i));
    return true;
}

uint32_t finestInterval(const McuGrid& grid, uint32_t bytes) {
    // At least 1, or the next line would divide by 0 when the bytes don't pay for one entry per
    // row.
    const uint64_t perRow = std::max<uint64_t>(1, bytes / (entrySize(grid) * static_cast<uint64_t>(grid.mcuRows)));
    return static_cast<uint32_t>(std::max<uint64_t>(1, static_cast<uint64_t>(grid.mcusPerRow) / perRow));
}

}  // namespace jpeg
