#pragma once

// How the rest of the book reaches what makes books: the project library, the photo-book module with its tools and
// hooks, and the functions that make wrappers and open project files.
//
// Everything here works before there is a framework: GetPrjLibImp and GetModInternal then answer null, and the
// wrappers are the plain ones. `Create...` and `Open...` hand out one reference, `Get...` lends. One thread at a time.

#include <cstdint>
#include <vector>

#include "Kv4Prj/book/names.h"
#include "foundation/quv_string.h"
#include "foundation/unknown.h"

namespace Rovenqua {
struct _LogoDetail;
}
struct IDesignPrjView;
struct IKv4FrameWork;
struct IKv4PrjFileInfo;
struct IKVDesignLayoutMgr;
struct KV4_PAPER;

using MODULE_ID = int32_t;
inline constexpr MODULE_ID BOOK_MODULE_ID = 91;

// A page of the wizard that creates a project.
using KV_PAGE_ID = int32_t;

enum BOOK_PAGE_TYPE : int32_t {
    kOrdinaryInnerPage = 5,
    kPageBehindWindow = 602,  // the first inner page of a book whose cover has a hole
};

// The template that a book is made from.
struct TTplNodeInfo {
    static constexpr uint32_t kSize = 28;
    uint32_t size = kSize;
    uint32_t reserved[2] = {};
    CQuvStringW templateKey;
    CQuvStringW templateFile;
    CQuvStringW coverGuid;
    uint32_t reserved2 = 0;
};

// Something on a page that should be looked at before the book is printed.
struct CheckNode {
    enum Kind : int32_t { kUnfilled = 1, kLowResolution = 2, kTextUnsafe = 3, kPhotoUnsafe = 4 };
    Kind kind;
    int32_t pageIndex;
    CQuvStringW label;  // the page's number; empty for a cover
};

// What a module is asked for. These never leave the process. Those of the editing tools are in Kv4Prj/tools/tools.h.
constexpr OPR_GUID moduleInterfaceId(uint8_t number) { return {0x5B00C091, 0x20, 0x1, {0, 0, 0, 0, 0, 0, 0, number}}; }
inline constexpr OPR_GUID IID_Kv4ModulePrjCreate = moduleInterfaceId(1);  // IModulePrjCreate
inline constexpr OPR_GUID IID_Kv4DoSetPaper = moduleInterfaceId(2);       // IDoToolBase
inline constexpr OPR_GUID IID_IKvModuleSupport = moduleInterfaceId(3);    // IKvModuleSupport
inline constexpr OPR_GUID IID_Kv4CustomizeCB = moduleInterfaceId(4);      // the library passes it on; nobody has it

// Makes and prepares projects of the module's kind. There is one for each active module.
struct IModulePrjCreate : IKvUnknown {
    // A book, or a lay-flat book when the selected product is one. It has no document yet.
    virtual IKv4Prj* CreateKv4Prj(uint32_t, intptr_t) = 0;
    virtual IKv4PrjPage* CreateKv4PrjPage() = 0;
    // For a book fresh from its template. Its clone becomes the theme template, where new pages come from.
    virtual bool PostCreateKv4Prj(IKv4Prj* project) = 0;
    // The same for a saved book, whose pages hold the user's photos: the theme template comes from the template's file.
    virtual bool PostReloadKv4Prj(IKv4Prj* project) = 0;
    virtual bool PostOpenKv4Prj(IKv4Prj* project) = 0;
    // Writes what the print service wants to know into the project's properties.
    virtual bool PreSaveKv4Prj(IKv4Prj* project) = 0;
    virtual bool BeforeChangeTemplate(IKv4Prj*) { return false; }
    virtual bool AfterChangTemplate(IKv4Prj*) { return false; }
    // The variant of the current book's template, or else of the node's, that suits the product.
    virtual bool GetDefaultTemplate(TTplNodeInfo& node, uint32_t productId) = 0;
    virtual bool GetDefaultThemeGUID(CQuvStringW& guid) = 0;
    virtual bool GetDefaultTemplateGUID(CQuvStringW& guid) = 0;
    // Appends what is wrong with the current book's pages.
    virtual bool GetSafeChecked(std::vector<CheckNode>& findings) = 0;
    virtual bool IsCurPrjSupportProd(uint32_t productId) = 0;
    // Whether the current book and the selected product differ in being lay-flat.
    virtual bool SwitchToCurrentProduct() = 0;
    virtual IKv4BookPrj* GetThemeTemplatePrj() = 0;

protected:
    ~IModulePrjCreate() = default;
};

