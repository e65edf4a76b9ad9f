#pragma once

// The handles on the nodes of a document. document.h says who owns what.

#include <cstdint>

#include "document/records.h"
#include "foundation/unknown.h"
#include "platform/result.h"

namespace TextEngine {
class ITextRendererFactory;
}

namespace ProjectEngine {

class IDataProvider;
class ILayer;
class IMask;
class IObject;
class IPage;
class IProject;
class IText;

// Takes over the reference that came with a handle:  auto page = adopt(project->RetainPage(0));
template <class Handle>
CKVAutoPtr<Handle> adopt(Handle* handle) {
    CKVAutoPtr<Handle> held;
    held.Attach(handle);
    return held;
}

// --- What callers implement

class IDataObserver {
public:
    // On the thread that steps. It may request, cancel and remove observers, but not release a last reference.
    virtual void OnDataReady(IDataProvider* provider) = 0;

protected:
    ~IDataObserver() = default;
};

class IFileFaceDetector {
public:
    // The faces are in the pixels of the photo as it is stored. They stay the detector's, until its next call.
    virtual bool DetectFaces(const char16_t* path, const __tag_rect** faces, int32_t* count) = 0;

protected:
    ~IFileFaceDetector() = default;
};

// --- What all handles share

// All handles on one node share its one count. Each operation answers the new count.
class IPEBase {
public:
    virtual int32_t Retain() = 0;
    virtual int32_t AddRef() = 0;
    virtual int32_t Release() = 0;

protected:
    ~IPEBase() = default;
};

class IPEType : public IPEBase {
public:
    // A deep copy that stands nowhere. That of a child object keeps its place on the page, not in its parent.
    virtual IPEType* Copy() = 0;
    // Without a record or buffer the stored length, else how many bytes were copied.
    virtual int32_t GetUserData(tagPEUserData* data) = 0;
    // The bytes are copied. Null or empty takes them away.
    virtual void SetUserData(const tagPEUserData* data) = 0;
    virtual PEType GetType() = 0;

protected:
    ~IPEType() = default;
};

// Pixels: request a region, step until it is ready, get it. Pages and objects serve 24 bits and draw over what the
// bitmap holds; layers also serve 32 bits, masks 8.
class IDataProvider : public IPEType {
public:
    // Observers are not owned.
    virtual bool AddObserver(IDataObserver* observer) = 0;
    virtual bool RemoveObserver(IDataObserver* observer) = 0;
    // Not 0 when Get would succeed.
    virtual int32_t IsReady(const _tagPE_DATA_REGION* region, PEDataQuality quality, uint32_t colorId) = 0;
    virtual bool Request(const _tagPE_DATA_REGION* region, PEDataRequestMode mode, uint32_t colorId) = 0;
    virtual bool CancelRequest() = 0;
    // 0 while work remains, kFinished at the end.
    virtual Result PrepareDoStep() = 0;
    // The bitmap's first pixel is the region's corner.
    virtual bool Get(const _tagPE_DATA_REGION* region, MBITMAP* bitmap, PEDataQuality quality) = 0;

protected:
    ~IDataProvider() = default;
};

// A page or an object. Its children stand back to front.
class IElement : public IDataProvider {
public:
    // Never null. A name of more than 31 characters is cut.
    virtual const char* GetIdentifier() = 0;
    virtual bool SetIdentifier(const char* name) = 0;

    virtual int32_t GetObjectCount() = 0;
    virtual IObject* RetainSubObject(int32_t index) = 0;
    // The foremost child under a point in display pixels. The search ends at the first PL object.
    virtual IObject* RetainSubObject(const __tag_point* point) = 0;
    // -1 for what is no child.
    virtual int32_t GetSubObjectIndex(IObject* object) = 0;
    // Before the index; -1 or the count appends. The object leaves its old parent, and keeps its own matrix. False
    // for this element itself and for one that holds it.
    virtual bool InsertObject(int32_t index, IObject* object) = 0;
    // These three ask no lock.
    virtual IObject* RemoveObjectRetain(int32_t index) = 0;
    virtual bool RemoveObject(IObject* object) = 0;
    virtual bool ChangeSubObjectZOrder(int32_t from, int32_t to) = 0;

