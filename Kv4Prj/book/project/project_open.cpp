// How a project gets its document, and the names of its files.

#include "Kv4Prj/book/project/plain_project.h"
#include "foundation/paths.h"
#include "platform/rand48.h"

using namespace ProjectEngine;

namespace {

// Gives a project its document, either as a new book or as one saved earlier, and tells where its
// files are. Both CreateFrom calls meet in create, which stamps a new identity on the document it
// opens, while OpenProject and OpenPeProject keep the identity found and meet in finishOpening. In
// each path m_pePrj is set first and tested for null before any property or page is touched. The
// file getters draw on m_strPrjFile, m_strPePrjFile and the document's own properties.
constexpr int32_t kBookProjectType = 10002;

bool s_TemplateFileIsPePrj(const char16_t* path) {
    const char16_t* extension = PathFindExtension(path);
    return CKV4StrTool::EqualI(extension, u".prj") || CKV4StrTool::EqualI(extension, u".qrv");
}

// Any other template would be a packed one, and nothing here unpacks.
CQuvStringW documentOfTemplate(const char16_t* path) { return s_TemplateFileIsPePrj(path) ? path : nullptr; }

CQuvStringW newSignNumber() {
    char16_t date[kPathUnits] = {};
    GetDateString(date, u"yyyyMMddHHmm");
    // Twelve date digits and four padded ones make 16: 6 May 2024, 07:08, with remainder 42 gives
    // 2024050607080042.
    return MWFormat(u"%s%04d", date, Rand48().next() % 10000);
}

void stampIdentity(CPEPropertyWrapper& properties, const char16_t* templatePath) {
    properties.SetPropertyString(u"TemplatePath", templatePath);
    properties.SetPropertyString(u"Guid", NewGuid());
    properties.SetPropertyInt(u"Type", kBookProjectType);
    properties.SetPropertyInt(u"kv4FileVersion", 1);
    // The Guid is new at each creation, but a SignNum already in the document stays, so a book
    // created again from its saved file keeps its number.
    if (properties.GetPropertyText(u"SignNum").IsEmpty()) properties.SetPropertyString(u"SignNum", newSignNumber());
}

// The book may be saved anywhere else, and must still find its pictures.
void makePathsAbsolute(IProject& document) {
    for (int32_t i = 0; i < document.GetPageCount(); ++i) {
        IPage* page = PH::GetSubPage(&document, i);
        // Lives for one turn of the loop, so it covers each SetPathType on this page and ends
        // before the next page.
        const LocksLifted free(page);
        PH::Objects objects;
        PH::EnumPageObjsRecursive(page, objects);
        for (IObject* object : objects) {
            ILayer* layer = PH::GetLayer(object);
            // A layer showing the demo picture keeps its path type, unless its object has a photo
            // of its own.
            if (layer && layer->GetType() != kTypeTextLayer &&
                (!CKvPath::IsUserImgDemo(layer->GetFSRef()) || hasOwnPhoto(object)))
                layer->SetPathType(kPathAbsolute);
        }
    }
}

}  // namespace

int32_t CKv4Project::CreateFromTemplate(const char16_t* templatePath, TemplateFileFilter, const CQuvStringW&) {
    return templatePath && create(CQuvStringW(templatePath), documentOfTemplate(templatePath));
}

int32_t CKv4Project::CreateFromPePrj(const char16_t* templatePath, const char16_t* documentPath, TemplateFileFilter,
                                     const CQuvStringW&) {
    BOOK_LOG("CKv4Project::CreateFromPePrj ???????????");
    return templatePath && create(CQuvStringW(templatePath), documentPath);
}

