#pragma once

#include <optional>

#include "render/leaf.h"

namespace DozezUveraEngine {

// What a container shows of its own between its two shadows.
struct Content {
    Prepared layer;
    int32_t layerOpacity = 255;
    std::optional<Patch> mask;        // without one, nothing is cut away
    std::optional<uint32_t> padding;  // behind the layer, wherever the mask is
    int32_t opacity = 255;
};

// Onto 24 bits, straight from the prepared pixels. What must be mixed first goes through a band of rows.
Result paint(const CGlobalContext& context, const Patch& canvas, const Content& content);

}  // namespace DozezUveraEngine
