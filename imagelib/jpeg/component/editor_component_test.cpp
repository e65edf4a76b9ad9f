/*
 * Drives the JPEG editor component through its function table and checks the files that it writes.
 * Editor opens a photo from memory and collects the output, turn() passes coefficients through the
 * component one MCU row of the result at a time, and finish() destroys the component before it
 * reads the output. The tests cover lossless turns, crops at MCU borders, pixels and planes that
 * are read and written back, refused input and damaged files. With ZEL_ORACLES defined, turns are
 * also compared with those of jpegtran.
 */
#include <unistd.h>

#include <cstdio>

#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "imagelib/jpeg/decoder/frame.h"
#include "imagelib/pixels/color_id.h"
#include "platform/bytes.h"
#include "testing/fixture.h"
#include "testing/jpeg_photo.h"
#include "testing/mutate.h"
#include "testing/stream.h"

#ifdef ZEL_ORACLES
#include "testing/jpeg_oracle.h"
#include "testing/quoted.h"
#endif

namespace {

using File = std::vector<uint8_t>;

// Owns all that one editing session needs: the bytes of the photo, the manager, both streams and
// the component. It can't be copied, since two copies would release the same handles.
class Editor {
public:
    // The input stream is opened on m_file and not on the parameter, which is empty after the
    // move. Init's answer is kept in `result` instead of being checked here, so that tests can
    // expect a refusal.
    explicit Editor(File file) : m_file(std::move(file)) {
        ZMCM_Create(nullptr, &m_manager);
        ZMCM_RegisterEx(m_manager, kJpegEditor, kTypeEditor, kSubtypeJpeg, kPriorityBuiltIn, MEditor_ZJL2Create);
        constexpr uint32_t kEveryMcu = 1;
        ZMCM_SetGlobalData(m_manager, kSharedJpegIndexInterval, &kEveryMcu, sizeof kEveryMcu);
        m_input = MStreamOpenFromMemoryBlock(m_file.data(), static_cast<uint32_t>(m_file.size()));
        EXPECT_EQ(ZMCM_CreateComponent(m_manager, kJpegEditor, &component), kOk);
        MEditorCreateInfo info = {1, m_input, output.handle};
        result = table().Init(component, &info);
    }
    ~Editor() {
        // The component goes first, because it was given the input stream and came from the
        // manager. After finish() the handle is null and there is nothing left to destroy.
        if (component) table().Destroy(component);
        MStreamClose(m_input);
        ZMCM_Destroy(m_manager);
    }
    Editor(const Editor&) = delete;

    const MEditorTable& table() const { return editorTable(component); }
    template <class Value>
    Value get(uint32_t id) const {
        Value value = {};
        EXPECT_EQ(table().GetProp(component, id, &value, sizeof value), kOk) << std::hex << id;
        return value;
    }
    template <class Value>
    Result set(uint32_t id, Value value) {
        // `value` is a copy, so whatever the component writes back into it is lost. Tests that
        // need the corrected value call SetProp themselves.
        return table().SetProp(component, id, &value, sizeof value);
    }
    File finish() {
        // Taking the handle out first keeps the destructor from destroying the component a second
        // time. Destroy must succeed before the output counts as a whole file.
        EXPECT_EQ(table().Destroy(std::exchange(component, nullptr)), kOk);
        const std::string content = output.content();
        return {content.begin(), content.end()};
    }

