/*
 * Reads the same part of a photo in two ways and compares the pixels: straight from the photo, and
 * from something kept, such as a data backup, a cache level, a band or a ready-made bitmap. The
 * fixture's stepped read stands for a page that is drawn bit by bit. Several tests also check that
 * the kept copy took part, since two direct reads would agree as well and prove nothing. The first
 * and the last test do without a photo and work on the cache file and on a backup alone.
 */
#include <random>

#include "imaging/editor/cache_file.h"
#include "imaging/editor/editor_internal.h"
#include "imaging/editor/geometry.h"
#include "imaging/editor/test_editor.h"

// Smaller copies must never show, except in time.

TEST(CacheLevels, AreTheNextOnesUpForEveryZoom) {
    // The levels here are 4000x3000, 2000x1500, 1000x750, 500x375 and 320x240. A level may be
    // enlarged a little before the next one up is taken: 540 is 1.08 times 500 and keeps that
    // level, while 560 is 1.12 times 500 and goes to 1000. In the same way 2201 is just over 1.1
    // times 2000 and needs the photo itself.
    const ZMCMHandle manager = MdUtils_CreateZMCM();
    std::unique_ptr<MCacheFile> cache;
    ASSERT_EQ(MCacheFile_Create(nullptr, manager, 4000, 3000, &cache), kOk);
    MCacheFile_SetFitInfo(*cache, {320, 320}, kColorRgba32);
    const struct {
        int32_t width, height;
        __tag_size level;
    } cases[] = {{330, 247, {320, 240}},  {540, 405, {500, 375}},     {560, 420, {1000, 750}},
                 {640, 480, {1000, 750}}, {2000, 1500, {2000, 1500}}, {2201, 1651, {4000, 3000}},
                 {10, 3000, {320, 240}}};
    // The divisor is a power of two, so the quotients are exact and doubles may be compared with
    // ==. The smallest level gives 320 * 240 / 16384 = 4.6875.
    for (const auto& c : cases)
        EXPECT_EQ(MCacheFile_GetCFCreateSteps(*cache, c.width, c.height), c.level.cx * c.level.cy / 16384.0) << c.width;
    CacheLevelHandle level;
    EXPECT_EQ(MCacheFile_GetCFData(*cache, 320, 240, &level), kUnsupported) << "no photo yet";
    MdUtils_DestroyZMCM();
}

namespace {

class Copies : public EditorTest {
protected:
    // A failed ASSERT leaves this helper and not the test that called it, so the comparison after
    // it still runs. A step gives kOk while there is more to do, and any end but kFinished is an
    // error.
    void readInSteps(__tag_size zoom, const __tag_rect& rect, TestBitmap& page) {
        ASSERT_EQ(MIMG_GetZoomDataStart(image, zoom.cx, zoom.cy, &rect, &page, 1, 1, nullptr), kOk);
        Result result = kOk;
        while (result == kOk) result = MIMG_GetZoomDataDoStep(image);
        ASSERT_EQ(result, kFinished);
    }
};

}  // namespace

// A copy that is finer than the zoom serves as well, and then pixels differ a little.
TEST_F(Copies, ShowTheSamePixelsWhileAViewMoves) {
    // Without zooming the copies have the zoom's own size and have to match to the last bit. With
    // zooming a finer copy may be scaled down, so single pixels may differ by any amount and the
    // PSNR decides.
    for (const bool zooms : {false, true}) {
        // The seed is fixed and the remainder is taken by hand, so that the round named in a
        // failure can be repeated with the same numbers.
        std::mt19937 random(8);
        const auto below = [&](int32_t limit) { return static_cast<int32_t>(random() % static_cast<uint32_t>(limit)); };
        attachForPage(fixturePath("420_640x481.jpg"));
        // Views are 20 to 159 pixels wide and high, so some of them are larger than this backup.
        MIMG_SetDataBackupSize(image, 150, 150);
        __tag_size zoom = {640, 481}, view = {120, 100};
        __tag_rect rect = {10, 10, 130, 110};
        int fromCopy = 0;
        for (int i = 0; i < 300; ++i) {
            SCOPED_TRACE((zooms ? "zooming, " : "") + std::to_string(i));
            const int change = below(8);
            if (change == 0) {
                ASSERT_EQ(below(2) ? MIMG_Rotate(image, 90 * (1 + below(3))) : MIMG_Flip(image, 1 + random() % 2), kOk);
            }
            if (change == 1) view = {20 + below(140), 20 + below(140)};
            // A quarter turn exchanges the sides, so the size is asked for again. When zooming
            // this happens in each round, as the next line would otherwise shrink a zoom that was
            // already shrunk.
            if (change == 0 || zooms) MIMG_GetSize(image, &zoom.cx, &zoom.cy);
            // Six stages of 50 rounds, from 5/10 to 10/10 of the photo: 640x481 starts as 320x240.
            if (zooms) zoom = {zoom.cx * (5 + i / 50) / 10, zoom.cy * (5 + i / 50) / 10};
            // The view moves by -30 to 29 pixels, so that it mostly overlaps the one before.
            // std::clamp needs an upper limit that isn't below 0, which holds because the shortest
            // zoom side is 240 and the longest view side 159.
            rect.left = std::clamp(rect.left + below(60) - 30, 0, zoom.cx - view.cx);
            rect.top = std::clamp(rect.top + below(60) - 30, 0, zoom.cy - view.cy);
            rect = {rect.left, rect.top, rect.left + view.cx, rect.top + view.cy};
            MIMGCommonRect common = {zoom.cx, zoom.cy, rect, 0, 0};
            // Asked before the read, because the read itself may change what the backup holds.
            MIMG_GetDataBackupComRect(image, &common);
            fromCopy += !isEmpty(common.rect);

            TestBitmap page(kColorRgba32, view.cx, view.cy), plain(kColorRgba32, view.cx, view.cy);
            readInSteps(zoom, rect, page);
            ASSERT_EQ(MIMG_GetZoomData(image, zoom.cx, zoom.cy, &rect, &plain), kOk);
            ASSERT_TRUE(areClose(plain, page, {.largest = zooms ? 255 : 0, .psnr = 24}));
        }
        // Equal pixels say little if the backup had nothing to offer; it must have had a part of
        // the view in more than 50 of the 300 rounds.
        EXPECT_GT(fromCopy, 50);
    }
}

