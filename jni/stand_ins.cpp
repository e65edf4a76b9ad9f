// Until layouts and face detection are there: rows of photos, and photos without faces. The real ones take their place
// by themselves; then this file goes.

#include "Kv4Prj/layout/area/layout_manager_stand_in_test.cpp"
#include "document/document.h"

namespace ProjectEngine {
__attribute__((weak)) FaceDetectHandle PE_FaceDetectStart(const char16_t*, __tag_rect*, int32_t, int32_t*) {
    return nullptr;
}
__attribute__((weak)) Result PE_FaceDetectDostep(FaceDetectHandle) { return kFailed; }
__attribute__((weak)) void PE_FaceDetectEnd(FaceDetectHandle) {}
}  // namespace ProjectEngine
