// Whether two nodes hold the same.

#include <algorithm>
#include <cmath>

#include "Kv4Prj/helpers/helpers.h"

using namespace ProjectEngine;

namespace {

// All of these getters answer the same for both.
template <class Node, class... Getter>
bool agree(Node* a, Node* b, Getter... get) {
    // The fold stops at the first getter that differs, so the getters after it are not called.
    return (((a->*get)() == (b->*get)()) && ...);
}

// The getter's own yes or no is dropped. A node that cannot answer is compared by whatever is left
// in the value-initialised record.
template <class Node, class Record>
Record recordOf(Node* node, bool (Node::*get)(Record*)) {
    Record record{};
    (node->*get)(&record);
    return record;
}

template <class Node, class Record>
bool agreeOn(Node* a, Node* b, bool (Node::*get)(Record*)) {
    using PH::operator==;
    return recordOf(a, get) == recordOf(b, get);
}

// Two nodes without a transform count as equally placed, one with and one without do not.
bool samePlacement(IPEType* a, IPEType* b) {
    return PH::EqualPeTrans(CPETransInfoHelper::GetPeTrans(a), CPETransInfoHelper::GetPeTrans(b));
}

}  // namespace

bool PH::operator==(const tagTransInfo& a, const tagTransInfo& b) {
    using Info = tagTransInfo;
    // The test is written as "not within" so that a NaN difference counts as unequal. Angles are
    // compared as plain numbers: 0 and a full turn differ.
    for (const auto part : {&Info::dx, &Info::dy, &Info::rx, &Info::ry, &Info::rot, &Info::skew})
        if (!(std::abs(a.*part - b.*part) <= kNextToNothing)) return false;
    return a.flip == b.flip;
}

// Numbers and switches must match exactly, the face without regard to case.
bool PH::operator==(const tagPEFont& a, const tagPEFont& b) {
    return a.height == b.height && a.bold == b.bold && a.italic == b.italic && a.align == b.align &&
           CKV4StrTool::EqualI(a.face, b.face);
}

bool PH::EqualPeTrans(ITransform* a, ITransform* b) { return a && b ? agreeOn(a, b, &ITransform::GetInfo) : a == b; }

bool PH::EqualPEMask(IMask* a, IMask* b) { return a && b ? CKV4StrTool::EqualI(a->GetFSRef(), b->GetFSRef()) : a == b; }

// The switches are compared first, so asking `a` alone whether there is a shadow or a gradient is
// enough. Settings left behind by one that is switched off in both do not count.
bool PH::EqualPEText(IText* a, IText* b) {
    if (!a || !b) return a == b;
    return wholeText(*a, &IText::GetText) == wholeText(*b, &IText::GetText) &&
           agree(a, b, &IText::BShadow, &IText::BGradient, &IText::BAutoWrap, &IText::BBoundsText, &IText::GetWrapWidth,
                 &IText::GetLimitHeight, &IText::GetColor, &IText::GetVertAlign) &&
           (!a->BShadow() || agreeOn(a, b, &IText::GetShadow)) &&
           (!a->BGradient() || agreeOn(a, b, &IText::GetGradient)) && agreeOn(a, b, &IText::GetFont);
}

bool PH::EqualPeLayer(ILayer* a, ILayer* b) {
    if (!a || !b) return a == b;
    return agree(a, b, &ILayer::GetType, &ILayer::GetOpacity, &ILayer::GetLayerStyle) && samePlacement(a, b) &&
           EqualPEText(lend(a->RetainIText()), lend(b->RetainIText())) && agreeOn(a, b, &ILayer::GetFrameSize) &&
           CKV4StrTool::EqualI(a->GetFSRef(), b->GetFSRef());
}

// Children are not looked at here. EqualPePage lists them and compares each one in its turn.
bool PH::EqualPeObj(IObject* a, IObject* b) {
    if (!a || !b) return a == b;
    return agree(a, b, &IObject::GetType, &IObject::IsLocked, &IObject::IsEnable, &IObject::IsVisible,
                 &IObject::GetOpacity, &IObject::IsUsePadding, &IObject::GetPadding) &&
           isNamed(*a, b->GetIdentifier()) && samePlacement(a, b) && EqualPEMask(GetMask(a), GetMask(b)) &&
           EqualPeLayer(GetLayer(a), GetLayer(b));
}

bool PH::EqualPePage(IPage* a, IPage* b) {
    if (!a || !b) return a == b;
    Objects first, second;
    // All levels go into one row, parents first, but pages shown by picture-layout objects are not
    // entered.
    EnumPageObjs(a, first, true);
    EnumPageObjs(b, second, true);
    // Lists of different length are unequal before a single object is compared.
    return paperSizeOf(*a) == paperSizeOf(*b) && paperInfoOf(*a).layout == paperInfoOf(*b).layout &&
           std::ranges::equal(first, second, EqualPeObj);
}
