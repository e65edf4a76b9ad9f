// Which resources of the products are out of date, where they would come from and where they belong.

#include <algorithm>

#include "platform/log.h"
#include "platform/text.h"
#include "products/manager/common.h"
#include "products/xml.h"

namespace OrderProducts {

namespace {

constexpr uint32_t kApplication = 0xFFFFFFFF;  // stands for the application's own resources
constexpr uint32_t kNotConnected = 0xFFF;
constexpr uint32_t kNotFetched = 0xFFFFFFF4;

// Nothing here opens a connection. The log tells whoever fills the resource folder what is missing in it.
int32_t fetch(const CQuvStringW& address, const CQuvStringW& folder, const CQuvStringW& name) {
    MyFolderCreate(folder);
    ZEL_LOG(LogPriority::Information, "template_mgr", "not fetched: %s for %s%s", toUtf8(address).c_str(),
            toUtf8(folder).c_str(), toUtf8(name).c_str());
    return 0;
}

}  // namespace

CKVAutoPtr<CProduct> COPRCommonManager::product(uint32_t id) {
    IProduct* found = nullptr;
    m_catalog->GetProductByID(id, &found);
    CKVAutoPtr<CProduct> held;
    held.Attach(static_cast<CProduct*>(found));
    return held;
}

CKVAutoPtr<COPRSetting> COPRCommonManager::setting() {
    IOPRSetting* found = nullptr;
    m_catalog->GetSetting(&found);
    CKVAutoPtr<COPRSetting> held;
    held.Attach(static_cast<COPRSetting*>(found));
    return held;
}

Result COPRCommonManager::StartThreadDownloadRes() {
    const CLockCri running(m_downloadRun.GetCri()), loading(m_startRun.GetCri());
    if (m_isStopped) return kOprOk;
    CheckResVer();
    DownloadRes();
    return kOprOk;
}

void COPRCommonManager::CheckResVer() {
    const bool isConnected = CanContectZelvora(m_config->GetReqSite(1)) != 0;
    if (!isConnected) return;
    send(0, kOprResourceCheck);

    CQuvStringW currentFile, newFile;
    m_config->GetResVerFile(currentFile);
    m_config->GetNewResVerFile(newFile);
    CVersionMgr current, newest;
    current.LoadVersion(currentFile);
    const bool isFetched = m_updater.DownloadVersion(newFile) != 0;
    const bool isLoaded = newest.LoadVersion(newFile) != 0;
    send(isFetched && isLoaded ? 0 : -1, kOprVersionsLoaded);
    current.SaveCatalogInfo(newFile);

    std::vector<uint32_t> due;
    bool isAnyDue = false;
    uint32_t id, resource, retailer, picture;
    for (int32_t isOne = newest.GetProductFirstResVersion(id, resource, retailer, picture); isOne;
         isOne = newest.GetProductNextResVersion(id, resource, retailer, picture)) {
        uint32_t oldResource, oldRetailer, oldPicture;
        current.GetProductResVersionByProdID(id, oldResource, &oldRetailer, &oldPicture);
        if (retailer > oldRetailer || (retailer == 0 && resource > oldResource) || picture > oldPicture) {
            isAnyDue = true;
            char16_t path[260];
            uint32_t units = 260;
            if (m_catalog->GetProductResPathByID(id, path, &units) == kOprOk) due.push_back(id);
        } else if (const auto known = product(id)) {
            known->SetResStatus(kProductKept);
        }
        current.UpdateProductVer(id, oldResource, resource, oldRetailer, m_catalog, oldPicture);
    }
    if (isAnyDue) current.SaveProductVer();

    for (size_t i = due.size(); i-- > 0 && !m_isStopped;) {
        const auto isDropped = resourceCallbacks.isDropped;
        if (due[i] != 0 && (!isDropped || isDropped(0, due[i], m_user) == 1)) due.erase(due.begin() + i);
    }
    uint32_t application;
    current.GetProductResVersionByProdID(kApplication, application, nullptr, nullptr);
    if (application < newest.GetCatalogVersion() || m_updater.areHostsChanged) due.insert(due.begin(), kApplication);
    setDownloadList(due);

    ZEL_LOG(LogPriority::Error, "template_mgr", "COPRCommonManager::CheckResVer3");
    send(0, kOprDueProducts);
    SetDownloadUrl(newFile);
    if (resourceCallbacks.list && !m_isStopped)
        resourceCallbacks.list(0, due.data(), static_cast<uint32_t>(due.size()), m_user);
}

void COPRCommonManager::DownloadRes() {
    CQuvStringW currentFile, newFile;
    m_config->GetResVerFile(currentFile);
    m_config->GetNewResVerFile(newFile);
    CVersionMgr current, newest;
    if (!current.LoadVersion(currentFile) || !newest.LoadVersion(newFile)) return send(-1, kOprUpdateEnded);

    const bool isConnected = IsInternetConnected() != 0;
    while (!m_isStopped) {
        uint32_t id;
        {
            const std::lock_guard guard(m_listLock);
            if (m_downloadList.empty()) break;
            id = m_downloadList.front();
            m_downloadList.erase(m_downloadList.begin());
        }
        uint32_t resource = newest.GetCatalogVersion(), retailer = 0, picture = 0;
        if (id != kApplication) newest.GetProductResVersionByProdID(id, resource, &retailer, &picture);
        const auto known = product(id);
        int32_t isSpecial = 0;
        if (known) known->GetResRetailerSpecial(&isSpecial);

        bool isFetched = DownloadProductResource(id, isSpecial != 0) != 0;
        if (!isFetched && isSpecial) isFetched = DownloadProductResource(id, false) != 0;
        if (resourceCallbacks.product)
            resourceCallbacks.product(isFetched ? 0 : isConnected ? kNotFetched : kNotConnected, id, m_user);
        if (isFetched) {
            current.UpdateProductVer(id, resource, resource, retailer, m_catalog, picture);
            current.SaveProductVer();
            if (id == kApplication) m_resourceVersion = resource;
            if (known) known->SetResStatus(kProductKept);
        } else if (known && isSpecial) {
            known->SetResRetailerSpecial(0);
        }
    }
    send(isConnected ? 0 : -1, kOprUpdateEnded);
    current.SaveProductVer();
}

// 1 when everything is on the device.
int32_t COPRCommonManager::DownloadProductResource(uint32_t id, bool isRetailerSpecial) {
    const auto retailer = setting();
    if (id == kApplication) return DownloadLogoResource(retailer->customResource);
    CQuvStringW folder = MWFormat(u"%s/%u", m_config->resourceFolder, id);
    CQuvStringW address = MWFormat(u"%s%u/", retailer->customResource, id);
    if (isRetailerSpecial && IsPathPart(retailer->retailerCode)) {
        folder = MWFormat(u"%s/%s", folder, retailer->retailerCode);
        address = MWFormat(u"%s%s/", address, retailer->retailerCode);
    }
    if (const auto known = product(id)) known->DownloadPicList(address, folder);
    return fetch(address, folder, CQuvStringW());
}

int32_t COPRCommonManager::DownloadLogoResource(const CQuvStringW& server) {
    const auto retailer = setting();
    const CQuvStringW logo = TextOf(*m_catalog.get(), &CProductCatalog::GetLogFile);
    int32_t isFetched = 1;
    if (!logo.IsEmpty()) isFetched &= fetch(MWFormat(u"%s%s", server, retailer->retailerLogo), CQuvStringW(), logo);

    char16_t files[3][260] = {};
    uint32_t units[3] = {260, 260, 260};
    m_catalog->GetPageLogFile(files[0], &units[0], files[1], &units[1], files[2], &units[2]);
    const CQuvStringW* const pictures[] = {&retailer->thumbnail, &retailer->logo, &retailer->cooperationLogo};
    for (int i = 0; i < 3; ++i)
        if (*files[i]) isFetched &= fetch(MWFormat(u"%s%s", server, *pictures[i]), CQuvStringW(), files[i]);
    return isFetched;
}

int32_t COPRCommonManager::DownloadSplashIcon() {
    const auto retailer = setting();
    if (!IsPathPart(retailer->retailerCode) || !IsPathPart(retailer->language)) return 0;
    return fetch(MWFormat(u"%s%s", retailer->customResource, retailer->splashScreen),
                 MWFormat(u"%s/-1", m_config->resourceFolder),
                 MWFormat(u"/%s_%s_splash.png", retailer->retailerCode, retailer->language));
}

void COPRCommonManager::SetDownloadUrl(const CQuvStringW& versionFile) {
    ZEL_LOG(LogPriority::Error, "template_mgr", "GLO COPRCommonManager");
    const std::vector<uint32_t> due = downloadList();
    CPubXmlParser parser;
    parser.Open(versionFile);
    const CPubXmlNode resource = ChildNamed(parser.GetRootNode(), u"resource");
    for (CPubXmlNode node = resource.GetChild(); node.IsValid(); node = node.NextSibling()) {
        const uint32_t id = AttributeNumber(node, u"id");
        if (std::find(due.begin(), due.end(), id) == due.end()) continue;
        if (const auto known = product(id)) known->SetPicListUrl(ChildNamed(node, u"PicList"));
    }
}

}  // namespace OrderProducts
