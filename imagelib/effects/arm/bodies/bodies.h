#pragma once

#include <array>

#include "imagelib/effects/arm/loops.h"

// The bodies of generated loops. A body is a function that writes a loop over one plane, and a line in the list of
// bodies.cpp.
namespace effects::arm {

// Which forms a body has beside that of single pixels.
enum class Blocks : uint8_t { None, OfRgb, OfPlanes, OfAll };

using Tables = std::array<const void*, 4>;

struct Body {
    const char* name;
    bool (*takes)(const Stage&);  // a stage of an effect and a layout whose fixed arithmetic the body follows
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

void writeMerge(Loop& loop);
void writeLookup(Loop& loop);

void writeGray(Loop& loop);
void writeGrayNegative(Loop& loop);
void writeMoonlight(Loop& loop);
void writeOldPhoto(Loop& loop);
void writeOldPhotoYuv(Loop& loop);
void writeFireLight(Loop& loop);

void writeHue(Loop& loop);
Tables hueTables(const Stage& stage);
void writeFixedTint(Loop& loop);
void writeInvertedTint(Loop& loop);

void writeDither(Loop& loop);
void writeNoise(Loop& loop);
Numbers noiseAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y);
void drawAll(Stage& stage, const Rect& area);

void writeGlow(Loop& loop);
void writeSpotlight(Loop& loop);
void writeFocalGray(Loop& loop);

void writeSurface(Loop& loop);
Numbers reliefAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y);
void writeGrid(Loop& loop);
Numbers cellAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y);

void writeMirror(Loop& loop);
bool lacksMirrored(const Stage& stage, const Rect& area);

void writeSharpen565(Loop& loop);
void writeDespeckle(Loop& loop);
void writeSketch(Loop& loop);
void writeEmboss(Loop& loop);

Numbers blockAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y);
void writeMosaic(Loop& loop);
Numbers placeAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y);
void writeStraighten(Loop& loop);
void writeWarping(Loop& loop);

void writeOilPaint(Loop& loop);

void writeBlur(Loop& loop);
void writeFocus(Loop& loop);
void writeInk(Loop& loop);
void writeCartoon(Loop& loop);

void writeHighlights(Loop& loop);
void writeWhiteBalance(Loop& loop);
void writeDynamicLighting(Loop& loop);

}  // namespace effects::arm
