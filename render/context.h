/*
 * Holds a document's shared settings and handles, which Init() has to create before the accessors
 * can hand them out.
 */
#pragma once

#include "imagelib/components/component.h"
#include "render/render.h"
#include "render/scheduler.h"

struct MERGEENGINE;

namespace DozezUveraEngine {

// What all objects of one document share. It is set up by one thread before they are used.
class CGlobalContext final : public IPAContext {
public:
    // Only stores the memory handle. Creating the rest can fail, which Init() can report and a
    // constructor cannot.
    explicit CGlobalContext(MMemContext memory) : m_memory(memory) {}
    // The destructor destroys the handles, so a copy would destroy them a second time.
    CGlobalContext(const CGlobalContext&) = delete;
    CGlobalContext& operator=(const CGlobalContext&) = delete;
    ~CGlobalContext();
    Result Init();

    Result SetChildrenDeletion(bool on) override;
    bool GetChildrenDeletion() override { return m_childrenDeletion; }
    MMemContext GetMemContext() override { return m_memory; }
    int32_t GetPageCacheNum() override { return m_pageCacheCount; }
    Result SetPageCacheNum(int32_t count) override;
    Result SetITextRendererFactory(TextEngine::ITextRendererFactory* factory) override;
    TextEngine::ITextRendererFactory* GetITextRendererFactory() override { return m_textRenderers; }

    MMemContext memory() const { return m_memory; }
    ZMCMHandle components() const { return m_components; }
    const MERGEENGINE* mergeEngine() const { return m_mergeEngine; }
    CTaskMgr& tasks() { return m_tasks; }

private:
    const MMemContext m_memory;
    bool m_childrenDeletion = false;
    int32_t m_pageCacheCount = 6;
    // Borrowed: the destructor does not delete it, so its owner has to keep it alive while it is
    // in use.
    TextEngine::ITextRendererFactory* m_textRenderers = nullptr;
    // Null until Init() has made it, which the destructor checks.
    ZMCMHandle m_components = nullptr;
    MERGEENGINE* m_mergeEngine = nullptr;
    CTaskMgr m_tasks;
};

}  // namespace DozezUveraEngine
