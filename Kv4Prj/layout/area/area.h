#pragma once

// The photo area: a picture-layout object whose page holds the cells.
//
// The wrapper holds no state. What belongs to a layout ("LayoutID", "themepage", "smartmanualmode", "LayoutMargin",
// "papersize") is kept with its page of cells, and comes back with that page when a change is undone; the rest is kept
// with the object. A new layout is always a new page, built aside and installed when all went well: the old page
// belongs to an undo node then, and is never changed.

#include "Kv4Prj/book/book.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/layout/area/frames.h"
#include "Kv4Prj/layout/manager.h"
#include "Kv4Prj/objects/objects.h"

class CKvPrjSmartPhotoLayoutObj final : public CKvObjWithoutFiles<IKvPrjObjSmartPhotoLayout> {
public:
    using IObject = ProjectEngine::IObject;
    using IPage = ProjectEngine::IPage;
    using tagDSIZE = ProjectEngine::tagDSIZE;

    explicit CKvPrjSmartPhotoLayoutObj(IObject* object);

    IObject* GetUserImgObj() override { return nullptr; }
    int32_t CanStandout() override { return 0; }
    int32_t CanBeSelected() override { return 0; }
    IPage* Actived() override;

    // The cells lie on the page, or in the object itself when it is an ordinary one.
    IPage* GetPhotoLayoutPePage() override { return PH::GetPlPage(GetPeObj()); }
    int32_t GetSubObjCount() override;
    IKvPrjObjBase* QuerySubObj(int32_t index) override;
    int32_t RemoveSubObj(IKvPrjObjBase* cell, IKVUndoRedoNode** undo) override;
    int32_t GetImageFiles(Paths& paths) override;
    int32_t GetImageFiles(Photos& photos) override;
    int32_t EqualConent(IKvPrjObjSmartPhotoLayout* other) override;
    // Its one command needs the size of a photo that nobody supplies.
    int32_t Do(uint32_t, IObject*, uintptr_t, intptr_t) override { return 0; }

    int32_t AddImageFiles(const Paths& paths, IKVUndoRedoNode** undo, uint32_t flags) override;
    int32_t AddImageFiles(const Photos& photos, IKVUndoRedoNode** undo, uint32_t flags) override;
    int32_t AppendFiles(const Paths& paths, IKVUndoRedoNode** undo, uint32_t flags) override;
    int32_t AppendFiles(const Photos& photos, IKVUndoRedoNode** undo, uint32_t flags) override;
    int32_t PrepareForOut() override;

    int32_t ReplaceContent(IPage* page, IKVUndoRedoNode** undo, const Photos* photos, int32_t notify) override;
    int32_t ApplLayoutAlgorithm(const CQuvStringW& id, int32_t unused) override;
    int32_t ApplPLLayoutPage(IPage* page) override;
    void PostSizeChanged() override;

    int32_t SetImgFrame(IObject* frame, IKVUndoRedoNode** undo) override;
    int32_t SetImgFrameUsePaper(IObject* paper, IKVUndoRedoNode** undo) override;
    int32_t SetImgCutter(const CQuvStringW& picture, IKVUndoRedoNode** undo) override;
    CQuvStringW GetImgFrameID() override { return GetPropString(u"PL_FR_ID"); }
    int32_t SetImgFrameID(const CQuvStringW& id) override { return SetPropString(u"PL_FR_ID", id); }
    tagDSIZE GetFrSize() override { return _CalFrSize(nullptr); }

    __tag_size GetSize() override;
    int32_t GetMargin(__tag_rect& margin) override;
    int32_t SetMargin(const __tag_rect& margin) override;
    CQuvStringW GetLayoutAlgorithm() override;
    int32_t SetLayoutAlgorithm(const CQuvStringW& id) override { return cellPage()->SetPropString(u"LayoutID", id); }
    int32_t IsLayoutNeedUserImgBkg() override;
    int32_t IsEnumPhotoLayout() override;

