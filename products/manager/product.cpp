/*
 * Keeps one manager for each album and turns the catalogue of a common manager into tables that
 * queries read under s_Cri. Start stops the old common manager, clears the tables and starts a new
 * one, whose worker reports to CB_CommonManagerStart. When a start or an update succeeds, new
 * tables are built without the lock and swapped in, and only then does the user's callback hear
 * the step. Settings and resources are asked of the catalogue itself, through a reference taken
 * under the lock and used after it. m_startLock is taken before s_Cri, and no Stop is called under
 * s_Cri, because it waits for a callback that may need that lock.
 */
#include "products/manager/product.h"

#include <algorithm>

#include "foundation/albums.h"
#include "platform/log.h"

#define LOG_STEP(...) ZEL_LOG(LogPriority::Information, "template_mgr", __VA_ARGS__)

namespace Rovenqua {

using namespace OrderProducts;

namespace {

// Locks are never destroyed: when the process ends, a worker may still run.
CMyCri& s_Cri = *new CMyCri;
// Held whenever a manager is looked up or its last reference goes, so that nobody is handed a dying one.
std::mutex& s_OpMgrCri = *new std::mutex;

// Used both for the keys of the table and for the text asked for, so that "Sku" and "SKU" meet as
// "sku". The two sides must go on folding alike.
std::u16string lowerCase(const char16_t* text) {
    std::u16string lower(ViewOf(text));
    std::transform(lower.begin(), lower.end(), lower.begin(), quv_towlower);
    return lower;
}

// One field of the application's record, cut to leave room for its terminator.
template <size_t Units>
void setField(char16_t (&field)[Units], const char16_t* text) {
    // A field of 128 units takes at most 127 characters; longer text loses its end without notice.
    const auto view = ViewOf(text).substr(0, Units - 1);
    *std::copy(view.begin(), view.end(), field) = 0;
}

}  // namespace

// --- The album's one manager

CKVAutoPtr<CPSProductMgr> GetProductMgr() {
    // The reference is taken while the lock is held. Otherwise the last release could delete the
    // manager between finding it and holding it.
    const std::lock_guard guard(s_OpMgrCri);
    CKVAutoPtr<CPSProductMgr> manager;
    manager = PerAlbum<CPSProductMgr>::find();
    return manager;
}

// The count falls and the album's entry goes under one lock, so a lookup sees either a living
// manager or none. The delete waits until the lock is free: the destructor waits for a running
// callback, and that may look up or release the manager, which takes the same lock.
int32_t CPSProductMgr::KvRelease() {
    int32_t left;
    {
        const std::lock_guard guard(s_OpMgrCri);
        left = --m_references;
        if (left == 0) PerAlbum<CPSProductMgr>::remove(this);
    }
    if (left == 0) delete this;
    return left;
}

CPSProductMgr::~CPSProductMgr() {
    // The worker has this object as its user pointer, so it must be stopped before the members go.
    if (m_pIOPrMgr) m_pIOPrMgr->Stop();
}

// --- Start and stop

void CPSProductMgr::_FillAppInfo(tagAppInfo& info) {
    if (!*info.title) setField(info.title, u"Zelvora Quillory");
    if (!*info.language) setField(info.language, u"en");
    if (!*info.guid) GetGUID(info.guid, std::size(info.guid));
    if (info.stateLimit == 0) info.stateLimit = 1;
}

int32_t CPSProductMgr::Start(const tagAppInfo* info, ProductStepCallback callback, void* user, int32_t flag) {
    if (!info) return 0;
    tagAppInfo filled = *info;
    // Whoever filled the record may have left no terminator.
    for (char16_t* field : {filled.title, filled.version, filled.language, filled.storeCode, filled.uniqueDescription,
                            filled.guid, filled.uniqueId})
        field[std::size(filled.title) - 1] = 0;
    filled.catalogPath[std::size(filled.catalogPath) - 1] = 0;
    _FillAppInfo(filled);

    void* made = nullptr;
    // Made before anything is taken down: if this fails, the old catalogue and callback stay in
    // use.
    if (CreateOPRObject(g_IOPRCommonManager, &made) != kOprOk) return 0;
    CKVAutoPtr<IOPRCommonManager> manager;
    manager.Attach(static_cast<IOPRCommonManager*>(made));

    // Held to the end, so that starts and stops follow one another. s_Cri could not do this, since
    // the Stop below may wait for a callback that needs it.
    const std::lock_guard starting(m_startLock);
    // Must come before the state is replaced, or the old worker could still put its tables into
    // the new state.
    if (const auto old = commonManager()) old->Stop();
    // What the old one leaves is released without the lock.
    ProductTables tables;
    std::vector<CKVAutoPtr<COrderProduct>> cache;
    CKVAutoPtr<IOPRCommonManager> old;
    {
        const CLockCri guard(s_Cri.GetCri());
        // From here queries answer null or 0, until a step 6 with result 0 has filled the tables
        // again.
        m_nCatalogState = kNothingLoaded;
        std::swap(tables, m_tables);
        cache.swap(m_cache);
        // Moves the reference out instead of dropping it, so the old manager is not released under
        // the lock.
        old.Attach(m_pIOPrMgr.Detach());
        m_pIOPrMgr = manager;
        m_info = filled;
        m_callback = callback;
        m_user = user;
    }
    // Comes last and without s_Cri, because the worker may report at once. By then it must find
    // the new common manager, from which the tables are read, and the callback with its user
    // pointer.
    return manager->Start(filled.guid, filled.title, filled.version, filled.language, u"", CB_CommonManagerStart, this,
                          filled.catalogPath, filled.storeCode, u"", flag) == kOprOk;
}

void CPSProductMgr::StopFor(void* user) {
    const std::lock_guard starting(m_startLock);
    CKVAutoPtr<IOPRCommonManager> manager;
    {
        const CLockCri guard(s_Cri.GetCri());
        // Somebody else has started the manager since, and their catalogue must go on loading.
        if (m_user != user) return;
        manager = m_pIOPrMgr;
    }
    // Works on a reference of its own, outside s_Cri, because a running callback may need that
    // lock to finish.
    if (manager) manager->Stop();
    // Cleared only after the stop, so a callback that was still running had its user pointer to
    // the end. Tables and cache are left as they are.
    const CLockCri guard(s_Cri.GetCri());
    m_callback = nullptr;
    m_user = nullptr;
}

// Returns a reference, so the caller can go on without the lock even when Start puts another
// common manager in place.
CKVAutoPtr<IOPRCommonManager> CPSProductMgr::commonManager() {
    const CLockCri guard(s_Cri.GetCri());
    return m_pIOPrMgr;
}

int32_t CPSProductMgr::StartDownloadCatalog() {
    const auto manager = commonManager();
    return manager && manager->StartDownloadFunc() == kOprOk;
}

// --- Steps

int32_t CPSProductMgr::CB_CommonManagerStart(int32_t result, EOPRCommMgrStep step, void* user) {
    ZEL_LOG(LogPriority::Error, "template_mgr", "CB_CommonManagerStart:State:%d-->result:%d", static_cast<int>(step),
            result);
    // The user pointer given to the common manager is this object; the user's own is added further
    // down.
    auto* manager = static_cast<CPSProductMgr*>(user);
    if (!manager) return 0;
    // A failed start changes nothing here: the state is still kNothingLoaded from Start, and the
    // callback hears of the failure.
    if (step == kOprStarted && result == 0) manager->_UpdateCatalogState(kLoaded, result);
    // Results 0 and 1 both count as updated. As unsigned, -1 becomes 4294967295 and so a failure.
    if (step == kOprCatalogUpdated)
        manager->_UpdateCatalogState(static_cast<uint32_t>(result) <= 1 ? kUpdated : kUpdateFailed, result);

    ProductStepCallback callback;
    void* owner;
    {
        // Both are copied under one lock so that they belong together, and the call is made
        // without it, because the callback may ask the manager or take a lock of its own.
        const CLockCri guard(s_Cri.GetCri());
        callback = manager->m_callback;
        owner = manager->m_user;
    }
    if (callback) callback(step, static_cast<uint32_t>(result), 0, owner);
    return 0;
}

void CPSProductMgr::_UpdateCatalogState(CatalogState state, int32_t result) {
    // An update with result 1 changes the state but keeps the tables; only result 0 has them built
    // anew.
    const bool isNew = result == 0 && (state == kLoaded || state == kUpdated);
    // Built beside the old ones, so that queries go on meanwhile.
    ProductTables tables;
    if (isNew) tables = _InitProductList();
    std::vector<CKVAutoPtr<COrderProduct>> cache;

    const CLockCri guard(s_Cri.GetCri());
    // Without a loaded catalogue, a failed update must not end as kLoaded, which is what ReStart
    // makes of kUpdateFailed.
    if (state == kUpdateFailed && m_nCatalogState == kNothingLoaded) state = kNothingToUpdate;
    if (isNew) {
        // Tables and cache change together, or a query could return a product made from an old
        // record. The old ones land in the locals declared before the guard and are released after
        // it. Products already handed out keep their own references.
        std::swap(m_tables, tables);
        cache.swap(m_cache);
        setField(m_info.uniqueId, m_tables.uniqueId);
        setField(m_info.uniqueDescription, m_tables.uniqueDescription);
    }
    m_nCatalogState = state;
    // Turns the two failure states back before the lock is let go, so a failed update leaves the
    // old catalogue available to queries.
    ReStart();
}

int32_t CPSProductMgr::ReStart() {
    // _UpdateCatalogState calls this with s_Cri already held, so the lock must allow the same
    // thread in twice.
    const CLockCri guard(s_Cri.GetCri());
    if (!m_pIOPrMgr || (m_nCatalogState != kUpdateFailed && m_nCatalogState != kNothingToUpdate)) return 0;
    // A failed update goes back to the catalogue that was there, or to none when there was none.
    m_nCatalogState = m_nCatalogState == kUpdateFailed ? kLoaded : kNothingLoaded;
    return 1;
}

// --- Tables

namespace {

template <class Record>
bool isGone(Record& record) {
    // Left unset on purpose: it is compared only when GetStatus succeeded. A record whose status
    // cannot be read counts as gone.
    EProductStatus status;
    return record.GetStatus(&status) != kOprOk || status == kProductGone;
}

// Finds the row for code and type whatever their case, or adds one. The first catalogue's spelling
// and description stay, so "Books" and "books" share a row. The reference holds only until the
// next row is added, which may move them all.
tagProductTypeParam& rowOf(std::vector<tagProductTypeParam>& rows, const CQuvStringW& description,
                           const CQuvStringW& code, const CQuvStringW& type) {
    for (tagProductTypeParam& row : rows)
        if (quv_wcscmpi(row.catalogCode, code) == 0 && quv_wcscmpi(row.productType, type) == 0) return row;
    rows.push_back({description, code, type, {}, {}, {}});
    return rows.back();
}

// Takes over the reference that a getter has handed out.
template <class T, class Object>
CKVAutoPtr<T> ask(Object& object, uint32_t (Object::*getter)(T**)) {
    // The getter's result is not looked at. Starting from null, a getter that leaves this alone
    // gives an empty pointer, and that is what callers test.
    T* found = nullptr;
    (object.*getter)(&found);
    CKVAutoPtr<T> held;
    held.Attach(found);
    return held;
}

}  // namespace

// Reads the whole catalogue into new tables without touching m_tables. _UpdateCatalogState calls
// it without the lock; commonManager takes that only for a moment.
ProductTables CPSProductMgr::_InitProductList() {
    ProductTables tables;
    const auto manager = commonManager();
    const auto catalogue =
        manager ? ask(*manager.get(), &IOPRCommonManager::GetProductCatalog) : CKVAutoPtr<IProductCatalog>();
    const auto settings = catalogue ? ask(*catalogue.get(), &IProductCatalog::GetSetting) : CKVAutoPtr<IOPRSetting>();
    if (!settings) return tables;
    tables.uniqueId = TextOf(*settings.get(), &IOPRSetting::GetUniqueID);
    tables.uniqueDescription = TextOf(*settings.get(), &IOPRSetting::GetUniqueDesc);

    const auto addProduct = [&](IProduct& product, const CQuvStringW& description, const CQuvStringW& code) {
        // A product that is gone takes its variants with it, as they are read further down.
        if (isGone(product)) return;
        const uint32_t id = product.GetID();
        auto& row = rowOf(tables.types, description, code, TextOf(product, &IProduct::GetProductType));
        // The three lists run in parallel: the same index is the same product, so they must grow
        // together.
        row.ids.push_back(id);
        row.favours.push_back(product.GetFavor());
        row.states.push_back(product.GetState());
        // Id 0 stands for "no such product", also in templates.
        if (id && !tables.products.count(id)) tables.products[id] = &product;
        // try_emplace keeps the first product of a stock-keeping id. If of 10, 20 and 21 only 20
        // has one, "Sku", the table holds the empty key for 10 and "sku" for 20.
        tables.skuids.try_emplace(lowerCase(TextOf(product, &IProduct::GetVenderSkuid)), id);
        // Returning false makes FindRecord go on to the next record, here and in the two walks
        // below, so each list is read to its end.
        FindRecord<ISubProduct>(ask(product, &IProduct::GetSubProductList), [&](ISubProduct& variant) {
            if (!isGone(variant)) tables.children[id].push_back({variant.GetID(), variant.GetState()});
            return false;
        });
    };
    FindRecord<ICatalog>(ask(*catalogue.get(), &IProductCatalog::GetCatalogList), [&](ICatalog& catalog) {
        const CQuvStringW description = TextOf(catalog, &ICatalog::GetDesc);
        const CQuvStringW code = TextOf(catalog, &ICatalog::GetCode);
        FindRecord<IProduct>(ask(catalog, &ICatalog::GetProductList), [&](IProduct& product) {
            addProduct(product, description, code);
            return false;
        });
        return false;
    });
    return tables;
}

// --- Queries

namespace {

// The product that has this variant; 0 when none has.
uint32_t parentOf(const ProductTables& tables, uint32_t id) {
    // The table is keyed by the product, so finding a variant means walking through the variants:
    // with 10 holding 11 and 12, asking for 12 gives 10. Callers hold s_Cri.
    for (const auto& [parent, children] : tables.children)
        for (const tagProductStateMap& child : children)
            if (child.id == id) return parent;
    return 0;
}

}  // namespace

IOrderProduct* CPSProductMgr::QueryOrderProduct(uint32_t id) {
    // When a new product meets 64 cached ones, the 32 oldest go first, which leaves 33 with the
    // new one. Dropping many at once keeps most calls from moving the list.
    constexpr size_t kMostCached = 64, kDroppedAtOnce = 32;
    LOG_STEP("CPSProductMgr::QueryOrderProduct begin dwProductID = %d", static_cast<int>(id));
    // Must stay above the guard: locals go in reverse order, so the lock is free before these
    // references are dropped.
    std::vector<CKVAutoPtr<COrderProduct>> dropped;  // released without the lock
    const CLockCri guard(s_Cri.GetCri());
    if (!hasCatalog()) {
        LOG_STEP("CPSProductMgr::QueryOrderProduct m_nCatalogState err end");
        return nullptr;
    }
    for (const auto& cached : m_cache) {
        if (cached->GetID() != id) continue;
        LOG_STEP("CPSProductMgr::QueryOrderProduct find 1");
        // This reference is for the caller; the cache keeps its own.
        cached->AddRef();
        return cached;
    }

    LOG_STEP("CPSProductMgr::QueryOrderProduct 1");
    // An id that is both a product and a variant is taken as the product.
    auto found = m_tables.products.find(id);
    uint32_t variant = 0;
    if (found == m_tables.products.end()) {
        LOG_STEP("CPSProductMgr::QueryOrderProduct 2");
        const uint32_t parent = parentOf(m_tables, id);
        if (parent) found = m_tables.products.find(parent);
        // The product is then made from its parent's record together with this id: for 12, the
        // record of 10 and variant 12. 0 means the product itself.
        variant = id;
    }
    if (found == m_tables.products.end()) {
        LOG_STEP("CPSProductMgr::QueryOrderProduct 7");
        LOG_STEP("CPSProductMgr::QueryOrderProduct end error");
        return nullptr;
    }
    LOG_STEP("CPSProductMgr::QueryOrderProduct 3");
    LOG_STEP("CPSProductMgr::QueryOrderProduct 4");
    CKVAutoPtr<COrderProduct> product;
    // A new object comes with one reference, which Attach takes over. The cache adds a second, and
    // Detach hands the first to the caller.
    product.Attach(new COrderProduct(found->second, variant));
    LOG_STEP("CPSProductMgr::QueryOrderProduct 5");
    if (m_cache.size() >= kMostCached) {
        const auto end = m_cache.begin() + kDroppedAtOnce;
        dropped.assign(std::make_move_iterator(m_cache.begin()), std::make_move_iterator(end));
        m_cache.erase(m_cache.begin(), end);
    }
    m_cache.push_back(product);
    LOG_STEP("CPSProductMgr::QueryOrderProduct 6");
    return product.Detach();
}

uint32_t CPSProductMgr::GetProductListByType(const char16_t* catalogCode, const char16_t* productType, uint32_t* ids,
                                             uint32_t capacity, uint32_t stateLimit) {
    // A type counts only together with a code. Without a code all rows match, whatever type is
    // given.
    const bool anyCode = !catalogCode || !*catalogCode, anyType = anyCode || !productType || !*productType;
    const CLockCri guard(s_Cri.GetCri());
    if (!hasCatalog()) return 0;
    // Read under the lock, since Start replaces m_info.
    if (stateLimit == 0) stateLimit = m_info.stateLimit;
    uint32_t count = 0;
    for (const tagProductTypeParam& row : m_tables.types) {
        if (!anyCode && quv_wcscmpi(row.catalogCode, catalogCode) != 0) continue;
        if (!anyType && quv_wcscmpi(row.productType, productType) != 0) continue;
        for (size_t i = 0; i < row.ids.size(); ++i) {
            if (row.states[i] > stateLimit) continue;
            // Checked before writing, so a buffer with capacity 0 gets nothing and the answer is
            // 0. Products above the limit were skipped before and use up no place.
            if (ids && count == capacity) return count;
            if (ids) ids[count] = row.ids[i];
            ++count;
        }
    }
    return count;
}

uint32_t CPSProductMgr::GetSubProductList(uint32_t id, uint32_t* ids, uint32_t capacity, uint32_t stateLimit) {
    const CLockCri guard(s_Cri.GetCri());
    if (!hasCatalog()) return 0;
    // Only products with variants have an entry here. For any other id, the product that has it as
    // a variant is looked for.
    auto found = m_tables.children.find(id);
    if (found == m_tables.children.end()) {
        const uint32_t parent = parentOf(m_tables, id);
        if (parent) found = m_tables.children.find(parent);
    }
    if (found == m_tables.children.end()) return 0;
    if (stateLimit == 0) stateLimit = m_info.stateLimit;
    uint32_t count = 0;
    for (const tagProductStateMap& child : found->second) {
        if (child.state > stateLimit) continue;
        if (ids && count == capacity) return count;
        if (ids) ids[count] = child.id;
        ++count;
    }
    return count;
}

uint32_t CPSProductMgr::GetProductIDBySkuid(const char16_t* skuid) {
    // Folded before the lock is taken, as this needs nothing of the manager.
    const std::u16string key = lowerCase(skuid);
    const CLockCri guard(s_Cri.GetCri());
    if (!hasCatalog()) return 0;
    const auto found = m_tables.skuids.find(key);
    return found == m_tables.skuids.end() ? 0 : found->second;
}

// --- Settings and resources

CKVAutoPtr<IProductCatalog> CPSProductMgr::loadedCatalog() {
    // The lock covers only the taking of the reference. The catalogue is asked afterwards, so a
    // slow answer holds up no other query, and a new start cannot take it away meanwhile.
    CKVAutoPtr<IOPRCommonManager> manager;
    {
        const CLockCri guard(s_Cri.GetCri());
        if (hasCatalog()) manager = m_pIOPrMgr;
    }
    return manager ? ask(*manager.get(), &IOPRCommonManager::GetProductCatalog) : CKVAutoPtr<IProductCatalog>();
}

// Has the form of a getter so that ask can call it. Without a catalogue it leaves out alone, and
// setting then returns an empty pointer.
Result CPSProductMgr::GetOPRSetting(IOPRSetting** out) {
    const auto catalog = loadedCatalog();
    return catalog ? catalog->GetSetting(out) : kOprFailed;
}

CKVAutoPtr<IOPRSetting> CPSProductMgr::setting() { return ask(*this, &CPSProductMgr::GetOPRSetting); }

int32_t CPSProductMgr::GetCurrencySymbol(const char16_t*, char16_t* symbol) {
    const auto settings = setting();
    return settings && settings->GetSymbol(symbol) == kOprOk;
}

// Empty when no catalogue is loaded.
CQuvStringW CPSProductMgr::customResourceUrl() {
    const auto settings = setting();
    return settings ? TextOf(*settings.get(), &IOPRSetting::GetCustomResUrl) : CQuvStringW();
}

int32_t CPSProductMgr::GetResourceUrl(char16_t* server, char16_t* customUrl, uint32_t serverCapacity,
                                      uint32_t customCapacity) {
    const auto settings = setting();
    if (!settings) return 0;
    // An address that does not fit becomes the empty text: the answer does not tell.
    if (server && serverCapacity && settings->GetResServerAddr(server, &serverCapacity) != kOprOk) *server = 0;
    if (customUrl && customCapacity && settings->GetCustomResUrl(customUrl, &customCapacity) != kOprOk) *customUrl = 0;
    return 1;
}

int32_t CPSProductMgr::GetPrintServiceResourcePath(char16_t* path, uint32_t capacity) {
    CKVAutoPtr<IOPRCommonManager> manager;
    {
        const CLockCri guard(s_Cri.GetCri());
        // The directory is given only once a catalogue is loaded, as with the other queries.
        if (hasCatalog()) manager = m_pIOPrMgr;
    }
    return manager && manager->GetAppResDirectory(nullptr, nullptr, path, &capacity) == kOprOk;
}

int32_t CPSProductMgr::GetResourcePath(uint32_t id, char16_t* path, uint32_t capacity) {
    const auto catalog = loadedCatalog();
    // The catalogue reports a path that does not fit by its size alone.
    uint32_t units = capacity;
    // Success alone is not enough: units must also be within the capacity. "/11" takes 4 units
    // with its terminator, so a capacity of 4 passes and 3 is refused.
    return catalog && path && catalog->GetProductResPathByID(id, path, &units) == kOprOk && units <= capacity;
}

int32_t CPSProductMgr::GetColorMaterialByID(const char16_t* id, char16_t* colour, char16_t* material,
                                            uint32_t colourCapacity, uint32_t materialCapacity) {
    const auto catalog = loadedCatalog();
    // Stays null without a catalogue or a cover of this id, and the answer is then 0.
    ICover* found = nullptr;
    if (catalog) catalog->GetCoverByID(id, &found);
    CKVAutoPtr<ICover> cover;
    cover.Attach(found);
    if (!cover) return 0;
    // The answer 1 tells that the cover was found; the results of these two calls do not change
    // it.
    cover->GetColor(colour, &colourCapacity);
    cover->GetMaterial(material, &materialCapacity);
    return 1;
}

}  // namespace Rovenqua

int32_t Create_ProductMgr(Rovenqua::IProductMgr** manager) {
    using namespace Rovenqua;
    if (!manager) return 0;
    // Covers both looking and adding, so that two threads cannot each make a manager for the same
    // album.
    const std::lock_guard guard(s_OpMgrCri);
    // The album's entry holds no reference, or the last release would never come. A manager that
    // is found gets one more for the caller; a new one already has it.
    CPSProductMgr* found = PerAlbum<CPSProductMgr>::find();
    if (found)
        found->AddRef();
    else
        PerAlbum<CPSProductMgr>::add(found = new CPSProductMgr);
    *manager = found;
    return 1;
}

void Stop_ProductMgr(void* user) {
    // The pointer keeps the manager alive during the stop, even if the other references go
    // meanwhile. Without a manager there is nothing to stop.
    if (const auto manager = Rovenqua::GetProductMgr()) manager->StopFor(user);
}
