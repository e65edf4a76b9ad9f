// The picture that covers a sheet, and the decorative papers.

#include "Kv4Prj/objects/kinds.h"

using namespace ProjectEngine;

namespace {

bool hasPictureUnderMask(IObject* object) {
    ILayer* layer = PH::GetLayer(object);
    // A null mask or a null layer ends the test before the layer's type is read.
    return PH::GetMask(object) && layer && layer->GetType() == kTypeImageLayer;
}

// It is a photo cell only while it shows one of the user's photos.
class CKvPrjObjBackground final : public CKvObjPropImp<IKvPrjObjBackground> {
public:
    using CKvObjPropImp::CKvObjPropImp;

    // The path is lower-cased first, so the papers folder is found however its name is written. An
    // object without a stored ObjCBType reads as 0 and passes that test.
    int32_t IsUserImgBkg() override {
        constexpr int32_t kPaperContent = 3;
        const CQuvStringW file = lowerCase(layerFileOf(*this));
        return !file.IsEmpty() && GetPropString(u"ObjChinesePaintingInfo").IsEmpty() && !isTemplateObject(*this) &&
               GetEnable() && GetPropInt(u"ObjCBType", 0) != kPaperContent && file.Find(u"\\toolbox\\papers") < 0;
    }
    int32_t IsUserImg() override { return IsUserImgBkg(); }
    // A temporary plain wrapper around the same document object answers this. IsUserImg stands in
    // front, so a sheet that shows a decorative paper is never taken for a placeholder.
    int32_t IsUserImgDemo() override { return IsUserImg() && CKvPrjObj(GetPeObj()).IsUserImgDemo(); }
    int32_t IsSampleImg() override { return IsUserImg() && CKvPrjObj(GetPeObj()).IsSampleImg(); }
    int32_t GetImgOrgSize(__tag_size& size) override {
        return IsUserImg() && CKvPrjObj(GetPeObj()).GetImgOrgSize(size);
    }
    // Null here tells the caller that the sheet holds no photo; the inherited body would answer
    // the object in any case.
    IObject* GetUserImgObj() override { return IsUserImg() ? GetPeObj() : nullptr; }
    int32_t CanReplaceLayerFile() override { return IsUserImg() && !IsUserImgDemo(); }

    // Every gesture goes to the picture inside.
    bool isFixed() override { return true; }
    int32_t CanTransLayer() override { return hasPictureUnderMask(GetPeObj()); }
    // The sheet itself never moves, so wherever its picture can move, editing the picture is the
    // constant state. SetEditLayer therefore stores nothing and answers 0.
    int32_t GetEditLayer() override { return CanTransLayer(); }
    int32_t SetEditLayer(int32_t) override { return 0; }
};

class CKvPrjObjPaper final : public CKvObjPropImp<IKvPrjObjPaper> {
public:
    using CKvObjPropImp::CKvObjPropImp;

    int32_t IsUserEditedPaper() override {
        CQuvStringW mask;
        GetMaskFileName(mask);
        // Find answers a position, so a match at 0 counts too and only a negative answer means
        // uncut.
        return lowerCase(mask).Find(u"toolbox\\cutter") >= 0;
    }
    IObject* GetUserImgObj() override { return nullptr; }
    int32_t CanChangeWidth() override { return PH::GetMask(GetPeObj()) != nullptr; }
    int32_t CanTransLayer() override { return hasPictureUnderMask(GetPeObj()); }
};

}  // namespace

IKvPrjObjBase* newBackground(IObject* object) { return new CKvPrjObjBackground(object); }
IKvPrjObjBase* newPaper(IObject* object) { return new CKvPrjObjPaper(object); }
