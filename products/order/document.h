#pragma once

#include <map>

#include "foundation/geometry.h"
#include "foundation/quv_string.h"
#include "foundation/wide_string.h"
#include "products/order/order_product.h"

namespace Rovenqua {

struct PS_PIDKEY_COMP {
    bool operator()(const CQuvStringW& a, const CQuvStringW& b) const { return quv_wcscmpi(a, b) < 0; }
};

// The small XML document in which the catalogue describes a product's measures: named values, found in any letter case.
// All sizes are inches.
class PropertyDocument {
public:
    PropertyDocument() = default;
    explicit PropertyDocument(const CQuvStringW& markup);

    // Null when there is no such property.
    const CQuvStringW* find(const char16_t* name) const;
    // 0 when there is none.
    double inches(const char16_t* name) const;

    // Lengths in the document's unit. An unknown unit makes them 0.
    double toInch(double length) const;
    double toInch(const char16_t* text) const { return toInch(quv_wcstod(text)); }

    // 0 when there is no spine.
    double spine(int32_t pages) const;

    int32_t dpi = 300;
    int32_t displayDpi = 200;
    int32_t unit = UNIT_INCH;
    ProjectEngine::tagDSIZE page{};
    ProjectEngine::tagDSIZE body{};
    ProjectEngine::tagDSIZE cover{};  // one panel
    double spineBase = 0;
    double spinePerSheet = 0;

private:
    void deriveSizes();

    std::map<CQuvStringW, CQuvStringW, PS_PIDKEY_COMP> m_values;
};

// Shorter lengths count as none.
inline constexpr double kNoLength = 1e-6;

}  // namespace Rovenqua
