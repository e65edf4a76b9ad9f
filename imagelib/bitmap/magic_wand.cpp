/*
 * Selects the connected area around a seed pixel whose colours are close to the seed's, and hands
 * it out as an 8-bit mask and a list of edge points. A wand is tied to one image, and each
 * MdGetMagicMask call runs a flood fill through select and spread. Mask and edge list belong to
 * the wand and are overwritten by the next selection. The image is borrowed and read again at each
 * selection, so it must stay valid as long as the wand is used.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>

#include "imagelib/bitmap/owned.h"
#include "imagelib/components/block.h"
#include "imagelib/pixels/color_id.h"

namespace {

// Points in one growing block.
class PointList {
public:
    PointList() = default;
    ~PointList() { clear(); }
    PointList(const PointList&) = delete;
    PointList& operator=(const PointList&) = delete;

    // Makes room for 1024 points, then doubles. m_points changes only once MMemRealloc has
    // succeeded, so a failure leaves the list's fields as they were.
    bool push(const tagPOINT& point) {
        if (m_count == m_capacity) {
            const size_t capacity = std::max<size_t>(m_capacity * 2, 1024);
            void* const grown = MMemRealloc(nullptr, m_points, capacity * sizeof(tagPOINT));
            if (!grown) return false;
            m_points = static_cast<tagPOINT*>(grown);
            m_capacity = capacity;
        }
        m_points[m_count++] = point;
        return true;
    }
    // Needs count() > 0; on an empty list m_count would wrap round.
    tagPOINT pop() { return m_points[--m_count]; }
    size_t count() const { return m_count; }
    tagPOINT* data() { return m_points; }
    void clear() {
        MMemFree(nullptr, m_points);
        m_points = nullptr;
        m_count = m_capacity = 0;
    }

private:
    tagPOINT* m_points = nullptr;
    size_t m_count = 0, m_capacity = 0;
};

}  // namespace

struct MdMagicWandRecord {
    const MBITMAP* image;  // the caller's
    OwnedBitmap mask;
    PointList edge;

    Result select(const tagPOINT& seed, int32_t tolerance, uint8_t inside);

private:
    Result makeMask();
    Result spread(const tagPOINT& seed, int32_t tolerance, uint8_t inside);
    const uint8_t* pixelAt(const tagPOINT& at) const {
        return image->plane[0] + ptrdiff_t{at.y} * image->pitch[0] + ptrdiff_t{at.x} * 3;
    }
};

Result MdMagicWandRecord::makeMask() {
    // A mask left from an earlier selection is used again, with the size it had then.
    if (mask.plane[0]) return kOk;
    mask.colorId = kColorGray8;
    mask.width = image->width;
    mask.height = image->height;
    // Rounds up to a multiple of four bytes: width 5 gives 8.
    mask.pitch[0] = int32_t((int64_t{image->width} + 3) / 4 * 4);
    return MdBitmapAlloc(&mask);
}

Result MdMagicWandRecord::select(const tagPOINT& seed, int32_t tolerance, uint8_t inside) {
    edge.clear();
    Result result = makeMask();
    if (result == kOk) result = spread(seed, tolerance, inside);
    if (result != kOk) {
        edge.clear();
        MdBitmapFree(&mask);
    }
    return result;
}

Result MdMagicWandRecord::spread(const tagPOINT& seed, int32_t tolerance, uint8_t inside) {
    const int32_t width = mask.width, height = mask.height;
    std::memset(mask.plane[0], 255 - inside, size_t(mask.pitch[0]) * size_t(height));
    Block visited;
    PointList pending;
    if (!visited.reserve(size_t(width) * size_t(height)) || !pending.push(seed)) return kNoMemory;
    const auto visit = [&](const tagPOINT& at) -> uint8_t& {
        return visited.data()[size_t(at.y) * size_t(width) + size_t(at.x)];
    };
    const uint8_t* const color = pixelAt(seed);
    // Compares with the seed and not with the neighbour, so a gradient can't creep away from the
    // start colour. With tolerance 10, a seed byte of 100 accepts 90 to 110.
    const auto isSimilar = [&](const tagPOINT& at) {
        const uint8_t* const pixel = pixelAt(at);
        return std::equal(pixel, pixel + 3, color, [&](int a, int b) { return std::abs(a - b) <= tolerance; });
    };
    visit(seed) = 1;
    while (pending.count() > 0) {
        const tagPOINT at = pending.pop();
        // Border points are edges and aren't spread from, which keeps visit and pixelAt inside the
        // image. A seed on the border is therefore the whole result.
        bool isEdge = at.x == 0 || at.y == 0 || at.x == width - 1 || at.y == height - 1;
        if (!isEdge)
            for (const tagPOINT next :
                 {tagPOINT{at.x, at.y - 1}, {at.x - 1, at.y}, {at.x + 1, at.y}, {at.x, at.y + 1}}) {
                if (visit(next)) continue;
                // An unlike pixel isn't marked as visited, so that its other neighbours in the
                // area meet it again and become edges too.
                if (!isSimilar(next)) {
                    isEdge = true;
                    continue;
                }
                // Marking before the push lets a point enter pending once at most.
                visit(next) = 1;
                if (!pending.push(next)) return kNoMemory;
            }
        // Edge points go to the list alone; in the mask they keep the outside value.
        if (!isEdge)
            mask.plane[0][ptrdiff_t{at.y} * mask.pitch[0] + at.x] = inside;
        else if (!edge.push(at))
            return kNoMemory;
    }
    return kOk;
}

Result MdCreateMagicWand(ZMCMHandle, const MBITMAP* image, MdMagicWandHandle* wand) {
    if (!image || !image->plane[0] || !wand || *wand || image->width < 1 || image->height < 1) return kBadArgument;
    if (image->colorId != kColorRgb24 && image->colorId != kColorBgr24) return kUnsupported;
    *wand = new (std::nothrow) MdMagicWandRecord{image, {}, {}};
    return *wand ? kOk : kNoMemory;
}

Result MdGetMagicMask(MdMagicWandHandle wand, const tagPOINT* seed, int32_t tolerance, uint32_t select, MBITMAP** mask,
                      tagPOINT** edge, void*, int32_t* edgeCount) {
    if (!mask || !edge || !edgeCount) return kBadArgument;
    *mask = nullptr;
    *edge = nullptr;
    *edgeCount = 0;
    // The outputs are cleared by now, so a caller with a rejected seed sees null and 0.
    if (!wand || !seed || seed->x < 0 || seed->y < 0 || seed->x >= wand->image->width || seed->y >= wand->image->height)
        return kBadArgument;
    ZEL_TRY(wand->select(*seed, tolerance, select ? 255 : 0));
    *mask = &wand->mask;
    *edge = wand->edge.data();
    *edgeCount = int32_t(wand->edge.count());
    return kOk;
}

Result MdDestroyMagicWand(MdMagicWandHandle wand) {
    delete wand;
    return kOk;
}
