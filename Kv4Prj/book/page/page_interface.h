#pragma once

// A page of a project, and a page of a book.
//
// A prepared page holds two picture-layout objects, the holders "background" and "foreground" (a cover may have a
// third, "spine"), each with a page of its own. A flat page holds its objects itself, the background at the bottom.
// Rectangles are in pixels of the whole sheet, bleed included.

#include <cstdint>
#include <vector>

#include "Kv4Prj/book/names.h"
#include "Kv4Prj/book/page/graduation.h"
#include "Kv4Prj/book/paper.h"
#include "foundation/quv_string.h"
#include "foundation/unknown.h"
#include "imagelib/pixels/mbitmap.h"

inline constexpr OPR_GUID IID_Kv4BookPage = {
    0x0a4cae9f, 0x61fb, 0x490e, {0xa8, 0x1f, 0x78, 0xc7, 0x3f, 0x37, 0xfd, 0xd3}};

// GetPageType. A book page is told by the start of its identifier; a plain page is always kPageTypeInner.
enum PageType : uint32_t {
    kPageTypeNone = 0,
    kPageTypeInner = 0x20,
    kPageTypeOuterFrontCover = 0x10000001,
    kPageTypeInnerFrontCover = 0x10000002,
    kPageTypeInnerBackCover = 0x10000004,
    kPageTypeOuterBackCover = 0x10000008,
    kPageTypeSpreadCover = 0x10000010,
};

// TestPEPage: what may be done with the page. Each bit adds its conditions.
enum PageTest : uint32_t {
    kPageTestRemove = 0x1,
    kPageTestMove = 0x2,
    kPageTestInsertBefore = 0x4,
    kPageTestAddToBook = 0x8,
    kPageTestEditLayout = 0x10,
    kPageTestNewPageBefore = 0x20,
    kPageTestSmartBookPage = 0x1000,
    kPageTestNotSpreadCover = 0x10000,
};

// The page property "LogoPageFlag".
enum LogoPageFlag : int32_t { kOrdinaryPage = 0, kBlankBeforeLogoPage = 1, kLogoPage = 2 };

// The page property "BgSpreadMode": how the backgrounds cover a spread.
enum BgSpreadMode : int32_t { kBgWholeSpread = 1, kBgLeftHalf = 2, kBgRightHalf = 3, kBgBothHalves = 4 };

// IsNeedShowAssist.
enum AssistKind : int32_t { kAssistNoPhoto = 1, kAssistBlankPage = 2 };

struct IKv4PrjPage : IKvUnknown {
    operator ProjectEngine::IPage*() { return GetPePage(); }
    virtual ProjectEngine::IPage* GetPePage() = 0;
    // The plain project that made this wrapper, or null.
    virtual IKv4Prj* GetParentPrj() = 0;
    // Without a parent: a new wrapper of the page's document.
    virtual IKv4Prj* RetainParentPrj() = 0;
    virtual int32_t Attach(ProjectEngine::IPage* page) = 0;
    virtual int32_t Detach() = 0;
    virtual int32_t IsLocked() = 0;
    virtual void Lock(int32_t lock) = 0;
    // A wrapper of the same kind over a deep copy that is in no project. 0 is success.
    virtual int32_t Clone(IKv4PrjPage** clone) = 0;
    // "C" or the page's number, "3 + 4" on a spread. The answer does not tell success on a book page.
    virtual int32_t GetName(CQuvStringW& name) = 0;
    virtual uint32_t GetPageType() = 0;

    // These only keep the records with the page. The pixel size is the document page's: set it there, between Begin
    // and End of PH::CPrePostSetPaper.
    virtual int32_t SetPaper(const KV4_PAPER& paper) = 0;
    virtual int32_t GetPaper(KV4_PAPER& paper) = 0;
    virtual int32_t SetMargin(const KV4_MARGIN& margin) = 0;
    virtual int32_t GetMargin(KV4_MARGIN& margin) = 0;
    virtual __tag_size GetFullSize() = 0;
    // The sheet less bleed and binding.
    virtual __tag_rect GetRectWithoutBinding() = 0;
    virtual __tag_size GetCutError() = 0;
    // The same less the margins.
    virtual __tag_rect GetForegroundRect() = 0;
    virtual int32_t CalPhotoLayoutMargin() = 0;

