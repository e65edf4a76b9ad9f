/*
 * Keeps typed values as records in one growing heap block: a header with the record count, then
 * the records back to back. Lookups walk from the first record, since each one's size leads to the
 * next. The typed AppendTagData forms end in _AppendTagData, which drops an older record of the
 * same tag and index and writes the new one at the end. Appending and removing can move bytes, so
 * a Record pointer or an address from GetTagData holds only until the next change.
 */
#include "foundation/tag_data.h"

#include <algorithm>
#include <cstring>

#include "foundation/wide_string.h"

namespace {

constexpr uint32_t kFirstCapacity = 8096;
constexpr uint32_t kGrowth = 1024;
// Together with the limit of twice this value on the capacity, it keeps lengths within int32_t and
// buffer sizes within uint32_t.
constexpr uint64_t kLongest = 1 << 30;

enum Type : uint8_t { kUtf16 = 1, kText = 2, kLong = 3, kInt = 4, kDouble = 6, kBlock = 8 };

}  // namespace

struct CTagPackageData::Header {
    uint32_t mark;
    uint32_t reserved;
    uint32_t count;
};

// The value's bytes follow directly behind this struct. The length is the value's own, without the
// padding.
struct CTagPackageData::Record {
    uint16_t tag;
    uint8_t type;
    uint8_t reserved;
    int32_t index;
    uint32_t length;

    uint8_t* data() { return reinterpret_cast<uint8_t*>(this + 1); }
    // Rounds the data up to 4 bytes: a length of 5 takes 8, so the record has 12 + 8 = 20.
    uint32_t size() const { return static_cast<uint32_t>(sizeof(Record)) + (length + 3) / 4 * 4; }
    Record* next() { return reinterpret_cast<Record*>(reinterpret_cast<uint8_t*>(this) + size()); }

    // Answers the full length even if less was copied, so that a caller can notice a buffer that
    // was too small.
    int32_t copyTo(void* buffer, int64_t room) {
        if (buffer && room > 0) std::memcpy(buffer, data(), std::min<uint64_t>(length, room));
        return static_cast<int32_t>(length);
    }
};

CTagPackageData::CTagPackageData()
    : m_buffer(static_cast<uint8_t*>(std::malloc(kFirstCapacity))), m_capacity(kFirstCapacity), m_used(sizeof(Header)) {
    // Both sizes are multiples of 4. With the padded data, each record therefore starts at a
    // multiple of 4 from the start of the buffer.
    static_assert(sizeof(Header) == 12 && sizeof(Record) == 12);
    // A process that cannot have 8 KB cannot copy a project either.
    if (!m_buffer) std::abort();
    *header() = {0xF0FFFFFF, 0, 0};
}

// The type is not compared, so a tag and index name one record whatever it holds. The count ends
// the walk, as no end mark is stored.
CTagPackageData::Record* CTagPackageData::_FindTag(uint16_t tag, int32_t index) const {
    auto* record = reinterpret_cast<Record*>(m_buffer + sizeof(Header));
    for (uint32_t i = 0; i < header()->count; ++i, record = record->next())
        if (record->tag == tag && record->index == index) return record;
    return nullptr;
}

// A record of another type counts as missing, so a typed getter does not read foreign bytes.
CTagPackageData::Record* CTagPackageData::_FindTag(uint16_t tag, uint8_t type, int32_t index) const {
    Record* record = _FindTag(tag, index);
    return record && record->type == type ? record : nullptr;
}

void CTagPackageData::remove(Record* record) {
    const uint32_t size = record->size();
    const uint8_t* behind = reinterpret_cast<uint8_t*>(record) + size;
    // The ranges can overlap, which memmove allows and memcpy does not. Records behind this one
    // move down, so pointers to them become stale.
    std::memmove(static_cast<void*>(record), behind, m_buffer + m_used - behind);
    m_used -= size;
    --header()->count;
}

bool CTagPackageData::RemoveTag(uint16_t tag, int32_t index) {
    Record* record = _FindTag(tag, index);
    if (record) remove(record);
    return record != nullptr;
}

uint32_t CTagPackageData::GetRecordCount(uint16_t tag) const {
    uint32_t count = 0;
    auto* record = reinterpret_cast<Record*>(m_buffer + sizeof(Header));
    for (uint32_t i = 0; i < header()->count; ++i, record = record->next())
        if (record->tag == tag) count = std::max(count, static_cast<uint32_t>(record->index) + 1);
    return count;
}

