/*
 * Runs the face detection on fixture photos and on damaged or misnamed files written to a test
 * folder. Portraits go through the one-call form, with the face's place and width held to a range.
 * The tests of final answers and of early leaving drive the handle step by step, because the
 * one-call form hides the result code.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "document/document.h"
#include "platform/text.h"
#include "testing/fixture.h"
#include "testing/folder.h"
#include "testing/photo_file.h"

using namespace ProjectEngine;

namespace {

// The vector is first as long as the room offered, then cut to the number of faces found.
std::vector<__tag_rect> facesIn(const std::string& path, int32_t capacity = 10) {
    std::vector<__tag_rect> faces(capacity);
    faces.resize(PE_FaceDetect(toUtf16(path).c_str(), faces.data(), capacity));
    return faces;
}

}  // namespace

TEST(FaceDriver, FindsPortraitsInPhotoFiles) {
    // x and y are the expected centre, within is the distance it may be off, and the last two
    // bound the width. The mirrored photo has its centre at 511 - 268 = 243, the large one at 6 x
    // 268 = 1608.
    constexpr struct {
        const char* photo;
        double x, y, within;
        int32_t narrowest, widest;
    } kCases[] = {
        {"portrait.jpg", 268, 235, 35, 150, 260},
        {"portrait_grey.jpg", 268, 235, 35, 150, 260},
        {"portrait_411.jpg", 268, 235, 35, 150, 260},
        {"portrait_mirrored.jpg", 511 - 268, 235, 35, 150, 260},
        {"portrait_large.jpg", 6 * 268, 6 * 235, 6 * 35, 6 * 150, 6 * 260},
        {"astronaut.png", 226, 124, 15, 70, 120},
        {"small_head.jpg", 563, 228, 15, 20, 56},
    };
    for (const auto& c : kCases) {
        const auto faces = facesIn(fixturePath(c.photo));
        ASSERT_EQ(faces.size(), 1u) << c.photo;
        const __tag_rect& face = faces[0];
        EXPECT_LE(std::hypot((face.left + face.right) / 2. - c.x, (face.top + face.bottom) / 2. - c.y), c.within)
            << c.photo << " " << face.left << " " << face.top << " " << face.right << " " << face.bottom;
        EXPECT_TRUE(face.right - face.left >= c.narrowest && face.right - face.left <= c.widest) << c.photo;
    }
    EXPECT_TRUE(facesIn(fixturePath("cat.png")).empty());
}

TEST(FaceDriver, WritesAtMostFiveFacesAndNeverMoreThanThereIsRoomFor) {
    EXPECT_EQ(facesIn(fixturePath("nine_heads.jpg"), 10).size(), 5u);
    EXPECT_EQ(facesIn(fixturePath("nine_heads.jpg"), 2).size(), 2u);
}

TEST(FaceDriver, AnswersForFilesWithoutAPicture) {
    const TestFolder folder;
    const std::string photo = readFile(fixturePath("portrait.jpg"));
    writeFile(folder / "cut.jpg", photo.substr(0, 5000));
    writeFile(folder / "empty.jpg", "");
    writeFile(folder / "photo.gif", photo);
    writeFile(folder / "PHOTO.JPG", photo);
    // Begins like a BMP file, but each byte after the first two is 0x10.
    writeFile(folder / "picture.bmp", "BM" + std::string(200, '\x10'));
    const struct {
        const char* name;
        Result answer;
        int32_t count;
    } kCases[] = {
        {"photo.gif", kFinished, 0},
        {"PHOTO.JPG", kFinished, 1},
        {"missing.jpg", kOpenFailed, -1},
    };
    for (const auto& c : kCases) {
        __tag_rect face;
        // Starts at -1, so the last case shows that a failure leaves the count alone.
        int32_t count = -1;
        FaceDetectHandle detection = PE_FaceDetectStart(toUtf16(folder / c.name).c_str(), &face, 1, &count);
        ASSERT_TRUE(detection);
        Result answer;
        while ((answer = PE_FaceDetectDostep(detection)) == kOk) continue;
        EXPECT_EQ(answer, c.answer) << c.name;
        EXPECT_EQ(count, c.count) << c.name;
        // One more call after the end must repeat the final answer.
        EXPECT_EQ(PE_FaceDetectDostep(detection), answer) << c.name;
        PE_FaceDetectEnd(detection);
    }
    for (const char* name : {"cut.jpg", "empty.jpg", "picture.bmp", "missing.png"})
        EXPECT_TRUE(facesIn(folder / name).empty()) << name;
}

TEST(FaceDriver, CanBeLeftAfterAnyStep) {
    const std::u16string path = toUtf16(fixturePath("small_head.jpg"));
    // Gives up after 0, 1, 2, 4, 7, 11 and more steps; the growing gaps keep the number of
    // detections small.
    for (int steps = 0;; steps = steps * 3 / 2 + 1) {
        __tag_rect face;
        int32_t count = 0, done = 0;
        FaceDetectHandle detection = PE_FaceDetectStart(path.c_str(), &face, 1, &count);
        while (done < steps && PE_FaceDetectDostep(detection) == kOk) ++done;
        PE_FaceDetectEnd(detection);
        // Fewer steps than asked for means the detection ended by itself, so a higher limit would
        // add nothing.
        if (done < steps) break;
    }
}

TEST(FaceDriver, RefusesBadArguments) {
    __tag_rect face;
    int32_t count;
    EXPECT_FALSE(PE_FaceDetectStart(nullptr, &face, 1, &count));
    EXPECT_FALSE(PE_FaceDetectStart(u"a.jpg", nullptr, 1, &count));
    EXPECT_FALSE(PE_FaceDetectStart(u"a.jpg", &face, 0, &count));
    EXPECT_FALSE(PE_FaceDetectStart(u"a.jpg", &face, 1, nullptr));
    EXPECT_EQ(PE_FaceDetectDostep(nullptr), kBadArgument);
    EXPECT_EQ(PE_FaceDetect(u"a.jpg", &face, 0), 0);
    PE_FaceDetectEnd(nullptr);
}
