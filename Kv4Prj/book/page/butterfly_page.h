/*
 * Declares the overrides that turn an ordinary book page into a two-page spread. The index in the
 * book decides whether spread naming applies, while cover or inner decides the width used for
 * geometry.
 */
#pragma once

// A page of a lay-flat book. An inner one is a whole spread, with a photo area and perhaps a background for each half.

#include "Kv4Prj/book/page/book_page.h"

class CKv4PrjButterflyPage final : public CKv4PrjBookPage {
public:
    using CKv4PrjBookPage::CKv4PrjBookPage;

    int32_t GetName(CQuvStringW& name) override;
    // Needs a book and an index of 0 or more. A page that has no place among the inner pages is
    // therefore named like an ordinary page.
    int32_t IsButterflyInnerPage() override { return book() && book()->GetInnerPageIndex(this) >= 0; }
    __tag_rect GetRectWithoutBinding() override;

    int32_t GetSupportBgSpreadCount() override { return 2; }
    int32_t InsertBgSpreadObjEx(IKvPrjObjBase* left, IKvPrjObjBase* right, int32_t enable) override;
    int32_t UpdateKvBkgObjRect() override;
    int32_t UpdateKvBkgObjs() override;

    IKvPrjObjSmartPhotoLayout* QuerySmartPhotoLayoutObj(IKv4PrjFactory* factory, int32_t create,
                                                        IKvPrjObjSmartPhotoLayout** second) override;
    void InitSmartPhotoLayoutRect(IKvPrjObjSmartPhotoLayout* first, IKvPrjObjSmartPhotoLayout* second) override;

private:
    BookBinding binding() const override { return BookBinding::Butterfly; }
    // Inherited geometry such as GetForegroundRect reads this too, so a cover is measured as one
    // page and a spread as two.
    int32_t pagesAcross() override { return IsCover() ? 1 : 2; }
    void replaceBothBackgrounds(ProjectEngine::IPage& target, IKvPrjObjBase& first, IKvPrjObjBase* second);
    void replaceOneBackground(ProjectEngine::IPage& target, IKvPrjObjBase& background, bool right);
};
