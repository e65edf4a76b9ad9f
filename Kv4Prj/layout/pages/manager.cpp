/*
 * Keeps a table of layout names and passes each request on to the layout behind the name. The
 * constructor enters the algorithms and then the template; AddLayout adds further names, which may
 * share a layout that is there already. Most calls go through find, and new pages leave through
 * handOut, which gives their references to the caller. Apart from the table there is one list of
 * photo counts, which the theme and current-page calls fill and GetPhotosLists without an
 * identifier reads.
 */
#include "Kv4Prj/layout/manager.h"

#include <optional>
#include <set>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/module.h"
#include "Kv4Prj/layout/cells/algorithm.h"
#include "Kv4Prj/layout/pages/layout_item.h"
#include "foundation/string_tools.h"
#include "foundation/xml/node.h"
#include "platform/text.h"

using namespace ProjectEngine;

namespace {

// The layout that a name stands for. Several names may share one.
struct CLayoutItemDetail {
    CQuvStringW name;
    // find compares names only, so this identifier alone does not make a layout reachable.
    CQuvStringW actualId;  // empty when the name is the layout's own
    uint32_t attributes;
    std::shared_ptr<CKv4LayoutItem> layout;
};

template <class Handle>
int32_t handOut(std::vector<CKVAutoPtr<Handle>> found, std::vector<Handle*>& list) {
    // Detach passes the reference on to the list. The emptied pointers remain in found, so its
    // size is still the count.
    for (CKVAutoPtr<Handle>& one : found) list.push_back(one.Detach());
    return static_cast<int32_t>(found.size());
}

// What the description of a layout says. A text that is no XML says nothing.
struct Description {
    explicit Description(const CQuvStringW& text) {
        CPubXmlParser parser;
        const CQuvStringA xml(text);
        if (text.IsEmpty() || !parser.Open(xml, xml.GetLength())) return;
        for (CPubXmlNode node = parser.GetRootNode().GetChild(); node.IsValid(); node = node.NextSibling()) {
            CQuvStringW value;
            node.GetContentValue(value);
            if (node.CompareNodeName(u"UserImgAsBackground")) photoAsBackground = CKV4StrTool::Str2Bool(value);
            if (node.CompareNodeName(u"LayoutGUID")) id = value;
            if (node.CompareNodeName(u"Smart")) smart = CKV4StrTool::Str2Bool(value);
        }
    }
    CQuvStringW id;
    bool photoAsBackground = false;
    // Empty when the description does not say, so that AddLayout can tell this from a plain false.
    std::optional<bool> smart;
};

IKv4Prj* currentProject() { return GetAppFrameWork() ? GetAppFrameWork()->GetCurPrj() : nullptr; }

int32_t photosOn(IKv4PrjPage* page) { return countOf(cellsOf(*page)); }

class CKv4LayoutMgr final : public KvObject<IKVDesignLayoutMgr> {
public:
    // The order of entry is the index that callers use: algorithms first, then the template, then
    // whatever AddLayout brings.
    CKv4LayoutMgr() {
        for (int32_t index = 0; index < KVSMART::GetLayoutCount(); ++index) {
            const CQuvStringW id(toUtf16(KVSMART::GetLayoutPtr(index)->GetID()));
            _AddLayout2Vec(id, {}, kLayoutSmart);
        }
        // Without kLayoutSmart, layoutOf creates the template's layout here and not a computed
        // one.
        _AddLayout2Vec(kTemplateLayoutId, kTemplateLayoutId, 0);
    }

    int32_t GetPLPageByImgNum(const char16_t* id, int32_t count, const tagDSIZE* photos, const tagDSIZE* page,
                              const tagDSIZE& frame, Pages& pages, const char16_t* style, int32_t exact,
                              int32_t most) override {
        logStep("CKv4LayoutMgr::GetPLPageByImgNum");
        const CLayoutItemDetail* entry = find(id);
        // The count has to be checked before the cast below, which would turn a negative one into
        // a huge size.
        if (!entry || !photos || !page || count <= 0) return 0;
        return handOut(entry->layout->GetData({.photos = {photos, static_cast<size_t>(count)},
                                               .page = *page,
                                               .frame = frame,
                                               .photoAsBackground = (entry->attributes & kLayoutPhotoAsBackground) != 0,
                                               .style = style,
                                               .exact = exact != 0,
                                               .most = most}),
                       pages);
    }

    int32_t GetLayoutCount() override { return static_cast<int32_t>(m_entries.size()); }
    const char16_t* GetLayoutIDByIndex(int32_t index) override {
        if (index < 0 || index >= GetLayoutCount()) return nullptr;
        // The layout's own identifier, not the entry's name, so names that share a layout give the
        // same text here. The layout owns it, and it stays valid when m_entries grows.
        return m_entries[index].layout->GetLayoutID();
    }
    int32_t GetMaxSupportCellNumByLayoutIndex(int32_t index) override {
        const char16_t* id = GetLayoutIDByIndex(index);
        // A null identifier also means that the index is out of range, so m_entries is not touched
        // then.
        return id ? m_entries[index].layout->GetMaxSupportCellCount() : 0;
    }

