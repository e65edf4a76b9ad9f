// A page's paper and design sizes.

#include "Kv4Prj/helpers/helpers.h"

using namespace ProjectEngine;

// Keeps the list of design sizes that a page holds for each scaling mode. Every access goes
// through one tagPDSParam record, which names the mode, a count and a pointer to the sizes. Single
// sizes are passed by address for the length of the call, and whole lists go through a vector.
void PH::InitPaperInfo(int32_t width, int32_t height, tagPaperInfo_v2& paper) {
    paper.width = width;
    paper.height = height;
    paper.layout = {0, 0, width, height};
}

bool PH::SetCurPaperAsDesign(IPage* page) {
    const LocksLifted free(page);
    return page && InsertDesignSize(page, paperSizeOf(*page), page->GetScalableMode());
}

void PH::SetCurPaperAsDesign(IProject* project) {
    // The page's answer is dropped, so a page that takes no size does not stop the rest.
    for (int32_t i = 0; project && i < project->GetPageCount(); ++i) SetCurPaperAsDesign(GetSubPage(project, i));
}

bool PH::InsertDesignSize(IPage* page, __tag_size size, ScalMode list) {
    const tagPDSParam one{.mode = list, .count = 1, .sizes = &size};
    return page && page->InsertDesignSize(&one);
}

bool PH::RemoveDesignSize(IPage* page, __tag_size size, ScalMode list) {
    const tagPDSParam one{.mode = list, .count = 1, .sizes = &size};
    return page && page->RemoveDesignSize(&one);
}

void PH::RemoveAllDesignSize(IPage* page) {
    std::vector<__tag_size> sizes;
    if (!page || !GetPageDesignSize(page, page->GetScalableMode(), sizes)) return;
    const tagPDSParam all{.mode = page->GetScalableMode(), .count = countOf(sizes), .sizes = sizes.data()};
    page->RemoveDesignSize(&all);
}

int32_t PH::GetPageDesignSize(IPage* page, ScalMode list, std::vector<__tag_size>& sizes) {
    tagPDSParam all{.mode = list};
    // This first call has no buffer and only learns the count.
    if (!page || page->GetDesignSizeInfo(&all) < 1) return 0;
    const size_t before = sizes.size();
    sizes.resize(before + all.count);
    // Taken after the resize, which may move the vector. With 2 sizes there and 3 new ones,
    // writing starts at index 2.
    all.sizes = &sizes[before];
    return page->GetDesignSizeInfo(&all);
}

bool PH::CalPageMinMaxRatio(IPage* page, double& min, double& max) {
    std::vector<__tag_size> sizes;
    GetPageDesignSize(page, kScaleHorizontal, sizes);
    // Appends, so the ratios span both lists.
    GetPageDesignSize(page, kScaleVertical, sizes);
    return RT::CalMinMaxRatio(sizes, min, max);
}
