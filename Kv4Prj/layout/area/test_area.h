/*
 * Sets up a page with one photo area for tests and reads back what became of it. Tests write photo
 * files with makePhotos, hand them over with add, and look at the outcome through shown, cells and
 * ratios. These helpers work on the members page and area. Since reload exchanges both for what it
 * loads from the saved file, pointers taken before it belong to the old page.
 */
#pragma once

// What the tests of the photo area share.

#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/layout/manager.h"
#include "Kv4Prj/tools/undo.h"
#include "testing/plain_book.h"

using Files = std::vector<CQuvStringW>;
using AreaPtr = CKVAutoPtr<IKvPrjObjSmartPhotoLayout>;
using UndoPtr = CKVAutoPtr<IKVUndoRedoNode>;

// A page of 1200 x 1000 with an area of 1000 x 750 in its middle.
class PhotoArea : public testing::Test {
protected:
    PhotoArea() {
        // Leaves the area as object 0, where areaOn looks for it.
        PH::RemovePePageObjs(page);
        ProjectEngine::tagPaperInfo_v2 paper;
        PH::InitPaperInfo(1200, 1000, paper);
        page->SetPaperInfo(&paper);
        page->InsertObject(-1, adopt(CKv4PrjFactory::GetInst()->CreateSmartPhotoLayoutObj()));
        area = areaOn(page);
        resize(1000, 750);
        area->SetLayoutAlgorithm(kGridLayoutId);
    }

    static AreaPtr areaOn(ProjectEngine::IPage* page) {
        return share(as<IKvPrjObjSmartPhotoLayout>(wrapOuter(PH::GetSub(page, 0))));
    }
    void resize(double width, double height) {
        // The middle of the page is the origin: 1000 x 750 runs from -500 to 500 and from -375 to
        // 375.
        CPETransInfoHelper::SetImgObjRect(area->GetPeObj(), {-width / 2, -height / 2, width / 2, height / 2});
    }

    // A file keeps no paper: whoever loads a page gives it its own.
    void reload() {
        const ProjectEngine::tagPaperInfo_v2 paper = paperInfoOf(*page);
        PH::SetCurPaperAsDesign(page);
        const auto project = adopt(CKv4PrjFactory::GetInst()->CreatePePrj());
        // A failure leaves just this method; page and area are then still the old ones.
        ASSERT_TRUE(project->InsertPage(0, page) && project->SaveAs(wide(shop.savedFile())));
        page = adopt(adopt(OpenPeprj(wide(shop.savedFile())))->RetainPage(0));
        page->SetPaperInfo(&paper);
        area = areaOn(page);
    }

    // 0 is 3 : 2, 1 is 2 : 3, and 2 is 2 : 3 as well, but lies on its side in its file.
    Files makePhotos(int count) {
        Files photos;
        for (int i = 0; i < count; ++i) {
            // The names go by index, so a second call writes over the files of the first.
            const std::string path = shop.folder / ("shape" + std::to_string(i) + ".jpg");
            const bool upright = i % 3 == 1;
            writePhoto(path, markedPicture(upright ? 100 : 150, upright ? 150 : 100), i % 3 == 2 ? 6 : 0);
            photos.push_back(wide(path));
        }
        return photos;
    }
    Files shown(IKvPrjObjSmartPhotoLayout& in) {
        Files photos;
        in.GetImageFiles(photos);
        return photos;
    }
    Files shown() { return shown(*area); }

    std::vector<ProjectEngine::tagDRECT> cells() {
        std::vector<ProjectEngine::tagDRECT> rects;
        for (int i = 0; i < area->GetSubObjCount(); ++i) rects.push_back(rectOf(objectOf(adopt(area->QuerySubObj(i)))));
        return rects;
    }
    static ProjectEngine::tagDRECT bounds(const std::vector<ProjectEngine::tagDRECT>& cells) {
        // Without cells this empty rectangle is the answer.
        ProjectEngine::tagDRECT all{};
        for (const ProjectEngine::tagDRECT& cell : cells) RT::UnionRect(&all, &all, &cell);
        return all;
    }
    std::vector<double> ratios() {
        std::vector<double> ratios;
        // A 3 : 2 cell gives 1.5, an upright 2 : 3 one 0.67.
        for (const ProjectEngine::tagDRECT& cell : cells()) ratios.push_back(sizeOf(cell).cx / sizeOf(cell).cy);
        return ratios;
    }
    void expectRatios(const std::vector<double>& expected) {
        const std::vector<double> found = ratios();
        // Ends the method when the counts differ, for the loop below uses one index for both
        // lists.
        ASSERT_EQ(found.size(), expected.size());
        for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[i], 0.01) << i;
    }
    void save(const char16_t* path) {
        // Half of 1200 x 1000, so the picture keeps the page's proportions.
        EXPECT_TRUE(page->Save(600, 500, nullptr, ProjectEngine::kMediumFile, kFormatJpeg, path, 95));
    }
    UndoPtr add(const Files& photos) {
        IKVUndoRedoNode* undo = nullptr;
        EXPECT_EQ(area->AddImageFiles(photos, &undo, 0), 1);
        return adopt(undo);
    }

    // Members are made in the order of their declaration: the module and material files are set
    // before the page is created, and page and area are released before the shop goes.
    BookShop shop;
    const bool hasModule = shop.framework->GetPrjLib()->SetModuleXml(wide(shop.moduleFile()));
    const bool hasSeeds = shop.framework->GetPrjLib()->SetMaterialPrjFile(wide(shop.materialFile()));
    CKVAutoPtr<ProjectEngine::IPage> page = adopt(CKv4PrjFactory::GetInst()->CreatePage());
    AreaPtr area;
};
