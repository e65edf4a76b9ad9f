/*
 * Keeps the frame of a repeated picture, the matrix derived from it and the twin in step. Layout
 * changes, the mask of the object and callers can each bring a frame; they meet in takeFrame(),
 * which picks one, computes the matrix, hands style and size to the twin and then announces the
 * change. The frames stored per design size feed it when the layout changes. Layer and mask share
 * this code and differ in their makers and in givenFrame().
 */
#include "document/content/tiles.h"

#include "document/node/object.h"
#include "document/node/page.h"

namespace ProjectEngine {
namespace {

// Declared without a body, so an interface that has no specialization below fails to compile.
template <class Interface>
struct Makers;
template <>
struct Makers<PAE::ITileImageLayer> {
    static constexpr auto create = PAE::PA_TileImageLayerCreate;
    static constexpr auto copy = PAE::PA_TileImageLayerCopy;
};
template <>
struct Makers<PAE::ITileImageMask> {
    static constexpr auto create = PAE::PA_TileImageMaskCreate;
    static constexpr auto copy = PAE::PA_TileImageMaskCopy;
};

constexpr bool repeats(PE_LAYER_STYLE style) {
    return style == kTileBoth || style == kTileHorizontal || style == kTileVertical;
}

}  // namespace

template <class Base, class Interface>
Tiles<Base, Interface>::Tiles(CPEContext* context)
    : Base(context), m_twin(makeTwin(Makers<Interface>::create, this->renderContext())) {}

// The twin is copied from the other's twin, so each copy has one of its own.
template <class Base, class Interface>
Tiles<Base, Interface>::Tiles(const Tiles& other)
    : Base(other), m_values(other.m_values), m_twin(makeTwin(Makers<Interface>::copy, other.m_twin.get())) {}

template <class Base, class Interface>
void Tiles<Base, Interface>::ZUIParseEnd() {
    if (!repeats(m_values.style)) m_values.style = kTileBoth;
    this->ClearTransform();
    Base::ZUIParseEnd();
    const tagPELayoutInfo now = this->GetLayoutInfo();
    // Without a value for this layout the stored frameSize stays, but the call is still needed,
    // because it derives the matrix.
    takeFrame(hasDesignSizes(now.mode) ? m_values.frameSizes.valueFor(now) : std::nullopt);
}

template <class Base, class Interface>
void Tiles<Base, Interface>::updateTwin() {
    Base::updateTwin();
    if (!m_twin) return;
    m_twin->SetTileStyle(static_cast<PAE::TileStyle>(m_values.style));
    m_twin->SetFrameSize(m_values.frameSize.cx, m_values.frameSize.cy);
}

template <class Base, class Interface>
void Tiles<Base, Interface>::UpdatePAEFile() {
    this->showFileIn(m_twin, Makers<Interface>::create);
}

template <class Base, class Interface>
bool Tiles<Base, Interface>::GetOriginSize(__tag_size* size) {
    return this->sizeOfPicture(m_twin.get(), size);
}

template <class Base, class Interface>
bool Tiles<Base, Interface>::setTileStyle(PE_LAYER_STYLE style) {
    if (!repeats(style) || !this->setUnlessLocked(m_values.style, style)) return false;
    updateTwin();
    return true;
}

// --- The frame. The matrix costs nothing, so it is computed at once.

template <class Base, class Interface>
void Tiles<Base, Interface>::takeFrame(std::optional<__tag_size> own) {
    // With a mask of 400 x 300 and an own size of 200 x 100 the frame is 400 x 300; without the
    // mask it is 200 x 100.
    const __tag_size frame = givenFrame().value_or(own.value_or(m_values.frameSize));
    const std::optional<Matrix> m = CalcFrameSizeTrans(frame);
    // The matrix is compared too: after parsing, the frame may be unchanged while its matrix has
    // yet to be set.
    if (frame == m_values.frameSize && m == this->placement().matrix) return;
    m_values.frameSize = frame;
    this->placement().matrix = m;
    updateTwin();
    this->TransformUpdated();
}

template <class Base, class Interface>
bool Tiles<Base, Interface>::GetFrameSize(__tag_size* size) {
    if (size) *size = givenFrame().value_or(m_values.frameSize);
    return size != nullptr;
}

template <class Base, class Interface>
bool Tiles<Base, Interface>::SetFrameSize(const __tag_size* size) {
    if (!size || !hasArea(*size) || this->IsLocked()) return false;
    if (givenFrame() || *size == m_values.frameSize) return true;
    takeFrame(*size);
    // The size is remembered for the present layout only where the page works with design sizes.
    if (const tagPELayoutInfo now = this->GetLayoutInfo(); hasDesignSizes(now.mode))
        m_values.frameSizes.merge(now, *size);
    return true;
}

template <class Base, class Interface>
std::optional<Matrix> Tiles<Base, Interface>::PrepareTransBySizePri(const tagPELayoutInfo& at) {
    return CalcFrameSizeTrans(m_values.frameSizes.valueFor(at).value_or(m_values.frameSize));
}

template <class Base, class Interface>
void Tiles<Base, Interface>::InsertLytInfo() {
    const CPEPage* page = this->GetFirstPage();
    if (!page) return;
    if (hasDesignSizes(page->pageValues().mode)) {
        m_values.frameSizes.rebuild(page->pageValues().designSizes, m_values.frameSize);
        return;
    }
    // This points into frameSizes, so its value has to be taken before clear().
    const auto* first = m_values.frameSizes.first();
    takeFrame(first ? std::optional(first->value) : std::nullopt);
    m_values.frameSizes.clear();
}

// The bodies live in this file, so a new pair of base and interface needs its Makers above and a
// line here.
template class Tiles<CPELayer, PAE::ITileImageLayer>;
template class Tiles<CPEMaskLF, PAE::ITileImageMask>;

std::optional<__tag_size> CPETileLayer::givenFrame() {
    CPEMaskLF* mask = owner() ? owner()->GetMask() : nullptr;
    __tag_size frame;
    return mask && mask->GetFrameSize(&frame) ? std::optional(frame) : std::nullopt;
}

}  // namespace ProjectEngine
