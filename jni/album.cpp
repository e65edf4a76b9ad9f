/*
 * Joins a framework, which holds the open book, with an OpenGL view that shows it, and offers both
 * to the application. Opening a book closes the view's old one, loads the new one, counts its
 * pages and then fits the view to it. Work on the document runs under the project guard, while
 * m_lock covers just the listener, the view pointer and the left-over OpenGL names, and is held
 * briefly. Input and drawing go to a copy of the view pointer, so a reset on another thread can't
 * take the view away in the middle of a call.
 */
#include "jni/album.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <optional>
#include <utility>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/log.h"
#include "document/util/paths.h"
#include "foundation/paths.h"
#include "jni/project_lock.h"
#include "jni/provider/page_geometry.h"
#include "jni/share_faces.h"
#include "jni/worker.h"
#include "platform/text.h"
#include "products/manager/manager.h"

namespace {

// Counted in UTF-16 units, not in characters.
constexpr size_t kLongestName = 259;

// Without half a character at its end.
std::u16string cut(std::u16string_view text, size_t length) {
    if (text.size() <= length) return std::u16string(text);
    // The first unit to be cut decides: if it is the second half of a pair, the first half goes
    // too. With a length of 259 and a pair at 258 and 259, 258 units remain.
    const bool split = (text[length] & 0xFC00) == 0xDC00;
    return std::u16string(text.substr(0, length - split));
}

// A project finds its pictures only from an absolute path, and a saved book its photos.
CQuvStringW absolute(const char16_t* path) {
    const std::u16string_view given = ViewOf(path);
    // Given null, getcwd allocates the buffer itself, and it must be released with free.
    const std::unique_ptr<char, decltype(&std::free)> here(getcwd(nullptr, 0), std::free);
    // An empty name stays empty instead of turning into the current folder. A path that would get
    // too long is also returned as it came.
    if (given.empty() || given[0] == u'/' || !here) return path;
    const auto whole = ProjectEngine::absolutePath(given, toUtf16(here.get()));
    return whole && whole->size() < size_t{kPathUnits} ? whole->c_str() : path;
}
// Applications join a template's name to a folder that may end with a slash. The catalogue knows it with one.
CQuvStringW withSingleSlashes(const char16_t* path) {
    std::u16string name(ViewOf(path));
    const auto isSecond = [](char16_t one, char16_t next) { return one == u'/' && next == u'/'; };
    // Runs of any length shrink to one slash: a//b///c becomes a/b/c.
    name.erase(std::unique(name.begin(), name.end(), isSecond), name.end());
    return CQuvStringW(name);
}
// It may also be a name that only the list of products knows.
CQuvStringW templateFile(const char16_t* name) {
    const CQuvStringW file = withSingleSlashes(name);
    // Only a file that exists is made absolute. A product's name would otherwise get the current
    // folder put in front of it.
    return PathFileExists(file) ? absolute(file) : file;
}

// Pages go on being drawn while the application hears of one.
class ShareEvents : public IShareListener {
public:
    // The prepare function is called without a test, so it must not be empty; the listener may be
    // null.
    ShareEvents(AlbumListenerPtr listener, std::function<void(int32_t page)> prepare)
        : m_listener(std::move(listener)), m_prepare(std::move(prepare)) {}
    void OnSharePage(int32_t index) override { m_prepare(index); }
    Result OnShareWork(const std::function<Result()>& work) override {
        // The pause lasts until work has returned its result. Code that runs after it can't count
        // on the document being as it was before.
        const ProjectPause pause;
        return work();
    }
    void OnShareProgress(int32_t done, int32_t total) override {
        const ProjectPause pause;
        if (m_listener) m_listener->notify(kEventShareProgress, done, total, nullptr);
    }

private:
    AlbumListenerPtr m_listener;
    std::function<void(int32_t page)> m_prepare;
};

}  // namespace

CDodiv::CDodiv(const char16_t* catalog, const char16_t* moduleFile, const char16_t* materialFile,
               const char16_t* contentsFile) {
    // Taken before the framework exists, so that its whole setup is guarded. The files are named
    // first because InitFramework comes last.
    const ProjectGuard guard(m_id);
    m_framework = std::make_unique<CKv4FrameWork>();
    m_framework->SetCatalog(absolute(catalog));
    m_framework->SetModuleFile(absolute(moduleFile));
    m_framework->SetMaterialFile(absolute(materialFile));
    m_framework->SetContentsFile(absolute(contentsFile));
    m_framework->InitFramework();
}

