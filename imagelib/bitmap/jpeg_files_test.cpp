/*
 * Runs the functions that resize, crop and turn JPEG photos, and checks both what they write and
 * what they must leave alone when they fail. Input comes from jpegOf, which encodes a generated
 * photo, or from fixture files. Results are judged by decoding them again, or byte for byte
 * against the same work done into an empty stream. Where several functions owe the same promise,
 * they stand in a table of callables and one loop body puts each through the same conditions. A
 * work may replace its own input, so those loops set up fresh streams or files for every round.
 */
#include <fcntl.h>
#include <unistd.h>

#include <fstream>
#include <functional>

#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/components/file_type.h"
#include "testing/folder.h"
#include "testing/full_disk.h"
#include "testing/public_codecs.h"

// JPEG files into other files.

namespace {

std::string jpegOf(ZMCMHandle manager, int32_t width, int32_t height, uint32_t quality = 95) {
    Picture photo = photoPicture(width, height);
    const MBITMAP bitmap = bitmapOf(photo);
    const TestStream stream;
    EXPECT_EQ(MdBitmapSaveEx(manager, stream.handle, kFormatJpeg, &bitmap, quality, bitmap.colorId), kOk);
    return stream.content();
}

}  // namespace

TEST_F(BitmapTest, ResizesWithinABudget) {
    // The two sources take different ways through the resizing. 250 x 200 pixels are at most
    // 200000 bytes even at four bytes a pixel, below the limit of 204801 for a small picture,
    // while 900 x 700 lies far above it.
    const TestStream small(jpegOf(manager, 250, 200)), large(jpegOf(manager, 900, 700));
    const auto resized = [&](const TestStream& source, __tag_size size, int32_t budget) {
        const TestStream target("something longer than nothing");
        const Result result = MdFileResizeStream(manager, source.handle, size.cx, size.cy, budget, target.handle);
        // The target starts with 29 bytes, so its size tells whether it was touched. The
        // comparison holds in both directions: a success must change the size, and a failure must
        // leave it at 29.
        EXPECT_EQ(result == kOk, target.content().size() != 29);
        return result == kOk ? target.content() : std::string();
    };
    for (const TestStream* source : {&small, &large}) {
        // The small photo is encoded again at its own size, and only the large one is really
        // scaled.
        const __tag_size size = source == &small ? __tag_size{250, 200} : __tag_size{800, 600};
        // A budget of 0 sets no limit, so this is the size at the best quality, from which the
        // budgets below are derived.
        const std::string best = resized(*source, size, 0);
        TestBitmap back(kColorRgb24), expected(kColorRgb24, size.cx, size.cy);
        const TestStream written(best);
        ASSERT_EQ(MdBitmapLoad(manager, written.handle, 0, &back), kOk);
        EXPECT_EQ(sizeOf(back), size);
        ASSERT_EQ(MdBitmapLoad(manager, source->handle, 0, &expected), kOk);
        EXPECT_GT(difference(expected, back).psnr, 32);
        for (const int32_t share : {2, 3}) {
            const std::string fitted = resized(*source, size, int32_t(best.size()) / share);
            // The lower bound catches a search that gives away too much quality. If the best
            // result has 60000 bytes and the share is 2, the fitted one must have more than 10000
            // and at most 30000.
            EXPECT_GT(fitted.size(), best.size() / share / 3) << "no smaller than it must be";
            EXPECT_LE(fitted.size(), best.size() / share);
        }
        // When even the lowest quality is over the budget, the call has to fail, which the lambda
        // reports as an empty string.
        EXPECT_EQ(resized(*source, size, 700), "") << "not at any quality";
    }
    // The search for large pictures tries half the size first, and half of a width of 1 is 0. This
    // needs the lower limit of 1 for each side.
    EXPECT_NE(resized(large, {1, 700}, 100000), "");

    // Fits at 70, but not at 80.
    const auto sizeAt = [&](uint32_t quality) {
        TestBitmap bitmap(0x50001811, 250, 200);
        EXPECT_EQ(MdBitmapLoad(manager, small.handle, 0, &bitmap), kOk);
        const TestStream stream;
        MdBitmapSaveEx(manager, stream.handle, kFormatJpeg, &bitmap, quality, bitmap.colorId);
        return stream.content();
    };
    const std::string at70 = sizeAt(70);
    // Without this difference a budget of the size at 70 would let 80 through as well, and the
    // next check would prove nothing.
    ASSERT_LT(at70.size(), sizeAt(80).size());
    // The search goes 90, 80, 70 and takes the first result that is not over the budget. A result
    // of exactly the budget still fits, so the bytes must equal those saved at 70.
    EXPECT_EQ(resized(small, {250, 200}, int32_t(at70.size())), at70);
    const TestStream png(fixture("png_rgb8.png"));
    // Only JPEG sources are accepted, whatever the budget.
    EXPECT_EQ(resized(png, {20, 20}, 0), "");
}

