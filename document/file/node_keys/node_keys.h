#pragma once

// The keys of every kind of node, without its children.

#include <span>

#include "document/file/node_keys/key_pass.h"
#include "document/node/node.h"

namespace ProjectEngine {

class CPEContent;
class CPELayer;
class CPEMaskLF;
class CPEObject;
class CPEPage;
class CPEProject;
struct TileValues;

void userDataKey(KeyPass& keys, CPEWrapBase& node);
// The picture of a layer or mask; nothing for the kinds that show none.
void fileKeys(KeyPass& keys, CPEContent& node);
void tileKeys(KeyPass& keys, TileValues& values);

void projectKeys(KeyPass& keys, CPEProject& project);
void pageKeys(KeyPass& keys, CPEPage& page);
// `plPage` is the place of the shown page among the file's PL pages, or kNoPLPage.
void objectKeys(KeyPass& keys, CPEObject& object, int32_t& plPage);

// A kind of layer or mask. A new one is a function for its keys, and a line in its list.
template <class Base>
struct ContentKind {
    Key key;
    PEType type;
    Ref<Base> (*make)(CPEContext* context);
    void (*keys)(KeyPass& keys, Base& node);

    template <class Node, void (*Keys)(KeyPass&, Node&)>
    static constexpr ContentKind of(Key key, PEType type) {
        return {key, type, [](CPEContext* context) { return adopt<Base>(new Node(context)); },
                [](KeyPass& keys, Base& node) { Keys(keys, static_cast<Node&>(node)); }};
    }
};
std::span<const ContentKind<CPELayer>> layerKinds();
std::span<const ContentKind<CPEMaskLF>> maskKinds();

}  // namespace ProjectEngine
