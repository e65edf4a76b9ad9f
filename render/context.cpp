/*
 * Sets up and takes down what a document's objects share: the registry of image codecs, the
 * settings stored in it and the merge engine.
 */
#include "render/context.h"

#include "imagelib/components/manager.h"
#include "imagelib/jpeg/jpeg.h"
#include "render/pixels/transform.h"

namespace DozezUveraEngine {

CGlobalContext::~CGlobalContext() {
    // Tasks go first, so that none is left to use the components or the engine destroyed below.
    m_tasks.RemoveAllTasks();
    if (m_components) ZMCM_Destroy(m_components);
    CTransform::UninitMergeEngine(m_mergeEngine);
}

// Stops at the first failure and leaves what exists by then to the destructor. The registry has to
// come first, since the codecs and settings are put into it.
Result CGlobalContext::Init() {
    ZEL_TRY(ZMCM_Create(m_memory, &m_components));
    const auto add = [this](uint32_t id, uint32_t type, uint32_t subtype, MComponentCreate create) {
        return ZMCM_RegisterEx(m_components, id, type, subtype, kPriorityBuiltIn, create);
    };
    ZEL_TRY(add(kJpegDecoder, kTypeDecoder, kSubtypeJpeg, MDecoder_ZJL2Create));
    ZEL_TRY(add(kPngDecoder, kTypeDecoder, kSubtypePng, MDecoder_PNGCreate2));
    ZEL_TRY(add(kJpegEncoder, kTypeEncoder, kSubtypeJpeg, MEncoder_ZJL2Create));
    constexpr uint32_t kOn = 1;
    ZEL_TRY(ZMCM_SetGlobalData(m_components, kSharedJpegKeepChroma, &kOn, sizeof kOn));
    // The last pages keep their photos open, and each notes every so many blocks where they lie in its file.
    constexpr uint32_t kBlocksBetweenNotes = 32;
    ZEL_TRY(ZMCM_SetGlobalData(m_components, kSharedEditorIndexInterval, &kBlocksBetweenNotes, sizeof(uint32_t)));
    return CTransform::InitMergeEngine(&m_mergeEngine);
}

Result CGlobalContext::SetChildrenDeletion(bool on) {
    m_childrenDeletion = on;
    return kOk;
}

Result CGlobalContext::SetPageCacheNum(int32_t count) {
    // At least one page must fit the cache, so 0 and negative counts are refused and the old count
    // stays.
    if (count < 1) return kBadArgument;
    m_pageCacheCount = count;
    return kOk;
}

Result CGlobalContext::SetITextRendererFactory(TextEngine::ITextRendererFactory* factory) {
    m_textRenderers = factory;
    return kOk;
}

}  // namespace DozezUveraEngine
