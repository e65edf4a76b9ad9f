#include "imagelib/effects/arm/bodies.h"

#include "imagelib/effects/merge.h"

namespace effects::arm {

namespace {

template <uint32_t... ids>
bool isEffect(const Stage& stage) {
    return ((stage.effect->id == ids) || ...);
}

// Every body has a line here.
constexpr Body kBodies[] = {
    {.name = "merge",
     .takes = isEffect<kEffectMergePicture, kEffectMergeColor>,
     .write = writeMerge,
     .blocks = Blocks::OfAll},
};

}  // namespace

std::span<const Body> allBodies() { return kBodies; }

const Body* bodyFor(const Stage& stage) {
    for (const Body& body : kBodies)
        if (body.takes(stage)) return &body;
    return nullptr;
}

}  // namespace effects::arm
