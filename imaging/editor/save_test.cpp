/*
 * Tests saving from end to end: a generated picture is attached, saved to a temporary folder, a
 * stream or a bitmap, then loaded again and compared. Several tests also count the folder's
 * entries, to show that a run leaves no half-written file beside the real one. They share one
 * fixture, which holds the folder, the source bitmap and the outputs of the calls.
 */
#include <signal.h>
#include <sys/resource.h>

#include "imaging/editor/test_editor.h"
#include "testing/public_codecs.h"

namespace {

class Saving : public EditorTest {
protected:
    // A picture as a source, in the colours of rendered pages.
    void attachPicture(const Picture& picture) {
        // Held by the fixture, so the bitmap outlives this call and is still there while the test
        // saves.
        source = std::make_unique<TestBitmap>(kColorRgb24, picture.width, picture.height);
        for (int y = 0; y < picture.height; ++y) std::copy_n(picture.row(y), picture.pitch(), source->at(0, y));
        ASSERT_EQ(MIMG_Init(image, kImageBitmap, kFormatBitmap, static_cast<MBITMAP*>(source.get())), kOk);
    }
    std::vector<Picture> load(const std::string& path) {
        TestBitmap bitmap(kColorRgb24);
        EXPECT_EQ(MdBitmapLoad2(manager, path.c_str(), 0, &bitmap), kOk);
        return coloursOf(bitmap);
    }

    const TestFolder folder;
    std::unique_ptr<TestBitmap> source;
    int32_t steps = 0;
    // Starts at a value that MIMG_SaveEnd doesn't write, so a later 0 or 1 proves that the call
    // has set it.
    uint32_t complete = 7;
};

}  // namespace

TEST_F(Saving, WritesBandsIntoTheFormatOfTheName) {
    const Picture picture = smoothPicture(300, 40);
    attachPicture(picture);
    // Format 0 leaves the choice to the name, and the capitals check that the case of the ending
    // doesn't matter.
    for (const std::string name : {"page.JPEG", "page.png"}) {
        ASSERT_EQ(MIMG_SaveStart(image, kImageFile, 0, (folder / name).c_str(), 90, &steps), kOk) << name;
        // 40 lines make bands of 16, 16 and 8.
        EXPECT_EQ(steps, 3);
        EXPECT_EQ(MIMG_Rotate(image, 90), kNotReady) << "a photo that is being saved must not change";
        for (int i = 0; i < steps; ++i) EXPECT_EQ(MIMG_SaveDoStep(image), kOk);
        EXPECT_EQ(MIMG_SaveDoStep(image), kFinished);
        EXPECT_EQ(MIMG_SaveEnd(image, &complete), kOk);
        EXPECT_EQ(complete, 1u);
        EXPECT_TRUE(areClose({picture}, load(folder / name), {.psnr = 32})) << name;
    }
#if ZEL_ORACLES
    EXPECT_TRUE(areClose({picture}, {readWithLibjpeg(readFile(folder / "page.JPEG"))}, {.psnr = 32}));
#endif
}

// 80 lines make five bands through one reused buffer. At half opacity the ground shows through, so
// pixels left from the band before would give later bands another shade.
TEST_F(Saving, DrawsEachBandOverAFreshGround) {
    Picture picture(64, 80);
    std::ranges::fill(picture.samples, uint8_t{200});
    attachPicture(picture);
    ASSERT_EQ(MIMG_SetOpacity(image, 50), kOk);
    ASSERT_EQ(MIMG_Save(image, kImageFile, 0, (folder / "page.png").c_str(), 90), kOk);
    const Picture saved = load(folder / "page.png").at(0);
    for (const uint8_t sample : saved.samples) ASSERT_EQ(sample, saved.samples[0]);
}

TEST_F(Saving, LeavesTheOldFileWhenGivenUp) {
    attachPicture(smoothPicture(300, 40));
    writeFile(folder / "page.jpg", "old");
    ASSERT_EQ(MIMG_SaveStart(image, kImageFile, 0, (folder / "page.jpg").c_str(), 90, &steps), kOk);
    EXPECT_EQ(MIMG_SaveDoStep(image), kOk);
    // A null complete is refused before anything is ended, so the run is still open for the next
    // call.
    EXPECT_EQ(MIMG_SaveEnd(image, nullptr), kBadArgument);
    EXPECT_EQ(MIMG_SaveEnd(image, &complete), kOk);
    EXPECT_EQ(complete, 0u);
    EXPECT_EQ(readFile(folder / "page.jpg"), "old");
    EXPECT_EQ(folder.entries(), 1u);
}

