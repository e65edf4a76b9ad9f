// The copyright line and the title: their words, their size and their place.

#include <cstring>
#include <optional>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/paper/object_edits.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "Kv4Prj/tools/edited_texts.h"
#include "foundation/string_tools.h"
#include "foundation/wide_string.h"
#include "platform/rect.h"

using namespace ProjectEngine;

namespace {

constexpr char kCoverCopyright[] = "Copyright", kWindowCopyright[] = "Copyright01", kTitle[] = "title";

// The numbers are compared with textType in the settings that are read, so they must stay in step
// with those.
enum TextKind : int32_t { kOtherText = 0, kCoverCopyrightText = 1, kTitleText = 2, kWindowCopyrightText = 3 };

TextKind kindOf(IKv4BookPage& page, IObject& text) {
    const char* name = text.GetIdentifier();
    if (page.GetPageType() == kPageTypeSpreadCover)
        return CKV4StrTool::EqualI(name, kCoverCopyright) ? kCoverCopyrightText : kOtherText;
    if (std::strcmp(name, kTitle) == 0) return kTitleText;
    return CKV4StrTool::EqualI(name, kWindowCopyright) ? kWindowCopyrightText : kOtherText;
}

std::optional<TextPropSet> nearestSetting(TextKind kind, tagDSIZE paper) {
    constexpr double kExact = 0.000001, kTooFar = 0.125;  // squares of inches
    // Read each time: every album has a content folder of its own.
    std::vector<TextPropSet> settings;
    CKv4BookSettingXmlParse().GetTextSetting(settings);
    std::optional<TextPropSet> nearest;
    double least = kTooFar;
    for (const TextPropSet& setting : settings) {
        const double dx = setting.paperWidth - paper.cx, dy = setting.paperHeight - paper.cy;
        // The strict comparison keeps the first of two equally near settings.
        if (setting.textType != kind || !(dx * dx + dy * dy < least)) continue;
        nearest = setting;
        least = dx * dx + dy * dy;
        if (least < kExact) break;
    }
    return nearest;
}

IObject* findText(IKv4PrjPage& page, const char* name) { return PH::FindObjByID(page.AutoGetFgPage(), name); }

BookPagePtr pageWithCopyright(IKv4BookPrj& book) {
    const BookPagePtr spread = coverPageOfType(book, kPageTypeSpreadCover);
    return spread ? spread : adopt(book.QueryCoverPage(book.GetCoverPagesCount() - 1));
}

// The returned pointer is not owned: the local holders let go at the end, and the page keeps the
// object. So null is returned when the insertion fails.
IObject* addWindowCopyright(IKv4PrjPage& page, const CQuvStringW& words) {
    IKv4PrjFactory* factory = objectFactory();
    const auto text = adopt(factory ? factory->CreateTextObj() : nullptr);
    if (!text) return nullptr;
    text->SetCanChgZorder(false);
    allowGestures(text, true);
    text->SetIdentifier(kWindowCopyright);
    const auto wrapper = wrapOuter(text);
    if (!wrapper || !page.InsertObjInFg(-1, wrapper)) return nullptr;
    if (auto* line = as<IKvPrjObjText>(wrapper)) line->SetText(words);
    return text;
}

// Halfway between the photo and the page's lower edge.
void centreBelow(IObject& text, const tagDRECT& photo, const __tag_rect& page) {
    const double oneSize = CPETransInfoHelper::GetPageOnesize(PH::GetFPage(&text));
    if (oneSize <= 0) return;
    const int32_t height = heightOf(page);
    // Pixels from the page's centre, divided into document units. With a page height of 800, a
    // photo ending at 600 and 500 pixels a unit, the line goes to 700, which is 300 below the
    // centre, so dy is 0.6.
    const tagTransInfo placement = {.dx = (photo.left + photo.right - widthOf(page)) * 0.5 / oneSize,
                                    .dy = ((photo.bottom + height) * 0.5 - height / 2) / oneSize};
    place(&text, placement, kOffsets | tagTransInfo::kRot);
}

}  // namespace

