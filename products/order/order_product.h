#pragma once

// One product that can be ordered, as the book needs it: its sizes, binding, page limits, prices and pictures.
//
// All lengths are inches. Unless a line says otherwise, 1 is success and 0 failure, and outputs of a failure stay.
//
// Texts come back count-then-fill: the capacity is the buffer's size in units and receives the size that the text
// needs, terminator included. A null buffer only asks for that size. Buffers without a size of their own are for
// prices: 300 units hold any.
//
// Any thread may ask; books and the screen share one object.

#include <cstdint>

#include "foundation/geometry.h"
#include "foundation/unknown.h"

// How a book is bound and covered. Every type from the first to the last printed one has a cover in one piece.
enum BookType : int32_t {
    BOOK_UNKNOWN = 0,
    BOOK_CLASSIC_HARD = 1,
    BOOK_CLASSIC_WINDOW = 2,
    BOOK_CUSTOM_HARD_E = 3,  // a printed front before the boards of a hard cover
    BOOK_CUSTOM_HARD_F = 4,  // sides that are printed apart
    BOOK_THUMB_COPIES = 5,
    BOOK_CUSTOM_HARD = 50,
    BOOK_PERFECT = 51,
    BOOK_LAY_FLAT = 52,
    BOOK_PERFECT_WITHOUT_SPINE = 53,
    BOOK_OTHER = 99,
    BOOK_FIRST_PRINTED = BOOK_CUSTOM_HARD,
    BOOK_LAST_PRINTED = BOOK_OTHER - 1,
};

enum LengthUnit : int32_t { UNIT_OTHER = 0, UNIT_INCH = 1, UNIT_MILLIMETRE = 2, UNIT_CENTIMETRE = 3 };

namespace Rovenqua {

struct IOrderProduct : IKvUnknown {
    // Whatever the product's property document says, by name in any letter case. With a null buffer the text form
    // answers the length without terminator; it answers 1 also when the text did not fit.
    virtual int32_t GetProp(const char16_t* name, char16_t* buffer, uint32_t* capacity) = 0;
    virtual int32_t GetProp(const char16_t* name, uint32_t* value) = 0;
    virtual int32_t GetProp(const char16_t* name, double* value) = 0;
    virtual int32_t GetInchProp(const char16_t* name, double* inches) = 0;

    // The id that was asked for, also when it is that of a colour variant.
    virtual uint32_t GetID() = 0;
    virtual int32_t GetName(char16_t* buffer, uint32_t* capacity) = 0;
    virtual int32_t GetDescription(char16_t* buffer, uint32_t* capacity) = 0;
    // The number, and into the buffer the text with the currency's symbol.
    virtual double GetPrice(char16_t* display) = 0;
    virtual double GetOriPrice(char16_t* display) = 0;
    virtual int32_t GetMaxPageNum() = 0;
    virtual int32_t GetMinPageNum() = 0;
    virtual int32_t GetProductType(char16_t* catalogDescription, char16_t* catalogType, char16_t* productType,
                                   uint32_t descriptionCapacity, uint32_t catalogCapacity, uint32_t typeCapacity) = 0;
    // A BookType.
    virtual int32_t GetBookType() = 0;
    virtual int32_t GetDPI() = 0;
    virtual int32_t GetDisplayDPI() = 0;
    virtual uint32_t GetMinQuality() = 0;
    virtual uint32_t GetMinIncrement() = 0;
    // A LengthUnit.
    virtual int32_t GetUnit() = 0;
    // The product that prices one further page.
    virtual uint32_t GetPageID() = 0;
    virtual int32_t GetType(char16_t* buffer, uint32_t* capacity) = 0;
    virtual int32_t GetProductSubType() = 0;
    virtual int32_t GetProductTime() = 0;
    virtual int32_t GetProductTime2() = 0;
    virtual int32_t IsPortrait() = 0;

    virtual int32_t GetPageSize(ProjectEngine::tagDSIZE& size) = 0;
    virtual int32_t GetBodySize(ProjectEngine::tagDSIZE& size) = 0;
    virtual int32_t GetBodyBleedRect(ProjectEngine::tagDRECT& margins) = 0;
    // One panel.
    virtual int32_t GetCoverSize(ProjectEngine::tagDSIZE& size) = 0;
    // Both panels with spine, flaps and bleed, spread out.
    virtual int32_t GetWholeCoverSize(ProjectEngine::tagDSIZE& size, int32_t pages) = 0;
    virtual int32_t GetInnerCoverColor(uint32_t& colour) = 0;
    // These two answer 1 when the rectangle is empty. Without such an area it keeps what the caller put in.
    virtual int32_t GetCoverHoleRect(ProjectEngine::tagDRECT& rect) = 0;
    virtual int32_t GetImageRect(ProjectEngine::tagDRECT& rect) = 0;
    // 1 when there is bleed on all sides. The margins are written either way.
    virtual int32_t GetCoverBleedRect(ProjectEngine::tagDRECT& margins) = 0;
    virtual double GetSpineWidth(int32_t pages) = 0;
    virtual int32_t GetBanxiSize(ProjectEngine::tagDSIZE& size) = 0;
    virtual double GetCutError() = 0;
    virtual double GetPaperThickness() = 0;

