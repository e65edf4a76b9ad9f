/*
 * Composes containers over an optional padding colour, leaving the layering to Composer and adding
 * what only a whole page needs. It hands its work to Composer through plan(), and isPlanCurrent()
 * tells whether the mask that a turned page needs for its padding is there. Padding, mask, task
 * and output stream are state of the one page, and the mask has a lock of its own.
 */
#pragma once

#include <optional>

#include "imagelib/components/component.h"
#include "render/composer.h"
#include "render/sources/stream_handle.h"

namespace DozezUveraEngine {

class CDozezUvera;

// The root of a scene, or what a container shows in place of a layer: a padding colour and containers on it.
class CPage final : public Composer, public virtual IPage {
public:
    explicit CPage(CGlobalContext& context) : Composer(context) {}
    // Owner, task, page mask and output stream are left out, so a copy starts with none of them
    // and belongs to nobody until SetOwner is called.
    CPage(const CPage& other) : Composer(other), m_padding(other.m_padding), m_outputFormat(other.m_outputFormat) {}
    ~CPage() override;

    bool IsSupported(uint32_t colorId) override { return isImageColor(colorId); }
    int32_t IsReady(const _tagDATA_REGION* region, DataQuality quality, uint32_t colorId) override;
    using Composer::Request;
    Result Request(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId) override;
    Result Get(const _tagDATA_REGION* region, MBITMAP* bitmap, DataQuality quality) override;
    ObjectType GetType() override { return kPageObject; }

    int32_t GetPageIndex() override;
    Result SetPadding(bool enable, uint32_t color) override;
    Result AddContainer(IContainer* container) override { return addContainer(container); }
    Result RemoveContainer(IContainer* container) override;
    Result InsertContainer(IContainer* container, int32_t index) override;
    Result SetPageOutputRegion(const _tagDATA_REGION*) override { return kNotImplemented; }
    Result SetPageOutputFileFormat(uint32_t format) override { return give(&m_outputFormat, format); }
    Result WritePageOutputData(const char* path) override;
    Result ReadPageOutputData(const char* path) override;

    Result RequestInternally(const PixelRequest& request) override;
    void CancelInternally() override;
    void Release() override;

    CDozezUvera* owner() const { return m_owner; }
    void SetOwner(CDozezUvera* owner) { m_owner = owner; }

private:
    std::vector<Job> plan() override;
    // Without a need for the mask there is nothing that could be out of date. With one, the plan
    // counts as current only once m_pageMask is filled.
    bool isPlanCurrent() override { return !needsPageMask() || m_pageMask; }
    void dropTask();

    bool needsPageMask();
    Result PreparePageMask();
    Result paintPadding(const Patch& canvas);

    CDozezUvera* m_owner = nullptr;
    // Empty means no padding, which a plain number could not say, as 0 is a colour too.
    std::optional<uint32_t> m_padding;
    std::shared_ptr<CTask> m_task;
    OwnedPatch m_pageMask;  // of a turned page, for its padding
    Mutex m_pageMaskLock;
    uint32_t m_outputFormat = kFormatJpeg;
    OwnedStreamHandle m_output;
};

}  // namespace DozezUveraEngine
