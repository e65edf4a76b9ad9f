#pragma once

#include "Kv4Prj/framework/access.h"

// A canvas book has photos on its first cover page and on its last.
bool isCanvasBook(IKv4BookPrj& book);
// Those of the first cover page, then those of a canvas book's last.
Cells coverCellsOf(IKv4BookPrj& book);
// A photo that cannot be read would leave the cover blank. Answers how many can.
size_t moveReadableFirst(IKvBookModuleInternal& module, std::vector<CQuvStringW>& photos);
