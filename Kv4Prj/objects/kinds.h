/*
 * Declares the wrapper for objects without a special kind, and the makers from which
 * CreateKv4PrjObj picks once it has settled the kind. The makers return the base interface, so
 * callers reach the other wrapper classes without seeing their definitions.
 */
#pragma once

// The classes behind the kinds. Each holds only what differs from IKvPrjObjBase.

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

// CreateKv4PrjObjNoLogic puts it around objects of other kinds too, so its methods cannot count on
// a certain identifier.
class CKvPrjObj final : public CKvObjPropImp<IKvPrjObjBase, kKindPlain> {
public:
    using CKvObjPropImp::CKvObjPropImp;
    int32_t SetLayerFileName(const char16_t* path, int32_t unused = 0) override;
    int32_t IsUserImg() override;
    int32_t IsUserImgDemo() override;
    int32_t IsSampleImg() override;
    int32_t GetImgOrgSize(__tag_size& size) override;
    int32_t IsMoreCell(PH::Objects& cells) override { return PH::EnumSubObjs(GetPeObj(), cells, true); }
};

IKvPrjObjBase* newFrame(ProjectEngine::IObject* object);
IKvPrjObjBase* newText(ProjectEngine::IObject* object);
IKvPrjObjBase* newBackground(ProjectEngine::IObject* object);
IKvPrjObjBase* newPaper(ProjectEngine::IObject* object);
IKvPrjObjBase* newClipArt(ProjectEngine::IObject* object);
IKvPrjObjBase* newGroup(ProjectEngine::IObject* object);
IKvPrjObjBase* newRibbon(ProjectEngine::IObject* object);
IKvPrjObjBase* newStamp(ProjectEngine::IObject* object);

inline CQuvStringW lowerCase(CQuvStringW text) {
    CKV4StrTool::MakeLower(text);
    return text;
}
