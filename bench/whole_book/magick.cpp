// magick PHOTOS THEME OUT: the pages by ImageMagick, one convert for each.

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "bench/whole_book/pages.h"

using namespace whole_book;

namespace {

std::string text(double number) {
    char digits[32];
    std::snprintf(digits, sizeof digits, "%g", number);
    return digits;
}
std::string size(double width, double height) { return text(width) + "x" + text(height); }
// Single quotes keep the shell from reading characters such as # as its own. The word must not
// contain a single quote. The trailing space separates it from the next argument.
std::string quoted(const std::string& word) { return "'" + word + "' "; }

// A picture that covers the size, cropped around its middle, and decoded no larger than it needs to be.
std::string covering(const std::string& file, int width, int height) {
    const std::string box = size(width, height);
    // The ^ makes the box a minimum: a photo of 1600 x 1200 for a box of 100 x 100 becomes 133 x
    // 100, and -extent then cuts the sides.
    return "-define jpeg:size=" + box + " " + quoted(file) + "-thumbnail " + box + "^ -gravity center -extent " + box +
           " ";
}

std::string cellCommand(const Cell& cell, const std::string& file) {
    // The white edge lies inside the cell: pixels(0.12) is 15, so the photo is made 30 pixels
    // smaller each way and the border brings it back to full size.
    const int edge = cell.turn != 0 ? pixels(0.12) : 0;
    const int width = pixels(cell.width), height = pixels(cell.height);
    std::string photo = covering(file, width - 2 * edge, height - 2 * edge);
    if (edge) photo += "-bordercolor white -border " + text(edge) + " ";
    if (cell.shape != Shape::Rectangle) {
        // Drawing coordinates name pixels, so the last one is width - 1. An oval 100 wide has its
        // centre and its radius at 49.5.
        const std::string corner = text(width - 1) + "," + text(height - 1), radius = text(pixels(cell.radius));
        const std::string oval = text((width - 1) / 2.0) + "," + text((height - 1) / 2.0);
        // Draws the shape in white on black and makes its brightness the opacity of the photo. The
        // compose setting persists, so it must return to Over before the cell is placed.
        photo += "\\( -size " + size(width, height) + " xc:black -fill white -draw " +
                 quoted(cell.shape == Shape::Oval ? "ellipse " + oval + " " + oval + " 0,360"
                                                  : "roundrectangle 0,0 " + corner + " " + radius + "," + radius) +
                 "\\) -alpha off -compose CopyOpacity -composite -compose Over ";
    }
    // ImageMagick turns clockwise for positive angles, but turn counts to the left. The picture
    // grows as it turns, and its new corners stay transparent.
    if (cell.turn != 0) photo += "-background none -rotate " + text(-cell.turn) + " ";
    // From the middle of the page, so that a turned or shadowed one stays where it is.
    const int x = pixels(cell.x + cell.width / 2) - kSide / 2, y = pixels(cell.y + cell.height / 2) - kSide / 2;
    const auto place = [](int dx, int dy) {
        char offset[32];
        // A geometry offset needs its sign even when positive, hence %+d. A cell whose middle lies
        // 2 inches from the left gives 256 - 512 = -256.
        std::snprintf(offset, sizeof offset, "%+d%+d", dx, dy);
        return " -gravity center -geometry " + std::string(offset) + " -composite ";
    };
    if (!cell.shadow) return "\\( " + photo + "\\)" + place(x, y);
    const int shift = pixels(0.04);
    // -shadow replaces the photo, so a copy is kept in memory under mpr:photo and placed
    // afterwards, on top. +repage drops the canvas offset that -shadow leaves, which would
    // otherwise move the placement.
    return "\\( " + photo + "+write mpr:photo -background black -shadow 40x2.5+0+0 +repage \\)" +
           place(x + shift, y + shift) + "mpr:photo" + place(x, y);
}

// Takes one photo for each cell, in order, so photos must point at no fewer than page.cells.size()
// names.
std::string command(const Page& page, const std::string* photos, const std::string& theme, const std::string& output) {
    std::string line = "convert -limit thread 1 ";
    line += page.ground ? covering(theme + "/grounds/" + page.ground + ".jpg", kSide, kSide)
                        : "-size " + size(kSide, kSide) + " xc:white ";
    for (const Cell& cell : page.cells) line += cellCommand(cell, *photos++);
    if (*page.caption) {
        const bool light = page.ground == std::string("slate");
        // At ImageMagick's default of 72 dots an inch a point is a pixel, so 26 points on a page
        // of 128 pixels an inch become 26 * 128 / 72 = 46.2.
        line += "-font /usr/share/fonts/opentype/ebgaramond/EBGaramond12-Italic.otf -pointsize " +
                text(26 * kSide / 8 / 72.0) + " -fill " + quoted(light ? "#f4efe4" : "#3f3d39") + "-annotate +0" +
                (page.line < 4 ? "-" : "+") + text(pixels(page.line) - kSide / 2) + " " + quoted(page.caption);
    }
    return line + "-quality " + text(kQuality) + " " + quoted(output);
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 4) return 2;
    std::vector<std::string> photos;
    for (int i = 0; i < kPhotos; ++i) photos.push_back(std::string(arguments[1]) + "/" + photoName(i));
    int number = 0;
    size_t photo = 0;
    for (const Page& page : pages()) {
        const std::string output = std::string(arguments[3]) + "/" + pageName(number++);
        if (std::system(command(page, photos.data() + photo, arguments[2], output).c_str()) != 0) return 1;
        // Moves on by what this page used, so the next page starts with the first unused photo.
        photo += page.cells.size();
    }
}