struct IKvModuleSupport : IKvUnknown {
    virtual bool IsSupportFunc(uint32_t function, uint32_t, intptr_t) = 0;

protected:
    ~IKvModuleSupport() = default;
};

// What every book tool keeps, for questions about the book as a whole. It lives as long as the module is active.
struct IKvBookModuleInternal {
    enum enumSpreadedCoverShowType : int32_t {};

    // As the module's KvQueryInterface: clear the pointer, and test it afterwards.
    virtual int32_t QueryBookInnerInterface(const OPR_GUID& id, void** out) = 0;
    virtual IKv4FrameWork* GetFrameWork() = 0;
    // A new inner page for the current book, not yet in it; null when none can be made.
    virtual IKv4BookPage* CreateBookPage(int32_t index, int32_t) = 0;
    virtual int32_t GetPrjPhotoLayoutMaxImgNum() = 0;
    // Of the selected product, in printed pages; 20 and 160 without one. With the flag, a lay-flat product's in
    // spreads.
    virtual void GetCurBookMinMaxInnerPages(int32_t& min, int32_t& max, bool halveForButterfly) = 0;
    virtual bool GetCurBookPagePrice(float& price) = 0;
    // How many photos the page behind the current book's window takes.
    virtual bool ReserveFileNumForCover(BOOK_PAGE_TYPE kind, bool withBackground, int32_t& count) = 0;
    virtual IKv4BookPrj* GetThemeTemplatePrj() = 0;
    // The cover that comes with the book's template. Null stands for the current book.
    virtual IKv4Prj* GetThemeTemplateCover(IKv4BookPrj* book) = 0;
    virtual CQuvStringW GetSettingValue(const char16_t*, const char16_t*) { return {}; }
    virtual bool GetModulePath(CQuvStringW&) { return true; }
    virtual bool GetSpreadCoverHalfShow() = 0;
    virtual void SetSpreadCoverHalfShow(bool half) = 0;
    virtual IKvUnknown* GetLogoPageInitTool() { return nullptr; }
    virtual enumSpreadedCoverShowType GetSpreadCoverShowType() = 0;
    virtual void SetSpreadCoverShowType(enumSpreadedCoverShowType type) = 0;
    // Product 0 is the selected one.
    virtual bool IsCurProdButterflyBook(uint32_t productId) = 0;
    virtual bool IsCurProdSaddleStitchBook(uint32_t) { return false; }

    IDesignPrjView* GetPrjView();
    // Whether there is a print service to ask. The record stays as it is.
    bool GetLogoPageOption(Rovenqua::_LogoDetail&);

protected:
    ~IKvBookModuleInternal() = default;
};

// As GetAppFrameWork. Null while no book module is active.
IKvBookModuleInternal* GetModInternal();
void SetModInternal(IKvBookModuleInternal* module);

// A kind of product, as its module file describes it. While it is active, KvQueryInterface hands out its tools.
struct IKv4Module : IKvUnknown {
    virtual bool Activate() = 0;
    virtual bool DeActivate() = 0;
    virtual IKv4Prj* CreateKvProject(uint32_t, intptr_t) = 0;
    virtual MODULE_ID GetID() = 0;
    virtual const char16_t* GetName() = 0;
    virtual const char16_t* GetThumb() = 0;
    virtual const char16_t* GetDescription() = 0;
    // No module file names papers: the list comes back empty.
    virtual int32_t GetPaperList(std::vector<KV4_PAPER>& papers) = 0;
    // Any thread may ask for properties. The text form answers the length of what it stored.
    virtual int32_t GetPropInt(const char16_t* name, int32_t fallback) = 0;
    virtual double GetPropDouble(const char16_t* name, double fallback) = 0;
    virtual int32_t GetPropString(const char16_t* name, CQuvStringW& value, const char16_t* fallback) = 0;
    virtual bool GetWzCreatePrjNextStep(KV_PAGE_ID current, KV_PAGE_ID& next) = 0;
    virtual bool ShowPeCtrlShadow(bool) { return true; }
    // 0 when none is recommended.
    virtual int32_t GetRecommendTemplateID(int32_t subtype, double scale) = 0;

protected:
    ~IKv4Module() = default;
};

