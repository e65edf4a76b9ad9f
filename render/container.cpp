/*
 * Draws one frame of a page from its layer, mask and shadows, or hands the whole job to a page
 * that it holds. plan() takes a snapshot of the request into m_regions and turns it into jobs;
 * prepareShadow() and the painting methods then read that snapshot, so that both work on the same
 * regions. Shadows are made from the coverage of the mask or layer and kept in m_shadows until the
 * output changes or the container is released. Get() paints what the jobs have delivered, and then
 * the children over it.
 */
#include "render/container.h"

#include "render/composition.h"

namespace DozezUveraEngine {
namespace {

constexpr ShadowType kShadowTypes[] = {kDropShadow, kInnerShadow};

// The cast holds only for what the layer and mask slots contain, so the page must not be passed
// in.
Leaf* ifShown(CRenderObj* leaf) { return leaf && leaf->isShown() ? static_cast<Leaf*>(leaf) : nullptr; }

// A shadow that falls from far away needs all pixels between. It is left out.
bool areTooMany(const __tag_rect& needed, const __tag_rect& shown) {
    // The constant spares small regions: for 10 shown pixels, twice the area alone would allow
    // just 20.
    return areaOf(needed) > 2 * areaOf(shown) + kNeverTooMany;
}

// Makes a layer or mask deliver now, when it has not yet.
Result prepareAtOnce(Leaf& source, const __tag_rect& region) {
    // Being ready is not enough, because the caller builds a shadow from the coverage, which must
    // be there too. An empty region needs no work.
    if (isEmpty(region) || (source.IsReady(&region, DQ_HIGH, kColorCoverage) && source.prepared().coverage)) return kOk;
    // A mask is asked for its coverage alone, a layer for colours with the coverage beside them.
    Result result = source.GetType() == kMaskObject ? source.Request(&region, DRM_HQ_ONLY, kColorCoverage)
                                                    : source.Request(&region, DRM_HQ_ONLY, kColorRgb24, kColorCoverage);
    while (result == kOk) result = source.PrepareDoStep();
    // The loop goes on while steps answer kOk, so kFinished is the one good end. Anything else
    // goes to the caller as it is.
    if (result != kFinished) return result;
    return source.IsReady(&region, DQ_HIGH, kColorCoverage) ? kOk : kNotReady;
}

}  // namespace

// --- What it holds

CContainer::~CContainer() {
    for (CRenderObj* item : {m_layer, m_mask, m_page}) dismiss(item);
}

// Fills or, with a null item, empties one of the three slots. An item that is not an object of
// this renderer is refused.
Result CContainer::hold(CRenderObj*& slot, IRenderObj* item) {
    CRenderObj* const object = objectOf(item);
    if (item && !object) return kBadArgument;
    if (object == slot) return kOk;
    // Adopting comes before dismissing, so a refused object leaves the old one in its slot.
    if (object && !adopt(*object)) return kBadArgument;
    dismiss(slot);
    slot = object;
    if (object) object->SetLimitWithinParent(false);
    // The layer is cut to the container only while there is a mask. This follows the line above,
    // which has just cleared the limit if the new object is the layer, and it also runs when the
    // mask itself changes.
    if (m_layer) m_layer->SetLimitWithinParent(m_mask);
    return kOk;
}

void CContainer::forget(CRenderObj& item) {
    for (CRenderObj** slot : {&m_layer, &m_mask, &m_page})
        if (*slot == &item) *slot = nullptr;
    Composer::forget(item);
    // If the mask was the one to go, the layer loses its limit here.
    if (m_layer) m_layer->SetLimitWithinParent(m_mask);
}

std::vector<CRenderObj*> CContainer::items() const {
    std::vector<CRenderObj*> all = Composer::items();
    for (CRenderObj* item : {m_layer, m_mask, m_page})
        if (item) all.push_back(item);
    return all;
}

Result CContainer::InsertContainer(IContainer* child, int32_t index) { return InsertChild(objectOf(child), index); }

Result CContainer::RemoveContainer(IContainer* child) {
    RemoveChild(objectOf(child));
    return kOk;
}

Result CContainer::SetPadding(bool enable, uint32_t color) {
    // Being off is a missing value and not a special colour, so 0 can still be a padding colour.
    return change(m_padding, enable ? std::optional(color) : std::nullopt);
}

std::optional<Outline> CContainer::maskOutline() {
    return ifShown(m_mask) ? std::optional(m_mask->outline()) : std::nullopt;
}

void CContainer::dropShadows() {
    for (ShadowCache& cache : m_shadows) cache = {};
}

void CContainer::Release() {
    Composer::Release();
    dropShadows();
}

void CContainer::OnObjOutputChanged(bool self, bool children) {
    // Work is stopped before the caches are emptied, since prepareShadow() is what fills them.
    stop();
    dropShadows();
    for (CRenderObj* item : {m_layer, m_mask, m_page})
        if (item && children) item->OnObjOutputChanged(false, true);
    Composer::OnObjOutputChanged(self, children);
}

// --- Boxes

__tag_rect CContainer::ownBox(Extent extent) {
    // The mask gives the shape whenever it is valid, shown or not; the layer counts only without
    // one. With neither the box is empty.
    CRenderObj* const shape = m_mask && m_mask->IsValid() ? m_mask : m_layer && m_layer->IsValid() ? m_layer : nullptr;
    const __tag_rect box = shape ? shape->freeBox() : __tag_rect{};
    // Only a drop shadow can enlarge the box, as an inner one stays within the shape. It needs no
    // source box yet, because castBy() is given one here.
    const auto drop = extent == Extent::kExact ? std::nullopt : unplacedShadow(kDropShadow);
    return drop ? around(box, drop->castBy(box)) : box;
}

__tag_rect CContainer::freeBox(Extent extent) {
    // Cuts to the root alone and skips the parents between. Under a root from 0 to 1000, a box
    // from 900 to 1100 becomes 900 to 1000, however narrow its direct parent is. The root itself
    // returns its own box, which ends the recursion.
    CRenderObj* root = this;
    while (root->parent()) root = root->parent();
    return root == this ? ownBox(extent) : intersect(ownBox(extent), root->freeBox());
}

__tag_rect CContainer::boundingBox(Extent extent) {
    return isLimitedToParent() && parent() ? intersect(ownBox(extent), parent()->boundingBox(extent)) : freeBox(extent);
}

// --- Shadows

Leaf* CContainer::shadowSource() { return ifShown(m_mask) ? ifShown(m_mask) : ifShown(m_layer); }

std::optional<Shadow> CContainer::unplacedShadow(ShadowType type) {
    // The type is checked first, so that an invalid one never reaches shadowSetting().
    if (!isShadowType(type) || !shadowSetting(type).enabled || !shadowSource()) return std::nullopt;
    return Shadow::scaled(type, shadowSetting(type).param, toContext());
}

std::optional<Shadow> CContainer::shadow(ShadowType type) {
    std::optional<Shadow> shadow = unplacedShadow(type);
    if (!shadow) return shadow;
    // Not cut to the page: its edge would cast an inner shadow, and drop shadows would fade along it.
    shadow->sourceBox = shadowSource()->boundingBox();
    // The exact extent keeps the parent's own drop shadow from enlarging what casts this one.
    if (isLimitedToParent() && parent())
        shadow->sourceBox = intersect(shadow->sourceBox, parent()->boundingBox(Extent::kExact));
    return shadow;
}

// Takes a shadow that came from shadow(), which makes sure that there is a source. A drop shadow
// may fill the box that counts shadows, an inner one only the exact box.
__tag_rect CContainer::shadowBox(const Shadow& shadow) {
    return intersect(shadow.castBy(shadowSource()->boundingBox()),
                     boundingBox(shadow.type == kDropShadow ? Extent::kWithShadow : Extent::kExact));
}

Result CContainer::GetShadowBoundingBox(ShadowType type, __tag_rect* box) {
    const std::optional<Shadow> cast = shadow(type);
    return give(box, cast ? shadowBox(*cast) : __tag_rect{});
}

Result CContainer::GetShadowMask(ShadowType type, MBITMAP* mask) {
    if (!mask || !mask->plane[0] || mask->colorId != kColorCoverage) return kBadArgument;
    const std::optional<Shadow> cast = shadow(type);
    const __tag_rect box = cast && cast->isDrawn() ? shadowBox(*cast) : __tag_rect{};
    // With nothing to draw, the caller's bitmap stays as it was and the answer is still kOk.
    if (isEmpty(box)) return kOk;
    // The bitmap may exceed the box by the blur. With a blur of 0 or 1 it has to fit the box
    // itself.
    const __tag_rect largest = widened(box, cast->blur >= 2 ? cast->blur : 0);
    const Patch target = Patch::of(mask, box);
    if (!target || mask->width > widthOf(largest) || mask->height > heightOf(largest)) return kBadArgument;

    // The type is a valid index here, because shadow() gives nothing for any other.
    ShadowCache& cache = m_shadows[type];
    if (!cache.holds(*cast, box, DQ_HIGH)) {
        Leaf& source = *shadowSource();
        const __tag_rect needed = cast->sourceOf(box);
        if (areTooMany(around(box, needed), box)) return kOk;
        // The lock lasts until the cache is built, as build() reads the coverage that belongs to
        // the source.
        const Locked locked(source.lock());
        ZEL_TRY(prepareAtOnce(source, needed));
        ZEL_TRY(cache.build(context(), *cast, box, source.prepared().coverage, DQ_HIGH));
    }
    // The caller's pixels are touched only now, so a failure above leaves them unchanged.
    makeTransparent(target);
    convert(target, cache.coverage());
    return kOk;
}

Result CContainer::prepareShadow(ShadowType type) {
    const Shadow& cast = m_regions.shadows[type];
    const __tag_rect &region = m_regions.shadowRegions[type], needed = cast.sourceOf(region);
    Leaf& source = *m_regions.shadowSource();
    // Without its source a shadow is dropped and not reported as a failure, so the rest of the
    // container can still be drawn.
    if (isEmpty(needed) || !hasDelivered(&source)) {
        m_shadows[type] = {};
        return kOk;
    }
    const Locked locked(source.lock());
    // A source that is ready only in fast quality still gives a shadow. The quality goes to
    // holds() as well, so that this shadow does not stand in for one of high quality later.
    const DataQuality quality = source.IsReady(&needed, DQ_HIGH, kColorCoverage) ? DQ_HIGH : DQ_FAST;
    if (m_shadows[type].holds(cast, region, quality)) return kOk;
    return m_shadows[type].build(context(), cast, region, source.prepared().coverage, quality);
}

// --- Requests

Result CContainer::Request(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId) {
    return repeat(region, mode, colorId) ? kOk : Composer::Request(region, mode, colorId);
}

Result CContainer::RequestInternally(const PixelRequest& request) {
    // A container delivers colours alone, so a request for coverage beside them is refused.
    if (!IsSupported(request.colorId) || request.maskColorId) return kUnsupported;
    start(request);
    return kOk;
}

// isPlanCurrent() calls this too and compares the result with m_regions, so it must not change any
// state.
CContainer::Regions CContainer::regionsOfRequest() {
    Regions regions;
    regions.visible = IsVisible();
    if (!regions.visible || m_page) return regions;
    regions.display = intersect(boundingBox(), request().region);
    regions.layer = ifShown(m_layer);
    regions.mask = ifShown(m_mask);
    if (regions.layer) regions.layerRegion = intersect(regions.layer->boundingBox(), regions.display);
    if (regions.mask) regions.maskRegion = intersect(regions.mask->boundingBox(), regions.display);

    // A reference, because each accepted shadow widens the region that its source has to deliver.
    __tag_rect& ofSource = regions.mask ? regions.maskRegion : regions.layerRegion;
    for (const ShadowType type : kShadowTypes) {
        const std::optional<Shadow> cast = shadow(type);
        if (!cast || !cast->isDrawn()) continue;
        const __tag_rect region = intersect(shadowBox(*cast), regions.display);
        const __tag_rect withShadow = around(ofSource, cast->sourceOf(region));
        // The widened region already includes the drop shadow's needs, as that type comes first.
        // If both together need too much, it is the inner shadow that goes.
        if (areTooMany(withShadow, regions.display)) continue;
        regions.shadows[type] = *cast;
        regions.shadowRegions[type] = region;
        ofSource = withShadow;
    }
    return regions;
}

std::vector<Composer::Job> CContainer::plan() {
    m_regions = regionsOfRequest();
    if (!m_regions.visible) return {};
    // A page takes over the whole request; layer, mask, shadows and children get no jobs.
    if (m_page) return {{m_page, request()}};

    std::vector<Job> jobs;
    const DataRequestMode mode = request().mode;
    if (!isEmpty(m_regions.layerRegion))
        jobs.push_back({m_layer, {m_regions.layerRegion, mode, request().colorId, kColorCoverage}});
    if (!isEmpty(m_regions.maskRegion)) jobs.push_back({m_mask, {m_regions.maskRegion, mode, kColorCoverage}});
    // Shadows are queued behind the layer and the mask, whose coverage they are made of.
    for (const ShadowType type : kShadowTypes)
        if (!isEmpty(m_regions.shadowRegions[type]))
            jobs.push_back({.work = [this, type] { return prepareShadow(type); }});
    for (CRenderObj* child : children()) jobs.push_back({child, request()});
    return jobs;
}

// --- Painting

Result CContainer::paintShadow(const Patch& canvas, ShadowType type) {
    const Shadow& cast = m_regions.shadows[type];
    if (!hasDelivered(m_regions.shadowSource())) return kOk;
    // The two opacities multiply on a scale of 255: 128 and 128 give about 64.
    return paintColor(context().components(), context().mergeEngine(), canvas.part(m_regions.shadowRegions[type]),
                      cast.color, m_shadows[type].coverage(), cast.opacity * opacity() / 255);
}

Result CContainer::paintOwnContent(const Patch& canvas) {
    // A shown mask that has not arrived holds back all own content, since the layer would
    // otherwise appear uncut.
    if (m_regions.mask && !hasDelivered(m_mask)) return kOk;
    Content content;
    content.opacity = opacity();
    if (m_mask) content.padding = m_padding;
    if (m_regions.mask) content.mask = m_regions.mask->prepared().coverage.part(m_regions.maskRegion);
    // A missing layer is no reason to stop: padding and shadows are still painted.
    if (hasDelivered(m_layer)) {
        const Prepared layer = m_regions.layer->prepared();
        content.layer = {layer.colors.part(m_regions.layerRegion), layer.coverage};
        content.layerOpacity = m_layer->opacity();
    }
    ZEL_TRY(paintShadow(canvas, kDropShadow));
    ZEL_TRY(paint(context(), canvas.part(m_regions.display), content));
    return paintShadow(canvas, kInnerShadow);
}

Result CContainer::Get(const _tagDATA_REGION* region, MBITMAP* bitmap, DataQuality quality) {
    const Patch canvas = region ? Patch::of(bitmap, *region) : Patch{};
    if (!canvas) return kBadArgument;
    if (!IsSupported(canvas.colorId)) return kUnsupported;
    if (!IsReady(region, quality, canvas.colorId)) return kBadArgument;
    if (hasDelivered(m_page)) {
        const Locked locked(m_page->lock());
        return m_page->Get(region, bitmap, quality);
    }
    // The container's own failure is kept until the children are painted. A failure of theirs, or
    // a lack of memory, is reported ahead of it.
    const Result own = paintOwnContent(canvas);
    ZEL_TRY(paintChildren(canvas, quality));
    return lackedMemory() ? kNoMemory : own;
}

}  // namespace DozezUveraEngine
