#pragma once

#include <optional>

#include "document/file/node_keys/key_pass.h"
#include "document/placement/transform.h"

namespace ProjectEngine {

// How much of its placement a kind of node stores. The permissions are always stored, and whatever a file has is read.
struct PlacementFormat {
    // Those of a new node. None for masks, which neither write nor read any.
    std::optional<ZoomLevels> zoomLevels;
    // Not for what computes its matrix.
    bool storesMatrix = false;
    // For a mask and a photo, owning the identity differs from having no matrix.
    bool storesIdentity = false;
};
void placementKeys(KeyPass& keys, PlacementValues& values, const PlacementFormat& format);

// The frame of a PL object, and that of tiles.
void plFrameKeys(KeyPass& keys, __tag_size& size, CPELNFSize& sizes);
void tileFrameKeys(KeyPass& keys, __tag_size& size, CPELNFSize& sizes);

}  // namespace ProjectEngine
