/*
 * Checks the fast classifiers against plain sums over pixels, and the trained tables against the
 * rules of their format. Images builds from one picture the integral images and granules that
 * cascades read. FullCascade and SparseCascade load a table and bind it to those images, which
 * therefore have to live as long as the cascade is run. Tests with random tables compare answers
 * window by window in four rotations. Trained tables are read to their end, and mirrored views are
 * compared with their base on mirrored pictures.
 */
#include <gtest/gtest.h>

#include <array>

#include "facedetect/full_window.h"
#include "facedetect/granules.h"
#include "facedetect/integral.h"
#include "facedetect/kit/short_cascade.h"
#include "facedetect/roots.h"
#include "facedetect/test_tables.h"
#include "facedetect/views.h"
#include "testing/picture.h"

using namespace facedetect;

namespace {

// Noise over soft shapes: windows of all contrasts.
Picture testPicture(int width, int height, uint32_t seed, int brightest = 255) {
    // Blocks of 7 by 7 pixels give 0 to 179 and single pixels add 0 to 75, so the sum is at most
    // 254 and fits a byte. With brightest 60 the largest pixel is 254 * 60 / 255 = 59.
    Picture picture(width, height, 1);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            *picture.at(x, y) = static_cast<uint8_t>((hashAt(x / 7, y / 7, seed) % 180 + hashAt(x, y, seed + 1) % 76) *
                                                     brightest / 255);
    return picture;
}

// Rotation 1 keeps the picture, 2 is a quarter turn to the left, 3 one to the right, and 4 half a
// turn. With 2, the top right pixel (width - 1, 0) lands at (0, 0).
Picture turned(const Picture& picture, int rotation) {
    const bool isQuarter = rotation == 2 || rotation == 3;
    const int width = picture.width, height = picture.height;
    Picture result(isQuarter ? height : width, isQuarter ? width : height, 1);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int column = rotation == 1 ? x : rotation == 2 ? y : rotation == 3 ? height - 1 - y : width - 1 - x;
            const int row = rotation == 1 ? y : rotation == 2 ? width - 1 - x : rotation == 3 ? x : height - 1 - y;
            *result.at(column, row) = *picture.at(x, y);
        }
    return result;
}

// Swaps left and right: in a picture 60 wide, column 7 goes to column 52.
Picture mirroredPicture(const Picture& picture) {
    Picture result(picture.width, picture.height, 1);
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) *result.at(picture.width - 1 - x, y) = *picture.at(x, y);
    return result;
}

// All images that cascades read, for one picture.
class Images {
public:
    // Without a pitch, the width plus one column for the integral image is rounded up to a
    // multiple of 8: 50 gives 56, and 60 gives 64. The tests of the short forms ask for 256 or 512
    // instead.
    explicit Images(const Picture& picture, int pitch = 0) : picture(picture) {
        const int width = picture.width, height = picture.height, wide = pitch ? pitch : (width + 8) & ~7;
        // One region of 4 MB holds every image, and the destructor gives all of them back at once.
        region = gvrt_zfCreateMemManager(1 << 22, nullptr);
        ZFImage* grey = gvrt_zfCreateImage(width, height, kDepth8, 1, region);
        // Row by row, as the pitch of the image may be larger than its width.
        for (int y = 0; y < height; ++y) std::copy_n(picture.row(y), width, grey->row(y));
        sum = gvrt_zfCreateImage(width + 1, height + 1, kDepth32Signed, 1, region);
        gvrt_zfIntegral_smallrect(grey, sum, nullptr);
        shortSum = gvrt_zfCreateImage(wide, height + 3, kDepth16, 1, region);
        squares = gvrt_zfCreateImage(wide, height + 3, kDepth32Signed, 1, region);
        izfIntegralImage_8u16u_32s_C1R_Sparse_32shift(grey->data, grey->pitch, shortSum->row<uint16_t>(0),
                                                      shortSum->pitch, squares->row<uint32_t>(0), squares->pitch, width,
                                                      height);
        // The levels lie one behind the other in a single buffer, as they do in the engine, and
        // each level is a header into it.
        ZFImage* planes = gvrt_zfCreateImage(wide, 4 * height, kDepth8, 1, region);
        for (int level = 0; level < kGranuleLevels; ++level) {
            granules[level] = gvrt_zfCreateImageHeader(wide, height, kDepth8, 1,
                                                       planes->data + level * planes->pitch * height, region);
            // Granules are computed from shortSum, so it has to be filled before.
            gvrt_ComputeimgpyramidbasedonIntegral(granules[level], shortSum, width, height, level, 0, 0);
        }
    }
    ~Images() { gvrt_zfDestroyMemManager(&region); }
    Images(const Images&) = delete;

