#pragma once

// Measures and places objects. Four kinds of units meet here:
//
//   paper units     pixels of the paper, from its top-left corner: what GetDBoundRect answers
//   centred         the same from the page's centre
//   one-size units  centred, and divided by the page's one-size: where objects lie. They belong to the nearest page
//   display units   pixels of the page's present display
//
// An object's content is its mask, or else its layer. What would divide by a size of 0 changes nothing.

#include <vector>

#include "Kv4Prj/helpers/guards.h"
#include "document/matrix.h"

namespace ProjectEngine {
inline tagDSIZE sizeOf(const tagDRECT& rect) { return {rect.right - rect.left, rect.bottom - rect.top}; }
inline tagDPOINT centerOf(const tagDRECT& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }
inline __tag_rect truncated(const tagDRECT& rect) {
    return {toI32(rect.left), toI32(rect.top), toI32(rect.right), toI32(rect.bottom)};
}
}  // namespace ProjectEngine

// A node's placement; the identity without one.
ProjectEngine::tagTransInfo placementOf(ProjectEngine::IPEType* node);
// Writes the parts that the bits name.
bool place(ProjectEngine::IPEType* node, ProjectEngine::tagTransInfo placement,
           uint32_t parts = ProjectEngine::tagTransInfo::kAll);
inline constexpr uint32_t kOffsets = ProjectEngine::tagTransInfo::kDx | ProjectEngine::tagTransInfo::kDy;
inline constexpr uint32_t kScales = ProjectEngine::tagTransInfo::kRx | ProjectEngine::tagTransInfo::kRy;
// Multiplies both scales.
bool zoom(ProjectEngine::IPEType* node, double factor);
// The placement of an upright box.
inline ProjectEngine::tagTransInfo box(ProjectEngine::tagDPOINT center, ProjectEngine::tagDSIZE size) {
    return {.dx = center.x, .dy = center.y, .rx = size.cx, .ry = size.cy};
}

ProjectEngine::IPEType* contentOf(ProjectEngine::IObject* object);
// In one-size units; empty for null.
ProjectEngine::tagDRECT contentRect(ProjectEngine::IObject* object);
// Its layer, when that is tiled.
ProjectEngine::ILayer* tilesOf(ProjectEngine::IObject* object);
// A side of a text's box that is this long, or longer, has no bound.
inline constexpr int32_t kUnboundedText = 5000;

// Rounded to the nearest.
double wholeDegrees(double radians);
// About its centre, by whole degrees, as far as the object may be turned.
void turnAboutCenter(ProjectEngine::IObject* object, double degrees);

// Whether a finger may move, resize and turn it; and the same rights as another object has.
void allowGestures(ProjectEngine::IObject* object, bool allowed);
void takeGesturesOf(ProjectEngine::IObject* object, ProjectEngine::IObject* model);

// What FitoutObjInPage covers, and the object property "FitMode". Any other number is the whole page.
enum FitMode : uint32_t { kFitWholePage = 0, kFitLeftHalf = 1, kFitRightHalf = 2 };

namespace PH {

// Where an object, its mask and its layer lie. A photo that was fitted is fitted again, and tiles get their extent
// back. A text's layer follows its text, and is left alone.
class CSaveObjInfo {
public:
    // The object is held in any case.
    void SaveInfo(IObject* object, bool hold = true);
    void RestoreInfo();
    IObject* GetPeObj() const { return m_object; }

protected:
    void restoreObjectAndMask();
    void restoreLayer();

private:
    CKVAutoPtr<IObject> m_object;
    ProjectEngine::tagTransInfo m_placement, m_mask, m_layer;
    bool m_fitIn = false;
    bool m_fitOut = false;
    __tag_size m_frameSize{};
};

}  // namespace PH

