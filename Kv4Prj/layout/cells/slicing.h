#pragma once

// Cuts a page into one rectangle for each of up to six photos, and every photo keeps its shape. Of all ways to cut, the
// one is chosen whose outline comes close to the page's.

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "foundation/geometry.h"

namespace SMARTLAYOUT {

using ProjectEngine::tagDRECT;
using ProjectEngine::tagDSIZE;

inline constexpr int32_t kMostPhotos = 6;

// Centred on the page.
struct TSMARTLAYOUT {
    double width, height;
    std::vector<tagDRECT> rects;  // in the photos' order
};

// Both sides above 0, and neither more than a thousand times the other.
bool ValidateMySmartSize(const tagDSIZE& size);

// `frame` is the room around each photo, as shares of the page's shorter side; `gap` that between the cells, as shares
// of its width and height. Nothing for an invalid size, no photo, or more than six.
std::optional<TSMARTLAYOUT> MyFindBestLayout(const tagDSIZE& page, const tagDSIZE& frame, const tagDSIZE& gap,
                                             std::span<const tagDSIZE> photos);

// One cut of an area into two parts. A part below the number of photos is a photo, any other an earlier cut.
struct Cut {
    bool sideBySide;  // the first part on the left; else it lies below
    int8_t first, second;
};

// A way to cut an area, from the smallest parts up: the last cut is that of the whole.
struct Slicing {
    // The rule that it was made by: a cut's digit, and what it cuts.
    std::string text;
    std::vector<Cut> cuts;

    // The proportions of the whole, for photos of these.
    double aspectOf(std::span<const double> photos) const;
};

const std::vector<Slicing>& slicingsOf(int32_t photos);
const Slicing& findSlicing(double aspect, std::span<const double> photos);

}  // namespace SMARTLAYOUT
