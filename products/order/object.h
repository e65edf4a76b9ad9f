/*
 * Presents a catalogue record, seen as the product or as one of its variants, through the order
 * product interface. Overloads without an id forward to those with one, passing the variant chosen
 * at construction. Measures and style details come from a property document that is parsed at the
 * first question and kept unchanged. The record and the variant id are set by the constructor, and
 * no method here replaces them.
 */
#pragma once

#include <memory>
#include <mutex>

#include "products/catalog/catalog.h"
#include "products/order/document.h"
#include "products/order/order_product.h"

namespace Rovenqua {

// A catalogue record, or one of its colour variants, with what its property document says.
class COrderProduct : public KvObject<IOrderProduct> {
public:
    // The record may be null. Variant 0 is the product itself.
    COrderProduct(OrderProducts::IProduct* product, uint32_t variant) : m_variant(variant) { m_product = product; }

    // The three overloads look up the same property and differ in how they deliver it: as text,
    // whole number or floating number. They return 1 when the property exists and the required
    // output pointer is not null.
    int32_t GetProp(const char16_t* name, char16_t* buffer, uint32_t* capacity) override;
    int32_t GetProp(const char16_t* name, uint32_t* value) override;
    int32_t GetProp(const char16_t* name, double* value) override;
    // Converts from the document's unit, which GetProp does not: "25.4" in a millimetre document
    // is 25.4 there and 1 here.
    int32_t GetInchProp(const char16_t* name, double* inches) override;

    // A variant answers with its own id, and 0 is left when there is neither variant nor record.
    uint32_t GetID() override { return m_variant ? m_variant : GetParentID(); }
    int32_t GetName(char16_t* buffer, uint32_t* capacity) override;
    int32_t GetDescription(char16_t* buffer, uint32_t* capacity) override;
    // Passes the chosen variant on; a variant without a price of its own shows the product's.
    double GetPrice(char16_t* display) override { return GetPrice(m_variant, display); }
    double GetOriPrice(char16_t* display) override { return GetOriPrice(m_variant, display); }
    int32_t GetMaxPageNum() override;
    int32_t GetMinPageNum() override;
    int32_t GetProductType(char16_t* catalogDescription, char16_t* catalogType, char16_t* productType,
                           uint32_t descriptionCapacity, uint32_t catalogCapacity, uint32_t typeCapacity) override;
    int32_t GetBookType() override;
    // The value is 300 unless the document has a DPI element; the display resolution below starts
    // at 200 in the same way.
    int32_t GetDPI() override { return document().dpi; }
    int32_t GetDisplayDPI() override { return document().displayDpi; }
    uint32_t GetMinQuality() override;
    uint32_t GetMinIncrement() override;
    int32_t GetUnit() override { return document().unit; }
    uint32_t GetPageID() override;
    int32_t GetType(char16_t* buffer, uint32_t* capacity) override;
    int32_t GetProductSubType() override;
    int32_t GetProductTime() override;
    int32_t GetProductTime2() override;
    int32_t IsPortrait() override;

    int32_t GetPageSize(ProjectEngine::tagDSIZE& size) override;
    int32_t GetBodySize(ProjectEngine::tagDSIZE& size) override;
    int32_t GetBodyBleedRect(ProjectEngine::tagDRECT& margins) override;
    int32_t GetCoverSize(ProjectEngine::tagDSIZE& size) override;
    // The page count matters here through the spine alone, so a product without one has the same
    // size for any count.
    int32_t GetWholeCoverSize(ProjectEngine::tagDSIZE& size, int32_t pages) override;
    int32_t GetInnerCoverColor(uint32_t& colour) override;
    int32_t GetCoverHoleRect(ProjectEngine::tagDRECT& rect) override;
    int32_t GetImageRect(ProjectEngine::tagDRECT& rect) override;
    // Fills the margins in either case and returns 1 when both are longer than kNoLength, so the
    // margins can be used without the result, as GetWholeCoverSize does.
    int32_t GetCoverBleedRect(ProjectEngine::tagDRECT& margins) override;
    // Grows with the number of sheets when the document gives a thickness per sheet; otherwise it
    // is the base width for any page count.
    double GetSpineWidth(int32_t pages) override { return document().spine(pages); }
    int32_t GetBanxiSize(ProjectEngine::tagDSIZE& size) override;
    // Like the other lengths read straight from a property, this is 0 both when the property is
    // missing and when the unit is unknown.
    double GetCutError() override { return document().inches(u"cuterror"); }
    double GetPaperThickness() override;

