// Which pages are covers and which are inner pages.

#include "Kv4Prj/book/project/book_project.h"

#include <algorithm>

#include "Kv4Prj/book/page/plain_page.h"
#include "Kv4Prj/book/project/butterfly_book.h"

using namespace ProjectEngine;

// The wrapper's class follows the binding given here, while its later answers follow the document
// through binding().
IKv4BookPrj* NewBookProject(IKv4Prj* inner, BookBinding binding) {
    if (binding == BookBinding::Butterfly) return new CKv4ButterflyBookPrj(inner);
    return new CKv4BookPrj(inner);
}

// A known id puts a counted reference into out, which the caller has to release. Another id leaves
// out as it was.
int32_t CKv4BookPrj::QueryInterfaceImp(const OPR_GUID& id, void** out) {
    if (out && id == IID_Kv4Project) *out = share<IKv4Prj>(this).Detach();
    if (out && id == IID_Kv4BookProject) *out = share<IKv4BookPrj>(this).Detach();
    return 0;
}

// Success is 0 here, unlike in the methods that create a project. The copy gets its wrapper from
// the binding the document has now, which may differ from m_madeAs.
int32_t CKv4BookPrj::Clone(IKv4Prj** clone) {
    if (!clone || !inner()) return 1;
    IKv4Prj* copy = nullptr;
    inner()->Clone(&copy);
    *clone = NewBookProject(copy, binding());
    return 0;
}

// Any of the three lowest bits passes the test unasked: 0x9 gives 1 at once, while 0x8 alone is
// put to the inner project.
int32_t CKv4BookPrj::TestProject(uint32_t flags, int32_t unused) {
    constexpr uint32_t kAlwaysPassed = 0x7;
    return (flags & kAlwaysPassed) || !inner() ? 1 : inner()->TestProject(flags, unused);
}

// m_madeAs is only the default for a missing SubType. A stored value wins, so a book made as
// ordinary turns lay-flat when its document says so.
BookBinding CKv4BookPrj::binding() {
    const int32_t madeAs = m_madeAs == BookBinding::Butterfly ? kButterflySubType : 0;
    return GetPropInt(u"SubType", madeAs) == kButterflySubType ? BookBinding::Butterfly : BookBinding::Ordinary;
}

// Trims what is not an inner page from both ends. For cover, inner, other, inner, cover it stops
// at first 1 and end 4 and gives {1, 3}, the page between included. Without inner pages it gives
// {-1, 0}. Nothing is cached, so insertions and removals need no bookkeeping.
CKv4BookPrj::InnerRange CKv4BookPrj::innerRange() {
    const auto isInner = [document = GetPePrj()](int32_t i) { return IsBookInnerPage(PH::GetSubPage(document, i)); };
    int32_t first = 0, end = GetKvPageCount();
    while (first < end && !isInner(first)) ++first;
    while (end > first && !isInner(end - 1)) --end;
    return first < end ? InnerRange{first, end - first} : InnerRange{};
}

// For print a spread counts as two pages: 5 spreads give 10, or 8 where an inner front cover is
// supported.
int32_t CKv4BookPrj::GetInnerPagesCount(int32_t printed) {
    const int32_t count = innerRange().count;
    if (count == 0 || !printed || !IsButterflyBinding()) return count;
    return 2 * count - (IsSupportCover(kPageTypeInnerFrontCover) ? 2 : 0);
}

// Here last is inclusive: {1, 3} gives 1 and 3. Without inner pages both are -1.
int32_t CKv4BookPrj::GetInnerPagesIndex(int32_t& first, int32_t& last) {
    const InnerRange range = innerRange();
    first = range.first;
    last = range.count ? range.first + range.count - 1 : -1;
    return 1;
}

int32_t CKv4BookPrj::GetNotFixedPagesIndex(int32_t& first, int32_t& last) {
    GetInnerPagesIndex(first, last);
    // Steps over a fixed first page and keeps last from falling below first: 1 to 4 becomes 2 to
    // 4, and 1 to 1 becomes 2 to 2.
    if (first >= 0 && IsFirstInnerPageFixed()) last = std::max(last, ++first);
    return 1;
}

