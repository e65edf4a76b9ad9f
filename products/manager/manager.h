#pragma once

// The way to everything that can be ordered. There is one manager for each album (foundation/albums.h); it loads the
// catalogue on a thread of its own and answers nothing before.

#include <cstddef>
#include <cstdint>

#include "foundation/unknown.h"
#include "platform/result.h"
#include "products/order/order_product.h"

namespace Rovenqua {

// Clear it, then fill what is known. Texts are NUL-terminated inside their fields.
struct tagAppInfo {
    char16_t title[128];
    char16_t version[128];
    char16_t language[128];
    char16_t storeCode[128];
    char16_t uniqueDescription[128];  // from the catalogue
    char16_t guid[128];
    char16_t uniqueId[128];  // from the catalogue
    uint32_t stateLimit;     // lists leave out products of a higher state; 0 means 1
    char16_t catalogPath[260];
};
static_assert(sizeof(tagAppInfo) == 2316);
static_assert(offsetof(tagAppInfo, stateLimit) == 1792);
static_assert(offsetof(tagAppInfo, catalogPath) == 1796);

// Steps of the catalogue, as the callback hears of them. Result 0 is success, 0xFFFFFFFF failure.
enum ProductStep : uint32_t {
    kStepCatalogDownload = 3,
    kStepCatalogDownloaded = 4,
    kStepStarted = 6,
    kStepUpdated = 8,
};
using ProductStepCallback = void (*)(uint32_t step, Result result, int32_t reserved, void* user);

// Any thread may ask. Queries never wait for the catalogue: until the callback hears step 6 with result 0, they answer
// null or 0.
struct IProductMgr : IKvUnknown {
    // Returns at once; 1 when the catalogue is being loaded. Then the callback hears step 6 exactly once, on another
    // thread, unless the manager is stopped before. It may ask this manager anything.
    //
    // A second start replaces the catalogue and the callback. It first waits for a callback that is running: so do
    // Stop_ProductMgr and the last release. Call none of them from the callback, or with a lock that it takes.
    virtual int32_t Start(const tagAppInfo* info, ProductStepCallback callback, void* user, int32_t flag) = 0;
    virtual int32_t StartDownloadCatalog() = 0;
    virtual int32_t GetCatalogState(int32_t) = 0;
    virtual int64_t CalcPrice(uint32_t, uint32_t, uint32_t, uint32_t, char16_t* buffer) = 0;
    // The product of this id, or the colour variant, with a reference for the caller; null when there is none.
    virtual IOrderProduct* QueryOrderProduct(uint32_t id) = 0;
    // These two fill ids up to the capacity and answer how many; without a buffer they count all. Products above the
    // state limit are left out; 0 takes that of the start. Catalogue code and product type may be null or empty.
    virtual uint32_t GetProductListByType(const char16_t* catalogCode, const char16_t* productType, uint32_t* ids,
                                          uint32_t capacity, uint32_t stateLimit) = 0;
    // The colour variants of a product. A variant lists its siblings and itself.
    virtual uint32_t GetSubProductList(uint32_t id, uint32_t* ids, uint32_t capacity, uint32_t stateLimit) = 0;
    virtual int32_t GetProductType(uint32_t id, char16_t* catalogDescription, char16_t* catalogType,
                                   char16_t* productType, uint32_t descriptionCapacity, uint32_t catalogCapacity,
                                   uint32_t typeCapacity) = 0;
    virtual int32_t IsSupportProduct(uint32_t id) = 0;
    virtual int32_t GetResourceByID(const char16_t* id, char16_t* buffer, uint32_t* capacity) = 0;
    virtual int32_t GetPrintServiceResourcePath(char16_t* path, uint32_t capacity) = 0;
    virtual int32_t GetResourceUrl(char16_t* server, char16_t* customUrl, uint32_t serverCapacity,
                                   uint32_t customCapacity) = 0;
    // 0 when no product has this stock-keeping id. The empty one belongs to the first product without.
    virtual uint32_t GetProductIDBySkuid(const char16_t* skuid) = 0;

protected:
    ~IProductMgr() = default;
};

}  // namespace Rovenqua

// The album's manager, made when there is none, with a reference for the caller. 1 is success.
int32_t Create_ProductMgr(Rovenqua::IProductMgr** manager);

// For whoever started the manager and is about to go: no callback with this user pointer runs afterwards. The loaded
// products stay. Does nothing when somebody else has started the manager since.
void Stop_ProductMgr(void* user);
