/*
 * Saves the paper of a document page in properties of the project page and puts it back from
 * there. Both directions go through a pair of templates that lay 32-bit numbers out in
 * little-endian order, so the record does not depend on the machine. Store and restore must list
 * the same keys and the same order of numbers.
 */
#include "Kv4Prj/book/paper.h"

#include "Kv4Prj/book/inside.h"
#include "platform/bytes.h"

using namespace ProjectEngine;

namespace {

template <size_t kCount>
void storeNumbers(IKv4PrjPage& page, const char16_t* key, const int32_t (&numbers)[kCount]) {
    uint8_t bytes[4 * kCount];
    for (size_t i = 0; i < kCount; ++i) storeNumber(bytes + 4 * i, numbers[i], ByteOrder::Little);
    page.SetPropStruct(key, bytes, sizeof bytes);
}

template <size_t kCount>
void loadNumbers(IKv4PrjPage& page, const char16_t* key, int32_t* const (&numbers)[kCount]) {
    // Zeroed first, so that numbers GetPropStruct does not fill in are read as 0.
    uint8_t bytes[4 * kCount] = {};
    page.GetPropStruct(key, bytes, sizeof bytes);
    for (size_t i = 0; i < kCount; ++i) *numbers[i] = loadNumber<int32_t>(bytes + 4 * i, ByteOrder::Little);
}

}  // namespace

void KV4_PAPER::setName(const char16_t* text) {
    quv_wcsncpy(name, text ? text : u"", kNameUnits - 1);
    // Sets the end explicitly after at most 99 units, for a text that fills the array.
    name[kNameUnits - 1] = 0;
}

tagDSIZE sheetOf(const KV4_PAPER& paper) {
    return {paper.width + paper.bleed.left + paper.bleed.right + paper.bindingWidth,
            paper.height + paper.bleed.top + paper.bleed.bottom};
}

void StorePagePaper(IKv4PrjPage& page) {
    tagPaperInfo_v2 paper;
    // Leaves the properties as they are when there is no paper to read.
    if (!page.GetPePage() || !page.GetPePage()->GetPaperInfo(&paper)) return;
    storeNumbers(page, u"papersize", {paper.width, paper.height});
    storeNumbers(page, u"paperlayout", {paper.layout.left, paper.layout.top, paper.layout.right, paper.layout.bottom});
}

void RestorePagePaper(IKv4PrjPage& page) {
    if (!page.GetPePage()) return;
    tagPaperInfo_v2 paper;
    loadNumbers(page, u"papersize", {&paper.width, &paper.height});
    loadNumbers(page, u"paperlayout",
                {&paper.layout.left, &paper.layout.top, &paper.layout.right, &paper.layout.bottom});
    page.GetPePage()->SetPaperInfo(&paper);
}
