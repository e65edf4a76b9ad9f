#pragma once

// The paper that a project or a page is printed on. Lengths are in the product's unit, as a rule inches.

#include <cstdint>

#include "foundation/geometry.h"

struct KV4_PAPER {
    static constexpr int32_t kNameUnits = 100;

    uint32_t size = sizeof(KV4_PAPER);
    uint32_t reserved = 0;
    double width = 0;  // of one page after the cut, also on a spread
    double height = 0;
    ProjectEngine::tagDRECT bleed{};
    double bindingWidth = 0;
    int32_t orientationFixed = 0;
    char16_t name[kNameUnits] = {};
    uint32_t specId = 0;  // the product's id

    // Cuts what does not fit.
    void setName(const char16_t* text);
};
static_assert(sizeof(KV4_PAPER) == 272);

// One sheet with its bleed and binding.
ProjectEngine::tagDSIZE sheetOf(const KV4_PAPER& paper);

enum MarginUnit : int32_t { kMarginInPercent = 0, kMarginInPaperUnits = 1 };

struct KV4_MARGIN {
    uint32_t size = sizeof(KV4_MARGIN);
    uint32_t reserved = 0;
    ProjectEngine::tagDRECT margins{};
    int32_t unit = kMarginInPercent;
};
static_assert(sizeof(KV4_MARGIN) == 48);
