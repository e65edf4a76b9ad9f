// The sample application from end to end.
#ifdef ZEL_RUN_JAVA

#include <sys/stat.h>

#include <map>

#include "demo/test_photos.h"
#include "demo/test_sample.h"
#include "demo/test_share.h"
#include "testing/public_codecs.h"

namespace fs = std::filesystem;

namespace {

// By the number of their page image; those of a lay-flat book by that of the left one, and places go on to the right.
using CellsOfPages = std::map<int, std::vector<ShownCell>>;
// Positions are in inches. Photos are numbered through the pages in rising order and through the
// cells as listed, so the order here is part of what is checked. Both tables must hold 18 cells,
// the number of known photos.
const CellsOfPages kPrinted = {
    {0, {{0, 0, 8, 5.5}}},
    {2, {{1.2, 1.4, 5.6, 4.2, 0, true}}},
    {3, {{0, 0, 8, 8}}},
    {4, {{1.6, 0.7, 4.8, 3.2}, {1.6, 4.1, 4.8, 3.2}}},
    {5, {{0.6, 1.2, 3.7, 5.6}, {4.5, 1.2, 2.9, 2.7}, {4.5, 4.1, 2.9, 2.7}}},
    {6, {{0.8, 1.3, 6.4, 4.3}}},
    {7, {{0.92, 1.02, 3.96, 2.76, 4}, {3.12, 4.32, 3.96, 2.76, -3}}},
    {8, {{1.9, 0.85, 4.2, 6.3, 0, true}}},
    {9, {{0.7, 0.7, 3.2, 3.2}, {4.1, 0.7, 3.2, 3.2}, {0.7, 4.1, 3.2, 3.2}, {4.1, 4.1, 3.2, 3.2}}},
    {10, {{0, 0, 8, 5.6}}},
    {11, {{1.8, 1.3, 4.4, 4.4, 0, true}}},
};
// Spreads are 16 inches wide with the fold at 8, so an x of 9.9 lies 1.9 inches into the right
// page, and the single cell of kFold runs across both.
const std::vector<ShownCell> kFold = {{0, 0, 16, 8}}, kTwo = {{0.9, 1.9, 6.2, 4.2}, {9.9, 0.85, 4.2, 6.3}},
                             kThree = {{0.9, 1, 6.2, 6}, {9.9, 1, 4.2, 2.9}, {9.9, 4.1, 4.2, 2.9}};
// The keys are the left images. The first cell starts at 9 and is therefore found on image 2, an
// inch from its left edge.
const CellsOfPages kLayFlat = {
    {1, {{9, 1, 6, 6}}},
    {3, kFold},
    {5, kTwo},
    {7, kThree},
    {9,
     {{1.02, 0.92, 3.96, 2.76, 3},
      {3.02, 4.32, 3.96, 2.76, -3},
      {9.02, 0.92, 3.96, 2.76, -2},
      {11.02, 4.32, 3.96, 2.76, 4}}},
    {11, kFold},
    {13, kTwo},
    {15, kThree},
    {17, {{1.8, 1.8, 4.4, 4.4, 0, true}}},
};

// Reads a page image when it is first asked for and keeps it, so an object must not outlive the
// run whose pages it shows.
class PageImages {
public:
    explicit PageImages(const std::string& folder) : m_folder(folder) {}

