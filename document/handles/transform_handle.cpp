/*
 * Passes the calls of ITransform on to the placement of an object, a layer or a mask. The handle
 * has two partners: the node, whose count it shares, and the CPETransform, which does the work.
 * The zoom limits are read directly from the stored placement; the other calls go to the
 * transform's own methods.
 */
#include "document/handles/handle.h"

namespace ProjectEngine {
namespace {

class CPEITransform final : public CountedHandle<ITransform, CPEWrapBase> {
public:
    // Only the node is counted. The transform is kept as a bare reference, so it must live at
    // least as long as this handle is used.
    CPEITransform(CPEWrapBase& node, CPETransform& transform) : CountedHandle(node), m_transform(transform) {}

    bool GetInfo(tagTransInfo* info) override { return m_transform.GetInfo(info); }
    bool SetInfo(tagTransInfo* info) override { return m_transform.SetInfo(info); }
    bool GetInfoToContext(tagTransInfo* info) override { return m_transform.GetInfoToContext(info); }

    bool CanMove() override { return m_transform.CanMove(); }
    bool SetCanMove(bool on) override { return m_transform.SetCanMove(on); }
    void MoveBy(const __tag_point* offset) override { m_transform.MoveBy(offset); }

    double GetZoomInLevel() override { return m_transform.placement().zoomLevels.in; }
    bool SetZoomInLevel(double level) override { return m_transform.SetZoomInLevel(level); }
    double GetZoomOutLevel() override { return m_transform.placement().zoomLevels.out; }
    bool SetZoomOutLevel(double level) override { return m_transform.SetZoomOutLevel(level); }
    bool CanResize() override { return m_transform.CanResize(); }
    bool SetCanResize(bool on) override { return m_transform.SetCanResize(on); }
    bool CanZoomBy(double factor) override { return m_transform.CanZoomBy(factor); }
    void ZoomBy(double factor) override { m_transform.ZoomBy(factor); }

    bool CanRotate() override { return m_transform.CanRotate(); }
    bool SetCanRotate(bool on) override { return m_transform.SetCanRotate(on); }
    void Rotate(int32_t degrees) override { m_transform.Rotate(degrees); }
    bool CanSkew() override { return m_transform.BeSupportSkew(); }

    PEOperateStyle GetOperateStyle() override { return m_transform.GetOperateStyle(); }
    void SetOperateStyle(PEOperateStyle style) override { m_transform.SetOperateStyle(style); }
    bool SetOperateFreePoint(const tagDPOINT* point) override { return m_transform.SetOperateFreePoint(point); }

private:
    CPETransform& m_transform;
};

}  // namespace

ITransform* transformHandleOf(CPEWrapBase& node, CPETransform& transform) {
    // The transform goes on to the constructor after the node. The slot belongs to the node, so
    // asking twice for one object's placement gives the same handle, while its layer and mask have
    // their own.
    return CPEInterMan::TryCreateInter<CPEITransform>(HandleSlot::kTransform, &node, transform);
}

}  // namespace ProjectEngine
