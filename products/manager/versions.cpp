#include "products/manager/versions.h"

#include "products/xml.h"

namespace OrderProducts {

const char16_t* const CVersionMgr::kAttributes[kKinds] = {u"resversion", u"resserverversion", u"retailerversion",
                                                          u"RetailerResVersionPic"};

int32_t CVersionMgr::LoadVersion(const char16_t* path) {
    m_path = path;
    CPubXmlParser parser;
    if (!parser.Open(path)) return 0;
    const CPubXmlNode root = parser.GetRootNode();
    const CPubXmlNode region = ChildNamed(root, u"region");
    m_region = region.IsValid() ? ContentText(region) : CQuvStringW(u"en");
    const CPubXmlNode catalog = ChildNamed(root, u"catalog");
    if (!catalog.HasAttribute(u"serverversion") || !catalog.HasAttribute(u"site")) return 0;
    m_catalogVersion = AttributeNumber(catalog, u"serverversion");
    m_site = AttributeText(catalog, u"site");

    const CPubXmlNode resource = ChildNamed(root, u"resource");
    if (!resource.IsValid()) return 0;
    for (CPubXmlNode node = resource.GetChild(); node.IsValid(); node = node.NextSibling()) {
        if (!node.HasAttribute(u"id")) continue;
        const uint32_t id = AttributeNumber(node, u"id");
        for (int kind = 0; kind < kKinds; ++kind)
            if (node.HasAttribute(kAttributes[kind]))
                m_versions[kind].emplace(id, AttributeNumber(node, kAttributes[kind]));
    }
    return 1;
}

int32_t CVersionMgr::SaveProductVer() {
    CPubXmlParser parser;
    if (!parser.Open(m_path)) return 0;
    const bool isWritten =
        EachChildNamed(ChildNamed(parser.GetRootNode(), u"resource"), u"product", [this](CPubXmlNode& node) {
            const uint32_t id = AttributeNumber(node, u"id");
            for (int kind = 0; kind < kKinds; ++kind) {
                const auto found = m_versions[kind].find(id);
                if (found != m_versions[kind].end() && !node.SetPropValue(kAttributes[kind], found->second))
                    return false;
            }
            return true;
        });
    return isWritten && parser.Save(m_path);
}

int32_t CVersionMgr::SaveCatalogInfo(const char16_t* newerFile) {
    constexpr std::u16string_view kNew = u"<sales/>";
    CPubXmlParser newer, kept;
    if (!newer.Open(newerFile)) return 0;
    if (!kept.Open(m_path) && !kept.Open(kNew.data(), static_cast<uint32_t>(kNew.size()))) return 0;
    const CPubXmlNode from = newer.GetRootNode();
    CPubXmlNode to = kept.GetRootNode();
    const auto child = [&to](const char16_t* name) {
        const CPubXmlNode found = ChildNamed(to, name);
        return found.IsValid() ? found : to.AddChild(name);
    };
    bool isWritten = true;
    for (const char16_t* name : {u"version", u"language"})
        isWritten &= to.SetPropValue(name, AttributeText(from, name));
    CPubXmlNode catalog = child(u"catalog");
    for (const char16_t* name : {u"serverversion", u"latestdate", u"site"})
        isWritten &= catalog.SetPropValue(name, AttributeText(ChildNamed(from, u"catalog"), name));
    for (const char16_t* name : {u"currency", u"region"})
        isWritten &= child(name).SetContentValue(ContentText(ChildNamed(from, name)));
    return child(u"resource").IsValid() && isWritten && kept.Save(m_path);
}

int32_t CVersionMgr::UpdateProductVer(uint32_t id, uint32_t resource, uint32_t server, uint32_t retailer,
                                      IProductCatalog* catalog, uint32_t retailerPicture) {
    IProduct* found = nullptr;
    if (catalog) catalog->GetProductByID(id, &found);
    if (found) {
        found->SetResRetailerSpecial(retailer != 0);
        found->Release();
    }
    const bool isKnown = m_versions[kResource].count(id) != 0;
    m_versions[kResource][id] = isKnown ? resource : 0;
    m_versions[kServer][id] = server;
    m_versions[kRetailer][id] = retailer;
    m_versions[kRetailerPicture][id] = retailerPicture;
    if (isKnown) return 1;

    CPubXmlParser parser;
    parser.Open(m_path);
    CPubXmlNode node = ChildNamed(parser.GetRootNode(), u"resource").AddChild(u"product");
    if (node.IsValid() && node.SetPropValue(u"id", id) && node.SetPropValue(kAttributes[kResource], 0u) &&
        node.SetPropValue(kAttributes[kServer], server) && node.SetPropValue(kAttributes[kRetailer], retailer))
        parser.Save(m_path);
    return 0;
}

uint32_t CVersionMgr::version(Kind kind, uint32_t id) const {
    const auto found = m_versions[kind].find(id);
    return found == m_versions[kind].end() ? 0 : found->second;
}

int32_t CVersionMgr::IsProductUpdated(uint32_t id, uint32_t version) const {
    const auto found = m_versions[kServer].find(id);
    return found != m_versions[kServer].end() && version >= found->second;
}

int32_t CVersionMgr::GetProductFirstResVersion(uint32_t& id, uint32_t& resource, uint32_t& retailer,
                                               uint32_t& retailerPicture) {
    m_next = m_versions[kResource].begin();
    return GetProductNextResVersion(id, resource, retailer, retailerPicture);
}

int32_t CVersionMgr::GetProductNextResVersion(uint32_t& id, uint32_t& resource, uint32_t& retailer,
                                              uint32_t& retailerPicture) {
    if (m_next == m_versions[kResource].end()) return 0;
    id = m_next->first;
    ++m_next;
    return GetProductResVersionByProdID(id, resource, &retailer, &retailerPicture);
}

int32_t CVersionMgr::GetProductResVersionByProdID(uint32_t id, uint32_t& resource, uint32_t* retailer,
                                                  uint32_t* retailerPicture) const {
    resource = version(kResource, id);
    if (retailer) *retailer = version(kRetailer, id);
    if (retailerPicture) *retailerPicture = version(kRetailerPicture, id);
    return m_versions[kResource].count(id) != 0;
}

}  // namespace OrderProducts