class CPETransInfoHelper {
public:
    using IObject = ProjectEngine::IObject;
    using IPage = ProjectEngine::IPage;
    using IPEType = ProjectEngine::IPEType;
    using ITransform = ProjectEngine::ITransform;
    using Matrix = ProjectEngine::Matrix;
    using tagDPOINT = ProjectEngine::tagDPOINT;
    using tagDRECT = ProjectEngine::tagDRECT;
    using tagDSIZE = ProjectEngine::tagDSIZE;
    using tagTransInfo = ProjectEngine::tagTransInfo;

    // --- Pages

    // The paper's height, its width in kScaleVertical. At least 1.
    static int32_t GetPageOnesize(IPage* page);
    // In one-size units.
    static bool GetPePage1Size(IPage* page, tagDSIZE& size);
    // Display units for one paper unit.
    static double GetPageZoom(IPage* page);

    // --- Records and maps. `useLayer` chooses between layer and mask; with `textBounds` a text's box counts, not its
    // letters. A part that is missing counts as the unit square.

    // Of an object, a layer or a mask.
    static ITransform* GetPeTrans(IPEType* node);
    static bool GetTransInfo(IPEType* node, tagTransInfo& info);
    static bool SetTransInfo(IPEType* node, tagTransInfo& info);
    static void TransInfo2Map(const tagTransInfo& info, Matrix& map) { map = ProjectEngine::matrixOf(info); }
    static void GetTransMap(IPEType* node, Matrix& map) { TransInfo2Map(placementOf(node), map); }
    static tagDSIZE GetTransInfoSize(ITransform* transform);
    static tagDPOINT CalFixedPoint(ProjectEngine::PEOperateStyle style, const Matrix& map);
    static bool TransMap2Points(const Matrix& map, std::vector<tagDPOINT>& corners);
    static bool TransMap2Points(const Matrix& map, std::vector<tagPOINT>& corners);
    // The object into one-size units, or with the page into paper units.
    static bool CalPEObjTransMap(IObject* object, Matrix& map, bool withPage);
    static bool CalPeObjContentTransInfo(IObject* object, tagTransInfo& info, bool useLayer, bool textBounds);
    // The content into one-size units; into paper units of the nearest page, and of the outermost; into display units.
    static bool CalPeObjFullTransMap(IObject* object, bool useLayer, bool textBounds, Matrix& map);
    static bool CalPeObjTransMapInPage(IObject* object, bool useLayer, bool textBounds, Matrix& map);
    static bool CalPeObjTransMapInPage2(IObject* object, bool useLayer, bool textBounds, Matrix& map);
    static bool CalPeObjTransMapInDspPage(IObject* object, bool useLayer, bool textBounds, Matrix& map);
    // The object into one-size units, or on into display units.
    static bool CalPeObjTransMapInDspPage2(IObject* object, Matrix& map, bool withDspPage);
    static void CalPeObjDspPoints(IObject* object, bool useLayer, bool textBounds, std::vector<tagPOINT>& corners);

    // --- Measuring

    // The box around the content: in one-size units, and centred.
    static bool CalPeObjDRect(IObject* object, tagDRECT& rect, bool useLayer = false);
    static bool CalPeObjDRectInPage(IObject* object, tagDRECT& rect, bool useLayer = false);
    // In paper units.
    static bool GetPeObjsRect(const PH::Objects& objects, tagDRECT& rect);
    static bool GetPeObjsCenter(const PH::Objects& objects, tagDPOINT& center);
    // In one-size units of the outermost page.
    static void GetPeMaskSize2InPage(IObject* object, tagDSIZE& size);
    static void GetPeLayerSize2InPage(IObject* object, tagDSIZE& size);
    // In whole degrees.
    static double GetObjRotate(IObject* object);
    static double GetPeLayerRotate(IKvPrjObjBase* wrapper);
    // In display units, with room for the editor's border.
    static void GetTextEditingRectNoRotate(IObject* object, __tag_rect& rect, bool bounded);

    // --- Placing. A null page stands for the object's outermost one.

