#pragma once

// Where pages for a set of photos come from. A layout has an identifier, compared without regard to case: one of the
// algorithms, which compute cells in the photos' own shapes, or "Enum", which chooses among the pages that the
// designer has put into "Layout.tlb" beside the template.
//
// Every page and object that is handed out is new, stands nowhere, and comes with one reference. Lists are appended to.
// An identifier that names nothing gives 0 or null. One thread at a time.

#include <cstdint>
#include <vector>

#include "Kv4Prj/book/names.h"
#include "foundation/geometry.h"
#include "foundation/quv_string.h"
#include "foundation/unknown.h"

inline constexpr char16_t kGridLayoutId[] = u"E8B59BD7-FE73-4289-8ED3-DEFFFC651F6B";
inline constexpr char16_t kRandomLayoutId[] = u"AFFBD501-0538-4050-A55B-BFB17E1B3C07";
inline constexpr char16_t kWindmillLayoutId[] = u"A6BBC1FE-8B6F-41f9-8B60-CCF7ABAED711";
inline constexpr char16_t kTemplateLayoutId[] = u"Enum";

enum LayoutAttribute : uint32_t {
    kLayoutPhotoAsBackground = 1,  // the cells leave room to see it
    kLayoutSmart = 2,              // computed by an algorithm
};

// A layout as a catalogue of contents lists it.
struct IKVLayoutEntity {
    virtual CQuvStringW GetID() = 0;
    // XML with "UserImgAsBackground", "LayoutGUID" and "Smart" below its root, each optional.
    virtual CQuvStringW GetDescription() = 0;

protected:
    ~IKVLayoutEntity() = default;
};

struct IKVDesignLayoutMgr : IKvUnknown {
    using Pages = std::vector<ProjectEngine::IPage*>;
    using tagDSIZE = ProjectEngine::tagDSIZE;

    // Pages of empty cells, and how many.
    // An algorithm lays out the last photos, as many as it can take, with object i for photo i of those; mixed shapes
    // give a second page. `frame` is the room for a frame around each photo, as shares of the page's shorter side.
    // The template gives one page, which may have more cells than there are photos, or fewer. It prefers `style`
    // (such as "3_2_L"; may be null), insists on it with `exact`, and otherwise takes its styles in turn.
    // Whoever needs but the first page asks for `most` pages, since each takes its time.
    virtual int32_t GetPLPageByImgNum(const char16_t* id, int32_t count, const tagDSIZE* photos, const tagDSIZE* page,
                                      const tagDSIZE& frame, Pages& pages, const char16_t* style, int32_t exact,
                                      int32_t most = INT32_MAX) = 0;
    // For the template 0, until its pages have been asked for.
    virtual int32_t GetMaxSupportCellNumByLayoutIndex(int32_t index) = 0;
    virtual int32_t GetLayoutCount() = 0;
    // Lent.
    virtual const char16_t* GetLayoutIDByIndex(int32_t index) = 0;

    // Themes bring their own pages: these three do nothing.
    virtual int32_t GetPLPageByPLID(int32_t, Pages&) { return 0; }
    virtual void SetThemeTemplateProject(IKv4Prj*) {}
    virtual int32_t GetThemePage(int32_t, Pages&) { return 0; }

    // The photo counts that the template has pages for, and one page of each style for a count. Both see only what
    // GetPLPageByImgNum has loaded.
    virtual int32_t GetPhotosLists(const char16_t* id, std::vector<int32_t>& counts) = 0;
    virtual int32_t CreatePageLayouts(const char16_t* id, int32_t count, __tag_size page, Pages& pages) = 0;
    // 0 for a name that is there already: it takes the new attributes and keeps its pages.
    virtual int32_t AddLayout(IKVLayoutEntity* entity, int32_t smart) = 0;
    // 1 when the layout has any of these LayoutAttribute bits.
    virtual int32_t GetLayoutAttribute(const char16_t* id, uint32_t mask) = 0;
    // The layout that a name stands for. Lent until the next AddLayout.
    virtual const char16_t* GetActualLayoutIDByName(const char16_t* id) = 0;
    virtual void ResetEnumLayouts() = 0;

    // These note for how many photos the book has pages, and answer how many such counts there are: the pages of its
    // theme, fewest photos first, or the current page alone. The list gets what was noted last.
    virtual int32_t EnumThemePageLayouts() = 0;
    virtual int32_t EnumSmartPageLayouts() = 0;
    virtual int32_t GetPhotosLists(std::vector<int32_t>& counts) = 0;
    // Loads the template's pages. Always 0.
    virtual int32_t EnumPageLayouts(const char16_t* id) = 0;

    // That cell from another page of the same style, where it is a frame that suits the photo.
    virtual ProjectEngine::IObject* CreateRelatedObject(const char16_t* id, int32_t count, int32_t cell,
                                                        const char16_t* style, __tag_size photo, __tag_size page) = 0;

protected:
    ~IKVDesignLayoutMgr() = default;
};

// With one reference.
IKVDesignLayoutMgr* NewLayoutManager();
// The project library's, lent; null without a library.
IKVDesignLayoutMgr* s_GetDsgCntMgr();