// Turns the name of a template into a book. There is one for each framework.
struct IKv4PrjLib : IKvUnknown {
    virtual IKvUnknown* GetZprjMgr() { return nullptr; }
    virtual IKv4PrjFactory* GetKv4PrjFactory() = 0;
    virtual IKv4PrjFileInfo* CreatePrjInfo(const char16_t* path) = 0;
    virtual IKVDesignLayoutMgr* GetLayoutMgr() = 0;

    // A missing file changes nothing and answers 0. The first one answers the number of templates.
    virtual int32_t SetProductsXml(const char16_t* path) = 0;
    virtual bool SetModuleXml(const char16_t* path) = 0;
    virtual bool SetMaterialPrjFile(const char16_t* path) = 0;
    virtual bool SetContentPrjFile(const char16_t* path) = 0;

    // The book that these hand out is the framework's current project. After a failure that is what it was before.
    virtual IKv4Prj* CreatePeProject(MODULE_ID module, const CQuvStringW& theme,
                                     const std::vector<CQuvStringW>& photos) = 0;
    virtual IKv4Prj* CreatePeProject(const CQuvStringW& templateFile, const std::vector<CQuvStringW>& photos) = 0;
    virtual IKv4Prj* CreatePeProjectForPreview(const CQuvStringW& templateName, uint32_t,
                                               const std::vector<CQuvStringW>& photos, int32_t) = 0;
    virtual IKv4Prj* LoadPeProjectForPreview(const CQuvStringW& templateName, const CQuvStringW& projectFile,
                                             int32_t) = 0;
    // A new book of that template with the project's photos and texts. Mode 0 chooses its pages by their number of
    // photos, any other by the place that the old pages had in their template. No project is current afterwards.
    virtual IKv4Prj* SwitchTemplate(IKv4Prj* project, const CQuvStringW& templateName, uint32_t, int32_t mode) = 0;
    // 0 for a template that the catalogue doesn't list.
    virtual uint32_t GetProductOfTemplate(const CQuvStringW& templateFile) = 0;
    // The texts that are the user's own.
    virtual int32_t CountNoPlaceHolderObj(IKv4Prj* project) = 0;

    virtual bool ActivateModule(MODULE_ID id) = 0;
    // The active module; when there is none, the photo-book module is activated. Null without a module file.
    virtual IKv4Module* GetActiveModule() = 0;
    // The paper of a product. Product 0 stands for the selected one, and becomes its id.
    virtual bool GetOrderSelPaper(KV4_PAPER& paper, uint32_t& productId) = 0;
    virtual IKv4FrameWork* GetAppFrame() = 0;

protected:
    ~IKv4PrjLib() = default;
};

// 0 is success.
int32_t fnKv4PrjInit(IKv4FrameWork* framework, IKv4PrjLib** library);
// As GetAppFrameWork: the library of the album that this thread works for. Null when there is none.
IKv4PrjLib* GetPrjLibImp();

// Wrappers of the active module's kind, or else plain ones. Never null.
IKv4Prj* CreateKv4Prj();
IKv4Prj* CreateKv4Prj(ProjectEngine::IProject* document);
IKv4PrjPage* CreateKv4Page(ProjectEngine::IPage* page);
// Plain wrappers, attached to nothing.
IKv4Prj* CreateKv4BasePrj();
IKv4PrjPage* CreateKv4BasePrjPage();

// Null when the file cannot be read. All projects share one context, which lasts as long as the process.
ProjectEngine::IProject* OpenPeprj(const char16_t* path);
ProjectEngine::IProject* LoadPeTempatePrj(const char16_t* path);

// Whether the name is that of a packed project of the old format.
bool IsV3File(const char16_t* path);

// What such a project says about itself.
struct tagProjectInfo {
    CQuvStringW texts[13];
    int32_t words[9] = {};
    double numbers[6] = {};
    int32_t flag = 0;

    // False for a block that is none of these, or ends early.
    bool UnArchiveTagData(const void* block, uint32_t size);
    bool UnArchiveSerialize(const void* text, uint32_t size);
};
inline bool GetV3PackedProjectInfo(const char16_t*, tagProjectInfo&) { return false; }
