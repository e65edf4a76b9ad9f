#include "jni/provider/provider.h"

// Nothing is drawn yet.

struct EditPage {};
struct CDataProvider::Rooms {
    EditPage sides[2];
};

CDataProvider::CDataProvider(DataProviderCallback callback, void* context)
    : m_callback(callback), m_context(context), m_rooms(std::make_unique<Rooms>()) {}
CDataProvider::~CDataProvider() = default;

EditPage& CDataProvider::editPage(EditSide side) { return m_rooms->sides[side == kRightSide]; }

void CDataProvider::CloseBook() {}
void CDataProvider::SetProject(IKv4Prj*) {}
void CDataProvider::SetPageNum(int32_t) {}
int32_t CDataProvider::GetPageNum() { return {}; }
void CDataProvider::SetButterflyFlag(bool) {}
void CDataProvider::SetPageSize(int32_t, int32_t) {}
void CDataProvider::SetThumbnailSize(int32_t, int32_t) {}
void CDataProvider::SetCoverDist(int32_t, int32_t) {}
void CDataProvider::SetCoverName(const char*) {}
void CDataProvider::EnableFaceDetection(bool) {}
void CDataProvider::SetFaceDetectListener(FaceListenerPtr) {}
void CDataProvider::setProviderMode(_eProviderMode) {}
void CDataProvider::SetVisiblePages(int32_t, int32_t) {}
void CDataProvider::SetThumbnailVisiblePages(int32_t, int32_t) {}
bool CDataProvider::IsPrepareCache() { return false; }
void CDataProvider::SetPrepareChache(bool) {}
void CDataProvider::InvalidatePage(int32_t) {}
void CDataProvider::ProcessTextures(bool) {}
GLuint CDataProvider::GetTexture(int32_t, GLuint missing) { return missing; }
GLuint CDataProvider::GetThumbnailTexture(int32_t, GLuint missing) { return missing; }
void CDataProvider::deleteAllTexture() {}
void CDataProvider::ResetTextures() {}
void CDataProvider::ResetEditTexture() {}
bool CDataProvider::InsertBlankPage(int32_t) { return false; }
bool CDataProvider::RemovePage(int32_t) { return false; }
bool CDataProvider::ChangeOrder(int32_t, int32_t) { return false; }
void CDataProvider::PrepareEditPageData(int32_t, EditSide) {}
void CDataProvider::OnClick(int32_t, int32_t, int32_t) {}
void CDataProvider::SetText(const char16_t*) {}
bool CDataProvider::OnDragDrop(const char16_t*, int32_t, int32_t, int32_t) { return false; }
void CDataProvider::OnScroll(int32_t, int32_t, int32_t, int32_t, int32_t, int32_t, int32_t, float, float) {}
void CDataProvider::OnMultiTouchBegin(int32_t, int32_t, int32_t, int32_t, int32_t, int32_t) {}
void CDataProvider::OnMultiTouchMove(int32_t, int32_t, int32_t, int32_t, int32_t, int32_t, float, double) {}
void CDataProvider::OnMultiTouchEnd(int32_t, int32_t, int32_t, int32_t, int32_t, int32_t, float, double) {}
void CDataProvider::ClearEditPageData(EditSide) {}
void CDataProvider::deleteEditTexture() {}
void CDataProvider::Abort() {}
bool CDataProvider::IsTextureUploaded(int32_t) { return false; }