    // The holders and their pages; null on a flat page.
    virtual ProjectEngine::IPage* GetForegroundPage() = 0;
    virtual ProjectEngine::IObject* GetForegroundObj() = 0;
    virtual ProjectEngine::IPage* GetBackgroundPage() = 0;
    virtual ProjectEngine::IObject* GetBackgroundPlObj() = 0;
    virtual ProjectEngine::IPage* GetSpinePage() = 0;
    virtual ProjectEngine::IObject* GetSpinePlObj() = 0;

    // Only what lies directly in the foreground or the background.
    virtual int32_t RemoveObj(IKvPrjObjBase* object) = 0;
    // The foreground from the bottom up, then the background. This query and the others of a list append to it and
    // answer how many they added.
    virtual int32_t QueryAllObjs(KvObjectList& objects) = 0;
    virtual IKvPrjObjBase* QueryCurObj() = 0;
    virtual int32_t SetCurObj(IKvPrjObjBase* object) = 0;
    virtual int32_t CanAddObjs() = 0;
    virtual int32_t PrepareForOut() = 0;
    // The photo cells at any depth, empty ones too.
    virtual int32_t QueryUserImgObjs(KvObjectList& objects) = 0;
    // These two append, and answer the list's size.
    virtual int32_t GetUserImgFiles(std::vector<CQuvStringW>& files) = 0;
    virtual int32_t GetOriginImgFiles(std::vector<CQuvStringW>& files) = 0;
    // No page warns of anything: these add nothing and answer the list's size.
    int32_t QueryLowQualityImgObjs(KvObjectList& objects) { return noWarnings(objects); }
    int32_t QueryUSBDeviceImgObjs(KvObjectList& objects) { return noWarnings(objects); }
    int32_t QueryLostFileObjs(KvObjectList& objects) { return noWarnings(objects); }
    int32_t QueryBeyondSafeRectObjs(KvObjectList& objects) { return noWarnings(objects); }
    int32_t QueryEmptyCellObjs(KvObjectList& objects) { return noWarnings(objects); }
    int32_t QueryWarningImgObjs(KvObjectList& objects) { return noWarnings(objects); }
    virtual int32_t IsPageHaveNoUserImg() = 0;
    // Photo cells and texts.
    virtual int32_t QueryImgTxtObjs(KvObjectList& objects) = 0;
    virtual int32_t IsNeedShowAssist(int32_t kind) = 0;
    // No cell holds a photo.
    virtual int32_t IsPageEmpty(int32_t unused = 0) = 0;
    virtual int32_t TestPEPage(uint32_t tests) = 0;

    // The index -1 appends. The page takes its own reference to the document object.
    virtual int32_t GetFgObjsCount() = 0;
    virtual IKvPrjObjBase* QueryFgObj(int32_t index) = 0;
    virtual int32_t InsertObjInFg(int32_t index, IKvPrjObjBase* object) = 0;
    virtual int32_t RemoveObjInFg(int32_t index) = 0;
    virtual int32_t GetBgObjsCount() = 0;
    virtual IKvPrjObjBase* QueryBgObj(int32_t index) = 0;
    virtual int32_t InsertObjInBg(int32_t index, IKvPrjObjBase* object) = 0;
    virtual int32_t RemoveObjInBg(int32_t index) = 0;

    // The picture that covers the sheet. Of a pair, the second form answers the first and stores the last; without a
    // pair it leaves `second` alone.
    virtual IKvPrjObjBase* QueryBgSpreadObj() = 0;
    virtual IKvPrjObjBase* QueryBgSpreadObjEx(IKvPrjObjBase** second) = 0;
    virtual int32_t UpdateKvBkgObjRect() = 0;
    virtual int32_t GetSupportBgSpreadCount() = 0;
    virtual int32_t InsertBgSpreadObj(IKvPrjObjBase* background, int32_t enable) = 0;
    virtual int32_t InsertBgSpreadObjEx(IKvPrjObjBase* left, IKvPrjObjBase* right, int32_t enable) = 0;

    // Both prepare the page for output and answer what PH::CreatePePageDib makes: null.
    virtual MBITMAP* MergePage(double scale, const __tag_rect* clip, int32_t mode) = 0;
    virtual MBITMAP* MergePage(int32_t width, int32_t height, int32_t fit) = 0;

