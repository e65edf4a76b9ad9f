/*
 * Loads sheets of face tiles and draws training windows from them. Tiles get their labels from an
 * index, and Faces splits them into a part to learn from and a part to measure with. Drawing a
 * window picks a tile, sets a random pose, cuts a piece one pixel wider on each side, and then
 * changes its contrast, sharpness and grain. Randomness comes from the caller's generator, so
 * adding or reordering draws changes every window after them.
 */
#include "tools/faces/samples.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <map>
#include <sstream>

#include "facedetect/roots.h"

namespace training {

namespace {

constexpr float kDegree = 3.14159265f / 180;

struct Labels {
    std::string age, group;
};

// Keys are the sheet's name, a space and the tile's number, like "frontal-train-0 17"; loadTiles
// builds the same. Without an index file the map stays empty and the tiles have no labels.
std::map<std::string, Labels> loadLabels(const std::string& folder) {
    std::map<std::string, Labels> labels;
    std::ifstream index(folder + "/index.tsv");
    for (std::string line; std::getline(index, line);) {
        std::istringstream cells(line);
        std::string sheet, tile, source, mirrored;
        Labels label;
        // The chain stops at the first cell that is missing, so a short line leaves the remaining
        // label empty.
        std::getline(cells, sheet, '\t') && std::getline(cells, tile, '\t') && std::getline(cells, source, '\t') &&
            std::getline(cells, mirrored, '\t') && std::getline(cells, label.age, '\t') &&
            std::getline(cells, label.group, '\t');
        labels[sheet + ' ' + tile] = label;
    }
    return labels;
}

// A photo's light and a reduced picture's grain.
Window developed(const std::vector<float>& wide, int side, Random& random) {
    // `wide` has a border of one pixel, so that sharpening finds four neighbours even at the
    // window's edge.
    const int pitch = side + 2;
    float sum = 0, squares = 0;
    for (const float value : wide) {
        sum += value;
        squares += value * value;
    }
    const auto count = static_cast<float>(wide.size());
    // At least 1, as rounding can push the variance of a flat piece below zero. The grain is a
    // share of this deviation, so pale windows get less of it.
    const float deviation = std::sqrt(std::max(1.f, squares / count - sum / count * sum / count));
    const auto gamma = static_cast<float>(random.factor(0.75, 1.35));
    const auto sharper = static_cast<float>(random.between(0, 0.9));
    const float grain = static_cast<float>(random.between(0, 0.14)) * deviation;
    Window window = {side, {}};
    std::array<float, 256> curve;
    // The ends stay at 0 and 255, and what lies between gets brighter with a gamma below 1 and
    // darker with one above.
    for (int i = 0; i < 256; ++i) curve[i] = 255 * std::pow(static_cast<float>(i) / 255, gamma);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const float* at = &wide[static_cast<size_t>(y + 1) * pitch + x + 1];
            const float around = (at[-1] + at[1] + at[-pitch] + at[pitch]) / 4;
            // The limit keeps `step` at 254 or less, so that curve[step + 1] is still in the
            // table.
            const float value = std::clamp(*at + sharper * (*at - around), 0.f, 254.9f);
            const int step = static_cast<int>(value);
            const float lit = curve[step] + (value - static_cast<float>(step)) * (curve[step + 1] - curve[step]);
            window.pixels[y * side + x] =
                static_cast<uint8_t>(std::clamp(lit + grain * random.noise() + 0.5f, 0.f, 255.f));
        }
    return window;
}

Window drawTile(const Tile& tile, Pose pose, int side, Random& random) {
    std::vector<float> wide(static_cast<size_t>(side + 2) * (side + 2));
    // The pose names the centre and the size of a pixel, so the two extra pixels of side only add
    // the border and move nothing.
    cut(tile.pixels.data(), kTile, kTile, pose, side + 2, wide.data());
    return developed(wide, side, random);
}

}  // namespace

std::vector<Tile> loadTiles(const std::string& folder, const std::string& sheets) {
    const auto labels = loadLabels(folder);
    std::vector<Tile> tiles;
    // First the sheet without a number, then those numbered 0 to 9. One that cannot be loaded has
    // width 0 and adds no tiles, so gaps are fine.
    for (int number = -1; number < 10; ++number) {
        const std::string name = number < 0 ? sheets : sheets + "-" + std::to_string(number);
        // The limit is above the largest side a JPEG can have. Halving a sheet would break the
        // grid of tiles.
        const Grey sheet = loadGrey(folder + "/" + name + ".jpg", 1 << 16);
        const int across = sheet.width / kTile;
        // Tiles are numbered along the rows: with 10 across, number 23 is in row 2, column 3, and
        // starts at x = 96, y = 64.
        for (int i = 0; i < across * (sheet.height / kTile); ++i) {
            Tile tile;
            for (int y = 0; y < kTile; ++y)
                std::copy_n(sheet.row(i / across * kTile + y) + i % across * kTile, kTile, &tile.pixels[y * kTile]);
            if (const auto label = labels.find(name + ' ' + std::to_string(i)); label != labels.end()) {
                tile.age = label->second.age;
                tile.group = label->second.group;
            }
            tiles.push_back(std::move(tile));
        }
    }
    if (tiles.empty()) {
        std::fprintf(stderr, "No sheet %s in %s\n", sheets.c_str(), folder.c_str());
        std::exit(1);
    }
    return tiles;
}

