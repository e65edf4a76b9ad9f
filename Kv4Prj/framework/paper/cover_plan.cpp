/*
 * Turns what a product says of itself into the list of its cover pages. coverMeasuresOf does all
 * the asking and gathers the answers in one struct; coverOf then works on those numbers alone and
 * can be tested without a catalogue. The type of book chooses the pages, and a lay-flat book loses
 * the inner sides at the end.
 */
#include "Kv4Prj/framework/paper/cover_plan.h"

#include "Kv4Prj/framework/paper/sheets.h"

namespace {

// Starts from the paper of the body, so that what is not set here, such as the product's id,
// stays. The width is meant without the bleed, which is added around it.
KV4_PAPER sheetFor(const CoverMeasures& product, double width, const ProjectEngine::tagDRECT& bleed) {
    KV4_PAPER paper = product.body;
    paper.width = width;
    paper.height = product.side.cy;
    paper.bleed = bleed;
    paper.bindingWidth = 0;
    return paper;
}

}  // namespace

CoverMeasures coverMeasuresOf(Rovenqua::IOrderProduct& product, int32_t printedPages) {
    CoverMeasures measures;
    measures.bookType = product.GetBookType();
    measures.layFlat = isLayFlat(&product);
    measures.body.specId = product.GetID();
    takePaperFrom(product, measures.body);
    product.GetCoverSize(measures.side);
    product.GetWholeCoverSize(measures.whole, printedPages);
    product.GetCoverBleedRect(measures.bleed);
    // The page count matters only for the whole width and the spine. For this one type the spine
    // stays 0.
    if (measures.bookType != BOOK_PERFECT_WITHOUT_SPINE) measures.spine = product.GetSpineWidth(printedPages);
    return measures;
}

CoverPages coverOf(const CoverMeasures& product) {
    const KV4_PAPER side = sheetFor(product, product.side.cx, product.bleed);
    // The whole width counts the bleed already, so it is taken off here: 22 - 1 - 1 = 20, and with
    // its bleed the sheet is 22 wide again.
    const KV4_PAPER spread =
        sheetFor(product, product.whole.cx - product.bleed.left - product.bleed.right, product.bleed);
    // It stands out on three sides only.
    const KV4_PAPER board = sheetFor(product, (product.side.cx + product.body.width) / 2, {});

    // This range is tested before the two types below, so they have to lie outside it.
    const bool inOnePiece = product.bookType >= BOOK_FIRST_PRINTED && product.bookType <= BOOK_LAST_PRINTED;
    CoverPages pages;
    if (inOnePiece)
        pages = {{kPageTypeSpreadCover, true, spread},
                 {kPageTypeInnerFrontCover, true, product.body},
                 {kPageTypeInnerBackCover, true, product.body}};
    else if (product.bookType == BOOK_CUSTOM_HARD_E)
        pages = {{kPageTypeOuterFrontCover, true, side},  {kPageTypeInnerFrontCover, true, side},
                 {kPageTypeInnerFrontCover, false, side}, {kPageTypeInnerBackCover, false, side},
                 {kPageTypeInnerBackCover, true, side},   {kPageTypeOuterBackCover, false, side}};
    else if (product.bookType == BOOK_CUSTOM_HARD_F)
        pages = {{kPageTypeOuterFrontCover, true, side},
                 {kPageTypeInnerFrontCover, true, side},
                 {kPageTypeInnerBackCover, true, side},
                 {kPageTypeOuterBackCover, true, side}};
    else
        pages = {{kPageTypeOuterFrontCover, false, board},
                 {kPageTypeInnerFrontCover, false, product.body},
                 {kPageTypeInnerBackCover, false, product.body},
                 {kPageTypeOuterBackCover, false, board}};
    // Its first and its last spread are glued to the boards.
    if (product.layFlat)
        std::erase_if(pages, [](const CoverPage& page) {
            // Goes for printed and unprinted inner sides alike, whichever list was chosen above.
            return page.type == kPageTypeInnerFrontCover || page.type == kPageTypeInnerBackCover;
        });
    return pages;
}
