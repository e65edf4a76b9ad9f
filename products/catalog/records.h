/*
 * Defines the reference-counted records that hold a catalogue file's content and that the
 * application reads through interfaces. A CCatalog keeps its products in a COurList and a product
 * keeps its variants in another, so a record lives as long as a list or a caller holds it. The Set
 * and Add methods and the public fields are the side that fills the records, while most getters
 * copy a text into the caller's buffer. Apart from OwnerLink and a product's discount and callback
 * nothing here is locked, so records must not be filled while others read them.
 */
#pragma once

// The catalogue's records as its reader fills them.

#include <memory>
#include <mutex>
#include <optional>
#include <string_view>
#include <vector>

#include "foundation/wide_string.h"
#include "products/catalog/config.h"

namespace OrderProducts {

// A declaration is enough here. The methods that need the whole class stand in records.cpp, which
// includes object.h.
class CProductCatalog;

// What catalogue and records know of the manager that keeps them. They may outlive it; then this answers null.
class OwnerLink {
public:
    // The manager holds a reference of both for as long as they stand here.
    void set(CProductCatalog* catalog, CGlobalConfig* config);
    // From here on catalog() and config() answer null. References they gave out before stay good,
    // as these are counted.
    void cut() { set(nullptr, nullptr); }
    CKVAutoPtr<CProductCatalog> catalog() const;
    CKVAutoPtr<CGlobalConfig> config() const;

private:
    // Mutable so that the const getters can lock it.
    mutable std::mutex m_lock;
    // Not counted on purpose of structure: the catalogue holds this link, so a counted pointer
    // back would make a cycle that is never released. The manager must therefore cut the link
    // before it gives up its own references.
    CProductCatalog* m_catalog = nullptr;
    CGlobalConfig* m_config = nullptr;
};
using OwnerLinkPtr = std::shared_ptr<OwnerLink>;

// Holds one reference of each item.
class COurList : public OprObject<IOurList> {
public:
    uint32_t GetItemCount() override { return static_cast<uint32_t>(m_items.size()); }
    // An index at or past the end answers kOprFailed and leaves the caller's pointer unwritten.
    // The caller gets a reference of its own and must release it.
    Result GetItem(uint32_t index, IOprUnknown** item) override {
        return index < m_items.size() ? HandOut(m_items[index].get(), item) : kOprFailed;
    }

