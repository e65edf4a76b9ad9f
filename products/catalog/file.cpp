// How a catalogue file becomes records.

#include <algorithm>

#include "products/catalog/object.h"
#include "products/xml.h"

namespace OrderProducts {

namespace {

// The record of a list that fits; a load never looks.
template <class Record, class Fits>
CKVAutoPtr<Record> findOrAdd(COurList* list, bool mayExist, Fits fits) {
    CKVAutoPtr<Record> record;
    // A load starts from cleared lists, so two elements with the same id become two records there.
    // In a merge the second one finds the first and overwrites it.
    if (mayExist) record = FindRecord<Record>(list, fits);
    if (record) return record;
    record = MakeOpr<Record>();
    // The record joins the list before it has an id. The caller has to set it, or the next look-up
    // will not find the record.
    list->PushBack(record);
    return record;
}

}  // namespace

// --- Whole files

Result CProductCatalog::Init(const char16_t* path) {
    const auto configuration = config();
    if (!configuration) return kOprFailed;
    CQuvStringW file(path);
    // Only a null path asks the configuration for one; merge, by contrast, refuses a null path.
    if (!path) configuration->GetStoreCatalogFile(file);
    CPubXmlParser parser;
    parser.Open(file);
    return Init(parser.GetRootNode());
}

// Replaces everything: the lists and styles are emptied before reading, so after a failure the old
// records are gone and those read so far remain.
Result CProductCatalog::Init(const CPubXmlNode& root) {
    if (!config()) return kOprFailed;
    for (COurList* list : {m_vendors.get(), m_regions.get(), m_catalogs.get(), m_covers.get(), m_resources.get(),
                           m_specialProducts.get(), m_tagCatalogs.get()})
        list->Clear();
    m_styles.clear();
    IdList ids;
    CQuvStringW retailerCode;
    const int32_t sections = read(root, Mode::kLoad, ids, retailerCode);
    // A file that lacks a section still sets the retailer id here, although the answer is
    // kOprFailed. A merge takes the id over only from a complete file.
    if (sections != kRefused) m_retailerId = retailerCode;
    return sections == kComplete ? kOprOk : kOprFailed;
}

// Both merge into the existing records. An update also reads the settings, renews the special
// products and marks what the file no longer lists as gone. An append does none of this, and it
// leaves a state of 1 and the venderskuid of products alone.
Result CProductCatalog::Update(const char16_t* path) { return merge(path, Mode::kUpdate); }
Result CProductCatalog::AppendCatalog(const char16_t* path) { return merge(path, Mode::kAppend); }

Result CProductCatalog::merge(const char16_t* path, Mode mode) {
    if (!config() || !path) return kOprFailed;
    // Held from parsing to the last status change, so whoever takes the same lock does not meet a
    // half-merged catalogue.
    const CLockCri guard(m_cri.GetCri());
    CPubXmlParser parser;
    parser.Open(path);
    IdList ids;
    CQuvStringW retailerCode;
    // Records change in place while the file is read. If it is refused or incomplete, what was
    // merged up to then stays, but the retailer id and the marking of absent products are skipped.
    if (read(parser.GetRootNode(), mode, ids, retailerCode) != kComplete) return kOprFailed;
    m_retailerId = retailerCode;
    // Needs the ids of the whole file: with a partial list, products that were merely not reached
    // yet would be marked as gone.
    if (mode == Mode::kUpdate) CheckDeletedProduct(ids);
    return kOprOk;
}

// Products and variants share one list of ids, as in the file.
void CProductCatalog::CheckDeletedProduct(const IdList& ids) {
    // One sort of a private copy lets every check below be a binary search, and the caller's list
    // keeps its order.
    IdList sorted(ids);
    std::sort(sorted.begin(), sorted.end());
    const auto isListed = [&](uint32_t id) { return std::binary_search(sorted.begin(), sorted.end(), id); };
    // FindRecord serves as a loop here: the callbacks return false, so no record counts as found
    // and the walk goes on to the end.
    FindRecord<CCatalog>(m_catalogs, [&](CCatalog& catalog) {
        FindRecord<CProduct>(catalog.products(), [&](CProduct& product) {
            const bool isKept = isListed(product.GetID());
            // Absent products are marked, not removed, and keep their place in the list.
            if (!isKept) product.SetStatus(kProductGone);
            FindRecord<CSubProduct>(product.variants(), [&](CSubProduct& variant) {
                // A variant goes with its product, even when its own id is listed. With ids 10 and
                // 21, product 10 stays and its variant 11 is marked, while product 20 is marked
                // and takes its variant 21 along.
                if (!isKept || !isListed(variant.GetID())) variant.SetStatus(kProductGone);
                return false;
            });
            return false;
        });
        return false;
    });
}

// Names the same three sections that read counts. Covers, resources, styles and special products
// may be absent.
bool CProductCatalog::HasAllSections(const CPubXmlNode& root) {
    for (const char16_t* section : {u"vendors", u"setting", u"catalogs"})
        if (!ChildNamed(root, section).IsValid()) return false;
    return true;
}

// Looks only for the presence of the sections and touches no records, so a file can be tried
// before it is merged.
Result CProductCatalog::CheckCatalogFile(const char16_t* path) {
    CPubXmlParser parser;
    return path && parser.Open(path) && HasAllSections(parser.GetRootNode()) ? kOprOk : kOprFailed;
}

// The code is written only once the file has opened and has a setting element; on failure the
// caller's text stays.
Result CProductCatalog::CheckRetailerID(const char16_t* path, CQuvStringW& code) {
    CPubXmlParser parser;
    if (!parser.Open(path)) return kOprFailed;
    const CPubXmlNode setting = ChildNamed(parser.GetRootNode(), u"setting");
    if (!setting.IsValid()) return kOprFailed;
    code = ContentText(ChildNamed(setting, u"retailercode"));
    return kOprOk;
}

// Looks at the first vendor only; -1 means that there is none.
int32_t CProductCatalog::CheckFileVendorID(const char16_t* path) {
    CPubXmlParser parser;
    parser.Open(path);
    const CPubXmlNode vendor = ChildNamed(ChildNamed(parser.GetRootNode(), u"vendors"), u"vendor");
    return vendor.IsValid() ? static_cast<int32_t>(AttributeNumber(vendor, u"id")) : -1;
}

// Returns how many of vendors, setting and catalogs are present, or kRefused as soon as an element
// is refused. A file with vendors and catalogs but no setting gives 2. The callers compare the
// count with kComplete, so a missing section does not stop the reading; it only shows in the
// answer.
int32_t CProductCatalog::read(const CPubXmlNode& root, Mode mode, IdList& ids, CQuvStringW& retailerCode) {
    int32_t sections = 0;
    const CPubXmlNode vendors = ChildNamed(root, u"vendors");
    if (!EachChildNamed(vendors, u"vendor", [&](const CPubXmlNode& node) { return CreateVendor(node, mode); }))
        return kRefused;
    sections += vendors.IsValid();
    if (!EachChildNamed(ChildNamed(root, u"covers"), u"cover",
                        [&](const CPubXmlNode& node) { return CreateCover(node, mode); }))
        return kRefused;
    if (!EachChildNamed(ChildNamed(root, u"resources"), u"resource",
                        [&](const CPubXmlNode& node) { return CreateResource(node, mode); }))
        return kRefused;

    const CPubXmlNode setting = ChildNamed(root, u"setting");
    sections += setting.IsValid();
    // Read in every mode, but only handed out: the caller decides by the result whether it becomes
    // m_retailerId.
    retailerCode = ContentText(ChildNamed(setting, u"retailercode"));
    // An append leaves the settings as they are. Read is told whether it works on an update or on
    // a fresh load.
    if (mode != Mode::kAppend)
        for (CPubXmlNode child = setting.GetChild(); child.IsValid(); child = child.NextSibling())
            m_setting->Read(child, mode == Mode::kUpdate);

    const CPubXmlNode catalogs = ChildNamed(root, u"catalogs");
    if (!EachChildNamed(catalogs, u"catalog", [&](const CPubXmlNode& node) { return CreateCatalog(node, mode, ids); }))
        return kRefused;
    sections += catalogs.IsValid();

    // Styles cannot fail a file: the callback returns true even when readStyle skips the element.
    EachChildNamed(ChildNamed(root, u"StyleResources"), u"StyleResource", [&](const CPubXmlNode& node) {
        readStyle(node);
        return true;
    });

    const CPubXmlNode special = ChildNamed(root, u"SpecialProducts");
    // An update with this section replaces the whole list; without it, the old list stays. An
    // append adds to the list, and a load has already emptied it.
    if (special.IsValid() && mode != Mode::kAppend) m_specialProducts->Clear();
    if (!EachChildNamed(special, u"productid", [&](const CPubXmlNode& node) { return CreateSpecProd(node, mode); }))
        return kRefused;
    return sections;
}

// --- Elements

bool CProductCatalog::CreateVendor(const CPubXmlNode& node, Mode mode) {
    const XmlAttributes attributes(node);
    constexpr uint32_t kHttps = 443;
    const uint32_t id = attributes.number(u"id");
    const auto vendor =
        findOrAdd<CVendor>(m_vendors, mode != Mode::kLoad, [id](CVendor& one) { return one.GetID() == id; });
    vendor->SetID(id);
    vendor->SetName(attributes.text(u"name"));
    // Name and port are set each time, so an update without a Port goes back to 443 whatever was
    // stored before. The texts below change only when the file has them.
    vendor->SetPort(attributes.has(u"Port") ? attributes.number(u"Port") : kHttps);
    if (const CPubXmlNode child = ChildNamed(node, u"desc"); child.IsValid())
        vendor->SetDescription(ContentText(child));
    if (const CPubXmlNode child = ChildNamed(node, u"learnmoreurl"); child.IsValid())
        vendor->SetLearnMoreUrl(ContentText(child));
    // An empty value counts as not given, so a merge cannot clear these four texts.
    const auto keepUnlessNamed = [&attributes](const char16_t* name, CQuvStringW& text) {
        const CQuvStringW value = attributes.text(name);
        if (!value.IsEmpty()) text = value;
    };
    keepUnlessNamed(u"City", vendor->city);
    keepUnlessNamed(u"State", vendor->state);
    keepUnlessNamed(u"ShippingCity", vendor->shippingCity);
    return true;
}

bool CProductCatalog::CreateCover(const CPubXmlNode& node, Mode mode) {
    const XmlAttributes attributes(node);
    const CQuvStringW id = attributes.text(u"id");
    // Cover ids are texts, and hasId does the comparing, as it does in GetCoverByID. The same
    // holds for resources.
    const auto cover = findOrAdd<CCover>(m_covers, mode != Mode::kLoad, [&](CCover& one) { return one.hasId(id); });
    cover->SetID(id);
    cover->SetColor(attributes.text(u"color"));
    cover->SetMaterial(attributes.text(u"material"));
    return true;
}

bool CProductCatalog::CreateResource(const CPubXmlNode& node, Mode mode) {
    const XmlAttributes attributes(node);
    const CQuvStringW id = attributes.text(u"id");
    const auto resource =
        findOrAdd<CResource>(m_resources, mode != Mode::kLoad, [&](CResource& one) { return one.hasId(id); });
    resource->SetID(id);
    resource->SetDesc(attributes.text(u"desc"));
    return true;
}

bool CProductCatalog::CreateCatalog(const CPubXmlNode& node, Mode mode, IdList& ids) {
    const XmlAttributes attributes(node);
    const uint32_t id = attributes.number(u"id");
    // The catalogue is in m_catalogs before its products are read, so the search in CreateProduct
    // also reaches the products that this element has just added.
    const auto catalog =
        findOrAdd<CCatalog>(m_catalogs, mode != Mode::kLoad, [id](CCatalog& one) { return one.GetID() == id; });
    catalog->SetID(id);
    catalog->SetDesc(attributes.text(u"desc"));
    catalog->SetCode(attributes.text(u"code"));
    catalog->SetSort(attributes.text(u"sort"));
    return EachChildNamed(node, u"product",
                          [&](const CPubXmlNode& product) { return CreateProduct(*catalog, product, mode, ids); });
}

bool CProductCatalog::CreateProduct(CCatalog& catalog, const CPubXmlNode& node, Mode mode, IdList& ids) {
    const XmlAttributes attributes(node);
    const uint32_t id = attributes.number(u"id");
    CKVAutoPtr<CProduct> product;
    // The search covers all catalogues, not just the one being read. If product 7 is known in
    // catalogue 1 and the file lists it under catalogue 2, it gets its new values but stays in
    // catalogue 1.
    if (mode != Mode::kLoad) {
        // A product stays in the catalogue that has it. Variants have ids of their own kind: one that equals this id
        // says nothing about its product.
        FindRecord<CCatalog>(m_catalogs, [&](CCatalog& one) {
            product = FindRecord<CProduct>(one.products(), [id](CProduct& each) { return each.GetID() == id; });
            return product != nullptr;
        });
        // The id is noted whether the product is known or new, since CheckDeletedProduct marks
        // every product whose id is not here.
        ids.push_back(id);
    }
    // Noted before the product is made, because afterwards the pointer no longer tells a new
    // product from a known one.
    const bool isNew = !product;
    if (isNew) {
        product = MakeOpr<CProduct>(m_owner);
        catalog.AddProduct(product);
    }
    // A load leaves the status as MakeOpr created it; added and kept have a meaning only against
    // an earlier catalogue.
    if (mode != Mode::kLoad) product->SetStatus(isNew ? kProductAdded : kProductKept);

    product->SetID(id);
    product->SetVendorID(attributes.number(u"vid"));
    product->SetPageID(attributes.number(u"pageid"));
    product->SetPageMin(attributes.number(u"pagemin"));
    product->SetPageMax(attributes.number(u"pagemax"));
    product->SetOrderMin(attributes.number(u"ordernumber"));
    product->SetOrderIncrement(attributes.number(u"increment"));
    product->SetOrderCount(attributes.number(u"OrderCount"));
    product->SetFavor(attributes.number(u"isFavorite"));
    product->SetPromoMsg(attributes.text(u"promomsg"));
    // An append does not overwrite a state of 1: with Status 0 in the file, the product keeps its
    // 1. An update or a load takes the file's value.
    if (mode != Mode::kAppend || product->GetState() != 1) product->SetState(attributes.number(u"Status"));
    product->SetPrice(attributes.text(u"price"));
    product->SetOriginalPrice(attributes.text(u"OriginalPrice"));
    product->SetName(attributes.text(u"name"));
    product->SetProductTime(attributes.text(u"productiontime"));
    product->SetProductTime2(attributes.text(u"productiontime2"));
    product->SetProductType(attributes.text(u"type"));
    if (mode != Mode::kAppend) product->SetVenderSkuid(attributes.text(u"venderskuid"));
    if (const CPubXmlNode child = ChildNamed(node, u"desc"); child.IsValid())
        product->SetDescription(ContentText(child));
    // The inner XML is kept as markup and not read into fields. Without the element, an earlier
    // text stays, as with the description.
    if (const CPubXmlNode child = ChildNamed(node, u"spec"); child.IsValid()) {
        CQuvStringW markup;
        child.GetSubDoc(markup);
        product->SetSpecialProperties(markup);
    }

    const CPubXmlNode colours = ChildNamed(node, u"covercolors");
    // A product without cover colours has its own picture list. Otherwise the pictures come with
    // the variants, and the product's own PicList is not read.
    if (!colours.IsValid()) {
        product->SetPicListUrl(ChildNamed(node, u"PicList"));
        return true;
    }
    return EachChildNamed(colours, u"covercolor", [&](const CPubXmlNode& colour) {
        const uint32_t variant = CreateSubProduct(*product, colour, mode);
        if (mode != Mode::kLoad) ids.push_back(variant);
        // An id of 0 refuses the variant. The false travels up through CreateProduct and
        // CreateCatalog to read, which then answers kRefused for the whole file.
        return variant != 0;
    });
}

// Gives back the variant's id, not a result code. CreateProduct must have set the product's id and
// prices before, because the variant copies them.
Result CProductCatalog::CreateSubProduct(CProduct& product, const CPubXmlNode& node, Mode mode) {
    const XmlAttributes attributes(node);
    const uint32_t id = attributes.number(u"ProductId");
    // findOrAdd does not say whether it added a record, so the count does: 2 before and 3 after
    // means added, 2 and 2 means kept.
    const uint32_t known = product.variants()->GetItemCount();
    const auto variant = findOrAdd<CSubProduct>(product.variants(), mode != Mode::kLoad,
                                                [id](CSubProduct& one) { return one.GetID() == id; });
    if (mode != Mode::kLoad)
        variant->SetStatus(product.variants()->GetItemCount() > known ? kProductAdded : kProductKept);
    variant->SetID(id);
    variant->SetParentID(product.GetID());
    variant->SetColorID(attributes.text(u"id"));
    // Only a missing attribute falls back to the product's price; one that is present but empty is
    // taken as it is. An update without the attribute thus gives the variant the product's current
    // price, not its own earlier one.
    variant->SetPrice(attributes.has(u"price") ? attributes.text(u"price") : CQuvStringW(product.price()));
    variant->SetOriginalPrice(attributes.has(u"OriginalPrice") ? attributes.text(u"OriginalPrice")
                                                               : CQuvStringW(product.originalPrice()));
    if (mode != Mode::kAppend || variant->GetState() != 1) variant->SetState(attributes.number(u"Status"));
    variant->SetPicListUrl(ChildNamed(node, u"PicList"));
    return id;
}

bool CProductCatalog::CreateSpecProd(const CPubXmlNode& node, Mode mode) {
    const XmlAttributes attributes(node);
    // The id is the element's content here, not an attribute as with the other records.
    const uint32_t id = ContentNumber(node);
    const auto product = findOrAdd<CSpecProd>(m_specialProducts, mode != Mode::kLoad,
                                              [id](CSpecProd& one) { return one.GetID() == id; });
    product->id = id;
    product->contentsList = attributes.text(u"contentslist");
    // The list is kept twice, as a field and as a property; both have to change together.
    product->SetPropBuff(u"contentslist", product->contentsList);
    product->SetTagflag(attributes.number(u"tagflag"));
    product->SetPropBuff(u"subtagflag", attributes.text(u"subtagflag"));
    return true;
}

void CProductCatalog::readStyle(const CPubXmlNode& node) {
    const XmlAttributes attributes(node);
    const CQuvStringW code = attributes.text(u"code");
    // The code names a folder.
    if (code.IsEmpty() || !IsPathPart(code)) return;
    // Each element makes a new style; nothing is taken over from an earlier one with the same
    // code.
    const auto style = std::make_shared<CStyleResource>();
    style->code = code;
    style->version = attributes.number(u"version");
    style->catalog = attributes.number(u"CatalogID");
    if (const auto configuration = config()) style->rootFolder = configuration->resourceFolder;
    // The order fixes the index: addresses[0] holds the small pictures and addresses[1] the
    // others.
    const char16_t* const lists[] = {u"PicListSmall", u"PicList"};
    for (int i = 0; i < 2; ++i) {
        EachChildNamed(ChildNamed(node, lists[i]), u"image", [&](const CPubXmlNode& image) {
            style->addresses[i].push_back(ContentText(image));
            return true;
        });
    }
    // Comes after the code, the root folder and both address lists are filled, since it takes no
    // arguments and has only the style itself to work from.
    style->MakeDstFilePath();
    UpdateStyleResource(style);
}

}  // namespace OrderProducts
