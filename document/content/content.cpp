/*
 * Holds what layers and masks share: the link to their object, the picture file and the matrices.
 * A new file passes through the stored values, the counted reference and the render twin, in this
 * order, before the derived class hears of it. Placement works on the node's own matrix, which
 * comes first in a product; the owner's matrix then leads to the display or the page. Without an
 * owner, questions about pages answer null and gestures answer nothing.
 */
#include "document/content/content.h"

#include "document/content/image_files.h"
#include "document/node/context.h"
#include "document/node/object.h"
#include "document/node/page.h"
#include "document/placement/gestures.h"
#include "platform/platform.h"
#include "platform/rect.h"

namespace ProjectEngine {

CPEContent::CPEContent(CPEContext* context, ZoomLevels levels) : CPEWrapBase(context), CPETransform(levels) {}

// The owner is not copied: the new node belongs to no object until SetParent is called.
CPEContent::CPEContent(const CPEContent& other)
    : CPEWrapBase(other),
      CPETransform(other),
      PixelSource(other),
      m_file(other.m_file),
      m_reference(other.m_reference, this) {
    m_file.unresolved.Empty();
}

void CPEContent::ZUIParseEnd() {
    if (GetFSRef()) {
        m_reference.SetFSRef(m_file.file.text(), m_file.bufferType);
        UpdatePAEFile();
    }
    // Comes after the file, since UpdatePAEFile may put a new twin in place.
    updateTwin();
    ZUIParseTransEnd();
}

// --- The object

CPEPage* CPEContent::GetFirstPage() { return m_owner ? m_owner->GetFirstPage() : nullptr; }
CPEPage* CPEContent::GetRootPage() { return m_owner ? m_owner->GetRootPage() : nullptr; }
bool CPEContent::IsLocked() const { return m_owner && m_owner->IsLocked(); }
tagDPOINT CPEContent::ConvertOFPoint(tagDPOINT point) { return m_owner ? m_owner->ConvertOFPoint(point) : point; }
PAE::IPAContext* CPEContent::renderContext() const { return GetPEContext()->GetPAEContext(); }

void CPEContent::dirtyOwner(uint32_t bits) {
    if (m_owner) m_owner->Dirty(bits);
}

void CPEContent::introduceTwin() {
    // A new twin knows none of the stored values, so it gets them before it is observed and the
    // owner hooks it up.
    updateTwin();
    observeNewTwin();
    if (m_owner) m_owner->hookContentTwins();
}

// --- The file

bool CPEContent::SetFSRef(const char16_t* path) {
    if (!UseFile() || IsLocked()) return false;
    const CPEFile file(path);
    m_file.unresolved.Empty();
    // With its case: a folder can hold "party.jpg" and "Party.jpg".
    if (m_file.file.text() != file.text() || hasStream()) {
        setFile(file);
        UpdatePAEFile();
        PostSetFSRef();
    }
    return true;
}

void CPEContent::setFile(const CPEFile& file) {
    // The path type survives. The buffer type goes back to unknown, so that it is found anew for
    // this file.
    m_file = {.file = file, .unresolved = {}, .pathType = m_file.pathType};
    m_reference.SetFSRef(file.text(), m_file.bufferType);
    // Other users may have kept the path's entry alive with facts from earlier; dropping them
    // makes the next question read the file.
    CImageFileManage::GetInstance().forget(file.text());
}

std::optional<CQuvStringA> CPEContent::existingFile() const {
    const CQuvStringA path(GetFSRef());
    return !path.IsEmpty() && MStreamFileExistsS(path) ? std::optional(path) : std::nullopt;
}

bool CPEContent::SetPathType(PEPathType type) {
    if (IsLocked()) return false;
    // The unresolved text was stored under the old path type and would be wrong under another.
    if (type != m_file.pathType) m_file.unresolved.Empty();
    m_file.pathType = type;
    return true;
}

// --- Placement

Matrix CPEContent::objectMatrix(bool toDisplay) const {
    return m_owner ? m_owner->GetRTTransform(toDisplay).value_or(defTMap) : defTMap;
}

Matrix CPEContent::objectMatrixAt(const tagPELayoutInfo& at) const {
    return m_owner ? m_owner->GetEleTransformBySize(at).value_or(defTMap) : defTMap;
}

std::optional<Matrix> CPEContent::GetRTTransform(bool toDisplay) {
    const auto m = GetTransform();
    return m ? std::optional(*m * objectMatrix(toDisplay)) : std::nullopt;
}

std::optional<Matrix> CPEContent::movedBy(tagPOINT offset) {
    const auto m = GetTransform();
    if (!m_owner || !m) return std::nullopt;
    // The offset is in display units, hence the matrix up to the display.
    return changedIn(*m, objectMatrix(true), translation(offset.x, offset.y));
}

std::optional<Matrix> CPEContent::zoomedBy(double factor, tagDPOINT center) {
    const auto m = GetTransform();
    if (!m_owner || !m) return std::nullopt;
    // Here the centre is in the object's space, so the zoom follows the node's matrix directly.
    // The other styles work on the bounds on the page.
    if (GetOperateStyle() == kAboutCenter) return *m * about(center, scaling(factor, factor));
    const Matrix toPage = objectMatrixAt(GetLayoutInfo());
    return changedIn(*m, toPage, zoomByStyle(GetOperateStyle(), factor, boundsOf(*m * toPage), GetOperateFreePoint()));
}

bool CPEContent::boundsOnDisplay(__tag_rect* bounds) {
    if (renderTwin()->GetBoundingBox(bounds) != kOk) return false;
    const CPEPage* page = GetRootPage();
    const __tag_size display = page ? page->GetDspSize() : __tag_size{};
    // On a display of 400 x 200, a box of {-20, 10, 500, 300} becomes {0, 10, 400, 200}. Without a
    // page or a display size it stays uncut.
    if (hasArea(display)) *bounds = intersect(*bounds, {0, 0, display.cx, display.cy});
    return true;
}

}  // namespace ProjectEngine