    // 1 is success.
    int32_t PushBack(IOprUnknown* item);
    // Adds the items of the given list, so lists can be joined but this overload never nests them.
    int32_t PushBack(IOurList* list);
    // Releases the list's references. An item lives on if someone else still holds it.
    int32_t Clear();
    int32_t RemoveItem(IOprUnknown* item);
    // Later items move down by one, so a loop that removes by index should run from the end. An
    // index out of range answers 0.
    int32_t RemoveItem(uint32_t index);

private:
    // Holds no null entries, as both PushBack methods turn null away. There is no lock, so a
    // change during a read on another thread is not allowed.
    std::vector<CKVAutoPtr<IOprUnknown>> m_items;
};

// Named texts in the order of their first appearance. Names differ in letter case too.
class PropertyList {
public:
    void set(const char16_t* name, const char16_t* value);
    // Answers kOprFailed for a name that was never set, without touching the buffer or its
    // capacity.
    Result copy(const char16_t* name, char16_t* buffer, uint32_t* capacity) const;

private:
    struct Property {
        CQuvStringW name;
        CQuvStringW value;
    };
    // Searched from the front on each call, which suits a handful of names and keeps their order.
    std::vector<Property> m_properties;
};

// A text of at most 259 units. A longer one leaves it as it was.
class FixedText {
public:
    // The limit leaves room for the end mark in 260 units: 259 units are taken, 260 are refused
    // with false.
    bool set(const CQuvStringW& text);
    // Points into the stored text, so it must not be kept across the next set.
    operator const char16_t*() const { return m_text; }

private:
    CQuvStringW m_text;
};

// Keeps addresses in the order they were first added. That order matters, because
// CProduct::DownloadPicList passes the position as the picture's index.
class PictureAddresses {
public:
    // Once each.
    void add(const CQuvStringW& address);
    // The texts of all "image" children.
    void addAll(const CPubXmlNode& list);
    // A reference to the list itself; adding an address may invalidate iterators over it.
    const std::vector<CQuvStringW>& all() const { return m_addresses; }

private:
    std::vector<CQuvStringW> m_addresses;
};

// One variant of a product, with a price, colour, status and state of its own. It has no link to
// the catalogue, so it can't serve demo pictures itself: those requests have to go to the product.
class CSubProduct : public OprObject<ISubProduct> {
public:
    uint32_t GetID() override { return m_id; }
    uint32_t GetParentID() override { return m_parent; }
    Result GetColorID(char16_t* to, uint32_t* room) override { return CopyWString(m_colour, to, room); }
    // The text as it was read. A user's discount belongs to the product and does not change it.
    Result GetPrice(char16_t* to, uint32_t* room) override { return CopyWString(m_price, to, room); }
    Result GetOriginalPrice(char16_t* to, uint32_t* room) override { return CopyWString(m_originalPrice, to, room); }
    Result GetStatus(EProductStatus* status) override;
    Result SetStatus(EProductStatus status) override;
    uint32_t GetState() override { return m_state; }
    Result GetDemoSmallFileList(const char16_t*, uint32_t, char16_t*, uint32_t*, uint32_t) override {
        return kOprFailed;
    }
    Result GetDemoFileList(const char16_t*, uint32_t, char16_t*, uint32_t*, uint32_t) override { return kOprFailed; }
    // Accepts the callback and forgets it, so a caller that treats products and variants alike
    // meets no error here.
    Result SetDemoCallBack(DemoCallback, void*) override { return kOprOk; }

    void SetID(uint32_t id) { m_id = id; }
    void SetParentID(uint32_t id) { m_parent = id; }
    void SetState(uint32_t state) { m_state = state; }
    void SetColorID(const CQuvStringW& id) { m_colour = id; }
    // The result of FixedText::set is not passed on. A text of 260 units or more leaves the former
    // price, which for a new variant is empty.
    void SetPrice(const CQuvStringW& price) { m_price.set(price); }
    void SetOriginalPrice(const CQuvStringW& price) { m_originalPrice.set(price); }
    void AddImgUrl(const CQuvStringW& address) { m_pictures.add(address); }
    void SetPicListUrl(const CPubXmlNode& list) { m_pictures.addAll(list); }

private:
    uint32_t m_id = 0;
    // The id of the product, not a pointer, so a variant does not keep its product alive.
    uint32_t m_parent = 0;
    CQuvStringW m_colour;
    FixedText m_price;
    FixedText m_originalPrice;
    EProductStatus m_status = kProductLoaded;
    // Separate from the status above: the interface's SetStatus changes that one and leaves this
    // alone.
    uint32_t m_state = 0;
    PictureAddresses m_pictures;
};

// One product with its variants, texts and pictures. Two groups of fields live here: what is
// filled from the catalogue, which has no lock, and what buyers set, which is guarded by m_lock. A
// new field that the application may set at any time belongs in the second group.
class CProduct : public OprObject<IProduct> {
public:
    // Without an owner the product still serves its own data, but the demo calls that need the
    // catalogue answer kOprFailed.
    explicit CProduct(OwnerLinkPtr owner = nullptr) : m_owner(std::move(owner)) {}

