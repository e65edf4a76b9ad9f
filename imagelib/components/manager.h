#pragma once

#include "imagelib/components/component.h"

// The component manager: a registry of codecs, a store of values that host and components share, and the owner of two
// pools of expensive handles. Its own functions may be called from any thread; a component belongs to one at a time.
// Destroy every component and every pooled wrapper before the manager: they read its store when they go.

struct MComponentInfo {
    uint32_t id;
    uint32_t type;
    uint32_t subtype;
    uint32_t priority;
};

using ZMCMEnumHandle = struct ZMCMEnumRecord*;

extern "C" {

ZEL_EXPORT Result ZMCM_Create(MMemContext context, ZMCMHandle* manager);
ZEL_EXPORT Result ZMCM_Destroy(ZMCMHandle manager);

// 5 when the id is registered already; the first registration stays.
ZEL_EXPORT Result ZMCM_RegisterEx(ZMCMHandle manager, uint32_t id, uint32_t type, uint32_t subtype, uint32_t priority,
                                  MComponentCreate create);
// 1 when nothing is registered under the id, else the create function's answer.
ZEL_EXPORT Result ZMCM_CreateComponent(ZMCMHandle manager, uint32_t id, MComponentHandle* component);
ZEL_EXPORT Result ZMCM_GetComponentInfo(ZMCMHandle manager, uint32_t id, MComponentInfo* info);

// In ascending order of ids; 5 after the last one.
ZEL_EXPORT Result ZMCM_EnumComponentStart(ZMCMHandle manager, ZMCMEnumHandle* position);
ZEL_EXPORT Result ZMCM_EnumComponentNext(ZMCMHandle manager, ZMCMEnumHandle position, MComponentInfo* info);
ZEL_EXPORT Result ZMCM_EnumComponentEnd(ZMCMHandle manager, ZMCMEnumHandle position);

// Stores a copy of the value. A value that is stored again with a smaller size keeps its old recorded size.
ZEL_EXPORT Result ZMCM_SetGlobalData(ZMCMHandle manager, uint32_t id, const void* value, int32_t size);
// Copies the recorded size: 9 when the buffer is smaller, 1 when there is no such value.
ZEL_EXPORT Result ZMCM_GetGlobalData(ZMCMHandle manager, uint32_t id, void* value, int32_t size);
// An address inside the store. When `size` is too small the answer is still 0, and *value stays as it was.
ZEL_EXPORT Result ZMCM_GetGlobalDataPtr(ZMCMHandle manager, uint32_t id, void** value, int32_t size);
ZEL_EXPORT Result ZMCM_RemoveGlobalData(ZMCMHandle manager, uint32_t id);
ZEL_EXPORT Result ZMCM_SetDynComponentRegPath(ZMCMHandle manager, const char* path);

ZEL_EXPORT Result ZMCM_GetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* text,
                                      uint32_t textBytes);

// The create function of the plug-in manager that every manager registers. There are no plug-ins: it answers 3.
ZEL_EXPORT Result MPlugInMgr_Create(ZMCMHandle manager, MComponentHandle* component);

// What stands behind the functions above: the same work for arguments that were checked.
ZEL_EXPORT Result ZMCM_CMgrRegisterEx(ZMCMHandle manager, uint32_t id, uint32_t type, uint32_t subtype,
                                      uint32_t priority, MComponentCreate create);
ZEL_EXPORT Result ZMCM_CMgrUnregister(ZMCMHandle manager, uint32_t id);  // 5 when it isn't there
ZEL_EXPORT Result ZMCM_CMgrCreateComponent(ZMCMHandle manager, uint32_t id, MComponentHandle* component);
ZEL_EXPORT Result ZMCM_CMgrGetComponentInfo(ZMCMHandle manager, uint32_t id, MComponentInfo* info);
ZEL_EXPORT Result ZMCM_CMgrEnumComponentStart(ZMCMHandle manager, ZMCMEnumHandle* position);
ZEL_EXPORT Result ZMCM_CMgrEnumComponentNext(ZMCMHandle manager, ZMCMEnumHandle position, MComponentInfo* info);
ZEL_EXPORT Result ZMCM_CMgrEnumComponentEnd(ZMCMHandle manager, ZMCMEnumHandle position);
ZEL_EXPORT Result ZMCM_CMgrSetGlobalData(ZMCMHandle manager, uint32_t id, const void* value, int32_t size);
ZEL_EXPORT Result ZMCM_CMgrGetGlobalData(ZMCMHandle manager, uint32_t id, void* value, int32_t size);
ZEL_EXPORT Result ZMCM_CMgrGetGlobalDataPtr(ZMCMHandle manager, uint32_t id, void** value, int32_t size);
ZEL_EXPORT Result ZMCM_CMgrRemoveGlobalData(ZMCMHandle manager, uint32_t id);
// Positions, or -1. The first one also answers where a new id belongs.
ZEL_EXPORT int32_t ZMCM_CMgrLocateComponentIDPos(ZMCMHandle manager, uint32_t id, int32_t* found);
ZEL_EXPORT int32_t ZMCM_CMgrLocateComponent(ZMCMHandle manager, uint32_t id);
ZEL_EXPORT int32_t ZMCM_CMgrLocateGlobalData(ZMCMHandle manager, uint32_t id);
ZEL_EXPORT void ZMCM_CMgrFreeOneGlobalData(ZMCMHandle manager, int32_t position);
ZEL_EXPORT void ZMCM_CMgrFreeAllGlobalData(ZMCMHandle manager);

// One manager for the whole process, with all built-in codecs. Every call counts, a failed one too, and wants its
// MdUtils_DestroyZMCM. Both may be called from any thread.
ZEL_EXPORT ZMCMHandle MdUtils_CreateZMCM();
ZEL_EXPORT Result MdUtils_DestroyZMCM();

}  // extern "C"

// A value of the manager's store, or the fallback when there is none.
template <class Value>
Value sharedValue(ZMCMHandle manager, uint32_t id, Value fallback = {}) {
    Value value = fallback;
    return ZMCM_GetGlobalData(manager, id, &value, sizeof(value)) == kOk ? value : fallback;
}

// Holds the manager's lock, which may be taken twice by one thread. For the pools, which live in its store; never
// across a call that plans a conversion or creates a component.
class ManagerLock {
public:
    explicit ManagerLock(ZMCMHandle manager);
    ~ManagerLock();
    ManagerLock(const ManagerLock&) = delete;
    ManagerLock& operator=(const ManagerLock&) = delete;

private:
    ZMCMHandle m_manager;
};
