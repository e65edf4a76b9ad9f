#pragma once

// The print service's catalogue as counted records: what can be ordered, who makes it, and the retailer's settings.
//
// Unless a line says otherwise, calls answer 0 for success and 1 for "there is none", and texts come back
// count-then-fill (see CopyWString in catalog_config.h). Objects that are handed out carry a reference for the
// receiver; a new object has none, its creator adds the first.
//
// Records may be held and read by any thread as long as nobody updates the catalogue.

#include <cstdint>

#include "foundation/unknown.h"
#include "platform/result.h"

namespace OrderProducts {

enum OprResult : Result {
    kOprOk = 0,
    kOprFailed = 1,
    kOprNoInterface = 0x81000001,
    kOprBadArgument = 0x81000002,
    kOprUnknownClass = 0x81000006,
};

// An identifier from its four words as they are stored.
constexpr OPR_GUID OprId(uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    const auto byte = [](uint32_t word, int index) { return static_cast<uint8_t>(word >> (8 * index)); };
    return {a,
            static_cast<uint16_t>(b),
            static_cast<uint16_t>(b >> 16),
            {byte(c, 0), byte(c, 1), byte(c, 2), byte(c, 3), byte(d, 0), byte(d, 1), byte(d, 2), byte(d, 3)}};
}

struct IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0xE9FB86DC, 0x4BA17AEE, 0x6E19E19B, 0x809A4884);

    virtual int32_t AddRef() = 0;
    virtual int32_t Release() = 0;
    virtual Result QueryInterface(const OPR_GUID& id, void** out) = 0;

protected:
    // Objects go through their last Release, never through delete on an interface.
    ~IOprUnknown() = default;
};
inline constexpr OPR_GUID IID_IOprUnknown = IOprUnknown::kId;

struct IOurList : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0x5F7BCA17, 0x48B1AE7A, 0x66A6279F, 0xE755E448);

    virtual uint32_t GetItemCount() = 0;
    virtual Result GetItem(uint32_t index, IOprUnknown** item) = 0;

protected:
    ~IOurList() = default;
};

// What the last update of the catalogue did to a product or a variant.
enum EProductStatus : uint32_t {
    kProductLoaded = 0,
    kProductKept = 1,
    kProductAdded = 2,
    kProductGone = 3,
};

enum PictureKind : int32_t { kSmallPicture, kFullPicture, kPictureKinds };

// Asks the application for a picture: (reserved, product id, index, local path, kind, user). The answer is not used.
using DemoCallback = int32_t (*)(int32_t reserved, uint32_t product, int32_t index, const char16_t* path, int32_t kind,
                                 void* user);

