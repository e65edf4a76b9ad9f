/*
 * Turns compressed image data into one row of samples per call of Zm_Png_Read_Row. A call takes
 * the filtered bytes from the inflater, undoes the filter with the row above, and describes the
 * result in decoder.row; given a target, it also combines the row into it. The finished line stays
 * behind as the reference for the next one, so conversions go through editRow, which works on a
 * copy. Failures stick: later calls return the recorded one.
 */
#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

#include "imagelib/png/decoder.h"
#include "imagelib/png/filter.h"
#include "imagelib/png/transforms.h"

namespace png {
namespace {

// Vector code works on whole words at the end of a row.
constexpr size_t kRowSlack = kVectorSlack;

const Pass& currentPass(const Decoder& decoder) {
    return decoder.header.interlaced ? kPasses[decoder.pass] : kWholePicture;
}

uint32_t passWidth(const Decoder& decoder) {
    const Pass& pass = currentPass(decoder);
    const uint32_t width = decoder.header.width;
    // The test keeps the unsigned subtraction from wrapping. Width 13, column 4, shift 3: (8 >> 3)
    // + 1 = 2, for pixels 4 and 12.
    return width > pass.column ? ((width - pass.column - 1) >> pass.columnShift) + 1 : 0;
}

bool hasRow(const Decoder& decoder) {
    const Pass& pass = currentPass(decoder);
    const uint32_t between = (1u << pass.rowShift) - 1;
    return decoder.header.width > pass.column && (decoder.line & between) == pass.row;
}

// kFailure gives way to a more exact error recorded earlier; other reasons are recorded
// themselves.
uint32_t fail(Decoder& decoder, uint32_t reason) {
    if (reason != kFailure) {
        decoder.error = static_cast<Error>(reason);
    } else if (decoder.error) {
        reason = decoder.error;
    }
    return decoder.failure = reason;
}

// Many files are only opened to learn their size, so the memory for rows waits for the first row.
bool Zm_Png_start_Row(Decoder& decoder) {
    const auto bytes = static_cast<size_t>(rowBytes(decoder.header, decoder.header.width));
    const size_t window = windowBytes(bytes + 1);
    decoder.window = allocateBlock(decoder, window);
    for (Block& line : decoder.lines) line = allocateBlock(decoder, bytes + kRowSlack);
    void* const inflater = decoder.allocate(sizeof(Inflater));
    decoder.inflater.reset(inflater ? new (inflater) Inflater : nullptr);
    if (!decoder.window || !decoder.lines[0] || !decoder.lines[1] || !decoder.inflater) return false;
    Zm_BitDecodeInit(*decoder.inflater, decoder.window.get(), window, readImageData, &decoder);
    return true;
}

void Zm_Png_Last_Row(Decoder& decoder) {
    decoder.line = 0;
    ++decoder.pass;
}

// Asked only after takeBytes came back empty: a complete stream was then too short, a cut one
// reports why its data ended.
uint32_t whyStreamEnded(const Decoder& decoder) {
    switch (decoder.inflater->mode) {
        case Inflater::Mode::kDone:
            return kStreamTooShort;
        case Inflater::Mode::kCut:
            return decoder.dataEnd;
        default:
            return kBadStream;
    }
}

}  // namespace

uint8_t* editRow(Decoder& decoder, size_t bytes) {
    Row& row = decoder.row;
    if (!row.samples) return nullptr;
    const size_t needed = std::max(bytes, row.bytes) + kRowSlack;
    if (decoder.editedBytes < needed) {
        Block larger = allocateBlock(decoder, needed);
        if (!larger) return nullptr;
        // Copied before the move, because samples may lie in the old block, which the move gives
        // up.
        std::memcpy(larger.get(), row.samples, row.bytes);
        decoder.edited = std::move(larger);
        decoder.editedBytes = needed;
    } else if (row.samples != decoder.edited.get()) {
        std::memcpy(decoder.edited.get(), row.samples, row.bytes);
    }
    return row.samples = decoder.edited.get();
}

uint32_t Zm_Png_Read_Row(Decoder& decoder, uint8_t* to) {
    if (decoder.failure) return decoder.failure;
    const Header& header = decoder.header;
    if (decoder.pass == (header.interlaced ? 7 : 1)) return fail(decoder, kImageDataMissing);
    if (!decoder.inflater && !Zm_Png_start_Row(decoder)) return fail(decoder, kFailure);

    if (hasRow(decoder)) {
        const uint32_t width = passWidth(decoder);
        const auto bytes = static_cast<size_t>(rowBytes(header, width));
        const uint8_t* filtered = takeBytes(*decoder.inflater, bytes + 1);
        if (!filtered) return fail(decoder, whyStreamEnded(decoder));

        uint8_t* const previous = decoder.lines[0].get();
        uint8_t* const samples = decoder.lines[1].get();
        // The first row of a pass has nothing above it, and the filters must then see zeros.
        if (decoder.line == currentPass(decoder).row) std::memset(previous, 0, bytes);
        // Below 8 bits a pixel the filters look back one whole byte; 16-bit RGB looks back 6.
        filterRowFast(filtered[0], samples, filtered + 1, previous, bytes, std::max(1, header.pixelBits / 8));
        std::swap(decoder.lines[0], decoder.lines[1]);

        decoder.row = {samples, width, bytes, header.colorType, header.bitDepth, header.channels, header.pixelBits};
        if (to) {
            if (header.bitDepth == 16 && Zm_Png_16_To_8(&decoder) != 0) return fail(decoder, kFailure);
            Zm_Png_Combine_Row(decoder, currentPass(decoder), reinterpret_cast<const uint32_t*>(decoder.columns.get()),
                               to);
        }
    }
    // Lines without a row count too, so each pass takes height calls.
    if (++decoder.line == header.height) Zm_Png_Last_Row(decoder);
    return 0;
}

}  // namespace png
