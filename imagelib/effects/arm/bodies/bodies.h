#pragma once

#include <array>

#include "imagelib/effects/arm/loops.h"

// The bodies of generated loops. A body is a function that writes a loop over one plane, and a line in the list of
// bodies.cpp; lookups.cpp has the simplest one. The function is called for each plane in each form, and then once more:
// first the instructions are only counted. So it goes by the Loop alone, and keeps nothing from call to call.
namespace effects::arm {

// Which forms a body has beside that of single pixels.
enum class Blocks : uint8_t { None, OfRgb, OfPlanes, OfAll };

using Tables = std::array<const void*, 4>;

struct Body {
    const char* name;
    bool (*takes)(const Stage&);  // a stage whose fixed arithmetic the body follows, within 32 bits
    void (*write)(Loop&);         // for each plane that the stage writes
    Blocks blocks = Blocks::None;
    // Tables that the loop reads, which stay where the stage has them.
    Tables (*tables)(const Stage&) = nullptr;
    bool isForAllPlanes = false;  // `write` is called for the first plane only, and its loop also writes the others
    bool readsAround = false;     // also the rows that the effect's window asks for
    // The row that lies where the picture has none. Usually its edge comes again.
    int32_t (*rowBeyond)(int32_t row, int32_t height) = nullptr;
    // Bytes that the loop has to itself while it writes an area. They are the last table.
    size_t (*room)(const Stage&, const Rect& area) = nullptr;
    // Areas that must not fall into pieces: they go whole to the form of single pixels.
    bool (*staysWhole)(const Stage&, const Rect& area) = nullptr;
    // Numbers for a row that begins with this pixel, and what remains to be done when all of an area is written.
    Numbers (*numbersAt)(const Stage&, const Rect& area, int plane, int32_t x, int32_t y) = nullptr;
    void (*finish)(Stage&, const Rect& area) = nullptr;
    bool (*refuses)(const Stage&, const Rect& area) = nullptr;  // with 2, as the fixed code does
};

std::span<const Body> allBodies();
const Body* bodyFor(const Stage& stage);  // null: the stage stays on the fixed code

template <class State>
const State& stateOf(const Stage& stage) {
    return static_cast<const State&>(*stage.state);
}

void MDyn_MergeFillColor(Loop& loop);
void MDyn_LookUpTable(Loop& loop);

void MDyn_GrayRGB(Loop& loop);
void MDyn_GrayNegative(Loop& loop);
void MDyn_MoonLight(Loop& loop);
void MDyn_OldPhoto(Loop& loop);
void MDyn_OldPhotoYUV(Loop& loop);
void MDyn_FireLightRGB(Loop& loop);

void MDyn_HueSaturation(Loop& loop);
Tables hueTables(const Stage& stage);
void MDyn_FixedTint(Loop& loop);
void MDyn_InvertedTint(Loop& loop);

void MDyn_DitherRGB(Loop& loop);
void MDyn_Noise(Loop& loop);
Numbers noiseAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y);
void drawAll(Stage& stage, const Rect& area);

void MDyn_Glow(Loop& loop);
void MDyn_Spotlight(Loop& loop);
void MDyn_FocalWhiteBlack(Loop& loop);

void MDyn_Surface(Loop& loop);
Numbers reliefAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y);
void MDyn_3DGrid(Loop& loop);
Numbers cellAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y);

void MDyn_Mirror(Loop& loop);
bool lacksMirrored(const Stage& stage, const Rect& area);

void MDyn_Sharpen(Loop& loop);
void MDyn_Despeckle(Loop& loop);
void MDyn_Sketch(Loop& loop);
void MDyn_Emboss(Loop& loop);

Numbers blockAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y);
void MDyn_Mosaic(Loop& loop);
Numbers placeAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y);
void MDyn_Straighten(Loop& loop);
void MDyn_Warping(Loop& loop);

void MDyn_OilPaint(Loop& loop);

void MDyn_Blur(Loop& loop);
void MDyn_Focus(Loop& loop);
void MDyn_Ink(Loop& loop);
void MDyn_Cartoon(Loop& loop);

void MDyn_HighlightShadow(Loop& loop);
void MDyn_WhiteBalance(Loop& loop);
void MDyn_DynamicLighting(Loop& loop);

}  // namespace effects::arm
