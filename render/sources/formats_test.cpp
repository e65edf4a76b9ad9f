// Every form of PNG, and the formats that need a component from outside.

#include "imagelib/components/instance.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "render/context.h"
#include "render/test_scene.h"
#include "testing/fixture.h"
#include "testing/photo_file.h"
#include "testing/public_codecs.h"

namespace DozezUveraEngine {
namespace {

using namespace std::string_literals;

Picture wholePicture(ILayer* layer, int width, int height, Result expected = kFinished) {
    Picture picture(width, height, 4);
    MBITMAP bitmap = viewOf(picture);
    // The start may already end the read or fail, so its result decides whether there are steps to
    // do. Whatever ends the loop is compared with `expected`.
    Result result = layer->GetZoomedOriginalDataStart(width, height, &bitmap, false);
    while (result == kOk) result = layer->GetZoomedOriginalDataDoStep();
    EXPECT_EQ(result, expected);
    return picture;
}

// The colour of what cannot be seen is nobody's business.
Picture visibleOf(Picture picture) {
    // Four samples a pixel, alpha last: {7, 8, 9, 0} becomes {0, 0, 0, 0}, while an alpha of 1
    // keeps its colour.
    for (size_t at = 0; at < picture.samples.size(); at += 4)
        if (picture.samples[at + 3] == 0) std::fill_n(&picture.samples[at], 3, 0);
    return picture;
}

TEST(Png, EveryFormAtItsOwnSizeIsWhatLibpngReads) {
    for (const char* form : {"gray1", "gray8", "grayalpha8", "palette2", "palette8", "rgb8", "rgba8",
                             "gray4_transparent", "palette8_transparent", "rgb8_transparent"})
        for (const char* order : {"", "_interlaced"}) {
            // Gives names such as png_gray1.png and png_gray1_interlaced.png.
            const std::string path = fixturePath("png_"s + form + order + ".png");
            const Picture expected = visibleOf(readWithLibpng(readFile(path)));
            Scene scene;
            EXPECT_TRUE(
                areEqual({expected}, {visibleOf(wholePicture(scene.photo(path, {}), expected.width, expected.height))}))
                << path;
        }
}

#ifdef ZEL_ORACLES
// Lines are halved while they come, unless they come several times.
TEST(Png, IsReducedAlikeWhetherOrNotItIsInterlaced) {
    const TestFolder folder;
    writePhoto(folder / "plain.png", photoPicture(333, 251));
    // The second file is made from the first, so both hold the same pixels and differ in the order
    // of their rows.
    const std::string command = "convert " + folder / "plain.png" + " -interlace PNG " + folder / "interlaced.png";
    ASSERT_EQ(std::system(command.c_str()), 0);
    Scene scene;
    // The full size, then about a half and an eighth rounded up (333 / 8 = 41.6, so 42), a size
    // that is no such fraction, one reduced far more across than down, and a single pixel.
    for (const __tag_size size : {__tag_size{333, 251}, {167, 126}, {42, 32}, {50, 40}, {9, 200}, {1, 1}})
        EXPECT_TRUE(areEqual({wholePicture(scene.photo(folder / "plain.png", {}), size.cx, size.cy)},
                             {wholePicture(scene.photo(folder / "interlaced.png", {}), size.cx, size.cy)}))
            << size.cx;
}
#endif

// A codec whose picture is 8 x 4, whatever the file holds. As GIF or BMP its row y is grey 10 y; as a drawing it is
// white, half transparent, and nothing left of x = 4.
struct MadeUpCodec : MComponent {
    // Static because the library makes the codecs through `create`, which has no way to hand them
    // a test's settings.
    static inline bool isDrawing = false, lacksMemory = false;
    static inline std::vector<int32_t> rows;  // in the order in which they come

    size_t delivered = 0;
    __tag_rect region = {};
    MVectorMatrix matrix = {{{1, 0, 0}, {0, 1, 0}}};

