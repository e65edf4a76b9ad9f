#pragma once

#include <atomic>
#include <list>
#include <mutex>
#include <vector>

#include "foundation/locks.h"
#include "products/manager/updater.h"
#include "products/manager/versions.h"

namespace OrderProducts {

using StepCallback = int32_t (*)(int32_t result, EOPRCommMgrStep step, void* user);

// Keeps the catalogue and the threads that load and update it.
//
// Any thread may call it. Steps are reported on the manager's own threads. Stop and the last Release wait for them, so
// do not call these with a lock that the callback takes; the last Release never comes from the callback.
struct IOPRCommonManager : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0x6F7BCA18, 0x48B1AE7A, 0x76B6289F, 0xE745E448);

    // 0 when the catalogue is being loaded: then step 6 follows, unless the manager is stopped before.
    virtual Result Start(const char16_t* guid, const char16_t* title, const char16_t* version, const char16_t* language,
                         const char16_t* dataPath, StepCallback callback, void* user, const char16_t* catalogPath,
                         const char16_t* storeCode, const char16_t* text, int32_t flag) = 0;
    virtual Result Reconnect() = 0;
    // No step is reported afterwards, and no thread is left. From the callback itself it only asks the threads to end.
    virtual Result Stop() = 0;
    // This and StartDownloadFunc always answer 0. They do nothing before a start and after a stop.
    virtual Result CheckNewestCatalog() = 0;
    virtual Result GetProductCatalog(IProductCatalog** catalog) = 0;
    // Both folders are optional.
    virtual Result GetAppResDirectory(char16_t* data, uint32_t* dataCapacity, char16_t* resources,
                                      uint32_t* resourcesCapacity) = 0;
    // These products' resources come first.
    virtual Result SetHighPriProd(const uint32_t* ids, uint32_t count) = 0;
    virtual Result GetAppResVersion(uint32_t* version) = 0;
    virtual Result StartDownloadFunc() = 0;

protected:
    ~IOPRCommonManager() = default;
};
inline constexpr OPR_GUID g_IOPRCommonManager = IOPRCommonManager::kId;

// Makes a common manager, a catalogue or a configuration, with one reference.
Result CreateOPRObject(const OPR_GUID& id, void** object);

// How the application would take part in fetching resources. Each is optional, and gets the manager's user pointer.
struct ResourceCallbacks {
    // The products whose resources are due; result -1 without a connection.
    void (*list)(int32_t result, const uint32_t* ids, uint32_t count, void* user) = nullptr;
    void (*product)(Result result, uint32_t id, void* user) = nullptr;
    // 1 drops a due product. Without this callback all are dropped.
    int32_t (*isDropped)(int32_t reserved, uint32_t id, void* user) = nullptr;
};

class COPRCommonManager : public OprObject<IOPRCommonManager> {
public:
    COPRCommonManager();
    ~COPRCommonManager() override;

    Result Start(const char16_t* guid, const char16_t* title, const char16_t* version, const char16_t* language,
                 const char16_t* dataPath, StepCallback callback, void* user, const char16_t* catalogPath,
                 const char16_t* storeCode, const char16_t* text, int32_t flag) override;
    Result Reconnect() override { return kOprOk; }
    Result Stop() override;
    Result CheckNewestCatalog() override;
    Result GetProductCatalog(IProductCatalog** catalog) override {
        return HandOut<IProductCatalog>(m_catalog, catalog);
    }
    Result GetAppResDirectory(char16_t* data, uint32_t* dataCapacity, char16_t* resources,
                              uint32_t* resourcesCapacity) override;
    Result SetHighPriProd(const uint32_t* ids, uint32_t count) override;
    Result GetAppResVersion(uint32_t* version) override;
    Result StartDownloadFunc() override;

    // The products whose resources are due, the next one first.
    std::vector<uint32_t> downloadList();
    void setDownloadList(std::vector<uint32_t> ids);
    CGlobalConfig& config() { return *m_config.get(); }
    // To be set before the start. Nobody does as yet.
    ResourceCallbacks resourceCallbacks;
    // 1 cancels a transfer: once the manager is stopped.
    static int32_t DownloadProgress(uint32_t, int32_t, int32_t, void* manager);
    static int32_t DownloadProdResProgress(uint32_t kind, int32_t done, int32_t all, void* manager) {
        return DownloadProgress(kind, done, all, manager);
    }
    static void DownloadCallback(int32_t status, const char* data, int32_t length, void* result) {
        COPUpdater::DownloadCallback(status, data, length, result);
    }

private:
    using Run = uint32_t (COPRCommonManager::*)();
    struct Worker {
        COPRCommonManager* manager;
        Run run;
        pthread_t thread{};
        std::atomic<bool> isDone{false};
    };
    // The start thread has loaded the catalogue once this is 2.
    enum StartState { kIdle = 0, kStarting = 1, kStarted = 2 };

    Result startWorker(Run run);
    static void* runWorker(void* worker);
    void send(int32_t result, EOPRCommMgrStep step);

    // What the four threads do.
    Result StartThreadFunc();
    Result StartThreadUpdateCatalogFunc();
    Result StartThreadDownload();
    Result StartThreadDownloadRes();

    int32_t InitMember();
    int32_t UpdateCatalog();
    void CreateResDownThread();

    // The resources of products: manager_resources.cpp.
    void CheckResVer();
    void DownloadRes();
    int32_t DownloadProductResource(uint32_t id, bool isRetailerSpecial);
    int32_t DownloadLogoResource(const CQuvStringW& server);
    int32_t DownloadSplashIcon();
    void SetDownloadUrl(const CQuvStringW& versionFile);
    void DownloadExtendRes() {}
    void SetHighPriImage() {}
    CKVAutoPtr<CProduct> product(uint32_t id);
    CKVAutoPtr<COPRSetting> setting();

    const CKVAutoPtr<CGlobalConfig> m_config = MakeOpr<CGlobalConfig>();
    const CKVAutoPtr<CProductCatalog> m_catalog = MakeOpr<CProductCatalog>();
    const OwnerLinkPtr m_link = std::make_shared<OwnerLink>();
    COPUpdater m_updater;

    // Written before the start thread exists.
    StepCallback m_callback = nullptr;
    void* m_user = nullptr;
    CQuvStringW m_catalogPath;

    std::atomic<StartState> m_startState{kIdle};
    std::atomic<uint32_t> m_resourceVersion{0};

    // The flag and the list of threads change together: while it is set, no thread is added.
    std::mutex m_workerLock;
    std::atomic<bool> m_isStopped{true};
    std::list<Worker> m_workers;
    // Whoever waits for the threads. No thread of ours ever takes it.
    std::mutex m_joinLock;

    // One run of a kind at a time. Whoever takes several takes them in this order. Stop takes none.
    CMyCri m_downloadRun;
    CMyCri m_startRun;  // the others take it too: nobody reads the catalogue while it is being loaded
    CMyCri m_updateRun;

    std::mutex m_listLock;
    std::vector<uint32_t> m_downloadList;
};

}  // namespace OrderProducts
