/*
 * Sorts photos by their time, sets aside those for the page behind the window, and turns the rest
 * into gaps from which the page sizes are computed. The sorted photos are then dealt out by these
 * sizes, so photos and gaps must stay in step. Theme pages take another path: their sizes come
 * from the cells of the pages, and nothing is sorted.
 */
#include "Kv4Prj/tools/fill/time_span.h"

#include <algorithm>
#include <limits>

#include "Kv4Prj/framework/log.h"

CAssign2PageByTimeSpan::CAssign2PageByTimeSpan(Clock timeOf, int32_t photosBehindWindow, int32_t mostPerPage,
                                               bool backgrounds)
    : m_timeOf(std::move(timeOf)),
      m_behindWindow(photosBehindWindow),
      m_mostPerPage(mostPerPage),
      m_backgrounds(backgrounds) {}

CAssign2PageByTimeSpan::CAssign2PageByTimeSpan(IKvBookModuleInternal* module, int32_t mostPerPage, bool backgrounds)
    : m_mostPerPage(mostPerPage), m_backgrounds(backgrounds) {
    m_timeOf = [cache = module->GetFrameWork()->GetKvFileInfoCache()](const CQuvStringW& photo) {
        _SYSTEMTIME time = {};
        cache->GetCreateTime(photo, time);
        return time;
    };
    module->ReserveFileNumForCover(kPageBehindWindow, backgrounds, m_behindWindow);
}

CAssign2PageByTimeSpan::TimeLine CAssign2PageByTimeSpan::SortPictureFile(const PhotoRecords& photos) const {
    std::vector<std::pair<_SYSTEMTIME, SUBFRAME_FILE_NODE>> dated;
    for (const SUBFRAME_FILE_NODE& photo : photos) dated.emplace_back(m_timeOf(photo.path), photo);
    // By the full time and not by timeKeyOf(), whose short months would put some photos in the
    // wrong order.
    std::ranges::stable_sort(dated, [](const auto& a, const auto& b) { return a.first < b.first; });

    TimeLine line;
    auto next = dated.begin();
    if (m_behindWindow > 0) {
        // Needs at least one photo; both callers return early when there is none.
        line.reserved.push_back({{next++->second}, {}, kPageBehindWindow});
        if (m_behindWindow > 1 && next != dated.end()) line.reserved[0].background = next++->second;
    }
    for (; next != dated.end(); ++next) {
        const int64_t key = timeKeyOf(next->first), later = next + 1 != dated.end() ? timeKeyOf(next[1].first) : key;
        line.photos.push_back(next->second);
        // The last photo gets 0. From 31 January, 10:00, to 1 February, 9:00, the keys go back by
        // an hour, which also becomes 0.
        line.gaps.push_back(std::max<int64_t>(later - key, 0));
    }
    return line;
}

PageNodes CAssign2PageByTimeSpan::_Conver2Result(TimeLine line, const PageSizes& sizes) const {
    PageNodes pages = std::move(line.reserved);
    auto next = line.photos.begin();
    for (const int32_t size : sizes) {
        _tagPageNode& page = pages.emplace_back();
        const auto end = next + size;
        // A size of 4 gives a background and three photos, a size of 1 a background alone.
        if (m_backgrounds && size > 0) page.background = *next++;
        page.photos.assign(next, end);
        next = end;
    }
    return pages;
}

PageNodes CAssign2PageByTimeSpan::GetPageList(int32_t pages, const PhotoRecords& photos) const {
    // The page behind the window counts as one of `pages`. If it is the only one, the photos it
    // does not take are on none.
    const int32_t ordinary = pages - (m_behindWindow > 0);
    if (photos.empty() || ordinary < 0) return {};
    const TimeLine line = SortPictureFile(photos);
    return _Conver2Result(line, groupIntoPages(line.gaps, ordinary, m_mostPerPage + m_backgrounds));
}

PageNodes CAssign2PageByTimeSpan::GetOptimalPageList(const PhotoRecords& photos) const {
    if (photos.empty()) return {};
    // If the window takes every photo, no gaps are left and one empty page is added, which makes
    // two.
    const TimeLine line = SortPictureFile(photos);
    return _Conver2Result(line,
                          groupByGaps(line.gaps, m_mostPerPage, m_mostPerPage + m_backgrounds, m_behindWindow > 0));
}

PageNodes CAssign2PageByTimeSpan::GetThemePageList(const PhotoRecords& photos, const BookPages& pages, bool eachFirst) {
    logStep("GetThemePageList 1");
    PageSizes cells;
    for (const BookPagePtr& page : pages) cells.push_back(static_cast<int32_t>(openCellsOf(*page).size()));
    PageSizes sizes(pages.size());
    auto left = static_cast<int32_t>(photos.size());
    constexpr int32_t kAll = std::numeric_limits<int32_t>::max();
    // Cells 1, 3, 1 and four photos: with `eachFirst` the first round gives 1, 1, 1 and the second
    // 1, 2, 1. Without it the first round gives 1, 3, 0 and the second changes nothing.
    for (const int32_t most : {eachFirst ? 1 : kAll, kAll})
        for (size_t index = 0; index < pages.size(); ++index) {
            const int32_t more = std::min(std::min(cells[index], most) - sizes[index], left);
            sizes[index] += more;
            left -= more;
        }

    PageNodes nodes(pages.size());
    auto next = photos.begin();
    for (size_t index = 0; index < pages.size(); next += sizes[index++])
        nodes[index].photos.assign(next, next + sizes[index]);
    return nodes;
}
