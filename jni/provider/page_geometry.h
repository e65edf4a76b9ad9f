#pragma once

// Which document page a view page shows, which half of it, and where that lies in pixels.

#include <cstdint>

#include "Kv4Prj/book/book.h"
#include "document/document.h"
#include "jni/provider/page_size.h"
#include "platform/types.h"

inline constexpr int32_t kNoPage = -1;

// How the pages of the view lie in the document. Plain data: it holds until the list of pages changes.
class PageMap {
public:
    enum class Kind {
        PrintedCover,  // document page 0 is the whole cover
        BackCover,     // the last document page is the back cover, so the view has a place too many before it
        Spreads,       // every document page shows as two
        NoCover,       // page for page
    };
    struct ViewPages {
        int32_t left = kNoPage;   // of a sheet that shows as two pages, else none
        int32_t right = kNoPage;  // or the only one
    };

    PageMap() = default;
    PageMap(Kind kind, int32_t documentPages) : m_kind(kind), m_documentPages(documentPages) {}
    // Under the project lock.
    static PageMap of(IKv4Prj& project);

    bool hasSpreads() const { return m_kind == Kind::Spreads; }
    bool hasCover() const { return m_kind != Kind::NoCover; }
    int32_t viewPageCount() const { return hasSpreads() ? 2 * m_documentPages : m_documentPages + hasCover(); }
    // kNoPage for a place without a page.
    int32_t documentPageOf(int32_t viewPage) const;
    ViewPages viewPagesOf(int32_t documentPage) const;

private:
    Kind m_kind = Kind::NoCover;
    int32_t m_documentPages = 0;
};

// Pixels of a document page.
struct PageGeometry {
    __tag_size display{};  // the whole sheet, with its bleed
    __tag_rect shown{};    // what the view shows of it: one page, or two side by side

    __tag_rect left() const { return {shown.left, shown.top, middle(), shown.bottom}; }
    __tag_rect right() const { return {middle(), shown.top, shown.right, shown.bottom}; }

private:
    int32_t middle() const { return shown.left + (shown.right - shown.left) / 2; }
};

// A document page that is ready to be drawn at its size.
struct OpenPage {
    CKVAutoPtr<IKv4PrjPage> page;
    PageMap::ViewPages views;
    PageGeometry geometry;

    ProjectEngine::IPage* document() const { return page->GetPePage(); }
    bool isSpread() const { return views.left != kNoPage; }
    explicit operator bool() const { return page; }
};

// Under the project lock. Gives the document page its display size, which others may have changed. Empty when the view
// page has no page, or that has no size.
OpenPage openPage(IKv4Prj& project, const PageMap& map, int32_t viewPage, const PageSize& size);
