#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "foundation/locks.h"
#include "products/catalog/setting.h"

namespace OrderProducts {

struct IProductCatalogEx : IProductCatalog {
    // 0 is success.
    virtual Result Init(const char16_t* path) = 0;
    virtual Result Uninit() = 0;

protected:
    ~IProductCatalogEx() = default;
};
// For the class factory; a catalogue answers queries for IProductCatalog.
inline constexpr OPR_GUID g_IProductCatalogEx = OprId(0xF25E6878, 0x4B541A26, 0x5B1AE8FB, 0x62D78851);

// The pictures of one style of the shop, and where each belongs on this device.
class CStyleResource {
public:
    void MakeDstFilePath();

    bool isNew = false;  // its pictures have yet to be asked for
    uint32_t version = 0;
    uint32_t catalog = 0;
    CQuvStringW code;
    CQuvStringW rootFolder;
    std::vector<CQuvStringW> addresses[kPictureKinds];
    std::vector<CQuvStringW> paths[kPictureKinds];
};

// Everything a catalogue file says.
//
// Update and AppendCatalog change records that others read without a lock: not while books are open.
class CProductCatalog : public OprObject<IProductCatalogEx> {
public:
    using IdList = std::vector<uint32_t>;

    Result GetVendorList(IOurList** list) override { return HandOut<IOurList>(m_vendors, list); }
    Result GetCatalogList(IOurList** list) override { return HandOut<IOurList>(m_catalogs, list); }
    Result GetSetting(IOPRSetting** setting) override { return HandOut<IOPRSetting>(m_setting, setting); }
    Result GetCatalogByCode(const char16_t* code, ICatalog** catalog) override;
    Result GetProductByID(uint32_t id, IProduct** product) override;
    Result GetVendorByID(uint32_t id, IVendor** vendor) override;
    Result GetProductResPathByID(uint32_t id, char16_t* to, uint32_t* room) override;
    Result GetCoverByID(const char16_t* id, ICover** cover) override;
    Result GetResourceByID(const char16_t* id, IResource** resource) override;
    Result GetLogFile(char16_t* to, uint32_t* room) override;
    Result GetPageLogFile(char16_t* thumbnail, uint32_t* thumbnailCapacity, char16_t* logo, uint32_t* logoCapacity,
                          char16_t* cooperation, uint32_t* cooperationCapacity) override;
    Result GetSpecProdList(IOurList** list) override { return HandOut<IOurList>(m_specialProducts, list); }
    Result GetProdRetailerID(char16_t* to, uint32_t* room) override { return CopyWString(m_retailerId, to, room); }
    Result GetTagCatalogList(IOurList** list) override { return HandOut<IOurList>(m_tagCatalogs, list); }
    Result Init(const char16_t* path) override;
    Result Uninit() override { return kOprOk; }
    virtual Result GetRegionList(IOurList** list) { return HandOut<IOurList>(m_regions, list); }
    virtual Result GetSpecProdByID(uint32_t id, ISpecProd** product);

    Result GetCatalogByID(uint32_t id, ICatalog** catalog);
    // The first load, of a file that is parsed already.
    Result Init(const CPubXmlNode& root);
    // These two merge another file and answer 0 when it was complete. Only a complete update marks what it no longer
    // lists as gone.
    Result Update(const char16_t* path);
    Result AppendCatalog(const char16_t* path);

    // What every catalogue needs.
    static bool HasAllSections(const CPubXmlNode& root);
    // 0 when the file has the sections that every catalogue needs.
    static Result CheckCatalogFile(const char16_t* path);
    static Result CheckRetailerID(const char16_t* path, CQuvStringW& code);
    // The first vendor's id, or -1.
    static int32_t CheckFileVendorID(const char16_t* path);

    // The manager whose configuration names the folders. Without one nothing is loaded.
    void SetORPMgr(OwnerLinkPtr owner) { m_owner = std::move(owner); }
    void SetStop(bool isStopped) { m_isStopped = isStopped; }