    // By its own flag, or by that of anything above it up to the project.
    virtual bool IsLocked() = 0;
    virtual bool IsLockFlagOn() = 0;
    virtual void Lock(bool on) = 0;

    // Pairs of texts; keys are compared without regard to case. The section is all lines "key=value".
    virtual int32_t GetPropertyString(const char16_t* key, char16_t* buffer, int32_t units) = 0;
    virtual bool SetPropertyString(const char16_t* key, const char16_t* value) = 0;
    virtual int32_t GetPropertySection(char16_t* buffer, int32_t units) = 0;
    virtual bool SetPropertySection(const char16_t* lines) = 0;

protected:
    ~IElement() = default;
};

// --- The eight handles

// The placement of a node in its parent: an object in its page or group, a layer or mask in its object.
class ITransform : public IPEBase {
public:
    // False for a node that has no placement: a photo without a picture, an object that was never placed.
    virtual bool GetInfo(tagTransInfo* info) = 0;
    // A layer writes back what its image limit made of the wish.
    virtual bool SetInfo(tagTransInfo* info) = 0;
    // Layers only: where the photo's own pixels lie on the display.
    virtual bool GetInfoToContext(tagTransInfo* info) = 0;

    virtual bool CanMove() = 0;
    virtual bool SetCanMove(bool on) = 0;
    // In display pixels.
    virtual void MoveBy(const __tag_point* offset) = 0;

    // How far ZoomBy may go: an object in page sizes, a photo in its own size.
    virtual double GetZoomInLevel() = 0;
    virtual bool SetZoomInLevel(double level) = 0;
    virtual double GetZoomOutLevel() = 0;
    virtual bool SetZoomOutLevel(double level) = 0;
    virtual bool CanResize() = 0;
    virtual bool SetCanResize(bool on) = 0;
    virtual bool CanZoomBy(double factor) = 0;
    virtual void ZoomBy(double factor) = 0;

    virtual bool CanRotate() = 0;
    virtual bool SetCanRotate(bool on) = 0;
    // Counter-clockwise.
    virtual void Rotate(int32_t degrees) = 0;
    virtual bool CanSkew() = 0;

    virtual PEOperateStyle GetOperateStyle() = 0;
    virtual void SetOperateStyle(PEOperateStyle style) = 0;
    // In paper pixels.
    virtual bool SetOperateFreePoint(const tagDPOINT* point) = 0;

protected:
    ~ITransform() = default;
};

// The content of an object: a photo, a text, a gradient or tiles. What a kind does not have answers false or 0.
class ILayer : public IDataProvider {
public:
    ILayer* Copy() override = 0;
    virtual ITransform* RetainITransform() = 0;
    // Null for what is no text.
    virtual IText* RetainIText() = 0;
    virtual IObject* RetainParentObj() = 0;

    // Null without a file. A path is taken as given, also when no such file exists. A new picture is fitted out.
    virtual const char16_t* GetFSRef() = 0;
    virtual bool SetFSRef(const char16_t* path) = 0;
    virtual PEPathType GetPathType() = 0;
    virtual bool SetPathType(PEPathType type) = 0;
    // The layer owns the stream from now on, and answers the previous one for the caller to close. A stream is not
    // saved.
    virtual MStreamHandle SetStream(MStreamHandle stream) = 0;
    virtual MStreamHandle GetStream() = 0;

    virtual bool FlipHorizontal() = 0;
    virtual bool FlipVertical() = 0;
    virtual bool FlipClear() = 0;

    // The picture's pixels as they are stored.
    virtual bool GetOriginSize(__tag_size* size) = 0;
    virtual bool GetDspBounds(__tag_rect* bounds) = 0;
    virtual bool GetDspBoundsNoLimitation(__tag_rect* bounds) = 0;
    virtual bool GetDRect(tagDRECT* bounds) = 0;
    // With the limit on, a photo never uncovers its mask.
    virtual bool IsLimited() = 0;
    virtual void SetLimit(bool on) = 0;
    // The extent that tiles fill.
    virtual bool GetFrameSize(__tag_size* size) = 0;
    virtual bool SetFrameSize(const __tag_size* size) = 0;

