/*
 * Runs the same random operations on a ZDK array and on a std::vector, and compares results and
 * contents after each step. Indices are drawn slightly beyond both ends, so refused calls are
 * covered as well and must leave the contents alone.
 */
#include "imagelib/components/arrays.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {

// Owns one array of uint32_t for the length of a test.
class Array {
public:
    Array() { ZDK_DArrayCreate(sizeof(uint32_t), nullptr, &handle); }
    ~Array() { ZDK_DArrayDestroy(handle); }
    std::vector<uint32_t> contents() const {
        int32_t count = 0;
        void* buffer = nullptr;
        ZDK_DArrayGetCount(handle, &count);
        ZDK_DArrayGetBuffer(handle, &buffer);
        // Before the first allocation the buffer is null and the count 0, which makes an empty
        // range.
        return {static_cast<uint32_t*>(buffer), static_cast<uint32_t*>(buffer) + count};
    }
    ZDKArrayHandle handle = nullptr;
};

}  // namespace

TEST(Arrays, AgreesWithAVector) {
    // The fixed seed repeats the same sequence in each run, so a reported step can be reached
    // again.
    std::mt19937 random(4);
    Array array;
    std::vector<uint32_t> model;
    for (int step = 0; step < 20000; ++step) {
        const auto count = int32_t(model.size());
        // From -1 to count + 1: with 4 elements that is -1 to 5, which includes the end position 4
        // and invalid ones on both sides.
        const auto at = int32_t(random() % uint32_t(count + 3)) - 1, to = int32_t(random() % uint32_t(count + 3)) - 1;
        const uint32_t value = random();
        const bool valid = at >= 0 && at < count, pair = valid && to >= 0 && to < count && at != to;
        // Two cases in six append and one inserts, while one removes at most 3 elements, so the
        // array tends to grow and passes several capacity steps.
        switch (random() % 6) {
            case 0:
            case 1:
                EXPECT_EQ(ZDK_DArrayAdd(array.handle, &value, nullptr), kOk);
                model.push_back(value);
                break;
            case 2:
                // At the very end it appends, and says 1 all the same.
                EXPECT_EQ(ZDK_DArrayInsertAt(array.handle, at, &value), at == count ? kFailed
                                                                        : valid     ? kOk
                                                                                    : kBadArgument);
                // The end position is included, because the array has taken the element there
                // despite its answer.
                if (at >= 0 && at <= count) model.insert(model.begin() + at, value);
                break;
            case 3: {
                // From 0 to 3, where 0 has to be refused.
                const int32_t removed = int32_t(random() % 4);
                const bool fits = valid && removed >= 1 && at + removed <= count;
                EXPECT_EQ(ZDK_DArrayRemoveAt(array.handle, at, removed), fits ? kOk : kBadArgument);
                if (fits) model.erase(model.begin() + at, model.begin() + at + removed);
                break;
            }
            case 4:
                EXPECT_EQ(ZDK_DArrayMoveElement(array.handle, at, to, nullptr), pair ? kOk : kBadArgument);
                if (pair) {
                    const uint32_t moved = model[size_t(at)];
                    model.erase(model.begin() + at);
                    // Inserted after erasing, so `to` is the element's final index, as in the
                    // array.
                    model.insert(model.begin() + to, moved);
                }
                break;
            default:
                EXPECT_EQ(ZDK_DArraySwapElement(array.handle, at, to, nullptr), pair ? kOk : kBadArgument);
                if (pair) std::swap(model[size_t(at)], model[size_t(to)]);
        }
        // Stops at the first difference, since all later steps would build on it.
        ASSERT_EQ(array.contents(), model) << "step " << step;
    }
    int32_t index = 0;
    ZDK_DArrayFind(array.handle, &model[model.size() / 2], &index);
    // Values are compared rather than indices, because a duplicate further back would be found
    // first.
    EXPECT_EQ(model[size_t(index)], model[model.size() / 2]);
}
