/*
 * Replaces post-processing and effects with functions that only count handles and record their
 * arguments. A set createResult makes creation fail before anything is counted.
 */
#include "imagelib/convert/with_stand_ins/stand_in.h"

Standin standin;

Result MPPCreate(const MPPFormat* to, const MPPFormat* from, const MPPParam* param, MPPHandle* handle) {
    if (standin.createResult) return standin.createResult;
    ++standin.created;
    ++standin.alive;
    // Copied now, since the record keeps just the pointer to a palette that belongs to the caller.
    const uint32_t firstColor = from->palette ? *static_cast<const uint32_t*>(from->palette) : 0;
    *handle = new MPPHandleRecord{*to, *from, *param, firstColor, {}};
    return kOk;
}

void MPPDestroy(MPPHandle handle) {
    // Null has to change nothing, because fillSlot also destroys the empty handle of a fresh slot.
    standin.alive -= handle != nullptr;
    delete handle;
}

Result MPProcess(MPPHandle, uint8_t* const*, const __tag_rect*, const int32_t*, const uint8_t* const*, const int32_t*) {
    return kOk;
}

Result MPPAlign(MPPHandle, __tag_rect*, __tag_rect*) { return kOk; }

Result MIPCreateMerge(const MBITMAP*, const MBITMAP*, const MBITMAP* second, const MBITMAP* mask, const MIPEffectList*,
                      MIPHandle* handle) {
    if (standin.createResult) return standin.createResult;
    ++standin.created;
    ++standin.alive;
    *handle = new MIPContext{second, mask};
    return kOk;
}

Result MIPCreate(const MBITMAP* to, const MBITMAP* from, const MIPEffectList* effects, MIPHandle* handle) {
    // Counted once, in MIPCreateMerge; null stands for the absent second picture and mask.
    return MIPCreateMerge(to, from, nullptr, nullptr, effects, handle);
}

Result MIPDestroy(MIPHandle handle) {
    --standin.alive;
    delete handle;
    return kOk;
}
