/*
 * Plays a GIF file frame by frame into the caller's bitmaps, sampled down when they are smaller
 * than the screen. A decoder component delivers records, palettes and rows of indices, while a
 * canvas keeps the composed picture between calls. The first request for a frame fixes size and
 * colour format and builds the maps from canvas to screen. Each request then selects a frame,
 * decodes it at canvas size, undoes the frame before as its disposal asks, draws, and copies the
 * whole canvas out. When no frame is left, the loop count decides whether a new round begins.
 */
#include <algorithm>
#include <cstring>

#include "imagelib/components/instance.h"
#include "imagelib/components/properties.h"
#include "imagelib/gif/gif.h"
#include "imagelib/pixels/color_id.h"
#include "platform/bytes.h"

namespace {

constexpr int32_t kPaletteBytes = 1024;
// Scales are counted in 1024ths: 512 is half the size.
constexpr int32_t kOne = 1024;  // of a scale
constexpr int32_t kForEver = -1;

// For each column, or row, of the canvas the one of the screen that it shows. Never falls.
class ScreenMap {
public:
    explicit ScreenMap(MMemContext context) : m_places(context) {}

    // Place i shows screen place i * 1024 / scale, rounded down: at scale 512 the places 0, 1, 2
    // show 0, 2, 4. The scale must not be 0, and the product needs 64 bits for large sides.
    bool fill(int32_t count, int32_t scale) {
        if (!m_places.reserve(size_t(count) * sizeof(int32_t))) return false;
        m_count = count;
        for (int32_t i = 0; i < count; ++i) begin()[i] = int32_t(int64_t{i} * kOne / scale);
        return true;
    }
    int32_t at(int32_t place) const { return begin()[place]; }
    // The first place that shows the screen from there on.
    int32_t find(int32_t screen) const {
        // The search relies on the rising order. In a map of 0, 2, 4 both 1 and 2 are found at
        // place 1. What lies beyond the last entry gives the count, which clips frames to the
        // canvas.
        return int32_t(std::lower_bound(begin(), begin() + m_count, screen) - begin());
    }

private:
    int32_t* begin() const { return reinterpret_cast<int32_t*>(m_places.data()); }

    Block m_places;
    int32_t m_count = 0;
};

}  // namespace

// One playback: the open component, the position in the round and the picture so far. Size, colour
// format and maps come from the first frame request and survive a reset, so a decoder serves one
// kind of bitmap for life.
struct GIFFrameDecoder {
    GIFFrameDecoder(ZMCMHandle manager, MStreamHandle stream, MMemContext context)
        : manager(manager),
          context(context),
          stream(stream),
          columns(context),
          rows(context),
          canvas(context),
          saved(context),
          indices(context),
          line(context) {}
    ~GIFFrameDecoder() { closeComponent(); }

    void closeComponent() {
        // The member is emptied as the component goes, so a second call does nothing.
        if (component) decoderTable(component).Destroy(std::exchange(component, nullptr));
    }
    template <class Value>
    Result get(uint32_t id, Value& value) const {
        return component ? decoderTable(component).GetProp(component, id, &value, sizeof(value)) : kBadArgument;
    }

    ZMCMHandle manager;
    MMemContext context;
    MStreamHandle stream;
    MComponentHandle component = nullptr;
    int32_t loopCount = 0, loopsDone = 0;
    uint32_t index = 0;
    int32_t delay = 0;  // milliseconds
    uint8_t globalPalette[kPaletteBytes] = {};

    // Since the first frame.
    bool initialised = false;
    uint32_t color = 0;  // older numbering
    int32_t width = 0, height = 0, pixelBytes = 0;
    bool scales = false;
    ScreenMap columns, rows;
    Block canvas, saved;
    bool hasSaved = false;
    // How and where the frame drawn last is to be undone. That happens only when the next one is
    // drawn.
    uint32_t previousDisposal = 0;
    __tag_rect previous = {};

    Block indices;  // of the current frame, as the canvas shows them
    Block line;
};