TEST_F(Copies, OfBandsServeTurnedPhotos) {
    ASSERT_EQ(attach(fixturePath("420_640x481.jpg")), kOk);
    ASSERT_EQ(MIMG_Rotate(image, 90), kOk);
    TestBitmap plain(kColorRgb24, 200, 300), banded(kColorRgb24, 200, 300);
    const __tag_rect all = {31, 17, 231, 317};
    // Read before the cache is switched on, as the picture to compare with.
    ASSERT_EQ(MIMG_GetZoomData(image, 481, 640, &all, &plain), kOk);
    EXPECT_EQ(MIMG_EnableCache(image, 1), kOk);
    EXPECT_EQ(MIMG_SetMaxCacheMem(image, 200000), kOk);
    for (int top = 0; top < 300; top += 20) {
        // The part shares the memory of `banded` and keeps its pitch; only its first row and its
        // height differ. The 300 rows take 15 such bands.
        MBITMAP part = banded;
        part.height = 20;
        part.plane[0] = banded.at(0, top);
        const __tag_rect rect = {all.left, all.top + top, all.right, all.top + top + 20};
        ASSERT_EQ(MIMG_GetZoomData(image, 481, 640, &rect, &part), kOk);
    }
    EXPECT_TRUE(areEqual(plain, banded));
    EXPECT_TRUE(image->photo->band.pixels) << "all this was about it";
}

TEST_F(Copies, KeepTheirColoursWhenGreyWasAskedFor) {
    attachForPage(fixturePath("420_640x481.jpg"));
    const __tag_rect rect = {10, 10, 130, 110};
    TestBitmap grey(kColorGray8, 120, 100), page(kColorRgba32, 120, 100), plain(kColorRgba32, 120, 100);
    readInSteps({640, 481}, rect, grey);
    // The same place and zoom as the grey read, so a backup left by that one would fit in all but
    // its colours.
    readInSteps({640, 481}, rect, page);
    ASSERT_EQ(MIMG_GetZoomData(image, 640, 481, &rect, &plain), kOk);
    EXPECT_TRUE(areEqual(plain, page));
}

// White copies of a photo that isn't white show where they are used.
TEST_F(Copies, MayBeGivenReadyMade) {
    // A copy of 150x113 has to grow by 1.07 for the 160x120 read and is used; one of 100x75 would
    // have to grow by 1.6 and is ignored.
    for (const bool isLargeEnough : {true, false}) {
        ASSERT_EQ(attach(fixturePath("420_640x481.jpg")), kOk);
        EXPECT_EQ(MIMG_EnableCacheFile(image, 1), kOk);
        EXPECT_EQ(MIMG_SetScreenPixFormat(image, kColorRgb24), kOk);
        EXPECT_EQ(MIMG_SetScreenSize(image, 160, 120), kOk);
        SharedBitmap copy;
        ASSERT_EQ(
            makeSharedBitmap(image->vmm, kColorRgb24, isLargeEnough ? 150 : 100, isLargeEnough ? 113 : 75, 2, &copy),
            kOk);
        {
            // The lock ends with this block, so the bitmap is unlocked when it is handed over.
            BitmapLock lock(copy.get());
            std::fill_n(copy->plane[0], copy->pitch[0] * copy->height, 255);
            lock.modified = true;
        }
        ASSERT_EQ(MIMG_SetCustomCache(image, kImageSwappedBitmap, 0, copy.get()), kOk);
        TestBitmap page(kColorRgb24, 160, 120);
        const __tag_rect all = placeOf(page);
        ASSERT_EQ(MIMG_GetZoomData(image, 160, 120, &all, &page), kOk);
        // Both places are white when the copy was used. Otherwise the photo's own colours must
        // show in at least one of them.
        EXPECT_EQ(*page.at(80, 60) == 255 && *page.at(10, 100) == 255, isLargeEnough);
        EXPECT_EQ(MIMG_EnableCacheFile(image, 0), kOk);
    }
}

