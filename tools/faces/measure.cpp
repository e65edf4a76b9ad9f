// measure_faces FACES [EVERY]
// measure_faces --photos DRAWINGS FILE...
// The first measures how many of the test tiles in the folder FACES the detector finds, or of every tenth if EVERY is
// 10. The second lists what the driver finds in photos, and draws it into copies of those with faces.

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>

#include "document/document.h"
#include "facedetect/facedetect.h"
#include "imagelib/bitmap/owned.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "platform/text.h"
#include "tools/faces/samples.h"

namespace {

using namespace training;

// Owns one detector handle for pictures of a fixed size. The chroma plane holds 128 throughout,
// which means no colour, and is a quarter of the picture's area: 100 * 100 bytes for a side of
// 200.
class Engine {
public:
    // For square pictures.
    explicit Engine(int side) : m_side(side), m_chroma(side / 2 * side / 2, 128) {
        // As the driver does.
        if (ZFD_InitialFaceEngine(nullptr, &m_handle, kFacesUprightOrSideways, 30, 5) != kFaceDone) std::abort();
    }
    ~Engine() { ZFD_UninitialFaceEngine(nullptr, m_handle); }
    // A copy would release the same handle a second time.
    Engine(const Engine&) = delete;
    Engine& operator=(const Engine&) = delete;

    std::vector<__tag_rect> find(std::vector<uint8_t>& grey) {
        // Both colour planes point to the same buffer, as they have the same content. The picture
        // must have m_side * m_side bytes.
        ZFD_IMAGE image = {kFaceYuv420,
                           m_side,
                           m_side,
                           {grey.data(), m_chroma.data(), m_chroma.data(), nullptr},
                           {m_side, m_side / 2, m_side / 2, 0}};
        // Five places, matching the limit of 5 given when the engine was set up.
        __tag_rect rects[5];
        int32_t orients[5];
        ZFD_FACERES result = {rects, 0, orients};
        // The engine may return before it is done, and is then called again with the same picture
        // and result. Any other code ends the loop, an error too; the count starts at 0 for that
        // case.
        while (ZFD_StillImageFaceDetection(nullptr, m_handle, &image, &result, nullptr, nullptr) == kFaceCallAgain)
            continue;
        return {rects, rects + result.count};
    }

private:
    const int m_side;
    std::vector<uint8_t> m_chroma;
    ZFD_HANDLE m_handle = nullptr;
};

// The tile in the middle, as wide as `size`; what lies beyond its edge repeats the edge.
std::vector<uint8_t> pictureOf(const Tile& tile, int side, int size, bool mirrored, double degrees) {
    std::vector<uint8_t> picture;
    // Each picture pixel is traced back to its spot in the tile, which leaves no holes when the
    // tile is turned or enlarged. The step is the number of tile pixels for one picture pixel.
    const double angle = degrees * 3.14159265358979 / 180, step = double(kTile) / size;
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const double right = x - (side - 1) / 2., down = y - (side - 1) / 2.;
            double across = (right * std::cos(angle) - down * std::sin(angle)) * step;
            const double along = (right * std::sin(angle) + down * std::cos(angle)) * step;
            // Flipping after the rotation acts along the tile's own axis, so a mirrored face still
            // tilts the way that was asked for.
            if (mirrored) across = -across;
            // The upper limit lies just below the last pixel, so the whole part is at most kTile -
            // 2 and the neighbours to the right and below exist.
            const double column = std::clamp(across + (kTile - 1) / 2., 0., kTile - 1.001);
            const double row = std::clamp(along + (kTile - 1) / 2., 0., kTile - 1.001);
            const uint8_t* at = &tile.pixels[int(row) * kTile + int(column)];
            const double fx = column - int(column), fy = row - int(row);
            // Weights the four neighbours by distance; the 0.5 turns the cut of the cast into
            // rounding. With fx 0.25 and fy 0, pixels 100 and 200 give 125.
            picture.push_back(static_cast<uint8_t>((at[0] * (1 - fx) + at[1] * fx) * (1 - fy) +
                                                   (at[kTile] * (1 - fx) + at[kTile + 1] * fx) * fy + 0.5));
        }
    return picture;
}

// Accepts a find by its centre and width alone. For a tile of 80 in a picture of 200, the centre
// may be up to 20 pixels off either way, and the width must be 40 to 88.
bool shows(const __tag_rect& face, int side, int size) {
    const double x = (face.left + face.right) / 2. - side / 2., y = (face.top + face.bottom) / 2. - side / 2.;
    const double width = face.right - face.left;
    return std::abs(x) <= size / 4. && std::abs(y) <= size / 4. && width >= 0.5 * size && width <= 1.1 * size;
}

struct Share {
    int found = 0, all = 0;
    void add(bool isFound) {
        found += isFound;
        ++all;
    }
    // Without any tile the share is 0 rather than a division by zero.
    double percent() const { return all ? 100. * found / all : 0; }
};

