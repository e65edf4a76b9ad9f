#pragma once

#include "Kv4Prj/tools/tools.h"

class CBookDoAddImgFile : public KvObject<IDoToolBase> {
public:
    int32_t Do(uintptr_t, intptr_t, IKVUndoRedoNode**) override { return 0; }
    // All files into the page's empty cells, or none when there are too few. The photos that the page shows already are
    // appended to `shown`.
    static bool _TryFillEmptyCells(IKv4PrjPage* page, const std::vector<CQuvStringW>& files,
                                   std::vector<CQuvStringW>& shown);
};
