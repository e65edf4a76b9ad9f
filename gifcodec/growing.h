#pragma once

#include <algorithm>
#include <cstring>

#include "imagelib/components/block.h"

// Makes room for that many bytes and keeps the first `used` ones. Doubles, so that growing stays cheap.
inline bool growBlock(Block& block, size_t used, size_t bytes) {
    if (bytes <= block.size()) return true;
    Block larger;
    if (!larger.reserve(std::max(bytes, 2 * block.size()))) return false;
    if (used) std::memcpy(larger.data(), block.data(), used);
    block = std::move(larger);
    return true;
}