TEST_F(BitmapTest, CutsRectanglesOutOfFiles) {
    for (const char* name : {"420_640x481.jpg", "422.jpg", "440.jpg", "444.jpg", "gray.jpg", "411.jpg"}) {
        SCOPED_TRACE(name);
        const TestStream source(fixture(name));
        TestBitmap whole(kColorRgb24);
        ASSERT_EQ(MdBitmapLoad(manager, source.handle, 0, &whole), kOk);
        // The cut is what must come out for the rectangle asked for. A width of 49 and a height of
        // 44 stay as they are in the second case, but in the third 50 x 44 is expected as 49 x 43.
        const struct {
            __tag_rect rect, cut;
        } kCases[] = {
            {{10, 20, 74, 70}, {10, 20, 74, 70}}, {{1, 1, 50, 45}, {1, 1, 50, 45}}, {{1, 1, 51, 45}, {1, 1, 50, 44}}};
        for (const auto& c : kCases)
            for (const uint32_t format : {kFormatJpeg, kFormatPng}) {
                const TestStream target;
                ASSERT_EQ(MdBitmapJpgFileCrop(manager, source.handle, whole.width, whole.height, &c.rect, format,
                                              target.handle),
                          kOk);
                TestBitmap back(kColorRgb24), expected(kColorRgb24, c.cut.right - c.cut.left, c.cut.bottom - c.cut.top);
                ASSERT_EQ(MdBitmapLoad(manager, target.handle, 0, &back), kOk);
                // The expected pixels are cut from the decoded whole, so the file crop is measured
                // against an independent way to the same rectangle.
                ASSERT_EQ(MdBitmapCrop(manager, &whole, &expected, &c.cut), kOk);
                // A JPEG target is encoded a second time, so the pixels can only be close and not
                // equal.
                EXPECT_TRUE(areClose(expected, back, {.mean = 6}));
            }
    }
}

TEST_F(BitmapTest, CutsAPhotoInItsOwnPlace) {
    const TestStream photo(fixture("420_640x481.jpg"));
    const __tag_rect rect = {0, 0, 64, 48};
    // Source and target are one handle: the crop must have read all it needs before it writes.
    ASSERT_EQ(MdBitmapJpgFileCrop(manager, photo.handle, 640, 481, &rect, kFormatJpeg, photo.handle), kOk);
    __tag_size size = {};
    // The crop may leave the position anywhere, and the header has to be read from the start.
    MStreamSeek(photo.handle, kFromStart, 0);
    EXPECT_EQ(MdUtilsGetImgInfo(photo.handle, nullptr, &size, nullptr), kOk);
    EXPECT_EQ(size, (__tag_size{64, 48}));
}

