/*
 * Guards the export of a project and gives copied files names of their own. Export runs its checks
 * in order and ends at the first refusal. CopyUniqueFile keeps its record in the caller's vector,
 * which must be the same one through a whole run, and gets free paths from MakeUniqueFName.
 */
#include "Kv4Prj/book/project/export.h"

#include <unistd.h>

#include <algorithm>

#include "Kv4Prj/book/project/plain_project.h"
#include "foundation/paths.h"

// access gives 0 for a writable folder and -1 otherwise, which Export returns as it is.
int32_t CExportProjectImp::ChkDirACL(const char16_t* folder) { return access(CQuvStringA(folder), W_OK); }

int32_t CExportProjectImp::IsDiskEnough(IKv4Prj*, const char16_t*) {
    BOOK_LOG("CExportProjectImp::IsDiskEnough need add code");
    return 0;
}

int32_t CExportProjectImp::ExportProjects(IKv4Prj*, const char16_t*, const char16_t*, char16_t*, int32_t, char16_t*) {
    BOOK_LOG("CExportProjectImp::ExportProjects need add code");
    return 1;
}

int32_t CKv4Project::Export(const char16_t* folder, uint32_t) {
    if (!folder || !m_pePrj) return 1;
    if (const int32_t refusal = CExportProjectImp::ChkDirACL(folder)) return refusal;
    if (!CKvPath::CreateDirTree(folder)) return 1;
    CQuvStringW name;
    GetProjectName(name);
    // Cuts at the last dot: "a.b.qrv" gives "a.b". Without a dot rfind gives npos, and substr
    // keeps the whole name.
    const CQuvStringW stem(name.View().substr(0, name.View().rfind(u'.')));
    if (!CExportProjectImp::IsDiskEnough(this, MWFormat(u"%s/%s", folder, stem))) return 1;

    CQuvStringW temporary;
    CKvPath::CreateMyTmpDir(temporary, nullptr);
    IKv4Prj* clone = nullptr;
    Clone(&clone);
    char16_t out[kPathUnits] = {}, secondOut[kPathUnits] = {};
    return CExportProjectImp::ExportProjects(ProjectEngine::adopt(clone), temporary, name, out, 1, secondOut);
}

int32_t MakeUniqueFName(const char16_t* folder, const char16_t* name, char16_t* out) {
    if (!folder || !*folder || !name || !out) return 0;
    const std::u16string_view extension = ViewOf(PathFindExtension(name));
    const std::u16string_view file = name, place = folder;
    // A name too long for the buffer is replaced by "Untitled" but keeps its extension.
    const bool fits = place.size() + file.size() < kPathUnits;
    const CQuvStringW stem(fits ? file.substr(0, file.size() - extension.size()) : u"Untitled");
    const CQuvStringW base = MWFormat(place.ends_with(u'/') ? u"%s%s" : u"%s/%s", folder, stem);
    for (int32_t n = 0;; ++n) {
        CQuvStringW path = n == 0 ? base : MWFormat(u"%s_%d", base, n);
        path += CQuvStringW(extension);
        // Leaves room for the closing zero and also ends the search, since the growing number
        // lengthens the path.
        if (path.GetLength() >= kPathUnits) return 0;
        if (PathFileExists(path)) continue;
        quv_wcscpy(out, path);
        return 1;
    }
}

// A source is unknown, noted or copied. A call without out notes it, the next one with out makes
// the copy and fills in the destination, and later ones get that same path back without copying.
int32_t CopyUniqueFile(std::vector<_tagCopyFileName>& copied, const char16_t* source, const char16_t* folder,
                       char16_t* out) {
    if (!source || !*source) return 0;
    const auto known = std::find_if(copied.begin(), copied.end(), [&](const _tagCopyFileName& file) {
        return CKV4StrTool::EqualI(file.source, source);
    });
    // Noting a known file again gives 0. Past this line a known file implies that out is not null.
    if (known != copied.end() && !out) return 0;
    if (known != copied.end() && !known->destination.IsEmpty()) {
        quv_wcscpy(out, known->destination);
        return 1;
    }
    if (!PathFileExists(source)) return 0;
    // A failure leaves the record unchanged, so a later call tries again. out may already hold a
    // path by then.
    if (out && !(MakeUniqueFName(folder, PathFindFileName(source), out) && CopyFile(source, out, true))) return 0;
    if (known != copied.end())
        known->destination = out;
    else
        copied.push_back({source, out});
    return 1;
}