namespace {

Result readPalette(const GIFFrameDecoder& decoder, uint8_t* palette) {
    uint32_t bytes = 0;
    ZEL_TRY(decoder.get(kPropPaletteCount, bytes));
    // The count is in bytes, four for each entry, and must fit the 1024 bytes of the target. A
    // shorter palette leaves the rest of the target as it was.
    if (bytes < 1 || bytes > kPaletteBytes) return kUnsupported;
    return decoderTable(decoder.component).GetProp(decoder.component, kPropPalette, palette, int32_t(bytes));
}

// Rows of the canvas and of the bitmap, which has a pitch of its own.
template <class Rows>
void eachRow(const GIFFrameDecoder& decoder, const MBITMAP& bitmap, const __tag_rect& part, const Rows& rows) {
    const ptrdiff_t pitch = ptrdiff_t{decoder.width} * decoder.pixelBytes,
                    left = ptrdiff_t{part.left} * decoder.pixelBytes;
    const size_t bytes = size_t(part.right - part.left) * size_t(decoder.pixelBytes);
    for (int32_t y = part.top; y < part.bottom; ++y)
        rows(decoder.canvas.data() + y * pitch + left, bitmap.plane[0] + ptrdiff_t{y} * bitmap.pitch[0] + left, bytes);
}

void takeFrom(const GIFFrameDecoder& decoder, const MBITMAP& bitmap, const __tag_rect& part) {
    eachRow(decoder, bitmap, part,
            [](uint8_t* canvas, const uint8_t* shown, size_t bytes) { std::memcpy(canvas, shown, bytes); });
}

// Runs until it has succeeded once: initialised is set last, so after a failure the next request
// tries again.
Result start(GIFFrameDecoder& decoder, const MBITMAP& bitmap) {
    const uint32_t color = MdUtilsNewColorID2Old(bitmap.colorId);
    if (bitmap.width < 1 || bitmap.height < 1) return kUnsupported;
    if (color != kOldRgb24 && color != kOldBgr24 && color != kOldRgb565 && color != kOldBgr565) return kUnsupported;
    GIFScreenInfo screen = {};
    ZEL_TRY(decoder.get(kPropGifScreen, screen));
    if (!screen.width || !screen.height) return kUnsupported;
    decoder.color = color;
    decoder.pixelBytes = color == kOldRgb24 || color == kOldBgr24 ? 3 : 2;
    decoder.width = bitmap.width;
    decoder.height = bitmap.height;
    // One smaller side is enough to scale both, each by its own factor. A bitmap of 100 x 300 for
    // a screen of 200 x 200 gets 512 for the columns and 1536 for the rows. Otherwise the picture
    // keeps its size, at the top left.
    decoder.scales = bitmap.width < screen.width || bitmap.height < screen.height;
    const auto scale = [&](int32_t canvas, int32_t side) {
        // At least 1, as ScreenMap divides by it: 10 columns for a screen of 20000 would give 0.
        return decoder.scales ? int32_t(std::clamp<int64_t>(int64_t{canvas} * kOne / side, 1, INT32_MAX)) : kOne;
    };
    const size_t pixels = size_t(bitmap.width) * size_t(bitmap.height);
    if (!decoder.columns.fill(bitmap.width, scale(bitmap.width, screen.width)) ||
        !decoder.rows.fill(bitmap.height, scale(bitmap.height, screen.height)) ||
        !decoder.canvas.reserve(pixels * size_t(decoder.pixelBytes)) || !decoder.indices.reserve(pixels))
        return kNoMemory;
    decoder.previous = {0, 0, bitmap.width, bitmap.height};
    takeFrom(decoder, bitmap, decoder.previous);
    decoder.initialised = true;
    return kOk;
}

// Where the canvas shows the frame. Small frames may fall between two columns or rows of a smaller canvas.
__tag_rect placeOf(const GIFFrameDecoder& decoder, const GIFFrameInfo& frame) {
    // Right and bottom are exclusive. At half size, a frame at left 1 with width 1 has find(1) = 1
    // and find(2) = 1, so it is empty.
    return {decoder.columns.find(frame.left), decoder.rows.find(frame.top),
            decoder.columns.find(frame.left + frame.width), decoder.rows.find(frame.top + frame.height)};
}

Result decodeIndices(GIFFrameDecoder& decoder, const GIFFrameInfo& frame, const __tag_rect& place) {
    if (!decoder.line.reserve(size_t(frame.width) + 4)) return kNoMemory;
    uint8_t* const line = decoder.line.data();
    // One row for each turn. The component tells in row which one it was, so they needn't come
    // from top to bottom; one outside the frame is dropped, but uses up its turn.
    for (int32_t left = frame.height; left > 0; --left) {
        uint8_t* const planes[3] = {line};
        const int32_t pitches[3] = {};
        int32_t row = 0, count = 1;
        ZEL_TRY(decoderTable(decoder.component).DecScanlines(decoder.component, planes, pitches, &row, &count));
        if (row < 0 || row >= frame.height) continue;
        // The canvas rows that show this one: none if scaling skips it, several if it is enlarged.
        const int32_t end = decoder.rows.find(frame.top + row + 1);
        // Within place, columns.at(x) lies between the frame's left and right edges, so the index
        // into the line stays inside the frame's width.
        for (int32_t y = decoder.rows.find(frame.top + row); y < end; ++y)
            for (int32_t x = place.left; x < place.right; ++x)
                decoder.indices.data()[ptrdiff_t{y} * decoder.width + x] = line[decoder.columns.at(x) - frame.left];
    }
    return kOk;
}

Result readFrame(GIFFrameDecoder& decoder, const GIFFrameInfo& frame, const __tag_rect& place, uint8_t* palette) {
    if (frame.hasPalette)
        ZEL_TRY(readPalette(decoder, palette));
    else
        std::memcpy(palette, decoder.globalPalette, kPaletteBytes);
    return decodeIndices(decoder, frame, place);
}

// Other disposals leave the picture as it is. For the background, the pixels come from the
// caller's bitmap, which must therefore still hold it at this point.
void disposeOfPrevious(GIFFrameDecoder& decoder, const MBITMAP& bitmap) {
    const size_t bytes = size_t(decoder.width) * size_t(decoder.height) * size_t(decoder.pixelBytes);
    if (decoder.previousDisposal == kGifToPrevious && decoder.hasSaved)
        std::memcpy(decoder.canvas.data(), decoder.saved.data(), bytes);
    if (decoder.previousDisposal == kGifToBackground) takeFrom(decoder, bitmap, decoder.previous);
}

// Of several frames in a row that go again, the first one has saved what lies below all of them.
void saveFor(GIFFrameDecoder& decoder, uint32_t disposal) {
    // Must run after the previous frame is undone and before the new one is drawn. A frame with
    // another disposal makes the copy stale, so it is dropped. If there is no memory for a copy,
    // hasSaved stays false and the frame is later left standing.
    if (disposal != kGifToPrevious) {
        decoder.hasSaved = false;
        decoder.saved.release();
    } else if (!decoder.hasSaved && decoder.saved.reserve(decoder.canvas.size())) {
        std::memcpy(decoder.saved.data(), decoder.canvas.data(), decoder.canvas.size());
        decoder.hasSaved = true;
    }
}

// Palette entries hold blue, green, red. In 16 bits they keep their top 5, 6 and 5 bits: pure red
// becomes 0xF800 for kOldRgb565 and 0x001F for kOldBgr565.
void putPixel(uint32_t color, const uint8_t* entry, uint8_t* pixel) {
    const bool redFirst = color == kOldRgb24, redHigh = color == kOldRgb565;
    if (color == kOldRgb24 || color == kOldBgr24) {
        for (int c = 0; c < 3; ++c) pixel[c] = entry[redFirst ? 2 - c : c];
        return;
    }
    const uint8_t high = entry[redHigh ? 2 : 0], low = entry[redHigh ? 0 : 2];
    storeLittle16(pixel, uint16_t((high >> 3) << 11 | (entry[1] >> 2) << 5 | low >> 3));
}

void draw(const GIFFrameDecoder& decoder, const GIFFrameInfo& frame, const __tag_rect& place, const uint8_t* palette) {
    for (int32_t y = place.top; y < place.bottom; ++y)
        for (int32_t x = place.left; x < place.right; ++x) {
            const ptrdiff_t at = ptrdiff_t{y} * decoder.width + x;
            const uint8_t index = decoder.indices.data()[at];
            // What the canvas already shows stays visible here.
            if (frame.hasTransparency && index == frame.transparentIndex) continue;
            putPixel(decoder.color, palette + 4 * index, decoder.canvas.data() + at * decoder.pixelBytes);
        }
}

bool selectFrame(const GIFFrameDecoder& decoder, GIFFrameInfo& frame) {
    if (!decoder.component) return false;
    // Whether there is such a frame is told by its record.
    uint32_t index = decoder.index;
    decoderTable(decoder.component).SetProp(decoder.component, kPropFrameIndex, &index, sizeof(index));
    return decoder.get(kPropGifFrame, frame) == kOk;
}

// The first frame lies on the background alone, and not on what the last round has left.
void beginRound(GIFFrameDecoder& decoder) {
    decoder.index = 0;
    // With the whole canvas as the previous rectangle, the next disposal refills all of it from
    // the bitmap. Before the first request the size is still 0, and start sets the rectangle
    // itself.
    decoder.previousDisposal = kGifToBackground;
    decoder.previous = {0, 0, decoder.width, decoder.height};
    decoder.hasSaved = false;
}

void startAgain(GIFFrameDecoder& decoder) {
    // The count is of repeats: with 2 the frames play three times in all. After that the index
    // stays behind the last frame, and further requests keep failing until a reset.
    if (decoder.loopCount != kForEver && decoder.loopsDone >= decoder.loopCount) return;
    if (decoder.loopCount != kForEver) ++decoder.loopsDone;
    beginRound(decoder);
}

}  // namespace