CDodiv::~CDodiv() {
    const WorkFor album(m_id);
    // Both wait for threads, which may want the project lock.
    m_view.reset();
    Stop_ProductMgr(m_framework.get());
    // Taken only now. Held any earlier, this thread would wait for the others while they wait for
    // the lock.
    const ProjectGuard guard;
    m_framework.reset();
    CKvPath::ForgetContentPath();
}

// --- Setting up

void CDodiv::SetListener(AlbumListenerPtr listener) {
    const CSimpleLock guard(&m_lock);
    // The old listener ends up in the parameter, which outlives the guard. If this was its last
    // owner, its destructor runs with m_lock free and may call back into the album.
    m_listener.swap(listener);
}

void CDodiv::SetFaceDetectListener(FaceListenerPtr listener) {
    // Without an open book just the member and the view change; openBook gives the listener to the
    // next document.
    const ProjectGuard guard(m_id);
    // The document's own pointer must go with the old one.
    if (IKv4Prj* book = m_framework->GetCurPrj(); book && book->GetPePrj())
        book->GetPePrj()->SetFaceDetector(listener.get());
    m_faceListener = std::move(listener);
    if (const auto shown = view()) shown->SetFaceDetectListener(m_faceListener);
}

void CDodiv::enableFaceDetection(bool on) {
    // Remembered as well as passed on, since there may be no view yet. preparedView hands it to
    // the one it makes.
    m_faceDetection = on;
    if (const auto shown = view()) shown->enableFaceDetection(on);
}

void CDodiv::SetContentPath(const char16_t* path) {
    const ProjectGuard guard(m_id);
    // CKvPath keeps this path, not the album, which is why the destructor has it forgotten.
    CKvPath::SetContentPath(absolute(path));
}

void CDodiv::LoadThemes(const char16_t* productsFile) {
    const ProjectGuard guard(m_id);
    m_framework->CreateThemeItemList(absolute(productsFile));
}

void CDodiv::SetLogo(const char16_t* logo, const char16_t* logo2) {
    const ProjectGuard guard(m_id);
    m_framework->SetLogo(logo, logo2);
}

void CDodiv::SetDodivTitle(const char16_t* title) {
    const ProjectGuard guard(m_id);
    m_framework->SetDodivTitle(title);
}

void CDodiv::SetDodivText(const char16_t* text) {
    const ProjectGuard guard(m_id);
    m_framework->SetDodivText(text);
}

void CDodiv::SetChineseVersion(bool chinese) {
    const ProjectGuard guard(m_id);
    m_framework->SetChineseVersion(chinese);
}

void CDodiv::SetFiles(std::vector<CQuvStringW> photos) {
    const ProjectGuard guard(m_id);
    // Made absolute now, so a later change of the current folder doesn't matter. The list is read
    // by the next CreateBook; a book that is already open stays as it is.
    for (CQuvStringW& photo : photos) photo = absolute(photo);
    m_photos = std::move(photos);
}

// --- The book

template <class Open>
int32_t CDodiv::openBook(const char* what, const char* coverName, Open open) {
    const ProjectGuard guard(m_id);
    // CreateShareFile pauses the project lock while it works, and a call could slip in here then.
    // Its book must not be replaced under it, so nothing is touched and the answer is 0.
    if (BookKept::active()) return 0;
    // Everything about the old book is reset before the new one is tried, so a failure leaves an
    // album with no open book and 0 pages. The view lets go of the old book before open() may
    // destroy it.
    m_open = false;
    m_pageCount = 0;
    if (const auto shown = view()) shown->CloseBook();
    m_coverName = coverName ? coverName : "";
    m_name.clear();

    open();
    // Success is judged by what the framework holds afterwards: it needs both a book and a
    // document inside it.
    IKv4Prj* const book = m_framework->GetCurPrj();
    if (!book) {
        ZEL_LOG(LogPriority::Error, kFrameworkTag, "%s failed!", what);
    } else {
        m_productId = book->GetProductID();
        // Must be known before countPages, which counts differently for this binding.
        m_butterfly = asBook(book) && asBook(book)->IsButterflyBinding();
        if (ProjectEngine::IProject* const document = book->GetPePrj()) {
            document->SetFaceDetector(m_faceListener.get());
            document->PrepareForDoStep();
            m_open = true;
            countPages();
        } else {
            ZEL_LOG(LogPriority::Error, kFrameworkTag, "%s failed! pProject == null", what);
        }
    }
    // Done after a failure too, so the view is brought up to date in either case.
    InitGLEngine();
    return m_pageCount;
}

