#pragma once

#include "render/pixels/patch.h"

namespace DozezUveraEngine {

// How many pixels become one in a picture that is shown much smaller in one direction than in the other. Without this,
// sampling would turn its edges into stairs.
struct Squeeze {
    int32_t across = 1, down = 1;

    static Squeeze forSampling(double width, double height, double shownWidth, double shownHeight);
    bool isNone() const { return across == 1 && down == 1; }
    // Where what is made of a part lies, and what a part is made of.
    __tag_rect resultOf(const __tag_rect& part) const;
    __tag_rect sourceOf(const __tag_rect& part, __tag_size picture) const;
};

// Means of colours that are not plain 32 bits. `from` begins where a new pixel does, so it can be a few lines of a
// picture that is on its way.
void squeeze(const Patch& to, const Patch& from, Squeeze by);

}  // namespace DozezUveraEngine
