/*
 * Tests the steps that turn hits into faces: grouping, association with the tracked list, the last
 * verification, ordering, boxes and the choice of levels. The fixture shares its first candidate
 * and group lists with the engine, so a test can fill them by hand, call a step, and look at what
 * it left in the lists or the skin mask.
 */
#include <gtest/gtest.h>

#include "facedetect/association.h"
#include "facedetect/grouping.h"
#include "facedetect/kit/lists.h"
#include "facedetect/levels.h"
#include "facedetect/output.h"
#include "facedetect/verification.h"

using namespace facedetect;

namespace {

// An engine in the middle of a photo of 600 x 600, whose candidates are made by hand.
class FaceSearch : public testing::Test {
protected:
    FaceSearch() {
        EXPECT_EQ(ZFD_InitialFaceEngine(nullptr, &handle, kFacesUprightOrSideways, 30, 5), kFaceDone);
        engine = handle->engine;
        engine->storage = gvrt_zfCreateMemStorage(0, nullptr);
        for (ZFSeq** list : {&candidates, &groups, &engine->scratch, &engine->setAside, &engine->verifiedAreas})
            *list = gvrt_zfCreateSeq(0, sizeof(ZFSeq), sizeof(Candidate), engine->storage, nullptr);
        engine->candidates[0] = candidates;
        engine->groups[0] = groups;
        std::fill_n(engine->skin->data, engine->skin->pitch * engine->skin->height, 1);
    }
    ~FaceSearch() override { ZFD_UninitialFaceEngine(nullptr, handle); }

    static void add(ZFSeq* list, const Candidate& candidate) { gvrt_zfSeqPush(list, &candidate, nullptr); }
    static Candidate square(int32_t confidence, int32_t code, int32_t x, int32_t y, int32_t width, int32_t neighbours) {
        return {confidence, code, x, y, width, width, neighbours};
    }
    void associate() {
        DataAssociationandCallback(handle->tracked, engine, groups, nullptr, handle->result, nullptr, nullptr);
    }
    std::vector<int32_t> lefts() const {
        std::vector<int32_t> lefts;
        for (const TrackedFace& face : *handle->tracked) lefts.push_back(face.box.left);
        return lefts;
    }
    int32_t skinAt(int32_t x, int32_t y) const { return engine->skin->row(y / 2)[x / 2]; }

    ZFD_HANDLE handle = nullptr;
    FaceEngine* engine;
    ZFSeq *candidates, *groups;
};

}  // namespace

// With 40 pixels, 10 is a quarter and still counts, 11 does not. The boxes in the last two cases
// have nearly the same middle, 110, so the size decides: 29 lies below 1.5 x 20 = 30, and 30
// itself is too much.
TEST_F(FaceSearch, HitsOfOneFaceAreCloseAndAlike) {
    constexpr struct {
        const char* why;
        Candidate a, b;
        bool equal;
    } kCases[] = {
        {"a quarter apart", {0, 16, 100, 100, 40, 40, 1}, {0, 16, 110, 90, 40, 40, 1}, true},
        {"a pixel more", {0, 16, 100, 100, 40, 40, 1}, {0, 16, 111, 100, 40, 40, 1}, false},
        {"just smaller than half as large again", {0, 16, 100, 100, 20, 20, 1}, {0, 16, 96, 96, 29, 29, 1}, true},
        {"half as large again", {0, 16, 100, 100, 20, 20, 1}, {0, 16, 95, 95, 30, 30, 1}, false},
    };
    for (const auto& c : kCases) EXPECT_EQ(is_equal(&c.a, &c.b, nullptr) != 0, c.equal) << c.why;
}

// The three hits that belong together average to x 309 / 3 = 103, y 303 / 3 = 101 and width 124 /
// 3, cut to 41. The confidence is the highest one, as a mean would give 20. One hit of view 0
// outweighs two of view 5. The last hit lies exactly on the second and stays out because of its
// rotation.
TEST_F(FaceSearch, GroupsTakeTheMeanOfTheirHitsAndTheFrontalCode) {
    add(candidates, square(10, codeOfHit(1, 5), 100, 100, 40, 1));
    add(candidates, square(30, codeOfHit(1, 0), 103, 101, 40, 1));
    add(candidates, square(20, codeOfHit(1, 5), 106, 102, 44, 1));
    add(candidates, square(50, codeOfHit(1, 3), 400, 400, 40, 1));
    add(candidates, square(50, codeOfHit(2, 0), 103, 101, 40, 1));
    ReduceSearchSpace(nullptr, candidates, groups, engine);
    ASSERT_EQ(groups->total, 1);
    const auto& group = *static_cast<Candidate*>(gvrt_zfGetSeqElem(groups, 0, nullptr));
    EXPECT_EQ(group.confidence, 30);
    EXPECT_EQ(group.code, codeOfFace(1, kFrontal));
    EXPECT_EQ(group.x, 103);
    EXPECT_EQ(group.y, 101);
    EXPECT_EQ(group.width, 41);
    EXPECT_EQ(group.neighbours, 3);
    // The single hit, and the one that lies under another rotation.
    EXPECT_EQ(candidates->total, 2);
}

