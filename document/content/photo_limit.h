#pragma once

#include <optional>

#include "document/matrix.h"

namespace ProjectEngine {

// Keeps a mask covered by a photo. It works in the photo's own pixels, where the photo lies upright and the mask
// counts by the box around it. Matrices lead into the space of the object.
class CImageLimit {
public:
    CImageLimit(__tag_size photo, const Matrix& mask) : m_photo(photo), m_mask(mask) {}

    // Enlarged just enough, then moved back. Exactly the same matrix when it covers the mask already.
    Matrix DoLimit(Matrix photo) const;
    // Moved by as much of a drag, in display pixels, as keeps the mask covered.
    std::optional<Matrix> DoPanLimit(const Matrix& photo, const Matrix& objectToDisplay, tagPOINT drag) const;

private:
    std::optional<tagDRECT> CalcMaskBounds(const Matrix& photo) const;
    Matrix movedByPixels(const Matrix& photo, tagDPOINT pixels) const;

    __tag_size m_photo;
    Matrix m_mask;
};

}  // namespace ProjectEngine
