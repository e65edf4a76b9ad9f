/*
 * Takes the application's calls and turns them into changes of the state that it shares with the
 * threads that draw and look for faces. The queue and the stores change under the texture lock,
 * and the drawing itself is left to a thread. Pictures come back through the two stores: a frame
 * calls ProcessTextures to upload them, then asks GetTexture or GetThumbnailTexture for a name.
 * SetProject has to come before SetPageNum, which limits the count to what the open book can show.
 * No drawing thread is started before a visible range is known.
 */
#include "jni/provider/provider.h"

#include <algorithm>
#include <utility>

#include "Kv4Prj/framework/log.h"
#include "jni/project_lock.h"
#include "jni/provider/rooms.h"

CDataProvider::CDataProvider(DataProviderCallback callback, void* context)
    : m_callback(callback), m_context(context), m_rooms(std::make_unique<Rooms>(*this)) {}

// The order matters. Both kinds of threads use m_rooms, so they end before it is reset. The
// project lock is taken only after that, since a thread that still waited for it could not be
// joined.
CDataProvider::~CDataProvider() {
    Abort();
    m_rooms->faces.end();
    m_rooms->drawing.reset();
    // References to the document go with them.
    const ProjectGuard project;
    m_rooms.reset();
}

void CDataProvider::Abort() {
    // The flags change under the lock that goes with Notify, so a thread can't check them, miss
    // the change and then wait for good.
    const CSimpleLock guard(&m_textureLock);
    m_rooms->ended = m_rooms->isDrawnInVain = true;
    m_textureLock.Notify();
}

void CDataProvider::tell(const ProviderReport& report) const {
    if (m_callback) m_callback(report, m_context);
}
void CDataProvider::raise(DodivEventCode event, int32_t number, const char16_t* text) const {
    tell({kNoPage, event, number, text});
}

// The comparison is the index: kRightSide gives 1, and any other value gives 0.
EditPage& CDataProvider::editPage(EditSide side) { return m_rooms->sides[side == kRightSide]; }

// --- The book

void CDataProvider::CloseBook() {
    deleteEditTexture();
    m_rooms->gestures = {};
    m_rooms->faces.setBook(nullptr);
    // SetProject gets here with this lock already held, so it has to be one that its owner may
    // take again.
    const CSimpleLock guard(&m_textureLock);
    projectLock().releaseLater(std::move(m_rooms->project));
    for (TextureStore* store : m_rooms->stores) store->setCount(0);
    m_rooms->queue.count = 0;
    m_rooms->prepareAgain();
}

void CDataProvider::SetProject(IKv4Prj* project) {
    const CSimpleLock guard(&m_textureLock);
    // Without this, setting the open book once more would close it and drop its pictures.
    if (project == m_rooms->project) return;
    if (m_rooms->project) CloseBook();
    m_rooms->project = project;
    m_rooms->faces.setBook(project);
    m_rooms->cover = Rooms::Cover::WriteIfMissing;
}

void CDataProvider::SetPageNum(int32_t count) {
    const PageMap map = m_rooms->project ? PageMap::of(*m_rooms->project) : PageMap();
    // With a book of 11 view pages, a count of 12 becomes 11 and a negative one 0.
    count = std::clamp(count, 0, map.viewPageCount());
    const CSimpleLock guard(&m_textureLock);
    m_rooms->queue.hasCover = map.hasCover();
    m_rooms->queue.setCount(count);
    for (TextureStore* store : m_rooms->stores) store->setCount(count);
}

int32_t CDataProvider::GetPageNum() {
    const CSimpleLock guard(&m_textureLock);
    return m_rooms->queue.count;
}

bool CDataProvider::HasCover() {
    const CSimpleLock guard(&m_textureLock);
    return m_rooms->queue.hasCover;
}

void CDataProvider::SetButterflyFlag(bool butterfly) {
    const CSimpleLock guard(&m_textureLock);
    m_rooms->queue.spreads = butterfly;
}

// --- Settings

void CDataProvider::SetPageSize(int32_t width, int32_t height) {
    const CSimpleLock guard(&m_textureLock);
    m_rooms->resize({width, height, m_rooms->pageSize.coverDistance}, m_rooms->thumbnailBox);
}

void CDataProvider::SetCoverDist(int32_t x, int32_t y) {
    const CSimpleLock guard(&m_textureLock);
    m_rooms->resize({m_rooms->pageSize.width, m_rooms->pageSize.height, {x, y}}, m_rooms->thumbnailBox);
}

void CDataProvider::SetThumbnailSize(int32_t width, int32_t height) {
    const CSimpleLock guard(&m_textureLock);
    m_rooms->resize(m_rooms->pageSize, {width, height});
}

void CDataProvider::SetCoverName(const char* path) {
    const CSimpleLock guard(&m_textureLock);
    const std::string wanted = path ? path : "";
    // Only another path asks for a look at the file. The same path again leaves the state as it
    // is.
    if (std::exchange(m_rooms->coverPath, wanted) != wanted) m_rooms->cover = Rooms::Cover::WriteIfMissing;
    m_textureLock.Notify();
}

