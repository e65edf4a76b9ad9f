#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <vector>

#include "facedetect/image.h"
#include "facedetect/partition.h"
#include "platform/platform.h"

using namespace facedetect;

namespace {

// A manager over a block of its own.
class Pool {
public:
    explicit Pool(size_t bytes) : m_block(bytes), memory(MMemMgrCreate(m_block.data(), bytes)) {}
    ~Pool() { MMemMgrDestroy(memory); }
    Pool(const Pool&) = delete;

private:
    std::vector<uint8_t> m_block;

public:
    MMemContext memory;
};

class Storage {
public:
    explicit Storage(int32_t blockSize) : storage(gvrt_zfCreateMemStorage(blockSize, nullptr)) {}
    ~Storage() { gvrt_zfReleaseMemStorage(&storage, nullptr); }
    Storage(const Storage&) = delete;
    ZFMemStorage* storage;
};

std::vector<int32_t> contentsOf(ZFSeq* sequence) {
    std::vector<int32_t> contents;
    ZFSeqReader reader;
    zfStartReadSeq(sequence, &reader);
    while (const void* element = zfReadSeqElem(&reader)) contents.push_back(*static_cast<const int32_t*>(element));
    return contents;
}

}  // namespace

TEST(FaceMemory, BlocksAreAlignedAndGivenBack) {
    for (const size_t size : {0, 1, 4095, 4096, 100000}) {
        void* block = gvrt_zfAlloc(size, nullptr);
        ASSERT_TRUE(block);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 32, 0u);
        std::fill_n(static_cast<uint8_t*>(block), size, 0xAB);
        gvrt_zfFree(&block, nullptr);
        EXPECT_FALSE(block);
    }
    EXPECT_FALSE(gvrt_zfAlloc(0x40000001, nullptr));
    alignas(32) char foreign[64];
    void* unaligned = foreign + 4;
    gvrt_zfFree(&unaligned, nullptr);
    EXPECT_TRUE(unaligned);
}

TEST(FaceMemory, WhatDoesNotFitTheRegionComesFromTheCallerAndGoesBack) {
    Pool pool(100000);
    for (int round = 0; round < 20; ++round) {
        ZFMemManager* region = gvrt_zfCreateMemManager(64, pool.memory);
        ASSERT_TRUE(region);
        auto* first = static_cast<uint8_t*>(gvrt_zfAllocMem(5, region));
        EXPECT_EQ(reinterpret_cast<uintptr_t>(first) % 8, 0u);
        EXPECT_EQ(static_cast<uint8_t*>(gvrt_zfAllocMem(8, region)) - first, 8);
        for (int i = 0; i < 3; ++i) {
            auto* outside = static_cast<uint8_t*>(gvrt_zfAllocMem(20000, region));
            ASSERT_TRUE(outside) << "after round " << round << " something was kept";
            std::fill_n(outside, 20000, 0xCD);
        }
        EXPECT_EQ(region->used, 16u);
        gvrt_zfDestroyMemManager(&region);
    }
}

TEST(FaceMemory, SequencesGrowOverBlocksAndReuseThem) {
    for (const int32_t blockSize : {0, 200, 4096}) {
        Storage storage(blockSize);
        ZFSeq* sequence = gvrt_zfCreateSeq(0, sizeof(ZFSeq), sizeof(int32_t), storage.storage, nullptr);
        ASSERT_TRUE(sequence);
        for (int round = 0; round < 3; ++round) {
            std::vector<int32_t> expected;
            for (int32_t i = 0; i < 5000; ++i) {
                ASSERT_TRUE(gvrt_zfSeqPush(sequence, &i, nullptr));
                expected.push_back(i);
            }
            EXPECT_EQ(contentsOf(sequence), expected);
            EXPECT_EQ(*static_cast<int32_t*>(gvrt_zfGetSeqElem(sequence, -1, nullptr)), 4999);
            EXPECT_EQ(*static_cast<int32_t*>(gvrt_zfGetSeqElem(sequence, 2500, nullptr)), 2500);
            EXPECT_FALSE(gvrt_zfGetSeqElem(sequence, 5000, nullptr));
            EXPECT_FALSE(gvrt_zfGetSeqElem(sequence, -5001, nullptr));
            gvrt_zfClearSeq(sequence);
            EXPECT_TRUE(contentsOf(sequence).empty());
        }
    }
}

