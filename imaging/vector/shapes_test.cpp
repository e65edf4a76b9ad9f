/*
 * Checks the drawing library by rendering small pictures and comparing bytes, covered areas or
 * returned numbers with expected ones. A Drawing owns the pixels and the handle that writes to
 * them, and a Block owns a brush or pen. Drawing::fill shows the order of a shape: begin it, set
 * the brush, trace the path, end it. Coordinates have 15 fractional bits, so 32768 stands for 1.
 * Arithmetic, memory, arcs and splines are called directly, without a picture.
 */
#include <gtest/gtest.h>

#include "imaging/vector/angles.h"
#include "imaging/vector/arc.h"
#include "imaging/vector/memory.h"
#include "imaging/vector/spline.h"
#include "imaging/vector/test_shapes.h"
#include "testing/guard.h"

namespace {

// A small picture of any format with a handle that draws into it.
struct Drawing {
    // The handle writes straight into `pixels`. The destructor body ends it before the members,
    // and so the block, are freed.
    int width, height, bytes;
    GuardedBlock pixels;
    GRender* render;

    Drawing(int width, int height, int format, int bytes)
        : width(width), height(height), bytes(bytes), pixels(size_t(width) * height * bytes) {
        const _GOFFSCR offscreen = {0, 0, width, height, format, width * bytes, pixels.data()};
        render = yglCreate(&offscreen);
    }
    ~Drawing() { yglDestroy(render); }
    Drawing(const Drawing&) = delete;

    uint8_t* at(int x, int y) { return pixels.data() + (size_t(y) * width + x) * bytes; }
    int32_t fill(const void* brush, double left, double top, double right, double bottom,
                 const _RENDERPARAM* param = nullptr, uint32_t rule = 1) {
        yglBeginShape(render, rule, kFillMono, param);
        yglSetBrush(render, brush);
        box(left, top, right, bottom);
        return yglEndShape(render);
    }
    // Traced clockwise and closed explicitly, so two nested boxes wind the same way and their
    // winding adds up to 2.
    void box(double left, double top, double right, double bottom) {
        yglMoveTo(render, q15(left), q15(top));
        yglLineTo(render, q15(right), q15(top));
        yglLineTo(render, q15(right), q15(bottom));
        yglLineTo(render, q15(left), q15(bottom));
        yglLineTo(render, q15(left), q15(top));
    }
};

struct Block {
    void* object;
    ~Block() { yglDeleteObject(object); }
    operator const void*() const { return object; }
};

using Bytes = std::vector<uint8_t>;
Bytes bytesAt(Drawing& drawing, int x, int y) { return {drawing.at(x, y), drawing.at(x, y) + drawing.bytes}; }

}  // namespace

TEST(Numbers, RoundAsStoredProjectsExpect) {
    // product rounds down: 1/32768 times -1/32768 is a tiny negative number and becomes -1.
    // quotient rounds towards zero: -1 over 65536 is half a unit below zero and becomes 0.
    // Division by zero gives INT32_MAX, even for a negative numerator.
    EXPECT_EQ(product(-32768, 32768), -32768);
    EXPECT_EQ(product(-1, 1), -1);
    EXPECT_EQ(quotient(-5, 0), INT32_MAX);
    EXPECT_EQ(quotient(-1, 2 * 32768), 0);
    EXPECT_EQ(quotient(32768, 3 * 32768), 10922);

    // Reverse inverts only the four factors: 2 and 4 become 1/2 and 1/4, while the offsets 5 and 6
    // stay as they are.
    GMatrix stretched{2 * 32768, 0, 5, 0, 4 * 32768, 6};
    ASSERT_TRUE(stretched.Reverse());
    EXPECT_EQ(stretched, (GMatrix{16384, 0, 5, 0, 8192, 6}));
    GMatrix turned{0, -32768, 0, 32768, 0, 0}, flat{0, 0, 0, 1, 1, 0};
    ASSERT_TRUE(turned.Reverse());
    EXPECT_EQ(turned, (GMatrix{0, 32768, 0, -32768, 0, 0}));
    EXPECT_FALSE(flat.Reverse());

    GCxform bright;
    bright.redMul = 512, bright.greenAdd = -300;
    EXPECT_EQ(bright.Transform({200, 100, 7, 9}), (_GRGBA{255, 0, 7, 9}));
}

