// One object stands for all algorithms, and is pointed at the one that was looked up last.

#include "Kv4Prj/layout/cells/shared.h"
#include "foundation/string_tools.h"

using namespace ZP2;

namespace {

bool hasId(IBaseLayout& algorithm, const char16_t* id) {
    return CKV4StrTool::EqualI(algorithm.GetID(), CQuvStringA(id));
}

class CMyBookLayout final : public KvObject<IBaseLayout> {
public:
    void SetBasePtr(IBaseLayout* algorithm) {
        m_base = algorithm;
        m_fitsOut = false;
    }

    const char* GetVersion() override { return m_base->GetVersion(); }
    const char* GetID() override { return m_base->GetID(); }
    const char16_t* GetName() override { return m_base->GetName(); }
    const char16_t* GetDescription() override { return m_base->GetDescription(); }
    int32_t GetMaxSupportCellNum() override { return m_base->GetMaxSupportCellNum(); }
    void SetParamVecPicSize(const _tagTSize* photos, int32_t count) override {
        m_base->SetParamVecPicSize(photos, count);
    }
    void SetParamPageSize(_tagTSize page) override { m_base->SetParamPageSize(m_page = page); }
    void SetParamCellSpace(double horizontal, double vertical) override {
        m_base->SetParamCellSpace(horizontal, vertical);
        m_gap = {horizontal, vertical};
    }

    int32_t GetLayout(_tagTCELL* cells, int32_t capacity, int32_t& count) override {
        const int32_t done = m_base->GetLayout(cells, capacity, count);
        if (done && m_fitsOut) fitOutAndCentre({cells, static_cast<size_t>(capacity)}, sizeOf(m_page), m_gap);
        return done;
    }

    // How many photos look best, which is fewer than an algorithm itself would take.
    int32_t GetRecommendCellsNum() override {
        constexpr std::pair<const char16_t*, int32_t> kRecommended[] = {
            {kRandomLayoutId, 4}, {kWindmillLayoutId, 5}, {kGridLayoutId, 3}};
        for (const auto& [id, count] : kRecommended)
            if (hasId(*m_base, id)) return std::min(count, GetMaxSupportCellNum());
        return m_base->GetRecommendCellsNum();
    }

    // An algorithm of a collage that does not fill the page by itself is helped.
    int32_t Reserve(uint32_t command, intptr_t data) override {
        const int32_t done = m_base->Reserve(command, data);
        auto* request = reinterpret_cast<LayoutRequest*>(data);
        if (command == kSetFitOut) {
            m_fitsOut = request && !request->acknowledged && isCollage() && request->value != 0;
            if (request && !request->acknowledged && isCollage()) request->acknowledged = 1;
        }
        const bool single = command == kAskPhotoCount && request && request->acknowledged && request->value == 1;
        return single && m_fitsOut ? 0 : done;
    }

private:
    bool isCollage() { return hasId(*m_base, kWindmillLayoutId) || hasId(*m_base, kRandomLayoutId); }

    IBaseLayout* m_base = nullptr;
    bool m_fitsOut = false;
    _tagTSize m_page;
    tagDSIZE m_gap{};
};

// As long as the process.
struct CSmartLayoutMgr {
    IBaseLayout* const algorithms[3] = {newGridLayout(), newRandomLayout(), newWindmillLayout()};
    CMyBookLayout selected;
};

CSmartLayoutMgr& layouts() {
    static CSmartLayoutMgr layouts;
    return layouts;
}

template <class Test>
IBaseLayout* selectWhere(Test wanted) {
    for (int32_t index = 0; index < KVSMART::GetLayoutCount(); ++index)
        if (wanted(*layouts().algorithms[index])) return KVSMART::GetLayoutPtr(index);
    return nullptr;
}

}  // namespace

int32_t KVSMART::GetLayoutCount() { return static_cast<int32_t>(std::size(layouts().algorithms)); }

IBaseLayout* KVSMART::GetLayoutPtr(int32_t index) {
    if (index < 0 || index >= GetLayoutCount()) return nullptr;
    layouts().selected.SetBasePtr(layouts().algorithms[index]);
    return &layouts().selected;
}

IBaseLayout* KVSMART::GetLayoutPtr(const char16_t* id) {
    return selectWhere([&](IBaseLayout& algorithm) { return id && hasId(algorithm, id); });
}

IBaseLayout* KVSMART::GetLayoutPtrByName(const char16_t* name) {
    return selectWhere([&](IBaseLayout& algorithm) { return name && CKV4StrTool::EqualI(algorithm.GetName(), name); });
}

double KVSMART::GetCellsGap(int32_t photos) {
    constexpr double kGaps[] = {0.026, 0.022, 0.018, 0.014, 0.01};
    return kGaps[std::clamp(photos, 2, 6) - 2];
}

void ZP2::fitOutAndCentre(std::span<_tagTCELL> cells, const tagDSIZE& page, const tagDSIZE& gap) {
    const tagDRECT bounds = boundsOf(cells, rectOf);
    const double width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
    double fitWidth = 0, fitHeight = 0;
    RT::GetFitInSize(page.cx * (1 - gap.cx), page.cy * (1 - gap.cy), width, height, fitWidth, fitHeight);
    if (!(fitWidth > 0)) return;
    const double zoom = fitWidth / width;
    for (_tagTCELL& cell : cells) {
        tagDRECT rect = rectOf(cell);
        RT::ZoomRect(rect, zoom);
        RT::OffsetRect(rect, page.cx / 2 - (bounds.left + bounds.right) / 2 * zoom,
                       page.cy / 2 - (bounds.top + bounds.bottom) / 2 * zoom);
        cell.left = rect.left, cell.top = rect.top, cell.right = rect.right, cell.bottom = rect.bottom;
    }
}

bool ZP2::_CanFlipLayout(IBaseLayout& layout, bool& across, bool& down) {
    return across = down = hasId(layout, kGridLayoutId);
}

void ZP2::_FlipCells(std::span<_tagTCELL> cells, const tagDSIZE& page, bool across, bool down) {
    const auto mirror = [](double& low, double& high, double side) {
        std::swap(low, high);
        low = side - low;
        high = side - high;
    };
    if (cells.size() < 3) return;
    for (_tagTCELL& cell : cells) {
        if (across) mirror(cell.left, cell.right, page.cx);
        if (down) mirror(cell.top, cell.bottom, page.cy);
    }
}
