#include "document/node/object.h"

#include <algorithm>

#include "document/content/layer.h"
#include "document/content/mask.h"
#include "document/node/context.h"
#include "document/node/page.h"

namespace ProjectEngine {

CPEObject::CPEObject(CPEContext* context)
    : CPEElement(context), m_twin(makeTwin(PAE::PA_ContainerCreate, context->GetPAEContext())) {
    setTwinMatrix(m_twin.get(), defTMap);
}

CPEObject::CPEObject(const CPEObject& other)
    : CPEElement(other),
      m_values(other.m_values),
      m_twin(makeTwin(PAE::PA_ContainerCreate, GetPEContext()->GetPAEContext())) {
    ParseSetMask(copyOf(other.GetMask()));
    ParseSetImage(copyOf(other.GetImage()));
    ParseSetPLPage(copyOf(other.GetPLPage()));
    copyChildren(other);
    updateTwin();
}

CPEObject::~CPEObject() {
    ParseSetImage({});
    ParseSetMask({});
    ParseSetPLPage({});
}

CPEObject* CPEObject::clone() const {
    auto* copy = new CPEObject(*this);
    if (parent()) copy->rebaseOutOf(*parent());
    return copy;
}

void CPEObject::ZUIParseEnd() {
    GetPLLayoutSize(&m_values.frameSize);
    CPEElement::ZUIParseEnd();
    if (m_mask) m_mask->ZUIParseEnd();
    if (m_layer) m_layer->ZUIParseEnd();
    if (m_plPage) m_plPage->ZUIParseEnd();
    SyncPLInfo();
}

void CPEObject::forEachElement(const std::function<void(CPEElement&)>& visit) {
    CPEElement::forEachElement(visit);
    if (m_plPage) m_plPage->forEachElement(visit);
}

// --- Layer and mask

void CPEObject::ParseSetImage(Ref<CPELayer> layer) {
    if (layer.get() == m_layer) return;
    if (m_twin) m_twin->SetLayer(layer ? layer->renderTwin() : nullptr);
    if (m_layer) m_layer->SetParent(nullptr);
    m_layer = std::move(layer);
    if (m_layer) m_layer->SetParent(this);
}

void CPEObject::ParseSetMask(Ref<CPEMaskLF> mask) {
    if (mask.get() == m_mask) return;
    if (m_twin) m_twin->SetMask(mask ? mask->renderTwin() : nullptr);
    if (m_mask) m_mask->SetParent(nullptr);
    m_mask = std::move(mask);
    if (m_mask) m_mask->SetParent(this);
}

void CPEObject::hookContentTwins() {
    if (!m_twin) return;
    m_twin->SetMask(m_mask ? m_mask->renderTwin() : nullptr);
    m_twin->SetLayer(m_layer ? m_layer->renderTwin() : nullptr);
}

bool CPEObject::SetImage(CPELayer* layer) {
    if (!layer || layer->owner()) return false;
    ParseSetImage(share(layer));
    layer->keepPresentLayout();
    layerPlacementChanged();
    return true;
}

bool CPEObject::SetMask(CPEMaskLF* mask) {
    if (!mask || mask->owner()) return false;
    ParseSetMask(share(mask));
    mask->keepPresentLayout();
    maskChanged();
    return true;
}

void CPEObject::maskChanged() {
    Dirty(kDirtyMaskPlacement);
    updateTwinSize();
    if (m_layer) m_layer->MaskUpdated();
}

void CPEObject::layerPlacementChanged() {
    Dirty(kDirtyLayerPlacement);
    if (!m_mask) updateTwinSize();
}

bool CPEObject::HasUserImage() const {
    return m_layer && (m_layer->GetFSRef() || m_layer->GetStream()) && m_layer->IsUserImage();
}

// The mask first, since the layer follows it.
void CPEObject::PrepareRequestData() {
    if (m_mask) m_mask->PrepareRequestData();
    if (m_layer) m_layer->PrepareRequestData();
    if (m_plPage)
        m_plPage->PrepareRequestData();
    else
        CPEElement::PrepareRequestData();
}

Result CPEObject::stepOwnFaces() {
    if (BePLObject()) return m_plPage ? m_plPage->AdjustLayoutBasedonFacesDoStep() : kFinished;
    return m_mask && HasUserImage() ? m_layer->AdjustLayoutBasedonFacesDoStep() : kFinished;
}

// --- Appearance

bool CPEObject::SetPadding(uint32_t color) {
    if (IsLocked()) return false;
    if (std::exchange(m_values.padding, color) == color) return true;
    if (m_values.usePadding) Dirty(kDirtyPadding);
    updatePadding();
    return true;
}

bool CPEObject::UsePadding(bool on) {
    if (IsLocked()) return false;
    if (std::exchange(m_values.usePadding, on) == on) return true;
    Dirty(kDirtyPadding);
    updatePadding();
    return true;
}

bool CPEObject::SetDropShadow(const tagShadowParam* shadow) {
    if (!setUnlessLocked(elementValues().dropShadow, shadow ? std::optional(*shadow) : std::nullopt)) return false;
    updateShadows();
    return true;
}

bool CPEObject::SetInnerShadow(const tagShadowParam* shadow) {
    if (!shadow || !m_mask || !setUnlessLocked(elementValues().innerShadow, *shadow)) return false;
    updateShadows();
    return true;
}

void CPEObject::UseInnerShadow(bool on) {
    if (m_mask && setUnlessLocked(elementValues().innerShadowOn, on)) updateShadows();
}

const tagShadowParam* CPEObject::drawnShadow(PAE::ShadowType type) const {
    const ElementValues& values = elementValues();
    if (type == PAE::kInnerShadow) return values.innerShadowOn ? &values.innerShadow : nullptr;
    return values.dropShadow ? &*values.dropShadow : nullptr;
}

void CPEObject::GetShadowFeatherOffset(uint32_t& feather, tagPOINT& offset, PAE::ShadowType type) {
    const tagShadowParam shadow = drawnShadow(type) ? *drawnShadow(type) : tagShadowParam{};
    const tagTransInfo onDisplay = partsOf(GetRunTransform().value_or(defTMap));
    const double scale = std::min(onDisplay.rx, onDisplay.ry);
    feather = shadow.feather;
    offset = {toI32(shadow.x * scale + 0.5), toI32(shadow.y * scale + 0.5)};
}

bool CPEObject::getShadowMask(PAE::ShadowType type, MBITMAP* mask) {
    PrepareRequestData();
    return m_twin && mask && m_twin->GetShadowMask(type, mask) == kOk;
}

void CPEObject::SetObjectType(PEObjectType type) {
    if (setUnlessLocked(m_values.type, type)) updateVisibility();
}

void CPEObject::SetPlaceholder(bool on) {
    if (on != BePlaceholder()) SetObjectType(on ? kPlaceholderObject : kOrdinaryObject);
}

bool CPEObject::VisibleForObjectType() const {
    return BePlaceholder() ? showsPlaceholders() : m_values.type != kUserImageObject;
}

// --- The twin

void CPEObject::updateTwin() {
    CPEElement::updateTwin();
    updatePadding();
    updateShadows();
    updateTwinSize();
}

void CPEObject::updatePadding() {
    if (m_twin) m_twin->SetPadding(m_values.usePadding, m_values.padding);
}

void CPEObject::updateShadows() {
    if (!m_twin) return;
    for (const PAE::ShadowType type : {PAE::kDropShadow, PAE::kInnerShadow}) {
        const tagShadowParam* shadow = drawnShadow(type);
        m_twin->EnableShadow(type, shadow != nullptr);
        if (!shadow) continue;
        const PAE::_tagSHADOW_PARAM drawn{shadow->feather, shadow->color, shadow->x, shadow->y, shadow->opacity & 0xFF};
        m_twin->SetShadowParam(type, &drawn);
    }
}

// From what is known already: a placement that is computed later reports itself.
void CPEObject::updateTwinSize() {
    if (!m_twin) return;
    if (BePLObject()) {
        m_twin->SetSize(m_values.frameSize.cx, m_values.frameSize.cy);
    } else if (const CPEContent* shape = shapePart(); shape && shape->placement().matrix) {
        const tagDRECT box = boundsOf(*shape->placement().matrix);
        m_twin->SetSize(box.right - box.left, box.bottom - box.top);
    }
}

CPEContent* CPEObject::shapePart() const {
    if (m_mask) return m_mask;
    return m_layer;
}

void CPEObject::appendToTwin(PAE::IContainer* child) {
    if (m_twin && child) m_twin->AddContainer(child);
}

void CPEObject::removeFromTwin(PAE::IContainer* child) {
    if (m_twin && child) m_twin->RemoveContainer(child);
}

// --- Pictures of the photo

CPELayer* CPEObject::photo() const { return m_layer && m_layer->GetPEType() == kTypeImageLayer ? GetImage() : nullptr; }

bool CPEObject::CreateHeroImage(const tagHeroImageInfo* info) {
    return info && m_mask && photo() && m_layer->CreateHeroImage(*info);
}

bool CPEObject::ExportUserImageInfo(tagUserImageInfo* info) {
    if (!info || !photo()) return false;
    info->shape = m_mask && m_mask->GetPEType() == kTypeOvalMask ? kOvalFrame : kRectangularFrame;
    const auto onPaper = shapePart()->GetRTTransform(false);
    if (!onPaper) return false;
    const Matrix intoArea =
        translation(-1.0 * info->area.left, -1.0 * info->area.top) * scaling(info->scale, info->scale);
    SeparateTransform(*onPaper * intoArea, info->placement);
    return true;
}

bool CPEObject::ExportUserImage(tagUserImageInfo* info) {
    if (!info || !photo()) return false;
    ExportUserImageInfo(info);
    return !info->exportImage || m_layer->ExportUserImage(*info);
}

}  // namespace ProjectEngine
