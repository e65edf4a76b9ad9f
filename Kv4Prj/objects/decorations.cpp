// Clip art, groups, ribbons and stamps.

#include "Kv4Prj/objects/kinds.h"

using namespace ProjectEngine;

namespace {

// The kind is spelled out as a template argument because the interface is only another name for
// IKvPrjObjBase, which has no kKind of its own.
class CKvPrjObjClipArt final : public CKvObjPropImp<IKvPrjObjClipArt, kKindClipArt> {
public:
    using CKvObjPropImp::CKvObjPropImp;
    IObject* GetUserImgObj() override { return nullptr; }
};

class CKvPrjObjGroup final : public CKvObjWithoutFiles<IKvPrjObjGroup, kKindGroup> {
public:
    using CKvObjWithoutFiles::CKvObjWithoutFiles;
    IObject* GetUserImgObj() override { return nullptr; }
    // Count and children are read from the document at each call, so an index is good only until
    // the children change.
    int32_t GetSubObjCount() override { return GetPeObj()->GetObjectCount(); }
    IKvPrjObjBase* QuerySubObj(int32_t index) override { return CreateKv4PrjObj(PH::GetSub(GetPeObj(), index), false); }
};

// The base answers 0 to all file questions and ignores the setters, so only the width remains to
// be allowed here.
class CKvPrjObjRibbon final : public CKvObjWithoutFiles<IKvPrjObjRibbon, kKindRibbon> {
public:
    using CKvObjWithoutFiles::CKvObjWithoutFiles;
    int32_t CanChangeWidth() override { return 1; }
};

using CKvPrjObjStamp = CKvObjWithoutFiles<IKvPrjObjStamp, kKindStamp>;

}  // namespace

IKvPrjObjBase* newClipArt(IObject* object) { return new CKvPrjObjClipArt(object); }
IKvPrjObjBase* newGroup(IObject* object) { return new CKvPrjObjGroup(object); }
IKvPrjObjBase* newRibbon(IObject* object) { return new CKvPrjObjRibbon(object); }
IKvPrjObjBase* newStamp(IObject* object) { return new CKvPrjObjStamp(object); }
