/*
 * Keeps bit positions and DC predictors for the starts of MCU groups, so that decoding can resume
 * in the middle of a scan. An index begins with create(), after which recordGroup() fills it while
 * the scan is read, or with load(), which takes over one made earlier. find() turns an entry into
 * a ScanPlace. Stored positions stay as they were recorded; m_moved is added on use.
 */
#include "imagelib/jpeg/decoder/index.h"

#include <algorithm>

#include "imagelib/jpeg/decoder/geometry.h"

namespace jpeg {

namespace {

constexpr uint32_t kMagic = 0x18100C0D;
constexpr uint32_t kHeader = 16;

// Copied bytewise because a caller's blob may lie at any address. Words are in the machine's own
// byte order.
uint32_t readWord(const uint8_t* from) {
    uint32_t value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

void writeWord(uint8_t* to, uint32_t value) { std::memcpy(to, &value, sizeof value); }

uint32_t groupsPerRow(const Scan& scan, uint32_t interval) {
    return (static_cast<uint32_t>(scan.mcusPerRow) + interval - 1) / interval;
}

uint64_t blobSize(const Scan& scan, uint64_t entries) {
    return kHeader + entries * (4 + 2 * static_cast<uint64_t>(scan.componentCount));
}

}  // namespace

bool McuIndex::create(Memory& memory, const Scan& scan, uint32_t interval) {
    m_interval = std::clamp<uint32_t>(interval, 1, static_cast<uint32_t>(scan.mcusPerRow));
    m_perRow = groupsPerRow(scan, m_interval);
    m_entries = m_perRow * static_cast<uint32_t>(scan.mcuRows);
    m_missing = m_entries;
    m_moved = 0;
    if (!m_blob.allocate(memory, blobSize(scan, m_entries))) {
        // Without a blob, record() must not get as far as recordGroup(), which writes into it.
        m_missing = 0;
        return false;
    }
    writeWord(m_blob.get(), kMagic);
    writeWord(m_blob.get() + 4, m_interval);
    writeWord(m_blob.get() + 8, m_entries);
    writeWord(m_blob.get() + 12, m_entries * static_cast<uint32_t>(scan.componentCount));
    return true;
}

// A blob may come from a file that somebody else wrote.
JpgResult McuIndex::load(Memory& memory, const Scan& scan, const JpgIndexInfo& blob, uint64_t streamEnd) {
    if (!blob.data) return kJpgBadArgument;
    const auto* bytes = static_cast<const uint8_t*>(blob.data);
    if (blob.size < kHeader || readWord(bytes) != kMagic) return kJpgUnsupported;
    const uint32_t interval = readWord(bytes + 4);
    // Has to come before groupsPerRow(), which divides by the interval.
    if (interval < 1 || interval > static_cast<uint32_t>(scan.mcusPerRow)) return kJpgUnsupported;
    const uint32_t perRow = groupsPerRow(scan, interval);
    const uint32_t entries = perRow * static_cast<uint32_t>(scan.mcuRows);
    if (blob.size != blobSize(scan, entries)) return kJpgUnsupported;

    // The first entry marks the start of the data, so its shift holds for the others: 5000
    // recorded and 5800 now make 9000 mean 9800.
    const int64_t moved = static_cast<int64_t>(scan.dataStart) - readWord(bytes + kHeader);
    int64_t previous = 0;
    for (uint32_t entry = 0; entry < entries; ++entry) {
        // An entry still 0 after a recorded first one falls below `previous`, so a half-filled
        // index is refused.
        const int64_t position = readWord(bytes + kHeader + entry * 4) + moved;
        // Of a cut-off photo the last entries are equal.
        if (position < previous || static_cast<uint64_t>(position) > streamEnd * 8) return kJpgUnsupported;
        previous = position;
    }

    // Members change only once the copy exists, so a failed load leaves the present index as it
    // was.
    Array<uint8_t> copy;
    if (!copy.allocate(memory, blob.size)) return kJpgNoMemory;
    std::memcpy(copy.get(), bytes, blob.size);
    m_blob = std::move(copy);
    m_interval = interval;
    m_perRow = perRow;
    m_entries = entries;
    m_missing = 0;
    m_moved = moved;
    return kJpgOk;
}

uint32_t McuIndex::position(uint32_t entry) const { return readWord(m_blob.get() + kHeader + entry * 4); }

uint8_t* McuIndex::predictors(uint32_t entry, const Scan& scan) const {
    // Predictors follow all the positions: with 100 entries and 3 components, those of entry 5
    // start at 16 + 400 + 30 = 446.
    return m_blob.get() + kHeader + m_entries * 4 + entry * 2 * static_cast<uint32_t>(scan.componentCount);
}

void McuIndex::recordGroup(Scan& scan, int32_t column, int32_t row) {
    const uint32_t entry = static_cast<uint32_t>(row) * m_perRow + static_cast<uint32_t>(column) / m_interval;
    // A second pass over the group must not lower m_missing again.
    if (position(entry)) return;
    const uint64_t position = scan.data.position();
    // Bit positions from 512 MiB on don't fit a word. The entry stays 0 and complete() stays
    // false.
    if (position > UINT32_MAX) return;
    writeWord(m_blob.get() + kHeader + entry * 4, static_cast<uint32_t>(position));
    for (int i = 0; i < scan.componentCount; ++i)
        std::memcpy(predictors(entry, scan) + i * 2, &scan.components[i].coding.predictor, 2);
    --m_missing;
}

bool McuIndex::find(const Scan& scan, int32_t& column, int32_t row, ScanPlace& place) const {
    if (!exists()) return false;
    const uint32_t group = static_cast<uint32_t>(column) / m_interval;
    const uint32_t entry = static_cast<uint32_t>(row) * m_perRow + group;
    if (!position(entry)) return false;
    column = static_cast<int32_t>(group * m_interval);
    place = {};
    place.position = static_cast<uint64_t>(position(entry) + m_moved);
    std::memcpy(place.predictors, predictors(entry, scan), 2 * static_cast<size_t>(scan.componentCount));

    // The marker of an interval is met by the first MCU of the next one.
    const uint32_t interval = scan.restartInterval;
    const int64_t before = static_cast<int64_t>(row) * scan.mcusPerRow + column;
    place.restartsToGo = interval;
    // With an interval of 4, 8 MCUs before this one leave marker 1 still to be met, with 0 to go;
    // 9 before give marker 2 and 3 to go.
    if (interval && before) {
        place.expectedRestart = static_cast<uint8_t>((before - 1) / interval % 8);
        place.restartsToGo = static_cast<uint32_t>((interval - before % interval) % interval);
    }
    return true;
}

uint32_t indexInterval(const Scan& scan, uint32_t bytes) {
    const uint64_t entryRow =
        (static_cast<uint64_t>(scan.componentCount) + 2) * 2 * static_cast<uint64_t>(scan.mcuRows);
    // At least one entry a row, however few the bytes, which also keeps the next division from
    // zero.
    const uint64_t perRow = std::max<uint64_t>(1, bytes / entryRow);
    return static_cast<uint32_t>(std::max<uint64_t>(1, static_cast<uint64_t>(scan.mcusPerRow) / perRow));
}

}  // namespace jpeg