TEST(FaceMemory, AFullPoolEndsASequenceWithoutLosingIt) {
    Pool pool(60000);
    ZFMemStorage* storage = gvrt_zfCreateMemStorage(0, pool.memory);
    ZFSeq* sequence = gvrt_zfCreateSeq(0, sizeof(ZFSeq), sizeof(int32_t), storage, pool.memory);
    int32_t pushed = 0;
    while (gvrt_zfSeqPush(sequence, &pushed, pool.memory)) ++pushed;
    EXPECT_GT(pushed, 10000);
    EXPECT_EQ(contentsOf(sequence).size(), static_cast<size_t>(pushed));
    gvrt_zfReleaseMemStorage(&storage, pool.memory);
}

TEST(FaceMemory, PartsAreConnectedByChainsOfPairs) {
    Storage storage(0);
    const auto near = [](const void* a, const void* b, void*) -> int32_t {
        return std::abs(*static_cast<const int32_t*>(a) - *static_cast<const int32_t*>(b)) <= 2;
    };
    const struct {
        const char* why;
        std::vector<int32_t> elements, labels;
        int32_t classes;
    } kCases[] = {
        {"nothing", {}, {}, 0},
        {"a chain whose ends are far apart", {1, 7, 3, 5}, {0, 0, 0, 0}, 1},
        {"classes in order of appearance", {50, 1, 51, 90, 2}, {0, 1, 0, 2, 1}, 3},
        {"negative ones stand apart", {4, -1, 5, -2}, {0, -1, 0, -1}, 1},
    };
    for (const auto& c : kCases) {
        ZFSeq* sequence = gvrt_zfCreateSeq(0, sizeof(ZFSeq), sizeof(int32_t), storage.storage, nullptr);
        for (const int32_t& element : c.elements) gvrt_zfSeqPush(sequence, &element, nullptr);
        ZFSeq* labels = nullptr;
        EXPECT_EQ(gvrt_zfPartitionSeq(nullptr, sequence, nullptr, &labels, near, nullptr, true), c.classes) << c.why;
        ASSERT_TRUE(labels);
        EXPECT_EQ(contentsOf(labels), c.labels) << c.why;
    }
}

TEST(FaceMemory, ImagesAreSeenAsMatrices) {
    ZFMemManager* region = gvrt_zfCreateMemManager(100000, nullptr);
    const struct {
        int32_t width;
        uint32_t depth;
        int32_t pitch;
        int64_t type;  // -1: none
    } kCases[] = {{50, kDepth8, 52, 0},
                  {51, kDepth32Signed, 204, 3 | 512},
                  {8, kDepth16Signed, 16, 2 | 512},
                  {8, kDepth16, 16, -1}};
    for (const auto& c : kCases) {
        ZFImage* image = gvrt_zfCreateImage(c.width, 4, c.depth, 1, region);
        EXPECT_EQ(image->pitch, c.pitch);
        ZFMat matrix;
        if (c.type < 0) {
            EXPECT_FALSE(gvrt_zfGetMat(image, &matrix, nullptr));
            continue;
        }
        ASSERT_EQ(gvrt_zfGetMat(image, &matrix, nullptr), &matrix);
        EXPECT_EQ(matrix.type, kMatrixMark | static_cast<uint32_t>(c.type));
        EXPECT_EQ(matrix.step, c.pitch);
        ZFMat other;
        EXPECT_EQ(gvrt_zfGetMat(&matrix, &other, nullptr), &matrix);
    }
    gvrt_zfDestroyMemManager(&region);
}
