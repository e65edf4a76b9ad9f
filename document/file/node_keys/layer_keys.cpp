// The keys of photos, texts, gradients and tiled layers.

#include "document/content/gradient_layer.h"
#include "document/content/photo_layer.h"
#include "document/content/text_layer.h"
#include "document/content/tiles.h"
#include "document/file/node_keys/list_keys.h"
#include "document/file/node_keys/node_keys.h"
#include "document/file/node_keys/placement_keys.h"
#include "imagelib/pixels/sampling.h"

namespace ProjectEngine {
namespace {

// A value equal to its default here is left out of the file, so whoever changes a default also
// changes what saved files mean.
const LayerValues kNewLayer;
const TextValues kNewText;

void flipKey(KeyPass& keys, LayerValues& values) {
    const int32_t flips = (values.flipHorizontal ? kFlipHorizontal : 0) | (values.flipVertical ? kFlipVertical : 0);
    // Compared as whole numbers, not bit by bit: a number other than these three clears both
    // flags.
    keys.code(ZUI_KEY_FLIP_W, flips, flips != 0, [&](int32_t stored) {
        values.flipHorizontal = stored == kFlipHorizontal || stored == kFlipBoth;
        values.flipVertical = stored == kFlipVertical || stored == kFlipBoth;
    });
}

// The rows that all four kinds of layer share. On a load each kind states its own rows first, and
// those win where a key occurs twice, because the first row with the key reads it.
void layerKeys(KeyPass& keys, CPELayer& layer, bool storesMatrix = false) {
    LayerValues& values = layer.layerValues();
    fileKeys(keys, layer);
    keys.code(ZUI_KEY_ZOOM_W, values.style, values.style != kNewLayer.style, [&](int32_t style) {
        // An unknown style becomes kFitOut, so a file can bring in only these three.
        values.style = style == kFitIn || style == kPlacedByHand ? USERIMAGE_STYLE{style} : kFitOut;
    });
    flipKey(keys, values);
    keys.flag(ZUI_KEY_CANCHGOPACITY_W, values.canChangeOpacity, kNewLayer.canChangeOpacity);
    keys.number(ZUI_KEY_OPACITY_W, values.opacity, values.opacity != kNewLayer.opacity);
    keys.flag(ZUI_KEY_EXIFORIENTATION_W, values.useExifOrientation, kNewLayer.useExifOrientation);
    keys.flag(ZUI_KEY_USERIMAGE_W, values.userImage, kNewLayer.userImage);
    // A picture that cannot be found is taken for a photo of the user.
    if (!keys.saver() && !layer.fileValues().unresolved.IsEmpty()) values.userImage = true;
    keys.number(kNoLocationKey, values.notLocalized, kNever);
    userDataKey(keys, layer);
    placementKeys(keys, layer.placement(),
                  {.zoomLevels = CPELayer::kZoomLevels, .storesMatrix = storesMatrix, .storesIdentity = true});
}

// A 0 does not switch it off again.
void switchOnKey(KeyPass& keys, Key key, bool& on) {
    keys.code(key, 1, on, [&](int32_t stored) { on = on || stored != 0; });
}

void photoKeys(KeyPass& keys, CPEImageLayer& photo) {
    PhotoValues& values = photo.photoValues();
    switchOnKey(keys, ZUI_KEY_AUTOROTATE_W, values.autoRotate);
    switchOnKey(keys, ZUI_KEY_IMAGELIMIT_W, values.imageLimit);
    keys.number(ZUI_KEY_FILTER_W, values.filter, values.filter > kNoFilter);
    // A load may ask this before the style has been read; that does not matter, as the answer is
    // used only for writing.
    layerKeys(keys, photo, photo.layerValues().style == kPlacedByHand);
}

template <class Number>
void overrideKey(KeyPass& keys, Key key, std::optional<Number>& value, bool written = kAlways) {
    // An override is told apart from its value: bold set to false is written as 0 and comes back
    // as an override, whereas an empty optional writes nothing.
    keys.code(key, value.value_or(Number{}), written && value,
              [&](int32_t stored) { value = static_cast<Number>(stored); });
}

void faceKey(KeyPass& keys, std::optional<CQuvStringW>& face) {
    const auto read = [&](CPrjParser& parser) {
        CQuvStringW name;
        if (!parser.readText(name)) return false;
        // An empty name is no override and leaves the face as it was; a long one is cut, not
        // refused.
        if (!name.IsEmpty()) face = name.Left(tagPEFont::kLongestFace);
        return true;
    };
    keys.row(
        ZUI_KEY_FACENAME_W, face && !face->IsEmpty(),
        [&](CZuiSave& saver) { saver.integer(ZUI_KEY_FACENAME_W, saver.AddText(*face)); }, read);
}

void textLayoutKeys(KeyPass& keys, tagPELIText& layout) {
    keys.number(ZUI_KEY_WRAPWIDTH_W, layout.wrapWidth, kAlways);
    keys.number(ZUI_KEY_LIMITHEIGHT_W, layout.limitHeight, kAlways);
    keys.number(ZUI_KEY_MINHEIGHT_W, layout.minFontHeight, kAlways);
    keys.number(ZUI_KEY_HEIGHT_W, layout.fontSize, kAlways);
}

// They are written behind the layer's keys, but the lists' keys mean text boxes here, never placements.
void textBoxKeys(KeyPass& keys, TextValues& values) {
    // Items of one size add up: if the first names a font size of 20 and the second a wrap width
    // of 300, the box gets both.
    listKeys(keys, {.item = ZUI_KEY_LYTTXT_W, .itemsAddUp = true}, values.layouts, kAlways, textLayoutKeys);
    const bool plain = needsPlainKeys(keys.pageMode(), values.layouts);
    overrideKey(keys, ZUI_KEY_HEIGHT_W, values.overrides.height, plain);
    keys.number(ZUI_KEY_MINHEIGHT_W, values.minFontHeight, plain);
    keys.number(ZUI_KEY_WRAPWIDTH_W, values.wrapWidth, plain);
    keys.number(ZUI_KEY_LIMITHEIGHT_W, values.limitHeight, plain);
}

void textKeys(KeyPass& keys, CPETextLayer& text) {
    TextValues& values = text.textValues();
    // On a load the boxes must come before layerKeys: the placement rows there answer to the same
    // two list keys, and the first match reads the content. On a save the font is prepared first,
    // because each row below writes as soon as it is reached.
    if (keys.saver())
        text.prepareFontForSaving();
    else
        textBoxKeys(keys, values);

    keys.text(ZUI_KEY_TEXT_W, values.text, kAlways);
    keys.number(ZUI_KEY_FONT_W, values.fontId, kAlways);
    faceKey(keys, values.overrides.face);
    overrideKey(keys, ZUI_KEY_ALIGNMENT_W, values.overrides.align);
    overrideKey(keys, ZUI_KEY_BOLD_W, values.overrides.bold);
    overrideKey(keys, ZUI_KEY_ITALIC_W, values.overrides.italic);
    keys.colour(ZUI_KEY_COLOR_W, values.color, storedColour(values.color) != kNewText.color);
    keys.number(ZUI_KEY_BKCOLOR_W, values.backColor, values.backColor != kNewText.backColor);
    keys.flag(ZUI_KEY_AUTOWRAP_W, values.autoWrap, kNewText.autoWrap);
    keys.flag(ZUI_KEY_BOUNDSTEXT_W, values.boundsText, kNewText.boundsText);
    keys.number(ZUI_KEY_ALIGNVERT_W, values.vertAlign, values.vertAlign != kNewText.vertAlign);
    keys.flag(ZUI_KEY_USESHADOW_W, values.shadowOn, kNewText.shadowOn);
    keys.flag(ZUI_KEY_USEGRADIENT_W, values.gradientOn, kNewText.gradientOn);
    // A gradient that is switched off loses its settings in a save, whereas a shadow keeps them as
    // long as they differ from the default.
    keys.nested(ZUI_KEY_GRADIENT_W, values.gradientOn, [&](KeyPass& inner) { gradientKeys(inner, values.gradient); });
    keys.nested(ZUI_KEY_SHADOW_W, !IsDefaultSPParam(values.shadow),
                [&](KeyPass& inner) { shadowKeys(inner, values.shadow); });
    // storesMatrix stays false, as placement lists would go under the keys of the text boxes'
    // lists, and the box rows would skip their items on a load.
    layerKeys(keys, text);
    if (keys.saver()) textBoxKeys(keys, values);
}

void gradientLayerKeys(KeyPass& keys, CPEGradientLayer& layer) {
    keys.nested(ZUI_KEY_GRADIENT_W, kAlways,
                [&](KeyPass& inner) { gradientKeys(inner, layer.gradientValues().gradient); });
    layerKeys(keys, layer);
}

void tileLayerKeys(KeyPass& keys, CPETileLayer& layer) {
    // Must stand before layerKeys, so that the two shared list keys are read as tile frames and
    // not as placements.
    tileKeys(keys, layer.tileValues());
    layerKeys(keys, layer);
}

using Kind = ContentKind<CPELayer>;
// A load finds the kind by its key here. Each row builds its make and keys functions from one
// class, on which the cast inside keys relies.
constexpr Kind kKinds[] = {
    Kind::of<CPEImageLayer, photoKeys>(ZUI_KEY_LAYER_IMAGE_W, kTypeImageLayer),
    Kind::of<CPETextLayer, textKeys>(ZUI_KEY_LAYER_TEXT_W, kTypeTextLayer),
    Kind::of<CPEGradientLayer, gradientLayerKeys>(ZUI_KEY_LAYER_GRADIENT_W, kTypeGradientLayer),
    Kind::of<CPETileLayer, tileLayerKeys>(ZUI_KEY_LAYER_TILE_W, kTypeTileLayer),
};

}  // namespace

std::span<const ContentKind<CPELayer>> layerKinds() { return kKinds; }

}  // namespace ProjectEngine