    uint32_t GetID() override { return m_id; }
    Result GetName(char16_t* to, uint32_t* room) override { return CopyWString(m_name, to, room); }
    // The price less the user's discount, if there is one. Use price() for the text from the
    // catalogue.
    Result GetPrice(char16_t* to, uint32_t* room) override;
    Result GetOriginalPrice(char16_t* to, uint32_t* room) override { return CopyWString(m_originalPrice, to, room); }
    Result GetProductTime(char16_t* to, uint32_t* room) override { return CopyWString(m_time, to, room); }
    Result GetProductTime2(char16_t* to, uint32_t* room) override { return CopyWString(m_time2, to, room); }
    uint32_t GetVendorID() override { return m_vendor; }
    Result GetDescription(char16_t* to, uint32_t* room) override {
        // A description that was never stored is reported as kOprFailed, so a caller can tell it
        // from one that is stored but empty.
        return m_description ? CopyWString(*m_description, to, room) : kOprFailed;
    }
    Result GetSpecialProperties(char16_t* to, uint32_t* room) override {
        return m_specialProperties ? CopyWString(*m_specialProperties, to, room) : kOprFailed;
    }
    Result GetStatus(EProductStatus* status) override;
    Result SetStatus(EProductStatus status) override;
    uint32_t GetPageID() override { return m_page; }
    uint32_t GetPageMin() override { return m_pageMin; }
    uint32_t GetPageMax() override { return m_pageMax; }
    uint32_t GetOrderMin() override { return m_orderMin; }
    uint32_t GetOrderIncrement() override { return m_orderIncrement; }
    // Gives out the product's own list, so variants added later show up in it too.
    Result GetSubProductList(IOurList** list) override { return HandOut<IOurList>(m_variants, list); }
    Result GetProductType(char16_t* to, uint32_t* room) override { return CopyWString(m_type, to, room); }
    Result GetSubProductByID(uint32_t id, ISubProduct** variant) override;
    uint32_t GetFavor() override { return m_favour; }
    uint32_t GetOrderCount() override { return m_orderCount; }
    Result GetPromoMsg(char16_t* to, uint32_t* room) override { return CopyWString(m_promotion, to, room); }
    uint32_t GetState() override { return m_state; }
    Result GetResStatus(EProductStatus* status) override;
    Result SetResStatus(EProductStatus status) override;
    Result SetResRetailerSpecial(int32_t isSpecial) override;
    // Null answers kOprFailed, as with the other getters that use a plain out pointer.
    Result GetResRetailerSpecial(int32_t* isSpecial) override;
    // The last parameter is ignored. The catalogue answers, and the call serves to put the style
    // first rather than to fill the buffer.
    Result GetDemoSmallFileList(const char16_t* style, uint32_t catalog, char16_t* to, uint32_t* room,
                                uint32_t) override;
    Result GetDemoFileList(const char16_t* style, uint32_t catalog, char16_t* to, uint32_t* room, uint32_t) override;
    Result SetDemoCallBack(DemoCallback callback, void* user) override;
    // Works on the shared record, so the discount shows for each holder of this product.
    Result SetUserDiscount(const char16_t* discount) override;
    Result GetVenderSkuid(char16_t* to, uint32_t* room) override { return CopyWString(m_skuid, to, room); }