// On false, position and height are left unset, so callers may read them only after true.
bool BKT::GetPeTextPosAndHeightInPage(IKv4BookPage* page, IObject* text, double& position, double& height) {
    KV4_PAPER paper;
    if (!page || !text || !page->GetPaper(paper)) return false;
    const TextKind kind = kindOf(*page, *text);
    if (kind == kOtherText) return false;
    tagDSIZE size = {paper.width, paper.height};
    // The line on a spread cover is matched by the size of the whole cover, not by the page's
    // paper.
    if (kind == kCoverCopyrightText)
        if (const ProductPtr product = productOf(m_module, paper.specId)) product->GetCoverSize(size);

    const auto setting = nearestSetting(kind, size);
    if (!setting) return false;
    position = setting->textPosition;
    height = setting->textHeight;
    return true;
}

// Works from the text's present bounds, so a second call with the same values finds a scale of
// about 1 and changes little.
bool BKT::UpdatePeTextPosAndHeight(IKv4BookPage* page, IObject* text, double position, double height,
                                   bool halveSingleLine) {
    IText* words = page && text ? PH::GetText(text) : nullptr;
    tagDSIZE one;
    if (!words || !CPETransInfoHelper::GetPePage1Size(page->GetPePage(), one)) return false;
    const int32_t pageHeight = heightOf(page->GetRectWithoutBinding()), inner = heightOf(page->GetForegroundRect());
    tagDRECT bounds = {};
    // The document has bounds only for a text with a mask.
    if (!text->GetDBoundRect(&bounds)) CPETransInfoHelper::CalPeObjDRectInPage(text, bounds);
    if (pageHeight <= 0 || inner <= 0 || bounds.bottom <= bounds.top) return false;

    CQuvStringW content;
    PH::GetPeTextStr(words, content);
    // A text 50 pixels high on a page of 1000 has a share of 0.05. A wanted height of 0.1 then
    // gives a scale of 2, which halving brings back to 1 if there is no line break.
    double scale = height / ((bounds.bottom - bounds.top) / pageHeight);
    if (halveSingleLine && content.Find(u"\n") < 0) scale /= 2;
    // Written this way round, the test also stops a scale that is not a number.
    if (!(scale > 0)) return false;
    const double y = toI32(pageHeight * (position - height * 0.5));

    tagTransInfo placement = placementOf(text);
    // y counts on the page without binding, so half the difference in height is taken off to count
    // within the foreground. With heights of 1000 and 900, y = 500 becomes 450 of 900, the middle,
    // and dy is 0.
    placement.dy = (0.5 - (y - (pageHeight - inner) / 2) / inner) * one.cy;
    placement.rx *= scale;
    placement.ry *= scale;
    // The sideways offset and the rotation stay as they were.
    place(text, placement, tagTransInfo::kDy | kScales);
    return true;
}

// True means that there was a page to work on, even if none of the texts was found or changed.
bool BKT::UpdateBookTitleAndCopyright(IKv4BookPrj* book, bool halveSingleLine) {
    if (!book) return false;
    const BookPagePtr page = adopt(book->IsCoverPrintable() ? book->QueryCoverPage(0) : book->QueryInnerPage(0));
    if (!page) return false;
    for (const char* name : {kCoverCopyright, kWindowCopyright, kTitle}) {
        IObject* text = findText(*page, name);
        if (double position, height; GetPeTextPosAndHeightInPage(page, text, position, height))
            UpdatePeTextPosAndHeight(page, text, position, height, halveSingleLine);
    }
    return true;
}

