#pragma once

#include <cstdint>
#include <string_view>

#include "document/file/limits.h"

namespace ProjectEngine {

// What one load or one save has used up. Once a limit is passed, it stays so.
class Budget {
public:
    bool spendNode() { return ++m_nodes <= kMostNodes; }
    bool spendBytes(size_t bytes) { return (m_bytes += bytes) <= kMostHandedBytes; }
    bool spendText(std::u16string_view text) { return spendBytes(text.size() * sizeof(char16_t)); }
    bool isKept() const { return m_nodes <= kMostNodes && m_bytes <= kMostHandedBytes; }

private:
    uint64_t m_nodes = 0;
    uint64_t m_bytes = 0;
};

}  // namespace ProjectEngine
