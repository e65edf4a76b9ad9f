#include "imagelib/effects/mip.h"

#include <gtest/gtest.h>

#include "imagelib/effects/context.h"
#include "imagelib/effects/merge.h"
#include "imagelib/effects/pixel_drivers.h"
#include "imagelib/pixels/color_id.h"
#include "testing/padded_bitmap.h"

using namespace effects;

namespace {

// One look at neighbours: a line above and a line below.
Result copyRows(Stage& stage, const Band& band) {
    return changePixels(stage.layout, band, [](const auto&, Pixel&, int32_t, int32_t) {});
}
std::span<const Effect> windowEffects() {
    static constexpr Effect kEffects[] = {
        {.id = 0x100, .window = [](const Stage&) { return Window::around(1); }, .slow = copyRows}};
    return kEffects;
}
constexpr EffectFamily kWindowFamilies[] = {windowEffects};

MIPHandle windowHandle(int32_t width, int32_t height) {
    const MBITMAP bitmap = {kColorRgb24, width, height, {}, {}};
    MIPEffect effect = {0x100, nullptr, 0};
    const MIPEffectList list = {&effect, 1, 0};
    MIPHandle handle = nullptr;
    EXPECT_EQ(MIPCreateIn(kWindowFamilies, &bitmap, &bitmap, nullptr, nullptr, &list, &handle), kOk);
    return handle;
}

// The merges without their fast kernels.
std::span<const Effect> slowMerges() {
    static const std::vector<Effect> effects = [] {
        std::vector<Effect> copies(mergeEffects().begin(), mergeEffects().end());
        for (Effect& effect : copies) effect.fast = {};
        return copies;
    }();
    return effects;
}
constexpr EffectFamily kSlowFamilies[] = {slowMerges};

}  // namespace

TEST(Mip, DescribesPixels) {
    struct Case {
        uint32_t colorId, kind;
        int32_t planes, bits, sampleBytes, horizontal, vertical;
        uint32_t masks[3];
    };
    constexpr Case kCases[] = {
        {0x16000777, 1, 1, 24, 3, 0, 0, {0xFF0000, 0xFF00, 0xFF}},
        {0x16001777, 1, 1, 24, 3, 0, 0, {0xFF, 0xFF00, 0xFF0000}},
        {0x15000454, 1, 1, 16, 2, 0, 0, {0xF800, 0x07E0, 0x001F}},
        {0x37004777, 1, 1, 32, 4, 0, 0, {0xFF000000, 0xFF0000, 0xFF00}},
        {0x37005777, 1, 1, 32, 4, 0, 0, {0xFF00, 0xFF0000, 0xFF000000}},
        {0x64000000, 0x20, 1, 8, 1, 0, 0, {}},
        {0x50000811, 2, 3, 8, 1, 2, 2, {}},
        {0x50001811, 4, 3, 8, 1, 2, 2, {}},
        {0x50000410, 0x42, 1, 0, 1, 2, 1, {}},
        {0x70020011, 0x30, 3, 0, 1, 1, 2, {}},
    };
    for (const Case& c : kCases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.colorId);
        MIPPixelInfo info;
        ASSERT_EQ(mbf_GetPixInfo(c.colorId, &info), kOk);
        EXPECT_EQ(info.layoutKind, c.kind);
        EXPECT_EQ(info.planeCount, c.planes);
        EXPECT_EQ(info.bitsPerPixel, c.bits);
        EXPECT_EQ(info.sampleBytes[0], c.sampleBytes);
        EXPECT_EQ(info.horizontal[1], c.horizontal);
        EXPECT_EQ(info.vertical[1], c.vertical);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(info.componentMask[i], c.masks[i]);
    }
    MIPPixelInfo info;
    for (const uint32_t color : {0x50000400u, 0x70000002u, 0x44000000u, 0x14000444u, 0x15000FFFu, 0x63000000u, 0u})
        EXPECT_EQ(mbf_GetPixInfo(color, &info), kBadArgument) << std::hex << color;
    EXPECT_EQ(mbf_GetMaskSize(0xF800), 5);
    EXPECT_EQ(mbf_GetMaskPos(0xF800), 11);
    EXPECT_EQ(mbf_GetMaskPos(0xFF), 0);
    EXPECT_EQ(mbf_GetMaskPos(0), 0);

    const MIPMatrix *forward, *inverse;
    info.colorId = 0x16000777;
    EXPECT_EQ(mbf_GetMatrix(&forward, &inverse, &info), kOk);
    EXPECT_TRUE(forward == &MIP_StdMATRIX && inverse == &MIP_StdMATRIX);
    info.colorId = 0x50002811;
    EXPECT_EQ(mbf_GetMatrix(&forward, &inverse, &info), kOk);
    EXPECT_TRUE(forward == &MIP_RGB2YUV709 && inverse == &MIP_YUV7092RGB);
    info.colorId = 0x70020011;
    EXPECT_EQ(mbf_GetMatrix(&forward, &inverse, &info), kUnsupported);
    EXPECT_TRUE(forward == &MIP_RGB2YCbCr601 && inverse == &MIP_YCbCr6012RGB);
}