// The three orders differ, so a wrong one shows. From the picture's middle at 300, 300 the boxes
// lie about 5, 251 and 318 pixels away, which gives the central order 290, 50, 480.
TEST_F(FaceSearch, FacesComeInTheOrderThatWasAskedFor) {
    const struct {
        int32_t priority;
        std::vector<int32_t> lefts;
    } kCases[] = {
        {kSurestFacesFirst, {50, 290, 480}},
        {kCentralFacesFirst, {290, 50, 480}},
        {kLargestFacesFirst, {480, 290, 50}},
    };
    for (const auto& c : kCases) {
        ZFD_SetFaceOutPriority(handle, c.priority);
        handle->tracked->count = 0;
        gvrt_zfClearSeq(groups);
        add(groups, square(20, 15, 290, 290, 30, 2));
        add(groups, square(40, 15, 50, 200, 28, 2));
        add(groups, square(10, 15, 480, 480, 90, 2));
        associate();
        EXPECT_EQ(lefts(), c.lefts) << c.priority;
    }
    EXPECT_EQ(ZFD_SetFaceOutPriority(handle, 3), kFaceDone);
    EXPECT_EQ(engine->outPriority, kSurestFacesFirst);
}

// Faces come surest first, so the group with three hits is at index 0. The verified one clears the
// skin under it: 320 lies inside 300 to 349.
TEST_F(FaceSearch, FourHitsMakeAFaceAndFewerOnlyACandidate) {
    add(groups, square(20, 15, 100, 100, 50, 3));
    add(groups, square(10, 15, 300, 300, 50, 4));
    associate();
    ASSERT_EQ(handle->tracked->count, 2);
    EXPECT_FALSE(handle->tracked->faces[0].verified);
    EXPECT_TRUE(handle->tracked->faces[1].verified);
    EXPECT_EQ(skinAt(120, 120), 1);
    EXPECT_EQ(skinAt(320, 320), 0) << "is not searched again";

    handle->tracked->count = 0;
    add(groups, square(10, 15, 500, 500, 49, 4));
    associate();
    ASSERT_EQ(handle->tracked->count, 1);
    EXPECT_FALSE(handle->tracked->faces[0].verified) << "is small in the photo, so it gets another look";

    // Beside the upright rotation one hit is not enough even to be tested.
    handle->tracked->count = 0;
    engine->rotation = 2;
    add(groups, square(20, codeOfFace(2, 1), 100, 100, 40, 1));
    add(groups, square(10, codeOfFace(2, 1), 300, 300, 40, 2));
    associate();
    EXPECT_EQ(lefts(), std::vector<int32_t>{300});
}

// A picture of one grey has no contrast, so the unverified faces fail. They must really leave the
// list, or there would be more than one entry at the end.
TEST_F(FaceSearch, WhatFailsTheLastLookLeavesItsPlaceToAFace) {
    ZFImage& grey = *engine->grey;
    std::fill_n(grey.data, grey.pitch * grey.height, 90);
    for (int32_t i = 0; i < 5; ++i) add(groups, square(50, 15, 100 * i, 100, 50, 2));
    associate();
    ASSERT_EQ(handle->tracked->count, 5);
    verifyOutputRectangle(nullptr, handle->tracked, engine);
    EXPECT_EQ(handle->tracked->count, 0);
    add(groups, square(10, 15, 100, 300, 50, 4));
    associate();
    EXPECT_EQ(lefts(), std::vector<int32_t>{100});
}

// The number of hits beats confidence: the first group has 20 against 30, but four hits against
// two. The later one, with 60 and four hits, also yields to the face already known.
TEST_F(FaceSearch, OneFaceIsFoundOnce) {
    add(groups, square(20, 15, 100, 100, 80, 4));
    add(groups, square(30, 15, 104, 104, 80, 2));  // a second look at the same head
    add(groups, square(30, 15, 125, 125, 25, 2));  // something small inside it
    associate();
    EXPECT_EQ(lefts(), std::vector<int32_t>{100});
    add(groups, square(60, 15, 110, 110, 60, 4));  // a later level sees it again
    associate();
    EXPECT_EQ(lefts(), std::vector<int32_t>{100});
}

// The face with a false first flag goes and the last one takes its slot, hence 150 before 50.
// Confidence 67 is refused and 68 accepted; 99 is the surest and still fails, as it covers the
// face at 50.
TEST_F(FaceSearch, OnlyVerySureHitsFillTheListUp) {
    handle->tracked->count = 3;
    handle->tracked->faces[0] = {{}, false, true, 15};
    handle->tracked->faces[1] = {{50, 50, 89, 89}, true, true, 15};
    handle->tracked->faces[2] = {{150, 50, 189, 89}, true, true, 15};
    add(candidates, square(67, 16, 300, 300, 40, 1));
    add(candidates, square(68, 16, 400, 400, 40, 1));
    add(candidates, square(99, 16, 52, 52, 40, 1));  // belongs to a known face
    selectRemainingFaces(*handle->tracked, *engine, nullptr);
    EXPECT_EQ(lefts(), (std::vector<int32_t>{150, 50, 400}));
}

