/*
 * Brings a page or a container to its pixels in small steps. The first step after start turns the
 * request into jobs, each being work of the composer's own or a request to an item; stepRound then
 * goes through them, and reportRound tells the observers after each round. The first round takes
 * whatever data comes first, and later rounds carry on to high quality. Observers may restart or
 * cancel in the middle, so state is read again after every call that can reach them.
 */
#include "render/composer.h"

#include <utility>

#include "platform/android/log.h"

namespace DozezUveraEngine {
namespace {

constexpr int kVerbose = 2;

void logMissingQuality(CRenderObj& composer) {
    if (composer.GetType() == kPageObject)
        __android_log_print(
            kVerbose, "ZTPAE",
            "CPage::PrepareDoStep bad state, (!m_doStepInfo.bAllHQ && DRM_HQ_ONLY == m_request.drm)!!!!!!!!");
    else
        __android_log_print(kVerbose, "ZTPAE",
                            "CContainer::PrepareDoStep bad state, (dqrs != DQRS_HQ_READY && DRM_HQ_ONLY == "
                            "m_request.drm)!!!!! container = %p",
                            static_cast<void*>(&composer));
}

}  // namespace

// --- Requests

void Composer::start(const PixelRequest& request) {
    // Must come first, since it also clears m_request.
    CancelInternally();
    m_request = request;
}

bool Composer::repeat(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId) {
    // Only a fulfilled request with a current plan can be reported again without work. After a
    // lack of memory it is worth trying anew, so that is refused too.
    if (!region || !m_progress.fulfilled || m_request != PixelRequest{*region, mode, colorId} || lackedMemory() ||
        !isPlanCurrent())
        return false;
    m_progress.reportDue = true;
    // PrepareDoStep would otherwise answer kFinished before it came to the report.
    m_progress.finished = false;
    return true;
}

void Composer::restart() {
    m_progress = {};
    // Kept outside m_progress, so it survives the reset and tells stepItem that its job list is
    // gone.
    ++m_restarts;
}

void Composer::stop() {
    restart();
    m_request = {};
}

// A copy, so a loop over it does not depend on the list of children staying as it is.
std::vector<CRenderObj*> Composer::items() const { return {children().begin(), children().end()}; }

void Composer::CancelInternally() {
    const Locked locked(childrenLock());
    for (CRenderObj* item : items()) {
        const Locked itemLocked(item->lock());
        item->CancelInternally();
    }
    stop();
}

void Composer::Release() {
    const Locked locked(childrenLock());
    for (CRenderObj* item : items()) {
        const Locked itemLocked(item->lock());
        item->Release();
    }
    stop();
}

void Composer::OnObjOutputChanged(bool self, bool children) {
    // The request stays, so the next step plans again for the same region.
    restart();
    CRenderObj::OnObjOutputChanged(self, children);
}

int32_t Composer::IsReady(const _tagDATA_REGION* region, DataQuality quality, uint32_t) {
    return region && m_progress.fulfilled && contains(m_request.region, *region) &&
           (quality == DQ_FAST || m_progress.highQuality);
}

bool Composer::hasDelivered(const CRenderObj* item) const {
    return item && std::any_of(m_progress.jobs.begin(), m_progress.jobs.end(),
                               [item](const Job& job) { return job.item == item && job.asked && !job.failure; });
}

bool Composer::lackedMemory() const {
    // Asks the items in turn, so a lack deep inside the tree is seen at the top.
    return std::any_of(m_progress.jobs.begin(), m_progress.jobs.end(), [](const Job& job) {
        return job.failure == kNoMemory || (job.item && job.item->lackedMemory());
    });
}

// --- Steps

Result Composer::PrepareDoStep() {
    // A request without a colour id is no request; stop leaves it that way.
    if (!m_request.colorId || m_progress.finished) return kFinished;
    if (!m_progress.planned) {
        m_progress.jobs = plan();
        m_progress.planned = true;
        // With nothing to do there is no round to wait for.
        if (m_progress.jobs.empty()) stepRound();
    }
    return m_progress.reportDue ? reportRound() : stepRound();
}

Result Composer::stepRound() {
    const Locked locked(childrenLock());
    std::vector<Job>& jobs = m_progress.jobs;
    if (m_progress.next == jobs.size()) {
        m_progress.next = 0;
        ++m_progress.roundsDone;
        // The report waits for the next call, when this method no longer holds the children's
        // lock.
        m_progress.reportDue = true;
        return kOk;
    }
    Job& job = jobs[m_progress.next];
    if (job.work) {
        // Own work runs again in each round, because the items under it may have better data by
        // then. Once failed, it is not tried again.
        if (!job.failure) job.failure = job.work();
        job.isFinal = true;
    } else if (!job.isFinal && !stepItem(m_progress.next)) {
        return kOk;
    }
    ++m_progress.next;
    return kOk;
}

// True when the item's turn in this round is over.
bool Composer::stepItem(size_t index) {
    CRenderObj& item = *m_progress.jobs[index].item;
    // Copied, and the job is looked up by index later, because an observer called below may
    // replace the whole list and leave a reference dangling.
    const PixelRequest request = m_progress.jobs[index].request;
    const Locked locked(item.lock());
    const uint32_t restarts = m_restarts, reports = item.reportCount();
    const int round = m_progress.roundsDone;

    // The item is asked only on its first turn; after that it is just stepped.
    Result result = std::exchange(m_progress.jobs[index].asked, true) ? kOk : item.RequestInternally(request);
    if (result == kOk) result = item.PrepareDoStep();
    // An observer may also have stepped on by itself.
    if (restarts != m_restarts || index != m_progress.next || round != m_progress.roundsDone) return false;
    // In the first round an item's turn ends with its first report, so fast data of all items
    // comes before high quality of one. In later rounds it goes on until the item no longer
    // answers kOk.
    if (result == kOk && (round > 0 || item.reportCount() == reports)) return false;

    Job& job = m_progress.jobs[index];
    const auto has = [&](DataQuality quality) { return item.IsReady(&request.region, quality, request.colorId); };
    if (result != kOk && result != kFinished) {
        // An item that finished a request for high quality must have it; in other cases fast data
        // is enough for now.
        job.failure = result;
    } else if (!has(result == kFinished && request.wantsHigh() ? DQ_HIGH : DQ_FAST)) {
        if (request.mode == DRM_HQ_ONLY) logMissingQuality(*this);
        job.failure = kNotReady;
    }
    // A failed item is final too, so it cannot keep the page from finishing.
    job.isFinal = job.failure || has(DQ_HIGH);
    return true;
}

Result Composer::reportRound() {
    const std::vector<Job>& jobs = m_progress.jobs;
    // In the middle of the second round, the composer's own work may still stand on fast data.
    m_progress.highQuality =
        m_progress.next == 0 && std::all_of(jobs.begin(), jobs.end(), [](const Job& job) { return job.isFinal; });
    m_progress.finished = m_progress.highQuality || !m_request.wantsHigh();
    m_progress.fulfilled = true;
    m_progress.reportDue = false;
    // Comes last, as an observer may cancel or restart here; the line below therefore reads the
    // request and the progress afresh.
    report();
    return !m_request.colorId || m_progress.finished ? kFinished : kOk;
}

// --- Children

Result Composer::addContainer(IContainer* container) {
    CRenderObj* const child = objectOf(container);
    ZEL_TRY(InsertChild(child, INT32_MAX));
    if (child) child->SetLimitWithinParent(false);
    return kOk;
}

Result Composer::paintChildren(const Patch& canvas, DataQuality quality) {
    const Locked locked(childrenLock());
    MBITMAP bitmap = canvas.bitmap();
    Result result = kOk;
    for (CRenderObj* child : children()) {
        const Locked childLocked(child->lock());
        // Items that failed or were never asked are left out. A lack of memory is passed on, but
        // the remaining children are still painted.
        if (hasDelivered(child) && child->Get(&canvas.place, &bitmap, quality) == kNoMemory) result = kNoMemory;
    }
    return result;
}

}  // namespace DozezUveraEngine
