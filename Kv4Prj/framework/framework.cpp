/*
 * Holds the one open book and what is needed to make it: the file paths, the product catalog, the
 * project library and the photo cache. The setters only store paths; they reach the library each
 * time a book is made or reloaded. The catalog loads in the background after InitFramework(), and
 * whoever needs it waits a limited time for the callback. A new book always closes the one before
 * it first.
 */
#include "Kv4Prj/framework/framework.h"

#include "Kv4Prj/book/book.h"
#include "Kv4Prj/framework/file_info.h"
#include "Kv4Prj/framework/globals.h"
#include "Kv4Prj/framework/log.h"
#include "foundation/wide_string.h"
#include "products/manager/manager.h"
#include "products/templates/templates.h"

namespace {

constexpr uint32_t kLongestWaitMs = 4000;

void logPath(const char* what, const char16_t* path) {
    ZEL_LOG(LogPriority::Information, kFrameworkTag, "%s%s", what, CQuvStringA(path).View().data());
}

}  // namespace

CKv4FrameWork::CKv4FrameWork() { SetAppFrameWork(this); }

// The product manager goes first, because its callback holds a pointer to this object. The book is
// released before the library that made it, and the framework withdraws itself last.
CKv4FrameWork::~CKv4FrameWork() {
    Stop_ProductMgr(this);
    closeBook();
    m_library.release();
    withdraw(this);
}

void CKv4FrameWork::SetCatalog(const char16_t* path) {
    logPath("SetCatalog", nullptr);
    m_catalog = path;
}

void CKv4FrameWork::SetModuleFile(const char16_t* path) {
    logPath("SetModuleFile", nullptr);
    m_moduleFile = path;
}

void CKv4FrameWork::SetMaterialFile(const char16_t* path) {
    logPath("SetMaterialFile", nullptr);
    m_materialFile = path;
}

void CKv4FrameWork::SetContentsFile(const char16_t* path) {
    logPath("SetContentsFile", nullptr);
    m_contentsFile = path;
}

void CKv4FrameWork::SetLogo(const char16_t* logo, const char16_t* logo2) {
    m_logo = logo;
    m_logo2 = logo2;
}

void CKv4FrameWork::GetLogoSet(CQuvStringW& logo, CQuvStringW& logo2) {
    logo = m_logo;
    logo2 = m_logo2;
}

void CKv4FrameWork::GetTextDefStr(CQuvStringW& title, CQuvStringW& text) {
    title = m_title;
    text = m_text;
}

bool CKv4FrameWork::InitFramework() {
    Rovenqua::IProductMgr* products = nullptr;
    Create_ProductMgr(&products);
    m_products.Attach(products);
    m_catalogHasStarted = false;
    startCatalog();
    return true;
}

// Does nothing without a product manager or after a successful start, so it can be called again to
// retry.
void CKv4FrameWork::startCatalog() {
    if (!m_products || m_catalogHasStarted) return;
    Rovenqua::tagAppInfo info = {};
    // A path of n characters needs n + 1 places because of the closing zero, hence >= and not >.
    if (m_catalog.View().size() >= std::size(info.catalogPath))
        return logFailure("InitFramework: the catalog's path is too long");
    quv_wcscpy(info.title, u"Nimbrel");
    quv_wcscpy(info.language, u"cs");
    quv_wcscpy(info.storeCode, u"tesmor");
    quv_wcscpy(info.catalogPath, m_catalog);

    // Set before Start(), since the callback may come before Start() returns. Set afterwards, it
    // would undo the callback's false and make the next caller wait the full time for nothing.
    setCatalogLoading(true);
    m_catalogHasStarted = m_products->Start(&info, s_PrintServiceCBK, this, 0) != 0;
    // No callback will follow a failed start, so nobody may be left waiting for one.
    if (!m_catalogHasStarted) setCatalogLoading(false);
}

void CKv4FrameWork::s_PrintServiceCBK(uint32_t step, uint32_t, int32_t, void* framework) {
    if (framework && step == Rovenqua::kStepStarted) static_cast<CKv4FrameWork*>(framework)->setCatalogLoading(false);
}

