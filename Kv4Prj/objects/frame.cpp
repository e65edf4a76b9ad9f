// The parts of a frame, and its photo.

#include "Kv4Prj/objects/frame.h"

#include "Kv4Prj/framework/framework.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

IObject* lastChildNamed(IObject* object, const char* name) {
    // The search runs from the end, so of several children with the same name the last one wins.
    for (int32_t i = object->GetObjectCount() - 1; i >= 0; --i)
        if (IObject* child = PH::GetSub(object, i); isNamed(*child, name)) return child;
    return nullptr;
}

}  // namespace

IKvPrjObjBase* newFrame(IObject* object) { return new CKvPrjFrameObj(object); }

IObject* CKvPrjFrameObj::GetFrameObj() {
    IObject* decoration = lastChildNamed(GetPeObj(), "innerfr");
    // Answering the frame itself is how IsNineBlockFr learns that there is no decoration.
    return decoration ? decoration : GetPeObj();
}

IObject* CKvPrjFrameObj::GetImgObj() {
    IObject* frame = GetPeObj();
    // A child named "image" comes first. Without one, a frame with a decoration is its own photo;
    // other frames take their first child with a layer that is neither clip art nor text.
    if (IObject* photo = lastChildNamed(frame, "image")) return photo;
    if (IsNineBlockFr()) return frame;
    for (int32_t i = 0; i < frame->GetObjectCount(); ++i) {
        IObject* child = PH::GetSub(frame, i);
        if (!isNamed(*child, "cl") && PH::GetLayer(child) && !PH::IsPeObjText(child)) return child;
    }
    return frame;
}

int32_t CKvPrjFrameObj::SetLayerFileName(const char16_t* path, int32_t) {
    const int32_t changed = m_photo.SetLayerFileName(path);
    // Whose a shared picture is, only a content browser could say.
    const bool isShared = lowerCase(path).Find(lowerCase(CKvPath::GetShareImagesPath(true))) >= 0;
    // The marks of a shared picture survive only a real change to a file in the shared folder
    // while the framework exists. Setting the same path again answers 0 and clears them.
    if (!isShared || !changed || !GetAppFrameWork()) {
        if (m_photo.GetPropInt(u"iscooperatorpic", 0) != 0) m_photo.SetPropInt(u"iscooperatorpic", 0);
        if (!m_photo.GetPropString(u"ObjCoopGUID").IsEmpty()) m_photo.SetPropString(u"ObjCoopGUID", {});
    }
    // A locked cell keeps its picture.
    if (!m_photo.GetLocked()) PH::MarkAsUserPhoto(PH::GetLayer(m_photo.GetPeObj()));
    return changed;
}

int32_t CKvPrjFrameObj::IsRawOnlyImgFrame() {
    CQuvStringW mask;
    GetMaskFileName(mask);
    // A full turn counts as upright: 360 % 360 is 0, while 90 is not.
    const bool upright = toI32(CPETransInfoHelper::GetObjRotate(GetPeObj())) % 360 == 0;
    return GetPeObj()->GetObjectCount() == 0 && mask.IsEmpty() && upright ? GetPropInt(u"rawimgframe", 0) : 0;
}

IPage* CKvPrjFrameObj::Actived() {
    // A frame that cannot move always answers 1 to GetEditImg, so without the first test the
    // property would be written for nothing.
    if (CanTrans() && GetEditImg()) SetEditImg(0);
    return nullptr;
}
