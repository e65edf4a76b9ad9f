// vips PHOTOS THEME OUT: the pages by libvips, in one process.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <vips/vips8>

#include "bench/whole_book/pages.h"

using namespace whole_book;
using vips::VImage;

namespace {

constexpr double kEdge = 0.12, kShadow = 0.04, kOpacity = 0.4, kBlur = 2.5;

// How much of each pixel lies inside.
VImage maskOf(int width, int height, Shape shape, double radius) {
    std::vector<uint8_t> mask(size_t(width) * height, 255);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // Distances of the pixel's centre from the middle, without sign, so that one formula
            // serves all four corners. With a width of 4, x = 0 gives 1.5.
            const double dx = std::abs(x + 0.5 - width / 2.0), dy = std::abs(y + 0.5 - height / 2.0);
            double inside = 1;
            if (shape == Shape::Rounded) {
                // How far the pixel lies beyond the centre of its corner's circle, or 0 along the
                // straight parts. For a radius of 38, the outermost pixel of a straight side has u
                // = 37.5 and v = 0, so inside is 38 - 37.5 + 0.5 = 1, and only the corners are
                // softened.
                const double u = std::max(dx - width / 2.0 + radius, 0.0),
                             v = std::max(dy - height / 2.0 + radius, 0.0);
                inside = radius - std::hypot(u, v) + 0.5;
            } else if (shape == Shape::Oval) {
                const double a = width / 2.0, b = height / 2.0, u = dx / a, v = dy / b;
                // distance is 1 on the rim, and slope / distance is how fast it changes for each
                // pixel. Dividing by that turns 1 - distance into approximate pixels from the rim.
                // For a circle of radius 100 at dx = 99.5, this is 0.005 * 0.995 / 0.00995 = 0.5,
                // and with the half added the pixel is full.
                const double distance = std::hypot(u, v), slope = std::hypot(u / a, v / b);
                // slope is 0 only at the exact middle, which a pixel hits when both sides are odd.
                // The test avoids a division by zero there.
                inside = slope > 0 ? (1 - distance) * distance / slope + 0.5 : 1;
            }
            mask[size_t(y) * width + x] = static_cast<uint8_t>(255 * std::clamp(inside, 0.0, 1.0));
        }
    // The copy is needed because the vector is gone after the return, while the image lives on.
    return VImage(vips_image_new_from_memory_copy(mask.data(), mask.size(), width, height, 1, VIPS_FORMAT_UCHAR));
}

VImage coloured(const VImage& mask, std::vector<double> colour, double opacity = 1) {
    // Adding three numbers to an image of one band gives three bands, so the colour becomes a flat
    // picture that the mask joins as its alpha. An opacity of 0.4 turns a full 255 into 102.
    const VImage flat = (VImage::black(mask.width(), mask.height()) + colour).cast(VIPS_FORMAT_UCHAR);
    return flat.copy(VImage::option()->set("interpretation", VIPS_INTERPRETATION_sRGB))
        .bandjoin((mask * opacity).cast(VIPS_FORMAT_UCHAR));
}

// Onto a page in memory. Blends by the alpha in the last band, and only where the picture lies. For the whole book that
// saves an eighth of the time that composite2 on whole pages takes.
void draw(const VImage& page, const VImage& picture, int x, int y) {
    // Three bands mean that there is no alpha, so the pixels are written as they are.
    if (picture.bands() == 3) return page.draw_image(picture, x, y);
    // Cuts the picture to the page: at x = -10 and 100 wide, left is 0, the width is 90, and
    // reading starts at column 10 of the picture. Some part must lie on the page, or the
    // extraction has no area.
    const int left = std::max(x, 0), top = std::max(y, 0);
    const int width = std::min(x + picture.width(), page.width()) - left,
              height = std::min(y + picture.height(), page.height()) - top;
    const VImage seen = picture.extract_area(left - x, top - y, width, height);
    const VImage blended = seen.extract_band(3).ifthenelse(seen.extract_band(0, VImage::option()->set("n", 3)),
                                                           page.extract_area(left, top, width, height),
                                                           VImage::option()->set("blend", true));
    // libvips computes lazily, and blended reads the very area that is about to be overwritten.
    // copy_memory finishes the blend before the page changes.
    page.draw_image(blended.copy_memory(), left, top);
}

class Book {
public:
    explicit Book(std::string theme) : m_theme(std::move(theme)) {}

