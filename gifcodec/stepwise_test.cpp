/*
 * Tests the stepwise GIF encoder, which takes frames by slot number and writes the file bit by
 * bit. The tests hand in grey frames through encode, in varying order or from several threads,
 * then call the step function until it stops returning kOk. The finished stream is rewound and
 * decoded again, and the grey of one pixel tells which slot a frame came from. Other tests compare
 * files byte for byte, count the steps of the way back, and run out of disk space.
 */
#include <thread>

#include "gifcodec/gifcodec.h"
#include "gifcodec/test_frames.h"
#include "imagelib/bitmap/bitmap.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/gif/gif.h"
#include "testing/folder.h"
#include "testing/full_disk.h"

namespace {

class GifSteps : public BitmapTest {
protected:
    GifSteps() { EXPECT_EQ(MGifCodec_Register(manager), kOk); }

    // Both properties are set in each case, also to 0, before any frame goes in. Frames must be 20
    // by 10 like the size given here, which encode keeps to. The caller destroys the encoder.
    AGIFStepEncoderHandle open(MStreamHandle stream, uint32_t runsBack = 0, uint32_t usesGoal = 0) {
        AGIFStepEncoderHandle encoder = nullptr;
        EXPECT_EQ(MdMultiThread_CreateGifEncoder(manager, stream, 20, 10, &encoder), kOk);
        EXPECT_EQ(MdMultiThread_SetGifProp(encoder, kAGIFRunsBack, &runsBack, 4), kOk);
        EXPECT_EQ(MdMultiThread_SetGifProp(encoder, kAGIFUsesGoalPalette, &usesGoal, 4), kOk);
        return encoder;
    }
};

// One grey for each frame.
Result encode(AGIFStepEncoderHandle encoder, int32_t slot, bool last) {
    const TestBitmap bitmap(kColorBgr24, 20, 10);
    // Fills whole rows with their padding. Slot 3 gets the bytes 8, 8, 8 in each pixel, so a
    // decoded value minus 5 is the slot.
    std::fill_n(bitmap.plane[0], size_t(bitmap.pitch[0]) * 10, uint8_t(5 + slot));
    // Each call has its own work area, so threads that encode at once don't share it.
    std::vector<uint8_t> area(kWuWorkBytes);
    return MdMultiThread_EncodeGifFrame(encoder, &bitmap, nullptr, 0, 0, slot, area.data(), last);
}

// Returns the first result that isn't kOk. If 100000 steps don't suffice it returns kOk, which the
// callers' checks for kFinished or kWriteFailed turn into a failed test instead of an endless
// loop.
Result stepToTheEnd(AGIFStepEncoderHandle encoder) {
    int32_t written = 0;
    Result result = kOk;
    for (int i = 0; i < 100000 && result == kOk; ++i) {
        result = MdMultiThread_DoStep(encoder, &written);
        std::this_thread::yield();
    }
    return result;
}

}  // namespace

TEST_F(GifSteps, WritesFramesInTheOrderOfTheirSlots) {
    struct Case {
        const char* why;
        std::vector<int32_t> order;
        uint32_t runsBack, usesGoal;
        // The slot expected at each frame of the file. On the way back neither end is repeated:
        // three frames give 0, 1, 2, 1, and ten give 10 + 8 = 18.
        std::vector<int> shown;
    };
    for (const Case& c : {Case{"shuffled, the last one first", {2, 0, 1}, 0, 0, {0, 1, 2}},
                          {"with a goal palette", {0, 1}, 0, 1, {0, 1}},
                          {"two frames have no way back", {0, 1}, 1, 0, {0, 1}},
                          {"three frames and back", {0, 1, 2}, 1, 0, {0, 1, 2, 1}},
                          {"ten frames and back",
                           {0, 1, 2, 3, 4, 5, 6, 7, 8, 9},
                           1,
                           0,
                           {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 8, 7, 6, 5, 4, 3, 2, 1}}}) {
        SCOPED_TRACE(c.why);
        const TestStream stream;
        const AGIFStepEncoderHandle encoder = open(stream.handle, c.runsBack, c.usesGoal);
        if (c.usesGoal) {
            const TestBitmap both(kColorBgr24, 20, 10);
            // The upper five rows are 5 and the lower five 6, the greys of slots 0 and 1, so the
            // goal picture holds both frames' colours.
            for (int32_t i = 0; i < both.pitch[0] * 10; ++i) both.plane[0][i] = i < both.pitch[0] * 5 ? 5 : 6;
            ASSERT_EQ(MdMultiThread_SetGoalPaltteInfo(encoder, &both, nullptr), kOk);
            ASSERT_EQ(MdMultiThread_SetGoalPaltteInfo(encoder, &both, nullptr), kOk) << "replaced";
        }
        int32_t written = 0;
        for (const int32_t slot : c.order) {
            // The last flag belongs to the highest slot, not to the latest call: in the order 2,
            // 0, 1 it comes with the first call.
            ASSERT_EQ(encode(encoder, slot, slot + 1 == int32_t(c.order.size())), kOk);
            EXPECT_EQ(encode(encoder, slot, false), kBadArgument) << "twice";
        }
        ASSERT_EQ(stepToTheEnd(encoder), kFinished);
        // Kept to show that a step after the end adds nothing to the stream.
        const std::string file = stream.content();
        EXPECT_EQ(MdMultiThread_DoStep(encoder, &written), kFinished) << "again";
        EXPECT_EQ(written, int32_t(c.order.size()));
        EXPECT_EQ(stream.content(), file);
        MdMultiThread_DestoryGifEncoder(encoder);

        MStreamSeek(stream.handle, kFromStart, 0);
        TestFrames frames(manager, stream.handle);
        ASSERT_EQ(frames.number(kPropFrameCount), int32_t(c.shown.size()));
        const TestBitmap canvas(kColorBgr24, 20, 10);
        for (size_t i = 0; i < c.shown.size(); ++i) {
            frames.draw(uint32_t(i), canvas);
            // Without a goal palette the grey must return exactly; with one it may be off by up to
            // 8.
            EXPECT_NEAR(*canvas.at(3, 3), 5 + c.shown[i], c.usesGoal ? 8 : 0) << "frame " << i;
        }
    }
}

