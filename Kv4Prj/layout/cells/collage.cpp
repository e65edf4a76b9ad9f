#include "Kv4Prj/layout/cells/collage.h"

namespace ZP2 {

namespace {

constexpr int32_t kRecommended = 6;

class CollageLayout final : public Parameters {
public:
    explicit CollageLayout(const CollageKind& kind) : m_kind(kind) {}

    const char* GetVersion() override { return m_kind.version; }
    const char* GetID() override { return m_kind.id; }
    const char16_t* GetName() override { return m_kind.name; }
    const char16_t* GetDescription() override { return m_kind.description; }
    int32_t GetMaxSupportCellNum() override { return m_kind.mostCells; }
    int32_t GetRecommendCellsNum() override { return kRecommended; }

    int32_t Reserve(uint32_t command, intptr_t data) override {
        if (!data) return 0;
        if (command == kSetFrameSize) m_frame = *reinterpret_cast<const _tagTSize*>(data);
        if (command != kAskPhotoCount && command != kSetFitOut) return 0;
        auto* request = reinterpret_cast<LayoutRequest*>(data);
        request->acknowledged = 1;
        if (command == kAskPhotoCount) return request->value > 0;
        m_fillsPage = request->value != 0;
        return 0;
    }

    int32_t GetLayout(_tagTCELL* cells, int32_t capacity, int32_t& count) override {
        const auto photos = static_cast<int32_t>(m_photos.size());
        if (photos == 0 || !cells || capacity < photos) return 0;
        count = 0;
        const auto hasSides = [](const _tagTSize& size) {
            return static_cast<float>(size.width) > 0 && static_cast<float>(size.height) > 0;
        };
        if (!hasSides(m_page) || !std::ranges::all_of(m_photos, hasSides)) return 0;

        Collage collage = arrange();
        place(collage);
        std::fill_n(cells, photos, _tagTCELL());
        write(collage, {cells, static_cast<size_t>(collage.count)});
        return 1;
    }

private:
    // Ratios are told in single precision, like the page: so they come out the same everywhere.
    static double ratioOf(const _tagTSize& size) {
        return static_cast<float>(size.width) / static_cast<float>(size.height);
    }
    tagDSIZE unitPage() const {
        const double ratio = ratioOf(m_page);
        return ratio > 1 ? tagDSIZE{ratio, 1} : tagDSIZE{1, 1 / ratio};
    }

    Collage arrange() const {
        Collage collage;
        collage.count = std::min(static_cast<int32_t>(m_photos.size()), m_kind.mostCells);
        for (int32_t i = 0; i < collage.count; ++i) collage.cells[i].ratio = ratioOf(m_photos[i]);
        m_kind.arrange(collage);
        return collage;
    }

    static tagDRECT boundsOfCells(const Collage& collage) {
        return boundsOf(std::span(collage.cells).first(collage.count), &CollageCell::rect);
    }

    // Onto the page: scaled, mirrored by chance, with gaps.
    void place(Collage& collage) const {
        const tagDSIZE page = unitPage();
        const tagDRECT before = boundsOfCells(collage);
        double scale = std::min(page.cx / (before.right - before.left), page.cy / (before.bottom - before.top));
        if (!m_fillsPage) scale *= 0.5 + 0.03 * collage.count + 0.2 * collage.draw();
        const bool mirrorX = collage.draw() > 0.5, mirrorY = collage.draw() > 0.5;
        for (CollageCell& cell : collage.cells)
            for (double CollageCell::*side : {&CollageCell::x, &CollageCell::y, &CollageCell::w, &CollageCell::h})
                cell.*side *= scale;
        collage.middleX *= scale;
        collage.middleY *= scale;

        const double gap = std::min(m_gap.cx * page.cx, m_gap.cy * page.cy);
        // Crosswise: layouts that were saved with a frame rely on it.
        m_kind.openGaps(collage, {gap, gap + m_frame.height, gap + m_frame.width});
        for (CollageCell& cell : collage.cells) {
            if (mirrorX) cell.x = -cell.x;
            if (mirrorY) cell.y = -cell.y;
        }
        const tagDPOINT shift = m_fillsPage ? toMiddle(boundsOfCells(collage), page) : toCorner(collage, page);
        for (CollageCell& cell : collage.cells) {
            cell.x += shift.x;
            cell.y += shift.y;
        }
    }

    static tagDPOINT toMiddle(const tagDRECT& bounds, const tagDSIZE& page) {
        return {page.cx / 2 - (bounds.left + bounds.right) / 2, page.cy / 2 - (bounds.top + bounds.bottom) / 2};
    }
    static tagDPOINT toCorner(Collage& collage, const tagDSIZE& page) {
        const tagDRECT bounds = boundsOfCells(collage);
        const double margin = 0.05 * std::min(page.cx, page.cy);
        const bool below = collage.draw() > 0.5;
        const bool right = (collage.draw() > 0.5) == below;
        return {right ? page.cx - margin - bounds.right : margin - bounds.left,
                below ? page.cy - margin - bounds.bottom : margin - bounds.top};
    }

    void write(const Collage& collage, std::span<_tagTCELL> cells) const {
        const auto unit = std::min(static_cast<float>(m_page.width), static_cast<float>(m_page.height));
        for (int32_t i = 0; i < collage.count; ++i) {
            const CollageCell& cell = collage.cells[i];
            const double left = (cell.x - cell.w / 2) * unit, top = (cell.y - cell.h / 2) * unit;
            cells[i].left = static_cast<float>(left);
            cells[i].top = static_cast<float>(top);
            cells[i].right = static_cast<float>(left + std::max(cell.w * unit, kSmallestSide));
            cells[i].bottom = static_cast<float>(top + std::max(cell.h * unit, kSmallestSide));
            cells[i].number = collage.count - 1 - i;
        }
        // Very long photos draw back so far for their gaps that they push others off the page.
        constexpr double kTolerance = 0.01;
        const tagDRECT bounds = boundsOf(cells, rectOf);
        if (std::min(bounds.left, bounds.top) < -kTolerance || bounds.right > m_page.width + kTolerance ||
            bounds.bottom > m_page.height + kTolerance)
            fitOutAndCentre(cells, sizeOf(m_page), m_gap);
    }

    const CollageKind& m_kind;
    bool m_fillsPage = false;
};

}  // namespace

tagDSIZE CalNewSize(const tagDSIZE& cell, double x, double y, double ratio) {
    const double width = x + (cell.cy - y) * ratio;
    return width > cell.cx ? tagDSIZE{cell.cx, y + (cell.cx - x) / ratio} : tagDSIZE{width, cell.cy};
}

IBaseLayout* newCollageLayout(const CollageKind& kind) { return new CollageLayout(kind); }

}  // namespace ZP2
