// Masks of one page, drawn as the page renderer draws them, beside cairo. One thread.

#include <cairo/cairo.h>

#include <string>

#include "bench/measure.h"
#include "imaging/vector/test_shapes.h"

namespace {

constexpr int kWidth = 1500, kHeight = 1000, kRuns = 25;
constexpr double kRadiusX = 700, kRadiusY = 450, kBorder = 20;

// A border of 0 fills the ellipse and a positive one strokes its outline. The scale that turns the
// unit circle into an ellipse is undone before the stroke, because cairo applies the current
// matrix to the line width too: a border of 20 under the 700 x 450 scale would become 14000 wide
// across and 9000 down. The path keeps its shape, as its points were transformed when they were
// added.
void drawWithCairo(cairo_surface_t* surface, double degrees, double border) {
    cairo_t* cairo = cairo_create(surface);
    cairo_translate(cairo, kWidth / 2., kHeight / 2.);
    cairo_rotate(cairo, degrees * 3.14159265358979 / 180);
    cairo_save(cairo);
    cairo_scale(cairo, kRadiusX, kRadiusY);
    cairo_arc(cairo, 0, 0, 1, 0, 2 * 3.14159265358979);
    cairo_restore(cairo);
    cairo_set_source_rgba(cairo, 1, 1, 1, 1);
    cairo_set_line_width(cairo, border);
    border > 0 ? cairo_stroke(cairo) : cairo_fill(cairo);
    cairo_destroy(cairo);
    cairo_surface_flush(surface);
}

}  // namespace

int main() {
    Picture mask(kWidth, kHeight, 1);
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_A8, kWidth, kHeight);
    const struct {
        const char* name;
        double degrees, border;
    } kShapes[] = {{"ellipse", 0, 0}, {"turned ellipse", 10, 0}, {"border of an ellipse", 0, kBorder}};
    for (const auto& shape : kShapes) {
        const MaskPlace place = {kWidth / 2., kHeight / 2., shape.degrees, shape.border};
        // The place carries the centre, the turn and the border, so the shape itself is given
        // around the origin.
        const auto ours = [&] {
            drawMask(mask, place, [](_GURENDER* layer) { ygluEllipse(layer, 0, 0, q15(kRadiusX), q15(kRadiusY)); });
        };
        const auto cairo = [&] { drawWithCairo(surface, shape.degrees, shape.border); };
        report(std::string(shape.name) + ", 1500 x 1000", "cairo", bestOf(kRuns, ours, cairo), kNoLimit);
    }
    cairo_surface_destroy(surface);
}
