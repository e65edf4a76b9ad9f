/*
 * Converts pictures with the library and with the slow reference and compares every byte of the
 * results. caseOf() derives a whole case from a number and two formats, compared() runs both sides
 * on equal pictures and describes the first difference, and Differences counts the failures of a
 * test and reports the first few. A last test holds the reference to fixed colours, since a
 * mistake that both sides shared would not show in a comparison.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <string>

#include "imagelib/postprocess/test_reference.h"
#include "testing/picture.h"

namespace {

using reference::Image;

constexpr uint32_t kBoth[] = {0x15000454, 0x15001454, 0x15000444, 0x16000777, 0x16001777, 0x16000555, 0x17001777,
                              0x37000777, 0x37001777, 0x37004777, 0x37005777, 0x64000000, 0x50000010, 0x50000110,
                              0x50000210, 0x50000310, 0x50000410, 0x50000510, 0x50000610, 0x50000710, 0x50000000,
                              0x50000200, 0x50000400, 0x50000600, 0x50000800, 0x50000801, 0x50000810, 0x50000811,
                              0x50000a00, 0x50000a01, 0x50000a10, 0x50000a11, 0x50000830, 0x50000813, 0x70000002,
                              0x70000003, 0x70000004, 0x70000005, 0x70000008, 0x70000009};
// These serve as sources only, and read their colours from the table that compared() supplies.
constexpr uint32_t kPalettes[] = {0x41000000, 0x43000000, 0x44000000};

struct Case {
    uint32_t to, from;
    int width, height, left, top;  // of the destination
    int sourceWidth, sourceHeight, sourceLeft, sourceTop;
    int spare;
    MPPParam param;
    __tag_rect area;

    // Names a case in a failure message, source first and destination second, unlike the order of
    // the fields. Of the clip only the left edge is shown, which is 0 when none was chosen.
    std::string text() const {
        char line[400];
        std::snprintf(line, sizeof line,
                      "%08x %dx%d+%d+%d -> %08x %dx%d+%d+%d spare %d, resample %d rotate %u cpu %d stages %d dither %d "
                      "bcs %d %d %d, fit %u clip %d, area %d %d %d %d",
                      from, sourceWidth, sourceHeight, sourceLeft, sourceTop, to, width, height, left, top, spare,
                      param.resample, param.rotate, param.cpuLevel, param.stageMode, param.dither, param.brightness,
                      param.contrast, param.saturation, param.fitFlags, param.srcClip.left, area.left, area.top,
                      area.right, area.bottom);
        return line;
    }
};

// Draws depend only on the case number and on how many came before. A draw that is added, removed
// or made conditional therefore changes all later choices of the case.
class Chance {
public:
    explicit Chance(int number) : m_number(number) {}
    // The result refers into the list. A list written in the call is gone at the end of the full
    // expression, so its element has to be copied there; only the named arrays may be bound to a
    // reference.
    template <class T, size_t N>
    const T& oneOf(const T (&list)[N]) {
        return list[hashAt(m_number, ++m_drawn, 77) % N];
    }

private:
    int m_number, m_drawn = 0;
};

// Every pair of formats some times; everything else by chance, so that every pair of settings meets as well.
Case caseOf(int number, uint32_t to, uint32_t from) {
    Chance chance(number);
    Case c = {};
    constexpr uint32_t kRanges[] = {0, 0x1000, 0x2000, 0x3000};
    // Only ids whose top digit is above 4 get one of these bits, so 0x50000811 may become
    // 0x50003811 while 0x15000454 stays as it is and uses up no draw.
    c.to = to | (to >> 28 > 4 ? chance.oneOf(kRanges) : 0);
    c.from = from | (from >> 28 > 4 ? chance.oneOf(kRanges) : 0);

    // Source width and height, then those of the destination before turning. Entries that occur
    // twice, here and in the lists below, are simply drawn more often.
    constexpr int kSizes[][4] = {{40, 28, 40, 28},  {40, 28, 40, 28},  {40, 28, 80, 56}, {40, 28, 60, 42},
                                 {40, 28, 27, 19},  {40, 28, 13, 9},   {41, 27, 41, 27}, {41, 27, 37, 31},
                                 {40, 28, 40, 41},  {40, 28, 23, 28},  {1, 1, 7, 5},     {40, 28, 1, 1},
                                 {700, 3, 1051, 4}, {2100, 2, 2100, 2}};
    const auto& size = chance.oneOf(kSizes);
    constexpr uint32_t kTurns[] = {0, 0, 1, 2, 3, 4, 5, 6, 7};
    c.param.rotate = chance.oneOf(kTurns);
    // Odd values of rotate exchange the axes, so the destination's sides change places to keep the
    // scale: {40, 28, 80, 56} still doubles a 40x28 source, but into 56x80.
    const bool turned = c.param.rotate & 1;
    c.sourceWidth = size[0], c.sourceHeight = size[1];
    c.width = size[turned ? 3 : 2], c.height = size[turned ? 2 : 3];

    constexpr int kOrigins[][4] = {{0, 0, 0, 0}, {0, 0, 0, 0}, {8, 4, 4, 12}};
    const auto& origin = chance.oneOf(kOrigins);
    c.left = c.param.dstOrgX = origin[0], c.top = c.param.dstOrgY = origin[1];
    c.sourceLeft = c.param.srcOrgX = origin[2], c.sourceTop = c.param.srcOrgY = origin[3];

    constexpr int kResamples[] = {1, 2, 0}, kLevels[] = {0, 3, 4, 5}, kModes[] = {1, 1, 2, 3, 4, 256, 256};
    constexpr int kAdjustments[][3] = {{0, 0, 0},  {0, 0, 0},    {0, 0, 0},   {30, 0, 0},
                                       {0, 64, 0}, {0, -128, 0}, {0, 0, -90}, {-128, 128, 128}};
    c.param.resample = chance.oneOf(kResamples);
    c.param.cpuLevel = chance.oneOf(kLevels);
    c.param.stageMode = chance.oneOf(kModes);
    c.param.dither = chance.oneOf({0, 1});
    const auto& adjustment = chance.oneOf(kAdjustments);
    c.param.brightness = adjustment[0], c.param.contrast = adjustment[1], c.param.saturation = adjustment[2];
    // Colours that are thrown far out of range leave the dithering no error that means anything.
    if (c.param.dither && to >> 24 == 0x15)
        c.param.brightness = std::max(c.param.brightness, -90), c.param.contrast = std::min(c.param.contrast, 10),
        c.param.saturation = std::min(c.param.saturation, 0);
    c.param.alpha = 200;
    if (c.sourceHeight > 20 && c.width > 1) c.param.fitFlags = chance.oneOf({0u, 0u, 0u, 0u, 1u, 2u, 3u});
    // The clip takes 3 rows off the top and 4 off the bottom, which would leave nothing of the low
    // sources. Of 40x28 at the origin it leaves columns 5 to 33 and rows 3 to 23. The draw comes
    // first in the condition, so it is used up for low sources too.
    if (chance.oneOf({0, 0, 0, 1}) && c.sourceHeight > 20)
        c.param.srcClip = {c.sourceLeft + 5, c.sourceTop + 3, c.sourceLeft + c.sourceWidth - 6,
                           c.sourceTop + c.sourceHeight - 4};
    c.spare = chance.oneOf({0, 0, 4, 2});

    const int w = c.width, h = c.height;
    // Some areas end below the picture, and for small destinations some are empty or lie outside:
    // with w = 1 the third one runs from 3 to 1. Both sides have to treat them alike.
    const __tag_rect areas[] = {{0, 0, w, h}, {0, 0, w, h}, {3, 1, w, h}, {1, 5, w - 2, h + 9}, {4, 8, 20, 16}};
    c.area = chance.oneOf(areas);
    c.area = {c.area.left + c.left, c.area.top + c.top, c.area.right + c.left, c.area.bottom + c.top};
    return c;
}

// A byte depends on its index, the size of its plane and the seed, so equal arguments give equal
// pictures in each run.
void fill(Image& image, uint32_t seed) {
    for (auto& plane : image.memory)
        for (size_t i = 0; i < plane.size(); ++i)
            plane[i] = static_cast<uint8_t>(hashAt(int(i), int(plane.size()), seed));
}

// An empty text means equality. Row and byte follow from the pitch: with a pitch of 48, index 100
// is row 2, byte 4. Planes without memory are passed over before their pitch is used as a divisor.
std::string differenceOf(const Image& expected, const Image& actual) {
    for (int p = 0; p < 3; ++p)
        for (size_t i = 0; i < expected.memory[p].size(); ++i)
            if (expected.memory[p][i] != actual.memory[p][i]) {
                char line[100];
                std::snprintf(line, sizeof line, "plane %d row %d byte %d: expected %d, got %d", p,
                              int(i) / expected.pitch[p], int(i) % expected.pitch[p], expected.memory[p][i],
                              actual.memory[p][i]);
                return line;
            }
    return {};
}

std::string compared(const Case& c) {
    uint32_t colours[256];
    for (int i = 0; i < 256; ++i) colours[i] = hashAt(i, 1, 5);
    Image from(c.from, c.sourceLeft, c.sourceTop, c.sourceWidth, c.sourceHeight, c.spare);
    from.colours = colours;
    fill(from, 3);
    Image expected(c.to, c.left, c.top, c.width, c.height, c.spare);
    fill(expected, 4);
    // Copied after fill(), so both destinations start with the same noise. As whole planes are
    // compared, a byte stored outside the area by one side alone shows up as well, unless it
    // happens to match the noise.
    Image actual = expected;

    reference::Conversion(expected, from, c.param).run(c.area);

    const MPPFormat source = {c.from, c.sourceWidth, c.sourceHeight, colours};
    const MPPFormat destination = {c.to, c.width, c.height, nullptr};
    MPPHandle handle = nullptr;
    if (const Result result = MPPCreate(&destination, &source, &c.param, &handle))
        return "not created: " + std::to_string(result);
    const auto to = actual.origins(), read = from.origins();
    const Result result = MPProcess(handle, to.data(), &c.area, actual.pitch, read.data(), from.pitch);
    // Destroyed before the result is looked at, so that a failed call does not leave the handle
    // behind.
    MPPDestroy(handle);
    return result ? "not run: " + std::to_string(result) : differenceOf(expected, actual);
}

// Shows some of the cases that differ, and says how many there were.
class Differences {
public:
    void check(const Case& c) {
        ++m_cases;
        const std::string difference = compared(c);
        // m_wrong goes up only for cases that differ, and on past 10, where the messages stop.
        // Errors from creating or running a handle arrive as text and count as differences.
        if (!difference.empty() && ++m_wrong <= 10) ADD_FAILURE() << c.text() << ": " << difference;
    }
    // Runs when the test's body ends, so an object of this class has to be local to its test.
    ~Differences() { EXPECT_EQ(m_wrong, 0) << "of " << m_cases; }

private:
    int m_cases = 0, m_wrong = 0;
};

TEST(Reference, EveryPairOfFormats) {
    constexpr int kRounds = 3;  // more after a change of walks: rare settings meet in one of some thousand cases
    Differences differences;
    // Goes on through the rounds, so the same pair meets other settings each time. One round is 40
    // targets times 43 sources, or 1720 cases.
    int number = 0;
    for (int round = 0; round < kRounds; ++round)
        for (const uint32_t to : kBoth) {
            for (const uint32_t from : kBoth) differences.check(caseOf(++number, to, from));
            for (const uint32_t from : kPalettes) differences.check(caseOf(++number, to, from));
        }
}

// Pairs that have a routine of their own, for pictures as they are.
TEST(Reference, HandMadeRoutines) {
    constexpr uint32_t kPairs[][2] = {{0x15000454, 0x70000008}, {0x15000454, 0x50000811}, {0x15000454, 0x50000810},
                                      {0x15000454, 0x16000777}, {0x15001454, 0x16001777}, {0x70000002, 0x50000811},
                                      {0x70000003, 0x50000811}, {0x50000811, 0x50000811}};
    constexpr int kRounds = 150;
    Differences differences;
    int number = 0;
    for (const auto& pair : kPairs)
        for (int round = 0; round < kRounds; ++round) {
            Case c = caseOf(++number, pair[0], pair[1]);
            // caseOf() may have added range bits to the ids and chosen an adjustment. Both are
            // undone to keep exactly the listed pair; size, turn, clip and the rest stay as drawn.
            c.to = pair[0], c.from = pair[1];
            c.param.brightness = c.param.contrast = c.param.saturation = 0;
            differences.check(c);
        }
}

// The reference itself, at colours that are known.
TEST(Reference, KnowsItsColours) {
    using reference::Colour;
    using reference::Format;
    const Format rgb(0x16001777);
    // The ids differ only in the bits that caseOf() takes from kRanges, and each must give its own
    // white and its own RGB colour.
    const struct {
        uint32_t id;
        int white;
        Colour yuv, shown;
    } cases[] = {{0x50000811, 234, {101, 101, 120}, {87, 116, 45}},
                 {0x50001811, 255, {101, 102, 102}, {65, 128, 55}},
                 {0x50002811, 235, {101, 101, 103}, {54, 118, 42}},
                 {0x50003811, 254, {101, 101, 142}, {123, 99, 51}}};
    for (const auto& c : cases) {
        EXPECT_EQ(reference::yuvOf({255, 255, 255}, Format(c.id), false), (Colour{c.white, 128, 128})) << c.id;
        EXPECT_EQ(reference::rgbOf(c.yuv, Format(c.id), rgb, {}), c.shown) << c.id;
    }
}

}  // namespace
