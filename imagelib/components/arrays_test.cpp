#include "imagelib/components/kit.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {

class Array {
public:
    Array() { ZDK_DArrayCreate(sizeof(uint32_t), nullptr, &handle); }
    ~Array() { ZDK_DArrayDestroy(handle); }
    std::vector<uint32_t> contents() const {
        int32_t count = 0;
        void* buffer = nullptr;
        ZDK_DArrayGetCount(handle, &count);
        ZDK_DArrayGetBuffer(handle, &buffer);
        return {static_cast<uint32_t*>(buffer), static_cast<uint32_t*>(buffer) + count};
    }
    ZDKArrayHandle handle = nullptr;
};

}  // namespace

TEST(KitArray, AgreesWithAVector) {
    std::mt19937 random(4);
    Array array;
    std::vector<uint32_t> model;
    for (int step = 0; step < 20000; ++step) {
        const auto count = int32_t(model.size());
        const auto at = int32_t(random() % uint32_t(count + 3)) - 1, to = int32_t(random() % uint32_t(count + 3)) - 1;
        const uint32_t value = random();
        const bool valid = at >= 0 && at < count, pair = valid && to >= 0 && to < count && at != to;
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
                if (at >= 0 && at <= count) model.insert(model.begin() + at, value);
                break;
            case 3: {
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
                    model.insert(model.begin() + to, moved);
                }
                break;
            default:
                EXPECT_EQ(ZDK_DArraySwapElement(array.handle, at, to, nullptr), pair ? kOk : kBadArgument);
                if (pair) std::swap(model[size_t(at)], model[size_t(to)]);
        }
        ASSERT_EQ(array.contents(), model) << "step " << step;
    }
    int32_t index = 0;
    ZDK_DArrayFind(array.handle, &model[model.size() / 2], &index);
    EXPECT_EQ(model[size_t(index)], model[model.size() / 2]);
}

TEST(KitNumbers, MatchPlainArithmetic) {
    std::mt19937 random(5);
    for (int i = 0; i < 100000; ++i) {
        const auto a = int32_t(random()) >> random() % 32, b = int32_t(random()) >> random() % 32;
        // The same in halves of 15 bits, as the editor's matrices were always computed.
        const auto highA = uint32_t(a >> 15), highB = uint32_t(b >> 15), lowA = a & 0x7FFFu, lowB = b & 0x7FFFu;
        EXPECT_EQ(uint32_t(ZDK_Multiply(a, b)),
                  highA * lowB + lowA * highB + (highA * highB << 15) + (lowA * lowB >> 15));
    }
    EXPECT_EQ(ZDK_Divide(-32768, 65536), -16384);
    EXPECT_EQ(ZDK_Divide(-32768, 0), 0x7fffffff);
    EXPECT_EQ(ZDK_Divide(1, -3), -10922);
    EXPECT_EQ(ZDK_SQRT(0, 10000), 50);
    EXPECT_EQ(ZDK_SQRT(0x40000000, 0), 0x7fffffff);
    EXPECT_EQ(ZDK_LENTH(-30000, 40000), 50000);
    EXPECT_EQ(ZDK_LENTH(3, 4), 4);  // always even
}

TEST(KitTexts, SplitPaths) {
    const struct {
        const char *path, *folder, *name, *extension;
    } kCases[] = {
        {"/a/b/c.jpg", "/a/b/", "c", ".jpg"}, {"dir.x/file", "dir.x/", "file", ""}, {".hidden", "", "", ".hidden"},
        {"a\\b.c.d", "a\\", "b.c", ".d"},     {"plain", "", "plain", ""},           {"/a/", "/a/", "", ""},
    };
    for (const auto& c : kCases) {
        char folder[64], name[64], extension[64];
        EXPECT_EQ(ZDK_SplitFullPath(nullptr, c.path, folder, name, extension), kOk);
        EXPECT_STREQ(folder, c.folder);
        EXPECT_STREQ(name, c.name);
        EXPECT_STREQ(extension, c.extension);
    }
    const std::string path = std::string(700, 'a') + "/" + std::string(300, 'b');
    std::vector<char> name(path.size());
    EXPECT_EQ(ZDK_SplitFullPath(nullptr, path.c_str(), nullptr, name.data(), nullptr), kOk);
    EXPECT_EQ(std::string(name.data()), std::string(300, 'b'));
}

TEST(KitTexts, VersionsCutOnlyTheLabel) {
    const struct {
        uint32_t bytes, result;
        const char* text;
    } kCases[] = {{15, kOk, "2.0.2.01252007"},
                  {10, kOk, "2.0.2.012"},
                  {7, kOk, "2.0.2."},
                  {6, kBufferTooSmall, "2.0.2"},
                  {2, kBufferTooSmall, "2"}};
    for (const auto& c : kCases) {
        std::vector<char> text(c.bytes, '#');
        EXPECT_EQ(ZDK_FormatVersionInfo(2, 0, 2, "01252007", text.data(), c.bytes), c.result) << c.bytes;
        EXPECT_STREQ(text.data(), c.text);
    }
    char digits[3];
    EXPECT_EQ(ZDK_U2Str(12345, digits, sizeof(digits)), 2u);
    EXPECT_STREQ(digits, "12");
}

TEST(KitRects, FitInsideAContainer) {
    const struct {
        __tag_rect rect, fitted;
        int32_t scale;
    } kCases[] = {{{0, 0, 50, 20}, {25, 40, 75, 60}, 1000},
                  {{0, 0, 400, 200}, {0, 25, 100, 75}, 250},
                  {{0, 0, 200, 400}, {25, 0, 75, 100}, 250}};
    for (const auto& c : kCases) {
        const __tag_rect container = {0, 0, 100, 100};
        __tag_rect rect = c.rect;
        int32_t scale = 0;
        EXPECT_EQ(ZDK_GetFitinSize(&container, &rect, &scale), kOk);
        EXPECT_EQ(rect, c.fitted);
        EXPECT_EQ(scale, c.scale);
    }
    const __tag_rect a = {0, 0, 4, 4}, b = {4, 0, 8, 4};
    __tag_rect both = a;
    EXPECT_EQ(ZDK_IntersectRect(&both, &a, &b), 0);
    EXPECT_EQ(both, __tag_rect{});
    EXPECT_EQ(ZDK_UnionRect(&both, &a, &b), 1);
    EXPECT_EQ(both, (__tag_rect{0, 0, 8, 4}));
    EXPECT_EQ(ZDK_EqualRect(&a, &a), 0);
}
