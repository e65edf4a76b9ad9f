/*
 * Encodes pictures through the JPEG encoder component and decodes the written file again, to
 * compare layout and samples with the source. A manager is given the encoder, then the component
 * is created, initialised with a stream, set up, fed with lines and destroyed. Destroying comes
 * before the stream is read, since bytes can wait in the encoder's buffer until then. Two tests
 * leave this path: one uses the encode handles, the other the bare encoder, which gets its stream
 * with each picture.
 */
#include "imagelib/codec/encode.h"
#include "imagelib/components/properties.h"
#include "imagelib/jpeg/component/test_manager.h"
#include "imagelib/jpeg/jpeg.h"
#include "imagelib/pixels/color_id.h"
#include "testing/fixture.h"
#include "testing/jpeg_photo.h"
#include "testing/stream.h"

namespace {

struct Manager : TestManager {
    Manager() : TestManager(kJpegEncoder, kTypeEncoder, MEncoder_ZJL2Create) {}
};

struct Encoder {
    explicit Encoder(ZMCMHandle manager) { EXPECT_EQ(ZMCM_CreateComponent(manager, kJpegEncoder, &component), kOk); }
    // Frees the component when a failed ASSERT leaves the test early. After destroy() the handle
    // is null and nothing is left to do.
    ~Encoder() {
        if (component) table().Destroy(component);
    }
    const MEncoderTable& table() const { return encoderTable(component); }
    Result init(MStreamHandle stream, uint32_t width, uint32_t height, uint32_t colorId) {
        MEncCreateInfo info = {stream, width, height, colorId, 0, 0};
        return table().Init(component, &info);
    }
    // The component gets the address of a copy, so whatever it writes back is lost. A test that
    // wants the answer calls SetProp itself.
    template <class Value>
    Result set(uint32_t id, Value value) {
        return table().SetProp(component, id, &value, sizeof value);
    }
    // The handle is cleared before the call, whatever the result, so the destructor can't destroy
    // the component a second time.
    Result destroy() { return table().Destroy(std::exchange(component, nullptr)); }

