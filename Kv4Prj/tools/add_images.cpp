/*
 * Places a batch of user photos in the demo cells of one page; the placing is static and needs no
 * tool object.
 */
#include "Kv4Prj/tools/add_images.h"

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/objects/objects.h"

bool CBookDoAddImgFile::_TryFillEmptyCells(IKv4PrjPage* page, const std::vector<CQuvStringW>& files,
                                           std::vector<CQuvStringW>& shown) {
    if (!page || files.empty()) return false;
    Cells empty;
    for (const auto& cell : cellsOf(*page)) {
        if (cell->GetType() == kKindBackground) continue;
        if (cell->IsUserImgDemo())
            empty.push_back(cell);
        else
            cell->GetLayerFileName(shown.emplace_back());
    }
    // Comes before the first write, so a page with too few cells keeps its pictures; `shown` has
    // already grown by then.
    if (empty.size() < files.size()) return false;
    for (size_t index = 0; index < files.size(); ++index) showUserPhoto(*empty[index], files[index]);
    return true;
}

IDoToolBase* createAddImagesTool(IKvBookModuleInternal*) { return new CBookDoAddImgFile; }