// A record that ended the old file would be taken for one of the new photo, and reach into it.
TEST_F(BitmapTest, LeavesNothingOfTheOldFileBehindAPhotoInItsPlace) {
    const __tag_rect rect = {0, 0, 64, 48};
    const std::function<uint32_t(MStreamHandle from, MStreamHandle to)> works[] = {
        [&](MStreamHandle from, MStreamHandle to) { return MdFileRotateFlip(manager, from, to, 90, kFlipNone); },
        [&](MStreamHandle from, MStreamHandle to) { return MdFileResizeStream(manager, from, 380, 280, 0, to); },
        [&](MStreamHandle from, MStreamHandle to) {
            return MdBitmapJpgFileCrop(manager, from, 640, 481, &rect, kFormatJpeg, to);
        },
    };
    // The long tail makes the old content much longer than the photo alone, so a target that is
    // not cut to its new length shows in the comparison.
    const std::string old = readFile(fixturePath("420_640x481.jpg")) + std::string(300000, 'r');
    for (const auto& work : works) {
        // Each work gets its own copies, because the second call overwrites its source.
        const TestStream source(old), fresh, own(old);
        ASSERT_EQ(work(source.handle, fresh.handle), kOk);
        ASSERT_EQ(work(own.handle, own.handle), kOk);
        // Comparing inside EXPECT_TRUE keeps the binary content out of the failure message.
        EXPECT_TRUE(own.content() == fresh.content());
    }
}

TEST_F(BitmapTest, TurnsIntoAnotherStreamAndKeepsWhatStandsBehind) {
    const TestStream source(fixture("420_640x481.jpg")), fresh;
    ASSERT_EQ(MdFileRotateFlip(manager, source.handle, fresh.handle, 90, kFlipNone), kOk);
    // The old content is 100 bytes longer than the new photo, so exactly 100 bytes stand behind it
    // after the copy.
    const std::string turned = fresh.content(), longer(turned.size() + 100, 'o');
    // The lengths are given because the literals contain zero bytes, at which a string made from
    // the bare literal would end. The whole record is 110 bytes long.
    const std::string record = std::string(98, 'd') + std::string("\1\0\0\1ZM\0\0\0\x6C\xFF\xEA", 12);
    const std::string header = "ZELM" + std::string("\x10\0\1\1", 4) + std::string(8, '\0');
    // Unrelated bytes behind the photo stay, while a tail that ends with a record is cut off. In
    // the fourth case the old content is 60 bytes longer than the new photo and its record has
    // 110, so the record's first 50 bytes are overwritten and its end remains. It must still be
    // recognized by that end.
    const struct {
        const char* why;
        std::string before, after;
    } cases[] = {
        {"something else", longer, turned + std::string(100, 'o')},
        {"nothing", "old", turned},
        {"a photo's record, which would be taken for one of the new photo", longer + record, turned},
        {"half of one, which would reach into the picture", longer.substr(150) + record, turned},
        {"one of the other kind", longer + header + header + std::string("\x24\0\0\0", 4), turned},
    };
    for (const auto& c : cases) {
        const TestStream target(c.before);
        ASSERT_EQ(MdFileRotateFlip(manager, source.handle, target.handle, 90, kFlipNone), kOk);
        EXPECT_TRUE(target.content() == c.after) << c.why;
    }
}

