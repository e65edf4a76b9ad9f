#pragma once

// A buffer of values under tags, for copying a project's state within the process. A tag can hold a list:
// its values differ by their index.

#include <cstdint>
#include <cstdlib>

// A `long` of the record format, told apart from `int`: the two are stored as different types.
struct TagLong {
    int32_t value;
};

class CTagPackageData {
public:
    CTagPackageData();
    ~CTagPackageData() { std::free(m_buffer); }
    CTagPackageData(const CTagPackageData&) = delete;
    CTagPackageData& operator=(const CTagPackageData&) = delete;

    bool IsTagExist(uint16_t tag, int32_t index) const { return _FindTag(tag, index) != nullptr; }
    bool RemoveTag(uint16_t tag, int32_t index);
    // The tag's highest index + 1, not a count.
    uint32_t GetRecordCount(uint16_t tag) const;

    // A value under the same tag and index is replaced. False for tag 0, a negative index or no memory.
    bool AppendTagData(uint16_t tag, const void* data, uint32_t size, int32_t index);
    bool AppendTagData(uint16_t tag, double value, int32_t index);
    bool AppendTagData(uint16_t tag, int32_t value, int32_t index);
    bool AppendTagData(uint16_t tag, TagLong value, int32_t index);
    bool AppendTagData(uint16_t tag, const char* text, int32_t index);
    bool AppendTagData(uint16_t tag, const char16_t* text, int32_t index);

    // Any type: the address of the stored bytes, null without a record, and their length. Copies what fits.
    const void* GetTagData(uint16_t tag, void* copy, int32_t size, int32_t& length, int32_t index) const;
    // A block: its length, 0 without one.
    int32_t GetTagData(uint16_t tag, void* buffer, int32_t size, int32_t index) const;
    // False without a value of this type; the output then stays.
    bool GetTagData(uint16_t tag, double& value, int32_t index) const;
    bool GetTagData(uint16_t tag, int32_t& value, int32_t index) const;
    bool GetTagData(uint16_t tag, TagLong& value, int32_t index) const;
    // Texts: their length in bytes, -1 without one. Copies what fits and adds no terminator; the UTF-16 form takes
    // the buffer's size in units.
    int32_t GetTagData(uint16_t tag, char* buffer, int32_t size, int32_t index) const;
    int32_t GetTagData(uint16_t tag, char16_t* buffer, int32_t size, int32_t index) const;

private:
    struct Header;
    struct Record;
    Header* header() const { return reinterpret_cast<Header*>(m_buffer); }
    Record* _FindTag(uint16_t tag, int32_t index) const;
    Record* _FindTag(uint16_t tag, uint8_t type, int32_t index) const;
    void remove(Record* record);
    bool _AppendTagData(uint16_t tag, uint8_t type, const void* data, uint64_t length, int32_t index);

    // The header, then the records one after the other, each padded to 4 bytes. They never leave the process, so
    // numbers are in the machine's order.
    uint8_t* m_buffer;
    uint32_t m_capacity;
    uint32_t m_used;
};
