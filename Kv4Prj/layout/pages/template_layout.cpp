/*
 * Reads the pages of the template's "Layout.tlb" and makes new pages or single cells from them.
 * GetLayout notices a change of template, drops the old pages and cursors, and has read() sort the
 * new ones by their number of photos. The lookups for styles and single cells use what was loaded
 * and do not read by themselves, so GetLayout must have run before them. What they return are
 * copies, but building a page also sets the scalable mode of the template's page.
 */
#include "Kv4Prj/layout/pages/template_layout.h"

#include "foundation/paths.h"
#include "foundation/string_tools.h"

using namespace ProjectEngine;

namespace {

// An open project's template goes before the one set in the framework.
CQuvStringW currentTemplate() {
    IKv4FrameWork* framework = GetAppFrameWork();
    if (!framework) return {};
    IKv4Prj* project = framework->GetCurPrj();
    return project ? project->GetTemplateFile() : CQuvStringW(framework->GetCurTemplate());
}

}  // namespace

bool suits(IKvPrjObjBase& frame, const tagDSIZE& photo) {
    auto* shape = as<IKvPrjObjFrame>(&frame);
    if (!shape) return true;
    const double ratio = shape->GetShapeRatio();
    // A frame of 0.8 refuses a photo of 1500 by 1000 but takes a square one; between 0.95 and 1.05
    // it takes any.
    return !(ratio >= 1.05 && photo.cx < photo.cy) && !(ratio <= 0.95 && photo.cx > photo.cy);
}

void TemplateLayout::GetLayout() {
    const CQuvStringW wanted = currentTemplate();
    // While no pages are held, the file is looked for again at each call.
    if (!m_pages.empty() && CKV4StrTool::EqualI(m_template, wanted)) return;
    m_pages.clear();
    m_cursors = {};
    m_template = wanted;
    const std::u16string_view path = wanted.View();
    // Without a slash rfind gives npos, and adding 1 makes it 0, so the folder is empty.
    CQuvStringW file(path.substr(0, path.rfind(u'/') + 1));
    file += u"Layout.tlb";
    m_file = adopt(PathFileExists(file) ? OpenPeprj(file) : nullptr);
    if (m_file) read(*m_file);
}

void TemplateLayout::read(IProject& file) {
    const CQuvStringW fitIn = wholeText(file, &IProject::GetPropertyString, u"AutoFitIn");
    for (int32_t index = 0; index < file.GetPageCount(); ++index) {
        LayoutPage page = adopt(file.RetainPage(index));
        if (!page) continue;
        if (!fitIn.IsEmpty()) page->SetPropertyString(u"AutoFitIn", fitIn);
        const tagLAYOUT_STYLE_PROP style = styleOf(*page);
        // Keys are thus positive, and no kept page has an empty description.
        if (style.photos <= 0 || style.style == 0) continue;
        adopt(CreateKv4Page(page))->SetPropString(u"LayoutID", GetLayoutID());
        m_pages[style.photos].push_back(std::move(page));
    }
}

const TemplateLayout::Candidates& TemplateLayout::pagesFor(int32_t photos) const {
    static const Candidates none;
    const auto found = m_pages.find(photos);
    // A lookup that added an empty entry would distort the largest number of photos.
    return found != m_pages.end() ? found->second : none;
}

std::vector<int32_t> TemplateLayout::GetPhotosLists() {
    std::vector<int32_t> counts;
    for (const auto& [photos, pages] : m_pages) counts.push_back(photos);
    return counts;
}

LayoutPage TemplateLayout::_CreatePhotoLayoutPage(tagDSIZE size, IPage& source) const {
    LayoutPage page = adopt(CKv4PrjFactory::GetInst()->CreatePage());
    if (!page) return {};
    PH::RemovePePageObjs(page);
    // Removes the sizes the new page came with, so that the requested one is the only one.
    for (const ScalMode list : {kScaleHorizontal, kScaleVertical}) {
        std::vector<__tag_size> sizes;
        PH::GetPageDesignSize(page, list, sizes);
        for (const __tag_size& old : sizes) PH::RemoveDesignSize(page, old, list);
    }
    source.SetScalableMode(size.cy > size.cx ? kScaleVertical : kScaleHorizontal);
    page->SetScalableMode(source.GetScalableMode());
    PH::InsertDesignSize(page, {toI32(size.cx), toI32(size.cy)}, page->GetScalableMode());
    // The order is kept, since cells are addressed by their position.
    for (int32_t index = 0; index < source.GetObjectCount(); ++index)
        page->InsertObject(index, adopt(PH::GetSub(&source, index)->Copy()));
    page->SetDescription(descriptionOf(source));
    page->SetPropertyString(u"LayoutID", GetLayoutID());
    return page;
}

std::vector<LayoutPage> TemplateLayout::CreatePageLayouts(int32_t photos, __tag_size size) {
    std::vector<LayoutPage> pages;
    CQuvStringW last;
    for (const LayoutPage& design : pagesFor(photos)) {
        const CQuvStringW description = descriptionOf(*design);
        // Only neighbours are compared, and a page that could not be made does not count as the
        // last one.
        if (CKV4StrTool::EqualI(description, last)) continue;
        LayoutPage page = _CreatePhotoLayoutPage({double(size.cx), double(size.cy)}, *design);
        if (!page) continue;
        pages.push_back(std::move(page));
        last = description;
    }
    return pages;
}

CKVAutoPtr<IObject> TemplateLayout::CreateRelatedObject(int32_t photos, int32_t cell, const char16_t* text,
                                                        __tag_size photo, __tag_size size) {
    const tagLAYOUT_STYLE_PROP wanted = s_ParseLayoutStyle(text);
    if (wanted.style == 0 || wanted.wholePage || cell < 0) return {};
    for (const LayoutPage& design : pagesFor(photos)) {
        const tagLAYOUT_STYLE_PROP style = styleOf(*design);
        // The side must be the same here; a page for any side does not stand in.
        if (style.style != wanted.style || style.side != wanted.side || style.wholePage) continue;
        const LayoutPage page = _CreatePhotoLayoutPage({double(size.cx), double(size.cy)}, *design);
        const Cells cells = page ? cellsOf(*adopt(CreateKv4Page(page))) : Cells();
        if (cell >= std::ssize(cells) || !isKind(cells[cell], kKindFrame)) continue;
        if (suits(*cells[cell], {double(photo.cx), double(photo.cy)})) return adopt(cells[cell]->GetPeObj()->Copy());
    }
    return {};
}

std::unique_ptr<CKv4LayoutItem> newTemplateLayout(const CQuvStringW& id) {
    return std::make_unique<TemplateLayout>(id);
}