bool CKv4Project::create(const char16_t* templatePath, const CQuvStringW& documentPath) {
    // Tested before _Clear, so a missing document leaves the present project as it was.
    if (!PathFileExists(documentPath)) return false;
    _Clear();
    // There is no folder for saved projects, so the book's own file stays without a name.
    m_strPePrjFile = u"RodadEvur";
    setDocument(adopt(OpenPeprj(documentPath)));
    if (!m_pePrj) return false;
    SetCurPageIndex(0);
    KPIG::PreProcessTemplatePrj(m_pePrj);
    stampIdentity(*GetPEPropWrapper(), templatePath);
    m_bCreateFlag = 1;
    return true;
}

int32_t CKv4Project::OpenProject(const char16_t* path) {
    if (!path) return 0;
    const CQuvStringW file = path;
    // Compared with case, unlike the template test above: "saved.QRV" is refused further down.
    // This branch comes before _Clear, so OpenProjectForV3 gets the project untouched.
    if (file.View().ends_with(u".zqrv")) return OpenProjectForV3(file);
    _Clear();
    m_strPrjFile = file;
    m_bAutoClear = 1;
    if (!file.View().ends_with(u".qrv")) return 0;
    m_strPePrjFile = file;
    setDocument(adopt(OpenPeprj(file)));
    if (!m_pePrj) return 0;
    makePathsAbsolute(*m_pePrj);
    // The stored page may not be accepted as an index; the first page is taken then.
    if (!SetCurPageIndex(GetPropInt(u"activepage", 0))) SetCurPageIndex(0);
    finishOpening();
    return 1;
}

int32_t CKv4Project::OpenPeProject(const char16_t* path, const char16_t* documentPath) {
    if (!path || !documentPath) return 0;
    m_strPrjFile = path;
    m_strPePrjFile = documentPath;
    setDocument(adopt(OpenPeprj(m_strPePrjFile)));
    if (!m_pePrj) return 0;
    finishOpening();
    return 1;
}

void CKv4Project::finishOpening() {
    // A missing Type reads as -1 and becomes 10002; zero and above are kept.
    if (GetPropInt(u"Type", -1) < 0) SetPropInt(u"Type", kBookProjectType);
    // Counterpart of the StorePagePaper that SavePeProject runs on each page.
    forEachPage(*this, RestorePagePaper);
}

CQuvStringW CKv4Project::GetProjectFile() {
    // A SavePath in the document wins over the path the project was opened with.
    const CQuvStringW saved = GetPEPropWrapper()->GetPropertyText(u"SavePath");
    return saved.IsEmpty() ? m_strPrjFile : saved;
}

CQuvStringW CKv4Project::GetTemplateFile() { return GetPEPropWrapper()->GetPropertyText(u"TemplatePath"); }

CQuvStringW CKv4Project::GetTemplatePeFile(TemplateFileFilter) { return documentOfTemplate(GetTemplateFile()); }

CQuvStringW CKv4Project::GetKvPrjTmpPath() {
    const std::u16string_view path = m_strPePrjFile.View();
    const size_t slash = path.rfind(u'/');
    // The slash is kept: "/books/a.qrv" gives "/books/". A name without one comes back whole, as
    // after create.
    return CQuvStringW(slash == path.npos ? path : path.substr(0, slash + 1));
}

int32_t CKv4Project::GetProjectName(CQuvStringW& name) {
    name = PathFindFileName(m_strPrjFile);
    return 1;
}

int32_t CKv4Project::SetProjectName(const char16_t* name, int32_t refuseTaken) {
    if (refuseTaken && IsProjectFileExists(name)) return 0;
    return CKvPath::ChangePathFileName(m_strPrjFile, name);
}

int32_t CKv4Project::IsProjectFileExists(const char16_t* name) {
    const CQuvStringW folder = CKvPath::GetSavedPrjPath();
    // The name comes without extension: "Trip" is looked up as Trip.qrvz in the folder of saved
    // projects. No name or no folder counts as not taken.
    return name && !folder.IsEmpty() && PathFileExists(MWFormat(u"%s/%s.qrvz", folder, name));
}

int32_t CKv4Project::RenameProject(const char16_t*) {
    BOOK_LOG("CKv4Project::RenameProject useless now");
    return 0;
}