    // Of a page, or on from it to the right.
    Rgb colourAt(int page, std::pair<double, double> place) {
        const bool right = place.first >= 8;
        const Picture& picture = at(page + right);
        // Both pages are measured from the fold: the left one from its right edge, the right one
        // from its left. At 100 pixels to the inch and a width of 800, x = 6 is column 600, and x
        // = 9 is column 100 of the next image. Of an image wider than 8 inches, the rightmost 8
        // are meant.
        const double inch = picture.height / 8.0, edge = right ? 0 : picture.width;
        Rgb colour{};
        std::copy_n(
            picture.at(static_cast<int>((place.first - 8) * inch + edge), static_cast<int>(place.second * inch)), 3,
            colour.begin());
        return colour;
    }
    const Picture& at(int page) {
        // A new entry is an empty picture, and its width of 0 tells that the file is still to be
        // read. References into a map stay valid when it grows.
        Picture& picture = m_pages[page];
        char name[32];
        std::snprintf(name, sizeof name, "/ScrapBook_%03d.jpg", page);
        if (picture.width == 0) picture = readWithLibjpeg(readFile(m_folder + name));
        return picture;
    }

private:
    std::string m_folder;
    std::map<int, Picture> m_pages;
};

// The channel that differs most decides: (10, 20, 30) and (12, 15, 30) are 5 apart.
int distance(Rgb a, Rgb b) {
    int largest = 0;
    for (int channel = 0; channel < 3; ++channel) largest = std::max(largest, std::abs(a[channel] - b[channel]));
    return largest;
}

// Every photo lies in its cell, in order and upright.
void expectPhotos(PageImages& pages, const CellsOfPages& cellsOfPages) {
    int photo = 0;
    for (const auto& [page, cells] : cellsOfPages)
        for (const ShownCell& cell : cells) {
            SCOPED_TRACE(testing::Message() << "photo " << photo << " on page " << page);
            const auto distanceAt = [&](double x, double y, Rgb colour) {
                return distance(pages.colourAt(page, placeIn(cell, x, y)), colour);
            };
            const Rgb colour = BookFiles::colorOf(photo);
            // The white mark covers 1/3 to 4/9 of the width and 1/5 to 2/5 of the height. This
            // point, at 0.39 and 0.3, is inside it, with room for small shifts.
            EXPECT_LE(distanceAt(-0.11, -0.2, kWhite), 4);
            // The same point mirrored across, down and both ways must show the plain colour. A
            // photo that is flipped or upside down would have its mark at one of these.
            for (const auto& [x, y] : {std::pair(0.11, -0.2), {-0.11, 0.2}, {0.11, 0.2}})
                EXPECT_LE(distanceAt(x, y, colour), 4);
            if (cell.rounded) {
                // Just inside the corner of a rounded cell the page must still show through, so
                // the colour there is compared with that of the page outside the cell.
                const Rgb ground = pages.colourAt(page, {cell.x - 0.2, cell.y - 0.2});
                EXPECT_LE(distance(pages.colourAt(page, {cell.x + 0.03, cell.y + 0.03}), ground), 12);
            }
            ++photo;
        }
    // Fails when a table has lost a cell or has one too many.
    EXPECT_EQ(photo, kKnownPhotos);
}

// Bytes and time of each file.
Files stateOf(const std::vector<std::string>& files) {
    // With the time included, a photo that was written again with the same bytes is noticed too.
    Files state;
    for (const std::string& file : files)
        state[file] = readFile(file) + std::to_string(fs::last_write_time(file).time_since_epoch().count());
    return state;
}

// A picture of 64 x 64.
Picture shrunk(const Picture& from, int left, int top, int width, int height) {
    constexpr int kSide = 64;
    Picture small(kSide, kSide);
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x)
            for (int channel = 0; channel < 3; ++channel) {
                // Averages a block of the source for each small pixel. From a width of 860, x = 1
                // takes columns 13 to 25 and x = 2 starts at 26, without gap or overlap. Width and
                // height must be at least 64, or a block would be empty and the division by zero.
                int sum = 0, count = 0;
                for (int v = top + y * height / kSide; v < top + (y + 1) * height / kSide; ++v)
                    for (int u = left + x * width / kSide; u < left + (x + 1) * width / kSide; ++u, ++count)
                        sum += from.at(u, v)[channel];
                small.at(x, y)[channel] = static_cast<uint8_t>(sum / count);
            }
    return small;
}

class Sample : public testing::Test {
protected:
    // The space and the character outside ASCII test that the path survives the shell and Java.
    Sample() { fs::create_directories(folder / "my photos 山"); }

    void expectBook(const std::string& product, const CellsOfPages& cells, const std::string& title) {
        SCOPED_TRACE(product + ", " + title);
        const SampleRun run = runSample(product, title, folder / "my photos 山", out);
        EXPECT_EQ(run.exit, 0) << run.said;
        EXPECT_EQ(warningsIn(run.said), "");
        // Made anew after each run, since the next one writes to the same folder.
        PageImages pages(out + "/pages");
        expectPhotos(pages, cells);
        expectSpreadOnScreen(pages, product == "FLAT" ? 7 : 5);
        expectShareFile();
    }

    // The spread that was photographed before the book was saved.
    void expectSpreadOnScreen(PageImages& pages, int leftPage) {
        // On the screen a page is 860 wide, and the right one follows the left without a gap. A
        // lower page is centred in its square: one of 800 x 400 becomes 430 high and starts at 440
        // + 215 = 655.
        constexpr int kSide = 860, kLeft = 60, kTop = 440;
        const Picture screen = readWithLibpng(readFile(out + "/screens/spread.png"));
        for (const int right : {0, 1}) {
            const Picture& page = pages.at(leftPage + right);
            const int height = kSide * page.height / page.width;
            EXPECT_TRUE(areClose({shrunk(page, 0, 0, page.width, page.height)},
                                 {shrunk(screen, kLeft + right * kSide, kTop + (kSide - height) / 2, kSide, height)},
                                 {.mean = 4}));
        }
    }

    void expectShareFile() {
        // The share file must still open as an ordinary JPEG, although it carries the pages too.
        EXPECT_GT(readWithLibjpeg(readFile(out + "/share.jpg")).width, 0);
        const Files shared = sharedFiles(out + "/share.jpg");
        // Two empty lists would be equal as well, and the next check would then prove nothing.
        EXPECT_FALSE(shared.empty());
        EXPECT_EQ(shared, filesIn(out + "/pages"));
    }

    const TestFolder folder;
    const std::string out = folder / "a book";
};

}  // namespace

TEST_F(Sample, ShowsEveryPhotoInItsPlace) {
    const KnownPhotos photos(folder / "my photos 山");
    const auto before = stateOf(photos.files);
    expectBook("PRINTED", kPrinted, "Our summer");
#ifdef ZEL_JAVA  // without sanitizers, since it is a whole book more
    // Kept now, since the next run replaces this file.
    const std::string cover = readFile(out + "/pages/ScrapBook_000.jpg");
    expectBook("PRINTED", kPrinted, "");
    EXPECT_NE(readFile(out + "/pages/ScrapBook_000.jpg"), cover) << "another title";
#endif
    // Goes into the folder of the printed book. A page left over from that one would be missing in
    // the share file and so be found.
    expectBook("FLAT", kLayFlat, "");
    // The application may read the photos but not touch them.
    EXPECT_EQ(stateOf(photos.files), before);
}
#endif