TEST(Angles, TurnPicturesIntoTheirBox) {
    // Right angles come back as quarter turns from 0 to 3, so -90 is 3 and 450 is 1; 45 is no
    // right angle and gives -1.
    EXPECT_EQ(GTransform::ToRightAngle(-90), 3);
    EXPECT_EQ(GTransform::ToRightAngle(450), 1);
    EXPECT_EQ(GTransform::ToRightAngle(45), -1);
    // The smaller ratio wins: 100/400 is 1/4, or 8192. A quarter turn swaps the sides, so 200 by
    // 400 goes into 100 by 300, and 100/200 gives 16384.
    EXPECT_EQ(GTransform::GetZoomScale(400, 200, 100, 100, 0), 8192);
    EXPECT_EQ(GTransform::GetZoomScale(400, 200, 100, 300, 1), 16384);
    const _GPOINT p = {q15(3), q15(4)}, q = {q15(10), q15(20)};
    for (unsigned turns = 0; turns < 4; ++turns) {
        const GMatrix matrix = GTransform::GetTransForm(65536, turns, GTransform::GetOffset(65536, turns, p, q));
        EXPECT_EQ(matrix.apply(p), q) << turns;
    }
    const GAngleFunction angle;
    // Fractions of a degree are dropped: this is the sine of 30, not of 30.9, which would be about
    // 16830.
    EXPECT_EQ(angle.Sin(q15(30.9)), 16383);
    for (int degrees = -720; degrees <= 720; ++degrees) {
        EXPECT_NEAR(angle.Sin(q15(degrees)), 32768 * std::sin(degrees * 3.14159265358979 / 180), 1.001) << degrees;
        EXPECT_NEAR(angle.Cos(q15(degrees)), 32768 * std::cos(degrees * 3.14159265358979 / 180), 1.001) << degrees;
    }
}

// Blocks of mixed sizes are allocated, resized and freed in a scrambled order. Each is filled with
// a mark, so a block that overlaps another or loses bytes in a resize can show up as a wrong byte.
TEST(Memory, BlocksKeepTheirBytes) {
    struct Held {
        uint8_t* block;
        size_t size;
        uint8_t mark;
    };
    std::vector<Held> held;
    for (uint32_t i = 0; i < 20000; ++i) {
        const uint32_t chance = hashAt(i, 0, 1);
        const size_t sizes[] = {0, 1, 8, 16, 17, 100, 511, 512, 5000}, size = sizes[chance % 9];
        if (held.size() > 1500 || (!held.empty() && chance >> 8 & 1)) {
            Held& one = held[chance % held.size()];
            for (size_t k = 0; k < one.size; ++k) ASSERT_EQ(one.block[k], one.mark);
            if (chance >> 9 & 1) {
                one.block = static_cast<uint8_t*>(yglReAlloc(one.block, size));
                for (size_t k = 0; k < std::min(size, one.size); ++k) ASSERT_EQ(one.block[k], one.mark);
                std::fill_n(one.block, one.size = size, one.mark);
            } else {
                yglFree(one.block);
                one = held.back();
                held.pop_back();
            }
        } else {
            held.push_back({static_cast<uint8_t*>(yglMalloc(size)), size, static_cast<uint8_t>(chance >> 16)});
            std::fill_n(held.back().block, size, held.back().mark);
        }
    }
    for (const Held& one : held) yglFree(one.block);
}