int32_t CDodiv::CreateBook(const char16_t* templateName, const char* coverName) {
    // The function runs inside openBook and so under its guard, which also protects m_photos.
    return openBook("CreateBook", coverName, [&] { m_framework->CreateBook(templateFile(templateName), m_photos); });
}

int32_t CDodiv::ReloadBook(const char16_t* templateName, const char16_t* projectFile, const char* coverName) {
    const int32_t pages = openBook("ReloadBook", coverName,
                                   [&] { m_framework->ReloadBook(templateFile(templateName), absolute(projectFile)); });
    // Among the errors, where support looks for it.
    if (pages > 0) ZEL_LOG(LogPriority::Error, kFrameworkTag, "ReloadBook successed!");
    return pages;
}

// The printed cover is one page of the document, and two of the view.
void CDodiv::countPages() {
    // Needs an open book, for the pointer isn't tested. A document of 12 pages gives 24 view pages
    // in a butterfly binding and 13 in others.
    const int32_t pages = m_framework->GetCurPrj()->GetKvPageCount();
    m_pageCount = m_butterfly ? 2 * pages : pages + 1;
}

void CDodiv::SaveAs(const char16_t* path) {
    // Nothing is returned, so a failure shows in the log alone.
    const ProjectGuard guard(m_id);
    IKv4Prj* const book = m_framework->GetCurPrj();
    if (!book) return logFailure("SaveDodiv failed!");
    ProjectEngine::IProject* const document = book->GetPePrj();
    if (!document) return logFailure("SaveDodiv failed! pProject == null");
    if (!document->SaveAs(absolute(path))) logFailure("SaveDodiv failed! The file could not be written");
}

bool CDodiv::GetName(std::u16string& name) {
    const ProjectGuard guard(m_id);
    IKv4Prj* const book = m_framework->GetCurPrj();
    CQuvStringW found;
    // A book that can't tell its name gives false, even if SetName was called. Otherwise the name
    // from SetName goes before the document's own, until openBook clears it.
    if (!book || !book->GetProjectName(found)) return false;
    name = m_name.empty() ? std::u16string(found.View()) : m_name;
    return true;
}

bool CDodiv::SetName(const char16_t* name) {
    const ProjectGuard guard(m_id);
    IKv4Prj* const book = m_framework->GetCurPrj();
    if (!name || !book) return false;
    // Cut at a whole character, so the name stays valid UTF-16.
    m_name = cut(name, kLongestName);
    return book->SetProjectName(m_name.c_str(), 0);
}

int32_t CDodiv::GetUserPhotoCount() {
    const ProjectGuard guard(m_id);
    IKv4Prj* const book = m_framework->GetCurPrj();
    // The call wants a list to fill, but only the number it returns is used.
    std::vector<CQuvStringW> photos;
    return book ? book->GetUserImgFiles(photos, kShownPhotos) : 0;
}

int32_t CDodiv::GetUserTextCount() {
    const ProjectGuard guard(m_id);
    IKv4Prj* const book = m_framework->GetCurPrj();
    return book ? m_framework->GetPrjLib()->CountNoPlaceHolderObj(book) : 0;
}

void CDodiv::SaveThumbnail(const char16_t* path) {
    const ProjectGuard guard(m_id);
    if (path) m_framework->SaveThumbnail(path);
}

// The view has faces searched around the pages that it shows. Those that nobody has looked at need them as well.
void CDodiv::placeFaces(ShareFaces& faces, int32_t index) {
    IKv4Prj* const book = m_framework->GetCurPrj();
    if (!book || !m_faceDetection || !faces.place(*book, index)) return;
    // Worked out while the lock still holds the book; after the pause begins only these numbers
    // are used. One document page may lie on two view pages, and both must be drawn again to show
    // the faces.
    const PageMap::ViewPages views = PageMap::of(*book).viewPagesOf(index);
    const ProjectPause pause;
    if (const auto shown = view())
        for (const int32_t viewPage : {views.left, views.right}) shown->InvalidatePage(viewPage);
}

