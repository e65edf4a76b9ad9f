// The photos and texts of a page, at any depth.

#include <algorithm>

#include "Kv4Prj/book/page/plain_page.h"

using namespace ProjectEngine;

namespace {

// Appends to the list and answers how many were added, not the list's size. The test runs once per
// object, which lets queryCells collect frames on the side. Objects kept get a reference of their
// own, since the working list holds its own.
template <class Test>
int32_t queryWhere(IKv4PrjPage& page, KvObjectList& objects, Test wanted) {
    const int32_t before = countOf(objects);
    HeldObjects all;
    KVPRJ::QueryObjsRecursive(&page, all, true);
    for (IKvPrjObjBase* object : all)
        if (wanted(*object)) objects.push_back(share(object).Detach());
    return countOf(objects) - before;
}

// Pages that count as empty go without a question.
bool isWritten(IKvPrjObjBase* object) {
    auto* const text = as<IKvPrjObjText>(object);
    CQuvStringW words;
    // Text that nobody edited leaves words empty, so a template's sample text does not count as
    // written.
    if (text && text->IsTextEdited()) text->GetText(words);
    return !words.IsEmpty();
}

CQuvStringW originalFileOf(IKvPrjObjBase& object) {
    CQuvStringW file;
    object.GetLayerOriFileName(file);
    return file;
}

}  // namespace

// Works in two passes: first the objects that qualify themselves, then the cells inside plain
// objects. Waiting with the second pass lets it check against the complete first one.
int32_t CKv4PrjPage::queryCells(KvObjectList& objects, bool withTexts) {
    const int32_t before = countOf(objects);
    std::vector<IObject*> nested;
    queryWhere(*this, objects, [&](IKvPrjObjBase& object) {
        if (object.IsUserImg() || (withTexts && isKind(&object, kKindText))) return true;
        if (isKind(&object, kKindPlain)) object.IsMoreCell(nested);
        return false;
    });
    for (IObject* object : nested) {
        // Every child of a frame stands for that frame. Listed twice, its second photo would replace the first.
        auto cell = wrapOuter(object);
        // Compares the underlying objects, not the wrappers around them.
        const auto isSame = [&](IKvPrjObjBase* listed) { return listed->GetPeObj() == cell->GetPeObj(); };
        // The search starts at before, so entries the caller already had do not hide a cell. The
        // iterators are taken afresh each round because push_back can invalidate them.
        if (cell->IsUserImg() && std::none_of(objects.begin() + before, objects.end(), isSame))
            objects.push_back(cell.Detach());
    }
    return countOf(objects) - before;
}

int32_t CKv4PrjPage::QueryTxtObjs(KvObjectList& objects) {
    return queryWhere(*this, objects, [](IKvPrjObjBase& object) { return isKind(&object, kKindText); });
}

int32_t CKv4PrjPage::QueryOriginImgObjs(KvObjectList& objects) {
    return queryWhere(*this, objects, [](IKvPrjObjBase& object) { return !originalFileOf(object).IsEmpty(); });
}

int32_t CKv4PrjPage::GetUserImgFiles(std::vector<CQuvStringW>& files) {
    HeldObjects cells;
    QueryUserImgObjs(cells);
    for (IKvPrjObjBase* cell : cells)
        if (whosePicture(*cell) == PictureOf::User) files.push_back(layerFileOf(*cell));
    // Answers the size of the whole list, including names that were in it before.
    return countOf(files);
}

int32_t CKv4PrjPage::GetOriginImgFiles(std::vector<CQuvStringW>& files) {
    HeldObjects edited;
    QueryOriginImgObjs(edited);
    for (IKvPrjObjBase* object : edited) files.push_back(originalFileOf(*object));
    return countOf(files);
}

int32_t CKv4PrjPage::IsPageEmpty(int32_t) {
    HeldObjects cells, texts;
    QueryUserImgObjs(cells);
    QueryTxtObjs(texts);
    // A page with neither cells nor texts is empty as well. A designer's picture does not fill a
    // page.
    return std::ranges::all_of(cells, [](IKvPrjObjBase* cell) { return whosePicture(*cell) != PictureOf::User; }) &&
           std::ranges::none_of(texts, isWritten);
}

int32_t CKv4PrjPage::CopyImgAndText(IKv4PrjPage* source) {
    if (!source) return 0;
    const auto hasPhoto = [](const auto& cell) { return whosePicture(*cell) == PictureOf::User; };
    // Cells are matched by position, so both pages need the same number of them. All checks come
    // before the first change, and a refusal leaves the target as it was.
    const Cells from = openCellsOf(*source), to = openCellsOf(*this);
    // A photo in a cell that takes none now would stay behind.
    const bool areAll = std::ranges::count_if(from, hasPhoto) == std::ssize(photosOf(*source));
    // If the source has 3 photos and one sits in a cell that is not open, 2 differs from 3 and
    // nothing is copied.
    if (from.empty() || from.size() != to.size() || !areAll) return 0;
    for (size_t i = 0; i < from.size(); ++i)
        if (hasPhoto(from[i]) || whosePicture(*to[i]) != PictureOf::Designer)
            to[i]->SetLayerFileName(photoToCopy(*from[i]));
    return 1;
}
