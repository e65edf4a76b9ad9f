/*
 * Draws one photo file into pictures of a given size, on a small renderer page of its own. The
 * constructor links album, page, container, mask and layer and notes in m_whole whether each link
 * held. The save method checks that and the view, allocates the pixels, has render fill them, and
 * then encodes them or hands the bitmap over. Each render sets page, mask and layer anew, so views
 * can follow one another.
 */
#include "document/export/hero_page.h"

#include <utility>

#include "document/export/picture_saver.h"
#include "document/placement/design_sizes.h"
#include "imagelib/bitmap/owned.h"
#include "imagelib/pixels/color_id.h"
#include "platform/rect.h"

namespace ProjectEngine {
namespace {

Twin<PAE::IPAContext> newContext() {
    PAE::IPAContext* context = nullptr;
    return Twin<PAE::IPAContext>(PAE::PA_ContextCreate(nullptr, &context) == kOk ? context : nullptr);
}

}  // namespace

HeroPage::HeroPage(const char* path)
    : m_context(newContext()),
      m_album(makeTwin(PAE::PA_DodivCreate, m_context.get())),
      m_page(makeTwin(PAE::PA_PageCreate, m_context.get())),
      m_container(makeTwin(PAE::PA_ContainerCreate, m_context.get())),
      m_mask(makeTwin(PAE::PA_RectangleMaskCreate, m_context.get())),
      m_layer(makeTwin(PAE::PA_FileLayerCreate, m_context.get())) {
    if (!m_album || !m_page || !m_container || !m_mask || !m_layer) return;
    setTwinMatrix(m_container.get(), defTMap);
    m_whole = m_album->AddPage(m_page.get()) && m_page->AddContainer(m_container.get()) == kOk &&
              m_container->SetMask(m_mask.get()) == kOk && m_container->SetLayer(m_layer.get()) == kOk &&
              m_layer->SetFilePath(path) == kOk && m_layer->IsValid();
}

Result HeroPage::render(const HeroView& view, MBITMAP& pixels) {
    const auto [width, height] = view.size;
    ZEL_TRY(m_page->SetSize(width, height));
    // The origin moves to the middle of the page, since a view counts from there: for 1024 x 768
    // it goes to 512, 384.
    setTwinMatrix(m_page.get(), translation(width / 2.0, height / 2.0));
    setTwinMatrix(m_mask.get(), scaling(width, height));
    setTwinMatrix(m_layer.get(), view.photo);

    const __tag_rect all{0, 0, width, height};
    // A step that returns kOk may leave work to do, so the loop asks again. The result kFinished
    // ends it as well and is no failure.
    Result step = m_page->Request(&all, PAE::DRM_HQ_ONLY, pixels.colorId);
    while (step == kOk && !m_page->IsReady(&all, PAE::DQ_HIGH, pixels.colorId)) step = m_page->PrepareDoStep();
    if (step != kOk && step != kFinished) return step;
    // A page leaves out what it cannot read, but here the photo is all that there is.
    __tag_rect covered{};
    ZEL_TRY(m_layer->GetBoundingBox(&covered));
    // Only the part of the photo on the page was requested, so only that part can be expected to
    // be ready.
    covered = intersect(covered, all);
    if (!isEmpty(covered) && !m_layer->IsReady(&covered, PAE::DQ_HIGH, pixels.colorId)) return kReadFailed;
    return m_page->Get(&all, &pixels, PAE::DQ_HIGH);
}

Result HeroPage::save(const HeroView& view, const ImageOutput& output) {
    if (!m_whole) return kNotReady;
    // The empty view that stands for a frame without an inverse ends here.
    if (!hasArea(view.size) || !isFinite(view.photo)) return kBadArgument;
    MBITMAP* const target = output.kind == kMediumBitmap ? output.bitmap : nullptr;
    OwnedBitmap pixels;
    // The order of a bitmap target's channels is kept if it asks for kColorBgr24. Everything else
    // gets kColorRgb24.
    ZEL_TRY(pixels.allocate(target && target->colorId == kColorBgr24 ? kColorBgr24 : kColorRgb24, view.size.cx,
                            view.size.cy));
    ZEL_TRY(render(view, pixels));
    // The encoder borrows the pixels for the length of the call. A bitmap target takes them over
    // instead, and the exchange leaves an empty bitmap here, so that they have one owner.
    if (!target) return savePicture(pixels, output);
    *target = std::exchange<MBITMAP>(pixels, {});
    return kOk;
}

}  // namespace ProjectEngine