    int32_t GetPaperMaterial(char16_t* buffer, uint32_t* capacity) override {
        return GetProp(u"pagematerial", buffer, capacity);
    }
    int32_t IsPrintedCover() override;
    int32_t GetCoverType(char16_t* buffer, uint32_t* capacity) override {
        return GetProp(u"covertype", buffer, capacity);
    }
    int32_t GetCoverStyle(char16_t* buffer, uint32_t* capacity) override {
        return GetProp(u"CoverStyle", buffer, capacity);
    }
    int32_t GetBindingType(char16_t* buffer, uint32_t* capacity) override {
        return GetProp(u"bindingtype", buffer, capacity);
    }
    int32_t GetCoverCustomType() override;
    double GetBookBindingSize() override { return 0; }
    double GetBindingError() override { return document().inches(u"bindingerror"); }
    double GetCoverThickness() override { return document().inches(u"coverthickness"); }
    double GetSlotSize() override { return document().inches(u"slotsize"); }
    double GetGlueSize() override { return document().inches(u"gluesize"); }
    // The number is handed out as written in the property, 0 when it is missing, and is not
    // reduced to 0 or 1.
    uint32_t IsHeadPage() override { return number(u"headpage"); }
    uint32_t IsBoundAngle() override { return number(u"boundangle"); }

    // Catalogue type and variant list are asked for with this id, even when the object stands for
    // a variant.
    uint32_t GetParentID() override { return m_product ? m_product->GetID() : 0; }
    uint32_t GetSubProductList(uint32_t* ids, uint32_t capacity, uint32_t stateLimit) override;
    int32_t GetColorMaterial(char16_t* colour, char16_t* material, uint32_t colourCapacity,
                             uint32_t materialCapacity) override {
        return GetColorMaterial(m_variant, colour, material, colourCapacity, materialCapacity);
    }
    // Needs a variant: with variant 0 there is no colour id to name the file, and the result is 0.
    int32_t GetTexturePath(char16_t* buffer, uint32_t capacity, int32_t isSmall, int32_t fetchMode) override {
        return GetTexturePath(m_variant, buffer, capacity, isSmall, fetchMode);
    }
    int32_t GetTextureUrl(char16_t* server, char16_t* address, uint32_t serverCapacity,
                          uint32_t addressCapacity) override {
        return GetTextureUrl(m_variant, server, address, serverCapacity, addressCapacity);
    }
    int32_t GetResourceUrl(char16_t* server, char16_t* address, uint32_t serverCapacity,
                           uint32_t addressCapacity) override {
        // GetID gives the variant's id when there is one, so resources are addressed per variant
        // and not per parent product. GetResourcePath below does the same.
        return GetResourceUrl(GetID(), server, address, serverCapacity, addressCapacity);
    }
    int32_t GetResourcePath(char16_t* buffer, uint32_t capacity) override {
        return GetResourcePath(GetID(), buffer, capacity);
    }
    int32_t GetZipFilePath(char16_t* buffer, uint32_t capacity) override;
    int32_t GetFrontCover(char16_t* buffer, uint32_t capacity) override;
    int32_t GetBackCover(char16_t* buffer, uint32_t capacity) override;
    int32_t GetInnerCover(char16_t* buffer, uint32_t capacity) override;