    const TestStream output;
    MComponentHandle component = nullptr;
    Result result;

private:
    File m_file;
    ZMCMHandle m_manager = nullptr;
    MStreamHandle m_input = nullptr;
};

// True for the transforms that swap width and height, which are the four that sourceOf() answers
// with columns instead of lines.
bool exchanges(uint32_t transform) { return transform == 3 || transform >= 5; }

// The part of the source that becomes lines `top` to `bottom` of the result, `width` wide.
__tag_rect sourceOf(uint32_t transform, __tag_size size, int32_t top, int32_t bottom) {
    const auto [w, h] = size;
    switch (transform) {
        case kTransformFlip:
        case kTransformRotate180:
            return {0, h - bottom, w, h - top};
        case kTransformRotate90:
        case kTransformTranspose:
            return {top, 0, bottom, h};
        case kTransformRotate270:
        case kTransformTransverse:
            return {w - bottom, 0, w - top, h};
        default:
            return {0, top, w, bottom};
    }
}

// One MCU row of the result after the other, as files are turned.
Result turn(Editor& editor, uint32_t transform) {
    // The output size is read before it is set below, so here it still stands for the size of the
    // source.
    const auto size = editor.get<__tag_size>(kEditorOutputSize), mcu = editor.get<__tag_size>(kEditorMcuSize);
    const bool exchanged = exchanges(transform);
    const __tag_size newSize = exchanged ? __tag_size{size.cy, size.cx} : size;
    // Height of one MCU row in the result. When the sides are exchanged, the width of a source MCU
    // becomes its height, which matters for MCUs of 16 x 8.
    const int32_t band = exchanged ? mcu.cx : mcu.cy;
    // A sample strip, used to learn the layout of the buffers. All strips have the same size, so
    // one call to GetDataInfo is enough for the loop.
    const __tag_rect first = exchanged ? __tag_rect{0, 0, band, newSize.cx} : __tag_rect{0, 0, newSize.cx, band};
    MEditorData source = {}, result = {};
    source.kind = result.kind = MEditorDataKind::kCoefficients;
    ZEL_TRY(editor.table().GetDataInfo(editor.component, &first, &source));
    result = source;
    if (exchanged) {
        std::swap(result.width[0], result.height[0]);
        // The source strip is one MCU wide and many high, and the result is one row of all of
        // them. With 768 bytes for an MCU of 16 x 16 and a strip 144 lines high, the row takes 768
        // * 144 / 16 = 6912 bytes, or 9 MCUs.
        result.pitch[0] = source.pitch[0] * source.height[0] / mcu.cy;
    }
    // Both halves hold the same MCUs, so one size serves for the two: the result comes first, the
    // source after it. The filling makes a coefficient that nobody writes -1 instead of an
    // inconspicuous 0.
    File buffer(2 * static_cast<size_t>(result.pitch[0]), 0xFF);
    result.plane[0] = buffer.data();
    source.plane[0] = buffer.data() + result.pitch[0];
    ZEL_TRY(editor.set(kEditorRegion, __tag_rect{0, 0, size.cx, size.cy}));
    ZEL_TRY(editor.set(kEditorTransform, transform));
    ZEL_TRY(editor.set(kEditorOutputSize, newSize));
    // Goes down the result from top to bottom, since WriteDataFromMemory is given no position and
    // appends. A last band that isn't a full MCU high is left out, so callers pass pictures made
    // of whole MCUs.
    for (int32_t top = 0; top + band <= newSize.cy; top += band) {
        const __tag_rect region = sourceOf(transform, size, top, top + band);
        ZEL_TRY(editor.table().ReadDataToMemory(editor.component, &region, &source));
        ZEL_TRY(editor.table().RotateData(editor.component, &source, &result));
        ZEL_TRY(editor.table().WriteDataFromMemory(editor.component, &result));
    }
    return kOk;
}

#ifdef ZEL_ORACLES

File jpegtran(const std::string& options, const std::string& name) {
    std::FILE* pipe = popen(("jpegtran " + options + " " + quoted(fixturePath(name)) + " 2>/dev/null").c_str(), "r");
    File result(1 << 20);
    // Takes at most 1 MiB and then shrinks the buffer to the bytes that were read.
    result.resize(std::fread(result.data(), 1, result.size(), pipe));
    EXPECT_EQ(pclose(pipe), 0);
    return result;
}

TEST(JpegEditorComponent, TurnsLikeThePublicTool) {
    constexpr struct {
        uint32_t transform;
        const char* options;
    } kTransforms[] = {
        {kTransformMirror, "-flip horizontal"}, {kTransformFlip, "-flip vertical"},
        {kTransformRotate90, "-rotate 90"},     {kTransformRotate180, "-rotate 180"},
        {kTransformRotate270, "-rotate 270"},   {kTransformTranspose, "-transpose"},
        {kTransformTransverse, "-transverse"},
    };
    for (const std::string name :
         {"420_aligned.jpg", "422_aligned.jpg", "440_aligned.jpg", "444_aligned.jpg", "gray_aligned.jpg",
          "rgb_aligned.jpg", "quality_5_aligned.jpg", "sampling_21_21_21_aligned.jpg", "420_aligned_progressive.jpg"})
        for (const auto& [transform, options] : kTransforms) {
            Editor editor(readFixture(name));
            ASSERT_EQ(editor.result, kOk) << name;
            ASSERT_EQ(turn(editor, transform), kOk) << name << ' ' << options;
            const File file = editor.finish();
            // Coefficients, tables and factors are compared and not the bytes of the files,
            // because two encoders may code the same blocks differently.
            const OracleCoefficients ours = oracleCoefficients(file),
                                     theirs = oracleCoefficients(jpegtran(options, name));
            EXPECT_EQ(ours.width, theirs.width) << name << ' ' << options;
            EXPECT_EQ(ours.height, theirs.height) << name << ' ' << options;
            // Has to stop the test when it fails, as the loop below uses the same index for both
            // lists.
            ASSERT_EQ(ours.components.size(), theirs.components.size());
            for (size_t i = 0; i < ours.components.size(); ++i) {
                EXPECT_EQ(ours.components[i].h, theirs.components[i].h) << name << ' ' << options;
                EXPECT_TRUE(ours.components[i].quant == theirs.components[i].quant) << name << ' ' << options;
                EXPECT_TRUE(ours.components[i].blocks == theirs.components[i].blocks) << name << ' ' << options;
            }
            JpegPhoto photo(file);
            // Only the RGB fixture has a name that starts with 'r'. Its turned file must still be
            // recognised as RGB.
            EXPECT_EQ(photo.get<uint32_t>(kJpgDecRgb), name[0] == 'r') << name;
        }
}

#endif

File turned(const File& file, uint32_t transform) {
    Editor editor(file);
    EXPECT_EQ(turn(editor, transform), kOk);
    return editor.finish();
}

TEST(JpegEditorComponent, FourQuarterTurnsAreNone) {
    for (const std::string name : {"420_aligned", "422_aligned", "gray_aligned", "quality_5_aligned"}) {
        // The reference has been through the editor once without a turn, so that both sides of the
        // comparison are written by the same encoder. The fixture itself may be coded differently.
        const File once = turned(readFixture(name + ".jpg"), kTransformNone);
        File file = once;
        for (int i = 0; i < 4; ++i) {
            file = turned(file, kTransformRotate90);
            // The first three turns must give a different file and the fourth the same one again,
            // which also catches an editor that doesn't turn at all.
            EXPECT_EQ(file == once, i == 3) << name;
        }
        EXPECT_TRUE(turned(turned(file, kTransformRotate270), kTransformRotate90) == once) << name;
    }
}

// They can't be read by columns, and must not take minutes for it.
TEST(JpegEditorComponent, LargeProgressivePhotosTurnLikeOthers) {
    const auto cropped = [](const char* name) {
        // The last lines don't fill their MCUs.
        File file = readFixture(name);
        // Walks the segments after the two bytes of the start marker. The length counts its own
        // two bytes but not the marker, so the next segment is 2 + length further on.
        for (size_t at = 2; at < file.size(); at += 2 + loadBig16(&file[at + 2]))
            if (file[at + 1] == 0xC0 || file[at + 1] == 0xC2) {
                // In a frame header the height follows the marker, the length and one byte of
                // precision, hence offset 5. The new height is 187 MCUs of 16 lines, so no row is
                // cut.
                storeBig16(&file[at + 5], 2992);
                break;
            }
        return file;
    };
    EXPECT_TRUE(turned(cropped("photo.jpg"), kTransformRotate90) ==
                turned(cropped("photo_progressive.jpg"), kTransformRotate90));
}

// A whole picture in one piece, with lines that are longer than they need to be.
TEST(JpegEditorComponent, TurnsWholePicturesAtOnce) {
    const File file = readFixture("420_aligned.jpg");
    Editor editor(file);
    MEditorData source = {}, result = {};
    source.kind = MEditorDataKind::kCoefficients;
    ASSERT_EQ(editor.table().GetDataInfo(editor.component, nullptr, &source), kOk);
    // The picture is 144 lines high, which makes 9 MCU rows of 16 lines. The result has 12 shorter
    // rows and gets twice the room, because its lines are made longer than necessary below.
    File from(static_cast<size_t>(source.pitch[0]) * 9), to(2 * from.size());
    source.plane[0] = from.data();
    result = source;
    result.plane[0] = to.data();
    ASSERT_EQ(editor.set(kEditorTransform, kTransformRotate90), kOk);
    ASSERT_EQ(editor.set(kEditorOutputSize, __tag_size{144, 192}), kOk);
    ASSERT_EQ(editor.table().ReadDataToMemory(editor.component, nullptr, &source), kOk);
    // A row of the turned picture has 9 MCUs of six blocks, each with 64 coefficients of two
    // bytes. Room for 8 is too little and must be refused; room for 10 leaves one MCU unused at
    // the end of each row.
    result.pitch[0] = 8 * 6 * 128;
    EXPECT_EQ(editor.table().RotateData(editor.component, &source, &result), kBadArgument) << "rows would overlap";
    result.pitch[0] = 10 * 6 * 128;
    ASSERT_EQ(editor.table().RotateData(editor.component, &source, &result), kOk);
    // `result` began as a copy of `source` with a width of 192, so RotateData must have filled in
    // the new size.
    EXPECT_EQ(result.width[0], 144);
    ASSERT_EQ(editor.table().WriteDataFromMemory(editor.component, &result), kOk);
    EXPECT_EQ(editor.table().WriteDataFromMemory(editor.component, &result), kBadArgument) << "all is written";
    EXPECT_TRUE(editor.finish() == turned(file, kTransformRotate90));
}

TEST(JpegEditorComponent, CropsAtMcuBorders) {
    const File file = readFixture("420_640x481.jpg");
    Editor editor(file);
    __tag_rect region = {70, 40, 200, 100};
    // SetProp is called directly because it writes the corrected region back. The borders move
    // outwards to multiples of 16: 70 and 40 become 64 and 32, 200 and 100 become 208 and 112.
    ASSERT_EQ(editor.table().SetProp(editor.component, kEditorRegion, &region, sizeof region), kOk);
    EXPECT_EQ(region, (__tag_rect{64, 32, 208, 112}));
    const __tag_size size = {region.right - region.left, region.bottom - region.top};
    ASSERT_EQ(editor.set(kEditorOutputSize, size), kOk);
    MEditorData data = {};
    data.kind = MEditorDataKind::kCoefficients;
    ASSERT_EQ(editor.table().GetDataInfo(editor.component, &region, &data), kOk);
    // The corrected region is 80 lines high, so there are 5 MCU rows.
    File buffer(static_cast<size_t>(data.pitch[0]) * 5);
    data.plane[0] = buffer.data();
    ASSERT_EQ(editor.table().ReadDataToMemory(editor.component, &region, &data), kOk);
    ASSERT_EQ(editor.table().WriteDataFromMemory(editor.component, &data), kOk);
    JpegPhoto whole(file), part(editor.finish());
    const JpegPlanes expected = decodeWhole(whole), cropped = decodeWhole(part);
    // The blocks are copied and not coded anew, so the luminance must match exactly, shifted by
    // the corner at 64, 32.
    EXPECT_EQ(part.get<JpgSize>(kJpgDecSize), (JpgSize{144, 80}));
    for (int y = 0; y < 80; ++y)
        for (int x = 0; x < 144; ++x) ASSERT_EQ(cropped.at(0, x, y), expected.at(0, x + 64, y + 32)) << x << ", " << y;
}

// Pixels and planes out of one photo, and into another.
TEST(JpegEditorComponent, GivesAndTakesPixels) {
    for (const std::string name : {"420", "422", "440", "444", "gray"}) {
        const Picture picture = readFixturePictures(name + ".ppm").at(0);
        const int samples = picture.channels;
        Editor editor(readFixture(name + ".jpg"));
        // Pixels don't need MCU borders, so the corner is odd on purpose: 147 x 131 pixels.
        const __tag_rect region = {33, 19, 180, 150};
        MEditorData data = {};
        data.kind = MEditorDataKind::kPixels;
        ASSERT_EQ(editor.table().GetDataInfo(editor.component, &region, &data), kOk);
        // Three bytes for each of 147 pixels are 441, rounded up to a multiple of four. Grey
        // photos give three bytes as well.
        EXPECT_EQ(data.pitch[0], 444);
        File pixels(static_cast<size_t>(data.pitch[0]) * 131);
        data.plane[0] = pixels.data();
        ASSERT_EQ(editor.table().ReadDataToMemory(editor.component, &region, &data), kOk) << name;
        // Pixels come with blue first, while the picture has red first, hence 2 - i. A grey
        // picture has one channel, with which all three bytes are compared.
        double difference = 0;
        for (int y = 0; y < 131; ++y)
            for (int x = 0; x < 147; ++x)
                for (int i = 0; i < 3; ++i)
                    difference += std::abs(pixels[static_cast<size_t>(data.pitch[0] * y + 3 * x + i)] -
                                           picture.at(x + 33, y + 19)[samples == 1 ? 0 : 2 - i]);
        EXPECT_LT(difference / (3 * 147 * 131), 2.5) << name;

        // The pixels just read become a picture of their own, so the file must be as large as the
        // region and not as the photo.
        ASSERT_EQ(editor.set(kEditorOutputSize, __tag_size{147, 131}), kOk);
        ASSERT_EQ(editor.table().WriteDataFromMemory(editor.component, &data), kOk) << name;
        JpegPhoto photo(editor.finish());
        const JpegPlanes written = decodeWhole(photo);
        JpegPhoto original(readFixture(name + ".jpg"));
        const JpegPlanes before = decodeWhole(original);
        difference = 0;
        for (int y = 0; y < 131; ++y)
            for (int x = 0; x < 147; ++x) difference += std::abs(written.at(0, x, y) - before.at(0, x + 33, y + 19));
        // The limit is wider than the one above, since these samples have been decoded, converted
        // and compressed once more.
        EXPECT_LT(difference / (147 * 131), 3.5) << name;
    }
}

// Pixels stay as they are, but the file that a quarter turn prepares has its chrominance halved the other way.
TEST(JpegEditorComponent, TakesPixelsForAFileThatIsTurned) {
    for (const char* name : {"422.jpg", "440.jpg"}) {
        Editor editor(readFixture(name));
        MEditorData data = {};
        data.kind = MEditorDataKind::kPixels;
        ASSERT_EQ(editor.table().GetDataInfo(editor.component, nullptr, &data), kOk);
        File pixels(static_cast<size_t>(data.pitch[0]) * 150);
        data.plane[0] = pixels.data();
        ASSERT_EQ(editor.table().ReadDataToMemory(editor.component, nullptr, &data), kOk);
        // Set between reading and writing, so it affects the file that is written but not the
        // pixels in the buffer.
        ASSERT_EQ(editor.set(kEditorTransform, kTransformRotate90), kOk);
        ASSERT_EQ(editor.table().WriteDataFromMemory(editor.component, &data), kOk);
        JpegPhoto before(readFixture(name)), after(editor.finish());
        const auto from = before.get<JpgSize>(kJpgDecChromaRatio), to = after.get<JpgSize>(kJpgDecChromaRatio);
        // Width and height of the ratio change places. With 2 x 1 before and 1 x 2 after, pixel
        // (5, 5) belongs to chrominance sample (2, 5) in the old file and (5, 2) in the new one.
        EXPECT_EQ(to, (JpgSize{from.height, from.width}));
        const JpegPlanes expected = decodeWhole(before), written = decodeWhole(after);
        double difference = 0;
        for (int y = 0; y < 150; ++y)
            for (int x = 0; x < 200; ++x)
                difference += std::abs(written.at(1, x / to.width, y / to.height) -
                                       expected.at(1, x / from.width, y / from.height));
        EXPECT_LT(difference / (150 * 200), 3) << name;
    }
}

TEST(JpegEditorComponent, PhotosOfRedGreenAndBlueAreNotTakenForOthers) {
    Editor editor(readFixture("rgb.jpg"));
    MEditorData data = {};
    data.kind = MEditorDataKind::kPixels;
    // Room for 200 x 150 pixels of three bytes. The layout is still answered, but both reading and
    // writing pixels are refused.
    File pixels(600 * 150);
    ASSERT_EQ(editor.table().GetDataInfo(editor.component, nullptr, &data), kOk);
    data.plane[0] = pixels.data();
    EXPECT_EQ(editor.table().ReadDataToMemory(editor.component, nullptr, &data), kUnsupported);
    EXPECT_EQ(editor.table().WriteDataFromMemory(editor.component, &data), kUnsupported);
}

// The rest of a row that is too long would come from lines that the caller doesn't have.
TEST(JpegEditorComponent, RowsEndWhereThePictureDoes) {
    Editor editor(readFixture("420_aligned.jpg"));
    MEditorData data = {};
    data.kind = MEditorDataKind::kCoefficients;
    // 7 MCUs of the 12 in a row. The first write leaves 5 free, so a second one of 7 doesn't fit.
    // The buffer stays zero, as its content doesn't matter here.
    const __tag_rect piece = {0, 0, 112, 16};
    ASSERT_EQ(editor.table().GetDataInfo(editor.component, &piece, &data), kOk);
    File row(static_cast<size_t>(data.pitch[0]));
    data.plane[0] = row.data();
    EXPECT_EQ(editor.table().WriteDataFromMemory(editor.component, &data), kOk);
    EXPECT_EQ(editor.table().WriteDataFromMemory(editor.component, &data), kBadArgument) << "7 of 12 MCUs are there";
}

// Their chrominance is written as halved across, whatever it was downwards.
TEST(JpegEditorComponent, RewritesPhotosWithUnusualFactors) {
    // `lines` is the number of picture lines that share one line of chrominance in the source.
    for (const auto& [name, lines] : {std::pair("sampling_24", 4), {"sampling_41_21_21", 1}}) {
        const File file = readFixture(std::string(name) + ".jpg");
        Editor editor(file);
        ASSERT_EQ(editor.result, kOk);
        MEditorData data = {};
        data.kind = MEditorDataKind::kCoefficients;
        // Coefficients are refused for such photos, but planes of samples are still given and
        // taken.
        EXPECT_EQ(editor.table().GetDataInfo(editor.component, nullptr, &data), kUnsupported);
        data.kind = MEditorDataKind::kPlanes;
        ASSERT_EQ(editor.table().GetDataInfo(editor.component, nullptr, &data), kOk);
        File planes[3];
        for (int i = 0; i < 3; ++i) {
            planes[i].resize(static_cast<size_t>(data.pitch[i]) * 160);
            data.plane[i] = planes[i].data();
        }
        ASSERT_EQ(editor.table().ReadDataToMemory(editor.component, nullptr, &data), kOk);
        ASSERT_EQ(editor.table().WriteDataFromMemory(editor.component, &data), kOk);
        JpegPhoto before(file), after(editor.finish());
        EXPECT_EQ(after.get<JpgSampling>(kJpgDecSampling), kJpg422);
        const JpegPlanes expected = decodeWhole(before), written = decodeWhole(after);
        double difference = 0;
        for (int y = 0; y < 150; ++y)
            for (int x = 0; x < 100; ++x) difference += std::abs(written.at(1, x, y) - expected.at(1, x, y / lines));
        EXPECT_LT(difference / (150 * 100), 3) << name;
    }
}

TEST(JpegEditorComponent, KnowsWhatItTakes) {
    Editor editor(readFixture("420.jpg"));
    EXPECT_EQ(editor.get<uint32_t>(kEditorColor), kOldYuvPlanar22);
    EXPECT_EQ(editor.get<__tag_size>(kEditorMcuSize), (__tag_size{16, 16}));
    // Transforms go from 0 to 7, so 8 is the first that must be refused.
    EXPECT_EQ(editor.set(kEditorTransform, 8u), kBadArgument);
    EXPECT_EQ(editor.set(kEditorYuvRange, 0x4000u), kBadArgument);
    EXPECT_EQ(editor.set(kEditorYuvRange, 0x2000u), kOk);
    uint32_t color = 7;
    // An unknown colour isn't an error: the call succeeds and puts the colour that the editor does
    // take in its place.
    EXPECT_EQ(editor.table().SetProp(editor.component, kEditorColor, &color, sizeof color), kOk);
    EXPECT_EQ(color, kOldYuvPlanar22);
    MEditorData data = {};
    data.kind = MEditorDataKind::kCoefficients;
    // Left and right are equal, so the region has height but no width.
    const __tag_rect empty = {16, 16, 16, 32};
    EXPECT_EQ(editor.table().GetDataInfo(editor.component, &empty, &data), kBadArgument);
}

TEST(JpegEditorComponent, RefusesPhotosWhoseChromaIsAQuarter) {
    EXPECT_EQ(Editor(readFixture("411_aligned.jpg")).result, kUnsupported);
}

// Only results and clean memory count: what a damaged photo shows is anybody's guess.
TEST(JpegEditorComponent, DamagedPhotosDoNoHarm) {
    std::vector<File> samples;
    for (const char* name : {"420_aligned", "422_aligned", "420_aligned_progressive", "quality_5_aligned"})
        samples.push_back(readFixture(std::string(name) + ".jpg"));
    forEachMutation(samples, 300, [&](File& bytes) {
        Editor editor(bytes);
        // A photo that is refused at once is a good outcome, and the destructor cleans up.
        if (editor.result != kOk) return;
        const auto size = editor.get<__tag_size>(kEditorOutputSize);
        const auto mcu = editor.get<__tag_size>(kEditorMcuSize);
        // Only whole MCUs are turned without loss, and callers look first.
        if (size.cx > 1024 || size.cy > 1024 || size.cx % mcu.cx || size.cy % mcu.cy) return;
        // The length of the file picks one of the eight transforms, so the same bytes get the same
        // turn again. The result is ignored, as a damaged photo may fail at any step.
        turn(editor, static_cast<uint32_t>(bytes.size() % 8));
        // finish() isn't used because it expects success, and completing a damaged photo may fail.
        editor.table().Destroy(std::exchange(editor.component, nullptr));
    });
}

}  // namespace