TEST(Pens, CarryTheirPatternAndTheirLimit) {
    const int32_t dashes[] = {q15(4), q15(2), q15(1)};
    _GPEN pen = {q15(2), {1, 2, 3, 255}, 1, 1, q15(4), 0, 3, dashes};
    auto* block = yglCreatePen(&pen);
    ASSERT_TRUE(block);
    const std::vector<int32_t> words(block->dashes, block->dashes + block->dashCount);
    // An odd pattern is doubled, so that dashes and gaps keep alternating. The first word is the
    // total length: 2 * (4 + 2 + 1) = 14.
    EXPECT_EQ(words, (std::vector<int32_t>{q15(14), q15(4), q15(2), q15(1), q15(4), q15(2), q15(1)}));
    EXPECT_EQ(block->limit, q15(4));
    EXPECT_EQ(pen.limit, q15(4));
    yglDeleteObject(block);

    // A border so wide that the product leaves 32 bits still has corners.
    pen = {q15(600), {255, 255, 255, 255}, 0, 1, q15(300), 0, 0, nullptr};
    // Half the width times the limit is 300 * 300 = 90000, and 90000 * 32768 is about 2.9 billion,
    // above INT32_MAX.
    block = yglCreatePen(&pen);
    EXPECT_GT(block->limit, q15(600));
    yglDeleteObject(block);
    Picture mask(700, 700, 1);
    // The border adds 300 around the 45 of the rectangle, so its corner reaches 350 - 345 = 5. A
    // corner that was cut off would miss pixel (6, 6).
    drawMask(mask, {350, 350, 0, 600},
             [](_GURENDER* layer) { ygluRectangle(layer, q15(-45), q15(-45), q15(45), q15(45), 0, 0); });
    EXPECT_EQ(*mask.at(6, 6), 255);
}

TEST(Pens, DashesAndCapsCoverTheirLength) {
    struct Case {
        const char* why;
        uint16_t cap;
        int32_t phase;
        double expected;  // pixels of a line 40 long and 4 wide
    };
    constexpr int32_t kDashes[] = {q15(6), q15(4)};
    // The line holds four periods of 6 + 4, so 24 of its 40 pixels are inked. Square caps add 2 at
    // both ends of each dash: 10 to 16 becomes 8 to 18, the next begins at 18, and the ink runs
    // from 8 to 48. A phase of -4 is the same place in the pattern as 6.
    const Case cases[] = {{"butt", 1, 0, 24 * 4},
                          {"begins in a gap", 1, q15(6), 24 * 4},
                          {"square caps fill the gaps", 2, 0, 40 * 4},
                          {"starts at the pattern's end", 1, q15(-4), 24 * 4}};
    for (const Case& c : cases)
        for (const bool curved : {false, true}) {
            Drawing drawing(60, 20, 8, 1);
            _GPEN pen = {q15(4), {255, 255, 255, 255}, c.cap, 1, q15(2), c.phase, 2, kDashes};
            const Block block{yglCreatePen(&pen)};
            yglBeginShape(drawing.render, 1, kFillMono, nullptr);
            yglSetPen(drawing.render, static_cast<const _GPEN*>(block.object));
            yglMoveTo(drawing.render, q15(10), q15(10));
            // The control point lies on the line, so the curve is straight and must give the same
            // sums as the line does.
            if (curved)
                yglCurveTo(drawing.render, q15(30), q15(10), q15(50), q15(10));
            else
                yglLineTo(drawing.render, q15(50), q15(10));
            yglEndShape(drawing.render);
            const auto bytes = drawing.pixels.bytes();
            const double sum = std::accumulate(bytes.begin(), bytes.end(), 0.0) / 255;
            EXPECT_NEAR(sum, c.expected, 1) << c.why << (curved ? ", curve" : ", line");
        }
}

