// The grid: pages cut into rectangles. More than six photos are laid out in groups, and the groups like photos.

#include <cmath>
#include <optional>

#include "Kv4Prj/layout/cells/shared.h"
#include "Kv4Prj/layout/cells/slicing.h"
#include "platform/rand48.h"

namespace ZP2 {

namespace {

using SMARTLAYOUT::kMostPhotos;
using SMARTLAYOUT::MyFindBestLayout;
using Cells = std::vector<_tagTCELL>;

constexpr int32_t kMostTries = 6;

// The largest area beside the smallest.
double CalLayoutsScore(const Cells& cells) {
    // A smallest area near zero would make the ratio meaningless, so such a page gets the worst
    // score. Cells of 100 by 50 and 200 by 100 score 20000 / 5000 = 4. The list must not be empty.
    constexpr double kNoArea = 1e-8, kWorst = 999999;
    const auto areaOf = [](const _tagTCELL& cell) { return (cell.right - cell.left) * (cell.bottom - cell.top); };
    const auto [smallest, largest] = std::ranges::minmax(cells, {}, areaOf);
    return areaOf(smallest) < kNoArea ? kWorst : areaOf(largest) / areaOf(smallest);
}

_tagTCELL cellOf(tagDRECT rect, int32_t number) {
    // A side that is too short grows around its middle: 10 to 12 becomes 8.5 to 13.5. Edges that
    // crossed when a wide gap was taken off are put right too, as 10 to 8 becomes 6.5 to 11.5. The
    // cell may then reach into its neighbour.
    const auto widen = [](double& low, double& high) {
        if (high - low >= kSmallestSide) return;
        low = (low + high) * 0.5 - kSmallestSide / 2;
        high = low + kSmallestSide;
    };
    widen(rect.left, rect.right);
    widen(rect.top, rect.bottom);
    return {.left = rect.left, .top = rect.top, .right = rect.right, .bottom = rect.bottom, .number = number};
}

// Keeps the most even of several layouts, and stops at the first that is even enough.
class Best {
public:
    // True when there need be no further try.
    bool offer(Cells cells) {
        constexpr double kEvenEnough = 20;
        const double score = CalLayoutsScore(cells);
        // The first layout is kept whatever its score, and a tie keeps the earlier one. Scores of
        // 35, 60 and 12 keep 35, drop 60, then take 12 and end the tries.
        if (m_cells && !(score < m_score)) return false;
        m_cells = std::move(cells);
        m_score = score;
        return score < kEvenEnough;
    }
    const std::optional<Cells>& cells() const { return m_cells; }

private:
    std::optional<Cells> m_cells;
    double m_score = 0;
};

bool areMixed(const LayoutTask& task) {
    constexpr double kSame = 1e-7;
    const auto differ = [](const _tagTSize& a, const _tagTSize& b) {
        return std::abs(a.width / a.height - b.width / b.height) > kSame;
    };
    return std::ranges::adjacent_find(task.photos, differ) != task.photos.end();
}

std::optional<Cells> _GetBaseLayout(const LayoutTask& task) {
    std::vector<tagDSIZE> photos;
    for (const _tagTSize& photo : task.photos) photos.push_back(sizeOf(photo));
    const auto layout = MyFindBestLayout(sizeOf(task.page), sizeOf(task.frame), task.gap, photos);
    if (!layout) return std::nullopt;
    Cells cells;
    for (const tagDRECT& rect : layout->rects) cells.push_back(cellOf(rect, static_cast<int32_t>(cells.size())));
    return cells;
}

// Another order of the photos may give a more even page. They keep the last order that was tried.
std::optional<Cells> _GetBaseLayoutEx(LayoutTask& task) {
    Rand48 random;
    const auto photos = static_cast<int32_t>(task.photos.size());
    // The swaps below move the records, so position remembers where each stood on entry. With it
    // the cells of any try are put back in that order.
    for (int32_t i = 0; i < photos; ++i) task.photos[i].position = i;
    Best best;
    for (int32_t tries = std::min(kMostTries, photos * (photos - 1)); tries > 0; --tries) {
        if (const auto cells = _GetBaseLayout(task)) {
            Cells ordered(photos);
            for (int32_t i = 0; i < photos; ++i) ordered[task.photos[i].position] = (*cells)[i];
            if (best.offer(std::move(ordered))) break;
        }
        // Shuffling after the try lets the first one use the order as it came in. Photo i changes
        // places with one of 0 to i, itself included, so none is lost or doubled.
        for (int32_t i = 1; i < photos; ++i) std::swap(task.photos[i], task.photos[random.next() % (i + 1)]);
    }
    return best.cells();
}

// Consecutive photos, in groups of which none is much smaller than the others.
std::vector<std::span<const _tagTSize>> drawGroups(std::span<const _tagTSize> all, Rand48& random) {
    const auto photos = static_cast<int32_t>(all.size());
    // The smallest size that keeps the number of groups within kMostPhotos, since they are later
    // arranged like photos under the same limit. With a limit of 6, 8 photos give sizes of 2 to 6;
    // the last group takes what is left.
    const int32_t least = (photos + kMostPhotos - 1) / kMostPhotos;
    std::vector<int32_t> sizes;
    for (int32_t left = photos; left > 0; left -= sizes.back())
        sizes.push_back(std::min(random.next() % (kMostPhotos + 1 - least) + least, left));
    std::vector<std::span<const _tagTSize>> groups;
    for (auto next = all.begin(); !sizes.empty();) {
        random = Rand48();
        const auto size = sizes.begin() + random.next() % sizes.size();
        groups.emplace_back(next, next + *size);
        next += *size;
        sizes.erase(size);
    }
    return groups;
}

std::optional<Cells> _GetGroupedLayout(const LayoutTask& task, Rand48& random) {
    // Beyond this the modulus in drawGroups would reach zero: with a limit of 6, 37 photos make
    // least 7, and 6 + 1 - 7 = 0.
    if (task.photos.size() > size_t{kMostPhotos} * kMostPhotos) return std::nullopt;
    std::vector<std::vector<tagDRECT>> groups;
    std::vector<tagDRECT> outlines;
    std::vector<tagDSIZE> frames;
    for (const auto& group : drawGroups(task.photos, random)) {
        std::vector<tagDSIZE> photos;
        double shapes = 0;
        for (const _tagTSize& photo : group) {
            photos.push_back(sizeOf(photo));
            shapes += photo.width / photo.height;
        }
        // The trial page has the mean shape of the group's photos: 1.5, 1.5 and 0.75 ask for 1250
        // by 1000. Gap and frame stay out, so that the outline can be scaled as a whole.
        const auto layout = MyFindBestLayout({1000 * shapes / group.size(), 1000}, {}, {}, photos);
        if (!layout) return std::nullopt;
        groups.push_back(layout->rects);
        const tagDRECT outline = boundsOf(layout->rects, std::identity());
        outlines.push_back(outline);
        frames.push_back({outline.right - outline.left, outline.bottom - outline.top});
    }
    const auto arranged = MyFindBestLayout(sizeOf(task.page), {}, {}, frames);
    if (!arranged) return std::nullopt;

    // Comes off each side of a cell after scaling, so neighbours lie two halves apart whatever the
    // zoom of their groups. A page of 1000 by 800 with gaps of 0.02 gives min(20, 16) / 2 = 8.
    const int32_t gap = std::min(toI32(task.gap.cx * task.page.width), toI32(task.gap.cy * task.page.height)) / 2;
    Cells cells;
    for (size_t group = 0; group < groups.size(); ++group) {
        const tagDRECT& target = arranged->rects[group];
        // One factor serves both directions, because without gap and frame the arrangement keeps
        // each outline's shape.
        const double zoom = (target.right - target.left) / frames[group].cx;
        for (tagDRECT rect : groups[group]) {
            RT::ZoomRect(rect, zoom);
            RT::OffsetRect(rect, target.left - outlines[group].left * zoom, target.top - outlines[group].top * zoom);
            RT::InflateDRect(rect, -gap, -gap);
            // Groups are consecutive runs of photos, visited in order, so appending keeps cell i
            // with photo i.
            cells.push_back(cellOf(rect, static_cast<int32_t>(cells.size())));
        }
    }
    return cells;
}

bool layOut(LayoutTask& task, std::span<_tagTCELL> cells) {
    std::optional<Cells> found;
    if (std::ssize(cells) > kMostPhotos) {
        Rand48 random;
        Best best;
        for (int32_t tries = 0; tries < kMostTries; ++tries)
            if (auto grouped = _GetGroupedLayout(task, random); grouped && best.offer(std::move(*grouped))) break;
        found = best.cells();
    } else if (task.keepsOrder || task.photos.size() < 3 || !areMixed(task)) {
        found = _GetBaseLayout(task);
    } else {
        found = _GetBaseLayoutEx(task);
    }
    if (!found) return false;
    // There is one cell for each photo, and the caller must have room for them. Room beyond the
    // photos is reset only when it exceeds kMostPhotos in total.
    const auto spare = std::ranges::copy(*found, cells.begin()).out;
    if (std::ssize(cells) > kMostPhotos) std::fill(spare, cells.end(), _tagTCELL());
    return true;
}

}  // namespace

// A const object needs extern here for the list in registry.cpp to refer to it.
extern const LayoutKind kGridLayout = {.id = "E8B59BD7-FE73-4289-8ED3-DEFFFC651F6B",
                                       .version = "1.0.0.5",
                                       .name = u"Kelvans Layout",
                                       .description = u"Layout from kelvan",
                                       .fewestPhotos = 2,
                                       .mostPhotos = kMostPhotos,
                                       .recommended = 3,
                                       .layOut = layOut};

}  // namespace ZP2
