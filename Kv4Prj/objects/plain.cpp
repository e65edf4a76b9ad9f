// The plain object: as a rule a photo cell.

#include "Kv4Prj/objects/kinds.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

// A designer's picture keeps its ways until a photo takes its place.
int32_t CKvPrjObj::SetLayerFileName(const char16_t* path, int32_t) {
    const int32_t changed = CKvObjPropImp::SetLayerFileName(path);
    // The mark follows a change that succeeded, so IsUserImg judges the object as it stands with
    // the new file.
    if (changed && IsUserImg()) PH::MarkAsUserPhoto(PH::GetLayer(GetPeObj()));
    return changed;
}

int32_t CKvPrjObj::IsUserImg() {
    IObject* object = GetPeObj();
    // The layer test comes first: the object is dereferenced only once a layer was found.
    if (!PH::GetLayer(object) || !object->IsEnable() || !object->IsVisible()) return 0;
    // Here the letter case counts.
    for (const char* decoration : {"cl", "bg", "fr", "sp", "ri", "st", "cu", "br"})
        if (CKV4StrTool::Equal(object->GetIdentifier(), decoration)) return 0;
    // The names above must match as a whole, this one as a beginning. So "bg" is a decoration, but
    // "bg1" is not.
    return !nameBegins(object, "ab2fr");
}

int32_t CKvPrjObj::IsUserImgDemo() {
    const CQuvStringW file = layerFileOf(*this);
    return GetPeObj() && (file.IsEmpty() || CKvPath::IsUserImgDemo(file)) && !hasOwnPhoto(GetPeObj());
}

int32_t CKvPrjObj::IsSampleImg() {
    const CQuvStringW file = layerFileOf(*this);
    const size_t slash = file.View().rfind(u'/');
    if (slash == std::u16string_view::npos) return 0;
    // The slash stays, and the picture must lie directly in the folder: "x/y/a.jpg" gives "x/y/",
    // and "x/y/z/a.jpg" does not match that.
    const CQuvStringW folder(file.View().substr(0, slash + 1));
    return CKV4StrTool::EqualI(folder, CKvPath::GetImagesPath(true)) ||
           CKV4StrTool::EqualI(folder, CKvPath::GetShareImagesPath(true));
}

int32_t CKvPrjObj::GetImgOrgSize(__tag_size& size) {
    ILayer* layer = PH::GetLayer(GetPeObj());
    return layer && layer->GetOriginSize(&size);
}
