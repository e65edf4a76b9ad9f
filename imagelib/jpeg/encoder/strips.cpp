/*
 * Puts the entropy-coded data of one file behind that of another without decoding it as a whole.
 * writeStripState leaves the first MCU's coefficients, the last predictors and two bit positions
 * behind a file's end, and stripOf and stripAt read them back. append codes the second file's
 * first MCU anew, because its DC values depend on what stands before it, and copyBits shifts the
 * remaining bits into place. zjlJpgEncoderAttachStream builds the joined end in a stream of its
 * own and copies it over the first file once it is complete.
 */
#include "imagelib/jpeg/encoder/strips.h"

#include <algorithm>
#include <optional>

#include "imagelib/jpeg/decoder/decoder.h"
#include "imagelib/jpeg/encoder/state.h"
#include "platform/bytes.h"

using namespace jpeg;

namespace {

// Little-endian fields: the size at 0, the blocks at 4, the blocks still to come at 8, three
// predictors from 16, and the bit positions at 24 and 28.
constexpr uint32_t kHeader = 32;
constexpr uint32_t kBlockBytes = 128;

// The end of a file that can be joined. Its positions lie within its data.
struct Strip {
    const uint8_t* file;
    const uint8_t* firstMcu;
    uint32_t blocks;
    int16_t predictors[3];
    uint32_t behindFirstMcu, end;  // in bits

    void copyFirstMcu(int16_t* to) const {
        for (uint32_t i = 0; i < blocks * 64; ++i) to[i] = static_cast<int16_t>(loadLittle16(firstMcu + i * 2));
    }
};

std::optional<Strip> stripAt(const uint8_t* file, uint32_t stateOffset) {
    const uint8_t* state = file + stateOffset;
    Strip strip = {file, state + kHeader,          loadLittle32(state + 4),
                   {},   loadLittle32(state + 24), loadLittle32(state + 28)};
    // The product is made in 64 bits, so a huge block count can't wrap round to a fitting size.
    // The field at 8 is nonzero while the first MCU is incomplete, and such a state is refused.
    if (loadLittle32(state) != kHeader + uint64_t{kBlockBytes} * strip.blocks || loadLittle32(state + 8) != 0)
        return {};
    // The two bytes of the end marker stand before the state, so stateOffset must be at least 2.
    // An offset of 1000 lets the data reach bit 7984.
    const uint64_t dataEnd = (uint64_t{stateOffset} - 2) * 8;
    if (strip.behindFirstMcu == 0 || strip.behindFirstMcu > strip.end || strip.end > dataEnd) return {};
    for (int i = 0; i < 3; ++i) strip.predictors[i] = static_cast<int16_t>(loadLittle16(state + 16 + i * 2));
    return strip;
}

std::optional<Strip> stripOf(const uint8_t* file, uint32_t length) {
    if (length < kHeader + 6) return {};
    const uint32_t size = loadLittle32(file + length - 4);
    // With 6 blocks the state has 32 + 768 = 800 bytes, so in a file of 10000 it starts at 9196,
    // behind the end marker at 9194. The upper limit keeps offset at 2 or more.
    if (size < kHeader || size > length - 6) return {};
    const uint32_t offset = length - 4 - size;
    if (file[offset - 2] != 0xFF || file[offset - 1] != 0xD9 || loadLittle32(file + offset) != size) return {};
    return stripAt(file, offset);
}

// A file in memory, opened to see its headers.
class Photo {
public:
    Photo(const uint8_t* file, uint32_t length)
        : m_stream(MStreamOpenFromMemoryBlock(const_cast<uint8_t*>(file), length)) {
        JpgDecParam param = {};
        param.stream = m_stream;
        result = m_stream ? zjlJpgDecoderCreate(&decoder, &param) : kJpgNoMemory;
    }
    ~Photo() {
        // The decoder goes first, as it was opened on the stream.
        if (decoder) zjlJpgDecoderDestroy(decoder);
        MStreamClose(m_stream);
    }
    Photo(const Photo&) = delete;