// Whatever was read before, and whether or not that came to its end.
TEST_F(Copies, OfTheWholePhotoAreThereAfterOnePreparation) {
    const struct {
        const char* why;
        __tag_size zoom;
        __tag_rect rect;
        int steps;
    } cases[] = {
        {"a part of the same zoom, given up", {320, 241}, {0, 0, 320, 200}, 1},
        {"a part that could serve some of it", {338, 254}, {0, 0, 338, 230}, 100},
    };
    for (const auto& c : cases) {
        attachForPage(fixturePath("420_640x481.jpg"));
        TestBitmap page(kColorRgba32, c.rect.right, c.rect.bottom);
        // The first read has to manage without making levels, so it leaves behind no more than its
        // own backup.
        const int32_t makesLevels = 0;
        MIMG_SetUserData(image, kUserMakesLevels, &makesLevels, 4);
        ASSERT_EQ(MIMG_GetZoomDataStart(image, c.zoom.cx, c.zoom.cy, &c.rect, &page, 1, 1, nullptr), kOk);
        // Results are ignored on purpose: the first case stops after one step, and the second may
        // be over before its hundredth.
        for (int i = 0; i < c.steps; ++i) MIMG_GetZoomDataDoStep(image);
        prepareFastReads();
        // Has to make up for whatever the read above left: an unfinished backup of the same zoom,
        // or one of 338x254, which is close to 320x241 but lacks the lowest rows.
        uint32_t needed = 1;
        EXPECT_EQ(MIMG_FitInDataBackupIsNeedPrepare(image, &needed), kOk);
        EXPECT_EQ(needed, 0u) << c.why;
    }
}

// A copy of the whole photo that belongs to a level must outlive that level.
TEST_F(Copies, OutliveTheLevelsThatTheyCameFrom) {
    attachForPage(fixturePath("420_640x481.jpg"));
    TestBitmap page(kColorRgba32, 320, 241), again(kColorRgba32, 320, 241);
    const __tag_rect all = placeOf(page);
    ASSERT_EQ(MIMG_GetZoomData(image, 320, 241, &all, &page), kOk);
    // Starts as 1, so that a call that writes nothing fails the test.
    uint32_t needed = 1;
    EXPECT_EQ(MIMG_FitInDataBackupIsNeedPrepare(image, &needed), kOk);
    EXPECT_EQ(needed, 0u);
    // Drops the levels. The read after it has to find its pixels in the backup, which must
    // therefore hold on to the bitmap by itself.
    EXPECT_EQ(MIMG_EnableCacheFile(image, 0), kOk);
    ASSERT_EQ(MIMG_GetZoomDataFast(image, 320, 241, &all, &again), kOk);
    EXPECT_TRUE(areEqual(page, again));
}

TEST(DataBackups, CanWaitAsJpeg) {
    const ZMCMHandle manager = MdUtils_CreateZMCM();
    VMMHandle vmm = nullptr;
    VMM_Create(nullptr, &vmm);
    {
        const Picture picture = smoothPicture(64, 48);
        TestBitmap source(kColorRgb24, 64, 48), target(kColorRgb24, 64, 48);
        for (int y = 0; y < 48; ++y) std::copy_n(picture.row(y), picture.pitch(), source.at(0, y));
        const __tag_rect all = placeOf(source);
        DataBackupHandle backup;
        EXPECT_EQ(DBUtils_CreateDataBackup(vmm, manager, {64, 48}, all, kColorYuvPlanar22, &backup), kUnsupported);
        ASSERT_EQ(DBUtils_CreateDataBackup(vmm, manager, {64, 48}, all, kColorRgb24, &backup), kOk);
        // Nothing has been written yet, and a backup with missing parts can't be encoded.
        EXPECT_EQ(DB_Convert(*backup, BackupForm::kEncoded), kNotReady);
        ASSERT_EQ(DB_Write(*backup, {{64, 48}, all, 0}, source), kOk);
        ASSERT_EQ(DB_Convert(*backup, BackupForm::kEncoded), kOk);
        // Encoding lets go of the pixels, and there is nothing to write to until a read decodes
        // them again.
        EXPECT_FALSE(DB_IsCanWrite(*backup));
        ASSERT_EQ(DB_Read(*backup, {{64, 48}, all, 0}, &target, false), kOk);
        EXPECT_TRUE(areClose(source, target, {.psnr = 30}));
    }
    // The backup's destructor gives its JPEG block back to this VMM, so the inner block has to end
    // first.
    VMM_Destroy(vmm);
    MdUtils_DestroyZMCM();
}