void CDataProvider::EnableFaceDetection(bool on) {
    const CSimpleLock guard(&m_textureLock);
    m_rooms->placeFaces = on;
}

void CDataProvider::SetFaceDetectListener(FaceListenerPtr listener) { m_rooms->faces.setListener(std::move(listener)); }

void CDataProvider::setProviderMode(_eProviderMode mode) {
    const CSimpleLock guard(&m_textureLock);
    // The range belonged to the other mode. An unknown range differs from whatever show() makes of
    // its numbers, so the next call counts as a change even if the numbers are the same.
    if (std::exchange(m_rooms->mode, mode) != mode) m_rooms->queue.visible = {};
}

// --- What is visible

void CDataProvider::SetVisiblePages(int32_t first, int32_t last) { m_rooms->show(kProviderPages, first, last); }
void CDataProvider::SetThumbnailVisiblePages(int32_t first, int32_t last) {
    m_rooms->show(kProviderThumbnails, first, last);
}

bool CDataProvider::IsPrepareCache() {
    const CSimpleLock guard(&m_textureLock);
    return m_rooms->queue.preparing;
}

void CDataProvider::SetPrepareChache(bool preparing) {
    const CSimpleLock guard(&m_textureLock);
    if (std::exchange(m_rooms->queue.preparing, preparing) != preparing) m_rooms->lookAround();
}

void CDataProvider::InvalidatePage(int32_t page) {
    bool isOnFront = page == 0;
    {
        const CSimpleLock guard(&m_textureLock);
        const TaskQueue& queue = m_rooms->queue;
        // Such a number raises no event either. After CloseBook the count is 0, so all pages end
        // here.
        if (page < 0 || page >= queue.count) return;
        for (TextureStore* store : m_rooms->stores) store->invalidate(page);
        // A cover is one sheet, and a photo may reach over its fold.
        isOnFront |= !queue.spreads && page == queue.count - 1;
        m_textureLock.Notify();
    }
    // Both calls stay outside of the block: one deletes a file and takes the lock itself, the
    // other runs the callback, which must not be called under a lock.
    if (isOnFront) m_rooms->changeCoverFile();
    raise(kEventPagesChanged);
}

// --- In a frame

void CDataProvider::ProcessTextures(bool all) {
    const CSimpleLock guard(&m_textureLock);
    // Names discarded by both stores end here, but only the store of the current mode uploads. The
    // other one keeps its bitmaps until the mode changes.
    m_rooms->discarded.deleteAll();
    (m_rooms->mode == kProviderThumbnails ? m_rooms->thumbnails : m_rooms->pages).upload(all);
}

bool CDataProvider::EnsureDrawing() {
    const CSimpleLock guard(&m_textureLock);
    return m_rooms->startDrawing();
}

GLuint CDataProvider::GetTexture(int32_t page, GLuint missing) {
    const CSimpleLock guard(&m_textureLock);
    for (TextureStore* store : {&m_rooms->pages, &m_rooms->thumbnails})
        if (const GLuint name = store->nameOf(page)) return name;
    return missing;
}

GLuint CDataProvider::GetThumbnailTexture(int32_t page, GLuint missing) {
    const CSimpleLock guard(&m_textureLock);
    const TaskQueue& queue = m_rooms->queue;
    // With a cover, single pages and a count of 11, pages 1 and 9 answer `missing` even if they
    // have a texture.
    if (queue.isInsideOfCover(page)) return missing;
    for (TextureStore* store : {&m_rooms->thumbnails, &m_rooms->pages})
        if (const GLuint name = store->nameOf(page)) return name;
    return missing;
}

bool CDataProvider::IsTextureUploaded(int32_t page) {
    const CSimpleLock guard(&m_textureLock);
    return m_rooms->pages.nameOf(page) != 0;
}

void CDataProvider::deleteAllTexture() {
    const std::vector<GLuint> names = TakeTextures();
    glDeleteTextures(static_cast<GLsizei>(names.size()), names.data());
}

std::vector<GLuint> CDataProvider::TakeTextures() {
    deleteEditTexture();
    const CSimpleLock guard(&m_textureLock);
    // With the range unknown, lookAround does nothing, so the pictures are not drawn again until
    // the next show().
    m_rooms->queue.visible = {};
    for (TextureStore* store : m_rooms->stores) store->keepOnly([](int32_t) { return false; });
    return m_rooms->discarded.take();
}

void CDataProvider::ResetTextures() {
    const CSimpleLock guard(&m_textureLock);
    ZEL_LOG(LogPriority::Information, kFrameworkTag, "ResetTextures");
    // The names are forgotten, not deleted: in the new context the same numbers may belong to
    // other textures.
    for (TextureStore* store : m_rooms->stores) store->forgetNames();
    m_rooms->discarded.forget();
    m_rooms->prepareAgain();
}
