/*
 * States the rows for where a picture lies and how large its frame is. Both come as lists with one
 * value for each design size, and a plain key stands in on a fixed page or where the list of the
 * page's mode is empty. PL pages and tiles share one routine for their frames and differ in the
 * keys they pass to it.
 */
#include "document/file/node_keys/placement_keys.h"

#include <cmath>

#include "document/file/node_keys/list_keys.h"

namespace ProjectEngine {
namespace {

const PlacementValues kNew;

void levelKey(KeyPass& keys, Key key, double& level, double usual) {
    keys.real(key, level, std::abs(level - usual) > kNextToNothing);
}

// matrixKey works on an optional, so the matrix is copied in and out; if none is read, the old one
// stays.
void layoutKeys(KeyPass& keys, Matrix& layout) {
    std::optional<Matrix> stored = layout;
    matrixKey(keys, stored, kAlways, Identity::LeftOut);
    layout = stored.value_or(layout);
}

void frameKeys(KeyPass& keys, const ListFormat& format, __tag_size& size, CPELNFSize& sizes) {
    listKeys(keys, format, sizes, kAlways,
             [](KeyPass& item, __tag_size& frame) { sizeKey(item, ZUI_KEY_DSTSIZE_W, frame, kAlways); });
    sizeKey(keys, ZUI_KEY_DSTSIZE_W, size, needsPlainKeys(keys.pageMode(), sizes));
}

}  // namespace

void placementKeys(KeyPass& keys, PlacementValues& values, const PlacementFormat& format) {
    keys.flag(ZUI_KEY_CANMOVE_W, values.canMove, kNew.canMove);
    keys.flag(ZUI_KEY_CANRESIZE_W, values.canResize, kNew.canResize);
    keys.flag(ZUI_KEY_CANROTATE_W, values.canRotate, kNew.canRotate);
    if (format.zoomLevels) {
        levelKey(keys, ZUI_KEY_ZOOMINLVL_W, values.zoomLevels.in, format.zoomLevels->in);
        levelKey(keys, ZUI_KEY_ZOOMOUTLVL_W, values.zoomLevels.out, format.zoomLevels->out);
    }
    listKeys(keys, {.item = ZUI_KEY_LYTTRANS_W}, values.layouts, format.storesMatrix, layoutKeys);
    // The page's own mode decides: a horizontal page with only a vertical list gets that list and
    // the plain matrix too.
    matrixKey(keys, values.matrix, format.storesMatrix && needsPlainKeys(keys.pageMode(), values.layouts),
              format.storesIdentity ? Identity::Written : Identity::LeftOut);
}

void plFrameKeys(KeyPass& keys, __tag_size& size, CPELNFSize& sizes) {
    frameKeys(keys, {ZUI_KEY_LYTPLLSIZE_W, ZUI_KEY_LYTTILE_W, ZUI_KEY_PLHORLAYOUT_W, ZUI_KEY_PLVERTLAYOUT_W}, size,
              sizes);
}

void tileFrameKeys(KeyPass& keys, __tag_size& size, CPELNFSize& sizes) {
    frameKeys(keys, {ZUI_KEY_LYTTILE_W, ZUI_KEY_LYTPLLSIZE_W}, size, sizes);
}

}  // namespace ProjectEngine
