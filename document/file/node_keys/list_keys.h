#pragma once

// Rows for all that has a value at each design size: pages, placements, frames and text boxes.
//
//   hlyt{ litn{size{...} tran{...}} litn{...} } vlyt{...}

#include "document/file/node_keys/value_keys.h"
#include "document/placement/design_sizes.h"

namespace ProjectEngine {

struct ListFormat {
    Key item;
    Key otherItem = item;  // is read as well
    Key horizontal = ZUI_KEY_HORLAYOUT_W;
    Key vertical = ZUI_KEY_VERLAYOUT_W;
    // A later item of a size changes only what it names, instead of replacing the earlier one.
    bool itemsAddUp = false;
};

// Plain keys stand in for the lists on a fixed page, and where the list of the page's mode is empty.
template <class Value>
bool needsPlainKeys(ScalMode pageMode, const CPELNVector<Value>& lists) {
    return !hasDesignSizes(pageMode) || lists.list(pageMode).empty();
}

template <class Value, class Rows>
bool readListItem(CPrjParser& parser, const ListFormat& format, CPELNVector<Value>& lists, ScalMode mode, Rows rows) {
    const auto start = parser.position();
    tagPELayoutInfo at{.mode = mode};
    Value value{};
    const auto itemRows = [&](KeyPass& keys) {
        sizeKey(keys, ZUI_KEY_SIZE_W, at.size, kNever);
        rows(keys, value);
    };
    if (!KeyPass::readKeys(parser, itemRows)) return false;

    // The size may come last, so only now is it known what to add to.
    if (const Value* earlier = format.itemsAddUp ? lists.find(at) : nullptr) {
        value = *earlier;
        parser.goBackTo(start);
        if (!KeyPass::readKeys(parser, itemRows)) return false;
    }
    lists.merge(at, value);
    return true;
}

// Both lists of a node. `rows(KeyPass&, Value&)` are the keys behind an item's size.
template <class Value, class Rows>
void listKeys(KeyPass& keys, const ListFormat& format, CPELNVector<Value>& lists, bool written, Rows rows) {
    for (const ScalMode mode : kBothLists) {
        const Key key = mode == kScaleHorizontal ? format.horizontal : format.vertical;
        const auto write = [&](CZuiSave& saver) {
            const auto list = saver.item(key);
            for (auto& [size, value] : lists.list(mode)) {
                const auto item = saver.item(format.item);
                sizeKey(keys, ZUI_KEY_SIZE_W, size, kAlways);
                rows(keys, value);
            }
        };
        const auto read = [&](CPrjParser& parser) {
            return parser.readItems([&](Key item) {
                if (item != format.item && item != format.otherItem) return parser.SkipContent();
                return readListItem(parser, format, lists, mode, rows);
            });
        };
        keys.row(key, written && hasDesignSizes(keys.pageMode()) && !lists.list(mode).empty(), write, read);
    }
}

}  // namespace ProjectEngine
