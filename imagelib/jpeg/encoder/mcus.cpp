/*
 * Carries MCUs from the caller's data into the entropy-coded part of a file. encodeBand takes rows
 * of MCUs and writeMcus a run that starts at the next MCU; both pick a path by the kind of input
 * and let forEachMcu call an encoder for each MCU. Samples and RGB pass through SampleMcus, which
 * transforms and quantises them, while coefficients and a decoder's MCUs pass through
 * encodeForeignBlock. Position, predictors and restart count live in JpgEncState, so a call goes
 * on where the last one ended, and MCUs have to come in file order.
 */
#include <algorithm>

#include "imagelib/jpeg/encoder/rgb.h"
#include "imagelib/jpeg/encoder/state.h"

// From planes, pixels, coefficients or an open photo to entropy-coded MCUs.

namespace jpeg {

namespace {

// Where an MCU lies in the caller's planes. They begin with the run's first MCU, and further rows at the left.
struct Place {
    int32_t x, y;
};

// Goes over the next MCUs in file order.
template <class Encode>
JpgResult forEachMcu(JpgEncState& state, int64_t count, const JpgProgress& progress, Encode encode) {
    // With 8 MCUs per row, a run from column 5 gives places 0, 1 and 2; then left becomes 0 and
    // the next row starts at place 0 again.
    const int32_t top = state.row;
    int32_t left = state.column;
    for (; count > 0; --count) {
        // The entry is taken before a due restart marker, so it holds the position and predictors
        // that the previous MCU left.
        if (state.index.wants(state.column, state.row))
            state.index.record(state.column, state.row, state.writer.position(), state.predictors);
        // The count is tested before the MCU, so no marker lands behind a run's last one. With an
        // interval of 4, a marker sets it to 4, four MCUs bring it to 0, and the next MCU writes a
        // marker first.
        if (state.restartInterval) {
            if (state.restartsToGo == 0) {
                writeRestart(state);
                state.restartsToGo = state.restartInterval;
            }
            --state.restartsToGo;
        }
        // On failure column and row still name this MCU, for they move on further down.
        if (const JpgResult result = encode(Place{state.column - left, state.row - top}); result != kJpgOk)
            return result;
        if (++state.column < state.mcusPerRow) continue;
        state.column = left = 0;
        ++state.row;
        if (const JpgResult result = state.writer.result(); result != kJpgOk) return result;
        // The row is counted already: 3 of 8 rows give 300 / 8 = 37. A stop therefore leaves the
        // state at the start of a row.
        if (progress.callback && progress.callback(100 * state.row / state.mcuRows, progress.user)) return kJpgStopped;
    }
    return state.writer.result();
}

// Planes of which only a part holds the picture.
class SampleMcus {
public:
    SampleMcus(JpgEncState& state, bool withPreview)
        : m_state(state),
          m_layout(state.layout),
          m_brightness(brightnessOf(state.quality)),
          m_withPreview(withPreview && state.preview.scale >= 0) {
        for (int i = 0; i < m_layout.componentCount; ++i) {
            m_parts[i].codes = state.codesOf(i);
            // With complete tables encodeBlock can leave out the check of each block's values.
            m_parts[i].known = m_parts[i].codes.dc->complete && m_parts[i].codes.ac->complete;
            m_parts[i].scale = &state.quantScale[m_layout.components[i].quantTable];
        }
    }
    void setPlane(int component, const PlaneView& plane) { m_parts[component].plane = plane; }
    // How much of the planes is there, in pixels of the picture.
    void setSize(int32_t width, int32_t height) {
        // Rounds up, so that a partly covered sample counts as there: 17 pixels at h 1 of hMax 2
        // give 9 samples.
        for (int i = 0; i < m_layout.componentCount; ++i) {
            m_parts[i].width = ceilDivide(width * m_layout.components[i].h, m_layout.hMax);
            m_parts[i].height = ceilDivide(height * m_layout.components[i].v, m_layout.vMax);
        }
    }

    // The place is in MCUs from the start of the planes. Blocks are coded in the order in which
    // collect lists them, since the predictors depend on it.
    JpgResult encode(int32_t column, int32_t row) {
        collect(column, row);
        alignas(32) int16_t blocks[2][64];
        for (int i = 0; i < m_layout.mcuBlocks; i += 2) {
            m_transform(blocks, m_sources + i);
            // With an odd number of blocks the last pair's second one is a repeat, and the test on
            // i + k keeps it out of the file.
            for (int k = 0; k < 2 && i + k < m_layout.mcuBlocks; ++k)
                if (const JpgResult result = encodeBlock(m_blocks[i + k], blocks[k]); result != kJpgOk) return result;
        }
        return kJpgOk;
    }

private:
    struct Part {
        PlaneView plane;
        int32_t width, height;
        BlockCodes codes;
        bool known;  // the tables have codes for everything that samples can give
        const QuantScale* scale;
    };
    struct Block {
        int component;
        int32_t x, y;
    };

