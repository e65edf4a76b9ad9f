/*
 * Drives the JPEG decoder component through its function table, as a host would, and compares what
 * it reports and decodes with fixture photos. A Manager supplies the component, a Decoder opens
 * one photo from memory under it, and a Planes asks for the plane sizes and decodes into blocks of
 * exactly those sizes. The decoding happens in the constructor of Planes, so the output size and
 * region have to be set before one is built. Options of the host are set on the manager before the
 * Decoder that should see them is created. The last test bypasses this wrapper and calls the inner
 * core.
 */
#include <algorithm>
#include <cstring>
#include <memory>

#include "imagelib/components/properties.h"
#include "imagelib/jpeg/component/test_manager.h"
#include "imagelib/jpeg/jpeg.h"
#include "imagelib/pixels/color_id.h"
#include "testing/fixture.h"
#include "testing/guard.h"
#include "testing/jpeg_photo.h"

namespace {

struct Manager : TestManager {
    Manager() : TestManager(kJpegDecoder, kTypeDecoder, MDecoder_ZJL2Create) {}
};

// Owns the file's bytes, the stream over them and the component for one test. Failure to create
// the component is reported here, but the outcome of opening the photo is only stored, because
// some tests expect a refusal.
class Decoder {
public:
    // The bytes are moved into the member first, as the stream is opened over that memory and
    // needs it for as long as the component reads.
    Decoder(ZMCMHandle manager, std::vector<uint8_t> file) : m_file(std::move(file)) {
        m_stream = MStreamOpenFromMemoryBlock(m_file.data(), static_cast<uint32_t>(m_file.size()));
        EXPECT_EQ(ZMCM_CreateComponent(manager, kJpegDecoder, &m_component), kOk);
        result = table().Init(m_component, m_stream);
    }
    // The component goes before the stream it was given, and the bytes go last, when the members
    // are destroyed after this body.
    ~Decoder() {
        table().Destroy(m_component);
        MStreamClose(m_stream);
    }

    const MDecoderTable& table() const { return decoderTable(m_component); }
    template <class Value>
    Result set(uint32_t id, Value value) {
        return table().SetProp(m_component, id, &value, sizeof value);
    }
    // The size handed over is that of Value, so the template argument has to match the property's
    // type. When a refusal is expected, the result starts out as zeros and is of no use to the
    // caller.
    template <class Value>
    Value get(uint32_t id, Result expected = kOk) const {
        Value value = {};
        EXPECT_EQ(table().GetProp(m_component, id, &value, sizeof value), expected) << std::hex << id;
        return value;
    }
    MStreamHandle stream() const { return m_stream; }
    MComponentHandle component() const { return m_component; }

    Result result;

private:
    std::vector<uint8_t> m_file;
    MStreamHandle m_stream = nullptr;
    MComponentHandle m_component = nullptr;
};

// Planes as large as the decoder says, with an unreadable page behind each.
struct Planes {
    explicit Planes(Decoder& decoder) {
        // Sizes and pitches depend on the region and reduction in force at this moment, so both
        // are asked for right before decoding.
        const auto sizes = decoder.get<MPlaneValues>(kPropPlaneSizes);
        const auto pitch = decoder.get<MPlaneValues>(kPropPlanePitches);
        for (int i = 0; i < 3; ++i) {
            // A plane of size zero, such as chrominance that a photo lacks, keeps a null pointer
            // and a pitch of zero.
            if (!sizes.plane[i]) continue;
            // The block has the reported size and no slack, so that a single byte written too far
            // reaches the unreadable page.
            blocks[i] = std::make_unique<GuardedBlock>(static_cast<size_t>(sizes.plane[i]));
            pointers[i] = blocks[i]->data();
            pitches[i] = pitch.plane[i];
        }
        // Neither number going in describes the picture: -1 is no line and the count is 1. The
        // tests expect the full count back, so the decoder has to set it itself.
        int32_t firstLine = -1;
        EXPECT_EQ(decoder.table().DecScanlines(decoder.component(), pointers, pitches, &firstLine, &lines), kOk);
    }
    // Counts x in bytes, not pixels: in 24-bit output, channel i of column x is at 3 * x + i.
    // Nothing is checked, so the plane must exist and the place lie within it.
    uint8_t at(int plane, int x, int y) const { return pointers[plane][y * pitches[plane] + x]; }

