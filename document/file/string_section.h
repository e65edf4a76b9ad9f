#pragma once

// The section of texts and the section of path expressions have one form:
//
//   head size, tag, length, encoding, count;  count x (id, offset);  the strings, each with its terminator

#include <cstdint>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "document/file/container.h"
#include "document/file/id_index.h"
#include "foundation/quv_string.h"

namespace ProjectEngine {

// Reads. The file must outlive it.
class CStringRes {
public:
    explicit CStringRes(const StoredSection& section);
    // Empty for an unknown id and for a string outside the file. All who ask for one id share its text.
    CQuvStringW text(int32_t id);

private:
    Bytes bytesAt(uint32_t place) const;

    uint32_t m_encoding = 0;
    Bytes m_entries;
    Bytes m_area;
    uint32_t m_areaEnd = 0;
    IdIndex m_index;
    std::vector<CQuvStringW> m_decoded;
};

// Collects and writes.
class StringTable {
public:
    // Ids count from 1, and equal texts share one. A text ends at its first NUL, as it will when it is read.
    int32_t add(const CQuvStringW& text);

    bool empty() const { return m_texts.empty(); }
    uint64_t sectionSize() const;
    void appendSection(std::vector<uint8_t>& bytes, SectionTag tag) const;

private:
    std::vector<CQuvStringW> m_texts;
    std::unordered_map<std::u16string_view, int32_t> m_ids;
    uint64_t m_areaSize = 0;
};

}  // namespace ProjectEngine