    static bool OffsetPEObjPageOneSize(IObject* object, tagDPOINT offset);
    static bool OffsetPEObj(IObject* object, tagDPOINT paperUnits);
    static bool ZoomPeObj(IObject* object, double zoom);
    // In one-size units.
    static void MakeObjCenterAt(IObject* object, tagDPOINT center);
    static void FitObjInPage(IPage* page, IObject* object, double shareOfPage);
    // Makes the object cover the page, or one half: a FitMode.
    static bool FitoutObjInPage(IObject* object, uint32_t mode, IPage* page = nullptr);
    // Brings an object back until it overlaps the paper by 200. True when it moved.
    static bool LimitPeObjRect(IPage* page, IObject* object);
    // These three take centred rectangles. The first sizes and places picture-layout objects only; one with a mask
    // just goes to the centre, at the paper's scale.
    static bool SetImgObjRect(IObject* object, const tagDRECT& rect);
    static bool SetImgObjRectInOPage(IObject* object, const tagDRECT& rect);
    static void SetCellRectKeepMask(IObject* object, const tagDRECT& rect);
    // The source's width, centre, turn, skew and flip.
    static void CopyPEObjFormat(IObject* source, IObject* target);

    // Puts an object, its mask and its layer back when the scope ends.
    class CKeepObjTransInfo : ScopeGuard, PH::CSaveObjInfo {
    public:
        explicit CKeepObjTransInfo(IObject* object) { SaveInfo(object); }
        ~CKeepObjTransInfo() {
            restoreObjectAndMask();
            restoreLayer();
        }
    };

    // --- Dragging by screen coordinates. The album counts in other ones, and calls none of these.

    // Keeps a point 30 inside the display. True when it moved.
    static bool LimitPeObjsMoveByPt(const PH::Objects& objects, tagPOINT& point);
    static bool LimitPeObjMoveByPt(IObject* object, tagPOINT& point) { return LimitPeObjsMoveByPt({object}, point); }
    // Keeps the mask's centre on the layer.
    static void LimitPeLayerRect(IObject* object);
    static bool LimitPeLayerZoomOutvalue(IObject* object, double& value);
    // Drops an object at a point of the display, with its longer side of that size; in the second form, its width.
    // The point comes back counted from the display's centre.
    static void MoveObj2Pt(IPage* page, IObject* object, tagDPOINT& point, const tagDRECT& display,
                           const __tag_size* size);
    static void MoveObj2Pt(IPage* page, IObject* object, tagDPOINT& point, const tagDRECT& display, tagDPOINT& unused,
                           const __tag_size* size);
};

// False for a kind of node that has none.
bool QueryPEITransform(ProjectEngine::IPEType* node, CKVAutoPtr<ProjectEngine::ITransform>& transform);
// The box around a rectangle that is turned about its centre.
void GetRotateRect(const ProjectEngine::tagDRECT& rect, double radians, ProjectEngine::tagDRECT* out);
// GetDBoundRect of the object while it stands alone.
void CalPeObjDRectEx(ProjectEngine::IObject* object, ProjectEngine::tagDRECT& rect);
// The content on the display, as if it were not turned.
void _CalcTextEditingDspRect(ProjectEngine::IObject* object, __tag_rect& rect);

void RemoveTransRotateSkewAndOffset(ProjectEngine::ITransform* transform);
void RemoveTransRotateSkewAndOffset(ProjectEngine::IPEType* node);
// False for what has no tiles.
bool SetObjTileSize(ProjectEngine::IObject* object, __tag_size size);
bool ZoomTileObj(ProjectEngine::IObject* object, double zoom);
// False for what is no frame with a "BasicFrameInfo".
bool ZoomBasicFrame(ProjectEngine::IObject* object, double zoom);
// Its diagonal over the page's.
double GetObjRatioInPage(ProjectEngine::IObject* object);

struct IDoInAllPaper {
    virtual bool DoInCurrentPaper() = 0;
    virtual ProjectEngine::IPage* GetTargetPage() = 0;

protected:
    ~IDoInAllPaper() = default;
};
// On the page's paper, then in the shape of each of its design sizes. True when any run was.
bool __DoInPageInAllPaper(IDoInAllPaper* work);
