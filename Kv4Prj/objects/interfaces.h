#pragma once

// What all kinds of object answer, and what some kinds add.

#include <cstdint>
#include <vector>

#include "document/document.h"
#include "foundation/quv_string.h"
#include "foundation/unknown.h"

struct IKv4PrjPage;
struct IKVUndoRedoNode;

enum ObjectKind : int32_t {
    kKindNone = 0,
    kKindPlain = 1,       // whatever no other kind claims; as a rule a photo cell
    kKindClipArt = 2,     // "cl"
    kKindBackground = 3,  // "bgSpread"
    kKindFrame = 4,       // "fr..." and "ab2fr..."
    kKindText = 5,        // by its layer
    kKindPhotoArea = 6,   // "photoslayout"
    kKindPaper = 7,       // "bg"
    kKindGroup = 8,       // "group", with several children
    kKindRibbon = 9,      // "ri"
    kKindStamp = 10,      // "st"
};

// The bodies are what all kinds have in common; a kind overrides what differs.
struct IKvPrjObjBase : IKvUnknown {
    operator ProjectEngine::IObject*() { return GetPeObj(); }
    virtual ProjectEngine::IObject* GetPeObj() = 0;
    virtual int32_t GetType() = 0;

    // The setters answer 0 also when the file is that one already. A new picture is fitted out.
    virtual int32_t GetLayerFileName(CQuvStringW& path);
    virtual int32_t SetLayerFileName(const char16_t* path, int32_t unused = 0);
    virtual int32_t GetMaskFileName(CQuvStringW& path);
    virtual int32_t SetMaskFileName(const char16_t* path);
    // The photo's file before it was edited.
    virtual void GetLayerOriFileName(CQuvStringW& path);
    virtual void SetLayerOriFileName(const char16_t* path);
    virtual int32_t CanReplaceLayerFile() { return 0; }

    // A cell for one of the user's photos; and one that still shows the placeholder, or nothing.
    virtual int32_t IsUserImg() { return 0; }
    virtual int32_t IsUserImgDemo() { return 0; }
    virtual int32_t IsSampleImg() { return 0; }
    int32_t IsCellImage() { return 0; }
    int32_t IsCellClipArt() { return 0; }
    // The photo's pixels as they are stored.
    virtual int32_t GetImgOrgSize(__tag_size&) { return 0; }
    // The document object whose layer is the photo.
    virtual ProjectEngine::IObject* GetUserImgObj() { return GetPeObj(); }
    // A plain object appends all that lies below it.
    virtual int32_t IsMoreCell(std::vector<ProjectEngine::IObject*>&) { return 0; }

    // Only groups and photo areas have any.
    virtual int32_t GetSubObjCount() { return 0; }
    virtual IKvPrjObjBase* QuerySubObj(int32_t) { return nullptr; }
    // The child keeps its place on the page. The undo pointer may be null.
    virtual int32_t RemoveSubObj(IKvPrjObjBase* child, IKVUndoRedoNode** undo);
    // The parent object, or else the picture-layout object around it, unless that is one of the page's holders.
    IKvPrjObjBase* QueryParent();
    // The outermost.
    IKv4PrjPage* QueryParentPage();

    int32_t GetLocked();
    int32_t SetLocked(int32_t locked);
    int32_t GetVisible();
    int32_t SetVisible(int32_t visible);
    int32_t GetEnable();
    int32_t SetEnable(int32_t enabled);
    int32_t CanMove();
    int32_t CanResize();
    int32_t CanRotate();
    int32_t CanTrans() { return CanMove() || CanRotate() || CanResize(); }
    virtual int32_t CanChangeWidth() { return 0; }
    virtual int32_t CanChangeHeight() { return 0; }
    virtual int32_t CanStandout();
    virtual int32_t CanBeSelected() { return GetEnable() && GetVisible(); }
    // Whether the picture can be moved inside its mask, and whether that is what a gesture does now.
    virtual int32_t CanTransLayer() { return 0; }
    virtual int32_t GetEditLayer();
    virtual int32_t SetEditLayer(int32_t on);
    // In display units.
    virtual void GetObjRectLimit(__tag_rect& rect, int32_t wholeTextBox);
    // Ends the editing of its inside. A photo area answers the page to draw again.
    virtual ProjectEngine::IPage* Actived();
    void Deactived() {}

