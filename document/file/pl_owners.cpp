/*
 * Gives each PL page to at most one object, without rings and within the depth limit. Claims are
 * first granted in the order of the text, then followed from the ordinary pages inwards. Pages
 * that this walk does not reach stay without an owner, even if a claim on them was granted.
 */
#include "document/file/pl_owners.h"

#include <numeric>

#include "document/file/limits.h"

namespace ProjectEngine {
namespace {

// The outermost PL page around each, as far as claims have been granted: a union-find with path halving.
class Outermost {
public:
    explicit Outermost(size_t pages) : m_above(pages) { std::iota(m_above.begin(), m_above.end(), 0); }
    // The page must still be its own outermost one. That holds in grant, where a page that has
    // been taken is skipped.
    void putInto(int32_t holder, int32_t page) { m_above[page] = holder; }
    int32_t around(int32_t page) {
        while (m_above[page] != page) page = m_above[page] = m_above[m_above[page]];
        return page;
    }

private:
    std::vector<int32_t> m_above;
};

// The granted claims by the page that they are made on; those of ordinary pages come last.
std::vector<std::vector<size_t>> grant(std::span<const PLClaim> claims, size_t pages) {
    // The extra list at the end belongs to the ordinary pages, which have no number of their own.
    std::vector<std::vector<size_t>> granted(pages + 1);
    std::vector<bool> taken(pages);
    Outermost outermost(pages);
    for (size_t i = 0; i < claims.size(); ++i) {
        const auto [holder, depth, wanted] = claims[i];
        if (wanted < 0 || static_cast<size_t>(wanted) >= pages || taken[wanted]) continue;
        if (holder != kNoPLPage) {
            // Say page 0 shows page 1 and page 1 then asks for page 0. The outermost page around 1
            // is 0, the very page wanted, so the claim is refused. The page is not marked as taken
            // and stays free for a later claim.
            if (outermost.around(holder) == wanted) continue;
            outermost.putInto(holder, wanted);
        }
        taken[wanted] = true;
        granted[holder == kNoPLPage ? pages : holder].push_back(i);
    }
    return granted;
}

}  // namespace

std::optional<PLOwners> decidePLOwners(std::span<const PLClaim> claims, std::span<const int32_t> depths) {
    const auto granted = grant(claims, depths.size());

    struct Reached {
        size_t page;
        int32_t depthAbove;
    };
    PLOwners owners(depths.size());
    std::vector<Reached> toVisit = {{depths.size(), 0}};
    // Ends because each page was granted at most once and there are no rings, so none is visited
    // twice.
    while (!toVisit.empty()) {
        const Reached holder = toVisit.back();
        toVisit.pop_back();
        for (const size_t claim : granted[holder.page]) {
            const Reached shown = {static_cast<size_t>(claims[claim].wanted), holder.depthAbove + claims[claim].depth};
            // An object at depth 2 on an ordinary page that shows a page with objects 2 deep
            // reaches 4. Pages that are not reached do not count towards the limit.
            if (shown.depthAbove + depths[shown.page] > kMostDepth) return std::nullopt;
            owners[shown.page] = claim;
            toVisit.push_back(shown);
        }
    }
    return owners;
}

}  // namespace ProjectEngine
