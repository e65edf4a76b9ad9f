/*
 * Reads the shop's settings from XML elements and gives them to the application. Read takes one
 * element at a time: plain texts go through a table to their member, a few names have readers of
 * their own, and the rest end up as named properties. The logo getters join the picture names with
 * customResource only when asked, so the order of the elements in the file does not matter.
 */
#include "products/catalog/setting.h"

#include "foundation/string_tools.h"
#include "products/xml.h"

namespace OrderProducts {

// Writes a single unit with no end mark, so the result is not a string. Null is allowed and still
// answers kOprOk.
Result COPRSetting::GetSymbol(char16_t* out) {
    if (out) *out = symbol;
    return kOprOk;
}

Result COPRSetting::GetCurrency(ESupportedCurrency* code, char16_t* to, uint32_t* room) {
    if (code) *code = currencyCode;
    CopyWString(currency, to, room);
    return kOprOk;
}

// Joins the two texts as they are: "res/" and "logo.png" give "res/logo.png". No slash is put
// between them, so customResource has to bring it. Without a logo the answer is kOprFailed.
Result COPRSetting::GetLogoUrl(char16_t* to, uint32_t* room) {
    if (retailerLogo.IsEmpty()) return kOprFailed;
    CQuvStringW address(customResource);
    address += retailerLogo;
    return CopyWString(address, to, room);
}

// The flags tell which pictures the logo page listed: 1 for the thumbnail, 2 for the logo, 4 for
// the cooperation logo. A page with the first two gives 3.
Result COPRSetting::GetLogoOption(uint32_t* option, uint32_t* flags) {
    if (option) *option = logoOption;
    if (flags) *flags = logoFlags;
    return kOprOk;
}

Result COPRSetting::GetLogoDetail(char16_t* thumbnailOut, uint32_t* thumbnailCapacity, char16_t* logoOut,
                                  uint32_t* logoCapacity, char16_t* cooperationOut, uint32_t* cooperationCapacity,
                                  uint32_t* alignmentOut) {
    Result result = kOprOk;
    // Each buffer is optional, and null skips its picture. An empty picture writes just the end
    // mark and leaves the capacity as it was, so a buffer needs room for at least one unit. A
    // failed copy marks the whole result but does not stop the others.
    const auto copy = [&](const CQuvStringW& picture, char16_t* to, uint32_t* room) {
        if (!to) return;
        if (picture.IsEmpty()) {
            *to = 0;
            return;
        }
        CQuvStringW address(customResource);
        address += picture;
        if (CopyWString(address, to, room) != kOprOk) result = kOprFailed;
    };
    copy(thumbnail, thumbnailOut, thumbnailCapacity);
    copy(logo, logoOut, logoCapacity);
    copy(cooperationLogo, cooperationOut, cooperationCapacity);
    if (alignmentOut) *alignmentOut = alignment;
    return result;
}

Result COPRSetting::GetExtendByID(uint32_t id, CExtend** extend) {
    if (!extend) return kOprBadArgument;
    return HandOut(FindRecord<CExtend>(m_extends, [id](CExtend& one) { return one.GetID() == id; }).get(), extend);
}

// Mode 1 has the value of CProductCatalog::Mode::kUpdate and changes the record with the same id.
// In other modes a new record is added without a search.
int32_t COPRSetting::CreateExtend(const CPubXmlNode& node, int32_t mode) {
    const uint32_t id = AttributeNumber(node, u"id");
    CKVAutoPtr<CExtend> extend;
    if (mode == 1) extend = FindRecord<CExtend>(m_extends, [id](CExtend& one) { return one.GetID() == id; });
    if (!extend) {
        extend = MakeOpr<CExtend>();
        // The list and the local pointer share one object, so the values set below show in the
        // listed record.
        m_extends->PushBack(extend);
    }
    extend->SetID(id);
    extend->SetName(AttributeText(node, u"name"));
    extend->SetIcon(AttributeText(node, u"icon"));
    extend->SetHtml(AttributeText(node, u"html"));
    EachChildNamed(node, u"Res", [&](const CPubXmlNode& resource) {
        extend->CreateRes(resource);
        return true;
    });
    return 1;
}

// --- Reading

namespace {

// Ties an element's name to the member that takes its text. A further plain text setting needs
// only another row in the table.
struct TextSetting {
    const char16_t* element;
    CQuvStringW COPRSetting::*text;
};
// Names are compared exactly, so the mixed letter case of some rows matters.
constexpr TextSetting kTexts[] = {
    {u"resourceserver", &COPRSetting::resourceServer},
    {u"customresource", &COPRSetting::customResource},
    {u"countrycode", &COPRSetting::countryCode},
    {u"retailercode", &COPRSetting::retailerCode},
    {u"retailerdesc", &COPRSetting::retailerDescription},
    {u"RetailerLogo", &COPRSetting::retailerLogo},
    {u"language", &COPRSetting::language},
    {u"HotLine", &COPRSetting::hotLine},
    {u"retaileremail", &COPRSetting::retailerEmail},
    {u"SplashScreen", &COPRSetting::splashScreen},
    {u"BrandDes", &COPRSetting::brandDescription},
};

}  // namespace

void COPRSetting::Read(const CPubXmlNode& node, int32_t mode) {
    const CQuvStringW tag = node.GetName();
    // A view into the characters of tag, which therefore has to stay a named local until the end.
    const std::u16string_view name = WithoutPrefix(tag);
    for (const TextSetting& setting : kTexts) {
        if (name != setting.element) continue;
        this->*setting.text = ContentText(node);
        return;
    }
    if (name == u"currency") {
        readCurrency(ContentText(node));
    } else if (name == u"symbol") {
        // Keeps only the first unit: "US$" gives 'U'.
        symbol = *static_cast<const char16_t*>(ContentText(node));
    } else if (name == u"LogoPage") {
        readLogoPage(node);
    } else if (name == u"AddInfo") {
        // A child that is absent leaves the earlier text in place.
        if (const CPubXmlNode child = ChildNamed(node, u"AddContent"); child.IsValid()) addContent = ContentText(child);
        if (const CPubXmlNode child = ChildNamed(node, u"SyncTitle"); child.IsValid()) syncTitle = ContentText(child);
    } else if (name == u"extendProduct") {
        EachChildNamed(node, u"extend", [&](const CPubXmlNode& extend) { return CreateExtend(extend, mode) != 0; });
    } else {
        // Stored under the full tag with its prefix, unlike the names compared above, so a lookup
        // must use the full tag too.
        SetPropBuff(tag, ContentText(node));
    }
}

void COPRSetting::readCurrency(const CQuvStringW& text) {
    // The order must follow the enum from kCurrencyCAD upwards: "GBP" at index 2 becomes
    // kCurrencyCAD + 2. A text that is not listed changes currency but leaves currencyCode as it
    // was.
    constexpr const char16_t* kCodes[] = {u"CAD", u"EUR", u"GBP", u"JPY", u"AUD", u"RMB"};
    currency = text;
    for (int32_t i = 0; i < 6; ++i)
        if (text == kCodes[i]) currencyCode = static_cast<ESupportedCurrency>(kCurrencyCAD + i);
}

// With option 0 or no "Detail" only logoOption changes; flags and pictures keep their former
// values.
void COPRSetting::readLogoPage(const CPubXmlNode& page) {
    logoOption = ContentNumber(ChildNamed(page, u"Option"));
    const CPubXmlNode detail = ChildNamed(page, u"Detail");
    if (logoOption == 0 || !detail.IsValid()) return;
    // Starts from none, so the flags describe this page alone and not one that was read before.
    logoFlags = 0;
    for (CPubXmlNode child = detail.GetChild(); child.IsValid(); child = child.NextSibling()) {
        const CQuvStringW text = ContentText(child);
        if (IsNamed(child, u"Thumbnail")) {
            logoFlags |= 1;
            const bool isAutomatic = CKV4StrTool::EqualI(AttributeText(child, u"Auto"), u"true");
            // An automatic thumbnail keeps its flag but loses its text, so GetLogoDetail gives an
            // empty string for it.
            thumbnail = isAutomatic ? CQuvStringW() : text;
        } else if (IsNamed(child, u"Logo")) {
            logoFlags |= 2;
            logo = text;
        } else if (IsNamed(child, u"Valign")) {
            // The index is the stored value: 0 middle, 1 top, 2 bottom, in any letter case.
            // Another text leaves the alignment unchanged.
            constexpr const char16_t* kAlignments[] = {u"Middle", u"Top", u"Bottom"};
            for (uint32_t i = 0; i < 3; ++i)
                if (CKV4StrTool::EqualI(text, kAlignments[i])) alignment = i;
        } else if (IsNamed(child, u"CooperateLogo")) {
            logoFlags |= 4;
            cooperationLogo = text;
        }
    }
}

}  // namespace OrderProducts
