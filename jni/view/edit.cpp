/*
 * Answers the engine's editing calls with constants, whatever the arguments: a drop gives -1,
 * gestures and text give 0, edit mode is reported as off, and the rest do nothing.
 */
#include "jni/view/view.h"

// Pages can be looked at, but not changed yet.

int32_t CGLEngine::OnDragDrop(const char16_t*, int32_t, int32_t) { return -1; }
int32_t CGLEngine::OnMultiTouchBegin(int32_t, int32_t, int32_t, int32_t) { return 0; }
int32_t CGLEngine::OnMultiTouchMove(int32_t, int32_t, int32_t, int32_t, float, double) { return 0; }
void CGLEngine::OnMultiTouchEnd(int32_t, int32_t, int32_t, int32_t, float, double) {}
int32_t CGLEngine::SetText(const char16_t*) { return 0; }
void CGLEngine::EntryEdit() {}
void CGLEngine::ExitEdit() {}
bool CGLEngine::IsEditState() { return false; }
void CGLEngine::EditInvalidatePage() {}
