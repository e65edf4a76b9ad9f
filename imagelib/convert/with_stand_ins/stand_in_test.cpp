#include "imagelib/convert/with_stand_ins/stand_in.h"

Standin standin;

uint32_t MPPCreate(const MPPFormat* to, const MPPFormat* from, const MPPParam* param, MPPHandle* handle) {
    if (standin.createResult) return standin.createResult;
    ++standin.created;
    ++standin.alive;
    const uint32_t firstColor = from->palette ? *static_cast<const uint32_t*>(from->palette) : 0;
    *handle = new MPPHandleRecord{*to, *from, *param, firstColor, {}};
    return kOk;
}

void MPPDestroy(MPPHandle handle) {
    standin.alive -= handle != nullptr;
    delete handle;
}

uint32_t MPProcess(MPPHandle, uint8_t* const*, const __tag_rect*, const int32_t*, const uint8_t* const*,
                   const int32_t*) {
    return kOk;
}

uint32_t MPPAlign(MPPHandle, __tag_rect*, __tag_rect*) { return kOk; }

uint32_t MIPCreateMerge(const MBITMAP*, const MBITMAP*, const MBITMAP* second, const MBITMAP* mask,
                        const MIPEffectList*, MIPHandle* handle) {
    if (standin.createResult) return standin.createResult;
    ++standin.created;
    ++standin.alive;
    *handle = new MIPContext{second, mask};
    return kOk;
}

uint32_t MIPCreate(const MBITMAP* to, const MBITMAP* from, const MIPEffectList* effects, MIPHandle* handle) {
    return MIPCreateMerge(to, from, nullptr, nullptr, effects, handle);
}

uint32_t MIPDestroy(MIPHandle handle) {
    --standin.alive;
    delete handle;
    return kOk;
}
