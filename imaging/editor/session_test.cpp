/*
 * Checks editing handles from outside, through the pixels, marks, answers and callbacks they give.
 * Most tests use a white photo and a mask of four grey steps, so that four samples of a page tell
 * which way each picture lies and how much of the photo shows; others attach JPEG fixtures to
 * reach the decoder, its cache and its progress reports. The fixture attaches both bitmaps by
 * pointer, so they must outlive the handles.
 */
#include "imaging/editor/cost.h"
#include "imaging/editor/services.h"
#include "imaging/editor/test_editor.h"
#include "testing/guard.h"

namespace {

// Grey pictures: the fourth part of their pixels is 0, 100, 200 and 255.
class Handles : public EditorTest {
protected:
    Handles() {
        for (TestBitmap* bitmap : {&photo, &cover})
            for (int y = 0; y < 16; ++y)
                for (int x = 0; x < 64; ++x) std::fill_n(bitmap->at(x, y), bitmap == &photo ? 3 : 1, kGrey[x / 16]);
        // The photo is now white all over, so whatever differs between the quarters of a page
        // comes from the mask.
        std::fill_n(photo.plane[0], photo.pitch[0] * 16, 255);
        EXPECT_EQ(attachBitmap(image, photo), kOk);
        EXPECT_EQ(MIMG_CreateEx(nullptr, nullptr, manager, 0, &mask), kOk);
        EXPECT_EQ(attachBitmap(mask, cover), kOk);
    }
    // The handles go here because photo and cover no longer exist when the base class is
    // destroyed. The null tells the base class that its handle is gone.
    ~Handles() override {
        MIMG_Destroy(image);
        MIMG_Destroy(mask);
        image = nullptr;
    }
    // The parameter type makes the address that of the MBITMAP part, which is how the handle reads
    // its untyped source.
    static Result attachBitmap(MIMG_HANDLE handle, const MBITMAP& bitmap) {
        return MIMG_Init(handle, kImageBitmap, kFormatBitmap, &bitmap);
    }
    // The white photo over black, at the middle of each quarter.
    std::vector<int> read() {
        TestBitmap page(kColorBgr24, 64, 16);
        const __tag_rect all = placeOf(page);
        EXPECT_EQ(MIMG_GetZoomData(image, 64, 16, &all, &page), kOk);
        return {*page.at(8, 8), *page.at(24, 8), *page.at(40, 8), *page.at(56, 8)};
    }

    static constexpr uint8_t kGrey[4] = {0, 100, 200, 255};
    TestBitmap photo{kColorBgr24, 64, 16}, cover{kColorGray8 | kYuvBt601Full, 64, 16};
    MIMG_HANDLE mask = nullptr;
};

}  // namespace

// A mask hides where it is bright: grey 0 leaves 255, and 255 leaves 0. In between the blend comes
// out one lower than the plain difference, 154 for 255 - 100 and 54 for 255 - 200. The 1 given to
// MIMG_SetMaskEx turns the mask round.
TEST_F(Handles, DrawUnderMasksAndWithOpacity) {
    EXPECT_EQ(MIMG_SetMask(image, image), kBadArgument);
    ASSERT_EQ(MIMG_SetMask(image, mask), kOk);
    EXPECT_EQ(MIMG_SetMask(mask, image), kBadArgument) << "a ring would never end";
    EXPECT_EQ(read(), (std::vector{255, 154, 54, 0}));
    ASSERT_EQ(MIMG_SetMaskEx(image, mask, 1), kOk);
    EXPECT_EQ(read(), (std::vector{0, 99, 199, 255}));

    TestBitmap marks(kColorGray8, 64, 16);
    // The left edge, 9, lies beyond the right edge, 3.
    const __tag_rect insideOut = {9, 0, 3, 16};
    EXPECT_EQ(MIMG_GetZoomData(image, 64, 16, &insideOut, &marks), kBadArgument);
    const __tag_rect all = placeOf(marks);
    ASSERT_EQ(MIMG_GetMarkData(image, 64, 16, &all, &marks), kOk);
    // With the mask turned round, grey 0 hides the photo and marks 0, while grey 100 lets some of
    // it through and marks 1.
    EXPECT_EQ(*marks.at(8, 8), 0);
    EXPECT_EQ(*marks.at(24, 8), 1);
    EXPECT_EQ(read(), (std::vector{0, 99, 199, 255})) << "from the mask that the marks were made of";

    // Attaching again drops the mask, so the values below come from the opacity alone. The list
    // ends with 100 once more to show that opacities replace each other and don't multiply.
    ASSERT_EQ(attachBitmap(image, photo), kOk);
    const struct { int32_t percent, white; } opacities[] = {{100, 255}, {50, 126}, {0, 0}, {100, 255}};
    for (const auto& opacity : opacities) {
        ASSERT_EQ(MIMG_SetOpacity(image, opacity.percent), kOk);
        EXPECT_EQ(read(), std::vector<int>(4, opacity.white)) << opacity.percent;
    }
    EXPECT_EQ(MIMG_SetOpacity(image, 101), kBadArgument);
}

