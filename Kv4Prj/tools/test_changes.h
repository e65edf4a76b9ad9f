#pragma once

// Changes to the shop's open book, as the application makes them.

#include <set>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/tools/tools.h"
#include "testing/book.h"

inline bool changeTemplate(const BookShop& shop, const std::string& file, bool onSelectedProduct = false) {
    TTplNodeInfo node;
    node.templateFile = wide(file);
    return shop.tool<IDoToolBase>(IID_Kv4DoChangeTemplate)
        ->Do(onSelectedProduct, reinterpret_cast<intptr_t>(&node), nullptr);
}

inline bool changeProduct(const BookShop& shop, BookKind kind) {
    KV4_PAPER paper;
    paper.specId = uint32_t(kind);
    shop.framework->SetSelProduct(paper.specId);
    return shop.tool<IDoToolBase>(IID_Kv4DoSetPaper)
        ->Do(reinterpret_cast<uintptr_t>(&paper), CKvBookDoSetPaperImp::kCurrentBookSwitched, nullptr);
}

// To compare which ones there are, in any order.
inline std::multiset<std::string> sorted(const std::vector<CQuvStringW>& photos) {
    std::multiset<std::string> names;
    for (const CQuvStringW& photo : photos) names.insert(toUtf8(photo));
    return names;
}