TEST(Mip, AnswersQuestions) {
    const struct {
        uint32_t color, effect;
        int32_t supported;
    } cases[] = {{kColorRgb24, kEffectMergePicture, 1}, {kColorYuvPlanar22, kEffectMergeColor, 1},
                 {kColorGray8, kEffectMergePicture, 1}, {kColorRgba32, kEffectMergePicture, 0},
                 {kColorNv21, kEffectMergePicture, 0},  {kColorRgb24, 0x1000, 0}};
    for (const auto& c : cases) EXPECT_EQ(MIPIsSupport(c.color, c.effect), c.supported) << std::hex << c.color;
    EXPECT_EQ(MIPIsSameInOutArea(kEffectMergePicture), 1u);
    EXPECT_EQ(MIPIsSameInOutArea(0x1500), 1u);
    EXPECT_EQ(MIPIsSameInOutArea(0x1501), 0u);
    EXPECT_EQ(MIPIsSupEffMerge(kEffectMergePicture, kEffectMergePicture), 0u);
    MIPEffect one = {kEffectBrightnessContrast, nullptr, 0};
    const MIPEffectList list = {&one, 1, 0};
    EXPECT_EQ(MIPMergeable(kColorRgb24, &list), 0u);

    uint32_t major, minor, build;
    char label[9] = "--------";
    EXPECT_EQ(ImageProcessGetVersionInfo(&major, &minor, &build, label, 8), kOk);
    EXPECT_STREQ(label, "--------");
    EXPECT_EQ(ImageProcessGetVersionInfo(&major, &minor, &build, label, 9), kOk);
    EXPECT_STREQ(label, "11072012");
    EXPECT_TRUE(major == 1 && minor == 0 && build == 8);
}