// The data must lie outside this buffer, because realloc or remove may move the bytes before they
// are copied.
bool CTagPackageData::_AppendTagData(uint16_t tag, uint8_t type, const void* data, uint64_t length, int32_t index) {
    if (tag == 0 || index < 0 || length > kLongest) return false;
    if (!data) length = 0;
    Record* old = _FindTag(tag, index);
    if (old && old->length == length && (length == 0 || std::memcmp(old->data(), data, length) == 0)) return true;

    const Record record = {tag, type, 0, index, static_cast<uint32_t>(length)};
    // The old record still counts here although it is about to go. It is removed only once there
    // is room, so a failed allocation leaves the old value in place.
    const uint64_t needed = uint64_t{m_used} + record.size();
    if (needed >= m_capacity) {
        // Adds whole steps of kGrowth until the capacity exceeds the need: from 8096, a need of
        // 8100 gives (4 + 1024) / 1024 = 1 step, so 9120.
        const uint64_t capacity = m_capacity + (needed - m_capacity + kGrowth) / kGrowth * kGrowth;
        void* buffer = capacity <= 2 * kLongest ? std::realloc(m_buffer, capacity) : nullptr;
        if (!buffer) return false;
        m_buffer = static_cast<uint8_t*>(buffer);
        m_capacity = static_cast<uint32_t>(capacity);
        // realloc may have moved the block, so the earlier pointer is no longer valid.
        old = _FindTag(tag, index);
    }
    if (old) remove(old);
    // Taken after the removal, which lowers m_used.
    auto* end = reinterpret_cast<Record*>(m_buffer + m_used);
    *end = record;
    if (length > 0) std::memcpy(end->data(), data, length);
    m_used += record.size();
    ++header()->count;
    return true;
}

bool CTagPackageData::AppendTagData(uint16_t tag, const void* data, uint32_t size, int32_t index) {
    return _AppendTagData(tag, kBlock, data, size, index);
}
bool CTagPackageData::AppendTagData(uint16_t tag, double value, int32_t index) {
    return _AppendTagData(tag, kDouble, &value, sizeof value, index);
}
bool CTagPackageData::AppendTagData(uint16_t tag, int32_t value, int32_t index) {
    return _AppendTagData(tag, kInt, &value, sizeof value, index);
}
bool CTagPackageData::AppendTagData(uint16_t tag, TagLong value, int32_t index) {
    return _AppendTagData(tag, kLong, &value.value, sizeof value.value, index);
}
bool CTagPackageData::AppendTagData(uint16_t tag, const char* text, int32_t index) {
    return _AppendTagData(tag, kText, text, MSCsLen(text), index);
}
bool CTagPackageData::AppendTagData(uint16_t tag, const char16_t* text, int32_t index) {
    // The length is in bytes, two for each unit, and the terminator is not stored.
    return _AppendTagData(tag, kUtf16, text, uint64_t{2} * quv_wcslen(text), index);
}

const void* CTagPackageData::GetTagData(uint16_t tag, void* copy, int32_t size, int32_t& length, int32_t index) const {
    Record* record = _FindTag(tag, index);
    length = record ? record->copyTo(copy, size) : 0;
    return record ? record->data() : nullptr;
}
int32_t CTagPackageData::GetTagData(uint16_t tag, void* buffer, int32_t size, int32_t index) const {
    Record* record = _FindTag(tag, kBlock, index);
    return record ? record->copyTo(buffer, size) : 0;
}
bool CTagPackageData::GetTagData(uint16_t tag, double& value, int32_t index) const {
    Record* record = _FindTag(tag, kDouble, index);
    // Records of this type are as long as the value, so copyTo answers a nonzero length, which
    // becomes true. The other number getters rely on the same.
    return record && record->copyTo(&value, sizeof value);
}
bool CTagPackageData::GetTagData(uint16_t tag, int32_t& value, int32_t index) const {
    Record* record = _FindTag(tag, kInt, index);
    return record && record->copyTo(&value, sizeof value);
}
bool CTagPackageData::GetTagData(uint16_t tag, TagLong& value, int32_t index) const {
    Record* record = _FindTag(tag, kLong, index);
    return record && record->copyTo(&value.value, sizeof value.value);
}
int32_t CTagPackageData::GetTagData(uint16_t tag, char* buffer, int32_t size, int32_t index) const {
    Record* record = _FindTag(tag, kText, index);
    // An empty text gives 0, so -1 is left to mean that there is none.
    return record ? record->copyTo(buffer, size) : -1;
}
int32_t CTagPackageData::GetTagData(uint16_t tag, char16_t* buffer, int32_t size, int32_t index) const {
    Record* record = _FindTag(tag, kUtf16, index);
    // Widened before doubling, so that a large size in units cannot overflow.
    return record ? record->copyTo(buffer, int64_t{size} * 2) : -1;
}
