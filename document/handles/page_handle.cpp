/*
 * Passes the calls of the IPage interface on to a CPEPage node. Plain reads come from the node's
 * stored values, changes mostly go through the node, which may refuse them, and exports go to a
 * helper that lives in the handle. Projects and objects leave as handles made by handleOf, and an
 * object that a caller passes in is turned back into its node with nodeOf. The two functions at
 * the end make the same crossing for pages.
 */
#include "document/export/page_export.h"
#include "document/handles/handle.h"
#include "document/node/page.h"
#include "document/util/fill_text.h"

namespace ProjectEngine {
namespace {

class CPEIPage final : public ElementHandle<IPage, CPEPage> {
public:
    using ElementHandle::ElementHandle;

    IProject* RetainProject() override { return handleOf(node().GetProject()); }
    IObject* RetainPLObject() override { return handleOf(node().GetPLObject()); }

    bool GetTransInfo(tagTransInfo* info) override {
        // A null record is left alone and answers false; otherwise the matrix is split into it.
        if (info) SeparateTransform(node().pageMatrix(), *info);
        return info != nullptr;
    }
    bool GetDspTransInfo(tagTransInfo* info) override { return node().GetInfo(info); }
    bool GetDesignSize(__tag_size* size) override { return handOut(size, values().designSize); }
    bool SetDesignSize(const __tag_size* size) override { return node().SetDesignSize(size); }
    bool GetPaperInfo(tagPaperInfo_v2* paper) override { return node().GetPaperInfo(paper); }
    bool SetPaperInfo(const tagPaperInfo_v2* paper) override { return node().SetPaperInfo(paper); }
    ScalMode GetScalableMode() override { return values().mode; }
    bool SetScalableMode(ScalMode mode) override { return node().SetScalableMode(mode); }
    int32_t GetDesignSizeInfo(tagPDSParam* sizes) override { return node().GetDesignSizeInfo(sizes); }
    bool InsertDesignSize(const tagPDSParam* sizes) override { return node().insertDesignSizes(sizes); }
    bool RemoveDesignSize(const tagPDSParam* sizes) override { return node().removeDesignSizes(sizes); }

    IObject* RetainCurObject() override { return handleOf(node().GetCurObjPri()); }
    void SetCurObject(IObject* object) override { node().SetCurObject(nodeOf(object)); }
    IObject* FindObjByPtRetain(const __tag_point* point) override {
        return point ? handleOf(node().FindEleByPt(*point)) : nullptr;
    }

    int32_t GetDescription(char16_t* buffer, int32_t units) override {
        return fillText(values().description.View(), buffer, units);
    }
    bool SetDescription(const char16_t* text) override {
        // Written straight into the values, past the node, so a locked project takes it too, and
        // the answer is true in every case.
        values().description = text;
        return true;
    }

    void GetDisplaySize(int32_t* width, int32_t* height) override {
        // Both pointers are needed: with one of them null, the other is not written either.
        if (!width || !height) return;
        *width = node().GetDspSize().cx;
        *height = node().GetDspSize().cy;
    }
    void SetDisplaySize(int32_t width, int32_t height) override { node().SetDspSize({width, height}); }
    bool SetDataOutputMode(PEPageDataOutputMode mode) override {
        node().SetDataOutputMode(mode);
        return true;
    }
    void ChangeDisplayMode(bool showPlaceholders) override { node().ChangeDisplayMode(showPlaceholders); }
    int32_t GetDisplayMode() override { return node().GetDisplayMode(); }

    bool Save(int32_t width, int32_t height, const __tag_rect* part, PEMedium kind, uint32_t format,
              const void* destination, uint32_t quality) override {
        return m_export.Save(width, height, part, kind, format, destination, quality);
    }
    bool SaveStart(int32_t width, int32_t height, const __tag_rect* part, PEMedium kind, uint32_t format,
                   const void* destination, uint32_t quality) override {
        return m_export.SaveStart(width, height, part, kind, format, destination, quality);
    }
    Result SaveDostep() override { return m_export.SaveDostep(); }
    void SaveEnd() override { m_export.SaveEnd(); }

    Result AdjustLayoutBasedonFacesDoStep() override { return node().AdjustLayoutBasedonFacesDoStep(); }

private:
    // Const, yet it hands out a reference that can be written, which SetDescription relies on.
    PageValues& values() const { return node().pageValues(); }

    // One helper serves Save and the stepped export, so SaveStart, SaveDostep and SaveEnd must go
    // to the same handle. It is built after the base class, when node() can already answer.
    CPageSaveInfo m_export{node()};
};

}  // namespace

IPage* handleOf(CPEPage* page) { return CPEInterMan::TryCreateInter<CPEIPage>(HandleSlot::kMain, page); }
CPEPage* nodeOf(IPage* page) { return CPEInterMan::FindNode<CPEIPage>(page); }

}  // namespace ProjectEngine
