/*
 * Writes the markers and tables before, between and after the entropy-coded data, all through the
 * writer in the shared encoder state. writeHeader() puts out everything up to the scan header
 * once, and writeRestart() separates stretches of MCUs. finishFile() ends the file and, for a
 * picture that was growing, has patchSize() go back to the place that writeFrame() noted and store
 * the final size there.
 */
#include <algorithm>

#include "imagelib/jpeg/encoder/state.h"
#include "imagelib/jpeg/tables.h"
#include "platform/bytes.h"

// The segments around the entropy-coded data. JPEG, B.2.

namespace jpeg {

namespace {

bool hasLargeQuantisers(const uint16_t quant[64]) {
    return std::any_of(quant, quant + 64, [](uint16_t q) { return q > 255; });
}

void writeJfif(BitWriter& writer) {
    constexpr uint8_t kSegment[] = {0xFF, 0xE0, 0, 16, 'J', 'F', 'I', 'F', 0, 1, 1, 0, 0, 1, 0, 1, 0, 0};
    writer.bytes(kSegment, sizeof kSegment);
}

void writeQuant(BitWriter& writer, const uint16_t quant[64], int table) {
    const bool wide = hasLargeQuantisers(quant);
    writer.marker(0xDB);
    // The length counts itself, the table byte and 64 quantisers: 2 + 1 + 64 = 67, or 2 + 1 + 128
    // = 131 with two bytes each. They go out in zigzag order, while the array is in natural order.
    writer.word(wide ? 131 : 67);
    writer.byte(wide << 4 | table);
    for (int k = 0; k < 64; ++k)
        if (wide)
            writer.word(quant[kNaturalOrder[k]]);
        else
            writer.byte(quant[kNaturalOrder[k]]);
}

void writeFrame(JpgEncState& state) {
    const Layout& layout = state.layout;
    BitWriter& writer = state.writer;
    // A baseline file has two Huffman tables of each kind, and quantisers of one byte.
    bool baseline = true;
    for (int i = 0; i < layout.componentCount; ++i) {
        const EncComponent& component = layout.components[i];
        baseline &= component.dcTable < 2 && component.acTable < 2;
        baseline &= !hasLargeQuantisers(state.quant[component.quantTable]);
    }
    writer.marker(baseline ? 0xC0 : 0xC1);
    writer.word(8 + 3 * layout.componentCount);
    writer.byte(8);
    // Taken right before height and width, in bytes since position() counts bits. patchSize()
    // overwrites these four bytes, so the two words must stay together in this order.
    state.heightPlace = writer.position() / 8;
    writer.word(state.height);
    writer.word(state.width);
    writer.byte(layout.componentCount);
    for (int i = 0; i < layout.componentCount; ++i) {
        const EncComponent& component = layout.components[i];
        writer.byte(component.id);
        writer.byte(component.h << 4 | component.v);
        writer.byte(component.quantTable);
    }
}

void writeHuffman(BitWriter& writer, const HuffmanSpec& spec, int table) {
    int symbols = 0;
    for (const uint8_t count : spec.counts) symbols += count;
    writer.marker(0xC4);
    // Two bytes of length, one for the table and 16 counts, then the symbols: a table with 12
    // symbols gives 31.
    writer.word(19 + symbols);
    writer.byte(table);
    writer.bytes(spec.counts, sizeof spec.counts);
    writer.bytes(spec.symbols, static_cast<size_t>(symbols));
}

void writeHuffmanTables(JpgEncState& state) {
    bool dcDone[4] = {}, acDone[4] = {};
    for (int i = 0; i < state.layout.componentCount; ++i) {
        const EncComponent& component = state.layout.components[i];
        const int dc = component.dcTable, ac = component.acTable;
        // The exchange returns the old flag, so a table shared by Cb and Cr is written once. The
        // 0x10 in the next line marks AC tables.
        if (!std::exchange(dcDone[dc], true)) writeHuffman(state.writer, state.dc[dc], dc);
        if (!std::exchange(acDone[ac], true)) writeHuffman(state.writer, state.ac[ac], 0x10 | ac);
    }
}

void writeScan(BitWriter& writer, const Layout& layout) {
    writer.marker(0xDA);
    writer.word(6 + 2 * layout.componentCount);
    writer.byte(layout.componentCount);
    for (int i = 0; i < layout.componentCount; ++i) {
        const EncComponent& component = layout.components[i];
        writer.byte(component.id);
        writer.byte(component.dcTable << 4 | component.acTable);
    }
    // All coefficients from 0 to 63 at full precision, as a sequential scan requires.
    constexpr uint8_t kAllAtOnce[] = {0, 63, 0};
    writer.bytes(kAllAtOnce, sizeof kAllAtOnce);
}

}  // namespace

void writeHeader(JpgEncState& state) {
    // Set at once, so later calls do nothing and callers needn't check whether the header is out.
    if (std::exchange(state.headerWritten, true)) return;
    BitWriter& writer = state.writer;
    writer.marker(0xD8);
    // The caller's header takes the place of the JFIF segment. An RGB file without one gets
    // neither.
    if (state.userHeaderSize)
        writer.bytes(state.userHeader, state.userHeaderSize);
    else if (!state.layout.rgb)  // JFIF means Y, Cb and Cr
        writeJfif(writer);
    bool done[4] = {};
    for (int i = 0; i < state.layout.componentCount; ++i) {
        const int table = state.layout.components[i].quantTable;
        if (!std::exchange(done[table], true)) writeQuant(writer, state.quant[table], table);
    }
    writeFrame(state);
    writeHuffmanTables(state);
    if (state.restartInterval) {
        writer.marker(0xDD);
        writer.word(4);
        writer.word(static_cast<int>(state.restartInterval));
    }
    state.restartsToGo = state.restartInterval;
    writeScan(writer, state.layout);
}

// The marker has to start on a whole byte, and its number runs from 0 to 7 and round again.
// Decoders start their DC prediction from 0 after it, so the predictors here must be cleared too.
void writeRestart(JpgEncState& state) {
    state.writer.align();
    state.writer.marker(0xD0 + state.nextRestart);
    state.nextRestart = (state.nextRestart + 1) % 8;
    std::fill_n(state.predictors, kMaxComponents, int16_t{0});
}

JpgResult finishFile(JpgEncState& state) {
    if (state.finished) return kJpgOk;
    // Taken before aligning, which may add bits: this is where the entropy-coded data really ends.
    const uint64_t end = state.writer.position();
    state.writer.align();
    state.writer.marker(0xD9);
    if (state.strip.on) writeStripState(state, end);
    // What is buffered has to reach the stream before patchSize() moves its position. A failure
    // here or below leaves the file unfinished in the state.
    if (const JpgResult result = state.writer.flush(); result != kJpgOk) return result;
    if (state.growing)
        if (const JpgResult result = patchSize(state, state.width, state.height); result != kJpgOk) return result;
    if (!state.writer.stream().flush()) return kJpgShortWrite;
    state.finished = true;
    return kJpgOk;
}

JpgResult patchSize(JpgEncState& state, int32_t width, int32_t height) {
    const Stream& stream = state.writer.stream();
    // Kept so that the stream stands at the end again afterwards.
    const uint32_t place = stream.tell();
    // The origin is added because the picture need not begin at the start of the stream. Seeking
    // takes a signed 32-bit offset, hence the limit in the next line.
    const uint64_t target = state.writer.origin() + state.heightPlace;
    if (target > INT32_MAX || !stream.seek(kFromStart, static_cast<int32_t>(target))) return kJpgBadData;
    uint8_t size[4];
    storeBig16(size, static_cast<uint16_t>(height));
    storeBig16(size + 2, static_cast<uint16_t>(width));
    const bool written = stream.write(size, sizeof size) == sizeof size;
    // The way back comes first in the condition, so the position is restored even when the write
    // fell short.
    return stream.seek(kFromStart, static_cast<int32_t>(place)) && written ? kJpgOk : kJpgBadData;
}

}  // namespace jpeg