Result CDodiv::CreateShareFile(const char* target, const char* folder, int32_t quality, int32_t sizeKind,
                               const char* intro, const char* music, const char* extra, const char* lastCover,
                               const std::vector<PageSound>& sounds) {
    std::optional<ShareFaces> faces;  // ends after the lock
    // The function refers to faces, which is still empty here. Without a face listener it stays
    // empty, and preparing a page does nothing.
    ShareEvents events(listener(), [&](int32_t page) {
        if (faces) placeFaces(*faces, page);
    });
    const ProjectGuard guard(m_id);
    // Only one share runs at a time. From the next line on, openBook refuses too, even while the
    // lock is paused.
    if (BookKept::active()) return kNotReady;
    const BookKept kept;
    // Read under the guard, because SetFaceDetectListener replaces it under the same one.
    if (m_faceListener) faces.emplace(m_faceListener);
    events.OnSharePage(0);  // pictures of the first photo are made before all pages
    return m_framework->CreateShareFile(target, folder, quality, sizeKind, &events, intro, music, extra, lastCover,
                                        sounds);
}

// --- The view

AlbumListenerPtr CDodiv::listener() {
    // Callers get a copy and notify it after m_lock is free, so a listener may call the album from
    // its callback.
    const CSimpleLock guard(&m_lock);
    return m_listener;
}

CDodiv::Shown CDodiv::view() {
    const CSimpleLock guard(&m_lock);
    return {m_id, m_view};
}

// Makes the view if there is none and brings it up to date with the settings and the open book. It
// can be called again whenever a size, a setting or the page count has changed.
std::shared_ptr<CGLEngine> CDodiv::preparedView() {
    const ProjectGuard guard(m_id);
    std::shared_ptr<CGLEngine> shown;
    {
        const CSimpleLock held(&m_lock);
        shown = m_view;
    }
    if (!shown) {
        // Made without m_lock, since listener() takes that lock itself. The project guard, held
        // throughout, keeps two callers from each making a view.
        shown = makeShared<CGLEngine>(listener());
        const CSimpleLock held(&m_lock);
        m_view = shown;
    }
    shown->enableFaceDetection(m_faceDetection);
    shown->SetFaceDetectListener(m_faceListener);
    // With no open book the view gets its settings only.
    if (!m_open) return shown;

    shown->setButterflyFlag(m_butterfly);
    shown->SetCoverName(m_coverName.c_str());
    placeBook(*shown, shown->GetAvailableArea());
    // In a cell 300 wide, a lay-flat sheet may use all 300, a single page 150.
    const __tag_size cell = shown->GetCellSize();
    // A sheet of a lay-flat book shows as two pages.
    const int32_t sheetWidth = m_butterfly ? cell.cx : cell.cx / 2;
    __tag_size size{};
    if (m_framework->GetThumbnailDisplaySize(sheetWidth, cell.cy, &size)) shown->SetThumbnailSize(size.cx, size.cy);
    countPages();  // a page may just have been inserted, whose event brought us here
    // Comes last, when the view already knows the sizes that the book is shown with.
    shown->SetProject(m_framework->GetCurPrj(), m_pageCount);
    return shown;
}

void CDodiv::placeBook(CGLEngine& shown, const __tag_rect& area) {
    const int32_t width = area.right - area.left, height = area.bottom - area.top;
    __tag_size size{}, cover{};
    // When no size can be found, the view keeps the place it had.
    if (!m_framework->GetDisplaySize(width, height, &size, &cover, m_butterfly)) return;
    __tag_rect place{0, 0, size.cx, size.cy};
    // Centres the book: a width of 800 in an area of 1000 leaves 100 on each side. If the cover
    // then doesn't fit, all is worked out again for a smaller area. With a cover of 10 by 10, the
    // area 0, 0, 1000, 600 becomes 10, 20, 990, 600: one cover width less at each side and two
    // cover heights less at the top.
    CKv4FrameWork::OffsetRect(place, area.left + (width - size.cx) / 2, area.top + (height - size.cy) / 2);
    // The pages fill the area. A hard cover stands out of them, and above the place, which may be beyond the screen.
    if ((cover.cx > 0 && place.left < 0) || (cover.cy > 0 && place.top < cover.cy))
        return placeBook(shown, {area.left + cover.cx, area.top + 2 * cover.cy, area.right - cover.cx, area.bottom});
    shown.SetCoverDist(cover.cx, cover.cy);
    shown.SetWorkspace(&place);
    ZEL_LOG(LogPriority::Information, kFrameworkTag, "%d, %d, %d, %d", place.left, place.right, place.top,
            place.bottom);
}