    // Finds the MCU's samples.
    void collect(int32_t column, int32_t row) {
        int count = 0;
        for (int i = 0; i < m_layout.componentCount; ++i) {
            const EncComponent& component = m_layout.components[i];
            const Part& part = m_parts[i];
            const int32_t left = column * component.h * 8, top = row * component.v * 8;
            // Blocks go row by row within a component: h 2 and v 2 give (0, 0), (8, 0), (0, 8) and
            // (8, 8) for the first MCU.
            for (int32_t y = top; y < top + component.v * 8; y += 8)
                for (int32_t x = left; x < left + component.h * 8; x += 8, ++count) {
                    m_blocks[count] = {i, x, y};
                    const uint8_t* from = part.plane.start + part.plane.pitch * y + ptrdiff_t{part.plane.step} * x;
                    // A block wholly inside a plane with adjoining samples is read in place. With
                    // a width of 20 the block at x 16 would need 24 columns, so it is gathered
                    // from the 4 that are there.
                    if (part.plane.step == 1 && x + 8 <= part.width && y + 8 <= part.height) {
                        m_sources[count] = {from, part.plane.pitch, part.scale};
                        continue;
                    }
                    gather(m_gathered[count], part, from, part.width - x, part.height - y);
                    m_sources[count] = {m_gathered[count], 8, part.scale};
                }
        }
        // Blocks are transformed in pairs.
        if (count % 2) m_sources[count] = m_sources[count - 1];
    }

    JpgResult encodeBlock(const Block& place, int16_t* block) {
        const Part& part = m_parts[place.component];
        // Pictures come back a little brighter, as much as their quality says.
        block[0] = static_cast<int16_t>((block[0] & ~1) + m_brightness);

        int16_t& predictor = m_state.predictors[place.component];
        if (!part.known && !canEncode(block, part.codes, predictor)) return kJpgBadEntropyData;
        // The qualifier is needed, as the member of the same name hides the free function.
        const int last = jpeg::encodeBlock(m_state.writer, block, part.codes, predictor);
        // keepForJoining notes the writer's position, so it comes after the block is written. It
        // also copies the block, so it comes before previewBlock, which empties it.
        if (m_state.strip.blocksToCome) keepForJoining(m_state, block);
        if (m_withPreview) previewBlock(m_state, place.component, place.x, place.y, block, last);
        return kJpgOk;
    }

    // Behind the picture's edge its last samples go on; blocks wholly outside are grey.
    static void gather(uint8_t to[64], const Part& part, const uint8_t* from, int32_t columns, int32_t rows) {
        // Without this the clamped indices below would become negative.
        if (columns <= 0 || rows <= 0) {
            std::fill_n(to, 64, uint8_t{128});
            return;
        }
        for (int32_t y = 0; y < 8; ++y)
            for (int32_t x = 0; x < 8; ++x)
                to[y * 8 + x] = from[part.plane.pitch * std::min(y, rows - 1) +
                                     ptrdiff_t{part.plane.step} * std::min(x, columns - 1)];
    }