    // Id 0 asks for the product's own price, whatever variant this object stands for. The display
    // buffer may be null when the number is enough.
    double GetPrice(uint32_t variant, char16_t* display) override;
    double GetOriPrice(uint32_t variant, char16_t* display) override;
    int32_t GetColorMaterial(uint32_t variant, char16_t* colour, char16_t* material, uint32_t colourCapacity,
                             uint32_t materialCapacity) override;
    int32_t GetTexturePath(uint32_t variant, char16_t* buffer, uint32_t capacity, int32_t isSmall,
                           int32_t fetchMode) override;
    int32_t GetTextureUrl(uint32_t variant, char16_t* server, char16_t* address, uint32_t serverCapacity,
                          uint32_t addressCapacity) override;
    // The id is used as given and is not looked up in the record, so it need not belong to this
    // product.
    int32_t GetResourceUrl(uint32_t product, char16_t* server, char16_t* address, uint32_t serverCapacity,
                           uint32_t addressCapacity) override;
    int32_t GetResourcePath(uint32_t product, char16_t* buffer, uint32_t capacity) override;

    uint32_t GetOrderCount() override { return m_product ? m_product->GetOrderCount() : 0; }
    uint32_t GetFavor() override { return m_product ? m_product->GetFavor() : 0; }
    int32_t GetDisCountDesc(char16_t* buffer, uint32_t* capacity) override;
    uint32_t GetPromoType() override { return number(u"Promotype"); }
    int32_t GetVendorCity(char16_t* buffer, uint32_t* capacity) override;
    // A variant whose state is 0 reports the state of the product.
    uint32_t GetState() override { return GetState(m_variant); }
    uint32_t GetState(uint32_t variant) override;
    int32_t GetCalendarColorUrl(char16_t* server, char16_t* texture, uint32_t serverCapacity,
                                uint32_t textureCapacity) override;
    int32_t GetCalendarColorPath(char16_t*, uint32_t, int32_t) override { return 1; }
    double GetCalendarBindingSize() override;
    int32_t IsNeedShowInnerPageNumber() override;
    int32_t SetUserDiscount(const char16_t* discount) override;
    int32_t GetVenderSkuid(char16_t* buffer, uint32_t* capacity) override;

    // No packed resources are kept here.
    virtual CQuvStringW GetZipFilePath() { return {}; }
    // Thumbnails beside the cover's texture; empty when that is not on this device.
    virtual CQuvStringW GetFrontCover() { return coverThumbnail(u"ThumbBook_HardFrontCover.png"); }
    virtual CQuvStringW GetBackCover() { return coverThumbnail(u"ThumbBook_HardBackCover.png"); }
    virtual CQuvStringW GetInnerCover() { return coverThumbnail(u"ThumbBook_HardInner.png"); }
    // Both overloads convert with this document's unit, so the same length gives different inches
    // for different products, and 0 when the unit is unknown.
    virtual double CoverttoInch(const char16_t* text) { return document().toInch(text); }
    virtual double CoverttoInch(double length) { return document().toInch(length); }

    int32_t GetColorID(uint32_t variant, char16_t* buffer, uint32_t* capacity);

private:
    // Property reads have to go through this method: m_document is null until the first call has
    // filled it.
    const PropertyDocument& document();
    // Gives 0 for a missing property, which the callers take as unspecified.
    uint32_t number(const char16_t* name);
    // The result is empty for id 0, for an unknown id and without a record, so it has to be tested
    // before use.
    CKVAutoPtr<OrderProducts::ISubProduct> variantRecord(uint32_t id);
    // Serves both price getters; the flag selects the original price in the variant and in the
    // product alike, so the fallback does not mix the two.
    double price(uint32_t variant, char16_t* display, bool isOriginal);
    CQuvStringW catalogType();
    // Empty unless the full-size texture is already on this device.
    CQuvStringW coverThumbnail(const char16_t* name);
    // The area is the beginning of the property names: "image" leads to "imagetop", "imageright"
    // and so on. The result is that of the emptiness test on rect.
    int32_t areaRect(const char16_t* area, ProjectEngine::tagDRECT& rect);

    // May be null, which is why the methods test it before use.
    CKVAutoPtr<OrderProducts::IProduct> m_product;
    // Fixed for the life of the object and not checked against the record at construction; an
    // unknown id shows up when variantRecord finds nothing.
    const uint32_t m_variant;
    // Guards the parsing alone. Because of it the object cannot be copied, and changes to the
    // record's properties after the first read are not seen.
    std::once_flag m_isRead;
    // Const, so that after the parsing, threads can read the document without a lock.
    std::unique_ptr<const PropertyDocument> m_document;
};

}  // namespace Rovenqua
