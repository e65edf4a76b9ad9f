#pragma once

#include <memory>

#include "platform/rect.h"
#include "textengine/layout.h"
#include "textengine/textengine.h"

namespace TextEngine {

// How much of each pixel of a rectangle of the target is covered, 0 to 255.
class Coverage {
public:
    // All zero. 4 when there is no memory for it.
    Result reset(const __tag_rect& area);

    const __tag_rect& area() const { return m_area; }
    // From the area's left edge on.
    uint8_t* row(int32_t y) const { return m_bytes.get() + size_t(y - m_area.top) * size_t(widthOf(m_area)); }
    uint8_t at(int32_t x, int32_t y) const {
        const bool inside = x >= m_area.left && x < m_area.right && y >= m_area.top && y < m_area.bottom;
        return inside ? row(y)[x - m_area.left] : 0;
    }

private:
    __tag_rect m_area = {};
    std::unique_ptr<uint8_t[]> m_bytes;
};

// A layout on its way to the target.
struct Placement {
    const Layout& layout;
    FT_Library rasteriser;
    Transform transform;
    Point corner;  // of the extent, in text pixels
    int32_t alignment;
    Point offset = {};  // of the letters inside the extent
};

// The coverage of the text inside `region`; its area is no larger than the text.
Result cover(const Placement& text, const __tag_rect& region, Coverage& coverage);

}  // namespace TextEngine
