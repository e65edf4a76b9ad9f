#pragma once

#include <functional>

#include "render/render_object.h"

namespace DozezUveraEngine {

// What pages and containers share: their pixels are made of those of their items, in rounds.
//
// The first round asks each item and steps it until it reports; then the composer reports. When fast data were asked
// for first and some are not of high quality yet, a second round steps those items to their end, and it reports again.
// What fails is passed over, and counts as done until a request is prepared anew: so every request comes to an end.
class Composer : public CRenderObj {
public:
    int32_t IsReady(const _tagDATA_REGION* region, DataQuality quality, uint32_t colorId) override;
    Result PrepareDoStep() final;

    void CancelInternally() override;
    void Release() override;
    void OnObjOutputChanged(bool self, bool children) override;
    bool lackedMemory() const final;

protected:
    using CRenderObj::CRenderObj;
    Composer(const Composer& other) : CRenderObj(other) {}

    // An item to ask and to step, or work of the composer's own that is done in one step of each round.
    struct Job {
        CRenderObj* item = nullptr;
        PixelRequest request = {};
        std::function<Result()> work = {};

        bool asked = false;
        bool isFinal = false;  // of high quality, or failed
        Result failure = kOk;
    };

    // The jobs for the request, in their order.
    virtual std::vector<Job> plan() = 0;
    // Whether a new plan would be the old one. What lies above can change without a word.
    virtual bool isPlanCurrent() = 0;
    // All whose parent this is.
    virtual std::vector<CRenderObj*> items() const;

    // Takes a request from outside that is fulfilled already, so that the next step only reports it again.
    bool repeat(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId);
    void start(const PixelRequest& request);
    void restart() final;
    // Forgets the request too.
    void stop();
    const PixelRequest& request() const { return m_request; }
    // Whether the item was asked, and has not failed.
    bool hasDelivered(const CRenderObj* item) const;

    // On top of the others, and free to stick out of this object.
    Result addContainer(IContainer* container);
    // 4 when one of them lacked memory; what else fails is left out.
    Result paintChildren(const Patch& canvas, DataQuality quality);

private:
    struct Progress {
        bool planned = false;
        std::vector<Job> jobs;
        size_t next = 0;
        int roundsDone = 0;
        bool fulfilled = false;  // has reported at least once
        bool highQuality = false;
        bool reportDue = false;
        bool finished = false;
    };

    Result stepRound();
    bool stepItem(size_t index);
    Result reportRound();

    PixelRequest m_request;
    Progress m_progress;
    // An observer may start everything anew in the middle of a step. Whoever finds this changed leaves at once.
    uint32_t m_restarts = 0;
};

}  // namespace DozezUveraEngine