    VImage compose(const Page& page, const std::string* photos) {
        // Draws into a fresh copy, since draw changes its page in place and would otherwise leave
        // photos on the ground kept for later pages.
        const VImage picture = ground(page.ground).write(VImage::new_memory());
        for (const Cell& cell : page.cells) drawCell(picture, cell, *photos++);
        if (*page.caption) {
            // The text comes back as a mask of one band, which coloured uses as alpha. At 128 dots
            // an inch the 26 points match the scale of the page.
            const VImage text = VImage::text(
                page.caption, VImage::option()->set("font", "EB Garamond 12 Italic 26")->set("dpi", kSide / 8));
            // Comparing a null ground with a string isn't allowed, so a page with a caption needs
            // a ground. The only page without one, kInside, has no caption and doesn't get here.
            const bool light = page.ground == std::string("slate");
            const VImage words =
                coloured(text, light ? std::vector<double>{244, 239, 228} : std::vector<double>{63, 61, 57});
            draw(picture, words, (kSide - words.width()) / 2, pixels(page.line) - words.height() / 2);
        }
        return picture;
    }

private:
    VImage ground(const char* name) {
        if (!name)
            return (VImage::black(kSide, kSide, VImage::option()->set("bands", 3)) + 255).cast(VIPS_FORMAT_UCHAR);
        // The lookup adds an empty image for a new name, and is_null tells that it still has to be
        // loaded. copy_memory decodes the file at once, so later pages reuse the pixels instead of
        // the file.
        VImage& kept = m_grounds[name];
        if (kept.is_null())
            kept = VImage::thumbnail((m_theme + "/grounds/" + name + ".jpg").c_str(), kSide,
                                     VImage::option()->set("height", kSide)->set("crop", VIPS_INTERESTING_CENTRE))
                       .copy_memory();
        return kept;
    }

    static void drawCell(const VImage& page, const Cell& cell, const std::string& file) {
        const int edge = cell.turn != 0 ? pixels(kEdge) : 0;
        const int width = pixels(cell.width), height = pixels(cell.height);
        VImage photo =
            VImage::thumbnail(file.c_str(), width - 2 * edge,
                              VImage::option()->set("height", height - 2 * edge)->set("crop", VIPS_INTERESTING_CENTRE));
        if (edge) photo = photo.embed(edge, edge, width, height, VImage::option()->set("extend", VIPS_EXTEND_WHITE));
        // Shapes and turns are applied only below this line, so a cell that has either must also
        // have a shadow, as those in kTheme do.
        if (!cell.shadow) return draw(page, photo, pixels(cell.x), pixels(cell.y));

        photo = photo.bandjoin(maskOf(width, height, cell.shape, pixels(cell.radius)));
        // Positive angles turn clockwise in libvips, but turn counts to the left. The result is
        // larger than the cell, so its place is worked out from the middle.
        if (cell.turn != 0) photo = photo.similarity(VImage::option()->set("angle", -cell.turn));
        photo = photo.copy_memory();  // Its shadow reads it too.
        const int x = pixels(cell.x + cell.width / 2) - photo.width() / 2;
        const int y = pixels(cell.y + cell.height / 2) - photo.height() / 2;
        // Room for the blur to fade out beyond the photo's edge: 8 pixels are a little more than
        // three times kBlur. The same 8 are taken off again when the shadow is placed.
        const int room = 8, shift = pixels(kShadow);
        const VImage blurred = photo.extract_band(3)
                                   .embed(room, room, photo.width() + 2 * room, photo.height() + 2 * room)
                                   .gaussblur(kBlur);
        // The shadow goes first so that the photo covers it.
        draw(page, coloured(blurred, {0, 0, 0}, kOpacity), x + shift - room, y + shift - room);
        draw(page, photo, x, y);
    }

    std::string m_theme;
    std::map<std::string, VImage> m_grounds;
};

}  // namespace

int main(int count, char** arguments) {
    if (count != 4 || VIPS_INIT(arguments[0])) return 2;
    // Keeps libvips to one worker thread, as the other peer is limited to one.
    vips_concurrency_set(1);
    try {
        // The book and its kept grounds are gone at the end of this block, before vips_shutdown.
        Book book(arguments[2]);
        std::vector<std::string> photos;
        for (int i = 0; i < kPhotos; ++i) photos.push_back(std::string(arguments[1]) + "/" + photoName(i));
        int number = 0;
        size_t photo = 0;
        for (const Page& page : pages()) {
            const std::string file = std::string(arguments[3]) + "/" + pageName(number++);
            book.compose(page, photos.data() + photo).jpegsave(file.c_str(), VImage::option()->set("Q", kQuality));
            photo += page.cells.size();
        }
    } catch (const vips::VError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    vips_shutdown();
}
