// Setting, measuring and drawing titles with the fonts already open, beside pango and cairo.

#include <cstring>
#include <vector>

#include "bench/measure.h"
#include "testing/fixtures/pango_title.h"
#include "textengine/textengine.h"

int main() {
    using namespace TextEngine;
    TextRendererFactory factory(nullptr);
    ITextRenderer* renderer = nullptr;
    factory.CreateRenderer(&renderer);
    PangoTitle pango;
    const auto transform = titleTransform<Transform>();
    renderer->SetFontFace(kTitleFace);
    renderer->SetTransform(&transform);

    // Both sides blend over what a picture holds.
    std::vector<uint8_t> pixels(size_t{kTitleCanvasWidth} * kTitleCanvasHeight * 3);
    // The pitch of width * 3 matches the tightly packed vector. The image only points at the
    // pixels, so the vector must outlive it and must not be resized.
    MBITMAP image = {0x16001777, kTitleCanvasWidth, kTitleCanvasHeight, {kTitleCanvasWidth * 3}, {pixels.data()}};
    const __tag_rect region = {0, 0, kTitleCanvasWidth, kTitleCanvasHeight};
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kTitleCanvasWidth, kTitleCanvasHeight);

    for (const Title& title : kTitles) {
        const auto ours = [&] {
            double width, height;
            // The same title is set in run after run. The empty text in between makes each SetText
            // bring a text that differs from the one before.
            renderer->SetText("");
            renderer->SetText(title.text);
            renderer->SetBold(title.bold);
            // A title without a box width is measured in a box of 10000, wide enough to act as no
            // limit.
            renderer->MeasureInBox(title.boxWidth ? title.boxWidth : 10000, 10000, &width, &height);
            if (renderer->Render(&image, &region, &region, kAlignLeft) != kOk) std::abort();
        };
        const auto peer = [&] {
            pango.set(title);
            pango.draw(surface);
        };
        report(title.shows, "pango, cairo", bestOf(25, ours, peer), 1);
    }
    cairo_surface_destroy(surface);
    // The renderer goes back to the factory that made it while that factory still exists.
    factory.DestroyRenderer(renderer);
}