Result MUtilsGIFDec_Create(ZMCMHandle manager, MStreamHandle stream, GIFFrameDecoderHandle* decoder) {
    if (!manager || !stream || !decoder) return kBadArgument;
    const auto context = sharedValue<MMemContext>(manager, kSharedMemContext);
    auto* const made = makeIn<GIFFrameDecoder>(context, manager, stream, context);
    if (!made) return kNoMemory;
    // The reset also does the first opening. If it fails, destroying closes whatever component it
    // had made.
    if (const Result result = MUtilsGIFDec_ReSet(made)) {
        MUtilsGIFDec_Destroy(made);
        return result;
    }
    *decoder = made;
    return kOk;
}

Result MUtilsGIFDec_Destroy(GIFFrameDecoderHandle decoder) {
    if (!decoder) return kBadArgument;
    destroyIn(decoder->context, decoder);
    return kOk;
}

Result MUtilsGIFDec_ReSet(GIFFrameDecoderHandle decoder) {
    if (!decoder) return kBadArgument;
    decoder->closeComponent();
    // The file is read from the start of the stream, wherever the stream stood when it was handed
    // over.
    MStreamSeek(decoder->stream, kFromStart, 0);
    beginRound(*decoder);
    ZEL_TRY(ZMCM_CreateComponent(decoder->manager, kGifDecoder, &decoder->component));
    if (!decoder->component) return kBadArgument;
    ZEL_TRY(decoderTable(decoder->component).Init(decoder->component, decoder->stream));
    GIFScreenInfo screen = {};
    ZEL_TRY(decoder->get(kPropGifScreen, screen));
    ZEL_TRY(decoder->get(kPropLoopCount, decoder->loopCount));
    // For files without a global palette: entry 0 is black and entry 1, at byte 4, white.
    std::memset(decoder->globalPalette, 0, kPaletteBytes);
    std::memset(decoder->globalPalette + 4, 0xFF, 3);  // black and white
    return screen.hasPalette ? readPalette(*decoder, decoder->globalPalette) : kOk;
}

