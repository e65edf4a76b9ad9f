#pragma once

#include "textengine/coverage.h"

namespace TextEngine {

// The text moved by the shadow's offset and blurred; right inside `region`. The shadow's opacity is not applied.
Result coverShadow(Placement text, const Shadow& shadow, const __tag_rect& region, Coverage& coverage);

}  // namespace TextEngine
