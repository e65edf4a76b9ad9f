#pragma once

#include <atomic>

#include "imagelib/effects/bands.h"

// What a handle points to: one run for each effect, or for each chain of look-ups.
struct MIPContext {
    effects::PixelLayout layout = {};
    effects::Size image = {}, picture = {}, mask = {};
    // A merge goes where picture and mask are.
    bool isMerge = false, hasPicture = false, hasMask = false;
    bool isReleased = false;
    uint32_t runCount = 1;
    effects::Run first;  // nearly always the only one
    std::unique_ptr<effects::Run[]> others;

    effects::Run& run(uint32_t i) { return i ? others[i - 1] : first; }
};

namespace effects {

EffectList allEffects();

// Every handle takes the next number as its seed. Tests set it, to get the same picture again.
extern std::atomic<uint32_t> handlesMade;

Result MIPCreateIn(EffectList effects, const MBITMAP* destination, const MBITMAP* source, const MBITMAP* picture,
                   const MBITMAP* mask, const MIPEffectList* list, MIPHandle* handle);
Result MIPProcessIn(MIPHandle handle, const MIPPlanes* destination, const MIPPlanes* source, const MIPPlanes* picture,
                    const MIPPlanes* mask, MIPMergeRect* rect);
// Two runs or more.
Result MIPMultProcessIn(MIPContext& context, const Rect& area, const Surface& to, const Surface& from,
                        const Placed* picture, const Placed* mask, Rect* given);

}  // namespace effects
