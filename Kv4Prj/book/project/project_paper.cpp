// The project's paper, margin and lock, as the document's properties.

#include "Kv4Prj/book/project/plain_project.h"

// Spreads the paper and margin records over named properties of the document and gathers them up
// again, so they are saved along with it. A setter and its getter share nothing but the keys,
// which must therefore stay the same on both sides. Edge rectangles travel as one text, written by
// edgesAsText and read by Str2DRect.
int32_t CKv4Project::GetLocked() { return GetPropInt(u"PrjLocked", 0); }

int32_t CKv4Project::SetLocked(int32_t locked) { return GetPEPropWrapper()->SetPropertyInt(u"PrjLocked", locked); }

int32_t CKv4Project::SetPaper(const KV4_PAPER& paper) {
    CPEPropertyWrapper& properties = *GetPEPropWrapper();
    properties.SetPropertyString(u"papername", paper.name);
    properties.SetPropertyDouble(u"paperw", paper.width);
    properties.SetPropertyDouble(u"paperh", paper.height);
    properties.SetPropertyDouble(u"paperbndw", paper.bindingWidth);
    properties.SetPropertyInt(u"paperorifixed", paper.orientationFixed);
    // Properties hold signed numbers, so 0xFFFFFFF0 is stored as -16, and the cast in GetPaper
    // brings the same bits back.
    properties.SetPropertyInt(u"paperspecid", static_cast<int32_t>(paper.specId));
    properties.SetPropertyString(u"paperbleed", edgesAsText(paper.bleed));
    return 1;
}

int32_t CKv4Project::GetPaper(KV4_PAPER& paper) {
    CPEPropertyWrapper& properties = *GetPEPropWrapper();
    paper.setName(properties.GetPropertyText(u"papername"));
    paper.width = properties.GetPropertyDouble(u"paperw", 0);
    paper.height = properties.GetPropertyDouble(u"paperh", 0);
    paper.bindingWidth = properties.GetPropertyDouble(u"paperbndw", 0);
    paper.orientationFixed = properties.GetPropertyInt(u"paperorifixed", 0);
    paper.specId = static_cast<uint32_t>(properties.GetPropertyInt(u"paperspecid", 0));
    CKV4StrTool::Str2DRect(properties.GetPropertyText(u"paperbleed"), paper.bleed);
    return 1;
}

int32_t CKv4Project::SetMargin(const KV4_MARGIN& margin) {
    GetPEPropWrapper()->SetPropertyString(u"pagemargin", edgesAsText(margin.margins));
    SetPropInt(u"marginunit", margin.unit);
    return 1;
}

int32_t CKv4Project::GetMargin(KV4_MARGIN& margin) {
    CKV4StrTool::Str2DRect(GetPEPropWrapper()->GetPropertyText(u"pagemargin"), margin.margins);
    // A document without a stored unit is read as having its margins in percent.
    margin.unit = GetPropInt(u"marginunit", kMarginInPercent);
    return 1;
}
