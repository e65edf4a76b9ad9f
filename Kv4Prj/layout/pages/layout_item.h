#pragma once

// A layout as the manager keeps it: one that is computed, or the template's own pages.

#include <memory>
#include <span>
#include <vector>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/layout/manager.h"

using LayoutPage = CKVAutoPtr<ProjectEngine::IPage>;

// Photos for which a page is wanted.
struct PageRequest {
    std::span<const ProjectEngine::tagDSIZE> photos;
    ProjectEngine::tagDSIZE page;
    ProjectEngine::tagDSIZE frame;  // as shares of the page's shorter side
    bool photoAsBackground = false;
    const char16_t* style = nullptr;
    bool exact = false;        // no other style will do
    int32_t most = INT32_MAX;  // pages
};

class CKv4LayoutItem {
public:
    explicit CKv4LayoutItem(const CQuvStringW& id) : m_id(id) {}
    virtual ~CKv4LayoutItem() = default;
    const CQuvStringW& GetLayoutID() const { return m_id; }

    virtual int32_t GetMaxSupportCellCount() = 0;
    // New pages, of which the first suits best.
    virtual std::vector<LayoutPage> GetData(const PageRequest& request) = 0;
    // What follows is about pages that are there already: a computed layout has none.
    virtual void GetLayout() {}
    virtual std::vector<int32_t> GetPhotosLists() { return {}; }
    virtual std::vector<LayoutPage> CreatePageLayouts(int32_t /*photos*/, __tag_size) { return {}; }
    virtual CKVAutoPtr<ProjectEngine::IObject> CreateRelatedObject(int32_t /*photos*/, int32_t /*cell*/,
                                                                   const char16_t* /*style*/, __tag_size /*photo*/,
                                                                   __tag_size /*page*/) {
        return {};
    }

private:
    const CQuvStringW m_id;
};

std::unique_ptr<CKv4LayoutItem> newComputedLayout(const CQuvStringW& id);
std::unique_ptr<CKv4LayoutItem> newTemplateLayout(const CQuvStringW& id);
