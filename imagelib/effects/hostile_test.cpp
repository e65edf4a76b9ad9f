/*
 * Feeds the merge interface with random effects, colours, sizes, records and rectangles and checks
 * that it answers with a known result. Pixels live in guarded blocks, so a stray read or write
 * past a plane is caught at once, and copies of the blocks show writes elsewhere. One random
 * generator drives a whole trial: create a handle, run up to four bands, destroy it. A second test
 * passes null pointers to the public functions.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <memory>
#include <numeric>
#include <random>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/test_effects.h"
#include "imagelib/pixels/color_id.h"
#include "testing/guard.h"
#include "testing/mutate.h"

using namespace effects;

namespace {

// A picture of any layout that the engine accepts, with spare bytes between its lines and unreadable pages behind its
// planes.
class AnyPicture {
public:
    AnyPicture(uint32_t colorId, Size size, std::mt19937& random) {
        // An id without a layout gets a gray one, so that the picture can be built all the same.
        if (mbf_GetPixInfo(colorId == kColorNv21 ? kColorNv21Inside : colorId, &m_layout)) m_layout = kGray;
        for (int p = 0; p < 3; ++p) {
            const Cell cell = cellOf(m_layout, p);
            const int32_t used = cell.endColumn(size.width) * cell.bytes, rows = cell.endRow(size.height);
            m_planes.pitch[p] = used + kSpare;
            // The last line has no spare bytes, so the block ends with the last sample. Four rows
            // of 30 bytes have a pitch of 33 and take 129 bytes, not 132. Without rows or columns
            // the block is empty.
            m_blocks[p] = std::make_unique<GuardedBlock>(rows && used ? size_t(m_planes.pitch[p]) * rows - kSpare : 0);
            for (uint8_t& byte : m_blocks[p]->bytes()) byte = static_cast<uint8_t>(random());
            m_planes.plane[p] = m_blocks[p]->data();
            m_before[p].assign(m_blocks[p]->data(), m_blocks[p]->data() + m_blocks[p]->size());
        }
        // Both chroma planes share one block here: plane 1 starts a byte after plane 2, as
        // hasPlanes() demands, and has the same pitch.
        if (isSemiPlanar(m_layout)) {
            m_planes.plane[1] = m_planes.plane[2] + 1;
            m_planes.pitch[1] = m_planes.pitch[2];
        }
    }

    // Wherever (x, y) lies, as a caller would compute it.
    MIPPlanes at(int64_t x, int64_t y) const {
        // The sum is done on integers, because the place may be far outside the block, where
        // pointer arithmetic is undefined.
        MIPPlanes planes = m_planes;
        for (int p = 0; p < m_layout.planeCount; ++p)
            planes.plane[p] = reinterpret_cast<uint8_t*>(reinterpret_cast<uintptr_t>(planes.plane[p]) +
                                                         offsetOf(m_layout, p, x, y, planes.pitch[p]));
        return planes;
    }

    // Only samples that the rectangle touches may have changed. Its first pixel lies at (x, y).
    bool isUnchangedOutside(const Rect& rect, int32_t x = 0, int32_t y = 0) const {
        for (int p = 0; p < 3; ++p) {
            const Cell cell = cellOf(m_layout, p);
            for (size_t i = 0; i < m_before[p].size(); ++i) {
                if (m_blocks[p]->data()[i] == m_before[p][i]) continue;
                // Turns the byte's place in the block into a row and column of the picture. If (0,
                // 0) holds the first pixel of a rectangle whose top is 5, block row 2 stands for
                // row 7. Cells are compared instead of pixels, since a chroma sample can cover
                // several.
                const auto row =
                    static_cast<int32_t>(i) / m_planes.pitch[p] - cell.firstRow(y) + cell.firstRow(rect.top);
                const auto column = static_cast<int32_t>(i) % m_planes.pitch[p] / cell.bytes - cell.firstColumn(x) +
                                    cell.firstColumn(rect.left);
                // With an empty rectangle a single changed byte is a failure, which is how the
                // inputs are checked.
                if (rect.left >= rect.right || row < cell.firstRow(rect.top) || row >= cell.endRow(rect.bottom) ||
                    column < cell.firstColumn(rect.left) || column >= cell.endColumn(rect.right))
                    return false;
            }
        }
        return true;
    }

private:
    static constexpr int32_t kSpare = 3;
    static constexpr PixelLayout kGray = {kColorGray8, kKindGray, {1}, {1}, {1}, 1, 8, {}, {}, {}};

    PixelLayout m_layout = {};
    MIPPlanes m_planes = {};
    std::unique_ptr<GuardedBlock> m_blocks[3];
    std::vector<uint8_t> m_before[3];
};

template <class T>
T oneOf(std::mt19937& random, std::initializer_list<T> values) {
    return values.begin()[random() % values.size()];
}

// True once in 16 times, so that most trials get past the first checks.
bool seldom(std::mt19937& random) { return random() % 16 == 0; }

uint32_t anyEffect(std::mt19937& random) {
    // Five ids are put in whether or not a family knows them. Known effects have four entries each
    // and are therefore drawn far more often.
    std::vector<uint32_t> ids = {0x1000, 0x1500, 0x1150, 0x7C00, static_cast<uint32_t>(random())};
    for (const EffectFamily family : allEffects())
        for (const Effect& effect : family()) ids.insert(ids.end(), 4, effect.id);
    return ids[random() % ids.size()];
}

uint32_t anyColor(std::mt19937& random) {
    const uint32_t known =
        oneOf(random, {kColorRgb444,      kColorBgr555,      kColorRgb565,      kColorBgr565,      kColorRgb666,
                       kColorBgr24,       kColorRgb24,       kColorBgrx32,      kColorBgra32,      kColorRgba32,
                       kColorAbgr32,      kColorIndex8,      kColorYuv422Code4, kColorYuv444Code0, kColorYuvPlanar11,
                       kColorYuvPlanar12, kColorYuvPlanar14, kColorYuvPlanar21, kColorYuvPlanar22, kColorYuvPlanar24,
                       kColorYuvPlanar31, kColorYuvPlanar41, kColorYvuPlanar22, kColorGray1,       kColorGray8,
                       kColorGray16,      kColorNv21,        kColorNv12});
    // One in 16 ids is wholly random. Of the others, one in 16 has a single bit flipped, which
    // gives near misses of known layouts.
    if (seldom(random)) return static_cast<uint32_t>(random());
    return seldom(random) ? known ^ 1u << random() % 32 : known;
}

Size anySize(std::mt19937& random) {
    // Sides run from 0 to 70, so empty pictures are tried as well.
    return {static_cast<int32_t>(random() % 71), static_cast<int32_t>(random() % 71)};
}

int32_t anyPlace(std::mt19937& random) {
    // Extreme places test the sums for overflow. The usual ones lie from -20 to 29, around the
    // picture's upper left corner.
    if (seldom(random))
        return oneOf(random, {INT32_MIN, INT32_MIN + 1, INT32_MAX, INT32_MAX - 1, static_cast<int32_t>(random())});
    return static_cast<int32_t>(random() % 50) - 20;
}

// What the effect expects, with other numbers in it.
SampleRecord anyRecord(uint32_t id, Size picture, std::mt19937& random) {
    std::vector<SampleRecord> fitting;
    for (const SampleRecord& record : sampleRecords(picture))
        if (record.effect == id) fitting.push_back(record);
    // An id without a sample gets eight zero bytes to start from.
    if (fitting.empty()) fitting.push_back({id, std::vector<uint8_t>(8)});
    return changed(fitting[random() % fitting.size()], random);
}

void tryAnything(std::mt19937& random) {
    const uint32_t color = anyColor(random), id = anyEffect(random);
    const Size size = anySize(random), pictureSize = anySize(random), maskSize = anySize(random);
    const MBITMAP bitmap = {color, size.width, size.height, {}, {}};
    MBITMAP source = bitmap;
    // Source and destination then differ in height, which creation has to refuse.
    if (seldom(random)) source.height += 1;
    const uint32_t pictureColor = seldom(random) ? anyColor(random) : color;
    const uint32_t maskColor = seldom(random) ? anyColor(random) : kColorGray8;
    const MBITMAP second = {pictureColor, pictureSize.width, pictureSize.height, {}, {}};
    const MBITMAP weights = {maskColor, maskSize.width, maskSize.height, {}, {}};
    const bool hasPicture = random() % 4, hasMask = random() % 2;

    SampleRecord record = anyRecord(id, size, random), nextRecord = anyRecord(anyEffect(random), size, random);
    MIPEffect effects[2] = {record.given(), nextRecord.given()};
    if (seldom(random)) effects[0].param = nullptr;
    if (seldom(random)) ++effects[0].paramSize;
    // The count is nearly always 1. Otherwise it is 0, 1 or 2, and the array holds two effects so
    // that 2 stays within it.
    const MIPEffectList list = {effects, seldom(random) ? static_cast<uint32_t>(random() % 3) : 1, 0};

    // A value that is neither null nor a real handle. It is never followed and shows whether a
    // failed creation wrote to the variable.
    MIPHandle const nobody = reinterpret_cast<MIPHandle>(&random);
    MIPHandle handle = nobody;
    arm::chooseUse(random() % 2 ? arm::Use::Always : arm::Use::Usual);
    const uint32_t created = MIPCreateMerge(seldom(random) ? nullptr : &bitmap, &source, hasPicture ? &second : nullptr,
                                            hasMask ? &weights : nullptr, &list, &handle);
    // The choice matters while routines are compiled, which happens during creation, so it is set
    // back before anything can return.
    arm::chooseUse(arm::Use::Usual);
    EXPECT_TRUE(created == kOk || created == kBadArgument || created == kUnsupported) << created;
    EXPECT_EQ(handle == nobody, created != kOk);
    if (created) return;

    // The sum is made in 64 bits and capped: a begin of INT32_MAX stays there instead of turning
    // negative.
    const auto end = [&](int32_t begin, int64_t size) {
        return seldom(random) ? anyPlace(random) : static_cast<int32_t>(std::min<int64_t>(begin + size, INT32_MAX));
    };
    const auto anyRect = [&] {
        const int32_t left = anyPlace(random), top = anyPlace(random);
        return MIPMergeRect{left,
                            top,
                            end(left, 40),
                            end(top, random() % 40),
                            anyPlace(random),
                            anyPlace(random),
                            anyPlace(random),
                            anyPlace(random)};
    };
    // Bands that go on and bands that don't, also after a failure.
    MIPMergeRect asked = anyRect();
    for (auto bands = random() % 4 + 1; bands; --bands) {
        MIPMergeRect rect = asked;
        // The last band also gives what was held back.
        const AnyPicture to(color, {size.width, 2 * size.height}, random), from(color, size, random);
        const AnyPicture picture(pictureColor, pictureSize, random), mask(maskColor, maskSize, random);
        MIPPlanes target = to.at(rect.left, rect.top), origin = from.at(rect.left, rect.top);
        // The planes must address the pixel under the rectangle's corner, which is the difference
        // of both places. It may lie outside the picture.
        const MIPPlanes partner = picture.at(int64_t{rect.left} - rect.pictureX, int64_t{rect.top} - rect.pictureY);
        const MIPPlanes masks = mask.at(int64_t{rect.left} - rect.maskX, int64_t{rect.top} - rect.maskY);
        // The plane may be one that the layout doesn't use, in which case the call can still
        // succeed.
        if (seldom(random)) target.plane[random() % 3] = nullptr;
        if (seldom(random)) origin.plane[random() % 3] = nullptr;
        // Half of the calls read from the planes they write to.
        const MIPPlanes* const inPlace = random() % 2 ? &target : &origin;
        // The handle stays valid after this, but later calls have to refuse it.
        if (seldom(random)) MIPFreeMemory(handle);
        const Result result = MIPMerge(handle, &target, inPlace, seldom(random) ? nullptr : &partner,
                                       seldom(random) ? nullptr : &masks, &rect);
        EXPECT_LE(result, kNoMemory);
        EXPECT_NE(result, kFailed);
        Rect written = {rect.left, rect.top, rect.right, rect.bottom};
        // A failed call must not have written a byte to the destination.
        if (result) written = {};
        // What is given lies where the call's area begins, also when an effect with a window held rows back.
        int32_t x = std::max(asked.left, 0), y = std::max(asked.top, 0);
        if (handle->isMerge) {
            if (handle->hasPicture) x = std::max(x, asked.pictureX), y = std::max(y, asked.pictureY);
            if (handle->hasMask) x = std::max(x, asked.maskX), y = std::max(y, asked.maskY);
        }
        EXPECT_TRUE(to.isUnchangedOutside(written, x, y)) << std::hex << "colour " << color << ", effect " << id;
        // In-place calls work on the destination's block, so the inputs must keep their bytes in
        // that case too.
        EXPECT_TRUE(from.isUnchangedOutside({}) && picture.isUnchangedOutside({}) && mask.isUnchangedOutside({}));
        if (seldom(random)) {
            asked = anyRect();
        } else {
            // The next band starts where the last one was asked to end and has up to 11 rows, or
            // none. Now and then its end is drawn at random.
            asked.top = asked.bottom;
            asked.bottom = end(asked.top, random() % 12);
        }
    }
    MIPDestroy(handle);
}

}  // namespace

// Every effect in the list is tried, also those that are still to come.
TEST(Hostile, AnythingGetsAnAnswer) {
    std::vector<uint8_t> seeds(200);
    std::iota(seeds.begin(), seeds.end(), uint8_t{0});
    forEachMutation({seeds}, 20000, [](std::vector<uint8_t>& bytes) {
        // The bytes are the sole source of chance in a trial, so the same bytes repeat it.
        std::seed_seq seed(bytes.begin(), bytes.end());
        std::mt19937 random(seed);
        tryAnything(random);
    });
}

TEST(Hostile, NullPointers) {
    MIPPlanes planes = {};
    __tag_rect rect = {};
    uint32_t lines;
    EXPECT_EQ(MIPCreate(nullptr, nullptr, nullptr, nullptr), kBadArgument);
    // The handle is checked first, so planes without addresses do no harm here.
    EXPECT_EQ(MIPProcess(nullptr, &planes, &planes, &rect), kBadArgument);
    EXPECT_EQ(MIPMerge(nullptr, &planes, &planes, &planes, &planes, nullptr), kBadArgument);
    EXPECT_EQ(MIPGetMaxOutLine(nullptr, 1, &lines), kBadArgument);
    EXPECT_EQ(MIPCalcRect(nullptr, &rect, &rect), kBadArgument);
    EXPECT_EQ(MIPCalcRectReset(nullptr), kBadArgument);
    // Freeing nothing counts as success, which lets callers clean up after a failed creation.
    EXPECT_EQ(MIPFreeMemory(nullptr), kOk);
    EXPECT_EQ(MIPDestroy(nullptr), kOk);
    EXPECT_EQ(mbf_GetPixInfo(kColorRgb24, nullptr), kBadArgument);
    EXPECT_EQ(ImageProcessGetVersionInfo(nullptr, nullptr, nullptr, nullptr, 0), kOk);
}
