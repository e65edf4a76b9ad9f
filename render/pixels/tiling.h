#pragma once

#include "render/pixels/patch.h"
#include "render/render.h"

namespace DozezUveraEngine {

// Repeats the tile from the corner of a frame at (0, 0), of which `to` is a part in the tile's colour id. A single row
// or column is centred in the frame, and what lies beside it is not written.
void drawTiles(const Patch& to, const Patch& tile, __tag_size frame, TileStyle style);

}  // namespace DozezUveraEngine
