/*
 * Draws four half-size copies of a photo, in which light pixels get the colour of their quarter
 * and the rest stay black. setUpPoster() settles the scheme, and poster() picks its colours and
 * hands over to posterColors() for RGB or posterLuma() for YUV. Both clear the output first, then
 * read every second pixel of every second row and write a light one into four places. Output is
 * cleared before the source is read, so the two need separate memory.
 */
#include "imagelib/effects/colour/luma.h"
#include "imagelib/effects/geometry/geometry.h"
#include "imagelib/effects/pixel_drivers.h"

namespace effects {

namespace {

// Four small copies of a photo, each in black and one colour.

struct PosterColor {
    uint8_t rgb[3], yuv[3];
};
constexpr PosterColor kSchemes[][4] = {
    // top left, top right, bottom left, bottom right
    {{{255, 0, 0}, {76, 85, 255}},
     {{18, 255, 0}, {155, 41, 30}},
     {{0, 0, 255}, {29, 255, 107}},
     {{252, 255, 0}, {224, 2, 147}}},
    {{{214, 0, 110}, {76, 147, 226}},
     {{23, 227, 245}, {168, 172, 24}},
     {{255, 222, 131}, {221, 77, 151}},
     {{182, 250, 53}, {207, 41, 109}}},
    {{{255, 193, 15}, {191, 29, 173}},
     {{0, 157, 218}, {117, 186, 44}},
     {{0, 230, 208}, {158, 156, 14}},
     {{255, 61, 150}, {129, 140, 217}}},
    {{{255, 244, 68}, {227, 39, 147}},
     {{255, 1, 10}, {77, 90, 254}},
     {{255, 170, 86}, {185, 72, 177}},
     {{27, 202, 186}, {147, 150, 41}}},
    {{{255, 61, 175}, {131, 153, 215}},
     {{232, 243, 177}, {232, 97, 127}},
     {{0, 168, 93}, {109, 119, 50}},
     {{250, 225, 53}, {212, 38, 154}}},
};

struct PosterState : EffectState {
    MIPPosterParam record;
};

Result setUpPoster(Stage& stage, void* record) {
    PosterState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // An unknown scheme falls back to the first one instead of failing, so poster() can index the
    // table without a check.
    if (state->record.scheme >= std::size(kSchemes)) state->record.scheme = 0;
    return kOk;
}

void posterColors(const PixelLayout& layout, const Band& band, const PosterColor (&colors)[4], uint32_t threshold) {
    const PackedPixels<3> pixels(layout);
    const int32_t width = band.area.right, height = band.area.bottom;
    // The step to the right copy is rounded down to an even number, which posterLuma() needs for
    // whole chroma samples, so both forms place the copy alike. Width 10 gives 4, not 5.
    const int32_t right = 2 * (width >> 2), below = height >> 1;
    uint32_t words[4];
    // The colours are packed once for the layout's byte order, so the loop below just stores
    // finished words.
    for (int i = 0; i < 4; ++i) words[i] = pixels.pack({{colors[i].rgb[0], colors[i].rgb[1], colors[i].rgb[2]}}, 0);
    for (int32_t y = 0; y < height; ++y) std::memset(band.to[0][y], 0, static_cast<size_t>(width) * 3);
    for (int32_t y = 0; y < height; y += 2) {
        const uint8_t* const from = band.from[0][y];
        uint8_t *const top = band.to[0][y / 2], *const bottom = band.to[0][y / 2 + below];
        for (int32_t x = 0; x < width; x += 2) {
            // A pixel exactly at the threshold stays black. In a photo of 8 by 4, a light pixel at
            // column 4 of row 2 lands at columns 2 and 6 of rows 1 and 3.
            if (static_cast<uint32_t>(luma15(pixels.unpack(pixels.load(pixels.at(from, x))))) <= threshold) continue;
            pixels.store(pixels.at(top, x / 2), words[0]);
            pixels.store(pixels.at(top, x / 2 + right), words[1]);
            pixels.store(pixels.at(bottom, x / 2), words[2]);
            pixels.store(pixels.at(bottom, x / 2 + right), words[3]);
        }
    }
}

// Chroma takes a colour as soon as one of its pixels has it.
void posterLuma(const Cell& cell, const Band& band, const PosterColor (&colors)[4], uint32_t threshold) {
    const int32_t width = band.area.right, height = band.area.bottom;
    // The distance in bytes between two samples of one chroma plane, which is more than one where
    // U and V alternate.
    const auto step = static_cast<size_t>(cell.bytes);
    for (int32_t y = 0; y < height; ++y) std::memset(band.to[0][y], 0, static_cast<size_t>(width));
    for (int p = 1; p < 3; ++p)
        for (int32_t row = 0; row < cell.endRow(height); ++row)
            for (int32_t column = 0; column < cell.endColumn(width); ++column)
                band.to[p][row][static_cast<size_t>(column) * step] = 128;
    for (int32_t y = 0; y < height / 2; ++y)
        for (int32_t x = 0; x < width / 2; ++x) {
            // Dark pixels write nothing, so they can't take away chroma that a light neighbour has
            // set. A threshold of 255 or more leaves the whole picture black.
            if (band.from[0][2 * y][2 * x] <= threshold) continue;
            for (int32_t i = 0; i < 4; ++i) {
                // Counted in chroma columns, hence doubled for luma. At width 8 the right copy
                // starts at chroma column 2 and luma column 4.
                const int32_t right = i % 2 * (width >> 2), below = i / 2;
                band.to[0][y + below * (height >> 1)][x + 2 * right] = colors[i].yuv[0];
                for (int p = 1; p < 3; ++p)
                    band.to[p][y / 2 + below * (height >> 2)][static_cast<size_t>(x / 2 + right) * step] =
                        colors[i].yuv[p];
            }
        }
}

// The window is the whole photo, so the area is as well.
Result poster(Stage& stage, const Band& band) {
    const MIPPosterParam& param = static_cast<const PosterState&>(*stage.state).record;
    const auto& colors = kSchemes[param.scheme];
    if (isRgb(stage.layout))
        posterColors(stage.layout, band, colors, param.threshold);
    else
        posterLuma(cellOf(stage.layout, 2), band, colors, param.threshold);
    return kOk;
}

}  // namespace

std::span<const Effect> posterEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectFourColorPoster,
         .recordSize = sizeof(MIPPosterParam),
         .changes = isCameraLayout,
         .setUp = setUpPoster,
         .window =
             [](const Stage& stage) {
                 return Window{stage.image.height, stage.image.height, stage.image.width, stage.image.width};
             },
         .slow = poster},
    };
    return kEffects;
}

}  // namespace effects