    void SetID(uint32_t id) { m_id = id; }
    void SetVendorID(uint32_t id) { m_vendor = id; }
    void SetPageID(uint32_t id) { m_page = id; }
    void SetPageMin(uint32_t pages) { m_pageMin = pages; }
    void SetPageMax(uint32_t pages) { m_pageMax = pages; }
    void SetOrderMin(uint32_t count) { m_orderMin = count; }
    void SetOrderIncrement(uint32_t count) { m_orderIncrement = count; }
    void SetFavor(uint32_t flag) { m_favour = flag; }
    void SetOrderCount(uint32_t count) { m_orderCount = count; }
    void SetState(uint32_t state) { m_state = state; }
    // This and the other setters of bounded texts drop the result: a text that is too long leaves
    // the old one standing, without a sign to the caller.
    void SetName(const CQuvStringW& text) { m_name.set(text); }
    void SetPrice(const CQuvStringW& text) { m_price.set(text); }
    void SetOriginalPrice(const CQuvStringW& text) { m_originalPrice.set(text); }
    void SetProductTime(const CQuvStringW& text) { m_time.set(text); }
    void SetProductTime2(const CQuvStringW& text) { m_time2.set(text); }
    void SetProductType(const CQuvStringW& text) { m_type.set(text); }
    void SetVenderSkuid(const CQuvStringW& text) { m_skuid.set(text); }
    int32_t SetDescription(const char16_t* text) { return CopyNewWString(text, m_description); }
    int32_t SetSpecialProperties(const char16_t* text) { return CopyNewWString(text, m_specialProperties); }
    // Not bounded, unlike the name or the price, so long messages are kept whole.
    void SetPromoMsg(const CQuvStringW& text) { m_promotion = text; }
    // Takes a reference of its own and does not look for an equal id, so whoever merges a file
    // must search for the variant first.
    int32_t AddSubProduct(CSubProduct* variant) { return m_variants->PushBack(variant); }
    void AddImgUrl(const CQuvStringW& address) { m_pictures.add(address); }
    void SetPicListUrl(const CPubXmlNode& list) { m_pictures.addAll(list); }
    // As the catalogue has them.
    const char16_t* price() const { return m_price; }
    const char16_t* originalPrice() const { return m_originalPrice; }
    // Borrowed, with no reference added, so it must not be used after the product is gone.
    COurList* variants() const { return m_variants; }
    // Asks the application for every picture, to be put below the folder.
    Result DownloadPicList(const char16_t* unused, const char16_t* folder);

private:
    uint32_t m_id = 0;
    uint32_t m_vendor = 0;
    uint32_t m_page = 0;
    uint32_t m_pageMin = 0;
    uint32_t m_pageMax = 0;
    uint32_t m_orderMin = 0;
    uint32_t m_orderIncrement = 0;
    uint32_t m_favour = 0;
    uint32_t m_orderCount = 0;
    uint32_t m_state = 0;
    FixedText m_name;
    FixedText m_price;
    FixedText m_originalPrice;
    FixedText m_time;
    FixedText m_time2;
    FixedText m_type;
    FixedText m_skuid;
    // Empty optional means never stored, which GetDescription answers with kOprFailed.
    std::optional<CQuvStringW> m_description;
    std::optional<CQuvStringW> m_specialProperties;
    EProductStatus m_status = kProductLoaded;
    // Kept apart from m_status, so the state of the product's resources can change without
    // touching that of the product.
    EProductStatus m_resourceStatus = kProductLoaded;
    CQuvStringW m_promotion;
    // The pointer is const, so the list may change but is not replaced, and those who were handed
    // it keep seeing the current variants.
    const CKVAutoPtr<COurList> m_variants = MakeOpr<COurList>();
    int32_t m_isRetailerSpecial = 0;
    PictureAddresses m_pictures;
    // Worked out anew on each DownloadPicList: a folder "a" becomes "a/PicList".
    CQuvStringW m_pictureFolder;
    // Shared with the catalogue. A product that the application still holds after the manager has
    // gone finds null here instead of a dead pointer.
    const OwnerLinkPtr m_owner;

    // Buyers set these while others read.
    std::mutex m_lock;
    // Empty means no discount, and GetPrice then passes on the catalogue's text.
    FixedText m_discount;
    DemoCallback m_demoCallback = nullptr;
    // Handed back to the callback unchanged. It is neither read nor freed here, so the application
    // must keep it valid while the callback is set.
    void* m_demoUser = nullptr;
};

// A product with a free set of named properties besides its fixed fields, so a new property needs
// no new member.
class CSpecProd : public OprObject<ISpecProd> {
public:
    uint32_t GetID() override { return id; }
    Result GetContentsList(char16_t* to, uint32_t* room) override { return CopyWString(contentsList, to, room); }
    uint32_t GetTagflag() override { return m_tagFlag; }
    // Only adds bits and can't clear them: setting 1 and then 4 leaves 5, and setting 0 changes
    // nothing.
    void SetTagflag(uint32_t bits) override { m_tagFlag |= bits; }
    // Names must match in letter case, and an unknown one answers kOprFailed.
    Result GetPropBuff(const char16_t* name, char16_t* to, uint32_t* room) override {
        return m_properties.copy(name, to, room);
    }