    virtual uint8_t GetOpacity() = 0;
    virtual bool SetOpacity(uint8_t opacity) = 0;
    virtual bool CanChgOpacity() = 0;
    virtual bool SetCanChgOpacity(bool on) = 0;
    virtual bool ValidUI() = 0;

    // Also false when the photo is fitted so already.
    virtual bool FitIn() = 0;
    virtual bool IsFitIn() = 0;
    virtual bool FitOut() = 0;
    virtual bool IsFitOut() = 0;
    virtual bool AutoRotate() = 0;
    virtual bool SetAutoRotate(bool on) = 0;
    virtual PE_LAYER_STYLE GetLayerStyle() = 0;
    virtual bool SetLayerStyle(PE_LAYER_STYLE style) = 0;
    // Turns are applied, mirrored orientations are not.
    virtual bool UseExifOrientation() = 0;
    virtual bool SetExifOrientation(bool on) = 0;
    virtual FILTER_TYPE GetFilter() = 0;
    virtual void SetFilter(FILTER_TYPE filter) = 0;

    // The whole photo at any size, into a bitmap that stays the caller's and must live until the last step.
    virtual Result GetFastZoomedOriginalDataSizePreferred(int32_t* width, int32_t* height) = 0;
    virtual Result GetZoomedOriginalDataStart(int32_t width, int32_t height, MBITMAP* bitmap, bool fast) = 0;
    virtual Result GetZoomedOriginalDataDoStep() = 0;

    // Places a fitted photo around its faces, once for each photo. The second asks the project's detector.
    virtual void AdjustLayoutBasedonFD(const __tag_rect* faces, int32_t count) = 0;
    virtual Result AdjustLayoutBasedonFacesDoStep() = 0;

    // A photo of the user, not a picture of the template.
    virtual bool SetUserImage(bool on) = 0;
    virtual bool IsUserImage() = 0;
    // Stands for the size of a user's photo that is not there.
    virtual bool SetDesignedUserImageOrigSize(int32_t width, int32_t height) = 0;

protected:
    ~ILayer() = default;
};

// The shape that cuts an object's layer: a rectangle, an oval, a picture or tiles.
class IMask : public IDataProvider {
public:
    IMask* Copy() override = 0;
    virtual ITransform* RetainITransform() = 0;
    virtual IObject* RetainParentObj() = 0;

    virtual const char16_t* GetFSRef() = 0;
    virtual bool SetFSRef(const char16_t* path) = 0;
    virtual PEPathType GetPathType() = 0;
    virtual bool SetPathType(PEPathType type) = 0;
    virtual bool GetOriginSize(__tag_size* size) = 0;

    virtual bool GetDspBounds(__tag_rect* bounds) = 0;
    virtual bool GetDRect(tagDRECT* bounds) = 0;
    virtual bool GetFrameSize(__tag_size* size) = 0;
    virtual bool SetFrameSize(const __tag_size* size) = 0;
    // The placement, grown by border and feather.
    virtual bool GetExtInfo(tagTransInfo* info) = 0;

    // In the object's units. With a border, a rectangle or oval is only its outline.
    virtual double GetBorder() = 0;
    virtual bool SetBorder(double width) = 0;
    virtual bool GetRoundRectDx(double* radius) = 0;
    virtual bool SetRoundRectDx(double radius) = 0;
    virtual bool GetRoundRectDy(double* radius) = 0;
    virtual bool SetRoundRectDy(double radius) = 0;
    virtual PE_LAYER_STYLE GetMaskStyle() = 0;
    virtual bool SetMaskStyle(PE_LAYER_STYLE style) = 0;

protected:
    ~IMask() = default;
};

// A text layer's second handle. Its Copy answers the copy's ILayer.
class IText : public IDataProvider {
public:
    // -1 for an empty text, and for the sample text of a placeholder.
    virtual int32_t GetText(char16_t* buffer, int32_t units) = 0;
    // Leading blanks are dropped, and an empty text brings the sample text back. Without a text factory in the context
    // the text is stored, and the answer is false.
    virtual bool SetText(const char16_t* text) = 0;
    virtual bool SetPlaceholderText(const char16_t* sample) = 0;