    JpgDecoderHandle decoder = nullptr;
    JpgResult result;

private:
    MStreamHandle m_stream;
};

bool sameTable(const HuffmanSpec& a, const HuffmanSpec& b) {
    return std::equal(a.counts, a.counts + 16, b.counts) && std::equal(a.symbols, a.symbols + 256, b.symbols);
}

// Whether the data of one reads well behind the headers of the other.
bool sameCoding(const Frame& a, const Frame& b) {
    // The heights may differ. Restart intervals are refused, as copied markers would no longer
    // stand at the right MCU counts.
    if (a.width != b.width || a.componentCount != b.componentCount || a.restartInterval || b.restartInterval)
        return false;
    for (int i = 0; i < a.componentCount; ++i) {
        const FrameComponent &one = a.components[i], &other = b.components[i];
        if (one.h != other.h || one.v != other.v) return false;
        // Contents are compared, not table numbers, which may differ between the files.
        const uint16_t* quant = a.quant[one.quantTable];
        if (!std::equal(quant, quant + 64, b.quant[other.quantTable])) return false;
        if (!sameTable(a.dc[one.dcTable], b.dc[other.dcTable])) return false;
        if (!sameTable(a.ac[one.acTable], b.ac[other.acTable])) return false;
    }
    return true;
}

// True when one of the four bytes is 0xFF, which inverted is 0 and borrows when 1 is taken off.
// 0x12FF3456 becomes 0xED00CBA9, then 0xEBFFCAA8, and the masks leave 0x00800000.
bool hasMarkByte(uint32_t bytes) { return ((~bytes - 0x01010101) & bytes & 0x80808080) != 0; }

// The bits of one file behind those of another. Their zeros behind 0xFF stand elsewhere then.
void copyBits(BitWriter& writer, const Strip& strip) {
    // A step takes at most 4 bytes, so a round stays 8 bytes below kBlockRoom between bits() and
    // setBits().
    constexpr int kSteps = BitWriter::kBlockRoom / 4 - 2;
    for (uint64_t at = strip.behindFirstMcu; at < strip.end;) {
        BitWriter::Bits bits = writer.bits();
        for (int i = 0; i < kSteps && at < strip.end; ++i) {
            const uint8_t* from = strip.file + at / 8;
            const uint64_t used = at % 8, left = strip.end - at;
            // from[-1] lies within the file, for stripAt refuses data that goes on at bit 0.
            if (used == 0 && from[0] == 0 && from[-1] == 0xFF) {
                at += 8;
            } else if (used == 0 && left >= 32 && !hasMarkByte(loadBig32(from))) {
                bits.put(loadBig32(from), 32);
                at += 32;
            } else {
                // Takes the bits up to the next whole byte: at bit 13, used is 5 and count 3. If
                // only 2 bits are left, the shift is 1 and the mask 3.
                const uint64_t count = std::min(8 - used, left);
                bits.put(from[0] >> (8 - used - count) & ((1u << count) - 1), count);
                at += count;
            }
        }
        writer.setBits(bits);
    }
}

JpgResult append(JpgEncState& state, const Strip& strip) {
    if (strip.blocks != static_cast<uint32_t>(state.layout.mcuBlocks)) return kJpgBadData;
    Array<int16_t> mcu;
    if (!mcu.allocate(state.memory, strip.blocks * 64)) return kJpgNoMemory;
    // The stored DC values are whole, not differences: 50 behind a predictor of 20 is now coded as
    // 30. Later differences refer to the second file's own blocks, so their bits stay valid.
    strip.copyFirstMcu(mcu.get());
    const int16_t* block = mcu.get();
    for (int i = 0; i < state.layout.componentCount; ++i) {
        const EncComponent& component = state.layout.components[i];
        for (int k = 0; k < component.h * component.v; ++k, block += 64)
            if (const JpgResult result = encodeForeignBlock(state, i, block); result != kJpgOk) return result;
    }
    copyBits(state.writer, strip);
    // The copied bits weren't decoded, so the predictors at their end come from the strip. A
    // further append needs them.
    std::copy_n(strip.predictors, 3, state.predictors);
    return kJpgOk;
}

// Goes on where the first file's data ends, into a file that lacks everything before that byte.
JpgResult joinTail(JpgEncState& state, const Strip& first, const Strip& second, bool keepState) {
    if (first.blocks != static_cast<uint32_t>(state.layout.mcuBlocks)) return kJpgBadData;
    state.headerWritten = true;
    // The last byte may be partly used: an end of 8005 goes on in byte 1000, behind 5 bits.
    state.writer.resume(first.end, first.file[first.end / 8]);
    std::copy_n(first.predictors, 3, state.predictors);
    if (keepState) {
        if (!prepareStripState(state)) return kJpgNoMemory;
        first.copyFirstMcu(state.strip.firstMcu.get());
        // Must be 0 before append, or encodeForeignBlock would keep the second file's MCU as the
        // first.
        state.strip.blocksToCome = 0;
        state.strip.behindFirstMcu = first.behindFirstMcu;
    }
    if (const JpgResult result = append(state, second); result != kJpgOk) return result;
    return finishFile(state);
}

}  // namespace