// The null check serves the queries, which hand over what GetSubPage found. Each call wraps the
// document page anew, so two queries for one index do not share a wrapper.
IKv4BookPage* CKv4BookPrj::_CreateBookPage(IPage* page, int32_t) {
    return page ? NewBookPage(new CKv4PrjPage(nullptr, page), this, binding()) : nullptr;
}

IKv4BookPage* CKv4BookPrj::QueryBookPage(int32_t index) { return _CreateBookPage(PH::GetSubPage(GetPePrj(), index)); }

IKv4BookPage* CKv4BookPrj::QueryInnerPage(int32_t innerIndex) {
    const InnerRange range = innerRange();
    return range.has(innerIndex) ? QueryBookPage(range.first + innerIndex) : nullptr;
}

IKv4BookPage* CKv4BookPrj::QueryCoverPage(int32_t coverIndex) {
    if (coverIndex < 0 || coverIndex >= GetCoverPagesCount()) return nullptr;
    const InnerRange range = innerRange();
    // Covers are numbered as if the inner pages were absent. With the inner range {1, 3}, cover 0
    // is page 0 and cover 1 is page 4.
    return QueryBookPage(coverIndex < range.first ? coverIndex : coverIndex + range.count);
}

int32_t CKv4BookPrj::GetInnerPageIndex(IKv4BookPage* page) {
    const InnerRange range = innerRange();
    const int32_t innerIndex = GetPageIndex(page) - range.first;
    return range.has(innerIndex) ? innerIndex : -1;
}

// An inner index out of range means the end: with {1, 3}, 1 gives page 2, while -1 or 7 gives 4,
// just behind the last inner page.
int32_t CKv4BookPrj::insertionIndex(int32_t innerIndex) {
    const InnerRange range = innerRange();
    if (range.count) return range.first + (range.has(innerIndex) ? innerIndex : range.count);
    // Before the covers that close the book. Some have two pages inside.
    const int32_t end = GetKvPageCount();
    for (int32_t index = 0; index < end; ++index) {
        const PageType type = BookPageTypeOf(PH::GetSubPage(GetPePrj(), index));
        if (type == kPageTypeInnerBackCover || type == kPageTypeOuterBackCover) return index;
    }
    return end;
}

int32_t CKv4BookPrj::InsertInnerPage(int32_t innerIndex, IKv4BookPage* page) {
    return InsertPage(insertionIndex(innerIndex), page);
}

int32_t CKv4BookPrj::RemoveInnerpage(int32_t innerIndex) {
    const InnerRange range = innerRange();
    // adopt takes over the reference to the removed page, lets it go after the statement and tells
    // whether there was a page.
    return range.has(innerIndex) && adopt(GetPePrj()->RemovePageRetain(range.first + innerIndex));
}

int32_t CKv4BookPrj::IsCoverHasHole() {
    const auto cover = adopt(QueryCoverPage(0));
    return cover && !IsButterflyBinding() && PH::FindObjByID(cover->AutoGetFgPage(), "coverwhole");
}

int32_t CKv4BookPrj::IsSpreadedBook() { return BookPageTypeOf(PH::GetSubPage(GetPePrj(), 0)) == kPageTypeSpreadCover; }

int32_t CKv4BookPrj::IsGraduateBook() {
    return CKV4StrTool::EqualI(propertyOf(*this, u"CoopBookType"), u"GraduateBook");
}

// A result of 1 means that there is a property store, not that the key was found. Without a store
// the text stays unchanged.
int32_t CKv4BookPrj::_GetPropStr(const char16_t* key, CQuvStringW& text) {
    if (!GetPEPropWrapper()) return 0;
    text = propertyOf(*this, key);
    return 1;
}

int32_t CKv4BookPrj::_SetPropStr(const char16_t* key, const char16_t* text) {
    return GetPEPropWrapper() ? GetPEPropWrapper()->SetPropertyString(key, text) : 0;
}
