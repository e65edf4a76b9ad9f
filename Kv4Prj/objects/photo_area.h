#pragma once

// A photo area: a picture-layout object whose page holds one cell for each of the user's photos. Kv4Prj/layout/ builds
// it. Undo pointers may be null.

#include "Kv4Prj/objects/interfaces.h"

// A photo to place, with its size in pixels when it stands upright; 0 when that is not known.
struct SUBFRAME_FILE_NODE {
    CQuvStringW path;
    int32_t cx = 0;
    int32_t cy = 0;
};

struct IKvPrjObjSmartPhotoLayout : IKvPrjObjBase {
    static constexpr ObjectKind kKind = kKindPhotoArea;
    using Paths = std::vector<CQuvStringW>;
    using Photos = std::vector<SUBFRAME_FILE_NODE>;

    // Lay out these photos in place of the present ones, or together with them.
    virtual int32_t AddImageFiles(const Paths& paths, IKVUndoRedoNode** undo, uint32_t flags) = 0;
    virtual int32_t AddImageFiles(const Photos& photos, IKVUndoRedoNode** undo, uint32_t flags) = 0;
    virtual int32_t AppendFiles(const Paths& paths, IKVUndoRedoNode** undo, uint32_t flags) = 0;
    virtual int32_t AppendFiles(const Photos& photos, IKVUndoRedoNode** undo, uint32_t flags) = 0;
    virtual int32_t GetImageFiles(Paths& paths) = 0;
    virtual int32_t GetImageFiles(Photos& photos) = 0;
    // Takes the cells of a page; the photos may be null.
    virtual int32_t ReplaceContent(ProjectEngine::IPage* page, IKVUndoRedoNode** undo, const Photos* photos,
                                   int32_t notify) = 0;
    virtual int32_t EqualConent(IKvPrjObjSmartPhotoLayout* other) = 0;
    // Lays out what quick mode has only noted.
    virtual int32_t PrepareForOut() = 0;
    virtual ProjectEngine::IPage* GetPhotoLayoutPePage() = 0;

    virtual int32_t SetImgFrame(ProjectEngine::IObject* frame, IKVUndoRedoNode** undo) = 0;
    virtual int32_t SetImgFrameUsePaper(ProjectEngine::IObject* paper, IKVUndoRedoNode** undo) = 0;
    virtual int32_t SetImgCutter(const CQuvStringW& picture, IKVUndoRedoNode** undo) = 0;
    virtual CQuvStringW GetImgFrameID() = 0;
    virtual int32_t SetImgFrameID(const CQuvStringW& id) = 0;
    virtual ProjectEngine::tagDSIZE GetFrSize() = 0;

    // Fits the cells to the area's new size.
    virtual void PostSizeChanged() = 0;
    virtual __tag_size GetSize() = 0;
    virtual int32_t GetMargin(__tag_rect& margin) = 0;
    virtual int32_t SetMargin(const __tag_rect& margin) = 0;

    virtual CQuvStringW GetLayoutAlgorithm() = 0;
    virtual int32_t SetLayoutAlgorithm(const CQuvStringW& id) = 0;
    virtual int32_t ApplLayoutAlgorithm(const CQuvStringW& id, int32_t unused) = 0;
    virtual int32_t ApplPLLayoutPage(ProjectEngine::IPage* page) = 0;
    virtual int32_t IsLayoutNeedUserImgBkg() = 0;
    virtual int32_t IsEnumPhotoLayout() = 0;

    virtual int32_t IsThemeLayout() = 0;
    virtual void SetThemeLayout(int32_t on) = 0;
    virtual int32_t IsBkgMode() = 0;
    virtual int32_t GetEditSubObj() = 0;
    virtual int32_t SetEditSubObj(int32_t on) = 0;
    virtual int32_t GetQuickMode() = 0;
    virtual int32_t SetQuickMode(int32_t on) = 0;
    virtual int32_t IsSmartManualMode() = 0;
    virtual void SetSmartManualMode(int32_t on) = 0;
    virtual int32_t Do(uint32_t command, ProjectEngine::IObject* object, uintptr_t oldPath, intptr_t newPath) = 0;

protected:
    ~IKvPrjObjSmartPhotoLayout() = default;
};

// CKvPrjSmartPhotoLayoutObj. Everybody else asks CreateKv4PrjObj.
IKvPrjObjSmartPhotoLayout* NewPhotoAreaWrapper(ProjectEngine::IObject* object);
