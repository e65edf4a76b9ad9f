#pragma once

// The faces to learn from, and single windows as the detector sees them.

#include <array>
#include <string>
#include <vector>

#include "facedetect/geometry.h"
#include "tools/faces/pictures.h"

namespace training {

inline constexpr int kTile = 32;
inline constexpr int kHead = 24;  // of it: the detector's window, brows to chin

struct Tile {
    std::array<uint8_t, kTile * kTile> pixels;
    std::string age, group;
};

// All tiles of sheets like "frontal-train-0.jpg". Without any it ends the program.
std::vector<Tile> loadTiles(const std::string& folder, const std::string& sheets);

// Draws more often from the groups that the detector finds less often.
class Faces {
public:
    // A view's faces are turned by `roll` degrees counter-clockwise.
    Faces(std::vector<Tile> tiles, bool mirrorAtRandom, double roll);

    enum Part { kToLearn, kToMeasure };
    const Tile& draw(Part part, Random& random) const;
    float roll() const { return m_roll; }
    bool mirrorAtRandom() const { return m_mirrorAtRandom; }

private:
    std::vector<Tile> m_tiles;
    std::vector<int> m_order[2];
    bool m_mirrorAtRandom;
    float m_roll;
};

// Square windows of 20 to 41 pixels.
struct Window {
    int side = 0;
    std::array<uint8_t, 41 * 41> pixels;
};

// How much a face may differ from a centred one that fills the window.
struct Freedom {
    double largest;  // its surroundings in the window
    double shift;    // in pixels of a 20-pixel window
};
inline constexpr Freedom kLoose = {1.31, 0.8}, kStrict = {1.1, 0.65};

// The tiles are smooth, and what the search sees is not: the window gets sharpened and noisy.
Window drawFace(const Faces& faces, Faces::Part part, const Freedom& freedom, int side, Random& random);
// What is no face for a view, though it comes from one: a part, turned far away, or much smaller than the window.
Window drawWrongFace(const Faces& faces, int side, Random& random);

// The inverse deviation inside the window's border.
int32_t inverseDeviationOf(const Window& window, const facedetect::WindowScale& scale);

}  // namespace training