// A product in one cover colour.
struct ISubProduct : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0x63E24EEF, 0x43D0BCBD, 0x34C7FD80, 0x83FC10C2);

    virtual uint32_t GetID() = 0;
    virtual uint32_t GetParentID() = 0;
    virtual Result GetColorID(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetPrice(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetOriginalPrice(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetStatus(EProductStatus* status) = 0;
    virtual Result SetStatus(EProductStatus status) = 0;
    virtual uint32_t GetState() = 0;
    virtual Result GetDemoSmallFileList(const char16_t* style, uint32_t catalog, char16_t* buffer, uint32_t* capacity,
                                        uint32_t reserved) = 0;
    virtual Result GetDemoFileList(const char16_t* style, uint32_t catalog, char16_t* buffer, uint32_t* capacity,
                                   uint32_t reserved) = 0;
    virtual Result SetDemoCallBack(DemoCallback callback, void* user) = 0;

protected:
    ~ISubProduct() = default;
};

struct IProduct : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0x31266F92, 0x436764DA, 0x613AFCB1, 0xEECB48B2);

    virtual uint32_t GetID() = 0;
    virtual Result GetName(char16_t* buffer, uint32_t* capacity) = 0;
    // Without the user's discount.
    virtual Result GetPrice(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetOriginalPrice(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetProductTime(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetProductTime2(char16_t* buffer, uint32_t* capacity) = 0;
    virtual uint32_t GetVendorID() = 0;
    // These two leave the capacity alone when the catalogue has no such text.
    virtual Result GetDescription(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetSpecialProperties(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetStatus(EProductStatus* status) = 0;
    virtual Result SetStatus(EProductStatus status) = 0;
    virtual uint32_t GetPageID() = 0;
    virtual uint32_t GetPageMin() = 0;
    virtual uint32_t GetPageMax() = 0;
    virtual uint32_t GetOrderMin() = 0;
    virtual uint32_t GetOrderIncrement() = 0;
    virtual Result GetSubProductList(IOurList** list) = 0;
    virtual Result GetProductType(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetSubProductByID(uint32_t id, ISubProduct** variant) = 0;
    virtual uint32_t GetFavor() = 0;
    virtual uint32_t GetOrderCount() = 0;
    virtual Result GetPromoMsg(char16_t* buffer, uint32_t* capacity) = 0;
    virtual uint32_t GetState() = 0;
    virtual Result GetResStatus(EProductStatus* status) = 0;
    virtual Result SetResStatus(EProductStatus status) = 0;
    virtual Result SetResRetailerSpecial(int32_t isSpecial) = 0;
    virtual Result GetResRetailerSpecial(int32_t* isSpecial) = 0;
    virtual Result GetDemoSmallFileList(const char16_t* style, uint32_t catalog, char16_t* buffer, uint32_t* capacity,
                                        uint32_t reserved) = 0;
    virtual Result GetDemoFileList(const char16_t* style, uint32_t catalog, char16_t* buffer, uint32_t* capacity,
                                   uint32_t reserved) = 0;
    virtual Result SetDemoCallBack(DemoCallback callback, void* user) = 0;
    virtual Result SetUserDiscount(const char16_t* discount) = 0;
    virtual Result GetVenderSkuid(char16_t* buffer, uint32_t* capacity) = 0;

protected:
    ~IProduct() = default;
};

struct ISpecProd : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0xC5D77FB1, 0x413D3313, 0xD80E4583, 0x14A20738);

    virtual uint32_t GetID() = 0;
    virtual Result GetContentsList(char16_t* buffer, uint32_t* capacity) = 0;
    virtual uint32_t GetTagflag() = 0;
    // Adds the bits; none is ever cleared.
    virtual void SetTagflag(uint32_t bits) = 0;
    virtual Result GetPropBuff(const char16_t* name, char16_t* buffer, uint32_t* capacity) = 0;

protected:
    ~ISpecProd() = default;
};

struct IResource : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0x83CD252E, 0x4FB700AC, 0x29B040A9, 0x23D6A93D);

    virtual Result GetID(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetDesc(char16_t* buffer, uint32_t* capacity) = 0;

protected:
    ~IResource() = default;
};

struct IVendor : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0x529B54D5, 0x4122EE0D, 0xC04FE390, 0x31E4F884);

    virtual uint32_t GetID() = 0;
    virtual Result GetName(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetDescription(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetLearnMoreUrl(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetCity(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetState(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetShippingCity(char16_t* buffer, uint32_t* capacity) = 0;

protected:
    ~IVendor() = default;
};

struct ICatalog : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0xB9AD4D32, 0x4A36DF0F, 0xCA3F6CA9, 0xC25763B1);

    virtual uint32_t GetID() = 0;
    virtual Result GetCode(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetDesc(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetProductList(IOurList** list) = 0;
    virtual Result GetSort(char16_t* buffer, uint32_t* capacity) = 0;

protected:
    ~ICatalog() = default;
};

struct ICover : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0xB9005719, 0x4C3D0DCB, 0x07F303BA, 0x7889714F);

    virtual Result GetID(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetColor(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetMaterial(char16_t* buffer, uint32_t* capacity) = 0;

protected:
    ~ICover() = default;
};

struct IExtend : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0xACEB8428, 0x403151FA, 0x00BAAF88, 0xD1A97F3E);

    virtual uint32_t GetID() = 0;
    virtual Result GetName(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetIcon(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetHtml(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetResList(IOurList** list) = 0;

protected:
    ~IExtend() = default;
};

struct IExtendRes : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0x74752218, 0x485A7BD3, 0x5FFCF7B5, 0xB095953D);

    virtual Result GetUrl(char16_t* buffer, uint32_t* capacity) = 0;

protected:
    ~IExtendRes() = default;
};

enum ESupportedCurrency : int32_t {
    kCurrencyOther = 1,
    kCurrencyCAD = 2,
    kCurrencyEUR = 3,
    kCurrencyGBP = 4,
    kCurrencyJPY = 5,
    kCurrencyAUD = 6,
    kCurrencyRMB = 7,
};

// What the retailer has set. The logo getters put the address of the custom resources in front.
struct IOPRSetting : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0x42C7E7CE, 0x4A7FAF80, 0x77C775A3, 0x852C5F72);

    // One unit, without a terminator.
    virtual Result GetSymbol(char16_t* symbol) = 0;
    // 0 also when the text did not fit.
    virtual Result GetCurrency(ESupportedCurrency* code, char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetResServerAddr(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetCustomResUrl(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetCountryCode(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetUniqueID(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetUniqueDesc(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetLogoUrl(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetLanguage(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetHotLine(char16_t* buffer, uint32_t* capacity) = 0;
    // Flags: 1 thumbnail, 2 logo, 4 co-operation logo.
    virtual Result GetLogoOption(uint32_t* option, uint32_t* flags) = 0;
    // Alignment: 0 middle, 1 top, 2 bottom.
    virtual Result GetLogoDetail(char16_t* thumbnail, uint32_t* thumbnailCapacity, char16_t* logo,
                                 uint32_t* logoCapacity, char16_t* cooperation, uint32_t* cooperationCapacity,
                                 uint32_t* alignment) = 0;
    virtual Result GetAddContent(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetSyncTitle(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetRetailerEmail(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetSplashScreen(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetBrandDes(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetPropBuff(const char16_t* name, char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetExtendList(IOurList** list) = 0;

protected:
    ~IOPRSetting() = default;
};

// Look-ups answer the first record that matches, or null. Texts match in any ASCII letter case.
struct IProductCatalog : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0xF25E6877, 0x4B341A25, 0x5B1AE8BB, 0x62D72851);

    virtual Result GetVendorList(IOurList** list) = 0;
    virtual Result GetCatalogList(IOurList** list) = 0;
    virtual Result GetSetting(IOPRSetting** setting) = 0;
    virtual Result GetCatalogByCode(const char16_t* code, ICatalog** catalog) = 0;
    // Also by the id of one of its variants.
    virtual Result GetProductByID(uint32_t id, IProduct** product) = 0;
    virtual Result GetVendorByID(uint32_t id, IVendor** vendor) = 0;
    virtual Result GetProductResPathByID(uint32_t id, char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetCoverByID(const char16_t* id, ICover** cover) = 0;
    virtual Result GetResourceByID(const char16_t* id, IResource** resource) = 0;
    // Where the retailer's logo and the three pictures of the logo page lie on this device.
    virtual Result GetLogFile(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetPageLogFile(char16_t* thumbnail, uint32_t* thumbnailCapacity, char16_t* logo,
                                  uint32_t* logoCapacity, char16_t* cooperation, uint32_t* cooperationCapacity) = 0;
    virtual Result GetSpecProdList(IOurList** list) = 0;
    virtual Result GetProdRetailerID(char16_t* buffer, uint32_t* capacity) = 0;
    virtual Result GetTagCatalogList(IOurList** list) = 0;

protected:
    ~IProductCatalog() = default;
};

// Looks through a list, which may be null, until a record fits; each is held while it is looked at.
template <class Record, class Fits>
CKVAutoPtr<Record> FindRecord(IOurList* list, Fits fits) {
    const uint32_t count = list ? list->GetItemCount() : 0;
    for (uint32_t i = 0; i < count; ++i) {
        IOprUnknown* item = nullptr;
        if (list->GetItem(i, &item) != kOprOk) continue;
        CKVAutoPtr<Record> record;
        record.Attach(static_cast<Record*>(item));
        if (fits(*record.get())) return record;
    }
    return {};
}

}  // namespace OrderProducts
