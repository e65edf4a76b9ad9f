#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "products/manager/common.h"
#include "products/manager/manager.h"
#include "products/order/object.h"

namespace Rovenqua {

// The products of one catalogue code and type, in the order of the catalogue.
struct tagProductTypeParam {
    CQuvStringW catalogDescription;
    CQuvStringW catalogCode;
    CQuvStringW productType;
    std::vector<uint32_t> ids;
    std::vector<uint32_t> favours;
    std::vector<uint32_t> states;
};

struct tagProductStateMap {
    uint32_t id;
    uint32_t state;
};

// Made from the catalogue once it is loaded, so that no query walks through it.
struct ProductTables {
    std::vector<tagProductTypeParam> types;
    std::map<uint32_t, std::vector<tagProductStateMap>> children;  // by the parent's id
    // The first in the catalogue wins. Stock-keeping ids are in lower case.
    std::unordered_map<uint32_t, CKVAutoPtr<OrderProducts::IProduct>> products;
    std::unordered_map<std::u16string, uint32_t> skuids;
    CQuvStringW uniqueId;
    CQuvStringW uniqueDescription;
};

class CPSProductMgr : public IProductMgr, public CKvUnknownImp {
public:
    int32_t KvQueryInterfaceEx(const OPR_GUID& id, void** out, uint32_t flags, int32_t reserved) override {
        return QueryInterfaceExImp(id, out, flags, reserved);
    }
    int32_t KvQueryInterface(const OPR_GUID& id, void** out) override { return QueryInterfaceImp(id, out); }
    int32_t KvAddRef() override { return ++m_references; }
    int32_t KvRelease() override;
    int32_t AddRef() override { return KvAddRef(); }
    int32_t Release() override { return KvRelease(); }

    int32_t Start(const tagAppInfo* info, ProductStepCallback callback, void* user, int32_t flag) override;
    int32_t StartDownloadCatalog() override;
    int32_t GetCatalogState(int32_t) override { return 0; }
    int64_t CalcPrice(uint32_t, uint32_t, uint32_t, uint32_t, char16_t*) override { return 0; }
    IOrderProduct* QueryOrderProduct(uint32_t id) override;
    uint32_t GetProductListByType(const char16_t* catalogCode, const char16_t* productType, uint32_t* ids,
                                  uint32_t capacity, uint32_t stateLimit) override;
    uint32_t GetSubProductList(uint32_t id, uint32_t* ids, uint32_t capacity, uint32_t stateLimit) override;
    int32_t GetProductType(uint32_t, char16_t*, char16_t*, char16_t*, uint32_t, uint32_t, uint32_t) override {
        return 0;
    }
    int32_t IsSupportProduct(uint32_t) override { return 0; }
    int32_t GetResourceByID(const char16_t*, char16_t*, uint32_t*) override { return 0; }
    int32_t GetPrintServiceResourcePath(char16_t* path, uint32_t capacity) override;
    int32_t GetResourceUrl(char16_t* server, char16_t* customUrl, uint32_t serverCapacity,
                           uint32_t customCapacity) override;
    uint32_t GetProductIDBySkuid(const char16_t* skuid) override;

    // For order products. All fail while no catalogue is loaded.
    Result GetOPRSetting(OrderProducts::IOPRSetting** setting);
    // One unit, without a terminator.
    int32_t GetCurrencySymbol(const char16_t* currency, char16_t* symbol);
    int32_t GetResourcePath(uint32_t id, char16_t* path, uint32_t capacity);
    int32_t GetColorMaterialByID(const char16_t* cover, char16_t* colour, char16_t* material, uint32_t colourCapacity,
                                 uint32_t materialCapacity);
    CQuvStringW customResourceUrl();
    CKVAutoPtr<OrderProducts::IProductCatalog> loadedCatalog();

    // Puts a failed update behind us: the catalogue that was loaded before goes on.
    int32_t ReStart();
    void StopFor(void* user);

private:
    friend int32_t(::Create_ProductMgr)(IProductMgr** manager);

    enum CatalogState { kNothingLoaded = 0, kLoaded = 1, kUpdated = 2, kUpdateFailed = 3, kNothingToUpdate = 99 };

    CPSProductMgr() = default;
    ~CPSProductMgr() override;

    static int32_t CB_CommonManagerStart(int32_t result, OrderProducts::EOPRCommMgrStep step, void* user);
    void _UpdateCatalogState(CatalogState state, int32_t result);
    ProductTables _InitProductList();
    void _FillAppInfo(tagAppInfo& info);
    bool hasCatalog() const { return m_nCatalogState != kNothingLoaded && m_nCatalogState != kNothingToUpdate; }
    CKVAutoPtr<OrderProducts::IOPRCommonManager> commonManager();
    CKVAutoPtr<OrderProducts::IOPRSetting> setting();

    std::atomic<int32_t> m_references{1};
    // One start or stop at a time. Held while they wait for callbacks, so no query takes it.
    std::mutex m_startLock;

    // Everything below is under s_Cri.
    CKVAutoPtr<OrderProducts::IOPRCommonManager> m_pIOPrMgr;
    tagAppInfo m_info{};
    ProductStepCallback m_callback = nullptr;
    void* m_user = nullptr;
    CatalogState m_nCatalogState = kNothingLoaded;
    ProductTables m_tables;
    std::vector<CKVAutoPtr<COrderProduct>> m_cache;
};

// The process's manager with a reference, or null.
CKVAutoPtr<CPSProductMgr> GetProductMgr();

// The application knows its identifier, settings and folders itself: these leave the buffers as they are.
inline void GetGUID(char16_t*, uint32_t) {}
inline void GetProductMgrIniString(const char16_t*, const char16_t*, char16_t*, uint32_t) {}
inline void GetProductMgrDllPath(char16_t*, char16_t*, uint32_t) {}

}  // namespace Rovenqua