// Chroma begins at the bitmap's corner, wherever that lies in the photo.
TEST_F(Handles, DrawIntoPlanarBitmapsOfTheirExactSize) {
    ASSERT_EQ(MIMG_SetOpacity(image, 50), kOk);
    // There is room for 8 by 6 chroma samples and no more. Chroma aligned to the photo would need
    // 9 columns, 33 / 2 = 16 to 48 / 2 = 24, and 7 rows, 3 / 2 = 1 to 14 / 2 = 7.
    GuardedBlock y(16 * 12), u(8 * 6), v(8 * 6);
    MBITMAP page = {kColorYuvPlanar22 | kYuvBt601Full, 16, 12, {16, 8, 8}, {y.data(), u.data(), v.data()}};
    const __tag_rect odd = {33, 3, 49, 15};
    ASSERT_EQ(MIMG_GetZoomData(image, 64, 16, &odd, &page), kOk);
    for (const uint8_t sample : y.bytes()) ASSERT_EQ(sample, 126);
    // White has the neutral chroma 128, which half opacity brings to 63 just as it brings 255 to
    // 126.
    for (const uint8_t sample : u.bytes()) ASSERT_EQ(sample, 63);
}

TEST_F(Handles, KeepPhotoAndMaskInStep) {
    ASSERT_EQ(MIMG_SetMask(image, mask), kOk);
    int calls = 0;
    MIMG_RegisterListener(
        image, [](uint32_t, uint32_t, void* user) -> uint32_t { return ++*static_cast<int*>(user), 0; }, &calls);
    // Marks leave a copy of the mask behind, which is worth nothing after a change.
    const auto mark = [&] {
        TestBitmap marks(kColorGray8, 64, 16);
        const __tag_rect all = placeOf(marks);
        EXPECT_EQ(MIMG_GetMarkData(image, 64, 16, &all, &marks), kOk);
    };
    mark();
    ASSERT_EQ(MIMG_Rotate(image, 180), kOk);
    // The samples are those of the upright mask in reverse, so the mask has turned with the photo.
    EXPECT_EQ(read(), (std::vector{0, 54, 154, 255}));
    mark();
    ASSERT_EQ(MIMG_ReleaseDataSource(mask, 0), kOk);
    // A mask without its source can't be flipped, so the photo must stay unflipped too.
    EXPECT_EQ(MIMG_Flip(image, kFlipHorizontal), kNotReady);
    int32_t rotation;
    uint32_t flip;
    MIMG_GetOpInfo(image, nullptr, nullptr, nullptr, &rotation, &flip);
    EXPECT_EQ(flip, 0u) << "the mask could not follow";
    // Only the rotation counts. The refused flip, the marks and the release of the mask's source
    // don't reach the photo's listener.
    EXPECT_EQ(calls, 1);

    const TestBitmap larger(kColorGray8, 65, 16);
    // The source travels as an untyped pointer and is read back as MBITMAP, hence the cast. One
    // column too many, 65 for 64, is enough to be refused.
    EXPECT_EQ(MIMG_SetDataSource(mask, kImageBitmap, kFormatBitmap, static_cast<const MBITMAP*>(&larger)),
              kBadArgument);
    ASSERT_EQ(MIMG_SetDataSource(mask, kImageBitmap, kFormatBitmap, static_cast<const MBITMAP*>(&cover)), kOk);
    // The rotation by 180 has outlived the release: a source that is given back appears with the
    // edits made before.
    EXPECT_EQ(read(), (std::vector{0, 54, 154, 255}));
    mark();
    ASSERT_EQ(MIMG_Reset(image), kOk);
    EXPECT_EQ(read(), (std::vector{255, 154, 54, 0}));
    mark();
    // Turning the mask by itself must also make the copy that mark() left behind worthless.
    ASSERT_EQ(MIMG_Rotate(mask, 180), kOk);
    EXPECT_EQ(read(), (std::vector{0, 54, 154, 255}));
}