// Clipped to 570 to 600 the first box is 30 wide, and 30 rows around the middle 125 run from 110
// to 140. The second belongs to rotation 2 and is just clipped at 0. Scaling by 2.5 turns 570 into
// 1425 and 110 into 275.
TEST_F(FaceSearch, BoxesAreSquareForUprightHeadsAndScaledToThePhoto) {
    handle->tracked->count = 2;
    handle->tracked->faces[0] = {{570, 100, 619, 149}, true, true, codeOfFace(1, kFrontal)};
    handle->tracked->faces[1] = {{-5, 100, 44, 149}, true, true, codeOfFace(2, 3)};
    gvrt_zfFDExpSmooth(handle->result, handle->tracked, engine);
    ASSERT_EQ(handle->result->count, 2);
    // The part inside the picture is 30 pixels wide. A square around its middle has the same width.
    EXPECT_EQ(handle->result->rects[0], (__tag_rect{570, 110, 600, 140}));
    EXPECT_EQ(handle->result->orients[0], 1);
    EXPECT_EQ(handle->result->rects[1], (__tag_rect{0, 100, 44, 149}));
    EXPECT_EQ(handle->result->orients[1], 7);
    engine->workingFactor = 2.5;
    scaleToPhoto(*handle->result, *engine);
    EXPECT_EQ(handle->result->rects[0], (__tag_rect{1425, 275, 1500, 350}));
}

// The first scales are powers of 1.2, with the exponents 18, 17, -1 and 0. A whole level of 0
// means there is none.
TEST_F(FaceSearch, LevelsGoFromTheLargestFaceDown) {
    const struct {
        int32_t width, height;
        double first, whole;
    } kCases[] = {{600, 600, 26.62333, 26.62333}, {600, 450, 22.18611, 0}, {100, 21, 0.83333, 0}, {100, 24, 1, 1}};
    for (const auto& c : kCases) {
        engine->grey->width = c.width;
        engine->grey->height = c.height;
        startLevels(*engine);
        EXPECT_NEAR(engine->scale, c.first, 1e-4) << c.height;
        EXPECT_NEAR(engine->wholeLevelScale, c.whole, 1e-4) << c.height;
    }
    // Nothing below two fifths of the largest face.
    handle->tracked->count = 1;
    // The face is 200 wide; two fifths are 80, which scale 4 brings down to 20 pixels on the
    // level.
    handle->tracked->faces[0] = {{100, 100, 299, 299}, true, true, 15};
    UpdateMaxFaceFactor(engine, handle->tracked);
    EXPECT_NEAR(engine->smallestScale, 4, 1e-6);
}

// The height field doubles as a mark: a paired hit goes, and the one that stays gets its height
// back from its width. Coordinates are divided by the scale and rounded, 51 / 2 to 26.
TEST_F(FaceSearch, PairedHitsCanBeTakenOut) {
    add(candidates, {1, 15, 10, 10, 40, kPairedHit, 1});
    add(candidates, {2, 15, 90, 10, 40, 7, 1});
    FDPurifyFaceSeqEle(nullptr, candidates, engine->scratch);
    ASSERT_EQ(candidates->total, 1);
    EXPECT_EQ(static_cast<Candidate*>(gvrt_zfGetSeqElem(candidates, 0, nullptr))->height, 40);
    int32_t x, y, size;
    engine->scale = 2;
    TransformImageCoordinatestoDetectionCoordinatesFD(engine, 100, 51, 40, &x, &y, &size);
    EXPECT_EQ(x, 50);
    EXPECT_EQ(y, 26);
    EXPECT_EQ(size, 20);
}

// The first call leaves its one hit in the list; the second pairs it with the newcomer at the mean
// (100 + 104) / 2 = 102. The cleared skin shows that two hits are enough here to settle the place.
TEST_F(FaceSearch, APairOfHitsCanBecomeAFaceAtOnce) {
    const auto group = [&] {
        return FDGroupSeqEleandDataAssociation(nullptr, candidates, groups, engine, handle->tracked, handle->result,
                                               nullptr, nullptr);
    };
    add(candidates, square(10, codeOfHit(1, 0), 100, 100, 40, 1));
    EXPECT_EQ(group(), 0);
    add(candidates, square(20, codeOfHit(1, 0), 104, 102, 40, 1));
    EXPECT_EQ(group(), 1);
    ASSERT_EQ(lefts(), std::vector<int32_t>{102});
    EXPECT_EQ(handle->tracked->faces[0].code, codeOfFace(1, kFrontal));
    EXPECT_EQ(skinAt(120, 120), 0);
}
