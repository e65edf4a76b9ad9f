// Effects that look at neighbouring pixels, on a photo of 12 megapixels, creation included, on one thread.

#include <libyuv.h>
#include <malloc.h>

#include <vector>

#include "bench/beside_vips/effects.h"

namespace {

// A source and a target of one colour, with the ways to run an effect on them: at once over the
// whole photo, or in bands while watching the heap.
struct Photo {
    Photo(uint32_t colorId, int bytes) : color(colorId), from(size_t{kWidth} * kHeight * bytes), to(from.size()) {
        // Slow steps with a fine pattern on top, the same at each start. Byte 70, for example, is
        // 100 + 1 + 25 + 0 = 126.
        for (size_t i = 0; i < from.size(); ++i)
            from[i] = static_cast<uint8_t>(100 + i / 70 % 90 + i * 7 % 31 + i / 150000 % 50);
    }
    // The colons in the call are needed: without them the name would find this member and not the
    // function that runs a list of records.
    template <class Record>
    void change(uint32_t id, const Record& record) {
        ::change({sample(id, record)}, color, to, from);
    }

    // The most that a handle holds between bands of 64 lines.
    template <class Record>
    double megabytesInBands(uint32_t id, Record record) {
        // Large blocks are mapped by malloc one by one and are counted apart from the rest of the
        // heap, so both numbers are added.
        const auto held = [] {
            const struct mallinfo2 heap = mallinfo2();
            return static_cast<double>(heap.uordblks + heap.hblkhd) / (1 << 20);
        };
        // Taken when the photo's own buffers already exist, so that only growth from here on
        // counts.
        const double before = held();
        double most = 0;
        MIPEffect effect = {id, &record, sizeof record};
        const MIPEffectList list = {&effect, 1, 0};
        const MBITMAP bitmap = {color, kWidth, kHeight, {}, {}};
        const MIPPlanes source = planesOf(color, from), target = planesOf(color, to);
        MIPHandle handle;
        MIPCreate(&bitmap, &bitmap, &list, &handle);
        // With 3000 lines the last band starts at 2944 and has 56 lines. The bands must go from
        // top to bottom, as the handle may keep lines from one for the next.
        for (int top = 0; top < kHeight; top += 64) {
            __tag_rect rect = {0, top, kWidth, std::min(top + 64, kHeight)};
            // The source starts at the band's own first line, while the target is the whole
            // picture and the rectangle tells the place. Only the first plane is passed, so this
            // works for colours with a single plane.
            const MIPPlanes band = {{from.data() + size_t(top) * source.pitch[0]}, {source.pitch[0]}};
            MIPProcess(handle, &target, &band, &rect);
            // Read between the calls: memory that a call takes and gives back before it returns is
            // not seen.
            most = std::max(most, held() - before);
        }
        MIPDestroy(handle);
        return most;
    }

    uint32_t color;
    // The order matters: members are initialised as declared, and the target takes its size from
    // the source.
    std::vector<uint8_t> from, to;
};

}  // namespace

int main(int, char** arguments) {
    if (!beginVips(arguments[0])) return 1;
    Photo rgb(kColorRgb24, 3), argb(kColorBgra32, 4);
    std::vector<uint8_t> theirs(argb.from.size());

    const vips::VImage image = imageOf(rgb.from);
    const auto convolved = [&] { convolve(image); };
    report("sharpen", "vips_conv",
           bestOf(
               7, [&] { rgb.change(kEffectSharpen, MIPSharpenParam{50}); }, convolved),
           0.35);

    // Room for libyuv's table of running sums: four for each pixel, and one row more than the
    // photo has. It is made once, outside the timing. Its pitch is counted in numbers, not in
    // bytes.
    std::vector<int32_t> sums(size_t{kWidth} * (kHeight + 1) * 4);
    // The same limit holds for each radius. Running sums cost libyuv about the same for a small
    // square as for a large one, so a blur that slowed down with the radius would stand out.
    for (const int32_t radius : {3, 25, 200}) {
        const auto blur = [&] {
            libyuv::ARGBBlur(argb.from.data(), 4 * kWidth, theirs.data(), 4 * kWidth, sums.data(), 4 * kWidth, kWidth,
                             kHeight, radius);
        };
        report("blur, 32-bit, radius " + std::to_string(radius), "libyuv ARGBBlur",
               bestOf(
                   7, [&] { argb.change(kEffectBlur, MIPBlurParam{radius}); }, blur),
               1.8);
    }

    // These may not take much longer with a large square.
    const auto grow = [&](const char* work, const auto& change, int32_t most) {
        report(work, "radius 3",
               bestOf(
                   5, [&] { change(most); }, [&] { change(3); }),
               2);
    };
    grow(
        "pencil sketch, radius 100", [&](int32_t r) { rgb.change(kEffectPencilSketch, MIPPencilSketchParam{r}); }, 100);
    grow(
        "definition, radius 100",
        [&](int32_t r) {
            rgb.change(kEffectDefinition, MIPDefinitionParam{r, 0, 50});
        },
        100);
    grow(
        "cartoon, radius 40",
        [&](int32_t r) {
            argb.change(kEffectCartoon, MIPCartoonParam{r, 0});
        },
        40);
    // Only the method and the radius vary, so that the runs below differ in nothing else.
    const auto miniature = [&](int32_t method, int32_t radius) {
        rgb.change(kEffectMiniature,
                   MIPMiniatureParam{0, 0, method, 20, 20, 400, 400, radius, kWidth / 2, kHeight / 2});
    };
    grow(
        "miniature, radius 100", [&](int32_t r) { miniature(0, r); }, 100);

    // Uses the report for memory: what was held stands beside 5 MB in place of a peer's time.
    const auto keeps = [](const char* work, double megabytes) { report(work, "allowed", {megabytes, 5, "MB"}, 1); };
    keeps("memory of sharpening in bands", rgb.megabytesInBands(kEffectSharpen, MIPSharpenParam{50}));
    // Both methods are held to the same amount, since their ways of working may keep different
    // lines.
    for (const int32_t method : {0, 1})
        keeps(method ? "memory of a weighted miniature in bands" : "memory of a miniature in bands",
              rgb.megabytesInBands(kEffectMiniature,
                                   MIPMiniatureParam{0, 0, method, 20, 20, 400, 400, 10, kWidth / 2, kHeight / 2}));

    // No limit here: the convolution is only a scale for reading the times.
    const auto show = [&](const char* work, const auto& change) {
        report(work, "vips_conv", bestOf(3, change, convolved), kNoLimit);
    };
    show("miniature, weighted, radius 10", [&] { miniature(1, 10); });
    // The last parameter is negative here, while the run with a growing radius above has it
    // positive.
    show("definition, softened", [&] { rgb.change(kEffectDefinition, MIPDefinitionParam{20, 0, -50}); });
    show("focus", [&] { rgb.change(kEffectFocus, MIPFocusParam{700, kWidth / 2, kHeight / 2}); });
    show("ink", [&] { rgb.change(kEffectInk, MIPCartoonParam{5, 0}); });
    show("cartoon, 24-bit", [&] { rgb.change(kEffectCartoon, MIPCartoonParam{5, 0}); });
    vips_shutdown();
}