    virtual uint32_t GetColor() = 0;  // 0xRRGGBB
    virtual bool SetColor(uint32_t color) = 0;
    virtual bool GetFont(tagPEFont* font) = 0;
    virtual bool SetFont(const tagPEFont* font) = 0;

    virtual bool BAutoWrap() = 0;
    virtual bool UseAutoWrap(bool on) = 0;
    // The text lies in a box of wrap width by limit height around the object's origin.
    virtual bool BBoundsText() = 0;
    virtual bool UseBoundsText(bool on) = 0;
    virtual int32_t GetWrapWidth() = 0;
    virtual bool SetWrapWidth(int32_t width) = 0;
    virtual int32_t GetLimitHeight() = 0;
    virtual bool SetLimitHeight(int32_t height) = 0;

    // Out of reach from here, whatever the layer holds.
    virtual bool GetShadow(tagShadowParam*) { return false; }
    virtual bool SetShadow(const tagShadowParam*) { return false; }
    virtual bool BShadow() { return false; }
    virtual bool UseShadow(bool) { return false; }
    virtual bool GetGradient(tagGrandientParam*) { return false; }
    virtual bool SetGradient(const tagGrandientParam*) { return false; }
    virtual bool BGradient() { return false; }
    virtual bool UseGradient(bool) { return false; }
    virtual int32_t GetMaxStrLen() { return 0; }
    virtual VERTALIGN GetVertAlign() { return kVertAlignMiddle; }
    virtual bool SetVertAlign(VERTALIGN) { return false; }
    virtual int32_t GetFirstLineHeight() { return 0; }
    virtual int32_t GetTotalLineHeight() { return 0; }

protected:
    ~IText() = default;
};

// A frame: one layer cut by one mask, with children on top. Or a PL object, which shows a page instead.
class IObject : public IElement {
public:
    IObject* Copy() override = 0;
    virtual ITransform* RetainITransform() = 0;
    // The outermost page above, and the nearest: they differ on a PL page.
    virtual IPage* RetainPage() = 0;
    virtual IPage* RetainFirstPage() = 0;
    // Null when the parent is a page.
    virtual IObject* RetainParentObj() = 0;

    virtual IMask* RetainMask() = 0;
    virtual ILayer* RetainLayer() = 0;
    // When they answer true, these two TAKE OVER the caller's reference. False for null, and for one that an object
    // holds already. They ask no lock.
    virtual bool SetLayer(ILayer* layer) = 0;
    virtual bool SetMask(IMask* mask) = 0;

    // Visible and enabled: only when all above are too. A disabled object is drawn, and cannot be hit.
    virtual bool IsVisible() = 0;
    virtual bool Show(bool on) = 0;
    virtual bool CanShowHide() = 0;
    virtual bool SetCanShowHide(bool on) = 0;
    virtual bool IsEnable() = 0;
    virtual bool Enable(bool on) = 0;
    virtual uint8_t GetOpacity() = 0;
    virtual bool SetOpacity(uint8_t opacity) = 0;
    virtual bool CanChgOpacity() = 0;
    virtual bool SetCanChgOpacity(bool on) = 0;

    // The colour that fills the mask behind the layer while it is in use: 0xBBGGRR, like those of shadows.
    virtual uint32_t GetPadding() = 0;
    virtual bool SetPadding(uint32_t color) = 0;
    virtual bool CanChgPadding() = 0;
    virtual bool SetCanChgPadding(bool on) = 0;
    virtual bool IsUsePadding() = 0;
    virtual bool UsePadding(bool on) = 0;

