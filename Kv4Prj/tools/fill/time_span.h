#pragma once

#include <functional>
#include <vector>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/objects/objects.h"
#include "Kv4Prj/tools/fill/time_groups.h"

using PhotoRecords = std::vector<SUBFRAME_FILE_NODE>;

// What one page gets.
struct _tagPageNode {
    PhotoRecords photos;
    SUBFRAME_FILE_NODE background;  // without a path: none
    BOOK_PAGE_TYPE kind = kOrdinaryInnerPage;
};
using PageNodes = std::vector<_tagPageNode>;

// Decides which photos share a page. The two lists by time hold the photos oldest first, those of one second in the
// order given, and begin with the page behind the cover's window when there is one. With `backgrounds` each page takes
// one photo more, and its first one becomes its background. Without photos a list is empty.
class CAssign2PageByTimeSpan {
public:
    using Clock = std::function<_SYSTEMTIME(const CQuvStringW& photo)>;

    CAssign2PageByTimeSpan(IKvBookModuleInternal* module, int32_t mostPerPage, bool backgrounds);
    CAssign2PageByTimeSpan(Clock timeOf, int32_t photosBehindWindow, int32_t mostPerPage, bool backgrounds);

    // Exactly that many pages. The latest photos are on none when they do not fit.
    PageNodes GetPageList(int32_t pages, const PhotoRecords& photos) const;
    // An even number of pages, as many as the gaps between the photos ask for.
    PageNodes GetOptimalPageList(const PhotoRecords& photos) const;
    // Not by time: in the order given, as many for each page as it has cells. With `eachFirst` no page gets a second
    // photo before each has one.
    static PageNodes GetThemePageList(const PhotoRecords& photos, const BookPages& pages, bool eachFirst);

private:
    struct TimeLine {
        PageNodes reserved;
        PhotoRecords photos;
        std::vector<int64_t> gaps;
    };
    TimeLine SortPictureFile(const PhotoRecords& photos) const;
    PageNodes _Conver2Result(TimeLine line, const PageSizes& sizes) const;

    Clock m_timeOf;
    int32_t m_behindWindow = 0;
    int32_t m_mostPerPage;
    bool m_backgrounds;
};
