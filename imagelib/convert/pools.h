#pragma once

#include <utility>

#include "imagelib/components/manager.h"
#include "imagelib/convert/pool.h"
#include "imagelib/postprocess/mpp.h"
#include "platform/platform.h"

// The two pools as they lie in a manager's store. Everything here is read and changed under the manager's lock, except
// for a slot in use: that belongs to whoever uses it.

inline constexpr uint32_t kPoolSlots = 20;

// One place of a pool. Callers hold its address as their wrapper, so an equal request costs no allocation. When all
// places are taken, a place outside the pool serves for one use.
template <class Handle>
struct PoolSlot {
    ZMCMHandle manager;
    Handle handle;  // kept when the slot is idle
    bool inUse;
    bool pooled;
};

template <class Slot>
struct SlotRing {
    Slot slots[kPoolSlots];
    uint32_t next;

    // The next idle slot, now in use; null when there is none.
    Slot* reserve(ZMCMHandle manager) {
        for (uint32_t i = 0; i < kPoolSlots; ++i) {
            Slot& slot = slots[(next + i) % kPoolSlots];
            if (slot.inUse) continue;
            next = (next + i + 1) % kPoolSlots;
            slot.manager = manager;
            slot.inUse = slot.pooled = true;
            return &slot;
        }
        return nullptr;
    }
};

// What a conversion was planned for. Palettes count by their contents, since callers make them anew.
struct PPRequest {
    uint32_t toColor, fromColor;
    int32_t toWidth, toHeight, fromWidth, fromHeight;
    MPPParam param;
    uint32_t palette[256];
};

struct MdPPWrapperRecord : PoolSlot<MPPHandle> {
    PPRequest request;
};

struct MdIPWrapperRecord : PoolSlot<MIPHandle> {};

struct HandlePools {
    SlotRing<MdPPWrapperRecord> conversions;
    SlotRing<MdIPWrapperRecord> effects;
    // Set by whoever puts the first handle in.
    void (*releaseConversions)(HandlePools& pools);
    void (*releaseEffects)(HandlePools& pools);
};

// Made at the first request; null when there is no memory.
HandlePools* poolsOf(ZMCMHandle manager);

// The handle of a pooled slot stays for the next equal request.
template <class Slot, class Destroy>
void releaseSlot(Slot* slot, const Destroy& destroy) {
    if (!slot) return;
    if (slot->pooled) {
        const ManagerLock lock(slot->manager);
        slot->inUse = false;
    } else {
        destroy(slot->handle);
        MMemFree(nullptr, slot);
    }
}

// Makes a handle outside the lock, in a slot of the ring if one is idle. `make` answers a result and a handle;
// `destroy` takes a handle or null.
template <class Slot, class Make, class Destroy>
Result fillSlot(ZMCMHandle manager, SlotRing<Slot>& ring, Slot*& wrapper, const Make& make, const Destroy& destroy) {
    Slot* slot = nullptr;
    {
        const ManagerLock lock(manager);
        slot = ring.reserve(manager);
    }
    if (!slot) {
        slot = static_cast<Slot*>(MMemAllocZero(nullptr, sizeof(Slot)));
        if (!slot) return kNoMemory;
    }
    destroy(std::exchange(slot->handle, nullptr));
    Result result = make(*slot);
    if (result == kOk && !slot->handle) result = kFailed;
    if (result == kOk) {
        wrapper = slot;
        return kOk;
    }
    destroy(std::exchange(slot->handle, nullptr));
    releaseSlot(slot, destroy);
    return result;
}

template <class Slot, class Destroy>
void clearRing(SlotRing<Slot>& ring, const Destroy& destroy) {
    for (Slot& slot : ring.slots) destroy(std::exchange(slot.handle, nullptr));
    ring.next = 0;
}
