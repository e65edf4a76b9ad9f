/*
 * Moves sizes, matrices, shadows and gradients between memory and their records in the project
 * file. Each row function serves both directions: the KeyPass decides whether its rows write or
 * read, so one list of rows fixes both the order of writing and the keys understood. A matrix is
 * handled by a separate writer and reader, which share one table of elements to stay in step.
 */
#include "document/file/node_keys/value_keys.h"

#include <algorithm>
#include <cmath>

namespace ProjectEngine {
namespace {

struct Element {
    Key key;
    int row, column;
};
// The third column of a placement never changes.
constexpr Element kElements[] = {{packKey("tm00"), 0, 0}, {packKey("tm01"), 0, 1}, {packKey("tm10"), 1, 0},
                                 {packKey("tm11"), 1, 1}, {packKey("tm20"), 2, 0}, {packKey("tm21"), 2, 1}};

void writeMatrix(CZuiSave& saver, const Matrix& matrix, Identity identity) {
    // A number that is not finite is treated like one that equals the identity's: it is left out,
    // and the next load puts the identity's value there.
    const auto isStored = [&matrix](const Element& element) {
        const double value = matrix[element.row][element.column];
        return std::isfinite(value) && std::abs(value - defTMap[element.row][element.column]) > kNextToNothing;
    };
    const bool isIdentity = std::ranges::none_of(kElements, isStored);
    if (isIdentity && identity == Identity::LeftOut) return;

    const auto item = saver.item(ZUI_KEY_TRANS_W);
    // One element is enough for readMatrix to return a matrix instead of none. The loop below adds
    // nothing in this case, so tm00 is not written twice.
    if (isIdentity) saver.real(kElements[0].key, 1);
    for (const Element& element : kElements)
        if (isStored(element)) saver.real(element.key, matrix[element.row][element.column]);
}

bool readMatrix(CPrjParser& parser, std::optional<Matrix>& matrix) {
    Matrix read = matrix.value_or(defTMap);
    // The elements build on an earlier matrix, but the result starts as none and is set again only
    // by a number that was read. A record without a usable number therefore also removes a matrix
    // that was there before.
    matrix.reset();
    return parser.readItems([&](Key key) {
        const Element* element = std::ranges::find(kElements, key, &Element::key);
        if (element == std::end(kElements)) return parser.SkipContent();
        std::optional<double> value;
        if (!parser.GetDouble(value)) return false;
        if (!value) return true;
        read[element->row][element->column] = *value;
        matrix = read;
        return true;
    });
}

// Unlike other records, what a size or rectangle leaves out is 0.
template <class Record, class Rows>
void wholeRecordKey(KeyPass& keys, Key key, Record& record, bool written, Rows rows) {
    if (keys.saver()) return keys.nested(key, written, rows);
    keys.read(key, [&](CPrjParser& parser) {
        // Cleared only once the key has turned up, so a missing key leaves the record alone, while
        // size{x{#2}} gives 2 by 0 whatever stood there.
        record = {};
        return KeyPass::readKeys(parser, rows);
    });
}

}  // namespace

void sizeKey(KeyPass& keys, Key key, __tag_size& size, bool written) {
    wholeRecordKey(keys, key, size, written, [&size](KeyPass& inner) {
        inner.number(ZUI_KEY_X_W, size.cx, kAlways);
        inner.number(ZUI_KEY_Y_W, size.cy, kAlways);
    });
}

void matrixKey(KeyPass& keys, std::optional<Matrix>& matrix, bool written, Identity identity) {
    // The check for a matrix comes with the condition because the writer dereferences it.
    keys.row(
        ZUI_KEY_TRANS_W, written && matrix, [&](CZuiSave& saver) { writeMatrix(saver, *matrix, identity); },
        [&](CPrjParser& parser) { return readMatrix(parser, matrix); });
}

void shadowKeys(KeyPass& keys, tagShadowParam& shadow) {
    keys.number(ZUI_KEY_FEATHER_W, shadow.feather, kAlways);
    keys.colour(ZUI_KEY_COLOR_W, shadow.color, kAlways);
    keys.number(ZUI_KEY_X_W, shadow.x, kAlways);
    keys.number(ZUI_KEY_Y_W, shadow.y, kAlways);
    keys.number(ZUI_KEY_OPACITY_W, shadow.opacity, kAlways);
}

void gradientKeys(KeyPass& keys, tagGrandientParam& gradient) {
    keys.colour(ZUI_KEY_GRANDCOLORTOP_W, gradient.topColor, kAlways);
    keys.colour(ZUI_KEY_GRANDCOLORLOW_W, gradient.bottomColor, kAlways);
    keys.number(ZUI_KEY_GRANDANGLE_W, gradient.angle, kAlways);
}

// By what would be stored of it, so that a second save equals the first.
bool IsDefaultSPParam(const tagShadowParam& shadow) {
    // The opacity is judged by its low byte, so -1 counts as 255, which is full.
    return shadow.feather == 0 && storedColour(shadow.color) == 0 && shadow.x == 0 && shadow.y == 0 &&
           static_cast<uint8_t>(shadow.opacity) == UINT8_MAX;
}

}  // namespace ProjectEngine
