#pragma once

// A lay-flat book: each inner page is a spread on one sheet, and there are no inner covers.

#include "Kv4Prj/book/project/book_project.h"

class CKv4ButterflyBookPrj final : public CKv4BookPrj {
public:
    using CKv4BookPrj::CKv4BookPrj;

    int32_t IsSupportCover(uint32_t pageType) override {
        return pageType != kPageTypeInnerFrontCover && pageType != kPageTypeInnerBackCover;
    }
    int32_t IsButterflyInnerPage(int32_t innerIndex) override { return innerIndex >= 0; }
    int32_t ProcessNotify(uint32_t notice, int32_t) override;
    int32_t PreSavePrj(uint32_t) override;

    int32_t _IsButterflyThemeTemplate();
    // One spread, with one reference, from the photos and backgrounds of two single pages. One of them may be null.
    static int32_t _Merge2ButterflyPages(IKv4BookPage* left, IKv4BookPage* right, IKv4BookPage*& merged);

private:
    BookBinding binding() const override { return BookBinding::Butterfly; }
};
