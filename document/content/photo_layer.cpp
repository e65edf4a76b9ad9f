/*
 * Keeps a picture in its cell in one of two states. While it is fitted, its matrix is dropped when
 * the mask, the file or a flag changes, and computed again from the picture's size, its turn and
 * the mask's bounds. The first placement by hand turns the fits into layouts, and from then on the
 * matrix is kept and the limit may correct it. A render twin holds the same file or stream, and an
 * edition number tells when the file behind it has become another.
 */
#include "document/content/photo_layer.h"

#include <algorithm>
#include <utility>

#include "document/content/image_files.h"
#include "document/content/mask.h"
#include "document/content/photo_limit.h"
#include "document/node/object.h"

namespace ProjectEngine {
namespace {

CPEMaskLF* maskOf(const CPEObject* object) { return object ? object->GetMask() : nullptr; }

// Nothing when the photo is not limited, has no mask, or its size is unknown; callers then leave
// the matrix as it is. The size is the stored one, since the turn is already part of the matrix.
std::optional<CImageLimit> limitOf(CPEImageLayer& photo) {
    CPEMaskLF* mask = photo.IsLimited() ? maskOf(photo.owner()) : nullptr;
    const auto shape = mask ? mask->outerMatrix() : std::nullopt;
    __tag_size size;
    if (!shape || !photo.GetOriginSize(&size)) return std::nullopt;
    return CImageLimit(size, *shape);
}

}  // namespace

CPEImageLayer::CPEImageLayer(CPEContext* context)
    : CPELayer(context), m_twin(makeTwin(PAE::PA_FileLayerCreate, renderContext())) {
    fileValues().pathType = kPathAbsolute;
}

// m_facesDone is not copied and starts as false, so a copy that is still fitted is due for faces
// again.
CPEImageLayer::CPEImageLayer(const CPEImageLayer& other)
    : CPELayer(other),
      m_values(other.m_values),
      m_designedSize(other.m_designedSize),
      m_edition(other.m_edition),
      m_placedByFaces(other.m_placedByFaces),
      m_twin(makeTwin(PAE::PA_FileLayerCopy, other.m_twin.get())) {
    if (other.GetStream()) UpdatePAEStream();
}

void CPEImageLayer::ZUIParseEnd() {
    // A matrix that was read for a fitted photo is dropped, as it follows from the mask. The limit
    // comes after the base class has finished, when a placement by hand is complete.
    if (isFitted()) ClearTransform();
    CPELayer::ZUIParseEnd();
    if (!isFitted() && hasDesignSizes(GetLayoutInfo().mode)) enforceLimit();
}

// --- The picture

// The twin ignores a path that leads nowhere, and would go on showing the old picture.
void CPEImageLayer::UpdatePAEFile() {
    if (!m_twin) return;
    m_edition = CImageFileManage::GetInstance().edition(fileValues().file.text());
    // Taking the stream away empties the twin first, so with no path, or one that leads nowhere,
    // nothing is left to show.
    if (m_twin->IsValid()) m_twin->SetStream(nullptr, false);
    if (GetFSRef()) m_twin->SetFilePath(CQuvStringA(GetFSRef()));
}

// People turn and crop their photos elsewhere while the book is open, and cards with photos come and go.
void CPEImageLayer::followFiles() {
    if (!m_twin || GetStream() || !GetFSRef()) return;
    const bool isOther = CImageFileManage::GetInstance().edition(fileValues().file.text()) != m_edition;
    // An invalid twin is tried again even if the edition is the same, so a file that comes back is
    // picked up. The refit waits until the twin is valid.
    if (isOther || !m_twin->IsValid()) {
        UpdatePAEFile();
        if (m_twin->IsValid()) refit();
    }
    // A placement made around faces means nothing in another picture, so it goes. One made by hand
    // survives a new file of the same proportions, and just the knowledge about faces is dropped.
    if (isDistorted() || (isOther && m_placedByFaces))
        sourceChanged();
    else if (isOther)
        forgetFaces();
}

// No gesture changes the proportions of a photo in its cell. So when they are wrong, the placement was made for another
// picture.
bool CPEImageLayer::isDistorted() {
    if (isFitted() || !IsUserImage() || !maskOf(owner())) return false;
    constexpr double kVisible = 1.05;
    const auto photo = upright();
    const auto m = GetTransform();
    if (!photo || !m) return false;
    const tagTransInfo parts = partsOf(*m);
    // The stored size is right here even for a turned photo, because the matrix scales before it
    // turns. A 160 x 120 photo laid down as 1440 x 1080 gives 1; if the file becomes 120 x 120, it
    // gives 1440 * 120 / (1080 * 120) = 1.33, which is beyond 1.05.
    const double stretched = parts.rx * photo->stored.cy / (parts.ry * photo->stored.cx);
    return std::abs(parts.skew) < 1e-6 && (stretched > kVisible || stretched < 1 / kVisible);
}

void CPEImageLayer::UpdatePAEStream() {
    if (m_twin) m_twin->SetStream(GetStream(), false);
}

void CPEImageLayer::forgetFaces() {
    // The objects above are reset too, up to the root, because they keep a face state of their
    // own.
    for (CPEElement* above = owner(); above; above = above->GetParentFRoot()) above->ResetFaceLayoutStatue();
    m_facesDone = m_placedByFaces = false;
}

void CPEImageLayer::sourceChanged() {
    forgetFaces();
    // Whatever the style was, fitted in or placed by hand, the new picture starts fitted out.
    layerValues().style = kFitOut;
    ClearTransform();
}

std::optional<ImageFacts> CPEImageLayer::fileFacts() const {
    if (!m_twin || !m_twin->GetFilePath()) return std::nullopt;
    return CImageFileManage::GetInstance().facts(fileValues().file.text());
}

bool CPEImageLayer::GetOriginSize(__tag_size* size) {
    if (!size || !m_twin) return false;
    // The sources are tried in order: the file's facts, then a stream, which overrides them, and
    // last the designed size, for a user's photo whose object has no mask. On failure *size stays
    // untouched.
    __tag_size known = fileFacts().value_or(ImageFacts{}).size;
    if (GetStream()) sizeOfPicture(m_twin.get(), &known);
    if (!hasArea(known) && IsUserImage() && owner() && !owner()->GetMask()) known = m_designedSize;
    if (hasArea(known)) *size = known;
    return hasArea(known);
}

bool CPEImageLayer::SetDesignedUserImageOrigSize(int32_t width, int32_t height) {
    if (!hasArea({width, height})) return false;
    m_designedSize = {width, height};
    refit();
    return true;
}

// Mirrored orientations are not applied: placements that are stored depend on that.
std::optional<UprightPhoto> CPEImageLayer::upright() {
    UprightPhoto photo;
    if (!GetOriginSize(&photo.stored)) return std::nullopt;
    // Turns clockwise into counter-clockwise: orientation 6 needs 90 clockwise, which becomes 270.
    // The remainder keeps 0 from becoming 360.
    if (UseExifOrientation()) photo.degrees = (360 - exifTurn()) % 360;
    return photo;
}

int32_t CPEImageLayer::exifTurn() const {
    int32_t clockwise;
    FlipMode mirror;
    rotationAndFlipOf(fileFacts().value_or(ImageFacts{}).orientation, clockwise, mirror);
    return mirror == kFlipNone ? clockwise : 0;
}

Result CPEImageLayer::GetFastZoomedOriginalDataSizePreferred(int32_t* width, int32_t* height) {
    return m_twin ? m_twin->GetFastZoomedOriginalDataSizePreferred(width, height) : kNotReady;
}

Result CPEImageLayer::GetZoomedOriginalDataStart(int32_t width, int32_t height, MBITMAP* bitmap, bool fast) {
    return m_twin ? m_twin->GetZoomedOriginalDataStart(width, height, bitmap, fast) : kNotReady;
}

Result CPEImageLayer::GetZoomedOriginalDataDoStep() {
    return m_twin ? m_twin->GetZoomedOriginalDataDoStep() : kNotReady;
}

// --- The filter

void CPEImageLayer::SetFilter(FILTER_TYPE filter) {
    // The exchange returns the old value, so setting the same filter again causes no redraw.
    if (std::exchange(m_values.filter, filter) != filter) dirtyOwner(kDirtyLayerContent);
}

FILTER_TYPE CPEImageLayer::GetRTFilter() const {
    if (!IsUserImage()) return kNoFilter;
    if (m_values.filter > kNoFilter) return m_values.filter;
    return owner() ? owner()->GetPRJFilter() : kNoFilter;
}

void CPEImageLayer::PRJFilterUpdated() {
    if (IsUserImage() && m_values.filter <= kNoFilter) dirtyOwner(kDirtyLayerContent);
}

// --- Fitting

void CPEImageLayer::refit() {
    if (isFitted()) ClearTransform();
}

// False means locked, and an unchanged value still gives true. SetUIStylePri differs: there, false
// means that the style was set already.
bool CPEImageLayer::setAndRefit(bool& stored, bool on) {
    if (IsLocked()) return false;
    if (std::exchange(stored, on) != on) refit();
    return true;
}

bool CPEImageLayer::SetUIStylePri(USERIMAGE_STYLE style) {
    if (std::exchange(layerValues().style, style) == style) return false;
    refit();
    return true;
}

std::optional<Matrix> CPEImageLayer::fittedTo(const std::optional<tagDRECT>& frame) {
    const auto photo = upright();
    if (!photo) return std::nullopt;
    const Matrix mirror = scaling(layerValues().flipHorizontal ? -1 : 1, layerValues().flipVertical ? -1 : 1);
    if (!frame) return mirror * photo->matrix(1);

    // A 4000 x 3000 photo turned upright is 3000 x 4000. In a frame of 1800 x 1200 that gives 0.6
    // across and 0.3 down: fitting out takes 0.6 and shows 1800 x 2400, fitting in takes 0.3 and
    // shows 900 x 1200.
    const double across = (frame->right - frame->left) / photo->size().cx;
    const double down = (frame->bottom - frame->top) / photo->size().cy;
    const Matrix fitted = mirror * photo->matrix(IsFitIn() ? std::min(across, down) : std::max(across, down)) *
                          translation((frame->left + frame->right) / 2, (frame->top + frame->bottom) / 2);
    return isFinite(fitted) ? std::optional(fitted) : std::nullopt;
}

void CPEImageLayer::PrepareTransformPri() {
    if (!owner()) return;
    CPEMaskLF* mask = isFitted() ? owner()->GetMask() : nullptr;
    // Without a mask, or for a photo placed by hand that has no matrix yet, there is no frame, and
    // the picture lies around the origin at one unit per pixel.
    const auto fitted = fittedTo(mask ? mask->CalcSelfDBounds() : std::nullopt);
    if (!fitted) return;
    if (isFitted())
        UpdateTranform(*fitted);
    else
        SetTransformPri(CheckImageLimit(*fitted));
}

// A mask without layouts keeps its matrix at every size.
std::optional<Matrix> CPEImageLayer::PrepareTransBySizePri(const tagPELayoutInfo& at) {
    if (!isFitted() || !owner()) return std::nullopt;
    CPEMaskLF* mask = owner()->GetMask();
    std::optional<Matrix> shape = mask ? mask->GetTransformBySize(at) : std::nullopt;
    if (mask && !shape) shape = mask->GetTransform();
    return fittedTo(shape ? std::optional(boundsOf(*shape)) : std::nullopt);
}

// --- Placing by hand

void CPEImageLayer::UpdateLayoutTransform() {
    if (!isFitted() || !owner()) return;
    for (const ScalMode mode : kBothLists)
        for (const auto& layout : owner()->placement().layouts.list(mode))
            if (const auto fitted = PrepareTransBySizePri({layout.size, mode}))
                placement().layouts.merge({layout.size, mode}, *fitted);
}

bool CPEImageLayer::placeByHand(const std::optional<Matrix>& m) {
    if (!m) return false;
    const Matrix limited = CheckImageLimit(*m);
    // Checked before anything is stored, so a refused matrix leaves the layouts and the face flag
    // as they were.
    if (!isFinite(limited)) return false;
    UpdateLayoutTransform();
    m_placedByFaces = false;
    return CPELayer::placeByHand(limited);
}

// A drag is cut short, where any other gesture is corrected afterwards.
bool CPEImageLayer::MoveByPri(tagPOINT offset) {
    const auto m = GetTransform();
    const auto limit = m ? limitOf(*this) : std::nullopt;
    return placeByHand(limit ? limit->DoPanLimit(*m, objectMatrix(true), offset) : movedBy(offset));
}

bool CPEImageLayer::flip(bool& flipped, bool horizontally) {
    if (IsLocked()) return false;
    if (!isFitted()) {
        // On a page with design sizes it is the layouts that are mirrored, so there must be one.
        const tagPELayoutInfo now = GetLayoutInfo();
        if (const auto m = GetTransform(); placement().layouts.list(now.mode).empty()) SetTransformPri(m);
        FlipAll(horizontally);
        if (hasDesignSizes(now.mode)) SetLayoutSize(now);
    }
    // The flag changes in both states. For a fitted photo it is the refit that mirrors the
    // picture; for one placed by hand the refit does nothing, as its matrices were mirrored above.
    flipped = !flipped;
    refit();
    return true;
}

// Each flip toggles its flag, so just those that are set are called. A locked photo keeps them and
// returns false.
bool CPEImageLayer::FlipClear() {
    if (layerValues().flipHorizontal) FlipHorizontal();
    if (layerValues().flipVertical) FlipVertical();
    return !IsLocked();
}

bool CPEImageLayer::BeSupportSkew() const { return owner() && !owner()->GetMask(); }

// --- The limit

Matrix CPEImageLayer::CheckImageLimit(const Matrix& m) {
    const auto limit = limitOf(*this);
    return limit ? limit->DoLimit(m) : m;
}

// A fit that had to be corrected is a fit no more: it is saved as it is shown.
void CPEImageLayer::enforceLimit() {
    // A photo that is fitted out covers the bounds of its mask already. One fitted in may leave
    // strips bare: 1600 x 1200 in a cell of 1800 x 1200 is enlarged to 1800 x 1350.
    if (!IsLimited() || IsFitOut()) return;
    if (const auto m = GetTransform(); m && CheckImageLimit(*m) != *m) placeByHand(m);
}

void CPEImageLayer::SetLimit(bool on) {
    if (std::exchange(m_values.imageLimit, on) != on) enforceLimit();
}

// --- Design sizes

void CPEImageLayer::InsertDesignSize(const tagPELayoutInfo& at) {
    if (!isFitted()) CPELayer::InsertDesignSize(at);
}

void CPEImageLayer::InsertLytInfo() {
    if (!isFitted()) CPELayer::InsertLytInfo();
}

// A fit depends on the mask alone, which reports by itself.
void CPEImageLayer::SetLayoutSize(const tagPELayoutInfo& at) {
    if (isFitted()) return;
    CPELayer::SetLayoutSize(at);
    enforceLimit();
}

}  // namespace ProjectEngine
