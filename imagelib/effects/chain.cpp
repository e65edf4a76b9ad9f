#include "imagelib/effects/context.h"
#include "platform/rect.h"

namespace effects {

// What one run gives is the next band of the following one. Packed RGB only, which has one plane.
Result MIPMultProcessIn(MIPContext& context, const Rect& area, const Surface& to, const Surface& from,
                        const Placed* picture, const Placed* mask, Rect* given) {
    const PixelLayout& layout = context.layout;
    const uint32_t last = context.runCount - 1;
    const uint64_t pitch = uint64_t(widthOf(area)) * static_cast<uint64_t>(layout.sampleBytes[0]);

    bool dependsOnBands = false;
    for (uint32_t i = 0; i <= last; ++i) dependsOnBands |= context.run(i).stage.effect->dependsOnBands;
    const int32_t stripHeight = dependsOnBands ? heightOf(area) : std::min(kStripHeight, heightOf(area));

    // Each run but the last has a strip to write to. The end of a picture also brings what was held back.
    const std::unique_ptr<Block[]> strips(new (std::nothrow) Block[last]);
    if (!strips) return kNoMemory;
    int64_t height = stripHeight;
    for (uint32_t i = 0; i < last; ++i) {
        height = std::min<int64_t>(height + context.run(i).window.below, context.image.height);
        const uint64_t bytes = pitch * static_cast<uint64_t>(height);
        if (pitch > INT32_MAX || bytes > SIZE_MAX / 2 || !strips[i].reserve(static_cast<size_t>(bytes)))
            return kNoMemory;
    }

    // What the first run gives of a new picture can begin just where that of the last picture ended.
    if (!context.first.goesOn(area))
        for (uint32_t i = 1; i <= last; ++i) context.run(i).restart();

    *given = {};
    for (int32_t top = area.top; top < area.bottom;) {
        const int32_t bottom = std::min(area.bottom - top, stripHeight) + top;
        Rect band = {area.left, top, area.right, bottom};
        Surface source = from;
        for (uint32_t i = 0; i <= last; ++i) {
            Surface target = to;
            if (i < last) {
                const MIPPlanes strip = {{strips[i].data()}, {static_cast<int32_t>(pitch)}};
                target = Surface(layout, strip, band.left, band.top);
            } else {
                const int32_t written = heightOf(*given);
                target = to.moved(layout, area.left, area.top + written, band.left, band.top);
            }
            Rect output;
            ZEL_TRY(context.run(i).take(band, target, source, i ? nullptr : picture, i ? nullptr : mask, &output));
            if (isEmpty(output)) break;
            if (i == last) {
                if (given->top == given->bottom) *given = output;
                given->bottom = output.bottom;
            } else {
                // It lies at the band's corner, whatever rows it has.
                source = target.moved(layout, band.left, band.top, output.left, output.top);
                band = output;
            }
        }
        top = bottom;
    }
    return kOk;
}

}  // namespace effects