    // The application's callback for style pictures. It is called on the thread that hands them out.
    Result SetDemoCallBack(DemoCallback callback, void* context);
    // Put a style first when its pictures are handed out next. They fill nothing and answer 1.
    Result GetLargeFileList(const char16_t* style, uint32_t catalog, char16_t* to, uint32_t* room);
    Result GetSmallFileList(const char16_t* style, uint32_t catalog, char16_t* to, uint32_t* room);
    // Asks for the pictures of all new styles.
    void DownloadNewRes() { handOutStyles(false); }
    // Asks on a thread of its own for all pictures whose files are missing.
    void StartDownLoadLostFile();
    static void* StartThreadLostFile(void* catalog);
    static void DownloadCallback(int32_t value, const char* text, int32_t length, void* context);
    void DownloadLostFile() {}

    Result UpdateStyleResource(std::shared_ptr<CStyleResource> style);

private:
    // A load makes a new record for every element. An update changes the record that has the element's key. An append
    // does too, but leaves settings, stock-keeping ids and the state of products on sale alone.
    enum class Mode { kLoad, kUpdate, kAppend };
    static constexpr int32_t kRefused = -1;
    static constexpr int32_t kComplete = 3;

    Result merge(const char16_t* path, Mode mode);
    // Counts the sections that a catalogue needs: kComplete when all are there, kRefused when a record was no good.
    // What was read before stays.
    int32_t read(const CPubXmlNode& root, Mode mode, IdList& ids, CQuvStringW& retailerCode);
    // Readers of one element each.
    bool CreateVendor(const CPubXmlNode& node, Mode mode);
    bool CreateCover(const CPubXmlNode& node, Mode mode);
    bool CreateResource(const CPubXmlNode& node, Mode mode);
    bool CreateCatalog(const CPubXmlNode& node, Mode mode, IdList& ids);
    bool CreateProduct(CCatalog& catalog, const CPubXmlNode& node, Mode mode, IdList& ids);
    Result CreateSubProduct(CProduct& product, const CPubXmlNode& node, Mode mode);
    bool CreateSpecProd(const CPubXmlNode& node, Mode mode);
    void readStyle(const CPubXmlNode& node);
    void CheckDeletedProduct(const IdList& ids);

    CKVAutoPtr<CGlobalConfig> config() const { return m_owner ? m_owner->config() : CKVAutoPtr<CGlobalConfig>(); }
    void handOutStyles(bool onlyMissing);

    const CKVAutoPtr<COurList> m_vendors = MakeOpr<COurList>();
    const CKVAutoPtr<COurList> m_regions = MakeOpr<COurList>();
    const CKVAutoPtr<COurList> m_catalogs = MakeOpr<COurList>();
    const CKVAutoPtr<COPRSetting> m_setting = MakeOpr<COPRSetting>();
    const CKVAutoPtr<COurList> m_covers = MakeOpr<COurList>();
    const CKVAutoPtr<COurList> m_resources = MakeOpr<COurList>();
    const CKVAutoPtr<COurList> m_specialProducts = MakeOpr<COurList>();
    const CKVAutoPtr<COurList> m_tagCatalogs = MakeOpr<COurList>();
    OwnerLinkPtr m_owner;
    CMyCri m_cri;  // held while a file is merged
    std::vector<std::shared_ptr<CStyleResource>> m_styles;
    CQuvStringW m_retailerId;
    std::atomic<bool> m_isStopped{false};
    std::atomic<bool> m_isLookingForLostFiles{false};

    // What the application's threads set while pictures are handed out.
    std::mutex m_demoLock;
    CQuvStringW m_priorityCode;
    uint32_t m_priorityCatalog = 0;
    DemoCallback m_demoCallback = nullptr;
    void* m_demoContext = nullptr;
};

}  // namespace OrderProducts
