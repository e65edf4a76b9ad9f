/*
 * Keeps two arrays behind one lock: component registrations sorted by id, and copies of shared
 * values. The checked entry points refuse bad arguments and pass on to the ZMCM_CMgr functions,
 * which turn an id into a position and work on the entry there. Creating a component copies its
 * create function out under the lock and calls it afterwards. On destruction the pools are
 * released while the store can still be read, then the values go, then the arrays and the manager
 * itself.
 */
#include "imagelib/components/manager.h"

#include <mutex>

#include "imagelib/components/arrays.h"
#include "imagelib/components/block.h"
#include "imagelib/components/texts.h"

namespace {

struct Registration {
    uint32_t id;
    uint32_t number;
    // May be null: the component is then listed, but creating it answers kUnsupported.
    MComponentCreate create;
    uint32_t type;
    uint32_t subtype;
    uint32_t priority;
};

struct SharedData {
    uint32_t id;
    int32_t size;
    // Owned by the entry, allocated from the manager's context and freed in
    // ZMCM_CMgrFreeOneGlobalData.
    void* data;
};

// Null stands for "no such entry". Callers rely on that when they pass the -1 of a failed lookup
// or walk past the last element.
template <class Element>
Element* elementAt(ZDKArrayHandle array, int32_t index) {
    void* element = nullptr;
    ZDK_DArrayGetAt(array, index, &element);
    return static_cast<Element*>(element);
}

int32_t countOf(ZDKArrayHandle array) {
    int32_t count = 0;
    ZDK_DArrayGetCount(array, &count);
    return count;
}

MComponentInfo infoOf(const Registration& entry) { return {entry.id, entry.type, entry.subtype, entry.priority}; }

}  // namespace

struct _tagZMCMComponentMgr {
    // Recursive because locked functions call each other: ZMCM_CMgrRegisterEx holds it while
    // ZMCM_CMgrLocateComponentIDPos takes it again.
    std::recursive_mutex lock;
    MMemContext context = nullptr;
    ZDKArrayHandle components = nullptr;  // Registration, ascending by id
    ZDKArrayHandle shared = nullptr;      // SharedData, in the order of storing
    uint32_t registrations = 0;
};

struct ZMCMEnumRecord {
    // A position, not an id, so changes during a walk shift it. With 10, 20 and 30 registered and
    // two of them read, `next` is 2; registering 5 now moves 20 there, and it's reported again.
    int32_t next = 0;
};

ManagerLock::ManagerLock(ZMCMHandle manager) : m_manager(manager) { m_manager->lock.lock(); }
ManagerLock::~ManagerLock() { m_manager->lock.unlock(); }

// --- Life

Result ZMCM_Create(MMemContext context, ZMCMHandle* manager) {
    if (!manager) return kBadArgument;
    *manager = nullptr;
    // Built under a local name, so that *manager stays null if anything below fails.
    const ZMCMHandle made = makeIn<_tagZMCMComponentMgr>(context);
    if (!made) return kNoMemory;
    made->context = context;
    if (ZDK_DArrayCreate(sizeof(Registration), context, &made->components) != kOk ||
        ZDK_DArrayCreate(sizeof(SharedData), context, &made->shared) != kOk) {
        // Only this array can exist here: the creation of the other one failed or was never tried.
        ZDK_DArrayDestroy(made->components);
        destroyIn(context, made);
        return kNoMemory;
    }
    ZMCM_CMgrRegisterEx(made, kPlugInManager, 0x120, 0x110, kPriorityBuiltIn, MPlugInMgr_Create);
    *manager = made;
    return kOk;
}

