/*
 * Checks the number functions in both byte orders, then walks a ByteReader through seven bytes to
 * show that a refused read leaves its position alone.
 */
#include "platform/bytes.h"

#include <gtest/gtest.h>

#include "testing/guard.h"

TEST(Bytes, NumbersOfBothOrders) {
    const uint8_t bytes[] = {0x81, 0x02, 0x03, 0x04, 0x05, 0x06, 0x07, 0x88};
    EXPECT_EQ(loadBig16(bytes), 0x8102);
    EXPECT_EQ(loadLittle16(bytes), 0x0281);
    EXPECT_EQ(loadBig32(bytes), 0x81020304u);
    EXPECT_EQ(loadLittle32(bytes), 0x04030281u);
    EXPECT_EQ(loadBig64(bytes), 0x8102030405060788u);
    EXPECT_EQ(loadLittle64(bytes), 0x8807060504030281u);
    // 0x8102 is 33026, and less 65536 that is -32510: the top bit becomes the sign.
    EXPECT_EQ(loadNumber<int16_t>(bytes, ByteOrder::Big), -32510);

    uint8_t out[8];
    storeBig64(out, loadBig64(bytes));
    EXPECT_EQ(std::memcmp(out, bytes, 8), 0);
    storeLittle32(out, 0x04030281u);
    EXPECT_EQ(std::memcmp(out, bytes, 4), 0);
    storeNumber<int16_t>(out, -32510, ByteOrder::Big);
    EXPECT_EQ(std::memcmp(out, bytes, 2), 0);
}

TEST(ByteReader, StopsAtTheEndAndStaysWhereItWas) {
    const uint8_t content[] = {1, 2, 3, 4, 5, 6, 7};
    GuardedBlock block(content);
    ByteReader reader(block.bytes());
    EXPECT_EQ(reader.u32(), 0x01020304u);
    // Three bytes are left and four are needed.
    EXPECT_FALSE(reader.u32());
    EXPECT_FALSE(reader.bytes(4));
    // Added to the position this count would wrap around, so skip has to compare it with what is
    // left.
    EXPECT_FALSE(reader.skip(SIZE_MAX));
    EXPECT_EQ(reader.position(), 4u);
    reader.setOrder(ByteOrder::Little);
    EXPECT_EQ(reader.u16(), 0x0605);
    EXPECT_FALSE(reader.u16());
    EXPECT_EQ(reader.u8(), 7);
    EXPECT_EQ(reader.left(), 0u);
    EXPECT_FALSE(reader.u8());
    EXPECT_FALSE(reader.seek(8));
    // The end itself is a valid position, though nothing can be read there.
    EXPECT_TRUE(reader.seek(7));

    ASSERT_TRUE(reader.seek(1));
    auto part = reader.part(2);
    ASSERT_TRUE(part);
    EXPECT_FALSE(part->u32()) << "what lies behind a part is none of its business";
    // The part holds 2 and 3 and took over the little-endian order set above.
    EXPECT_EQ(part->u16(), 0x0302);
    // Taking the part moved the reader from 1 to 3, whatever was read inside it.
    EXPECT_EQ(reader.u8(), 4);
}