    PlainWindow window(int x, int y, int side, int rotation) const {
        return {side, rotation, [&](int column, int row) { return *picture.at(x + column, y + row); }};
    }
    // The reference for the figure that the classifiers get from integral images: here the pixels
    // of the inner square are added one by one. The square begins scale.border pixels right of the
    // window's corner and as many below it.
    int32_t inverseDeviationAt(int x, int y, const WindowScale& scale) const {
        int32_t total = 0;
        uint32_t square = 0;
        for (int row = 0; row < scale.inner; ++row)
            for (int column = 0; column < scale.inner; ++column) {
                const int pixel = *picture.at(x + scale.border + column, y + scale.border + row);
                total += pixel;
                square += pixel * pixel;
            }
        return inverseDeviation(scale.inner * scale.inner, total, square);
    }

    // A copy, because tests pass temporary pictures, and the pixels are read again long after the
    // constructor.
    const Picture picture;
    ZFMemManager* region;
    ZFImage *sum, *shortSum, *squares;
    ZFImage* granules[kGranuleLevels];
};

// Owns a cascade that is loaded without a memory context. A mirrored view also needs the loaded
// cascade of its base. The tests set a scale with zfSetImagesForHaarClassifierCascade before they
// run it.
class FullCascade {
public:
    FullCascade(const uint32_t* table, const Images& images, const ZFFullCascade* base = nullptr)
        : cascade(gvrt_LoadLUTHidCascade(nullptr, base, table, kScales)) {
        gvrt_zfInitialCascade(cascade, images.sum, images.squares, images.shortSum);
    }
    ~FullCascade() { ReleaseCascade(&cascade, nullptr); }
    FullCascade(const FullCascade&) = delete;
    ZFFullCascade* cascade;
};

// The same for sparse tables, except that the factor 1 is set here already, so tests can run the
// cascade at once.
class SparseCascade {
public:
    SparseCascade(const uint32_t* table, const Images& images, const ZFSparseCascade* base = nullptr)
        : cascade(gvrt_LoadLUTHidSparseCascade(nullptr, base, table, kScales)) {
        zfInitialSparseCascade_32shift(cascade, images.sum, images.squares, images.shortSum, images.granules);
        zfSetImagesForSparseClassifierCascade(cascade, 1.0);
    }
    ~SparseCascade() { ReleaseSparseCascade(&cascade, nullptr); }
    SparseCascade(const SparseCascade&) = delete;
    ZFSparseCascade* cascade;
};

// Result and score together, so that one comparison covers both.
struct Answer {
    int32_t result, score;
    friend bool operator==(const Answer&, const Answer&) = default;
};

}  // namespace

TEST(FaceRoots, AreExactOrClose) {
    // The tolerance is 1 plus a hundredth of the root: for INT32_MAX the root is about 46341 and
    // may be off by 464.
    for (const int32_t value : {0, 1, 255, 256, 1023, 65535, 65536, 1 << 30, INT32_MAX})
        EXPECT_NEAR(zffastSqrt(value), std::sqrt(value), 1 + std::sqrt(value) / 100) << value;
    // Roots are cut, not rounded: that of 255 is 15.97 and gives 15. The input -1 comes back as it
    // is.
    EXPECT_EQ(zffastSqrt(255), 15);
    EXPECT_EQ(zffastSqrt(256), 16);
    EXPECT_EQ(zffastSqrt(-1), -1);
    // The low word comes first, so (0, 1) means 2 to the 32nd, with the root 65536. The largest
    // input has a root just below 2 to the 32nd and must be cut to 32 ones, as the next number
    // would not fit.
    EXPECT_EQ(zfSqrt64(0, 1), 65536u);
    EXPECT_EQ(zfSqrt64(~0u, 0), 65535u);
    EXPECT_EQ(zfSqrt64(~0u, ~0u), ~0u);
}

