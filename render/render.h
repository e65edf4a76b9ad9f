#pragma once

// The page renderer: turns a tree of pages, containers, layers and masks into pixels, in steps.
//
// Ask an object for a region (`Request`), step it or its album until it reports (`OnDataReady`, `IsReady`), then read
// any part of the region (`Get`). A request in DRM_HQ_ONLY to a page always ends ready: what cannot be read is left
// out.
//
// Who owns what: objects have no reference count. What a PA_...Create or PA_...Copy makes lives until its
// PA_...Destroy, in any order: an object that is destroyed leaves its parent, its album and its children. Only the
// context must outlive all that was made for it. With children deletion on, a parent also destroys what it holds.
// Observers are not owned, and leave before they die.
//
// Threads: one at a time for a context and all its objects. Observers are called on the thread that steps. They may
// request, cancel, change objects and remove themselves, but destroy nothing that is being stepped.
//
// Interfaces inherit virtually: the way down from IRenderObj is dynamic_cast.

#include "imagelib/pixels/mbitmap.h"
#include "platform/result.h"
#include "platform/types.h"
#include "render/matrix.h"

namespace TextEngine {
class ITextRendererFactory;
}

namespace DozezUveraEngine {

// In context pixels, the space that the matrix of a tree's root leads into.
using _tagDATA_REGION = __tag_rect;

enum DataQuality : int32_t {
    DQ_HIGH = 1,
    DQ_FAST = 2,  // data of high quality serve too
};

enum DataRequestMode : int32_t {
    DRM_HQ_ONLY = 1,
    DRM_FAST_ONLY = 2,
    DRM_FAST_THEN_HQ = 3,  // reports twice, unless the fast data are of high quality already
};

enum ShadowType : int32_t { kDropShadow = 0, kInnerShadow = 1 };

// In the object's own units. Shadow and padding colours are drawn as 0x00BBGGRR.
struct _tagSHADOW_PARAM {
    uint32_t feather;
    uint32_t color;
    int32_t x, y;
    uint32_t opacity;  // 0 to 255
    friend bool operator==(const _tagSHADOW_PARAM&, const _tagSHADOW_PARAM&) = default;
};

enum ObjectType : int32_t { kPageObject = 0, kContainerObject = 1, kMaskObject = 2, kLayerObject = 3 };
enum LayerType : int32_t { kPhotoLayer = 0, kTextLayer = 1, kCompositeLayer = 3, kTiledLayer = 4 };
enum MaskType : int32_t { kFileMask = 0, kDrawnMask = 1, kCompositeMask = 4, kTiledMask = 5 };

enum TileStyle : int32_t {
    kTileBothWays = 1,
    kTileOneRow = 2,     // centred in the frame
    kTileOneColumn = 3,  // likewise
};

class IDataProvider;

class IDataObserver {
public:
    virtual void OnDataReady(IDataProvider* provider) = 0;
    virtual void OnDataUpdated(IDataProvider* provider, const __tag_rect* rect) = 0;

protected:
    ~IDataObserver() = default;
};

// Pages and containers serve 24 bits (0x16001777, 0x16000777) and draw over what the bitmap holds. Layers serve these
// and 32 bits (0x37001777), and beside them a mask; masks serve 8 bits (0x64001000).
class IDataProvider {
public:
    virtual Result AddObserver(IDataObserver* observer) = 0;
    virtual Result RemoveObserver(IDataObserver* observer) = 0;
    virtual bool IsSupported(uint32_t colorId) = 0;
    // Not 0 when Get would succeed.
    virtual int32_t IsReady(const _tagDATA_REGION* region, DataQuality quality, uint32_t colorId) = 0;
    virtual Result Request(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId) = 0;
    // Layers only; the others answer 3.
    virtual Result Request(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId,
                           uint32_t maskColorId) = 0;
    virtual Result CancelRequest() = 0;
    // 0 while work remains, kFinished at the end.
    virtual Result PrepareDoStep() = 0;
    // The bitmap's first pixel is the region's corner. A page answers 4 when it had to leave something out for lack of
    // memory: the rest is drawn, and the same request is worth making again.
    virtual Result Get(const _tagDATA_REGION* region, MBITMAP* bitmap, DataQuality quality) = 0;

protected:
    ~IDataProvider() = default;
};

// A rectangle around its origin, 1 x 1 at first, that its matrix places in the parent. The matrix is all zeros at
// first. Children are painted in their order, the last one on top.
class IRenderObj : public virtual IDataProvider {
public:
    virtual Result SetSize(double width, double height) = 0;
    virtual Result GetSize(double* width, double* height) = 0;
    virtual Result SetMatrix(const _tagMATRIX* matrix) = 0;
    virtual Result GetMatrix(_tagMATRIX* matrix) = 0;
    virtual Result GetMatrixToContext(_tagMATRIX* matrix) = 0;
    // Whether it has something to show: a file, a text.
    virtual bool IsValid() = 0;
    virtual Result SetVisible(bool visible) = 0;
    // Only when all above it are visible too.
    virtual bool IsVisible() = 0;
    virtual Result SetOpacity(int32_t opacity) = 0;  // 0 to 255
    virtual int32_t GetOpacity() = 0;
    virtual Result ChangeChildZOrder(IRenderObj* child, int32_t delta) = 0;
    // Only containers draw shadows.
    virtual Result EnableShadow(ShadowType type, bool enable) = 0;
    virtual Result SetShadowParam(ShadowType type, const _tagSHADOW_PARAM* shadow) = 0;
    // In context pixels. "Exact" leaves out the drop shadow; "NoLimitation" is not cut to the parent.
    virtual Result GetBoundingBox(__tag_rect* box) = 0;
    virtual Result GetExactBoundingBox(__tag_rect* box) = 0;
    virtual Result GetBoundingBoxNoLimitation(__tag_rect* box) = 0;
    virtual Result GetExactBoundingBoxNoLimitation(__tag_rect* box) = 0;
    virtual ObjectType GetType() = 0;
    // A container's layer, mask and sub-page have it as their parent, but do not count as its children.
    virtual int32_t GetChildrenCount() = 0;
    virtual IRenderObj* GetFirstChild() = 0;
    virtual IRenderObj* GetLastChild() = 0;
    virtual IRenderObj* GetNextSibling() = 0;
    virtual IRenderObj* GetPreviousSibling() = 0;
    virtual IRenderObj* GetParent() = 0;

protected:
    ~IRenderObj() = default;
};

// --- Layers

class ILayer : public virtual IRenderObj {
public:
    virtual LayerType GetLayerType() = 0;
    // A side road of photo layers, 3 for the others: the whole picture at any size, into a bitmap that stays the
    // caller's and must live until the last step.
    virtual Result GetFastZoomedOriginalDataSizePreferred(int32_t* width, int32_t* height) = 0;
    virtual Result GetZoomedOriginalDataStart(int32_t width, int32_t height, MBITMAP* bitmap, bool fast) = 0;
    virtual Result GetZoomedOriginalDataDoStep() = 0;

protected:
    ~ILayer() = default;
};

class IFileLayer : public virtual ILayer {
public:
    // A file that is not there answers 0 and changes nothing.
    virtual Result SetFilePath(const char* path) = 0;
    // Null when the source is not a path.
    virtual const char* GetFilePath() = 0;
    // A stream that is not owned must stay open while the layer has it.
    virtual Result SetStream(MStreamHandle stream, bool owned) = 0;
    virtual Result GetOriSize(int32_t* width, int32_t* height) = 0;

protected:
    ~IFileLayer() = default;
};

// The text's extent is stretched over the layer.
class ITextLayer : public virtual ILayer {
public:
    enum TextAlignment : int32_t { kAlignLeft = 0, kAlignRight = 1, kAlignCenter = 2 };
    static constexpr uint32_t kBold = 1, kItalic = 2, kUnderline = 4;
    struct GRADIENT_PARAM {
        uint32_t words[6];
        friend bool operator==(const GRADIENT_PARAM&, const GRADIENT_PARAM&) = default;
    };