    uint32_t get(uint32_t id, void* value, int32_t size) const {
        GIFFrameInfo frame = {};
        frame.width = 8, frame.height = 4, frame.interlaced = 1;
        switch (id) {
            case kPropImageSize:
            case kPropOutputSize:
                return giveValue(__tag_size{8, 4}, value, size);
            case kPropPictureSize:
                return giveValue(MVectorSize{8, 4}, value, size);
            case kPropSourceColor:
                return giveValue(isDrawing ? kColorRgba32 : kOldRgb24, value, size);
            case kPropHasAlpha:
                // The first row doubles as a switch: {0, 1, 2, 3} claims transparency and {2, 0,
                // 1, 3} does not. The list must not be empty.
                return giveValue(uint32_t{rows.front() == 0}, value, size);
            case kPropGifFrame:
                return giveValue(frame, value, size);
            default:
                return kUnsupported;
        }
    }
    uint32_t set(uint32_t id, const void* value, int32_t size) {
        if (id == kPropOutputRegion) takeValue(region, value, size);
        if (id == kPropMatrix) takeValue(matrix, value, size);
        // The drawing is 8 wide, so an output width of 16 makes the horizontal scale 2.
        if (id == kPropOutputSize) matrix.row[0][0] = static_cast<const __tag_size*>(value)->cx / 8.0;
        return kOk;
    }
    uint32_t decode(uint8_t* pixels, int32_t pitch, int32_t* firstLine, int32_t* lineCount) {
        // Refuses before `delivered` moves on, so a later try loses no row.
        if (lacksMemory) return kNoMemory;
        if (!isDrawing) {
            *firstLine = rows[delivered++];
            *lineCount = 1;
            // Three bytes for each of the 8 pixels, as kOldRgb24 promises: row 3 becomes 30
            // throughout.
            std::fill_n(pixels, 8 * 3, uint8_t(10 * *firstLine));
        }
        // The edge at x = 4 is carried through the matrix, and pixels left of it stay untouched.
        // 128 in all four samples is white premultiplied by an alpha of 128.
        for (int y = 0; isDrawing && y < *lineCount; ++y)
            for (int x = region.left; x < region.right; ++x)
                if (x >= 4 * matrix.row[0][0] + matrix.row[0][2])
                    std::fill_n(pixels + y * pitch + 4 * (x - region.left), 4, 128);
        return kOk;
    }

