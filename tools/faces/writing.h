#pragma once

// Cascades as the detector's tables: see facedetect/table.h.

#include <string>

#include "tools/faces/features.h"

namespace training {

enum class Side { kBase, kMirror };

// The detector runs fewer stages of some tables than they hold: `fillers` more get it to run them all.
std::vector<uint8_t> tableOf(const Cascade<SparseFeature>& cascade, Side side, int fillers);
std::vector<uint8_t> tableOf(const Cascade<FullFeature>& cascade, Side side);

// Replaces the file only when it is whole. False when it can't.
bool writeTable(const std::string& path, const std::vector<uint8_t>& table);

}  // namespace training
