#include <gtest/gtest.h>

#include "products/catalog/records.h"
#include "products/order/object.h"
#include "testing/products.h"

using namespace OrderProducts;
using ProjectEngine::tagDRECT;
using ProjectEngine::tagDSIZE;
using Rovenqua::COrderProduct;

namespace {

constexpr double kClose = 0.00005;

CKVAutoPtr<COrderProduct> productOf(const std::u16string& spec, const char16_t* type = u"") {
    const auto record = MakeOpr<CProduct>();
    record->SetID(5);
    record->SetProductType(type);
    record->SetSpecialProperties((u"<spec>" + spec + u"</spec>").c_str());
    CKVAutoPtr<COrderProduct> product;
    product.Attach(new COrderProduct(record, 0));
    return product;
}

// An order product reads its type only while there is a product manager.
class OrderProduct : public testing::Test {
protected:
    TestFramework framework;
};

}  // namespace

TEST_F(OrderProduct, PrintedSizes) {
    const std::u16string metric =
        u"<unit>mm</unit><width>210</width><height>297</height><bodywidth>216</bodywidth>"
        u"<bodyheight>303</bodyheight><coverbleed>3</coverbleed><spine>0.1:2</spine>";
    const std::u16string inch =
        u"<width>8</width><height>8</height><coverwidthsingle>8</coverwidthsingle>"
        u"<coverheightsingle>8</coverheightsingle><coverbleed>0.125</coverbleed><spine>0.002:0.1</spine>";
    struct Case {
        const char* why;
        std::u16string spec;
        const char16_t* type;
        int32_t pages;
        tagDSIZE page;
        double bodyBleed, spine;
        tagDSIZE wholeCover;
    };
    const Case cases[] = {
        {"millimetres", metric, u"", 40, {8.2677, 11.6929}, 0.1181, 0.1575, {16.9291, 11.9291}},
        {"a cover without spine", metric, u"perfectAC", 40, {8.2677, 11.6929}, 0.1181, 0.1575, {16.7717, 11.9291}},
        {"inches", inch, u"", 20, {8, 8}, 0, 0.12, {16.37, 8.25}},
        {"body and cover as large as the page",
         u"<width>8</width><height>9</height><bodywidth>7</bodywidth>",
         u"",
         20,
         {8, 9},
         0,
         0,
         {16, 9}},
        {"capital units", u"<unit>MM</unit><width>210</width>", u"", 1, {8.2677, 0}, 0, 0, {16.5354, 0}},
        {"a unit nobody knows", u"<unit>pt</unit><width>210</width>", u"", 1, {0, 0}, 0, 0, {0, 0}},
        {"no number", u"<width>nan</width><height>inf</height>", u"", 1, {0, 0}, 0, 0, {0, 0}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.why);
        const auto product = productOf(c.spec, c.type);
        tagDSIZE page, whole;
        tagDRECT bleed;
        EXPECT_EQ(product->GetPageSize(page), 1);
        EXPECT_EQ(product->GetWholeCoverSize(whole, c.pages), 1);
        EXPECT_EQ(product->GetBodyBleedRect(bleed), 1);
        EXPECT_NEAR(page.cx, c.page.cx, kClose);
        EXPECT_NEAR(page.cy, c.page.cy, kClose);
        EXPECT_NEAR(bleed.left, c.bodyBleed, kClose);
        EXPECT_NEAR(bleed.bottom, c.bodyBleed, kClose);
        EXPECT_NEAR(product->GetSpineWidth(c.pages), c.spine, kClose);
        EXPECT_NEAR(whole.cx, c.wholeCover.cx, kClose);
        EXPECT_NEAR(whole.cy, c.wholeCover.cy, kClose);
    }
}

TEST_F(OrderProduct, SpineGrowsWithTheSheets) {
    struct Case {
        const char16_t* spine;
        int32_t pages;
        double expected;
    };
    constexpr Case kCases[] = {
        {u"0.1:0.2", 41, 2.3}, {u"0.1:0.2", 40, 2.2}, {u"0.5", 4, 0.5}, {u"0.5", 400, 0.5}, {u"0.1:0", 40, 0}};
    for (const Case& c : kCases)
        EXPECT_NEAR(productOf(u"<spine>" + std::u16string(c.spine) + u"</spine>")->GetSpineWidth(c.pages), c.expected,
                    kClose)
            << toUtf8(c.spine) << " for " << c.pages;
}

