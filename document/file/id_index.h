#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

#include "document/file/container.h"
#include "platform/bytes.h"

namespace ProjectEngine {

// Finds the entries of a stored table, which each begin with an id. Of two with one id the later one holds.
class IdIndex {
public:
    struct Row {
        int32_t id;
        uint32_t place;
        friend auto operator<=>(const Row&, const Row&) = default;
    };

    IdIndex() = default;
    IdIndex(Bytes entries, size_t entrySize) : m_rows(entries.size() / entrySize) {
        for (uint32_t place = 0; place < m_rows.size(); ++place)
            m_rows[place] = {static_cast<int32_t>(loadBig32(&entries[place * entrySize])), place};
        if (!std::is_sorted(m_rows.begin(), m_rows.end())) std::sort(m_rows.begin(), m_rows.end());
        const auto sameId = [](const Row& a, const Row& b) { return a.id == b.id; };
        m_rows.erase(m_rows.begin(), std::unique(m_rows.rbegin(), m_rows.rend(), sameId).base());
    }

    // By ascending id.
    const std::vector<Row>& rows() const { return m_rows; }

    std::optional<uint32_t> placeOf(int32_t id) const {
        const auto row = std::lower_bound(m_rows.begin(), m_rows.end(), Row{id, 0});
        if (row == m_rows.end() || row->id != id) return std::nullopt;
        return row->place;
    }

private:
    std::vector<Row> m_rows;
};

}  // namespace ProjectEngine
