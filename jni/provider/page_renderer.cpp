/*
 * Turns a page of the project into RGB pixels for the view, and writes the cover file. A page is
 * asked for a region with Request, stepped until IsReady agrees, and only then read with Get,
 * which is why drawPage goes through stepPixels before it calls get. Regions are cut to the sheet
 * by onSheet, and extend fills what the cut left open. A page that was stopped keeps its request,
 * so that a later drawPage can go on with it.
 */
#include "jni/provider/page_renderer.h"

#include <cstring>

#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/share/exports.h"
#include "imagelib/components/component.h"
#include "imagelib/pixels/color_id.h"
#include "platform/platform.h"
#include "platform/rect.h"
#include "platform/text.h"

using namespace ProjectEngine;

namespace {

// A cover can be wider than its sheet is high, so what is shown may end below the sheet.
__tag_rect onSheet(const PageGeometry& geometry, const __tag_rect& shown) {
    return intersect(shown, {0, 0, geometry.display.cx, geometry.display.cy});
}

// The last line and column go on where the sheet ends.
void extend(const PagePixels& pixels, int32_t width, int32_t height) {
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = width; x < pixels.width(); ++x)
            std::memcpy(pixels.row(y) + 3 * x, pixels.row(y) + 3 * x - 3, 3);
    for (int32_t y = height; y < pixels.height(); ++y) std::memcpy(pixels.row(y), pixels.row(y - 1), pixels.pitch());
}

PagePixels get(IPage& page, const PageGeometry& geometry, const __tag_rect& shown) {
    PagePixels pixels(widthOf(shown), heightOf(shown));
    const __tag_rect region = onSheet(geometry, shown);
    if (!pixels || isEmpty(region)) return {};
    MBITMAP bitmap = pixels.bitmap();
    // Only the size shrinks. The pitch stays that of the full picture, which leaves room for
    // extend at the right and below.
    bitmap.width = widthOf(region);
    bitmap.height = heightOf(region);
    if (!page.Get(&region, &bitmap, kQualityHigh)) return {};
    extend(pixels, bitmap.width, bitmap.height);
    return pixels;
}

enum class Pixels { Ready, HalfDone, Failed };

// Steps the source itself, since the project never says that it has finished. However often it is stopped, it gets on:
// a step that did nothing, since nothing was asked for, is no reason to stop.
Pixels stepPixels(IDataProvider& source, const __tag_rect& region, uint32_t colorId,
                  const std::function<bool()>& stops = nullptr) {
    // Readiness is asked before the last step's result is judged, so a step that reports an error
    // once the pixels are there still ends in Ready.
    for (Result step = kOk; !source.IsReady(&region, kQualityHigh, colorId);) {
        if (step != kOk) {
            source.CancelRequest();
            return Pixels::Failed;
        }
        step = source.PrepareDoStep();
        // Unlike a failure this cancels nothing, since the next call goes on with the same
        // request.
        if (step == kOk && stops && stops()) return Pixels::HalfDone;
    }
    return Pixels::Ready;
}

}  // namespace

bool preparePixels(IDataProvider& source, const __tag_rect& region, uint32_t colorId) {
    return source.Request(&region, kRequestHigh, colorId) && stepPixels(source, region, colorId) == Pixels::Ready;
}

DrawnPages drawPage(const OpenPage& open, bool placeFaces, bool goesOn, const std::function<bool()>& stops) {
    IPage& page = *open.document();
    while (placeFaces && page.AdjustLayoutBasedonFacesDoStep() == kOk)
        if (stops()) return {};

    const uint32_t start = MGetCurTimeStamp();
    const __tag_rect region = onSheet(open.geometry, open.geometry.shown);
    if (isEmpty(region)) return {};
    // The page may have been asked for something else since it stopped.
    Pixels pixels = goesOn ? stepPixels(page, region, kColorRgb24, stops) : Pixels::Failed;
    // Failed stands for a fresh start as well as for a continuation that broke off, and both ask
    // anew. HalfDone passes by and ends in an empty result.
    if (pixels == Pixels::Failed && page.Request(&region, kRequestHigh, kColorRgb24))
        pixels = stepPixels(page, region, kColorRgb24, stops);
    if (pixels != Pixels::Ready) return {};
    const uint32_t ready = MGetCurTimeStamp();
    ZEL_LOG(LogPriority::Information, kFrameworkTag, "getData");
    DrawnPages drawn;
    if (open.isSpread()) {
        drawn.left = get(page, open.geometry, open.geometry.left());
        drawn.right = get(page, open.geometry, open.geometry.right());
    } else {
        // A single page goes to the right, and left stays empty.
        drawn.right = get(page, open.geometry, open.geometry.shown);
    }
    const uint32_t now = MGetCurTimeStamp();
    ZEL_LOG(LogPriority::Information, kFrameworkTag, "total time = %u, get data time = %u, res=%d", now - start,
            now - ready, drawn.right ? 1 : 0);
    return drawn;
}

void keepPixels(IKv4Prj& project, const PageRange& visible, const PageSize& size) {
    const PageMap map = PageMap::of(project);
    // Albums share one context, and a sheet of a lay-flat book is as large as two pages.
    constexpr int32_t kPages = 12;
    const auto context = adopt(project.GetPePrj() ? project.GetPePrj()->RetainPEContext() : nullptr);
    if (context) context->SetPageCacheNum(map.hasSpreads() ? kPages / 2 : kPages);
    visible.visitAll([&](int32_t page) {
        const OpenPage open = openPage(project, map, page, size);
        if (!open) return false;
        const __tag_rect region = onSheet(open.geometry, open.geometry.shown);
        // A page that is not ready is left alone, since its pixels would have to be made first.
        if (open.document()->IsReady(&region, kQualityHigh, kColorRgb24))
            open.document()->Request(&region, kRequestHigh, kColorRgb24);
        return false;
    });
}

void saveFront(IKv4Prj& project, const PageSize& size, const std::string& path) {
    const std::u16string file = toUtf16(path);
    const PageMap map = PageMap::of(project);
    bool saved = false;
    if (map.hasSpreads()) {
        tagHeroImageInfo images;
        images.squareSize = {320, 320};
        images.square = heroFile(file.c_str());
        saved = saveFirstPhoto(&project, images);
    }
    // Also the way out for a lay-flat book whose first photo could not be saved.
    if (const OpenPage open = saved ? OpenPage() : openPage(project, map, 0, size)) {
        constexpr uint32_t kQuality = 85;
        const PageGeometry& geometry = open.geometry;
        // An open cover has its front on the right half. A lay-flat spread is one picture and is
        // saved whole.
        const bool hasFront = open.isSpread() && !map.hasSpreads();
        const __tag_rect front = onSheet(geometry, hasFront ? geometry.right() : geometry.shown);
        saved = !isEmpty(front) && open.document()->Save(geometry.display.cx, geometry.display.cy, &front, kMediumFile,
                                                         kFormatJpeg, file.c_str(), kQuality);
    }
    if (!saved) logFailure("The cover file could not be written");
}