// Holds no lock throughout, as the lock itself is destroyed at the end. No other thread may still
// be using the manager.
Result ZMCM_Destroy(ZMCMHandle manager) {
    if (!manager) return kBadArgument;
    void* pools = nullptr;
    // The address is handed out only if the given size covers the recorded one, so the largest
    // size accepts any record.
    ZMCM_GetGlobalDataPtr(manager, kSharedPools, &pools, INT32_MAX);
    const auto release = sharedValue<SharedPoolsRelease>(manager, kSharedPoolsRelease);
    // Has to come before the store is emptied, because pooled wrappers read it when they go.
    if (pools && release) release(pools);

    // The array holds only the addresses of the values, so the blocks must be freed before it is
    // destroyed.
    ZMCM_CMgrFreeAllGlobalData(manager);
    ZDK_DArrayDestroy(manager->shared);
    ZDK_DArrayDestroy(manager->components);
    destroyIn(manager->context, manager);
    return kOk;
}

// --- Components

int32_t ZMCM_CMgrLocateComponentIDPos(ZMCMHandle manager, uint32_t id, int32_t* found) {
    const ManagerLock lock(manager);
    // Passes all smaller ids and stops at the match or the first larger one. Among 10, 20 and 30,
    // id 20 gives position 1 and is found, 25 gives 2 and isn't, and 40 gives 3, the count.
    int32_t position = 0;
    const Registration* entry = nullptr;
    while ((entry = elementAt<Registration>(manager->components, position)) && entry->id < id) ++position;
    *found = entry && entry->id == id;
    return position;
}

// The answer holds only until the next registration or removal, so callers that go on to use it
// take the lock first.
int32_t ZMCM_CMgrLocateComponent(ZMCMHandle manager, uint32_t id) {
    int32_t found = 0;
    const int32_t position = ZMCM_CMgrLocateComponentIDPos(manager, id, &found);
    return found ? position : -1;
}

Result ZMCM_CMgrRegisterEx(ZMCMHandle manager, uint32_t id, uint32_t type, uint32_t subtype, uint32_t priority,
                           MComponentCreate create) {
    // Covers both lookup and insertion; otherwise another thread could add the same id or shift
    // the position in between.
    const ManagerLock lock(manager);
    int32_t found = 0;
    const int32_t position = ZMCM_CMgrLocateComponentIDPos(manager, id, &found);
    if (found) return kNotReady;
    const Registration entry = {id, manager->registrations++, create, type, subtype, priority};
    // Inserting at the very end answers 1, appending doesn't.
    return position == countOf(manager->components) ? ZDK_DArrayAdd(manager->components, &entry, nullptr)
                                                    : ZDK_DArrayInsertAt(manager->components, position, &entry);
}

Result ZMCM_CMgrUnregister(ZMCMHandle manager, uint32_t id) {
    const ManagerLock lock(manager);
    const int32_t position = ZMCM_CMgrLocateComponent(manager, id);
    return position < 0 ? kNotReady : ZDK_DArrayRemoveAt(manager->components, position, 1);
}

Result ZMCM_CMgrCreateComponent(ZMCMHandle manager, uint32_t id, MComponentHandle* component) {
    MComponentCreate create = nullptr;
    {
        // The block ends the lock before the create function runs, since that one may take long or
        // call back into the manager. The pointer is copied out because the entry may be gone by
        // then.
        const ManagerLock lock(manager);
        const auto* entry = elementAt<Registration>(manager->components, ZMCM_CMgrLocateComponent(manager, id));
        if (!entry) return kFailed;
        create = entry->create;
    }
    return create ? create(manager, component) : kUnsupported;
}

Result ZMCM_CMgrGetComponentInfo(ZMCMHandle manager, uint32_t id, MComponentInfo* info) {
    const ManagerLock lock(manager);
    const auto* entry = elementAt<Registration>(manager->components, ZMCM_CMgrLocateComponent(manager, id));
    if (!entry) return kFailed;
    *info = infoOf(*entry);
    return kOk;
}

// The record comes from the manager's context, so it has to be given back to the same manager,
// even when the walk stops early.
Result ZMCM_CMgrEnumComponentStart(ZMCMHandle manager, ZMCMEnumHandle* position) {
    *position = makeIn<ZMCMEnumRecord>(manager->context);
    return *position ? kOk : kNoMemory;
}