TEST(Mip, CreationSaysWhatIsWrong) {
    const MBITMAP rgb = {kColorRgb24, 8, 8, {}, {}}, taller = {kColorRgb24, 8, 9, {}, {}};
    const MBITMAP rgba = {kColorRgba32, 8, 8, {}, {}}, bgr = {kColorBgr24, 8, 8, {}, {}};
    const MBITMAP gray = {kColorGray8, 8, 8, {}, {}}, packed = {kColorYuv422Code4, 8, 8, {}, {}};
    const MBITMAP yuv = {kColorYuvPlanar22, 8, 8, {}, {}}, full = {kColorYuvPlanar22 | kYuvBt601Full, 8, 8, {}, {}};
    const MBITMAP upsideDown = {kColorRgb24, 8, -8, {}, {}}, rgbx = {kColorRgbx32, 8, 8, {}, {}};
    const struct {
        const char* why;
        const MBITMAP *to, *from, *picture, *mask;
        uint32_t effect, recordSize;
        Result expected;
    } cases[] = {
        {"all is well", &rgb, &rgb, &rgb, &gray, kEffectMergePicture, 8, kOk},
        {"the YUV standard doesn't matter", &yuv, &yuv, &full, nullptr, kEffectMergePicture, 8, kOk},
        {"nor whether the fourth byte is alpha", &rgba, &rgba, &rgbx, nullptr, kEffectMergePicture, 8, kOk},
        {"sizes differ", &rgb, &taller, &rgb, nullptr, kEffectMergePicture, 8, kBadArgument},
        {"colours differ", &rgb, &bgr, &rgb, nullptr, kEffectMergePicture, 8, kBadArgument},
        {"rows upwards", &upsideDown, &upsideDown, &rgb, nullptr, kEffectMergePicture, 8, kBadArgument},
        {"the picture has smaller pixels", &rgba, &rgba, &rgb, nullptr, kEffectMergePicture, 8, kBadArgument},
        {"the picture has another order", &rgb, &rgb, &bgr, nullptr, kEffectMergePicture, 8, kBadArgument},
        {"the mask is a photo", &rgb, &rgb, &rgb, &rgb, kEffectMergePicture, 8, kBadArgument},
        {"there is nothing to merge", &rgb, &rgb, nullptr, nullptr, kEffectMergePicture, 8, kBadArgument},
        {"an unknown effect", &rgb, &rgb, nullptr, nullptr, 0x1500, 7, kUnsupported},
        {"a layout for one effect only", &packed, &packed, nullptr, nullptr, kEffectMergeColor, 7, kUnsupported},
        {"a record of another size", &rgb, &rgb, &rgb, nullptr, kEffectMergePicture, 12, kBadArgument},
    };
    for (const auto& c : cases) {
        MIPMergeParam param[2] = {{250, {}}, {}};
        MIPEffect effect = {c.effect, param, c.recordSize};
        const MIPEffectList list = {&effect, 1, 0};
        MIPHandle handle = nullptr;
        EXPECT_EQ(MIPCreateMerge(c.to, c.from, c.picture, c.mask, &list, &handle), c.expected) << c.why;
        EXPECT_EQ(handle != nullptr, c.expected == kOk) << c.why;
        EXPECT_EQ(param[0].opacity, c.expected == kOk ? 100 : 250) << "the caller sees the limited value";
        MIPDestroy(handle);
    }
}

// Only 3 hands a band on; any other answer is the caller's.
TEST(Mip, KernelsAnswerTheCaller) {
    static Result answer;
    static bool slowRan;
    constexpr EffectFamily kFamilies[] = {[]() -> std::span<const Effect> {
        static constexpr FastKernel kFast[] = {
            {isGray, [](Stage&, const Band&) { return answer; }},
        };
        static constexpr Effect kEffects[] = {{.id = 0x100, .fast = kFast, .slow = [](Stage&, const Band&) {
                                                   slowRan = true;
                                                   return kOk;
                                               }}};
        return kEffects;
    }};
    const MBITMAP gray = {kColorGray8, 4, 4, {}, {}};
    MIPEffect effect = {0x100, nullptr, 0};
    const MIPEffectList list = {&effect, 1, 0};
    MIPHandle handle = nullptr;
    ASSERT_EQ(MIPCreateIn(kFamilies, &gray, &gray, nullptr, nullptr, &list, &handle), kOk);
    uint8_t pixels[16] = {};
    const MIPPlanes planes = {{pixels}, {4}};
    for (const Result result : {kOk, kBadArgument, kNoMemory, kUnsupported}) {
        answer = result;
        slowRan = false;
        EXPECT_EQ(MIPProcess(handle, &planes, &planes, nullptr), result == kUnsupported ? kOk : result);
        EXPECT_EQ(slowRan, result == kUnsupported);
    }
    MIPFreeMemory(handle);
    EXPECT_EQ(MIPProcess(handle, &planes, &planes, nullptr), kBadArgument);
    MIPDestroy(handle);
}

