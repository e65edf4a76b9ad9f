#pragma once

// A change of the layout that can be taken back.

#include "Kv4Prj/layout/area/area.h"
#include "Kv4Prj/tools/undo.h"

// Puts the old page of cells back, and with it what quick mode had noted there.
class CSmartLayoutReplaceUndoRedo final : public CKvSubPageChangeUndoRedo {
public:
    explicit CSmartLayoutReplaceUndoRedo(CKvPrjSmartPhotoLayoutObj& area)
        : CKvSubPageChangeUndoRedo(area.GetPeObj()), m_area(share(&area)) {}

    void Begin() {
        CKvSubPageChangeUndoRedo::Begin();
        m_preparedBefore = m_area->isPrepared();
    }
    void End() {
        CKvSubPageChangeUndoRedo::End();
        m_preparedAfter = m_area->isPrepared();
    }
    int32_t Undo() override {
        CKvSubPageChangeUndoRedo::Undo();
        return restored(m_preparedBefore);
    }
    int32_t Redo() override {
        CKvSubPageChangeUndoRedo::Redo();
        return restored(m_preparedAfter);
    }

private:
    int32_t restored(bool prepared) {
        m_area->setPrepared(prepared);
        KPIG::NotifyPrjviewPhotoLayoutObjsChanged(m_area);
        return 0;
    }

    CKVAutoPtr<CKvPrjSmartPhotoLayoutObj> m_area;
    bool m_preparedBefore = true;
    bool m_preparedAfter = true;
};

// A change that answers false hands out no node.
template <class Change>
int32_t asOneStep(CKvPrjSmartPhotoLayoutObj& area, IKVUndoRedoNode** undo, bool notify, Change change) {
    auto node = adopt(undo ? new CSmartLayoutReplaceUndoRedo(area) : nullptr);
    if (node) node->Begin();
    if (!change()) return 0;
    if (node) {
        node->End();
        *undo = node.Detach();
    }
    if (notify) KPIG::NotifyPrjviewPhotoLayoutObjsChanged(&area);
    return 1;
}
