// A template may lie beside its variants: one for the other orientation, and some for a number of pages.

#include <algorithm>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/book_tools.h"
#include "foundation/paths.h"
#include "foundation/string_tools.h"
#include "foundation/wide_string.h"

namespace {

// Takes what follows the last '/', in lower case, so that marks and names compare whatever their
// case: "/T/Rose_BP.prj" becomes "rose_bp.prj". Without a '/', rfind gives npos, npos + 1 wraps to
// 0, and the whole path is the name.
CQuvStringW foldedName(const CQuvStringW& path) {
    CQuvStringW name(path.View().substr(path.View().rfind(u'/') + 1));
    CKV4StrTool::MakeLower(name);
    return name;
}

// The mark has to be in lower case, as the name is folded first. Folders don't count.
bool nameHas(const CQuvStringW& path, const char16_t* mark) { return foldedName(path).Find(mark) >= 0; }

// With its last '/'.
CQuvStringW folderOf(const CQuvStringW& path) {
    return CQuvStringW(path.View().substr(0, path.View().rfind(u'/') + 1));
}

std::vector<CQuvStringW> filesIn(const CQuvStringW& folder, const CQuvStringW& filter) {
    CKvVecFindFiles files;
    CKvPath::FindFiles(folder, files, filter);
    return files;
}

// Swaps both ways of marking an orientation: "rose_bp.prj" gives "rose_bl.prj". The direction is
// settled once from the old path, or the second Replace could undo the first. The result is in
// lower case, so compare it with folded names.
CQuvStringW nameInOtherOrientation(const CQuvStringW& path) {
    const bool portrait = BKT::IsPortaitFlag(path);
    CQuvStringW name = foldedName(path);
    CKV4StrTool::Replace(name, portrait ? u"portrait" : u"landscape", portrait ? u"landscape" : u"portrait");
    CKV4StrTool::Replace(name, portrait ? u"_bp." : u"_bl.", portrait ? u"_bl." : u"_bp.");
    return name;
}

}  // namespace

bool BKT::IsPortaitFlag(const CQuvStringW& file) { return nameHas(file, u"portrait") || nameHas(file, u"_bp."); }

bool BKT::IsLandscapFlag(const CQuvStringW& file) { return nameHas(file, u"landscape") || nameHas(file, u"_bl."); }

bool BKT::IsTemplateHasBrother(const CQuvStringW& file) { return IsPortaitFlag(file) || IsLandscapFlag(file); }

// With no mark in the name, or fewer than two projects in the folder, the template stands in for
// its own brother, and the answer is whether that file exists.
bool BKT::GetBrotherTemplate(const CQuvStringW& templateFile, CQuvStringW& brother) {
    const CQuvStringW file = templateFile;  // the two may be one string
    brother = file;
    const auto templates = IsTemplateHasBrother(file) ? filesIn(folderOf(file), u"*.prj") : std::vector<CQuvStringW>();
    if (templates.size() < 2) return PathFileExists(brother);

    const CQuvStringW own = foldedName(file), wanted = nameInOtherOrientation(file);
    for (const CQuvStringW& candidate : filesIn(folderOf(file), u"*")) {
        if (foldedName(candidate) != wanted) continue;
        brother = candidate;
        return true;
    }
    // No exact counterpart: the first project with another name will do, however little the names
    // have in common. If there is none, `brother` is still the template itself.
    const auto other = std::ranges::find_if(templates, [&](const CQuvStringW& any) { return foldedName(any) != own; });
    if (other != templates.end()) brother = *other;
    return other != templates.end();
}

// Changes `templateFile` only when it answers true.
bool BKT::RedirectTemplateByPageNum(uint32_t productId, CQuvStringW& templateFile) {
    const ProductPtr product = givenOrSelectedProduct(m_module, productId);
    if (!product) return false;
    const char16_t* extension = PathFindExtension(templateFile);
    auto files = filesIn(folderOf(templateFile), MWFormat(u"*%s", extension ? extension : u".prj"));
    if (files.size() < 2) return false;

    // For a minimum of 20 pages the mark is "_20p". Its underscore keeps "_120p" from matching.
    const CQuvStringW mark = MWFormat(u"_%dp", product->GetMinPageNum());
    std::erase_if(files, [&](const CQuvStringW& file) { return !nameHas(file, mark); });
    if (files.empty()) return false;
    const bool layFlat = m_module->IsCurProdButterflyBook(0);
    // Here "_bl." and "_bp." tell lay-flat variants from the rest. If no file agrees with the
    // product, the first with the right page number is taken.
    const auto best = std::ranges::find_if(
        files, [&](const CQuvStringW& file) { return layFlat == (nameHas(file, u"_bl.") || nameHas(file, u"_bp.")); });
    templateFile = best != files.end() ? *best : files.front();
    return true;
}

CQuvStringW BKT::FindCoverFile(const CQuvStringW& templateFile) {
    if (templateFile.IsEmpty()) return {};
    const auto covers = filesIn(folderOf(templateFile) += u"cover", u"*.cover");
    return covers.empty() ? CQuvStringW() : covers.front();
}

// `coverFile` keeps its old value when there is no cover, so a caller may set a default first.
bool BKT::GetTemplateCover(IKv4BookPrj* book, CQuvStringW& coverFile) {
    const CQuvStringW found = book ? FindCoverFile(book->GetTemplatePeFile()) : CQuvStringW();
    if (!found.IsEmpty()) coverFile = found;
    return !found.IsEmpty();
}

void CSortVecFile::sort(std::vector<CQuvStringW>& files) {
    IKv4FrameWork* framework = frameworkOf(m_module);
    if (!framework) return;
    std::vector<std::pair<_SYSTEMTIME, CQuvStringW>> dated;
    // The times are fetched once, before sorting, and start zeroed. The sort is stable, so files
    // with equal times keep their order.
    for (const CQuvStringW& file : files) {
        dated.emplace_back(_SYSTEMTIME{}, file);
        framework->GetKvFileInfoCache()->GetCreateTime(file, dated.back().first);
    }
    std::ranges::stable_sort(dated, [](const auto& a, const auto& b) { return a.first < b.first; });
    for (size_t index = 0; index < files.size(); ++index) files[index] = dated[index].second;
}