Result ZMCM_CMgrEnumComponentNext(ZMCMHandle manager, ZMCMEnumHandle position, MComponentInfo* info) {
    const ManagerLock lock(manager);
    const auto* entry = elementAt<Registration>(manager->components, position->next);
    // `next` stays put at the end, so asking again gives the same answer unless a component has
    // been added.
    if (!entry) return kNotReady;
    *info = infoOf(*entry);
    ++position->next;
    return kOk;
}

Result ZMCM_CMgrEnumComponentEnd(ZMCMHandle manager, ZMCMEnumHandle position) {
    destroyIn(manager->context, position);
    return kOk;
}

Result ZMCM_RegisterEx(ZMCMHandle manager, uint32_t id, uint32_t type, uint32_t subtype, uint32_t priority,
                       MComponentCreate create) {
    return manager ? ZMCM_CMgrRegisterEx(manager, id, type, subtype, priority, create) : kBadArgument;
}

Result ZMCM_CreateComponent(ZMCMHandle manager, uint32_t id, MComponentHandle* component) {
    return manager && component ? ZMCM_CMgrCreateComponent(manager, id, component) : kBadArgument;
}

Result ZMCM_GetComponentInfo(ZMCMHandle manager, uint32_t id, MComponentInfo* info) {
    return manager && info ? ZMCM_CMgrGetComponentInfo(manager, id, info) : kBadArgument;
}

Result ZMCM_EnumComponentStart(ZMCMHandle manager, ZMCMEnumHandle* position) {
    return manager && position ? ZMCM_CMgrEnumComponentStart(manager, position) : kBadArgument;
}

Result ZMCM_EnumComponentNext(ZMCMHandle manager, ZMCMEnumHandle position, MComponentInfo* info) {
    return manager && position && info ? ZMCM_CMgrEnumComponentNext(manager, position, info) : kBadArgument;
}

Result ZMCM_EnumComponentEnd(ZMCMHandle manager, ZMCMEnumHandle position) {
    return manager && position ? ZMCM_CMgrEnumComponentEnd(manager, position) : kBadArgument;
}

Result MPlugInMgr_Create(ZMCMHandle manager, MComponentHandle* component) {
    if (!manager || !component) return kBadArgument;
    *component = nullptr;
    return kUnsupported;
}

// --- Shared values

int32_t ZMCM_CMgrLocateGlobalData(ZMCMHandle manager, uint32_t id) {
    const ManagerLock lock(manager);
    // Runs down to -1 when nothing matches. Storing replaces an existing value, so an id occurs
    // once at most.
    int32_t position = countOf(manager->shared) - 1;
    while (position >= 0 && elementAt<SharedData>(manager->shared, position)->id != id) --position;
    return position;
}

void ZMCM_CMgrFreeOneGlobalData(ZMCMHandle manager, int32_t position) {
    const ManagerLock lock(manager);
    const auto* entry = elementAt<SharedData>(manager->shared, position);
    if (!entry) return;
    // Freed first, while `entry` still points to the record that the next line removes.
    MMemFree(manager->context, entry->data);
    ZDK_DArrayRemoveAt(manager->shared, position, 1);
}

void ZMCM_CMgrFreeAllGlobalData(ZMCMHandle manager) {
    const ManagerLock lock(manager);
    // Backwards, because each removal moves later entries down; going upwards would skip every
    // second one.
    for (int32_t position = countOf(manager->shared) - 1; position >= 0; --position)
        ZMCM_CMgrFreeOneGlobalData(manager, position);
}