    static uint32_t create(ZMCMHandle, MComponentHandle* component) {
        using Self = MadeUpCodec*;
        // Static, since each component keeps a pointer to the table after `create` has returned.
        // The handle is the object itself, so the entries can cast it back.
        static const MDecoderTable kTable = {
            [](MComponentHandle, void*) { return kOk; },
            [](MComponentHandle self) { return delete Self(self), kOk; },
            [](MComponentHandle, uint32_t* id) { return *id = 0x81001777, kOk; },
            nullptr,
            [](MComponentHandle self, uint32_t id, void* value, int32_t size) {
                return Self(self)->get(id, value, size);
            },
            [](MComponentHandle self, uint32_t id, void* value, int32_t size) {
                return Self(self)->set(id, value, size);
            },
            [](MComponentHandle self, uint8_t* const* planes, const int32_t* pitches, int32_t* first, int32_t* count) {
                return Self(self)->decode(planes[0], pitches[0], first, count);
            },
            nullptr,
            nullptr};
        *component = new MadeUpCodec{{&kTable}};
        return kOk;
    }
};

class ForeignFormats : public testing::Test, public Scene {
protected:
    IFileLayer* layerOf(uint32_t subtype, const std::string& header, std::vector<int32_t> rows,
                        const Place& place = {}) {
        // These settings are shared, so a later call also changes what the codecs of earlier
        // layers deliver.
        MadeUpCodec::isDrawing = subtype == kSubtypeSvg;
        MadeUpCodec::rows = std::move(rows);
        ZMCM_RegisterEx(static_cast<CGlobalContext*>(context)->components(), 0x81001700 + subtype, kTypeDecoder,
                        subtype, kPriorityBuiltIn, MadeUpCodec::create);
        // The bytes serve only to have the format recognised; the codec never looks at the stream.
        writeFile(m_folder / "picture", header + std::string(64, '\0'));
        return photo(m_folder / "picture", place);
    }
    TestFolder m_folder;
};

TEST_F(ForeignFormats, RowsGoWhereTheCodecSaysAndNeverOutside) {
    // The s suffix keeps the whole literal; as a plain C string it would end at its first zero
    // byte.
    const std::string gif = "GIF89a\x08\0\x04\0\0\0\0"s;
    // With the first row first this codec claims transparency, which a BMP is never believed.
    const std::string bmp = "BM\0\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x08\0\0\0\x04\0\0\0\x01\0\x18\0"s;
    const auto expectGreys = [](const Picture& picture) {
        // The two pointers span the last two samples of the row's last pixel, its third colour and
        // its alpha: {30, 255} for row 3.
        for (int y = 0; y < 4; ++y)
            EXPECT_EQ(std::vector(picture.at(7, y) + 2, picture.at(8, y)),
                      (std::vector<uint8_t>{uint8_t(10 * y), 255}));
    };
    expectGreys(wholePicture(layerOf(kSubtypeGif, gif, {2, 0, 1, 3}), 8, 4));
    expectGreys(wholePicture(layerOf(kSubtypeBmp, bmp, {0, 1, 2, 3}), 8, 4));
    // Row 4 lies below a picture whose rows are 0 to 3, so the read must fail and not write there.
    wholePicture(layerOf(kSubtypeGif, gif, {2, 0, 4, 3}), 8, 4, kBadArgument);
}

TEST_F(ForeignFormats, APageThatLacksAPictureForLackOfMemoryTriesAgain) {
    constexpr __tag_rect kSheet = {0, 0, 100, 80};
    IPage* const sheet = page(100, 80, 0);
    // The four rows are listed twice because `delivered` runs on while a codec lives, and a second
    // pass by the same one would otherwise run past the end.
    frame(sheet, layerOf(kSubtypeBmp, "BM\0\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x08\0\0\0\x04\0\0\0\x01\0\x18\0"s,
                         {0, 1, 2, 3, 0, 1, 2, 3}, {50, 40, 80, 40}));
    MadeUpCodec::lacksMemory = true;
    Picture drawn(100, 80);
    MBITMAP bitmap = viewOf(drawn);
    ASSERT_EQ(sheet->Request(&kSheet, DRM_HQ_ONLY, kColorRgb24), kOk);
    stepToEnd(sheet);
    // The request was accepted and its steps ran; the shortage shows only when the pixels are
    // fetched.
    EXPECT_EQ(sheet->Get(&kSheet, &bitmap, DQ_HIGH), kNoMemory);
    MadeUpCodec::lacksMemory = false;
    // Nothing about the page has changed since, so it must remember by itself that its result was
    // incomplete. Rows 2 and 3 are grey 20 and 30, hence the bound of 15.
    EXPECT_GT(draw(sheet, kSheet).at(50, 55)[0], 15);
}

TEST_F(ForeignFormats, ADrawingIsDrawnUnderTheMatrixInPlainColours) {
    IFileLayer* const layer = layerOf(kSubtypeSvg, "<?xml version='1.0'?><svg/>", {0}, {50, 40, 80, 70});
    __tag_size size;
    // The file's text names no size, so 8 x 4 can only come from the codec.
    EXPECT_EQ(layer->GetOriSize(&size.cx, &size.cy), kOk);
    EXPECT_EQ(size, (__tag_size{8, 4}));
    IPage* const sheet = page(100, 80, 0);
    frame(sheet, layer);
    const Picture drawn = draw(sheet, {0, 0, 100, 80});
    // Drawn 80 wide, the picture has a scale of 80 / 8 = 10; with an offset of 10 its edge falls
    // at 4 * 10 + 10 = 50, between these two pixels.
    EXPECT_TRUE(hasColor(drawn, 49, 74, {}, 0));
    EXPECT_TRUE(hasColor(drawn, 50, 74, kGrey, 0));

    const Picture zoomed = wholePicture(photo(m_folder / "picture", {}), 16, 8);
    // At twice the size the edge is at x = 8, so pixel 7 is empty and pixel 8 is filled. The
    // codec's premultiplied 128s must come out as plain white, 255, with alpha 128.
    EXPECT_EQ(std::vector(zoomed.at(7, 7), zoomed.at(9, 7)), (std::vector<uint8_t>{0, 0, 0, 0, 255, 255, 255, 128}));
    EXPECT_FALSE(fileMask(m_folder / "picture", {})->IsValid());
}

}  // namespace
}  // namespace DozezUveraEngine