void CDodiv::Reset() {
    const WorkFor album(m_id);
    std::shared_ptr<CGLEngine> ended;  // with no lock held
    const ProjectGuard guard;
    {
        const CSimpleLock held(&m_lock);
        // From here on view() gives out no view, while calls that already hold a copy finish with
        // it.
        ended.swap(m_view);
    }
    m_open = false;
    // The calling thread may have no OpenGL context, so the names are only stored. DrawFrame
    // deletes them later.
    if (ended) ContinueAfter(ended->TakeNames());
}

GlNames CDodiv::TakeNames() {
    // The names left over from earlier views go along with those of the present one. The album
    // forgets them, so the caller has to see to their deletion.
    GlNames names = takeLeftOver();
    names.add(ask(&CGLEngine::TakeNames));
    return names;
}

void CDodiv::ContinueAfter(const GlNames& names) {
    const CSimpleLock held(&m_lock);
    m_leftOver.add(names);
}

GlNames CDodiv::takeLeftOver() {
    const CSimpleLock held(&m_lock);
    // Taking and emptying are one step under the lock, so no name can be handed out, and deleted,
    // twice.
    return std::exchange(m_leftOver, {});
}

void CDodiv::SurfaceCreated() {
    // Dropped, not deleted: in the new context the same numbers may belong to other textures.
    takeLeftOver();  // a new context has other names
    InitGLEngine()->Setup();
}

void CDodiv::SurfaceChanged(int32_t width, int32_t height) {
    // The size must be set before the second call, which works with the cells that result from it.
    InitGLEngine()->ViewportChanged(width, height);
    InitGLEngine();  // the grid's cells have another size now
}

void CDodiv::SetDisplayArea(int32_t x, int32_t y, int32_t width, int32_t height) {
    // Added as double, because two large int32 values could overflow.
    const __tag_rect area{x, y, toI32(double(x) + width), toI32(double(y) + height)};
    InitGLEngine()->SetAvailableArea(&area);
    InitGLEngine();  // an open book moves there
}

int32_t CDodiv::SeekTo(int32_t page) {
    const auto shown = view();
    return shown ? shown->SeekTo(page) : kFailed;
}

int32_t CDodiv::startTurn(PlayMode direction) {
    const auto shown = view();
    if (!shown) return kFailed;
    // A turn starts only from single pages at rest. During another turn or in the overview the
    // caller is told kNotReady and may try again.
    if (shown->GetViewMode() != kPageView || shown->GetPlayMode() != kNoTurn) return kNotReady;
    if (direction == kTurnPrevious && shown->IsAtFirst()) return kNotReady;
    if (shown->IsEditState()) shown->EditInvalidatePage();
    shown->SetPlayMode(direction);
    // Nothing is drawn here. The mode is set first, so that the frame the listener asks for
    // already belongs to the turn.
    if (const AlbumListenerPtr heard = listener()) heard->notify(kEventRedraw, 0, 0, nullptr);
    return kOk;
}

int32_t CDodiv::SeekToNext() { return startTurn(kTurnNext); }
int32_t CDodiv::SeekToPrevious() { return startTurn(kTurnPrevious); }

int32_t CDodiv::changePages(int32_t (CGLEngine::*change)(int32_t), int32_t page) {
    const int32_t changed = ask(change, page);
    // Only 1 means that the pages have changed; other answers go back without a new count.
    if (changed != 1) return changed;
    // Taken after the view has done its work, for the count alone, as it reads the document.
    const ProjectGuard guard(m_id);
    if (m_open) countPages();
    return changed;
}

int32_t CDodiv::InsertBlankPage(int32_t page) { return changePages(&CGLEngine::InsertBlankPage, page); }
int32_t CDodiv::RemovePage(int32_t page) { return changePages(&CGLEngine::RemovePage, page); }
void CDodiv::SetSpacing(const __tag_size& spacing) { ask(&CGLEngine::SetSpacing, &spacing); }
void CDodiv::SetPadding(const __tag_rect& padding) { ask(&CGLEngine::SetPadding, &padding); }

