#pragma once

// What several tools do to a book's inner pages.

#include "Kv4Prj/framework/access.h"

// Which page of its template a page is a copy of; 0 when it does not say.
int32_t templateIndexOf(IKv4PrjPage& page);
void setTemplateIndex(IKv4PrjPage& page, int32_t index);

// All of them or none: after false the book has the pages that it had.
bool replaceInnerPages(IKv4BookPrj& book, const BookPages& pages);

// For a page that goes without the user having asked for it: the log names its photos and words.
bool dropInnerPage(IKv4BookPrj& book, int32_t innerIndex);

// After pages have gone.
void keepCurrentPageInside(IKv4Prj& project);

// A lay-flat book may keep a single page at each end, as the inside of its covers.
inline bool endsWithFixedPage(IKv4BookPrj& book) {
    return book.IsButterflyBinding() && book.IsSupportCover(kPageTypeInnerBackCover);
}
inline int32_t printedSidesOfAPage(IKv4BookPrj& book) { return book.IsButterflyBinding() ? 2 : 1; }
