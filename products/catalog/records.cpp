/*
 * Fills in the records' larger methods: list upkeep, bounded texts, the price after discount and
 * the way from a product back to its catalogue. A product holds only a shared OwnerLink, so each
 * demo request first asks the link for a counted reference and fails with kOprFailed when there is
 * none. The product's lock covers its discount and demo callback, and it is released before the
 * catalogue or the application is called.
 */
#include "products/catalog/records.h"

#include <algorithm>

#include "foundation/wide_string.h"
#include "products/catalog/object.h"
#include "products/xml.h"

namespace OrderProducts {

// Swaps both pointers under one lock, so a reader never meets a half-written pointer. No reference
// is taken or released here.
void OwnerLink::set(CProductCatalog* catalog, CGlobalConfig* config) {
    const std::lock_guard guard(m_lock);
    m_catalog = catalog;
    m_config = config;
}

// The counted reference is taken while the lock is held. A cut on another thread must wait for it,
// so the object can't go away between reading the pointer and counting it.
CKVAutoPtr<CProductCatalog> OwnerLink::catalog() const {
    const std::lock_guard guard(m_lock);
    CKVAutoPtr<CProductCatalog> held;
    held = m_catalog;
    return held;
}

CKVAutoPtr<CGlobalConfig> OwnerLink::config() const {
    const std::lock_guard guard(m_lock);
    CKVAutoPtr<CGlobalConfig> held;
    held = m_config;
    return held;
}

// --- Lists

int32_t COurList::PushBack(IOprUnknown* item) {
    if (!item) return 0;
    m_items.emplace_back() = item;
    return 1;
}

// Appends the items of the other list, not the list itself. GetItem already hands over a
// reference, so Attach takes it without counting again; an assignment would leave one too many. If
// an item comes back null the answer is 0, and those appended before it stay.
int32_t COurList::PushBack(IOurList* list) {
    if (!list) return 0;
    const uint32_t count = list->GetItemCount();
    for (uint32_t i = 0; i < count; ++i) {
        IOprUnknown* item = nullptr;
        list->GetItem(i, &item);
        if (!item) return 0;
        m_items.emplace_back().Attach(item);
    }
    return 1;
}

int32_t COurList::Clear() {
    m_items.clear();
    return 1;
}

// Compares pointers, not ids, and drops only the first match. An item that is not in the list also
// answers 1.
int32_t COurList::RemoveItem(IOprUnknown* item) {
    const auto found = std::find(m_items.begin(), m_items.end(), item);
    if (found != m_items.end()) m_items.erase(found);
    return 1;
}

int32_t COurList::RemoveItem(uint32_t index) {
    if (index >= m_items.size()) return 0;
    m_items.erase(m_items.begin() + index);
    return 1;
}

// A known name keeps its place and only its value changes, so each name stands in the list once.
void PropertyList::set(const char16_t* name, const char16_t* value) {
    for (Property& property : m_properties) {
        if (!(property.name == name)) continue;
        property.value = value;
        return;
    }
    m_properties.push_back({CQuvStringW(name), CQuvStringW(value)});
}

Result PropertyList::copy(const char16_t* name, char16_t* buffer, uint32_t* capacity) const {
    for (const Property& property : m_properties)
        if (property.name == name) return CopyWString(property.value, buffer, capacity);
    return kOprFailed;
}

bool FixedText::set(const CQuvStringW& text) {
    constexpr int32_t kUnits = 260;
    if (text.GetLength() >= kUnits) return false;
    m_text = text;
    return true;
}

void PictureAddresses::add(const CQuvStringW& address) {
    if (std::find(m_addresses.begin(), m_addresses.end(), address) == m_addresses.end()) m_addresses.push_back(address);
}

void PictureAddresses::addAll(const CPubXmlNode& list) {
    EachChildNamed(list, u"image", [this](const CPubXmlNode& image) {
        add(ContentText(image));
        return true;
    });
}

// --- Products

namespace {

// Serves getters and setters alike. A getter given a null pointer answers kOprFailed, while the
// setters pass the address of a member and so succeed.
template <class Value>
Result store(Value value, Value* out) {
    if (!out) return kOprFailed;
    *out = value;
    return kOprOk;
}

}  // namespace

Result CSubProduct::GetStatus(EProductStatus* status) { return store(m_status, status); }
Result CSubProduct::SetStatus(EProductStatus status) { return store(status, &m_status); }
Result CProduct::GetStatus(EProductStatus* status) { return store(m_status, status); }
Result CProduct::SetStatus(EProductStatus status) { return store(status, &m_status); }
Result CProduct::GetResStatus(EProductStatus* status) { return store(m_resourceStatus, status); }
Result CProduct::SetResStatus(EProductStatus status) { return store(status, &m_resourceStatus); }
Result CProduct::GetResRetailerSpecial(int32_t* isSpecial) { return store(m_isRetailerSpecial, isSpecial); }
Result CProduct::SetResRetailerSpecial(int32_t isSpecial) { return store(isSpecial, &m_isRetailerSpecial); }

// Without a discount the catalogue's text goes out untouched. With one, both texts are read as
// numbers and the difference is written with two decimals: price 10 and discount 2.5 give 7.50.
// The lock keeps the discount from changing between the test and the sum.
Result CProduct::GetPrice(char16_t* to, uint32_t* room) {
    const std::lock_guard guard(m_lock);
    if (!*m_discount) return CopyWString(m_price, to, room);
    return CopyWString(MWFormat(u"%0.2f", quv_wcstod(m_price) - quv_wcstod(m_discount)), to, room);
}

// An empty text takes the discount away again. Null, or a text of 260 units or more, answers
// kOprFailed and leaves the earlier discount in force.
Result CProduct::SetUserDiscount(const char16_t* discount) {
    const std::lock_guard guard(m_lock);
    return discount && m_discount.set(discount) ? kOprOk : kOprFailed;
}

Result CProduct::GetSubProductByID(uint32_t id, ISubProduct** variant) {
    return HandOut(FindRecord<ISubProduct>(m_variants, [id](ISubProduct& one) { return one.GetID() == id; }).get(),
                   variant);
}

Result CProduct::GetDemoSmallFileList(const char16_t* style, uint32_t catalogId, char16_t* to, uint32_t* room,
                                      uint32_t) {
    const auto catalog = m_owner ? m_owner->catalog() : CKVAutoPtr<CProductCatalog>();
    return catalog ? catalog->GetSmallFileList(style, catalogId, to, room) : kOprFailed;
}

Result CProduct::GetDemoFileList(const char16_t* style, uint32_t catalogId, char16_t* to, uint32_t* room, uint32_t) {
    const auto catalog = m_owner ? m_owner->catalog() : CKVAutoPtr<CProductCatalog>();
    return catalog ? catalog->GetLargeFileList(style, catalogId, to, room) : kOprFailed;
}

// The product keeps its own copy for DownloadPicList, even when the catalogue can't be reached and
// the answer is kOprFailed. The inner block ends the lock first, so the product's lock is not held
// during the catalogue's call.
Result CProduct::SetDemoCallBack(DemoCallback callback, void* user) {
    {
        const std::lock_guard guard(m_lock);
        m_demoCallback = callback;
        m_demoUser = user;
    }
    const auto catalog = m_owner ? m_owner->catalog() : CKVAutoPtr<CProductCatalog>();
    return catalog ? catalog->SetDemoCallBack(callback, user) : kOprFailed;
}

Result CProduct::DownloadPicList(const char16_t*, const char16_t* folder) {
    m_pictureFolder = folder;
    m_pictureFolder += u"/PicList";
    MyFolderCreate(m_pictureFolder);
    std::unique_lock guard(m_lock);
    const DemoCallback callback = m_demoCallback;
    void* const user = m_demoUser;
    // The callback runs without the lock, so it may call SetDemoCallBack or GetPrice on this
    // product; with the lock held that would deadlock, as std::mutex is not recursive.
    guard.unlock();
    if (!callback) return kOprOk;
    int32_t index = 0;
    for (const CQuvStringW& address : m_pictures.all()) {
        if (quv_wcschr(address, u'/')) {
            CQuvStringW path(m_pictureFolder);
            path += PictureName(address);
            callback(1, m_id, index, path, 1, user);
        }
        // Counts skipped addresses too, so the index is the position in the picture list. Of three
        // addresses with no slash in the second, the callback gets 0 and 2.
        ++index;
    }
    return kOprOk;
}

// Ignores ASCII letter case. A null code matches nothing.
int32_t CCatalog::IsSameCode(const char16_t* code) const { return code && quv_wcscmpi(m_code, code) == 0; }

// An empty address adds no resource. The list takes its own reference, which keeps the new
// resource alive after the local pointer ends.
int32_t CExtend::CreateRes(const CPubXmlNode& node) {
    const CQuvStringW address = AttributeText(node, u"value");
    if (address.IsEmpty()) return 0;
    const auto resource = MakeOpr<CExtendRes>();
    resource->SetUrl(address);
    return m_resources->PushBack(resource);
}

}  // namespace OrderProducts