TEST(Mip, ConvertsRectangles) {
    const MIPHandle handle = windowHandle(50, 100);
    const __tag_rect whole = {0, 0, 50, 100};
    const struct {
        const char* why;
        __tag_rect output, input, newOutput, newInput;
    } cases[] = {
        {"the whole gives the whole", {}, whole, whole, whole},
        {"what lines give", {}, {0, 10, 50, 20}, {0, 11, 50, 19}, {0, 10, 50, 20}},
        {"what lines need", {0, 11, 50, 19}, {}, {0, 11, 50, 19}, {0, 10, 50, 20}},
        {"the border comes for free", {1, 1, 49, 99}, {}, whole, whole},
    };
    for (const auto& c : cases) {
        __tag_rect output = c.output, input = c.input;
        EXPECT_EQ(MIPCalcRect(handle, &output, &input), kOk);
        EXPECT_EQ(output, c.newOutput) << c.why;
        EXPECT_EQ(input, c.newInput) << c.why;
    }
    uint32_t lines = 0;
    EXPECT_EQ(MIPGetMaxOutLine(handle, 10, &lines), kOk);
    EXPECT_EQ(lines, 11u);
    EXPECT_EQ(MIPGetMaxOutLine(handle, 0xFFFFFFFF, &lines), kOk);
    EXPECT_EQ(lines, 100u);
    MIPDestroy(handle);
}

TEST(PixelSteps, GiveTheseValues) {
    const Pixel gray = toRgb(128, Yuv10::terms(128, 128));
    EXPECT_TRUE(gray.c[0] == 128 && gray.c[1] == 128 && gray.c[2] == 128);
    EXPECT_TRUE(Yuv10::luma(gray) == 128 && Yuv10::u(gray) == 128 && Yuv10::v(gray) == 128);
    EXPECT_TRUE(vignetteWeight(128) == 512 && vignetteWeight(129) == 512);
    EXPECT_TRUE(vignetteWeight(852) > 0 && vignetteWeight(853) == 0 && vignetteWeight(INT32_MAX) == 0);
    const Hsv red = toHsv({{255, 0, 0}}), middle = toHsv({{90, 90, 90}});
    EXPECT_TRUE(red.hue == 0 && red.saturation == 255 && red.value == 255);
    EXPECT_TRUE(middle.hue == 0 && middle.saturation == 0);
    // There and back again, with what the fixed point loses on the way.
    for (int32_t i = 0; i < 4096; ++i) {
        const Pixel color = {{(i & 15) * 17, (i >> 4 & 15) * 17, (i >> 8) * 17}}, back = fromHsv(toHsv(color));
        for (int k = 0; k < 3; ++k) EXPECT_NEAR(back.c[k], color.c[k], 6) << i;
    }
}

