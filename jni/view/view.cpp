#include "jni/view/view.h"

#include "jni/provider/provider.h"

// Nothing is shown yet.

struct CGLEngine::State {
    AlbumListenerPtr listener;
    std::unique_ptr<CDataProvider> provider;
};

CGLEngine::CGLEngine(AlbumListenerPtr listener) : m_state(std::make_unique<State>()) {
    m_state->listener = std::move(listener);
    m_state->provider = std::make_unique<CDataProvider>(dataProviderCallback, this);
}
CGLEngine::~CGLEngine() = default;

void CGLEngine::dataProviderCallback(int32_t code, int32_t argument, const char16_t* text, void* view) {
    if (view) static_cast<CGLEngine*>(view)->DataLoaded(code, argument, text);
}
void CGLEngine::DataLoaded(int32_t, int32_t, const char16_t*) {}

void CGLEngine::Setup() {}
void CGLEngine::ViewportChanged(int32_t, int32_t) {}
void CGLEngine::DrawFrame() {}
void CGLEngine::CloseBook() {}
void CGLEngine::SetProject(IKv4Prj*, int32_t) {}
void CGLEngine::setButterflyFlag(bool) {}
void CGLEngine::SetAvailableArea(const __tag_rect*) {}
__tag_rect CGLEngine::GetAvailableArea() { return {}; }
void CGLEngine::SetWorkspace(const __tag_rect*) {}
__tag_size CGLEngine::GetCellSize() { return {}; }
void CGLEngine::SetThumbnailSize(int32_t, int32_t) {}
void CGLEngine::SetCoverDist(int32_t, int32_t) {}
void CGLEngine::SetCoverName(const char*) {}
void CGLEngine::enableFaceDetection(bool) {}
void CGLEngine::SetFaceDetectListener(FaceListenerPtr) {}
void CGLEngine::setPreserveEGLContextOnPause(bool) {}
void CGLEngine::SetPlayTime(uint32_t) {}
void CGLEngine::SetPadding(const __tag_rect*) {}
void CGLEngine::SetSpacing(const __tag_size*) {}
void CGLEngine::SetCellX(int32_t) {}
void CGLEngine::SetCellY(int32_t) {}
int32_t CGLEngine::GetCurPage() { return {}; }
int32_t CGLEngine::GetPageNum() { return {}; }
bool CGLEngine::IsAtFirst() { return false; }
bool CGLEngine::IsAnimation() { return false; }
ViewMode CGLEngine::GetViewMode() { return kPageView; }
PlayMode CGLEngine::GetPlayMode() { return {}; }
void CGLEngine::SetPlayMode(PlayMode) {}
int32_t CGLEngine::SeekTo(int32_t) { return {}; }
void CGLEngine::doExitGL() {}
int32_t CGLEngine::OnScroll(int32_t, float, float, float, float, float, float) { return {}; }
int32_t CGLEngine::OnFling(float, float) { return {}; }
int32_t CGLEngine::OnShowPress(float, float) { return {}; }
int32_t CGLEngine::OnClick(float, float) { return {}; }
int32_t CGLEngine::OnDoubleClick(float, float) { return {}; }
int32_t CGLEngine::OnDrag(int32_t, float, float) { return {}; }
int32_t CGLEngine::OnDragOver(int32_t, int32_t) { return {}; }
int32_t CGLEngine::OnDragDrop(const char16_t*, int32_t, int32_t) { return {}; }
int32_t CGLEngine::OnMultiTouchBegin(int32_t, int32_t, int32_t, int32_t) { return {}; }
int32_t CGLEngine::OnMultiTouchMove(int32_t, int32_t, int32_t, int32_t, float, double) { return {}; }
void CGLEngine::OnMultiTouchEnd(int32_t, int32_t, int32_t, int32_t, float, double) {}
int32_t CGLEngine::SetText(const char16_t*) { return {}; }
int32_t CGLEngine::EnterMultiPage() { return {}; }
int32_t CGLEngine::ExitMultiPage() { return {}; }
int32_t CGLEngine::InsertBlankPage(int32_t) { return {}; }
int32_t CGLEngine::RemovePage(int32_t) { return {}; }
void CGLEngine::EntryEdit() {}
void CGLEngine::ExitEdit() {}
bool CGLEngine::IsEditState() { return false; }
void CGLEngine::EditInvalidatePage() {}
void CGLEngine::OnPause() {}
void CGLEngine::OnResume() {}