// Everything that writes over an existing photo, with everything that can go wrong.
TEST_F(BitmapTest, FailuresKeepTheOldFile) {
    const TestFolder folder;
    const std::string good = jpegOf(manager, 400, 300);
    const std::string source = folder / "source.jpg", damaged = folder / "damaged.jpg", target = folder / "target.jpg";
    writeFile(source, good);
    // The first 400 bytes leave a file that starts like a photo but cannot be completed.
    writeFile(damaged, good.substr(0, 400));
    writeFile(target, "the old photo");
    const __tag_rect rect = {0, 0, 300, 200};
    using Work = std::function<uint32_t(const std::string& from, const std::string& to)>;
    // The third member is the code expected when the target's folder does not exist, the one point
    // where the works differ.
    const struct {
        const char* name;
        Work run;
        uint32_t withoutFolder;
    } kWorks[] = {
        {"resize",
         [&](const std::string& from, const std::string& to) {
             return MdFileResize(manager, from.c_str(), 380, 280, 0, to.c_str());
         },
         kWriteFailed},
        {"crop",
         [&](const std::string& from, const std::string& to) {
             return MdBitmapJpgFileCrop2(manager, from.c_str(), 400, 300, &rect, kFormatJpeg, to.c_str());
         },
         kWriteFailed},
        // Turning has one code for files that cannot be opened, on either side.
        {"turn",
         [&](const std::string& from, const std::string& to) {
             return MdFileRotateFlip2(manager, from.c_str(), to.c_str(), 90, kFlipNone);
         },
         kBadArgument},
    };
    for (const auto& work : kWorks) {
        SCOPED_TRACE(work.name);
        EXPECT_NE(work.run(folder / "missing.jpg", target), kOk);
        EXPECT_NE(work.run(damaged, target), kOk);
        {
            // The limit holds for this block only, so the later steps can write again.
            const FullDisk disk(4096);
            EXPECT_EQ(work.run(source, target), kWriteFailed);
        }
        EXPECT_EQ(work.run(source, folder / "missing/target.jpg"), work.withoutFolder);
        EXPECT_EQ(readFile(target), "the old photo");
        // Still only the source, the damaged file and the target: a failed run must not leave a
        // temporary file behind.
        EXPECT_EQ(folder.entries(), 3u);

        EXPECT_EQ(work.run(source, source), kOk) << "onto itself";
        TestBitmap back(kColorRgb24);
        EXPECT_EQ(MdBitmapLoad2(manager, source.c_str(), 0, &back), kOk);
        // Each work makes the photo narrower than 400: 380 by resizing, at most 300 by cropping,
        // and 300 by the quarter turn of 400 x 300. A width of 400 would mean that the old photo
        // is still there.
        EXPECT_LT(back.width, 400);
        EXPECT_EQ(folder.entries(), 3u);
        // The run onto itself replaced the source, and the next work needs the original again.
        writeFile(source, good);
    }
}

// Whoever still has the old file open sees all of it, as somebody does whose process was killed on the way.
TEST_F(BitmapTest, TurningAPhotoOntoItselfNeverWritesIntoIt) {
    const TestFolder folder;
    const std::string path = folder / "photo.jpg", before = jpegOf(manager, 400, 304);
    writeFile(path, before);
    // Opened before the turn, this keeps reading the file that had the name then, even if another
    // one takes its place.
    std::ifstream old(path, std::ios::binary);
    const MStreamHandle photo = MStreamOpenFromFileS(path.c_str(), kOpenToChange);
    ASSERT_EQ(MdFileRotateFlip(manager, photo, photo, 90, kFlipNone), kOk);
    // The path is looked at only after closing, when the stream has nothing left to finish.
    MStreamClose(photo);
    EXPECT_TRUE(std::string(std::istreambuf_iterator<char>(old), {}) == before);
    EXPECT_FALSE(readFile(path) == before);
    TestBitmap turned(kColorRgb24);
    EXPECT_EQ(MdBitmapLoad2(manager, path.c_str(), kFormatJpeg, &turned), kOk);
    EXPECT_EQ(turned.width, 304);
}

