/*
 * Keeps planned conversions in a ring inside the manager's store, so that an equal request can
 * take an idle handle instead of planning anew. Formats and parameters become a PPRequest, which
 * is both the key of the search and the input of the plan. Searching and reserving happen under
 * the manager's lock, planning outside it in a slot already marked as in use. The wrapper a caller
 * holds is the slot itself.
 */
#include "imagelib/convert/pool.h"

#include <cstring>
#include <type_traits>

#include "imagelib/convert/pools.h"
#include "imagelib/pixels/color_id.h"

// Requests are compared as bytes.
static_assert(std::has_unique_object_representations_v<PPRequest>);

namespace {

// Each kind leaves its own release function here, so this one need not know how effects are
// destroyed. A kind that was not used has null and is skipped.
void releasePools(void* block) {
    auto& pools = *static_cast<HandlePools*>(block);
    if (const auto release = std::exchange(pools.releaseConversions, nullptr)) release(pools);
    if (const auto release = std::exchange(pools.releaseEffects, nullptr)) release(pools);
}

void releaseConversions(HandlePools& pools) { clearRing(pools.conversions, MPPDestroy); }

// White, then black.
constexpr uint32_t kDefaultPalette[256] = {0x00FFFFFF};

size_t paletteEntries(uint32_t colorId) {
    if (colorFamily(colorId) != kFamilyPalette) return 0;
    // The four bits hold 1 to 4 for 2, 4, 16 or 256 entries: 3 gives step 2, and 1 << (1 << 2) is
    // 16. A 0 wraps round to a huge step and ends, like 5 and above, as no entries.
    const uint32_t step = (colorId >> 24 & 15) - 1;
    return step < 4 ? size_t{1} << (1 << step) : 0;
}

bool isAlphaPixel(uint32_t colorId) { return MdUtilsGetColorDepth(colorId) == 32; }

PPRequest requestFor(const MPPFormat& to, const MPPFormat& from, const MPPParam& param) {
    PPRequest request = {to.colorId, from.colorId, to.width, to.height, from.width, from.height, param, {}};
    request.param.stageMode = kSinglePixels;
    request.param.cpuLevel = 0;
    const bool resized = to.width != from.width || to.height != from.height;
    if (resized && isAlphaPixel(to.colorId) && isAlphaPixel(from.colorId)) request.param.resample = kResampleNearest;
    // Unused entries stay zero and a missing palette counts as the default one, so equal colours
    // compare as equal bytes. A given palette must hold all its entries, 64 bytes for 16.
    if (const size_t entries = paletteEntries(from.colorId))
        std::memcpy(request.palette, from.palette ? from.palette : kDefaultPalette, 4 * entries);
    return request;
}

bool isSame(const PPRequest& a, const PPRequest& b) { return std::memcmp(&a, &b, sizeof a) == 0; }

Result plan(const PPRequest& request, MPPHandle* handle) {
    const MPPFormat to = {request.toColor, request.toWidth, request.toHeight, nullptr};
    const bool hasPalette = paletteEntries(request.fromColor) > 0;
    const MPPFormat from = {request.fromColor, request.fromWidth, request.fromHeight,
                            hasPalette ? request.palette : nullptr};
    return MPPCreate(&to, &from, &request.param, handle);
}

}  // namespace

HandlePools* poolsOf(ZMCMHandle manager) {
    const ManagerLock lock(manager);
    void* pools = nullptr;
    if (ZMCM_GetGlobalDataPtr(manager, kSharedPools, &pools, sizeof(HandlePools)) == kOk)
        return static_cast<HandlePools*>(pools);
    void* const cleared = MMemAllocZero(nullptr, sizeof(HandlePools));
    if (!cleared) return nullptr;
    const SharedPoolsRelease release = releasePools;
    if (ZMCM_SetGlobalData(manager, kSharedPoolsRelease, &release, sizeof release) == kOk &&
        ZMCM_SetGlobalData(manager, kSharedPools, cleared, sizeof(HandlePools)) == kOk)
        ZMCM_GetGlobalDataPtr(manager, kSharedPools, &pools, sizeof(HandlePools));
    // The result comes from the store's lookup and not from this block, which is therefore freed
    // on either outcome.
    MMemFree(nullptr, cleared);
    return static_cast<HandlePools*>(pools);
}