TEST(Offscreens, FormatsTakeTheirOwnBytes) {
    struct Case {
        int format, bytes;
        Bytes solid, half;  // orange on black, and on half of a pixel
    };
    // Two-byte formats are stored low byte first. In format 16 orange is 31, 32, 0 in 5, 6 and 5
    // bits, which makes 0xFC00; in format 15 it is 31, 16, 0, or 0x7E00. In 4128 the colours are
    // multiplied by the alpha that follows them.
    const Case cases[] = {
        {8, 1, {255}, {127}},
        {12, 2, {0x80, 0x0F}, {0x40, 0x07}},
        {15, 2, {0x00, 0x7E}, {0x00, 0x3D}},
        {16, 2, {0x00, 0xFC}, {0x00, 0x7A}},
        {24, 3, {0, 128, 255}, {0, 64, 127}},
        {-24, 3, {255, 128, 0}, {127, 64, 0}},
        {4128, 4, {0, 127, 254, 255}, {0, 63, 127, 127}},
    };
    const Block orange{yglCreateSolidBrush({255, 128, 0, 255})};
    for (const Case& c : cases) {
        Drawing drawing(8, 4, c.format, c.bytes);
        // Ending at 3.5 leaves pixel 2 full, pixel 3 half covered and pixel 4 untouched.
        drawing.fill(orange, 1, 0, 3.5, 4);
        EXPECT_EQ(bytesAt(drawing, 2, 1), c.solid) << c.format;
        EXPECT_EQ(bytesAt(drawing, 3, 1), c.half) << c.format;
        EXPECT_EQ(bytesAt(drawing, 4, 1), Bytes(c.bytes, 0)) << c.format;

        const _GRGBA colour = {255, 128, 0, 255};
        yglSetClipBox(drawing.render, 5, 0, 8, 4);
        yglClear(drawing.render, &colour);
        Bytes cleared = c.solid;
        if (c.format == 12) cleared[1] |= 0xF0;
        if (c.format == 4128) cleared = {0, 128, 255, 255};
        EXPECT_EQ(bytesAt(drawing, 7, 3), cleared) << c.format;
        EXPECT_EQ(bytesAt(drawing, 4, 3), Bytes(c.bytes, 0)) << c.format;
    }
}

TEST(Offscreens, OneLiesOverAnother) {
    // The source colours are already multiplied by alpha. An alpha of 128 leaves about 99 of the
    // 200 below, and 0, 50 and 100 are added to that.
    Bytes source = {0, 50, 100, 128}, back = {200, 200, 200}, out(3);
    const _GOFFSCR top = {5, 5, 1, 1, 4128, 4, source.data()}, below = {5, 5, 1, 1, 24, 3, back.data()};
    _GOFFSCR both = {5, 5, 1, 1, 24, 3, out.data()};
    EXPECT_EQ(yglCombineOffScr(&top, &below, &both), 1);
    EXPECT_EQ(out, (Bytes{99, 149, 199}));
    both.x = 6;
    EXPECT_EQ(yglCombineOffScr(&top, &below, &both), 0);
    EXPECT_EQ(yglCombineOffScr(&below, &below, &below), 0);
}

