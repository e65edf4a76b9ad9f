/*
 * Sets decode properties on a handle over a grey bitmap of 400 by 300 pixels held in memory, then
 * reads them back or checks which error a bad value gives; no line is decoded. The fixture makes
 * the manager before the handle and destroys them in reverse order, so a test starts from the
 * default properties.
 */
#include <gtest/gtest.h>

#include <vector>

#include "imagelib/codec/decode.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"

namespace {

class DecodeProps : public testing::Test {
protected:
    DecodeProps() {
        ZMCM_Create(nullptr, &manager);
        EXPECT_EQ(MIDec_Create(manager, reinterpret_cast<MStreamHandle>(&bitmap), kFormatBitmap, &handle), kOk);
    }
    ~DecodeProps() override {
        MIDec_Destroy(handle);
        ZMCM_Destroy(manager);
    }
    template <class Value>
    Result set(uint32_t id, Value value) {
        return MIDec_SetProp(handle, id, &value, sizeof(value));
    }
    template <class Value>
    Value get(uint32_t id) {
        Value value = {};
        EXPECT_EQ(MIDec_GetProp(handle, id, &value, sizeof(value)), kOk);
        return value;
    }

    std::vector<uint8_t> pixels = std::vector<uint8_t>(400 * 300);
    // pixels has to stay declared above this member, because members are initialised in that order
    // and this one takes pixels.data().
    MBITMAP bitmap = {kColorGray8, 400, 300, {400, 0, 0}, {pixels.data()}};
    ZMCMHandle manager = nullptr;
    MIDecHandle handle = nullptr;
};

}  // namespace

TEST_F(DecodeProps, TurnTheOutputWithItsRegion) {
    const __tag_rect region = {10, 20, 110, 220};
    // A turn by 90 takes {left, top, right, bottom} to {height - bottom, left, height - top,
    // right}: 300 - 220 = 80, 10, 300 - 20 = 280, 110. Turns add up, so two of 90 equal one of
    // 180, and 90 with 270 gives the first region back.
    const struct {
        std::vector<int32_t> turns;
        __tag_size size;
        __tag_rect region;
    } kCases[] = {
        {{90}, {300, 400}, {80, 10, 280, 110}},   {{270}, {300, 400}, {20, 290, 220, 390}},
        {{180}, {400, 300}, {290, 80, 390, 280}}, {{90, 90}, {400, 300}, {290, 80, 390, 280}},
        {{90, 270}, {400, 300}, region},
    };
    for (const auto& c : kCases) {
        // The case before left size and region turned, so both are set anew, the size first
        // because the region has to fit in it.
        EXPECT_EQ(set(kPropOutputSize, __tag_size{400, 300}), kOk);
        EXPECT_EQ(set(kPropOutputRegion, region), kOk);
        for (const int32_t turn : c.turns) EXPECT_EQ(set(kPropRotation, turn), kOk);
        EXPECT_EQ(get<__tag_size>(kPropOutputSize), c.size);
        EXPECT_EQ(get<__tag_rect>(kPropOutputRegion), c.region) << c.turns[0] << ", " << c.turns.size();
    }
}

TEST_F(DecodeProps, RefuseWhatDoesNotFit) {
    EXPECT_EQ(set(kPropOutputRegion, __tag_rect{0, 0, 400, 300}), kOk);
    EXPECT_EQ(set(kPropOutputRegion, __tag_rect{0, 0, 401, 300}), kBadArgument);
    EXPECT_EQ(set(kPropOutputRegion, __tag_rect{5, 0, 5, 300}), kBadArgument);
    EXPECT_EQ(set(kPropOutputSize, __tag_size{0, 300}), kBadArgument);
    EXPECT_EQ(set(kPropRotation, 45), kBadArgument);
    EXPECT_EQ(set(kPropFlip, 3), kBadArgument);
    EXPECT_EQ(set(kPropColor, 0x18000000u), kUnsupported);
    // One byte arrives here instead of four, since set passes the size of its argument.
    EXPECT_EQ(set(kPropColor, uint8_t(1)), kBadArgument);
    EXPECT_EQ(set(kPropCanvas, bitmap), kUnsupported);
    // Odd, but it has always been kept before it was looked at.
    EXPECT_EQ(set(kPropYuvRange, 0x4000u), kBadArgument);
    EXPECT_EQ(get<uint32_t>(kPropYuvRange), 0x4000u);
    EXPECT_EQ(get<uint32_t>(kPropSourceColor), 0x64001000u);
}
