/*
 * First deals the photos out to nodes, one for each printed page, then turns the nodes into book
 * pages in order, two at a time where the book has a spread. SmartPages counts the theme's papers
 * as it goes, so its pages have to be made in sequence. The pages stay apart from the book until
 * the caller puts them in, and a single failure gives up the whole set.
 */
#include <algorithm>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/tools/fill/fillers.h"
#include "Kv4Prj/tools/fill/theme_plan.h"

namespace {

constexpr int32_t kPhotosPerPage = 2;

bool hasBackground(const _tagPageNode& node) { return !node.background.path.IsEmpty(); }

// One for each printed page.
PageNodes assignPhotos(const FillOrder& order) {
    const CAssign2PageByTimeSpan assigner(&order.module, kPhotosPerPage, order.backgrounds);
    const int32_t most = order.mostPages;
    int32_t pages = order.pages;
    // The best distribution is used only if it fits the limit; otherwise the photos are dealt out
    // again over exactly that many pages.
    if (pages == kPagesByPhotos) {
        PageNodes best = assigner.GetOptimalPageList(order.photos);
        if (std::ssize(best) <= most) return best;
        pages = most;
    }
    // Spreads use up nodes in pairs, so an odd count grows by one, or shrinks where the limit
    // forbids it: 7 becomes 8, but 6 if 7 is the most.
    if (order.book.IsButterflyBinding() && pages % 2 != 0) pages += pages < most ? 1 : -1;
    return assigner.GetPageList(pages, order.photos);
}

class SmartPages {
public:
    explicit SmartPages(const FillOrder& order)
        : m_order(order), m_oneBackground(order.book.GetPropInt(u"usebknum", 0) > 1) {}

    BookPagePtr single(const _tagPageNode& node) {
        // The page behind the window is a copy and takes no paper, so the counter moves on only
        // for the other kind.
        BookPagePtr page = node.kind == kPageBehindWindow
                               ? _CreateFirstInnerPageForHoleCover(node.photos)
                               : adopt(m_order.book.CreateBookPageFromImgs(0, node.photos, {}, 0, m_paper++));
        if (hasBackground(node)) KVPRJ::SetBackground4KVPage(page, nullptr, node.background.path, nullptr);
        return page;
    }

    // Takes copies of the nodes, because a background may have to move among the photos.
    BookPagePtr spread(_tagPageNode left, _tagPageNode right) {
        // Only one of two backgrounds stays one.
        if (hasBackground(left) && hasBackground(right)) {
            // The right half gives its background up if the spread has just one, or if the left
            // half has more photos; otherwise the left does, also on a tie. With 3 photos left and
            // 1 right, the right half ends up with 2 photos and no background. The exchange
            // empties the field, so the same picture is not set as background again below.
            _tagPageNode& half = m_oneBackground || left.photos.size() > right.photos.size() ? right : left;
            half.photos.push_back(std::exchange(half.background, {}));
        }
        BookPagePtr page = adopt(m_order.book.CreateBookPageFromImgs(1, left.photos, right.photos, 0, m_paper));
        if (m_oneBackground) m_paper += 2;

        if (hasBackground(left)) KVPRJ::SetBackground4KVPage(page, nullptr, left.background.path, nullptr);
        // With one background for the spread, at most one half still has one here, so the two
        // calls cannot overwrite each other.
        const auto setRight = m_oneBackground ? KVPRJ::SetBackground4KVPage : KVPRJ::SetRBackground4KVPage;
        if (hasBackground(right)) setRight(page, nullptr, right.background.path, nullptr);
        return page;
    }

private:
    // The book's first page lies behind the window already.
    BookPagePtr _CreateFirstInnerPageForHoleCover(const PhotoRecords& photos) {
        // Photos are laid into a copy, which leaves the book's own page as it was if a later page
        // fails. Without a first page or its layout the result is null, and that ends the fill.
        const BookPagePtr first = adopt(m_order.book.QueryInnerPage(0));
        BookPagePtr page = first ? cloneOf(*first) : BookPagePtr();
        const auto layout = adopt(page ? page->QueryPhotoLayoutObj() : nullptr);
        if (!layout) return {};
        BKT(&m_order.module).LayPhotosBehindWindow(*layout, photos);
        return page;
    }

    const FillOrder& m_order;
    const bool m_oneBackground;  // it covers the whole spread
    int32_t m_paper = 0;         // which of the theme's papers is next
};

}  // namespace

BookPages _FillSmartBook(const FillOrder& order) {
    const PageNodes nodes = assignPhotos(order);
    SmartPages maker(order);
    BookPages pages;
    for (size_t next = 0; next < nodes.size();) {
        reportPageProgress(order.module, next, nodes.size());
        // The book is asked about the position that the new page will get, which is the number of
        // pages made so far, not of nodes used. A last node without a partner becomes a single
        // page.
        const bool spread =
            order.book.IsButterflyInnerPage(static_cast<int32_t>(pages.size())) && next + 1 < nodes.size();
        pages.push_back(spread ? maker.spread(nodes[next], nodes[next + 1]) : maker.single(nodes[next]));
        next += spread ? 2 : 1;
        // Nothing has reached the book yet, so dropping the pages is enough; the whole list is
        // logged, also photos on pages already made.
        if (!pages.back()) {
            logUnplaced(order.photos, {}, "a page cannot be made");
            return {};
        }
    }
    logUnplaced(order.photos, nodes, "no room");
    return pages;
}