Result MUtilsGIFDec_GetGlobalInfo(GIFFrameDecoderHandle decoder, __tag_size* size, int32_t* loopCount,
                                  uint32_t* frameCount) {
    if (!decoder) return kBadArgument;
    if (size) {
        GIFScreenInfo screen = {};
        ZEL_TRY(decoder->get(kPropGifScreen, screen));
        *size = {screen.width, screen.height};
    }
    if (loopCount) ZEL_TRY(decoder->get(kPropLoopCount, *loopCount));
    return frameCount ? decoder->get(kPropFrameCount, *frameCount) : kOk;
}

Result MUtilsGIFDec_GetFrameData(GIFFrameDecoderHandle decoder, const MBITMAP* bitmap) {
    if (!decoder || !bitmap || !bitmap->plane[0]) return kBadArgument;
    if (!decoder->initialised) ZEL_TRY(start(*decoder, *bitmap));
    if (bitmap->width != decoder->width || bitmap->height != decoder->height ||
        MdUtilsNewColorID2Old(bitmap->colorId) != decoder->color)
        return kBadArgument;
    GIFFrameInfo frame = {};
    // Past the last frame this call brings no picture, but it may rewind, so that the next one
    // shows frame 0.
    if (!selectFrame(*decoder, frame)) {
        startAgain(*decoder);
        return kFailed;
    }
    const __tag_rect place = placeOf(*decoder, frame);
    // A frame that scaling hides is passed over without decoding. The frame before it is still to
    // be undone, and the delay stays that of the last one shown.
    if (decoder->scales && (place.left >= place.right || place.top >= place.bottom)) {
        ++decoder->index;
        return kFailed;
    }
    // Zeroed, so that indices beyond a short palette come out black.
    uint8_t palette[kPaletteBytes] = {};
    // All reading comes before the canvas is touched, so a failure leaves the picture whole. When
    // memory is short the index stays too, and the next call tries the same frame.
    if (const Result result = readFrame(*decoder, frame, place, palette)) {
        // Behind a damaged frame nothing can be read: the next round goes on, as after the last one.
        if (result != kNoMemory) startAgain(*decoder);
        return result;
    }

    disposeOfPrevious(*decoder, *bitmap);
    saveFor(*decoder, frame.disposal);
    draw(*decoder, frame, place, palette);
    decoder->previousDisposal = frame.disposal;
    decoder->previous = place;
    // This overwrites the background in the caller's bitmap, so it must come after the disposal
    // has read it.
    eachRow(*decoder, *bitmap, {0, 0, decoder->width, decoder->height},
            [](const uint8_t* canvas, uint8_t* shown, size_t bytes) { std::memcpy(shown, canvas, bytes); });
    ++decoder->index;
    // From 1/100 s to milliseconds: 5 becomes 50.
    decoder->delay = frame.delay * 10;
    return kOk;
}