    int32_t GetPhotosLists(const char16_t* id, std::vector<int32_t>& counts) override {
        const CLayoutItemDetail* entry = find(id);
        const std::vector<int32_t> found = entry ? entry->layout->GetPhotosLists() : std::vector<int32_t>();
        counts.insert(counts.end(), found.begin(), found.end());
        return static_cast<int32_t>(found.size());
    }
    int32_t CreatePageLayouts(const char16_t* id, int32_t count, __tag_size page, Pages& pages) override {
        const CLayoutItemDetail* entry = find(id);
        return entry ? handOut(entry->layout->CreatePageLayouts(count, page), pages) : 0;
    }
    IObject* CreateRelatedObject(const char16_t* id, int32_t count, int32_t cell, const char16_t* style,
                                 __tag_size photo, __tag_size page) override {
        const CLayoutItemDetail* entry = find(id);
        return entry ? entry->layout->CreateRelatedObject(count, cell, style, photo, page).Detach() : nullptr;
    }

    int32_t AddLayout(IKVLayoutEntity* entity, int32_t smart) override {
        if (!entity) return 0;
        const Description description(entity->GetDescription());
        uint32_t attributes = 0;
        // What the description says wins over the argument: a false there leaves the bit unset
        // even when smart is 1.
        if (description.smart.value_or(smart != 0)) attributes |= kLayoutSmart;
        if (description.photoAsBackground) attributes |= kLayoutPhotoAsBackground;
        return _AddLayout2Vec(entity->GetID(), description.id, attributes);
    }
    int32_t GetLayoutAttribute(const char16_t* id, uint32_t mask) override {
        const CLayoutItemDetail* entry = find(id);
        return entry && (entry->attributes & mask) != 0;
    }
    const char16_t* GetActualLayoutIDByName(const char16_t* id) override {
        const CLayoutItemDetail* entry = find(id);
        if (!entry) return nullptr;
        // Points into the entry itself, which moves when m_entries grows and changes when the name
        // is added again.
        return entry->actualId.IsEmpty() ? entry->name : entry->actualId;
    }
    // Only computed layouts are reset, and they keep no pages.
    void ResetEnumLayouts() override {}

    int32_t EnumThemePageLayouts() override {
        IKv4Prj* book = currentProject();
        if (!book) return 0;
        // Opens the book's template as a project of its own, just to count, and drops it on
        // return.
        const auto theme = adopt(CreateKv4BasePrj());
        theme->CreateFromTemplate(book->GetTemplateFile());
        // The set sorts the counts and drops repeats: pages with 4, 0, 2 and 4 photos leave 2 and
        // 4, and the answer is 2.
        std::set<int32_t> counts;
        for (int32_t i = 0; i < theme->GetKvPageCount(); ++i) counts.insert(photosOn(adopt(theme->QueryKvPage(i))));
        counts.erase(0);
        m_photoCounts.assign(counts.begin(), counts.end());
        return countOf(m_photoCounts);
    }
    int32_t EnumSmartPageLayouts() override {
        IKv4Prj* book = currentProject();
        const auto page = adopt(book ? book->QueryCurKvPage() : nullptr);
        if (!page) return 0;
        // Unlike the theme's list, this one keeps a count of 0.
        m_photoCounts = {photosOn(page)};
        return 1;
    }
    int32_t GetPhotosLists(std::vector<int32_t>& counts) override {
        // Replaces the caller's list, whereas the overload with an identifier appends to it.
        counts = m_photoCounts;
        return countOf(counts);
    }
    int32_t EnumPageLayouts(const char16_t* id) override {
        if (const CLayoutItemDetail* entry = find(id)) entry->layout->GetLayout();
        return 0;
    }

private:
    // Null for a null or empty name. The result points into m_entries, so it must not be kept
    // across a call that adds an entry.
    const CLayoutItemDetail* find(const char16_t* id) const {
        if (ViewOf(id).empty()) return nullptr;
        for (const CLayoutItemDetail& entry : m_entries)
            if (CKV4StrTool::EqualI(entry.name, id)) return &entry;
        return nullptr;
    }

    bool _AddLayout2Vec(const CQuvStringW& name, const CQuvStringW& actualId, uint32_t attributes) {
        if (const CLayoutItemDetail* known = find(name)) {
            // find gives a const entry; its distance from the start is the index of the one to
            // change. The layout object stays, along with the pages it has loaded.
            CLayoutItemDetail& entry = m_entries[known - m_entries.data()];
            entry.actualId = actualId;
            entry.attributes = attributes;
            return false;
        }
        m_entries.push_back({name, actualId, attributes, layoutOf(actualId.IsEmpty() ? name : actualId, attributes)});
        return true;
    }
    std::shared_ptr<CKv4LayoutItem> layoutOf(const CQuvStringW& id, uint32_t attributes) const {
        // Reuse comes before creation, whatever the attributes say. Two names that both give
        // "Enum" as their layout thus share the template's item, and pages loaded through one are
        // there for the other.
        for (const CLayoutItemDetail& entry : m_entries)
            if (CKV4StrTool::EqualI(entry.layout->GetLayoutID(), id)) return entry.layout;
        return attributes & kLayoutSmart ? newComputedLayout(id) : newTemplateLayout(id);
    }

    std::vector<CLayoutItemDetail> m_entries;
    std::vector<int32_t> m_photoCounts;
};

}  // namespace

IKVDesignLayoutMgr* NewLayoutManager() { return new CKv4LayoutMgr; }