    int32_t IsThemeLayout() override { return cellPage()->GetPropInt(u"themepage", 0); }
    void SetThemeLayout(int32_t on) override { cellPage()->SetPropInt(u"themepage", on); }
    int32_t IsBkgMode() override { return GetPropInt(u"PLBkgMode", 0); }
    int32_t GetEditSubObj() override { return GetPropInt(u"edsub", 0); }
    int32_t SetEditSubObj(int32_t on) override { return SetPropInt(u"edsub", on); }
    int32_t GetQuickMode() override { return GetPropInt(u"qm", 0); }
    int32_t SetQuickMode(int32_t on) override { return SetPropInt(u"qm", on); }
    int32_t IsSmartManualMode() override { return cellPage()->GetPropInt(u"smartmanualmode", 0); }
    void SetSmartManualMode(int32_t on) override { cellPage()->SetPropInt(u"smartmanualmode", on != 0); }

    // Where the cells of a page go when their frame changes its size; the page hangs in no object. Empty when they
    // stay, or when the layout is none that an algorithm computed.
    std::vector<CellPlace> placesForFrame(IPage& page, const tagDSIZE& oldFrame, const tagDSIZE& newFrame);

    // Whether the cells show the photos that were given last. Quick mode leaves them noted on an empty page.
    bool isPrepared() { return GetPropInt(u"dp", 1) == 1; }
    void setPrepared(bool prepared);

private:
    // Over the page of cells; without one it answers nothing and takes nothing.
    CKVAutoPtr<IKv4PrjPage> cellPage();
    ProjectEngine::IElement* container();
    std::vector<CKVAutoPtr<IKvPrjObjBase>> allCells();
    int32_t layOutWithout(IObject* cell, IKVUndoRedoNode** undo);

    // Lay photos out, note them for later, or take one as the area's background.
    bool _AddImageFilesEx(const Photos& photos);
    bool _AddImageFiles(const Photos& photos);
    bool noteForLater(const Photos& photos);
    Photos notedPhotos();
    bool showBehindCells(const CQuvStringW& photo);
    // Null when there is none for so many photos.
    CKVAutoPtr<IPage> _QueryLayoutPePageForImgs(const Photos& photos);
    CKVAutoPtr<IPage> pageWithOneCell(bool withCell);
    CKVAutoPtr<IPage> pageFromManager(const CQuvStringW& id, const Photos& photos, bool theme);
    // That layout's own. There must be a manager.
    CKVAutoPtr<IPage> pageOfLayout(const CQuvStringW& id, const std::vector<tagDSIZE>& photos, const tagDSIZE& frame);
    // In place of a page with a cell for each photo.
    bool wantsOneFullCell(const Photos& photos);
    uint32_t alignmentFor(const Photos& photos);

    // As they are, without looking at frames and photos.
    int32_t _ReplaceContent(IPage* page, IKVUndoRedoNode** undo, bool notify);
    bool install(IPage* page, bool prepared = true);
    void _InnerPagePapersize2DesignSize();
    void _FitInObjsIfNeed();
    template <class NewPage>
    int32_t switchTo(const CQuvStringW& id, bool isCurrent, NewPage newPage);

    bool _IsChangeAllFrame() { return IsBkgMode() || !IsThemeLayout(); }
    std::vector<CellPlace> _CalFrNewRectsForNewFrame(IPage& page, const CQuvStringW& frameId);

    CQuvStringW _GetFrameIdEx();
    double _CalFrZoom();
    // Of the present frame for null.
    tagDSIZE _CalFrSize(const char16_t* frameId);
};

// A plain wrapper over any page, or over none.
CKVAutoPtr<IKv4PrjPage> wrapPage(ProjectEngine::IPage* page);
// Whether an algorithm computes that layout.
bool s_IsSmartPhotoLayout(const CQuvStringW& id);
// Whether the cell shows that photo. A setter's answer does not tell: it is also 0 for a photo that is there already.
bool shows(IKvPrjObjBase& cell, const CQuvStringW& photo);
// Whether the cell shows any photo; the placeholder's picture counts as one.
bool s_GetKvPrjObjsFileCell(IKvPrjObjBase* cell, SUBFRAME_FILE_NODE& photo);
// What the layouts go by. A photo of unknown size counts as an ordinary one.
std::vector<ProjectEngine::tagDSIZE> shapesOf(const IKvPrjObjSmartPhotoLayout::Photos& photos);
// Of a photo as it is shown. Empty without a framework, and for a file that cannot be read.
__tag_size uprightSizeOf(const CQuvStringW& path);
