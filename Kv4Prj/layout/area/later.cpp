// Not built yet: refused, and nothing changes.

#include "Kv4Prj/layout/area/area.h"

int32_t CKvPrjSmartPhotoLayoutObj::ApplLayoutAlgorithm(const CQuvStringW&, int32_t) { return 0; }
int32_t CKvPrjSmartPhotoLayoutObj::ApplPLLayoutPage(IPage*) { return 0; }
// The undo argument is not written here or in the two methods below, so a caller that reads it
// afterwards must have set it beforehand.
int32_t CKvPrjSmartPhotoLayoutObj::SetImgFrame(IObject*, IKVUndoRedoNode**) { return 0; }
int32_t CKvPrjSmartPhotoLayoutObj::SetImgFrameUsePaper(IObject*, IKVUndoRedoNode**) { return 0; }
int32_t CKvPrjSmartPhotoLayoutObj::SetImgCutter(const CQuvStringW&, IKVUndoRedoNode**) { return 0; }