TEST_F(Handles, SayWhetherAnythingWasEdited) {
    // A plain turn by 90 or 270 is an edit, but nothing beyond an orientation that says the same.
    // The turn by 180 with flip 2 counts as one even against its own orientation.
    const struct {
        int32_t rotation;
        uint32_t flip, edited, beyondThatOrientation;
    } cases[] = {{0, 0, 0, 0}, {90, 0, 1, 0}, {180, 2, 1, 1}, {270, 0, 1, 0}};
    for (const auto& c : cases) {
        ASSERT_EQ(MIMG_Reset(image), kOk);
        ASSERT_EQ(MIMG_Rotate(image, c.rotation), kOk);
        ASSERT_EQ(MIMG_Flip(image, c.flip), kOk);
        // Neither answer can be 7, so a value that was not written would show.
        uint32_t edited = 7, beyond = 7;
        EXPECT_EQ(MIMG_IsModified(image, &edited), kOk);
        EXPECT_EQ(MIMG_IsModified_ForExifOrien(image, c.rotation, c.flip, &beyond), kOk);
        EXPECT_EQ(edited, c.edited) << c.rotation;
        EXPECT_EQ(beyond, c.beyondThatOrientation) << c.rotation;
    }
    ASSERT_EQ(MIMG_Rotate(image, 45), kOk);
    TestBitmap page(kColorBgr24, 10, 10);
    const __tag_rect all = placeOf(page);
    EXPECT_EQ(MIMG_GetZoomData(image, 60, 60, &all, &page), kUnsupported) << "never pixels of another picture";
}

TEST_F(Handles, PutACanvasAroundThePhoto) {
    // The canvas adds 16 on each side, which makes 64 + 32 = 96 by 16 + 32 = 48. The uneven one
    // grows only to the left, and the last one would cut off a column of the photo.
    const __tag_rect canvas = {-16, -16, 80, 32}, uneven = {-8, 0, 64, 16}, cut = {1, 0, 64, 16};
    EXPECT_EQ(MIMG_SetBorder(image, &uneven), kUnsupported);
    EXPECT_EQ(MIMG_SetBorder(image, &cut), kBadArgument);
    ASSERT_EQ(MIMG_SetBorder(image, &canvas), kOk);
    EXPECT_EQ(MIMG_SetBorder(image, &canvas), kUnsupported);
    TestBitmap page(kColorBgr24, 96, 48), marks(kColorGray8, 96, 48);
    const __tag_rect all = placeOf(page);
    ASSERT_EQ(MIMG_GetZoomData(image, 96, 48, &all, &page), kOk);
    ASSERT_EQ(MIMG_GetMarkData(image, 96, 48, &all, &marks), kOk);
    // The photo covers 16 to 79 across and 16 to 31 down, so only (48, 24) lies in it. The canvas
    // is black and has no marks.
    for (const auto& [x, y, isPhoto] : {std::tuple{8, 24, 0}, {48, 24, 1}, {48, 8, 0}, {88, 40, 0}}) {
        EXPECT_EQ(*page.at(x, y), isPhoto * 255) << x << ' ' << y;
        EXPECT_EQ(*marks.at(x, y), isPhoto) << x << ' ' << y;
    }
}

TEST_F(Handles, CheckTheSizesOfNumberedValues) {
    uint32_t value = 1;
    const struct {
        uint32_t id, size, set, get;
    } cases[] = {{5, 4, kUnsupported, kOk}, {16, 4, kOk, kUnsupported},         {17, 3, kBadArgument, kBadArgument},
                 {17, 4, kOk, kOk},         {4, 4, kUnsupported, kUnsupported}, {20, 4, kUnsupported, kOk},
                 {24, 4, kOk, kOk},         {26, 4, kUnsupported, kUnsupported}};
    for (const auto& c : cases) {
        EXPECT_EQ(MIMG_SetUserData(image, c.id, &value, c.size), c.set) << c.id;
        EXPECT_EQ(MIMG_GetUserData(image, c.id, &value, c.size), c.get) << c.id;
        // Holds for refused reads too: they must leave the caller's value alone.
        EXPECT_EQ(value, 1u);
    }
}