void BKT::GetCopyRightText(CQuvStringW& text) {
    logStep("BKT::GetCopyRightText");
    CQuvStringW name, second, third;
    if (IKv4FrameWork* framework = frameworkOf(m_module)) framework->GetLoginInfo(name, second, third, 0);
    // Without a name the whole line stays empty, rather than showing a sign with nobody after it.
    text = name.IsEmpty() ? CQuvStringW() : CQuvStringW(u"Copyright ©  ") += name;
}

void BKT::InitCustomCoverCopyRightText(IKv4BookPrj* book) {
    logStep("BKT::InitCustomCoverCopyRightText ");
    const BookPagePtr page = book ? pageWithCopyright(*book) : BookPagePtr();
    IObject* text = page ? findText(*page, kCoverCopyright) : nullptr;
    const auto wrapper = wrapOuter(text);
    auto* line = as<IKvPrjObjText>(wrapper);
    // A missing book, page or text ends here too, since each step above passes its null on.
    if (!line) return;
    CQuvStringW words;
    GetCopyRightText(words);
    line->SetText(words);

    // Four fifths of the back, in the text's own units.
    const double pixelsAUnit = placementOf(text).rx * CPETransInfoHelper::GetPageOnesize(page->GetPePage());
    // Half of a spread 2000 pixels wide is 1000, and four fifths of that are 800. At 2 pixels a
    // unit the text wraps at 400.
    const int32_t width = toI32(widthOf(page->GetRectWithoutBinding()) * 0.8 * 0.5);
    if (IText* box = PH::GetText(text); box && pixelsAUnit > 0) box->SetWrapWidth(toI32(width / pixelsAUnit));
}

void BKT::InitFirstInnerPageCopyRightText(IKv4BookPrj* book, Rovenqua::IOrderProduct* product) {
    const BookPagePtr page = adopt(book && product && m_module ? book->QueryInnerPage(0) : nullptr);
    if (!page) return;
    IObject* text = findText(*page, kWindowCopyright);
    if (!hasWindow(product)) {
        if (!text) return;
        // Edited texts are gathered before the removal and carried back after it, while the line
        // can still be read.
        const std::vector<EditedText> texts = editedTextsOn(*page);
        PH::GetFPage(text)->RemoveObject(text);
        carryTexts(texts, *page);
        return;
    }

    // Lives until the method returns, so all edits below happen under it.
    const CTmpRemovePePageFromPrj detached(page->GetPePage());
    CQuvStringW words, present;
    GetCopyRightText(words);
    if (!text) text = addWindowCopyright(*page, words);
    IText* box = text ? PH::GetText(text) : nullptr;
    if (!box) return;
    // Older books have a question mark in place of the sign.
    PH::GetPeTextStr(box, present);
    // Only a line that starts this way is replaced, so other words that the user has typed stay.
    if (present.Find(u"Copyright ?") == 0) box->SetText(words);
    box->UseBoundsText(true);
    box->UseAutoWrap(true);
    box->SetLimitHeight(240);
    box->SetVertAlign(kVertAlignMiddle);
    box->SetWrapWidth(widthOf(page->GetRectWithoutBinding()));

    // A fitting setting goes first, the photo's rectangle second. With neither, the line stays
    // where it is.
    if (double position, height; GetPeTextPosAndHeightInPage(page, text, position, height))
        UpdatePeTextPosAndHeight(page, text, position, height);
    else if (tagDRECT photo; CallHolePicRectInSheet(page, product, photo))
        centreBelow(*text, photo, page->GetRectWithoutBinding());
}

// The print service's logo would take the copyright line's place. It names no picture, so the place stays empty.
void BKT::SetLogoPage(IKv4BookPrj* book) {
    const BookPagePtr page = book && book->GetInnerPagesCount() > 0 ? pageWithCopyright(*book) : BookPagePtr();
    IObject* text = page ? findText(*page, kCoverCopyright) : nullptr;
    // The line is hidden and not removed, so its object stays on the page.
    if (const auto wrapper = wrapOuter(text)) wrapper->SetVisible(0);
}
