/*
 * Reads GIF images for a component manager, handing out palette indices row by row, not colours.
 * The blocks are read once in init, which notes where tables and compressed data lie; palettes and
 * pixels are fetched from the stream later, when asked for. Selecting a frame only marks decoding
 * as not started, and the next decodeLines seeks to the data and starts the unpacker. Palette
 * queries and decoding share one stream, so its position matters between rows. The palette
 * answered depends on whether a frame has been asked about yet.
 */
#include "gifcodec/blocks.h"
#include "gifcodec/gifcodec.h"
#include "gifcodec/lzw_decode.h"
#include "imagelib/components/instance.h"
#include "imagelib/components/stream_reader.h"
#include "imagelib/pixels/color_id.h"
#include "platform/bytes.h"

namespace {

constexpr int32_t kPaletteBytes = 1024;
constexpr uint32_t kOpaque = 0xFF000000;  // black, as blue, green, red, alpha

struct GifDecoder : ComponentInstance {
    // Null when the caller asked for one that isn't there.
    const gif::Frame* frame() const { return contents.frame(selected); }

    // Palettes and rows are read from it long after init, so it must stay open while the decoder
    // is in use.
    MStreamHandle stream = nullptr;
    gif::Contents contents;
    uint32_t selected = 0;
    // Set once a frame was queried or selected, and not cleared again: from then on the frame's
    // own table goes before the screen's.
    bool ownPalette = false;

    gif::LzwDecoder pixels;
    uint32_t row = 0;  // of the frame's data, in the order of the file
    // False makes the next decodeLines seek to the frame's data and unpack from its first row.
    bool started = false;
    // Sticks until a frame is selected again, because a broken code stream can't be taken up in
    // the middle.
    Result failure = kOk;
};

GifDecoder& decoderOf(MComponentHandle component) { return *static_cast<GifDecoder*>(component); }

// Callers read the screen's palette before they look at a frame, and the frame's after that.
const gif::ColorTable& currentTable(const GifDecoder& decoder) {
    const gif::Frame* frame = decoder.frame();
    return decoder.ownPalette && frame && frame->table.entries ? frame->table : decoder.contents.table;
}

// Each entry is stored as blue, green, red, alpha: 10, 20, 30 in the file become 30, 20, 10, 255.
// Entries beyond the table stay opaque black. A smaller size gets just the first bytes; a negative
// one is refused, as it would turn into a huge count for memcpy.
Result givePalette(const GifDecoder& decoder, void* value, int32_t size) {
    if (size < 0) return kBadArgument;
    uint8_t colors[kPaletteBytes];
    for (int i = 0; i < kPaletteBytes; i += 4) storeLittle32(colors + i, kOpaque);
    const gif::ColorTable& table = currentTable(decoder);
    if (table.entries) {
        // The compressed rows come from this same stream, so its position has to survive a palette
        // query between two rows.
        const KeepPosition keep(decoder.stream);
        StreamReader reader(decoder.stream);
        reader.seek(table.position);
        uint8_t entries[3 * 256];
        if (!reader.bytes(entries, 3 * table.entries)) return reader.failure();
        for (uint32_t i = 0; i < table.entries; ++i)
            storeLittle32(colors + 4 * i,
                          kOpaque | entries[3 * i] << 16 | entries[3 * i + 1] << 8 | entries[3 * i + 2]);
    } else {
        std::memset(colors + 4, 0xFF, 4);  // white
    }
    std::memcpy(value, colors, size_t(std::min(size, kPaletteBytes)));
    return kOk;
}

Result init(MComponentHandle component, void* source) {
    if (!component || !source) return kBadArgument;
    GifDecoder& decoder = decoderOf(component);
    decoder.stream = static_cast<MStreamHandle>(source);
    return decoder.contents.read(decoder.stream);
}

Result destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    destroyInstance(&decoderOf(component));
    return kOk;
}