// Runs random tables of four stages at every scale and rotation, and works out each answer a
// second time from the pixels.
TEST(FullCascades, AgreeWithPlainSumsInEveryTurnAndSize) {
    TableMaker maker(1);
    const auto stages = maker.fullStages(4);
    const auto table = TableWriter::full(stages);
    const Images images(testPicture(50, 50, 3));
    const FullCascade full(table.data(), images);
    // The reader must stop exactly behind the last word: a block read with a wrong size would move
    // the end.
    ASSERT_EQ(full.cascade->tableEnd, table.data() + table.size());
    int passed = 0;
    for (int index = 0; index < kScales; ++index) {
        const WindowScale scale = windowScaleAt(index);
        // The corners depend on the factor, so they are set anew before windows of the next size
        // are run.
        zfSetImagesForHaarClassifierCascade(full.cascade, scale.factor);
        for (int rotation = 1; rotation <= 4; ++rotation)
            for (int round = 0; round < 60; ++round) {
                // The corner is drawn so that the scaled window stays inside the 50 by 50 picture.
                const int x = maker.number(0, 50 - scale.window), y = maker.number(0, 50 - scale.window);
                const PlainWindow window = images.window(x, y, scale.window, rotation);
                const PlainAnswer plain =
                    runPlainly(stages, images.inverseDeviationAt(x, y, scale),
                               [&](const PlainFeature& feature) { return window.value(feature.full, scale); });
                int32_t score = 0;
                EXPECT_EQ(zfRunLUTHaarClassifierCascade(full.cascade, x, y, rotation, index, &score), plain.result)
                    << "rotation " << rotation << ", window " << scale.window;
                // For rejected windows only the result has to agree, not the score.
                if (plain.result < 1) continue;
                // The score is a mean: the total of the votes is divided by the four stages.
                EXPECT_EQ(score, plain.total / 4);
                ++passed;
            }
    }
    // Keeps the test from passing with nothing compared: if almost all windows were rejected, the
    // scores would hardly be looked at.
    EXPECT_GT(passed, 20);
}

// Also starts behind the first stages. The plain run then gets a shorter list, which begins at the
// stage with the number start.
TEST(SparseCascades, AgreeWithPlainSumsInEveryTurn) {
    TableMaker maker(2);
    const auto stages = maker.sparseStages(4);
    const auto table = TableWriter::sparse(stages);
    const Images images(testPicture(90, 60, 5));
    const SparseCascade sparse(table.data(), images);
    ASSERT_EQ(sparse.cascade->tableEnd, table.data() + table.size());
    int passed = 0;
    for (int rotation = 1; rotation <= 4; ++rotation)
        for (int round = 0; round < 200; ++round) {
            const int x = maker.number(0, 70), y = maker.number(0, 40), start = maker.number(0, 2);
            // A window is an offset into the granules' plane, row times pitch plus column. Its
            // deviation is filled in by the next call, and the classifier reads it from there.
            ZFWindow place = {y * images.granules[0]->pitch + x, 0};
            gvrt_ComputeSparseInvVar_32shift(sparse.cascade, kScales - 1, &place, 1);
            ASSERT_EQ(place.inverseDeviation, images.inverseDeviationAt(x, y, windowScale(1)));
            const PlainWindow window = images.window(x, y, kWindow, rotation);
            const PlainAnswer plain =
                runPlainly({stages.begin() + start, stages.end()}, place.inverseDeviation,
                           [&](const PlainFeature& feature) { return window.value(feature.granules); });
            int32_t score = 0;
            const int32_t result = runSparseClassifier_32shift(sparse.cascade, &place, rotation, &score, start);
            // A rejection is numbered from the first stage of the cascade, but the plain run
            // counts from start. With start 2, a plain -1 has to come back as -3.
            EXPECT_EQ(result, plain.result > 0 ? 1 : plain.result - start);
            // The divisor is the number of stages from start to the end, so 2 for start 2, even if
            // the window was rejected on the way.
            EXPECT_EQ(score, plain.total / (4 - start));
            passed += result > 0;

            int32_t alone = 0;
            // This entry takes a position instead of a prepared window and has no parameter for
            // the start, so it can be compared only with runs from stage 0.
            if (start == 0) {
                EXPECT_EQ(gvrt_zfRunLUTSparseClassifierCascade_32shift(sparse.cascade, x, y, rotation, &alone), result);
                EXPECT_EQ(alone, score);
            }
        }
    EXPECT_GT(passed, 20);
}

