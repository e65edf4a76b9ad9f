#pragma once

#include "imagelib/exif/rewrite.h"

namespace exif {

// Cameras put previews behind the picture and note their places in their maker note, counted from the start of the EXIF
// data. When a change moves the picture, these numbers follow.
[[nodiscard]] Result keepPreviews(const SegmentWalker& file, const Header& header, Splice& splice);

}  // namespace exif