    // Among its siblings. One step passes the next visible one. The permission is only stored.
    virtual bool BringToFront() = 0;
    virtual bool SendToBack() = 0;
    virtual bool BringForward() = 0;
    virtual bool SendBackward() = 0;
    virtual bool CanChgZorder() = 0;
    virtual bool SetCanChgZorder(bool on) = 0;

    // Like inserting and removing a child, but it keeps its place on the page. The permission is only stored.
    virtual bool Attach(IObject* child) = 0;
    virtual bool Detach(IObject* child) = 0;
    virtual bool CanAttach() = 0;
    virtual bool SetCanAttach(bool on) = 0;

    // With the drop shadow; without it; the bare frame.
    virtual bool GetDspBounds(__tag_rect* bounds) = 0;
    virtual bool GetExactDspBounds(__tag_rect* bounds) = 0;
    virtual bool GetDspCoreBounds(__tag_rect* bounds) = 0;
    // Of the mask, or else of the layer; of a PL object its frame.
    virtual bool GetDBoundRect(tagDRECT* bounds) = 0;
    // The object's matrix times all above it: up to the display, or up to the paper.
    virtual bool GetRTTransInfo(tagTransInfo* info, bool toDisplay) = 0;

    // Null takes the drop shadow away. An inner shadow needs a mask. The shadow masks are 8 bits over the shadow's
    // bounds.
    virtual bool GetDropShadow(tagShadowParam* shadow) = 0;
    virtual bool SetDropShadow(const tagShadowParam* shadow) = 0;
    virtual bool BeDropShadow() = 0;
    virtual bool GetDropShadowDspBounds(__tag_rect* bounds) = 0;
    virtual bool GetDropShadowMask(MBITMAP* mask) = 0;
    virtual bool GetInnerShadow(tagShadowParam* shadow) = 0;
    virtual bool SetInnerShadow(const tagShadowParam* shadow) = 0;
    virtual bool BeInnerShadow() = 0;
    virtual bool UseInnerShadow(bool on) = 0;
    virtual bool GetInnerShadowDspBounds(__tag_rect* bounds) = 0;
    virtual bool GetInnerShadowMask(MBITMAP* mask) = 0;

    virtual bool BePLObject() = 0;
    // The size of the frame, which is the paper of the PL page.
    virtual bool GetPLSize(__tag_size* size) = 0;
    virtual bool SetPLSize(const __tag_size* size) = 0;
    virtual IPage* RetainPLPage() = 0;
    // Null takes the page away. False for a page that another object shows, or that holds this object. A page of a
    // project's page list is accepted; remove it from there afterwards.
    virtual bool SetPLPage(IPage* page) = 0;
    virtual PE_PLOBJ_SELECTTYPE GetPLObjSelType() = 0;
    virtual bool SetPLObjSelType(PE_PLOBJ_SELECTTYPE type) = 0;
    virtual PE_PLOBJ_CLIPTYPE GetPLObjClipType() = 0;
    virtual bool SetPLObjClipType(PE_PLOBJ_CLIPTYPE type) = 0;

    virtual PEObjSelectType GetSelType() = 0;
    virtual bool SetSelType(PEObjSelectType type) = 0;
    virtual PEObjectType GetObjectType() = 0;
    virtual void SetObjectType(PEObjectType type) = 0;
    virtual bool BePlaceholder() = 0;
    virtual void SetPlaceholder(bool on) = 0;

    // For photos only.
    virtual bool CreateHeroImage(const tagHeroImageInfo* info) = 0;
    virtual bool ExportUserImage(tagUserImageInfo* info) = 0;

protected:
    ~IObject() = default;
};

// Paper, bleed and display size are not saved: whoever loads a project gives them to its pages.
class IPage : public IElement {
public:
    IPage* Copy() override = 0;
    // Null for a page in no project.
    virtual IProject* RetainProject() = 0;
    // The object that shows this page, if it is a PL page.
    virtual IObject* RetainPLObject() = 0;

    // From the space of the page's objects to the paper, and to the display.
    virtual bool GetTransInfo(tagTransInfo* info) = 0;
    virtual bool GetDspTransInfo(tagTransInfo* info) = 0;