// Where every pixel is 200 the variance is 0, and the inverse deviation must come out as 0 too.
TEST(SparseCascades, FlatWindowsHaveNoDeviation) {
    Picture grey(40, 40, 1);
    std::ranges::fill(grey.samples, 200);
    const Images images(grey);
    TableMaker maker(3);
    const auto table = TableWriter::sparse(maker.sparseStages(1));
    const SparseCascade sparse(table.data(), images);
    // The deviation is preset to 7, so a 0 afterwards proves that the field was written. The score
    // of 9 further down serves the same purpose.
    ZFWindow window = {3, 7};
    gvrt_ComputeSparseInvVar_32shift(sparse.cascade, kScales - 1, &window, 1);
    EXPECT_EQ(window.inverseDeviation, 0);
    const auto fullTable = TableWriter::full(maker.fullStages(1));
    const FullCascade full(fullTable.data(), images);
    zfSetImagesForHaarClassifierCascade(full.cascade, 1.0);
    int32_t score = 9;
    EXPECT_EQ(zfRunLUTHaarClassifierCascade(full.cascade, 1, 1, 1, kScales - 1, &score), 0);
    EXPECT_EQ(score, 0);
}

// Sums of dark pictures fit into 16 bits: then both forms agree.
TEST(ShortCascades, AgreeWithTheLongForm) {
    TableMaker maker(4);
    const auto fullTable = TableWriter::full(maker.fullStages(3));
    const auto sparseTable = TableWriter::sparse(maker.sparseStages(3));
    using Run = int32_t(const ZFFullCascade*, const ZFWindow*, int32_t, int32_t, int32_t*, int32_t);
    // Each runner is tried with one pitch: 256 is 2 to the 8th, and 512 is 2 to the 9th.
    for (const auto& [pitch, run] : {std::pair<int, Run*>{256, runClassifier_8}, {512, runClassifier_9}}) {
        // Pixels of at most 59 give a window of 20 by 20 a sum of at most 23600, well below 65536.
        const Images images(testPicture(60, 50, 6, 60), pitch);
        const FullCascade full(fullTable.data(), images);
        zfSetImagesForHaarClassifierCascade(full.cascade, 1.0);
        for (int rotation = 1; rotation <= 4; ++rotation)
            for (int round = 0; round < 50; ++round) {
                const int x = maker.number(0, 40), y = maker.number(0, 30);
                ZFWindow window = {y * pitch + x, 0};
                // The short form finds the deviation in the window, so it is computed first. The
                // long form gets only x and y.
                ComputeInvVar_FD(full.cascade, &window, 1);
                int32_t score = 0, longScore = 0;
                const int32_t answer = run(full.cascade, &window, 0, rotation, &score, 0);
                EXPECT_EQ(answer, zfRunLUTHaarClassifierCascade(full.cascade, x, y, rotation, kScales - 1, &longScore));
                // Scores have to agree only where the window passed, that is, where all stages
                // were run.
                EXPECT_TRUE(answer <= 0 || score == longScore);
            }
    }
    // Here the picture has full brightness. The pitch must be 256, because the offsets below are
    // built with a shift by 8.
    const Images images(testPicture(60, 50, 7), 256);
    const SparseCascade sparse(sparseTable.data(), images);
    // Binds the cascade a second time, for gvrt_runSparseClassifier. Both forms then run on the
    // same object.
    ASSERT_TRUE(gvrt_InitialSparseCascade(sparse.cascade, images.sum, images.squares, images.shortSum, images.granules,
                                          images.granules));
    for (int round = 0; round < 100; ++round) {
        const int rotation = round % 4 + 1;
        // The shift multiplies the row by the pitch, and the column stays below 256, so the or
        // adds it: row 3, column 5 gives 773.
        ZFWindow window = {maker.number(0, 30) << 8 | maker.number(0, 40), 0}, same = window;
        gvrt_ComputeSparseInvVar(sparse.cascade, kScales - 1, &window, 1);
        gvrt_ComputeSparseInvVar_32shift(sparse.cascade, kScales - 1, &same, 1);
        EXPECT_EQ(window.inverseDeviation, same.inverseDeviation);
        Answer byBytes, byOffsets;
        byBytes.result = gvrt_runSparseClassifier(sparse.cascade, &window, rotation, &byBytes.score, 0);
        byOffsets.result = runSparseClassifier_32shift(sparse.cascade, &window, rotation, &byOffsets.score, 0);
        // Unlike the full cascades above, the two forms must give the same score for rejected
        // windows as well.
        EXPECT_EQ(byBytes, byOffsets);
    }
}