TEST(Canvases, AnEndedMaskHidesWhatIsDrawnLater) {
    const Block white{yglCreateSolidBrush({255, 255, 255, 255})}, grey{yglCreateSolidBrush({100, 100, 100, 255})};
    Drawing drawing(20, 10, 8, 1);
    EXPECT_EQ(yglBeginCanvas(drawing.render, 2), 1);
    drawing.fill(white, 5, 0, 9.5, 10);
    yglEndCanvas(drawing.render, 2);
    EXPECT_EQ(*drawing.at(7, 5), 0);
    // The mask spans 5 to 9.5, so column 4 is hidden, 7 passes in full and 9 at half, 127.
    drawing.fill(white, 0, 0, 20, 5);
    EXPECT_EQ(*drawing.at(4, 2), 0);
    EXPECT_EQ(*drawing.at(7, 2), 255);
    EXPECT_EQ(*drawing.at(9, 2), 127);
    yglMoveMask(drawing.render, 10, 0);
    drawing.fill(white, 0, 5, 20, 10);
    EXPECT_EQ(*drawing.at(7, 7), 0);
    EXPECT_EQ(*drawing.at(17, 7), 255);
    yglDestroyMask(drawing.render);
    drawing.fill(white, 0, 0, 20, 10);
    EXPECT_EQ(*drawing.at(1, 1), 255);

    // Masks have no strokes, nor does what they hide receive any.
    std::fill_n(drawing.pixels.data(), 200, 0);
    _GPEN pen = {q15(4), {255, 255, 255, 255}, 0, 1, q15(2), 0, 0, nullptr};
    const Block stroke{yglCreatePen(&pen)};
    yglSetPen(drawing.render, static_cast<const _GPEN*>(stroke.object));
    EXPECT_EQ(yglBeginCanvas(drawing.render, 2), 1);
    drawing.fill(white, 5, 2, 15, 8);
    yglEndCanvas(drawing.render, 2);
    // The stroke of a side at 5 would cover columns 3 to 6 if it reached the picture.
    EXPECT_EQ(*drawing.at(4, 5), 0);
    yglSetPen(drawing.render, nullptr);
    yglDestroyMask(drawing.render);

    // Brightness becomes coverage.
    EXPECT_EQ(yglBeginCanvas(drawing.render, 3), 1);
    drawing.fill(grey, 0, 0, 20, 10);
    yglEndCanvas(drawing.render, 3);
    std::fill_n(drawing.pixels.data(), 200, 0);
    drawing.fill(white, 0, 0, 20, 10);
    EXPECT_EQ(*drawing.at(1, 1), 100);
}

TEST(Quality, CoarserSamplesKeepTheShape) {
    struct Case {
        uint32_t quality;
        double tolerance;
        int steps;
    };
    // Finer levels give more shades. With 16 steps value + 1 must be a multiple of 16, with 4 a
    // multiple of 64 (63, 127, 191, 255), and with 1 a pixel is either 0 or 255.
    for (const Case& c : {Case{1, 0.004, 16}, Case{2, 0.01, 4}, Case{3, 0.03, 1}}) {
        Drawing drawing(101, 99, 8, 1);
        const Block white{yglCreateSolidBrush({255, 255, 255, 255})};
        yglSetQualityLevel(drawing.render, c.quality);
        yglSetClipBox(drawing.render, 3, 1, 98, 97);
        yglBeginShape(drawing.render, 1, kFillMono, nullptr);
        yglSetBrush(drawing.render, white);
        _GURENDER* layer = ygluCreate(drawing.render);
        ygluCircle(layer, q15(50), q15(49), q15(40));
        yglEndShape(drawing.render);
        ygluDestroy(layer);
        const auto bytes = drawing.pixels.bytes();
        // The eight quadratic curves of ygluCircle enclose about 3.152 radii squared, slightly
        // more than a true circle, so the factor here lies above pi. The clip box cuts nothing
        // off: the circle runs from 10 to 90 and from 9 to 89.
        EXPECT_NEAR(std::accumulate(bytes.begin(), bytes.end(), 0.0) / 255 / (3.1516 * 1600), 1, c.tolerance);
        for (const uint8_t value : bytes) ASSERT_EQ((value + 1) * c.steps % 256 * (value != 0), 0) << int{value};
    }
}