    // Only a fixed page takes a design size. It becomes the paper's too.
    virtual bool GetDesignSize(__tag_size* size) = 0;
    virtual bool SetDesignSize(const __tag_size* size) = 0;
    // The objects are laid out for the new paper.
    virtual bool GetPaperInfo(tagPaperInfo_v2* paper) = 0;
    virtual bool SetPaperInfo(const tagPaperInfo_v2* paper) = 0;
    virtual ScalMode GetScalableMode() = 0;
    virtual bool SetScalableMode(ScalMode mode) = 0;
    // Without an array it stores the count; answers how many there are, or were copied.
    virtual int32_t GetDesignSizeInfo(tagPDSParam* sizes) = 0;
    // True when the list changed. Sizes of about the same ratio count as one.
    virtual bool InsertDesignSize(const tagPDSParam* sizes) = 0;
    virtual bool RemoveDesignSize(const tagPDSParam* sizes) = 0;

    // The selection, at any depth. Null clears it.
    virtual IObject* RetainCurObject() = 0;
    virtual void SetCurObject(IObject* object) = 0;
    // The foremost and deepest object under a point in display pixels.
    virtual IObject* FindObjByPtRetain(const __tag_point* point) = 0;

    virtual int32_t GetDescription(char16_t* buffer, int32_t units) = 0;
    virtual bool SetDescription(const char16_t* text) = 0;

    // A page has no pixels before it has a display size.
    virtual void GetDisplaySize(int32_t* width, int32_t* height) = 0;
    virtual void SetDisplaySize(int32_t width, int32_t height) = 0;
    virtual bool SetDataOutputMode(PEPageDataOutputMode mode) = 0;
    // Whether placeholders are shown: 1 at first, or 0.
    virtual void ChangeDisplayMode(bool showPlaceholders) = 0;
    virtual int32_t GetDisplayMode() = 0;

    // Writes the page at width x height, or a part of that, as a JPEG without its placeholders. The destination is a
    // file or a stream; after a failure an old file is whole. A running request is cancelled: whoever waited asks
    // again.
    virtual bool Save(int32_t width, int32_t height, const __tag_rect* part, PEMedium kind, uint32_t format,
                      const void* destination, uint32_t quality) = 0;
    // The same in steps. SaveEnd follows in every case.
    virtual bool SaveStart(int32_t width, int32_t height, const __tag_rect* part, PEMedium kind, uint32_t format,
                           const void* destination, uint32_t quality) = 0;
    virtual Result SaveDostep() = 0;
    virtual void SaveEnd() = 0;

    // One step of placing the user's photos around their faces.
    virtual Result AdjustLayoutBasedonFacesDoStep() = 0;

protected:
    ~IPage() = default;
};

// The renderer's context and the settings that all nodes made for it share. They keep it alive.
class IPEContext : public IPEType {
public:
    IPEContext* Copy() override = 0;
    // Counts only before the context's first use.
    virtual bool SetMemContext(MMemContext memory) = 0;
    // How many pages of a project keep their pixels.
    virtual bool GetPageCacheNum(int32_t* count) = 0;
    virtual bool SetPageCacheNum(int32_t count) = 0;
    // Not owned. Only texts that are loaded after this are drawn, and it must outlive them.
    virtual bool SetITextRendererFactory(TextEngine::ITextRendererFactory* factory) = 0;
    virtual TextEngine::ITextRendererFactory* GetITextRendererFactory() = 0;
    // Each layer has its own switch; this one changes nothing.
    virtual bool EnableExifOrientation(bool) { return false; }
    virtual bool IsExifOrientationEnabled() { return true; }

protected:
    ~IPEContext() = default;
};

struct tagActConfig;
enum ACTION_TYPE : int32_t;

class IProject : public IPEType {
public:
    IProject* Copy() override = 0;
    virtual IPEContext* RetainPEContext() = 0;
    virtual const char* GetIdentifier() = 0;
    virtual bool SetIdentifier(const char* name) = 0;

