#pragma once

// A lay-flat book: each inner page is a spread on one sheet, and there are no inner covers.

#include "Kv4Prj/book/project/book_project.h"

class CKv4ButterflyBookPrj final : public CKv4BookPrj {
public:
    explicit CKv4ButterflyBookPrj(IKv4Prj* inner) : CKv4BookPrj(inner, BookBinding::Butterfly) {}

    int32_t _IsButterflyThemeTemplate();
    // One spread, with one reference, from the photos and backgrounds of two single pages. One of them may be null.
    static int32_t _Merge2ButterflyPages(IKv4BookPage* left, IKv4BookPage* right, IKv4BookPage*& merged);
};