    void SetPropBuff(const char16_t* name, const char16_t* value) { m_properties.set(name, value); }

    uint32_t id = 0;
    CQuvStringW contentsList;

private:
    uint32_t m_tagFlag = 0;
    PropertyList m_properties;
};

// A described resource found by a text id. Lookups ignore ASCII letter case, while GetID returns
// the id as it was written.
class CResource : public OprObject<IResource> {
public:
    Result GetID(char16_t* to, uint32_t* room) override { return CopyWString(m_id, to, room); }
    Result GetDesc(char16_t* to, uint32_t* room) override { return CopyWString(m_description, to, room); }

    // In any ASCII letter case.
    bool hasId(const char16_t* id) const { return quv_wcscmpi(m_id, id) == 0; }
    void SetID(const CQuvStringW& id) { m_id = id; }
    void SetDesc(const CQuvStringW& text) { m_description = text; }

private:
    CQuvStringW m_id;
    CQuvStringW m_description;
};

// A vendor's texts and numbers. Products refer to it by number through GetVendorID and hold no
// pointer to it.
class CVendor : public OprObject<IVendor> {
public:
    uint32_t GetID() override { return m_id; }
    Result GetName(char16_t* to, uint32_t* room) override { return CopyWString(m_name, to, room); }
    Result GetDescription(char16_t* to, uint32_t* room) override { return CopyWString(m_description, to, room); }
    Result GetLearnMoreUrl(char16_t* to, uint32_t* room) override { return CopyWString(m_learnMoreUrl, to, room); }
    Result GetCity(char16_t* to, uint32_t* room) override { return CopyWString(city, to, room); }
    Result GetState(char16_t* to, uint32_t* room) override { return CopyWString(state, to, room); }
    Result GetShippingCity(char16_t* to, uint32_t* room) override { return CopyWString(shippingCity, to, room); }

    uint32_t GetPort() const { return m_port; }
    // Where orders would go; the catalogue does not say.
    Result GetUploadUrl(char16_t* to, uint32_t* room) const { return CopyWString(m_uploadUrl, to, room); }
    Result GetUploadSite(char16_t* to, uint32_t* room) const { return CopyWString(m_uploadSite, to, room); }
    Result GetFileSizeUrl(char16_t* to, uint32_t* room) const { return CopyWString(m_fileSizeUrl, to, room); }
    Result GetFileSizeSite(char16_t* to, uint32_t* room) const { return CopyWString(m_fileSizeSite, to, room); }
    void SetID(uint32_t id) { m_id = id; }
    void SetPort(uint32_t port) { m_port = port; }
    void SetName(const CQuvStringW& text) { m_name = text; }
    void SetDescription(const CQuvStringW& text) { m_description = text; }
    void SetLearnMoreUrl(const CQuvStringW& text) { m_learnMoreUrl = text; }

    CQuvStringW city;
    CQuvStringW state;
    CQuvStringW shippingCity;

private:
    uint32_t m_id = 0;
    uint32_t m_port = 0;
    CQuvStringW m_name;
    CQuvStringW m_description;
    CQuvStringW m_learnMoreUrl;
    CQuvStringW m_fileSizeSite;
    CQuvStringW m_fileSizeUrl;
    CQuvStringW m_uploadSite;
    CQuvStringW m_uploadUrl;
};

// A catalogue section with its products, reachable by number or by code. Its list holds
// references, so a product stays while the section or a caller keeps it.
class CCatalog : public OprObject<ICatalog> {
public:
    uint32_t GetID() override { return m_id; }
    Result GetCode(char16_t* to, uint32_t* room) override { return CopyWString(m_code, to, room); }
    Result GetDesc(char16_t* to, uint32_t* room) override { return CopyWString(m_description, to, room); }
    Result GetProductList(IOurList** list) override { return HandOut<IOurList>(m_products, list); }
    Result GetSort(char16_t* to, uint32_t* room) override { return CopyWString(m_sort, to, room); }

