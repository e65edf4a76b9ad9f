/*
 * Loads and updates the catalogue on worker threads and reports the steps to the application's
 * callback. Start prepares the configuration and starts the loading thread; the other requests
 * start threads that fetch a newer catalogue and then its resources. Each thread goes through
 * startWorker and runWorker, and each report through send, which falls silent once the manager is
 * stopped. Stop raises the stop and cancel flags, which the workers look at between their steps,
 * and then joins them. The run locks keep an update from overlapping a load or another update.
 */
#include "products/manager/common.h"

#include <algorithm>

namespace OrderProducts {

namespace {

// The manager whose thread this is.
thread_local const COPRCommonManager* t_manager = nullptr;

template <class T>
Result create(void** object) {
    // Detach passes the reference on to the caller; without it the object would die with this
    // local pointer.
    auto made = MakeOpr<T>();
    *object = made.Detach();
    return kOprOk;
}

}  // namespace

Result CreateOPRObject(const OPR_GUID& id, void** object) {
    if (!object) return kOprBadArgument;
    if (id == g_IOPRCommonManager) return create<COPRCommonManager>(object);
    if (id == g_IProductCatalogEx) return create<CProductCatalog>(object);
    if (id == g_IGlobalConfigEx) return create<CGlobalConfig>(object);
    // *object keeps its old value here, so callers have to look at the result before the pointer.
    return kOprUnknownClass;
}

// GetProductCatalog hands the catalogue out, so it can outlive the manager. It therefore gets a
// shared link, which the destructor cuts, and no direct pointer to the manager.
COPRCommonManager::COPRCommonManager() {
    m_link->set(m_catalog, m_config);
    m_catalog->SetORPMgr(m_link);
}

COPRCommonManager::~COPRCommonManager() {
    // The threads have to be gone before the link is cut and the members die. On one of the
    // manager's own threads Stop returns without joining, which is why the last Release must not
    // come from there.
    Stop();
    m_link->cut();
}

Result COPRCommonManager::Start(const char16_t* guid, const char16_t* title, const char16_t* version,
                                const char16_t* language, const char16_t* dataPath, StepCallback callback, void* user,
                                const char16_t* catalogPath, const char16_t* storeCode, const char16_t*, int32_t) {
    // Checked before Stop, so a call with bad arguments leaves a running manager as it was.
    if (!guid || !callback || !title || !version || !language) return kOprBadArgument;
    Stop();  // threads of an earlier start read what changes now
    if (!m_config->Init(dataPath, guid, title, version, language, storeCode)) return kOprFailed;
    m_user = user;
    m_callback = callback;
    m_catalogPath = catalogPath;
    m_startState = kStarting;
    m_updater.cancelHosts = m_updater.cancelCatalog = m_updater.cancelVersion = false;
    m_catalog->SetStop(false);
    {
        // Lifted last: until now startWorker turns away every request, so no thread sees a
        // half-finished setup.
        const std::lock_guard guard(m_workerLock);
        m_isStopped = false;
    }
    const Result result = startWorker(&COPRCommonManager::StartThreadFunc);
    if (result != kOprOk) m_startState = kIdle;
    return result;
}

Result COPRCommonManager::Stop() {
    {
        // Set under the lock that startWorker holds while it adds a thread. After this block the
        // list can only shrink, and the swap below misses nobody.
        const std::lock_guard guard(m_workerLock);
        m_isStopped = true;
    }
    m_updater.cancelHosts = m_updater.cancelCatalog = m_updater.cancelVersion = true;
    m_catalog->SetStop(true);
    // Two of our threads that stopped the manager would wait for each other. Another one joins them later.
    if (t_manager == this) return kOprOk;

    // A second caller waits here until the first has joined. Otherwise it would find the list
    // already emptied and return while threads still run.
    const std::lock_guard joining(m_joinLock);
    std::list<Worker> workers;
    {
        const std::lock_guard guard(m_workerLock);
        // Joined from a local list without m_workerLock, because a worker that is just asking for
        // another thread needs that lock to end. Swapping a std::list leaves its nodes in place,
        // so the workers' pointers stay valid.
        workers.swap(m_workers);
    }
    for (const Worker& worker : workers) pthread_join(worker.thread, nullptr);
    if (m_startState == kStarted) m_catalog->Uninit();
    m_startState = kIdle;
    return kOprOk;
}

// --- Threads

Result COPRCommonManager::startWorker(Run run) {
    const std::lock_guard guard(m_workerLock);
    if (m_isStopped) return kOprFailed;
    // Threads that have ended are joined here, so they do not pile up until the next Stop.
    for (auto worker = m_workers.begin(); worker != m_workers.end();) {
        if (worker->isDone) {
            pthread_join(worker->thread, nullptr);
            worker = m_workers.erase(worker);
        } else {
            ++worker;
        }
    }
    // The thread keeps a pointer to this entry. A std::list does not move its entries when others
    // come and go, as a vector would.
    Worker& worker = m_workers.emplace_back();
    worker.manager = this;
    worker.run = run;
    if (Zel_CreateThread(runWorker, &worker, &worker.thread)) return kOprOk;
    m_workers.pop_back();
    return kOprFailed;
}

void* COPRCommonManager::runWorker(void* argument) {
    auto* worker = static_cast<Worker*>(argument);
    // Lets Stop notice that it was called from the callback, where a join would make the thread
    // wait for itself.
    t_manager = worker->manager;
    (worker->manager->*worker->run)();
    worker->isDone = true;
    return nullptr;
}

void COPRCommonManager::send(int32_t result, EOPRCommMgrStep step) {
    // A step that passed this check may still be on its way when the flag goes up; Stop covers
    // that case by joining the thread.
    if (!m_isStopped) m_callback(result, step, m_user);
}

Result COPRCommonManager::StartThreadFunc() {
    const CLockCri running(m_startRun.GetCri());
    if (m_isStopped) return kOprOk;
    const bool isLoaded = InitMember() != 0;
    if (isLoaded && !m_isStopped) m_startState = kStarted;
    send(isLoaded ? 0 : -1, kOprStarted);
    return kOprOk;
}

int32_t COPRCommonManager::InitMember() {
    m_startState = kIdle;
    return m_updater.Update(
        m_config, [this](int32_t result, EOPRCommMgrStep step) { send(result, step); }, m_catalog, m_catalogPath);
}

Result COPRCommonManager::StartThreadDownload() {
    const CLockCri running(m_downloadRun.GetCri()), loading(m_startRun.GetCri());
    if (m_isStopped) return kOprOk;
    DownloadSplashIcon();
    return CheckNewestCatalog();
}

Result COPRCommonManager::CheckNewestCatalog() {
    // A run that asks for the hosts now gives up, for the new one asks again.
    m_updater.cancelHosts = true;
    // Waits until the earlier run has given up. Clearing the flag without this wait could take it
    // back before that run had seen it.
    const CLockCri running(m_updateRun.GetCri());
    m_updater.cancelHosts = false;
    // A Stop may have raised the flag just before the line above cleared it. Since Stop sets
    // m_isStopped first, this second look puts the request back.
    if (m_isStopped) m_updater.cancelHosts = true;
    startWorker(&COPRCommonManager::StartThreadUpdateCatalogFunc);
    return kOprOk;
}

Result COPRCommonManager::StartDownloadFunc() {
    startWorker(&COPRCommonManager::StartThreadDownload);
    return kOprOk;
}

Result COPRCommonManager::StartThreadUpdateCatalogFunc() {
    {
        // The locks cover the catalogue update alone and are free again before the resources'
        // thread is started.
        const CLockCri loading(m_startRun.GetCri()), running(m_updateRun.GetCri());
        if (m_isStopped) return kOprOk;
        UpdateCatalog();
    }
    if (m_isStopped) return kOprOk;
    if (!IsInternetConnected()) {
        send(-1, kOprUpdateEnded);
        return kOprOk;
    }
    CreateResDownThread();
    DownloadExtendRes();
    return kOprOk;
}

// -1 when there was no newer catalogue to fetch.
int32_t COPRCommonManager::UpdateCatalog() {
    CQuvStringW stored, fresh, region, server, retailer;
    m_config->GetStoreCatalogFile(stored);
    m_config->GetStoreNewCatalogFile(fresh);
    const bool isConnected = CanContectZelvora(m_config->GetReqSite(1)) != 0;
    uint32_t version = 0;
    COPUpdater::GetCatalogInfo(stored, version, region, server, retailer);
    const bool isOurs = quv_wcscmpi(retailer, m_config->storeCode()) == 0;
    // A stored catalogue of another retailer is never current, and the hosts are then not even
    // asked. Without a connection the result is false as well, so the download below is still
    // tried.
    const bool isCurrent = isOurs && isConnected && m_updater.DownloadHosts(version, region, server, retailer, 1) != 0;
    if (m_isStopped) return 1;

    int32_t result = 1;
    if (!isCurrent) {
        send(0, kOprCatalogDownload);
        if (!m_updater.DownloadCatalog(fresh, m_config->storeCode())) {
            send(-1, kOprCatalogDownloaded);
            return -1;
        }
        if (m_isStopped) return 1;
        if (CProductCatalog::CheckCatalogFile(fresh) == kOprOk) {
            const bool isMerged = m_catalog->Update(fresh) == kOprOk;
            send(0, kOprCatalogDownloaded);
            m_catalog->DownloadNewRes();
            // The stored file is replaced only after a successful merge, so a file the catalogue
            // refused is not loaded at the next start.
            if (isMerged) m_updater.RenameCatalogFile(fresh, stored);
            result = 0;
        }
    }
    if (m_isStopped) return 1;
    CProductCatalog::CheckFileVendorID(stored);
    m_updater.WriteClientVer();
    // The step carries 0 after a download that passed the check, 1 when none did or none was
    // needed, and -1 without a connection.
    send(isConnected ? result : -1, kOprCatalogUpdated);
    return 0;
}

void COPRCommonManager::CreateResDownThread() {
    if (!m_config->resourceServer.IsEmpty()) startWorker(&COPRCommonManager::StartThreadDownloadRes);
}

int32_t COPRCommonManager::DownloadProgress(uint32_t, int32_t, int32_t, void* manager) {
    // A transfer that carries no manager is cancelled too.
    return !manager || static_cast<COPRCommonManager*>(manager)->m_isStopped;
}

// --- What others ask

Result COPRCommonManager::GetAppResDirectory(char16_t* data, uint32_t* dataCapacity, char16_t* resources,
                                             uint32_t* resourcesCapacity) {
    // A folder is copied only if both its buffer and its capacity are given. When the first copy
    // fails, the second is not tried.
    if (data && dataCapacity && CopyWString(m_config->dataFolder, data, dataCapacity) != kOprOk) return kOprFailed;
    if (resources && resourcesCapacity) return CopyWString(m_config->resourceFolder, resources, resourcesCapacity);
    return kOprOk;
}

Result COPRCommonManager::GetAppResVersion(uint32_t* version) {
    if (!version) return kOprFailed;
    *version = m_resourceVersion;
    return kOprOk;
}

// Returns a copy, so the caller can walk through it without the lock while SetHighPriProd reorders
// the original.
std::vector<uint32_t> COPRCommonManager::downloadList() {
    const std::lock_guard guard(m_listLock);
    return m_downloadList;
}

void COPRCommonManager::setDownloadList(std::vector<uint32_t> ids) {
    const std::lock_guard guard(m_listLock);
    m_downloadList = std::move(ids);
}

Result COPRCommonManager::SetHighPriProd(const uint32_t* ids, uint32_t count) {
    if (!ids) return kOprOk;
    const std::lock_guard guard(m_listLock);
    // Goes from the last id to the first, each moved to the front, so the ids end up in the order
    // given. With 1, 2, 3, 4 due and 3, 4 asked for, the list becomes 4, 1, 2, 3 and then 3, 4, 1,
    // 2. Ids that are not due are passed over.
    while (count-- > 0) {
        const auto found = std::find(m_downloadList.begin(), m_downloadList.end(), ids[count]);
        if (found != m_downloadList.end()) std::rotate(m_downloadList.begin(), found, found + 1);
    }
    return kOprOk;
}

}  // namespace OrderProducts
