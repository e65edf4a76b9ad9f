/*
 * Sends one photo through the JPEG decoder, encoder and editor components, reached by id and
 * function table. The decoder delivers a reduced picture, the encoder saves its upper part to
 * memory, and the editor turns that file by 180 degrees as coefficients. Each stage reads what the
 * one before produced, so their order is fixed. At the end the turned file is decoded and compared
 * with the planes of the first stage.
 */
#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "testing/fixture.h"
#include "testing/jpeg_photo.h"
#include "testing/stream.h"

namespace {

MComponentHandle create(ZMCMHandle manager, uint32_t id) {
    MComponentHandle component = nullptr;
    // EXPECT rather than ASSERT, because ASSERT can't be used in a function that returns a value.
    EXPECT_EQ(ZMCM_CreateComponent(manager, id, &component), kOk) << std::hex << id;
    return component;
}

// Photo, smaller photo, turned photo: all by ids and function tables, as the application has them.
TEST(JpegComponents, OpenReduceSaveAndTurn) {
    const ZMCMHandle manager = MdUtils_CreateZMCM();
    std::vector<uint8_t> file = readFixture("420_aligned.jpg");
    const MStreamHandle input = MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()));
    const TestStream saved, turned;

    const MComponentHandle reading = create(manager, kJpegDecoder);
    const MDecoderTable& decoder = decoderTable(reading);
    ASSERT_EQ(decoder.Init(reading, input), kOk);
    // Has to be exactly what a reduction by 1, 2, 4 or 8 gives, or the decoder refuses it.
    __tag_size half = {96, 72};
    ASSERT_EQ(decoder.SetProp(reading, kPropOutputSize, &half, sizeof half), kOk);
    uint32_t color = 0;
    ASSERT_EQ(decoder.GetProp(reading, kPropSourceColor, &color, sizeof color), kOk);
    JpegPlanes planes(96, 72);
    int32_t firstLine = 0, lines = 72;
    ASSERT_EQ(decoder.DecScanlines(reading, planes.pointers, planes.pitches, &firstLine, &lines), kOk);
    EXPECT_EQ(decoder.Destroy(reading), kOk);

    const MComponentHandle writing = create(manager, kJpegEncoder);
    const MEncoderTable& encoder = encoderTable(writing);
    MEncCreateInfo info = {saved.handle, 96, 64, color, 0, 0};
    ASSERT_EQ(encoder.Init(writing, &info), kOk);
    lines = 64;
    ASSERT_EQ(encoder.EncScanlines(writing, planes.pointers, planes.pitches, &lines), kOk);
    ASSERT_EQ(encoder.Destroy(writing), kOk);

    // Writing left the stream at its end; the editor needs it from the beginning.
    MStreamSeek(saved.handle, kFromStart, 0);
    const MComponentHandle turning = create(manager, kJpegEditor);
    const MEditorTable& editor = editorTable(turning);
    MEditorCreateInfo streams = {1, saved.handle, turned.handle};
    ASSERT_EQ(editor.Init(turning, &streams), kOk);
    uint32_t transform = kTransformRotate180;
    ASSERT_EQ(editor.SetProp(turning, kEditorTransform, &transform, sizeof transform), kOk);
    MEditorData source = {}, result = {};
    source.kind = MEditorDataKind::kCoefficients;
    ASSERT_EQ(editor.GetDataInfo(turning, nullptr, &source), kOk);
    std::vector<uint8_t> from(static_cast<size_t>(source.pitch[0]) * 4), to(from.size());
    source.plane[0] = from.data();
    // A half turn keeps width and height, so the same layout serves the result.
    result = source;
    result.plane[0] = to.data();
    ASSERT_EQ(editor.ReadDataToMemory(turning, nullptr, &source), kOk);
    ASSERT_EQ(editor.RotateData(turning, &source, &result), kOk);
    ASSERT_EQ(editor.WriteDataFromMemory(turning, &result), kOk);
    ASSERT_EQ(editor.Destroy(turning), kOk);

    const std::string content = turned.content();
    JpegPhoto photo({content.begin(), content.end()});
    const JpegPlanes back = decodeWhole(photo);
    double difference = 0;
    // Sample (0, 0) of the original must lie at (95, 63) after the turn.
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 96; ++x) difference += std::abs(back.at(0, 95 - x, 63 - y) - planes.at(0, x, y));
    // A mean rather than equality: saving as JPEG loses some detail.
    EXPECT_LT(difference / (96 * 64), 4);
    MStreamClose(input);
    MdUtils_DestroyZMCM();
}

}  // namespace