Result getProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    GifDecoder& decoder = decoderOf(component);
    const gif::Contents& contents = decoder.contents;
    switch (id) {
        case kPropImageSize:
            return giveValue(__tag_size{contents.width, contents.height}, value, size);
        case kPropSourceColor:
            return giveValue(uint32_t{kOldIndex8}, value, size);
        case kPropPaletteCount:
            // In bytes, four an entry. Without a table it is 8, for the black and white that
            // givePalette makes up.
            return giveValue(4 * std::max(currentTable(decoder).entries, 2u), value, size);
        case kPropPalette:
            return givePalette(decoder, value, size);
        case kPropGifScreen: {
            GIFScreenInfo screen = {};
            screen.width = contents.width;
            screen.height = contents.height;
            screen.hasPalette = contents.table.entries != 0;
            return giveValue(screen, value, size);
        }
        case kPropLoopCount:
            return giveValue(contents.loopCount, value, size);
        case kPropFrameCount:
            return giveValue(contents.frameCount(), value, size);
        case kPropGifFrame:
            decoder.ownPalette = true;
            return decoder.frame() ? giveValue(decoder.frame()->info, value, size) : kBadArgument;
        default:
            return kUnsupported;
    }
}

Result selectFrame(GifDecoder& decoder, uint32_t index) {
    // An index that isn't there is kept too; frame() is then null and decodeLines refuses until a
    // sound one is set. Selecting the same frame again starts it over.
    decoder.selected = index;
    decoder.ownPalette = true;
    decoder.started = false;
    return decoder.frame() ? kOk : kBadArgument;
}

Result setProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    switch (id) {
        case kPropFrameIndex: {
            uint32_t index = 0;
            return takeValue(index, value, size) ? selectFrame(decoderOf(component), index) : kBadArgument;
        }
        case kPropOutputSize:
            // Callers scale by themselves, but some go on only after a yes.
            return kOk;
        default:
            return kUnsupported;
    }
}

// GIF89a, appendix E: every 8th row, those half-way between, and so on.
uint32_t interlacedRow(uint32_t index, uint32_t height) {
    constexpr struct { uint32_t first, step; } kPasses[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
    for (const auto [first, step] : kPasses) {
        // Rows in this pass, rounded up. With height 10 the passes hold 2, 1, 2 and 5 rows; index
        // 3 skips the first two passes and gives row 2.
        const uint32_t rows = height > first ? (height - first + step - 1) / step : 0;
        if (index < rows) return first + index * step;
        index -= rows;
    }
    return height;
}

// Rows that the screen cuts off are passed over.
Result decodeRow(GifDecoder& decoder, const gif::Frame& frame, uint8_t* to, uint32_t* number) {
    for (;;) {
        if (decoder.row >= frame.dataHeight) return kReadFailed;
        *number = frame.info.interlaced ? interlacedRow(decoder.row, frame.dataHeight) : decoder.row;
        ++decoder.row;
        const bool shows = *number < frame.info.height;
        const uint32_t width = shows ? frame.info.width : 0;
        ZEL_TRY(decoder.pixels.take(to, width));
        ZEL_TRY(decoder.pixels.take(nullptr, frame.dataWidth - width));
        if (shows) return kOk;
    }
}

Result decodeLines(MComponentHandle component, uint8_t* const* planes, const int32_t*, int32_t* firstLine,
                   int32_t* lineCount) {
    if (!component || !planes || !planes[0] || !firstLine || !lineCount) return kBadArgument;
    GifDecoder& decoder = decoderOf(component);
    const gif::Frame* const frame = decoder.frame();
    if (!frame) return kBadArgument;
    if (!decoder.started) {
        // Set before the seek, so that a failed start is remembered in failure and not tried again
        // at each call.
        decoder.started = true;
        decoder.row = 0;
        const bool found = MStreamSeek(decoder.stream, kFromStart, int32_t(frame->data)) == 0;
        decoder.failure = found ? decoder.pixels.start(decoder.stream) : kSeekFailed;
    }
    uint32_t number = 0;
    if (!decoder.failure) decoder.failure = decodeRow(decoder, *frame, planes[0], &number);
    ZEL_TRY(decoder.failure);
    *firstLine = int32_t(number);
    *lineCount = 1;
    return kOk;
}

constexpr ComponentName kName = {kGifDecoder, {1, 0, 0}, "GIF"};
constexpr MDecoderTable kTable = {init,        destroy, getTypeID<kName>, getVersionInfo<kName>, getProp, setProp,
                                  decodeLines, nullptr, nullptr};

}  // namespace

Result MDecoder_GIFCreate(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<GifDecoder>(manager, component, &kTable);
}
