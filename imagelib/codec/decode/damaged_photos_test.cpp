/*
 * Sends each mutated JPEG through three kinds of handles: MIDec, MCodec and MIDR. Each handle
 * reads up to four times, so later reads meet the state that earlier ones left behind. The answers
 * of the reads aren't compared with anything: what counts is that no access leaves the planes. One
 * stream serves all three in turn and is set back to its start in between.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "imagelib/codec/decode.h"
#include "imagelib/codec/reader.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "testing/exact_bitmap.h"
#include "testing/fixture.h"
#include "testing/mutate.h"
#include "testing/stream.h"

// Damaged photos in windows, sizes, turns and colours by chance. Whatever the answer is, nothing lies outside the
// planes: they end at unreadable pages.

namespace {

constexpr uint32_t kColors[] = {kColorRgb24, kColorRgba32, kColorRgb565,     kColorYuvPlanar22 | kYuvBt601Full,
                                kColorNv21,  kColorGray8,  kColorYuv422Code0};

// Numbers that depend only on the sum of the file's bytes and on how many were drawn before.
// Adding, removing or moving a draw therefore changes all later ones for the same file.
class Chance {
public:
    // A file always gets the same, so that a finding comes back.
    explicit Chance(const std::vector<uint8_t>& file) : m_seed(std::accumulate(file.begin(), file.end(), 0u)) {}
    // From 0 to end - 1. The end must be above 0, or the remainder would divide by zero; the test
    // skips pictures without width or height for that reason too.
    int32_t below(int32_t end) {
        return static_cast<int32_t>(hashAt(++m_draws, 0, m_seed) % static_cast<uint32_t>(end));
    }
    // From 1 up to one and a half times each side: a width of 100 gives 1 to 150, so pictures are
    // both shrunk and enlarged.
    __tag_size size(const __tag_size& image) { return {1 + below(image.cx * 3 / 2), 1 + below(image.cy * 3 / 2)}; }
    // Lies inside the size and has at least one pixel. With a width of 10 and left at 7, right
    // becomes 8, 9 or 10. The height ends at 80 lines, which keeps the planes small.
    __tag_rect window(const __tag_size& size) {
        const int32_t left = below(size.cx), top = below(size.cy);
        return {left, top, left + 1 + below(size.cx - left), top + 1 + below(std::min(size.cy - top, 80))};
    }
    uint32_t color() { return kColors[below(std::size(kColors))]; }

private:
    uint32_t m_seed;
    int m_draws = 0;
};

// Sets the properties in the order the handle asks for: size, rotation and flip, then the region.
void readByHandle(MIDecHandle decode, const __tag_size& image, Chance& chance) {
    __tag_size size = chance.size(image);
    int32_t rotation = chance.below(4) * 90, flip = chance.below(3);
    uint32_t color = chance.color();
    MIDec_SetProp(decode, kPropOutputSize, &size, sizeof size);
    MIDec_SetProp(decode, kPropRotation, &rotation, sizeof rotation);
    MIDec_SetProp(decode, kPropFlip, &flip, sizeof flip);
    MIDec_SetProp(decode, kPropColor, &color, sizeof color);
    // Read back because the window must fit the size the handle has now, after the turn, and not
    // the one that was drawn.
    MIDec_GetProp(decode, kPropOutputSize, &size, sizeof size);
    __tag_rect window = chance.window(size);
    MIDec_SetProp(decode, kPropOutputRegion, &window, sizeof window);
    // Exactly as large as the window, so a single line or pixel too many already leaves the
    // planes.
    const ExactBitmap shown(color, widthOf(window), heightOf(window));
    int32_t firstLine = 0, lineCount = heightOf(window);
    MIDec_Scanlines(decode, shown.bitmap.plane, shown.bitmap.pitch, &firstLine, &lineCount);
}

// Sets the window first, which switches the codec handle to exact windows, and only then size and
// colour. The codec takes the older colour number while the bitmap is laid out by the colour id,
// so both come from the same draw.
void readByCodec(MCodecHandle codec, const __tag_size& image, Chance& chance) {
    __tag_size size = chance.size(image);
    __tag_rect window = chance.window(size);
    const uint32_t color = chance.color();
    uint32_t oldColor = MdUtilsNewColorID2Old(color);
    MCodec_SetProp(codec, kPropOutputRegion, &window, sizeof window);
    MCodec_SetProp(codec, kPropOutputSize, &size, sizeof size);
    MCodec_SetProp(codec, kPropColor, &oldColor, sizeof oldColor);
    const ExactBitmap shown(color, widthOf(window), heightOf(window));
    int32_t firstLine = 0, lineCount = 0;
    MCodec_DecodeScanlines(codec, shown.bitmap.plane, shown.bitmap.pitch, &firstLine, &lineCount);
}

void readByReader(MIDRHandle reader, const __tag_size& image, Chance& chance) {
    const __tag_size size = chance.size(image);
    MIDR_SetPriority(reader, static_cast<uint32_t>(chance.below(2)));
    // A refused start ends this round, as there is then no picture size in force from which a
    // window could be taken.
    if (MIDR_BeginGetData(reader, nullptr, chance.below(4) * 90, chance.below(3), kResampleBilinear, size.cx,
                          size.cy) != kOk)
        return;
    const __tag_rect window = chance.window(size);
    const ExactBitmap shown(chance.color(), widthOf(window), heightOf(window));
    MIDR_GetData(reader, &window, &shown.bitmap);
}

}  // namespace

TEST(DamagedPhotos, StayInsideThePlanesOnAllRoads) {
    ZMCMHandle manager = nullptr;
    ASSERT_EQ(ZMCM_Create(nullptr, &manager), kOk);
    // The first two kinds of handles look for their decoder in the manager, so it is registered
    // before the first file. The reader gets one that the test creates itself.
    ZMCM_RegisterEx(manager, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, kPriorityBuiltIn, MDecoder_ZJL2Create);
    // Different chroma samplings, gray, RGB and progressive. Sides of 10 and 17 pixels aren't
    // multiples of 8, so their last blocks are only partly inside the picture.
    std::vector<std::vector<uint8_t>> samples;
    for (const char* name : {"420", "422_17x17", "440", "411", "gray", "rgb", "420_10x10", "420_progressive"})
        samples.push_back(readFixture(std::string(name) + ".jpg"));
    forEachMutation(samples, 200, [&](std::vector<uint8_t>& bytes) {
        const TestStream stream({reinterpret_cast<char*>(bytes.data()), bytes.size()});
        __tag_size image = {};
        // Damage can promise any size; that much memory is the caller's affair.
        if (MdUtilsGetImgInfo(stream.handle, nullptr, &image, nullptr) != kOk || image.cx < 1 || image.cx > 3000 ||
            image.cy < 1 || image.cy > 3000)
            return;
        // Shared by all three kinds of handles: what a later one draws depends on how many draws
        // came before it.
        Chance chance(bytes);
        MIDecHandle decode = nullptr;
        if (MIDec_Create(manager, stream.handle, kFormatJpeg, &decode) == kOk)
            for (int i = 0; i < 4; ++i) readByHandle(decode, image, chance);
        MIDec_Destroy(decode);

        // The handle before has moved the stream, and the next one must find the header again.
        MStreamSeek(stream.handle, kFromStart, 0);
        MCodecHandle codec = nullptr;
        if (MCodec_DecodeCreate(manager, stream.handle, 0, &codec) == kOk)
            for (int i = 0; i < 4; ++i) readByCodec(codec, image, chance);
        MCodec_Destroy(codec);

        MStreamSeek(stream.handle, kFromStart, 0);
        MComponentHandle decoder = nullptr;
        MIDRHandle reader = nullptr;
        ASSERT_EQ(MDecoder_ZJL2Create(manager, &decoder), kOk);
        ASSERT_EQ(MIDR_Create(nullptr, manager, 0, &reader), kOk);
        if (decoderTable(decoder).Init(decoder, stream.handle) == kOk && MIDR_AttachDecoder(reader, decoder) == kOk)
            for (int i = 0; i < 4; ++i) readByReader(reader, image, chance);
        // The reader goes first because the decoder is attached to it. The decoder stays the
        // test's own and is destroyed separately.
        MIDR_Destroy(reader);
        decoderTable(decoder).Destroy(decoder);
    });
    ZMCM_Destroy(manager);
}
