/*
 * Gives each key of the layout text a number made of its letters, so that parser and printer
 * compare and pass integers instead of strings. GetKey packs the characters before an opening
 * brace with packKey, and LayoutPrinter::open unpacks them again. The letters are therefore the
 * file format: changing them changes what is read and written, while renaming a constant does not.
 */
#pragma once

// The keys of the layout text. What each means for which node stands in node_keys/.

#include <cstdint>
#include <string_view>

namespace ProjectEngine {

// Up to four characters, the first one lowest.
using Key = uint32_t;

// Puts character i into bits 8i and up: "x" gives 0x78 and "page" gives 0x65676170. The cast to
// uint8_t keeps a character above 0x7F from spreading sign bits over the others. A name must have
// at most four characters, since a fifth would shift by 32, the full width of Key. An empty name
// gives 0.
constexpr Key packKey(std::string_view name) {
    Key key = 0;
    for (size_t i = 0; i < name.size(); ++i) key |= Key{static_cast<uint8_t>(name[i])} << (8 * i);
    return key;
}

// Being constexpr, the constants can serve as case labels. The letters of each must stay unique,
// for two keys with the same letters are one and the same number to the parser.
inline constexpr Key ZUI_KEY_ALIGNMENT_W = packKey("algn");
inline constexpr Key ZUI_KEY_ALIGNVERT_W = packKey("valg");
inline constexpr Key ZUI_KEY_ALPHACHANNEL_W = packKey("alpc");
inline constexpr Key ZUI_KEY_AUTOROTATE_W = packKey("arot");
inline constexpr Key ZUI_KEY_AUTOWRAP_W = packKey("awrp");
inline constexpr Key ZUI_KEY_BKCOLOR_W = packKey("bkcl");
inline constexpr Key ZUI_KEY_BOLD_W = packKey("bold");
inline constexpr Key ZUI_KEY_BORDER_W = packKey("bord");
inline constexpr Key ZUI_KEY_BOUNDSTEXT_W = packKey("bdtx");
inline constexpr Key ZUI_KEY_BUFFERTYPE_W = packKey("buft");
inline constexpr Key ZUI_KEY_CANATTACH_W = packKey("catt");
inline constexpr Key ZUI_KEY_CANCHGOPACITY_W = packKey("ccop");
inline constexpr Key ZUI_KEY_CANCHGPADDING_W = packKey("ccpd");
inline constexpr Key ZUI_KEY_CANCHGVISIBLE_W = packKey("ccvs");
inline constexpr Key ZUI_KEY_CANCHGZORDER_W = packKey("cczo");
inline constexpr Key ZUI_KEY_CANMOVE_W = packKey("cnmv");
inline constexpr Key ZUI_KEY_CANRESIZE_W = packKey("cnrz");
inline constexpr Key ZUI_KEY_CANROTATE_W = packKey("cnrt");
inline constexpr Key ZUI_KEY_COLOR_W = packKey("colr");
// Holds the id of a text, as in desc{#1}, not the text itself.
inline constexpr Key ZUI_KEY_DESCRIPTION_W = packKey("desc");
inline constexpr Key ZUI_KEY_DSTSIZE_W = packKey("osiz");
inline constexpr Key ZUI_KEY_ENABLE_W = packKey("enab");
inline constexpr Key ZUI_KEY_EXIFORIENTATION_W = packKey("eort");
inline constexpr Key ZUI_KEY_FACENAME_W = packKey("fcnm");
inline constexpr Key ZUI_KEY_FEATHER_W = packKey("feth");
inline constexpr Key ZUI_KEY_FILE_W = packKey("file");
inline constexpr Key ZUI_KEY_FILTER_W = packKey("filt");
inline constexpr Key ZUI_KEY_FLIP_W = packKey("flip");
inline constexpr Key ZUI_KEY_FONT_W = packKey("font");
inline constexpr Key ZUI_KEY_GRADIENT_W = packKey("grdt");
inline constexpr Key ZUI_KEY_GRANDANGLE_W = packKey("gang");
inline constexpr Key ZUI_KEY_GRANDCOLORLOW_W = packKey("gclw");
inline constexpr Key ZUI_KEY_GRANDCOLORTOP_W = packKey("gctp");
inline constexpr Key ZUI_KEY_HEIGHT_W = packKey("hght");
// Holds one item per design size, for example hlyt{lipg{size{x{#64}y{#3e8}}}} for 100 by 1000.
inline constexpr Key ZUI_KEY_HORLAYOUT_W = packKey("hlyt");
inline constexpr Key ZUI_KEY_IMAGELIMIT_W = packKey("ilim");
inline constexpr Key ZUI_KEY_INNERSHADOW_W = packKey("insd");
inline constexpr Key ZUI_KEY_ITALIC_W = packKey("itlc");
inline constexpr Key ZUI_KEY_LAYER_GRADIENT_W = packKey("gndi");
inline constexpr Key ZUI_KEY_LAYER_IMAGE_W = packKey("imgi");
inline constexpr Key ZUI_KEY_LAYER_TEXT_W = packKey("txti");
inline constexpr Key ZUI_KEY_LAYER_TILE_W = packKey("tili");
inline constexpr Key ZUI_KEY_LIMITHEIGHT_W = packKey("limh");
inline constexpr Key ZUI_KEY_LOCK_W = packKey("lock");
inline constexpr Key ZUI_KEY_LYTPAGE_W = packKey("lipg");
inline constexpr Key ZUI_KEY_LYTPLLSIZE_W = packKey("lnpl");
inline constexpr Key ZUI_KEY_LYTTILE_W = packKey("litl");
inline constexpr Key ZUI_KEY_LYTTRANS_W = packKey("litn");
inline constexpr Key ZUI_KEY_LYTTXT_W = packKey("litx");
inline constexpr Key ZUI_KEY_MASK_OVAL_W = packKey("ovlm");
inline constexpr Key ZUI_KEY_MASK_RASTER_W = packKey("rstm");
inline constexpr Key ZUI_KEY_MASK_RECTANGLE_W = packKey("rctm");
inline constexpr Key ZUI_KEY_MASK_TILE_W = packKey("tilm");
inline constexpr Key ZUI_KEY_MINHEIGHT_W = packKey("mnfh");
inline constexpr Key ZUI_KEY_NAME_W = packKey("name");
inline constexpr Key ZUI_KEY_OBJECT_W = packKey("objt");
inline constexpr Key ZUI_KEY_OBJTYPE_W = packKey("otyp");
inline constexpr Key ZUI_KEY_OPACITY_W = packKey("opct");
inline constexpr Key ZUI_KEY_PADDING_W = packKey("padd");
inline constexpr Key ZUI_KEY_PAGE_W = packKey("page");
inline constexpr Key ZUI_KEY_PATHTYPE_W = packKey("phtp");
inline constexpr Key ZUI_KEY_PLACEHOLDER_W = packKey("plch");
inline constexpr Key ZUI_KEY_PLHORLAYOUT_W = packKey("hlpl");
// Such an object names what it shows with pgid and carries its own osiz, as in
// pobj{osiz{x{#9}y{#9}}pgid{#0}}.
inline constexpr Key ZUI_KEY_PLOBJECT_W = packKey("pobj");
inline constexpr Key ZUI_KEY_PLOCLIPTYPE_W = packKey("plct");
inline constexpr Key ZUI_KEY_PLOSELTYPE_W = packKey("plst");
inline constexpr Key ZUI_KEY_PLOTYPE_W = packKey("plot");
inline constexpr Key ZUI_KEY_PLPAGEID_W = packKey("pgid");
// These stand beside the pages among the project's children. pgid counts them from 0 in that
// order, so inserting or removing one shifts the numbers of those after it.
inline constexpr Key ZUI_KEY_PLPAGE_W = packKey("plpg");
inline constexpr Key ZUI_KEY_PLVERTLAYOUT_W = packKey("vlpl");
inline constexpr Key ZUI_KEY_PROJECT_W = packKey("proj");
inline constexpr Key ZUI_KEY_PROPERTYID_W = packKey("prid");
inline constexpr Key ZUI_KEY_SCALMODE_W = packKey("sclm");
inline constexpr Key ZUI_KEY_SELECTTYPE_W = packKey("selt");
inline constexpr Key ZUI_KEY_SHADOW_W = packKey("shdw");
inline constexpr Key ZUI_KEY_SIZE_W = packKey("size");
inline constexpr Key ZUI_KEY_STYLE_W = packKey("styl");
inline constexpr Key ZUI_KEY_TEXT_W = packKey("text");
inline constexpr Key ZUI_KEY_TRANS_W = packKey("tran");
inline constexpr Key ZUI_KEY_USEGRADIENT_W = packKey("bgnd");
inline constexpr Key ZUI_KEY_USEINNERSHADOW_W = packKey("bisd");
// Holds the id of a blob in the data section, so several nodes can name the same bytes.
inline constexpr Key ZUI_KEY_USERDATA_W = packKey("usdt");
inline constexpr Key ZUI_KEY_USERIMAGE_W = packKey("uimg");
inline constexpr Key ZUI_KEY_USESHADOW_W = packKey("bshd");
inline constexpr Key ZUI_KEY_VERLAYOUT_W = packKey("vlyt");
inline constexpr Key ZUI_KEY_VERSION_W = packKey("vrsn");
inline constexpr Key ZUI_KEY_VISIBLE_W = packKey("visi");
inline constexpr Key ZUI_KEY_WRAPWIDTH_W = packKey("wrpw");
// Shorter than four characters, so the upper bytes are zero. That is where LayoutPrinter::open
// stops, and it writes "x" without padding.
inline constexpr Key ZUI_KEY_X_W = packKey("x");
inline constexpr Key ZUI_KEY_Y_W = packKey("y");
inline constexpr Key ZUI_KEY_ZOOMINLVL_W = packKey("zilv");
inline constexpr Key ZUI_KEY_ZOOMOUTLVL_W = packKey("zolv");
inline constexpr Key ZUI_KEY_ZOOM_W = packKey("zoom");

// Wraps child nodes and so sets them apart from a node's own values:
// proj{subs{page{subs{objt{}}}}}. Each level of the tree adds two levels of braces to the text.
inline constexpr Key kChildrenKey = packKey("subs");
inline constexpr Key kNoLocationKey = packKey("nloc");

}  // namespace ProjectEngine
