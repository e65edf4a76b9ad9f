/*
 * Declares the page class that answers questions of side, cover, editing rights and printable area
 * for a book, and leaves the rest to the forwarding base. Two virtual hooks, binding() and
 * pagesAcross(), let a derived page change how it is cloned and how wide the geometry takes it to
 * be.
 */
#pragma once

// A page that knows its place in a book.

#include "Kv4Prj/book/inside.h"
#include "Kv4Prj/book/page/page_forwarder.h"
#include "Kv4Prj/book/page/sheet.h"

class CKv4PrjBookPage : public CKv4PrjPageAggregationImp {
public:
    CKv4PrjBookPage(IKv4PrjPage* inner, IKv4BookPrj* book) : CKv4PrjPageAggregationImp(inner), m_book(book) {}

    int32_t QueryInterfaceImp(const OPR_GUID& id, void** out) override;
    int32_t Clone(IKv4PrjPage** clone) override;
    int32_t GetName(CQuvStringW& name) override;
    uint32_t GetPageType() override { return BookPageTypeOf(GetPePage()); }

    int32_t IsInner() override { return IsBookInnerPage(GetPePage()); }
    // The exact opposite of IsInner, so a page is one or the other and an override of IsInner
    // changes both.
    int32_t IsCover() override { return !IsInner(); }
    int32_t IsLeft() override;
    int32_t IsRight() override;
    int32_t IsSpreaded() override { return 0; }
    int32_t IsButterflyInnerPage() override { return 0; }

    // Goes through the virtual IsCanEdit, so adding objects follows the same rule as editing.
    int32_t CanAddObjs() override { return IsCanEdit(); }
    int32_t IsCanEdit() override;
    int32_t IsCanInsertBefore() override;
    int32_t IsLogoPage(int32_t blankBeforeCounts) override;
    int32_t TestPEPage(uint32_t tests) override;
    // Of the current book's product; 0 without one.
    static int32_t GetBookType();

    __tag_rect GetForegroundRect() override {
        return sheet::foreground(*this, pagesAcross(), sheet::Percent::OfTheWidth);
    }
    int32_t PrepareForOut() override;
    MBITMAP* MergePage(double scale, const __tag_rect* clip, int32_t mode) override {
        return sheet::merge(*this, scale, clip, mode);
    }
    MBITMAP* MergePage(int32_t width, int32_t height, int32_t fit) override {
        return sheet::merge(*this, {width, height}, fit);
    }

    IKvPrjObjSmartPhotoLayout* QuerySmartPhotoLayoutObj(IKv4PrjFactory* factory, int32_t create,
                                                        IKvPrjObjSmartPhotoLayout** second) override;
    void InitSmartPhotoLayoutRect(IKvPrjObjSmartPhotoLayout* first, IKvPrjObjSmartPhotoLayout*) override;
    void Reset() override;
    // Reports success with nothing done and does not ask the inner page. The lay-flat page
    // overrides it to refit objects made for one half.
    int32_t UpdateKvBkgObjs() override { return 1; }

protected:
    // Clone hands this to NewBookPage. A derived class must return the binding that creates its
    // own type, or its clones change class.
    virtual BookBinding binding() const { return BookBinding::Ordinary; }
    virtual int32_t pagesAcross() { return 1; }
    IKv4BookPrj* book() const { return m_book; }
    // On top of the foreground, and not yet placed. Null when none is made, or the page refuses it.
    CKVAutoPtr<IKvPrjObjSmartPhotoLayout> addPhotoArea(IKv4PrjFactory& factory);

private:
    bool alternatesSides();

    // A bare pointer without a reference, possibly null. The book has to outlive the page's use of
    // it.
    IKv4BookPrj* m_book;
};
