#pragma once

// Where a photo should lie in its frame so that its people fill it. Faces, frame and answer are all in the axes of the
// photo as it is stored.

#include <optional>
#include <span>

#include "document/util/image_info.h"
#include "foundation/geometry.h"

namespace ProjectEngine {

struct FacePlacement {
    double scale;      // units of the frame for one pixel; the photo covers the frame
    tagDPOINT offset;  // of the photo's centre from the frame's
};

// The turn that makes the photo upright, clockwise, tells where the bodies are. Faces that are empty or miss the photo
// are passed over; nothing when none is left.
std::optional<FacePlacement> placeAroundFaces(std::span<const __tag_rect> faces, __tag_size photo, int32_t turn,
                                              tagDSIZE frame);

// From the photo made upright back to its stored pixels, which are width x height.
void AdjustRectRotFlip(int32_t width, int32_t height, int32_t turn, FlipMode flip, __tag_rect& rect);

}  // namespace ProjectEngine
