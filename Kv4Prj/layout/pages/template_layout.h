#pragma once

#include <array>
#include <map>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/layout/pages/layout_style.h"

// The pages of "Layout.tlb", which lies beside the template: by the number of their photos, and in the designer's
// order. They are read once for each template.
class TemplateLayout final : public CKv4LayoutItem {
public:
    using CKv4LayoutItem::CKv4LayoutItem;

    int32_t GetMaxSupportCellCount() override { return m_pages.empty() ? 0 : m_pages.rbegin()->first; }
    std::vector<int32_t> GetPhotosLists() override;
    std::vector<LayoutPage> GetData(const PageRequest& request) override;
    std::vector<LayoutPage> CreatePageLayouts(int32_t photos, __tag_size size) override;
    CKVAutoPtr<ProjectEngine::IObject> CreateRelatedObject(int32_t photos, int32_t cell, const char16_t* style,
                                                           __tag_size photo, __tag_size page) override;

    // Reads the file, unless that was done for this template.
    void GetLayout() override;

private:
    using IPage = ProjectEngine::IPage;
    using tagDSIZE = ProjectEngine::tagDSIZE;
    using Candidates = std::vector<LayoutPage>;

    void read(ProjectEngine::IProject& file);
    const Candidates& pagesFor(int32_t photos) const;
    // A new page of that size with copies of the cells.
    LayoutPage _CreatePhotoLayoutPage(tagDSIZE size, IPage& source) const;

    // The last page of each style in turn, so that pages that follow each other differ.
    size_t nextStyle(int32_t photos, const Candidates& candidates);
    size_t _GetRandPageIndex(const PageRequest& request, const Candidates& candidates);

    std::map<int32_t, Candidates> m_pages;
    CQuvStringW m_template;
    std::array<size_t, 50> m_cursors{};  // by the number of photos; of a single one the first
    CKVAutoPtr<ProjectEngine::IProject> m_file;
};

// Whether a frame of that shape may hold the photo: only opposite shapes do not go together.
bool suits(IKvPrjObjBase& frame, const ProjectEngine::tagDSIZE& photo);
