#pragma once

#include <map>

#include "products/catalog/catalog.h"
#include "products/catalog/config.h"

namespace OrderProducts {

// The file that says which versions of each product's resources are on this device. One thread at a time; 1 is success.
class CVersionMgr {
public:
    CVersionMgr() = default;
    CVersionMgr(const CVersionMgr&) = delete;
    CVersionMgr& operator=(const CVersionMgr&) = delete;

    int32_t LoadVersion(const char16_t* path);
    // Both write into the file that was loaded.
    int32_t SaveProductVer();
    // Takes over what a newer file says of the catalogue. Makes the file when there is none.
    int32_t SaveCatalogInfo(const char16_t* newerFile);
    // 0 for a product that was not known: it is added to the file, without resources as yet.
    int32_t UpdateProductVer(uint32_t id, uint32_t resource, uint32_t server, uint32_t retailer,
                             IProductCatalog* catalog, uint32_t retailerPicture);

    int32_t IsProductUpdated(uint32_t id, uint32_t version) const;
    // A walk in ascending order of ids; 0 at the end.
    int32_t GetProductFirstResVersion(uint32_t& id, uint32_t& resource, uint32_t& retailer, uint32_t& retailerPicture);
    int32_t GetProductNextResVersion(uint32_t& id, uint32_t& resource, uint32_t& retailer, uint32_t& retailerPicture);
    int32_t GetProductResVersionByProdID(uint32_t id, uint32_t& resource, uint32_t* retailer,
                                         uint32_t* retailerPicture) const;

    uint32_t GetCatalogVersion() const { return m_catalogVersion; }
    const CQuvStringW& GetCatalogRegion() const { return m_region; }
    const CQuvStringW& GetSite() const { return m_site; }

private:
    enum Kind { kResource, kServer, kRetailer, kRetailerPicture, kKinds };
    using Versions = std::map<uint32_t, uint32_t>;

    static const char16_t* const kAttributes[kKinds];
    uint32_t version(Kind kind, uint32_t id) const;

    uint32_t m_catalogVersion = 0;
    Versions m_versions[kKinds];
    Versions::const_iterator m_next = m_versions[kResource].end();
    CQuvStringW m_path;
    CQuvStringW m_region;
    CQuvStringW m_site;
};

}  // namespace OrderProducts