namespace {

// Everything that training and the detector's arithmetic demand of the tables.
void checkFullStages(const ZFFullCascade& cascade) {
    for (int i = 0; i < cascade.stageCount; ++i) {
        const FullStage& stage = cascade.stages[i];
        EXPECT_LT(stage.threshold, 0);
        EXPECT_GT(stage.featureCount, 0);
        for (int f = 0; f < stage.featureCount; ++f) {
            EXPECT_TRUE(staysInside(stage.features[f]));
            EXPECT_TRUE(stage.bins[f].scale > 0 && stage.bins[f].scale <= 2000000);
        }
    }
}

// The counterpart for sparse tables. Features are made of granules here, so each code is unpacked
// and its place in the window is checked.
void checkSparseStages(const ZFSparseCascade& cascade) {
    for (int i = 0; i < cascade.stageCount; ++i) {
        const SparseStage& stage = cascade.stages[i];
        EXPECT_LT(stage.threshold, 0);
        EXPECT_GT(stage.featureCount, 0);
        for (int granule = 0; granule < stage.granuleCount; ++granule) {
            const Granule at = granuleOf(stage.codes[granule]);
            // The far edges count: corner plus size may reach the window's edge but not pass it.
            EXPECT_TRUE(at.level < kGranuleLevels && at.x + at.size() <= kWindow && at.y + at.size() <= kWindow);
        }
        for (int f = 0; f < stage.featureCount; ++f)
            EXPECT_TRUE(stage.bins[f].scale > 0 && stage.bins[f].scale <= 2000000);
    }
}

// All full and sparse tables, to notice when the reading of one runs into another. A new table has
// to be added here, or nobody watches for it.
const uint32_t* const kTablesInOrder[] = {zfFaceModelTable,
                                          zfFaceModelTableyaw60,
                                          zfFaceModelTableyawn60,
                                          zfFaceModelTable_YAW_90_smallface,
                                          zfFaceModelTable_YAW_90_Mirror_smallface,
                                          zfFaceModelTableRoll30,
                                          zfFaceModelTableRolln30,
                                          zfFaceModelTable_YAW_Roll_30,
                                          zfFaceModelTable_YAW_Roll_30_Mirror,
                                          zfFaceSparseModelTable,
                                          zfFaceSparseModelTableyaw60,
                                          zfFaceSparseModelTableyawn60,
                                          zfFaceModelTable_sparse_YAW_90_smallface,
                                          zfFaceModelTable_sparse_YAW_90_Mirror_smallface,
                                          zfFaceSparseModelTableRoll30,
                                          zfFaceSparseModelTableRolln30,
                                          zfFaceModelTable_YAW_Roll_30_sparse,
                                          zfFaceModelTable_YAW_Roll_30_Mirror_sparse};

}  // namespace

TEST(TrainedTables, KeepTheRulesOfTheirFormat) {
    const Images images(testPicture(50, 50, 8));
    // The cascades are kept until the end of the test, because a mirror is loaded with its base,
    // which must stand earlier in kViews.
    std::vector<std::unique_ptr<FullCascade>> full;
    std::vector<std::unique_ptr<SparseCascade>> sparse;
    for (const View& view : kViews) {
        // A failed check then tells the number of the view in kViews.
        SCOPED_TRACE(&view - kViews);
        const bool isMirror = view.base >= 0;
        full.push_back(
            std::make_unique<FullCascade>(view.fullTable, images, isMirror ? full[view.base]->cascade : nullptr));
        sparse.push_back(
            std::make_unique<SparseCascade>(view.sparseTable, images, isMirror ? sparse[view.base]->cascade : nullptr));
        checkFullStages(*full.back()->cascade);
        checkSparseStages(*sparse.back()->cascade);
        // The engine lowers the stage count by droppedStages after loading, and at least 12 stages
        // have to remain.
        EXPECT_GE(sparse.back()->cascade->stageCount - view.droppedStages, 12);
        // A table whose size is misread would end in another one, or in nothing.
        for (const uint32_t* end : {full.back()->cascade->tableEnd, sparse.back()->cascade->tableEnd}) {
            // The loop knows only the end, so the start that belongs to it is chosen by
            // comparison.
            const uint32_t* start = end == full.back()->cascade->tableEnd ? view.fullTable : view.sparseTable;
            // Another table may begin exactly at the end, since it can follow directly, but not
            // between start and end.
            for (const uint32_t* other : kTablesInOrder) EXPECT_FALSE(other > start && other < end);
        }
    }
}