TEST(Rules, DecideWhatLiesInside) {
    const Block white{yglCreateSolidBrush({255, 255, 255, 255})};
    for (const uint32_t rule : {1, 2}) {
        Drawing drawing(20, 20, 8, 1);
        yglBeginShape(drawing.render, rule, kFillMono, nullptr);
        yglSetBrush(drawing.render, white);
        drawing.box(2, 2, 18, 18);
        drawing.box(6, 6, 14, 14);
        yglEndShape(drawing.render);
        // The centre has a winding of 2: not zero, so rule 1 fills it, but even, so rule 2 leaves
        // a hole.
        EXPECT_EQ(*drawing.at(10, 10), rule == 1 ? 255 : 0);
        EXPECT_EQ(*drawing.at(3, 10), 255);
    }
    // With several brushes the winding number selects one.
    Drawing drawing(20, 20, 24, 3);
    const Block red{yglCreateSolidBrush({255, 0, 0, 255})}, blue{yglCreateSolidBrush({0, 0, 255, 255})};
    // Each box adds 1: outside is brush 0, null, and draws nothing; the ring is 1, red; the inner
    // box is 2, blue.
    const void* const brushes[] = {nullptr, red, blue};
    yglBeginShape(drawing.render, 1, kFillMulti, nullptr);
    yglSetBrushes(drawing.render, brushes, 3);
    yglUseBrush(drawing.render, 0, 1);
    drawing.box(2, 2, 18, 18);
    drawing.box(6, 6, 14.5, 14);
    yglEndShape(drawing.render);
    EXPECT_EQ(bytesAt(drawing, 3, 10), (Bytes{0, 0, 255}));
    EXPECT_EQ(bytesAt(drawing, 10, 10), (Bytes{255, 0, 0}));
    EXPECT_NEAR(drawing.at(14, 10)[0], 127, 1);
    EXPECT_NEAR(drawing.at(14, 10)[2], 127, 1);
}

TEST(PointInShape, TellsInsideFromOutside) {
    struct Case {
        const char* why;
        double x, y;
        uint32_t rule;
        int inside;
    };
    // At x = 2 the left side counts and the right one does not, so the sum isn't 0; at x = 18 both
    // count and cancel. For rows, a line includes its top and excludes its bottom.
    const Case cases[] = {{"left side belongs to it", 2, 10, 1, 1},
                          {"right side does not", 18, 10, 1, 0},
                          {"top belongs to it", 10, 2, 1, 1},
                          {"bottom does not", 10, 18, 1, 0},
                          {"ring", 3, 10, 2, 1},
                          {"hole", 10, 10, 2, 0},
                          {"no hole", 10, 10, 1, 1},
                          {"far away", -500, 10, 1, 0}};
    const Block white{yglCreateSolidBrush({255, 255, 255, 255})};
    for (const Case& c : cases) {
        Drawing drawing(8, 8, 8, 1);  // the shape may lie outside
        const _GPOINT point = {q15(c.x), q15(c.y)};
        const _RENDERPARAM param = {1, &point};
        yglBeginShape(drawing.render, c.rule, kFillMono, &param);
        yglSetBrush(drawing.render, white);
        drawing.box(2, 2, 18, 18);
        drawing.box(6, 6, 14, 14);
        EXPECT_EQ(yglEndShape(drawing.render), c.inside) << c.why;
        EXPECT_EQ(*drawing.at(4, 4), 0) << "nothing is drawn";
    }
    _GPEN pen = {q15(2), {255, 255, 255, 255}, 0, 1, q15(2), 0, 0, nullptr};
    const Block block{yglCreatePen(&pen)};
    // A stroke 2 wide along the side at 2 covers 1 to 3. Without a brush the inside doesn't count,
    // so 4 is out.
    for (const auto& [x, inside] : {std::pair{1.5, 1}, {0.5, 0}, {2.5, 1}, {4., 0}}) {
        Drawing drawing(8, 8, 8, 1);
        const _GPOINT point = {q15(x), q15(10)};
        const _RENDERPARAM param = {1, &point};
        yglBeginShape(drawing.render, 1, kFillMono, &param);
        yglSetPen(drawing.render, static_cast<const _GPEN*>(block.object));
        drawing.box(2, 2, 18, 18);
        EXPECT_EQ(yglEndShape(drawing.render), inside) << x;
    }
}

