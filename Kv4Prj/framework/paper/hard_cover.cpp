// A cover that is not printed shows as a texture with a shadow, and inside as two coloured sheets.

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/paper/object_edits.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "foundation/paths.h"
#include "platform/rect.h"

using namespace ProjectEngine;

namespace {

// How much wider the sheets of the inner pages are than what is left after the cut.
double innerPageRatio(IKv4BookPrj& book) {
    const BookPagePtr page = adopt(book.QueryInnerPage(0));
    const int32_t full = page ? page->GetFullSize().cx : 0, cut = page ? widthOf(page->GetRectWithoutBinding()) : 0;
    return full > 0 && cut > 0 ? static_cast<double>(full) / cut : 1.0;
}

void coverThePage(IObject& object, double ratio) {
    CPETransInfoHelper::FitoutObjInPage(&object, 0, nullptr);
    tagTransInfo placement = placementOf(&object);
    placement.rx *= ratio;
    placement.ry *= ratio;
    place(&object, placement);
}

void layShadow(IObject& shadow, const __tag_rect& page) {
    const double left = -(widthOf(page) / 2) - 1, top = -(heightOf(page) / 2) - 1;
    CPETransInfoHelper::SetCellRectKeepMask(&shadow, {left, top, left + widthOf(page) + 1, top + heightOf(page) + 1});
    shadow.Enable(false);
}

IObject* textureOf(IKv4BookPage& page) {
    const uint32_t type = page.GetPageType();
    const bool outside = type == kPageTypeOuterFrontCover || type == kPageTypeOuterBackCover;
    return outside ? PH::FindObjByID(page.GetPePage(), "objCover") : nullptr;
}

}  // namespace

// The shop's own, unless its file is missing.
CQuvStringW BKT::GetDefaultTexture(bool luxury) {
    CQuvStringW file;
    IKv4Module* module = GetPrjLibImp() ? GetPrjLibImp()->GetActiveModule() : nullptr;
    if (module) module->GetPropString(luxury ? u"DefCoverTextureluxury" : u"DefCoverTexture", file, u"");
    CKvPath::BuildExePath(file);
    if (PathFileExists(file)) return file;
    file = luxury ? u"Modules/photobook/CoverTexture/DefTextureluxury.jpg"
                  : u"Modules/photobook/CoverTexture/DefTexture.jpg";
    CKvPath::BuildExePath(file);
    return file;
}

void BKT::FitHardCoverTexture(IKv4BookPrj* book) {
    if (!book) return;
    for (const BookPagePtr& page : coverPagesOf(*book)) {
        IObject* texture = textureOf(*page);
        if (!texture) continue;
        // Else it would count as a photo of the user's.
        texture->Enable(false);
        coverThePage(*texture, innerPageRatio(*book));
        if (IObject* shadow = PH::FindObjByID(page->GetPePage(), "coverShadow"))
            layShadow(*shadow, page->GetRectWithoutBinding());
    }
}

void BKT::SetHardNotPrintedCoverOutTexture(IKv4BookPrj* book, CQuvStringW textureFile) {
    if (!book) return;
    for (const BookPagePtr& page : coverPagesOf(*book))
        if (IObject* texture = textureOf(*page)) {
            PH::SetPeLayerFileName(texture, textureFile, true);
            PH::SetPEObjMaskFileName(texture, u"");
        }
    FitHardCoverTexture(book);
}

void BKT::SetHardNotPrintedCoverInnerColor(IKv4BookPrj* book, uint32_t colour) {
    if (!book) return;
    for (const BookPagePtr& page : coverPagesOf(*book)) {
        const uint32_t type = page->GetPageType();
        if (type != kPageTypeInnerFrontCover && type != kPageTypeInnerBackCover) continue;
        auto sheet = adopt(page->GetPePage()->RetainSubObject(0));
        if (!sheet) sheet = addImageObject(*page);
        if (!sheet) continue;
        showOnlyColour(*sheet, colour);
        coverThePage(*sheet, innerPageRatio(*book));
    }
}

// Also a calendar or a card gets this cover. With its window left in, their first page would lose its design.
void BKT::DressHardCover(IKv4BookPrj* book, Rovenqua::IOrderProduct* product) {
    InitHardNotPrinteFrontOutCoverObjs(book, product);
    const int32_t type = product->GetBookType();
    if (type != BOOK_CLASSIC_HARD && type != BOOK_CLASSIC_WINDOW && type != BOOK_THUMB_COPIES)
        return FitHardCoverTexture(book);
    uint32_t colour = 0;
    product->GetInnerCoverColor(colour);
    SetHardNotPrintedCoverOutTexture(book, GetDefaultTexture(false));
    SetHardNotPrintedCoverInnerColor(book, colour);
    InitHardNotPrinteFrontInnerCoverObjs(book, product);
    PrepareOutCoverHolePicData(book, product);
}