    JpgEncState& m_state;
    const Layout& m_layout;
    const int m_brightness;
    const bool m_withPreview;
    const ForwardDct m_transform = forwardDct();
    Part m_parts[kMaxComponents] = {};
    Block m_blocks[kMostMcuBlocks];
    SampleBlock m_sources[kMostMcuBlocks];
    // One buffer per block, because m_sources points into them until the whole MCU is transformed.
    uint8_t m_gathered[kMostMcuBlocks][64];
};

JpgResult encodeSamples(JpgEncState& state, uint8_t* const planes[3], const int32_t pitches[3], int32_t firstLine,
                        int32_t lines, int64_t mcus) {
    SampleMcus samples(state, true);
    for (int i = 0; i < state.layout.componentCount; ++i)
        samples.setPlane(i, viewOf(*state.format, state.layout, i, planes, pitches, firstLine));
    samples.setSize(state.width, lines);
    const JpgResult result =
        forEachMcu(state, mcus, state.progress, [&](Place place) { return samples.encode(place.x, place.y); });
    // Rows move on only now, as the band's blocks are placed relative to its first line.
    if (state.preview.scale >= 0) endPreviewBand(state, lines);
    return result;
}

// A run whose first row may begin in the middle of the picture.
JpgResult encodeSampleRun(JpgEncState& state, uint8_t* const planes[3], const int32_t pitches[3], int64_t mcus) {
    SampleMcus samples(state, false);
    for (int i = 0; i < state.layout.componentCount; ++i)
        samples.setPlane(i, viewOf(*state.format, state.layout, i, planes, pitches, 0));
    const int32_t lines = state.height - 8 * state.layout.vMax * state.row;
    return forEachMcu(state, mcus, {}, [&](Place place) {
        // The width counts from the MCU at which this row of the planes begins. With hMax 2 and a
        // width of 100, a run from column 3 has 100 - 48 = 52 pixels in its first row and 100 in
        // later ones.
        samples.setSize(state.width - 8 * state.layout.hMax * (state.column - place.x), lines);
        return samples.encode(place.x, place.y);
    });
}

JpgResult encodePixels(JpgEncState& state, uint8_t* const planes[3], const int32_t pitches[3], int32_t firstLine,
                       int32_t lines, int64_t mcus, const JpgProgress& progress) {
    const Layout& layout = state.layout;
    const int32_t mcuWidth = 8 * layout.hMax, mcuHeight = 8 * layout.vMax;
    McuSamples converted;
    SampleMcus samples(state, false);
    for (int i = 0; i < layout.componentCount; ++i)
        samples.setPlane(i, {converted.component[i], ptrdiff_t{8} * layout.components[i].h, 1, false});
    const RgbConverter converter(state.param.format, layout, planes, pitches, firstLine);
    return forEachMcu(state, mcus, progress, [&](Place place) {
        // The column counts from the picture's left edge, place.y from the first line given. At a
        // width of 100 and MCUs of 16, column 6 has 4 pixels left.
        const int32_t width = std::min(mcuWidth, state.width - state.column * mcuWidth);
        const int32_t height = std::min(mcuHeight, lines - place.y * mcuHeight);
        const JpgSize filled = converter.convert(converted, place.x * mcuWidth, place.y * mcuHeight, {width, height});
        samples.setSize(filled.width, filled.height);
        return samples.encode(0, 0);
    });
}

// Reads one MCU without gaps: the components in order, h * v blocks of each, 64 values a block.
JpgResult encodeBlocks(JpgEncState& state, const int16_t* blocks) {
    for (int i = 0; i < state.layout.componentCount; ++i) {
        const EncComponent& component = state.layout.components[i];
        for (int k = 0; k < component.h * component.v; ++k, blocks += 64)
            if (const JpgResult result = encodeForeignBlock(state, i, blocks); result != kJpgOk) return result;
    }
    return kJpgOk;
}

// The pitch counts values.
JpgResult encodeCoefficients(JpgEncState& state, const uint8_t* plane, ptrdiff_t pitch, int64_t mcus,
                             const JpgProgress& progress) {
    const auto* start = reinterpret_cast<const int16_t*>(plane);
    const ptrdiff_t mcuSize = ptrdiff_t{64} * state.layout.mcuBlocks;
    return forEachMcu(state, mcus, progress,
                      [&](Place place) { return encodeBlocks(state, start + pitch * place.y + mcuSize * place.x); });
}

bool sameBlocks(const Layout& layout, const Frame& frame) {
    if (layout.componentCount != frame.componentCount) return false;
    for (int i = 0; i < frame.componentCount; ++i)
        if (layout.components[i].h != frame.components[i].h || layout.components[i].v != frame.components[i].v)
            return false;
    return true;
}

JpgResult encodeStream(JpgEncState& state, JpgDecoder* decoder, int64_t mcus) {
    // The buffer is filled by the decoder's layout and read by the encoder's, so both must split
    // an MCU alike.
    if (!decoder || !sameBlocks(state.layout, frameOf(*decoder))) return kJpgBadArgument;
    int16_t blocks[kMostMcuBlocks * 64];
    return forEachMcu(state, mcus, {}, [&](Place) {
        const JpgResult result = readNextMcu(*decoder, blocks);
        return result == kJpgOk ? encodeBlocks(state, blocks) : result;
    });
}

}  // namespace

JpgResult encodeForeignBlock(JpgEncState& state, int component, const int16_t* from) {
    alignas(32) int16_t block[64];
    std::copy_n(from, 64, block);
    const BlockCodes codes = state.codesOf(component);
    int16_t& predictor = state.predictors[component];
    // Checked before the block's first bit is written, so a refused block leaves nothing in the
    // file.
    if (!canEncode(block, codes, predictor)) return kJpgBadEntropyData;
    encodeBlock(state.writer, block, codes, predictor);
    if (state.strip.blocksToCome) keepForJoining(state, block);
    return kJpgOk;
}

JpgResult encodeBand(JpgEncState& state, uint8_t* const planes[3], const int32_t pitches[3], int32_t firstLine,
                     int32_t lines) {
    // Of a partial band the rest of the last MCUs was made up.
    if (state.finished || state.bandWasPartial || state.column != 0) return kJpgBadData;
    if (state.growing) {
        // Subtracting keeps the sum from overflowing. At a height of 65000, 535 more lines are
        // taken and 536 refused.
        if (lines > kLargestSide - state.height) return kJpgBadArgument;
        state.height += lines;
        state.mcuRows = ceilDivide(state.height, 8 * state.layout.vMax);
    }
    // Coefficients for a fixed height come as one band, whatever `lines` says.
    const bool wantsAll = state.format->kind == kJpgMcuCoefficients && !state.growing;
    const int32_t mcuHeight = 8 * state.layout.vMax;
    const int32_t linesLeft = state.height - state.row * mcuHeight;
    if (linesLeft < 1) return kJpgOk;
    if (wantsAll || lines > linesLeft) lines = linesLeft;
    writeHeader(state);
    // With MCUs of 16 lines and 100 lines left, a band of 40 is partial and bars further ones,
    // while 32 is not. A band of 100 isn't partial either, because it reaches the end, unless the
    // picture is growing.
    state.bandWasPartial = lines % mcuHeight != 0 && (state.growing || lines < linesLeft);
    const int64_t mcus = int64_t{ceilDivide(lines, mcuHeight)} * state.mcusPerRow;

    JpgResult result;
    switch (state.format->kind) {
        case kJpgMcuSamples:
            result = encodeSamples(state, planes, pitches, firstLine, lines, mcus);
            break;
        case kJpgMcuRgb:
            result = encodePixels(state, planes, pitches, firstLine, lines, mcus, state.progress);
            break;
        case kJpgMcuCoefficients:
            result = encodeCoefficients(state, planes[0] + ptrdiff_t{pitches[0]} * firstLine, pitches[0] / 2, mcus,
                                        state.progress);
            break;
        default:
            return kJpgUnsupported;
    }
    // A nonzero answer still counts as a stop here, though the band is written by then.
    if (result == kJpgOk && state.progress.callback && state.progress.callback(100, state.progress.user))
        return kJpgStopped;
    return result;
}

JpgResult writeMcus(JpgEncState& state, JpgEncWriteParam& run) {
    writeHeader(state);
    // The caller names the MCU it means to go on with, and a mismatch is refused before anything
    // is encoded.
    if (state.finished || run.column != state.column || run.row != state.row) return kJpgBadData;
    // With 5 rows of 10 MCUs, row 2 and column 3 leave 3 * 10 - 3 = 27.
    const int64_t left = int64_t{state.mcuRows - state.row} * state.mcusPerRow - state.column;
    if (run.count < 0 || run.count > left) return kJpgBadArgument;
    // Stands before the checks of the planes, which a stream doesn't need.
    if (run.kind == kJpgMcuStream) return encodeStream(state, run.decoder, run.count);
    if (!run.planes || !run.planes->planes || !run.planes->pitches) return kJpgBadArgument;
    uint8_t* const* planes = run.planes->planes;
    const int32_t* pitches = run.planes->pitches;
    const int planeCount = run.kind == kJpgMcuSamples && !state.format->packed ? state.layout.componentCount : 1;
    if (std::find(planes, planes + planeCount, nullptr) != planes + planeCount) return kJpgBadArgument;
    switch (run.kind) {
        case kJpgMcuCoefficients:
            // The pitch is passed on undivided, so it counts values here, not bytes as in
            // encodeBand.
            return encodeCoefficients(state, planes[0], pitches[0], run.count, {});
        case kJpgMcuSamples:
            if (state.format->kind != kJpgMcuSamples) return kJpgUnsupported;
            return encodeSampleRun(state, planes, pitches, run.count);
        case kJpgMcuRgb:
            if (state.param.format != kJpgEncRgb565) return kJpgUnsupported;
            // Lines count from the run's first row to the picture's end: a height of 100, vMax 2
            // and row 3 leave 100 - 48 = 52.
            return encodePixels(state, planes, pitches, 0, state.height - 8 * state.layout.vMax * state.row, run.count,
                                {});
        default:
            return kJpgBadArgument;
    }
}

}  // namespace jpeg
