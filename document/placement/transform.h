#pragma once

#include <optional>

#include "document/matrix.h"
#include "document/placement/design_sizes.h"

namespace ProjectEngine {

class CPEPage;

struct ZoomLevels {
    double in, out;
};

// What is stored of a placement.
struct PlacementValues {
    // None for a node that was never placed, and for one that computes its matrix when somebody asks.
    std::optional<Matrix> matrix;
    bool canMove = true;
    bool canResize = true;
    bool canRotate = true;
    ZoomLevels zoomLevels{2.0, 0.1};
    CPELNVector<Matrix> layouts;
};

// The place of an object, a layer or a mask in its parent, for the present size of its page and for each design size.
//
// Computing is late: a kind that derives its matrix (a fitted photo, a text box, tiles) only drops it when something
// changes, and makes the new one in PrepareTransformPri. The twin sees results, never the gap between them.
class CPETransform {
public:
    PlacementValues& placement() { return m_placement; }
    const PlacementValues& placement() const { return m_placement; }

    // The nearest page above, and the outermost.
    virtual CPEPage* GetFirstPage() = 0;
    virtual CPEPage* GetRootPage() = 0;
    virtual bool IsLocked() const = 0;
    // Of the nearest page; fixed and empty without one.
    tagPELayoutInfo GetLayoutInfo();

    // --- The matrix

    virtual std::optional<Matrix> GetTransform();
    // What it would be at a design size. For kScaleFixed, what it is.
    std::optional<Matrix> GetTransformBySize(const tagPELayoutInfo& at);
    bool GetInfo(tagTransInfo* info);
    virtual bool SetInfo(tagTransInfo* info);
    virtual bool GetInfoToContext(tagTransInfo*) { return false; }

    // These ask no lock. The matrix also becomes the layout for the page's present size. False, and no change, for
    // none and for one that is not finite.
    bool SetTransformPri(const std::optional<Matrix>& m);
    bool OffsetTransform(double dx, double dy) { return MultTransform(translation(dx, dy)); }
    bool MultTransform(const Matrix& then);
    // Mirrors the node in its own axes. On a page with design sizes only the layouts: SetLayoutSize applies them.
    void FlipAll(bool horizontally);

    // Both tell nobody. The second also drops the layouts.
    void ResetTransform() { m_placement.matrix.reset(); }
    void ClearTransform();

    // --- Gestures

    virtual bool BeSupportMRR() const { return true; }
    virtual bool BeSupportSkew() const { return false; }
    bool CanMove() const { return BeSupportMRR() && m_placement.canMove; }
    bool CanResize() const { return BeSupportMRR() && m_placement.canResize; }
    bool CanRotate() const { return BeSupportMRR() && m_placement.canRotate; }
    bool SetCanMove(bool on) { return BeSupportMRR() && setUnlessLocked(m_placement.canMove, on); }
    bool SetCanResize(bool on) { return BeSupportMRR() && setUnlessLocked(m_placement.canResize, on); }
    bool SetCanRotate(bool on) { return BeSupportMRR() && setUnlessLocked(m_placement.canRotate, on); }
    bool SetZoomInLevel(double level) { return setUnlessLocked(m_placement.zoomLevels.in, level); }
    bool SetZoomOutLevel(double level) { return setUnlessLocked(m_placement.zoomLevels.out, level); }

    PEOperateStyle GetOperateStyle() const { return m_operateStyle; }
    void SetOperateStyle(PEOperateStyle style) { m_operateStyle = style; }
    tagDPOINT GetOperateFreePoint() const { return m_freePoint; }
    bool SetOperateFreePoint(const tagDPOINT* point);

    // They refuse what is locked, not permitted or no change at all, and leave the rest to the kind.
    bool MoveBy(const tagPOINT* offset);
    bool CanZoomBy(double factor);
    bool ZoomBy(double factor);
    bool Rotate(int32_t degrees);

    // --- Design sizes

    virtual void InsertDesignSize(const tagPELayoutInfo& at);
    virtual void RemoveDesignSize(const tagPELayoutInfo& at);
    // Takes the layout for that size, if there is any.
    virtual void SetLayoutSize(const tagPELayoutInfo& at);
    // Brings the lists in line with the design sizes of the page. On a fixed page the first layout stays, alone.
    virtual void InsertLytInfo();
    // For a node that has come from elsewhere without being laid out anew. A page with design sizes saves only layouts,
    // so what the node shows now becomes the one for the page's size. A fixed page saves none: they are forgotten.
    virtual void keepPresentLayout();

protected:
    CPETransform() = default;
    explicit CPETransform(ZoomLevels levels) { m_placement.zoomLevels = levels; }
    // How a gesture is anchored is not copied.
    CPETransform(const CPETransform& other) : m_placement(other.m_placement) {}
    ~CPETransform() = default;

    template <class Value>
    bool setUnlessLocked(Value& stored, const Value& value) {
        if (IsLocked()) return false;
        stored = value;
        return true;
    }

    // The stored matrix with the parts that the record names.
    Matrix matrixWith(const tagTransInfo& given) const;
    // Stores a matrix, and tells the kind when it is another one.
    void UpdateTranform(const Matrix& m);
    // After reading: takes the layout for the page's size, and tells the kind.
    void ZUIParseTransEnd();
    // Whether a side, zoomed, stays within the zoom levels times its base.
    bool isWithinLevels(double side, double base, double factor) const;

    // The stored matrix is a new one.
    virtual void TransformUpdated() = 0;
    // Asked while there is no matrix. A kind that can compute one stores it.
    virtual void PrepareTransformPri() {}
    // Asked for a design size that has no layout, before one is interpolated.
    virtual std::optional<Matrix> PrepareTransBySizePri(const tagPELayoutInfo&) { return std::nullopt; }
    // From paper pixels into the space that zooms and turns are anchored in.
    virtual tagDPOINT ConvertOFPoint(tagDPOINT point) { return point; }

    virtual bool MoveByPri(tagPOINT /*offset*/) { return false; }
    virtual bool CanZoomByPri(double /*factor*/) { return false; }
    virtual bool ZoomByPri(double /*factor*/) { return false; }
    virtual bool RotatePri(int32_t /*degrees*/) { return false; }

private:
    PlacementValues m_placement;
    PEOperateStyle m_operateStyle = kAboutCenter;
    tagDPOINT m_freePoint{};
};

// Both lists of layouts, apart from their node.
struct tagScaleTrans {
    CPELNVector<Matrix>::List horizontal, vertical;
};
// An empty list leaves the record's alone.
void Convert2ScaleTrans(tagScaleTrans& out, const CPETransform* transform);

}  // namespace ProjectEngine
