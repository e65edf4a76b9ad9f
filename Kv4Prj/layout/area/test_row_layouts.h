/*
 * Arranges photos for tests in one centred row on a new page. A layout exists when its id is a key
 * of m_attributes: GetPLPageByImgNum and GetLayoutAttribute look there, and AddLayout adds to it.
 * The enumeration by index goes by m_ids instead, so an added layout does not turn up in it. Ids
 * are lowercased when stored and when looked up, so their case does not matter.
 */
#pragma once

// Until the layout manager is there: three layouts that put all photos into one row, each in its own shape, and
// whatever else is registered does the same.

#include <algorithm>
#include <map>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/layout/manager.h"
#include "Kv4Prj/objects/objects.h"

class RowLayouts final : public KvObject<IKVDesignLayoutMgr> {
public:
    int32_t GetPLPageByImgNum(const char16_t* id, int32_t count, const tagDSIZE* photos, const tagDSIZE* size,
                              const tagDSIZE&, Pages& pages, const char16_t*, int32_t) override {
        if (!m_attributes.contains(lower(id)) || count < 1) return 0;
        auto page = adopt(CKv4PrjFactory::GetInst()->CreatePage());
        PH::RemovePePageObjs(page);
        ProjectEngine::tagPaperInfo_v2 paper;
        PH::InitPaperInfo(toI32(size->cx), toI32(size->cy), paper);
        page->SetPaperInfo(&paper);

        double width = 0;
        for (int32_t i = 0; i < count; ++i) width += photos[i].cx / photos[i].cy;
        // So far width is that of the row at height 1. Photos of 3 : 2 and 2 : 3 add up to 2.17,
        // so an area of 1000 x 750 allows a height of about 461, and 0.9 of that is 415.
        const double height = std::min(size->cy, size->cx / width) * 0.9;
        const double scale = 1.0 / CPETransInfoHelper::GetPageOnesize(page);
        // The origin is the middle of the page, so the row starts half its width to the left, at
        // -450 in that example.
        double left = -width * height / 2;
        for (int32_t i = 0; i < count; ++i) {
            const double across = height * photos[i].cx / photos[i].cy;
            const auto cell = adopt(CKv4PrjFactory::GetInst()->CreateDemoImgObj());
            page->InsertObject(i, cell);
            // Cancels the page's unit, so that the mask below can be given in pixels.
            place(cell, box({}, {scale, scale}));
            // The mask gives the cell its shape. At 0.98 it leaves one per cent free at each end.
            place(PH::GetMask(cell), box({left + across / 2, 0}, {across * 0.98, height * 0.98}));
            left += across;
        }
        // The reference goes to the caller, as firstOf expects.
        pages.push_back(page.Detach());
        return 1;
    }
    int32_t GetMaxSupportCellNumByLayoutIndex(int32_t) override { return 6; }
    int32_t GetLayoutCount() override { return countOf(m_ids); }
    // Throws on an index outside the list.
    const char16_t* GetLayoutIDByIndex(int32_t index) override { return m_ids.at(index); }
    int32_t GetPhotosLists(const char16_t*, std::vector<int32_t>&) override { return 0; }
    int32_t CreatePageLayouts(const char16_t*, int32_t, __tag_size, Pages&) override { return 0; }
    int32_t AddLayout(IKVLayoutEntity* entity, int32_t) override {
        m_attributes[lower(entity->GetID())] = kLayoutPhotoAsBackground;
        return 1;
    }
    int32_t GetLayoutAttribute(const char16_t* id, uint32_t mask) override {
        const auto known = m_attributes.find(lower(id));
        // Answers 0 or 1 instead of the bits themselves; an unknown id gives 0.
        return known != m_attributes.end() && (known->second & mask);
    }
    const char16_t* GetActualLayoutIDByName(const char16_t* id) override { return id; }
    void ResetEnumLayouts() override {}
    ProjectEngine::IObject* CreateRelatedObject(const char16_t*, int32_t, int32_t, const char16_t*, __tag_size,
                                                __tag_size) override {
        return nullptr;
    }

private:
    static CQuvStringW lower(CQuvStringW id) {
        CKV4StrTool::MakeLower(id);
        return id;
    }
    std::vector<CQuvStringW> m_ids{kGridLayoutId, kRandomLayoutId, kWindmillLayoutId, kTemplateLayoutId};
    // A layout without attributes still needs its entry, or GetPLPageByImgNum would refuse it.
    std::map<CQuvStringW, uint32_t> m_attributes{{lower(kGridLayoutId), kLayoutSmart},
                                                 {lower(kRandomLayoutId), kLayoutSmart},
                                                 {lower(kWindmillLayoutId), kLayoutSmart},
                                                 {lower(kTemplateLayoutId), 0}};
};
