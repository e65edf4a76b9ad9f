/*
 * Hands out effect handles through slots in the manager's pool, for plain effects and for merges.
 * Both creators clear their outputs, check their arguments and give take() a function that makes
 * the handle; take() fills a slot with it. Destroying a wrapper goes through releaseSlot, with
 * destroyEffect as the way to end the effect.
 */
#include "imagelib/convert/pools.h"
#include "imagelib/effects/mip.h"

namespace {

void destroyEffect(MIPHandle handle) {
    // A slot may be without an effect, so null is passed over.
    if (handle) MIPDestroy(handle);
}

void releaseEffects(HandlePools& pools) { clearRing(pools.effects, destroyEffect); }

// Effects keep lines from band to band, so a handle never serves twice. It waits in its slot until that is needed.
template <class Make>
Result take(ZMCMHandle manager, MdIPWrapperHandle* wrapper, MIPHandle* handle, const Make& make) {
    HandlePools* const pools = poolsOf(manager);
    if (!pools) return kNoMemory;
    {
        const ManagerLock lock(manager);
        // Set before the first slot is filled, so that the pools can release effects without
        // knowing their type. The lock covers only this assignment and ends before fillSlot is
        // given the manager.
        pools->releaseEffects = releaseEffects;
    }
    const auto fill = [&](MdIPWrapperRecord& slot) { return make(&slot.handle); };
    ZEL_TRY(fillSlot(manager, pools->effects, *wrapper, fill, destroyEffect));
    *handle = (*wrapper)->handle;
    return kOk;
}

bool clearOutputs(MdIPWrapperHandle* wrapper, MIPHandle* handle) {
    // Each output is cleared even if the other is missing, so a caller that ignores the error
    // finds null.
    if (wrapper) *wrapper = nullptr;
    if (handle) *handle = nullptr;
    return wrapper && handle;
}

}  // namespace

Result MdIPWrapperCreateEX(ZMCMHandle manager, MdIPWrapperHandle* wrapper, const MBITMAP* destination,
                           const MBITMAP* source, const MIPEffectList* effects, MIPHandle* handle) {
    if (!clearOutputs(wrapper, handle) || !manager || !destination || !source || !effects) return kBadArgument;
    return take(manager, wrapper, handle,
                [&](MIPHandle* made) { return MIPCreate(destination, source, effects, made); });
}

Result MdIPMergeWrapperCreateEX(ZMCMHandle manager, MdIPWrapperHandle* wrapper, const MBITMAP* destination,
                                const MBITMAP* source, const MBITMAP* second, const MBITMAP* mask,
                                const MIPEffectList* effects, MIPHandle* handle) {
    // clearOutputs comes first so that the outputs are cleared whichever argument is bad. `second`
    // and `mask` aren't checked here and go to MIPCreateMerge as they are.
    if (!clearOutputs(wrapper, handle) || !manager || !destination || !source || !effects) return kBadArgument;
    return take(manager, wrapper, handle,
                [&](MIPHandle* made) { return MIPCreateMerge(destination, source, second, mask, effects, made); });
}

Result MdIPWrapperDestroy(MdIPWrapperHandle wrapper) {
    releaseSlot(wrapper, destroyEffect);
    return kOk;
}
