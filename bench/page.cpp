// A page of four photos of 12 megapixels, from new objects to its pixels, beside libjpeg-turbo's scaled decoding and
// cairo's bilinear drawing. One thread.

#include <cairo/cairo.h>
#include <malloc.h>

#include <cstdio>
#include <filesystem>

// After <cstdio>.
#include <jpeglib.h>

#include "bench/measure.h"
#include "render/test_scene.h"

using namespace DozezUveraEngine;

namespace {

constexpr int kRuns = 5, kFullWidth = 3600, kPhotoWidth = 4000;
constexpr const char* kPeer = "libjpeg-turbo + cairo";
// Found from the executable's own place, so the working directory does not matter. It is resolved
// before main starts, and throws if that fails.
const std::string kPhoto = std::filesystem::canonical("/proc/self/exe").parent_path() / "../fixtures/photo.jpg";

struct Frame {
    Place place;
    bool isOval = false;
};
// In units of the page that is 3600 wide: an upright photo, one turned by 7 degrees, one by 90 and
// one in an oval.
constexpr Frame kFrames[] = {{{850.3, 620.6, 1500, 1125}},
                             {{2650.3, 700.6, 1500, 1125, 7}},
                             {{700.3, 1800.6, 1100, 825, 90}},
                             {{2500.3, 1850.6, 1300, 975}, true}};

// Both axes shrink alike, so the angle stays. On a page 1200 wide, a frame of 1500 becomes 500.
Place scaled(const Place& p, int pageWidth) {
    const double k = double(pageWidth) / kFullWidth;
    return {p.x * k, p.y * k, p.width * k, p.height * k, p.degrees};
}

// glibc counts blocks from the heap and blocks mapped on their own apart, and large pixel buffers
// may be either, so both are added. These megabytes are of 1e6 bytes.
double heapMegabytes() {
    const struct mallinfo2 heap = mallinfo2();
    return (heap.uordblks + heap.hblkhd) / 1e6;
}

IPage* build(Scene& scene, const Picture& sheet, bool withShadows) {
    IPage* const page = scene.page(sheet.width, sheet.height);
    for (const Frame& frame : kFrames) {
        const Place place = scaled(frame.place, sheet.width);
        IMask* const mask = frame.isOval ? static_cast<IMask*>(scene.oval(place)) : scene.rectangle(place);
        IContainer* const container = scene.frame(page, scene.photo(kPhoto, place), mask);
        if (withShadows) Scene::castShadow(container, kDropShadow, {25, 0, 12, 12, 160});
    }
    return page;
}

// `step` is handed each step to run.
template <class Step>
void drawOurs(Scene& scene, Picture& sheet, bool withShadows, Step step) {
    // Request names the area and the quality, the album then works in steps until that area is
    // ready, and Get fills the sheet. Readiness is checked before each step, and since each step
    // goes through `step`, a caller can time it or look at the heap after it.
    IPage* const page = build(scene, sheet, withShadows);
    const __tag_rect all = {0, 0, sheet.width, sheet.height};
    MBITMAP bitmap = viewOf(sheet);
    page->Request(&all, DRM_HQ_ONLY, kColorRgb24);
    while (!page->IsReady(&all, DQ_HIGH, kColorRgb24)) step([&] { scene.album->DoStep(); });
    if (page->Get(&all, &bitmap, DQ_HIGH) != kOk) std::abort();
}

void drawOurs(Picture& sheet, bool withShadows = false) {
    // A scene for each call, so that making and freeing it is timed too and no run finds objects
    // of the one before.
    Scene scene;
    drawOurs(scene, sheet, withShadows, [](auto run) { run(); });
}

Picture decode(double shownWidth) {
    FILE* const file = std::fopen(kPhoto.c_str(), "rb");
    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&info);
    jpeg_stdio_src(&info, file);
    jpeg_read_header(&info, TRUE);
    // Halves the size while the result is still at least as wide as shown, down to an eighth. For
    // 1500 the photo of 4000 is read at 2000, as 1000 would be too narrow; for 367 it is read at
    // 500.
    info.scale_num = info.scale_denom = 1;
    while (info.scale_denom < 8 && kPhotoWidth / (2 * info.scale_denom) >= shownWidth) info.scale_denom *= 2;
    // cairo's RGB24 has four bytes per pixel, which on a little-endian machine lie in this order,
    // so the rows need no conversion.
    info.out_color_space = JCS_EXT_BGRX;
    jpeg_start_decompress(&info);
    Picture photo(int(info.output_width), int(info.output_height), 4);
    for (int y = 0; y < photo.height; ++y) {
        JSAMPROW row = photo.row(y);
        jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_destroy_decompress(&info);
    std::fclose(file);
    return photo;
}

// The surface borrows the samples without a copy. The picture needs four channels and has to
// outlive the surface.
cairo_surface_t* surfaceOf(Picture& picture) {
    return cairo_image_surface_create_for_data(picture.samples.data(), CAIRO_FORMAT_RGB24, picture.width,
                                               picture.height, int(picture.pitch()));
}

void drawFrameWithPeer(cairo_t* cairo, const Place& place, bool isOval) {
    Picture photo = decode(place.width);
    cairo_surface_t* const source = surfaceOf(photo);
    const _tagMATRIX m = place.matrix();
    const cairo_matrix_t matrix = {m.m00, m.m10, m.m01, m.m11, m.tx, m.ty};
    // Replaces the matrix that the frame before left behind, so no save and restore are needed.
    // The outline is then one unit in size around the origin.
    cairo_set_matrix(cairo, &matrix);
    isOval ? cairo_arc(cairo, 0, 0, 0.5, 0, 2 * std::numbers::pi) : cairo_rectangle(cairo, -0.5, -0.5, 1, 1);
    // The outline is already in the path and no longer changes. This makes one photo pixel one
    // unit, so that the source, shifted by half its size, fills the outline exactly.
    cairo_scale(cairo, 1.0 / photo.width, 1.0 / photo.height);
    cairo_set_source_surface(cairo, source, -photo.width / 2.0, -photo.height / 2.0);
    // The filter belongs to the pattern that the line above has just set, so it cannot come
    // earlier.
    cairo_pattern_set_filter(cairo_get_source(cairo), CAIRO_FILTER_BILINEAR);
    cairo_fill(cairo);
    cairo_surface_destroy(source);
}

void drawWithPeer(Picture& sheet) {
    cairo_surface_t* const surface = surfaceOf(sheet);
    cairo_t* const cairo = cairo_create(surface);
    // The sheet still holds the page of the run before.
    cairo_set_source_rgb(cairo, 1, 1, 1);
    cairo_paint(cairo);
    for (const Frame& frame : kFrames) drawFrameWithPeer(cairo, scaled(frame.place, sheet.width), frame.isOval);
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}

void measureTime(int width, const char* remark, double limit) {
    // The pages are 3:2, so 3600 wide is 2400 high. Our sheet is asked for in 24-bit RGB, while
    // cairo needs the fourth byte.
    Picture ours(width, width * 2 / 3), theirs(width, width * 2 / 3, 4);
    report("page of four photos, " + std::to_string(width) + " wide" + remark, kPeer,
           bestOf(
               kRuns, [&] { drawOurs(ours); }, [&] { drawWithPeer(theirs); }),
           limit);
}

void measureFullPage() {
    Picture sheet(kFullWidth, kFullWidth * 2 / 3);
    report("the large page with drop shadows", "without them",
           bestOf(
               kRuns, [&] { drawOurs(sheet, true); }, [&] { drawOurs(sheet); }),
           1.25);

    // Taken after the sheet and before the scene, so that only the scene counts.
    const double before = heapMegabytes();
    double peak = 0, longest = 0, all = 0;
    Scene scene;
    drawOurs(scene, sheet, false, [&](auto run) {
        const double time = milliseconds(run);
        longest = std::max(longest, time);
        all += time;
        // The heap is read after a step has ended, so what the step freed by then is not seen. The
        // row of the peak adds 9 MB of decoded pixels for that, which leaves 39 of the 48 for what
        // is read here.
        peak = std::max(peak, heapMegabytes() - before);
    });
    // The scene is still alive here, so this is what it holds on to once the page is done.
    const double kept = heapMegabytes() - before;
    // Within its placing step a photo also still has its decoded pixels.
    constexpr double kDecoded = 2000 * 1500 * 3 / 1e6;
    report("its longest step", "all steps", {longest, all}, kNoLimit);
    report("heap that it keeps", "allowed", {kept, 36, "MB"}, 1);
    report("heap at the peak, at most", "allowed", {peak + kDecoded, 48, "MB"}, 1);
}

// One scene for all forty pages. The pixels of one take 1200 x 800 x 3 bytes, or 2.88 MB, and
// forty would take 115 MB, so the limit of 42 holds only if the scene lets go of older ones.
void measureLongBook() {
    Picture sheet(1200, 800);
    const double before = heapMegabytes();
    Scene scene;
    for (int i = 0; i < 40; ++i) drawOurs(scene, sheet, false, [](auto run) { run(); });
    report("heap after 40 small pages", "allowed", {heapMegabytes() - before, 42, "MB"}, 1);
}

}  // namespace

int main() {
    // We keep a page's pixels and the peer keeps nothing. After each run the C library hands ours back to the system,
    // so this row also times how the system maps them again. In a book, a page takes the memory of one that was let go.
    measureTime(kFullWidth, ", in fresh memory", kNoLimit);
    // From here on, blocks below 16 MiB come from the heap, and up to 256 MiB free at its top stay
    // with the process, so later runs can reuse memory that is already mapped. This lasts for the
    // whole process, so the row in fresh memory has to come before it.
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    mallopt(M_MMAP_THRESHOLD, 16 << 20);
    measureTime(kFullWidth, "", 0.9);
    measureTime(1200, "", 0.7);
    measureFullPage();
    measureLongBook();
}
