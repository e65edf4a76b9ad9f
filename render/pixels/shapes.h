#pragma once

#include "imagelib/pixels/mbitmap.h"
#include "platform/result.h"
#include "render/matrix.h"

// The coverage of a shape in the unit square under `matrix`, into a mask of zeros that lies at the region.
// Border and radii are in the units of the parent, which may be null. With a border above 0 only an outline is drawn,
// inside the square. 2 for a shape that lies or reaches farther than the rasteriser counts.
namespace DozezUveraEngine::CUtil {

Result DrawEllipse(double border, const _tagMATRIX* parentMatrix, const _tagMATRIX* matrix, const __tag_rect* region,
                   MBITMAP* mask);
Result DrawRectangle(double border, double radiusX, double radiusY, const _tagMATRIX* parentMatrix,
                     const _tagMATRIX* matrix, const __tag_rect* region, MBITMAP* mask);

}  // namespace DozezUveraEngine::CUtil