    // Kept in the page's user data, and so in the file.
    virtual int32_t GetPropInt(const char16_t* key, int32_t defaultValue) = 0;
    virtual double GetPropDouble(const char16_t* key, double defaultValue) = 0;
    virtual CQuvStringW GetPropString(const char16_t* key, const char16_t* defaultText = nullptr) = 0;
    virtual int32_t SetPropInt(const char16_t* key, int32_t value) = 0;
    virtual int32_t SetPropDouble(const char16_t* key, double value) = 0;
    virtual int32_t SetPropString(const char16_t* key, const CQuvStringW& value) = 0;
    virtual int32_t SetPropStruct(const char16_t* key, const void* record, uint32_t size) = 0;
    virtual int32_t GetPropStruct(const char16_t* key, void* record, uint32_t size) = 0;

    virtual ProjectEngine::IObject* GetCurObject() = 0;
    virtual void SetCurObject(ProjectEngine::IObject* object) = 0;
    // Takes the photos, cell by cell, of a page with as many cells. Texts stay.
    virtual int32_t CopyImgAndText(IKv4PrjPage* source) = 0;
    virtual int32_t QueryTxtObjs(KvObjectList& objects) = 0;

    // The holder's page, or the page itself when it is flat.
    ProjectEngine::IPage* AutoGetFgPage();
    ProjectEngine::IPage* AutoGetBgPage();
    // The cut page with its binding.
    __tag_size GetSize();
    // The topmost photo area of the foreground, else of the background.
    IKvPrjObjSmartPhotoLayout* QueryPhotoLayoutObj();

protected:
    ~IKv4PrjPage() = default;

private:
    static int32_t noWarnings(const KvObjectList& objects) { return static_cast<int32_t>(objects.size()); }
};

struct IKv4BookPage : IKv4PrjPage, GraduationRoles {
    virtual int32_t IsCover() = 0;
    virtual int32_t IsInner() = 0;
    // The first inner page is a right one. IsLeft of a cover is -1.
    virtual int32_t IsLeft() = 0;
    virtual int32_t IsRight() = 0;
    virtual int32_t IsSpreaded() = 0;
    // These two, CanAddObjs and TestPEPage refuse without the framework's current book and its product.
    virtual int32_t IsCanEdit() = 0;
    virtual int32_t IsCanInsertBefore() = 0;
    virtual int32_t IsLogoPage(int32_t blankBeforeCounts) = 0;
    // The photo area of the foreground; without one, a new one when a factory is given and `create` is set. `second`
    // may be null; it receives a spread's right area, or null.
    virtual IKvPrjObjSmartPhotoLayout* QuerySmartPhotoLayoutObj(IKv4PrjFactory* factory, int32_t create,
                                                                IKvPrjObjSmartPhotoLayout** second) = 0;
    // Lays the area over the foreground rectangle; on a spread, two areas over its halves.
    virtual void InitSmartPhotoLayoutRect(IKvPrjObjSmartPhotoLayout* first, IKvPrjObjSmartPhotoLayout* second) = 0;
    // Empties the foreground, and removes backgrounds that are the user's photos.
    virtual void Reset() = 0;
    virtual int32_t IsButterflyInnerPage() = 0;
    // On a spread, squeezes the decorations with a "FitMode" into their half: again with every call.
    virtual int32_t UpdateKvBkgObjs() = 0;

protected:
    ~IKv4BookPage() = default;

private:
    IKv4PrjPage& rolePage() final { return *this; }
};

// Whose picture a photo cell shows. Many designers put samples of what it may show into their cells, and logos.
enum class PictureOf { Nobody, Designer, User };
PictureOf whosePicture(IKvPrjObjBase& cell);
// For each design that is read: what its cells show is the designer's, wherever the files lie.
void noteDesignersPictures(IKv4Prj& design);

// By the start of the identifier: "seedPage", "Page", "index" or "assistBlankPage".
int32_t IsBookInnerPage(ProjectEngine::IPage* page);
// What GetPageType of a book page over this page would answer.
PageType BookPageTypeOf(ProjectEngine::IPage* page);
