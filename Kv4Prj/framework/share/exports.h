#pragma once

// What the thumbnail and the share file have in common.

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/log.h"
#include "imagelib/components/component.h"

inline bool hasBookAndProducts(IKv4FrameWork& framework) {
    void *const book = framework.GetCurPrj(), *const products = framework.GetPrintService();
    if (!book || !products)
        ZEL_LOG(LogPriority::Error, kFrameworkTag, "m_pCurPrj = %p, m_pProdMgr = %p", book, products);
    return book && products;
}

inline ProjectEngine::ImageOutput heroFile(const char16_t* path) {
    return {.kind = ProjectEngine::kMediumFile, .format = kFormatJpeg, .quality = 85, .path = path};
}

// The photo that stands for the book is the first of these that can be read: only the first one on its first page, but
// in a lay-flat book, which needs no cover, any.
std::vector<CKVAutoPtr<ProjectEngine::IObject>> firstPhotosOf(IKv4Prj* project);
// False when there is none.
bool saveFirst(const std::vector<CKVAutoPtr<ProjectEngine::IObject>>& photos,
               const ProjectEngine::tagHeroImageInfo& images);
inline bool saveFirstPhoto(IKv4Prj* project, const ProjectEngine::tagHeroImageInfo& images) {
    return saveFirst(firstPhotosOf(project), images);
}
