#pragma once

// Which object shows which PL page. A file may say anything: that a hundred objects show one page, or that a page
// shows itself. A page goes to the first object in the text that names it; later claims stay empty, and so does one
// that would close a ring.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace ProjectEngine {

inline constexpr int32_t kNoPLPage = -1;

struct PLClaim {
    int32_t holder;  // the PL page that the object lies on, or kNoPLPage on an ordinary page
    int32_t depth;   // of the object inside that page: 2 directly on it
    int32_t wanted;
};

// For each PL page the number of the claim that gets it; none for a page that no ordinary page reaches.
using PLOwners = std::vector<std::optional<size_t>>;

// `depths` says for each PL page how deep its own objects go. Nothing when what is reached lies deeper than kMostDepth.
std::optional<PLOwners> decidePLOwners(std::span<const PLClaim> claims, std::span<const int32_t> depths);

}  // namespace ProjectEngine
