/*
 * Prepares a page in the background and paints it when it is read. Request queues a task whose
 * steps run the jobs from plan(): first the page mask, then the children. Get paints the padding
 * and the children over it into the caller's bitmap. The task refers to the page, so it must leave
 * the queue before the page is destroyed. Apart from this, a page carries output data between
 * files.
 */
#include "render/page.h"

#include "platform/new_file.h"
#include "render/album.h"

namespace DozezUveraEngine {
namespace {

class CTaskPreparePageDataBmp final : public CTask {
public:
    explicit CTaskPreparePageDataBmp(CPage& page) : CTask(kPriority), m_page(page) {}

private:
    static constexpr uint32_t kPriority = 600;  // somebody waits for a page
    Result DoStep() override { return m_page.PrepareDoStep(); }
    CPage& m_page;
};

}  // namespace

CPage::~CPage() {
    dropTask();
    if (m_owner) m_owner->forget(*this);
}

int32_t CPage::GetPageIndex() { return m_owner ? m_owner->GetPageIndex(this) : -1; }

// The padding is painted when the page is read, so nothing that is prepared goes stale.
Result CPage::SetPadding(bool enable, uint32_t color) {
    m_padding = enable ? std::optional(color) : std::nullopt;
    return kOk;
}

Result CPage::InsertContainer(IContainer* container, int32_t index) { return InsertChild(objectOf(container), index); }

Result CPage::RemoveContainer(IContainer* container) {
    RemoveChild(objectOf(container));
    return kOk;
}

// --- Requests

Result CPage::Request(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId) {
    // A repeated request keeps what is there, but still gets a new task.
    if (!repeat(region, mode, colorId)) ZEL_TRY(Composer::Request(region, mode, colorId));
    // The old task has to leave the queue before m_task is replaced, or nothing here could remove
    // it any more.
    dropTask();
    m_task = std::make_shared<CTaskPreparePageDataBmp>(*this);
    context().tasks().AddTask(m_task);
    if (m_owner) m_owner->Activate(*this);
    return kOk;
}

Result CPage::RequestInternally(const PixelRequest& request) {
    // Containers are merged in 24 bits only.
    const bool canFill = children().Count() ? is24Bit(request.colorId) : IsSupported(request.colorId);
    if (!canFill || request.maskColorId) return kUnsupported;
    if (isEmpty(request.region)) return kBadArgument;
    start(request);
    return kOk;
}

void CPage::dropTask() {
    if (m_task) context().tasks().RemoveTask(m_task.get());
    m_task = nullptr;
}

void CPage::CancelInternally() {
    // The task goes first, so that it asks for no more steps of a cancelled request.
    dropTask();
    Composer::CancelInternally();
}

void CPage::Release() {
    dropTask();
    restartAncestors();
    Composer::Release();
    m_pageMask.reset();
    if (m_owner) m_owner->Deactivate(*this);
}

int32_t CPage::IsReady(const _tagDATA_REGION* region, DataQuality quality, uint32_t colorId) {
    // The color must be the requested one, even where another could be supported.
    return colorId == request().colorId && Composer::IsReady(region, quality, colorId);
}

std::vector<Composer::Job> CPage::plan() {
    // This job has no child, only work. PreparePageMask decides when it runs whether a mask is
    // needed.
    std::vector<Job> jobs = {{.work = [this] { return PreparePageMask(); }}};
    for (CRenderObj* child : children()) jobs.push_back({child, request()});
    return jobs;
}

// --- Painting

bool CPage::needsPageMask() {
    const _tagMATRIX matrix = toContext();
    // An upright page fills its bounding box, so its padding is a plain fill. Only a turned or
    // sheared one leaves corners that the mask must keep free.
    return m_padding && CMatrix::IsRotated(&matrix) && !isEmpty(intersect(boundingBox(), request().region));
}

Result CPage::PreparePageMask() {
    // The same lock is held in paintPadding, so a mask is not replaced while it is being painted
    // with.
    const Locked locked(m_pageMaskLock);
    // Dropped before the test, so that no old mask outlives the need for it.
    m_pageMask.reset();
    if (!needsPageMask()) return kOk;
    ZEL_TRY(m_pageMask.allocate(kColorCoverage, intersect(boundingBox(), request().region)));
    outline().draw(m_pageMask);
    return kOk;
}

Result CPage::paintPadding(const Patch& canvas) {
    if (!m_padding || !canvas) return kOk;
    if (!needsPageMask()) return fill(context().components(), canvas, *m_padding);
    const Locked locked(m_pageMaskLock);
    return paintColor(context().components(), context().mergeEngine(), canvas, *m_padding, m_pageMask, 255);
}

Result CPage::Get(const _tagDATA_REGION* region, MBITMAP* bitmap, DataQuality quality) {
    const Patch canvas = region ? Patch::of(bitmap, *region) : Patch{};
    if (!canvas || !IsReady(region, quality, canvas.colorId)) return kBadArgument;
    const Patch onPage = canvas.part(boundingBox());
    ZEL_TRY(paintPadding(onPage));
    // The containers of a sub-page may stick out of it.
    if (parent() || onPage) ZEL_TRY(paintChildren(parent() ? canvas : onPage, quality));
    // Asked after painting: with kNoMemory the canvas already holds what could be painted.
    return lackedMemory() ? kNoMemory : kOk;
}

// --- Output data

Result CPage::ReadPageOutputData(const char* path) {
    // Dropped first, so that after a failure the page has no output data rather than the former.
    m_output = nullptr;
    const OwnedStreamHandle file(MStreamOpenFromFileS(path, kOpenToRead));
    if (!file) return kOpenFailed;
    // An empty file is a success without data; writing then gives kNotImplemented.
    if (MStreamGetSize(file.get()) == 0) return kOk;
    m_output = copyIntoMemory(file.get());
    return m_output ? kOk : kReadFailed;
}

Result CPage::WritePageOutputData(const char* path) {
    if (!m_output) return kNotImplemented;
    if (!path) return kOpenFailed;
    NewFile file(path);
    if (!file.stream()) return kOpenFailed;
    // commit() is reached only after the whole stream has been copied.
    return copyWholeStream(m_output.get(), file.stream()) && file.commit() ? kOk : kWriteFailed;
}

}  // namespace DozezUveraEngine
