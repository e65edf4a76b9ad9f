// What a project says about, and does to, the photos and texts on its pages.

#include "Kv4Prj/book/project/plain_project.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

bool isVideo(const CQuvStringW& file) {
    constexpr int32_t kExtensionUnits = 4;
    // A name of four units or fewer has no room for both a stem and an extension, and a shorter
    // one would put the pointer below before its start. For "a.mp4", five units long, the pointer
    // stands at unit 1.
    if (file.GetLength() <= kExtensionUnits) return false;
    const char16_t* end = file.View().data() + file.GetLength() - kExtensionUnits;
    return CKV4StrTool::EqualI(end, u".mov") || CKV4StrTool::EqualI(end, u".m4v") || CKV4StrTool::EqualI(end, u".mp4");
}

void replacePlaceholders(IKv4PrjPage& page, const CQuvStringW& title, const CQuvStringW& body) {
    HeldObjects texts;
    page.QueryTxtObjs(texts);
    for (IKvPrjObjBase* text : texts) {
        IObject* object = text->GetPeObj();
        // Text that is no longer a placeholder is left alone.
        if (!object || !object->BePlaceholder()) continue;
        const CQuvStringW& sample = isNamed(*object, "title") ? title : body;
        // An empty default leaves the template's own sample in place. Every placeholder not named
        // "title" takes the body text.
        if (!sample.IsEmpty()) as<IKvPrjObjText>(text)->SetPlaceholderText(sample);
    }
}

}  // namespace

// The path is written only together with a found photo. A null answer leaves it as the caller had
// it.
IObject* CKv4Project::FindFirstUserImage(CQuvStringW& path) {
    const auto page = adopt(QueryKvPage(0));
    if (!page) return nullptr;
    HeldObjects cells;
    page->QueryUserImgObjs(cells);
    for (IKvPrjObjBase* cell : cells) {
        const CQuvStringW file = layerFileOf(*cell);
        // Pictures that are not the user's are passed over, and so are videos; the search goes on
        // with the next cell.
        if (whosePicture(*cell) != PictureOf::User || isVideo(file)) continue;
        path = file;
        return cell->GetUserImgObj();
    }
    return nullptr;
}

int32_t CKv4Project::GetUserImgFiles(std::vector<CQuvStringW>& files, int32_t which) {
    // The list may already hold files of the caller's. With 3 before and 8 after, the answer is 5.
    const int32_t before = countOf(files);
    forEachPage(*this, [&](IKv4PrjPage& page) {
        page.GetUserImgFiles(files);
        // The originals of a page follow its shown photos directly, before the next page's files,
        // so the list is not split into two blocks.
        if (which == kShownAndOriginalPhotos) page.GetOriginImgFiles(files);
    });
    return countOf(files) - before;
}

int32_t CKv4Project::ReplaceDefText() {
    IKv4FrameWork* framework = GetAppFrameWork();
    // Without a framework there is neither a language nor a default text, and the placeholders
    // stay as they are.
    if (!framework) return 0;
    CQuvStringW language, title, body;
    framework->GetUILanguageStr(language);
    // The templates' own texts are English.
    if (language.IsEmpty() || CKV4StrTool::EqualI(language, u"en")) return 0;
    framework->GetTextDefStr(title, body);
    forEachPage(*this, [&](IKv4PrjPage& page) { replacePlaceholders(page, title, body); });
    return 0;
}