    void SetID(uint32_t id) { m_id = id; }
    void SetCode(const CQuvStringW& text) { m_code = text; }
    void SetDesc(const CQuvStringW& text) { m_description = text; }
    void SetSort(const CQuvStringW& text) { m_sort = text; }
    // Adds at the end without looking for a product of the same id; the caller has to do that
    // before.
    int32_t AddProduct(CProduct* product) { return m_products->PushBack(product); }
    // Answers 1 for a match in any ASCII letter case and 0 for null.
    int32_t IsSameCode(const char16_t* code) const;
    // Borrowed like CProduct::variants(), and valid only while this record lives.
    COurList* products() const { return m_products; }

private:
    uint32_t m_id = 0;
    CQuvStringW m_code;
    CQuvStringW m_description;
    CQuvStringW m_sort;
    // Made together with the record, so GetProductList works before the first product is added.
    const CKVAutoPtr<COurList> m_products = MakeOpr<COurList>();
};

// A cover's colour and material under a text id.
class CCover : public OprObject<ICover> {
public:
    Result GetID(char16_t* to, uint32_t* room) override { return CopyWString(m_id, to, room); }
    Result GetColor(char16_t* to, uint32_t* room) override { return CopyWString(m_colour, to, room); }
    Result GetMaterial(char16_t* to, uint32_t* room) override { return CopyWString(m_material, to, room); }

    // Ignores ASCII letter case, as CResource::hasId does: "ab1" finds "AB1".
    bool hasId(const char16_t* id) const { return quv_wcscmpi(m_id, id) == 0; }
    void SetID(const CQuvStringW& id) { m_id = id; }
    void SetColor(const CQuvStringW& text) { m_colour = text; }
    void SetMaterial(const CQuvStringW& text) { m_material = text; }

private:
    CQuvStringW m_id;
    CQuvStringW m_colour;
    CQuvStringW m_material;
};

// Wraps a single address as an object, because COurList can hold only reference-counted items.
class CExtendRes : public OprObject<IExtendRes> {
public:
    Result GetUrl(char16_t* to, uint32_t* room) override { return CopyWString(m_url, to, room); }

    void SetUrl(const CQuvStringW& url) { m_url = url; }

private:
    CQuvStringW m_url;
};

// An extension with its name, icon, page text and a list of resources. COPRSetting::CreateExtend
// makes and fills these.
class CExtend : public OprObject<IExtend> {
public:
    uint32_t GetID() override { return m_id; }
    Result GetName(char16_t* to, uint32_t* room) override { return CopyWString(m_name, to, room); }
    Result GetIcon(char16_t* to, uint32_t* room) override { return CopyWString(m_icon, to, room); }
    Result GetHtml(char16_t* to, uint32_t* room) override { return CopyWString(m_html, to, room); }
    Result GetResList(IOurList** list) override { return HandOut<IOurList>(m_resources, list); }

    void SetID(uint32_t id) { m_id = id; }
    void SetName(const CQuvStringW& text) { m_name = text; }
    void SetIcon(const CQuvStringW& text) { m_icon = text; }
    void SetHtml(const CQuvStringW& text) { m_html = text; }
    // From the attribute "value"; 0 when that is empty.
    int32_t CreateRes(const CPubXmlNode& node);

private:
    uint32_t m_id = 0;
    CQuvStringW m_name;
    CQuvStringW m_icon;
    CQuvStringW m_html;
    // Grows by one CExtendRes for each successful CreateRes.
    const CKVAutoPtr<COurList> m_resources = MakeOpr<COurList>();
};

}  // namespace OrderProducts
