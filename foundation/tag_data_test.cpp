/*
 * Stores values of the different types and reads them back, then replaces, removes and adds enough
 * to make the buffer grow. The checks also cover the lengths answered for short buffers, missing
 * records and a wrong type.
 */
#include "foundation/tag_data.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/text.h"

TEST(TaggedData, KeepsOneValueOfEachTypeUnderATag) {
    CTagPackageData data;
    EXPECT_EQ(data.GetRecordCount(1), 0u);
    EXPECT_TRUE(data.AppendTagData(1, "12345", 5, 0));
    EXPECT_TRUE(data.AppendTagData(2, u"ab\u4e2dde", 0));
    EXPECT_TRUE(data.AppendTagData(3, TagLong{-3}, 0));
    EXPECT_TRUE(data.AppendTagData(4, -4, 0));
    EXPECT_TRUE(data.AppendTagData(5, 8.5, 0));
    EXPECT_TRUE(data.AppendTagData(6, "xyz", 0));
    // A null text is stored as an empty one: reading tag 7 gives 0 below, while tag 8, which was
    // not stored, gives -1.
    EXPECT_TRUE(data.AppendTagData(7, static_cast<const char16_t*>(nullptr), 0));
    EXPECT_FALSE(data.AppendTagData(0, 1, 0));
    EXPECT_FALSE(data.AppendTagData(1, 1, -1));

    char bytes[8] = "#######";
    // Three bytes fit, yet the answer is the full 5. The '#' behind them shows that no terminator
    // is written.
    EXPECT_EQ(data.GetTagData(1, static_cast<void*>(bytes), 3, 0), 5);
    EXPECT_STREQ(bytes, "123####");
    char16_t text[6] = u"#####";
    // The size is 3 units but the answer is in bytes: five units make 10.
    EXPECT_EQ(data.GetTagData(2, text, 3, 0), 10);
    EXPECT_EQ(toUtf8(text), "ab\xE4\xB8\xAD##");
    EXPECT_EQ(data.GetTagData(7, text, 3, 0), 0);
    EXPECT_EQ(data.GetTagData(8, text, 3, 0), -1);
    EXPECT_EQ(data.GetTagData(2, bytes, 3, 0), -1) << "another type";
    TagLong number = {0};
    int32_t integer = 0;
    double real = 0;
    EXPECT_TRUE(data.GetTagData(3, number, 0) && data.GetTagData(4, integer, 0) && data.GetTagData(5, real, 0));
    EXPECT_EQ(number.value, -3);
    EXPECT_EQ(integer, -4);
    EXPECT_EQ(real, 8.5);
    // Both types take four bytes, but a TagLong does not answer to a request for an int32_t.
    EXPECT_FALSE(data.GetTagData(3, integer, 0));
    int32_t length;
    EXPECT_EQ(std::string(static_cast<const char*>(data.GetTagData(6, nullptr, 0, length, 0)), 3), "xyz");
    EXPECT_EQ(length, 3);
    EXPECT_EQ(data.GetTagData(6, nullptr, 0, length, 1), nullptr);
    EXPECT_EQ(length, 0);
}

TEST(TaggedData, ReplacesRemovesAndGrows) {
    CTagPackageData data;
    const auto textOf = [&](uint16_t tag, int32_t index) {
        int32_t length;
        const void* bytes = data.GetTagData(tag, nullptr, 0, length, index);
        return std::string(static_cast<const char*>(bytes), length);
    };
    // Index i holds i + 1 letters, so the text under index 5 has six.
    for (const int index : {0, 1, 5}) EXPECT_TRUE(data.AppendTagData(264, std::string(index + 1, 'a').c_str(), index));
    EXPECT_EQ(data.GetRecordCount(264), 6u);
    EXPECT_TRUE(data.AppendTagData(264, "longer than before", 1));
    // textOf returns a copy, so the source does not lie in the buffer that is being changed.
    EXPECT_TRUE(data.AppendTagData(264, textOf(264, 5).c_str(), 0));
    EXPECT_EQ(textOf(264, 0) + textOf(264, 1) + textOf(264, 5), "aaaaaalonger than beforeaaaaaa");
    EXPECT_TRUE(data.RemoveTag(264, 5));
    EXPECT_FALSE(data.RemoveTag(264, 5));
    EXPECT_FALSE(data.IsTagExist(264, 5));
    // The highest index left is 1, hence 2.
    EXPECT_EQ(data.GetRecordCount(264), 2u);
    EXPECT_EQ(textOf(264, 1), "longer than before");

    const std::vector<char> block(3000, 'x');
    // Each record takes 12 + 3000 bytes, 60240 for the twenty, so the buffer has to grow
    // repeatedly. The older values must survive that.
    for (int i = 0; i < 20; ++i) EXPECT_TRUE(data.AppendTagData(9, block.data(), 3000, i));
    for (int i = 0; i < 20; ++i) EXPECT_EQ(textOf(9, i).size(), 3000u);
    EXPECT_EQ(textOf(264, 1), "longer than before");
}
