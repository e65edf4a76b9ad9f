/*
 * Keeps a layer's source, opacity and placement, and answers for its bounds. A change goes into
 * the stored values first, then to the render twin, and then marks the owner dirty, so that the
 * page is drawn again. Moves, zooms, turns and SetInfo all end in placeByHand, which gives up the
 * automatic fit. The bounds come either from the layer's own matrix or from what the twin has
 * drawn.
 */
#include "document/content/layer.h"

#include <cmath>
#include <utility>

#include "document/content/mask.h"
#include "document/node/object.h"
#include "document/placement/gestures.h"
#include "platform/platform.h"

namespace ProjectEngine {
namespace {

// Null when memory is short. The source keeps its position.
MStreamHandle copyInMemory(MStreamHandle source) {
    MStreamHandle copy = MStreamOpenFromMemoryBlock(nullptr, 0x10000);
    // Each step runs only when the one before succeeded, and a copy that came out short counts as
    // failed. The source goes back to its old position in either case; the copy is rewound, so
    // that its reader starts at the first byte.
    const uint32_t position = MStreamTell(source), bytes = MStreamGetSize(source);
    const bool whole = copy && MStreamSeek(source, kFromStart, 0) == 0 && MStreamCopy(source, copy, bytes) == bytes;
    MStreamSeek(source, kFromStart, static_cast<int32_t>(position));
    if (whole && MStreamSeek(copy, kFromStart, 0) == 0) return copy;
    MStreamClose(copy);
    return nullptr;
}

}  // namespace

// The copy gets a stream of its own, because each layer closes its stream when it goes. When
// memory is short, the copy has none.
CPELayer::CPELayer(const CPELayer& other)
    : CPEContent(other), m_values(other.m_values), m_stream(other.m_stream ? copyInMemory(other.m_stream) : nullptr) {}

// The twin that read the stream was a member of the kind, and is gone.
CPELayer::~CPELayer() { MStreamClose(m_stream); }

// Null means that the layer leaves its object; there is no mask to follow then.
void CPELayer::SetParent(CPEObject* object) {
    CPEContent::SetParent(object);
    if (object) MaskUpdated();
}

void CPELayer::updateTwin() {
    if (!renderTwin()) return;
    renderTwin()->SetOpacity(m_values.opacity);
    if (placement().matrix) setTwinMatrix(renderTwin(), *placement().matrix);
}

// The twin has the new matrix before the object is told, so whatever the object does in answer
// finds the twin up to date.
void CPELayer::TransformUpdated() {
    if (placement().matrix) setTwinMatrix(renderTwin(), *placement().matrix);
    dirtyOwner(kDirtyLayerPlacement);
    if (owner()) owner()->layerPlacementChanged();
}

// --- Source and appearance

void CPELayer::PostSetFSRef() {
    // A file replaces the stream. The member is cleared before the close, so it does not point at
    // a closed stream.
    MStreamClose(std::exchange(m_stream, nullptr));
    sourceChanged();
    dirtyOwner(kDirtyLayerContent);
}

MStreamHandle CPELayer::SetStream(MStreamHandle stream) {
    // The present stream is refused as well: answering it as the previous one would invite the
    // caller to close a stream that is still in use.
    if (!UseFile() || IsLocked() || stream == m_stream) return nullptr;
    // The swap comes first, so that the calls below already find the new stream in m_stream.
    const MStreamHandle previous = std::exchange(m_stream, stream);
    setFile({});
    UpdatePAEStream();
    sourceChanged();
    dirtyOwner(kDirtyLayerContent);
    return previous;
}

bool CPELayer::SetOpacity(uint8_t opacity) {
    if (!m_values.canChangeOpacity || IsLocked()) return false;
    // The same value counts as success, but nothing is marked for drawing.
    if (std::exchange(m_values.opacity, opacity) == opacity) return true;
    if (renderTwin()) renderTwin()->SetOpacity(opacity);
    dirtyOwner(kDirtyLayerOpacity);
    return true;
}

// --- Placement

bool CPELayer::placeByHand(const std::optional<Matrix>& m) {
    // The style changes only after the matrix was accepted; a refused one leaves the fit in force.
    if (!SetTransformPri(m)) return false;
    m_values.style = kPlacedByHand;
    return true;
}

bool CPELayer::SetInfo(tagTransInfo* info) {
    if (!info || !(info->valid & tagTransInfo::kAll) || IsLocked()) return false;
    // The parts that are not given come from the fit.
    GetTransform();
    return placeByHand(matrixWith(*info)) && GetInfo(info);
}

bool CPELayer::CanZoomByPri(double factor) {
    __tag_size picture;
    const auto m = GetTransform();
    if (!m || !GetOriginSize(&picture)) return false;
    const tagDRECT box = boundsOf(*m);
    // With an edge held, only the extent at right angles to it is measured: the box's width for
    // left and right, its height for top and bottom. Otherwise both scales must stay within the
    // levels.
    switch (GetOperateStyle()) {
        case kAboutLeftEdge:
        case kAboutRightEdge:
            return isWithinLevels(box.right - box.left, picture.cx, factor);
        case kAboutTopEdge:
        case kAboutBottomEdge:
            return isWithinLevels(box.bottom - box.top, picture.cy, factor);
        default:
            const tagTransInfo parts = partsOf(*m);
            return isWithinLevels(parts.rx, picture.cx, factor) && isWithinLevels(parts.ry, picture.cy, factor);
    }
}

tagDPOINT CPELayer::frameCenter() {
    // The mask decides as soon as there is one, even without a matrix; defTMap stands in then.
    CPEMaskLF* mask = owner() ? owner()->GetMask() : nullptr;
    return centerOf((mask ? mask->GetTransform() : GetTransform()).value_or(defTMap));
}

bool CPELayer::ZoomByPri(double factor) { return placeByHand(zoomedBy(factor, frameCenter())); }

// The turn is made in the space of the object's parent, so that a mirrored object does not reverse it.
bool CPELayer::RotatePri(int32_t degrees) {
    const auto m = GetTransform();
    if (!owner() || !m) return false;
    const Matrix toParent = owner()->GetTransform().value_or(defTMap);
    tagDPOINT pivot = frameCenter() * toParent;
    if (GetOperateStyle() == kAboutFreePoint) {
        pivot = GetOperateFreePoint();
        // The free point lies outside the parent's space and is taken back through the parent's
        // matrix. An object without a parent uses it as it is.
        if (CPEElement* parent = owner()->parent())
            CalcOrigin(pivot.x, pivot.y, parent->GetEleTransformBySize(GetLayoutInfo()).value_or(defTMap));
    }
    return placeByHand(changedIn(*m, toParent, about(pivot, turning(degrees))));
}

bool CPELayer::GetInfoToContext(tagTransInfo* info) {
    __tag_size picture;
    PAE::_tagMATRIX t;
    if (!info || !renderTwin() || !GetTransform() || !GetOriginSize(&picture)) return false;
    if (renderTwin()->GetMatrixToContext(&t) != kOk) return false;
    // Points stand to the left of a matrix here, so the translation goes into the last row, and
    // m10 and m01 change places.
    const Matrix toContext{{{t.m00, t.m10, 0}, {t.m01, t.m11, 0}, {t.tx, t.ty, 1}}};
    *info = partsOf(pixelsToUnitSquare(picture) * toContext);
    return true;
}

// --- Bounds

bool CPELayer::takesRoom() {
    // Callers must have tested the twin for null.
    return renderTwin()->IsVisible() && (renderTwin()->IsValid() || standsInForAPicture()) && GetTransform();
}

bool CPELayer::GetDspBounds(__tag_rect* bounds) {
    if (!bounds || !renderTwin()) return false;
    *bounds = {};
    // A layer that takes no room is a success with an empty rectangle; false is left for a failed
    // measurement.
    return !takesRoom() || boundsOnDisplay(bounds);
}

bool CPELayer::GetDspBoundsNoLimitation(__tag_rect* bounds) {
    if (!bounds || !renderTwin()) return false;
    *bounds = {};
    return !takesRoom() || renderTwin()->GetBoundingBoxNoLimitation(bounds) == kOk;
}

bool CPELayer::GetLayerDBounds(tagDRECT* bounds) {
    const auto m = UseFile() ? GetRTTransform(false) : std::nullopt;
    return m && CalcDRectBounds(bounds, *m);
}

std::optional<tagDRECT> CPELayer::GetLayerDBoundsBySize(const tagPELayoutInfo& at) {
    const auto m = UseFile() ? GetTransformBySize(at) : std::nullopt;
    return m ? std::optional(boundsOf(*m * objectMatrixAt(at))) : std::nullopt;
}

bool CPELayer::IsContainPt(tagPOINT point) {
    const auto m = GetRTTransform(true);
    // The point is taken back into the layer's own square, which reaches from -0.5 to 0.5. With a
    // square drawn 100 wide about x 100, x 149 becomes 0.49 and hits, while x 150 becomes 0.5 and
    // misses. A matrix without an inverse contains nothing.
    const auto back = m ? inverseOf(*m) : std::nullopt;
    if (!back) return false;
    const tagDPOINT inside = tagDPOINT{static_cast<double>(point.x), static_cast<double>(point.y)} * *back;
    return std::abs(inside.x) < 0.5 && std::abs(inside.y) < 0.5;
}

}  // namespace ProjectEngine