void CKv4FrameWork::setCatalogLoading(bool loading) {
    const CSimpleLock guard(&m_lock);
    m_catalogLoading = loading;
    m_lock.Notify();
}

// Returns when the catalog has loaded or after four seconds, and the callers then go on either
// way.
void CKv4FrameWork::waitForCatalog() {
    startCatalog();  // the system may have refused it a thread
    const CSimpleLock guard(&m_lock);
    const uint32_t start = MGetCurTimeStamp();
    // The lock may wake for other reasons, so the flag is checked again and only the rest is
    // waited for: after 1500 ms, at most 2500 more.
    for (uint32_t waited = 0; m_catalogLoading && waited < kLongestWaitMs; waited = MGetCurTimeStamp() - start)
        m_lock.Wait(kLongestWaitMs - waited);
}

IKVFileInfoCache* CKv4FrameWork::GetKvFileInfoCache() {
    const CSimpleLock guard(&m_lock);
    if (!m_fileInfo) m_fileInfo.Attach(new CFileInfoCacheImp);
    return m_fileInfo;
}

IKv4PrjLib* CKv4FrameWork::GetPrjLib() {
    const CSimpleLock guard(&m_lock);
    // The library is made on the first call. If that fails, the result is null and the next call
    // tries again.
    if (IKv4PrjLib* library = nullptr; !m_library && fnKv4PrjInit(this, &library) == 0) m_library.Attach(library);
    return m_library;
}

int32_t CKv4FrameWork::CreateThemeItemList(const char16_t* productsFile) {
    // Remembered for the library, which gets it with each later book.
    m_productsFile = productsFile;
    waitForCatalog();
    return CSmartBookMgr().CreateItems(productsFile);
}

// Hands over all four paths each time, so a path set after the last book counts for the next one.
IKv4PrjLib* CKv4FrameWork::libraryWithFiles() {
    waitForCatalog();
    IKv4PrjLib* library = GetPrjLib();
    library->SetProductsXml(m_productsFile);
    library->SetModuleXml(m_moduleFile);
    library->SetMaterialPrjFile(m_materialFile);
    library->SetContentPrjFile(m_contentsFile);
    return library;
}

void CKv4FrameWork::closeBook() {
    // m_current only points to the book that m_book holds, so it is cleared before that book is
    // released.
    m_current = nullptr;
    m_book.release();
}

void CKv4FrameWork::CreateBook(const char16_t* templateName, std::vector<CQuvStringW> photos) {
    // Copied before closeBook(), since the text may belong to the book being closed. The photos
    // are taken by value and outlive it as well.
    const CQuvStringW name = templateName;
    closeBook();
    SetCurCoverFiles(photos, false);
    // Some may have been turned or deleted since the last book.
    for (const CQuvStringW& photo : photos) GetKvFileInfoCache()->RemoveFile(photo);
    logPath("CreatePeProject: lpszTemplate=", name);
    m_book.Attach(libraryWithFiles()->CreatePeProjectForPreview(name, 0, photos, 0));
    m_current = m_book;
    ZEL_LOG(LogPriority::Information, kFrameworkTag, "CreatePeProject: m_pCurPrj=%p", static_cast<void*>(m_current));
}

void CKv4FrameWork::ReloadBook(const char16_t* templateName, const char16_t* projectFile) {
    // The texts may be the old book's own.
    const CQuvStringW name = templateName, file = projectFile;
    closeBook();
    // Empties the list, so that no photo of the book before can get onto the cover of this one.
    SetCurCoverFiles({}, true);
    logPath("LoadPeProjectForPreview: lpszTemplate=", name);
    logPath("LoadPeProjectForPreview: lpPrjFile=", file);
    m_book.Attach(libraryWithFiles()->LoadPeProjectForPreview(name, file, 0));
    m_current = m_book;
}

// With clearOnly the given files are ignored.
void CKv4FrameWork::SetCurCoverFiles(const std::vector<CQuvStringW>& files, bool clearOnly) {
    m_coverFiles = clearOnly ? std::vector<CQuvStringW>() : files;
}

// An empty list gives false and also empties the caller's vector.
bool CKv4FrameWork::GetCurCoverFiles(std::vector<CQuvStringW>& files) {
    files = m_coverFiles;
    return !files.empty();
}
