/*
 * Presents a frame and its parts as one object. Questions about files and placeholders go to
 * m_photo, while shape and placement start at the frame's own object and then bring the photo or
 * the decoration along. Whether there is an "innerfr" child decides which of the two follows.
 * GetImgObj and GetFrameObj search the children at every call, but m_photo is chosen once, so a
 * wrapper made before the children changed keeps the old photo.
 */
#pragma once

// A frame passes the questions about its picture to the child that is its photo.

#include "Kv4Prj/objects/kinds.h"

class CKvPrjFrameObj final : public CKvObjPropImp<IKvPrjObjFrame> {
public:
    // The base is initialised first, so GetImgObj can already use GetPeObj here. It must not touch
    // m_photo, which does not exist yet, and the object must not be null.
    explicit CKvPrjFrameObj(ProjectEngine::IObject* object) : CKvObjPropImp(object), m_photo(GetImgObj()) {}

    ProjectEngine::IObject* GetImgObj() override;
    ProjectEngine::IObject* GetFrameObj() override;
    ProjectEngine::IObject* GetUserImgObj() override { return GetImgObj(); }
    int32_t IsNineBlockFr() override { return GetFrameObj() != GetPeObj(); }

    int32_t GetLayerFileName(CQuvStringW& path) override { return m_photo.GetLayerFileName(path); }
    int32_t SetLayerFileName(const char16_t* path, int32_t) override;
    int32_t GetMaskFileName(CQuvStringW& path) override { return m_photo.GetMaskFileName(path); }
    int32_t SetMaskFileName(const char16_t* path) override { return m_photo.SetMaskFileName(path); }
    void GetLayerOriFileName(CQuvStringW& path) override { m_photo.GetLayerOriFileName(path); }
    void SetLayerOriFileName(const char16_t* path) override { m_photo.SetLayerOriFileName(path); }
    int32_t CanReplaceLayerFile() override { return 1; }
    int32_t IsUserImg() override { return 1; }
    int32_t IsUserImgDemo() override { return m_photo.IsUserImgDemo(); }
    int32_t IsSampleImg() override { return m_photo.IsSampleImg(); }
    int32_t GetImgOrgSize(__tag_size& size) override { return m_photo.GetImgOrgSize(size); }
    int32_t IsUserEditedFrame() override { return !IsUserImgDemo(); }
    int32_t IsRawOnlyImgFrame() override;
    // This only stores the wish. IsRawOnlyImgFrame also checks children, mask and rotation at each
    // call.
    int32_t SetIsRawOnlyImgFrame() override { return SetPropInt(u"rawimgframe", 1); }

    // The mask asked for is the decoration's if there is one, but a decoration alone is enough for
    // the answer.
    int32_t CanChangeWidth() override { return PH::GetMask(GetFrameObj()) || IsNineBlockFr(); }
    int32_t CanChangeHeight() override { return CanChangeWidth(); }
    int32_t CanTransLayer() override { return 1; }
    int32_t SetEditImg(int32_t on) override { return SetPropInt(u"edimg", on); }
    // In a frame that cannot move, gestures always go to the photo.
    int32_t GetEditImg() override { return CanTrans() ? GetPropInt(u"edimg", 0) : 1; }
    ProjectEngine::IPage* Actived() override;
    void GetObjRectLimit(__tag_rect& rect, int32_t) override { GetFrameObj()->GetDspBounds(&rect); }

    double GetShapeRatio() override;
    int32_t SetShapeRatio(double ratio) override;
    void CopyPEObjFormat(ProjectEngine::IObject* source) override {
        CPETransInfoHelper::CopyPEObjFormat(source, GetPeObj());
    }
    void SetRect(const ProjectEngine::tagDRECT& rect, double degrees, double zoom) override;
    int32_t ZoomTileFrame(double zoom) override;

private:
    __tag_size borderOfNineBlocks();
    // Sets the position and the size but not the angle; SetRect turns the frame afterwards.
    void placeAt(const ProjectEngine::tagDRECT& rect, double zoom);
    // Needs the frame's placement from before the change, to measure the gap between its edge and
    // the photo's window.
    void letPhotoFollow(const ProjectEngine::tagTransInfo& before, double zoom);
    void stretchNineBlocks(ProjectEngine::ILayer& blocks);

    // This may wrap the same document object as the frame, when no child is the photo.
    CKvPrjObj m_photo;
};
