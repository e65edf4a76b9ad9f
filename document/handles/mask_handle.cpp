/*
 * Puts the mask node behind its interface: bounds, border, corner radii and style are passed
 * straight to the node, and what masks share with layers comes from ContentHandle.
 */
#include "document/content/mask.h"
#include "document/handles/handle.h"

namespace ProjectEngine {
namespace {

class CPEIMask final : public ContentHandle<IMask, CPEMaskLF> {
public:
    using ContentHandle::ContentHandle;

    bool GetDRect(tagDRECT* bounds) override { return node().GetMaskDBounds(bounds); }
    bool GetExtInfo(tagTransInfo* info) override { return node().GetExtInfo(info); }
    double GetBorder() override { return node().GetBorder(); }
    bool SetBorder(double width) override { return node().SetBorder(width); }
    bool GetRoundRectDx(double* radius) override { return node().GetRoundRectDx(radius); }
    // Dx and Dy are passed on apart; the handle does not keep them equal.
    bool SetRoundRectDx(double radius) override { return node().SetRoundRectDx(radius); }
    bool GetRoundRectDy(double* radius) override { return node().GetRoundRectDy(radius); }
    bool SetRoundRectDy(double radius) override { return node().SetRoundRectDy(radius); }
    PE_LAYER_STYLE GetMaskStyle() override { return node().tileStyle(); }
    bool SetMaskStyle(PE_LAYER_STYLE style) override { return node().setTileStyle(style); }
};

}  // namespace

// Asking twice gives the same handle with two references, so two releases are due.
IMask* handleOf(CPEMaskLF* mask) { return CPEInterMan::TryCreateInter<CPEIMask>(HandleSlot::kMain, mask); }
CPEMaskLF* nodeOf(IMask* mask) { return CPEInterMan::FindNode<CPEIMask>(mask); }

}  // namespace ProjectEngine
