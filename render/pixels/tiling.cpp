/*
 * Fills the part of a frame that a patch covers with copies of a tile: drawTiles finds the tiled
 * area and how far into the tile the patch's left edge falls, and repeatRow then writes one line
 * at a time.
 */
#include "render/pixels/tiling.h"

#include <cstring>

namespace DozezUveraEngine {
namespace {

// One period is read from the tile; then what is drawn already is doubled until the row is full.
void repeatRow(uint8_t* to, size_t bytes, const uint8_t* tile, size_t tileBytes, size_t skipped) {
    // Ten bytes from a tile of 4 with 3 skipped: 1 byte ends the tile, 3 begin it, and this period
    // of 4 doubles to 8 and then fills up to 10.
    const size_t first = std::min(bytes, tileBytes - skipped), period = std::min(bytes, tileBytes);
    std::memcpy(to, tile + skipped, first);
    std::memcpy(to + first, tile, period - first);
    for (size_t drawn = period; drawn < bytes; drawn *= 2) std::memcpy(to + drawn, to, std::min(drawn, bytes - drawn));
}

}  // namespace

void drawTiles(const Patch& to, const Patch& tile, __tag_size frame, TileStyle style) {
    __tag_rect tiled = rectOf(frame);
    if (style == kTileOneRow) {
        tiled.top = frame.cy / 2 - tile.height() / 2;
        tiled.bottom = tiled.top + tile.height();
    } else if (style == kTileOneColumn) {
        tiled.left = frame.cx / 2 - tile.width() / 2;
        tiled.right = tiled.left + tile.width();
    }
    const Patch out = to.part(tiled);
    if (!out) return;
    const size_t skipped = size_t((out.place.left - tiled.left) % tile.width()) * bytesPerPixel(tile.colorId);
    for (int32_t y = out.place.top; y < out.place.bottom; ++y)
        repeatRow(out.row(y), out.rowBytes(), tile.row(tile.place.top + (y - tiled.top) % tile.height()),
                  tile.rowBytes(), skipped);
}

}  // namespace DozezUveraEngine
