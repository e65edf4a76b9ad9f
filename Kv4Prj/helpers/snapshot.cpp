// An object's placement, kept for later.

#include "Kv4Prj/helpers/helpers.h"

using namespace ProjectEngine;

void PH::CSaveObjInfo::SaveInfo(IObject* object, bool) {
    m_object = object;
    m_placement = placementOf(object);
    m_mask = placementOf(GetMask(object));
    ILayer* layer = GetLayer(object);
    if (!layer) return;
    // Asking a fitted photo where it lies would open its file.
    m_fitIn = layer->IsFitIn();
    m_fitOut = layer->IsFitOut();
    if (!m_fitIn && !m_fitOut) m_layer = placementOf(layer);
    if (layer->GetType() == kTypeTileLayer) layer->GetFrameSize(&m_frameSize);
}

// Needs an earlier SaveInfo. Object and mask go first, so that a fitted layer is fitted to the
// restored placement. A tile layer gets back only its frame size, and the layer of a text is left
// alone.
void PH::CSaveObjInfo::RestoreInfo() {
    const LocksLifted free(m_object);
    restoreObjectAndMask();
    ILayer* layer = GetLayer(m_object);
    if (layer && layer->GetType() == kTypeTileLayer)
        layer->SetFrameSize(&m_frameSize);
    else if (!IsPeObjText(m_object))
        restoreLayer();
}

void PH::CSaveObjInfo::restoreObjectAndMask() {
    place(m_object, m_placement);
    place(GetMask(m_object), m_mask);
}

void PH::CSaveObjInfo::restoreLayer() {
    ILayer* layer = GetLayer(m_object);
    if (!layer) return;
    // SaveInfo keeps no placement for a fitted layer, so the fit is carried out again instead;
    // m_layer counts only when neither flag is set.
    if (m_fitIn)
        layer->FitIn();
    else if (m_fitOut)
        layer->FitOut();
    else
        place(layer, m_layer);
}
