/*
 * Keeps the list of algorithms and gives callers one shared object through which to use them. A
 * lookup by index, identifier or name ends in GetLayoutPtr, which points that object at an entry
 * of the list and at the parameters stored for it. The setters fill these parameters and GetLayout
 * hands them to the entry's layOut, so photos must be set first. Because the object is shared, a
 * later lookup also redirects pointers that were handed out before.
 */
#include <algorithm>
#include <array>

#include "Kv4Prj/layout/cells/shared.h"
#include "foundation/string_tools.h"

namespace ZP2 {

extern const LayoutKind kGridLayout, kRandomLayout, kWindmillLayout;
// Applications count them in this order.
constexpr std::array kAlgorithms = {&kGridLayout, &kRandomLayout, &kWindmillLayout};

}  // namespace ZP2

using namespace ZP2;

namespace {

// Stands for all algorithms, and is pointed at the one that was looked up last.
class CMyBookLayout final : public KvObject<IBaseLayout> {
public:
    void select(size_t index) {
        m_kind = kAlgorithms[index];
        // Each algorithm has a task of its own, so its parameters are still there when it is
        // selected again.
        m_task = &m_tasks[index];
    }

    const char* GetVersion() override { return m_kind->version; }
    const char* GetID() override { return m_kind->id; }
    const char16_t* GetName() override { return m_kind->name; }
    const char16_t* GetDescription() override { return m_kind->description; }
    int32_t GetMaxSupportCellNum() override { return m_kind->mostPhotos; }
    int32_t GetRecommendCellsNum() override { return m_kind->recommended; }

    void SetParamPageSize(_tagTSize page) override { m_task->page = page; }
    void SetParamVecPicSize(const _tagTSize* photos, int32_t count) override {
        m_task->photos.clear();
        if (photos && count > 0) m_task->photos.assign(photos, photos + count);
    }
    void SetParamCellSpace(double horizontal, double vertical) override { m_task->gap = {horizontal, vertical}; }

    int32_t Reserve(uint32_t command, intptr_t data) override {
        // Here data is the flag itself, so 0 must be stored before the check below, which takes 0
        // for a missing pointer.
        if (command == kSetBasicLayout) m_task->keepsOrder = data != 0;
        if (!data) return 0;
        if (command == kSetFrameSize) m_task->frame = *reinterpret_cast<const _tagTSize*>(data);
        auto* request = reinterpret_cast<LayoutRequest*>(data);
        // For a layout that is not drawn by chance the request stays untouched, acknowledged
        // included.
        if (command == kSetFitOut && m_kind->drawnByChance()) {
            request->acknowledged = 1;
            m_task->fillsPage = request->value != 0;
        }
        if (command != kAskPhotoCount) return 0;
        request->acknowledged = 1;
        return request->value >= m_kind->fewestPhotos;
    }

    int32_t GetLayout(_tagTCELL* cells, int32_t capacity, int32_t& count) override {
        // On failure neither cells nor count is written. The span below covers the whole capacity,
        // so layOut may see more cells than photos.
        if (!cells || m_task->photos.empty() || capacity < std::ssize(m_task->photos)) return 0;
        count = 0;
        return m_kind->layOut(*m_task, {cells, static_cast<size_t>(capacity)});
    }

private:
    const LayoutKind* m_kind = nullptr;
    LayoutTask* m_task = nullptr;
    std::array<LayoutTask, kAlgorithms.size()> m_tasks;
};

template <class Test>
IBaseLayout* selectWhere(Test wanted) {
    // Without a match the index equals the number of algorithms, so GetLayoutPtr returns null and
    // leaves the last selection as it was.
    const auto found = std::ranges::find_if(kAlgorithms, wanted);
    return KVSMART::GetLayoutPtr(static_cast<int32_t>(found - kAlgorithms.begin()));
}

}  // namespace

const LayoutKind* ZP2::findLayoutKind(const char16_t* id) {
    const auto found = std::ranges::find_if(
        kAlgorithms, [&](const LayoutKind* kind) { return id && CKV4StrTool::EqualI(kind->id, CQuvStringA(id)); });
    return found == kAlgorithms.end() ? nullptr : *found;
}

int32_t KVSMART::GetLayoutCount() { return static_cast<int32_t>(kAlgorithms.size()); }

IBaseLayout* KVSMART::GetLayoutPtr(int32_t index) {
    static CMyBookLayout selected;
    if (index < 0 || index >= GetLayoutCount()) return nullptr;
    selected.select(index);
    return &selected;
}

IBaseLayout* KVSMART::GetLayoutPtr(const char16_t* id) {
    return selectWhere([kind = findLayoutKind(id)](const LayoutKind* other) { return other == kind; });
}

IBaseLayout* KVSMART::GetLayoutPtrByName(const char16_t* name) {
    return selectWhere([&](const LayoutKind* kind) { return name && CKV4StrTool::EqualI(kind->name, name); });
}

double KVSMART::GetCellsGap(int32_t photos) {
    constexpr double kGaps[] = {0.026, 0.022, 0.018, 0.014, 0.01};
    // Fewer than two photos count as two, more than six as six. Four take index 2, a gap of 0.018.
    return kGaps[std::clamp(photos, 2, 6) - 2];
}

bool ZP2::_CanFlipLayout(const LayoutKind& layout, bool& across, bool& down) {
    return across = down = !layout.drawnByChance();
}

void ZP2::_FlipCells(std::span<_tagTCELL> cells, const tagDSIZE& page, bool across, bool down) {
    const auto mirror = [](double& low, double& high, double side) {
        // The edges change roles in a mirror, and without the swap low would end up above high. On
        // a page 100 wide, 10 to 30 becomes 70 to 90.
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
