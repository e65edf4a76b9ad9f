// What follows for every page from its document page.

#include "Kv4Prj/book/inside.h"

using namespace ProjectEngine;

IPage* IKv4PrjPage::AutoGetFgPage() {
    IPage* foreground = GetForegroundPage();
    return foreground ? foreground : GetPePage();
}

// On a flat page this is the same pointer that AutoGetFgPage answers; QueryAllObjs compares the
// two to avoid going through one page twice.
IPage* IKv4PrjPage::AutoGetBgPage() {
    IPage* background = GetBackgroundPage();
    return background ? background : GetPePage();
}

int32_t IsBookInnerPage(IPage* page) {
    for (const char* prefix : {"seedPage", "Page", "index", "assistBlankPage"})
        if (nameBegins(page, prefix)) return 1;
    return 0;
}

PageType BookPageTypeOf(IPage* page) {
    static constexpr struct {
        const char* prefix;
        PageType type;
    } kCovers[] = {
        {"outFrontCover", kPageTypeOuterFrontCover}, {"innerFrontCover", kPageTypeInnerFrontCover},
        {"outBackCover", kPageTypeOuterBackCover},   {"innerBackCover", kPageTypeInnerBackCover},
        {"spreadedCoverPage", kPageTypeSpreadCover},
    };
    for (const auto& cover : kCovers)
        if (nameBegins(page, cover.prefix)) return cover.type;
    // An identifier that fits no cover prefix still counts as inner, even one such as "Cover", for
    // which IsBookInnerPage answers 0. Only a null page gets kPageTypeNone.
    return page ? kPageTypeInner : kPageTypeNone;
}
