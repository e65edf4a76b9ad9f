// A project's state in a package of tagged records, for another project to take.

#include <string>

#include "Kv4Prj/book/project/plain_project.h"
#include "foundation/tag_data.h"

using namespace ProjectEngine;

namespace {

// Carries a project's state to another project in a package of records told apart by tag and
// index. BackupProjectData appends the groups asked for and RestoreProjectData reads them back, so
// both must agree on the tag and the kind of value. The first three tags belong to the document
// and the others to members of the project. Both directions do nothing without a document,
// whichever groups are asked for. A list is one tag with the position as index, and a single value
// sits at index 0.
enum Tag : uint16_t {
    kTagUserData = 1,
    kTagProperties = 2,
    kTagDescription = 3,
    kTagCurrentPage = 256,
    kTagProjectFile = 257,
    kTagDocumentFile = 258,
    kTagDirty = 259,
    kTagFlags = 260,
    kTagCreated = 261,
    kTagTitleSync = 262,
    kTagAutoClear = 263,
    kTagSortedPapers = 264,
    kTagThemePapers = 265,
    kTagPageThemes = 266,
    kTagPaperArrangement = 267,
};

void putText(CTagPackageData& package, Tag tag, const char16_t* text, int32_t index = 0) {
    package.AppendTagData(tag, text, index);
}

CQuvStringW takeText(const CTagPackageData& package, Tag tag, int32_t index = 0) {
    // Called without a buffer, GetTagData tells the size in bytes, and a unit takes two: 12 bytes
    // are 6 units. Nothing stored gives less than one unit and so an empty text.
    const int32_t units = package.GetTagData(tag, static_cast<char16_t*>(nullptr), 0, index) / 2;
    if (units < 1) return {};
    std::u16string text(units, u'\0');
    package.GetTagData(tag, text.data(), units, index);
    // Going through c_str ends the text at its first zero, so a stored terminator does not count
    // towards its length.
    return text.c_str();
}

void putList(CTagPackageData& package, Tag tag, const std::vector<CQuvStringW>& list) {
    for (int32_t i = 0; i < countOf(list); ++i) putText(package, tag, list[i], i);
}

std::vector<CQuvStringW> takeList(const CTagPackageData& package, Tag tag) {
    std::vector<CQuvStringW> list;
    const int32_t count = static_cast<int32_t>(package.GetRecordCount(tag));
    // Empty entries are dropped, so the list can be shorter than the number of records and later
    // entries move up.
    for (int32_t i = 0; i < count; ++i)
        if (CQuvStringW text = takeText(package, tag, i); !text.IsEmpty()) list.push_back(std::move(text));
    return list;
}

void putNumber(CTagPackageData& package, Tag tag, int32_t value) { package.AppendTagData(tag, TagLong{value}, 0); }

int32_t takeNumber(const CTagPackageData& package, Tag tag, int32_t otherwise) {
    // Starts as the caller's fallback, which stays in place if GetTagData fills nothing in.
    TagLong number{otherwise};
    package.GetTagData(tag, number, 0);
    return number.value;
}

void putDocumentData(CTagPackageData& package, IProject& document) {
    // The first call, without a target, only yields the size; the second fills the buffer made
    // from it.
    std::vector<uint8_t> bytes(document.GetUserData(nullptr));
    tagPEUserData data{.length = countOf(bytes), .data = bytes.data()};
    document.GetUserData(&data);
    package.AppendTagData(kTagUserData, static_cast<const void*>(bytes.data()), bytes.size(), 0);
    putText(package, kTagDescription, wholeText(document, &IProject::GetDescription));
    putText(package, kTagProperties, wholeText(document, &IProject::GetPropertySection));
}

void takeDocumentData(const CTagPackageData& package, IProject& document) {
    tagPEUserData data;
    // The pointer leads into the package itself, so the package must stay alive until SetUserData
    // returns. The cast is needed because the struct's pointer is not const.
    data.data = const_cast<void*>(package.GetTagData(kTagUserData, nullptr, 0, data.length, 0));
    document.SetUserData(data.length > 0 ? &data : nullptr);
    // The pointer belongs to the text passed in. The temporaries below last until the end of their
    // statements, which is long enough for the setter calls but not for keeping the pointer.
    const auto orNull = [](const CQuvStringW& text) { return text.IsEmpty() ? nullptr : text.View().data(); };
    document.SetDescription(orNull(takeText(package, kTagDescription)));
    document.SetPropertySection(orNull(takeText(package, kTagProperties)));
}

}  // namespace

void CKv4Project::BackupProjectData(CTagPackageData* package, uint32_t groups) {
    if (!m_pePrj || !package) return;
    if (groups & kProjectDocumentData) putDocumentData(*package, *m_pePrj);
    if (groups & kProjectState) {
        putNumber(*package, kTagCurrentPage, m_lCurPage);
        putNumber(*package, kTagDirty, m_bDirty != 0);
        putNumber(*package, kTagCreated, m_bCreateFlag != 0);
        putNumber(*package, kTagTitleSync, m_bTitleSync != 0);
        putNumber(*package, kTagAutoClear, m_bAutoClear != 0);
        package->AppendTagData(kTagPaperArrangement, m_iPaperArrangeType, 0);
        // Cast to signed for the record and back on restoring, which leaves all 32 bits as they
        // were.
        putNumber(*package, kTagFlags, static_cast<int32_t>(m_dwPrjFlags));
    }
    if (groups & kProjectThemeLists) {
        putList(*package, kTagSortedPapers, m_vecSortedPagePapers);
        putList(*package, kTagThemePapers, m_vecTemplateThemePapers);
        putList(*package, kTagPageThemes, m_vecPageThemes);
    }
    if (groups & kProjectPaths) {
        putText(*package, kTagProjectFile, m_strPrjFile);
        putText(*package, kTagDocumentFile, m_strPePrjFile);
    }
}

void CKv4Project::RestoreProjectData(CTagPackageData* package, uint32_t groups) {
    if (!m_pePrj || !package) return;
    if (groups & kProjectDocumentData) takeDocumentData(*package, *m_pePrj);
    if (groups & kProjectState) {
        // Set directly and not through SetCurPageIndex; without a record the present page stays.
        m_lCurPage = takeNumber(*package, kTagCurrentPage, m_lCurPage);
        // What was restored is not what the file holds.
        m_bDirty = 1;
        m_bCreateFlag = takeNumber(*package, kTagCreated, m_bCreateFlag) != 0;
        m_bTitleSync = takeNumber(*package, kTagTitleSync, m_bTitleSync) != 0;
        m_bAutoClear = takeNumber(*package, kTagAutoClear, m_bAutoClear) != 0;
        package->GetTagData(kTagPaperArrangement, m_iPaperArrangeType, 0);
        m_dwPrjFlags = static_cast<uint32_t>(takeNumber(*package, kTagFlags, static_cast<int32_t>(m_dwPrjFlags)));
    }
    if (groups & kProjectThemeLists) {
        // Lists have no fallback, unlike the numbers above: restoring this group from a package
        // without it empties all three.
        m_vecSortedPagePapers = takeList(*package, kTagSortedPapers);
        m_vecTemplateThemePapers = takeList(*package, kTagThemePapers);
        m_vecPageThemes = takeList(*package, kTagPageThemes);
    }
    if (groups & kProjectPaths) {
        // The same goes for the paths, which become empty when the package has no record of them.
        m_strPrjFile = takeText(*package, kTagProjectFile);
        m_strPePrjFile = takeText(*package, kTagDocumentFile);
    }
}
