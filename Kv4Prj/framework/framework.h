#pragma once

// The one object between the application and the book. It starts the catalogue, turns a template and photos into a
// book, opens a saved book again, and writes the thumbnail and the share file.
//
//     CKvPath::SetContentPath(folder);
//     CKv4FrameWork framework;
//     framework.SetCatalog(...), SetModuleFile(...), SetMaterialFile(...), SetContentsFile(...);
//     framework.InitFramework();
//     framework.CreateThemeItemList(productsFile);
//     framework.CreateBook(templateFile, photos);
//     IKv4Prj* book = framework.GetCurPrj();

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "Kv4Prj/framework/module.h"
#include "foundation/files.h"
#include "foundation/locks.h"
#include "platform/result.h"
#include "platform/types.h"

namespace Rovenqua {
struct IProductMgr;
}

// What photo files say about themselves, read once for each path. Any thread may ask.
// A file that cannot be read is 0 x 0, and is tried again at the next question.
struct IKVFileInfoCache : IKvUnknown {
    virtual bool RemoveFile(const char16_t* path) = 0;
    virtual bool AddFile(const char16_t* path) = 0;
    virtual bool RefreshFile(const char16_t* path) = 0;
    virtual __tag_size GetOrgImgFileDimension(const char16_t* path) = 0;
    virtual __tag_size GetImgFileDimensionAfterExifRotate(const char16_t* path) = 0;
    // When the file was last written, in local time.
    virtual bool GetCreateTime(const char16_t* path, _SYSTEMTIME& time) = 0;

    // Nothing here looks at a picture's content.
    virtual int32_t GetSceneryScore(const char16_t*) { return 0; }
    virtual int32_t GetMainAreaType(const char16_t*) { return 0; }
    virtual bool IsImgFileHasMainArea(const char16_t*) { return false; }
    virtual bool GetImgMainArea(const char16_t*, __tag_size&, __tag_rect&) { return false; }
    virtual bool IsImgHasFace(const char16_t*) { return false; }
    virtual int32_t IFileCacheReserve(uint32_t, uint32_t, void*, int32_t& out) { return out = 0; }

protected:
    ~IKVFileInfoCache() = default;
};

// The framework as the book's code sees it. It is not counted, and all that it answers is lent.
struct IKv4FrameWork : IKvUnknown {
    virtual IKv4Prj* GetCurPrj() = 0;
    // Only the pointer: whoever sets a project keeps it alive.
    virtual void SetCurPrj(IKv4Prj* project) = 0;
    virtual Rovenqua::IProductMgr* GetPrintService() = 0;
    // Any thread may ask.
    virtual IKVFileInfoCache* GetKvFileInfoCache() = 0;
    virtual void GetUILanguageStr(CQuvStringW& language) = 0;
    virtual void GetTextDefStr(CQuvStringW& title, CQuvStringW& text) = 0;
    virtual uint32_t GetSelProduct() = 0;
    virtual void SetSelProduct(uint32_t id) = 0;
    virtual const char16_t* GetCurTemplate() = 0;
    virtual void SetCurTemplate(const char16_t* file) = 0;
    // The photos that a new cover takes, first to last. False when there are none.
    virtual bool GetCurCoverFiles(std::vector<CQuvStringW>& files) = 0;

    // Services that this application does not offer.
    virtual IDesignPrjView* GetPrjView() { return nullptr; }
    virtual IKv4Module* GetCurModule() { return nullptr; }
    virtual IKv4PrjFactory* GetKv4PrjFactory() { return nullptr; }
    virtual IKVDesignLayoutMgr* GetLayoutMgr() { return nullptr; }
    virtual IKvUnknown* GetFileInfoCache() { return nullptr; }
    virtual IKvUnknown* GetZprjMgr() { return nullptr; }
    virtual IKvUnknown* GetKv4CBrowserMgr() { return nullptr; }
    virtual IKvUnknown* GetAppSet() { return nullptr; }
    virtual IKvUnknown* GetAppIni() { return nullptr; }
    virtual IKvUnknown* GetCloudFileMgr() { return nullptr; }
    virtual IKvUnknown* GetPageByIndex(KV_PAGE_ID) { return nullptr; }
    virtual IKvUnknown* GetFaceDetect() { return nullptr; }
    virtual IKvUnknown* GetFaceDetectTask() { return nullptr; }
    virtual IKvUnknown* GetVDService() { return nullptr; }
    virtual IKvUnknown* GetSmartBookMgr() { return nullptr; }
    virtual bool IsWizardOpenPage(KV_PAGE_ID) { return false; }
    virtual bool GetOrderSelPaper(KV4_PAPER&, uint32_t&) { return false; }
    virtual bool GetLoginInfo(CQuvStringW&, CQuvStringW&, CQuvStringW&, int32_t) { return false; }
    virtual CQuvStringW GetWebSiteLink() { return {}; }
    virtual CQuvStringW GetStoreName() { return {}; }
    virtual bool TestWorkingStatus(uint32_t, int32_t) { return false; }
    virtual void SetFillProgressInfo(uint32_t, int32_t, const void*, const void*) {}
    virtual bool IsFillProgressCanceled() { return false; }
    virtual int32_t GetPhotosPerGroup() { return 50; }
    virtual bool GetNextPhotoGroup(int32_t, std::vector<CQuvStringW>&, int32_t) { return false; }
    virtual TTplNodeInfo GetTempalteFileByID(uint32_t, int32_t, int32_t) { return {}; }
    virtual int32_t GetVersionType() { return 1; }

protected:
    ~IKv4FrameWork() = default;
};

