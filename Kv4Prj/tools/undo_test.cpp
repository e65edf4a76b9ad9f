// The undo nodes of single objects.

#include "Kv4Prj/tools/undo.h"

#include <functional>

#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

TEST(ObjectUndo, WorksTwiceAndAfterItsPageHasGone) {
    const PlainBook files;
    const auto book = files.bookOf("@page(Page1, @paper() @cell(0, 0, 600, 400) @text(title, 900))");
    IObject* cell = objectNamed(book, "fr");
    IObject* holder = objectNamed(book, "foreground");
    const auto wrapper = wrapPlainly(cell);
    IPage* foreground = PH::GetPlPage(holder);
    const CQuvStringW photo = files.photo("photo.png");
    wrapper->SetLayerFileName(files.photo("old.png"));
    // The zoom gives the old layer a placement of its own. Undoing the picture edit must bring
    // back this rx as well as the file name, and the look of that edit joins both in one string.
    zoom(PH::GetLayer(cell), 1.5);

    struct Edit {
        const char* why;
        std::function<IKVUndoRedoNode*()> make;
        std::function<std::string()> look;
    };
    // The node exists before the change runs, and Begin and End enclose the change, so a node
    // records its own edit alone.
    const auto record = [](auto* node, auto change) {
        node->Begin();
        change();
        node->End();
        return node;
    };
    const Edit edits[] = {
        {"placement",
         [&] {
             return record(new CKV4ObjTransUndoRedo(cell, placementOf(cell)),
                           [&] { place(cell, {.dx = 0.25, .rot = 1}, tagTransInfo::kDx | tagTransInfo::kRot); });
         },
         [&] { return std::to_string(placementOf(cell).dx) + std::to_string(placementOf(cell).rot); }},
        {"picture",
         [&] {
             return record(new CKV4ObjSetLayerFileUndoRedo(wrapper, layerFileOf(*wrapper)),
                           [&] { wrapper->SetLayerFileName(photo); });
         },
         [&] { return toUtf8(layerFileOf(*wrapper)) + std::to_string(placementOf(PH::GetLayer(cell)).rx); }},
        {"children",
         [&] {
             return record(new CKvSubObjsChangeUndoRedo(foreground),
                           [&] { foreground->RemoveObject(PH::GetSub(foreground, 0)); });
         },
         [&] { return outlineOf(foreground); }},
        {"sub-page",
         [&] {
             // A copied page may look just like its original, so this edit is judged by the
             // address of the page.
             return record(new CKvSubPageChangeUndoRedo(holder),
                           [&] { holder->SetPLPage(adopt(PH::CopyPePage(PH::GetPlPage(holder)))); });
         },
         [&] { return std::to_string(reinterpret_cast<uintptr_t>(PH::GetPlPage(holder))); }},
    };
    std::vector<CKVAutoPtr<IKVUndoRedoNode>> nodes;
    for (const Edit& edit : edits) {
        SCOPED_TRACE(edit.why);
        const std::string before = edit.look();
        nodes.push_back(adopt(edit.make()));
        const std::string after = edit.look();
        ASSERT_NE(after, before);
        for (int round = 0; round < 2; ++round) {
            // The second Undo finds its work already done and must still answer 0 and leave the
            // look alone.
            for (int again = 0; again < 2; ++again) {
                EXPECT_EQ(nodes.back()->Undo(), 0);
                EXPECT_EQ(edit.look(), before);
            }
            EXPECT_EQ(nodes.back()->Redo(), 0);
            EXPECT_EQ(edit.look(), after);
        }
    }
    const CQuvStringW later = files.photo("later.png");
    wrapper->SetLayerFileName(later);
    EXPECT_EQ(nodes[1]->Undo() & nodes[1]->Redo(), 1);
    EXPECT_EQ(layerFileOf(*wrapper), later);
    // Undo returns the child with the cell, which now shows later.png. The node has recorded
    // photo.png there, so Redo would take away a photo that it does not know, and it answers 1.
    ASSERT_EQ(nodes[2]->Undo(), 0);
    EXPECT_EQ(nodes[2]->Redo(), 1);
    wrapper->SetLayerFileName(photo);
    // From here on the nodes' own references must keep their objects usable. Setting photo.png
    // just before makes the cell match a recorded picture again, so no node has a reason to
    // refuse.
    ASSERT_TRUE(book->RemovePage(0));
    for (const auto& node : nodes) EXPECT_EQ(node->Undo() | node->Redo(), 0);
}

}  // namespace