    virtual Result SetText(const char* utf8) = 0;
    // The text wraps when this or bounds text is on, and both a width and a height are set.
    virtual Result EnableAutoWrap(bool enable) = 0;
    virtual bool IsAutoWrapEnabled() = 0;
    virtual Result SetAutoWrapWidth(int32_t width) = 0;
    virtual Result SetAlignment(TextAlignment alignment) = 0;
    virtual Result SetFontColor(uint32_t color) = 0;  // 0xRRGGBB
    virtual Result SetFontFace(const char* face) = 0;
    virtual Result SetFontStyle(uint32_t style) = 0;
    virtual Result SetFontSize(int32_t size) = 0;
    // For a text that doesn't fit its box, and for one that would lose words even so. 0: it loses them.
    virtual Result SetSmallestFontSize(int32_t size, int32_t lastResort) = 0;
    // These three are stored, and not drawn.
    virtual Result SetBgColor(uint32_t color) = 0;
    virtual Result SetShadowTextParam(double blur, double offsetX, double offsetY, uint32_t color) = 0;
    virtual Result SetGradientTextParam(const GRADIENT_PARAM* gradient) = 0;
    virtual Result EnableBoundsText(bool enable) = 0;
    virtual bool IsBoundsTextEnabled() = 0;
    virtual Result SetLimitedHeight(int32_t height) = 0;
    // 5 while the context has no text renderer factory.
    virtual Result GetTextExtent(double* width, double* height) = 0;

protected:
    ~ITextLayer() = default;
};

// The picture is repeated at its own size over a frame of so many pixels, and the frame is stretched over the layer.
class ITileImageLayer : public virtual ILayer {
public:
    using TileStyle = DozezUveraEngine::TileStyle;
    virtual Result SetFilePath(const char* path) = 0;
    virtual Result GetOriSize(int32_t* width, int32_t* height) = 0;
    virtual Result SetTileStyle(TileStyle style) = 0;
    virtual Result SetFrameSize(int32_t width, int32_t height) = 0;

protected:
    ~ITileImageLayer() = default;
};

// Can be made, and draws nothing.
class ICompositeLayer : public virtual ILayer {
public:
    virtual Result AddLayer(ILayer* layer) = 0;
    virtual Result RemoveLayer(ILayer* layer) = 0;

protected:
    ~ICompositeLayer() = default;
};

// --- Masks

class IMask : public virtual IRenderObj {
public:
    virtual MaskType GetMaskType() = 0;
    // In the parent's units. Above 0, a drawn mask is only its outline, that wide and inside its edge.
    virtual Result SetBorder(double border) = 0;

protected:
    ~IMask() = default;
};

// The grey of a picture; without a file, a rectangle.
class IFileMask : public virtual IMask {
public:
    // A file that is not there answers 0 and changes nothing.
    virtual Result SetFilePath(const char* path) = 0;
    virtual Result GetOriSize(int32_t* width, int32_t* height) = 0;

protected:
    ~IFileMask() = default;
};

class IOvalMask : public virtual IMask {
protected:
    ~IOvalMask() = default;
};

class IRectangleMask : public virtual IMask {
public:
    // In the parent's units.
    virtual Result SetCornerRadius(double radiusX, double radiusY) = 0;

protected:
    ~IRectangleMask() = default;
};

class ITileImageMask : public virtual IMask {
public:
    using TileStyle = DozezUveraEngine::TileStyle;
    virtual Result SetFilePath(const char* path) = 0;
    virtual Result GetOriSize(int32_t* width, int32_t* height) = 0;
    virtual Result SetTileStyle(TileStyle style) = 0;
    virtual Result SetFrameSize(int32_t width, int32_t height) = 0;

protected:
    ~ITileImageMask() = default;
};

// Can be made, and covers nothing.
class ICompositeMask : public virtual IMask {
public:
    virtual Result AddMask(IMask* mask) = 0;
    virtual Result RemoveMask(IMask* mask) = 0;

protected:
    ~ICompositeMask() = default;
};

// --- The tree. What is put somewhere leaves its old place first; nothing goes below itself.

class IPage;

// One frame: a layer cut by a mask, with padding and shadows, and child containers on top. Or a whole page instead.
class IContainer : public virtual IRenderObj {
public:
    // Fills the mask behind the layer.
    virtual Result SetPadding(bool enable, uint32_t color) = 0;
    // An added child may stick out of its parent; an inserted one keeps its limit, which is on at first.
    virtual Result AddContainer(IContainer* child) = 0;
    virtual Result RemoveContainer(IContainer* child) = 0;
    virtual Result InsertContainer(IContainer* child, int32_t index) = 0;
    // Null takes the present one away.
    virtual Result SetMask(IMask* mask) = 0;
    virtual Result SetLayer(ILayer* layer) = 0;
    virtual Result SetPage(IPage* page) = 0;
    virtual IMask* GetMask() = 0;
    virtual ILayer* GetLayer() = 0;
    virtual IPage* GetPage() = 0;
    virtual Result GetShadowBoundingBox(ShadowType type, __tag_rect* box) = 0;
    // The shadow's coverage over that box, into 8 bits.
    virtual Result GetShadowMask(ShadowType type, MBITMAP* mask) = 0;

protected:
    ~IContainer() = default;
};

class IPage : public virtual IRenderObj {
public:
    // -1 outside an album.
    virtual int32_t GetPageIndex() = 0;
    virtual Result SetPadding(bool enable, uint32_t color) = 0;
    // As a container's.
    virtual Result AddContainer(IContainer* container) = 0;
    virtual Result RemoveContainer(IContainer* container) = 0;
    virtual Result InsertContainer(IContainer* container, int32_t index) = 0;
    // A page makes no output data itself (0x80001); it only writes what it has read.
    virtual Result SetPageOutputRegion(const _tagDATA_REGION* region) = 0;
    virtual Result SetPageOutputFileFormat(uint32_t format) = 0;
    virtual Result WritePageOutputData(const char* path) = 0;
    virtual Result ReadPageOutputData(const char* path) = 0;

protected:
    ~IPage() = default;
};

// The album. Of its pages only those last asked for keep their pixels and their photos open.
class IDozezUvera {
public:
    virtual bool AddPage(IPage* page) = 0;
    virtual bool InsertPage(int32_t index, IPage* page) = 0;
    virtual bool RemovePage(IPage* page) = 0;
    virtual IPage* GetPage(int32_t index) = 0;
    virtual IPage* GetFirstPage() = 0;
    virtual IPage* GetLastPage() = 0;
    virtual IPage* GetNextPage(IPage* page) = 0;
    virtual IPage* GetPreviousPage(IPage* page) = 0;
    virtual int32_t GetPageCount() = 0;
    virtual Result PrepareForDoStep() = 0;
    // One step of the oldest open page request in the context. 0 also when there is none: never kFinished.
    virtual Result DoStep() = 0;

protected:
    ~IDozezUvera() = default;
};

class IPAContext {
public:
    virtual Result SetChildrenDeletion(bool on) = 0;  // off at first
    virtual bool GetChildrenDeletion() = 0;
    virtual MMemContext GetMemContext() = 0;
    // How many pages of an album keep their pixels: 6 at first, and 1 means all.
    virtual int32_t GetPageCacheNum() = 0;
    virtual Result SetPageCacheNum(int32_t count) = 0;
    // Not owned; it must outlive the text layers.
    virtual Result SetITextRendererFactory(TextEngine::ITextRendererFactory* factory) = 0;
    virtual TextEngine::ITextRendererFactory* GetITextRendererFactory() = 0;

protected:
    ~IPAContext() = default;
};

// --- Making and ending. 2 for a null argument, 4 without memory.
// A copy has the settings and the source of its original, and none of what that holds, no parent and no observers.

Result PA_ContextCreate(MMemContext memory, IPAContext** context);
Result PA_ContextDestroy(IPAContext* context);

Result PA_DodivCreate(IPAContext* context, IDozezUvera** album);
Result PA_DodivCopy(IDozezUvera* source, IDozezUvera** copy);
Result PA_DodivDestroy(IDozezUvera* album);

Result PA_PageCreate(IPAContext* context, IPage** page);
Result PA_PageCopy(IPage* source, IPage** copy);
Result PA_PageDestroy(IPage* page);

Result PA_ContainerCreate(IPAContext* context, IContainer** container);
Result PA_ContainerCopy(IContainer* source, IContainer** copy);
Result PA_ContainerDestroy(IContainer* container);

Result PA_FileLayerCreate(IPAContext* context, IFileLayer** layer);
Result PA_FileLayerCopy(IFileLayer* source, IFileLayer** copy);
Result PA_FileLayerDestroy(IFileLayer* layer);

Result PA_TextLayerCreate(IPAContext* context, ITextLayer** layer);
Result PA_TextLayerCopy(ITextLayer* source, ITextLayer** copy);
Result PA_TextLayerDestroy(ITextLayer* layer);

Result PA_CompositeLayerCreate(IPAContext* context, ICompositeLayer** layer);
Result PA_CompositeLayerCopy(ICompositeLayer* source, ICompositeLayer** copy);
Result PA_CompositeLayerDestroy(ICompositeLayer* layer);

Result PA_TileImageLayerCreate(IPAContext* context, ITileImageLayer** layer);
Result PA_TileImageLayerCopy(ITileImageLayer* source, ITileImageLayer** copy);
Result PA_TileImageLayerDestroy(ITileImageLayer* layer);

Result PA_FileMaskCreate(IPAContext* context, IFileMask** mask);
Result PA_FileMaskCopy(IFileMask* source, IFileMask** copy);
Result PA_FileMaskDestroy(IFileMask* mask);

Result PA_RectangleMaskCreate(IPAContext* context, IRectangleMask** mask);
Result PA_RectangleMaskCopy(IRectangleMask* source, IRectangleMask** copy);
Result PA_RectangleMaskDestroy(IRectangleMask* mask);

Result PA_OvalMaskCreate(IPAContext* context, IOvalMask** mask);
Result PA_OvalMaskCopy(IOvalMask* source, IOvalMask** copy);
Result PA_OvalMaskDestroy(IOvalMask* mask);

Result PA_TileImageMaskCreate(IPAContext* context, ITileImageMask** mask);
Result PA_TileImageMaskCopy(ITileImageMask* source, ITileImageMask** copy);
Result PA_TileImageMaskDestroy(ITileImageMask* mask);

Result PA_CompositeMaskCreate(IPAContext* context, ICompositeMask** mask);
Result PA_CompositeMaskCopy(ICompositeMask* source, ICompositeMask** copy);
Result PA_CompositeMaskDestroy(ICompositeMask* mask);

}  // namespace DozezUveraEngine
