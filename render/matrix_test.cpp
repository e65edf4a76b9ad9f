/*
 * Checks the matrix functions by going there and back: a matrix times its inverse must give the
 * identity, and parts put together must come apart as the same parts. Several calls write their
 * result over an input, so that use is covered as well.
 */
#include "render/matrix.h"

#include <gtest/gtest.h>

#include <cmath>

namespace DozezUveraEngine {
namespace {

void expectNear(const _tagMATRIX& a, const _tagMATRIX& b) {
    for (const auto entry :
         {&_tagMATRIX::m00, &_tagMATRIX::m01, &_tagMATRIX::tx, &_tagMATRIX::m10, &_tagMATRIX::m11, &_tagMATRIX::ty})
        EXPECT_NEAR(a.*entry, b.*entry, 1e-9);
}

TEST(Matrices, TheFirstIsAppliedFirstAndTheInverseLeadsBack) {
    _tagMATRIX m, turn;
    CMatrix::InitWithOffset(&m, 3, 0);
    CMatrix::InitWithRotate(&turn, std::acos(0));
    CMatrix::Multiply(&m, &turn, &m);
    // The origin moves to (3, 0) and is then turned to (0, 3). In the other order the 3 would be
    // in tx.
    expectNear(m, {0, -1, 0, 1, 0, 3});

    const _tagMATRIX any = {2, 0.5, 7, -1, 3, -4};
    m = any;
    ASSERT_TRUE(CMatrix::Inverse(&m));
    CMatrix::Multiply(&any, &m, &m);
    expectNear(m, {1, 0, 0, 0, 1, 0});
    // The determinant is 1e-6, below the limit of 1e-5.
    CMatrix::InitWithZoom(&m, 1e-3, 1e-3);
    EXPECT_FALSE(CMatrix::Inverse(&m));

    const _tagMATRIX3X3 full = {{{2, 1, 5}, {0, 3, -1}, {4, 1, 1}}};
    _tagMATRIX3X3 product = full;
    ASSERT_TRUE(CMatrix::Inverse(&product));
    CMatrix::Multiply(&full, &product, &product);
    // i % 4 == 0 holds for 0, 4 and 8, the diagonal.
    for (int i = 0; i < 9; ++i) EXPECT_NEAR(product.m[i / 3][i % 3], i % 4 == 0, 1e-12);
}

TEST(Matrices, ComeApartIntoWhatTheyWereMadeOf) {
    struct Parts {
        double scaleX, scaleY, angle, skew;
        int32_t flip;
    };
    // Scales are positive and angles lie between minus and plus pi; other parts would come back in
    // a different but equal form.
    constexpr Parts kCases[] = {
        {2, 3, 0, 0, 1}, {400, 300, 0.12, 0, 0}, {5, 7, 2.5, 0.3, 1}, {5, 7, -1.2, -0.9, 0}, {4, 6, 1.5707963, 0, 0}};
    for (const Parts& given : kCases) {
        _tagMATRIX m;
        CMatrix::CalcRTransform(&m, given.scaleX, given.scaleY, 8, 9, given.angle, given.skew, given.flip);
        Parts found;
        CMatrix::SeparateTransform(&m, &found.scaleX, &found.scaleY, nullptr, nullptr, &found.angle, &found.skew,
                                   &found.flip);
        for (const auto part : {&Parts::scaleX, &Parts::scaleY, &Parts::angle, &Parts::skew})
            EXPECT_NEAR(found.*part, given.*part, 1e-6) << given.angle;
        EXPECT_EQ(found.flip, given.flip);
        // Zero is compared exactly, since a cosine of 6e-17 would already make an upright picture
        // count as slightly turned in m11.
        EXPECT_EQ(m.m11 == 0, given.angle == 1.5707963) << "a quarter turn is exact";
    }
}

}  // namespace
}  // namespace DozezUveraEngine