    virtual int32_t GetPaperMaterial(char16_t* buffer, uint32_t* capacity) = 0;
    virtual int32_t IsPrintedCover() = 0;
    virtual int32_t GetCoverType(char16_t* buffer, uint32_t* capacity) = 0;
    virtual int32_t GetCoverStyle(char16_t* buffer, uint32_t* capacity) = 0;
    virtual int32_t GetBindingType(char16_t* buffer, uint32_t* capacity) = 0;
    virtual int32_t GetCoverCustomType() = 0;
    virtual double GetBookBindingSize() = 0;
    virtual double GetBindingError() = 0;
    virtual double GetCoverThickness() = 0;
    virtual double GetSlotSize() = 0;
    virtual double GetGlueSize() = 0;
    virtual uint32_t IsHeadPage() = 0;
    virtual uint32_t IsBoundAngle() = 0;

    // The catalogue's own product, also for a colour variant.
    virtual uint32_t GetParentID() = 0;
    virtual uint32_t GetSubProductList(uint32_t* ids, uint32_t capacity, uint32_t stateLimit) = 0;
    virtual int32_t GetColorMaterial(char16_t* colour, char16_t* material, uint32_t colourCapacity,
                                     uint32_t materialCapacity) = 0;
    virtual int32_t GetTexturePath(char16_t* buffer, uint32_t capacity, int32_t isSmall, int32_t fetchMode) = 0;
    virtual int32_t GetTextureUrl(char16_t* server, char16_t* address, uint32_t serverCapacity,
                                  uint32_t addressCapacity) = 0;
    virtual int32_t GetResourceUrl(char16_t* server, char16_t* address, uint32_t serverCapacity,
                                   uint32_t addressCapacity) = 0;
    virtual int32_t GetResourcePath(char16_t* buffer, uint32_t capacity) = 0;
    // These four answer 0 when the text fitted, also when it is empty.
    virtual int32_t GetZipFilePath(char16_t* buffer, uint32_t capacity) = 0;
    virtual int32_t GetFrontCover(char16_t* buffer, uint32_t capacity) = 0;
    virtual int32_t GetBackCover(char16_t* buffer, uint32_t capacity) = 0;
    virtual int32_t GetInnerCover(char16_t* buffer, uint32_t capacity) = 0;

    // The same for any colour variant of this product.
    virtual double GetPrice(uint32_t variant, char16_t* display) = 0;
    virtual double GetOriPrice(uint32_t variant, char16_t* display) = 0;
    virtual int32_t GetColorMaterial(uint32_t variant, char16_t* colour, char16_t* material, uint32_t colourCapacity,
                                     uint32_t materialCapacity) = 0;
    virtual int32_t GetTexturePath(uint32_t variant, char16_t* buffer, uint32_t capacity, int32_t isSmall,
                                   int32_t fetchMode) = 0;
    virtual int32_t GetTextureUrl(uint32_t variant, char16_t* server, char16_t* address, uint32_t serverCapacity,
                                  uint32_t addressCapacity) = 0;
    virtual int32_t GetResourceUrl(uint32_t product, char16_t* server, char16_t* address, uint32_t serverCapacity,
                                   uint32_t addressCapacity) = 0;
    virtual int32_t GetResourcePath(uint32_t product, char16_t* buffer, uint32_t capacity) = 0;

    virtual uint32_t GetOrderCount() = 0;
    virtual uint32_t GetFavor() = 0;
    // 0 when copied, 1 otherwise.
    virtual int32_t GetDisCountDesc(char16_t* buffer, uint32_t* capacity) = 0;
    virtual uint32_t GetPromoType() = 0;
    virtual int32_t GetVendorCity(char16_t* buffer, uint32_t* capacity) = 0;
    virtual uint32_t GetState() = 0;
    virtual uint32_t GetState(uint32_t variant) = 0;
    virtual int32_t GetCalendarColorUrl(char16_t* server, char16_t* texture, uint32_t serverCapacity,
                                        uint32_t textureCapacity) = 0;
    virtual int32_t GetCalendarColorPath(char16_t* buffer, uint32_t capacity, int32_t flag) = 0;
    virtual double GetCalendarBindingSize() = 0;
    virtual int32_t IsNeedShowInnerPageNumber() = 0;
    // Taken off the price from now on, for everybody who asks for this product. 0 when kept.
    virtual int32_t SetUserDiscount(const char16_t* discount) = 0;
    virtual int32_t GetVenderSkuid(char16_t* buffer, uint32_t* capacity) = 0;

protected:
    ~IOrderProduct() = default;
};

}  // namespace Rovenqua
