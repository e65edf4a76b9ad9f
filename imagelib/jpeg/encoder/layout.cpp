/*
 * Works out which components a file gets and where their samples lie in the caller's memory. A
 * colour format is looked up in a constant table, while the components come from a sampling or
 * from the frame of an opened photo; both ways end in measure(), which derives the MCU figures
 * from them. viewOf() then joins the two sides: from input format and layout it computes start,
 * pitch and step for one component. Nothing here keeps state.
 */
#include "imagelib/jpeg/encoder/layout.h"

#include <algorithm>
#include <iterator>

namespace jpeg {

namespace {

// The format's value is the index, so rows must stay in the order of the enumeration, and the
// empty ones hold the places of refused values. The assertion below checks the number of rows, not
// their order.
constexpr InputFormat kFormats[] = {
    {kJpgMcuSamples, kJpgGrey, {1, 1, 1}, {}, false, 0},             // kJpgEncGrey
    {kJpgMcuSamples, kJpg420, {1, 1, 1}, {}, false, 0},              // kJpgEncPlanar420
    {kJpgMcuSamples, kJpg422, {1, 1, 1}, {}, false, 0},              // kJpgEncPlanar422
    {kJpgMcuSamples, kJpg440, {1, 1, 1}, {}, false, 0},              // kJpgEncPlanar440
    {kJpgMcuSamples, kJpg444, {1, 1, 1}, {}, false, 0},              // kJpgEncPlanar444
    {kJpgMcuRgb, kOpenSampling, {1, 1, 1}, {}, false, 0},            // kJpgEncPlanarRgb
    {kJpgMcuCoefficients, kOpenSampling, {}, {}, true, 0},           // kJpgEncCoefficients
    {kJpgMcuSamples, kOpenSampling, {2, 4, 4}, {0, 1, 3}, true, 0},  // kJpgEncYCbYCr
    {kJpgMcuSamples, kOpenSampling, {2, 4, 4}, {1, 0, 2}, true, 0},  // kJpgEncCbYCrY
    {kJpgMcuSamples, kOpenSampling, {2, 4, 4}, {0, 3, 1}, true, 0},  // kJpgEncYCrYCb
    {kJpgMcuSamples, kOpenSampling, {2, 4, 4}, {1, 2, 0}, true, 0},  // kJpgEncCrYCbY
    {kJpgMcuSamples, kJpg440, {2, 2, 2}, {0, 1, 1}, true, 2},        // kJpgEncYThenCbLine
    {kJpgMcuSamples, kJpg440, {2, 2, 2}, {0, 1, 1}, true, 1},        // kJpgEncYThenCrLine
    {kJpgMcuSamples, kJpg440, {2, 2, 2}, {1, 0, 0}, true, 2},        // kJpgEncCbThenYLine
    {kJpgMcuSamples, kJpg440, {2, 2, 2}, {1, 0, 0}, true, 1},        // kJpgEncCrThenYLine
    {kJpgMcuSamples, kJpg444, {3, 3, 3}, {0, 1, 2}, true, 0},        // kJpgEncPackedYCbCr
    {kJpgMcuRgb, kOpenSampling, {3, 3, 3}, {0, 1, 2}, true, 0},      // kJpgEncPackedRgb
    {kJpgMcuStream, kOpenSampling, {}, {}, true, 0},                 // kJpgEncDecoderStream
    {},
    {},
    {},                                                  // refused
    {kJpgMcuSamples, kJpg420, {1, 2, 2}, {}, false, 0},  // kJpgEncSemiPlanar420
    {kJpgMcuSamples, kJpg420, {1, 2, 2}, {}, false, 0},  // kJpgEncSemiPlanar420Swapped
    {kJpgMcuRgb, kJpg420, {2, 2, 2}, {}, true, 0},       // kJpgEncRgb565
};
static_assert(std::size(kFormats) == kJpgEncRgb565 + 1);

// Must run after the components are set. For 4:2:0 it finds maxima of 2 and 2 and 2 * 2 + 1 + 1 =
// 6 blocks.
void measure(Layout& layout) {
    layout.hMax = layout.vMax = 1;
    layout.mcuBlocks = 0;
    for (int i = 0; i < layout.componentCount; ++i) {
        const EncComponent& component = layout.components[i];
        layout.hMax = std::max<int>(layout.hMax, component.h);
        layout.vMax = std::max<int>(layout.vMax, component.v);
        layout.mcuBlocks += component.h * component.v;
    }
}

// A quarter turn swaps the directions, so chrominance halved across becomes halved down. The other
// samplings stay as they are.
JpgSampling turnedSampling(JpgSampling sampling) {
    return sampling == kJpg422 ? kJpg440 : sampling == kJpg440 ? kJpg422 : sampling;
}

}  // namespace

const InputFormat* inputFormat(JpgEncColourFormat format) {
    const bool refused = format >= kJpgEncOtherLayout && format < kJpgEncSemiPlanar420;
    return refused || format >= std::size(kFormats) ? nullptr : &kFormats[format];
}

Layout standardLayout(JpgSampling sampling) {
    Layout layout = {};
    layout.sampling = sampling;
    layout.componentCount = sampling == kJpgGrey ? 1 : 3;
    // Only luma has factors above 1, and chrominance stays at 1 x 1. Grey gets 1 x 1 as well; its
    // two spare components are filled in below but not counted.
    const auto h = static_cast<uint8_t>(sampling == kJpg420 || sampling == kJpg422 ? 2 : 1);
    const auto v = static_cast<uint8_t>(sampling == kJpg420 || sampling == kJpg440 ? 2 : 1);
    layout.components[0] = {1, h, v, 0, 0, 0};
    layout.components[1] = {2, 1, 1, 1, 1, 1};
    layout.components[2] = {3, 1, 1, 1, 1, 1};
    measure(layout);
    return layout;
}

Layout layoutOf(const Frame& frame, bool turned) {
    Layout layout = {};
    layout.sampling = turned ? turnedSampling(frame.sampling) : frame.sampling;
    layout.componentCount = frame.componentCount;
    layout.rgb = frame.rgb;
    for (int i = 0; i < frame.componentCount; ++i) {
        const FrameComponent& from = frame.components[i];
        // Huffman tables are dealt out anew, 0 for the first component and 1 for the rest,
        // whatever the photo used. The quantiser numbers are kept, because existing coefficients
        // depend on them.
        const auto table = static_cast<uint8_t>(i ? 1 : 0);
        // The names tell everybody that these are red, green and blue, whatever said so before.
        const uint8_t id = frame.rgb ? static_cast<uint8_t>("RGB"[i]) : from.id;
        layout.components[i] = {id, turned ? from.v : from.h, turned ? from.h : from.v, from.quantTable, table, table};
    }
    measure(layout);
    return layout;
}

PlaneView viewOf(const InputFormat& format, const Layout& layout, int component, uint8_t* const planes[3],
                 const int32_t pitches[3], int32_t y) {
    const int step = format.step[component];
    const bool halved = component && layout.components[component].v < layout.vMax;
    if (!format.packed) {
        const ptrdiff_t pitch = pitches[component];
        return {planes[component] + pitch * (halved ? y / 2 : y), pitch, step, false};
    }
    const ptrdiff_t pitch = pitches[0];
    uint8_t* start = planes[0] + pitch * y + format.offset[component];
    if (component && component == format.laterLine) start += pitch;
    // Lines are repeated only where the format has chrominance on each line. With alternating
    // lines, the one in between belongs to the other component.
    return {start, halved ? 2 * pitch : pitch, step, halved && !format.laterLine};
}

}  // namespace jpeg
