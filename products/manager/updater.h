#pragma once

#include <atomic>
#include <functional>

#include "products/catalog/object.h"

namespace OrderProducts {

// What the threads of the common manager report.
enum EOPRCommMgrStep : uint32_t {
    kOprResourceCheck = 1,
    kOprVersionsLoaded = 2,
    kOprCatalogDownload = 3,
    kOprCatalogDownloaded = 4,
    kOprDueProducts = 5,
    kOprStarted = 6,
    kOprUpdateEnded = 7,
    kOprCatalogUpdated = 8,
};
// Reports a step with its result, 0 for success, unless the manager has been stopped.
using SendStep = std::function<void(int32_t result, EOPRCommMgrStep step)>;

// Loads the catalogue at the start, and prepares what an update of it would ask the print service. Nothing is sent: the
// application puts the files on the device, and every request ends as one that brought nothing.
//
// 1 is success. Runs on the common manager's threads.
class COPUpdater {
public:
    virtual ~COPUpdater() = default;

    int32_t Update(CGlobalConfig* config, const SendStep& send, CProductCatalog* catalog, const char16_t* catalogPath);

    // The outputs receive what the file says, also when it is not complete.
    static int32_t GetCatalogInfo(const char16_t* path, uint32_t& serverVersion, CQuvStringW& region,
                                  CQuvStringW& resourceServer, CQuvStringW& retailerCode);
    // The text is the caller's to free with XMLWrapper_FreeMemory.
    int32_t FillReqCatalog(char** text, int32_t* length, const char16_t* storeCode) const;
    int32_t DownloadCatalog(const char16_t* path, const char16_t* storeCode);
    int32_t DownloadVersion(const char16_t* path);
    // 1 when the print service has the catalogue that we have.
    int32_t DownloadHosts(uint32_t catalogVersion, const char16_t* region, const char16_t* resourceServer,
                          const char16_t* retailerCode, int32_t anyRetailer);

    static int32_t DownloadHostCallback(int32_t status, const char16_t* data, uint32_t length, void* updater);
    int32_t SaveHostSites(const char16_t* data, uint32_t length);

    int32_t RenameCatalogFile(const char16_t*, const char16_t*) { return 1; }
    // Not 0: changed.
    int32_t IsClientVerChange() const { return 1; }
    void WriteClientVer() {}

    // Progress of a transfer; 1 cancels it.
    static int32_t DownloadHostProgress(uint32_t, int32_t, int32_t, void* updater);
    static int32_t DownloadCatalogProgress(uint32_t, int32_t, int32_t, void* updater);
    static int32_t DownloadVersionProgress(uint32_t, int32_t, int32_t, void* updater);
    static void DownloadCallback(int32_t status, const char*, int32_t, void* result);
    static void DownloadFilelistCallback() {}

    std::atomic<bool> cancelHosts{false};
    std::atomic<bool> cancelCatalog{false};
    std::atomic<bool> cancelVersion{false};
    std::atomic<bool> areHostsChanged{false};

private:
    int32_t buildRequest(const char16_t* storeCode, int32_t contactState);

    int32_t m_contactState = 1;  // 3 once a catalogue or the hosts were asked for
    CKVAutoPtr<CGlobalConfig> m_config;
    CQuvStringW m_region;
    CQuvStringW m_retailerCode;
    uint32_t m_serverVersion = 0;
    bool m_hasHosts = false;
};

}  // namespace OrderProducts
