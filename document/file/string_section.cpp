/*
 * Reads and builds sections of strings. CStringRes cuts a stored section into its entries and its
 * string area, and decodes a string when its id is asked for. StringTable gathers texts under
 * shared ids and then writes head, entries and strings in one go, so every text must be added
 * before the size is taken or the section appended.
 */
#include "document/file/string_section.h"

#include "document/util/utf16_bytes.h"
#include "platform/text.h"

namespace ProjectEngine {
namespace {

constexpr size_t kHeadSize = 20;
constexpr size_t kEntrySize = 8;
constexpr uint32_t kLittleEndian = 1;
constexpr uint32_t kBigEndian = 2;

// With the terminator: "ab" takes 6 bytes.
size_t storedSize(const CQuvStringW& text) { return (text.View().size() + 1) * sizeof(char16_t); }

std::u16string decode(Bytes bytes, uint32_t encoding) {
    if (encoding == kLittleEndian) return loadUtf16(bytes, ByteOrder::Little);
    if (encoding == kBigEndian) return loadUtf16(bytes, ByteOrder::Big);
    return toUtf16(textUpToNul(bytes));
}

}  // namespace

CStringRes::CStringRes(const StoredSection& section) {
    if (section.reach.size() < kHeadSize) return;
    const uint64_t headSize = loadBig32(&section.reach[0]);
    // Computed in 64 bits, so a huge count cannot wrap round and pass the check below. A head of
    // 20 with 3 entries puts the area at 44.
    const uint64_t areaStart = headSize + uint64_t{loadBig32(&section.reach[16])} * kEntrySize;
    if (areaStart > section.reach.size()) return;

    m_encoding = loadBig32(&section.reach[12]);
    m_entries = section.reach.first(areaStart).subspan(headSize);
    m_area = section.reach.subspan(areaStart);
    m_areaEnd = section.bytes.size() > areaStart ? static_cast<uint32_t>(section.bytes.size() - areaStart) : 0;
    m_index = IdIndex(m_entries, kEntrySize);
    m_decoded.resize(m_entries.size() / kEntrySize);
}

CQuvStringW CStringRes::text(int32_t id) {
    const auto place = m_index.placeOf(id);
    if (!place) return {};
    CQuvStringW& text = m_decoded[*place];
    // An empty text also marks one not decoded yet, so a string that really is empty is decoded at
    // each request.
    if (text.IsEmpty()) text = CQuvStringW(decode(bytesAt(*place), m_encoding));
    return text;
}

// A string reaches up to that of the next entry.
Bytes CStringRes::bytesAt(uint32_t place) const {
    const auto offsetAt = [this](size_t entry) { return loadBig32(&m_entries[entry * kEntrySize + 4]); };
    const uint32_t start = offsetAt(place);
    // The last string ends with the section's own bytes. Offsets come from the file and may run
    // backwards: with 10 followed by 4, start is not below end and the string is empty.
    const size_t end = std::min<size_t>(place + 1 < m_decoded.size() ? offsetAt(place + 1) : m_areaEnd, m_area.size());
    return start < end ? m_area.subspan(start, end - start) : Bytes();
}

int32_t StringTable::add(const CQuvStringW& text) {
    const std::u16string_view visible = ViewOf(text);
    if (const auto known = m_ids.find(visible); known != m_ids.end()) return known->second;
    const CQuvStringW& kept = m_texts.emplace_back(visible == text.View() ? text : CQuvStringW(visible));
    m_areaSize += storedSize(kept);
    // The key is a view of the kept text, not of the argument, which may be gone after the call.
    // The size after insertion is the id, so the first is 1 and 0 is never given out.
    return m_ids[kept.View()] = static_cast<int32_t>(m_texts.size());
}

uint64_t StringTable::sectionSize() const {
    return empty() ? 0 : kHeadSize + uint64_t{m_texts.size()} * kEntrySize + paddedSize(m_areaSize);
}

void StringTable::appendSection(std::vector<uint8_t>& bytes, SectionTag tag) const {
    // For an empty table this is the present size, and the last resize cuts the head off again.
    const size_t end = bytes.size() + sectionSize();
    appendWords(bytes, {kHeadSize, static_cast<uint32_t>(tag), sectionSize(), kLittleEndian, m_texts.size()});
    size_t id = 0;
    size_t offset = 0;
    for (const CQuvStringW& text : m_texts) {
        // Offsets count from the start of the area: "ab" and "c" get 0 and 6.
        appendWords(bytes, {++id, offset});
        offset += storedSize(text);
    }
    for (const CQuvStringW& text : m_texts) {
        appendUtf16(bytes, text);
        // The two zero bytes added by resize are the terminator.
        bytes.resize(bytes.size() + sizeof(char16_t));
    }
    bytes.resize(end);
}

}  // namespace ProjectEngine
