#pragma once

#include "imagelib/postprocess/arm/encoder.h"
#include "platform/platform.h"
#include "platform/result.h"

namespace arm {

inline constexpr Result kNoCodeMemory = static_cast<Result>(0xFFFFFFFF);
inline constexpr Result kCodeNotRunnable = static_cast<Result>(0xFFFFFFFE);

// Makes a routine of what `emit(MDynWriter&)` writes. It is called twice and must write the same number of words each
// time: first they are only counted, so that the block has exactly their size. On success the block is the caller's, to
// be freed with MCodeFree, and `entry` is its first word.
template <class Emit>
Result makeCode(Emit&& emit, MCodeHandle& code, void*& entry) {
    MDynWriter counting;
    emit(counting);
    const size_t bytes = size_t{counting.count} * sizeof(uint32_t);
    code = MCodeAlloc(bytes);
    if (!code) return kNoCodeMemory;

    MDynWriter writing;
    entry = MCodeLock(code, bytes);
    writing.words = static_cast<uint32_t*>(entry);
    if (entry) emit(writing);
    if (!entry || writing.count != counting.count || !MCodeUnlock(code, bytes)) {
        MCodeFree(code);
        code = nullptr;
        entry = nullptr;
        return kCodeNotRunnable;
    }
    return kOk;
}

}  // namespace arm