TEST_F(GifSteps, ThreadsGiveTheSameFile) {
    constexpr int32_t kFrames = 24, kThreads = 4;
    std::string files[2];
    for (const bool parallel : {false, true}) {
        const TestStream stream;
        const AGIFStepEncoderHandle encoder = open(stream.handle);
        std::vector<std::thread> threads;
        for (int32_t t = 0; t < kThreads; ++t) {
            const auto work = [=] {
                // Thread 0 takes slots 23, 19, down to 3, and thread 3 takes 20, 16, down to 0, so
                // the four cover each slot once. The last flag goes out with the very first call
                // of thread 0.
                for (int32_t slot = kFrames - 1 - t; slot >= 0; slot -= kThreads)
                    EXPECT_EQ(encode(encoder, slot, slot == kFrames - 1), kOk);
            };
            if (parallel)
                threads.emplace_back(work);
            else
                work();
        }
        int32_t written = 0;
        while (MdMultiThread_DoStep(encoder, &written) == kOk) std::this_thread::yield();
        // Stepping runs while the threads still encode. They must be joined before the encoder
        // they use is destroyed.
        for (std::thread& thread : threads) thread.join();
        files[parallel] = stream.content();
        MdMultiThread_DestoryGifEncoder(encoder);
    }
    EXPECT_EQ(files[0], files[1]);
}

TEST_F(GifSteps, TheWayBackGoesInThrees) {
    const TestStream stream;
    const AGIFStepEncoderHandle encoder = open(stream.handle);
    for (int32_t slot = 0; slot < 10; ++slot) ASSERT_EQ(encode(encoder, slot, false), kOk);
    // Ten frames have eight to repeat, 8 down to 1. Three go in each step: 8 - 3 = 5 remain, then
    // 2, and the third step finishes.
    int32_t remaining = 0;
    EXPECT_EQ(MdUtilsAGIFEncode_LoopDataDostep(encoder, &remaining), kOk);
    EXPECT_EQ(remaining, 5);
    EXPECT_EQ(MdUtilsAGIFEncode_LoopDataDostep(encoder, &remaining), kOk);
    EXPECT_EQ(remaining, 2);
    EXPECT_EQ(MdUtilsAGIFEncode_LoopDataDostep(encoder, &remaining), kFinished);
    const uint32_t number = 50;
    // A size of 8 is accepted for the loop count but refused for the duration.
    EXPECT_EQ(MdMultiThread_SetGifProp(encoder, kAGIFLoopCount, &number, 8), kOk);
    EXPECT_EQ(MdMultiThread_SetGifProp(encoder, kAGIFDuration, &number, 8), kBadArgument);
    MdMultiThread_DestoryGifEncoder(encoder);
}

TEST_F(GifSteps, FullDisksAreTold) {
    const TestFolder folder;
    const MStreamHandle file = MStreamFileCreateS((folder / "full.gif").c_str());
    ASSERT_TRUE(file);
    const AGIFStepEncoderHandle encoder = open(file);
    for (int32_t slot = 0; slot < 3; ++slot) ASSERT_EQ(encode(encoder, slot, slot == 2), kOk);
    {
        // Lives only to the end of the block, so the encoder and the file are closed after it is
        // gone.
        const FullDisk full(1000);
        EXPECT_EQ(stepToTheEnd(encoder), kWriteFailed);
        EXPECT_EQ(stepToTheEnd(encoder), kWriteFailed) << "from then on";
    }
    MdMultiThread_DestoryGifEncoder(encoder);
    MStreamClose(file);
}
