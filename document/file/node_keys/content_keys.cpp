// The keys that layers and masks share: those of a picture file, and those of tiles.

#include "document/content/tiles.h"
#include "document/file/node_keys/node_keys.h"
#include "document/file/node_keys/placement_keys.h"

namespace ProjectEngine {
namespace {

// Files from elsewhere may name it; it is never written.
constexpr int32_t kUnstoredBufferType = 3;

void writePath(CZuiSave& saver, const FileValues& values) {
    CQuvStringW expression;
    if (!CPEPath(values.file, values.pathType, saver.folder()).GetFSExp(expression)) expression = values.unresolved;
    if (!expression.IsEmpty()) saver.integer(ZUI_KEY_FILE_W, saver.AddPath(expression));
}

// Whether the file is there plays no part: a photo on a card that was taken out is saved again as it was.
bool readPath(CPrjParser& parser, FileValues& values) {
    CQuvStringW expression;
    if (!parser.readPathExpression(expression)) return false;
    CPEParseZUIFile stored(expression);
    if (stored.IsRelPath()) stored.SetRelPath(parser.folder());
    values.file.SetFSRef(stored.GetFSRef());
    values.unresolved = values.file.empty() ? expression : CQuvStringW();
    return true;
}

PE_LAYER_STYLE storedStyle(int32_t style) {
    return style == kTileHorizontal || style == kTileVertical ? PE_LAYER_STYLE{style} : kTileBoth;
}

}  // namespace

void fileKeys(KeyPass& keys, CPEContent& node) {
    if (!node.UseFile()) return;
    FileValues& values = node.fileValues();
    keys.row(
        ZUI_KEY_FILE_W, kAlways, [&](CZuiSave& saver) { writePath(saver, values); },
        [&](CPrjParser& parser) { return readPath(parser, values); });
    keys.number(ZUI_KEY_PATHTYPE_W, values.pathType, values.pathType > kPathAbsolute);
    keys.number(ZUI_KEY_BUFFERTYPE_W, values.bufferType,
                values.bufferType != kBufferUnknown && values.bufferType != kUnstoredBufferType);
}

void tileKeys(KeyPass& keys, TileValues& values) {
    keys.code(ZUI_KEY_STYLE_W, storedStyle(values.style), kAlways,
              [&](int32_t style) { values.style = storedStyle(style); });
    tileFrameKeys(keys, values.frameSize, values.frameSizes);
}

}  // namespace ProjectEngine