// The smaller copies of a new photo are switched on as those of the one before.
TEST_F(Handles, KeepTheirSettingsForTheNextPhoto) {
    attachForPage(fixturePath("420_640x481.jpg"));
    ASSERT_EQ(attach(fixturePath("420.jpg")), kOk);
    uint32_t isOn = 0, needed = 1;
    EXPECT_EQ(MIMG_GetUserData(image, kUserCacheFile, &isOn, 4), kOk);
    EXPECT_EQ(isOn, 1u);
    EXPECT_EQ(MIMG_FitInDataBackupIsNeedPrepare(image, &needed), kOk);
    EXPECT_EQ(needed, 0u);
    EXPECT_EQ(MIMG_SetUseDataBackup(image, 1, 1), kFailed);
    EXPECT_EQ(attach(fixturePath("png_rgb8.png"), 0), kOk);
    // Attaching it succeeded all the same, but the handle has no photo to ask.
    EXPECT_EQ(MIMG_GetSize(image, nullptr, nullptr), kBadArgument) << "PNG files are decoded elsewhere";
}

// Two handles are alive at the start. Destroying one changes nothing; destroying the last brings
// back the former interval, 0.
TEST_F(Handles, SetUpTheDecodersOnceForAll) {
    const auto interval = [&] { return sharedValue<uint32_t>(manager, kSharedJpegIndexInterval); };
    EXPECT_EQ(interval(), 1u);
    MIMG_Destroy(mask);
    EXPECT_EQ(interval(), 1u);
    MIMG_Destroy(image);
    EXPECT_EQ(interval(), 0u);
    // The destructor then passes null to MIMG_Destroy, which merely refuses it.
    image = mask = nullptr;
}

TEST_F(Handles, PlanAnIndexForLargeTurnedPhotos) {
    const TestBitmap large(kColorGray8, 4000, 3000);
    ASSERT_EQ(attachBitmap(image, large), kOk);
    int32_t steps = -1;
    // The record is the caller's to destroy, and that may happen after one step of the 19.
    MIMGIndexRecord* record = nullptr;
    EXPECT_EQ(MIMG_IsNeedCreateIndex(image, &steps, &record), kOk);
    EXPECT_EQ(steps, 0);
    MIMG_Rotate(image, 90);
    EXPECT_EQ(MIMG_IsNeedCreateIndex(image, &steps, &record), kOk);
    EXPECT_EQ(steps, 19);
    EXPECT_EQ(MIMG_CreateIndexDoStep(image, record), kOk);
    MIMG_DestoryCreateIndex(record);
}

TEST_F(Handles, EstimateWhatAReadCosts) {
    ASSERT_EQ(attach(fixturePath("420_640x481.jpg")), kOk);
    // Each cost is the sum of three terms of width * rate * height over a fixed number. At full
    // size they come to about 125.9 + 117.3 + 160.3 = 403.5. For 64 by 48 the photo is reduced by
    // 8, to 80 by 61 since 481 / 8 is rounded up: decoding still counts all 640 by 481, but chroma
    // only the reduced size, about 94.1 + 1.9 + 2.7 = 98.7.
    const struct {
        int32_t width, height;
        uint32_t colorId;
        double cost;
    } cases[] = {
        // Decoding and chroma of the reduced photo, then the pixels themselves.
        {640, 481, kColorRgb24,
         640 * 785.024154589372 * 481 / 1920000 + 640 * 731.8840579710145 * 481 / 1920000 + 640.0 * 40 * 481 / 76800},
        {64, 48, kColorRgb24,
         640 * 586.9565217391305 * 481 / 1920000 + 80 * 731.8840579710145 * 61 / 1920000 +
             64 * 68.57142857142857 * 48 / 76800},
    };
    for (const auto& c : cases) {
        const __tag_rect all = {0, 0, c.width, c.height};
        double cost = 0;
        EXPECT_EQ(MIMG_GetPower(image, c.width, c.height, &all, c.colorId, &cost), kOk);
        EXPECT_NEAR(cost, c.cost, 1e-6) << c.width;
        EXPECT_EQ(MIMG_GetPower(image, c.width, c.height, &all, 0x50000812, &cost), kUnsupported);
    }
}

