/*
 * Runs the whole detector on stored photos and on noise, and checks how many faces come out, where
 * they are, how they are turned and what the calls answer. Pictures go either through FaceFinder,
 * which keeps one engine for its find calls, or straight into ZFD_StillImageFaceDetection,
 * repeated while it answers kFaceCallAgain. Some tests take a new engine for each photo and others
 * go on with a used one, so that state left over from an earlier photo shows as a different
 * result.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "facedetect/test_photo.h"
#include "platform/platform.h"
#include "testing/fixture.h"
#include "testing/photo_file.h"

namespace {

Picture fixturePhoto(const std::string& name) { return readPhoto(fixturePath(name)); }

// Dividing by 2. keeps half pixels: edges 82 and 171 give 126.5, where whole numbers would give
// 126.
double middleX(const FoundFace& face) { return (face.rect.left + face.rect.right) / 2.; }
double middleY(const FoundFace& face) { return (face.rect.top + face.rect.bottom) / 2.; }

// Writes one line for each face, orientation first, in the order of the list. Comparing the text
// therefore checks the order of the faces too.
std::string describe(const std::vector<FoundFace>& faces) {
    std::string text;
    for (const auto& [rect, orientation] : faces)
        text += std::to_string(orientation) + ": " + std::to_string(rect.left) + " " + std::to_string(rect.top) + " " +
                std::to_string(rect.right) + " " + std::to_string(rect.bottom) + "\n";
    return text;
}

}  // namespace

// The quarter-turned centres follow from the upright one at (226, 124), with 511 as the last
// pixel: counter-clockwise gives (124, 511 - 226) = (124, 285), clockwise (511 - 124, 226) = (387,
// 226), upside down (285, 387).
TEST(FaceEngine, TellsHowAFaceIsTurned) {
    constexpr struct {
        const char* photo;
        int32_t priority;
        double x, y;  // of the face
        int32_t orientation;
    } kCases[] = {
        {"astronaut_upright.jpg", kFacesUprightOrSideways, 226, 124, 1},
        {"astronaut_left.jpg", kFacesUprightOrSideways, 124, 285, 2},
        {"astronaut_right.jpg", kFacesUprightOrSideways, 387, 226, 3},
        {"astronaut_down.jpg", kFacesAnyTurn, 285, 387, 4},
        {"astronaut_tilted_left.jpg", kFacesUprightOrSideways, 163.5, 156.5, 5},
        {"astronaut_tilted_right.jpg", kFacesUprightOrSideways, 295.5, 126.5, 12},
    };
    for (const auto& c : kCases) {
        FaceFinder finder(c.priority);
        const auto faces = finder.find(fixturePhoto(c.photo));
        // Ends the test unless there is exactly one face, because faces[0] is read next.
        ASSERT_EQ(faces.size(), 1u) << c.photo;
        EXPECT_EQ(faces[0].orientation, c.orientation) << c.photo;
        EXPECT_LT(std::hypot(middleX(faces[0]) - c.x, middleY(faces[0]) - c.y), 20) << c.photo;
    }
}

// To the pixel. New tables move them: then take over what this machine finds, and see that ARM finds the same.
TEST(FaceEngine, FindsTheSameOnEveryProcessor) {
    // Each photo gets an engine of its own, so that the boxes can't depend on which photo came
    // first.
    EXPECT_EQ(describe(FaceFinder().find(fixturePhoto("astronaut.png"))), "1: 183 82 271 170\n");
    EXPECT_EQ(describe(FaceFinder().find(fixturePhoto("nine_heads.jpg"))),
              "1: 47 258 149 360\n1: 247 258 349 360\n1: 47 57 149 159\n1: 448 56 550 158\n1: 450 240 552 342\n");
}

TEST(FaceEngine, FindsTheSameInEveryFormatAndOnAUsedEngine) {
    const Picture photo = fixturePhoto("astronaut_upright.jpg");
    FaceFinder first;
    const auto expected = first.find(photo);
    ASSERT_EQ(expected.size(), 1u);
    // This engine gets fifteen photos in a row, three for each format, and has to agree with one
    // that has seen a single photo.
    FaceFinder used;
    for (const uint32_t format : {kFaceYuyv, kFaceYuv420, kFaceYuv420PairsUV, kFaceYuv420PairsVU, kFaceYuv422PairsUV}) {
        EXPECT_EQ(used.find(photo, format), expected) << format;
        // A sideways face comes in between: if its rotation stayed locked, the upright photo of
        // the next round would be searched at the wrong turn.
        EXPECT_EQ(used.find(fixturePhoto("astronaut_left.jpg"), format).size(), 1u) << format;
        EXPECT_TRUE(used.find(noisePicture(300, 200, format), format).empty());
    }
}

TEST(FaceEngine, TwoEnginesOnTwoThreadsDoNotDisturbEachOther) {
    const Picture photos[] = {fixturePhoto("astronaut_upright.jpg"), fixturePhoto("nine_heads.jpg")};
    std::vector<FoundFace> alone[2], together[2];
    // The results to compare with are made beforehand, while no other engine is at work.
    for (int i = 0; i < 2; ++i) alone[i] = FaceFinder().find(photos[i]);
    std::thread threads[2];
    for (int i = 0; i < 2; ++i)
        threads[i] = std::thread([&, i] {
            // i is captured by value, since the loop changes it while the thread runs. Each thread
            // writes only its own element of together, and the elements are read after both joins,
            // so no lock is needed.
            FaceFinder finder;
            for (int round = 0; round < 3; ++round) together[i] = finder.find(photos[i]);
        });
    for (std::thread& thread : threads) thread.join();
    for (int i = 0; i < 2; ++i) EXPECT_EQ(together[i], alone[i]);
}

TEST(FaceEngine, ReportsAsManyFacesAsItWasAskedFor) {
    const Picture photo = fixturePhoto("nine_heads.jpg");
    for (const int32_t most : {1, 2, 5}) {
        const auto faces = FaceFinder(kFacesUprightOrSideways, most).find(photo);
        EXPECT_EQ(faces.size(), static_cast<size_t>(most));
        std::vector<int> heads;
        // Numbers the cells of a grid, 200 pixels a side and three to a row. The box 247 258 349
        // 360 has its middle at (298, 309), so it is in column 1 of row 1: cell 1 + 1 * 3 = 4.
        for (const FoundFace& face : faces) heads.push_back(int(middleX(face)) / 200 + int(middleY(face)) / 200 * 3);
        std::ranges::sort(heads);
        // Once sorted, two faces in the same cell are neighbours.
        EXPECT_EQ(std::ranges::adjacent_find(heads), heads.end()) << "two on one head";
    }
    FaceFinder finder;
    EXPECT_EQ(ZMGVRTFD_SetFaceOutNumber(finder.handle, 3), kFaceDone);
    EXPECT_EQ(finder.find(photo).size(), 3u);
    // 0 lifts the limit of 3 that was set before, on the same engine.
    EXPECT_EQ(ZMGVRTFD_SetFaceOutNumber(finder.handle, 0), kFaceDone);
    EXPECT_EQ(ZMGVRTFD_SetTrackingFrameNumber(finder.handle, 0), kFaceDone);
    EXPECT_EQ(finder.find(photo).size(), 5u) << "also without tracking";
}

TEST(FaceEngine, TellsOfNewFacesInThePhotosPixels) {
    FacePhoto photo(fixturePhoto("astronaut_upright.jpg"), kFaceYuv420);
    FaceFinder finder;
    __tag_rect rects[5];
    int32_t orients[5], calls = 0;
    ZFD_FACERES result = {rects, 0, orients};
    struct Seen {
        int32_t* calls;
        __tag_rect rect;
    } seen = {&calls, {}};
    // The lambda captures nothing, as only then does it turn into a plain function pointer. What
    // it has to remember goes through the user pointer.
    const auto listen = [](const ZFD_FACERES* faces, void* user) {
        auto& seen = *static_cast<Seen*>(user);
        ++*seen.calls;
        // Keeps the box from the latest call that had any face.
        if (faces->count) seen.rect = faces->rects[0];
    };
    while (ZFD_StillImageFaceDetection(nullptr, finder.handle, &photo.image(), &result, listen, &seen) ==
           kFaceCallAgain)
        continue;
    ASSERT_EQ(result.count, 1);
    EXPECT_GE(calls, 1);
    // The reported box needs only to be near the final one. In pixels of the working image it
    // would be off by workingFactor.
    EXPECT_NEAR(seen.rect.left, rects[0].left, 30);
}

TEST(FaceEngine, EndsWithPhotosOfAnySize) {
    FaceFinder finder;
    // Some sizes sit around the limit of 7 : 1. 21 x 140 becomes 20 x 140, exactly 7 : 1, and 22 x
    // 150 is just within it, while 800 x 100 and 3000 x 4 are beyond.
    const struct {
        int width, height;
    } kSizes[] = {{1, 1},   {2, 2},    {20, 20},    {21, 140},  {22, 150},
                  {64, 64}, {3000, 4}, {1001, 601}, {800, 100}, {600, 600}};
    for (const auto& size : kSizes) {
        // Puts both sides into one number for the failure message: 1001 x 601 shows as 10010601.
        SCOPED_TRACE(size.width * 10000 + size.height);
        // Rounded up, so that a photo of one pixel has any.
        FacePhoto photo(noisePicture(size.width + 1, size.height + 1, 3), kFaceYuv420);
        // A copy with the odd size written in; the planes and pitches are still those of the
        // larger picture. The call rounds the copy's sides down, 1001 to 1000 and 1 to 0, which is
        // checked below.
        ZFD_IMAGE image = photo.image();
        image.width = size.width;
        image.height = size.height;
        EXPECT_TRUE(finder.find(image).empty());
        EXPECT_EQ(finder.answer, kFaceDone);
        EXPECT_EQ(image.width, size.width & ~1);
        EXPECT_EQ(image.height, size.height & ~1);
    }
    // The planes and both arrays can be null here, because 8 : 1 is finished before they are
    // needed. 77 is there to show that the count isn't even reset.
    ZFD_FACERES untouched = {nullptr, 77, nullptr};
    ZFD_IMAGE wide = {kFaceYuv420, 800, 100, {}, {}};
    EXPECT_EQ(ZFD_StillImageFaceDetection(nullptr, finder.handle, &wide, &untouched, nullptr, nullptr), kFaceDone);
    EXPECT_EQ(untouched.count, 77);
}

// Small engines have small buffers, and some levels are larger than the photo.
TEST(FaceEngine, SmallScalesKeepToTheirMemory) {
    // Each engine takes four photos of growing height, from 140 x 20, which is exactly 7 : 1, to
    // 140 x 130. Just the answer is checked, not what was found in the noise.
    for (int32_t scale = 0; scale < 12; ++scale) {
        ZFD_HANDLE engine = nullptr;
        ASSERT_EQ(ZFD_InitialFaceEngine(nullptr, &engine, kFacesAnyTurn, scale, 3), kFaceDone);
        for (const int height : {20, 22, 40, 130}) {
            FacePhoto photo(noisePicture(140, height, 4), kFaceYuyv);
            __tag_rect rects[3];
            int32_t orients[3];
            ZFD_FACERES result = {rects, 0, orients};
            int32_t answer;
            while ((answer = ZFD_StillImageFaceDetection(nullptr, engine, &photo.image(), &result, nullptr, nullptr)) ==
                   kFaceCallAgain)
                continue;
            EXPECT_EQ(answer, kFaceDone);
        }
        ZFD_UninitialFaceEngine(nullptr, engine);
    }
}

TEST(FaceEngine, WorksInTheDriversPoolOrSaysThatItIsTooSmall) {
    const Picture photo = fixturePhoto("nine_heads.jpg");
    int refused = 0;
    for (size_t megabytes = 1; megabytes <= 10; ++megabytes) {
        std::vector<uint8_t> block(megabytes << 20);
        const MMemContext memory = MMemMgrCreate(block.data(), block.size());
        {
            // The finder lives in a block of its own, so that its engine has gone back to the pool
            // before the pool is measured and destroyed.
            FaceFinder finder(kFacesUprightOrSideways, 5, memory);
            if (finder.handle) {
                EXPECT_EQ(finder.answer, kFaceDone);
                EXPECT_EQ(finder.find(photo).size(), 5u);
                EXPECT_EQ(finder.answer, kFaceDone);
            } else {
                // Which of the two it is depends on where the memory ran out, so both count as a
                // refusal.
                EXPECT_TRUE(finder.answer == kFaceNoModel || finder.answer == kFaceNoMemory) << finder.answer;
                ++refused;
            }
        }
        // Everything is back: one block takes nearly all again.
        void* all = MMemAlloc(memory, block.size() - 4096);
        // With 1 MB this asks for 1048576 - 4096 = 1044480 bytes in one piece, so a larger block
        // still in use would make it fail.
        EXPECT_TRUE(all) << megabytes;
        MMemMgrDestroy(memory);
    }
    // Of the ten sizes at least five must be too small and at least one large enough, so both
    // branches above have run.
    EXPECT_GE(refused, 5);
    EXPECT_LT(refused, 10);
}

TEST(FaceEngine, RefusesBadArguments) {
    ZFD_HANDLE engine = nullptr;
    // Room for 0 faces is refused, and the handle stays null.
    EXPECT_EQ(ZFD_InitialFaceEngine(nullptr, &engine, 2, 30, 0), kFaceBadArgument);
    EXPECT_FALSE(engine);
    ZFD_IMAGE image = {0x700, 600, 600, {}, {600}};
    ZFD_FACERES result = {};
    EXPECT_EQ(ZMGVRTFD_InitialFaceEngine(nullptr, &image, &result, &engine, 2, 30, 5), kFaceBadArgument);
    // Packed colours have one plane alone.
    image = {513, 600, 600, {}, {1800}};
    EXPECT_EQ(ZMGVRTFD_InitialFaceEngine(nullptr, &image, &result, &engine, 2, 30, 5), kFaceBadArgument);
    // This engine is a good one, so the format has to be refused again when the photo itself
    // comes. The pixels are really there, 3 bytes for each, to leave the format as the reason.
    FaceFinder finder;
    std::vector<uint8_t> colours(3 * 600 * 600);
    image.plane[0] = colours.data();
    EXPECT_TRUE(finder.find(image).empty());
    EXPECT_EQ(finder.answer, kFaceBadArgument);
    image = {kFaceYuv420, 100, 100, {}, {100}};
    EXPECT_EQ(ZMGVRTFD_InitialFaceEngine(nullptr, &image, &result, &engine, 2, 30, 5), kFaceBadArgument);
    // Without an engine the detection answers kFaceNoMemory, but the setters answer
    // kFaceBadArgument.
    EXPECT_EQ(ZFD_StillImageFaceDetection(nullptr, nullptr, &image, &result, nullptr, nullptr), kFaceNoMemory);
    EXPECT_EQ(ZFD_SetFaceOutPriority(nullptr, 1), kFaceBadArgument);
    EXPECT_EQ(ZMGVRTFD_SetTrackingFrameNumber(nullptr, 1), kFaceBadArgument);
    EXPECT_EQ(ZFD_TuneRectangleStability(nullptr), kFaceBadArgument);
    EXPECT_EQ(Zelvora_Face_Detection_GetVersion()->build, 3000);
}
