/*
 * Answers questions about an order product from three sources: its catalogue record, the property
 * document held in that record, and the product manager. The document is parsed on first use and
 * then shared by the property getters. Counts, ids and texts such as the description come from the
 * record first and from a property when the record has none. Variants are looked up in the record
 * by id at each call, while the manager supplies catalogue types, the currency symbol and the
 * bases of paths and addresses.
 */
#include "products/order/object.h"

#include "foundation/files.h"
#include "foundation/paths.h"
#include "foundation/string_tools.h"
#include "products/catalog/config.h"
#include "products/manager/product.h"

namespace Rovenqua {

using namespace OrderProducts;

namespace {

constexpr uint32_t kTextUnits = 260;

// An address that does not fit becomes the empty text, never a wrong one.
void copyAddress(const CQuvStringW& address, char16_t* to, uint32_t capacity) {
    // CopyWString takes the capacity by address, and here that is the local copy, so the caller's
    // number stays as it was. A null buffer or a capacity of 0 skips the copy and also the write
    // of the terminator.
    if (to && capacity && CopyWString(address, to, &capacity) != kOprOk) *to = 0;
}

bool isAnyOf(const CQuvStringW& text, std::initializer_list<const char16_t*> names) {
    for (const char16_t* name : names)
        if (quv_wcscmpi(text, name) == 0) return true;
    return false;
}

}  // namespace

// --- Properties

const PropertyDocument& COrderProduct::document() {
    // The first caller parses while others wait, and the document is not replaced afterwards, so
    // the reference holds for the life of this object. If parsing throws, the flag stays unset and
    // the next call tries again. Without a record the document is an empty one with its defaults,
    // such as 300 dpi and sizes of 0.
    std::call_once(m_isRead, [this] {
        m_document = m_product
                         ? std::make_unique<PropertyDocument>(TextOf(*m_product.get(), &IProduct::GetSpecialProperties))
                         : std::make_unique<PropertyDocument>();
    });
    return *m_document;
}

int32_t COrderProduct::GetProp(const char16_t* name, char16_t* buffer, uint32_t* capacity) {
    const CQuvStringW* value = document().find(name);
    if (!value || !capacity) return 0;
    // A null buffer makes this a question for the length alone. The result 1 says that the
    // property exists; it does not report how the copy went.
    if (buffer)
        CopyWString(*value, buffer, capacity);
    else
        *capacity = static_cast<uint32_t>(value->GetLength());
    return 1;
}

int32_t COrderProduct::GetProp(const char16_t* name, uint32_t* number) {
    const CQuvStringW* value = document().find(name);
    if (!value || !number) return 0;
    *number = static_cast<uint32_t>(quv_wtoi(*value));
    return 1;
}

int32_t COrderProduct::GetProp(const char16_t* name, double* number) {
    const CQuvStringW* value = document().find(name);
    if (!value || !number) return 0;
    *number = quv_wcstod(*value);
    return 1;
}

int32_t COrderProduct::GetInchProp(const char16_t* name, double* inches) {
    if (!document().find(name) || !inches) return 0;
    *inches = document().inches(name);
    return 1;
}

uint32_t COrderProduct::number(const char16_t* name) {
    // The start value stays when the property is missing, so callers cannot tell a missing number
    // from a written 0.
    uint32_t value = 0;
    GetProp(name, &value);
    return value;
}

// --- What the record says, or else the property

int32_t COrderProduct::GetName(char16_t* buffer, uint32_t* capacity) {
    return m_product && m_product->GetName(buffer, capacity) == kOprOk;
}

int32_t COrderProduct::GetDescription(char16_t* buffer, uint32_t* capacity) {
    if (!m_product) return 0;
    // The record's getter receives the capacity by pointer and may change it, so the original room
    // is kept for the second attempt with the property.
    const uint32_t room = capacity ? *capacity : 0;
    if (m_product->GetDescription(buffer, capacity) == kOprOk) return 1;
    if (capacity) *capacity = room;
    return GetProp(u"Description", buffer, capacity);
}

int32_t COrderProduct::GetMaxPageNum() {
    // A record count of 0 means unspecified and hands over to the property. A record with 0 and a
    // max of "24" gives 24; a max of "-3" passes through the casts as -3 and is raised to 1.
    // Without a record the answer is 1 and the property is not asked.
    const uint32_t pages = m_product ? m_product->GetPageMax() : 1;
    return std::max(1, static_cast<int32_t>(pages ? pages : number(u"max")));
}

int32_t COrderProduct::GetMinPageNum() {
    const uint32_t pages = m_product ? m_product->GetPageMin() : 1;
    return std::max(1, static_cast<int32_t>(pages ? pages : number(u"min")));
}

uint32_t COrderProduct::GetMinQuality() {
    // The same order as for pages: record, property, then 1. The result is at least 1 because a 0
    // is replaced at the end.
    uint32_t count = m_product ? m_product->GetOrderMin() : 1;
    if (count == 0) count = number(u"quantity");
    return count ? count : 1;
}

uint32_t COrderProduct::GetMinIncrement() {
    uint32_t count = m_product ? m_product->GetOrderIncrement() : 1;
    if (count == 0) count = number(u"increment");
    return count ? count : 1;
}

uint32_t COrderProduct::GetPageID() {
    if (!m_product) return 0;
    // Here 0 remains a possible answer, when neither the record nor the property names a page.
    const uint32_t id = m_product->GetPageID();
    return id ? id : number(u"pages");
}

int32_t COrderProduct::GetProductTime() {
    return m_product ? quv_wtoi(TextOf(*m_product.get(), &IProduct::GetProductTime)) : 0;
}

int32_t COrderProduct::GetProductTime2() {
    return m_product ? quv_wtoi(TextOf(*m_product.get(), &IProduct::GetProductTime2)) : 0;
}

int32_t COrderProduct::GetDisCountDesc(char16_t* buffer, uint32_t* capacity) {
    // The record's status is passed on as it is, whereas GetName turns it into 1 or 0.
    return m_product ? static_cast<int32_t>(m_product->GetPromoMsg(buffer, capacity)) : 0;
}

int32_t COrderProduct::SetUserDiscount(const char16_t* discount) {
    return m_product ? static_cast<int32_t>(m_product->SetUserDiscount(discount)) : 0;
}

int32_t COrderProduct::GetVenderSkuid(char16_t* buffer, uint32_t* capacity) {
    return m_product && m_product->GetVenderSkuid(buffer, capacity) == kOprOk;
}

int32_t COrderProduct::GetInnerCoverColor(uint32_t& colour) {
    // Black and a missing property both leave 0 here, so the return value is what tells them
    // apart. Texts other than white and black are left to the colour parser.
    colour = 0;
    const CQuvStringW* text = document().find(u"insidecovercolor");
    if (!text) return 0;
    if (isAnyOf(*text, {u"white"}))
        colour = 0xFFFFFF;
    else if (!isAnyOf(*text, {u"black"}))
        CKV4StrTool::Str2ColorRef(*text, &colour);
    return 1;
}

int32_t COrderProduct::GetCoverCustomType() {
    constexpr int32_t kTypes[] = {0, 21, 0, 0, 15, 1, 11, 31};
    // Property 1 gives 21 and 4 gives 15; anything from 8 up gives 0. A negative text becomes a
    // large unsigned number, so the one bound check covers it too.
    const uint32_t type = number(u"CoverCustomtype");
    return type < std::size(kTypes) ? kTypes[type] : 0;
}

// --- Kind of product

int32_t COrderProduct::GetProductType(char16_t* catalogDescription, char16_t* catalogType, char16_t* productType,
                                      uint32_t descriptionCapacity, uint32_t catalogCapacity, uint32_t typeCapacity) {
    const auto manager = GetProductMgr();
    if (!manager) return 0;
    // The question is asked with the parent's id, so a variant has the type of the product it
    // belongs to.
    return manager->GetProductType(GetParentID(), catalogDescription, catalogType, productType, descriptionCapacity,
                                   catalogCapacity, typeCapacity);
}

CQuvStringW COrderProduct::catalogType() {
    // The zeroed buffer makes a failed lookup come out as empty text, which matches none of the
    // names callers compare with.
    char16_t type[kTextUnits] = {};
    GetProductType(nullptr, type, nullptr, 0, kTextUnits, 0);
    return type;
}

int32_t COrderProduct::GetType(char16_t* buffer, uint32_t* capacity) {
    const uint32_t room = capacity ? *capacity : 0;
    // An empty type in the record counts as none, and the search goes on with the properties.
    if (m_product && m_product->GetProductType(buffer, capacity) == kOprOk && *buffer) return 1;
    if (!GetProductMgr()) return 0;
    // The record's getter may have changed the capacity, so the room is put back before the buffer
    // is used again.
    if (capacity) *capacity = room;
    const CQuvStringW catalog = catalogType();
    // The catalogue type decides which property holds the style: CalendarType for calendars,
    // ProductStyle for books. Other catalogue types have no fallback.
    if (isAnyOf(catalog, {u"Calendars"})) return GetProp(u"CalendarType", buffer, capacity);
    if (isAnyOf(catalog, {u"Books", u"GraduateBook"})) return GetProp(u"ProductStyle", buffer, capacity);
    return 0;
}

int32_t COrderProduct::GetBookType() {
    struct Style {
        const char16_t* name;
        BookType type;
    };
    // Names are matched whole and in any letter case, so "customhardBH" needs a row of its own
    // beside "customhard". GetWholeCoverSize and IsPrintedCover build on the result, so a changed
    // row also changes cover widths and printing.
    constexpr Style kStyles[] = {
        {u"perfect", BOOK_PERFECT},
        {u"customhardBS", BOOK_PERFECT},
        {u"customhardBPS", BOOK_PERFECT},
        {u"customhard", BOOK_CUSTOM_HARD},
        {u"customhardBH", BOOK_CUSTOM_HARD},
        {u"customhardBE", BOOK_CUSTOM_HARD},
        {u"customhardBPH", BOOK_CUSTOM_HARD},
        {u"classicwindow", BOOK_CLASSIC_WINDOW},
        {u"classichard", BOOK_CLASSIC_HARD},
        {u"layflat", BOOK_LAY_FLAT},
        {u"customhardE", BOOK_CUSTOM_HARD_E},
        {u"customhardF", BOOK_CUSTOM_HARD_F},
        {u"customhardBF", BOOK_CUSTOM_HARD_F},
        {u"perfectAC", BOOK_PERFECT_WITHOUT_SPINE},
        {u"thumbcopies", BOOK_THUMB_COPIES},
    };
    char16_t type[kTextUnits] = {};
    uint32_t capacity = kTextUnits;
    // No type at all is BOOK_UNKNOWN, while a type that is named but not in the table ends as
    // BOOK_OTHER.
    if (!GetProductMgr() || !GetType(type, &capacity) || !*type) return BOOK_UNKNOWN;
    for (const Style& style : kStyles)
        if (quv_wcscmpi(type, style.name) == 0) return style.type;
    return BOOK_OTHER;
}

int32_t COrderProduct::IsPrintedCover() {
    const int32_t type = GetBookType();
    // The range test depends on the order of the BookType values: one inserted between the two
    // bounds counts as printed without any change here.
    return type == BOOK_CUSTOM_HARD_E || type == BOOK_CUSTOM_HARD_F ||
           (type >= BOOK_FIRST_PRINTED && type <= BOOK_LAST_PRINTED);
}

int32_t COrderProduct::GetProductSubType() {
    constexpr int32_t kButterfly = 9;
    char16_t catalog[32] = {};
    if (!GetProductType(nullptr, catalog, nullptr, 0, 32, 0)) return 0;
    // A missing property reads as empty text, so the comparisons below fail without a null check
    // of their own.
    const auto property = [this](const char16_t* name) {
        const CQuvStringW* value = document().find(name);
        return value ? *value : CQuvStringW();
    };
    if (quv_wcscmpi(catalog, u"Books") == 0)
        return isAnyOf(property(u"bindingtype"), {u"K5301", u"K5302"}) ? kButterfly : 0;
    if (quv_wcscmpi(catalog, u"Calendars") != 0) return 0;
    int32_t type = 0;
    // The position in this list is the result, "WallCalendar" giving 2, so a new name belongs at
    // the end. The property is read directly; a type in the record, which GetType prefers, plays
    // no part.
    for (const char16_t* name : {u"FoldedCalendar", u"WallCalendar", u"DeskCalendar"}) {
        ++type;
        if (isAnyOf(property(u"CalendarType"), {name})) return type;
    }
    return 0;
}

int32_t COrderProduct::IsNeedShowInnerPageNumber() {
    return isAnyOf(catalogType(), {u"Books", u"GraduateBook", u"Calendars"});
}

// --- Colour variants

CKVAutoPtr<ISubProduct> COrderProduct::variantRecord(uint32_t id) {
    // Id 0 is the product itself and is not looked up. The empty pointer that results is what
    // sends price and GetState on to the product's own values.
    ISubProduct* found = nullptr;
    if (m_product && id) m_product->GetSubProductByID(id, &found);
    CKVAutoPtr<ISubProduct> variant;
    variant.Attach(found);
    return variant;
}

uint32_t COrderProduct::GetSubProductList(uint32_t* ids, uint32_t capacity, uint32_t stateLimit) {
    const auto manager = GetProductMgr();
    // The list is that of the parent product, so an object made for one variant also lists its
    // siblings.
    return manager && m_product ? manager->GetSubProductList(GetParentID(), ids, capacity, stateLimit) : 0;
}

double COrderProduct::GetPrice(uint32_t variant, char16_t* display) { return price(variant, display, false); }
double COrderProduct::GetOriPrice(uint32_t variant, char16_t* display) { return price(variant, display, true); }

double COrderProduct::price(uint32_t id, char16_t* display, bool isOriginal) {
    if (!m_product) return 0;
    CQuvStringW text;
    // The variant's own price comes first; an empty one, or no variant, falls back to the
    // product's.
    if (const auto variant = variantRecord(id))
        text = TextOf(*variant.get(), isOriginal ? &ISubProduct::GetOriginalPrice : &ISubProduct::GetPrice);
    if (text.IsEmpty()) text = TextOf(*m_product.get(), isOriginal ? &IProduct::GetOriginalPrice : &IProduct::GetPrice);
    // A discount turns "1e300" into 304 units, more than callers have room for.
    if (text.GetLength() >= static_cast<int32_t>(kTextUnits)) text.Release();
    const auto manager = GetProductMgr();
    // No capacity is passed for display. The caller must have room for one unit of symbol, up to
    // 259 units of price and the terminator, 261 in all. Without a manager nothing is written
    // there.
    if (display && manager) {
        char16_t symbol[2] = {};
        manager->GetCurrencySymbol(nullptr, symbol);
        MWSprintf(display, u"%s%s", static_cast<const char16_t*>(symbol), text);
    }
    // The number is read from the text without the symbol, since parsing would stop at a leading
    // currency sign and give 0.
    return quv_wcstod(text);
}

uint32_t COrderProduct::GetState(uint32_t id) {
    if (!m_product) return 0;
    const auto variant = variantRecord(id);
    const uint32_t state = variant ? variant->GetState() : 0;
    // A variant state of 0 counts as unset, and the product's state applies.
    return state ? state : m_product->GetState();
}

int32_t COrderProduct::GetColorID(uint32_t id, char16_t* buffer, uint32_t* capacity) {
    const auto variant = variantRecord(id);
    if (!variant) return 0;
    variant->GetColorID(buffer, capacity);
    return 1;
}

int32_t COrderProduct::GetColorMaterial(uint32_t id, char16_t* colour, char16_t* material, uint32_t colourCapacity,
                                        uint32_t materialCapacity) {
    const auto manager = GetProductMgr();
    const auto variant = variantRecord(id);
    if (!manager || !variant) return 0;
    // The variant supplies just a colour id, which the manager turns into the two texts. Id 0 has
    // no variant and so ends above with 0.
    return manager->GetColorMaterialByID(TextOf(*variant.get(), &ISubProduct::GetColorID), colour, material,
                                         colourCapacity, materialCapacity);
}

// --- Pictures and resources

int32_t COrderProduct::GetTexturePath(uint32_t id, char16_t* buffer, uint32_t capacity, int32_t isSmall, int32_t) {
    const auto manager = GetProductMgr();
    const auto variant = variantRecord(id);
    if (!manager || !variant) return 0;
    CQuvStringW file = TextOf(*variant.get(), &ISubProduct::GetColorID);
    // The colour id becomes a file name, so it has to pass as a single path part before anything
    // is appended. Id "C12" gives "C12_s.jpg" for the small picture and "C12.jpg" for the large
    // one.
    if (!IsPathPart(file)) return 0;
    file += isSmall ? u"_s.jpg" : u".jpg";

    char16_t path[kPathUnits] = {};
    manager->GetPrintServiceResourcePath(path, kPathUnits);
    // Without a resource folder there is no path, and that is no failure.
    if (*path) {
        if (!PathAppend(path, u"texture")) return 0;
        // The folders are made while the path still ends at the texture folder; after the next
        // append it names a file.
        CKvPath::CreateDirTree(path);
        if (!PathAppend(path, file)) return 0;
    }
    return CopyWString(path, buffer, &capacity) == kOprOk;
}

int32_t COrderProduct::GetTextureUrl(uint32_t id, char16_t* server, char16_t* address, uint32_t serverCapacity,
                                     uint32_t addressCapacity) {
    const auto manager = GetProductMgr();
    if (!manager || !m_product) return 0;
    // Just the server is asked for here; the address is composed below from the custom resource
    // base. The result 1 does not vouch for the address, which is empty when it did not fit.
    manager->GetResourceUrl(server, nullptr, serverCapacity, 0);
    const auto variant = variantRecord(id);
    copyAddress(MWFormat(u"%sQuillory/bookcovertexture/%s.jpg", manager->customResourceUrl(),
                         variant ? TextOf(*variant.get(), &ISubProduct::GetColorID) : CQuvStringW()),
                address, addressCapacity);
    return 1;
}

int32_t COrderProduct::GetResourceUrl(uint32_t product, char16_t* server, char16_t* address, uint32_t serverCapacity,
                                      uint32_t addressCapacity) {
    const auto manager = GetProductMgr();
    if (!manager) return 0;
    manager->GetResourceUrl(server, nullptr, serverCapacity, 0);
    // Product 1234 gives the custom resource base followed by "1234/".
    copyAddress(MWFormat(u"%s%u/", manager->customResourceUrl(), product), address, addressCapacity);
    return 1;
}

int32_t COrderProduct::GetResourcePath(uint32_t product, char16_t* buffer, uint32_t capacity) {
    const auto manager = GetProductMgr();
    return manager ? manager->GetResourcePath(product, buffer, capacity) : 0;
}

int32_t COrderProduct::GetCalendarColorUrl(char16_t* server, char16_t* texture, uint32_t serverCapacity,
                                           uint32_t textureCapacity) {
    // The texture text is read before the manager is needed, so it can be filled even when the
    // result is 0.
    GetProp(u"DCPlateTexture", texture, &textureCapacity);
    const auto manager = GetProductMgr();
    if (!manager) return 0;
    manager->GetResourceUrl(server, nullptr, serverCapacity, 0);
    return 1;
}

CQuvStringW COrderProduct::coverThumbnail(const char16_t* name) {
    constexpr int32_t kFetchMissing = 1;
    char16_t path[kPathUnits] = {};
    // An empty path is a success for GetTexturePath when there is no resource folder, so the test
    // for the file also catches that case. Variant 0 has no texture and gives empty text.
    if (!GetTexturePath(path, kPathUnits, 0, kFetchMissing) || !PathFileExists(path)) return {};
    // Without its extension the texture's path serves as a folder: "C12.jpg" leads to the
    // thumbnail inside "C12". Whether the thumbnail itself exists is not tested here.
    PathRemoveExtension(path);
    return PathAppend(path, name) ? CQuvStringW(path) : CQuvStringW();
}

int32_t COrderProduct::GetZipFilePath(char16_t* buffer, uint32_t capacity) {
    // The text comes from the virtual getter without arguments, so a derived class that overrides
    // it changes this answer too. The result is the status of CopyWString, to be compared with
    // kOprOk; the three cover getters below work alike.
    return static_cast<int32_t>(CopyWString(GetZipFilePath(), buffer, &capacity));
}

int32_t COrderProduct::GetFrontCover(char16_t* buffer, uint32_t capacity) {
    return static_cast<int32_t>(CopyWString(GetFrontCover(), buffer, &capacity));
}

int32_t COrderProduct::GetBackCover(char16_t* buffer, uint32_t capacity) {
    return static_cast<int32_t>(CopyWString(GetBackCover(), buffer, &capacity));
}

int32_t COrderProduct::GetInnerCover(char16_t* buffer, uint32_t capacity) {
    return static_cast<int32_t>(CopyWString(GetInnerCover(), buffer, &capacity));
}

int32_t COrderProduct::GetVendorCity(char16_t* buffer, uint32_t* capacity) {
    const auto manager = GetProductMgr();
    // Both branches need the same type, hence the explicit empty pointer. Without a manager or a
    // loaded catalogue the city is unknown and the result is 0.
    const auto catalog = manager ? manager->loadedCatalog() : CKVAutoPtr<IProductCatalog>();
    if (!catalog || !m_product) return 0;
    IVendor* found = nullptr;
    catalog->GetVendorByID(m_product->GetVendorID(), &found);
    CKVAutoPtr<IVendor> vendor;
    vendor.Attach(found);
    return vendor && vendor->GetShippingCity(buffer, capacity) == kOprOk;
}

}  // namespace Rovenqua