namespace jpeg {

bool prepareStripState(JpgEncState& state) {
    const bool made = state.strip.firstMcu.allocate(state.memory, static_cast<size_t>(state.layout.mcuBlocks) * 64);
    state.strip.on = made;
    state.strip.blocksToCome = made ? state.layout.mcuBlocks : 0;
    return made;
}

void keepForJoining(JpgEncState& state, const int16_t* block) {
    StripState& strip = state.strip;
    // With 6 blocks and 4 to come, this one goes to slot 2. Callers test blocksToCome first, as 0
    // would lead behind the array.
    std::copy_n(block, 64, strip.firstMcu.get() + (state.layout.mcuBlocks - strip.blocksToCome) * 64);
    --strip.blocksToCome;
    strip.behindFirstMcu = state.writer.position();
}

void writeStripState(JpgEncState& state, uint64_t end) {
    const auto blocks = static_cast<uint32_t>(state.layout.mcuBlocks);
    const uint32_t size = kHeader + kBlockBytes * blocks;
    uint8_t header[kHeader] = {};
    storeLittle32(header, size);
    storeLittle32(header + 4, blocks);
    storeLittle32(header + 8, static_cast<uint32_t>(state.strip.blocksToCome));
    for (int i = 0; i < 3; ++i) storeLittle16(header + 16 + i * 2, static_cast<uint16_t>(state.predictors[i]));
    storeLittle32(header + 24, static_cast<uint32_t>(state.strip.behindFirstMcu));
    storeLittle32(header + 28, static_cast<uint32_t>(end));
    state.writer.bytes(header, sizeof header);
    for (uint32_t i = 0; i < blocks * 64; ++i) {
        uint8_t value[2];
        storeLittle16(value, static_cast<uint16_t>(state.strip.firstMcu[i]));
        state.writer.bytes(value, sizeof value);
    }
    // The size once more, where stripOf looks for it from the file's end.
    state.writer.bytes(header, 4);
}

}  // namespace jpeg

JpgResult zjlJpgEncoderAttachStream(void* firstFile, uint32_t* firstLength, uint32_t keepStripState,
                                    const void* secondFile, uint32_t secondLength, uint32_t firstCapacity) {
    if (!firstFile || !firstLength || !secondFile) return kJpgBadArgument;
    auto* const firstBytes = static_cast<uint8_t*>(firstFile);
    const auto* const secondBytes = static_cast<const uint8_t*>(secondFile);
    const auto first = stripOf(firstBytes, *firstLength), second = stripOf(secondBytes, secondLength);
    if (!first || !second) return kJpgBadData;
    const Photo firstPhoto(firstBytes, *firstLength), secondPhoto(secondBytes, secondLength);
    for (const JpgResult result : {firstPhoto.result, secondPhoto.result})
        if (result != kJpgOk) return result;
    if (!sameCoding(frameOf(*firstPhoto.decoder), frameOf(*secondPhoto.decoder))) return kJpgBadData;

    // The joined end grows aside: the first file must survive a failure.
    const MStreamHandle tail = MStreamOpenFromMemoryBlock(nullptr, secondLength);
    if (!tail) return kJpgNoMemory;
    JpgEncoderHandle encoder;
    JpgResult result = zjlJpgEncoderCreateFromDecoder(&encoder, firstPhoto.decoder, tail, kJpgHuffmanFromSource);
    if (result == kJpgOk) {
        result = joinTail(*encoder, *first, *second, keepStripState != 0);
        destroyRecord(encoder);
    }
    if (result == kJpgOk) {
        // The tail begins with the byte in which the first file's data ends, so it is written over
        // that byte, the end marker and the state.
        const uint32_t start = first->end / 8, size = MStreamGetSize(tail);
        // Subtracting can't wrap round, as start is compared first. Too little room leaves the
        // first file and its length as they were.
        if (start > firstCapacity || size > firstCapacity - start) {
            result = kJpgNoMemory;
        } else {
            MStreamSeek(tail, kFromStart, 0);
            MStreamRead(tail, firstBytes + start, size);
            *firstLength = start + size;
        }
    }
    MStreamClose(tail);
    return result;
}

// Adds to an encoder that stays open. Headers aren't compared here, so the caller has to see that
// width and tables agree.
JpgResult zjlJpgEncoderAttachStreamInternal(JpgEncoderHandle encoder, const void* second, uint32_t stateOffset) {
    if (!encoder || !second || stateOffset < 2) return kJpgBadArgument;
    const auto strip = stripAt(static_cast<const uint8_t*>(second), stateOffset);
    return strip ? append(*encoder, *strip) : kJpgBadData;
}
