#pragma once

// New document nodes. They are copies of seeds that are taken from the material project when the first is asked for;
// without that project, or without the seed in it, the answer is null.

#include <cstdint>
#include <vector>

#include "document/document.h"
#include "foundation/quv_string.h"

struct IKv4PrjFactory : IKvUnknown {
    virtual ProjectEngine::IObject* CreateImgObj() = 0;
    virtual ProjectEngine::IObject* CreateTextObj() = 0;
    virtual ProjectEngine::IObject* CreateLineObj() = 0;
    // A cell in the shape of that picture, and the material library's frame around it. Null when it cannot be read.
    virtual ProjectEngine::IObject* CreateKvFrameObjFromImgFile(const CQuvStringW& picture) = 0;
    virtual ProjectEngine::IObject* CreateGeneralKvFrameObjFromImgFile(const CQuvStringW& picture) = 0;
    // An empty cell, also when the placeholder picture is missing.
    virtual ProjectEngine::IObject* CreateDemoImgObj() = 0;
    // Without pages.
    virtual ProjectEngine::IProject* CreatePePrj() = 0;
    // With its two empty holders.
    virtual ProjectEngine::IPage* CreatePage() = 0;
    virtual ProjectEngine::IObject* CreatePictureLayoutObj() = 0;
    virtual ProjectEngine::IObject* CreateSmartPhotoLayoutObj() = 0;
    virtual ProjectEngine::IObject* CreateGroupObj() = 0;
    virtual ProjectEngine::IObject* CreateBackgroundObj() = 0;
    // No id names anything: always null.
    virtual ProjectEngine::IObject* CreatePeObjByContentID(const CQuvStringW& id) = 0;
    // Appends the prepared pages of a template, each with a reference, and answers how many.
    virtual int32_t GetPageLayoutsFromFile(const CQuvStringW& path, std::vector<ProjectEngine::IPage*>& pages) = 0;
    // Seeds that there are stay; those that are missing are looked for in the new file.
    virtual void SetMaterialPrjFile(const char16_t* path) = 0;

protected:
    ~IKv4PrjFactory() = default;
};

// There is one factory for each album (foundation/albums.h).
class CKv4PrjFactory {
public:
    static int32_t Init();
    // Lent, and never null.
    static IKv4PrjFactory* GetInst();
    static void UnInit();
    static ProjectEngine::IObject* CreateImgObj() { return GetInst()->CreateImgObj(); }
    static ProjectEngine::IObject* CreateTextObj();
};
