#include "products/manager/updater.h"

#include "foundation/files.h"
#include "products/xml.h"

namespace OrderProducts {

int32_t COPUpdater::Update(CGlobalConfig* config, const SendStep& send, CProductCatalog* catalog,
                           const char16_t* catalogPath) {
    if (!config) return 0;
    m_config = config;
    if (!catalog) return 0;

    // One look at the file serves the check and the load.
    const auto load = [catalog](const char16_t* path, auto check) {
        CPubXmlParser parser;
        return path && *path && parser.Open(path) && check(parser.GetRootNode()) &&
               catalog->Init(parser.GetRootNode()) == kOprOk;
    };
    CQuvStringW stored, fresh;
    config->GetStoreCatalogFile(stored);
    config->GetStoreNewCatalogFile(fresh);
    if (load(stored, CProductCatalog::HasAllSections)) return 1;
    if (load(catalogPath, [](const CPubXmlNode& root) { return ChildNamed(root, u"setting").IsValid(); })) return 1;

    CanContectZelvora(config->GetReqSite(1));
    send(0, kOprCatalogDownload);
    if (!DownloadCatalog(fresh, config->storeCode())) return 0;
    const auto trial = MakeOpr<CProductCatalog>();
    const auto owner = std::make_shared<OwnerLink>();
    owner->set(trial, config);
    trial->SetORPMgr(owner);
    if (trial->Init(fresh) == kOprOk) MoveFileEx(fresh, stored, MOVEFILE_REPLACE_EXISTING);
    owner->cut();
    send(0, kOprCatalogDownloaded);
    return catalog->Init(stored) == kOprOk;
}

int32_t COPUpdater::GetCatalogInfo(const char16_t* path, uint32_t& serverVersion, CQuvStringW& region,
                                   CQuvStringW& resourceServer, CQuvStringW& retailerCode) {
    CPubXmlParser parser;
    if (!parser.Open(path)) return 0;
    const CPubXmlNode root = parser.GetRootNode();
    const CPubXmlNode setting = ChildNamed(root, u"setting");
    for (CPubXmlNode node = setting.GetChild(); node.IsValid(); node = node.NextSibling()) {
        if (IsNamed(node, u"region")) region = ContentText(node);
        if (IsNamed(node, u"resourceserver")) resourceServer = ContentText(node);
        if (IsNamed(node, u"serverversion")) serverVersion = ContentNumber(node);
        if (IsNamed(node, u"retailercode")) retailerCode = ContentText(node);
    }
    for (const char16_t* section : {u"vendors", u"setting", u"regions", u"billingregions", u"iccs", u"catalogs"})
        if (!ChildNamed(root, section).IsValid()) return 0;
    return 1;
}

// --- Requests

int32_t COPUpdater::FillReqCatalog(char** text, int32_t* length, const char16_t* storeCode) const {
    if (!m_config || !m_config->GetClientInfoNode().IsValid()) return 0;
    CPubXmlSave* const document = XMLWrapper_CreateDocument();
    CPubXmlNode root = XMLWrapper_CreateRootNode(document, u"request");
    CPubXmlNode catalog = XMLWrapper_AddChildNode(root, u"catalog");
    bool isDone = catalog.IsValid();
    if (isDone) {
        XMLWrapper_SetPropValue(catalog, u"version", u"2.0");
        XMLWrapper_SetPropValue(catalog, u"language", m_config->language());
        CPubXmlNode store = ChildNamed(catalog, u"StoreId");
        XMLWrapper_SetContentValue(store, storeCode);
        isDone = XMLWrapper_DumpToMemory(document, text, length, "UTF-8") && *text;
    }
    XMLWrapper_FreeDocument(document);
    return isDone;
}

int32_t COPUpdater::buildRequest(const char16_t* storeCode, int32_t contactState) {
    char* text = nullptr;
    int32_t length = 0;
    if (!m_config || !IsInternetConnected() || !FillReqCatalog(&text, &length, storeCode)) return 0;
    m_contactState = contactState;
    XMLWrapper_FreeMemory(text);
    return 1;
}

int32_t COPUpdater::DownloadCatalog(const char16_t*, const char16_t* storeCode) { return buildRequest(storeCode, 3); }

int32_t COPUpdater::DownloadVersion(const char16_t*) { return m_config ? buildRequest(m_config->storeCode(), 1) : 0; }

int32_t COPUpdater::DownloadHosts(uint32_t catalogVersion, const char16_t*, const char16_t* resourceServer,
                                  const char16_t* retailerCode, int32_t anyRetailer) {
    if (!m_config || !IsInternetConnected() || IsClientVerChange() || !buildRequest(retailerCode, 3)) return 0;
    const bool isSame = resourceServer && *resourceServer && catalogVersion != 0 && m_hasHosts &&
                        m_serverVersion == catalogVersion &&
                        (anyRetailer || quv_wcscmpi(m_retailerCode, retailerCode) == 0);
    if (!isSame) areHostsChanged = true;
    return isSame;
}

int32_t COPUpdater::DownloadHostCallback(int32_t status, const char16_t* data, uint32_t length, void* object) {
    auto* updater = static_cast<COPUpdater*>(object);
    if (!updater) return status;
    updater->m_hasHosts = status == 0;
    return status ? status : updater->SaveHostSites(data, length);
}

int32_t COPUpdater::SaveHostSites(const char16_t* data, uint32_t length) {
    if (!m_config) return 0;
    CPubXmlParser parser;
    if (!parser.Open(data, length)) return 1;
    const CPubXmlNode root = parser.GetRootNode();
    const CPubXmlNode host = ChildNamed(root, u"webhost");
    if (!host.IsValid()) return 0;
    m_config->SetWebHost(ContentText(host));
    const CPubXmlNode addresses = ChildNamed(root, u"Appini");
    if (const CPubXmlNode url = ChildNamed(addresses, u"cataversionurl"); url.IsValid())
        m_config->SetCatalogVersionUrl(ContentText(url));
    if (const CPubXmlNode url = ChildNamed(addresses, u"catalogurl"); url.IsValid())
        m_config->SetCatalogUrl(ContentText(url));
    if (const CQuvStringW folder = ContentText(ChildNamed(root, u"webdir")); !folder.IsEmpty())
        m_config->SetRegionDir(MWFormat(u"/%s", folder));
    m_region = ContentText(ChildNamed(root, u"region"));
    m_serverVersion = ContentNumber(ChildNamed(root, u"serverversion"));
    m_retailerCode = ContentText(ChildNamed(root, u"retailercode"));
    m_config->SaveWebUrl(nullptr);
    return 1;
}

int32_t COPUpdater::DownloadHostProgress(uint32_t, int32_t, int32_t, void* updater) {
    return !updater || static_cast<COPUpdater*>(updater)->cancelHosts;
}

int32_t COPUpdater::DownloadCatalogProgress(uint32_t, int32_t, int32_t, void* updater) {
    return !updater || static_cast<COPUpdater*>(updater)->cancelCatalog;
}

int32_t COPUpdater::DownloadVersionProgress(uint32_t, int32_t, int32_t, void* updater) {
    return !updater || static_cast<COPUpdater*>(updater)->cancelVersion;
}

void COPUpdater::DownloadCallback(int32_t status, const char*, int32_t, void* result) {
    if (result) *static_cast<int32_t*>(result) = status;
}

}  // namespace OrderProducts