// The photo is still being read from the path while its replacement is written, which works
// because the new file takes the old one's place at the commit.
TEST_F(Saving, CanReplaceThePhotoThatItReads) {
    const std::string path = folder / "photo.jpg";
    attachPicture(markedPicture(120, 80));
    ASSERT_EQ(MIMG_Save(image, kImageFile, 0, path.c_str(), 95), kOk);
    const std::vector<Picture> before = load(path);

    ASSERT_EQ(attach(path), kOk);
    ASSERT_EQ(MIMG_Rotate(image, 180), kOk);
    ASSERT_EQ(MIMG_Save(image, kImageFile, 0, path.c_str(), 95), kOk);
    // Half a turn brings pixel (x, y) from (119 - x, 79 - y), so the top left one comes from (119,
    // 79). The picture loaded before is the reference, as it already has the losses of the first
    // save.
    Picture turned = before[0];
    for (int y = 0; y < turned.height; ++y)
        for (int x = 0; x < turned.width; ++x)
            std::copy_n(before[0].at(turned.width - 1 - x, turned.height - 1 - y), 3, turned.at(x, y));
    EXPECT_TRUE(areClose({turned}, load(path), {.psnr = 30}));
    EXPECT_EQ(folder.entries(), 1u);
}

TEST_F(Saving, SaysWhenTheDiskIsFull) {
    attachPicture(noisePicture(640, 480, 1));
    const std::string path = folder / "page.jpg";
    writeFile(path, "old");

    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Ignoring the signal makes a write past the limit fail with an error, where the default would
    // end the process.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    // A limit of 20000 bytes a file plays the full disk; noise of 640 x 480 hardly compresses and
    // exceeds it. The hard limit stays as it was, so the soft one can be raised again.
    const rlimit small = {20000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    Result result = MIMG_SaveStart(image, kImageFile, 0, path.c_str(), 90, &steps);
    for (int i = 0; i < steps && result == kOk; ++i) result = MIMG_SaveDoStep(image);
    const uint32_t ended = MIMG_SaveEnd(image, &complete);
    // Restored before the checks, so that neither they nor later tests run under the limit.
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, handler);

    // Buffered bytes may fail as late as the closing call, so an error from either place will do.
    EXPECT_TRUE(result != kOk || ended != kOk);
    EXPECT_EQ(complete, 0u);
    EXPECT_EQ(readFile(path), "old");
    EXPECT_EQ(folder.entries(), 1u);
}

TEST_F(Saving, FillsStreamsAndBitmapsToo) {
    const Picture picture = smoothPicture(300, 40);
    attachPicture(picture);
    const TestStream stream;
    EXPECT_EQ(MIMG_Save(image, kImageStream, 0, stream.handle, 90), kUnsupported) << "a stream has no name";
    ASSERT_EQ(MIMG_Save(image, kImageStream, kFormatPng, stream.handle, 90), kOk);
    writeFile(folder / "page.png", stream.content());
    // PNG is lossless, so the picture has to come back exactly.
    EXPECT_TRUE(areEqual({picture}, load(folder / "page.png")));

    // Half the size each way: the picture must arrive scaled and not cut, hence the comparison
    // with a smaller one of the same pattern.
    TestBitmap half(kColorRgb24, 150, 20);
    ASSERT_EQ(MIMG_Save(image, kImageBitmap, 0, static_cast<MBITMAP*>(&half), 0), kOk);
    EXPECT_TRUE(areClose({smoothPicture(150, 20)}, coloursOf(half), {.largest = 8}));
}

TEST_F(Saving, RefusesWhatItCannotWrite) {
    attachPicture(smoothPicture(30, 20));
    const std::string path = folder / "page";
    const struct {
        const char* why;
        uint32_t type, format, quality, result;
    } cases[] = {
        {"no format in the name", kImageFile, 0, 90, kUnsupported},
        {"no encoder for it", kImageFile, kFormatSvg, 90, kUnsupported},
        {"no such destination", 4, kFormatJpeg, 90, kUnsupported},
        {"quality ends at 100", kImageFile, kFormatJpeg, 101, kBadArgument},
    };
    for (const auto& c : cases)
        EXPECT_EQ(MIMG_SaveStart(image, c.type, c.format, path.c_str(), c.quality, &steps), c.result) << c.why;
    // This passes the argument checks and fails on opening the file, when the run already exists
    // and has to be taken down again.
    EXPECT_EQ(MIMG_SaveStart(image, kImageFile, kFormatJpeg, "/nowhere/page", 90, &steps), kWriteFailed);
    EXPECT_EQ(folder.entries(), 0u);
    EXPECT_EQ(MIMG_Rotate(image, 90), kOk) << "a refused save leaves nothing running";
}
