// The headers in front of the properties. All numbers are little-endian.

#include <algorithm>
#include <cstring>

#include "Kv4Prj/objects/user_data.h"
#include "foundation/string_tools.h"
#include "platform/bytes.h"

using namespace ProjectEngine;

namespace {

// The header's 1068 bytes and 10,240 units, the last of them the terminator: 1068 + 20,480.
constexpr size_t kMostObjectBytes = 21548;
constexpr uint32_t kObjectVersion = 1;

struct ObjectField {
    const char16_t* name;
    size_t offset, bytes;
    size_t unit;  // of a text; 0 for a number
};
// The fields follow the two words for size and version without gaps: 8, 12, 16, 26, and the end at
// 1066. A text's bytes include its terminator.
constexpr ObjectField kObjectFields[] = {
    {u"LOCKFLAG", 8, 4, 0},
    {u"USERADDEDFLAG", 12, 4, 0},
    {u"MYID", 16, 10, 1},
    {u"QW2_BK_ORG_NAME", 26, 1040, 2},
};

const ObjectField* fieldNamed(const char16_t* name) {
    for (const ObjectField& field : kObjectFields)
        if (CKV4StrTool::EqualI(field.name, name)) return &field;
    return nullptr;
}

// Before the terminator, and at most `most`.
size_t textBytes(const void* text, size_t unit, size_t most) {
    // The empty UTF-16 literal supplies two zero bytes, enough to compare with a terminator of
    // either unit.
    size_t bytes = 0;
    while (bytes < most && std::memcmp(static_cast<const uint8_t*>(text) + bytes, u"", unit) != 0) bytes += unit;
    return bytes;
}

constexpr uint32_t kPageHeaderBytes = 28;
constexpr uint32_t kOlderPageHeaderBytes = 288;
// Indexes of 32-bit words: kMayBeCopied lies at byte 12, and kTextBytes at 28, just behind the
// header.
enum PageWord { kSize, kMayBeCopied = 3, kSecondFlag, kTimeLow, kTimeHigh, kTextBytes };

}  // namespace

CObjUserData::CObjUserData(IObject* object) : NodeProperties(object, true) {
    // A block no longer than the header has no text, and the test keeps the subtraction from
    // wrapping. At most 21,546 - 1068 = 20,478 bytes are searched, which is 10,239 units.
    if (m_bytes > kHeaderBytes) findText(kHeaderBytes, std::min(m_bytes, kMostObjectBytes - 2) - kHeaderBytes);
}

void CObjUserData::readHeader(uint8_t* header) const {
    std::memset(header, 0, kHeaderBytes);
    storeLittle32(header, kMostObjectBytes);
    storeLittle32(header + 4, kObjectVersion);
    // Stored bytes go over the defaults, so a short or absent block is completed, while a full
    // header survives unchanged, including bytes that no field names.
    std::memcpy(header, m_block.data(), std::min(m_bytes, kHeaderBytes));
}

bool CObjUserData::save(std::u16string_view text) {
    // Tested before anything is written: 10,239 units give exactly 21,548 bytes and pass, one more
    // is refused.
    if (kHeaderBytes + 2 * (text.size() + 1) > kMostObjectBytes) return false;
    uint8_t header[kHeaderBytes];
    readHeader(header);
    return write(header, sizeof header, text);
}

int32_t CObjUserData::GetProperty(const char16_t* name, void* out) const {
    const ObjectField* field = fieldNamed(name);
    if (!field || !out) return 0;
    uint8_t header[kHeaderBytes];
    readHeader(header);
    const uint8_t* stored = header + field->offset;
    const size_t bytes = field->unit ? textBytes(stored, field->unit, field->bytes - field->unit) : field->bytes;
    // The caller's buffer needs room for the terminator as well: 10 bytes for "MYID", 520 units
    // for the name.
    std::memset(out, 0, bytes + field->unit);
    std::memcpy(out, stored, bytes);
    return static_cast<int32_t>(field->unit ? bytes / field->unit : bytes);
}

bool CObjUserData::SetProperty(const char16_t* name, const void* value) {
    const ObjectField* field = fieldNamed(name);
    if (!m_node || !field || !value) return false;
    uint8_t header[kHeaderBytes];
    readHeader(header);
    const size_t room = field->bytes - field->unit;
    // Reads as far as the whole field, one unit more than fits, to notice a text that is too long:
    // "1234567890" gives 10 against a room of 9.
    const size_t bytes = field->unit ? textBytes(value, field->unit, field->bytes) : field->bytes;
    // A name may be cut; an identifier would become another one.
    if (bytes <= room || field->unit == 2) {
        // Clearing the whole field first removes the rest of a longer old text and leaves a
        // terminator behind a cut one.
        std::memset(header + field->offset, 0, field->bytes);
        std::memcpy(header + field->offset, value, std::min(bytes, room));
    }
    return write(header, sizeof header, m_text);
}

CPePageUserData::CPePageUserData(IPage* page) : NodeProperties(page, false) {
    ByteReader block(m_block.data(), m_bytes, ByteOrder::Little);
    // The length stands behind the header, whatever size that states: at 28 with the text at 32,
    // or at 288 with the text at 292.
    if (!block.seek(word(kSize, kPageHeaderBytes))) return;
    if (const auto bytes = block.u32()) findText(block.position(), *bytes);
}

uint32_t CPePageUserData::word(size_t index, uint32_t otherwise) const {
    // Word 3 lies at unit 6 and needs 16 bytes of block; a shorter block gives the fallback.
    return m_bytes >= 4 * (index + 1) ? loadLittle32(&m_block[2 * index]) : otherwise;
}

// Without a stored flag a page may be copied; without a node it may not.
bool CPePageUserData::IsCanPePageBeCopied() const { return m_node && word(kMayBeCopied, 1); }

void CPePageUserData::GetLastModifed(FILETIME& time) const {
    if (word(kSize, 0) >= kPageHeaderBytes) time = {word(kTimeLow, 0), word(kTimeHigh, 0)};
}

bool CPePageUserData::save(std::u16string_view text) {
    // Of the older header only the two flags mean the same.
    const bool older = word(kSize, 0) == kOlderPageHeaderBytes;
    uint8_t header[kPageHeaderBytes + 4];
    for (size_t i = 0; i < kTextBytes; ++i) {
        const bool isFlag = i == kMayBeCopied || i == kSecondFlag;
        storeLittle32(header + 4 * i, isFlag ? word(i, 1) : older ? 0 : word(i, 0));
    }
    // Overwrites the size that the loop has just carried over, since the header written here has
    // 28 bytes whatever was read.
    storeLittle32(header, kPageHeaderBytes);
    // Counted in bytes, with the terminator: 18 units of text are stored as 38.
    storeLittle32(header + kPageHeaderBytes, static_cast<uint32_t>(2 * (text.size() + 1)));
    return write(header, sizeof header, text);
}
