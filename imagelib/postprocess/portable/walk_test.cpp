/*
 * Checks the routines that select() picks against a slow walk over the same plan. The test draws
 * formats, sizes and settings from a seeded generator, lets planStage() make a plan of them, runs
 * the selected routine, then sends PlainWalk through the same runStage() call and asks for equal
 * pictures. The walk goes block by block, and for a pixel it finds the source position, samples,
 * converts and stores where turning and mirroring lead. The last chroma read and the error left
 * over from the RGB sums outlive a pixel, so the order of the visits is part of the result.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>

#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/portable/portable.h"
#include "imagelib/postprocess/runner.h"
#include "testing/guarded_picture.h"

// The plan's description of a walk, followed to the letter: one pixel after the other, without any thought of speed.

namespace postprocess::portable {
namespace {

// Components are kept on a scale of 8 bits whatever the layout: red, green, blue or luma, cb, cr,
// depending on which side of converted() the pixel is. at() widens narrow fields and store()
// narrows them again.
struct Pixel {
    int component[3], alpha;
};

class PlainWalk {
public:
    PlainWalk(const StagePlan& plan, const Rect& band, const int32_t* dstPitch, const SourceBinding& source,
              uint8_t* const* dst)
        : m_plan(plan), m_band(band), m_source(source), m_dst(dst) {
        // target() multiplies differences of destination rows by this pitch, and under mirrorY
        // placeOf() has already turned those rows round. Without a transpose, one v further down
        // is a difference of -1, which times -dstPitch gives dstPitch again.
        for (int c = 0; c < 3; ++c) m_pitch[c] = plan.mirrorY ? -dstPitch[c] : dstPitch[c];
    }

    void run() {
        const BlockWalk& walk = m_plan.walk;
        for (int top = m_band.top; top < m_band.bottom; top += walk.height) {
            // Each row of blocks starts with about half of what rounding drops, so no error runs
            // on from the row above. A target field of 5 bits has a mask of 7 and starts at 3 <<
            // 20; one of 8 bits drops nothing and starts at 0.
            for (int c = 0; c < 3; ++c) m_carry[c] = dropped(c) >> 1 << 20;
            for (int left = m_band.left; left < m_band.right; left += walk.width)
                for (int i = 0; i < walk.count; ++i) visit(left, top, walk.pixels[i]);
        }
    }

private:
    struct Place {
        int64_t x, y;
    };

    void visit(int left, int top, const BlockWalk::Pixel& pixel) {
        const int scale = m_plan.walk.doubled ? 2 : 1;
        const int u = left + pixel.column * scale, v = top + pixel.row * scale;
        int64_t x = position(u, m_plan.dstOrgX, m_plan.srcOrgX, m_plan.stepX);
        int64_t y = position(v, m_plan.dstOrgY, m_plan.srcOrgY, m_plan.stepY);
        if (scale == 2) {
            // In a doubled walk only the block's corner goes through the scaling; inside the block
            // each pixel is exactly one source pixel further. One sampled colour then fills two by
            // two destination pixels, which is why u and v advance by scale.
            x = position(left, m_plan.dstOrgX, m_plan.srcOrgX, m_plan.stepX) + pixel.column * kOnePixel;
            y = position(top, m_plan.dstOrgY, m_plan.srcOrgY, m_plan.stepY) + pixel.row * kOnePixel;
        }
        const Rect& clip = m_plan.srcClip;
        // The upper limit is the last pixel itself, with no fraction. That keeps sampled() inside
        // the clip: at the limit fx is 0 and no right neighbour is read, and below it column + 1
        // is at most clip.right - 1.
        x = std::clamp(x, clip.left * kOnePixel, (clip.right - 1) * kOnePixel);
        y = std::clamp(y, clip.top * kOnePixel, (clip.bottom - 1) * kOnePixel);

        if (m_plan.samePixels) {
            std::memcpy(target(0, u, v), source(0, x >> 16, y >> 16), m_plan.src.step[0]);
            return;
        }
        Pixel colour = sampled(x, y);
        if (!m_plan.src.rgb()) {
            // Chroma is taken from the nearest sample even when luma is interpolated. Pixels that
            // do not read it reuse what an earlier visit left in m_chroma, so the order of
            // walk.pixels matters. Sources without three components get the neutral 128.
            for (int c = 1; c < 3 && pixel.readsChroma; ++c)
                m_chroma[c] = m_plan.src.components == 3 ? *source(c, x >> 16, y >> 16) : 128;
            colour.component[1] = m_chroma[1];
            colour.component[2] = m_chroma[2];
        }
        colour = converted(colour);
        for (int down = 0; down < scale; ++down)
            for (int right = 0; right < scale; ++right) store(u + right, v + down, colour, pixel.storesChroma);
    }

    int64_t position(int64_t pixel, int64_t dstOrg, int64_t srcOrg, int64_t step) const {
        // Positions have 16 bits of fraction. Bilinear sampling lines up pixel centres instead of
        // corners: at a step of 65536 the shift is 0, while at 131072 it is 131072 - 65536 - 32768
        // = 32768, so pixel 0 lies halfway between source pixels 0 and 1.
        return (pixel - dstOrg) * step + srcOrg * kOnePixel + (m_plan.bilinear ? step - (step >> 1) - 32768 : 0);
    }

    const uint8_t* source(int c, int64_t x, int64_t y) const {
        return moved(m_source.component[c],
                     floorDiv(y, m_plan.src.subY[c]) * m_source.pitch[c] + columnOffset(m_plan.src, c, x));
    }

    Pixel at(int64_t x, int64_t y) const {
        const PixelLayout& layout = m_plan.src;
        if (!layout.rgb()) return {{*source(0, x, y), 0, 0}, 0};
        uint32_t value = 0;
        std::memcpy(&value, source(0, x, y), layout.step[0]);
        Pixel pixel = {};
        // Fields move to the top of 8 bits and the low bits stay 0, so the 5-bit value 31 becomes
        // 248, not 255.
        for (int c = 0; c < 3; ++c)
            pixel.component[c] =
                static_cast<int>((value >> layout.field[c].position) & ((1u << layout.field[c].size) - 1))
                << (8 - layout.field[c].size);
        pixel.alpha = layout.alphaAt < 0 ? m_plan.alpha : static_cast<int>(value >> layout.alphaAt & 255);
        return pixel;
    }

    Pixel sampled(int64_t x, int64_t y) const {
        const int64_t column = x >> 16, row = y >> 16;
        if (!m_plan.bilinear) return at(column, row);
        const int64_t fx = x & 0xffff, fy = y & 0xffff, right = column + (fx != 0), below = row + (fy != 0);
        const Pixel a = at(column, row), b = at(right, row), c = at(column, below), d = at(right, below);
        const auto between = [&](int a, int b, int c, int d) {
            // The rows are blended first, then the column, and each step rounds down, also for
            // negative differences. Halfway from 10 to 9 gives 10 + (-32768 >> 16) = 9, and
            // halfway from 9 to 10 gives 9 too. Blending in another order could change the last
            // bit.
            const int64_t upper = a + ((b - a) * fx >> 16), lower = c + ((d - c) * fx >> 16);
            return static_cast<int>(upper + ((lower - upper) * fy >> 16));
        };
        Pixel pixel;
        for (int i = 0; i < 3; ++i)
            pixel.component[i] = between(a.component[i], b.component[i], c.component[i], d.component[i]);
        pixel.alpha = between(a.alpha, b.alpha, c.alpha, d.alpha);
        return pixel;
    }

    // Mask of the low bits lost when 8 bits are cut to the target's clipBits: 7 for 5 bits, 3 for
    // 6, 0 for 8.
    uint32_t dropped(int c) const { return (1u << (8 - m_plan.rgbTables.clipBits[c])) - 1; }

    Pixel converted(Pixel pixel) {
        int* const value = pixel.component;
        if (m_plan.kind == Kind::YuvToYuv && m_plan.mapsYuv) {
            value[0] = m_plan.yuvMap.luma[value[0]];
            for (int c = 1; c < 3; ++c) value[c] = m_plan.yuvMap.chroma[value[c]];
        } else if (m_plan.kind == Kind::YuvToRgb) {
            const RgbTables& tables = m_plan.rgbTables;
            const uint32_t luma = tables.y[value[0]], cb = tables.cb[value[1]], cr = tables.cr[value[2]];
            const uint32_t sums[3] = {luma + cr, luma + ((cb + cr) << 16), luma + cb};
            for (int c = 0; c < 3; ++c) {
                const uint32_t sum = sums[c] + (m_plan.walk.carriesError ? m_carry[c] : 0);
                // What the mask keeps of this sum, bits 20 to 22 for a 5-bit field, is added to
                // the same component of the next pixel visited. It is taken from the sum that
                // already holds the previous error, so that small errors add up until they show.
                m_carry[c] = sum & dropped(c) << 20;
                // The table yields a value of clipBits bits; shifting it back to 8 lets store()
                // treat it like any other component.
                value[c] = tables.clip[tables.clipStart[c] + (sum >> tables.clipShift[c])] << (8 - tables.clipBits[c]);
            }
        } else if (m_plan.kind == Kind::RgbToYuv) {
            const int r = value[0], g = value[1], b = value[2], row = formulaRow(m_plan.dst.standard);
            for (int c = 0; c < 3; ++c) {
                const YuvFormula& formula = kYuvFormulas[row].component[c];
                const YuvProduct& product = kYuvProducts[row].component[c];
                const int sum = formula.r * r + formula.g * g + formula.b * b + formula.round;
                value[c] = m_plan.walk.multiplies ? (product.r * r + product.g * g + product.b * b + product.bias) >> 14
                                                  : std::min<int>(sum, formula.max) >> formula.shift;
            }
        }
        return pixel;
    }

    Place placeOf(int64_t u, int64_t v) const {
        const Rect& frame = m_plan.dstFrame;
        // The axes are exchanged before mirroring, so mirrorX and mirrorY refer to the
        // destination. In a frame from 0 to 40, column 0 goes to 39.
        Place place = m_plan.transpose ? Place{v, u} : Place{u, v};
        if (m_plan.mirrorX) place.x = int64_t{frame.left} + frame.right - 1 - place.x;
        if (m_plan.mirrorY) place.y = int64_t{frame.top} + frame.bottom - 1 - place.y;
        return place;
    }

    uint8_t* target(int c, int64_t u, int64_t v) const {
        const PixelLayout& layout = m_plan.dst;
        // m_dst points at the place of the band's first pixel, so everything is counted from
        // there. Both rows are divided by the subsampling before they are subtracted: from row 1
        // to row 2 with subY 2 is one chroma row, though (2 - 1) / 2 would give 0.
        const Place first = placeOf(m_band.left, m_band.top), place = placeOf(u, v);
        return m_dst[c] + (floorDiv(place.y, layout.subY[c]) - floorDiv(first.y, layout.subY[c])) * m_pitch[c] +
               columnOffset(layout, c, place.x) - columnOffset(layout, c, first.x);
    }

    void store(int u, int v, const Pixel& pixel, bool storesChroma) const {
        const PixelLayout& layout = m_plan.dst;
        if (layout.rgb()) {
            uint32_t value = layout.alphaAt < 0 ? 0 : static_cast<uint32_t>(pixel.alpha) << layout.alphaAt;
            // at() leaves alpha at 0 for sources that are not RGB, so the plan's value replaces it
            // here.
            if (!m_plan.src.rgb() && layout.alphaAt >= 0) value = uint32_t{m_plan.alpha} << layout.alphaAt;
            for (int c = 0; c < 3; ++c)
                value |= static_cast<uint32_t>(pixel.component[c] >> (8 - layout.field[c].size))
                         << layout.field[c].position;
            std::memcpy(target(0, u, v), &value, layout.step[0]);
            return;
        }
        *target(0, u, v) = static_cast<uint8_t>(pixel.component[0]);
        for (int c = 1; c < layout.components && storesChroma; ++c)
            *target(c, u, v) = static_cast<uint8_t>(pixel.component[c]);
    }

    const StagePlan& m_plan;
    const Rect& m_band;
    const SourceBinding& m_source;
    uint8_t* const* m_dst;
    int64_t m_pitch[3];
    int m_chroma[3] = {};
    uint32_t m_carry[3] = {};
};

// Has the signature of a stage's routine, so that runStage() can call it like the selected one.
// The walk is built anew for each call and carries no chroma or error from one band to the next.
void walkPlainly(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                 const uint8_t* const*, const Stage* stage) {
    PlainWalk(stage->plan, *band, dstPitch, *source, dst).run();
}

TEST(Walk, StoresWhatItsDescriptionSays) {
    constexpr uint32_t kIds[] = {0x16001777, 0x37001777, 0x15000454, 0x15001444, 0x64000000, 0x50000811,
                                 0x50001a11, 0x50001801, 0x50003810, 0x50000800, 0x50001110, 0x50000410,
                                 0x50000200, 0x70000002, 0x70001003, 0x50001830};
    const char* count = std::getenv("ZEL_MUTATIONS");
    const int runs = count ? std::atoi(count) : 3000;
    int seen[6] = {};
    Stage stage = {};
    for (int run = 0; run < runs; ++run) {
        // The run number is the seed, so a reported run draws the same case again as long as the
        // order of the draws stays the same.
        std::mt19937 random(run);
        const auto any = [&](int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); };
        const uint32_t to = kIds[random() % std::size(kIds)], from = kIds[random() % std::size(kIds)];
        // Whole blocks on both axes; half of the time the same size, often twice the size.
        const int width = 4 * any(1, 12), height = 4 * any(1, 12), relation = any(0, 5);
        MPPParam param = {};
        param.rotate = any(0, 7), param.resample = any(1, 2), param.cpuLevel = any(0, 4), param.dither = any(0, 1);
        param.alpha = any(0, 255), param.srcOrgX = any(-2, 2) * 2, param.dstOrgX = any(-1, 1) * 4;
        if (any(0, 3) == 0) param.contrast = any(-128, 30);
        int sourceWidth = param.rotate & 1 ? height : width, sourceHeight = param.rotate & 1 ? width : height;
        if (relation == 4) sourceWidth /= 2, sourceHeight /= 2;
        if (relation == 5) sourceWidth = any(1, 70), sourceHeight = any(1, 70);

        stage.plan = {};
        int32_t fitAlign = 0;
        ASSERT_EQ(planStage({to, width, height, nullptr}, {from, sourceWidth, sourceHeight, nullptr}, param, any(1, 3),
                            fitAlign, stage.plan),
                  kOk);
        // Fixed loops have routines of their own and are not described by a walk. They count among
        // the runs but not in seen.
        if (isFixed(stage.plan.loop)) continue;
        ++seen[static_cast<int>(stage.plan.loop)];

        const Rect sourceArea = {param.srcOrgX, 0, param.srcOrgX + sourceWidth, sourceHeight};
        GuardedPicture source(from, sourceArea), fast(to, stage.plan.dstFrame), plain(to, stage.plan.dstFrame);
        source.fill(run);
        fast.clear(1);
        plain.clear(1);
        // The previous run left walkPlainly in stage.routine.run, so the routine has to be
        // selected again before the fast picture is made. Afterwards only run is exchanged: plan,
        // source and frame stay the same for both pictures.
        ASSERT_EQ(select(stage.plan, stage.routine), kOk);
        runStage(stage, {fast.plane, fast.pitch, source.plane, source.pitch}, stage.plan.dstFrame);
        stage.routine.run = walkPlainly;
        runStage(stage, {plain.plane, plain.pitch, source.plane, source.pitch}, stage.plan.dstFrame);
        ASSERT_TRUE(fast == plain) << "run " << run << std::hex << ": " << from << " to " << to << std::dec << ", loop "
                                   << static_cast<int>(stage.plan.loop) << ", rotate " << param.rotate << ", "
                                   << sourceWidth << 'x' << sourceHeight << " to " << width << 'x' << height;
    }
    for (const int loop : seen) EXPECT_GT(loop, runs / 300);  // every loop takes part
}

}  // namespace
}  // namespace postprocess::portable