TEST(Gradients, SpreadTheirColours) {
    const _GGRADIENT stops[] = {{0, {0, 0, 0, 255}}, {255, {255, 255, 255, 255}}};
    // One step of the ramp for each pixel, with its middle on column 128.
    const GMatrix across{q15(5100 / 32768.), 0, q15(128), 0, q15(1), 0};
    struct Case {
        const char* why;
        int type, spread, x, expected;
    };
    // Repeated, column 266 becomes 266 - 256 = 10; reflected, 280 lies 24.5 past the end at 255.5
    // and mirrors back to 231. From the centre the ramp takes half the width, so 5 columns away is
    // step 10.
    const Case cases[] = {
        {"middle", 2, 1, 128, 128},         {"up by one", 2, 1, 137, 137},  {"before", 2, 1, 0, 0},
        {"after, padded", 2, 1, 280, 255},  {"repeated", 2, 3, 266, 10},    {"reflected", 2, 2, 280, 231},
        {"from the centre", 3, 1, 133, 10}, {"at the centre", 3, 1, 128, 0}};
    for (const Case& c : cases) {
        Drawing drawing(300, 2, 8, 1);
        const Block brush{yglCreateGradientBrush(c.type, 2, stops, c.spread, q15(128), 0, &across, nullptr)};
        drawing.fill(brush, 0, 0, 300, 2);
        EXPECT_NEAR(*drawing.at(c.x, 0), c.expected, 2) << c.why;
    }
    // No place on the ramp: black, or nothing to see.
    const _GGRADIENT clear[] = {{0, {0, 0, 0, 0}}, {255, {255, 255, 255, 255}}};
    const GMatrix flat{0, 0, 0, 0, 0, 0};
    // The two ramps differ in the alpha of their first stop: the opaque one paints black over the
    // 200, the clear one leaves it.
    for (const _GGRADIENT* ramp : {stops, clear}) {
        Drawing drawing(4, 4, 8, 1);
        std::fill_n(drawing.at(0, 0), 16, uint8_t{200});
        const Block brush{yglCreateGradientBrush(2, 2, ramp, 1, 0, 0, &flat, nullptr)};
        drawing.fill(brush, 0, 0, 4, 4);
        EXPECT_EQ(*drawing.at(2, 2), ramp == stops ? 0 : 200);
    }
}

TEST(BitmapBrushes, TileOrStretch) {
    const uint8_t pixels[] = {10, 200, 30, 90}, palette[] = {1, 1, 1, 7, 7, 7};
    const GMatrix scale{20 * 32768, 0, 0, 0, 20 * 32768, 0};
    // Type 4 repeats the 2 by 2 picture, so column 4 is column 0 again; type 5 holds the last
    // column, 200. Pixel (5, 5) is 90 both ways, being odd and also past the edge.
    for (const int type : {4, 5}) {
        const _GBITMAP bitmap = {8, 2, 2, 8, 2, pixels, nullptr, 0};
        const Block brush{yglCreateBmpBrush(type, &bitmap, nullptr, 0, &scale, nullptr)};
        Drawing drawing(8, 8, 8, 1);
        drawing.fill(brush, 0, 0, 8, 8);
        EXPECT_EQ(*drawing.at(0, 0), 10);
        EXPECT_NEAR(*drawing.at(1, 0), 200, 2);
        EXPECT_NEAR(*drawing.at(4, 0), type == 4 ? 10 : 200, 3);
        EXPECT_NEAR(*drawing.at(5, 5), 90, 4);
    }
    const _GBITMAP beyond = {24, 2, 2, 8, 2, pixels, palette, 2};
    const Block brush{yglCreateBmpBrush(5, &beyond, nullptr, 0, &scale, nullptr)};
    Drawing drawing(8, 8, 8, 1);
    drawing.fill(brush, 0, 0, 8, 8);
    EXPECT_EQ(*drawing.at(5, 5), 0) << "colours that the palette doesn't have";
}

