/*
 * Makes new document nodes by copying seeds, and cells for photos by fitting such a copy to a
 * picture. Each creating method goes through seeds(), which loads the material project at the
 * first request and then not again until SetMaterialPrjFile names another file. The factory also
 * holds the projects whose pages it has handed out. GetInst finds the album's factory or makes
 * one, and UnInit deletes it.
 */
#include "Kv4Prj/objects/factory.h"

#include "Kv4Prj/book/book.h"
#include "Kv4Prj/framework/module.h"
#include "Kv4Prj/objects/kinds.h"
#include "Kv4Prj/objects/seeds.h"
#include "foundation/albums.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

// Null passes through, so a failed copy can be named without a test at the call.
IObject* named(IObject* object, const char* name) {
    if (object) object->SetIdentifier(name);
    return object;
}

// Answers the picture's size, if it can be read.
std::optional<__tag_size> showPicture(IKvPrjObjBase& frame, const CQuvStringW& picture) {
    frame.SetLayerFileName(picture);
    // The size starts at zero and is judged by its values, not by the answer of GetImgOrgSize.
    __tag_size size{};
    frame.GetImgOrgSize(size);
    return size.cx >= 1 && size.cy >= 1 ? std::optional(size) : std::nullopt;
}

class CKv4PrjFactoryImp;
using Factories = PerAlbum<CKv4PrjFactoryImp>;

class CKv4PrjFactoryImp final : public KvObject<IKv4PrjFactory> {
public:
    // Registering here is what lets GetInst find the object next time; the destructor takes it out
    // again.
    CKv4PrjFactoryImp() { Factories::add(this); }
    ~CKv4PrjFactoryImp() override { Factories::remove(this); }

    IObject* CreateImgObj() override { return PH::CopyObj(seeds().image); }
    IObject* CreateTextObj() override { return PH::CopyObj(seeds().text); }
    IObject* CreateLineObj() override { return PH::CopyObj(seeds().line); }
    IObject* CreatePictureLayoutObj() override { return PH::CopyObj(seeds().pictureLayout); }
    IObject* CreateSmartPhotoLayoutObj() override { return named(CreatePictureLayoutObj(), "photoslayout"); }
    IObject* CreateBackgroundObj() override { return named(CreateImgObj(), "bgSpread"); }
    IObject* CreatePeObjByContentID(const CQuvStringW&) override { return nullptr; }
    IPage* CreatePage() override { return PH::CopyPePage(seeds().page); }
    // The condition must call seeds() first, because that call may fill m_seeds.
    IProject* CreatePePrj() override { return seeds().project ? m_seeds.project->Copy() : nullptr; }

    IObject* CreateGroupObj() override {
        // A group is an image copy made invisible: no padding, opacity 0 and no picture file.
        IObject* group = CreateImgObj();
        if (!group) return nullptr;
        group->UsePadding(false);
        group->SetOpacity(0);
        PH::SetPeLayerFileName(group, u"", true);
        return named(group, "group");
    }

    IObject* CreateKvFrameObjFromImgFile(const CQuvStringW& picture) override {
        return picture.IsEmpty() ? nullptr : newCell(picture, true).Detach();
    }

    IObject* CreateDemoImgObj() override {
        // Only a cell with a readable picture is kept. After a failure m_placeholder stays null,
        // so the next call tries the file again.
        if (!m_placeholder) m_placeholder = newCell(CKvPath::GetDemoPicFile(), true);
        // A page without cells would lose its photos, so the placeholder needs no picture.
        return m_placeholder ? PH::CopyObj(m_placeholder) : newCell(CKvPath::GetDemoPicFile(), false).Detach();
    }

    IObject* CreateGeneralKvFrameObjFromImgFile(const CQuvStringW& picture) override {
        constexpr int32_t kGeneralFrame = 5;
        if (picture.IsEmpty()) return nullptr;
        CQuvStringW library = u"PETemplate\\Material.tlb";
        // The opened project is a temporary that is released at the end of this statement. share
        // takes a reference to the frame before that.
        auto object =
            share(PH::GetSub(PH::GetSubPage(adopt(OpenPeprj(CKvPath::BuildExePath(library))), 0), kGeneralFrame));
        if (!object) return nullptr;
        makeFree(object);
        // The name comes before the wrapper, since names that begin with "fr" mark the frame kind.
        const auto frame = wrapOuter(named(object, "fr"));
        frame->SetPropInt(u"addedobj", 1);
        // If the picture cannot be read, the object is released here and the caller gets null.
        return showPicture(*frame, picture) ? object.Detach() : nullptr;
    }

    int32_t GetPageLayoutsFromFile(const CQuvStringW& path, std::vector<IPage*>& pages) override {
        const auto project = adopt(OpenPeprj(path));
        if (!project) return 0;
        // The project is prepared before any of its pages is handed out.
        KPIG::PreProcessTemplatePrj(project);
        for (int32_t i = 0; i < project->GetPageCount(); ++i) pages.push_back(project->RetainPage(i));
        // The project stays open as long as the factory lives, and each call adds one, even for
        // the same file.
        m_layoutProjects.push_back(project);
        return project->GetPageCount();
    }

    void SetMaterialPrjFile(const char16_t* path) override {
        m_materialFile = path;
        // With a complete set the new file is not opened. Otherwise the next request looks in it.
        m_seeded = m_seeds.isComplete();
    }

private:
    const Seeds& seeds() {
        if (!std::exchange(m_seeded, true)) m_seeds.completeFrom(m_materialFile);
        return m_seeds;
    }

    CKVAutoPtr<IObject> newCell(const CQuvStringW& picture, bool mustBeReadable) {
        auto object = adopt(named(CreateImgObj(), "fr"));
        const auto wrapper = wrapOuter(object);
        auto* frame = as<IKvPrjObjFrame>(wrapper);
        // This also catches a missing image seed, for which there is no object to wrap.
        if (!frame) return {};
        frame->SetIsRawOnlyImgFrame();
        const auto size = showPicture(*frame, picture);
        // An unreadable picture gives either null or a cell that keeps the shape of the seed, as
        // the caller chose.
        if (!size) return mustBeReadable ? CKVAutoPtr<IObject>() : object;
        tagTransInfo shape = placementOf(PH::GetMask(object));
        // The picture's proportions are fitted into the mask's present size: in a mask of 600 by
        // 600, a picture of 40 by 30 gives 600 by 450.
        RT::GetFitInSize(shape.rx, shape.ry, double(size->cx), double(size->cy), shape.rx, shape.ry);
        place(PH::GetMask(object), shape, kScales);
        return object;
    }

    CQuvStringW m_materialFile;
    Seeds m_seeds;
    bool m_seeded = false;  // also after a failure: the file is not tried again and again
    CKVAutoPtr<IObject> m_placeholder;
    std::vector<CKVAutoPtr<IProject>> m_layoutProjects;
};

}  // namespace

int32_t CKv4PrjFactory::Init() { return GetInst() != nullptr; }

IKv4PrjFactory* CKv4PrjFactory::GetInst() {
    CKv4PrjFactoryImp* const found = Factories::find();
    return found ? found : new CKv4PrjFactoryImp;
}

// Pointers lent by GetInst end here. Without a factory this does nothing, as deleting null is
// allowed.
void CKv4PrjFactory::UnInit() { delete Factories::find(); }

IObject* CKv4PrjFactory::CreateTextObj() {
    // Unlike CreateImgObj, this makes no factory when the album has none, and answers null.
    CKv4PrjFactoryImp* const found = Factories::find();
    return found ? found->CreateTextObj() : nullptr;
}