    std::unique_ptr<GuardedBlock> blocks[3];
    uint8_t* pointers[3] = {};
    int32_t pitches[3] = {};
    int32_t lines = 1;
};

TEST(JpegDecoderComponent, TellsWhatItOpened) {
    const Manager manager;
    // Two rows show that the colour follows from the ratio between components and not from their
    // factors. With 2x1 for all three nothing is halved, which gives the same id as 4:4:4. With
    // 2x2 against 1x2 only the width is halved, which gives the id of 4:2:2, though its MCU is 16
    // by 16 and the last value is 0.
    constexpr struct {
        const char* name;
        uint32_t colorId, bits, progressive, smallMcu;
    } kFiles[] = {
        {"420", kOldYuvPlanar22, 24, 0, 1},
        {"422_progressive", kOldYuvPlanar21, 24, 1, 1},
        {"440", kOldYuvPlanar12, 24, 0, 1},
        {"444", kOldYuvPlanar11, 24, 0, 1},
        {"gray", kOldGray8, 8, 0, 1},
        {"411", kOldYuvPlanar41, 24, 0, 1},
        {"rgb", kOldBgr24, 24, 0, 1},
        {"sampling_21_21_21", kOldYuvPlanar11, 24, 0, 1},
        {"sampling_22_12_12", kOldYuvPlanar21, 24, 0, 0},
        {"scan_per_component", kOldYuvPlanar22, 24, 0, 1},
    };
    for (const auto& file : kFiles) {
        Decoder decoder(manager, readFixture(std::string(file.name) + ".jpg"));
        ASSERT_EQ(decoder.result, kOk) << file.name;
        EXPECT_EQ(decoder.get<__tag_size>(kPropImageSize), (__tag_size{200, 150}));
        EXPECT_EQ(decoder.get<uint32_t>(kPropLevel), kLevelRegions);
        EXPECT_EQ(decoder.get<uint32_t>(kPropSourceColor), file.colorId) << file.name;
        EXPECT_EQ(decoder.get<uint32_t>(kPropBitsPerPixel), file.bits) << file.name;
        EXPECT_EQ(decoder.get<uint32_t>(kPropProgressive), file.progressive) << file.name;
        EXPECT_EQ(decoder.get<uint32_t>(kPropSmallMcu), file.smallMcu) << file.name;
    }
}

TEST(JpegDecoderComponent, RefusesWhatItCannotShowAndLeavesTheStreamWhereItWas) {
    const Manager plain, detailed;
    // The option for keeping chrominance is switched on for one of the two managers, since it must
    // not turn a refusal into a success or change its code.
    const uint32_t on = 1;
    ZMCM_SetGlobalData(detailed, kSharedJpegKeepChroma, &on, sizeof on);
    const std::vector<uint8_t> photo = readFixture("420.jpg");
    // Chroma of a quarter of the height at full width is one thing, of a third another.
    std::vector<uint8_t> thirds = readFixture("444.jpg");
    // In a frame header a component is its id, then a byte with the horizontal factor in the high
    // and the vertical in the low half, then its table number. Changing 0x11 to 0x13 for the first
    // component gives it three lines for each one of the others.
    const uint8_t full[] = {1, 0x11, 0};
    *(std::search(thirds.begin(), thirds.end(), full, full + 3) + 1) = 0x13;
    std::vector<uint8_t> halvedRgb = readFixture("rgb.jpg");
    // Here the ids are letters. Red becomes 2x2 while green and blue stay 1x1, so they have half
    // its width and height.
    const uint8_t red[] = {'R', 0x11, 0};
    *(std::search(halvedRgb.begin(), halvedRgb.end(), red, red + 3) + 1) = 0x22;
    const struct {
        const char* why;
        std::vector<uint8_t> file;
        Result expected;
    } cases[] = {
        {"arithmetic coding", readFixture("arithmetic.jpg"), kUnsupported},
        {"four components", readFixture("cmyk_header.jpg"), kUnsupported},
        {"a layout without a colour id", thirds, kUnsupported},
        {"green and blue of half the size", halvedRgb, kUnsupported},
        {"no photo", std::vector<uint8_t>(1000, 'x'), kReadFailed},
        {"cut off in its headers", {photo.begin(), photo.begin() + 300}, kReadFailed},
    };
    for (const auto& c : cases)
        for (const Manager* manager : {&plain, &detailed}) {
            Decoder decoder(*manager, c.file);
            EXPECT_EQ(decoder.result, c.expected) << c.why;
            // A host may offer the same stream to another decoder after a refusal, which works
            // only if it stands at the start again.
            EXPECT_EQ(MStreamTell(decoder.stream()), 0u) << c.why;
            // A null destination is refused as a bad argument even though nothing is open. With a
            // proper destination the same property reports that the decoder isn't ready.
            EXPECT_EQ(decoder.table().GetProp(decoder.component(), kPropImageSize, nullptr, 8), kBadArgument);
            decoder.get<__tag_size>(kPropImageSize, kNotReady);
        }
}

TEST(JpegDecoderComponent, RegionsGrowToWholeMcusAndAreReadBackReduced) {
    const Manager manager;
    // The output size is compared with the region as requested, before it grows. In the first case
    // 5 to 20 is 15 wide, so an output of 15 means no reduction, and the region grows to MCU
    // borders at 0 and 32. In the fourth, 90 to 100 with an output of 5 is a half: the start moves
    // to 80, the end stays at 100, and both are read back halved as 40 and 50.
    constexpr struct {
        const char* why;
        const char* file;
        __tag_rect region;
        __tag_size output;
        Result expected;
        __tag_rect readBack;
    } kCases[] = {
        {"grows outwards", "420_100x100", {5, 5, 20, 20}, {15, 15}, kOk, {0, 0, 32, 32}},
        {"whole, halved", "420_100x100", {0, 0, 100, 100}, {50, 50}, kOk, {0, 0, 50, 50}},
        {"no power of two", "420_100x100", {0, 0, 100, 100}, {30, 30}, kUnsupported, {0, 0, 100, 100}},
        {"the picture's end is no MCU border", "420_100x100", {90, 90, 100, 100}, {5, 5}, kOk, {40, 40, 50, 50}},
        {"callers reset decoders like this", "420_10x10", {0, 0, 16, 16}, {16, 16}, kOk, {0, 0, 10, 10}},
        {"an eighth", "420_100x100", {0, 0, 100, 100}, {13, 13}, kOk, {0, 0, 13, 13}},
    };
    for (const auto& c : kCases) {
        Decoder decoder(manager, readFixture(std::string(c.file) + ".jpg"));
        EXPECT_EQ(decoder.set(kPropRegion, c.region), kOk);
        // A refused output size must leave the decoder usable: in the third case the whole picture
        // is still read back and decoded below.
        EXPECT_EQ(decoder.set(kPropOutputSize, c.output), c.expected) << c.why;
        EXPECT_EQ(decoder.get<__tag_rect>(kPropRegion), c.readBack) << c.why;
        const Planes planes(decoder);
        EXPECT_EQ(planes.lines, c.readBack.bottom - c.readBack.top) << c.why;
    }
}

TEST(JpegDecoderComponent, RegionsShowTheirPartOfThePicture) {
    const Manager manager;
    for (const std::string name : {"420_640x481", "420_progressive", "440", "411", "restarts", "gray"}) {
        for (const int32_t reduction : {1, 2, 4, 8}) {
            Decoder decoder(manager, readFixture(name + ".jpg"));
            const auto size = decoder.get<__tag_size>(kPropImageSize);
            // Rounded up, as a partly filled last pixel still counts: 481 lines at an eighth are
            // 61.
            const __tag_size output{(size.cx + reduction - 1) / reduction, (size.cy + reduction - 1) / reduction};
            ASSERT_EQ(decoder.set(kPropOutputSize, output), kOk);
            const Planes whole(decoder);
            // From the bottom upwards, so that the decoder has to go back.
            for (int32_t top = 96; top >= 0; top -= 32) {
                // The region is given in pixels of the full picture although the output is already
                // reduced. Its borders are multiples of 32 and so fall on MCU borders for these
                // samplings. It doesn't grow, and its first sample is column 64 / reduction of the
                // whole.
                ASSERT_EQ(decoder.set(kPropRegion, __tag_rect{64, top, 128, top + 32}), kOk);
                const Planes part(decoder);
                int wrong = 0;
                for (int32_t y = 0; y < 32 / reduction; ++y)
                    for (int32_t x = 0; x < 64 / reduction; ++x)
                        wrong += part.at(0, x, y) != whole.at(0, 64 / reduction + x, top / reduction + y);
                EXPECT_EQ(wrong, 0) << name << " from line " << top << " at 1/" << reduction;
            }
        }
    }
}

// The guard pages behind the planes are the test.
TEST(JpegDecoderComponent, WritesNothingBeyondTheReportedPlanes) {
    // A side of 17 is one pixel more than a 16-pixel MCU, so the last MCU in both directions is
    // nearly empty and its surplus samples have to be dropped or fit the reported size.
    const Manager manager;
    for (const std::string form : {"420", "422", "440", "444", "411", "gray", "rgb"})
        for (const std::string kind : {"_17x17.jpg", "_17x17_progressive.jpg"})
            for (const int32_t reduction : {1, 2, 4, 8}) {
                Decoder decoder(manager, readFixture(form + kind));
                if (reduction == 1) {
                    EXPECT_EQ(Planes(decoder).lines, 17) << form;
                }
                // Gives 17, 9, 5 and 3 for the four reductions.
                const int32_t side = (17 + reduction - 1) / reduction;
                ASSERT_EQ(decoder.set(kPropOutputSize, __tag_size{side, side}), kOk);
                EXPECT_EQ(Planes(decoder).lines, side) << form << kind;
                // The region is the single last pixel, which lies in an MCU of its own where that
                // is 16 or 8 wide.
                ASSERT_EQ(decoder.set(kPropRegion, __tag_rect{16, 16, 17, 17}), kOk);
                Planes corner(decoder);
            }
}

// One that ends before it begins still grows to an MCU, whose size must follow the reduction.
TEST(JpegDecoderComponent, RegionsTurnedInsideOutFitTheirPlanesToo) {
    const Manager manager;
    Decoder decoder(manager, readFixture("420.jpg"));
    // A quarter of 200 by 150, with the height rounded up from 37.5.
    ASSERT_EQ(decoder.set(kPropOutputSize, __tag_size{50, 38}), kOk);
    ASSERT_EQ(decoder.set(kPropRegion, __tag_rect{109, 90, 200, 84}), kOk);
    ASSERT_EQ(decoder.set(kPropOutputSize, __tag_size{1, 1}), kUnsupported);
    EXPECT_EQ(Planes(decoder).lines, 16);
}

TEST(JpegDecoderComponent, LastColumnOfACutOffPictureRepeatsItsNeighbour) {
    const Manager manager;
    Decoder decoder(manager, readFixture("420_17x17.jpg"));
    // Half of 17 is 9, where the ninth column and row stand for one pixel instead of two.
    ASSERT_EQ(decoder.set(kPropOutputSize, __tag_size{9, 9}), kOk);
    const Planes planes(decoder);
    for (int i = 0; i < 9; ++i) {
        EXPECT_EQ(planes.at(0, 8, i), planes.at(0, 7, i));
        EXPECT_EQ(planes.at(0, i, 8), planes.at(0, i, 7));
    }
    // Nine luminance columns at 4:2:0 have five of chrominance, so column 4 is the last one and
    // has to equal column 3.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(planes.at(1, 4, i), planes.at(1, 3, i));
}

// Reduced by so much, the colours are those of the file reduced by half of that.
TEST(JpegDecoderComponent, KeepsTheColourDetailOfAReducedPhotoWhereTheHostWantsIt) {
    const Manager manager, detailed;
    const uint32_t on = 1;
    ZMCM_SetGlobalData(detailed, kSharedJpegKeepChroma, &on, sizeof on);
    // Photos with only their lines halved are not affected by the option and keep their colour id.
    EXPECT_EQ(Decoder(detailed, readFixture("440.jpg")).get<uint32_t>(kPropSourceColor), kOldYuvPlanar12);
    for (const std::string name : {"420.jpg", "420_progressive.jpg", "scan_per_component.jpg", "420_17x17.jpg",
                                   "422.jpg", "422_progressive.jpg", "422_17x17.jpg"})
        for (const int32_t reduction : {1, 2, 4, 8}) {
            SCOPED_TRACE(name + " at 1/" + std::to_string(reduction));
            // Three decoders of one photo: the one under test, one without the option for its
            // luminance, and one reduced by half as much for its chrominance.
            Decoder kept(detailed, readFixture(name)), plain(manager, readFixture(name)),
                larger(manager, readFixture(name));
            EXPECT_EQ(kept.get<uint32_t>(kPropSourceColor), kOldYuvPlanar11);
            const auto size = kept.get<__tag_size>(kPropImageSize);
            const auto reduce = [&](Decoder& decoder, int32_t by) {
                EXPECT_EQ(decoder.set(kPropOutputSize, __tag_size{(size.cx + by - 1) / by, (size.cy + by - 1) / by}),
                          kOk);
            };
            reduce(kept, reduction), reduce(plain, reduction), reduce(larger, std::max(reduction / 2, 1));
            const Planes planes(kept), light(plain), colours(larger);
            // Works out the chrominance from the larger picture. Unreduced, each sample is
            // repeated over the pixels that share it. For 4:2:0 at a half, the chrominance planes
            // of the full picture already have the right size. For 4:2:2 they have twice the
            // lines, so two are averaged, rounding up: 10 and 13 give 12. The unary plus makes
            // each branch an int, as the lambda needs one return type.
            const auto expected = [&](int plane, int32_t x, int32_t y) {
                const bool hasAllRows = name.starts_with("422");
                if (reduction == 1) return +colours.at(plane, x / 2, hasAllRows ? y : y / 2);
                if (!hasAllRows) return +colours.at(plane, x, y);
                return (colours.at(plane, x, 2 * y) + colours.at(plane, x, 2 * y + 1) + 1) / 2;
            };
            // Without the last row and column, which repeat their neighbours.
            for (int32_t y = 0; y < size.cy / reduction - 1; ++y)
                for (int32_t x = 0; x < size.cx / reduction - 1; ++x) {
                    ASSERT_EQ(planes.at(0, x, y), light.at(0, x, y));
                    for (const int i : {1, 2}) ASSERT_EQ(planes.at(i, x, y), expected(i, x, y));
                }
            // The photos of 17 by 17 have no room for the region that follows.
            if (size.cx < 64) continue;
            ASSERT_EQ(kept.set(kPropRegion, __tag_rect{32, 32, 64, 64}), kOk);
            const Planes part(kept);
            EXPECT_EQ(part.at(2, 0, 0), planes.at(2, 32 / reduction, 32 / reduction));
        }
}

TEST(JpegDecoderComponent, RgbPhotosBecomePixels) {
    const Manager manager;
    const std::vector<uint8_t> named = readFixture("rgb.jpg");
    // The same, but only Adobe's segment tells what the components are.
    std::vector<uint8_t> numbered = named;
    // The ids stand three bytes apart in the frame header and two apart in the scan header, and
    // both have to change alike or the scan would name unknown components. The bound keeps the
    // furthest read, i + 6, within the file.
    for (size_t i = 0; i + 8 < numbered.size(); ++i)
        for (const int step : {2, 3})
            if (numbered[i] == 'R' && numbered[i + step] == 'G' && numbered[i + 2 * step] == 'B')
                for (int component = 0; component < 3; ++component) numbered[i + step * component] = component + 1;
    // Guards against a search that found nothing, which would test the same file twice.
    ASSERT_NE(numbered, named);
    const std::vector<Picture> planes = readFixturePictures("rgb.planes");
    for (const std::vector<uint8_t>& photo : {named, numbered}) {
        Decoder decoder(manager, photo);
        // These photos come out as one plane of pixels, blue first, while the fixture has its
        // planes in the order red, green, blue.
        const Planes pixels(decoder);
        for (int y = 0; y < 150; ++y)
            for (int x = 0; x < 200; ++x)
                for (int i = 0; i < 3; ++i)
                    ASSERT_LE(*planes[2 - i].at(x, y) - pixels.at(0, 3 * x + i, y), 1) << x << ", " << y;
    }
}

TEST(JpegDecoderComponent, TheIndexIsHiddenUntilACallerWantsOne) {
    const Manager manager;
    std::vector<uint8_t> stored;
    {
        Decoder decoder(manager, readFixture("420.jpg"));
        const Planes whole(decoder);
        // Without an interval from the host, even a decoder that has read the whole photo denies
        // having an index.
        decoder.get<void*>(kPropMcuIndex, 0x8040);
        decoder.get<uint32_t>(kPropMcuIndexSize, 0x8040);
        decoder.get<uint32_t>(kPropBuildMcuIndex, kBadArgument);
    }
    const uint32_t interval = 1;
    ZMCM_SetGlobalData(manager, kSharedJpegIndexInterval, &interval, sizeof interval);
    {
        Decoder decoder(manager, readFixture("420.jpg"));
        // The interval alone makes no index. It exists only after the request to build it on the
        // next line.
        decoder.get<uint32_t>(kPropMcuIndex, 0x8040);
        decoder.get<uint32_t>(kPropBuildMcuIndex);
        const auto size = decoder.get<uint32_t>(kPropMcuIndexSize);
        // The 200 by 150 photo has 13 by 10 MCUs of 16 by 16. At an interval of 1 each takes ten
        // bytes, which with the 16 in front makes 1316.
        EXPECT_EQ(size, 16u + 13 * 10 * (4 + 6));
        const auto* index = decoder.get<const uint8_t*>(kPropMcuIndex);
        // Copied while the decoder lives, because the next one is to be given this index after the
        // first is gone.
        stored.assign(index, index + size);
        EXPECT_EQ(Planes(decoder).lines, 150) << "the photo can still be read";
    }
    const uint32_t none = 0;
    ZMCM_SetGlobalData(manager, kSharedJpegIndexInterval, &none, sizeof none);
    Decoder decoder(manager, readFixture("420.jpg"));
    // A finished index is accepted although the interval is 0 again, so that option governs
    // building and not loading.
    EXPECT_EQ(
        decoder.table().SetProp(decoder.component(), kPropMcuIndex, stored.data(), static_cast<int32_t>(stored.size())),
        kOk);
    EXPECT_EQ(decoder.get<uint32_t>(kPropMcuIndexSize), stored.size());
    // Only 100 of the 1316 bytes are offered, and the length has to fit the contents.
    EXPECT_EQ(decoder.table().SetProp(decoder.component(), kPropMcuIndex, stored.data(), 100), kUnsupported);
}

// The bare core behind a table, with its own result codes.
TEST(JpegDecoderComponent, TheInnerOneIsTheCore) {
    const Manager manager;
    JpegPhoto photo(readFixture("420.jpg"));
    const JpegPlanes expected = decodeWhole(photo);
    MComponentHandle component = nullptr;
    ASSERT_EQ(MDecoderInner_ZJL2Create(manager, &component), kOk);
    const auto& table = *static_cast<const JpgDecoderInnerTable*>(component->table);
    JpegPlanes planes(200, 150);
    int32_t firstLine = 0, lines = 150;
    // Creating the component doesn't open a photo. Until the table's own Create has run, decoding
    // is a bad argument.
    EXPECT_EQ(table.DecScanlines(component, planes.pointers, planes.pitches, &firstLine, &lines), kJpgBadArgument);
    // The reference decoding has used this stream, and the core starts reading wherever it stands.
    MStreamSeek(photo.stream, kFromStart, 0);
    ASSERT_EQ(table.Create(component, &photo.param), kJpgOk);
    EXPECT_EQ(table.DecScanlines(component, planes.pointers, planes.pitches, &firstLine, &lines), kJpgOk);
    EXPECT_TRUE(planes == expected);
    EXPECT_EQ(table.Destroy(component), kJpgOk);
}

}  // namespace