    // A setter refuses a value with a line break, and one that no longer fits the object's user data.
    int32_t GetPropInt(const char16_t* key, int32_t defaultValue);
    double GetPropDouble(const char16_t* key, double defaultValue);
    CQuvStringW GetPropString(const char16_t* key, const char16_t* defaultText = nullptr);
    int32_t GetPropStruct(const char16_t* key, void* record, uint32_t size);
    int32_t SetPropInt(const char16_t* key, int32_t value);
    int32_t SetPropDouble(const char16_t* key, double value);
    int32_t SetPropString(const char16_t* key, const CQuvStringW& value);
    int32_t SetPropStruct(const char16_t* key, const void* record, uint32_t size);

protected:
    ~IKvPrjObjBase() = default;
    // Whether no gesture ever moves, resizes or turns it.
    virtual bool isFixed() { return GetLocked(); }
};

// A frame with a mask, whose children may be its photo ("image"), a decoration ("innerfr") and clip art.
struct IKvPrjObjFrame : IKvPrjObjBase {
    static constexpr ObjectKind kKind = kKindFrame;

    virtual int32_t IsUserEditedFrame() = 0;
    virtual int32_t SetEditImg(int32_t on) = 0;
    virtual int32_t GetEditImg() = 0;
    // The photo and the decoration; the frame itself when no child is one.
    virtual ProjectEngine::IObject* GetImgObj() = 0;
    virtual ProjectEngine::IObject* GetFrameObj() = 0;
    // Made from a bare picture, and neither cut nor turned since.
    virtual int32_t IsRawOnlyImgFrame() = 0;
    virtual int32_t SetIsRawOnlyImgFrame() = 0;
    // Width over height. The longer side keeps its length.
    virtual int32_t SetShapeRatio(double ratio) = 0;
    virtual double GetShapeRatio() = 0;
    virtual void CopyPEObjFormat(ProjectEngine::IObject* source) = 0;
    virtual int32_t IsNineBlockFr() = 0;
    // In paper units of its nearest page. The zoom is that of the border.
    virtual void SetRect(const ProjectEngine::tagDRECT& rect, double degrees, double zoom) = 0;
    virtual int32_t ZoomTileFrame(double zoom) = 0;

protected:
    ~IKvPrjObjFrame() = default;
};

struct IKvPrjObjText : IKvPrjObjBase {
    static constexpr ObjectKind kKind = kKindText;

    virtual ProjectEngine::IText* GetPeText() = 0;
    // There is none: the string becomes empty.
    virtual void GetRichText(CQuvStringW& text) = 0;
    // Empty for a placeholder's sample text.
    virtual void GetText(CQuvStringW& text) = 0;
    virtual int32_t SetText(const char16_t* text) = 0;
    // Whether it lies in a box of fixed width.
    virtual int32_t IsLimitTextObj() = 0;
    virtual int32_t IsTextEdited() = 0;
    virtual void SetTextEdited(int32_t edited) = 0;
    virtual int32_t SetPlaceholderText(const char16_t* sample) = 0;

protected:
    ~IKvPrjObjText() = default;
};

struct IKvPrjObjBackground : IKvPrjObjBase {
    static constexpr ObjectKind kKind = kKindBackground;
    virtual int32_t IsUserImgBkg() = 0;

protected:
    ~IKvPrjObjBackground() = default;
};

struct IKvPrjObjPaper : IKvPrjObjBase {
    static constexpr ObjectKind kKind = kKindPaper;
    // Whether the user has cut it.
    virtual int32_t IsUserEditedPaper() = 0;

protected:
    ~IKvPrjObjPaper() = default;
};

// These add nothing.
using IKvPrjObjClipArt = IKvPrjObjBase;
using IKvPrjObjGroup = IKvPrjObjBase;
using IKvPrjObjRibbon = IKvPrjObjBase;
using IKvPrjObjStamp = IKvPrjObjBase;

// The base of every kind's class: the counting, and the object.
template <class Interface, ObjectKind kKindOfClass = Interface::kKind>
class CKvObjPropImp : public KvObject<Interface> {
public:
    explicit CKvObjPropImp(ProjectEngine::IObject* object) { m_object = object; }
    ProjectEngine::IObject* GetPeObj() final { return m_object; }
    int32_t GetType() final { return m_object ? kKindOfClass : kKindNone; }

private:
    CKVAutoPtr<ProjectEngine::IObject> m_object;
};

// The same for the kinds whose pictures are nobody's business.
template <class Interface, ObjectKind kKindOfClass = Interface::kKind>
class CKvObjWithoutFiles : public CKvObjPropImp<Interface, kKindOfClass> {
public:
    using CKvObjPropImp<Interface, kKindOfClass>::CKvObjPropImp;
    int32_t GetLayerFileName(CQuvStringW&) final { return 0; }
    int32_t SetLayerFileName(const char16_t*, int32_t) final { return 0; }
    int32_t GetMaskFileName(CQuvStringW&) final { return 0; }
    int32_t SetMaskFileName(const char16_t*) final { return 0; }
    void GetLayerOriFileName(CQuvStringW&) final {}
    void SetLayerOriFileName(const char16_t*) final {}
};