// The framework of the album that this thread works for (foundation/albums.h); without one, the newest. Null when there
// is none.
IKv4FrameWork* GetAppFrameWork();
void SetAppFrameWork(IKv4FrameWork* framework);

// What a share service would report. Its content is the service's own affair.
struct MsgDataShareUploaded {};

struct IDoShareBuy {
    virtual void SetShareID(MsgDataShareUploaded* message) = 0;
    virtual void SetShareProgress(MsgDataShareUploaded* message) = 0;
    virtual void SetShareFail(MsgDataShareUploaded* message) = 0;
    virtual void SetShareEnd(MsgDataShareUploaded* message) = 0;

protected:
    ~IDoShareBuy() = default;
};

// Hears of each page image of an export, on the exporting thread. Pages may be drawn meanwhile.
struct IShareListener {
    virtual void OnShareProgress(int32_t done, int32_t total) = 0;
    // Before a page of the book is drawn.
    virtual void OnSharePage(int32_t /*index*/) {}
    // Does work that takes long and needs nothing of the book, so others may have it meanwhile. Answers the result.
    virtual Result OnShareWork(const std::function<Result()>& work) { return work(); }

protected:
    ~IShareListener() = default;
};

struct PageSound {
    std::string path;  // an entry without one is skipped
    int32_t page = 0;
    int32_t duration = 0;
};

// The box that shared page images fit in; any other number means 1024.
enum ShareSizeKind : int32_t { kShare1024 = 0, kShare640 = 1, kShare320 = 2 };

// One thread at a time, and none while another one works on the book. Only the cache may be asked for from anywhere.
class CKv4FrameWork : public IKv4FrameWork, public IDoShareBuy {
public:
    CKv4FrameWork();
    virtual ~CKv4FrameWork();
    CKv4FrameWork(const CKv4FrameWork&) = delete;
    CKv4FrameWork& operator=(const CKv4FrameWork&) = delete;

    // --- Setting up

    void SetCatalog(const char16_t* path);
    void SetModuleFile(const char16_t* path);
    void SetMaterialFile(const char16_t* path);
    void SetContentsFile(const char16_t* path);
    // Returns at once: the catalogue loads on a thread of its own. What needs it waits, for at most 4 seconds.
    bool InitFramework();
    // Keeps the products file, and answers how many of its templates can be ordered.
    int32_t CreateThemeItemList(const char16_t* productsFile);

    void SetLogo(const char16_t* logo, const char16_t* logo2);
    void GetLogoSet(CQuvStringW& logo, CQuvStringW& logo2);
    void SetDodivTitle(const char16_t* title) { m_title = title; }
    void SetDodivText(const char16_t* text) { m_text = text; }
    void SetChineseVersion(bool chinese) { m_chinese = chinese; }

    // --- The book. Both release the old one first; GetCurPrj then answers the new one, or null. A saved book opens
    // with the template of any product that is bound as its own.

    void CreateBook(const char16_t* templateName, std::vector<CQuvStringW> photos);
    void ReloadBook(const char16_t* templateName, const char16_t* projectFile);
    IKv4PrjLib* GetPrjLib();
    // With the flag the list is only emptied.
    void SetCurCoverFiles(const std::vector<CQuvStringW>& files, bool clearOnly);
    bool IsSpreadedBook() const { return true; }

    // --- Its size on the screen

    // The open book inside width x height, and how far its cover stands out on each side.
    bool GetDisplaySize(int32_t width, int32_t height, __tag_size* size, __tag_size* coverDistance, bool butterfly);
    // One inner page inside width x height.
    bool GetThumbnailDisplaySize(int32_t width, int32_t height, __tag_size* size);
    static void getFitInSize(int32_t boxWidth, int32_t boxHeight, int32_t width, int32_t height, int32_t& fitWidth,
                             int32_t& fitHeight);
    static void OffsetRect(__tag_rect& rect, int32_t dx, int32_t dy);