Faces::Faces(std::vector<Tile> tiles, bool mirrorAtRandom, double roll)
    : m_tiles(std::move(tiles)), m_mirrorAtRandom(mirrorAtRandom), m_roll(static_cast<float>(roll) * kDegree) {
    // The first seven eighths by position are for learning, so that no tile is in both parts. Of
    // 1003 tiles, 125 * 7 = 875 are learnt from.
    const size_t learnt = m_tiles.size() / 8 * 7;
    for (size_t i = 0; i < m_tiles.size(); ++i) {
        const std::string& group = m_tiles[i].group;
        // A tile's index is entered one, two or four times depending on its group, so the even
        // choice in draw() becomes a weighted one without copying tiles.
        m_order[i < learnt ? kToLearn : kToMeasure].insert(m_order[i < learnt ? kToLearn : kToMeasure].end(),
                                                           group == "Black"   ? 4
                                                           : group == "White" ? 2
                                                                              : 1,
                                                           static_cast<int>(i));
    }
}

const Tile& Faces::draw(Part part, Random& random) const {
    return m_tiles[m_order[part][random.below(static_cast<int>(m_order[part].size()))]];
}

Window drawFace(const Faces& faces, Faces::Part part, const Freedom& freedom, int side, Random& random) {
    const Tile& tile = faces.draw(part, random);
    const double size = random.between(0.9, freedom.largest);
    // One pixel of a 20-pixel window, measured in the tile: 1.2 at size 1. Shifts thus keep their
    // proportion to the window whatever its side.
    const double pixel = kHead * size / 20;
    Pose pose;
    pose.x = static_cast<float>(kTile / 2. + random.between(-freedom.shift, freedom.shift) * pixel);
    pose.y = static_cast<float>(kTile / 2. + random.between(-freedom.shift, freedom.shift) * pixel);
    // At size 1 the window covers the 24 pixels of the head, at 1.31 about 31 of the tile's 32.
    pose.step = static_cast<float>(kHead * size / side);
    pose.angle = faces.roll() + static_cast<float>(random.nearMiddle(18)) * kDegree;
    pose.aspect = static_cast<float>(random.factor(0.95, 1 / 0.95));
    pose.mirrored = faces.mirrorAtRandom() && random.oneIn(2);
    return drawTile(tile, pose, side, random);
}

// Draws from the learning part alone, so the faces for measuring stay out of the training. Size
// works as in drawFace: 0.3 to 0.6 shows 7 to 14 pixels of the tile, while 1.5 to 2.1 shows 36 to
// 50, more than it has, and cut() fills the rest by mirroring.
Window drawWrongFace(const Faces& faces, int side, Random& random) {
    const Tile& tile = faces.draw(Faces::kToLearn, random);
    const auto anywhere = [&random] { return static_cast<float>(random.between(4, kTile - 4)); };
    const auto inTheMiddle = [&random] { return static_cast<float>(kTile / 2. + random.between(-2, 2)); };
    Pose pose;
    double size;
    switch (random.below(3)) {
        case 0:  // a part
            size = random.factor(0.3, 0.6);
            // The step is 0 for now, and is set from the size after the switch.
            pose = {anywhere(), anywhere(), 0, static_cast<float>(random.between(0, 360)) * kDegree};
            break;
        case 1:  // turned away
            size = random.factor(0.8, 1.3);
            pose = {inTheMiddle(), inTheMiddle(), 0,
                    faces.roll() + static_cast<float>(random.between(65, 295)) * kDegree};
            break;
        default:  // too small for the window
            size = random.factor(1.5, 2.1);
            pose = {inTheMiddle(), inTheMiddle(), 0,
                    faces.roll() + static_cast<float>(random.nearMiddle(25)) * kDegree};
    }
    pose.step = static_cast<float>(kHead * size / side);
    pose.mirrored = random.oneIn(2);
    return drawTile(tile, pose, side, random);
}

int32_t inverseDeviationOf(const Window& window, const facedetect::WindowScale& scale) {
    int32_t sum = 0;
    // Large enough: 41 * 41 pixels of 255 give squares of about 109 million.
    uint32_t squares = 0;
    for (int y = scale.border; y < scale.border + scale.inner; ++y)
        for (int x = scale.border; x < scale.border + scale.inner; ++x) {
            const int pixel = window.pixels[y * window.side + x];
            sum += pixel;
            squares += pixel * pixel;
        }
    return facedetect::inverseDeviation(scale.inner * scale.inner, sum, squares);
}

}  // namespace training
