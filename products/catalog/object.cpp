/*
 * Finds records in the catalogue's lists and works out where a product's files and the retailer's
 * pictures lie on the device. A look-up takes the first record that fits and leaves it to HandOut
 * to pass it on as the interface asked for. The path functions join the resource folder, store
 * code and language of the configuration with texts from m_setting, so both have to be filled
 * before. Paths leave through CopyWString and follow its size rules; whether the file exists is
 * not checked.
 */
#include "products/catalog/object.h"

#include <string>

#include "products/xml.h"

namespace OrderProducts {

// --- Look-ups

namespace {

// Hands out the first record that fits as the interface that was asked for.
template <class Record, class Asked, class Fits>
Result lookUp(COurList* list, Asked** out, Fits fits) {
    if (!out) return kOprBadArgument;
    // A miss is not handled here: HandOut gets the null record and decides the answer.
    return HandOut<Asked>(FindRecord<Record>(list, fits).get(), out);
}

}  // namespace

Result CProductCatalog::GetCatalogByCode(const char16_t* code, ICatalog** catalog) {
    if (!code) return kOprBadArgument;
    return lookUp<CCatalog>(m_catalogs, catalog, [code](CCatalog& one) { return one.IsSameCode(code) != 0; });
}

Result CProductCatalog::GetCatalogByID(uint32_t id, ICatalog** catalog) {
    return lookUp<CCatalog>(m_catalogs, catalog, [id](CCatalog& one) { return one.GetID() == id; });
}

Result CProductCatalog::GetVendorByID(uint32_t id, IVendor** vendor) {
    return lookUp<CVendor>(m_vendors, vendor, [id](CVendor& one) { return one.GetID() == id; });
}

Result CProductCatalog::GetSpecProdByID(uint32_t id, ISpecProd** product) {
    return lookUp<CSpecProd>(m_specialProducts, product, [id](CSpecProd& one) { return one.GetID() == id; });
}

Result CProductCatalog::GetCoverByID(const char16_t* id, ICover** cover) {
    // Tested before the search, because the callback would hand the null to hasId for every
    // record.
    if (!id) return kOprBadArgument;
    return lookUp<CCover>(m_covers, cover, [id](CCover& one) { return one.hasId(id); });
}

Result CProductCatalog::GetResourceByID(const char16_t* id, IResource** resource) {
    if (!id) return kOprBadArgument;
    return lookUp<CResource>(m_resources, resource, [id](CResource& one) { return one.hasId(id); });
}

// A variant's id leads to its product: with product 10 and its variant 11, both ids give product
// 10. CreateProduct, in contrast, compares product ids only.
Result CProductCatalog::GetProductByID(uint32_t id, IProduct** product) {
    if (!product) return kOprBadArgument;
    CKVAutoPtr<CProduct> found;
    FindRecord<CCatalog>(m_catalogs, [&](CCatalog& catalog) {
        found = FindRecord<CProduct>(catalog.products(), [id](CProduct& one) {
            return one.GetID() == id ||
                   FindRecord<CSubProduct>(one.variants(), [id](CSubProduct& each) { return each.GetID() == id; });
        });
        return found != nullptr;
    });
    return HandOut<IProduct>(found, product);
}

// --- Files on this device

namespace {

// Where a picture of the retailer belongs; empty when its address has no usable extension.
CQuvStringW logoFile(const CGlobalConfig& config, const CQuvStringW& address, const char16_t* kind) {
    // Only the extension comes from the address: with folder "res", store "S1", language "en" and
    // kind "logo", "a/b.png" gives "res/-1/S1_en_logo.png". In "a.b/c" the last dot belongs to a
    // folder, so ".b/c" contains a separator and the result is empty.
    const std::u16string_view text = address.View();
    const size_t dot = text.rfind(u'.');
    if (dot == text.npos || !IsPathPart(text.substr(dot))) return {};
    std::u16string path(config.resourceFolder.View());
    path.append(u"/-1/").append(config.storeCode().View()).append(u"_").append(config.language().View());
    path.append(u"_").append(kind).append(text.substr(dot));
    return path.c_str();
}

}  // namespace

Result CProductCatalog::GetProductResPathByID(uint32_t id, char16_t* to, uint32_t* room) {
    const auto configuration = config();
    if (!configuration) return kOprFailed;
    // Uses the id as asked for, so a variant gets a folder of its own number, not that of its
    // product.
    CQuvStringW path = MWFormat(u"%s/%u", configuration->resourceFolder, id);
    IProduct* found = nullptr;
    GetProductByID(id, &found);
    CKVAutoPtr<IProduct> product;
    // Attach takes over the reference that GetProductByID handed out, so it is released on return.
    // An unknown product leaves isSpecial at 0 and gives the plain folder.
    product.Attach(found);
    int32_t isSpecial = 0;
    if (product) product->GetResRetailerSpecial(&isSpecial);
    const CQuvStringW& retailer = m_setting->retailerCode;
    // The retailer code becomes a folder name, so it has to pass IsPathPart; otherwise the path
    // ends with the id.
    if (isSpecial && !retailer.IsEmpty() && IsPathPart(retailer)) {
        path += u"/";
        path += retailer;
    }
    CopyWString(path, to, room);
    return kOprOk;
}

Result CProductCatalog::GetLogFile(char16_t* to, uint32_t* room) {
    const auto configuration = config();
    if (!configuration || m_setting->retailerLogo.IsEmpty()) return kOprFailed;
    CQuvStringW address(m_setting->customResource);
    address += m_setting->retailerLogo;
    const CQuvStringW path = logoFile(*configuration.get(), address, u"logo");
    return path.IsEmpty() ? kOprFailed : CopyWString(path, to, room);
}

Result CProductCatalog::GetPageLogFile(char16_t* thumbnail, uint32_t* thumbnailCapacity, char16_t* logo,
                                       uint32_t* logoCapacity, char16_t* cooperation, uint32_t* cooperationCapacity) {
    const auto configuration = config();
    if (!configuration || m_setting->logoOption == 0) return kOprFailed;
    const auto copy = [&](const CQuvStringW& picture, const char16_t* kind, char16_t* to, uint32_t* room) {
        // A picture that is not set counts as done, and its buffer and capacity stay untouched.
        if (picture.IsEmpty()) return true;
        CQuvStringW address(m_setting->customResource);
        address += picture;
        const CQuvStringW path = logoFile(*configuration.get(), address, kind);
        return !path.IsEmpty() && CopyWString(path, to, room) == kOprOk;
    };
    // The first failure ends the chain: later buffers are not touched, while those filled before
    // keep their paths.
    const bool isDone = copy(m_setting->thumbnail, u"logoPageThumb", thumbnail, thumbnailCapacity) &&
                        copy(m_setting->logo, u"logoPage", logo, logoCapacity) &&
                        copy(m_setting->cooperationLogo, u"UnionLogoPage", cooperation, cooperationCapacity);
    return isDone ? kOprOk : kOprFailed;
}

}  // namespace OrderProducts
