/*
 * Hands damaged photos to the editor and checks that it reports them, and that the same image
 * object then reads an intact photo exactly as before. useLikeAPage() drives one stream through
 * opening, preparation, a fast read, stepped reads at two turns and saving. The mutation test runs
 * it on broken bytes and then on good ones, again and again.
 */
#include <filesystem>

#include "imaging/editor/test_editor.h"
#include "testing/mutate.h"

namespace {

// A small photo with everything that pages do to large ones, down to levels of their own.
class AnyPhoto : public EditorTest {
protected:
    // Results are joined with |=, so that later stages still run after a failed one. The sum tells
    // whether something failed, but not reliably what.
    Result useLikeAPage(MStreamHandle stream) {
        ZEL_TRY(MIMG_Init(image, kImageStream, kFormatJpeg, stream));
        // A header can claim any size, and pixels take time although they are grey.
        __tag_size size;
        MIMG_GetSize(image, &size.cx, &size.cy);
        // The product is taken in 64 bits, since a JPEG header allows sides of up to 65535.
        if (int64_t{size.cx} * size.cy > 1 << 20) return kTooLarge;
        MIMG_EnableCacheFile(image, 1);
        MIMG_SetScreenPixFormat(image, kColorRgba32);
        // Small enough that a photo of 100x100 still has room for levels of 50x50 and 25x25 above
        // the screen.
        MIMG_SetScreenSize(image, 12, 12);
        MIMG_EnableDataBackup(image, 1);
        MIMG_SetDataBackupSize(image, 14, 14);
        const int32_t no = 0, yes = 1;
        // The preparation has to do without new levels; the reads after it may make them.
        MIMG_SetUserData(image, kUserMakesLevels, &no, 4);
        Result result = MIMG_FitInDataBackupPrepare(image, 12, 12, kColorRgba32);
        MIMG_SetUserData(image, kUserMakesLevels, &yes, 4);
        TestBitmap page(kColorRgba32, 60, 60);
        const __tag_rect all = placeOf(page);
        result |= MIMG_GetZoomDataFast(image, 60, 60, &all, &page);
        for (const int32_t turn : {0, 90}) {
            result |= MIMG_Rotate(image, turn);
            result |= MIMG_GetZoomDataStart(image, 60, 60, &all, &page, 1, 1, nullptr);
            uint32_t step = kOk;
            while (step == kOk) step = MIMG_GetZoomDataDoStep(image);
            // kFinished is how a stepped read ends well, so it must not be counted as a failure.
            if (step != kFinished) result |= step;
        }
        const TestStream saved;
        result |= MIMG_Save(image, kImageStream, kFormatJpeg, saved.handle, 90);
        return result;
    }
};

}  // namespace

TEST_F(AnyPhoto, SaysWhyItCannotBeOpened) {
    const TestFolder folder;
    writeFile(folder / "text.jpg", "no photo at all, but long enough to look for one");
    writeFile(folder / "huge.jpg", "");
    // Sets the length without writing 2 GB of data. That is one byte more than a signed 32-bit
    // size can hold.
    std::filesystem::resize_file(folder / "huge.jpg", std::uintmax_t{1} << 31);
    EXPECT_EQ(attach(folder / "missing.jpg"), kNoSuchFile);
    EXPECT_EQ(attach(folder / "huge.jpg"), kWriteFailed) << "streams end at 2 GB";
    EXPECT_EQ(attach(fixturePath("411.jpg")), kUnsupported);
    EXPECT_NE(attach(folder / "text.jpg"), kOk);
    int32_t width = 0;
    // The same call succeeds below once a photo is attached, so it isn't the null height that is
    // refused here.
    EXPECT_EQ(MIMG_GetSize(image, &width, nullptr), kBadArgument) << "nothing is left of a failed attempt";
    ASSERT_EQ(attach(fixturePath("420.jpg")), kOk);
    EXPECT_EQ(MIMG_GetSize(image, &width, nullptr), kOk);
}

TEST_F(AnyPhoto, MayBeDamagedWithoutHarmToTheNext) {
    const std::string good = fixture("420_100x100.jpg");
    // Opens its own stream each time and keeps it until the pixels are read. The read comes after
    // the quarter turn and the save, so it also covers what those leave behind.
    const auto readGood = [&] {
        const TestStream stream(good);
        TestBitmap bitmap(kColorRgb24, 50, 50);
        const __tag_rect all = placeOf(bitmap);
        EXPECT_EQ(useLikeAPage(stream.handle), kOk);
        EXPECT_EQ(MIMG_GetZoomData(image, 50, 50, &all, &bitmap), kOk);
        return coloursOf(bitmap);
    };
    // Taken before any damaged photo has been near the image.
    const std::vector<Picture> expected = readGood();
    std::vector<std::vector<uint8_t>> samples;
    for (const char* name : {"420_100x100.jpg", "422_17x17_progressive.jpg", "440_17x17.jpg", "gray.jpg"})
        samples.push_back(readFixture(name));
    forEachMutation(samples, 300, [&](std::vector<uint8_t>& bytes) {
        {
            const TestStream stream({reinterpret_cast<char*>(bytes.data()), bytes.size()});
            // The result doesn't matter: some changes to the bytes make a photo unreadable and
            // others go unnoticed.
            useLikeAPage(stream.handle);
        }
        ASSERT_EQ(readGood(), expected);
    });
}
