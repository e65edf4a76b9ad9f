/*
 * Passes the calls of the IProject interface on to a CPEProject node. Pages go out as handles, and
 * on the way in they are turned back into nodes or indexes. Most changes go to the node, while
 * description and lock flag are written directly into its values.
 */
#include "document/export/animation.h"
#include "document/handles/handle.h"
#include "document/node/page.h"
#include "document/node/project.h"
#include "document/util/fill_text.h"

namespace ProjectEngine {
namespace {

class CPEIProject final : public NamedHandle<Handle<IProject, CPEProject>> {
public:
    using NamedHandle::NamedHandle;

    IPEContext* RetainPEContext() override { return handleOf(node().GetPEContext()); }
    bool Save() override { return node().Save(); }
    bool SaveAs(const char16_t* path) override { return node().SaveAs(path); }
    const char16_t* GetFSRef() override { return node().GetFSRef(); }

    int32_t GetPageCount() override { return node().GetPageCount(); }
    IPage* RetainPage(int32_t index) override { return handleOf(node().GetPage(index)); }
    bool InsertPage(int32_t index, IPage* page) override { return node().InsertPage(nodeOf(page), index); }
    // The node gives the removed page back in a temporary owner. That lives until the end of this
    // expression, so the handle is made before the owner lets go.
    IPage* RemovePageRetain(int32_t index) override { return handleOf(node().RemovePage(index).get()); }
    // The node removes by index, so the page is looked up first.
    bool RemovePage(IPage* page) override { return node().RemovePage(node().FindPage(nodeOf(page))); }
    IPage* FindPageByIDRetain(const char* name) override { return handleOf(node().FindPageByID(name)); }

    int32_t GetDescription(char16_t* buffer, int32_t units) override {
        return fillText(values().description.View(), buffer, units);
    }
    bool SetDescription(const char16_t* text) override {
        values().description = text;
        return true;
    }
    // Nothing stands above a project, so its own flag answers both questions.
    bool IsLocked() override { return values().locked; }
    bool IsLockFlagOn() override { return values().locked; }
    void Lock(bool on) override { values().locked = on; }
    FILTER_TYPE GetFilter() override { return values().filter; }
    void SetFilter(FILTER_TYPE filter) override { node().SetFilter(filter); }

    char16_t* GetAnimationJson(const tagAnimationJsonParam* space) override {
        // The qualifier is needed: the bare name would find this method, which hides the free
        // function.
        return ProjectEngine::GetAnimationJson(node(), space);
    }
    bool PrepareForDoStep() override { return node().PrepareForDoStep(); }
    Result DoStep() override { return node().DoStep(); }
    bool SetFaceDetector(IFileFaceDetector* detector) override {
        node().SetFileFaceDetector(detector);
        return true;
    }

private:
    ProjectValues& values() const { return node().projectValues(); }
};

}  // namespace

IProject* handleOf(CPEProject* project) { return CPEInterMan::TryCreateInter<CPEIProject>(HandleSlot::kMain, project); }

}  // namespace ProjectEngine