    // --- Pictures of it, as JPEG files. kNotReady: no such page, or one without a size.

    // A page without its binding, as high as `size`.
    Result SaveToFile(int32_t index, __tag_size size, const char16_t* path, int32_t quality);
    // Index 0: the front. Any other: the back.
    Result SaveCoverToFile(int32_t index, __tag_size size, int32_t, const char16_t* path, int32_t quality);
    // The two halves of a spread, each of that size.
    Result SaveCrossFile(int32_t index, __tag_size size, const char16_t* leftPath, const char16_t* rightPath,
                         int32_t quality);
    // The first photo, or else the front cover, in 320 x 320.
    void SaveThumbnail(const char16_t* path);
    bool CreateHeroCover(const char16_t* path);
    // False also when no page is animated.
    bool SaveAnimationJson(const char* path);

    // Fills the work folder with page images, sounds and their description, and packs it into the target, which should
    // be a fresh JPEG outside that folder: a second export adds a second pack. Paths are UTF-8; intro, music, extra and
    // last cover may be null, but a lay-flat book needs its last cover. After success the sounds, the intro, the music
    // and the extra file are deleted. After a failure they and the target are as they were.
    Result CreateShareFile(const char* target, const char* folder, int32_t quality, int32_t sizeKind,
                           IShareListener* listener, const char* intro, const char* music, const char* extra,
                           const char* lastCover, const std::vector<PageSound>& sounds);

    // --- There is no share service: nothing is uploaded.

    void startNetworking() {}
    void stopNetworking() {}
    void startShareUpload() { m_shareFailed = false; }
    int32_t UploadShareDodiv(const char16_t*, int32_t) { return 0; }
    bool HasShareFailed() const { return m_shareFailed; }
    void SetShareID(MsgDataShareUploaded*) override {}
    void SetShareProgress(MsgDataShareUploaded*) override {}
    void SetShareFail(MsgDataShareUploaded*) override { m_shareFailed = true; }
    void SetShareEnd(MsgDataShareUploaded*) override {}

    // --- IKv4FrameWork

    int32_t KvQueryInterfaceEx(const OPR_GUID&, void**, uint32_t, int32_t) override { return 0; }
    int32_t KvQueryInterface(const OPR_GUID&, void**) override { return 0; }
    int32_t KvAddRef() override { return 0; }
    int32_t KvRelease() override { return 0; }
    int32_t AddRef() override { return 0; }
    int32_t Release() override { return 0; }

    IKv4Prj* GetCurPrj() override { return m_current; }
    void SetCurPrj(IKv4Prj* project) override { m_current = project; }
    Rovenqua::IProductMgr* GetPrintService() override { return m_products; }
    IKVFileInfoCache* GetKvFileInfoCache() override;
    void GetUILanguageStr(CQuvStringW& language) override { language = m_chinese ? u"cs" : u"en"; }
    void GetTextDefStr(CQuvStringW& title, CQuvStringW& text) override;
    uint32_t GetSelProduct() override { return m_selectedProduct; }
    void SetSelProduct(uint32_t id) override { m_selectedProduct = id; }
    const char16_t* GetCurTemplate() override { return m_template; }
    void SetCurTemplate(const char16_t* file) override { m_template = file; }
    bool GetCurCoverFiles(std::vector<CQuvStringW>& files) override;

private:
    static void s_PrintServiceCBK(uint32_t step, uint32_t result, int32_t, void* framework);
    void startCatalog();
    void setCatalogLoading(bool loading);
    void waitForCatalog();
    void closeBook();
    IKv4PrjLib* libraryWithFiles();

    CSimpleMutex m_lock;  // for the three below
    bool m_catalogLoading = false;
    CKVAutoPtr<IKVFileInfoCache> m_fileInfo;
    CKVAutoPtr<IKv4PrjLib> m_library;

    CKVAutoPtr<Rovenqua::IProductMgr> m_products;
    bool m_catalogHasStarted = false;
    CKVAutoPtr<IKv4Prj> m_book;  // what this framework created or reloaded
    IKv4Prj* m_current = nullptr;
    uint32_t m_selectedProduct = 0;
    CQuvStringW m_template;
    std::vector<CQuvStringW> m_coverFiles;

    CQuvStringW m_catalog, m_productsFile, m_moduleFile, m_materialFile, m_contentsFile;
    CQuvStringW m_title, m_text, m_logo, m_logo2;
    bool m_chinese = false;
    bool m_shareFailed = false;
};