Result MUtilsGIFDec_GetDelayTime(GIFFrameDecoderHandle decoder, int32_t* milliseconds) {
    if (!decoder || !milliseconds) return kBadArgument;
    *milliseconds = decoder->delay;
    return kOk;
}

Result MUtilsCalcGIFFitinSize(int32_t mostWidth, int32_t mostHeight, int32_t* width, int32_t* height, double* scale) {
    if (!width || !height) return kBadArgument;
    const int64_t w = std::max(*width, 1), h = std::max(*height, 1);
    int64_t factor = kOne;
    // Shrinks only, by the tighter of the two ratios: 400 x 300 into 200 x 200 gives 512 and 682,
    // so 512 is taken and the result is 200 x 150. The factor is rounded down to 1024ths, so a
    // side can end just short of the box: 1000 into 333 becomes 332. Sides below 1 count as 1.
    if (w > mostWidth || h > mostHeight)
        factor = std::max<int64_t>(
            std::min(std::max(mostWidth, 1) * int64_t{kOne} / w, std::max(mostHeight, 1) * int64_t{kOne} / h), 1);
    *width = int32_t(std::max<int64_t>((w * factor + kOne / 2) / kOne, 1));
    *height = int32_t(std::max<int64_t>((h * factor + kOne / 2) / kOne, 1));
    if (scale) *scale = double(factor) / kOne;
    return kOk;
}
