#pragma once

#include "Kv4Prj/layout/pages/layout_item.h"

// What a designer writes as a layout page's description: "3_2_L,Page" is the second style for three photos, for a left
// page, to be used as a whole.
struct tagLAYOUT_STYLE_PROP {
    int32_t photos = 0;
    int32_t style = 0;
    enum Side : int32_t { kAnySide = 0, kLeft = 1, kRight = 2 } side = kAnySide;
    bool wholePage = false;
};
tagLAYOUT_STYLE_PROP s_ParseLayoutStyle(const CQuvStringW& text);

CQuvStringW descriptionOf(ProjectEngine::IPage& page);
inline tagLAYOUT_STYLE_PROP styleOf(ProjectEngine::IPage& page) { return s_ParseLayoutStyle(descriptionOf(page)); }
