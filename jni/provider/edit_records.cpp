#include "jni/provider/rooms.h"

void CDataProvider::PrepareEditPageData(int32_t, EditSide) {}
void CDataProvider::ClearEditPageData(EditSide) {}
void CDataProvider::deleteEditTexture() {}
void CDataProvider::ResetEditTexture() {}
