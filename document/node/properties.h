#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "document/node/property_text.h"
#include "foundation/quv_string.h"

namespace ProjectEngine {

// The properties that the rooms above stamp on a node: pairs of texts, in the order in which they were first set.
// Keys are compared without regard to case. What came from a file is parsed when somebody asks, and is saved as it
// came until something changes. One thread at a time, also for reading.
class CPEPropertyManage {
public:
    // Count, then fill; the terminator is not counted. 0, and nothing written, when there is no text.
    int32_t GetPropertyString(const char16_t* key, char16_t* buffer, int32_t units);
    int32_t GetPropertySection(char16_t* buffer, int32_t units);
    // False for null, and for a key that could not be stored (isPropertyKey).
    bool SetPropertyString(const char16_t* key, const char16_t* value);
    // All pairs from lines "key=value". Other lines are passed over, and of two equal keys the later value holds.
    void SetPropertySection(const char16_t* lines);

    // The two stored forms: a text for pages and objects, a blob for the project. They hold until the next change.
    void SetPropertySectionIndirect(const CQuvStringW& lines);
    const CQuvStringW& GetPropertySection();
    void setPropertyData(std::span<const uint8_t> blob);
    std::span<const uint8_t> GetPropertyData();

private:
    struct KeyOrder {
        using is_transparent = void;
        bool operator()(const char16_t* a, const char16_t* b) const;
    };

    void AnalyseProperty();
    void setPair(const CQuvStringW& key, const CQuvStringW& value);

    CQuvStringW m_unparsed;
    std::vector<tagPEPropNode> m_pairs;
    std::map<CQuvStringW, size_t, KeyOrder> m_places;
    // Both are empty while they are out of date.
    CQuvStringW m_lines;
    std::vector<uint8_t> m_blob;
};

}  // namespace ProjectEngine
