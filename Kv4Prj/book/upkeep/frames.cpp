// A new frame in place of an old one.

#include <algorithm>
#include <numbers>

#include "Kv4Prj/book/inside.h"

using namespace ProjectEngine;
using Placement = CPETransInfoHelper;

namespace {

// Only the offsets are set to zero; size and rotation stay.
void centre(IPEType* node) { place(node, {}, kOffsets); }

void takeShape(IKvPrjObjFrame& frame, IKvPrjObjFrame& model) {
    frame.SetShapeRatio(model.GetShapeRatio());
    frame.CopyPEObjFormat(model.GetPeObj());
}

// The rectangle starts as zeros, so an object without bounds counts as having no size.
tagDSIZE extentOf(IObject* object) {
    tagDRECT rect{};
    object->GetDBoundRect(&rect);
    return sizeOf(rect);
}

}  // namespace

// Makes a frame that shows the paper around the old frame's photo, in the old shape and position.
// The caller owns the result. It is null unless the old frame's image and frame are one and the
// same object.
IObject* KVPRJ::InitNewFrObjFromPaper(IKvPrjObjBase* oldFrame, IKvPrjObjBase* paper) {
    IKvPrjObjFrame* old = as<IKvPrjObjFrame>(oldFrame);
    if (!old || !paper || old->GetImgObj() != old->GetFrameObj()) return nullptr;
    auto object = adopt(CKv4PrjFactory::GetInst()->CreateGeneralKvFrameObjFromImgFile(photoToCopy(*old)));
    const auto wrapper = wrapOuter(object);
    IKvPrjObjFrame* frame = as<IKvPrjObjFrame>(wrapper);
    if (!frame) return nullptr;

    PH::CopyPeObjUserData(paper->GetPeObj(), frame->GetFrameObj());
    frame->SetPropString(u"BasicFrameInfo", u"000000000000000000000000#00000000105051496#ff000000");
    PH::SetPeLayerFileName(frame->GetFrameObj(), layerFileOf(*paper), true);
    for (IObject* part : {frame->GetFrameObj(), frame->GetImgObj()}) centre(PH::GetMask(part));

    // The shape is taken upright, and turned afterwards.
    const double degrees = placementOf(old->GetPeObj()).rot * 180 / std::numbers::pi;
    // The shape is read from a copy, so the old frame is not touched. At a rotation of 30 degrees
    // the copy is turned by -30, and the new frame by +30 once it has the shape.
    const auto upright = adopt(PH::CopyObj(old->GetPeObj()));
    turnAboutCenter(upright, -degrees);
    if (const auto model = wrapOuter(upright); as<IKvPrjObjFrame>(model)) takeShape(*frame, *as<IKvPrjObjFrame>(model));
    turnAboutCenter(object, degrees);
    takeGesturesOf(object, old->GetPeObj());
    return object.Detach();
}

// Fills an existing new frame with the old one's photo, shape and gestures. The steps build on
// each other: parts are centred before the shape is set, and the photo is fitted only after that.
int32_t KVPRJ::InitNewFrObjFromOld(IKvPrjObjBase* newFrame, IKvPrjObjBase* oldFrame) {
    IKvPrjObjFrame* frame = as<IKvPrjObjFrame>(newFrame);
    IKvPrjObjFrame* old = as<IKvPrjObjFrame>(oldFrame);
    if (!frame || !old) return 0;
    frame->SetLayerFileName(photoToCopy(*old));
    IObject* object = frame->GetPeObj();
    for (int32_t i = 0; i < object->GetObjectCount(); ++i) {
        IObject* part = PH::GetSub(object, i);
        centre(part);
        centre(PH::GetMask(part));
    }
    takeShape(*frame, *old);
    // Comes after the shape, because the photo has to fill the new outline and not the former one.
    if (ILayer* layer = PH::GetLayer(object)) layer->FitOut();
    takeGesturesOf(object, old->GetPeObj());
    return 1;
}

// Measures how much wider and higher the frame is than its photo. An outer size of 500 by 400
// around a photo of 440 by 340 gives 60 by 60. An empty id, no page or content that is no frame
// gives zero.
tagDSIZE KVPRJ::CalFrameObjFrSizeInPage(const CQuvStringW& id, IPage* page) {
    if (id.IsEmpty() || !page) return {};
    const auto wrapper = wrapOuter(adopt(CKv4PrjFactory::GetInst()->CreatePeObjByContentID(id)));
    IKvPrjObjFrame* frame = as<IKvPrjObjFrame>(wrapper);
    if (!frame) return {};
    // The trial happens on a copy, so the real page never holds the frame.
    const auto trialPage = adopt(PH::CopyPePage(page));
    trialPage->InsertObject(-1, frame->GetPeObj());
    // Undoes the page's own scale, so that the frame is measured at its natural size.
    const double scale = 1.0 / Placement::GetPageOnesize(trialPage);
    place(frame->GetPeObj(), box({}, {scale, scale}), kScales | tagTransInfo::kRot);
    const tagDSIZE outer = extentOf(frame->GetFrameObj()), photo = extentOf(frame->GetImgObj());
    // A photo that reaches beyond its frame gives 0, not a negative size.
    return {std::max(outer.cx - photo.cx, 0.0), std::max(outer.cy - photo.cy, 0.0)};
}