TEST_F(OrderProduct, AreasOfPageAndCover) {
    tagDRECT rect{};
    EXPECT_EQ(productOf(u"<coverbleed>0.125</coverbleed>")->GetCoverBleedRect(rect), 1);
    EXPECT_EQ(rect.bottom, 0.125);
    EXPECT_EQ(productOf(u"<coverbleed>0.125</coverbleed><coverHbleed>0</coverHbleed>")->GetCoverBleedRect(rect), 0);

    const auto product =
        productOf(u"<width>8.5</width><image right=\"0.5\" top=\"1\" width=\"4\" height=\"3\"/><Hole top=\"1\"/>");
    EXPECT_EQ(product->GetImageRect(rect), 0) << "not empty";
    EXPECT_EQ(rect.left, 4);
    EXPECT_EQ(rect.top, 1);
    EXPECT_EQ(rect.right, 8);
    EXPECT_EQ(rect.bottom, 4);
    rect = {1, 2, 3, 4};
    EXPECT_EQ(product->GetCoverHoleRect(rect), 0) << "no hole: the caller's rectangle stays";
    EXPECT_EQ(rect.right, 3);
}

TEST_F(OrderProduct, FallsBackToItsDocument) {
    const auto product = productOf(
        u"<DPI>150</DPI><Max>-4</Max><min>6</min><quantity>5</quantity><CoverCustomtype>4</CoverCustomtype>"
        u"<insidecovercolor>#00FF8000</insidecovercolor><Description>text</Description>",
        u"CustomHardBF");
    EXPECT_EQ(product->GetDPI(), 150);
    EXPECT_EQ(product->GetDisplayDPI(), 200);
    EXPECT_EQ(product->GetMaxPageNum(), 1) << "never less than a page";
    EXPECT_EQ(product->GetMinPageNum(), 6);
    EXPECT_EQ(product->GetMinQuality(), 5u);
    EXPECT_EQ(product->GetMinIncrement(), 1u);
    EXPECT_EQ(product->GetCoverCustomType(), 15);
    EXPECT_EQ(product->GetBookType(), 4);
    EXPECT_EQ(product->IsPrintedCover(), 1);
    EXPECT_EQ(productOf(u"", u"customhards")->GetBookType(), 99);
    EXPECT_EQ(productOf(u"")->GetBookType(), 0);
    uint32_t colour;
    EXPECT_EQ(product->GetInnerCoverColor(colour), 1);
    EXPECT_EQ(colour, 0x0080FFu);

    char16_t text[5] = {};
    uint32_t units = 4;
    EXPECT_EQ(product->GetDescription(text, &units), 1);
    EXPECT_EQ(units, 5u) << "no room for the terminator: nothing copied, the size that is needed";
    EXPECT_EQ(*text, 0);
    EXPECT_EQ(product->GetDescription(text, &units), 1);
    EXPECT_EQ(CQuvStringW(text), u"text");
    EXPECT_EQ(product->GetProp(u"DESCRIPTION", nullptr, &units), 1);
    EXPECT_EQ(units, 4u);
}

TEST_F(OrderProduct, NeedsNoRecord) {
    CKVAutoPtr<COrderProduct> product;
    product.Attach(new COrderProduct(nullptr, 0));
    char16_t text[300] = u"kept";
    uint32_t units = 300;
    EXPECT_EQ(product->GetID(), 0u);
    EXPECT_EQ(product->GetName(text, &units), 0);
    EXPECT_EQ(product->GetPrice(text), 0);
    EXPECT_EQ(product->GetMaxPageNum(), 1);
    EXPECT_EQ(product->GetVendorCity(text, &units), 0);
    EXPECT_EQ(product->SetUserDiscount(u"1"), 0);
    EXPECT_EQ(CQuvStringW(text), u"kept");
}