void measureTiles(const std::string& folder, int every) {
    constexpr struct {
        const char *name, *sheet;
        double tilt;
        int side, smallest;  // of the picture, and of the tile in it
        int step;            // large pictures take longer
        bool byLabel;
    } kRows[] = {
        {"frontal", "frontal-test", 0, 200, 64, 1, true},
        {"frontal, tilted by 30 degrees", "frontal-test", 30, 200, 64, 1, false},
        {"frontal, small in the picture", "frontal-test", 0, 600, 32, 5, false},
        {"half", "half-test", 0, 200, 64, 1, false},
        {"half, tilted by 30 degrees", "half-test", 30, 200, 64, 1, false},
        {"profile", "profile-test", 0, 200, 64, 1, false},
    };
    for (const auto& row : kRows) {
        Engine engine(row.side);
        const std::vector<Tile> tiles = loadTiles(folder, row.sheet);
        Share total;
        std::map<std::string, Share> labels;
        int others = 0;
        // Both steps multiply: with every 10 and a row step of 5, every fiftieth tile is taken.
        for (int i = 0; i < static_cast<int>(tiles.size()); i += every * row.step) {
            // Sizes run from the smallest to just under twice that, 64 to 127 for example. Size,
            // mirroring and tilt depend only on the index, so repeated runs measure the same
            // pictures.
            const int size = row.smallest + i % row.smallest;
            auto picture = pictureOf(tiles[i], row.side, size, i / 2 % 2, i % 2 ? -row.tilt : row.tilt);
            const auto faces = engine.find(picture);
            const bool isFound = std::ranges::any_of(faces, [&](auto& face) { return shows(face, row.side, size); });
            // Only one find counts as the tile's face; a second one on the same face goes to the
            // others.
            others += static_cast<int>(faces.size()) - isFound;
            total.add(isFound);
            // The prefixes keep groups and ages apart in one map, which also sorts them for
            // printing.
            labels["group " + tiles[i].group].add(isFound);
            labels["age " + tiles[i].age].add(isFound);
        }
        std::printf("%-34s %5.1f %% of %d, %d other finds\n", row.name, total.percent(), total.all, others);
        if (row.byLabel)
            for (const auto& [label, share] : labels)
                std::printf("    %-30s %5.1f %% of %d\n", label.c_str(), share.percent(), share.all);
        std::fflush(stdout);
    }
}

void draw(const std::string& path, const std::string& copy, const std::vector<__tag_rect>& faces) {
    static const ZMCMHandle manager = MdUtils_CreateZMCM();
    OwnedBitmap photo;
    photo.colorId = kColorRgb24;
    if (MdBitmapLoad2(manager, path.c_str(), kFormatUnknown, &photo) != kOk) return;
    // A two-hundredth of the width, so 20 pixels for a photo 4000 wide, but at least one.
    const int thick = std::max(photo.width / 200, 1);
    // The loops are clipped to the photo, as a rectangle may reach beyond it. The frame is tested
    // against the unclipped edges, so a side outside the photo is not drawn.
    for (const __tag_rect& face : faces)
        for (int y = std::max(face.top, 0); y < std::min(face.bottom, photo.height); ++y)
            for (int x = std::max(face.left, 0); x < std::min(face.right, photo.width); ++x)
                if (x < face.left + thick || x >= face.right - thick || y < face.top + thick ||
                    y >= face.bottom - thick)
                    std::memset(photo.plane[0] + static_cast<ptrdiff_t>(y) * photo.pitch[0] + 3 * x, 255, 3);
    MdBitmapSave2(manager, copy.c_str(), kFormatJpeg, &photo);
}

void measurePhotos(const std::string& drawings, int count, char** paths) {
    using Clock = std::chrono::steady_clock;
    int faces = 0;
    double seconds = 0;
    for (int i = 0; i < count; ++i) {
        __tag_rect rects[5];
        const auto start = Clock::now();
        // The clock covers the conversion of the path and the whole call, but not the printing or
        // drawing.
        const int found = ProjectEngine::PE_FaceDetect(toUtf16(paths[i]).c_str(), rects, 5);
        seconds += std::chrono::duration<double>(Clock::now() - start).count();
        // The driver's return value is used as the number of rectangles filled in.
        faces += found;
        std::printf("%s: %d", paths[i], found);
        for (int face = 0; face < found; ++face)
            std::printf("  (%d, %d) to (%d, %d)", rects[face].left, rects[face].top, rects[face].right,
                        rects[face].bottom);
        std::putchar('\n');
        // The copy takes only the stem of the name: a/x.png and b/x.bmp both lead to x.jpg, so the
        // stems have to differ.
        if (found)
            draw(paths[i], drawings + "/" + std::filesystem::path(paths[i]).stem().string() + ".jpg",
                 {rects, rects + found});
    }
    std::printf("%d faces in %d photos, %.0f ms each\n", faces, count, 1000 * seconds / std::max(count, 1));
}

}  // namespace

int main(int count, char** arguments) {
    // The count includes the program's name, so this form needs at least one photo after the
    // folder.
    if (count > 3 && !std::strcmp(arguments[1], "--photos"))
        measurePhotos(arguments[2], count - 3, arguments + 3);
    else if (count == 2 || count == 3)
        measureTiles(arguments[1], count == 3 ? std::max(std::atoi(arguments[2]), 1) : 1);
    else
        return std::fprintf(stderr, "measure_faces FACES [EVERY]\nmeasure_faces --photos DRAWINGS FILE...\n"), 1;
}