// A memory card that was pulled out lets nobody tell whether the photo goes on.
TEST_F(BitmapTest, WhatCannotBeReadIsNoCutPhoto) {
    const TestFolder folder;
    const std::string path = folder / "photo.jpg";
    const __tag_rect rect = {0, 0, 300, 200};
    // The height decides the way a turn takes. 400 and 304 are multiples of 16, so the photo
    // consists of whole blocks and coefficients can be moved; 301 is not even a multiple of 8, so
    // pixels have to be turned.
    const struct {
        const char* name;
        int32_t height;
        std::function<uint32_t(MStreamHandle from, MStreamHandle to)> run;
    } kWorks[] = {
        {"turn blocks", 304,
         [&](MStreamHandle from, MStreamHandle to) { return MdFileRotateFlip(manager, from, to, 90, kFlipNone); }},
        {"turn pixels", 301,
         [&](MStreamHandle from, MStreamHandle to) { return MdFileRotateFlip(manager, from, to, 90, kFlipNone); }},
        {"resize", 304,
         [&](MStreamHandle from, MStreamHandle to) { return MdFileResizeStream(manager, from, 380, 280, 0, to); }},
        {"crop", 304,
         [&](MStreamHandle from, MStreamHandle to) {
             return MdBitmapJpgFileCrop(manager, from, 400, 304, &rect, kFormatJpeg, to);
         }},
        {"load", 304,
         [&](MStreamHandle from, MStreamHandle) {
             TestBitmap loaded(kColorRgb24);
             return MdBitmapLoad(manager, from, 0, &loaded);
         }},
    };
    // The readable round is the control: the same work on the same photo must succeed, so the
    // failure in the other round comes from the lost reads alone.
    for (const auto& work : kWorks)
        for (const bool isReadable : {true, false}) {
            SCOPED_TRACE(work.name);
            writeFile(path, jpegOf(manager, 400, work.height));
            // POSIX hands out the lowest free descriptor. Taking and releasing one tells which
            // number the next open gets, as long as nothing else is opened in between.
            const int descriptor = dup(STDIN_FILENO);
            close(descriptor);  // the next file gets it
            const MStreamHandle photo = MStreamOpenFromFileS(path.c_str(), kOpenToRead);
            uint8_t first;
            ASSERT_EQ(MStreamRead(photo, &first, 1), 1u);  // and with it the headers
            if (!isReadable) {
                // From here on the stream's descriptor refers to a file opened for writing only,
                // so every further read from it fails, while the bytes already buffered remain
                // available. The format is therefore still recognized, and the failure comes
                // later, in the middle of the work.
                const int writeOnly = open(path.c_str(), O_WRONLY);
                dup2(writeOnly, descriptor);
                close(writeOnly);
            }
            const TestStream target("the old photo");
            EXPECT_EQ(work.run(photo, target.handle), isReadable ? kOk : kReadFailed);
            if (!isReadable) {
                EXPECT_EQ(target.content(), "the old photo");
            }
            MStreamClose(photo);
        }
}

TEST_F(BitmapTest, AFullDiskKeepsThePhotoThatAStreamHasOpen) {
    const TestFolder folder;
    const std::string path = folder / "photo.jpg", old(5000, 'o');
    const TestStream source(jpegOf(manager, 400, 304));
    const __tag_rect rect = {0, 0, 390, 300};
    const std::function<uint32_t(MStreamHandle to)> works[] = {
        [&](MStreamHandle to) { return MdFileRotateFlip(manager, source.handle, to, 90, kFlipNone); },
        [&](MStreamHandle to) { return MdFileResizeStream(manager, source.handle, 380, 280, 0, to); },
        [&](MStreamHandle to) { return MdBitmapJpgFileCrop(manager, source.handle, 400, 304, &rect, kFormatJpeg, to); },
    };
    // The old file is written before the limit is set, and the limit ends with each round, so the
    // next round can write its file again.
    for (const auto& work : works) {
        writeFile(path, old);
        const MStreamHandle target = MStreamOpenFromFileS(path.c_str(), kOpenToChange);
        // The limit leaves room for the 5000 old bytes, but each work has to need more than 6000
        // for the test to mean anything.
        const FullDisk disk(6000);
        EXPECT_EQ(work(target), kWriteFailed);
        MStreamClose(target);
        EXPECT_EQ(readFile(path), old);
    }
}
