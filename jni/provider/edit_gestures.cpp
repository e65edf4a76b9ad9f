#include "jni/provider/rooms.h"

void CDataProvider::OnClick(int32_t, int32_t, int32_t) {}
void CDataProvider::SetText(const char16_t*) {}
bool CDataProvider::OnDragDrop(const char16_t*, int32_t, int32_t, int32_t) { return false; }
void CDataProvider::OnScroll(int32_t, int32_t, int32_t, int32_t, int32_t, int32_t, int32_t, float, float) {}
void CDataProvider::OnMultiTouchBegin(int32_t, int32_t, int32_t, int32_t, int32_t, int32_t) {}
void CDataProvider::OnMultiTouchMove(int32_t, int32_t, int32_t, int32_t, int32_t, int32_t, float, double) {}
void CDataProvider::OnMultiTouchEnd(int32_t, int32_t, int32_t, int32_t, int32_t, int32_t, float, double) {}