void CDodiv::DrawFrame() {
    const auto shown = view();
    if (!shown) return;
    // Needs the OpenGL context to be current. The names are taken out first, so m_lock isn't held
    // while they are deleted.
    takeLeftOver().deleteAll();
    // Without a book there is nothing to place, and this would wait for the one that is being made.
    if (shown->FindSurface() && m_pageCount > 0) InitGLEngine();
    shown->DrawFrame();
}
// From here on many methods just name a member of the view and its arguments, and take no project
// guard of their own.
void CDodiv::doExitGL() { ask(&CGLEngine::doExitGL); }
void CDodiv::setPreserveEGLContextOnPause(bool preserve) { ask(&CGLEngine::setPreserveEGLContextOnPause, preserve); }
void CDodiv::SetTurnPageTime(int32_t milliseconds) { ask(&CGLEngine::SetPlayTime, milliseconds); }
int32_t CDodiv::GetPos() { return ask(&CGLEngine::GetCurPage); }
int32_t CDodiv::GetState() { return ask(&CGLEngine::GetViewMode); }
bool CDodiv::isAnimation() { return ask(&CGLEngine::IsAnimation); }
int32_t CDodiv::OnScroll(int32_t action, float x1, float y1, float x2, float y2, float dx, float dy) {
    return ask(&CGLEngine::OnScroll, action, x1, y1, x2, y2, dx, dy);
}
int32_t CDodiv::OnFling(float vx, float vy) { return ask(&CGLEngine::OnFling, vx, vy); }
int32_t CDodiv::OnShowPress(float x, float y) { return ask(&CGLEngine::OnShowPress, x, y); }
int32_t CDodiv::OnClick(float x, float y) { return ask(&CGLEngine::OnClick, x, y); }
int32_t CDodiv::OnDoubleClick(float x, float y) { return ask(&CGLEngine::OnDoubleClick, x, y); }
int32_t CDodiv::OnDrag(int32_t action, float x, float y) { return ask(&CGLEngine::OnDrag, action, x, y); }
int32_t CDodiv::OnDragOver(int32_t x, int32_t y) { return ask(&CGLEngine::OnDragOver, x, y); }
void CDodiv::OnDragDrop(const char16_t* path, int32_t x, int32_t y) {
    // The temporary string lives until the whole call has ended, so its pointer stays valid for
    // the view.
    ask(&CGLEngine::OnDragDrop, absolute(path).c_str(), x, y);
}
int32_t CDodiv::OnMultiTouchBegin(int32_t x1, int32_t y1, int32_t x2, int32_t y2) {
    return ask(&CGLEngine::OnMultiTouchBegin, x1, y1, x2, y2);
}
int32_t CDodiv::OnMultiTouchMove(int32_t x1, int32_t y1, int32_t x2, int32_t y2, float scale, double angle) {
    return ask(&CGLEngine::OnMultiTouchMove, x1, y1, x2, y2, scale, angle);
}
void CDodiv::OnMultiTouchEnd(int32_t x1, int32_t y1, int32_t x2, int32_t y2, float scale, double angle) {
    ask(&CGLEngine::OnMultiTouchEnd, x1, y1, x2, y2, scale, angle);
}
void CDodiv::SetText(const char16_t* text) { ask(&CGLEngine::SetText, text); }
int32_t CDodiv::EnterMultiPage() { return ask(&CGLEngine::EnterMultiPage); }
int32_t CDodiv::ExitMultiPage() { return ask(&CGLEngine::ExitMultiPage); }
void CDodiv::SetCellX(int32_t cells) {
    // The thumbnail size comes from the cell size, so the cells change first and the fitting
    // follows.
    ask(&CGLEngine::SetCellX, cells);
    fitThumbnails();
}
void CDodiv::SetCellY(int32_t cells) {
    ask(&CGLEngine::SetCellY, cells);
    fitThumbnails();
}
// Another book will have them fitted when it is there, and nobody should wait for that here.
void CDodiv::fitThumbnails() {
    // The page count is 0 from the start of openBook until the new pages are counted. It is read
    // without the guard, since taking that would be the very wait to avoid.
    if (m_pageCount > 0 && view()) InitGLEngine();
}
void CDodiv::EntryEdit() {
    if (m_butterfly) ZEL_LOG(LogPriority::Information, kFrameworkTag, "EntryEdit: m_nCurPage=%d", GetPos());
    ask(&CGLEngine::EntryEdit);
}
void CDodiv::ExitEdit() { ask(&CGLEngine::ExitEdit); }
void CDodiv::OnPause() { ask(&CGLEngine::OnPause); }
void CDodiv::OnResume() { ask(&CGLEngine::OnResume); }
