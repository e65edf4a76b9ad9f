#pragma once

// Which cover pages a product has, how large they are, and which of them are printed. Numbers only. Whoever makes a
// book, opens it or changes its product asks here, and brings the book to the answer.

#include <vector>

#include "Kv4Prj/book/paper.h"
#include "products/order/order_product.h"

// In inches.
struct CoverMeasures {
    int32_t bookType = 0;
    bool layFlat = false;
    KV4_PAPER body;                   // an inner page
    ProjectEngine::tagDSIZE side{};   // the front or the back
    ProjectEngine::tagDSIZE whole{};  // both, with all that lies between and around them
    ProjectEngine::tagDRECT bleed{};
    double spine = 0;
};
CoverMeasures coverMeasuresOf(Rovenqua::IOrderProduct& product, int32_t printedPages);

struct CoverPage {
    uint32_t type;  // kPageTypeSpreadCover and its like
    bool printed;   // the theme's; else the application's hard cover
    KV4_PAPER paper;
};

// In their order in the book. A lay-flat book has such a cover only when its template or its user gave it one.
using CoverPages = std::vector<CoverPage>;
CoverPages coverOf(const CoverMeasures& product);
