#pragma once

#include "Kv4Prj/framework/access.h"

// A canvas book has photos on its first cover page and on its last.
bool isCanvasBook(IKv4BookPrj& book);
// Those of the first cover page, then those of a canvas book's last.
Cells coverCellsOf(IKv4BookPrj& book);
// False when the photo is not on the list.
bool takeOnce(std::vector<CQuvStringW>& list, const CQuvStringW& photo);
// A photo that cannot be read would leave the cover blank. Answers how many can.
size_t moveReadableFirst(IKvBookModuleInternal& module, std::vector<CQuvStringW>& photos);

// For whoever fills a book: what comes back needs a place inside.
//
// The cells for which `isFree` holds take the first photos of the list. The others keep theirs, and these leave the
// list as well, so that no photo stands both on the cover and inside.
using CellRule = bool (*)(IKvPrjObjBase& cell);
void fillCover(IKvBookModuleInternal& module, IKv4BookPrj& book, std::vector<CQuvStringW>& photos, CellRule isFree);
bool showsSample(IKvPrjObjBase& cell);

// For filling the book anew: a photo that the cover repeats from inside is listed once.
std::vector<CQuvStringW> photosToPlace(IKv4BookPrj& book);
