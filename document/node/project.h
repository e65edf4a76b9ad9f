#pragma once

#include <functional>
#include <vector>

#include "document/file/path_expression.h"
#include "document/node/font_list.h"
#include "document/node/identifier.h"
#include "document/node/twin.h"

namespace ProjectEngine {

class CPELayer;
class CPEPage;

// What is stored of a project.
struct ProjectValues {
    int32_t version = 0;
    bool locked = false;
    FILTER_TYPE filter = kNoFilter;
    CQuvStringW description;
};

// The root of a document: its page list, its fonts and its place on the disk. Its twin is an album.
//
// It keeps no list of PL pages. Each is held by the object that shows it, so it goes wherever that goes, and none is
// ever left behind; the file's writer numbers those that it meets.
class CPEProject final : public CPEIdentifier {
public:
    explicit CPEProject(CPEContext* context);

    PEType GetPEType() const override { return kTypeProject; }
    CPEProject* clone() const override { return new CPEProject(*this); }
    ProjectValues& projectValues() { return m_values; }
    const ProjectValues& projectValues() const { return m_values; }
    void ZUIParseEnd() override;
    bool IsIdLocked() const override { return m_values.locked; }

    // --- Pages

    const std::vector<Ref<CPEPage>>& pages() const { return m_pages; }
    int32_t GetPageCount() const { return static_cast<int32_t>(m_pages.size()); }
    CPEPage* GetPage(int32_t index) const;
    int32_t FindPage(const CPEPage* page) const;
    CPEPage* FindPageByID(const char* name) const;

    // Takes a reference of its own. A page stands in one page list only.
    bool InsertPage(CPEPage* page, int32_t index);
    Ref<CPEPage> RemovePage(int32_t index);
    // For the file's reader and for copies: appends, whatever the lock says.
    void ParseInsertPage(Ref<CPEPage> page);
    // A twin has one place: the album holds the listed pages that no PL object shows.
    void updateAlbum(CPEPage& page);

    // --- The file

    void InitFile(const char16_t* path);
    const char16_t* GetFSRef() const { return m_file.GetFSRef(); }
    const CPEFile& folder() const { return m_folder; }
    bool Save();
    bool SaveAs(const char16_t* path);

    // --- What its layers ask for

    CPEFontList& GetFontList() { return m_fonts; }
    void FontUpdated(int32_t id, const tagPEFont& before, const tagPEFont& after);
    void SetFilter(FILTER_TYPE filter);
    IFileFaceDetector* faceDetector() const { return m_faceDetector; }
    void SetFileFaceDetector(IFileFaceDetector* detector) { m_faceDetector = detector; }

    bool PrepareForDoStep() { return m_album && m_album->PrepareForDoStep() == kOk; }
    Result DoStep() { return m_album ? m_album->DoStep() : kBadArgument; }

private:
    CPEProject(const CPEProject& other);
    ~CPEProject() override;

    void forEachLayer(const std::function<void(CPELayer&)>& visit);

    ProjectValues m_values;
    CPEFontList m_fonts{this};
    CPEFile m_file, m_folder;
    IFileFaceDetector* m_faceDetector = nullptr;
    Twin<PAE::IDozezUvera> m_album;
    std::vector<Ref<CPEPage>> m_pages;
};

}  // namespace ProjectEngine