// --- Services

TEST_F(Handles, ReportProgressOnceForEachPercent) {
    std::vector<int32_t> told;
    const auto listen = [](int32_t percent, void* user) {
        static_cast<std::vector<int32_t>*>(user)->push_back(percent);
        return int32_t{percent == 60};
    };
    MProgressInit(manager);
    // Neither 100 reaches the callback, not even the last one, which differs from the 60 before
    // it. The second 30 is left out as a repetition. A callback that returns 1 gives kStopped.
    const struct {
        int32_t percent;
        uint32_t result;
    } cases[] = {{100, kOk}, {30, kOk}, {30, kOk}, {60, kStopped}, {100, kOk}};
    for (const auto& c : cases) EXPECT_EQ(MProgressNotify(manager, listen, c.percent, &told), c.result) << c.percent;
    EXPECT_EQ(told, (std::vector{30, 60}));
}

TEST_F(Handles, StopMakingALevelWhenAsked) {
    int calls = 0;
    // Asks to stop at the third call only. The count then runs past 3, so the second read can
    // finish, which shows that a stopped handle is still usable.
    const auto stop = [](int32_t, void* user) { return int32_t{++*static_cast<int*>(user) == 3}; };
    ASSERT_EQ(attach(fixturePath("420_640x481.jpg")), kOk);
    ASSERT_EQ(MIMG_SetProgressFunc(image, stop, &calls), kOk);
    ASSERT_EQ(MIMG_EnableCacheFile(image, 1), kOk);
    TestBitmap page(kColorRgb24, 320, 240);
    const __tag_rect all = placeOf(page);
    EXPECT_EQ(MIMG_GetZoomData(image, 320, 240, &all, &page), kStopped);
    EXPECT_EQ(calls, 3);
    EXPECT_EQ(MIMG_GetZoomData(image, 320, 240, &all, &page), kOk);
}

TEST_F(Handles, ForgetAProgressFunctionThatWasReplaced) {
    int first = 0, second = 0;
    // Counts the call and returns 0, which means go on.
    const auto count = [](int32_t, void* user) { return ++*static_cast<int*>(user) * 0; };
    const auto read = [&](int32_t width, int32_t height) {
        TestBitmap page(kColorRgb24, width, height);
        const __tag_rect all = placeOf(page);
        EXPECT_EQ(MIMG_GetZoomData(image, width, height, &all, &page), kOk);
    };
    ASSERT_EQ(attach(fixturePath("photo.jpg")), kOk);
    ASSERT_EQ(MIMG_SetProgressFunc(image, count, &first), kOk);
    ASSERT_EQ(MIMG_EnableCacheFile(image, 1), kOk);
    read(400, 300);
    const int calls = first;
    EXPECT_GT(calls, 0);
    ASSERT_EQ(MIMG_SetProgressFunc(image, count, &second), kOk);
    read(1000, 750);
    EXPECT_GT(second, 0);
    EXPECT_EQ(first, calls);
    const int last = second;
    // The null function is refused, yet it also ends the reports to the one before.
    EXPECT_EQ(MIMG_SetProgressFunc(image, nullptr, nullptr), kBadArgument);
    read(2000, 1500);
    EXPECT_EQ(second, last);
}

TEST(SwappedBitmaps, KeepWholeMcusOfChroma) {
    VMMHandle vmm = nullptr;
    VMM_Create(nullptr, &vmm);
    {
        SharedBitmap bitmap;
        ASSERT_EQ(makeSharedBitmap(vmm, kColorYuvPlanar22, 20, 17, 2, &bitmap), kOk);
        EXPECT_EQ(bitmap->plane[0], nullptr);
        const BitmapLock lock(bitmap.get());
        // The 17 rows are rounded up to two MCUs of 16, so luma takes 32 rows and chroma, at half
        // the height, 16.
        EXPECT_EQ(bitmap->plane[1] - bitmap->plane[0], bitmap->pitch[0] * 32);
        EXPECT_EQ(bitmap->plane[2] - bitmap->plane[1], bitmap->pitch[1] * 16);
    }
    VMM_Destroy(vmm);
}
