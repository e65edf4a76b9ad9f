/*
 * Renders a page, or a part of it, and encodes the pixels into a file or a stream, step by step.
 * SaveStart checks the request, ends an earlier run and asks the page for its pixels. Each
 * SaveDostep then moves the page on, or fetches the pixels and starts the encoder, or moves the
 * encoder on. The result kOk asks for another call. SaveEnd gives the page back and is still
 * needed after kFinished, while a failed step calls it itself.
 */
#include "document/export/page_export.h"

#include <optional>

#include "document/export/picture_saver.h"
#include "document/node/page.h"
#include "imagelib/bitmap/owned.h"
#include "imagelib/pixels/color_id.h"
#include "platform/rect.h"

namespace ProjectEngine {

// The output's path points into the string above it, and the saver works from the pixels, so a run
// stays at one address and is passed on by pointer. The saver is declared after both and is
// therefore destroyed before them.
struct CPageSaveInfo::Run {
    __tag_rect part{};
    CQuvStringW path;
    ImageOutput output;
    OwnedBitmap pixels;
    std::optional<PictureSaver> saver;  // from the moment that the pixels are there
    bool finished = false;
};

CPageSaveInfo::CPageSaveInfo(CPEPage& page) : m_page(page) {}
// It is defined here because unique_ptr needs the complete Run to delete it.
CPageSaveInfo::~CPageSaveInfo() = default;

bool CPageSaveInfo::SaveStart(int32_t width, int32_t height, const __tag_rect* part, PEMedium kind, uint32_t format,
                              const void* destination, uint32_t quality) {
    if (!destination || !m_page.renderTwin()) return false;
    // A call refused above leaves a running save alone; one refused further down has already ended
    // it.
    SaveEnd();
    auto run = std::make_unique<Run>();
    const __tag_rect whole{0, 0, width, height};
    // What lies outside the page is cut off: 300, -20, 900, 600 on a page of 600 x 600 becomes
    // 300, 0, 600, 600.
    run->part = intersect(part ? *part : whole, whole);
    run->output = {.kind = kind, .format = format, .quality = static_cast<int32_t>(quality)};
    if (kind == kMediumStream) run->output.stream = static_cast<MStreamHandle>(const_cast<void*>(destination));
    if (kind == kMediumFile) run->path = static_cast<const char16_t*>(destination);
    run->output.path = run->path;
    // A kind other than stream or file has set neither, so it is refused here, before the page is
    // touched.
    if (isEmpty(run->part) || (!run->output.stream && run->path.IsEmpty())) return false;
    if (!m_page.CancelRequestData()) return false;

    // The run is in place before PreSave, so that SaveEnd undoes it if the request fails.
    m_run = std::move(run);
    m_page.PreSave({width, height});
    if (m_page.RequestData(&m_run->part, kRequestHigh, kColorRgb24)) return true;
    SaveEnd();
    return false;
}

Result CPageSaveInfo::step() {
    Run& run = *m_run;
    if (run.saver) return run.saver->step();
    const auto isReady = [&] { return m_page.IsDataReady(&run.part, kQualityHigh, kColorRgb24) != 0; };
    if (!isReady()) {
        const Result result = m_page.PrepareDataDoStep();
        // Here kFinished speaks of the page's work and not of the save, so it must not be passed
        // on.
        if (result != kFinished) return result;
        // A page that has finished without its pixels will never have them.
        return isReady() ? kOk : kNotReady;
    }
    ZEL_TRY(run.pixels.allocate(kColorRgb24, widthOf(run.part), heightOf(run.part)));
    if (!m_page.GetData(&run.part, &run.pixels, kQualityHigh)) return kNotReady;
    return run.saver.emplace().start(run.pixels, run.output);
}

Result CPageSaveInfo::SaveDostep() {
    if (!m_run) return kNotReady;
    if (m_run->finished) return kFinished;
    const Result result = step();
    // From now on each call answers kFinished without touching the saver, until SaveEnd.
    if (result == kFinished)
        m_run->finished = true;
    else if (result != kOk)
        SaveEnd();
    return result;
}

void CPageSaveInfo::SaveEnd() {
    if (!m_run) return;
    // The run is gone before the page is called, so a SaveEnd that came back from there would find
    // nothing to do.
    m_run.reset();
    m_page.CancelRequestData();
    m_page.PostSave();
}

bool CPageSaveInfo::Save(int32_t width, int32_t height, const __tag_rect* part, PEMedium kind, uint32_t format,
                         const void* destination, uint32_t quality) {
    if (!SaveStart(width, height, part, kind, format, destination, quality)) return false;
    Result result = kOk;
    while (result == kOk) result = SaveDostep();
    // After a failed step the run has ended already, and this does nothing.
    SaveEnd();
    return result == kFinished;
}

}  // namespace ProjectEngine