TEST(TrainedTables, MirrorsSeeInAMirrorWhatTheirBaseSees) {
    const Picture picture = testPicture(60, 50, 9);
    const Images images(picture), mirrorImages(mirroredPicture(picture));
    for (const View& view : kViews) {
        if (view.base < 0) continue;
        SCOPED_TRACE(&view - kViews);
        const View& base = kViews[view.base];
        const SparseCascade sparse(base.sparseTable, images);
        const SparseCascade sparseMirror(view.sparseTable, mirrorImages, sparse.cascade);
        const int32_t pitch = images.granules[0]->pitch;
        for (int y = 0; y <= 30; ++y)
            for (int x = 0; x <= 40; ++x) {
                // In a picture 60 wide, the window from x to x + 19 has its mirror image at 40 -
                // x: 7 becomes 33. Both get the deviation 20000, so a difference can only come
                // from the features and their votes.
                const ZFWindow window = {y * pitch + x, 20000}, mirrored = {y * pitch + 40 - x, 20000};
                Answer answer, inMirror;
                answer.result = runSparseClassifier_32shift(sparse.cascade, &window, 1, &answer.score, 0);
                inMirror.result = runSparseClassifier_32shift(sparseMirror.cascade, &mirrored, 1, &inMirror.score, 0);
                EXPECT_EQ(answer, inMirror);
            }

        const FullCascade full(base.fullTable, images), fullMirror(view.fullTable, mirrorImages, full.cascade);
        const WindowScale scale = windowScale(1);
        // One window is enough for the full tables, as the features are compared one by one and
        // not through the stages' result.
        const PlainWindow window = images.window(7, 9, kWindow, 1), mirrored = mirrorImages.window(33, 9, kWindow, 1);
        for (int i = 0; i < full.cascade->stageCount; ++i) {
            const FullStage &stage = full.cascade->stages[i], &other = fullMirror.cascade->stages[i];
            ASSERT_EQ(stage.featureCount, other.featureCount);
            EXPECT_EQ(stage.sharedVotes, other.sharedVotes);
            for (int f = 0; f < stage.featureCount; ++f) {
                const int32_t inverse = 3000;
                const int bin = binOf(wrappingProduct(inverse, window.value(stage.features[f], scale)), stage.bins[f]);
                const int inMirror =
                    binOf(wrappingProduct(inverse, mirrored.value(other.features[f], scale)), other.bins[f]);
                // Some kinds of features change their sign in a mirror. Their bins are then
                // counted from the other end, so that bin 0 matches kBins - 1.
                const bool isReversed = turnsSignInMirror(stage.features[f].kind);
                // One bin of tolerance, as a value close to a border may fall to either side of it
                // after the turn.
                EXPECT_NEAR(bin, isReversed ? kBins - 1 - inMirror : inMirror, 1);
            }
        }
    }
}

// Turning the picture and the window together must change neither result nor score, here with
// rotation 1 on the upright picture as the measure.
TEST(FullCascades, ATurnedPictureScoresAsTheUprightOne) {
    const Picture picture = testPicture(50, 50, 10);
    TableMaker maker(5);
    const auto table = TableWriter::full(maker.fullStages(2));
    const Images upright(picture);
    const FullCascade full(table.data(), upright);
    for (int rotation = 2; rotation <= 4; ++rotation) {
        const Images images(turned(picture, rotation));
        const FullCascade other(table.data(), images);
        for (const int index : {0, 1, 3, 4}) {  // at 1.44 the inner square is off centre
            const WindowScale scale = windowScaleAt(index);
            zfSetImagesForHaarClassifierCascade(full.cascade, scale.factor);
            zfSetImagesForHaarClassifierCascade(other.cascade, scale.factor);
            // The picture is square, so one limit serves columns and rows in every turn.
            const int last = 50 - scale.window;
            for (int y = 0; y <= last; y += 3)
                for (int x = 0; x <= last; x += 3) {
                    // The same turn as in turned(), but for a window's corner: last replaces width
                    // - 1, because another corner becomes the upper left one. With rotation 2 and
                    // a window of 20, (3, 6) goes to column 6, row 27.
                    const int column = rotation == 2 ? y : rotation == 3 ? last - y : last - x;
                    const int row = rotation == 2 ? last - x : rotation == 3 ? x : last - y;
                    Answer a = {}, b = {};
                    a.result = zfRunLUTHaarClassifierCascade(full.cascade, x, y, 1, index, &a.score);
                    b.result = zfRunLUTHaarClassifierCascade(other.cascade, column, row, rotation, index, &b.score);
                    EXPECT_EQ(a, b) << "rotation " << rotation << ", window " << scale.window;
                }
        }
    }
}