    // After a failure the old file is whole. SaveAs moves the project to the new path, also when it fails.
    virtual bool Save() = 0;
    virtual bool SaveAs(const char16_t* path) = 0;
    virtual const char16_t* GetFSRef() = 0;

    // The page list; PL pages are not in it. They go wherever their page goes.
    virtual int32_t GetPageCount() = 0;
    virtual IPage* RetainPage(int32_t index) = 0;
    // Before the index; -1 or the count appends. False while the page stands in a page list.
    virtual bool InsertPage(int32_t index, IPage* page) = 0;
    virtual IPage* RemovePageRetain(int32_t index) = 0;
    virtual bool RemovePage(IPage* page) = 0;
    virtual IPage* FindPageByIDRetain(const char* name) = 0;

    // As an element's.
    virtual int32_t GetPropertyString(const char16_t* key, char16_t* buffer, int32_t units) = 0;
    virtual bool SetPropertyString(const char16_t* key, const char16_t* value) = 0;
    virtual int32_t GetPropertySection(char16_t* buffer, int32_t units) = 0;
    virtual bool SetPropertySection(const char16_t* lines) = 0;
    virtual int32_t GetDescription(char16_t* buffer, int32_t units) = 0;
    virtual bool SetDescription(const char16_t* text) = 0;

    virtual bool IsLocked() = 0;
    virtual bool IsLockFlagOn() = 0;
    virtual void Lock(bool on) = 0;
    virtual FILTER_TYPE GetFilter() = 0;
    virtual void SetFilter(FILTER_TYPE filter) = 0;

    // Where the objects of type kUserImageObject lie; null without any. The caller frees it with UtilStrFree.
    virtual char16_t* GetAnimationJson(const tagAnimationJsonParam* space) = 0;

    // One step of the oldest open request of any page. It never answers kFinished: ask IsReady, or step the page.
    virtual bool PrepareForDoStep() = 0;
    virtual Result DoStep() = 0;
    // Not owned.
    virtual bool SetFaceDetector(IFileFaceDetector* detector) = 0;

    // The document keeps no history: editing commands hand out their own undo nodes.
    virtual Result UR_Config(tagActConfig*) { return kBadArgument; }
    virtual Result UR_Snapshot() { return kBadArgument; }
    virtual bool UR_CanUndo() { return false; }
    virtual bool UR_CanRedo() { return false; }
    virtual Result UR_Undo() { return kBadArgument; }
    virtual Result UR_Redo() { return kBadArgument; }
    virtual void UR_Clear() {}
    virtual Result UR_Cancel() { return kBadArgument; }
    virtual Result UR_PushAction(void*) { return kBadArgument; }
    virtual void UR_SetCallBack(int32_t (*)(ACTION_TYPE, void*, void*), void*) {}

protected:
    ~IProject() = default;
};

// --- Making. Projects, pages, texts and drawn masks come only from files, or as copies.

IPEContext* PE_CreateContext();
// A null context stands for a new one. Relative pictures resolve only below an absolute path. No photo is opened.
IProject* PE_LoadProject(IPEContext* context, const char16_t* path);
IObject* PE_CreateObject(IPEContext* context);
// From a file, or from a stream that the layer then owns.
ILayer* PE_CreateImageLayer(IPEContext* context, PEMedium kind, const void* source);
// From a file only.
IMask* PE_CreateImageMask(IPEContext* context, PEMedium kind, const void* source);

// --- Faces in a JPEG or PNG file: at most five, in the pixels of the photo as it is stored.

using FaceDetectHandle = struct _tagFD_DOSTEP_INFO*;

// How many were written; 0 also after a failure.
int32_t PE_FaceDetect(const char16_t* path, __tag_rect* faces, int32_t capacity);
// The same in steps. The array and the count must live until the last one, which fills them.
FaceDetectHandle PE_FaceDetectStart(const char16_t* path, __tag_rect* faces, int32_t capacity, int32_t* count);
Result PE_FaceDetectDostep(FaceDetectHandle detection);
void PE_FaceDetectEnd(FaceDetectHandle detection);

}  // namespace ProjectEngine
