// The keys of the four kinds of mask.

#include "document/content/oval_mask.h"
#include "document/content/raster_mask.h"
#include "document/content/rectangle_mask.h"
#include "document/content/tiles.h"
#include "document/file/node_keys/node_keys.h"
#include "document/file/node_keys/placement_keys.h"

namespace ProjectEngine {
namespace {

const MaskValues kNewMask;
const RectangleValues kNewRectangle;

// Masks store their matrix unless the caller says otherwise, the reverse of layers.
void maskKeys(KeyPass& keys, CPEMaskLF& mask, bool storesMatrix = true) {
    MaskValues& values = mask.maskValues();
    fileKeys(keys, mask);
    keys.real(ZUI_KEY_BORDER_W, values.border, mask.IsBorder());
    keys.number(ZUI_KEY_FEATHER_W, values.feather, mask.GetFeather() != kNewMask.feather);
    keys.number(kNoLocationKey, values.notLocalized, kNever);
    userDataKey(keys, mask);
    // Without zoom levels there are no rows for them, so such keys in a mask are skipped.
    placementKeys(keys, mask.placement(),
                  {.zoomLevels = std::nullopt, .storesMatrix = storesMatrix, .storesIdentity = true});
}

void rasterKeys(KeyPass& keys, CPERasterMask& mask) {
    keys.flag(ZUI_KEY_ALPHACHANNEL_W, mask.maskValues().useAlpha, kNewMask.useAlpha);
    maskKeys(keys, mask);
}

void ovalKeys(KeyPass& keys, CPEOvalMask& mask) { maskKeys(keys, mask); }

void rectangleKeys(KeyPass& keys, CPERectangleMask& mask) {
    RectangleValues& values = mask.rectangleValues();
    // A radius of next to nothing is not written and comes back as that of a new mask.
    keys.real(ZUI_KEY_X_W, values.radiusX, values.radiusX > kNextToNothing);
    keys.real(ZUI_KEY_Y_W, values.radiusY, values.radiusY > kNextToNothing);
    // The gradient keys have another meaning here than in a text: the flag is the background, and
    // the item holds only an angle.
    keys.flag(ZUI_KEY_USEGRADIENT_W, values.background, kNewRectangle.background);
    // Whole turns count as no angle: 720 is left out, while 450 is written as 450, not reduced to
    // 90.
    keys.nested(ZUI_KEY_GRADIENT_W, values.gradientAngle % 360 != 0,
                [&](KeyPass& inner) { inner.number(ZUI_KEY_GRANDANGLE_W, values.gradientAngle, kAlways); });
    maskKeys(keys, mask);
}

void tileMaskKeys(KeyPass& keys, CPETileMask& mask) {
    keys.flag(ZUI_KEY_ALPHACHANNEL_W, mask.maskValues().useAlpha, kNewMask.useAlpha);
    tileKeys(keys, mask.tileValues());
    // No matrix is written, because placement lists would share their keys with the tile frames,
    // and tileKeys stands first to claim these keys on a load.
    maskKeys(keys, mask, false);
}

using Kind = ContentKind<CPEMaskLF>;
constexpr Kind kKinds[] = {
    Kind::of<CPERectangleMask, rectangleKeys>(ZUI_KEY_MASK_RECTANGLE_W, kTypeRectangleMask),
    Kind::of<CPEOvalMask, ovalKeys>(ZUI_KEY_MASK_OVAL_W, kTypeOvalMask),
    Kind::of<CPERasterMask, rasterKeys>(ZUI_KEY_MASK_RASTER_W, kTypeRasterMask),
    Kind::of<CPETileMask, tileMaskKeys>(ZUI_KEY_MASK_TILE_W, kTypeTileMask),
};

}  // namespace

std::span<const ContentKind<CPEMaskLF>> maskKinds() { return kKinds; }

}  // namespace ProjectEngine