Result ZMCM_CMgrSetGlobalData(ZMCMHandle manager, uint32_t id, const void* value, int32_t size) {
    const ManagerLock lock(manager);
    const int32_t position = ZMCM_CMgrLocateGlobalData(manager, id);
    const auto* known = elementAt<SharedData>(manager->shared, position);
    // A value that fits is overwritten in place, so addresses handed out earlier stay good. After
    // 12 bytes, storing 4 leaves the recorded size at 12 and the last 8 bytes as they were.
    if (known && size <= known->size) {
        // A move, since the value may overlap the block it is written to.
        MMemMove(known->data, value, size_t(size));
        return kOk;
    }
    // The value may lie in the block that it replaces, so that one goes last.
    const SharedData entry = {id, size, MMemAlloc(manager->context, (size_t(size) + 3) / 4 * 4)};
    // Nothing has changed yet, so the old value survives a failed allocation. The block is rounded
    // up to a multiple of 4, 5 becoming (5 + 3) / 4 * 4 = 8, but the recorded size stays 5.
    if (!entry.data) return kNoMemory;
    MMemCpy(entry.data, value, size_t(size));
    if (known) ZMCM_CMgrFreeOneGlobalData(manager, position);
    const Result result = ZDK_DArrayAdd(manager->shared, &entry, nullptr);
    // Without an entry, nothing else would own the new block.
    if (result != kOk) MMemFree(manager->context, entry.data);
    return result;
}

Result ZMCM_CMgrGetGlobalData(ZMCMHandle manager, uint32_t id, void* value, int32_t size) {
    const ManagerLock lock(manager);
    const auto* entry = elementAt<SharedData>(manager->shared, ZMCM_CMgrLocateGlobalData(manager, id));
    if (!entry) return kFailed;
    if (entry->size > size) return kBufferTooSmall;
    // Copies the recorded size, not the caller's: a 4-byte value leaves the rest of an 8-byte
    // buffer untouched.
    MMemCpy(value, entry->data, size_t(entry->size));
    return kOk;
}

Result ZMCM_CMgrGetGlobalDataPtr(ZMCMHandle manager, uint32_t id, void** value, int32_t size) {
    const ManagerLock lock(manager);
    const auto* entry = elementAt<SharedData>(manager->shared, ZMCM_CMgrLocateGlobalData(manager, id));
    if (!entry) return kFailed;
    // The address outlives the lock. It is good until the value is removed or replaced by one
    // larger than its recorded size.
    if (size >= entry->size) *value = entry->data;
    return kOk;
}

Result ZMCM_CMgrRemoveGlobalData(ZMCMHandle manager, uint32_t id) {
    const ManagerLock lock(manager);
    const int32_t position = ZMCM_CMgrLocateGlobalData(manager, id);
    if (position < 0) return kFailed;
    ZMCM_CMgrFreeOneGlobalData(manager, position);
    return kOk;
}

Result ZMCM_SetGlobalData(ZMCMHandle manager, uint32_t id, const void* value, int32_t size) {
    // A negative size would become huge when cast to size_t further down.
    return manager && value && size > 0 ? ZMCM_CMgrSetGlobalData(manager, id, value, size) : kBadArgument;
}

Result ZMCM_GetGlobalData(ZMCMHandle manager, uint32_t id, void* value, int32_t size) {
    return manager && value ? ZMCM_CMgrGetGlobalData(manager, id, value, size) : kBadArgument;
}

Result ZMCM_GetGlobalDataPtr(ZMCMHandle manager, uint32_t id, void** value, int32_t size) {
    return manager && value && size > 0 ? ZMCM_CMgrGetGlobalDataPtr(manager, id, value, size) : kBadArgument;
}

Result ZMCM_RemoveGlobalData(ZMCMHandle manager, uint32_t id) {
    return manager ? ZMCM_CMgrRemoveGlobalData(manager, id) : kBadArgument;
}

Result ZMCM_SetDynComponentRegPath(ZMCMHandle manager, const char* path) {
    if (!manager || !path) return kBadArgument;
    // The extra byte stores the closing zero. It also ends the text properly when a shorter path
    // later overwrites a longer one in place.
    return ZMCM_SetGlobalData(manager, kSharedPlugInPath, path, int32_t(MSCsLen(path)) + 1);
}

Result ZMCM_GetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* text, uint32_t textBytes) {
    return ZDKUTILS_GetVersionInfo(major, minor, build, text, textBytes);
}
