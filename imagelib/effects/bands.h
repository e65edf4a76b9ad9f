#pragma once

#include "imagelib/components/block.h"
#include "imagelib/effects/effect.h"

// Bands: callers hand over a picture in pieces, and get the same bytes as for the whole.
namespace effects {

// Rows that are run at a time where results are read again soon: they stay in the processor's cache.
inline constexpr int32_t kStripHeight = 64;

// Bytes from a plane's first one to the sample of pixel (x, y). Chroma of odd places belongs to the cell before it.
uintptr_t offsetOf(const PixelLayout& layout, int plane, int64_t x, int64_t y, ptrdiff_t pitch);

// Planes as a caller has them, moved so that they address pixel (0, 0) of the whole picture. That may lie outside all
// memory, so these are plain numbers.
struct Surface {
    uintptr_t plane[3] = {};
    ptrdiff_t pitch[3] = {};

    Surface() = default;
    // The planes address the pixel (x, y).
    Surface(const PixelLayout& layout, const MIPPlanes& planes, int64_t x, int64_t y);
    // What lies at one pixel comes to lie at another.
    Surface moved(const PixelLayout& layout, int32_t fromX, int32_t fromY, int32_t toX, int32_t toY) const;
    void getRows(const PixelLayout& layout, int32_t height, Rows (&rows)[3]) const;
};

// One stage, and what it remembers from band to band.
class Run {
public:
    Stage stage;
    Window window;
    // The pixels of the caller. The effect may see packed colours in 24 bits.
    PixelLayout layout = {};

    // Runs the stage on what this band completes. `given` is what was written, from the area's first pixel in `to` on.
    Result take(const Rect& area, const Surface& to, const Surface& from, const Placed* picture, const Placed* mask,
                Rect* given);
    // Whether the area begins where the last one ended.
    bool goesOn(const Rect& area) const;
    // The next band begins a new picture.
    void restart();
    void releaseMemory();

private:
    struct Store {
        uint8_t* data = nullptr;
        size_t pitch = 0;
        int32_t first = 0, end = 0;  // rows of the plane
    };

    Rect outputOf(const Rect& area) const;
    Result runPoint(Band& band);
    Result runWindow(const Rect& area, const Surface& to, const Surface& from, Band& band);
    Result openStore(const Rect& area);
    void storeRows(const Rect& area, const Surface& from, int64_t bottom);
    void dropRows(int64_t top);
    Result runBand(const Band& band);
    Result runIn24Bits(const Band& band);

    bool m_running = false;
    Rect m_last = {};    // the last band
    int32_t m_next = 0;  // the first row that was not given yet

    Block m_memory;
    // Effects with a window read from copies: the rows above may be gone by now, or written over.
    Store m_store[3];
    // A band can end inside a chroma row. The next one blends that row again, from what it was.
    int32_t m_sharedRow = -1;
    int m_sharedSlot = 0;
};

// Runs generated code where the stage has it. Else asks the fast kernels, and the slow one when they answer 3.
Result MIPEffectProcess_C(Stage& stage, const Band& band);
Result MIPEffectProcess_C_Optimized(Stage& stage, const Band& band);
Result MIPEffectProcess_C_Slow(Stage& stage, const Band& band);

}  // namespace effects
