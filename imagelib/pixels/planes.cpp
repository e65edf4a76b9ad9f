/*
 * Works out where the bytes of a picture's planes lie and copies rectangles of them. A
 * PlaneLayout, looked up from a colour id, gives depth and chroma factors; combined with the
 * addresses and pitches in Planes it locates pixels. Semi-planar layouts count two planes, while
 * Planes holds separate U and V pointers into the shared one.
 */
#include "imagelib/pixels/planes.h"

#include <algorithm>
#include <cstring>

#include "platform/rect.h"

namespace {

// Pointer arithmetic that leaves its array is undefined, integers may do it. Negative offsets wrap
// around and so still subtract.
uint8_t* movedBy(uint8_t* address, int64_t bytes) {
    return reinterpret_cast<uint8_t*>(reinterpret_cast<uintptr_t>(address) + static_cast<uintptr_t>(bytes));
}

// The remainder takes the sign of the value, so it is first moved into 0 to step - 1: -3 with step
// 4 has remainder 1 and gives -4. The step must be positive.
int32_t floorTo(int32_t value, int32_t step) { return value - ((value % step) + step) % step; }

}  // namespace

Result PlaneLayout::of(uint32_t colorId, PlaneLayout* layout) {
    PlaneLayout found;
    found.colorId = colorId;
    if (colorFamily(colorId) == kFamilyPalette) {
        // The colour table describes these as it does semi-planar ids.
        const uint32_t step = (colorId >> 24 & 15) - 1;
        // A depth code of 0 wraps around to a huge step and is refused here too; codes 1 to 4 give
        // 1, 2, 4 and 8 bits.
        if (step > 3) return kUnsupported;
        found.bits = 1 << step;
    } else if (colorFamily(colorId) == kFamilyGray) {
        const uint32_t step = (colorId >> 24 & 15) - 1;
        if (step > 4) return kUnsupported;
        found.bits = 1 << step;
    } else {
        ZEL_TRY(MdUtilsFormatColorID(colorId, &found.horizontal, &found.vertical, &found.bits, &found.planes));
        if (found.isSemiPlanar()) found.planes = 2;
    }
    *layout = found;
    return kOk;
}

PlaneLayout PlaneLayout::ofOld(uint32_t oldColorId) {
    PlaneLayout layout;
    layout.colorId =
        MdUtilsFormatOldColorID(oldColorId, &layout.horizontal, &layout.vertical, &layout.bits, &layout.planes);
    if (layout.isSemiPlanar()) layout.planes = 2;
    return layout;
}

int64_t PlaneLayout::lineBytes(int plane, int64_t width) const {
    // Nine pixels of 1 bit count as 16 and take 2 bytes.
    if (plane == 0) return roundUp(width, pixelsTogether()) * bits / 8;
    // Five pixels at factor 2 need 3 samples: 3 bytes, or 6 where U and V alternate.
    return ceilDiv(width, horizontal) * (isSemiPlanar() ? 2 : 1);
}

int64_t PlaneLayout::lines(int plane, int64_t height) const { return plane == 0 ? height : ceilDiv(height, vertical); }

Planes Planes::at(const PlaneLayout& layout, int64_t x, int64_t y) const {
    Planes result = *this;
    result.plane[0] = movedBy(plane[0], y * pitch[0] + x * layout.bits / 8);
    // Semi-planar bitmaps address their first U and V byte, so both pointers move.
    const int64_t chromaStep = layout.isSemiPlanar() ? 2 : 1;
    for (int i = 1; i < 3 && layout.planes > 1; ++i)
        if (plane[i])
            result.plane[i] = movedBy(plane[i], y / layout.vertical * pitch[i] + x / layout.horizontal * chromaStep);
    return result;
}

Planes planesOf(const MBITMAP& bitmap) {
    Planes planes;
    for (int i = 0; i < 3; ++i) {
        planes.plane[i] = bitmap.plane[i];
        planes.pitch[i] = bitmap.pitch[i];
    }
    return planes;
}

Planes planesOf(const PlaneLayout& layout, uint8_t* const* planes, const int32_t* pitches) {
    Planes result;
    // Semi-planar layouts count two planes but need the third entry too, the pointer to the other
    // half of the pairs.
    for (int i = 0; i < (layout.planes > 1 ? 3 : 1); ++i) {
        result.plane[i] = planes[i];
        result.pitch[i] = pitches[i];
    }
    return result;
}

Planes planesIn(uint8_t* memory, const PlaneLayout& layout, const int32_t pitches[3], const int64_t lines[3]) {
    Planes planes;
    for (int i = 0; i < layout.planes; ++i) {
        planes.plane[i] = memory;
        planes.pitch[i] = pitches[i];
        memory += pitches[i] * lines[i];
    }
    if (layout.isSemiPlanar()) {
        const bool vFirst = isNv21(layout.colorId);
        uint8_t* const pairs = planes.plane[1];
        // With V first, U starts one byte later; otherwise V does.
        planes.plane[1] = pairs + vFirst;
        planes.plane[2] = pairs + !vFirst;
        planes.pitch[2] = planes.pitch[1];
    }
    return planes;
}

void copyPixels(const PlaneLayout& layout, const Planes& to, const Planes& from, int32_t width, int32_t height) {
    for (int plane = 0; plane < layout.planes; ++plane) {
        uint8_t* target = to.plane[plane];
        const uint8_t* source = from.plane[plane];
        if (layout.isSemiPlanar() && plane == 1) {
            // The lower pointer is where the pairs begin in either order, and one copy moves both
            // U and V.
            target = std::min(to.plane[1], to.plane[2]);
            source = std::min(from.plane[1], from.plane[2]);
        }
        const int64_t bytes = layout.lineBytes(plane, width), lines = layout.lines(plane, height);
        // Downwards within one block the last line has to go first.
        const bool backwards = target > source;
        for (int64_t i = 0; i < lines; ++i) {
            const int64_t line = backwards ? lines - 1 - i : i;
            // A sideways move overlaps within a line, which memcpy would not allow.
            std::memmove(target + line * to.pitch[plane], source + line * from.pitch[plane],
                         static_cast<size_t>(bytes));
        }
    }
}

// With step 4, left 5 becomes 4 and right 5 becomes 8.
__tag_rect grown(const __tag_rect& rect, int32_t columnStep, int32_t rowStep) {
    return {floorTo(rect.left, columnStep), floorTo(rect.top, rowStep),
            static_cast<int32_t>(roundUp(rect.right, columnStep)), static_cast<int32_t>(roundUp(rect.bottom, rowStep))};
}