TEST(Arcs, LieOnTheirEllipse) {
    struct Case {
        double rx, ry, degrees;
        bool large, sweep;
    };
    const _GPOINT from = {q15(10), q15(20)}, to = {q15(40), q15(35)};
    for (const Case& c : {Case{30, 30, 0, false, true},
                          {30, 30, 0, true, false},
                          {40, 25, 30, true, true},
                          {40, 25, -60, false, false},
                          {5, 5, 0, false, true}}) {
        const GArc arc = {q15(c.rx), q15(c.ry), q15(c.degrees), c.large, c.sweep};
        _GPOINT points[kArcPoints];
        const int count = yglArcToBezier(points, from, arc, to);
        const _GPOINT centre = yglGetEllipseCenter(from, arc, to);
        EXPECT_EQ(points[0], from);
        EXPECT_EQ(points[count - 1], to);
        EXPECT_EQ(count > 9, c.large) << "the longer way takes more than four curves";
        // Radii too small to span the ends are enlarged. The ends lie 30 and 15 apart, so half
        // their distance, about 16.77, replaces the 5.
        const double angle = c.degrees * 3.14159265358979 / 180, grown = c.rx == 5 ? std::hypot(15, 7.5) / 5 : 1;
        double turned = 0;
        // Even indices lie on the curve, odd ones are controls. Turned back by the angle and
        // divided by the radii, a point must land on the unit circle. The cross products sum to a
        // positive number when the arc runs clockwise on screen.
        for (int i = 0; i < count; i += 2) {
            const double x = (points[i].x - centre.x) / 32768., y = (points[i].y - centre.y) / 32768.;
            const double u = (x * std::cos(angle) + y * std::sin(angle)) / c.rx / grown;
            const double v = (y * std::cos(angle) - x * std::sin(angle)) / c.ry / grown;
            EXPECT_NEAR(u * u + v * v, 1, 0.001);
            if (i) turned += (points[i - 2].x - centre.x) / 32768. * y - (points[i - 2].y - centre.y) / 32768. * x;
        }
        EXPECT_EQ(turned > 0, c.sweep);
    }
}

TEST(Splines, KnowTheirLength) {
    const _GPOINT points[] = {{0, 0}, {q15(3), q15(4)}, {q15(3), q15(8)}, {q15(7), q15(8)}};
    _GPOINT at, tangent;
    const uint8_t line[] = {1, 2, 7}, closed[] = {1, 2, 2, 5}, curve[] = {1, 3}, headless[] = {2, 1};
    spline* one = bcpCurveCreate(points, 2, line, 3);
    ASSERT_TRUE(one);
    EXPECT_EQ(bcpCurveGetLength(one), q15(5));
    // Halfway is 2.5 along the direction (0.6, 0.8). The tangent is cut to 19660, 26214, and 2.5
    // times these gives 49150, 65535 rather than 49152, 65536.
    EXPECT_EQ(bcpCurveGetPointInfo(one, at, tangent, 16384), 1);
    EXPECT_EQ(tangent, (_GPOINT{19660, 26214}));
    EXPECT_EQ(at, (_GPOINT{49150, 65535}));
    EXPECT_EQ(bcpCurveGetPointInfo(one, at, tangent, 32769), 0);
    bcpCurveDestroy(one);

    one = bcpCurveCreate(points, 3, closed, 4);
    // Code 5 closes the path, so the way back from (3, 8) to the start counts too.
    EXPECT_NEAR(bcpCurveGetLength(one) / 32768., 5 + 4 + std::hypot(3, 8), 0.001);
    bcpCurveDestroy(one);

    one = bcpCurveCreate(points, 4, curve, 2);
    ASSERT_TRUE(one);
    EXPECT_EQ(bcpCurveGetPointInfo(one, at, tangent, 32768), 1);
    EXPECT_NEAR(at.x, q15(7), 4);
    EXPECT_NEAR(tangent.x, 32768, 4);
    bcpCurveDestroy(one);

    // A path that begins with code 2 has no starting point. Code 3 takes three points after the
    // first, so four are needed.
    EXPECT_FALSE(bcpCurveCreate(points, 4, headless, 2));
    EXPECT_FALSE(bcpCurveCreate(points, 3, curve, 2)) << "a point is missing";
}