    MComponentHandle component = nullptr;
};

TEST(JpegEncoderComponent, SavesEveryLayout) {
    const Manager manager;
    constexpr struct {
        const char* name;
        uint32_t colorId;
        JpgSampling sampling;
    } kFiles[] = {{"420", kOldYuvPlanar22, kJpg420},
                  {"422", kOldYuvPlanar21, kJpg422},
                  {"440", kOldYuvPlanar12, kJpg440},
                  {"444", kOldYuvPlanar11, kJpg444},
                  {"gray", kOldGray8, kJpgGrey}};
    for (const auto& file : kFiles) {
        JpegPhoto photo(readFixture(std::string(file.name) + ".jpg"));
        const JpegPlanes planes = decodeWhole(photo);
        const TestStream stream;
        Encoder encoder(manager);
        ASSERT_EQ(encoder.init(stream.handle, 200, 150, file.colorId), kOk);
        EXPECT_EQ(encoder.set(kPropBandColor, file.colorId), kOk);
        EXPECT_EQ(encoder.set(kPropQuality, 100), kOk);
        int32_t lines = 150;
        ASSERT_EQ(encoder.table().EncScanlines(encoder.component, planes.pointers, planes.pitches, &lines), kOk);
        ASSERT_EQ(encoder.destroy(), kOk);

        const std::string content = stream.content();
        JpegPhoto again({content.begin(), content.end()});
        ASSERT_EQ(again.result, kJpgOk);
        EXPECT_EQ(again.get<JpgSampling>(kJpgDecSampling), file.sampling);
        const JpegPlanes back = decodeWhole(again);
        // Only the first plane is compared. JPEG loses a little even at quality 100, so a
        // difference of 3 is allowed.
        for (int y = 0; y < 150; ++y)
            for (int x = 0; x < 200; ++x) ASSERT_NEAR(back.at(0, x, y), planes.at(0, x, y), 3) << file.name;
    }
}

TEST(JpegEncoderComponent, NamesTheColourThatItTakesInstead) {
    const Manager manager;
    const TestStream stream;
    Encoder encoder(manager);
    EXPECT_EQ(encoder.init(stream.handle, 200, 150, 16), kUnsupported);
    uint32_t color = 5;
    // The call offers 5 and gets a colour back in the same variable. The refused Init before it
    // leaves the component fit for another one.
    encoder.table().SetProp(encoder.component, kPropBandColor, &color, sizeof color);
    EXPECT_EQ(color, kOldYuvPlanar22);
    EXPECT_EQ(encoder.init(stream.handle, 200, 150, color), kOk);
    EXPECT_EQ(encoder.set(kPropBandColor, kOldGray8), kUnsupported) << "the planes are chosen already";
    // Another layout with three planes is still taken after Init, unlike grey with its single
    // plane.
    EXPECT_EQ(encoder.set(kPropBandColor, kOldYuvPlanar11), kOk);
}

TEST(JpegEncoderComponent, AFullDiskIsNoSavedPhoto) {
    const Manager manager;
    JpegPhoto photo(readFixture("420.jpg"));
    const JpegPlanes planes = decodeWhole(photo);
    // Too small for the photo, so the stream is full before the file is complete.
    std::vector<uint8_t> disk(3000);
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(disk.data(), 3000);
    Encoder encoder(manager);
    ASSERT_EQ(encoder.init(stream, 200, 150, kOldYuvPlanar22), kOk);
    int32_t lines = 150;
    // All of it still fits the encoder's own buffer.
    EXPECT_EQ(encoder.table().EncScanlines(encoder.component, planes.pointers, planes.pitches, &lines), kOk);
    EXPECT_EQ(encoder.destroy(), kWriteFailed);
    // Destroy still writes to the stream, so the stream is closed after it.
    MStreamClose(stream);
}

// The way every picture is saved: pixels in, a file out.
TEST(JpegEncoderComponent, EncodeHandlesSavePixels) {
    const Manager manager;
    std::vector<Picture> pictures = readFixturePictures("420.ppm");
    Picture& picture = pictures.at(0);
    const TestStream stream;
    MIEncHandle encoder;
    ASSERT_EQ(MIEnc_Create(manager, stream.handle, kFormatJpeg, 200, 150, kColorRgb24, &encoder), kOk);
    // RGB samples lie interleaved in one plane, so the other two pointers stay null. A line takes
    // 200 x 3 = 600 bytes.
    const uint8_t* const planes[3] = {picture.samples.data()};
    const int32_t pitches[3] = {600};
    int32_t lines = 150;
    EXPECT_EQ(MIEnc_Scanlines(encoder, planes, pitches, &lines), kOk);
    EXPECT_EQ(MIEnc_Destroy(encoder), kOk);
    const std::string content = stream.content();
    JpegPhoto again({content.begin(), content.end()});
    ASSERT_EQ(again.result, kJpgOk);
    EXPECT_EQ(again.get<JpgSampling>(kJpgDecSampling), kJpg420);
}

// One bare encoder writes any number of pictures, each into a stream of its own.
TEST(JpegEncoderComponent, BareEncodersWritePictureAfterPicture) {
    const Manager manager;
    MComponentHandle component;
    ASSERT_EQ(MEncoderInner_ZJL2Create(manager, &component), kOk);
    const auto& table = *static_cast<const JpgEncoderInnerTable*>(component->table);
    JpgEncCreateParam param = {};
    param.width = 200;
    param.height = 150;
    param.format = kJpgEncPlanar420;
    // Create runs once and names no stream. The streams come with DefaultScanlines, which is why
    // one component can serve several files.
    ASSERT_EQ(table.Create(component, &param), kJpgOk);
    JpegPhoto photo(readFixture("420.jpg"));
    const JpegPlanes planes = decodeWhole(photo);
    const int32_t firstLine = 0, lines = 150;
    const TestStream streams[2];
    for (const TestStream& stream : streams)
        ASSERT_EQ(table.DefaultScanlines(component, planes.pointers, planes.pitches, &firstLine, &lines, stream.handle),
                  kJpgOk);
    EXPECT_GT(streams[0].content().size(), 5000u);
    // Equal bytes show that the first picture leaves nothing behind that changes the second.
    EXPECT_TRUE(streams[0].content() == streams[1].content());
    EXPECT_EQ(table.Destroy(component), kJpgOk);
}

}  // namespace