// A colour change that does nothing shows what the conversion to RGB and back costs, and that every sample is written.
TEST(PixelSteps, ColorsAreTheSameInEveryLayout) {
    for (const uint32_t color : {kColorYuvPlanar22, kColorYuvPlanar21, kColorYuvPlanar11, kColorNv21, kColorGray8})
        for (const Decides decides : {Decides::First, Decides::Last}) {
            PaddedBitmap bitmap(color, 11, 9);
            const uint8_t yuv[3] = {120, 110, 140};
            for (int p = 0; p < 3; ++p) bitmap.fill(p, yuv[p]);
            if (color == kColorNv21)
                for (int y = 0; y < 5; ++y)
                    for (int x = 0; x < 6; ++x) {
                        bitmap.bitmap.plane[1][y * bitmap.bitmap.pitch[1] + 2 * x] = yuv[1];
                        bitmap.bitmap.plane[2][y * bitmap.bitmap.pitch[1] + 2 * x] = yuv[2];
                    }
            PixelLayout layout;
            ASSERT_EQ(mbf_GetPixInfo(color == kColorNv21 ? kColorNv21Inside : color, &layout), kOk);
            const MIPPlanes planes = {{bitmap.bitmap.plane[0], bitmap.bitmap.plane[1], bitmap.bitmap.plane[2]},
                                      {bitmap.bitmap.pitch[0], bitmap.bitmap.pitch[1], bitmap.bitmap.pitch[2]}};
            Band band;
            band.area = {1, 1, 10, 8};
            Surface(layout, planes, 0, 0).getRows(layout, 9, band.to);
            Surface(layout, planes, 0, 0).getRows(layout, 9, band.from);
            // Red and blue change places.
            EXPECT_EQ(changeColors(
                          layout, band, [](Pixel& rgb, int32_t, int32_t) { std::swap(rgb.c[0], rgb.c[2]); }, decides),
                      kOk);
            Pixel expected =
                color == kColorGray8 ? Pixel{{120, 120, 120}} : toRgb(yuv[0], Yuv10::terms(yuv[1], yuv[2]));
            std::swap(expected.c[0], expected.c[2]);
            const int32_t samples[3] = {Yuv10::luma(expected), Yuv10::u(expected), Yuv10::v(expected)};
            const SamplePlanes pixels(layout);
            for (int32_t y = 1; y < 8; ++y)
                for (int32_t x = 1; x < 10; ++x) {
                    const Pixel pixel = pixels.read(band.to, x, y);
                    for (int k = 0; k < layout.planeCount; ++k)
                        ASSERT_EQ(pixel.c[k], samples[k]) << std::hex << color << ", " << x << ", " << y;
                }
            EXPECT_TRUE(bitmap.isPaddingWhole());
        }
}

TEST(Mip, FastAndSlowMergesAreEqual) {
    constexpr int32_t kWidth = 561, kHeight = 23;
    const uint32_t colors[] = {kColorRgb565,      kColorBgr565,      kColorRgb24,       kColorBgra32,
                               kColorArgb32,      kColorGray8,       kColorYuvPlanar11, kColorYuvPlanar21,
                               kColorYuvPlanar22, kColorYuvPlanar24, kColorNv21};
    for (const uint32_t color : colors)
        for (const uint32_t id : {kEffectMergePicture, kEffectMergeColor})
            for (const bool masked : {false, true})
                for (const int32_t opacity : {100, 50, 51, 3}) {
                    SCOPED_TRACE(testing::Message() << std::hex << color << ", effect " << id << ", " << masked);
                    const PaddedBitmap picture(color, kWidth, kHeight, 2), mask(kColorGray8, kWidth, kHeight, 3);
                    PaddedBitmap fast(color, kWidth, kHeight), slow(color, kWidth, kHeight);
                    for (PaddedBitmap* bitmap : {&fast, &slow}) {
                        MIPMergeParam param = {opacity, {200, 10, 77, 0}};
                        MIPEffect effect = {id, &param, sizeof param};
                        const MIPEffectList list = {&effect, 1, 0};
                        MIPHandle handle = nullptr;
                        ASSERT_EQ(MIPCreateIn(bitmap == &fast ? allEffects() : EffectList(kSlowFamilies),
                                              &bitmap->bitmap, &bitmap->bitmap, &picture.bitmap,
                                              masked ? &mask.bitmap : nullptr, &list, &handle),
                                  kOk);
                        const auto planesOf = [](const MBITMAP& b, int32_t x) {
                            return MIPPlanes{{b.plane[0] + x, b.plane[1], b.plane[2]},
                                             {b.pitch[0], b.pitch[1], b.pitch[2]}};
                        };
                        const MIPPlanes planes = planesOf(bitmap->bitmap, 0), second = planesOf(picture.bitmap, 0),
                                        weights = planesOf(mask.bitmap, 0);
                        MIPMergeRect rect = {};
                        EXPECT_EQ(MIPMerge(handle, &planes, &planes, &second, &weights, &rect), kOk);
                        MIPDestroy(handle);
                    }
                    EXPECT_TRUE(fast == slow);
                }
}