Result MdPPWrapperCreateEx(ZMCMHandle manager, MdPPWrapperHandle* wrapper, const MPPFormat* destination,
                           const MPPFormat* source, const MPPParam* param, MPPHandle* handle) {
    if (wrapper) *wrapper = nullptr;
    if (handle) *handle = nullptr;
    if (!manager || !wrapper || !destination || !source || !param || !handle) return kBadArgument;
    HandlePools* const pools = poolsOf(manager);
    if (!pools) return kNoMemory;
    const PPRequest request = requestFor(*destination, *source, *param);
    {
        const ManagerLock lock(manager);
        pools->releaseConversions = releaseConversions;
        for (MdPPWrapperRecord& slot : pools->conversions.slots) {
            // Slots in use are skipped first, because their owners write the request without the
            // lock. An idle slot without a handle is left by a failed plan or an unfilled place,
            // and its request counts for nothing.
            if (slot.inUse || !slot.handle || !isSame(slot.request, request)) continue;
            slot.inUse = true;
            *wrapper = &slot;
            *handle = slot.handle;
            return kOk;
        }
    }
    const auto make = [&](MdPPWrapperRecord& slot) {
        slot.request = request;
        return plan(request, &slot.handle);
    };
    ZEL_TRY(fillSlot(manager, pools->conversions, *wrapper, make, MPPDestroy));
    *handle = (*wrapper)->handle;
    return kOk;
}

Result MdPPWrapperCreateEx_Plus(ZMCMHandle manager, MdPPWrapperHandle* wrapper, const MPPFormat* destination,
                                const MPPFormat* source, const MPPParam* param, MPPHandle* handle) {
    if (!destination || !source || !param) {
        if (wrapper) *wrapper = nullptr;
        return kBadArgument;
    }
    // The range is changed in copies before the request is built, so it takes part in the
    // comparison.
    MPPFormat to = *destination, from = *source;
    if (manager && sharedValue<uint32_t>(manager, kSharedYuvRangeSet)) {
        const auto range = sharedValue<uint32_t>(manager, kSharedYuvRange);
        for (MPPFormat* side : {&to, &from}) {
            const uint32_t family = colorFamily(side->colorId);
            if (family == kFamilyYuv || family == kFamilyGray) side->colorId = withYuvRange(side->colorId, range);
        }
    }
    MPPParam opaque = *param;
    opaque.alpha = 255;
    return MdPPWrapperCreateEx(manager, wrapper, &to, &from, &opaque, handle);
}

Result MdPPWrapperCreate(ZMCMHandle manager, MdPPWrapperHandle* wrapper) {
    if (!wrapper) return kBadArgument;
    *wrapper = nullptr;
    if (!manager) return kBadArgument;
    HandlePools* const pools = poolsOf(manager);
    if (!pools) return kNoMemory;
    MdPPWrapperRecord* slot = nullptr;
    {
        const ManagerLock lock(manager);
        pools->releaseConversions = releaseConversions;
        // There is no place outside the ring to fall back on here, unlike in MdPPWrapperCreateEx:
        // with 20 slots in use the answer is kNoMemory.
        slot = pools->conversions.reserve(manager);
    }
    if (!slot) return kNoMemory;
    MPPDestroy(std::exchange(slot->handle, nullptr));
    // Without this the caller's own handle could be found later under the request that the slot
    // held before.
    slot->request = {};
    *wrapper = slot;
    return kOk;
}

// The address points into the slot, so it is good only while the wrapper is held. A handle stored
// there passes to the pool, which destroys it when the slot is reserved again or the ring is
// cleared.
Result MdPPWrapperGetPPAddress(MdPPWrapperHandle wrapper, MPPHandle** place) {
    if (!wrapper || !place) return kBadArgument;
    *place = &wrapper->handle;
    return kOk;
}

Result MdPPWrapperDestroy(MdPPWrapperHandle wrapper) {
    releaseSlot(wrapper, MPPDestroy);
    return kOk;
}
