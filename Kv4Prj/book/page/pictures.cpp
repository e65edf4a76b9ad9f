// Photos of the user, and pictures that came with the design.

#include "Kv4Prj/book/inside.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

constexpr char16_t kDesignersPictureKey[] = u"DesignersPicture";

// Books that were saved before designs were noted have their samples from there.
bool liesWithTheme(IObject* cell, const CQuvStringW& file) {
    IProject* book = PH::GetPrj(PH::GetPage(cell));
    const CQuvStringW theme = CPEPropertyWrapper(book).GetPropertyText(u"TemplatePath");
    const size_t slash = theme.View().rfind(u'/');
    return slash != std::u16string_view::npos && file.View().starts_with(theme.View().substr(0, slash + 1));
}

}  // namespace

// The mark alone doesn't tell: a photo that lies where a sample was may have none in a book that was saved earlier.
PictureOf whosePicture(IKvPrjObjBase& cell) {
    if (cell.IsUserImgDemo()) return PictureOf::Nobody;
    const CQuvStringW file = layerFileOf(cell);
    ILayer* layer = PH::GetLayer(cell.GetUserImgObj());
    if (!layer || layer->IsUserImage()) return PictureOf::User;
    const bool isNoted = CKV4StrTool::EqualI(cell.GetPropString(kDesignersPictureKey), PathFindFileName(file));
    return isNoted || liesWithTheme(cell, file) ? PictureOf::Designer : PictureOf::User;
}

void noteDesignersPictures(IKv4Prj& design) {
    forEachPage(design, [](IKv4PrjPage& page) {
        for (const auto& cell : cellsOf(page))
            if (!cell->IsUserImgDemo()) cell->SetPropString(kDesignersPictureKey, PathFindFileName(layerFileOf(*cell)));
    });
}
